/*
 * Enciphers and deciphers byte strings with libgcrypt's Serpent. The string functions hash the
 * pass phrase into a key, derive the starting vector from that key through SerpentEncryptBlock,
 * and run an 8-bit feedback stream, so the result has as many bytes as the input and needs no
 * padding. Each call opens its own cipher, and nothing carries over from one text to the next.
 */
#include "support/protocol/serpent.h"

#include "support/protocol/zorcomaux.h"

#include <QCryptographicHash>

#include <gcrypt.h>

namespace {

constexpr int BlockSize = 16;
constexpr int KeySize = 32;

using TCipher = std::unique_ptr<gcry_cipher_handle, decltype(&gcry_cipher_close)>;

// A 20-byte digest is followed by one byte of value 1 and eleven zeros to make 32. A key that
// already has 32 bytes loses the added byte to the truncation.
TCipher OpenCipher(QByteArray key, int mode)
{
    // The library must be initialised before its first cipher; a static does this once, even with
    // several threads.
    static const bool ready = gcry_check_version(nullptr) && gcry_control(GCRYCTL_INITIALIZATION_FINISHED, 0) == 0;
    // Serpent's own rule for a short key: a 1 bit, then zeros.
    key = (key + '\1').leftJustified(KeySize, '\0', true);
    gcry_cipher_hd_t handle = nullptr;
    if (!ready || gcry_cipher_open(&handle, GCRY_CIPHER_SERPENT256, mode, 0) != 0
        || gcry_cipher_setkey(handle, key.constData(), KeySize) != 0)
        qFatal("The Serpent cipher is not available.");
    return {handle, gcry_cipher_close};
}

TCipher OpenStream(const QByteArray &passPhrase)
{
    const QByteArray key = QCryptographicHash::hash(passPhrase, QCryptographicHash::Sha1);
    TCipher cipher = OpenCipher(key, GCRY_CIPHER_MODE_CFB8);
    // The vector is a zero block enciphered under the same key, so both ends can work it out and
    // it need not be sent.
    gcry_cipher_setiv(cipher.get(), SerpentEncryptBlock(key, QByteArray(BlockSize, '\0')).constData(), BlockSize);
    return cipher;
}

}  // namespace

QByteArray SerpentEncryptBlock(const QByteArray &key, const QByteArray &block)
{
    QByteArray secret(BlockSize, '\0');
    // The block must have exactly 16 bytes, the room that the output has.
    gcry_cipher_encrypt(OpenCipher(key, GCRY_CIPHER_MODE_ECB).get(), secret.data(), BlockSize, block.constData(),
                        size_t(block.size()));
    return secret;
}

QByteArray SerpentEncryptString(const QByteArray &passPhrase, const QByteArray &text)
{
    if (passPhrase.isEmpty() || text.isEmpty())
        return text;
    QByteArray secret(text.size(), '\0');
    gcry_cipher_encrypt(OpenStream(passPhrase).get(), secret.data(), size_t(secret.size()), text.constData(),
                        size_t(text.size()));
    return secret.toBase64();
}

QByteArray SerpentDecryptString(const QByteArray &passPhrase, const QByteArray &text)
{
    if (passPhrase.isEmpty() || text.isEmpty())
        return text;
    const QByteArray secret = Base64DecodeString(text);
    QByteArray plain(secret.size(), '\0');
    gcry_cipher_decrypt(OpenStream(passPhrase).get(), plain.data(), size_t(plain.size()), secret.constData(),
                        size_t(secret.size()));
    return plain;
}

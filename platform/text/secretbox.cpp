/*
 * Enciphers a secret into one self-contained box and opens it again. LockSecret draws a nonce,
 * lets RunCipher work on a copy of the secret and joins the three parts; UnlockSecret cuts them
 * apart by their fixed lengths and runs the same function the other way.
 */
#include "platform/text/secretbox.h"

#include "platform/database/databaseerror.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <memory>

// A box is the nonce, the enciphered secret and the tag.
constexpr int KeyLength = 32;
constexpr int NonceLength = 12;
constexpr int TagLength = 16;

using TCipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

static unsigned char *Bytes(QByteArray &bytes)
{
    return reinterpret_cast<unsigned char *>(bytes.data());
}

// Enciphers or deciphers the text in its place. The tag is written in the one case and checked in the other.
static bool RunCipher(bool encipher, QByteArray key, QByteArray nonce, QByteArray &text, QByteArray &tag)
{
    const TCipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int length = 0;
    // The chain stops at the first failure. When deciphering, the tag must be set before
    // EVP_CipherFinal_ex, which compares it; when enciphering, it exists only after that call.
    return key.size() == KeyLength
           && EVP_CipherInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, Bytes(key), Bytes(nonce), encipher) == 1
           && EVP_CipherUpdate(cipher.get(), Bytes(text), &length, Bytes(text), int(text.size())) == 1
           && (encipher || EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, TagLength, tag.data()) == 1)
           && EVP_CipherFinal_ex(cipher.get(), Bytes(text) + length, &length) == 1
           && (!encipher || EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, TagLength, tag.data()) == 1);
}

QByteArray LockSecret(const QByteArray &key, const QByteArray &secret)
{
    QByteArray nonce(NonceLength, '\0');
    QByteArray text = secret;
    QByteArray tag(TagLength, '\0');
    if (RAND_bytes(Bytes(nonce), NonceLength) != 1 || !RunCipher(true, key, nonce, text, tag))
        throw EDatabaseError(EDatabaseError::Other, "Não foi possível cifrar os dados.");
    // GCM adds no padding, so a secret of 5 bytes makes a box of 12 + 5 + 16 = 33.
    return nonce + text + tag;
}

std::optional<QByteArray> UnlockSecret(const QByteArray &key, const QByteArray &box)
{
    // Even an empty secret makes 28 bytes, so anything shorter is no box.
    if (box.size() < NonceLength + TagLength)
        return {};
    QByteArray text = box.mid(NonceLength).chopped(TagLength);
    QByteArray tag = box.right(TagLength);
    // When the tag fails, text already holds deciphered bytes; they are dropped here.
    if (!RunCipher(false, key, box.left(NonceLength), text, tag))
        return {};
    return text;
}

/*
 * Enciphers texts with Twofish and writes them as Base64. EncryptStr puts a random block in front
 * of the text, derives the key from the pass phrase and lets TwofishEncrypt chain the blocks;
 * DecryptStr goes the same way back and drops that block. The library only handles single blocks
 * here, and the chaining is done by the two Twofish functions, which must stay mirror images of
 * each other.
 */
#include "platform/text/cipher.h"

#include "platform/database/databaseerror.h"
#include "platform/system/installation.h"
#include "platform/text/text1252.h"

#include <QCryptographicHash>

#include <gcrypt.h>

namespace {

constexpr int BlockSize = 16;

class TTwofish
{
public:
    explicit TTwofish(const QByteArray &key)
    {
        // Libgcrypt wants its version check before any other call; the static does this once for
        // the whole process.
        static const bool ready = gcry_check_version(nullptr) && gcry_control(GCRYCTL_INITIALIZATION_FINISHED, 0) == 0;
        // Any length but 16 is tried as a 256-bit key. One that the library refuses ends the
        // program.
        const int kind = key.size() == 16 ? GCRY_CIPHER_TWOFISH128 : GCRY_CIPHER_TWOFISH;
        if (!ready || gcry_cipher_open(&m_handle, kind, GCRY_CIPHER_MODE_ECB, 0) != 0
            || gcry_cipher_setkey(m_handle, key.constData(), size_t(key.size())) != 0)
            qFatal("The Twofish cipher is not available.");
    }
    ~TTwofish() { gcry_cipher_close(m_handle); }
    TTwofish(const TTwofish &) = delete;
    TTwofish &operator=(const TTwofish &) = delete;

    QByteArray Encrypt(QByteArray block) const
    {
        // Without an input buffer the library works in place, on exactly 16 bytes, so the block
        // must not be shorter.
        gcry_cipher_encrypt(m_handle, block.data(), BlockSize, nullptr, 0);
        return block;
    }
    QByteArray Decrypt(QByteArray block) const
    {
        gcry_cipher_decrypt(m_handle, block.data(), BlockSize, nullptr, 0);
        return block;
    }

private:
    gcry_cipher_hd_t m_handle = nullptr;
};

// As long as the shorter one.
QByteArray Xor(const QByteArray &a, const QByteArray &b)
{
    QByteArray result(std::min(a.size(), b.size()), '\0');
    for (qsizetype i = 0; i < result.size(); ++i)
        result[i] = char(a[i] ^ b[i]);
    return result;
}

}  // namespace

QByteArray TwofishEncrypt(const QByteArray &key, QByteArray data)
{
    const TTwofish cipher(key);
    QByteArray previous = cipher.Encrypt(QByteArray(BlockSize, '\0'));
    for (qsizetype i = 0; i < data.size(); i += BlockSize) {
        const QByteArray plain = data.mid(i, BlockSize);
        // A short rest is not enciphered itself but combined with the enciphered previous block.
        // Of 20 bytes, the last 4 meet the first 4 of that block, and the result has 20 bytes
        // again.
        previous =
            plain.size() == BlockSize ? cipher.Encrypt(Xor(plain, previous)) : Xor(plain, cipher.Encrypt(previous));
        data.replace(i, plain.size(), previous);
    }
    return data;
}

QByteArray TwofishDecrypt(const QByteArray &key, QByteArray data)
{
    const TTwofish cipher(key);
    QByteArray previous = cipher.Encrypt(QByteArray(BlockSize, '\0'));
    for (qsizetype i = 0; i < data.size(); i += BlockSize) {
        const QByteArray secret = data.mid(i, BlockSize);
        // The short rest needs Encrypt here too, as it must meet the same bytes as before.
        const QByteArray plain =
            secret.size() == BlockSize ? Xor(cipher.Decrypt(secret), previous) : Xor(secret, cipher.Encrypt(previous));
        data.replace(i, secret.size(), plain);
        // The chain runs over the enciphered blocks, not the plain ones.
        previous = secret;
    }
    return data;
}

static QByteArray KeyOf(const QString &passPhrase)
{
    // Half of the 64-byte digest, which selects the 256-bit cipher. Another derivation would make
    // earlier texts unreadable.
    return QCryptographicHash::hash(ToAnsi(passPhrase), QCryptographicHash::Sha512).left(32);
}

QString EncryptStr(const QString &text, const QString &passPhrase)
{
    if (text.isEmpty())
        return {};
    // Without the random block one known text would open every other short one under the same pass phrase.
    const QByteArray bytes = RandomPassPhrase(BlockSize) + ToAnsi(text);
    return QString::fromLatin1(TwofishEncrypt(KeyOf(passPhrase), bytes).toBase64());
}

QString DecryptStr(const QString &text, const QString &passPhrase)
{
    const auto decoded =
        QByteArray::fromBase64Encoding(text.trimmed().toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    const QByteArray &bytes = decoded.decoded;
    // Empty stays empty, as in EncryptStr. Otherwise the shortest valid text has 17 bytes: the
    // random block and one more.
    if (!decoded || (!bytes.isEmpty() && bytes.size() <= BlockSize))
        throw EDatabaseError(EDatabaseError::Conversion, "O texto cifrado não é válido.");
    return FromAnsi(TwofishDecrypt(KeyOf(passPhrase), bytes).mid(BlockSize));
}

#include "frame/login/password.h"

#include "platform/database/databaseerror.h"

#include <QStringList>

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

// "$scrypt$" cost "$" salt "$" hash. The cost stands with each hash, so that it can grow with the computers.
static const QString Mark = "$scrypt$";
constexpr int Cost = 15;  // 2^15 x 1 kB of memory, some 0.1 s
constexpr int SaltLength = 16;
constexpr int HashLength = 32;

static QByteArray Scrypt(const QString &secret, const QByteArray &salt, int cost)
{
    const QByteArray bytes = secret.normalized(QString::NormalizationForm_C).toUtf8();
    const quint64 blocks = quint64(1) << cost;
    QByteArray hash(HashLength, '\0');
    if (EVP_PBE_scrypt(bytes.constData(), size_t(bytes.size()),
                       reinterpret_cast<const unsigned char *>(salt.constData()), size_t(salt.size()), blocks, 8, 1,
                       2 * 1024 * blocks, reinterpret_cast<unsigned char *>(hash.data()), size_t(hash.size()))
        != 1)
        throw EDatabaseError(EDatabaseError::Other, "Não foi possível cifrar a password.");
    return hash;
}

QString HashSecret(const QString &secret)
{
    if (secret.isEmpty())
        return "";
    QByteArray salt(SaltLength, '\0');
    if (RAND_bytes(reinterpret_cast<unsigned char *>(salt.data()), int(salt.size())) != 1)
        throw EDatabaseError(EDatabaseError::Other, "Não foi possível cifrar a password.");
    return Mark + QString::number(Cost) + "$" + salt.toBase64() + "$" + Scrypt(secret, salt, Cost).toBase64();
}

bool IsHashed(const QString &stored)
{
    return stored.startsWith(Mark);
}

bool SecretMatches(const QString &entry, const QString &stored)
{
    if (!IsHashed(stored))
        return entry == stored;
    const QStringList parts = stored.mid(Mark.size()).split('$');
    const int cost = parts.first().toInt();
    if (parts.size() != 3 || cost < 1 || cost > 20 || entry.isEmpty())
        return false;
    const QByteArray hash = QByteArray::fromBase64(parts[2].toLatin1());
    const QByteArray tried = Scrypt(entry, QByteArray::fromBase64(parts[1].toLatin1()), cost);
    return hash.size() == tried.size() && CRYPTO_memcmp(hash.constData(), tried.constData(), size_t(hash.size())) == 0;
}

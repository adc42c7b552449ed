/*
 * Turns passwords and recovery answers into salted scrypt hashes and checks entries against them.
 * HashSecret builds the stored text from the recipe and key of NewPasswordKey; SecretMatches takes
 * it apart again and has PasswordKey repeat the calculation with the same salt and cost. A failure
 * of OpenSSL is thrown as EDatabaseError, while a malformed recipe gives an empty key, which
 * matches nothing.
 */
#include "frame/login/password.h"

#include "platform/database/databaseerror.h"

#include <QStringList>

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

// "$scrypt$" cost "$" salt "$" hash. The cost stands with each hash, so that it can grow with the computers.
static const QString Mark = "$scrypt$";
constexpr int Cost = 15;  // 2^15 x 1 kB of memory, some 0.1 s
// Keeps a damaged recipe from asking for any amount of memory: 2^20 x 1 kB is already 1 GB.
constexpr int HighestCost = 20;
constexpr int SaltLength = 16;
constexpr int HashLength = 32;

static QByteArray Scrypt(const QString &secret, const QByteArray &salt, int cost)
{
    // An accented letter can come as one code point or as letter plus accent; both must give the
    // same bytes.
    const QByteArray bytes = secret.normalized(QString::NormalizationForm_C).toUtf8();
    // 64 bits, because the memory limit below, twice what scrypt needs, reaches 2 x 1024 x 2^20 =
    // 2^31 at the highest cost, too much for an int.
    const quint64 blocks = quint64(1) << cost;
    QByteArray hash(HashLength, '\0');
    if (EVP_PBE_scrypt(bytes.constData(), size_t(bytes.size()),
                       reinterpret_cast<const unsigned char *>(salt.constData()), size_t(salt.size()), blocks, 8, 1,
                       2 * 1024 * blocks, reinterpret_cast<unsigned char *>(hash.data()), size_t(hash.size()))
        != 1)
        throw EDatabaseError(EDatabaseError::Other, "Não foi possível cifrar a password.");
    return hash;
}

TPasswordKey NewPasswordKey(const QString &password)
{
    QByteArray salt(SaltLength, '\0');
    if (RAND_bytes(reinterpret_cast<unsigned char *>(salt.data()), int(salt.size())) != 1)
        throw EDatabaseError(EDatabaseError::Other, "Não foi possível cifrar a password.");
    return {QString::number(Cost) + '$' + salt.toBase64(), Scrypt(password, salt, Cost)};
}

QByteArray PasswordKey(const QString &password, const QString &recipe)
{
    const QStringList parts = recipe.split('$');
    const int cost = parts.first().toInt();
    if (parts.size() != 2 || cost < 1 || cost > HighestCost)
        return {};
    return Scrypt(password, QByteArray::fromBase64(parts[1].toLatin1()), cost);
}

QStringList ReadingsOf(const QString &entry)
{
    QStringList readings{entry.trimmed(), entry};
    readings.removeDuplicates();
    return readings;
}

bool IsShortForSupervisor(const QString &password)
{
    constexpr int Short = 8;
    return password.trimmed().size() < Short;
}

QString HashSecret(const QString &secret)
{
    const QString plain = ReadingsOf(secret).first();
    if (plain.isEmpty())
        return "";
    const TPasswordKey hash = NewPasswordKey(plain);
    return Mark + hash.recipe + '$' + hash.key.toBase64();
}

bool IsHashed(const QString &stored)
{
    return stored.startsWith(Mark);
}

static bool Matches(const QString &entry, const QString &stored)
{
    if (!IsHashed(stored))
        return entry == stored;
    if (entry.isEmpty())
        return false;
    const QByteArray hash = QByteArray::fromBase64(stored.section('$', -1).toLatin1());
    // From "$scrypt$15$S$H" this takes the recipe "15$S"; the line above took H. Base64 has no "$"
    // that could upset the split.
    const QByteArray tried = PasswordKey(entry, stored.mid(Mark.size()).section('$', 0, -2));
    // The lengths are checked first, as CRYPTO_memcmp reads 32 bytes of both. Its time does not
    // tell where they differ.
    return hash.size() == HashLength && tried.size() == HashLength
           && CRYPTO_memcmp(hash.constData(), tried.constData(), HashLength) == 0;
}

bool SecretMatches(const QString &entry, const QString &stored)
{
    return std::ranges::any_of(ReadingsOf(entry),
                               [&stored](const QString &reading) { return Matches(reading, stored); });
}

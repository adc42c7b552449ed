/*
 * Enciphers outside passwords for the database and reads them back, choosing the key by the mark
 * in front.
 */
#include "certification/storedsecret.h"

#include "platform/database/databaseerror.h"
#include "platform/system/installation.h"
#include "platform/text/cipher.h"

// Tells secrets under the installation's key from those that came with older data.
static constexpr QLatin1String OwnMark("inst:");

QString EncipherSecret(const QString &secret, PassPhrase purpose)
{
    return OwnMark + EncryptStr(secret, GetPassPhrase(purpose));
}

QString DecipherSecret(const QString &stored, PassPhrase purpose)
{
    const bool own = stored.startsWith(OwnMark);
    const char *olderKey = purpose == PassPhrase::TaxAuthority ? "senha-at-antiga" : "plataformas-antiga";
    // A missing key of the installation raises here, outside the try; a missing older one only
    // gives an empty text.
    const QString key = own ? GetPassPhrase(purpose) : QString::fromLatin1(ReadKeyFile(olderKey).trimmed());
    if (key.isEmpty())
        return {};
    try {
        // The mark is not part of the cipher text and must come off first.
        return DecryptStr(own ? stored.mid(OwnMark.size()) : stored, key);
    } catch (const EDatabaseError &) {
        return {};
    }
}

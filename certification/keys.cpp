/*
 * Hands out the installation's keys, pass phrases and certificate number, reading each file on
 * first use and keeping it in one ring shared by the whole program. Content fills the ring,
 * Required adds an error for what is missing, and the other functions build on these two. After
 * the files change, ForgetKeys has to be called, or the old contents stay in use.
 */
#include "certification/keys.h"

#include "certification/keysetup.h"
#include "platform/database/databaseerror.h"
#include "platform/system/installation.h"

namespace {

// What has been read so far, so that a document costs no file and no parsing.
struct TKeyRing
{
    QHash<QString, QByteArray> files;
    TSealKey seal;
    QHash<QString, TSealKey> earlierSeals;
    TRsaKey signing;
};

TKeyRing &Ring()
{
    static TKeyRing ring;
    return ring;
}

}  // namespace

QString EnsureInstallationKeys()
{
    return KeysProblem(SettleKeys());
}

void ForgetKeys()
{
    Ring() = {};
}

static QByteArray Content(const QString &file)
{
    // An empty content is kept as well, so a file that is added later goes unnoticed until
    // ForgetKeys.
    if (!Ring().files.contains(file))
        Ring().files.insert(file, ReadKeyFile(file).trimmed());
    return Ring().files.value(file);
}

static QByteArray Required(const QString &file)
{
    const QByteArray content = Content(file);
    if (content.isEmpty())
        throw EDatabaseError(EDatabaseError::NotFound, "Falta a chave da instalação:\r" + KeyFolder() + '/' + file);
    return content;
}

QString GetPassPhrase(PassPhrase purpose)
{
    return QString::fromLatin1(
        Required(purpose == PassPhrase::TaxAuthority ? KeyFile::TaxAuthority : KeyFile::Platforms));
}

TSealKey SealKey()
{
    // An empty id marks a seal that has not been read yet.
    if (Ring().seal.id.isEmpty())
        Ring().seal = TSealKey::Of(Required(KeyFile::Seal));
    return Ring().seal;
}

TRsaKey SigningKey()
{
    if (!Ring().signing)
        Ring().signing = TRsaKey::FromPrivate(Required(KeyFile::Signing));
    if (!Ring().signing)
        throw EDatabaseError(EDatabaseError::Damaged, KeysProblem(KeyState::BadSigningKey));
    return Ring().signing;
}

std::optional<TSealKey> FindSealKey(const QString &id)
{
    if (id == SealKey().id)
        return SealKey();
    if (!Ring().earlierSeals.contains(id)) {
        // All earlier seals are taken from the vault at one opening. An id that is not among them
        // opens it again at each call.
        const auto vault = OpenVault(SealKey());
        if (!vault)
            throw EDatabaseError(EDatabaseError::Other, KeysHaveChanged);
        for (const QByteArray &phrase : vault->earlierSealKeys) {
            const TSealKey key = TSealKey::Of(phrase);
            Ring().earlierSeals.insert(key.id, key);
        }
    }
    return Ring().earlierSeals.contains(id) ? std::optional(Ring().earlierSeals.value(id)) : std::nullopt;
}

QString SigningKeyVersion()
{
    const int version = VersionInUse(SigningKey().PublicKey(), SealKey().id);
    // Version 0 means that the database does not use this pair of keys.
    return version == 0 ? QString() : QString::number(version);
}

QString GetSoftwareCertNumber()
{
    // Content and not Required, since a program without a certificate is allowed to go on.
    const QString number = QString::fromLatin1(Content(KeyFile::Certificate));
    return number.isEmpty() ? "0" : number;
}

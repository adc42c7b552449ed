#include "certification/keys.h"

#include "certification/seal.h"
#include "frame/data/adminlog.h"
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "platform/database/databaseerror.h"
#include "platform/system/installation.h"

#include <QCryptographicHash>

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>

static const char *const SigningKeyFile = "assinatura.pem";
static const char *const CertificateFile = "certificado";
static const char *const FingerprintProp = "ChavesInstalacao";
static constexpr std::array AllPassPhrases{PassPhrase::Seal, PassPhrase::TaxAuthority, PassPhrase::Platforms};

static const char *FileOf(PassPhrase purpose)
{
    switch (purpose) {
    case PassPhrase::Seal: return "selo";
    case PassPhrase::TaxAuthority: return "senha-at";
    case PassPhrase::Platforms: return "plataformas";
    }
    Q_UNREACHABLE();
}

// The files are read once after each EnsureInstallationKeys.
static std::map<QString, QByteArray> readFiles;
static TSealKey sealKey;

static QByteArray Required(const char *file)
{
    QByteArray &content = readFiles[file];
    if (content.isEmpty())
        content = ReadKeyFile(file).trimmed();
    if (content.isEmpty())
        throw EDatabaseError(EDatabaseError::NotFound, "Falta a chave da instalação:\r" + KeyFolder() + '/' + file);
    return content;
}

QString GetPassPhrase(PassPhrase purpose)
{
    return QString::fromLatin1(Required(FileOf(purpose)));
}

const TSealKey &SealKey()
{
    if (sealKey.phrase.isEmpty()) {
        const QByteArray phrase = Required(FileOf(PassPhrase::Seal));
        sealKey = {QCryptographicHash::hash(phrase, QCryptographicHash::Sha256).toHex().left(12), phrase};
    }
    return sealKey;
}

std::optional<TSealKey> FindSealKey(const QString &id)
{
    return id == SealKey().id ? std::optional(SealKey()) : std::nullopt;
}

QByteArray SigningKey()
{
    return Required(SigningKeyFile);
}

QString SigningKeyVersion()
{
    return QString::number(std::max(GetAppProp(FingerprintProp, AppPropOwner::Everybody).prop2.toInt(), 1));
}

QString GetSoftwareCertNumber()
{
    const QString number = QString::fromLatin1(ReadKeyFile(CertificateFile)).trimmed();
    return number.isEmpty() ? "0" : number;
}

static QByteArray NewSigningKey()
{
    // The tax authority takes signatures of 172 characters, which are those of 1024 bits.
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(EVP_RSA_gen(1024), EVP_PKEY_free);
    const std::unique_ptr<BIO, decltype(&BIO_free)> memory(BIO_new(BIO_s_mem()), BIO_free);
    if (!key || !PEM_write_bio_PrivateKey(memory.get(), key.get(), nullptr, nullptr, 0, nullptr, nullptr))
        throw EDatabaseError(EDatabaseError::Other, "Erro ao criar a chave de assinatura.");
    char *text = nullptr;
    const long length = BIO_get_mem_data(memory.get(), &text);
    return {text, length};
}

// Tells keys apart without giving them away.
static QString Fingerprint()
{
    QCryptographicHash hash(QCryptographicHash::Sha256);
    hash.addData(SigningKey());
    hash.addData(Required(FileOf(PassPhrase::Seal)));
    return hash.result().toHex();
}

static bool HasAllKeys()
{
    return !ReadKeyFile(SigningKeyFile).isEmpty()
           && std::none_of(AllPassPhrases.begin(), AllPassPhrases.end(),
                           [](PassPhrase purpose) { return ReadKeyFile(FileOf(purpose)).isEmpty(); });
}

static void MakeMissingKeys()
{
    if (ReadKeyFile(SigningKeyFile).isEmpty())
        WriteKeyFile(SigningKeyFile, NewSigningKey());
    for (const PassPhrase purpose : AllPassPhrases) {
        if (ReadKeyFile(FileOf(purpose)).isEmpty())
            WriteKeyFile(FileOf(purpose), RandomPassPhrase(purpose == PassPhrase::TaxAuthority ? 12 : 32));
    }
}

static void NoteKeys(int version)
{
    if (!SetAppProp(FingerprintProp, {.prop1 = Fingerprint(), .prop2 = QString::number(version)},
                    AppPropOwner::Everybody))
        throw EDatabaseError(EDatabaseError::Other, "Erro ao registar as chaves da instalação na base de dados.");
}

QString EnsureInstallationKeys()
{
    readFiles.clear();
    sealKey = {};
    const QString known = GetAppProp(FingerprintProp, AppPropOwner::Everybody).prop1;
    const QString remedy =
        "\r\rCopie para este posto a pasta das chaves do posto onde a base de dados foi criada:\r" + KeyFolder();
    if (known.isEmpty()) {
        MakeMissingKeys();
        NoteKeys(1);
    } else if (!HasAllKeys()) {
        return "Este posto não tem as chaves com que os documentos são assinados." + remedy;
    } else if (known != Fingerprint()) {
        return "As chaves deste posto não são as desta base de dados." + remedy;
    }
    return {};
}

void ReplaceInstallationKeys()
{
    MakeMissingKeys();
    TTransaction transaction;
    AcceptLostSeals();
    // Nobody can read it any more; it has to be typed again.
    ExecSQL("UPDATE EMPRESA SET ENVDIR_SENHA = NULL");
    NoteKeys(SigningKeyVersion().toInt() + 1);
    AdminLog(LogCategory::Settings, 0, "Chaves da instalação substituídas");
    transaction.Commit();
}

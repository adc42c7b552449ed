/*
 * Reads and writes the vault rows and the numbered list of public signing keys; in both tables the
 * highest version is the one in use. OpenVault unlocks the newest row into a TVault, AddVault puts
 * a new row on top, and StoreVault rewrites the row that a vault was read from. For that it needs
 * the version and revision that OpenVault noted. No transaction is opened here, so callers with
 * several steps bring their own.
 */
#include "certification/keyvault.h"

#include "frame/data/rows.h"
#include "platform/text/secretbox.h"

#include <QCryptographicHash>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QMessageAuthenticationCode>

// In hex digits. Stored ids have this length, and seals of documents are cut to it for comparison,
// so another value would make the stored ids match no key.
constexpr int IdLength = 12;

TSealKey TSealKey::Of(const QByteArray &phrase)
{
    // Even empty input has a hash. Without this check a workstation that has no seal key would
    // seem to have one.
    if (phrase.isEmpty())
        return {};
    return {QCryptographicHash::hash(phrase, QCryptographicHash::Sha256).toHex().left(IdLength), phrase};
}

QString DatabaseSealId()
{
    for (const char *sql :
         {"SELECT FIRST 1 CS_ID FROM CHAVES_SELO ORDER BY CS_VERSAO DESC",
          "SELECT FIRST 1 DCC_CHK FROM DOC_CAB_CLI WHERE DCC_CHK <> '' ORDER BY CODIGO_DOCUMENTO DESC",
          "SELECT FIRST 1 CS_ID FROM CHAVES_SUPERVISOR"}) {
        // An empty answer passes the question on: first the list of keys, then the newest sealed
        // document, whose seal begins with the id, then the keys kept for supervisors.
        if (const QString text = ReadValue(sql).toString(); !text.isEmpty())
            return text.left(IdLength);
    }
    return {};
}

bool WasSealKey(const QString &id)
{
    return RowExists("SELECT 1 FROM CHAVES_SELO WHERE CS_ID = :ID", {{"ID", id}});
}

static QByteArray VaultKey(const TSealKey &key)
{
    // The phrase is the HMAC key and the word the message, so the vault has a key of its own,
    // apart from the phrase itself. With another word the stored vaults would no longer open.
    return QMessageAuthenticationCode::hash("cofre", key.phrase, QCryptographicHash::Sha256);
}

static QByteArray Locked(const TSealKey &key, const TVault &vault)
{
    QJsonObject files;
    for (const auto &[name, file] : vault.files.asKeyValueRange()) {
        // File content may be any bytes, which JSON text cannot hold, hence Base64. The time goes
        // along because ExchangeFiles compares it.
        files[name] = QJsonObject{{"content", QString::fromLatin1(file.content.toBase64())},
                                  {"changed", file.changed.toMSecsSinceEpoch()}};
    }
    QJsonArray earlier;
    for (const QByteArray &phrase : vault.earlierSealKeys)
        earlier << QString::fromLatin1(phrase);
    return LockSecret(VaultKey(key), QJsonDocument(QJsonObject{{"files", files}, {"earlier", earlier}}).toJson());
}

std::optional<TVault> OpenVault(const TSealKey &key)
{
    const auto row = ReadRow("SELECT FIRST 1 CS_VERSAO, CS_REVISAO, CS_COFRE FROM CHAVES_SELO ORDER BY CS_VERSAO DESC");
    const auto text = row ? UnlockSecret(VaultKey(key), row->Bytes("CS_COFRE")) : std::nullopt;
    if (!text)
        return {};
    const QJsonObject content = QJsonDocument::fromJson(*text).object();
    TVault vault{.version = row->Int("CS_VERSAO"), .revision = row->Int("CS_REVISAO")};
    const QJsonObject files = content["files"].toObject();
    for (const QString &name : files.keys()) {
        vault.files[name] = {QByteArray::fromBase64(files[name]["content"].toString().toLatin1()),
                             QDateTime::fromMSecsSinceEpoch(files[name]["changed"].toInteger())};
    }
    for (const QJsonValue phrase : content["earlier"].toArray())
        vault.earlierSealKeys << phrase.toString().toLatin1();
    return vault;
}

void AddVault(const TSealKey &key, const TVault &vault)
{
    // The maximum of an empty table is NULL and reads as 0, so the first row gets 1. The version
    // inside the given vault plays no part.
    InsertRow("CHAVES_SELO", {{"CS_VERSAO", ReadValue("SELECT MAX(CS_VERSAO) FROM CHAVES_SELO").toInt() + 1},
                              {"CS_ID", key.id},
                              {"CS_COFRE", Locked(key, vault)}});
}

void StoreVault(const TSealKey &key, const TVault &vault)
{
    // Two workstations may both open revision 4. The first to store makes it 5; the second then
    // finds no row with 4, updates none and throws. The vault in memory keeps its old revision, so
    // it must be opened again before it is stored a second time.
    if (ExecSQLCounted("UPDATE CHAVES_SELO SET CS_COFRE = :COFRE, CS_REVISAO = CS_REVISAO + 1"
                       " WHERE CS_VERSAO = :VERSAO AND CS_REVISAO = :REVISAO",
                       {{"COFRE", Locked(key, vault)}, {"VERSAO", vault.version}, {"REVISAO", vault.revision}})
        != 1)
        throw EDatabaseError(EDatabaseError::RecordChanged,
                             "As chaves foram entretanto alteradas noutro posto. Tentar novamente.");
}

int NewestSigningVersion()
{
    return ReadValue("SELECT MAX(CA_VERSAO) FROM CHAVES_ASSINATURA").toInt();
}

int SigningVersionOf(const QByteArray &publicKey)
{
    return ReadValue("SELECT MAX(CA_VERSAO) FROM CHAVES_ASSINATURA WHERE CA_PUBLICA = :PUBLICA",
                     {{"PUBLICA", QString::fromLatin1(publicKey)}})
        .toInt();
}

QByteArray PublicSigningKey(int version)
{
    return ReadValue("SELECT CA_PUBLICA FROM CHAVES_ASSINATURA WHERE CA_VERSAO = :VERSAO", {{"VERSAO", version}})
        .toString()
        .toLatin1();
}

QByteArray NewestSigningKey()
{
    return ReadValue("SELECT FIRST 1 CA_PUBLICA FROM CHAVES_ASSINATURA ORDER BY CA_VERSAO DESC").toString().toLatin1();
}

void AddSigningVersion(int version, const QByteArray &publicKey)
{
    InsertRow("CHAVES_ASSINATURA", {{"CA_VERSAO", version}, {"CA_PUBLICA", QString::fromLatin1(publicKey)}});
}

int VersionInUse(const QByteArray &publicKey, const QString &sealId)
{
    // One statement checks both keys at the same moment. With versions 1 to 3 listed, the key of
    // version 2 gives 0, and so does the newest key beside a replaced seal key.
    return ReadValue(
               "SELECT CA_VERSAO FROM CHAVES_ASSINATURA"
               " WHERE CA_VERSAO = (SELECT MAX(CA_VERSAO) FROM CHAVES_ASSINATURA) AND CA_PUBLICA = :PUBLICA"
               " AND (SELECT FIRST 1 CS_ID FROM CHAVES_SELO ORDER BY CS_VERSAO DESC) = :SELO",
               {{"PUBLICA", QString::fromLatin1(publicKey)}, {"SELO", sealId}})
        .toInt();
}

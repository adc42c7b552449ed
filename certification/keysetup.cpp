/*
 * Brings three things into agreement: the key files of the workstation, the vault in the newest
 * row of the database, and the list of signing versions. SettleKeys goes from the seal key to the
 * vault that it opens, then to the signing key, and exchanges the remaining files only once that
 * one is settled. The other entry points carry out decisions that it leaves open. Those that go
 * through OwnVault need a seal key in the folder that opens the vault, and throw otherwise.
 */
#include "certification/keysetup.h"

#include "certification/keys.h"
#include "certification/seal.h"
#include "certification/supervisorkeys.h"
#include "frame/data/adminlog.h"
#include "frame/data/rows.h"
#include "frame/links.h"
#include "platform/system/installation.h"

#include <QFileInfo>
#include <QScopeGuard>

// Stored passwords are enciphered under these, so the vault's hold.
static const QStringList PassPhraseFiles{KeyFile::TaxAuthority, KeyFile::Platforms};
// People put these into the key folder of any workstation, so the newest holds.
static const QStringList GivenFiles{KeyFile::Certificate, "at-publica.pem", "at-cliente.pem", "senha-at-antiga",
                                    "plataformas-antiga"};
// The seal key is not among them: it is checked by its id beforehand, and could not be fetched
// from a vault that it opens itself. This has to stay below PassPhraseFiles, since statics of one
// file are initialised in order.
static const QStringList NeededFiles = QStringList{KeyFile::Signing} + PassPhraseFiles;

constexpr int PhraseLength = 32;
constexpr int TaxAuthorityPhraseLength = 12;

static TKeyFile OwnFile(const QString &name)
{
    return {ReadKeyFile(name), QFileInfo(KeyFolder() + '/' + name).lastModified()};
}

static bool Lacks(const QString &name)
{
    return ReadKeyFile(name).trimmed().isEmpty();
}

static void PutFile(const QString &name, const TKeyFile &file)
{
    // Equal content leaves the file and its time alone. Empty content does not take this way out:
    // what lies there is set aside and nothing replaces it.
    if (!file.content.isEmpty() && ReadKeyFile(name) == file.content)
        return;
    SetKeyFileAside(name);
    if (!file.content.isEmpty())
        WriteKeyFile(name, file.content, file.changed);
}

static TRsaKey OwnSigningKey()
{
    return TRsaKey::FromPrivate(ReadKeyFile(KeyFile::Signing));
}

TSealKey WorkstationSealKey()
{
    return TSealKey::Of(ReadKeyFile(KeyFile::Seal).trimmed());
}

static void MakeMissingKeys()
{
    if (Lacks(KeyFile::Signing))
        PutFile(KeyFile::Signing, {TRsaKey::Generate()});
    if (Lacks(KeyFile::TaxAuthority))
        PutFile(KeyFile::TaxAuthority, {RandomPassPhrase(TaxAuthorityPhraseLength)});
    for (const char *name : {KeyFile::Platforms, KeyFile::Seal}) {
        if (Lacks(name))
            PutFile(name, {RandomPassPhrase(PhraseLength)});
    }
}

static TVault VaultOfOwnFiles()
{
    TVault vault;
    for (const QString &name : NeededFiles + GivenFiles) {
        if (!Lacks(name))
            vault.files[name] = OwnFile(name);
    }
    return vault;
}

// Where the list of versions is empty, the documents still tell how far it went.
static int LastVersionUsed()
{
    if (const int version = NewestSigningVersion())
        return version;
    // The version is what stands before the first hyphen: "3-x" gives 3. Without a signed
    // document, or without a number there, the result is 0.
    return ReadValue("SELECT FIRST 1 HASHCONTROL FROM DOC_CAB_CLI WHERE HASH <> '' ORDER BY CODIGO_DOCUMENTO DESC")
        .toString()
        .section('-', 0, 0)
        .toInt();
}

static bool IsNewestVersion(const TRsaKey &key)
{
    // With an empty list the newest key is empty too, and an invalid key must not pass as equal to
    // it.
    return key && key.PublicKey() == NewestSigningKey();
}

static KeyState SettleSigningKey(const TKeyFile &kept)
{
    const TRsaKey found = OwnSigningKey();
    if (IsNewestVersion(found))
        return KeyState::Ready;
    // A listed key that is not the newest is merely outdated, say version 2 after another
    // workstation installed 3, and gives way to the vault's copy. An unlisted or invalid one stays
    // where it is, so that the user hears of it.
    if (Lacks(KeyFile::Signing) || (found && SigningVersionOf(found.PublicKey()) > 0))
        PutFile(KeyFile::Signing, kept);
    const TRsaKey own = OwnSigningKey();
    if (!own)
        return KeyState::BadSigningKey;
    if (IsNewestVersion(own))
        return KeyState::Ready;
    // Only an empty list lets a key in without a supervisor, and then only the key that the vault
    // already holds.
    if (NewestSigningVersion() != 0 || own.PublicKey() != TRsaKey::FromPrivate(kept.content).PublicKey())
        return KeyState::NewSigningKey;
    // The key keeps the number that the documents name: if the last one says 3, it becomes version
    // 3, not 4. Without signed documents it becomes 1.
    AddSigningVersion(std::max(LastVersionUsed(), 1), own.PublicKey());
    return KeyState::Ready;
}

// True when the vault has got something new.
static bool ExchangeFiles(TVault &vault)
{
    bool changed = false;
    for (const QString &name : NeededFiles + GivenFiles) {
        const TKeyFile own = OwnFile(name);
        const TKeyFile kept = vault.files.value(name);
        if (own.content == kept.content)
            continue;
        const bool ownIsNewer = GivenFiles.contains(name) && (kept.content.isEmpty() || own.changed > kept.changed);
        // The signing key goes from the folder to the vault, because the callers have settled or
        // listed it before. Of two given files the later one wins; one that the vault lacks is
        // taken whatever its time.
        if (name == KeyFile::Signing || (ownIsNewer && !own.content.isEmpty())) {
            vault.files[name] = own;
            changed = true;
        } else {
            PutFile(name, kept);
        }
    }
    return changed;
}

KeyState SettleKeys()
{
    const auto forget = qScopeGuard(ForgetKeys);
    QString wanted = DatabaseSealId();
    if (wanted.isEmpty()) {
        MakeMissingKeys();
        // That takes long enough for another new workstation to have stored its own.
        wanted = DatabaseSealId();
    }
    const TSealKey key = WorkstationSealKey();
    // If another workstation was quicker, its id is found here and the keys just made do not fit.
    // If the id is still empty, nobody has stored a vault, and the one added below becomes the
    // first.
    if (!wanted.isEmpty() && key.id != wanted)
        return KeyState::Missing;

    TTransaction transaction;
    std::optional<TVault> vault = OpenVault(key);
    if (!vault) {
        // A workstation that has the keys also mends a vault that was deleted or damaged.
        if (std::ranges::any_of(NeededFiles, Lacks))
            return KeyState::Missing;
        if (!OwnSigningKey())
            return KeyState::BadSigningKey;
        AddVault(key, VaultOfOwnFiles());
        // Opened again for the version and revision of the new row, by which StoreVault finds it.
        // VaultOfOwnFiles leaves both at 0.
        vault = OpenVault(key);
    }
    const KeyState state = SettleSigningKey(vault->files.value(KeyFile::Signing));
    // A certificate number comes with its key, and waits for the same decision.
    if (state == KeyState::Ready && ExchangeFiles(*vault))
        StoreVault(key, *vault);
    transaction.Commit();
    return state;
}

static QString HowToGetKeys()
{
    const QStringList holders = KeyHolders();
    if (!holders.isEmpty())
        return "Para as receber, basta que um destes supervisores entre neste posto: " + holders.join(", ") + ".";
    return "Para as receber, um supervisor tem de entrar primeiro num posto que as tenha e depois neste. Também se pode"
           " copiar desse posto a pasta das chaves:\r"
           + KeyFolder();
}

QString KeysProblem(KeyState state)
{
    const QString file = KeyFolder() + '/' + KeyFile::Signing;
    switch (state) {
    case KeyState::Ready: return {};
    case KeyState::Missing:
        return "Este posto não tem as chaves com que os documentos são assinados.\r\r" + HowToGetKeys();
    case KeyState::NewSigningKey:
        return "Este posto tem uma chave de assinatura nova, que só um supervisor pode pôr em uso:\r" + file;
    case KeyState::BadSigningKey:
        return "A chave de assinatura não é válida:\r" + file
               + "\r\rTem de ser uma chave privada RSA de 1024 bits, em formato PEM e sem password. Apagado o ficheiro,"
               + " volta a chave que estava em uso.";
    }
    Q_UNREACHABLE();
}

void TakeSealKey(const TSealKey &key)
{
    const TSealKey before = WorkstationSealKey();
    if (!before.id.isEmpty()) {
        // They belong to the seal key that goes, maybe that of another business.
        SetKeyFileAside(KeyFile::Signing);
        SetKeyFileAside(KeyFile::Certificate);
    }
    PutFile(KeyFile::Seal, {key.phrase});
    SettleKeys();
    // A seal key from another database has no row here, so its phrase does not get into this
    // vault.
    if (WasSealKey(before.id))
        KeepEarlierSealKey(before);
}

static TVault OwnVault()
{
    const auto vault = OpenVault(WorkstationSealKey());
    if (!vault)
        throw EDatabaseError(EDatabaseError::Other, KeysHaveChanged);
    return *vault;
}

void KeepEarlierSealKey(const TSealKey &key)
{
    TVault vault = OwnVault();
    if (vault.earlierSealKeys.contains(key.phrase))
        return;
    vault.earlierSealKeys << key.phrase;
    StoreVault(WorkstationSealKey(), vault);
}

void InstallSigningKey()
{
    ForgetKeys();
    TTransaction transaction;
    const int version = LastVersionUsed() + 1;
    AddSigningVersion(version, SigningKey().PublicKey());
    TVault vault = OwnVault();
    // The number that came with the key holds, however old its file is.
    if (!Lacks(KeyFile::Certificate))
        vault.files[KeyFile::Certificate] = {ReadKeyFile(KeyFile::Certificate), QDateTime::currentDateTime()};
    ExchangeFiles(vault);
    // Throws when another workstation has stored the vault since OwnVault read it. Commit is then
    // not reached.
    StoreVault(SealKey(), vault);
    transaction.Commit();
    ForgetKeys();
    AdminLog(LogCategory::Settings, 0, "Nova chave de assinatura, versão " + QString::number(version));
}

bool HasUncertifiedDocs()
{
    // An earlier program may have had a certificate, which its registrations name.
    return OwnVault().files.value(KeyFile::Certificate).content.isEmpty()
           && RowExists(
               "SELECT 1 FROM SERIES_VAL JOIN DOC_CAB_CLI ON DCC_SRSV_ID = SRSV_ID WHERE SRSV_NUM_SOFTWARE = 0");
}

void DeclineSigningKey()
{
    const TVault vault = OwnVault();
    for (const char *name : {KeyFile::Signing, KeyFile::Certificate})
        PutFile(name, vault.files.value(name));
    ForgetKeys();
}

void ReplaceLostKeys()
{
    MakeMissingKeys();
    ForgetKeys();
    TTransaction transaction;
    AddVault(SealKey(), VaultOfOwnFiles());
    // The signing key may have outlived the seal key. If it is still the newest version, it goes
    // on under its number.
    if (!IsNewestVersion(SigningKey()))
        AddSigningVersion(LastVersionUsed() + 1, SigningKey().PublicKey());
    AcceptLostSeals();
    ExecSQL("UPDATE EMPRESA SET ENVDIR_SENHA = NULL");
    if (Links().clearPlatformCredentials)
        Links().clearPlatformCredentials();
    KeepKeysForWaitingSupervisor();
    transaction.Commit();
    AdminLog(LogCategory::Settings, 0, "Chaves da instalação substituídas");
}

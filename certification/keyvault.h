#pragma once

#include <QDateTime>
#include <QMap>

#include <optional>

// What the database knows of the keys. The seal key is the root of all: it opens the vault with the others, and lies in
// the database only under supervisors' passwords (supervisorkeys.h).

struct TSealKey
{
    QString id = {};  // tells keys apart without giving them away; empty without a key
    QByteArray phrase = {};

    static TSealKey Of(const QByteArray &phrase);
};

// The seal key that the database uses, told by its seals where the list of keys was deleted. Empty for a database that
// never had one.
QString DatabaseSealId();
bool WasSealKey(const QString &id);

struct TKeyFile
{
    QByteArray content = {};
    QDateTime changed = {};
};

struct TVault
{
    QMap<QString, TKeyFile> files = {};
    QByteArrayList earlierSealKeys = {};
    int version = 0;  // of the row that it was read from
    int revision = 0;
};
// Nothing when there is none, or this key does not open it.
std::optional<TVault> OpenVault(const TSealKey &key);
// Makes this the seal key of the database.
void AddVault(const TSealKey &key, const TVault &vault);
// Raises EDatabaseError::RecordChanged when another workstation has stored it since it was opened.
void StoreVault(const TSealKey &key, const TVault &vault);

// The newest version of the signing key; 0 while there is none.
int NewestSigningVersion();
// 0 for a key that the database never had.
int SigningVersionOf(const QByteArray &publicKey);
// Empty for a version that the database never had.
QByteArray PublicSigningKey(int version);
QByteArray NewestSigningKey();
void AddSigningVersion(int version, const QByteArray &publicKey);
// The version of the signing key, when both keys are those in use; else 0.
int VersionInUse(const QByteArray &publicKey, const QString &sealId);

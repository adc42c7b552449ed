#pragma once

#include <QString>

#include <optional>

// What the installation signs, seals and enciphers with. Every workstation of a database needs the same keys; they are
// files in KeyFolder().

// The first start makes the keys. Answers a text for the user when this workstation lacks the keys with which the
// database was written, or has others; then nothing was made.
QString EnsureInstallationKeys();

// For when the keys are lost for good: this workstation's keys, new ones if it has none, become those of the database.
// Documents sealed under the old ones keep their seals, which nobody can verify any more.
void ReplaceInstallationKeys();

enum class PassPhrase {
    Seal,          // integrity seal of documents
    TaxAuthority,  // stored password of the company's sub-user at the tax authority
    Platforms      // stored credentials of signing and invoicing platforms
};
// Raises EDatabaseError when there is none.
QString GetPassPhrase(PassPhrase purpose);

struct TSealKey
{
    QString id = {};  // tells keys apart without giving them away
    QByteArray phrase = {};
};
// Raises EDatabaseError when there is none.
const TSealKey &SealKey();
std::optional<TSealKey> FindSealKey(const QString &id);

// Private RSA key, PEM. Raises EDatabaseError when there is none.
QByteArray SigningKey();
// "1" until lost keys are replaced. Documents name the version that signed them.
QString SigningKeyVersion();

// Number of the program's certificate at the tax authority; "0" without one.
QString GetSoftwareCertNumber();

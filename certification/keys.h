#pragma once

#include "certification/keyvault.h"
#include "certification/rsakey.h"

// What the installation signs, seals and enciphers with. Every workstation of a database needs the same keys. It has
// them as files in KeyFolder(), which are read once after each EnsureInstallationKeys.

namespace KeyFile {
constexpr const char *Seal = "selo";
constexpr const char *Signing = "assinatura.pem";
constexpr const char *TaxAuthority = "senha-at";
constexpr const char *Platforms = "plataformas";
constexpr const char *Certificate = "certificado";
}  // namespace KeyFile

// Makes the keys of a new database, and brings this workstation's up to date (keysetup.h). Answers a text for the user
// when it cannot issue documents.
QString EnsureInstallationKeys();
// The files have changed.
void ForgetKeys();

enum class PassPhrase {
    TaxAuthority,  // stored password of the company's sub-user at the tax authority
    Platforms      // stored credentials of signing and invoicing platforms
};
// These raise EDatabaseError when there is none.
QString GetPassPhrase(PassPhrase purpose);
TSealKey SealKey();
TRsaKey SigningKey();

// The key under which a seal says that it was made; nothing when it is lost. Raises EDatabaseError when this
// workstation cannot tell, because the database has other keys by now.
std::optional<TSealKey> FindSealKey(const QString &id);

// Documents name the version of the key that signed them. Empty when the database uses other keys than this
// workstation by now: then nothing may be issued.
QString SigningKeyVersion();
constexpr const char *KeysHaveChanged =
    "As chaves com que os documentos são assinados foram alteradas noutro posto.\r\r"
    "Sair do programa e voltar a entrar para as receber.";

// Number of the program's certificate at the tax authority; "0" without one.
QString GetSoftwareCertNumber();

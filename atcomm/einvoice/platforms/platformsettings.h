#pragma once

#include "frame/links.h"

#include <QDateTime>

// The two outside platforms: Saphety delivers electronic invoices and PDF files, Multicert signs PDF files. Which of
// their services are used is the company's setting; accounts are those of one user in one company. All raise
// EDatabaseError.

namespace Platform {
inline const QString Saphety = "Saphety";
inline const QString Multicert = "Multicert";
}  // namespace Platform

struct TEInvoiceFlags
{
    bool saphety = false;
    bool saphetyPdf = false;
    bool saphetyXml = false;
    bool multicert = false;
    bool multicertDefault = false;

    bool operator==(const TEInvoiceFlags &) const = default;
};
TEInvoiceFlags LoadEInvoiceSettings();
void SaveEInvoiceSettings(const TEInvoiceFlags &flags);
TPdfSigning PdfSigning();

inline const QString WhereAccountsAre =
    "\r\rOs dados de acesso indicam-se em \"Diversos\\Configurações diversas\\Configurar integrações\".";

struct TPlatformAccount
{
    QString user = {};
    QString password = {};

    bool IsComplete() const { return !user.isEmpty() && !password.isEmpty(); }
    bool operator==(const TPlatformAccount &) const = default;
};
TPlatformAccount GetPlatformCredentials(const QString &platform);
// A token of the account before is forgotten.
void SetPlatformCredentials(const QString &platform, const TPlatformAccount &account);
// Older versions kept the user's Saphety account in the clear. A failure leaves it for the next start.
void MoveOldPlatformCredentials();
// Accounts and tokens of all users and companies.
void ClearPlatformCredentials();

// What the signing service gave the user's account, kept for all of that user's workstations.
struct TSigningToken
{
    QString token = {};
    QDateTime expires = {};
};
TSigningToken LoadSigningToken();
void SaveSigningToken(const TSigningToken &token);

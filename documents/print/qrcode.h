#pragma once

#include "documents/clientdoc.h"

class QImage;

// The tax authority's QR code of a stored document.

bool QRCodeInForce(const QDate &date);

// What the code says of money, in currency 1. Without any, it is that of a guide that is printed without amounts.
struct TQRAmounts
{
    std::vector<TVATGroup> groups = {};
    long double vat = 0;
    long double total = 0;  // before withholding
    long double withholding = 0;
};
// Of any header; receipts bring amounts of their own.
QString QRCodeContent(const TClientDoc &doc, const TQRAmounts &amounts);
QString BuildQRCodeContentAT(const TClientDoc &doc, bool noAmounts = false);

// With its margin, for a template's item.
QImage DrawQRCodeImage(const QString &content);

// The 1st, 11th, 21st and 31st, as far as the signature has them.
QString SignatureCharacters(const QString &hash);

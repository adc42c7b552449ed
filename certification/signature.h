#pragma once

#include <QDateTime>
#include <QString>

// The signature of a text under the installation's key: RSA, SHA-1, Base64. Raises EDatabaseError without a usable key,
// so that no document goes out unsigned.
QString SignDocHash(const QString &text);

bool IsSignedDocType(int docType);

// What is signed of a document. The previous signature of its series links it into the chain.
struct TSignedValues
{
    int docType = 0;
    qint64 number = 0;
    QDate issueDate;
    QDateTime registered;   // invalid: midnight of the issue date
    long double total = 0;  // before withholding
    QString previousHash;
};
QString SignatureText(const TSignedValues &doc);

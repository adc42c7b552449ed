#pragma once

#include <QDateTime>
#include <QString>

// What makes a document unique and unchangeable: its number, ATCUD and signature.

struct TDocNumber
{
    qint64 number = 0;          // yyssnnnnnn; 0 when the series is full
    QString previousHash = {};  // signature of the document before it
};
// The number after the last one of the type and series in the year.
// Supplier order notes (24) have no series.
TDocNumber NextDocNumber(int docType, int seriesId, const QDate &workDay);

inline constexpr char IssueDateAhead[] = "A data de emissão não pode ser posterior à de hoje.";

struct TDocToStamp
{
    int docType = 0;
    int seriesId = 0;
    QDate issueDate;
    QDateTime registered;   // to the second
    long double total = 0;  // before withholding
    QString copyOf = {};    // on series of copies: what this document reproduces, like "FTM A/123"
};

struct TDocStamp
{
    QString refusal = {};  // why it cannot be issued; the rest is then empty
    qint64 number = 0;
    int registrationId = 0;
    int seriesKind = 0;
    QString atcud = {};
    QString hash = {};
    QString hashControl = {};
};
// Only for the transaction that holds LockDocTypeForNumbering and writes the header: it notes the document as the last
// one of its series.
TDocStamp StampDoc(const TDocToStamp &doc);

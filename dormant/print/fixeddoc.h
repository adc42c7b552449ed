#pragma once

#include "documents/clientdoc.h"
#include "platform/paper/report.h"

// A document as the fixed layouts read it, and the means to place its texts.

struct TFixedDoc
{
    explicit TFixedDoc(const TClientDoc &stored);

    TClientDoc doc;  // its lines with VAT where the company types them so
    TRow company;
    bool isOrder;
    QString typeName, number, issueDate, clientNumber, seller, paymentTerm, paymentMode, shippingMode;

    bool IsCancelled() const { return doc.state == DocState::Cancelled; }
    // A heading, then rate, VAT and base in a line for each rate.
    QStringList VATSummary() const;
};

QString Amount1(long double amount);
QString Amount2(long double amount);
// Street, town and postal code, each in its line.
QString AddressText(const TAddress &address);

// Lengths are in millimetres.
struct TPlacedText
{
    double left, top, width;
    QString text;
    Qt::Alignment alignment = Qt::AlignLeft;
    int size = 9;
    bool bold = false;
    int lines = 0;  // within which it breaks; 0: those that it has
};
void Place(TReportBand &band, const QList<TPlacedText> &texts);
TReportBand &AddBand(TReport &report, TReportBand::Kind kind, double height, const QList<TPlacedText> &texts);
// "Pág. 2/3".
void AddPageNumber(TReportBand &band, double left, double top);

enum class TLineText { Reference, Description, DescriptionAndSerials, Quantity, Unit, Price, Discount, VAT, SubTotal };
struct TFixedColumn
{
    TLineText what;
    double width;
    QString heading = {};
};
// The detail band, and one of headings where the columns have them. The document outlives the report.
void AddLines(TReport &report, const TFixedDoc &fixed, const QList<TFixedColumn> &columns);

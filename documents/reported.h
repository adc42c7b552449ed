#pragma once

#include "certification/atanswers.h"
#include "documents/clientdoc.h"

// What the tax authority is told of a document, alike in files and through its web services, and what it answers.

// What came of the last sending; nothing for a document that was never sent.
std::optional<TATOutcome> SendingOutcome(const TClientDoc &doc);

// Ends the question whether to cancel a document whose VAT counts in the month of this day: empty until that has
// passed. The verb is such as "foi devido em".
QString DeclaredVATRemark(const QString &verb, const QDate &day);

QDateTime EntryMoment(const TClientDoc &doc);
QDateTime MovementStart(const TClientDoc &doc);
QDate TaxPointDate(const TClientDoc &doc);
// With withholding and the discounts that are exempt from VAT.
long double GrossTotal(const TClientDoc &doc);
QString VehicleOf(const TClientDoc &doc);
// The Portuguese form, "4400-123", of whatever digits the text has.
QString SaftPostalCode(const QString &text);

// Of the client, or of the supplier who gets the order; 0 without a card.
int CardCountry(const TClientDoc &doc);
// The buyer's tax number, without prefix and never empty, and the country that gave it. That is the country which the
// client's card named at the issue, wherever the document was billed.
struct TBuyerTaxId
{
    QString country;
    QString number;
};
TBuyerTaxId BuyerTaxId(const TClientDoc &doc);

struct TOrigin
{
    QString reference;
    QDate date;
};
// The document from which a line was taken; 0 for none.
int OriginCode(const TDocLine &line, bool ofWorkingDoc);
// A document that reproduces another is known by that one's number, where asReproduced.
std::optional<TOrigin> OriginOf(int code, bool asReproduced);

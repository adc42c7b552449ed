#pragma once

#include "documents/clientdoc.h"

// Texts that the printed documents of sales, receipts and purchases have in common.

// A column of the row with this key; null when there is none.
QVariant Lookup(const QString &column, const QString &table, const QString &keyColumn, int key);
QString LookupText(const QString &column, const QString &table, const QString &keyColumn, int key);
QString CountryName(int country);
// "2026-03-02".
QString PrintedDate(const QDate &date);
// The client's, or "Consumidor final".
QString PrintedTaxNumber(const TClientDoc &doc, bool withCountry);

// "13,5%".
QString RateText(long double rate);
// As many decimals as it has.
QString QuantityText(long double quantity);
// A price or subtotal of a line. What lies a millionth below a half reads as the half.
QString LineAmountText(const QString &mask, long double amount);
// Of currency 1 or 2, with the decimal more that a company may want for lines without VAT.
QString SubtotalMask(const QString &mask, const TPricing &pricing);
// Each followed by a line break.
QString ListText(const QStringList &lines);

// A row of the printed VAT table, in one currency.
struct TVATRow
{
    long double rate = 0;
    long double base = 0;
    long double vat = 0;
};
// One for each rate, ascending; they add up to the totals of a sale. The currency is 1 or 2.
std::vector<TVATRow> VATRows(const TDocLines &lines, int currency);
// Rate, base and VAT in columns, without the currency's symbol.
QString VATTableText(const std::vector<TVATRow> &rows, const QString &mask);
QString VATRatesText(const std::vector<TVATRow> &rows);
QString VATColumnText(const std::vector<TVATRow> &rows, long double TVATRow::*column, const QString &mask);

// The quantities of the lines by unit, by the second units of their articles, and side by side.
struct TUnitTotals
{
    QStringList units;
    QStringList secondUnits;
    QStringList both;
};
TUnitTotals UnitTotalsOf(const TDocLines &lines);

// What the law wants on a tax document. Only a signed one shows characters of its signature.
QString ProcessedByText(const TClientDoc &doc, bool asSigned);
QString CopyCaptionText(int copyIndex, bool printedBefore);
QString ATCUDText(const TClientDoc &doc);
QString VATRegimeText(int seriesKind);
// Says so when the prices include VAT. Those of a document without any VAT do not.
QString PricesText(const TDocLines &shown);
// "1 2401/000123", as it is signed.
QString DocIdText(const TClientDoc &doc);

// The current company's name for a type, else the program's.
QString DocTypeName(int docType);
// Without accents, and without what would lead out of a folder.
QString DocFileName(const QString &text);
// The e-mail address of a client or supplier, unless it has not consented; empty for a row that is not there.
QString ConsentedEmail(int party, bool supplier);

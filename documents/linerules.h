#pragma once

#include "documents/docline.h"
#include "frame/ask.h"

class TRow;

// The rules that the lines of sales and purchases share.

// The rate of the company's new articles and lines.
TLineVAT CompanyVAT();
// From a row with the columns of IVAS.
TLineVAT VATOfRow(const TRow &row);
std::optional<TLineVAT> ReadVATRate(int id);
// The company's rate of 0, if it has exactly one.
std::optional<TLineVAT> OnlyExemptRate();

// A quantity or a price that looks like a scanned barcode stays only when the user says so.
void ConfirmHugeValues(TDocLine &line, TAsk &ask);
// Discounts, VAT and withholding between 0 and 100.
void LimitPercentages(TDocLine &line, long double maximumDiscount = 100);
// Withholding needs its reason; a user who gives none gives up the withholding.
void CompleteWithholding(TDocLine &line, TAsk &ask);
// The units that the user has named. They give the line's quantity, unless another one was typed and is to stay.
void TakeSerialNumbers(TDocLine &line, const QStringList &serials, TAsk &ask);

// What a shop's scale prints: 26 to 29, five characters of reference, five digits of price or weight, a check digit.
struct TScaleCode
{
    QString reference;
    std::optional<long double> price = {};
    std::optional<long double> quantity = {};
};
// Nothing for any other text.
std::optional<TScaleCode> ReadScaleCode(const QString &code);

// Recycling taxes have their own VAT, unless the caller names the exemption of the whole document.

// One line for each tax of the article, still to be tied to the article's own and to stand after it.
std::vector<TDocLine> EcoTaxLines(int article, long double quantity, const TPricing &pricing,
                                  const std::optional<TLineVAT> &exemption = {});
// Gives a line of tax the price and VAT of today. False when the tax no longer exists.
bool RepriceEcoTax(TDocLine &line, const TPricing &pricing, const std::optional<TLineVAT> &exemption = {});
// Gives the row's quantity to its taxes. One that had none gets its price and VAT again.
void SetEcoTxQt(TDocLines &lines, int row, const std::optional<TLineVAT> &exemption = {});

#pragma once

#include "screens/list/grledicao.h"

// A rate as the user entered it.
struct TVatRate
{
    QString rate;
    QString exemption;      // printed on documents
    QString exemptionCode;  // of the code list "IVA_Isento"
    QString region;
};

struct TVatRefusal
{
    enum Field { Rate, ExemptionCode } field;
    QString text;
};

// Completes the entry and judges it. A rate that exists keeps being exempt or not; when reasons are being repaired, the
// printed text follows the code.
std::optional<TVatRefusal> CheckVatRate(TVatRate &entry, bool inserting, bool repairing = false);
// The same for a record of the list of rates: 0, or the position of the refused value.
int ValidateVatRate(TGrlEdicao &list, QVariantList &values, bool inserting);

// A rate as users read it, "23% (NOR) " and its exemption: an expression over the table IVAS.
extern const char *const VatRateText;
// The company's rates as COD and DESCR, for a pick list.
QString VatRateChoices();

void ShowVatRates();
// Lets the user choose a rate, beginning at the typed one or else the company's usual one: its IVA_ID, 0 for none.
int SelectVatRate(long double typed);
// The same, beginning at this one.
int ChangeVatRate(int current);
// The same among the exempt ones, by their reasons.
int SelectExemptRate();
// Lists the exempt rates, so that a missing or unknown reason can be mended.
void RepairVatExemptions();
// How many exempt rates of the company lack a valid reason.
int CountInvalidExemptions(int company);

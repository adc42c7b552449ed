#pragma once

#include "frame/ask.h"

// Rules of the company's settings that need no window.

// What the user entered and the rules look at.
struct TCompanyEntry
{
    int company = 0;
    int taxRegion = 0;  // 1 mainland, 2 Madeira, 3 Azores; 0 = none chosen
    double exchangeRate = 1;
    QString name = {};
    QString taxNumber = {};
    QString loadedTaxNumber = {};
    int taxAuthorityUser = 0;
    QString taxAuthorityPassword = {};  // empty = as it was
    bool hasTaxAuthorityPassword = false;
    bool registersSeries = false;
};

std::optional<TRefusal> CheckCompany(const TCompanyEntry &entry);

// Prices in the second currency follow the exchange rate, rounded to the decimals of the mask.
void UpdateSecondCurrencyPrices(int company, double exchangeRate, const QString &mask2);

// Gives a company that has no VAT rates those of its tax region.
void CreateDefaultVatRates(int company, int taxRegion);
// The company's rate with this percentage and exemption code, made when it is missing. 0 when either makes no sense.
int GetOrCreateVatRate(int company, const QString &exemptionCode, long double rate);

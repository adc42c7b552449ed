#pragma once

#include <QImage>
#include <QString>

// The company that the user works in, as its settings give it.
struct TCompany
{
    int id = 0;
    QString name;
    QString taxNumber;
    QImage logo;  // heads lists and reports together with the name

    // How amounts and unit prices read; the decimals of a mask are also those to which values are rounded.
    QString mask1 = "#,##0.00";
    QString mask2 = "#,##0.00";
    QString maskPr = "#,##0.00";
    QString symbol1;
    QString symbol2;
    QString currency1;  // "Euros" ...
    QString currency2;
    QString cents1;
    QString cents2;
    bool twoCurrencies = false;
    long double exchangeRate = 1;  // an amount in currency 2 = the amount in currency 1 x rate

    bool pricesIncludeVAT = false;
    bool purchasePricesIncludeVAT = false;  // also those of supplier orders
    bool subtotalsExtraDecimal = false;
    bool weightBarcodes = false;  // barcodes may carry a weight or a price

    int taxRegion = 0;  // 1 mainland, 2 Madeira, 3 Azores, 0 not said yet

    // The VAT rate of new articles and documents; vatId is 0 when there is none.
    int vatId = 0;
    long double vatRate = 0;
    QString vatExemption;
    QString vatExemptionCode;
    QString vatRegion;
};

// The company loaded last.
const TCompany &Company();
// Reads a company and makes it the one that Company answers. A company that does not exist leaves the defaults.
void LoadCompany(int id);
// As other workstations may have changed it meanwhile, except for its logo: what a document is begun with.
void RefreshCompany();

// "PT", "PT-MA" or "PT-AC" for a tax region; empty when none is set.
QString TaxRegionCode(int taxRegion);
inline QString GetCompanyTaxRegion()
{
    return TaxRegionCode(Company().taxRegion);
}

// The currency text that a mask adds to an amount.
QString CurrencySymbol(const QString &mask);

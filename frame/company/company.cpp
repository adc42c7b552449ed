/*
 * Keeps the settings of the current company in one static TCompany that Company hands out by
 * reference. LoadCompany and RefreshCompany each read into a fresh struct and then assign it
 * whole, the second carrying the logo over instead of reading it again.
 */
#include "frame/company/company.h"

#include "frame/data/rows.h"
#include "platform/files/pictures.h"
#include "platform/text/mask.h"

#include <QRegularExpression>

static TCompany currentCompany;

// The reference stays valid, but its contents change with the next load or refresh; copy a value
// that must outlast one.
const TCompany &Company()
{
    return currentCompany;
}

QString TaxRegionCode(int taxRegion)
{
    switch (taxRegion) {
    case 1: return "PT";
    case 2: return "PT-MA";
    case 3: return "PT-AC";
    default: return {};
    }
}

QString CurrencySymbol(const QString &mask)
{
    // Formatting zero leaves no digit but 0 to strip: "0,00 €" becomes "€". Spaces, points and
    // commas within the symbol's own text go too.
    static const QRegularExpression amount("[0.,\\s]");
    return FormatMask(mask, 0).remove(amount);
}

// All but the logo, which is large.
static TCompany ReadSettings(int id)
{
    TCompany company;
    company.id = id;
    // The LEFT JOIN keeps the company's row when its VAT rate is not found among its own rates.
    const std::optional<TRow> row = ReadRow(
        "SELECT E.NOME, E.CONTRIBUINTE, E.MASK1, E.MASK2, E.MASKPR, E.TXT_UNID_MOEDA1, E.TXT_UNID_MOEDA2,"
        " E.TXT_DEC_MOEDA1, E.TXT_DEC_MOEDA2, E.NMOEDAS, E.TAXA_CAMBIO, E.IVA_INC, E.IVA_INC_FORN, E.SUB_TOT_DECIM,"
        " E.CB_PESOVALOR, E.ESP_FISCAL, I.IVA_ID, I.IVA_TAX, I.IVA_TXT_IVAISE, I.IVA_TXT_IVAISE_COD, I.IVA_REGION"
        " FROM EMPRESA E LEFT JOIN IVAS I ON I.IVA_ID = E.TAXA_IVA AND I.ID_EMPRESA = E.ID_EMPRESA"
        " WHERE E.ID_EMPRESA = :ID",
        {{"ID", id}});
    // The id is set even so; the rest stays at the defaults.
    if (!row)
        return company;
    company.name = row->Text("NOME");
    company.taxNumber = row->Text("CONTRIBUINTE");
    company.mask1 = row->Text("MASK1");
    company.mask2 = row->Text("MASK2");
    company.maskPr = row->Text("MASKPR");
    company.symbol1 = CurrencySymbol(company.mask1);
    company.symbol2 = CurrencySymbol(company.mask2);
    company.currency1 = row->Text("TXT_UNID_MOEDA1");
    company.currency2 = row->Text("TXT_UNID_MOEDA2");
    company.cents1 = row->Text("TXT_DEC_MOEDA1");
    company.cents2 = row->Text("TXT_DEC_MOEDA2");
    company.twoCurrencies = row->Int("NMOEDAS") == 2;
    company.exchangeRate = row->Number("TAXA_CAMBIO");
    company.pricesIncludeVAT = row->Flag("IVA_INC");
    company.purchasePricesIncludeVAT = row->Flag("IVA_INC_FORN");
    company.subtotalsExtraDecimal = row->Flag("SUB_TOT_DECIM");
    company.weightBarcodes = row->Flag("CB_PESOVALOR");
    company.taxRegion = row->Int("ESP_FISCAL");
    company.vatId = row->Int("IVA_ID");
    company.vatRate = row->Number("IVA_TAX");
    company.vatExemption = row->Text("IVA_TXT_IVAISE");
    company.vatExemptionCode = row->Text("IVA_TXT_IVAISE_COD");
    company.vatRegion = row->Text("IVA_REGION");
    return company;
}

void LoadCompany(int id)
{
    TCompany company = ReadSettings(id);
    company.logo =
        ReadPicture(ReadValue("SELECT LOGO FROM EMPRESA WHERE ID_EMPRESA = :ID", {{"ID", id}}).toByteArray());
    // Assigned last, so an exception while reading would leave the previous company in place.
    currentCompany = company;
}

void RefreshCompany()
{
    // Reads under the id already held, so a company has to be loaded first.
    TCompany company = ReadSettings(currentCompany.id);
    company.logo = currentCompany.logo;
    currentCompany = company;
}

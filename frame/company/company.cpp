#include "frame/company/company.h"

#include "frame/data/sql.h"
#include "platform/files/pictures.h"
#include "platform/text/mask.h"

#include <QRegularExpression>

static TCompany currentCompany;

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
    static const QRegularExpression amount("[0.,\\s]");
    return FormatMask(mask, 0).remove(amount);
}

static void ReadSettings(TCompany &company, const TQuery &row)
{
    company.name = row.Value("NOME").toString();
    company.taxNumber = row.Value("CONTRIBUINTE").toString();
    company.logo = ReadPicture(row.Value("LOGO").toByteArray());
    company.mask1 = row.Value("MASK1").toString();
    company.mask2 = row.Value("MASK2").toString();
    company.maskPr = row.Value("MASKPR").toString();
    company.symbol1 = CurrencySymbol(company.mask1);
    company.symbol2 = CurrencySymbol(company.mask2);
    company.currency1 = row.Value("TXT_UNID_MOEDA1").toString();
    company.currency2 = row.Value("TXT_UNID_MOEDA2").toString();
    company.cents1 = row.Value("TXT_DEC_MOEDA1").toString();
    company.cents2 = row.Value("TXT_DEC_MOEDA2").toString();
    company.twoCurrencies = row.Value("NMOEDAS").toInt() == 2;
    company.exchangeRate = row.Value("TAXA_CAMBIO").toDouble();
    company.pricesIncludeVAT = row.Value("IVA_INC").toString() == "S";
    company.purchasePricesIncludeVAT = row.Value("IVA_INC_FORN").toString() == "S";
    company.subtotalsExtraDecimal = row.Value("SUB_TOT_DECIM").toString() == "S";
    company.weightBarcodes = row.Value("CB_PESOVALOR").toString() == "S";
    company.taxRegion = row.Value("ESP_FISCAL").toInt();
}

void LoadCompany(int id)
{
    TCompany company;
    company.id = id;
    TQuery row;
    row.Open(
        "SELECT E.*, I.IVA_ID, I.IVA_TAX, I.IVA_TXT_IVAISE, I.IVA_TXT_IVAISE_COD, I.IVA_REGION"
        " FROM EMPRESA E LEFT JOIN IVAS I ON I.IVA_ID = E.TAXA_IVA AND I.ID_EMPRESA = E.ID_EMPRESA"
        " WHERE E.ID_EMPRESA = :ID",
        {{"ID", id}});
    if (!row.IsEmpty()) {
        ReadSettings(company, row);
        company.vatId = row.Value("IVA_ID").toInt();
        company.vatRate = row.Value("IVA_TAX").toDouble();
        company.vatExemption = row.Value("IVA_TXT_IVAISE").toString();
        company.vatExemptionCode = row.Value("IVA_TXT_IVAISE_COD").toString();
        company.vatRegion = row.Value("IVA_REGION").toString();
    }
    currentCompany = company;
}

#include "masterdata/company/companysettings.h"

#include "certification/taxrules.h"
#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/values/rounding.h"
#include "platform/database/query.h"

std::optional<TRefusal> CheckCompany(const TCompanyEntry &entry)
{
    if (entry.taxRegion < 1)
        return TRefusal{"Indicar \"Espaço Fiscal\"", "EspFiscal"};
    if (entry.exchangeRate <= 0)
        return TRefusal{"\"Taxa de Câmbio\" tem que ser superior a 0", "FCAMBIO"};
    const QString taxNumber = NormalizeNIF(entry.taxNumber);
    if (taxNumber == FinalConsumerNIF)
        return TRefusal{"Indicar \"NIF\" válido", "FContribuinte"};
    if (entry.name.trimmed().isEmpty())
        return TRefusal{"Indicar \"Nome\"", "FNome"};
    if (taxNumber != entry.loadedTaxNumber) {
        const auto other =
            TDatabase::Main().Row("SELECT FIRST 1 1 FROM EMPRESA WHERE CONTRIBUINTE = :NIF AND ID_EMPRESA <> :EMPRESA",
                                  {{"NIF", taxNumber}, {"EMPRESA", entry.company}});
        if (other)
            return TRefusal{"Já existe uma empresa com o \"NIF\" indicado.", "FContribuinte"};
    }
    const qsizetype length = entry.taxAuthorityPassword.size();
    if (length > 0 && (length < 8 || length > 16))
        return TRefusal{"\"Senha\" do \"Envio direto\" tem que ter entre 8 a 16 caracteres", "EnvDir_Senha"};
    const bool hasPassword = length > 0 || entry.hasTaxAuthorityPassword;
    if (entry.registersSeries && (entry.taxAuthorityUser <= 0 || !hasPassword))
        return TRefusal{
            "É necessário definir NIF, Utilizador e Senha de \"Envio direto\" para poder comunicar séries diretamente "
            "para a AT.",
            hasPassword ? "EnvDir_SubUtl" : "EnvDir_Senha"};
    return {};
}

void UpdateSecondCurrencyPrices(int company, double exchangeRate, const QString &mask2)
{
    // A binary fraction may lie a hair below the half that a person sees.
    ExecSQL(
        "UPDATE PRECARIOS SET PRECO_MOEDA2 = ROUND(PRECO_MOEDA1 * CAST(:TAXA AS DOUBLE PRECISION) + SIGN(PRECO_MOEDA1) * 1E-9, "
            + QString::number(MaskDecimals(mask2)) + ") WHERE ID_EMPRESA = :EMPRESA",
        {{"TAXA", exchangeRate}, {"EMPRESA", company}});
}

static int AddVatRate(int company, const QString &code, const QString &kind, long double rate, const QString &region,
                      const QString &exemptionCode = "", const QString &exemption = "")
{
    const auto row = TDatabase::Main().Row(
        "INSERT INTO IVAS (ID_EMPRESA, IVA_CODE, IVA_TAX, IVA_DESCR, IVA_REGION, IVA_TXT_IVAISE, IVA_TXT_IVAISE_COD)"
        " VALUES (:EMPRESA, :CODIGO, :TAXA, :DESCR, :REGIAO, :MOTIVO, :MOTIVO_COD) RETURNING IVA_ID",
        {{"EMPRESA", company},
         {"CODIGO", code},
         {"TAXA", double(rate)},
         {"DESCR", kind + " (" + QLocale().toString(double(rate), 'g', 6) + "%)"},
         {"REGIAO", region},
         {"MOTIVO", exemption},
         {"MOTIVO_COD", exemptionCode}});
    return row->first().toInt();
}

void CreateDefaultVatRates(int company, int taxRegion)
{
    const struct
    {
        int reduced, intermediate, normal;
    } rates[] = {{6, 13, 23}, {4, 12, 22}, {4, 9, 16}};
    if (taxRegion < 1 || taxRegion > int(std::size(rates)))
        return;
    if (TDatabase::Main().Row("SELECT FIRST 1 1 FROM IVAS WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", company}}))
        return;
    const auto &[reduced, intermediate, normal] = rates[taxRegion - 1];
    const QString region = TaxRegionCode(taxRegion);
    AddVatRate(company, "RED", "Reduzida", reduced, region);
    AddVatRate(company, "INT", "Intermédia", intermediate, region);
    AddVatRate(company, "NOR", "Normal", normal, region);
}

int GetOrCreateVatRate(int company, const QString &exemptionCode, long double rate)
{
    if (company < 1 || rate < 0)
        return 0;
    TDatabase &database = TDatabase::Main();
    // Madeira and the Azores share a percentage: the company's own region comes first.
    const int region =
        database.Row("SELECT MAX(ESP_FISCAL) FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", company}})
            ->first()
            .toInt();
    const auto known = database.Row(
        "SELECT FIRST 1 IVA_ID FROM IVAS WHERE ID_EMPRESA = :EMPRESA AND IVA_TAX = :TAXA"
        " AND COALESCE(IVA_TXT_IVAISE_COD, '') = :MOTIVO ORDER BY IIF(IVA_REGION = :ESPACO, 0, 1), IVA_ID",
        {{"EMPRESA", company}, {"TAXA", double(rate)}, {"MOTIVO", exemptionCode}, {"ESPACO", TaxRegionCode(region)}});
    if (known)
        return known->first().toInt();

    const auto [code, kind] = rate == 0   ? std::pair{"ISE", "Isenta"}
                              : rate < 7  ? std::pair{"RED", "Reduzida"}
                              : rate > 13 ? std::pair{"NOR", "Normal"}
                                          : std::pair{"INT", "Intermédia"};
    // The highest number in use, not the count: a rate in the middle may have been deleted.
    int last = 0;
    TQuery codes;
    codes.Open("SELECT IVA_CODE FROM IVAS WHERE ID_EMPRESA = :EMPRESA AND IVA_CODE STARTING WITH :CODIGO",
               {{"EMPRESA", company}, {"CODIGO", code}});
    for (; !codes.Eof(); codes.Next())
        last = qMax(last, qMax(1, codes.Value(0).toString().mid(3).toInt()));
    const auto exemption =
        database.Row("SELECT DES_DESCR FROM DESCRICOES WHERE DES_TIPO = 'IVA_Isento' AND DES_CODIGO = :MOTIVO",
                     {{"MOTIVO", exemptionCode}});
    // An empty region becomes the company's.
    return AddVatRate(company, last ? code + QString::number(last + 1) : QString(code), kind, rate, "", exemptionCode,
                      exemption ? exemption->first().toString() : "");
}

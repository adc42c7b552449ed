/*
 * Gives exemption codes to VAT rates and document lines that so far had only a text as the reason,
 * and ties articles and TAXAS_RECICL rows to rates. A text becomes a code in two ways: by the
 * numbers of laws and articles found in it, or by looking up the whole text in DESCRICOES.
 * CodeExemptionsByReference goes first, for the oldest data; LinkToVatRates then takes only rates
 * without a code and articles without a link. A text that neither way recognises ends as NotTaxed.
 */
#include "backup/upgrade/steps/vatsteps.h"

#include "backup/upgrade/conversionrun.h"
#include "frame/company/company.h"
#include "frame/data/appprops.h"
#include "masterdata/company/companysettings.h"

#include <QRegularExpression>

namespace Upgrade {

static const QString NotTaxed = "M99";

QString ExemptionCodeFromReference(const QString &text)
{
    // The first that fits: "15/2009" also holds "15" and "9".
    static const std::pair<QRegularExpression, const char *> references[] = {
        {QRegularExpression("198/90"), "M02"},
        {QRegularExpression("204/97|418/99|15/2009"), "M03"},
        {QRegularExpression("346/85"), "M11"},
        {QRegularExpression("221/85"), "M12"},
        {QRegularExpression("199/96"), "M15"},
        {QRegularExpression("60|72"), "M09"},
        {QRegularExpression("53"), "M10"},
        {QRegularExpression("14.*RITI|RITI.*14"), "M16"},
        {QRegularExpression("16"), "M01"},
        {QRegularExpression("13"), "M04"},
        {QRegularExpression("14"), "M05"},
        {QRegularExpression("15"), "M06"},
        {QRegularExpression("21/2007|362/99"), "M08"},
        {QRegularExpression("9"), "M07"}};
    // In capitals and without blanks, "DL 198 / 90" becomes "DL198/90" and is found as M02.
    const QString compact = text.simplified().toUpper().remove(' ');
    // The order of the list decides. "Artigo 14.º do RITI" gives M16, since that pair is tried
    // before the plain 14; "362/99" gives M08 only because the lone 9 comes last.
    for (const auto &[reference, code] : references) {
        if (compact.contains(reference))
            return code;
    }
    return NotTaxed;
}

QString ExemptionCodeFromReason(const QString &text, const QString &otherwise)
{
    if (text == "Artigo 16.º n.º 6 alínea c) do CIVA")
        return "M01";
    if (text == "Não tributado")
        return "M11";
    static const QRegularExpression dashes("[\u2013\u2014\u00ad]");
    // Long dashes and soft hyphens become plain hyphens, because the description is compared as a
    // whole. Without a match the caller's fallback is returned.
    const QVariant code =
        ReadValue("SELECT DES_CODIGO FROM DESCRICOES WHERE DES_TIPO = 'IVA_Isento' AND DES_DESCR = :TEXTO",
                  {{"TEXTO", QString(text).replace(dashes, "-")}});
    return code.isNull() ? otherwise : code.toString();
}

void NumberRepeatedVatCodes(TConversionRun &)
{
    constexpr int CodeLength = 10;
    // The rate with the lowest number in a company keeps its code; only the later ones are
    // renamed.
    for (const TRow &rate : ReadRows(
             "SELECT IVA_ID, ID_EMPRESA, IVA_CODE FROM IVAS I WHERE EXISTS(SELECT 1 FROM IVAS"
             " WHERE ID_EMPRESA = I.ID_EMPRESA AND IVA_CODE = I.IVA_CODE AND IVA_ID < I.IVA_ID) ORDER BY IVA_ID")) {
        QString code;
        int number = 1;
        // Numbering starts at 2, and the code is cut so that it has at most 10 characters with its
        // suffix: a repeated "INTERMEDIA" becomes "INTERMEDI2", or "INTERMEDI3" if that is taken.
        // The check reads the table each time, so codes given earlier in this loop count as taken.
        do {
            const QString suffix = QString::number(++number);
            code = rate.Text("IVA_CODE").left(CodeLength - suffix.size()) + suffix;
        } while (RowExists("SELECT 1 FROM IVAS WHERE ID_EMPRESA = :EMPRESA AND IVA_CODE = :CODIGO",
                           {{"EMPRESA", rate.Int("ID_EMPRESA")}, {"CODIGO", code}}));
        UpdateRow("IVAS", {{"IVA_ID", rate.Int("IVA_ID")}}, {{"IVA_CODE", code}});
    }
}

static void CodeRatesByReference()
{
    // Negative rates become 0 first, so that the loop below gives them a code too.
    ExecSQL("UPDATE IVAS SET IVA_TAX = 0 WHERE IVA_TAX < 0");
    ExecSQL("UPDATE IVAS SET IVA_TXT_IVAISE = '' WHERE IVA_TAX > 0");
    for (const TRow &rate : ReadRows("SELECT IVA_ID, IVA_TXT_IVAISE FROM IVAS WHERE IVA_TAX = 0")) {
        UpdateRow("IVAS", {{"IVA_ID", rate.Int("IVA_ID")}},
                  {{"IVA_TXT_IVAISE_COD", ExemptionCodeFromReference(rate.Text("IVA_TXT_IVAISE"))}});
    }
}

// The region was a setting of the audit file, counted from 0 and one for all companies.
static void TakeTaxRegion()
{
    const QString setting = GetAppProp("SAFT_EF", AppPropOwner::Everybody).prop1;
    if (setting.isEmpty())
        return;
    // A stored 0 becomes region 1, which matters because FillVatRegions passes over companies with
    // 0.
    const int region = setting.toInt() + 1;
    ExecSQL("UPDATE EMPRESA SET ESP_FISCAL = :ESPACO", {{"ESPACO", region}});
    for (const TRow &company : ReadRows("SELECT ID_EMPRESA FROM EMPRESA ORDER BY ID_EMPRESA"))
        CreateDefaultVatRates(company.Int("ID_EMPRESA"), region);
}

static void LinkArticles(const QString &condition, const std::function<QString(const QString &)> &exemptionCode)
{
    // Articles are taken in groups of company, rate and reason, so 300 equal ones need one rate
    // and one UPDATE. The aliases TAXA and MOTIVO double as parameter names there and must match.
    for (const TRow &kind : ReadRows("SELECT DISTINCT ID_EMPRESA, COALESCE(IVA_DEFEITO, 0) AS TAXA,"
                                     " COALESCE(TXT_IVAISE, '') AS MOTIVO FROM ARTIGOS WHERE "
                                     + condition)) {
        const long double rate = kind.Number("TAXA");
        TParams params = kind.Columns();
        params.Set("IVA", GetOrCreateVatRate(kind.Int("ID_EMPRESA"),
                                             rate == 0 ? exemptionCode(kind.Text("MOTIVO")) : QString(""), rate));
        ExecSQL(
            "UPDATE ARTIGOS SET ART_IVA_ID = :IVA WHERE ID_EMPRESA = :ID_EMPRESA AND COALESCE(IVA_DEFEITO, 0) = :TAXA"
            " AND COALESCE(TXT_IVAISE, '') = :MOTIVO AND "
                + condition,
            params);
    }
}

void CodeExemptionsByReference(TConversionRun &run)
{
    CodeRatesByReference();
    TakeTaxRegion();
    ExecSQL("UPDATE DESC_ISENTOS SET DESC_PERC = 0");
    run.UpdateLines({}, "TXT_IVAISE = ''", "IVA <> 0 AND TXT_IVAISE <> ''");
    // This has to precede LinkArticles, which here takes only articles at exactly 0. Taxed ones
    // are left for LinkToVatRates.
    ExecSQL("UPDATE ARTIGOS SET IVA_DEFEITO = 0 WHERE IVA_DEFEITO < 0");
    ExecSQL("UPDATE ARTIGOS SET TXT_IVAISE = '' WHERE IVA_DEFEITO > 0");
    LinkArticles("IVA_DEFEITO = 0", ExemptionCodeFromReference);
}

void LinkToVatRates(TConversionRun &)
{
    const auto byReason = [](const QString &text) { return ExemptionCodeFromReason(text, NotTaxed); };
    for (const TRow &rate :
         ReadRows("SELECT IVA_ID, IVA_TXT_IVAISE FROM IVAS WHERE IVA_TAX = 0 AND IVA_TXT_IVAISE_COD = ''")) {
        UpdateRow("IVAS", {{"IVA_ID", rate.Int("IVA_ID")}},
                  {{"IVA_TXT_IVAISE_COD", byReason(rate.Text("IVA_TXT_IVAISE"))}});
    }
    LinkArticles("ART_IVA_ID = 0", byReason);
    for (const TRow &tax :
         ReadRows("SELECT TXR_ID, TXR_ID_EMPRESA, TXR_TX_IVA FROM TAXAS_RECICL WHERE TXR_IVA_ID = 0")) {
        const long double rate = tax.Number("TXR_TX_IVA");
        UpdateRow("TAXAS_RECICL", {{"TXR_ID", tax.Int("TXR_ID")}},
                  {{"TXR_IVA_ID", GetOrCreateVatRate(tax.Int("TXR_ID_EMPRESA"), rate == 0 ? NotTaxed : "", rate)}});
    }
}

void CodeExemptLines(TConversionRun &run)
{
    for (const QString suffix : {"", "_AV", "_HIST", "_TMP"}) {
        // Audit files have asked for the codes since 2012.
        const QString uncoded = " FROM DOC_DUMP_CLI" + suffix + " L JOIN DOC_CAB_CLI" + suffix
                                + " D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
                                + " WHERE D.DATA_EMISSAO > '2012-01-01' AND L.IVA = 0 AND L.TXT_IVAISE_COD = ''";
        // The updates below do not look at the document's date. The lowest number among the lines
        // that qualify stands in for it and keeps lines with lower numbers out.
        const int first = ReadValue("SELECT MIN(L.CODIGO_DUMP)" + uncoded).toInt();
        for (const TRow &line : ReadRows("SELECT DISTINCT L.TXT_IVAISE" + uncoded)) {
            // The trimmed text serves to find the code, the text as stored to find the lines
            // again. DESCRICOES is asked first, then the references, which end in NotTaxed.
            const QString text = line.Text("TXT_IVAISE").trimmed();
            run.UpdateLines(suffix, "TXT_IVAISE_COD = :CODIGO",
                            "CODIGO_DUMP + 0 >= :PRIMEIRA AND IVA = 0 AND TXT_IVAISE = :MOTIVO",
                            {{"CODIGO", ExemptionCodeFromReason(text, ExemptionCodeFromReference(text))},
                             {"PRIMEIRA", first},
                             {"MOTIVO", line.Text("TXT_IVAISE")}});
        }
    }
}

void FillVatRegions(TConversionRun &)
{
    // Only empty regions are filled, so a rate that already has a region keeps it.
    for (const TRow &company : ReadRows("SELECT ID_EMPRESA, ESP_FISCAL FROM EMPRESA WHERE ESP_FISCAL > 0")) {
        ExecSQL("UPDATE IVAS SET IVA_REGION = :ESPACO WHERE ID_EMPRESA = :EMPRESA AND IVA_REGION = ''",
                {{"ESPACO", TaxRegionCode(company.Int("ESP_FISCAL"))}, {"EMPRESA", company.Int("ID_EMPRESA")}});
    }
}

// Issued documents keep the text with which they were printed.
void FixM99ExemptionText(TConversionRun &)
{
    const TParams params{{"TEXTO", "Não sujeito ou não tributado"}, {"CODIGO", NotTaxed}};
    ExecSQL("UPDATE IVAS SET IVA_TXT_IVAISE = :TEXTO WHERE IVA_TAX = 0 AND IVA_TXT_IVAISE_COD = :CODIGO", params);
    ExecSQL("UPDATE DOC_DUMP_CLI_AV SET TXT_IVAISE = :TEXTO WHERE TXT_IVAISE_COD = :CODIGO", params);
}

}  // namespace Upgrade

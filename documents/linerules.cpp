/*
 * Fills in and checks the values of a document line before it is stored or totalled. The first
 * functions read VAT rates from the company or from IVAS; the next ones correct a line in place,
 * asking the user through TAsk where a value is doubtful or incomplete. The recycling taxes are
 * priced in one place, PriceEcoTax, whether their lines are new or get their price again. It
 * leaves the total alone, so Faz_Total has to follow it.
 */
#include "documents/linerules.h"

#include "documents/print/printtexts.h"
#include "documents/totals.h"
#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"

TLineVAT CompanyVAT()
{
    const TCompany &company = Company();
    return {company.vatRate, company.vatExemption, company.vatExemptionCode, company.vatRegion};
}

TLineVAT VATOfRow(const TRow &row)
{
    return {row.Number("IVA_TAX"), row.Text("IVA_TXT_IVAISE"), row.Text("IVA_TXT_IVAISE_COD"), row.Text("IVA_REGION")};
}

std::optional<TLineVAT> ReadVATRate(int id)
{
    const auto row = ReadRow("SELECT * FROM IVAS WHERE IVA_ID = :ID", {{"ID", id}});
    return row ? std::optional(VATOfRow(*row)) : std::nullopt;
}

std::optional<TLineVAT> OnlyExemptRate()
{
    // Two rows are enough to tell a single rate from several, and with several there is no telling
    // which is meant.
    const auto rows = ReadRows("SELECT FIRST 2 * FROM IVAS WHERE ID_EMPRESA = :EMPRESA AND IVA_TAX = 0",
                               {{"EMPRESA", CurrentCompanyId()}});
    return rows.size() == 1 ? std::optional(VATOfRow(rows.front())) : std::nullopt;
}

void ConfirmHugeValues(TDocLine &line, TAsk &ask)
{
    constexpr long double Huge = 1'000'000'000;
    // Returned goods may have a negative quantity, so its size counts and not its sign. Exactly 1
    // 000 000 000 still passes without a question.
    if (std::abs(line.quantity) > Huge
        && !ask.Confirm("Quantidade indicada é muito elevada.\r\rConfirma?", TAsk::Preset::None))
        line.quantity = 1;
    if (line.price.first > Huge
        && !ask.Confirm("Valor unitário indicado é muito elevado.\r\rConfirma?", TAsk::Preset::None))
        line.price = {};
}

void LimitPercentages(TDocLine &line, long double maximumDiscount)
{
    const auto limited = [](long double percent) { return std::clamp(percent, 0.0L, 100.0L); };
    // With a maximum of 20, a discount of 35 becomes 20 and one of -5 becomes 0.
    for (long double &discount : line.discounts)
        discount = limited(std::min(discount, maximumDiscount));
    line.vat.rate = limited(line.vat.rate);
    line.withholding = limited(line.withholding);
}

void CompleteWithholding(TDocLine &line, TAsk &ask)
{
    QString typed;
    // Ends only with one of the three codes or with a cancelled question, which sets the rate to
    // 0. An empty answer asks again, and a wrong one is shown back for correction.
    while (line.withholding > 0 && line.withholdingCode.isEmpty()) {
        const QString slip = typed.isEmpty() ? QString() : '"' + typed + "\" não é um motivo de retenção.\r\r";
        const auto answer = ask.Input(slip + "Por favor preencha o motivo de retenção (IRS, IRC ou IS).", typed);
        typed = answer.value_or("").trimmed().toUpper();
        if (!answer)
            line.withholding = 0;
        else if (QStringList{"IRS", "IRC", "IS"}.contains(typed))
            line.withholdingCode = typed;
    }
    if (line.withholding == 0)
        line.withholdingCode.clear();
}

void TakeSerialNumbers(TDocLine &line, const QStringList &serials, TAsk &ask)
{
    // The new numbers are kept whatever becomes of the quantity below.
    const QStringList before = std::exchange(line.serials, serials);
    const auto units = serials.size();
    if (serials.isEmpty() || serials == before || line.quantity == units)
        return;
    // A quantity of 1 without numbers counts as untouched: three numbers make it 3 unasked. With a
    // quantity of 5 and two numbers before, the user is asked.
    const bool followsThem = line.quantity == std::max<qsizetype>(1, before.size());
    const QString count = QString::number(units) + (units == 1 ? " número" : " números") + " de série";
    if (followsThem
        || ask.Confirm("A linha tem " + count + " e a quantidade " + QuantityText(line.quantity)
                           + ".\r\rAlterar a quantidade para " + QString::number(units) + '?',
                       TAsk::Preset::No))
        line.quantity = units;
}

std::optional<TScaleCode> ReadScaleCode(const QString &code)
{
    constexpr int FirstPricePrefix = 26, FirstWeightPrefix = 28, LastPrefix = 29;
    // Text that is not a number gives 0 here and so falls outside the range.
    const int prefix = code.left(2).toInt();
    if (code.size() != 13 || prefix < FirstPricePrefix || prefix > LastPrefix)
        return {};
    // 2612345012507 gives reference 12345 and a price of 12.50; beginning with 28 it would give a
    // quantity of 1.250.
    TScaleCode scale{.reference = code.mid(2, 5)};
    const int value = code.mid(7, 5).toInt();
    if (prefix < FirstWeightPrefix)
        scale.price = value / 100.0;
    else
        scale.quantity = value / 1000.0;
    return scale;
}

static const QString EcoTaxRows =
    "SELECT T.TXR_ID, T.TXR_DESCR, T.TXR_VALOR_UNIT, I.IVA_TAX, I.IVA_TXT_IVAISE, I.IVA_TXT_IVAISE_COD, I.IVA_REGION"
    " FROM TAXAS_RECICL T LEFT JOIN IVAS I ON I.IVA_ID = T.TXR_IVA_ID";

static void PriceEcoTax(TDocLine &line, const TRow &tax, const TPricing &pricing,
                        const std::optional<TLineVAT> &exemption)
{
    const TLineVAT own = VATOfRow(tax);
    const long double value = tax.Number("TXR_VALOR_UNIT");
    const long double factor = pricing.includesVAT ? own.Factor() : 1;
    // Rounded before an exemption divides it again: 0.10 at a factor of 1.23 is charged as 0.12
    // with two decimals, and the exempt price is 0.12 / 1.23.
    const long double charged = factor == 1 ? value : VarRound(value * factor, pricing.decimals1);
    line.vat = exemption.value_or(own);
    line.price = pricing.InBoth(exemption ? charged / factor : charged);
    // Keeps the tax's own rate and charged price, which the exempt price no longer shows.
    line.taxed = exemption ? std::optional(TTaxedPrice{own, charged}) : std::nullopt;
    line.exempted = exemption ? std::optional(own) : std::nullopt;
}

std::vector<TDocLine> EcoTaxLines(int article, long double quantity, const TPricing &pricing,
                                  const std::optional<TLineVAT> &exemption)
{
    std::vector<TDocLine> lines;
    // An article that names the same tax in both columns gets one line for it, because IN matches
    // the tax once.
    for (const TRow &tax : ReadRows(EcoTaxRows + " JOIN ARTIGOS A ON T.TXR_ID IN (A.ART_ER_TXR_ID, A.ART_EV_TXR_ID)"
                                        + " WHERE A.ID_ARTIGO = :ARTIGO ORDER BY T.TXR_CODIGO",
                                    {{"ARTIGO", article}})) {
        const QString name = tax.Text("TXR_DESCR");
        TDocLine line{.description = name,
                      .shortDescription = name,
                      .quantity = quantity,
                      .kind = TLineKind::Tax,
                      .ecoTax = tax.Int("TXR_ID")};
        PriceEcoTax(line, tax, pricing, exemption);
        Faz_Total(line, pricing);
        lines.push_back(line);
    }
    return lines;
}

bool RepriceEcoTax(TDocLine &line, const TPricing &pricing, const std::optional<TLineVAT> &exemption)
{
    const auto tax = ReadRow(EcoTaxRows + " WHERE T.TXR_ID = :TAXA", {{"TAXA", line.ecoTax}});
    // A tax that no longer exists leaves the line as it was.
    if (tax)
        PriceEcoTax(line, *tax, pricing, exemption);
    return tax.has_value();
}

void SetEcoTxQt(TDocLines &lines, int row, const std::optional<TLineVAT> &exemption)
{
    const TDocLine &owner = lines.rows.at(size_t(row));
    for (TDocLine &line : lines.rows) {
        if (!line.IsEcoTax() || !line.BelongsTo(owner))
            continue;
        // A line whose tax is gone keeps its old price, yet still takes the quantity and a new
        // total below.
        if (line.IsText() && !owner.IsText())
            RepriceEcoTax(line, lines.pricing, exemption);
        line.quantity = owner.quantity;
        Faz_Total(line, lines.pricing);
    }
}

/*
 * Turns documents, lines and amounts into the texts that print templates show. Most functions work
 * on values already in memory; Lookup, UnitTotalsOf, DocTypeName and ConsentedEmail read the
 * database. VATRows computes the rows that VATTableText, VATRatesText and VATColumnText format,
 * one printed line for each row, so columns set side by side stay level when they get the same
 * rows.
 */
#include "documents/print/printtexts.h"

#include "certification/keys.h"
#include "certification/signature.h"
#include "certification/taxrules.h"
#include "documents/print/qrcode.h"
#include "documents/reported.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "frame/values/text.h"
#include "platform/text/mask.h"

QVariant Lookup(const QString &column, const QString &table, const QString &keyColumn, int key)
{
    // Names of columns and tables cannot be bound as parameters and are pasted in as they stand,
    // so they have to come from the code and not from user input. Only the key is bound.
    return ReadValue("SELECT " + column + " FROM " + table + " WHERE " + keyColumn + " = :CHAVE", {{"CHAVE", key}});
}

QString LookupText(const QString &column, const QString &table, const QString &keyColumn, int key)
{
    return Lookup(column, table, keyColumn, key).toString();
}

QString CountryName(int country)
{
    return LookupText("NAC_DESCR", "LIVRO_NACION", "ID_NACION", country);
}

QString PrintedDate(const QDate &date)
{
    return date.toString("yyyy-MM-dd");
}

QString PrintedTaxNumber(const TClientDoc &doc, bool withCountry)
{
    const QString number = doc.taxNumber.trimmed();
    if (number.isEmpty() || number == FinalConsumerNIF)
        return "Consumidor final";
    // With country PT, 123456789 becomes PT123456789, while pt123456789 stays as it is.
    const QString country = BuyerTaxId(doc).country;
    // It may have been typed with its country.
    return withCountry && !number.startsWith(country, Qt::CaseInsensitive) ? country + number : number;
}

QString RateText(long double rate)
{
    return FormatMask("0.###%", rate);
}

QString QuantityText(long double quantity)
{
    return FormatMask("0.######", quantity);
}

QString LineAmountText(const QString &mask, long double amount)
{
    // The nudge points away from zero, so both signs round alike: 1.2349995 becomes 1.2350005 and
    // -1.2349995 becomes -1.2350005. Zero is left exact.
    return FormatMask(mask, amount == 0 ? 0 : amount + std::copysign(0.000001L, amount));
}

QString SubtotalMask(const QString &mask, const TPricing &pricing)
{
    const qsizetype point = mask.indexOf(".0");
    const bool longer = point >= 0 && Company().subtotalsExtraDecimal && !pricing.includesVAT;
    // The digit goes in right after the point: "0.00" becomes "0.000". A mask without ".0" stays
    // as it is.
    return longer ? QString(mask).insert(point + 1, '0') : mask;
}

QString ListText(const QStringList &lines)
{
    return lines.isEmpty() ? QString() : lines.join("\r\n") + "\r\n";
}

std::vector<TVATRow> VATRows(const TDocLines &lines, int currency)
{
    // Applied to the sums of a rate and not to single lines, whose rounding differences would add
    // up.
    const auto rounded = [&lines, currency](long double amount) {
        const TMoney money = lines.pricing.Rounded(lines.pricing.InBoth(amount));
        return currency == 1 ? money.first : money.second;
    };
    std::vector<TVATRow> rows;
    for (const auto &[rate, sums] : SumLines(lines, RateOf))
        rows.push_back({rate, rounded(sums.net), rounded(sums.vat)});
    return rows;
}

QString VATTableText(const std::vector<TVATRow> &rows, const QString &mask)
{
    const auto bare = [&mask](long double amount) {
        // The symbol goes before the widths are measured, so that they fit the text that is
        // printed.
        return FormatMask(mask, amount).remove(CurrencySymbol(mask)).trimmed();
    };
    // A column grows rather than cut what it holds.
    qsizetype rateWidth = 3;
    qsizetype amountWidth = 11;
    for (const TVATRow &row : rows) {
        rateWidth = std::max(rateWidth, RateText(row.rate).size());
        amountWidth = std::max(amountWidth, bare(row.base).size());
    }
    QStringList lines;
    for (const TVATRow &row : rows)
        lines << RateText(row.rate).rightJustified(rateWidth) + ' ' + bare(row.base).rightJustified(amountWidth) + ' '
                     + bare(row.vat).rightJustified(amountWidth);
    return ListText(lines);
}

QString VATRatesText(const std::vector<TVATRow> &rows)
{
    QStringList lines;
    for (const TVATRow &row : rows)
        lines << RateText(row.rate);
    return ListText(lines);
}

QString VATColumnText(const std::vector<TVATRow> &rows, long double TVATRow::*column, const QString &mask)
{
    QStringList lines;
    for (const TVATRow &row : rows)
        lines << FormatMask(mask, row.*column);
    return ListText(lines);
}

namespace {

struct TUnitSum
{
    // Without a value until the first Add, which tells a sum never begun from one whose unit is
    // blank.
    std::optional<QString> unit;  // as its first line writes it
    long double quantity = 0;

    void Add(const QString &name, long double more)
    {
        // The first name stays: lines in "kg" and then "KG" are totalled under "kg".
        unit = unit.value_or(name.trimmed());
        quantity += more;
    }
};

// Quantities to the right and units to the left, all lines equally long; blanks for a sum that was never begun.
QStringList Aligned(const std::vector<TUnitSum> &sums)
{
    qsizetype digits = 0;
    qsizetype letters = 0;
    for (const TUnitSum &sum : sums) {
        digits = std::max(digits, sum.unit ? QuantityText(sum.quantity).size() : 0);
        letters = std::max(letters, sum.unit.value_or("").size());
    }
    QStringList lines;
    // A sum never begun still gets its line of blanks. UnitTotalsOf joins two such lists by index
    // and would pair the wrong units if one were left out.
    for (const TUnitSum &sum : sums)
        lines << (sum.unit ? QuantityText(sum.quantity) : "").rightJustified(digits) + ' '
                     + sum.unit.value_or("").leftJustified(letters);
    return lines;
}

}  // namespace

TUnitTotals UnitTotalsOf(const TDocLines &lines)
{
    std::map<QString, std::pair<TUnitSum, TUnitSum>> byUnit;
    for (const TDocLine &line : lines.rows) {
        if (line.IsText())
            continue;
        // The key ignores case and outer blanks, so "kg" and " KG" share one entry. The map also
        // puts the units in ascending order.
        auto &[first, second] = byUnit[line.unit.trimmed().toUpper()];
        first.Add(line.unit, line.quantity);
        // QT_UNIDADE2 is how many second units one first unit holds: 3 on the line and 12 on the
        // article add 36. Without a second unit, or with 0, there is no row and the second sum
        // stays as it was.
        const auto article = ReadRow(
            "SELECT U.UNIDADE, A.QT_UNIDADE2 FROM ARTIGOS A JOIN UNIDADES U ON U.ID_UNIDADE = A.CODIGO_UNIDADE2"
            " WHERE A.ID_ARTIGO = :ARTIGO AND A.QT_UNIDADE2 <> 0",
            {{"ARTIGO", line.article}});
        if (article)
            second.Add(article->Text("UNIDADE"), article->Number("QT_UNIDADE2") * line.quantity);
    }

    std::vector<TUnitSum> firsts, seconds;
    for (const auto &[unit, sums] : byUnit) {
        firsts.push_back(sums.first);
        seconds.push_back(sums.second);
    }
    // Joined while both lists still have the order of byUnit; the erasing and sorting below end
    // that match.
    TUnitTotals totals{.units = Aligned(firsts), .both = Aligned(seconds)};
    for (qsizetype i = 0; i < totals.units.size(); ++i)
        totals.both[i].prepend(totals.units[i] + "  ");
    // Has to come before the sort, which reads the unit of each sum without asking whether there
    // is one.
    std::erase_if(seconds, [](const TUnitSum &sum) { return !sum.unit; });
    std::ranges::sort(seconds, {}, [](const TUnitSum &sum) { return sum.unit->toUpper(); });
    totals.secondUnits = Aligned(seconds);
    return totals;
}

QString ProcessedByText(const TClientDoc &doc, bool asSigned)
{
    const QString certificate = GetSoftwareCertNumber();
    const QString program =
        certificate == "0" ? " por Computador" : " por programa certificado nº " + certificate + "/AT";
    const QString noInvoice = ". Este documento não serve de fatura";
    const qsizetype dash = doc.issue.hashControl.indexOf('-');
    // What follows the phrase starts with the dash itself and is cut to 40 characters: "1-ABC 7"
    // adds "-ABC 7". Without a dash nothing is added.
    const QString copy = ". Cópia do documento original" + (dash < 0 ? QString() : doc.issue.hashControl.mid(dash, 40));
    if (!asSigned) {
        const bool namesOriginal = IsCopySeries(doc.seriesKind) && !IsSignedDocType(doc.type);
        return "Emitido" + program + (namesOriginal ? copy : QString()) + noInvoice;
    }

    const QString characters = SignatureCharacters(doc.issue.hash);
    const bool whole = characters.size() == 4;
    QString text = "Processado por Computador";
    // Anything but four characters counts as no signature. A copy then names its original without
    // them; a signed type in a series shows them before the phrase. In all other cases the short
    // text stands, without the program's certificate.
    if (!whole && IsOneOf(doc.seriesKind, {SeriesKind::Copy, SeriesKind::CashVATCopy}))
        text = "Emitido" + program + copy;
    else if (whole && doc.series > 0 && IsSignedDocType(doc.type))
        text = characters + "-Processado" + program + (IsCopySeries(doc.seriesKind) ? copy : QString());
    return IsInvoicingDoc(doc.type) ? text : text + noInvoice;
}

QString CopyCaptionText(int copyIndex, bool printedBefore)
{
    const QStringList captions{printedBefore ? "Segunda Via" : "Original", "Duplicado", "Triplicado", "Quadruplicado"};
    // Only the first caption depends on an earlier print. From index 4 on every copy reads
    // "Cópia".
    return captions.value(copyIndex, "Cópia");
}

QString ATCUDText(const TClientDoc &doc)
{
    return doc.issue.atcud.isEmpty() || doc.issue.atcud == "0" ? QString() : "ATCUD:" + doc.issue.atcud;
}

QString VATRegimeText(int seriesKind)
{
    // Asked before IsCashVATSeries, so this kind gets its own phrase whatever that function
    // answers.
    if (seriesKind == SeriesKind::SpecialVAT)
        return "IVA exigível e dedutível no pagamento";
    return IsCashVATSeries(seriesKind) ? "IVA - regime de caixa" : "";
}

QString PricesText(const TDocLines &shown)
{
    const auto charges = [](const TDocLine &line) { return line.Counts(); };
    const auto isTaxed = [](const TDocLine &line) { return line.Counts() && line.vat.rate != 0; };
    // none_of is true for an empty range, so without the first condition a document with no
    // counting lines would pass for exempt and lose the phrase.
    const bool exempt = std::ranges::any_of(shown.rows, charges) && std::ranges::none_of(shown.rows, isTaxed);
    return shown.pricing.includesVAT && !exempt ? "Preços com IVA incluído" : "";
}

QString DocIdText(const TClientDoc &doc)
{
    return QString::number(doc.type) + ' ' + FormatDocNumber(doc.issue.number);
}

QString DocTypeName(int docType)
{
    // The program's own names stand under company -1. The descending order puts a row of the
    // current company ahead of them.
    return ReadValue(
               "SELECT DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA IN (-1, :EMPRESA) AND CODIGO_TIPO = :TIPO"
               " ORDER BY ID_EMPRESA DESC",
               {{"EMPRESA", CurrentCompanyId()}, {"TIPO", docType}})
        .toString();
}

QString DocFileName(const QString &text)
{
    // The slash is replaced before the cleaning, so "2401/000123" keeps its two parts apart as
    // "2401-000123".
    return CleanFileName(FoldAccents(text).replace('/', '-'));
}

QString ConsentedEmail(int party, bool supplier)
{
    const auto row = ReadRow(
        supplier ? "SELECT EMAIL, FORN_CONS_EMAIL AS CONSENTE FROM FORNECEDORES WHERE CODIGO_FORNECEDOR = :CODIGO"
                 : "SELECT EMAIL, CLI_CONS_EMAIL AS CONSENTE FROM CLIENTES WHERE CODIGO_CLIENTE = :CODIGO",
        {{"CODIGO", party}});
    if (!row || row->Text("EMAIL").isEmpty())
        return {};
    // The placeholder shows that an address exists but is withheld. Code that sends mail must not
    // take it for an address.
    return row->Flag("CONSENTE") ? row->Text("EMAIL") : "<sem consentimento>";
}

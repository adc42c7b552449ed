/*
 * Copies into a sale what it takes from a source document: terms, addresses and texts, and the
 * open quantities of its lines. Importa_Linhas widens the chosen lines to their families, skips
 * what is used up, links each copy to the stored line and has it checked. Whether a copy moves
 * stock is settled by MovesGoodsOf, which follows the stored links back to the document that last
 * moved the goods. A refusal ends the import at once: the sale keeps the lines added so far, but
 * is neither totalled nor marked as imported.
 */
#include "sales/import/importedlines.h"

#include "documents/effects.h"
#include "documents/imports.h"
#include "documents/linefamilies.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/values/period.h"
#include "frame/values/rounding.h"
#include "sales/import/sourcekinds.h"
#include "sales/salelines.h"

#include <set>

// What the source does not say stays as the user has typed it.
static void TakeText(const QString &from, QString &text)
{
    if (!from.trimmed().isEmpty())
        text = from;
}

static void TakeAddress(const TAddress &from, TAddress &address)
{
    // An address is taken whole or not at all, so that the street of one never meets the town of
    // another.
    if (!(from.street + from.town + from.postalCode).trimmed().isEmpty())
        address = from;
}

bool Importa_Extra(TSale &sale, const TSourceDoc &source, TAsk &ask)
{
    // True here means that nothing stands in the way of the import, not that something was copied.
    // These sales and sources keep the terms that the sale has.
    if (sale.IsInbound() || sale.Type() == ClientType::DebitNote || source.IsWorkSheet())
        return true;
    if (!InvoicingPreferences().importExtra
        && !ask.Confirm(
            "Importar informação extra?\r\rVendedor, pagamento, expedição, moradas de carga e de entrega, referência e observações."))
        return false;
    const TClientDoc &from = source.doc;
    TClientDoc &doc = sale.doc;
    ApplyTerms(sale, {.seller = from.salesman,
                      .paymentTerm = from.paymentTerm,
                      .paymentMode = from.paymentMode,
                      .shippingMode = from.shippingMode});
    if (!(from.cheque.bank + from.cheque.number).trimmed().isEmpty())
        doc.cheque = from.cheque;
    // Goods that came in from the client go back the other way.
    const bool comesBack = BringsGoodsIn(from.type);
    TakeAddress(comesBack ? from.loading : from.delivery, doc.delivery);
    TakeAddress(comesBack ? from.delivery : from.loading, doc.loading);
    TakeText(from.clientReference, doc.clientReference);
    TakeText(from.notes, doc.notes);
    return true;
}

QString ReferenceText(const TSourceDoc &source)
{
    constexpr int LongestPaperNumber = 40;
    const TClientDoc &doc = source.doc;
    const QString opening = ImportCaption(doc.type) + " nº ";
    // What follows the first hyphen is the number on the paper, further hyphens included: "A-B-7"
    // gives "B-7". Without a hyphen, the name is built from type, number and date.
    if (const QString control = doc.issue.hashControl.trimmed(); control.contains('-'))
        return opening + control.section('-', 1).left(LongestPaperNumber);
    return opening + QString::number(doc.type) + ' ' + FormatDocNumber(doc.issue.number) + " de "
           + DateText(doc.issueDate);
}

void Insere_Linha_Referencia(TSale &sale, const QString &text, int associated, int line)
{
    sale.doc.lines.rows.push_back({.description = text, .source = {.associated = associated, .line = line}});
}

// Rounded, because subtracting can leave a trace such as 1e-17, which would pass for an open
// quantity and bring the line again.
static long double OpenQuantity(const TDocLine &line)
{
    return VarRound(line.quantity - line.imported, LineDecimals);
}

// The chosen rows with all that belongs to them. A recycling tax stands for its article.
static std::set<int> WithFamilies(const TDocLines &lines, const QList<int> &chosen)
{
    // Holds row positions, not line codes. Being a set, it keeps the order of the source and takes
    // a row once, even if both an article and its tax were chosen.
    std::set<int> rows;
    for (int row = 0; row < std::ssize(lines.rows); ++row) {
        const TDocLine &line = lines.rows[size_t(row)];
        // With nothing chosen every row passes. Otherwise labour passes too, chosen or not.
        if (!chosen.isEmpty() && !chosen.contains(line.code) && line.code != TLineSource::Labour)
            continue;
        rows.insert(row);
        if (chosen.isEmpty())
            continue;
        // If row 1 is the tax of the article in row 0, choosing only the tax brings row 0 and all
        // rows under it. Any other line, or a tax without an owner, brings itself and what is
        // under it.
        const int owner = line.IsEcoTax() ? OwnerRow(lines, row) : -1;
        const int first = owner < 0 ? row : owner;
        rows.insert(first);
        for (const int under : RowsUnder(lines, first))
            rows.insert(under);
    }
    return rows;
}

// A title, a note or the end of a composition has nothing to say any more when all that it tells of was taken.
static bool IsUsedUp(const TDocLines &lines, int text)
{
    std::vector<int> family = RowsUnder(lines, text);
    // A text with nothing under it, such as the end of a composition, is judged by the family to
    // which it belongs, the owner included.
    if (const int owner = OwnerRow(lines, text); family.empty() && owner >= 0) {
        family = RowsUnder(lines, owner);
        family.push_back(owner);
    }
    // Tells a text whose goods were all taken from one that never had any: a note that stands
    // alone finds no goods, so it is not used up and is copied.
    bool gave = false;
    for (const int row : family) {
        const TDocLine &line = lines.rows[size_t(row)];
        gave |= !line.IsText();
        if (OpenQuantity(line) > 0)
            return false;
    }
    return gave;
}

bool NamesOtherPaper(const TClientDoc &doc, const TDocLine &line)
{
    if (!NamesSource(line) || !IsStillOpen(line.source.associated))
        return false;
    const auto named = LoadClientDocHeader(line.source.associated);
    // The two papers must be of opposite kinds: a guide has to name an invoice, and any other
    // document a guide.
    return named && (IsTransportDoc(doc.type) ? IsInvoicingDoc(named->type) : IsTransportDoc(named->type));
}

bool NamesDeliveredInvoice(const TClientDoc &guide, const TDocLine &line)
{
    return IsTransportDoc(guide.type) && NamesOtherPaper(guide, line);
}

// How the line's goods last moved, if they did. The stored lines tell, back through the documents from which each was
// taken; the settings of their types may have changed since.
static std::optional<TStockWay> LastMove(const TSourceDoc &source, const TDocLine &line)
{
    // The source itself comes first: if its line moved the goods, no link is followed. For an
    // invoice made from a guide, the invoice's line has not moved them but the guide's has, so the
    // guide's type gives the direction. The search ends where a line has no link or is no longer
    // stored.
    TClientType mover = source.doc.type;
    bool moved = line.movesStock;
    for (TLineSource link = line.source; !moved && link.associated > 0 && link.line > 0;) {
        const auto earlier = ReadRow(
            "SELECT D.CODIGO_TIPO, L.MOVIMENTA_STOCK, L.DOC_ASS, L.DOC_REF_DUMP FROM DOC_DUMP_CLI L"
            " JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
            " WHERE L.CODIGO_DUMP = :LINHA",
            {{"LINHA", link.line}});
        if (!earlier)
            break;
        mover = TClientType(earlier->Int("CODIGO_TIPO"));
        moved = earlier->Flag("MOVIMENTA_STOCK");
        link = {.associated = earlier->Int("DOC_ASS"), .line = earlier->Int("DOC_REF_DUMP")};
    }
    // No line in the chain moved the goods. They are out all the same if the source is a guide
    // that names an invoice still in force. Otherwise the result is empty, which callers must tell
    // apart from In and Out.
    if (!moved) {
        const auto left = [&source](const TDocLine &named) { return NamesDeliveredInvoice(source.doc, named); };
        return std::ranges::any_of(source.doc.lines.rows, left) ? std::optional(TStockWay::Out) : std::nullopt;
    }
    return BringsGoodsIn(mover) ? TStockWay::In : TStockWay::Out;
}

bool MovesGoodsOf(const TSale &sale, const TSourceDoc &source, const TDocLine &line)
{
    if (!ArticleMovesStock(line.article))
        return false;
    const auto last = LastMove(source, line);
    // Goods go out unless they are out already; those that came back, or have not moved at all,
    // may leave.
    if (!BringsGoodsIn(sale.Type()))
        return last != TStockWay::Out;
    // A business may leave the stock to guides that its invoices do not name.
    const bool sold = IsInvoicingDoc(source.doc.type) && source.doc.type != ClientType::DebitNote;
    // Only what went out can come back. With no movement on record, an invoice is taken as proof
    // that the goods were sold, a guide or a debit note is not.
    return last ? last == TStockWay::Out : sold;
}

// The units that earlier imports have taken do not come again.
static void DropTakenSerials(TDocLine &line)
{
    if (line.serials.isEmpty() || line.imported == 0)
        return;
    // A unit is tied to the line that brought it in or to the one that took it out, in different
    // columns, so both are searched for lines that imported from this one.
    for (const QString side : {"ENT", "SAI"}) {
        ForEachRow(QString("SELECT N.NS_NUM_SERIE FROM DOC_DUMP_CLI L"
                           " JOIN NUM_SERIE N ON N.NS_DOC_%1_LIN = L.CODIGO_DUMP"
                           " AND N.NS_DOC_%1_CLI = L.CODIGO_DOCUMENTO"
                           " WHERE L.DOC_REF = :DOC AND L.DOC_ASS = :DOC AND L.DOC_REF_DUMP = :LINHA")
                       .arg(side),
                   {{"DOC", line.source.doc}, {"LINHA", line.source.line}},
                   [&line](const TRow &row) { line.serials.removeOne(row.At(0).toString()); });
    }
}

// The line has its quantity and its link.
static TVerdict AppendDocLine(TSale &sale, const TDocLine &taken, TLineAsk &ask)
{
    TDocLine line = taken;
    // Has to come before imported is cleared and needs the link to the source: it looks for units
    // only where something was taken before.
    DropTakenSerials(line);
    line.code = line.collectedBy = 0;
    line.imported = 0;
    line.reason = sale.emissionReason;
    // The copied price is without VAT. With a factor of 1.23, 10.00 becomes 12.30 in a sale whose
    // prices include it.
    if (sale.doc.lines.pricing.includesVAT)
        line.price = line.price * line.vat.Factor();
    NameMissingExemption(line);
    if (line.vat.region.isEmpty())
        line.vat.region = GetCompanyTaxRegion();
    const TVerdict refusal = CheckSaleLine(sale, line, ask);
    sale.doc.lines.rows.push_back(line);
    return refusal;
}

TVerdict Importa_Linhas(TSale &sale, const TSourceDoc &source, const QList<int> &chosen, TLineAsk &ask)
{
    const TDocLines &from = source.doc.lines;
    for (const int row : WithFamilies(from, chosen)) {
        const TDocLine &stored = from.rows[size_t(row)];
        const long double open = OpenQuantity(stored);
        // Texts have no open quantity of their own, so they are judged by the goods they belong
        // to.
        if (stored.IsText() ? IsUsedUp(from, row) : open <= 0)
            continue;
        TDocLine line = stored;
        line.quantity = open;
        // Of 10 units with 4 taken before, the copy gets 6, and the link says that it takes these
        // 6 from the stored line.
        line.source = {source.Associated(), source.doc.code, stored.code, open};
        if (!source.IsWorkSheet())
            line.movesStock = MovesGoodsOf(sale, source, stored);
        // Both functions have the same signature. The lines of a work sheet keep the movesStock
        // that they were stored with.
        const auto append = source.IsWorkSheet() ? AppendWorkSheetLine : AppendDocLine;
        if (const TVerdict refusal = append(sale, line, ask))
            return refusal;
    }
    FreeOrphans(sale.doc.lines);
    // Set even if no line had anything open.
    sale.imported = true;
    Faz_Total_FIM(sale);
    return {};
}

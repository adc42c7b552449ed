/*
 * Builds a supplier purchase out of the lines of earlier documents, and ties those lines to it in
 * the database. Candidates are listed by SQL; their lines are then copied into or dropped from the
 * TPurchase in memory, where source.doc tells which document a line came from. The tie reaches the
 * database in BookGathering, as CODIGO_DOC_ASSOC, and CheckGathering reads the origins anew
 * because they may have changed since the lines were copied. The gathers flag must agree with the
 * lines: it falls when the last one is released, and OriginsOf finds nothing without it.
 */
#include "purchases/gathering.h"

#include "documents/chargedreturns.h"
#include "documents/linefamilies.h"
#include "documents/pendingdocs.h"
#include "frame/start/session.h"
#include "purchases/openlines.h"
#include "purchases/supplierdocstate.h"

// The text ends in an open WHERE, so the caller must add a condition. The total is an SQL
// expression that may refer to the header as D. The outer join keeps a document whose type has no
// description.
static QString DocRows(const QString &total)
{
    return "SELECT D.CODIGO_DOCUMENTO, T.DESCRICAO, D.DATA_EMISSAO, D.NUMERO, " + total
           + " AS TOTAL, D.NOSSA_REFERENCIA, IIF(" + HasRepricedReturns() + ", D.VALOR_TOTAL1, NULL) AS ESCRITO"
           + " FROM DOC_CAB_FORN D"
           + " LEFT JOIN TIPOS_DOCUMENTO T ON T.CODIGO_TIPO = D.CODIGO_TIPO AND T.ID_EMPRESA = -1 WHERE ";
}

static TGatherableDoc DocOfRow(const TRow &row)
{
    TGatherableDoc doc{row.Int("CODIGO_DOCUMENTO"), row.Text("DESCRICAO"), row.Date("DATA_EMISSAO"),
                       row.Large("NUMERO"),         row.Number("TOTAL"),   row.Text("NOSSA_REFERENCIA")};
    // NULL leaves the field empty, which is not the same as a written total of 0.
    if (!row.IsNull("ESCRITO"))
        doc.written = row.Number("ESCRITO");
    return doc;
}

std::vector<TGatherableType> GatherableTypes(TSupplierType gatherer)
{
    using namespace SupplierType;
    std::vector<TGatherableType> types;
    for (const TRow &row :
         ReadRows("SELECT CODIGO_TIPO, DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO IN "
                      + SQLList({Invoice, DebitNote, CreditNote, DeliveryGuide, ReturnNote, InternalIn, InternalOut,
                                 ConsignmentGuide})
                      + " ORDER BY DESCRICAO",
                  {{"EMPRESA", CurrentCompanyId()}})) {
        const auto type = TSupplierType(row.Int("CODIGO_TIPO"));
        // Both types must agree on BringsGoodsIn, and the gatherer's own type is left out, so an
        // invoice is not offered other invoices.
        if (type != gatherer && BringsGoodsIn(type) == BringsGoodsIn(gatherer))
            types.push_back({type, row.Text("DESCRICAO")});
    }
    return types;
}

// A line counts as available when it is free or already tied to this purchase's stored code, so
// one that was released here but not yet saved comes back on offer. A closed document needs such a
// line with a quantity that does not round to 0; one in another state needs just the line.
// Payments are looked for in two places, since a single one points to its document by DOC_REF and
// a grouped one by its rows in RECIBOS_AGRUP_FORN.
std::vector<TGatherableDoc> GatherableDocs(const TPurchase &purchase, TSupplierType type)
{
    // SQL does not accept an empty IN list, so it starts with a 0 in case no type fits.
    QStringList types{"0"};
    for (const TGatherableType &offered : GatherableTypes(purchase.doc.type)) {
        if (type == SupplierType::None || offered.type == type)
            types << QString::number(offered.type);
    }
    // A heading that was left behind does not keep a document on offer. A document that charges nothing takes neither a
    // consignment, which nobody would then invoice, nor its return, which would no longer come off the invoice.
    const QString sql = DocRows(AmountToInvoice('1', ":DOC"))
                        + "D.CODIGO_FORNECEDOR = :FORNECEDOR AND D.CODIGO_TIPO + 0 IN (" + types.join(", ")
                        + ") AND D.DOC_ASS = 'N' AND D.CODIGO_ESTADO <> :ANULADO"
                        + " AND EXISTS (SELECT 1 FROM DOC_DUMP_FORN L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                        + " AND L.CODIGO_DOC_ASSOC + 0 IN (0, :DOC) AND (ROUND(" + QuantityToInvoice(":DOC")
                        + ", 6) <> 0 OR D.CODIGO_ESTADO <> :FECHADO)) AND NOT EXISTS (SELECT 1 FROM DOC_CAB_FORN P"
                        + " WHERE P.DOC_REF = D.CODIGO_DOCUMENTO AND P.CODIGO_TIPO + 0 = :PAGAMENTO)"
                        + " AND NOT EXISTS (SELECT 1 FROM RECIBOS_AGRUP_FORN WHERE RA_DOC_ASS = D.CODIGO_DOCUMENTO)"
                        + (TakesOverDebt(purchase.doc.type)
                               ? ""
                               : " AND D.CODIGO_TIPO + 0 <> " + QString::number(SupplierType::ConsignmentGuide)
                                     + " AND (D.CODIGO_TIPO + 0 <> :DEVOLUCAO OR COALESCE(D.DOC_REF, 0) = 0)")
                        + " ORDER BY T.DESCRICAO, D.DATA_EMISSAO DESC, D.NUMERO DESC";
    // What was gathered in memory may not be stored yet, so the query cannot leave it out; that is
    // done here.
    const std::set<int> gathered = OriginsOf(purchase.doc);
    std::vector<TGatherableDoc> docs;
    for (const TRow &row : ReadRows(sql, {{"FORNECEDOR", purchase.doc.supplier},
                                          {"DOC", purchase.doc.code},
                                          {"ANULADO", DocState::Cancelled},
                                          {"FECHADO", DocState::Closed},
                                          {"DEVOLUCAO", SupplierType::ReturnNote},
                                          {"PAGAMENTO", SupplierType::Payment}})) {
        if (!gathered.contains(row.Int("CODIGO_DOCUMENTO")))
            docs.push_back(DocOfRow(row));
    }
    return docs;
}

// The total is that of the lines the purchase holds now, not that of the stored document:
// D.VALOR_TOTAL1 just fills the column and is overwritten below. An origin that can no longer be
// read is missing from the list, though its lines stay in the purchase.
std::vector<TGatherableDoc> GatheredDocs(const TPurchase &purchase)
{
    std::vector<TGatherableDoc> docs;
    for (const int code : OriginsOf(purchase.doc)) {
        if (const auto row = ReadRow(DocRows("D.VALOR_TOTAL1") + "D.CODIGO_DOCUMENTO = :DOC", {{"DOC", code}})) {
            docs.push_back(DocOfRow(*row));
            TDocLines taken{.pricing = purchase.doc.lines.pricing};
            std::ranges::copy_if(purchase.doc.lines.rows, std::back_inserter(taken.rows),
                                 [code](const TDocLine &line) { return line.source.doc == code; });
            docs.back().total = PurchaseTotals(taken).total.first;
        }
    }
    // The documents were read one by one in the order of their codes, so they are sorted here,
    // oldest first within a type, while GatherableDocs puts the newest first.
    std::ranges::sort(docs, {},
                      [](const TGatherableDoc &doc) { return std::tie(doc.typeName, doc.issueDate, doc.number); });
    return docs;
}

// A purchase that does not gather is left alone, whatever the test says, so lines of its own
// cannot be lost here.
static void Release(TSupplierDoc &doc, const std::function<bool(const TDocLine &)> &goes)
{
    if (!doc.gathers)
        return;
    // The test runs exactly once for each line, which ReleaseLines needs, as its test also notes
    // the origins.
    std::erase_if(doc.lines.rows, goes);
    doc.gathers = !doc.lines.rows.empty();
}

// An internal document pays nothing back: a consignment's return that it has taken still comes off the invoice.
static bool IsFreeFor(const TSupplierDoc &doc, const TSupplierDoc &origin, const TDocLine &line)
{
    if (line.collectedBy == 0 || line.collectedBy == doc.code)
        return true;
    if (origin.type != SupplierType::ReturnNote || origin.consignment == 0 || !TakesOverDebt(doc.type))
        return false;
    // The line is held by another document. If that one takes over no debt, a document that does
    // may still take the return; if its header cannot be read, the line counts as held.
    const auto gatherer = LoadSupplierDocHeader(line.collectedBy);
    return gatherer && !TakesOverDebt(gatherer->type);
}

static void AppendLines(TPurchase &purchase, const TSupplierDoc &origin,
                        const std::function<bool(const TDocLine &)> &comes)
{
    TSupplierDoc &doc = purchase.doc;
    // The origin's lines are converted as a whole before the copy, so that prices with and without
    // VAT never mix in one purchase. The loop binds to the rows member directly, which keeps a
    // temporary alive until the loop ends.
    for (const TDocLine &line : (doc.lines.pricing.includesVAT ? WithVAT(origin.lines) : origin.lines).rows) {
        if (IsFreeFor(doc, origin, line) && comes(line))
            doc.lines.rows.push_back(AsGathered(line, origin.code, origin.type, doc.type));
    }
}

static std::set<int> LineCodes(const TSupplierDoc &doc)
{
    std::set<int> codes;
    for (const TDocLine &line : doc.lines.rows)
        codes.insert(line.code);
    return codes;
}

// Goods that stayed when others went back are lines of text too.
static bool IsHeading(const TDocLine &line)
{
    return line.IsText() && line.source.line == 0;
}

// Of a consignment only what was kept is owed. What went back of a line is taken off where the line is charged.
static void GatherReturns(TPurchase &purchase, int guide)
{
    // These codes are compared with source.line of the returns, so the guide's lines must already
    // be in the purchase.
    std::set<int> charged;
    for (const TDocLine &line : purchase.doc.lines.rows) {
        if (line.Counts())
            charged.insert(line.code);
    }
    for (const int code : ReturnNotesOf(guide)) {
        const TSupplierDoc note = LoadAsCharged(code).value();
        const auto counts = [&charged](const TDocLine &line) {
            return line.Counts() && charged.contains(line.source.line);
        };
        if (std::ranges::any_of(note.lines.rows, counts))
            AppendLines(purchase, note, [&](const TDocLine &line) { return IsHeading(line) || counts(line); });
    }
}

void GatherDoc(TPurchase &purchase, int code)
{
    const auto origin = LoadAsCharged(code);
    if (!origin || !purchase.MayGather())
        return;
    // Gathering a document a second time replaces its lines instead of doubling them. The origin
    // is loaded before this, so that one that cannot be read leaves the purchase as it was.
    ReleaseDoc(purchase, code);
    const size_t before = purchase.doc.lines.rows.size();
    AppendLines(purchase, *origin, [](const TDocLine &) { return true; });
    if (purchase.doc.lines.rows.size() > before)
        GatherReturns(purchase, code);
    // The origin may have had no free line to give, so the flag is worked out from the rows and
    // not simply set.
    purchase.doc.gathers = !purchase.doc.lines.rows.empty();
}

void ReleaseDoc(TPurchase &purchase, int code)
{
    const auto released = LoadSupplierDocHeader(code);
    // A return note does not leave without its consignment when that is gathered too. With guide 5
    // and its notes 8 and 9, releasing 8 starts from 5 and drops all three; if 5 is not in the
    // purchase, it starts from 8.
    const int first =
        released && OriginsOf(purchase.doc).contains(released->consignment) ? released->consignment : code;
    const QList<int> docs = ReturnNotesOf(first) << first;
    Release(purchase.doc, [&docs](const TDocLine &line) { return docs.contains(line.source.doc); });
}

// Works in two passes: first the chosen lines with the rows under them and their returns, then
// what is left of documents that have only text remaining.
void ReleaseLines(TPurchase &purchase, const std::set<int> &lineCodes)
{
    TSupplierDoc &doc = purchase.doc;
    std::set<int> consigned;
    for (int row = 0; row < int(doc.lines.rows.size()); ++row) {
        if (!lineCodes.contains(doc.lines.rows[size_t(row)].code))
            continue;
        std::vector<int> going = RowsUnder(doc.lines, row);
        going.push_back(row);
        for (const int gone : going) {
            const TDocLine &line = doc.lines.rows[size_t(gone)];
            consigned.insert(line.source.line > 0 ? line.source.line : line.code);
        }
    }
    std::set<int> origins;
    Release(doc, [&](const TDocLine &line) {
        const bool goes = consigned.contains(line.code) || consigned.contains(line.source.line);
        if (goes)
            origins.insert(line.source.doc);
        return goes;
    });
    // A heading alone does not keep its document.
    for (const TDocLine &line : doc.lines.rows) {
        // One remaining line that is not text is enough to keep the rest of its document.
        if (!line.IsText())
            origins.erase(line.source.doc);
    }
    Release(doc, [&origins](const TDocLine &line) { return origins.contains(line.source.doc); });
}

std::set<int> OriginsOf(const TSupplierDoc &doc)
{
    // Without the flag, source.doc is not taken as a sign of gathering. The set holds a document
    // once, however many lines it gave.
    std::set<int> origins;
    for (const TDocLine &line : doc.lines.rows) {
        if (doc.gathers)
            origins.insert(line.source.doc);
    }
    return origins;
}

// An edit gives lines new codes, so a line that is still there is the one that the user saw.
static bool MayTakeItsLines(const TSupplierDoc &doc, const TSupplierDoc &origin)
{
    const bool paid = PaidAmount(origin.code).has_value();
    std::set<int> free;
    for (const TDocLine &line : origin.lines.rows) {
        // A payment of the origin closes the lines that nobody holds. Those already tied to this
        // purchase stay free for it, so it can still be saved after its origin was paid.
        if (IsFreeFor(doc, origin, line) && (line.collectedBy != 0 || !paid))
            free.insert(line.code);
    }
    return origin.state != DocState::Cancelled && origin.supplier == doc.supplier
           && std::ranges::all_of(doc.lines.rows, [&](const TDocLine &line) {
                  // Lines from other origins pass here, as CheckGathering calls this once for each
                  // origin. A line whose code is gone from the origin fails, and with it the whole
                  // document.
                  return line.source.doc != origin.code || free.contains(line.code);
              });
}

// Of the lines that it takes now: what it had before, the supplier has invoiced.
static bool ChargesWhatWentBack(const TSupplierDoc &stored, const TSupplierDoc &doc, int guide)
{
    const std::set<int> before = LineCodes(stored);
    const std::set<int> charged = LineCodes(doc);
    return std::ranges::any_of(ReturnNotesOf(guide), [&](int code) {
        const TSupplierDoc note = LoadSupplierDoc(code).value();
        return std::ranges::any_of(note.lines.rows, [&](const TDocLine &line) {
            return line.Counts() && IsFreeFor(doc, note, line) && charged.contains(line.source.line)
                   && !charged.contains(line.code) && !before.contains(line.source.line);
        });
    });
}

TVerdict CheckGathering(const TSupplierDoc &stored, const TSupplierDoc &doc)
{
    for (const int code : OriginsOf(doc)) {
        const auto origin = LoadSupplierDoc(code);
        const QString title = origin ? " (" + SupplierDocTitle(*origin) + ")" : QString();
        if (!origin || !MayTakeItsLines(doc, *origin)) {
            return TRefusal{"Um dos documentos associados" + title
                                + " foi entretanto alterado, anulado, pago ou associado a outro documento.\r\r"
                                + "Desassocie-o para continuar.",
                            "FlatButton3"};
        }
        if (ChargesWhatWentBack(stored, doc, code)) {
            return TRefusal{"De um dos documentos associados" + title + " foi entretanto devolvida mercadoria.\r\r"
                                + "Desassocie-o e volte a associá-lo, para que só conte o que ficou.",
                            "FlatButton3"};
        }
    }
    return {};
}

void BookGathering(const TSupplierDoc &stored, const TSupplierDoc &doc)
{
    // The old ties go first. When the purchase is saved again under the same code, doing this last
    // would also undo the ties made below.
    if (stored.gathers)
        ExecSQL("UPDATE DOC_DUMP_FORN SET CODIGO_DOC_ASSOC = 0 WHERE CODIGO_DOC_ASSOC = :DOC", {{"DOC", stored.code}});
    for (const TDocLine &line : doc.lines.rows) {
        // The update finds the origin's row by line.code, so a gathered line must keep the code
        // that it has in its own document. Without gathering, nothing is tied.
        if (doc.gathers)
            ExecSQL("UPDATE DOC_DUMP_FORN SET CODIGO_DOC_ASSOC = :DOC WHERE CODIGO_DUMP = :LINHA",
                    {{"DOC", doc.code}, {"LINHA", line.code}});
    }
}

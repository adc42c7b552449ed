/*
 * Turns receipts into database rows and back, finds the documents on which something is still
 * owed, and moves the settled amount of a document. Reading and writing of lines share one column
 * mapping, and stored lines and open documents share one reader of header columns, so a changed
 * column is changed once for both. Storing a receipt does not touch the documents it settles:
 * MoveSettled has to be called for those.
 */
#include "receivables/receipt/receipt.h"

#include "documents/columns.h"
#include "documents/effects.h"
#include "frame/company/numbering.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "printing/settings/doctypeparams.h"

QString TSettledDoc::Name() const
{
    return typeName + ' ' + FormatDocNumber(number);
}

bool TReceipt::DetailsVAT() const
{
    // A rectification has the detail whatever its series; a receipt or compensation has it only
    // through the kind of series it was issued in.
    return IsRectification() || IsCashVATSeries(header.seriesKind) || header.seriesKind == SeriesKind::SpecialVAT;
}

long double TReceipt::ShownTotal() const
{
    return (IsRectification() ? header.totals.vat : header.totals.total).first;
}

QString TReceipt::StateName() const
{
    return ReadValue("SELECT DESCRICAO FROM ESTADOS WHERE CODIGO_ESTADO = :ESTADO", {{"ESTADO", header.state}})
        .toString();
}

std::vector<TReceiptLine> TReceipt::DocLines() const
{
    std::vector<TReceiptLine> first = lines;
    // Further lines of the same document, one for each other kind of VAT, carry neither amount. A
    // document of 123 with two kinds is stored as lines with 123 and 0, and only the first stays.
    // The open amount is tested as well because a rectified document may have 0 VAT falling due
    // and must still be listed.
    std::erase_if(first, [](const TReceiptLine &line) { return line.doc.amount <= 0 && line.doc.open <= 0; });
    return first;
}

QString ReceiptCaption(TClientType type)
{
    if (type == ClientType::CashVATRectification)
        return "Retificação de RIC";
    return type == ClientType::Receipt ? "Recibo" : "Compensação";
}

// Lines of receipts lie in the table of sales lines, whose columns they use for other things.
static void LineColumns(auto &line, bool rectification, auto &column)
{
    // Works in both directions: the column object either fills the line from a row or collects the
    // values of a const line for writing.
    column("DOC_ASS", line.doc.code);
    // The two columns change their meaning with the type. A receipt that settles 100 with 10
    // withheld stores 100 and 10; a rectification of 123 open with 23 of VAT stores 123 and 23. A
    // plain receipt therefore loses the open amount, and a rectification the withholding.
    column("SUB_TOTAL1", rectification ? line.doc.open : line.doc.amount);
    column("RET", rectification ? line.doc.amount : line.withholding);
    if (!line.vatKind)
        return;
    column("IVA", line.vatKind->rate);
    column("TXT_IVAISE", line.vatKind->exemption);
    column("TXT_IVAISE_COD", line.vatKind->exemptionCode);
    column("IVA_REGION", line.vatKind->region);
    column("ULTIMO_PRECO_CUSTO1", line.base);
    column("PRECO1", line.vat);
}

static const QString DocColumns =
    "D.CODIGO_DOCUMENTO, D.CODIGO_TIPO, T.DESCRICAO, D.NUMERO, D.DCC_SRS_ID, D.CODIGO_SUBTIPO, D.DATA_EMISSAO,"
    " D.DATA_VENCIMENTO, D.VOSSAREF, D.VALOR_TOTAL1, D.RET1";
// A left join, so that a document stays in the result even when its type has no row.
static const QString TypeJoin = " LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO";

static TSettledDoc ReadSettledDoc(const TRow &row)
{
    // The left join leaves the header columns null when the line refers to no document, as the
    // balancing entry does, which is stored with code 0.
    if (row.IsNull("CODIGO_DOCUMENTO"))
        return TSettledDoc::Balancing();
    return {.code = row.Int("CODIGO_DOCUMENTO"),
            .type = TClientType(row.Int("CODIGO_TIPO")),
            .typeName = row.Text("DESCRICAO"),
            .number = row.Large("NUMERO"),
            .series = row.Int("DCC_SRS_ID"),
            .seriesKind = row.Int("CODIGO_SUBTIPO"),
            .issueDate = row.Date("DATA_EMISSAO"),
            .dueDate = row.Date("DATA_VENCIMENTO"),
            .clientReference = row.Text("VOSSAREF"),
            .total = row.Number("VALOR_TOTAL1"),
            .withholding = row.Number("RET1")};
}

static TReceipt WithLines(const TClientDoc &header)
{
    TReceipt receipt{header};
    ForEachRow(
        "SELECT L.DOC_ASS, L.SUB_TOTAL1, L.RET, L.IVA, L.TXT_IVAISE, L.TXT_IVAISE_COD, L.IVA_REGION,"
        " L.ULTIMO_PRECO_CUSTO1, L.PRECO1, "
            + DocColumns + " FROM DOC_DUMP_CLI L LEFT JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = L.DOC_ASS" + TypeJoin
            + " WHERE L.CODIGO_DOCUMENTO = :RECIBO ORDER BY L.CODIGO_DUMP + 0",
        {{"RECIBO", header.code}}, [&receipt](const TRow &row) {
            TReceiptLine &line = receipt.lines.emplace_back(TReceiptLine{ReadSettledDoc(row)});
            // The VAT kind must exist before the columns are read: LineColumns stops early without
            // it, and base and VAT would stay 0.
            if (!row.IsNull("IVA"))
                line.vatKind = TLineVAT();
            const TColumnReader reader(row);
            LineColumns(line, receipt.IsRectification(), reader);
        });
    return receipt;
}

std::optional<TReceipt> LoadReceipt(int code)
{
    const auto header = LoadClientDocHeader(code);
    return header && IsSettlingDoc(header->type) ? std::optional(WithLines(*header)) : std::nullopt;
}

void InsertReceipt(TReceipt &receipt)
{
    // The header goes first because it gets its code here, and the lines are stored under that
    // code.
    InsertClientDoc(receipt.header);
    for (const TReceiptLine &line : receipt.lines) {
        TColumnWriter writer;
        writer("CODIGO_DOCUMENTO", receipt.header.code);
        LineColumns(line, receipt.IsRectification(), writer);
        InsertRow("DOC_DUMP_CLI", writer.columns);
    }
}

// The caller's condition only narrows the list: company, type and unsettled state are tested here,
// and a document without lines is left out. RETIFICADO counts the rectifications of the document
// that are not cancelled.
std::vector<TSettledDoc> ReadOpenDocs(const QString &condition, TParams params)
{
    using namespace ClientType;
    // The additions keep the engine to the index that the condition names.
    const QString sql =
        "SELECT " + DocColumns + ", D.VALOR_LIQUIDADO1,"
        + " (SELECT COUNT(*) FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO + 0"
        + "  WHERE L.DOC_ASS = D.CODIGO_DOCUMENTO AND R.CODIGO_TIPO + 0 = :RETIFICACAO AND R.CODIGO_ESTADO <> :ANULADO)"
        + " AS RETIFICADO FROM DOC_CAB_CLI D" + TypeJoin
        + " WHERE D.ID_EMPRESA + 0 = :EMPRESA AND D.CODIGO_TIPO + 0 IN " + SQLList(ClientType::Owed)
        + " AND D.CODIGO_ESTADO IN " + SQLList(DocState::Unsettled) + " AND " + condition
        + " AND EXISTS(SELECT 1 FROM DOC_DUMP_CLI L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO)"
        + " ORDER BY D.CODIGO_TIPO DESC, D.DATA_VENCIMENTO, D.CODIGO_DOCUMENTO";
    params.Add(
        {{"EMPRESA", CurrentCompanyId()}, {"RETIFICACAO", CashVATRectification}, {"ANULADO", DocState::Cancelled}});
    const int decimals = CompanyPricing().decimals1;
    std::vector<TSettledDoc> docs;
    ForEachRow(sql, params, [&](const TRow &row) {
        TSettledDoc &doc = docs.emplace_back(ReadSettledDoc(row));
        // Proposes the whole remainder: of a total of 100 with 40 settled, open and amount are
        // both 60. The total is rounded only afterwards, so the difference is taken from the
        // stored value.
        doc.open = doc.amount = VarRound(doc.total - row.Number("VALOR_LIQUIDADO1"), decimals);
        doc.total = VarRound(doc.total, decimals);
        doc.rectified = row.Int("RETIFICADO") > 0;
    });
    return docs;
}

std::optional<TSettledDoc> ReadOpenDoc(int code)
{
    // Goes through the same query as the lists, so both agree on what counts as open.
    const auto docs = ReadOpenDocs("D.CODIGO_DOCUMENTO = :DOC", {{"DOC", code}});
    return docs.empty() ? std::nullopt : std::optional(docs.front());
}

void MoveSettled(int docCode, long double amount)
{
    const auto stored = LoadClientDocHeader(docCode);
    if (!stored)
        throw EDatabaseError(EDatabaseError::NotFound, "O documento liquidado não existe.");
    // The document's own pricing, not the company's present one, decides conversion and rounding.
    const TPricing &pricing = stored->lines.pricing;
    TDocState state = DocState::PartlySettled;
    TMoney settled = pricing.Rounded(pricing.InBoth(stored->settled.first + amount));
    // Of a total of 100 with 60 settled, adding 40 reaches the total and gives Settled; taking 100
    // back gives 0 and Open. Results outside that range are brought back to 0 or to the total,
    // both currencies together.
    if (settled.first <= 0) {
        state = DocState::Open;
        settled = {};
    } else if (settled.first >= pricing.Rounded(stored->totals.total).first) {
        state = DocState::Settled;
        settled = stored->totals.total;
    }
    // A cancelled document keeps its state, though its settled amounts still move.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", docCode}},
              {{"CODIGO_ESTADO", stored->state == DocState::Cancelled ? stored->state : state},
               {"VALOR_LIQUIDADO1", settled.first},
               {"VALOR_LIQUIDADO2", settled.second}});
    // Settling 50 of an invoice moves the client's credit by -50, settling 50 of a credit note by
    // +50. Types that are not kept in account leave it alone.
    if (DocTypeParams(stored->type).inAccount)
        MoveCredit(stored->client, stored->type == ClientType::CreditNote ? amount : -amount);
}

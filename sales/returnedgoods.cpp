#include "sales/returnedgoods.h"

#include "documents/linefamilies.h"
#include "documents/print/printtexts.h"
#include "frame/company/numbering.h"
#include "frame/values/period.h"
#include "frame/values/rounding.h"
#include "frame/values/text.h"
#include "printing/settings/doctypeparams.h"

using namespace ClientType;

namespace {

// An article of the credit note, and what the client's papers say of it, one after the other.
struct TGoods
{
    QString description = {};
    long double credited = 0;  // by this note
    QDate left = {};           // when the first may have gone to the client

    long double lent = 0;      // delivered with guides that nobody has invoiced
    long double back = 0;      // returned though invoiced, and not yet in a credit note
    long double returned = 0;  // since they left
    QStringList notes = {};    // that brought these

    void Follow(const TRow &line);
    long double CameBack() const { return VarRound(std::min({back, returned, credited}), LineDecimals); }
};

using TGoodsByArticle = std::map<int, TGoods>;

}  // namespace

void TGoods::Follow(const TRow &line)
{
    const TClientType type = TClientType(line.Int("CODIGO_TIPO"));
    const long double quantity = line.Number("QUANTIDADE");
    const bool moved = line.Flag("MOVIMENTA_STOCK");
    if (type == CreditNote) {
        back = std::max(0.0L, back - quantity);
        if (back == 0) {
            returned = 0;
            notes.clear();
        }
    } else if (type == ReturnNote) {
        if (!moved)
            return;
        if (line.Date("DATA_EMISSAO") >= left) {
            returned += quantity;
            notes << "nº " + FormatDocNumber(line.Large("NUMERO")) + ", de " + DateText(line.Date("DATA_EMISSAO"));
        }
        // What it has taken from a guide is not there to be invoiced.
        if (line.Flag("DE_GUIA"))
            return;
        const long double ofLent = std::min(lent, quantity);
        lent -= ofLent;
        back += quantity - ofLent;
    } else if (IsTransportDoc(type)) {
        lent += moved ? quantity - line.Number("QUANT_IMPORT") : 0;
    } else if (!moved && line.Int("DOC_REF_DUMP") == 0) {
        // A copy of a guide, which has nothing taken. The guide of an old one may be too old to be among these.
        if (line.Date("DATA_EMISSAO") >= left)
            back += std::max(0.0L, quantity - lent);
        lent = std::max(0.0L, lent - quantity);
    }
}

static TGoodsByArticle GoodsOf(const TDocLines &note)
{
    TGoodsByArticle goods;
    std::set<int> invoices;
    for (const TDocLine &line : note.rows) {
        if (!line.movesStock || line.source.line <= 0)
            continue;
        goods[line.article].description = line.description;
        goods[line.article].credited += line.quantity;
        invoices.insert(line.source.doc);
    }
    // Guides deliver at most a month before their invoice.
    for (const int invoice : invoices) {
        ForEachRow(
            "SELECT L.ID_ARTIGO, MIN(IIF(L.MOVIMENTA_STOCK = 'S', D.DATA_EMISSAO, DATEADD(-1 MONTH TO D.DATA_EMISSAO)))"
            " AS SAIDA FROM DOC_CAB_CLI D JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
            " WHERE D.CODIGO_DOCUMENTO = :DOC GROUP BY 1",
            {{"DOC", invoice}}, [&goods](const TRow &row) {
                if (const auto found = goods.find(row.Int("ID_ARTIGO")); found != goods.end()) {
                    QDate &left = found->second.left;
                    left = left.isValid() ? std::min(left, row.Date("SAIDA")) : row.Date("SAIDA");
                }
            });
    }
    return goods;
}

// Of the note's articles, those on return notes that the client has brought since then. Nearly always there are none,
// and nothing else is read.
static QStringList ReturnedArticles(const TClientDoc &note, const TGoodsByArticle &goods, const QDate &since)
{
    QStringList articles;
    ForEachRow(
        "SELECT DISTINCT L.ID_ARTIGO FROM DOC_CAB_CLI D JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
        " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO = :DEVOLUCAO AND D.DATA_EMISSAO >= :DESDE"
        " AND D.CODIGO_CLIENTE = :CLIENTE AND D.CODIGO_ESTADO + 0 <> :ANULADO AND L.MOVIMENTA_STOCK = 'S'",
        {{"EMPRESA", note.company},
         {"DEVOLUCAO", ReturnNote},
         {"DESDE", since},
         {"CLIENTE", note.client},
         {"ANULADO", DocState::Cancelled}},
        [&](const TRow &row) {
            if (goods.contains(row.At(0).toInt()))
                articles << row.At(0).toString();
        });
    return articles;
}

// Those that a return note has brought in already.
static TGoodsByArticle ReturnedGoods(const TClientDoc &note)
{
    // Goods that were lent for longer count as returned, so that guides which were invoiced without being imported do
    // not count as lent for ever.
    constexpr int MonthsLent = 3;
    TGoodsByArticle goods = GoodsOf(note.lines);
    if (goods.empty())
        return {};
    const QDate since = std::ranges::min(goods | std::views::values | std::views::transform(&TGoods::left));
    const QStringList articles = ReturnedArticles(note, goods, since);
    if (articles.isEmpty())
        return {};
    ForEachRow(
        "SELECT D.CODIGO_TIPO, D.NUMERO, D.DATA_EMISSAO, L.ID_ARTIGO, L.QUANTIDADE, L.QUANT_IMPORT, L.MOVIMENTA_STOCK,"
        " L.DOC_REF_DUMP, IIF(D.CODIGO_TIPO = :DEVOLUCAO, (SELECT G.MOVIMENTA_STOCK FROM DOC_DUMP_CLI G"
        " WHERE G.CODIGO_DUMP = L.DOC_REF_DUMP), 'N') AS DE_GUIA"
        " FROM DOC_CAB_CLI D JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
        " WHERE D.CODIGO_CLIENTE = :CLIENTE AND D.ID_EMPRESA + 0 = :EMPRESA AND D.DATA_EMISSAO >= :DESDE"
        " AND D.CODIGO_ESTADO + 0 <> :ANULADO AND D.CODIGO_TIPO + 0 IN "
            + SQLList(
                {Invoice, SimplifiedInvoice, CreditNote, TransportGuide, DeliveryGuide, ReturnNote, ConsignmentGuide})
            + " AND L.ID_ARTIGO + 0 IN (" + articles.join(", ")
            + ") ORDER BY D.DATA_EMISSAO, D.CODIGO_DOCUMENTO, L.CODIGO_DUMP",
        {{"DEVOLUCAO", ReturnNote},
         {"CLIENTE", note.client},
         {"EMPRESA", note.company},
         {"DESDE", since.addMonths(-MonthsLent)},
         {"ANULADO", DocState::Cancelled}},
        [&goods](const TRow &line) { goods[line.Int("ID_ARTIGO")].Follow(line); });
    std::erase_if(goods, [](const auto &one) { return one.second.CameBack() <= 0; });
    return goods;
}

static QString Question(const TGoodsByArticle &returned)
{
    constexpr int MostNamed = 8;
    QStringList articles, notes;
    for (const TGoods &goods : returned | std::views::values) {
        articles << "• " + goods.description + ": " + QuantityText(goods.CameBack());
        notes << goods.notes;
    }
    notes.removeDuplicates();
    return "Já voltou ao stock com a nota de devolução " + FirstOf(MostNamed, notes, "; ") + ":\r\r"
           + FirstOf(MostNamed, articles, "\r") + "\r\rDeve entrar outra vez com esta nota de crédito?";
}

// A line of which only a part came back is parted.
static void LeaveOut(TDocLines &note, int article, long double quantity)
{
    for (size_t row = 0; row < note.rows.size() && quantity > 0; ++row) {
        const TDocLine &line = note.rows[row];
        if (line.article != article || !line.movesStock || line.IsText())
            continue;
        const long double part = std::min(quantity, line.quantity);
        quantity = VarRound(quantity - part, LineDecimals);
        PartLine(note, int(row), part);
        note.rows[row].movesStock = false;
    }
}

TVerdict LeaveOutReturnedGoods(TSale &note, TAsk &ask)
{
    if (!note.IsNew() || note.Type() != CreditNote || note.doc.client == 0 || !DocTypeParams(CreditNote).movesStock)
        return {};
    const TGoodsByArticle returned = ReturnedGoods(note.doc);
    if (returned.empty())
        return {};
    const auto comesAgain = ask.ConfirmOrCancel(Question(returned), TAsk::Preset::No);
    if (!comesAgain)
        return TRefusal{};
    if (*comesAgain)
        return {};
    for (const auto &[article, goods] : returned)
        LeaveOut(note.doc.lines, article, goods.CameBack());
    return {};
}

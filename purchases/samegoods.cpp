#include "purchases/samegoods.h"

#include "documents/linefamilies.h"
#include "documents/pendingdocs.h"
#include "documents/print/printtexts.h"
#include "frame/company/numbering.h"
#include "frame/start/session.h"
#include "frame/values/period.h"
#include "frame/values/rounding.h"

using namespace SupplierType;

// An invoice for a month's guides comes in the next one.
static constexpr int MonthsToInvoice = 2;

namespace {

// An article and its batch: other batches are other goods.
using TGoods = std::pair<int, int>;

// What one of the supplier's papers says of them.
struct TPaper
{
    int doc = 0;
    TSupplierType type = None;
    TDocState state = DocState::Open;
    qint64 number = 0;
    QDate date = {};
    long double open = 0;     // moved by a guide and not charged yet, or charged and left to a guide to move
    long double own = 0;      // of a charge: what it moved itself
    long double charged = 0;  // of a guide: by charges that rely on it
    int chargedBy = 0;        // the last of them

    bool IsGuide() const { return IsOneOf(type, {DeliveryGuide, ConsignmentGuide, ReturnNote}); }
    // Goods on consignment wait until they are sold, others for the month's invoice. A guide may bear the day on which
    // it was typed, but an invoice that comes much later than it was written is not for a newer one.
    bool MayGoWith(const TPaper &later) const
    {
        return date <= later.date.addDays(7)
               && (type == ConsignmentGuide || date.addMonths(MonthsToInvoice) >= later.date);
    }
};

// In the order in which they were registered.
using TPapers = std::map<TGoods, std::vector<TPaper>>;

}  // namespace

static TGoods GoodsOf(const TDocLine &line)
{
    return {line.article, line.batch};
}

// An invoice that moved nothing relied on some guide: where newer invoices have taken its own, theirs are left to it.
// The guides of one from the first months may be older than what was read, and newer ones are not its own.
static void Match(std::vector<TPaper> &earlier, TPaper &paper, bool moved, bool isFromFirstMonths)
{
    const bool isGuide = paper.IsGuide();
    for (const bool isOwn : {true, false}) {
        for (TPaper &other : earlier) {
            if (other.IsGuide() == isGuide || other.open <= 0 || other.MayGoWith(paper) != isOwn
                || (isFromFirstMonths && !moved && other.date > paper.date))
                continue;
            const long double same = std::min(other.open, paper.open);
            other.open -= same;
            paper.open -= same;
            if (!moved && same > 0) {
                other.charged += same;
                other.chargedBy = paper.doc;
            }
        }
        if (moved)
            return;
    }
}

// An invoice that moved its goods may have done so although a guide had, before anybody was asked.
static TPapers EarlierPapers(const TSupplierDoc &doc)
{
    const QString types = BringsGoodsIn(doc.type) ? SQLList({Invoice, DeliveryGuide, ConsignmentGuide})
                                                  : SQLList({CreditNote, ReturnNote});
    // Newer invoices have taken the guides of one that is typed late. Those of its week have not: a month's invoice is
    // often typed behind the first purchases of the next.
    const bool isTyped = IsOneOf(doc.type, Invoicing) && !doc.gathers;
    const QDate since = doc.issueDate.addYears(-1);
    TPapers papers;
    ForEachRow(
        "SELECT D.CODIGO_DOCUMENTO, D.CODIGO_TIPO, D.CODIGO_ESTADO, D.NUMERO, D.DATA_EMISSAO, L.ID_ARTIGO, L.CODIGO_LOTE,"
        " L.MOVIMENTA_STOCK, L.DOC_REF_DUMP, CASE WHEN D.CODIGO_TIPO + 0 IN "
            + SQLList({Invoice, CreditNote}) + " THEN L.QUANTIDADE WHEN L.MOVIMENTA_STOCK = 'S' THEN "
            + QuantityToInvoice() + " ELSE 0 END AS QUANTIDADE FROM DOC_CAB_FORN D"
            + " JOIN DOC_DUMP_FORN L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
            + " WHERE D.CODIGO_FORNECEDOR = :FORNECEDOR AND D.DATA_EMISSAO >= :DESDE AND D.CODIGO_TIPO + 0 IN " + types
            + " AND D.CODIGO_ESTADO <> :ANULADO AND D.DOC_REF <= 0 AND L.ID_ARTIGO + 0 > 0"
            + " AND L.QUANTIDADE > 0 ORDER BY D.CODIGO_DOCUMENTO + 0, L.CODIGO_DUMP + 0",
        {{"FORNECEDOR", doc.supplier}, {"DESDE", since}, {"ANULADO", DocState::Cancelled}}, [&](const TRow &row) {
            std::vector<TPaper> &earlier = papers[{row.Int("ID_ARTIGO"), row.Int("CODIGO_LOTE")}];
            TPaper paper{row.Int("CODIGO_DOCUMENTO"),
                         TSupplierType(row.Int("CODIGO_TIPO")),
                         TDocState(row.Int("CODIGO_ESTADO")),
                         row.Large("NUMERO"),
                         row.Date("DATA_EMISSAO"),
                         row.Number("QUANTIDADE")};
            if (isTyped && !paper.IsGuide() && paper.date >= doc.issueDate.addDays(7))
                return;
            const bool moved = row.Flag("MOVIMENTA_STOCK");
            const bool isFromFirstMonths = paper.date < since.addMonths(MonthsToInvoice);
            if (row.Int("DOC_REF_DUMP") != OtherGoods)
                Match(earlier, paper, moved, isFromFirstMonths);
            if (!paper.IsGuide() && moved)
                paper.own = std::exchange(paper.open, 0);
            // Its guides may be older than what is read here. The next ones are not its own.
            const bool hadGuides = row.Int("DOC_REF_DUMP") == GoodsMovedBefore;
            if (!paper.IsGuide() && !moved
                && (hadGuides ? paper.date.addMonths(MonthsToInvoice) < doc.issueDate : isFromFirstMonths))
                paper.open = 0;
            if (earlier.empty() || earlier.back().doc != paper.doc) {
                earlier.push_back(paper);
            } else {
                earlier.back().open += paper.open;
                earlier.back().own += paper.own;
            }
        });
    return papers;
}

// Where the month's invoice gathers its guides or has only a total, they are not what is typed.
static bool HasInvoiceWithoutGoods(const TSupplierDoc &doc)
{
    return RowExists(
        "SELECT 1 FROM DOC_CAB_FORN D WHERE D.CODIGO_FORNECEDOR = :FORNECEDOR AND D.DATA_EMISSAO >= :DESDE"
        " AND D.CODIGO_TIPO + 0 = :FATURA AND D.CODIGO_ESTADO <> :ANULADO AND NOT EXISTS (SELECT 1 FROM DOC_DUMP_FORN L"
        " WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND L.ID_ARTIGO + 0 > 0)",
        {{"FORNECEDOR", doc.supplier},
         {"DESDE", doc.issueDate.addMonths(-MonthsToInvoice)},
         {"FATURA", Invoice},
         {"ANULADO", DocState::Cancelled}});
}

namespace {

struct TSameGoods
{
    long double quantity = 0;
    QString papers = {};

    void Add(const TPaper &paper, long double of)
    {
        const QString name =
            DocTypeName(paper.type) + " nº " + FormatDocNumber(paper.number) + ", de " + DateText(paper.date);
        if (papers.isEmpty())
            papers = name;
        else if (!papers.startsWith(name) && !papers.endsWith(", e seguintes"))
            papers += ", e seguintes";
        quantity += of;
    }
};

using TSameByGoods = std::map<TGoods, TSameGoods>;

}  // namespace

static TSameGoods SameGoods(const std::vector<TPaper> &earlier, const TPaper &paper)
{
    TSameGoods same;
    // Many guides follow an invoice that has nothing to do with them.
    if (paper.IsGuide()) {
        const TPaper &last = earlier.back();
        if (VarRound(last.own - paper.open, LineDecimals) == 0 && last.MayGoWith(paper))
            same.Add(last, paper.open);
        return same;
    }
    for (const TPaper &guide : earlier) {
        const long double quantity = VarRound(std::min(guide.open, paper.open - same.quantity), LineDecimals);
        if (guide.IsGuide() && quantity > 0 && guide.state != DocState::Closed && guide.MayGoWith(paper))
            same.Add(guide, quantity);
    }
    return same;
}

static TSameByGoods SameGoods(const TSupplierDoc &doc)
{
    std::map<TGoods, long double> moving;
    for (const TDocLine &line : doc.lines.rows) {
        if (doc.movesStock && line.movesStock && line.Counts())
            moving[GoodsOf(line)] += line.quantity;
    }
    TSameByGoods all;
    if (moving.empty())
        return all;
    for (const auto &[goods, earlier] : EarlierPapers(doc)) {
        const auto found = moving.find(goods);
        if (found == moving.end())
            continue;
        const TSameGoods same = SameGoods(earlier, {.type = doc.type, .date = doc.issueDate, .open = found->second});
        if (same.quantity > 0)
            all[goods] = same;
    }
    return all;
}

// What an invoice has beyond the guides becomes a line of its own.
static void Mark(TSupplierDoc &doc, TSameByGoods same, bool areOthers)
{
    const bool charges = IsOneOf(doc.type, Invoicing);
    std::vector<TDocLine> &rows = doc.lines.rows;
    for (size_t row = 0; row < rows.size(); ++row) {
        const auto found = rows[row].movesStock && rows[row].Counts() ? same.find(GoodsOf(rows[row])) : same.end();
        if (found == same.end())
            continue;
        long double &left = found->second.quantity;
        const long double moved = areOthers ? 0 : std::min(left, rows[row].quantity);
        left = VarRound(left - moved, LineDecimals);
        if (moved > 0)
            PartLine(doc.lines, int(row), moved);
        rows[row].movesStock = moved == 0;
        if (charges)
            rows[row].source.line = moved > 0 ? GoodsMovedBefore : OtherGoods;
    }
}

static QString Listed(const TSupplierDoc &doc, const TSameByGoods &same)
{
    constexpr int MostNamed = 8;
    QStringList goods;
    for (const auto &[key, known] : same) {
        const auto line = std::ranges::find(doc.lines.rows, key, GoodsOf);
        goods << "• " + line->description + ": " + QuantityText(known.quantity) + " (" + known.papers + ')';
    }
    if (goods.size() > MostNamed)
        goods = goods.first(MostNamed) << "• ...";
    return goods.join('\r');
}

// An invoice that was typed leaves its guides among those to be gathered. Or its goods were others, and nobody said so.
static TVerdict ConfirmGathersAgain(const TSupplierDoc &doc, TAsk &ask)
{
    std::set<std::pair<int, TGoods>> gathered;
    for (const TDocLine &line : doc.lines.rows)
        gathered.emplace(line.source.doc, GoodsOf(line));
    TSameByGoods again;
    for (const auto &[goods, papers] : EarlierPapers(doc)) {
        for (const TPaper &paper : papers) {
            if (paper.charged > 0 && gathered.contains({paper.doc, goods}))
                again[goods].Add(*std::ranges::find(papers, paper.chargedBy, &TPaper::doc), paper.charged);
        }
    }
    if (again.empty()
        || ask.Confirm("Já está noutro documento:\r\r" + Listed(doc, again)
                           + "\r\rSe lá se tratava de outra mercadoria, essa não foi contada no stock: acerte-o."
                           + "\r\rGuardar mesmo assim?",
                       TAsk::Preset::No))
        return {};
    return TRefusal{};
}

TVerdict ConfirmOtherGoods(TPurchase &purchase, TAsk &ask)
{
    TSupplierDoc &doc = purchase.doc;
    if (!purchase.IsNew() || doc.consignment != 0
        || !IsOneOf(doc.type, {Invoice, CreditNote, DeliveryGuide, ReturnNote}))
        return {};
    if (doc.gathers)
        return ConfirmGathersAgain(doc, ask);
    const TSameByGoods same = SameGoods(doc);
    if (same.empty() || (BringsGoodsIn(doc.type) && HasInvoiceWithoutGoods(doc)))
        return {};
    const QString question = (BringsGoodsIn(doc.type) ? "Já entrou no stock:\r\r%1\r\rEstas quantidades voltam a entrar"
                                                      : "Já saiu do stock:\r\r%1\r\rEstas quantidades voltam a sair");
    const auto areOthers =
        ask.ConfirmOrCancel(question.arg(Listed(doc, same)) + ", por se tratar de outra mercadoria?", TAsk::Preset::No);
    if (!areOthers)
        return TRefusal{{}, "FlatButton2"};
    Mark(doc, same, *areOthers);
    return {};
}

bool BroughtInvoicedGoods(const TSupplierDoc &guide)
{
    if (!IsOneOf(guide.type, {DeliveryGuide, ConsignmentGuide}))
        return false;
    for (const auto &[goods, papers] : EarlierPapers(guide)) {
        if (std::ranges::any_of(papers,
                                [&](const TPaper &paper) { return paper.doc == guide.code && paper.charged > 0; }))
            return true;
    }
    return false;
}

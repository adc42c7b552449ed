/*
 * Works out how many of a pre-assembled article can be composed or decomposed, and posts the
 * operation as two closed stock documents, one for the composite and one for its components. Both
 * entry points go through LoadRecipe, which reads the composite and its composition with the stock
 * that may be used, and LimitOf, which turns that recipe into a maximum or a refusal.
 * ComposingLimit stops there and takes no locks. PostComposing loads the recipe once to learn what
 * to lock, then loads and measures it again inside RunPosting, and writes the documents from that
 * second reading.
 */
#include "purchases/composing/composing.h"

#include "documents/effects.h"
#include "documents/print/printtexts.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/article.h"
#include "masterdata/articles/batches.h"
#include "platform/text/mask.h"

namespace {

constexpr long double NoLimit = 99'999'999;
constexpr int DescriptionSize = 250;

// The composite, or a line of its composition.
struct TGoods
{
    TDocLine line;              // for one composite, at the article's cost
    long double available = 0;  // in its batch, when it names one
    bool active = false;
    QString note = {};  // why that is not all the stock
};

const char *const GoodsColumns =
    "A.REFERENCIA, A.DESCRICAO, A.DESCRICAO_ABREVIADA, A.ULTIMO_PRECO_CUSTO1, A.ULTIMO_PRECO_CUSTO2, A.STOCK_EXISTENTE,"
    " A.ACTIVO, A.ID_ARTIGO, U.UNIDADE, I.IVA_TAX";
const char *const GoodsJoins =
    " LEFT JOIN UNIDADES U ON U.ID_UNIDADE = A.CODIGO_UNIDADE LEFT JOIN IVAS I ON I.IVA_ID = A.ART_IVA_ID";

// A composition row whose article is gone comes here with a null ID_ARTIGO, through LoadRecipe's
// left join, and its line moves no stock. LoadRecipe replaces the quantity of 1 for components.
TGoods GoodsOf(const TRow &row)
{
    // Composing moves the stock of every article, and a stored line tells what was moved.
    const TDocLine line{.article = row.Int("ID_ARTIGO"),
                        .reference = row.Text("REFERENCIA"),
                        .description = row.Text("DESCRICAO").left(DescriptionSize),
                        .shortDescription = row.Text("DESCRICAO_ABREVIADA"),
                        .unit = row.Text("UNIDADE"),
                        .quantity = 1,
                        .price = {row.Number("ULTIMO_PRECO_CUSTO1"), row.Number("ULTIMO_PRECO_CUSTO2")},
                        .vat = {row.Number("IVA_TAX")},
                        .movesStock = !row.IsNull("ID_ARTIGO")};
    return {line, row.Number("STOCK_EXISTENTE"), row.Flag("ACTIVO")};
}

// What lies in batches is taken by naming them; taken without, they would hold goods that do not exist.
void LeaveBatchesAlone(TGoods &goods, const QString &remedy)
{
    const long double stock = VarRound(goods.available, LineDecimals);
    const long double free = std::min(stock, DistributableQuantity(goods.line.article));
    // std::min returns one of its arguments, so the exact comparison holds when batches claim
    // nothing, and the stock stays as it was. With 10 in stock and 4 to distribute, available
    // becomes 4 and a note says so.
    if (free == stock)
        return;
    goods.available = free;
    goods.note = QString("\"%1\" tem o stock em lotes. Só conta a quantidade por distribuir: %2. %3")
                     .arg(goods.line.description, QuantityText(std::max(0.0L, free)), remedy);
}

// Where the batch lacks what others have, the user is told which one it is.
void TakeFromBatch(TGoods &goods, long double held, const QString &batch)
{
    // The batch is named only when the article's whole stock would cover one composite: with 10 in
    // stock, 2 needed and 1 in the batch, the batch is what stands in the way. line.quantity must
    // be set before this call.
    if (VarRound(held, LineDecimals) < VarRound(goods.available, LineDecimals)
        && goods.line.quantity <= goods.available) {
        goods.note = QString("De \"%1\" a composição usa só o lote \"%2\", que tem %3.")
                         .arg(goods.line.description, batch, QuantityText(held));
    }
    goods.available = held;
}

struct TRecipe
{
    std::optional<TGoods> composite;  // nothing when it is no longer one that is assembled
    std::vector<TGoods> components;

    std::set<int> Articles() const
    {
        std::set<int> articles;
        for (const TGoods &component : components)
            articles.insert(component.line.article);
        return articles;
    }
};

TRecipe LoadRecipe(int composite)
{
    const TParams params{{"ARTIGO", composite}, {"NA_VENDA", TComposite::AtSale}};
    TRecipe recipe;
    if (const auto row = ReadRow(QString("SELECT ") + GoodsColumns + " FROM ARTIGOS A" + GoodsJoins
                                     + " WHERE A.ID_ARTIGO = :ARTIGO AND A.ACTIVO = 'S' AND A.COMPOSTO = 'S'"
                                     + " AND A.TIPO_COMPOSTO < :NA_VENDA",
                                 params))
        LeaveBatchesAlone(recipe.composite.emplace(GoodsOf(*row)),
                          "A dos lotes tem de ser transferida primeiro, em \"Distribuição de Lotes\".");
    for (const TRow &row :
         ReadRows(QString("SELECT C.QUANTIDADE, C.ID_LOTES_DUMP AS LOTE_PEDIDO, L.ID_LOTES_DUMP, L.LOTE_QTD, ")
                      + BatchName + " AS LOTE, " + GoodsColumns + " FROM COMPOSTO C"
                      + " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = C.ID_ARTIGO"
                      + " LEFT JOIN LOTES_DUMP L ON L.ID_LOTES_DUMP = C.ID_LOTES_DUMP AND L.ID_ARTIGO = C.ID_ARTIGO"
                      + GoodsJoins + " WHERE C.CODIGO_REFERENTE = :ARTIGO ORDER BY C.ID_COMPOSTO",
                  params)) {
        TGoods component = GoodsOf(row);
        component.line.quantity = row.Number("QUANTIDADE");
        component.line.batch = row.Int("ID_LOTES_DUMP");
        // LOTE_PEDIDO is the composition's own column, while ID_LOTES_DUMP comes from the join. A
        // batch that is gone or belongs to another article therefore still goes this way, and does
        // not fall back on the stock outside batches.
        if (row.Int("LOTE_PEDIDO") > 0)
            TakeFromBatch(component, row.Number("LOTE_QTD"), row.Text("LOTE"));
        else
            LeaveBatchesAlone(component, "Para usar um lote, indique-o na composição.");
        recipe.components.push_back(component);
    }
    return recipe;
}

// Rounded up, the last composite would take more than there is.
long double RoundedDown(long double quantity)
{
    // The inner rounding comes before the floor so that a quotient a hair too small keeps its last
    // thousandth: 2999.9999999999 counts as 3000 and gives 3. A real remainder is cut: 2 / 3 gives
    // 666.67, then 666, then 0.666.
    const long double scale = std::pow(10.0L, MaskDecimals(ComposingMask));
    return VarRound(std::floor(VarRound(quantity * scale, LineDecimals)) / scale, QString(ComposingMask));
}

TComposingLimit Refused(const QString &text, const QString &note = {})
{
    return {.refusal = TRefusal{note.isEmpty() ? text : text + "\r\r" + note}, .note = note};
}

TComposingLimit LimitOf(const TRecipe &recipe, TComposing operation)
{
    if (!recipe.composite)
        return Refused("O artigo já não é um composto antes da venda.");
    const long double inStock = RoundedDown(recipe.composite->available);
    if (operation == TComposing::Decompose && inStock <= 0)
        return Refused("O stock existente não permite fazer a decomposição", recipe.composite->note);
    if (recipe.components.empty())
        return Refused("Artigo composto sem composição.\r\rImpossível continuar.");
    if (operation == TComposing::Decompose)
        return {.maximum = inStock, .note = recipe.composite->note};

    // The scarcest component decides. With 10 in stock and 3 needed, 3.333 are possible; with 4 in
    // stock and 2 needed, 2 are. The maximum is then 2, with the second component's note. On a tie
    // the first one's note stays.
    TComposingLimit limit{.maximum = NoLimit};
    for (const TGoods &component : recipe.components) {
        if (!component.active)
            return Refused("Existem produtos inativos na composição do composto.");
        const long double needed = component.line.quantity;
        // A needed quantity of zero or less allows nothing, which also keeps zero out of the
        // division.
        const long double possible = needed > 0 ? RoundedDown(component.available / needed) : 0;
        if (possible < limit.maximum)
            limit = {.maximum = possible, .note = component.note};
        if (limit.maximum <= 0)
            return Refused("Não existe quantidade suficiente, da composição, para criar o composto.", limit.note);
    }
    return limit;
}

// Also tells what it has written.
TVerdict WriteStockDoc(TClientType type, const std::vector<TGoods> &goods, long double quantity, const QDateTime &now,
                       std::optional<TClientDoc> *written = nullptr)
{
    const auto number = NextYearNumber(TNumbered::ClientDocs, type, now.date().year());
    if (!number)
        return TRefusal{"A numeração dos documentos de composição deste ano está esgotada."};
    TClientDoc doc{.type = type, .state = DocState::Closed, .issueDate = now.date(), .dueDate = now.date()};
    doc.lines.pricing = CompanyPricing();
    doc.lines.pricing.includesVAT = false;
    for (const TGoods &item : goods) {
        TDocLine &line = doc.lines.rows.emplace_back(item.line);
        // Each row comes with the quantity for one composite: 0.25 for one makes 0.75 for 3. The
        // composite's own row comes with 1 and so gets the quantity itself. The subtotal must
        // follow, as it uses the result.
        line.quantity = VarRound(line.quantity * quantity, LineDecimals);
        line.subTotal = line.price * line.quantity;
    }
    NoteIssuer(doc, now);
    doc.issue.number = *number;
    InsertClientDoc(doc);
    const bool in = IsOneOf(type, {ClientType::ComposedArticle, ClientType::DecomposedComponents});
    MoveStock(doc.lines, in ? TStockWay::In : TStockWay::Out);
    if (written)
        *written = doc;
    return {};
}

TVerdict Grava_Doc_Composto(TClientType type, const TRecipe &recipe, long double quantity, const QDateTime &now)
{
    // The new cost is that of one composite, from the quantities for one: 2 at 1.50 and 1 at 4.00
    // make 7.00. Decomposing leaves the cost as it is.
    if (type == ClientType::ComposedArticle) {
        TMoney cost;
        for (const TGoods &component : recipe.components)
            cost += component.line.price * component.line.quantity;
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", recipe.composite->line.article}},
                  {{"ULTIMO_PRECO_CUSTO1", cost.first}, {"ULTIMO_PRECO_CUSTO2", cost.second}});
    }
    return WriteStockDoc(type, {*recipe.composite}, quantity, now);
}

TVerdict Grava_Doc_Componentes(TClientType type, const TRecipe &recipe, long double quantity, const QDateTime &now,
                               std::optional<TClientDoc> *written)
{
    return WriteStockDoc(type, recipe.components, quantity, now, written);
}

}  // namespace

TComposingLimit ComposingLimit(int composite, TComposing operation)
{
    return LimitOf(LoadRecipe(composite), operation);
}

TVerdict PostComposing(int composite, TComposing operation, long double quantity,
                       std::optional<TClientDoc> *unconfirmed)
{
    using namespace ClientType;
    // Rounded before the check, so that 0.0004 becomes 0 and is refused.
    quantity = VarRound(quantity, QString(ComposingMask));
    if (quantity <= 0)
        return TRefusal{"A quantidade tem de ser superior a zero."};
    const bool composing = operation == TComposing::Compose;
    const TClientType ofComposite = composing ? ComposedArticle : DecomposedArticle;
    const TClientType ofComponents = composing ? ComposedComponents : DecomposedComponents;
    const TRecipe intended = LoadRecipe(composite);
    const std::set<int> components = intended.Articles();
    const QString name = intended.composite ? intended.composite->line.description : QString();
    TPostingLocks locks{.numbering = {ofComposite, ofComponents},
                        .articles = components,
                        .named = {{TNamedRecord::Article, composite, name}}};
    // Added to the locks alone, so that components keeps just the composition's articles and can
    // be compared with the second reading. The composite needs its lock because its stock changes
    // too.
    locks.articles.insert(composite);

    std::optional<TClientDoc> none;
    std::optional<TClientDoc> &before = unconfirmed ? *unconfirmed : none;
    return NotingUnconfirmed(before, [&](std::optional<TClientDoc> &written) {
        const TVerdict refusal = RunPosting(locks, [&](const QDateTime &now) -> TVerdict {
            written.reset();
            // Under the locks, which the lost connection holds until the server has finished with it.
            if (before && WasCommitted(*before))
                return {};
            const TRecipe recipe = LoadRecipe(composite);
            // The locks cover the articles of the first reading, and another set of them would
            // move stock that is not locked. Changed quantities need no refusal, as the fresh
            // recipe already carries them.
            if (recipe.Articles() != components)
                return TRefusal{"A composição foi entretanto alterada noutro posto."};
            const TComposingLimit limit = LimitOf(recipe, operation);
            if (limit.refusal)
                return limit.refusal;
            if (quantity > limit.maximum)
                return TRefusal{"A quantidade máxima que pode ser usada é: " + FormatMask(ComposingMask, limit.maximum)
                                + (limit.note.isEmpty() ? "" : "\r\r" + limit.note)};
            if (const TVerdict refusal = Grava_Doc_Composto(ofComposite, recipe, quantity, now))
                return refusal;
            // Written last, and the one document handed back in written; it stands for both when
            // WasCommitted looks for it at the next attempt.
            return Grava_Doc_Componentes(ofComponents, recipe, quantity, now, &written);
        });
        // A refusal or a new document settles the earlier doubt. When the earlier document turned
        // out to be stored, there is neither, and before keeps it, which is how the caller learns
        // of it.
        if (refusal || written)
            before.reset();
        return refusal;
    });
}

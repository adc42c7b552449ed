/*
 * Finds the articles that a typed or scanned reference means, and turns a chosen one into lines of
 * a sale. The lines are gathered apart from the sale: an article gives its own line, with
 * eco-taxes and notes if asked for, a composition gives a title, its components and an end, and a
 * choice group gives the article picked from it. Components go through the same entry as the
 * article that was asked for, so compositions can nest. Only a gathering without refusal is
 * appended to the sale, after which a composition's title gets its quantity and the totals are
 * worked out again.
 */
#include "sales/articleline.h"

#include "documents/linefamilies.h"
#include "documents/linerules.h"
#include "frame/company/company.h"
#include "frame/data/batchname.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/article.h"
#include "platform/text/mask.h"
#include "platform/text/text1252.h"
#include "sales/salelines.h"

static constexpr int DescriptionSize = 510;
// A lone no-break space looks empty but differs from an empty description, so AddComposition can
// tell by it whether the last line is already an end.
static const QString ClosingText = QChar(QChar::Nbsp);

// The names are fixed here because a statement's parameter cannot stand for a column, so callers
// join the result into their text.
static QString ReferenceColumn(TReferenceKind kind)
{
    switch (kind) {
    case TReferenceKind::Supplier: return "REFERENCIA_FORNECEDOR";
    case TReferenceKind::Barcode: return "REFERENCIA_COD_BARRAS";
    default: return "REFERENCIA";
    }
}

TArticleSearch FindSaleArticles(const TSale &sale, const QString &typed)
{
    TArticleSearch search{.reference = typed.trimmed()};
    if (Company().weightBarcodes && sale.referenceKind != TReferenceKind::Barcode) {
        // The article's reference takes the place of the code, and the whole code is kept aside:
        // AddArticle reads quantity and price from a scanned code again.
        if (const auto scale = ReadScaleCode(search.reference))
            search.scannedCode = std::exchange(search.reference, scale->reference);
    }
    const QString wanted = search.reference.toUpper();
    // What is empty, too long for the column or altered by StorableText cannot match, so the
    // search returns without a query. Upper case is needed because the column is compared through
    // UPPER.
    if (wanted.isEmpty() || wanted.size() > TArticle::ReferenceSize || StorableText(wanted, '_') != wanted)
        return search;
    // Without "+ 0" a database that has no statistics yet would also walk the index of the company's articles.
    ForEachRow(
        "SELECT A.ID_ARTIGO, L.ID_LOTES_DUMP FROM ARTIGOS A"
        " LEFT JOIN LOTES_DUMP L ON L.ID_ARTIGO = A.ID_ARTIGO AND L.ACTIVO = 'S'"
        " WHERE UPPER(A."
            + ReferenceColumn(sale.referenceKind) + ") = :REFERENCIA"
            + " AND A.ID_EMPRESA + 0 = :EMPRESA AND A.ACTIVO = 'S'"
            // No supplier has what is only put together at its sale.
            + (sale.IsSupplierOrder()
                   ? " AND COALESCE(A.TIPO_COMPOSTO, 0) < " + QString::number(int(TComposite::AtSale))
                   : QString()),
        {{"REFERENCIA", wanted}, {"EMPRESA", CurrentCompanyId()}},
        [&](const TRow &row) { search.matches.push_back({row.Int("ID_ARTIGO"), row.Int("ID_LOTES_DUMP")}); });
    // Through the left join, an article with three active batches has three matches, and one
    // without batches still has one.
    return search;
}

static std::optional<TRow> ReadArticle(const TArticleKey &key)
{
    // The batch must belong to the article, or its columns stay null. The left joins keep the card
    // even if unit, VAT or batch find no row. Whether the article is active is not asked here.
    return ReadRow(
        "SELECT A.ID_ARTIGO, A.DESCRICAO, A.DESCRICAO_ABREVIADA, A.REFERENCIA, A.REFERENCIA_FORNECEDOR,"
        " A.REFERENCIA_COD_BARRAS, A.PRECOS_MULTIPLOS, A.RET_FONTE_CLI, A.TIPO_COMPOSTO, A.MOVIMENTA_STOCK,"
        " A.ULTIMO_PRECO_CUSTO1, A.ARTIGO_SALDO, A.PRECO_SALDO, A.ARTIGO_CAMPANHA, A.PRECO_CAMPANHA, A.NUMS_SERIE,"
        " A.ART_ER_TXR_ID, A.ART_EV_TXR_ID, U.UNIDADE, I.IVA_TAX, I.IVA_TXT_IVAISE, I.IVA_TXT_IVAISE_COD, I.IVA_REGION,"
        " L.ID_LOTES_DUMP, "
            + QString(BatchName) + " AS LOTE_ALL FROM ARTIGOS A"
            + " LEFT JOIN UNIDADES U ON U.ID_UNIDADE = A.CODIGO_UNIDADE"
            + " LEFT JOIN IVAS I ON I.IVA_ID = A.ART_IVA_ID"
            + " LEFT JOIN LOTES_DUMP L ON L.ID_LOTES_DUMP = :LOTE AND L.ID_ARTIGO + 0 = A.ID_ARTIGO"
            + " WHERE A.ID_ARTIGO = :ARTIGO",
        {{"ARTIGO", key.article}, {"LOTE", key.batch}});
}

static long double ListedPrice(int article, int priceList)
{
    // An article without a price in the list counts as 0, which PriceList relies on to see that
    // the client has none of his own.
    const auto listed = LoadArticlePrice(article, priceList);
    return listed ? listed->price1 : 0;
}

static std::vector<TRow> ReadComponents(const TRow &composite)
{
    // Inactive components are included: the choice groups and compositions leave them out
    // themselves, while the notes name them all.
    return ReadRows(
        "SELECT C.ID_ARTIGO, C.ID_LOTES_DUMP, C.QUANTIDADE, A.ACTIVO, A.TIPO_COMPOSTO, A.DESCRICAO,"
        " A.DESCRICAO_ABREVIADA, "
            + QString(BatchName) + " AS LOTE_ALL FROM COMPOSTO C LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = C.ID_ARTIGO"
            + " LEFT JOIN LOTES_DUMP L ON L.ID_LOTES_DUMP = C.ID_LOTES_DUMP"
            + " WHERE C.CODIGO_REFERENTE = :ARTIGO ORDER BY C.CODIGO_REFERENTE, C.ID_COMPOSTO",
        {{"ARTIGO", composite.Int("ID_ARTIGO")}});
}

static TComposite KindOf(const TRow &article)
{
    return TComposite(article.Int("TIPO_COMPOSTO"));
}

static TArticleKey KeyOf(const TRow &article)
{
    // Serves the rows of both ReadArticle and ReadComponents, which name these two columns alike.
    return {article.Int("ID_ARTIGO"), article.Int("ID_LOTES_DUMP")};
}

static TLineVAT ArticleVAT(const TRow &article)
{
    // IVA_TAX is null when the card's VAT finds no row in IVAS, and the company's then takes its
    // place.
    return article.IsNull("IVA_TAX") ? CompanyVAT() : VATOfRow(article);
}

TLineVAT DefaultLineVAT(const TDocLine &line)
{
    // An eco-tax is repriced on a copy, for its VAT alone, so the caller's line keeps its values.
    // If that fails, the card decides as for other lines.
    if (TDocLine tax = line; line.IsEcoTax() && RepriceEcoTax(tax, {}))
        return tax.vat;
    const auto card = line.article == 0 ? std::nullopt : ReadArticle({line.article});
    return card ? ArticleVAT(*card) : CompanyVAT();
}

static void Describe(TDocLine &line, const TRow &article, const QString &opening = {})
{
    const QString batch = article.Int("ID_LOTES_DUMP") == 0 ? QString() : " - " + article.Text("LOTE_ALL");
    // The batch comes last, so a text that is too long loses it first.
    line.description = (opening + article.Text("DESCRICAO") + batch).left(DescriptionSize);
    line.shortDescription = opening + article.Text("DESCRICAO_ABREVIADA") + batch;
}

namespace {

// Gathers the lines of one article, which the sale gets only when all of them have passed.
class TInsertion
{
public:
    TInsertion(TSale &sale, TLineAsk &ask) : m_sale(sale), m_ask(ask), m_pricing(sale.doc.lines.pricing) {}

    TVerdict Add(const TArticleRequest &request);
    const std::vector<TDocLine> &Lines() const { return m_lines; }

private:
    TVerdict AddAlternative(const TRow &group, const TArticleRequest &request);
    TVerdict AddCompositions(const TRow &composite, long double quantity);
    TVerdict AddComposition(const TRow &composite);
    TVerdict AddComponent(const TRow &component, size_t title);
    TVerdict AddArticle(const TRow &article, const TRow &priced, const TArticleRequest &request);
    TVerdict AddEcoTaxes(const TRow &article, size_t line);
    void AddNotes(const TRow &composite, size_t line);
    TVerdict AddChecked(TDocLine line);

    TDocLine ArticleLine(const TRow &article) const;
    bool AsksSerialNumbers(const TRow &article) const;
    long double Price(const TRow &article);
    int PriceList(const TRow &article);

    TSale &m_sale;
    TLineAsk &m_ask;
    // This refers to the pricing inside the sale and is no copy, so the sale must outlive the
    // insertion.
    const TPricing &m_pricing;
    // Lines are remembered by index, since each new one may move the vector's contents and leave
    // references dangling.
    std::vector<TDocLine> m_lines;
    // The articles of the compositions being expanded, outermost first. A refusal leaves them in
    // the list, so an insertion is not to be used again after one; InsertArticleLine makes a new
    // one for each call.
    QList<int> m_openCompositions;
};

TVerdict TInsertion::Add(const TArticleRequest &request)
{
    const auto article = ReadArticle(request.key);
    // A card that is not found is no refusal: it just adds no lines.
    if (!article)
        return {};
    switch (KindOf(*article)) {
    case TComposite::ChoiceGroup: return AddAlternative(*article, request);
    case TComposite::AtSale:
        // The outermost composition is expanded once, whatever quantity was asked, because
        // InsertArticleLine puts that quantity on its title afterwards.
        return AddCompositions(*article, m_openCompositions.isEmpty() ? 1 : request.quantity.value_or(1));
    default: return AddArticle(*article, *article, request);
    }
}

// The chosen article is sold at the group's price.
TVerdict TInsertion::AddAlternative(const TRow &group, const TArticleRequest &request)
{
    std::vector<TArticleKey> alternatives;
    for (const TRow &alternative : ReadComponents(group)) {
        if (alternative.Flag("ACTIVO") && HasOwnStock(KindOf(alternative)))
            alternatives.push_back(KeyOf(alternative));
    }
    if (alternatives.empty()) {
        return TRefusal{"O grupo de escolha \"" + group.Text("DESCRICAO")
                        + "\" não tem alternativas ativas.\r\rCorrigir a composição, na ficha do artigo."};
    }
    // If the user picks nothing, the group adds no lines and refuses nothing.
    const auto chosen = m_ask.ChooseAlternative(alternatives);
    const auto article = chosen ? ReadArticle(*chosen) : std::nullopt;
    if (!article)
        return {};
    const size_t row = m_lines.size();
    // The request's followUp is not passed on, as the eco-taxes come from the group's card below,
    // for the quantity of the line that is added here.
    if (const TVerdict refusal = AddArticle(
            *article, group, {.key = *chosen, .applyPrice = request.applyPrice, .quantity = request.quantity}))
        return refusal;
    return request.followUp ? AddEcoTaxes(group, row) : TVerdict();
}

// Within another one a composition is repeated, so that each has its own components under it.
TVerdict TInsertion::AddCompositions(const TRow &composite, long double quantity)
{
    constexpr int MostRepeats = 1000;
    // Tested before rounding, so that lrint gets no number beyond the range of long.
    if (quantity > MostRepeats)
        return TRefusal{"Quantidade indicada é muito elevada para a composição \"" + composite.Text("DESCRICAO")
                        + "\"."};
    // Rounds to the nearest whole: 2.4 gives two compositions, and 0.4 gives none, of which the
    // user is told.
    const long repeats = std::lrint(quantity);
    if (repeats <= 0)
        m_ask.Tell("\"" + composite.Text("DESCRICAO")
                   + "\" não foi lançado: a composição tem dele menos do que um.\r\rCorrigir a composição, na ficha do"
                   + " artigo.");
    TVerdict refusal;
    for (long left = repeats; left > 0 && !refusal; --left)
        refusal = AddComposition(composite);
    return refusal;
}

TVerdict TInsertion::AddComposition(const TRow &composite)
{
    // Only compositions that are still open count: A within B within A is refused, while A twice
    // side by side in B is allowed.
    if (m_openCompositions.contains(composite.Int("ID_ARTIGO"))) {
        return TRefusal{"A composição do artigo \"" + composite.Text("DESCRICAO")
                        + "\" contém o próprio artigo.\r\rCorrigir a composição, na ficha do artigo."};
    }
    m_openCompositions << composite.Int("ID_ARTIGO");
    std::vector<TRow> components = ReadComponents(composite);
    std::erase_if(components, [](const TRow &component) { return !component.Flag("ACTIVO"); });
    if (components.empty()) {
        return TRefusal{"O artigo composto \"" + composite.Text("DESCRICAO")
                        + "\" não tem componentes ativos.\r\rCorrigir a composição, na ficha do artigo."};
    }
    const size_t title = m_lines.size();
    m_lines.push_back(
        {.description = composite.Text("DESCRICAO"), .shortDescription = composite.Text("DESCRICAO_ABREVIADA")});
    for (const TRow &component : components) {
        if (const TVerdict refusal = AddComponent(component, title))
            return refusal;
    }
    // Closed before the end is decided on, so that an empty list below means the outermost
    // composition.
    m_openCompositions.removeLast();
    // Nothing was chosen from its groups.
    if (m_lines.size() == title + 1) {
        m_lines.pop_back();
        return {};
    }
    // One end is enough for the whole and the last composition within it.
    if (!m_openCompositions.isEmpty() || m_lines.back().description != ClosingText)
        m_lines.push_back({.description = ClosingText, .shortDescription = ClosingText, .kind = TLineKind::Component});
    // When the end of a nested composition serves the outer one too, this runs for it a second
    // time, now with the outer title.
    TieTo(m_lines.back(), m_lines[title]);
    return {};
}

TVerdict TInsertion::AddComponent(const TRow &component, size_t title)
{
    const size_t first = m_lines.size();
    const TVerdict refusal = Add({.key = KeyOf(component), .quantity = component.Number("QUANTIDADE")});
    // One component may have added several lines, or none. Those that a nested composition has
    // already made components are passed over and so keep their own title.
    for (TDocLine &line : std::span(m_lines).subspan(first)) {
        if (line.kind != TLineKind::Own)
            continue;
        line.kind = TLineKind::Component;
        // The quantity for one of the title, since a composition is gathered for a single unit: a
        // component of 3 keeps 3 here even if the title is then set to 5.
        line.tie.each = line.quantity;
        TieTo(line, m_lines[title]);
    }
    return refusal;
}

TVerdict TInsertion::AddArticle(const TRow &article, const TRow &priced, const TArticleRequest &request)
{
    TDocLine line = ArticleLine(article);
    const TScaleCode scale = ReadScaleCode(request.followUp ? request.scannedCode : QString()).value_or(TScaleCode());
    line.quantity = scale.quantity.value_or(1);
    // A price in the scanned code goes before the card's. The latter is that of the group when the
    // article was chosen from one, and without applyPrice the line starts at 0.
    line.price = m_pricing.InBoth(scale.price ? *scale.price : request.applyPrice ? Price(priced) : 0);
    // The cost is what was left after the supplier's usual discount.
    if (m_sale.IsSupplierOrder() && !scale.price && line.price.first != 0 && !m_sale.discounts[0].repeated)
        line.discounts[0] = 0;
    if (request.followUp && AsksSerialNumbers(article)) {
        line.serials = m_ask.ChooseSerialNumbers(line);
        // Three serial numbers make a quantity of 3, and none chosen still makes 1.
        line.quantity = std::max<qsizetype>(1, line.serials.size());
    }
    // A quantity in the request overrides the count of serial numbers, the scale's and the default
    // of 1. It is settled before the check, which thus sees the final one.
    line.quantity = request.quantity.value_or(line.quantity);
    if (const TVerdict refusal = AddChecked(line); refusal || !request.followUp)
        return refusal;

    const size_t row = m_lines.size() - 1;
    if (const TVerdict refusal = AddEcoTaxes(article, row))
        return refusal;
    if (KindOf(article) == TComposite::BeforeSalePrinted)
        AddNotes(article, row);
    return {};
}

TVerdict TInsertion::AddEcoTaxes(const TRow &article, size_t line)
{
    if (m_sale.IsSupplierOrder() || (article.Int("ART_ER_TXR_ID") <= 0 && article.Int("ART_EV_TXR_ID") <= 0))
        return {};
    // The quantity is read from the gathered line, after its check. An eco-tax passes the same
    // check as an article, and the first refusal ends the insertion.
    for (TDocLine &tax : EcoTaxLines(article.Int("ID_ARTIGO"), m_lines[line].quantity, m_pricing, m_sale.exemption)) {
        TieTo(tax, m_lines[line]);
        if (const TVerdict refusal = AddChecked(tax))
            return refusal;
    }
    return {};
}

void TInsertion::AddNotes(const TRow &composite, size_t line)
{
    for (const TRow &component : ReadComponents(composite)) {
        TDocLine note{.kind = TLineKind::Note};
        TieTo(note, m_lines[line]);
        // The quantity opens the text, as in "2x ", since the note's own quantity is not set.
        Describe(note, component, FormatMask("0.######", component.Number("QUANTIDADE")) + "x ");
        m_lines.push_back(note);
    }
}

TVerdict TInsertion::AddChecked(TDocLine line)
{
    const TVerdict refusal = CheckSaleLine(m_sale, line, m_ask);
    // Added after the check, so that what this changes in the line is kept. A refused line is
    // added as well, but InsertArticleLine then drops the whole gathering.
    m_lines.push_back(line);
    return refusal;
}

TDocLine TInsertion::ArticleLine(const TRow &article) const
{
    TDocLine line = NewSaleLine(m_sale);
    line.article = article.Int("ID_ARTIGO");
    line.batch = article.Int("ID_LOTES_DUMP");
    // A supplier order shows the kind of reference by which its articles are searched, other sales
    // the internal one.
    line.reference =
        article.Text(ReferenceColumn(m_sale.IsSupplierOrder() ? m_sale.referenceKind : TReferenceKind::Internal));
    Describe(line, article);
    line.unit = article.Text("UNIDADE");
    // Its price comes with this VAT; the check then heeds the document's exemption.
    line.vat = ArticleVAT(article);
    line.taxed.reset();
    line.exempted.reset();
    line.withholding = m_pricing.includesVAT ? 0 : article.Number("RET_FONTE_CLI");
    line.movesStock = article.Flag("MOVIMENTA_STOCK");
    return line;
}

bool TInsertion::AsksSerialNumbers(const TRow &article) const
{
    return article.Flag("NUMS_SERIE") && m_sale.IsNew() && m_sale.FollowsUnits();
}

long double TInsertion::Price(const TRow &article)
{
    if (m_sale.IsSupplierOrder()) {
        // The cost is without VAT, so it is raised first where prices include it: a cost of 10 and
        // a factor of 1.23 hand on 12.3.
        return PriceFromCost(
            article.Number("ULTIMO_PRECO_CUSTO1") * (m_pricing.includesVAT ? ArticleVAT(article).Factor() : 1),
            m_pricing);
    }
    const int id = article.Int("ID_ARTIGO");
    // Without a choice, the price comes from a list as for other articles.
    if (const auto chosen = article.Flag("PRECOS_MULTIPLOS") ? m_ask.ChoosePrice(id) : std::nullopt)
        return *chosen;
    return ListedPrice(id, PriceList(article));
}

// The sale's, unless the article is on clearance or in a campaign and the user wants that price.
int TInsertion::PriceList(const TRow &article)
{
    const bool clearance = article.Flag("ARTIGO_SALDO");
    if (!clearance && !article.Flag("ARTIGO_CAMPANHA"))
        return m_sale.priceList;
    // Clearance goes before a campaign when the card has both.
    const int special = article.Int(clearance ? "PRECO_SALDO" : "PRECO_CAMPANHA");
    if (special <= 0) {
        m_ask.Tell(clearance
                       ? "Este artigo encontra-se em saldo, mas não tem preçário associado. \r\r"
                         "Desselecionar a opção, na ficha do artigo, e executar a opção “Tabelas\\Artigos\\Saldos”"
                         " para indicar o preçário do saldo."
                       : "Este artigo encontra-se em campanha, mas não tem preçário associado. \r\r"
                         "Desselecionar a opção, na ficha do artigo, e executar a opção"
                         " “Tabelas\\Artigos\\Campanhas” para indicar o preçário da campanha.");
        return m_sale.priceList;
    }
    // Whoever types on means the price on the shelf, unless the client has a lower one of his own.
    const int id = article.Int("ID_ARTIGO");
    const long double own = ListedPrice(id, m_sale.priceList);
    // This only presets the answer: with 8 of his own against 10 it is No, with equal prices or
    // none of his own it is Yes.
    const bool ownIsLower = own != 0 && own < ListedPrice(id, special);
    const bool wanted =
        m_ask.Confirm(clearance ? "Este artigo encontra-se em saldo, deseja usar o preço de saldo?"
                                : "Este artigo encontra-se em campanha, deseja usar o preço de campanha?",
                      ownIsLower ? TAsk::Preset::No : TAsk::Preset::Yes);
    return wanted ? special : m_sale.priceList;
}

}  // namespace

TInsertedLine InsertArticleLine(TSale &sale, const TArticleRequest &request, TLineAsk &ask)
{
    TInsertion insertion(sale, ask);
    // Up to here no line was added to the sale, so there is nothing to undo.
    if (const TVerdict refusal = insertion.Add(request); refusal || insertion.Lines().empty())
        return {.refusal = refusal};

    std::vector<TDocLine> &rows = sale.doc.lines.rows;
    // Taken before the lines are appended, so it is the index of the first of them.
    const TInsertedLine inserted{.row = int(rows.size())};
    rows.insert(rows.end(), insertion.Lines().begin(), insertion.Lines().end());
    // The components were gathered for one unit, so the title is now changed through PutSaleLine
    // as if the user had typed the quantity.
    if (request.quantity.value_or(1) != 1 && rows[size_t(inserted.row)].tie.isTitle) {
        TDocLine title = rows[size_t(inserted.row)];
        title.quantity = *request.quantity;
        if (const TVerdict refusal = PutSaleLine(sale, inserted.row, title, ask)) {
            // The lines are already in the sale at this point, so a refusal has to take them out
            // by their title and renew the totals.
            RemoveLine(sale.doc.lines, inserted.row);
            Faz_Total_FIM(sale);
            return {.refusal = refusal};
        }
    }
    Faz_Total_FIM(sale);
    return inserted;
}

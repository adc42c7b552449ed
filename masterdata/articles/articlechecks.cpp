/*
 * Judges an article before it is saved and returns the first refusal, or an empty verdict.
 * CheckArticle first corrects and completes the values, then runs the checks in an order where
 * later ones rely on earlier ones. Some only ask the user; a "no" becomes a refusal without text
 * that merely names the control. Other articles and documents are looked up in the database, but
 * nothing is written there.
 */
#include "masterdata/articles/articlechecks.h"

#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "masterdata/cards/cardrules.h"

static constexpr int HighestNumber = 999'999'999;

static void KeepWithinLimits(TArticle &article)
{
    // Values are corrected in place and without a message: a cost of -5 becomes 0, a discount of
    // 120 becomes 100. The stock itself is not among them, as it may be negative.
    for (double *value : {&article.cost1, &article.cost2, &article.commercialMargin, &article.minimumStock,
                          &article.maximumStock, &article.unitsInSecondUnit})
        *value = std::max(*value, 0.0);
    for (int *value : {&article.warrantyMonths, &article.deliveryDays})
        *value = std::max(*value, 0);
    for (double *percent : {&article.clientWithholding, &article.supplierWithholding, &article.maximumDiscount})
        *percent = std::clamp(*percent, 0.0, 100.0);
}

static TVerdict CheckTexts(const TArticle &article)
{
    const struct
    {
        QString text;
        int size;
        QString caption;
        const char *control;
    } texts[] = {
        {article.reference, TArticle::ReferenceSize, "Referência Interna", "Referencia"},
        {article.supplierReference, TArticle::ReferenceSize, "Referência fornecedor", "Referencia_Fornecedor"},
        {article.barcode, TArticle::ReferenceSize, "Referência código barras", "Referencia_CodBarras"},
        {article.description, TArticle::DescriptionSize, "Descrição", "Descricao"},
        {article.shortDescription, TArticle::ShortDescriptionSize, "Descrição abreviada", "Descricao_abreviada"},
        {article.notes, AnyTextSize, "Observações", "OBSERVACOES"},
    };
    // The order of the entries decides which text is reported when several are refused.
    for (const auto &[text, size, caption, control] : texts) {
        if (const TVerdict refusal = CheckText(text, size, caption, control))
            return refusal;
    }
    return {};
}

// The line of a message that names another article of which this holds; empty when there is none.
static QString OtherWith(const TArticle &article, const QString &condition, const TSqlValue &value)
{
    // The condition becomes part of the SQL text, so what the user typed may enter only through
    // :VALOR. A new article has the id 0, and the second condition then excludes nobody.
    const auto other = ReadRow(
        "SELECT FIRST 1 CODIGO_ARTIGO, REFERENCIA, DESCRICAO FROM ARTIGOS"
        " WHERE ID_EMPRESA = :EMPRESA AND ID_ARTIGO <> :ARTIGO AND "
            + condition,
        {{"EMPRESA", CurrentCompanyId()}, {"ARTIGO", article.id}, {"VALOR", value}});
    if (!other)
        return {};
    // Begins with two line breaks, so that callers can append it to their message as it is.
    return QString("\r\rArtigo %1: %2 - %3")
        .arg(other->Text("CODIGO_ARTIGO"), other->Text("REFERENCIA"), other->Text("DESCRICAO"));
}

// The same for a code by which articles are looked up: "a1" finds "A1" too. What the article has already may stay.
static QString OtherFoundBy(const TArticle &article, const QString &column, const QString &code)
{
    // Compares exactly, with the article's own stored row. If "a1" and "A1" already exist side by
    // side, either can still be saved; changing "b1" to "a1" goes on to the search and finds "A1".
    // A new article has no row and is always searched for.
    if (RowExists("SELECT 1 FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO AND " + column + " = :CODIGO",
                  {{"ARTIGO", article.id}, {"CODIGO", code}}))
        return {};
    // The cast gives the parameter a type inside UPPER. Its 30 characters equal ReferenceSize, so
    // the length has to be checked before this runs.
    return OtherWith(article, "UPPER(" + column + ") = UPPER(CAST(:VALOR AS VARCHAR(30)))", code);
}

static TVerdict CheckBarcode(const TArticle &article, TAsk &ask)
{
    // Without this, articles that have no barcode would be reported as duplicates of each other.
    if (article.barcode.trimmed().isEmpty())
        return {};
    const QString other = OtherFoundBy(article, "REFERENCIA_COD_BARRAS", article.barcode);
    // Two articles may share a barcode if the user agrees, whereas a repeated reference is refused
    // outright. The question is asked only when another article was found.
    if (!other.isEmpty()
        && !ask.Confirm("\"Referência código barras\" já existe, deseja continuar?" + other, TAsk::Preset::No))
        return TRefusal{{}, "Referencia_CodBarras"};
    return {};
}

// May change the article: if the number is taken and the user agrees, the next one replaces it.
static TVerdict CheckNumber(TArticle &article, TAsk &ask)
{
    if (article.number < 1 || article.number > HighestNumber)
        return TRefusal{QString("\"Número\" tem que estar entre 1 e %1.").arg(HighestNumber), "Numero"};
    if (OtherWith(article, "CODIGO_ARTIGO = :VALOR", article.number).isEmpty())
        return {};
    if (!ask.Confirm(QString("O número do artigo \"%1\" já se encontra atribuído, deseja avançar para o próximo "
                             "disponível?")
                         .arg(article.number)))
        return TRefusal{{}, "Numero"};
    article.number = NextArticleNumber();
    return {};
}

// Without its type a margin computes nothing. A price that was typed stays.
static TVerdict CheckMargin(const TArticle &article, TAsk &ask)
{
    const bool hasPrice =
        std::ranges::any_of(article.prices, [](const TArticlePrice &price) { return price.price1 != 0; });
    // The conditions are tried from left to right, so the question appears only for an article
    // that goes by margin, has no margin chosen and has price1 at 0 in every list. One typed price
    // is enough to pass in silence.
    if (!GoesByMargin(article) || article.marginId != 0 || hasPrice
        || ask.Confirm(
            "\"Cálculo Margem\" só calcula os preços com uma \"Margem para cálculo de preços\". Sem ela, o artigo"
            " fica com o preço 0,00.\r\rGuardar mesmo assim?",
            TAsk::Preset::No))
        return {};
    return TRefusal{{}, "margens"};
}

TVerdict CheckArticle(TArticle &article, TAsk &ask)
{
    // Corrections come first, so that the checks below judge the values that will be saved.
    KeepWithinLimits(article);
    CompleteDescriptions(article);
    // An empty type is taken as a product, and the category is replaced with it, which also
    // satisfies the check for a category below.
    if (article.type.isEmpty()) {
        article.type = ProductType;
        article.category = GoodsCategory;
    }

    if (article.reference.trimmed().isEmpty())
        return TRefusal{"\"Referência Interna\" é obrigatória.", "Referencia"};
    // Before the lookups by reference and barcode, whose cast has room for 30 characters only.
    if (const TVerdict refusal = CheckTexts(article))
        return refusal;
    if (const QString other = OtherFoundBy(article, "REFERENCIA", article.reference); !other.isEmpty())
        return TRefusal{"\"Referência Interna\" já existe." + other, "Referencia"};
    if (const TVerdict refusal = CheckBarcode(article, ask))
        return refusal;
    // CompleteDescriptions has already run, so this refuses only when both descriptions are blank.
    if (article.shortDescription.trimmed().isEmpty())
        return TRefusal{"\"Descrição Abreviada\" é obrigatório.", "Descricao_abreviada"};
    // A maximum of 0 stands for no maximum: minimum 10 with maximum 0 passes, with maximum 5 it is
    // refused.
    if (article.maximumStock > 0 && article.maximumStock < article.minimumStock)
        return TRefusal{"\"Stock Máximo\" tem que ser igual ou superior ao \"Stock Mínimo\".", "stock_maximo"};
    if (article.type == ProductType && article.category.isEmpty())
        return TRefusal{"\"Categoria\" é obrigatório.", "Categorias"};
    // The article may have been sold since its kind was chosen.
    if (const TVerdict refusal = CheckCompositeChange(article))
        return refusal;
    if (const TVerdict refusal = CheckMargin(article, ask))
        return refusal;
    // Stands last because it may replace the number; an article that is refused for another reason
    // keeps the one that was entered.
    return CheckNumber(article, ask);
}

TVerdict CheckDescriptionChange(const TArticle &article, const TArticle &loaded)
{
    // The documents are searched last, only for a stored article whose description really differs.
    if (article.id != 0 && article.description != loaded.description && IsOnClientDocument(article.id))
        return TRefusal{"\"Descrição\" não pode ser alterada: o artigo já consta de documentos de clientes.",
                        "Descricao"};
    return {};
}

// Looks further than IsOnClientDocument, which knows only the first of the client tables. The
// search ends at the first table with a hit.
static bool IsOnAnyDocument(int articleId)
{
    for (const QString table :
         {"OBRAS_REGISTOS", "DOC_DUMP_CLI", "DOC_DUMP_FORN", "DOC_DUMP_CLI_AV", "DOC_DUMP_CLI_TMP"}) {
        if (RowExists("SELECT FIRST 1 1 FROM " + table + " WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", articleId}}))
            return true;
    }
    return false;
}

TVerdict CheckCompositeChange(const TArticle &article)
{
    // Kinds with their own stock can be chosen at any time; only AtSale and ChoiceGroup are
    // restricted.
    if (HasOwnStock(article.composite))
        return {};
    // Read afresh, since documents may have moved the stock while the card was open.
    const std::optional<TArticle> stored = LoadArticle(article.id);
    // A new article has no row and passes. So does a change between AtSale and ChoiceGroup, as the
    // stored article has no stock of its own then.
    if (!stored || !HasOwnStock(stored->composite))
        return {};
    const auto refuse = [](const QString &why) { return TRefusal{why, "lstTipoComp"}; };
    if (IsOnAnyDocument(article.id))
        return refuse("Este tipo de composto não pode ser indicado para artigos já lançados em documentos.");
    if (!IsZeroQuantity(stored->stock))
        return refuse(
            "Este tipo de composto só pode ser indicado quando o stock existente, do artigo, estiver a zero.");
    if (article.hasBatches)
        return refuse("Este tipo de composto não pode ser indicado para artigos com lotes.");
    return {};
}

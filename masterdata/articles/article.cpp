/*
 * Moves articles between TArticle and the table ARTIGOS. Tables of column, member and caption
 * drive the loading and the writing, and name the columns for messages; the composite kind stands
 * apart, because it is spread over three columns. A save runs in one transaction: the values are
 * settled, then inserted or compared with the copy that was loaded, and the article's prices are
 * written. After that the article is read back, its computed prices are stored, and the composites
 * that contain it are summed again.
 */
#include "masterdata/articles/article.h"

#include "frame/company/company.h"
#include "frame/company/modules.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/batches.h"
#include "masterdata/articles/composition.h"
#include "masterdata/cards/cardrules.h"

namespace {

// Each table holds members of one type, so that a single loop can read or write it with the
// conversion that this type needs.
template <class T>
struct TColumn
{
    const char *name;
    T TArticle::*member;
    const char *caption = "";  // flags need none: two who change one agree
};

// A line added to one of these tables is loaded, compared and saved without further code.
// STOCK_EXISTENTE is in none of them, which is what keeps a save from writing the stock.
constexpr TColumn<QString> Texts[] = {
    {"REFERENCIA", &TArticle::reference, "Referência Interna"},
    {"REFERENCIA_FORNECEDOR", &TArticle::supplierReference, "Referência fornecedor"},
    {"REFERENCIA_COD_BARRAS", &TArticle::barcode, "Referência código barras"},
    {"DESCRICAO", &TArticle::description, "Descrição"},
    {"DESCRICAO_ABREVIADA", &TArticle::shortDescription, "Descrição abreviada"},
    {"TIPO_ARTIGO", &TArticle::type, "Tipo"},
    {"CAT_ARTIGO", &TArticle::category, "Categoria"},
    {"OBSERVACOES", &TArticle::notes, "Obs."},
};
// Unlike the keys in OptionalKeys, those in this table are written as 0 when there is none.
constexpr TColumn<int> Integers[] = {
    {"CODIGO_ARTIGO", &TArticle::number, "Número"},
    {"DIAS_ENTREGA", &TArticle::deliveryDays, "Nº dias para entrega"},
    {"MESES_GARANTIA", &TArticle::warrantyMonths, "Meses de garantia"},
    {"CODIGO_UNIDADE2", &TArticle::secondUnitId, "2ª Unidade"},
    {"FAB_ID", &TArticle::manufacturerId, "Fabricante"},
    {"MOD_ID", &TArticle::modelId, "Modelo"},
    {"ART_IVA_ID", &TArticle::vatId, "Taxa de IVA"},
    {"ART_ER_TXR_ID", &TArticle::ecoREEEId, "EcoREEE"},
    {"ART_EV_TXR_ID", &TArticle::ecoValorId, "EcoValor"},
};
// These are null for none.
constexpr TColumn<int> OptionalKeys[] = {
    {"CODIGO_UNIDADE", &TArticle::unitId, "Unidade"},
    {"CODIGO_FAMILIA", &TArticle::familyId, "Família"},
    {"CODIGO_FORNECEDOR", &TArticle::supplierId, "Fornecedor"},
    {"CODIGO_ARMAZEM", &TArticle::warehouseId, "Armazém"},
    {"CODIGO_LOCALIZACAO", &TArticle::locationId, "Localização"},
    {"ID_MARGEM", &TArticle::marginId, "Margem para cálculo de preços"},
};
constexpr TColumn<double> Numbers[] = {
    {"STOCK_MINIMO", &TArticle::minimumStock, "Stock Mínimo"},
    {"STOCK_MAXIMO", &TArticle::maximumStock, "Stock Máximo"},
    {"QT_UNIDADE2", &TArticle::unitsInSecondUnit, "Quantidade por cada Unidade"},
    {"ULTIMO_PRECO_CUSTO1", &TArticle::cost1, "Último preço custo"},
    {"ULTIMO_PRECO_CUSTO2", &TArticle::cost2, "Último preço custo"},
    {"MARGEM_COMERC", &TArticle::commercialMargin, "Margem comercial global"},
    {"RET_FONTE_CLI", &TArticle::clientWithholding, "Ret. clientes"},
    {"RET_FONTE_FORN", &TArticle::supplierWithholding, "Ret. fornecedores"},
    {"ART_DESC_MAX", &TArticle::maximumDiscount, "Desconto máximo"},
};
// ACTIVO is written from here, but LoadArticle reads it a second time by a rule of its own.
constexpr TColumn<bool> Flags[] = {
    {"ACTIVO", &TArticle::active},
    {"DIZUDODEVE", &TArticle::inWebCatalogue},
    {"MOVIMENTA_STOCK", &TArticle::movesStock},
    {"ART_STK_NEG", &TArticle::negativeStockAllowed},
    {"LOTE", &TArticle::hasBatches},
    {"NUMS_SERIE", &TArticle::hasSerialNumbers},
    {"USAR_BALANCA", &TArticle::weighed},
    {"TEM_GARANTIA", &TArticle::hasWarranty},
    {"PRODUTOR", &TArticle::producer},
    {"CALC_MARGEM", &TArticle::pricedByMargin},
    {"PRECOS_MULTIPLOS", &TArticle::multiplePrices},
    {"ARTIGO_SALDO", &TArticle::onClearance},
    {"ARTIGO_CAMPANHA", &TArticle::inCampaign},
};

TComposite CompositeOf(const TRow &row)
{
    // Numbers outside the enumeration are pulled to its ends: 7 is read as ChoiceGroup, -1 as No.
    // A row with kind 0 and COMPOSTO set is judged by IMP_COMPOS, where everything but "N" means
    // printed.
    const auto kind = TComposite(std::clamp(row.Int("TIPO_COMPOSTO"), 0, int(TComposite::ChoiceGroup)));
    // Composites are older than their kinds.
    if (kind == TComposite::No && row.Flag("COMPOSTO"))
        return row.Text("IMP_COMPOS") == "N" ? TComposite::BeforeSale : TComposite::BeforeSalePrinted;
    return kind;
}

// Keeps the two older columns in step with the kind. No must also clear COMPOSTO, or CompositeOf
// would read the row as a composite again. AtSale, for instance, sets both flags, BeforeSale only
// COMPOSTO.
TParams CompositeColumns(TComposite kind)
{
    return {
        {"TIPO_COMPOSTO", kind}, {"COMPOSTO", kind != TComposite::No}, {"IMP_COMPOS", kind > TComposite::BeforeSale}};
}

// Update calls this for the loaded and for the edited article, so both sides of the comparison are
// converted alike and an empty text or key does not pass for a change. The composite kind is left
// out, as CompositeColumns writes it.
TParams Columns(const TArticle &article)
{
    TParams columns;
    const auto take = [&](const auto &table) {
        for (const auto &[name, member, caption] : table)
            columns.Set(name, article.*member);
    };
    take(Integers);
    take(Numbers);
    take(Flags);
    // A QString that was never given a text would be written as null.
    for (const auto &[name, member, caption] : Texts)
        columns.Set(name, (article.*member).isEmpty() ? QString("") : article.*member);
    for (const auto &[name, member, caption] : OptionalKeys)
        columns.Set(name, article.*member ? TSqlValue(article.*member) : TSqlValue());
    columns.Set("FOTOGRAFIA", article.picture.isEmpty() ? TSqlValue() : TSqlValue(article.picture));
    return columns;
}

// A column that has no entry, such as a flag, is answered by its own name.
QString CaptionOf(const QString &column)
{
    QHash<QString, QString> captions{{"FOTOGRAFIA", "Imagem"}};
    const auto take = [&captions](const auto &table) {
        for (const auto &entry : table)
            captions.insert(entry.name, entry.caption);
    };
    take(Texts);
    take(Integers);
    take(OptionalKeys);
    take(Numbers);
    return captions.value(column, column);
}

void DropStockAttributes(TArticle &article)
{
    article.type = ServiceType;
    article.hasWarranty = article.movesStock = article.onClearance = article.inCampaign = article.pricedByMargin =
        article.hasSerialNumbers = article.weighed = article.hasBatches = false;
    // Only a choice group keeps this flag, and only if it was set; a composite of the kind AtSale
    // loses it.
    article.multiplePrices = article.multiplePrices && article.composite == TComposite::ChoiceGroup;
    article.ecoREEEId = article.ecoValorId = 0;
}

// What follows from the article's other values.
void Settle(TArticle &article, const TArticle &loaded)
{
    CompleteDescriptions(article);
    // Has to come before the category is looked at: it can turn a product into a service, whose
    // category is then cleared just below.
    if (!HasOwnStock(article.composite))
        DropStockAttributes(article);
    // Only a change of type clears the category. A service that was loaded with one keeps it, so
    // that saving it untouched writes nothing. For a new article the comparison is with the
    // default, a product.
    if (article.type != ProductType && article.type != loaded.type)
        article.category.clear();
    // A second unit without a quantity is dropped only when it was newly chosen: unit 3 picked
    // with quantity 0 becomes 0, but stays if the article was loaded with it.
    if (article.unitsInSecondUnit == 0 && article.secondUnitId != loaded.secondUnitId)
        article.secondUnitId = 0;
}

void Insert(TArticle &article)
{
    Settle(article, {});
    TParams columns = Columns(article);
    columns.Add(CompositeColumns(article.composite));
    columns.Add({{"ID_EMPRESA", CurrentCompanyId()},
                 {"IVA_DEFEITO", {}},
                 {"ART_NEW_USER_ID", CurrentUserCode()},
                 {"ART_EDIT_USER_ID", 0}});
    // The prices are keyed by this id, so the row must exist before they are written. They are
    // compared with what the database holds for the new article.
    article.id = InsertRow("ARTIGOS", columns, "ID_ARTIGO");
    WriteArticlePrices(article.id, article.prices, LoadArticlePrices(article.id));
}

// Answers the kind that the article has after the save.
TComposite SettleComposition(const TArticle &article, const TArticle &loaded)
{
    // Update has locked the row before this call, so there is one to read and value() finds it.
    const TComposite stored =
        CompositeOf(ReadRow("SELECT TIPO_COMPOSTO, COMPOSTO, IMP_COMPOS FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO",
                            {{"ARTIGO", article.id}})
                        .value());
    // Tells whether this user left the kind alone. If so, and the stored kind differs, the answer
    // equals the loaded kind; Update then writes none of the three columns and the stored kind
    // stays.
    const bool kept = article.composite == loaded.composite;
    // Left alone: what another workstation has made of it, or may just be putting together for a simple article.
    if (kept && (stored != loaded.composite || stored == TComposite::No))
        return article.composite;
    // The user chose another kind, and somebody else a third one. With No loaded and AtSale
    // chosen, a stored ChoiceGroup is a clash, while a stored AtSale is not, since both want the
    // same.
    if (stored != loaded.composite && stored != article.composite)
        RaiseClash({"Composto"});
    // Also reached with an unchanged kind, when the article is a composite. The answer takes the
    // place of the chosen kind in Update.
    return FitComposition(article.id, article.composite);
}

void Update(TArticle &article, const TArticle &loaded)
{
    // Comes before anything is read or compared, so that the row stays as it is found until the
    // transaction ends.
    if (!LockRow("ARTIGOS", "ID_ARTIGO", article.id))
        throw EDatabaseError(EDatabaseError::RecordChanged, "O artigo foi eliminado por outro utilizador.");
    const TParams key{{"ID_ARTIGO", article.id}};
    // The kind must be final before Settle, which drops the stock attributes according to it.
    article.composite = SettleComposition(article, loaded);
    Settle(article, loaded);

    const bool changed = WriteChangedFields("ARTIGOS", key, Columns(loaded), Columns(article), CaptionOf);
    WriteArticlePrices(article.id, article.prices, loaded.prices);
    TParams more;
    if (article.composite != loaded.composite)
        more = CompositeColumns(article.composite);
    // The editing user is recorded only when a value, the kind or a price differs; saving an
    // untouched article leaves the former name in place.
    if (changed || !more.isEmpty() || article.prices != loaded.prices) {
        more.Set("ART_EDIT_USER_ID", CurrentUserCode());
        UpdateRow("ARTIGOS", key, more);
    }
}

}  // namespace

QString CompositeCaption(TComposite kind)
{
    // Indexed by the enumeration, so the order must follow TComposite and a new kind needs a
    // caption here.
    static const char *const captions[] = {"Não", "Antes da venda sem composição", "Antes da venda com composição",
                                           "Na venda com composição", "Grupo de escolha"};
    return captions[int(kind)];
}

bool IsZeroQuantity(double quantity)
{
    return VarRound(static_cast<long double>(quantity), QuantityDecimals) == 0;
}

int NextArticleNumber()
{
    // Gaps are not filled: after 1, 2 and 7 comes 8. Nothing is reserved either, so another
    // workstation may be given the same number; CheckNumber looks again before the save.
    return ReadValue("SELECT MAX(CODIGO_ARTIGO) FROM ARTIGOS WHERE ID_EMPRESA = :EMPRESA",
                     {{"EMPRESA", CurrentCompanyId()}})
               .toInt()
           + 1;
}

TArticle NewArticle()
{
    TArticle article;
    article.number = NextArticleNumber();
    article.vatId = Company().vatId;
    // No article has the id 0, so this gives the company's price lists without stored prices.
    article.prices = LoadArticlePrices(0);
    return article;
}

std::optional<TArticle> LoadArticle(int id)
{
    // The company is part of the condition, so an id that belongs to another company finds
    // nothing.
    const auto row = ReadRow("SELECT * FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO AND ID_EMPRESA = :EMPRESA",
                             {{"ARTIGO", id}, {"EMPRESA", CurrentCompanyId()}});
    if (!row)
        return {};
    TArticle article;
    for (const auto &[name, member, caption] : Texts)
        article.*member = row->Text(name);
    for (const auto &[name, member, caption] : Integers)
        article.*member = row->Int(name);
    for (const auto &[name, member, caption] : OptionalKeys)
        article.*member = row->Int(name);
    for (const auto &[name, member, caption] : Numbers)
        article.*member = double(row->Number(name));
    for (const auto &[name, member, caption] : Flags)
        article.*member = row->Flag(name);
    article.id = id;
    // Replaces what the loop over the flags has read: only "N" makes an article inactive, any
    // other content leaves it active.
    article.active = row->Text("ACTIVO") != "N";
    article.picture = row->Bytes("FOTOGRAFIA");
    article.stock = double(row->Number("STOCK_EXISTENTE"));
    article.composite = CompositeOf(*row);
    article.prices = LoadArticlePrices(id);
    return article;
}

void CompleteDescriptions(TArticle &article)
{
    // Blanks count as empty. A description of 50 characters gives its first 30 as the short one;
    // if both are blank, they remain so and CheckArticle refuses the article.
    if (article.description.trimmed().isEmpty())
        article.description = article.shortDescription;
    else if (article.shortDescription.trimmed().isEmpty())
        article.shortDescription = article.description.left(TArticle::ShortDescriptionSize);
}

// The article is taken by value, so what Settle changes does not reach the caller, who has to load
// it again to see it.
int SaveArticle(TArticle article, const TArticle &loaded)
{
    TTransaction transaction;
    if (article.id == 0)
        Insert(article);
    else
        Update(article, loaded);
    // The cost may be that of a purchase which was posted meanwhile.
    WriteComputedPrices(article.id, PricesOnSave(LoadArticle(article.id).value()));
    // Must follow the article's own prices, because the sums are made from the stored ones.
    UpdateCompositePrices(article.id);
    transaction.Commit();
    return article.id;
}

bool IsOnClientDocument(int articleId)
{
    return RowExists("SELECT FIRST 1 1 FROM DOC_DUMP_CLI WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", articleId}});
}

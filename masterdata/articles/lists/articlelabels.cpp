/*
 * Builds the set of fields that a label can show for a row of the articles list. Plain fields only
 * name a column of that row, while prices and the photograph come from functions that are given
 * the row later. Price fields are made from the price lists found when ArticleLabelSet runs, once
 * as the company keeps them and once with VAT put on or taken off. They and the shelf price all go
 * through LabelPrice, which adds the recycling taxes.
 */
#include "masterdata/articles/lists/articlelabels.h"

#include "frame/company/company.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/articleprices.h"
#include "masterdata/articles/recyclingtax.h"
#include "platform/files/pictures.h"
#include "printing/defaults/labellayouts.h"
#include "printing/template/templatekind.h"

namespace {

// Each price list has two ids, in the order in which the lists were made.
constexpr int FirstKeptPrice = 10'000;
// The third list has ids 10004 and 10005 as kept, and 11005 and 11006 converted. The first run has
// room for 500 lists, up to 10999, before it would reach this one.
constexpr int FirstConvertedPrice = 11'001;

// AsKept leaves the price as the company stores it. Converted moves it to the other side of VAT,
// so what it yields depends on pricesIncludeVAT.
enum class TVatView { AsKept, Converted };

// With the recycling taxes, which the customer pays too. Nothing when the article has no price in that list.
QVariant LabelPrice(const TDataSet &row, int priceList, int currency, TVatView view)
{
    const TCompany &company = Company();
    const int articleId = row.Value("ID_ARTIGO").toInt();
    const std::optional<TArticlePrice> stored = LoadArticlePrice(articleId, priceList);
    // A stored price of zero counts as no price. Without this test the label would show the
    // recycling taxes alone as if they were the price.
    if (!stored || (currency == 1 ? stored->price1 : stored->price2) == 0)
        return {};
    const bool converted = view == TVatView::Converted;
    const bool included = company.pricesIncludeVAT;
    const long double rate = row.Value("IVA_TAX").toDouble();
    // True exactly when the result is to include VAT: kept with it and not converted, or kept
    // without it and converted. The taxes are thus on the same side of VAT as the price they are
    // added to.
    const long double taxes = GetArticleRecyclingTax(articleId, included != converted);
    if (currency == 1) {
        const int decimals = MaskDecimals(company.maskPr);
        return double((converted ? PriceInOtherVAT(stored->price1, rate, included, decimals) : stored->price1) + taxes);
    }
    // At a rate of 23 the factor is 1.23: a stored 12.30 with VAT becomes 10, and a stored 10
    // without VAT becomes 12.30. Unconverted prices have factor 1. The taxes are in the first
    // currency, so the exchange rate brings them to the second.
    const long double factor = converted ? 1 + rate / 100 : 1;
    return double((included ? stored->price2 / factor : stored->price2 * factor) + company.exchangeRate * taxes);
}

// Ids are handed out while walking the lists, two for each, so they depend on the order of
// priceLists. The value function copies the list's number and currency, because it is called after
// the loop is over.
QList<TLabelField> PriceFields(const QList<TArticlePrice> &priceLists, TVatView view)
{
    const TCompany &company = Company();
    // Names the side the conversion leads to: prices kept with VAT are converted to "s/IVA", the
    // others to "c/IVA".
    const QString vat = view == TVatView::AsKept ? "" : company.pricesIncludeVAT ? " (s/IVA)" : " (c/IVA)";
    int id = view == TVatView::AsKept ? FirstKeptPrice : FirstConvertedPrice;
    QList<TLabelField> fields;
    for (const TArticlePrice &list : priceLists) {
        for (const int currency : {1, 2})
            fields << TLabelField{.id = id++,
                                  .caption = "Preço: " + list.name + vat + " Moeda " + QString::number(currency),
                                  .kind = "N",
                                  .size = 10,
                                  .mask = currency == 1 ? company.maskPr : company.mask2,
                                  .value = [priceList = list.priceList, currency, view](const TDataSet &row) {
                                      return LabelPrice(row, priceList, currency, view);
                                  }};
    }
    return fields;
}

// In the first currency and with VAT, whichever way the company keeps its prices. The price list
// is chosen when the field is made, not for each label.
TLabelField ShelfPrice()
{
    const TVatView withVAT = Company().pricesIncludeVAT ? TVatView::AsKept : TVatView::Converted;
    return {.id = ShelfPriceField,
            .caption = ShelfPriceCaption,
            .kind = "N",
            .size = 10,
            .mask = Company().maskPr,
            .value = [priceList = PriceListOfNewSales(), withVAT](const TDataSet &row) {
                return LabelPrice(row, priceList, 1, withVAT);
            }};
}

QVariant Photograph(const TDataSet &row)
{
    return ReadPicture(row.Value("FOTOGRAFIA").toByteArray());
}

TLabelField Separator(int id)
{
    return {id, "-", {}, 0, {}, {}, [](const TDataSet &) { return QVariant(); }};
}

}  // namespace

TLabelSet ArticleLabelSet()
{
    const QString quantity = "0.#####";
    const QString percent = "##0.0%";
    // The first number is an id and not a position, as 27 and 28 after 29 show. Column names must
    // match those of the articles query, including aliases such as FDESCRICAO and MDESCRICAO.
    QList<TLabelField> fields{
        {1, "Ativo", "C", 1, "ACTIVO"},
        {2, "Armazém", "C", 50, "ADESCRICAO"},
        {3, "Artigo Composto", "C", 1, "COMPOSTO"},
        {4, "Artigo em Campanha", "C", 1, "ARTIGO_CAMPANHA"},
        {5, "Artigo em Saldo", "C", 1, "ARTIGO_SALDO"},
        {6, "Artigo Lote", "C", 1, "LOTE"},
        {7, "Margem", "C", 1, "MDESCRICAO"},
        {8, "Catálogo web", "C", 1, "DIZUDODEVE"},
        {9, "Descrição", "C", 255, "DESCRICAO"},
        {10, "Descrição Abreviada", "C", 30, "DESCRICAO_ABREVIADA"},
        {11, "Dias Entrega", "N", 5, "DIAS_ENTREGA"},
        {12, "Família do artigo", "C", 50, "FDESCRICAO"},
        {13, "Fornecedor", "C", 100, "NOME"},
        {14, "Fotografia", "I", 0, {}, {}, Photograph},
        {15, "Iva", "N", 4, "IVA_TAX", percent},
        {16, "Localização", "C", 50, "LDESCRICAO"},
        {17, "Margem Comerc.", "C", 25, "MARGEM_COMERC", percent},
        {18, "Movimenta Stock", "C", 1, "MOVIMENTA_STOCK"},
        {19, "Número", "N", 7, "CODIGO_ARTIGO"},
        {20, "Observações", "C", 250, "OBSERVACOES"},
        {21, "Referênc.Cód.Barras", "C", 30, "REFERENCIA_COD_BARRAS"},
        {22, "Referênc.Fornec.", "C", 15, "REFERENCIA_FORNECEDOR"},
        {23, "Referênc.Interna", "C", 15, "REFERENCIA"},
        {24, "Stock Existente", "N", 8, "STOCK_EXISTENTE", quantity},
        {25, "Stock Maximo", "N", 8, "STOCK_MAXIMO", quantity},
        {26, "Stock Mínimo", "N", 8, "STOCK_MINIMO", quantity},
        {29, "Unidade", "C", 15, "UNIDADE"},
        Separator(1001),
        {27, "Preço: Custo Moeda 1", "N", 15, "ULTIMO_PRECO_CUSTO1", Company().maskPr},
        {28, "Preço: Custo Moeda 2", "N", 15, "ULTIMO_PRECO_CUSTO2", Company().mask2},
        Separator(1002),
    };
    const QList<TArticlePrice> priceLists = LoadPriceLists();
    fields << PriceFields(priceLists, TVatView::AsKept) << Separator(1003)
           << PriceFields(priceLists, TVatView::Converted) << Separator(1004) << ShelfPrice();
    return {TemplateGroup::Articles, "Mailing de Artigos", fields, "Etiquetas de Artigos"};
}

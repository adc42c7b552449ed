/*
 * Prepares and shows two lists of the current company's articles: one that leads to cards,
 * movements and documents, and a view-only one of active articles with prices, for printing
 * labels. Both share the query of ArticlesSQL, the columns of ArticleColumns and the events of
 * ArticleEvents; the labels list adds stock values and two prices for each price list. A set-up
 * function fills a list first, and ShowList then shows it modally. Names in the query, the columns
 * and the totals have to agree.
 */
#include "masterdata/articles/lists/articleslist.h"

#include "frame/company/company.h"
#include "frame/data/sql.h"
#include "frame/forms/glyphs.h"
#include "frame/links.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/card/fichaartigodlg.h"
#include "masterdata/articles/lists/articlelabels.h"
#include "masterdata/cards/cardlist.h"
#include "masterdata/tables/referencetables.h"
#include "masterdata/tables/vatrates.h"
#include "platform/text/mask.h"
#include "screens/list/listrows.h"

#include <QApplication>
#include <QTimer>

namespace {

// For columns that are shown but not typed in here, such as those from joined tables and the stock
// on hand.
constexpr Fld::Flags Told = Fld::ReadOnly;
const char *const QuantityMask = "0.#####";

// The additions go into the middle of the text: moreColumns just before FROM, so it must begin
// with a comma, and moreJoins just before WHERE, so it must begin with a blank. The joins added
// may refer to tables already joined here.
QString ArticlesSQL(const QString &moreColumns = {}, const QString &moreJoins = {})
{
    // Joined descriptions get names of their own, because ARTIGOS.* already brings a DESCRICAO.
    // The joins are all outer ones in this text, so an article without a family, supplier or
    // warehouse still appears. One whose type has no match in DESCRICOES reads "Serviço".
    return QString(
               "SELECT ARTIGOS.*, UNID1.UNIDADE, UNID2.UNIDADE AS UNIDADE2, FAMILIAS.DESCRICAO AS FDESCRICAO,"
               " FORNECEDORES.NOME, ARMAZENS.DESCRICAO AS ADESCRICAO, LOCALIZACOES.DESCRICAO AS LDESCRICAO,"
               " MARGEM.DESCRICAO AS MDESCRICAO, FABRICANTES.FAB_DESCRICAO, MODELOS.MOD_DESCRICAO,"
               " TAXAS_RECICL1.TXR_DESCR AS ECOREEE_DESCR, TAXAS_RECICL1.TXR_VALOR_UNIT AS ECOREEE_VALOR,"
               " TAXAS_RECICL2.TXR_DESCR AS ECOVALOR_DESCR, TAXAS_RECICL2.TXR_VALOR_UNIT AS ECOVALOR_VALOR,"
               " COALESCE(PRODTYPE.DES_DESCR, 'Serviço') AS PRODTYPEDESCR, PRODCAT.DES_DESCR AS PRODCATDESCR,"
               " IVAS.IVA_TAX, ")
           + VatRateText + " AS TXIVA" + AuditNames() + moreColumns + " FROM ARTIGOS"
           + " LEFT JOIN UNIDADES UNID1 ON UNID1.ID_UNIDADE = ARTIGOS.CODIGO_UNIDADE"
           + " LEFT JOIN UNIDADES UNID2 ON UNID2.ID_UNIDADE = ARTIGOS.CODIGO_UNIDADE2"
           + " LEFT JOIN FAMILIAS ON FAMILIAS.CODIGO_FAMILIA = ARTIGOS.CODIGO_FAMILIA"
           + " LEFT JOIN FORNECEDORES ON FORNECEDORES.CODIGO_FORNECEDOR = ARTIGOS.CODIGO_FORNECEDOR"
           + " LEFT JOIN ARMAZENS ON ARMAZENS.CODIGO_ARMAZEM = ARTIGOS.CODIGO_ARMAZEM"
           + " LEFT JOIN LOCALIZACOES ON LOCALIZACOES.CODIGO_LOCALIZACAO = ARTIGOS.CODIGO_LOCALIZACAO"
           + " LEFT JOIN MARGEM ON MARGEM.ID_MARGEM = ARTIGOS.ID_MARGEM"
           + " LEFT JOIN FABRICANTES ON FABRICANTES.FAB_ID = ARTIGOS.FAB_ID"
           + " LEFT JOIN MODELOS ON MODELOS.MOD_ID = ARTIGOS.MOD_ID"
           + " LEFT JOIN TAXAS_RECICL TAXAS_RECICL1 ON TAXAS_RECICL1.TXR_ID = ARTIGOS.ART_ER_TXR_ID"
           + " LEFT JOIN TAXAS_RECICL TAXAS_RECICL2 ON TAXAS_RECICL2.TXR_ID = ARTIGOS.ART_EV_TXR_ID"
           + " LEFT JOIN DESCRICOES PRODTYPE"
           + " ON PRODTYPE.DES_TIPO = 'ProdType' AND PRODTYPE.DES_CODIGO = ARTIGOS.TIPO_ARTIGO"
           + " LEFT JOIN DESCRICOES PRODCAT ON PRODCAT.DES_TIPO = 'ProdCat' AND PRODCAT.DES_CODIGO = ARTIGOS.CAT_ARTIGO"
           + " LEFT JOIN IVAS ON IVAS.IVA_ID = ARTIGOS.ART_IVA_ID" + AuditJoins("ARTIGOS", "ART") + moreJoins
           + " WHERE ARTIGOS.ID_EMPRESA = " + QString::number(CurrentCompanyId());
}

// Choices as pairs of code and description, in the order of DES_ID and not of the alphabet.
QString Codes(const QString &type)
{
    return "SELECT DES_CODIGO AS COD, DES_DESCR AS DESCR FROM DESCRICOES WHERE DES_TIPO = '" + type
           + "' ORDER BY DES_ID";
}

// The kind is "ER" or "EV", matching the two taxes an article can carry in ART_ER_TXR_ID and
// ART_EV_TXR_ID.
QString RecyclingTaxes(const QString &kind)
{
    return NamesOf("TAXAS_RECICL", "TXR_DESCR", "TXR_TTXR_ID = '" + kind + "'", "TXR_ID_EMPRESA");
}

// Keeps a second-currency column out of the grid when the company works with one currency. The
// column stays defined, and the other flags passed in are kept. With two currencies NotInGrid is
// cleared.
Fld::Flags SecondCurrency(Fld::Flags flags = {})
{
    return flags.setFlag(Fld::NotInGrid, !Company().twoCurrencies);
}

TCardColumn YesNo(const QString &column, const QString &caption)
{
    return {{.fieldName = column, .caption = caption, .displayFormat = YesNoWords}};
}

// The optional text after a column's braces is the query for its choices. The labels list puts a
// column in front of these, so field numbers differ between the two lists and are looked up with
// Numbers instead of being counted here.
QList<TCardColumn> ArticleColumns()
{
    const TCompany &company = Company();
    const QString units = NamesOf("UNIDADES", "UNIDADE", "UND_ATIVO = 'S'");
    return QList<TCardColumn>{
               {{"CODIGO_ARTIGO", "Número"}},
               {{"DESCRICAO_ABREVIADA", "Descrição Abrev.", {}, 15}},
               {{"REFERENCIA", "Referênc.Interna", {}, 15}},
               {{"DESCRICAO", "Descrição", {}, 30}},
               {{"REFERENCIA_FORNECEDOR", "Referênc.Fornec.", {}, 15}},
               {{"DIAS_ENTREGA", "Dias Entreg.", {}, 10}},
               {{"STOCK_MINIMO", "Stock Mín.", {}, 12, QuantityMask}},
               {{"STOCK_MAXIMO", "Stock Max.", {}, 12, QuantityMask}},
               {{"STOCK_EXISTENTE", "Stock Exist.", Told, 12, QuantityMask}},
               {{"UNIDADE", "Unidade", Told, 10}, units},
               {{"FDESCRICAO", "Família", Told, 25}, NamesOf("FAMILIAS", "DESCRICAO", "FAM_ATIVO = 'S'")},
               {{"ULTIMO_PRECO_CUSTO1", "Ult.Preço Custo " + company.symbol1, {}, 12, company.maskPr}},
               {{"ULTIMO_PRECO_CUSTO2", "Ult.Preço Custo " + company.symbol2, SecondCurrency(), 12, company.mask2}},
               YesNo("MOVIMENTA_STOCK", "Movim. Stock"),
               YesNo("DIZUDODEVE", "Catálogo web"),
               YesNo("ARTIGO_SALDO", "Em Saldo"),
               YesNo("ARTIGO_CAMPANHA", "Em Campanha"),
               YesNo("COMPOSTO", "Composto"),
               YesNo("LOTE", "Lotes"),
               {{"NOME", "Fornecedor", Told, 20}},
               {{"ADESCRICAO", "Armazém", Told, 25}, NamesOf("ARMAZENS", "DESCRICAO", "ARM_ATIVO = 'S'")},
               {{"LDESCRICAO", "Localização", Told, 25}, NamesOf("LOCALIZACOES", "DESCRICAO", "LOC_ATIVO = 'S'")},
               {{"OBSERVACOES", "Observações", {}, 25}},
               {{"FOTOGRAFIA", "Fotografia"}},
               {{"ID_ARTIGO", "Código Int.", Told | Fld::Key, 6}},
               {{"REFERENCIA_COD_BARRAS", "Ref.Cód.Barras", {}, 15}},
               YesNo("ACTIVO", "Ativo"),
               {{"MARGEM_COMERC", "Margem Comerc."}},
               YesNo("CALC_MARGEM", "Calc.Margem"),
               {{"MDESCRICAO", "Margem", Told}, NamesOf("MARGEM", "DESCRICAO", "MRG_ATIVO = 'S'")},
               YesNo("NUMS_SERIE", "C/Nº Série"),
               YesNo("TEM_GARANTIA", "C/Garant."),
               {{"MESES_GARANTIA", "Meses Garant."}},
               YesNo("PRECOS_MULTIPLOS", "Pr.Mult."),
               {{"QT_UNIDADE2", "Qt.Unid.2", {}, 9}},
               {{"UNIDADE2", "2ª Unidade", Told}, units},
               {{"FAB_DESCRICAO", "Fabricante", Told, 25},
                NamesOf("FABRICANTES", "FAB_DESCRICAO", "FAB_ATIVO = 'S'", "FAB_ID_EMPRESA")},
               {{"MOD_DESCRICAO", "Modelo", Told, 25},
                NamesOf("MODELOS", "MOD_DESCRICAO", "MOD_ATIVO = 'S'", "MOD_ID_EMPRESA")},
               {{"ECOREEE_DESCR", "EcoREEE", Told, 20}, RecyclingTaxes("ER")},
               {{"ECOREEE_VALOR", "Val.EcoREEE", Told, 10, company.mask1}},
               {{"ECOVALOR_DESCR", "EcoValor", Told, 20}, RecyclingTaxes("EV")},
               {{"ECOVALOR_VALOR", "Val.EcoValor", Told, 10, company.mask1}},
               YesNo("PRODUTOR", "Produtor"),
               {{"PRODTYPEDESCR", "Tipo de artigo", Told, 15}, Codes("ProdType")},
               {{"TXIVA", "Taxa IVA", Told, 10}, VatRateChoices()},
               {{"IVA_TAX", "Iva", Told, 5, RateMask}},
               {{"RET_FONTE_CLI", "Retenção clientes", {}, 6, RateMask}},
               {{"RET_FONTE_FORN", "Retenção fornec.", {}, 6, RateMask}},
               {{"PRODCATDESCR", "Categoria de artigo", Told, 15}, Codes("ProdCat")},
               YesNo("USAR_BALANCA", "Usa balança"),
           }
           + AuditColumns("ART")
           + QList<TCardColumn>{{{"ART_DESC_MAX", "Desconto máximo", {}, 6, RateMask}},
                                YesNo("ART_STK_NEG", "Rotura permitida")};
}

// Each list puts its own leading columns before these.
const QStringList ShownAtFirst{
    "DESCRICAO",  "REFERENCIA", "REFERENCIA_FORNECEDOR", "REFERENCIA_COD_BARRAS", "STOCK_EXISTENTE", "UNIDADE",
    "FDESCRICAO", "NOME"};

// Field numbers start at 1. The answer follows the order of the list, not of names. Names that are
// absent or not in the grid are left out, so a total for a second-currency price simply drops away
// in a company with one currency.
QList<int> Numbers(const TGrlEdicao &list, const QStringList &names)
{
    QList<int> numbers;
    for (int number = 1; number <= list.EditFields.size(); ++number) {
        if (names.contains(list.EditField(number).name) && list.EditField(number).InGrid())
            numbers << number;
    }
    return numbers;
}

// What GetArticleRecyclingTax answers for the company's kind of prices, as an expression over the list's tables.
QString RecyclingTaxSQL()
{
    // Without VAT this is the plain unit value, or 0 when the article has no such tax. With VAT,
    // 0.10 at 23% gives 0.123, rounded to 0.12 when mask1 has two decimals. IVAS1 and IVAS2 are
    // joined only by SetUpArticleLabelsList, so the expression needs that query.
    const auto tax = [](int n) {
        const QString value = QString("COALESCE(TAXAS_RECICL%1.TXR_VALOR_UNIT, 0)").arg(n);
        return !Company().pricesIncludeVAT ? value
                                           : QString("ROUND(%1 * (1 + COALESCE(IVAS%2.IVA_TAX, 0) / 100), %3)")
                                                 .arg(value)
                                                 .arg(n)
                                                 .arg(MaskDecimals(Company().mask1));
    };
    // An article with the same tax in both places pays it once: 0.12 and not 0.24. If either id is
    // null the comparison does not hold and the second tax is added, which is 0 when there is
    // none.
    return "(" + tax(1) + " + IIF(ARTIGOS.ART_EV_TXR_ID = ARTIGOS.ART_ER_TXR_ID, 0, " + tax(2) + "))";
}

// Answers an empty function when there is no link to call. Otherwise the article is read at the
// moment of the call, so it is the row the user is on then, and an empty list does nothing. The
// list is held by reference and must outlive the function.
std::function<void()> ForCurrentArticle(TGrlEdicao &list, const std::function<void(int, QWidget *)> &show)
{
    if (!show)
        return {};
    return [&list, show] {
        if (!list.QueryEdicao->IsEmpty())
            show(list.QueryEdicao->Value("ID_ARTIGO").toInt(), &list);
    };
}

// CardEvents ties the list to the article's card; only the search is added here. The columns to
// search within must be among those of the query.
TEditEvents ArticleEvents(TGrlEdicao &list)
{
    TEditEvents events = CardEvents(list, "ID_ARTIGO", ShowArticleCard);
    events.findHint = "Localizar descrição, referência ou código";
    events.findWithin = {"DESCRICAO", "REFERENCIA", "REFERENCIA_COD_BARRAS", "REFERENCIA_FORNECEDOR"};
    return events;
}

// An article of 0 means no particular row. The set-up has to come before ShowModal, and the list
// belongs to the window that is active at this moment.
void ShowList(void (*setUp)(TGrlEdicao &), int article = 0)
{
    auto *list = new TGrlEdicao(QApplication::activeWindow());
    setUp(*list);
    // Once it stands.
    if (article != 0)
        QTimer::singleShot(0, list, [list, article] { list->QueryEdicao->GoToKey("ID_ARTIGO", article); });
    // Blocks until the list is closed. The timer set above fires only once events are being
    // handled again, which is why the move to the article can be ordered before this call. Giving
    // the list as its context drops the move if the list is gone by then.
    list->ShowModal();
}

}  // namespace

void SetUpArticlesList(TGrlEdicao &list)
{
    SetUpCardList(list, {.table = "ARTIGOS", .sql = ArticlesSQL(), .title = "Artigos"}, ArticleColumns(),
                  "CODIGO_ARTIGO", QStringList{"ID_ARTIGO", "CODIGO_ARTIGO"} + ShownAtFirst);
    list.SetEditFldCond("ACTIVO", "S", "S");
    // Has to follow SetUpCardList, because Numbers looks through the fields the list already has.
    list.SetEditTotals(Numbers(list, {"STOCK_EXISTENTE"}), Numbers(list, {"STOCK_EXISTENTE"}));
    list.SetEditEvents(ArticleEvents(list));
    OfferCopy(list, "ID_ARTIGO", ShowArticleCard);
    list.SetAuxButton({1, "Movimentos", ForCurrentArticle(list, Links().showArticleMovements), ResGlyph("history"),
                       "Movimentação", true});
    list.SetAuxButton({2, "Documentos", ForCurrentArticle(list, Links().showArticleDocuments), ResGlyph("documents"),
                       "Documentos", true});
}

// Extends the common query and columns with text gathered in values and joins. The columns added
// for each price list must carry the same names as the expressions, so all three are built in the
// same pass of the loop.
void SetUpArticleLabelsList(TGrlEdicao &list)
{
    const TCompany &company = Company();
    QList<TCardColumn> columns = QList<TCardColumn>{{{"NUM_ETIQS", "Nº Etiq."}}} + ArticleColumns();
    columns << TCardColumn{{"VALOR1", "Valor Stock " + company.symbol1, Told, 12, company.mask1}}
            << TCardColumn{{"VALOR2", "Valor Stock " + company.symbol2, SecondCurrency(Told), 12, company.mask2}};
    QString values =
        ", ARTIGOS.STOCK_EXISTENTE * ARTIGOS.ULTIMO_PRECO_CUSTO1 AS VALOR1"
        ", ARTIGOS.STOCK_EXISTENTE * ARTIGOS.ULTIMO_PRECO_CUSTO2 AS VALOR2";
    // RecyclingTaxSQL needs these two: each recycling tax is charged at its own VAT rate, not at
    // the article's.
    QString joins =
        " LEFT JOIN IVAS IVAS1 ON IVAS1.IVA_ID = TAXAS_RECICL1.TXR_IVA_ID"
        " LEFT JOIN IVAS IVAS2 ON IVAS2.IVA_ID = TAXAS_RECICL2.TXR_IVA_ID";
    const QList<TArticlePrice> priceLists = LoadPriceLists();
    // Names go by position from 1, not by the list's number: the second list is joined as P2 and
    // gives PVP2M1 and PVP2M2.
    for (int i = 0; i < priceLists.size(); ++i) {
        const QString n = QString::number(i + 1);
        const QString name = priceLists[i].name + " ";
        // The taxes are added only to a price that exists; a zero or missing one gives 0. With
        // taxes of 0.12, a price of 10 shows as 10.12. For the second currency the taxes are first
        // multiplied by the exchange rate, so at a rate of 2 they add 0.24.
        values += QString(
                      ", IIF(P%1.PRECO_MOEDA1 <> 0, %2 + P%1.PRECO_MOEDA1, 0) AS PVP%1M1,"
                      " IIF(P%1.PRECO_MOEDA2 <> 0, %2 * %3 + P%1.PRECO_MOEDA2, 0) AS PVP%1M2")
                      .arg(n, RecyclingTaxSQL(), SQLFloat(double(company.exchangeRate)));
        // The price list is tested in the join and not in WHERE, so that an article without a
        // price in that list keeps its row.
        joins +=
            QString(" LEFT JOIN PRECARIOS P%1 ON P%1.CODIGO_PRECO = ARTIGOS.ID_ARTIGO AND P%1.CODIGO_PRECARIO = %2")
                .arg(n, QString::number(priceLists[i].priceList));
        columns << TCardColumn{{"PVP" + n + "M1", name + company.symbol1, Told, 12, company.maskPr}}
                << TCardColumn{{"PVP" + n + "M2", name + company.symbol2, SecondCurrency(Told), 12, company.mask2}};
    }

    SetUpCardList(list,
                  {.table = "ARTIGOS",
                   .sql = ArticlesSQL(values, joins),
                   // Layouts are kept by the title, and these are other columns.
                   .title = "Etiquetas de Artigos",
                   .flags = Cfg::ViewOnly,
                   .fixedWhere = "ACTIVO = 'S'"},
                  columns, "CODIGO_ARTIGO", QStringList{"NUM_ETIQS"} + ShownAtFirst);
    // PVP1M1 and PVP1M2 belong to the first price list. Numbers skips them when there are no price
    // lists, and the second one when the company has a single currency.
    list.SetEditTotals(Numbers(list, {"STOCK_EXISTENTE", "PVP1M1", "PVP1M2"}),
                       Numbers(list, {"STOCK_EXISTENTE", "PVP1M1"}));
    list.SetEditEvents(ArticleEvents(list));
    // The label fields read their values from this list's rows by column name, so a column taken
    // out of the query also empties or breaks the field that names it.
    SetLabelButtons(list, ArticleLabelSet());
}

void ShowArticlesList()
{
    ShowList(SetUpArticlesList);
}

// With 0 it opens just as ShowArticlesList does.
void ShowArticlesListAt(int article)
{
    ShowList(SetUpArticlesList, article);
}

// The price lists are read anew at each call, so a new one shows the next time this list is
// opened.
void ShowArticleLabelsList()
{
    ShowList(SetUpArticleLabelsList);
}

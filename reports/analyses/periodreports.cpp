/*
 * Sums sales and purchases over a period that the user gives, by party and article or by party and
 * document type. Three of the listings do the grouping in a derived table G and read their columns
 * from it; PurchasesAnalysis groups in the outer statement instead. ByPartyAndArticle starts the
 * listings by article, and ClientArticles and SupplierArticles then fill in the FROM, the columns
 * and the order. KeysAndSums and ArticleSums belong together: the first names the columns of G
 * that the second reads.
 */
#include "reports/analyses/analyses.h"

#include "documents/chargedreturns.h"
#include "documents/purchaseamounts.h"
#include "frame/company/doctypes.h"
#include "reports/analyses/linecolumns.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"

static TListingColumn ClientTypeOfGroup()
{
    // Keeps all else of the shared column and replaces only its source, because D is not visible
    // outside the derived table. The statement must therefore select TIPO into G.
    TListingColumn column = SaleCol::ClientType();
    column.source = ValueIn("TIPOS_CLIENTE", "DESCRICAO", "CODIGO_TIPO", "G.TIPO");
    return column;
}

// Of lines that are grouped as G.
static TListingColumns ArticleSums(int descriptionWidth)
{
    // Everything read here except G.DESCRICAO is produced by KeysAndSums. The caller has to select
    // the description itself, under that name.
    return {Col::Plain("Referência", "REFERENCIA", "G.REFERENCIA"),
            Col::Plain("Descrição", "DESCART", "G.DESCRICAO", descriptionWidth),
            Col::Quantity("Quantidade", "QTD", "G.QTD", 12),
            Col::Amounts("Subtot.Ilíq. ", "VT_S_IVA#", "G.ILIQUIDO#"),
            LineCol::Family("G.FAMILIA"),
            LineCol::VATRate("G.IVA"),
            LineCol::Batch("G.LOTE"),
            LineCol::WithholdingRate("G.RET")};
}

// Of the line L and its article A: five more columns to group by, and the sums of the quantity and, from the one that
// was charged, of the value. Both have their signs.
static QString KeysAndSums(const QString &quantity, const QString &charged)
{
    // Charged divided by the line's quantity is the share of the subtotal that counts, sign
    // included: of a subtotal of 50 for 5 units, a charged 3 gives 30 and a charged -5 gives -50.
    // L.QUANTIDADE must not be zero, which the caller's WHERE has to ensure. COALESCE puts null
    // and 0 into one group for the family, the batch and the withholding rate; the VAT rate keeps
    // its nulls apart.
    return QString(
               "L.REFERENCIA, COALESCE(A.CODIGO_FAMILIA, 0) AS FAMILIA, L.IVA, COALESCE(L.CODIGO_LOTE, 0) AS LOTE,"
               " COALESCE(L.RET, 0) AS RET, SUM(%1) AS QTD, SUM(ROUND(L.SUB_TOTAL1 * %2 / L.QUANTIDADE, 6)) AS ILIQUIDO1,"
               " SUM(ROUND(L.SUB_TOTAL2 * %2 / L.QUANTIDADE, 6)) AS ILIQUIDO2")
        .arg(quantity, charged);
}

static TListing ByPartyAndArticle(const TReportRequest &request, const QString &party, bool articleFirst)
{
    // The caller still has to set from, columns, order and shown. With two groups, its order must
    // begin with the two fields that identify the leading party or article.
    return {.title = articleFirst ? "Análise Artigo / " + party : "Análise " + party + " / Artigo",
            .subTitle = request.periodText,
            .table = "ANALISE",
            .params = request.PeriodParams(),
            .groups = 2,
            .totals = {"QTD", "VT_S_IVA1"}};
}

// The client is the name and the tax number on the document, not the card.
static TListing ClientArticles(const TReportRequest &request)
{
    const bool articleFirst = request.key == "AnliseArtigoCliente1";
    TListing listing = ByPartyAndArticle(request, "Cliente", articleFirst);
    // GROUP BY counts positions: the four columns selected here plus the five keys of KeysAndSums
    // make 1 to 9, so adding or moving a key means renumbering. The charged quantity is the line's
    // own with its sign, so the division in KeysAndSums leaves just the sign: a subtotal of 40
    // counts as 40 or -40. Lines without an article stay in, under family 0.
    listing.from = "(SELECT D.CLIENTE_NIF, D.CLIENTE_NOME, C.TIPO, L.DESCRICAO, "
                   + KeysAndSums(SoldQuantity(), SignedSale("L.QUANTIDADE"))
                   + " FROM DOC_CAB_CLI D LEFT JOIN CLIENTES C ON C.CODIGO_CLIENTE = D.CODIGO_CLIENTE"
                   + " LEFT JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                   + " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO WHERE " + IsSale()
                   + " AND D.DATA_EMISSAO BETWEEN :DE AND :ATE AND " + SellsSomething()
                   + " GROUP BY 1, 2, 3, 4, 5, 6, 7, 8, 9) G";
    listing.columns = {Col::Plain("NIF", "CLIENTE_NIF", "G.CLIENTE_NIF", 15),
                       Col::Plain("Cliente", "CLIENTE_NOME", "G.CLIENTE_NOME", 30), ArticleSums(40),
                       ClientTypeOfGroup()};
    const QStringList client{"CLIENTE_NIF", "CLIENTE_NOME"}, article{"REFERENCIA", "DESCART"};
    // The party or the article that leads supplies the first two fields, and the other one only
    // sorts within them.
    listing.order = articleFirst ? article + QStringList{"CLIENTE_NOME"} : client + QStringList{"REFERENCIA"};
    listing.shown =
        (articleFirst ? article + client : client + article) + QStringList{"IVA", "RET", "QTD", "VT_S_IVA1"};
    return listing;
}

static TListing SupplierArticles(const TReportRequest &request)
{
    const bool articleFirst = request.key == "AnliseArtigoFornecedor1";
    TListing listing = ByPartyAndArticle(request, "Fornecedor", articleFirst);
    // Two columns and five keys give the positions 1 to 7. Grouping is by supplier code, and the
    // card is joined outside G, so two suppliers with the same name keep separate rows. V supplies
    // the quantity that counts, and L, matched by CODIGO_DUMP, the prices and the article.
    listing.from =
        "(SELECT V.CODIGO_FORNECEDOR, L.DESC_ABV AS DESCRICAO, " + KeysAndSums("V.QUANTIDADE", "V.QUANTIDADE")
        + " FROM " + Purchased::Lines() + " LEFT JOIN " + ChargedPurchaseLines() + " L ON L.CODIGO_DUMP = V.CODIGO_DUMP"
        + " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO WHERE V.QUANTIDADE <> 0"
        + " GROUP BY 1, 2, 3, 4, 5, 6, 7) G LEFT JOIN FORNECEDORES F ON F.CODIGO_FORNECEDOR = G.CODIGO_FORNECEDOR";
    listing.columns = {Col::Plain("Fornecedor", "NOME", "F.NOME", 30).Picking(Choices::Suppliers()), ArticleSums(30),
                       Col::Plain("NIF", "CONTRIBUINTE", "F.CONTRIBUINTE", 15),
                       PurchaseCol::SupplierType("G.CODIGO_FORNECEDOR")};
    const QStringList supplier{"CONTRIBUINTE", "NOME"}, article{"REFERENCIA", "DESCART"};
    // Spelled out instead of built from supplier, because the rows are sorted by name first while
    // the tax number is the first column shown.
    listing.order = articleFirst ? article + QStringList{"NOME"} : QStringList{"NOME", "CONTRIBUINTE", "REFERENCIA"};
    listing.shown =
        (articleFirst ? article + supplier : supplier + article) + QStringList{"IVA", "RET", "QTD", "VT_S_IVA1"};
    return listing;
}

static QString CountedStates()
{
    // A list of what counts, not of what is left out: a document in a state not named here stays
    // out of the sales analysis.
    return SQLList({DocState::Open, DocState::Settled, DocState::PartlySettled});
}

// A total is after withholding, which is no part of the VAT and so belongs to the base.
static constexpr char BaseOfDoc[] = "D.VALOR_TOTAL1 - D.VALOR_IVA1 + D.RET1";

static TListing SalesAnalysis(const TReportRequest &request)
{
    // A document with a total of 111.50, VAT of 23.00 and 11.50 withheld has a base of 111.50 -
    // 23.00 + 11.50 = 100.00. Adding 0 to a column leaves its value alone but keeps an index on
    // that column from being used, so the join can go from the types to their documents. Both ends
    // of the period are included.
    return {
        .title = "Análise de Vendas",
        .subTitle = request.periodText,
        .table = "ANALISE",
        .from =
            QString("(SELECT D.CLIENTE_NIF, D.CLIENTE_NOME, T.DESCRICAO, C.TIPO, SUM(%1) AS BASE,"
                    " SUM(%2) AS TOTAL FROM TIPOS_DOCUMENTO T JOIN DOC_CAB_CLI D ON D.CODIGO_TIPO = T.CODIGO_TIPO + 0"
                    " LEFT JOIN CLIENTES C ON C.CODIGO_CLIENTE = D.CODIGO_CLIENTE"
                    " WHERE T.ID_EMPRESA = -1 AND T.CC = 'S' AND D.ID_EMPRESA = :EMPRESA"
                    " AND D.CODIGO_ESTADO + 0 IN %3 AND D.DATA_EMISSAO BETWEEN :DE AND :ATE GROUP BY 1, 2, 3, 4) G")
                .arg(SignedSale(BaseOfDoc), SignedSale("D.VALOR_TOTAL1"), CountedStates()),
        .params = request.PeriodParams(),
        .columns = {Col::Plain("NIF", "CLIENTE_NIF", "G.CLIENTE_NIF", 15),
                    Col::Plain("Cliente", "CLIENTE_NOME", "G.CLIENTE_NOME", 30).Stretched(),
                    Col::Plain("Tipo de Documento", "TDOC", "G.DESCRICAO", 20)
                        .Stretched()
                        .Picking(Choices::CompanyTypes(QString("CC = 'S' AND ") + ListedClientTypes)),
                    Col::Amount("Incidência", "TOTDOC_SIVA1", "G.BASE"),
                    Col::Amount("Valor total", "TOTDOC_CIVA1", "G.TOTAL"), ClientTypeOfGroup()},
        .order = {"CLIENTE_NIF", "CLIENTE_NOME", "TDOC"},
        .groups = 2,
        .shown = {"CLIENTE_NIF", "CLIENTE_NOME", "TDOC", "TOTDOC_SIVA1", "TOTDOC_CIVA1"},
        .totals = {"TOTDOC_SIVA1", "TOTDOC_CIVA1"},
        .landscape = false};
}

static TListing PurchasesAnalysis(const TReportRequest &request)
{
    // The expressions carry '#' for the currency, and these listings use only the first. The
    // parameter is a copy because replace changes the string in place.
    const auto sum = [](QString amount) { return "SUM(" + amount.replace('#', '1') + ")"; };
    // The FROM text ends in GROUP BY, and the two amounts are the sums. Any other column added
    // here must also be added to that GROUP BY, or the statement is no longer valid.
    return {.title = "Análise de Compras",
            .subTitle = request.periodText,
            .table = "ANALISE",
            .from =
                "DOC_CAB_FORN D LEFT JOIN FORNECEDORES F ON F.CODIGO_FORNECEDOR = D.CODIGO_FORNECEDOR"
                " LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = :EMPRESA AND T.CODIGO_TIPO = D.CODIGO_TIPO WHERE "
                + Purchased::Counted() + " AND D.DATA_EMISSAO BETWEEN :DE AND :ATE"
                + " GROUP BY F.NUMERO, F.CONTRIBUINTE, F.NOME, F.TIPO, T.DESCRICAO",
            .params = request.PeriodParams(),
            .columns = {Col::Plain("Nº Forn.", "NUMFORN", "F.NUMERO", 7),
                        Col::Plain("NIF", "CONTRIBUINTE", "F.CONTRIBUINTE", 15),
                        Col::Plain("Fornecedor", "NOME", "F.NOME", 30).Stretched(),
                        Col::Plain("Tipo de Documento", "TDOC", "T.DESCRICAO", 20)
                            .Stretched()
                            .Picking(Choices::CompanyTypes("CODIGO_TIPO IN " + PurchaseTypes())),
                        Col::Amount("Incidência", "TOTDOC_SIVA1", sum(Purchased::Base())),
                        Col::Amount("Valor total", "TOTDOC_CIVA1", sum(Purchased::Total())),
                        Col::Plain("Tipo de Fornec.", "TIPO", "F.TIPO", 15).Picking(Choices::SupplierTypes())},
            .order = {"NOME", "CONTRIBUINTE", "TDOC"},
            .groups = 2,
            .shown = {"CONTRIBUINTE", "NOME", "TDOC", "TOTDOC_SIVA1", "TOTDOC_CIVA1"},
            .totals = {"TOTDOC_SIVA1", "TOTDOC_CIVA1"},
            .landscape = false};
}

TReportEntries PeriodReports()
{
    // Each of these builders puts request.PeriodParams() into its listing, so every entry asks for
    // the period first.
    return {{{"AnliseClienteArtigo1", "AnliseArtigoCliente1"}, ClientArticles, AskPeriod},
            {{"AnliseFornecedorArtigo1", "AnliseArtigoFornecedor1"}, SupplierArticles, AskPeriod},
            {{"Anliseentredatas1"}, SalesAnalysis, AskPeriod},
            {{"AnliseMensal2"}, PurchasesAnalysis, AskPeriod}};
}

/*
 * Defines five listings of sales and purchases, by document, by party and by article. The two
 * document listings read single documents and start with the current month in their date column.
 * The three grouped ones sum in SQL over a period that is asked for beforehand and bound as :DE
 * and :ATE. Sales by document and by client share the signed expressions at the top, and both
 * purchase listings share PurchaseAmounts, so a grouped figure is calculated like the documents
 * behind it. TradeListings ties each key to its builder.
 */
#include "reports/documents/tradelistings.h"

#include "documents/purchaseamounts.h"
#include "frame/company/doctypes.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"

using namespace Col;

// The "#" in these four texts stands for the digit that ends an amount's field name, so one text
// can serve both D.VALOR_TOTAL1 and its counterpart in the second currency. It must be replaced
// before the text reaches the database.
static const QString SaleTotal = SignedSale("D.VALOR_TOTAL#");
// The total already has the withholding taken off, so it is added back to reach the base. With a
// base of 1000, VAT of 230 and 250 withheld, the total is 980, and 980 - 230 + 250 gives 1000
// again.
static const QString SaleBase = SignedSale("D.VALOR_TOTAL# - D.VALOR_IVA# + D.RET#");
static const QString SaleVAT = SignedSale("D.VALOR_IVA#");
static const QString SaleWithholding = SignedSale("D.RET#");

static TListing Sales(const TReportRequest &)
{
    using namespace SaleCol;
    // The document types stand both in the query and in the choices of the type column. Change
    // them together, or the user could pick a type that the query never returns. The fields in
    // shown and totals end in 1 because they name the first currency's version of the "#" columns.
    return {.title = "Vendas",
            .table = "DOC_CAB_CLI",
            .from = "DOC_CAB_CLI D WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_ESTADO <> :ANULADO AND D.CODIGO_TIPO IN "
                    + SaleTypes(),
            .columns = {Client(),
                        Plain("Tipo Documento", "TDOC", CompanyTypeName(), 15)
                            .Picking(Choices::CompanyTypes("CODIGO_TIPO IN " + SaleTypes())),
                        DocCol::Number("Núm.Doc."),
                        Registered(),
                        DocCol::Issued().Within(MonthOf(ServerNow().date())),
                        Amounts("Total Doc.", "TOTDOC#", SaleTotal),
                        Amounts("Incidência ", "TOTDOC_SIVA#", SaleBase),
                        Amounts("Val.IVA ", "VALIVA#", SaleVAT),
                        Amounts("Retenção ", "VALRET#", SaleWithholding),
                        Plain("Nº Cli.", "NUMCLI", OfClient("NUMERO"), 6),
                        TaxNumber(),
                        AllAddresses(),
                        Series(),
                        DocCol::Project(),
                        DocCol::PaymentMode("Modo pagam.", "MP_DESCRICAO", 10),
                        YearsAndMonths(),
                        DocCol::Due(),
                        SaleCol::ClientType(),
                        DocCol::Remarks(),
                        Reference(),
                        DocCol::Situation("D.DCC_SIT_ID"),
                        DocCol::PaymentTerms(),
                        DocCol::ShippingMode(),
                        Issuer(),
                        DocCol::Key()},
            .order = {"CLIENTE_NIF", "CLIENTE_NOME", "TDOC", "NUMERO"},
            .groups = 2,
            .shown = {"CLIENTE_NIF", "CLIENTE_NOME", "TDOC", "NUMERO", "DATA_EMISSAO", "TOTDOC_SIVA1", "VALIVA1",
                      "VALRET1", "TOTDOC1"},
            .totals = {"TOTDOC_SIVA1", "VALIVA1", "VALRET1", "TOTDOC1"},
            .askFirst = true};
}

static TListing SalesByClient(const TReportRequest &request)
{
    // The amount is taken by value because replace() changes the string in place, and the shared
    // constants must keep their "#". A text with D.RET# comes back as SUM(...) around D.RET1, so
    // this listing deals in the first currency only.
    const auto sum = [](QString amount) { return "SUM(" + amount.replace('#', '1') + ")"; };
    // Grouping goes by the tax number and name written on the documents, not by the client's
    // record, so a client whose name differs between documents gets a row for each name.
    // T.DESCRICAO is in the GROUP BY because the client type column shows it unsummed. The left
    // joins keep documents whose client or type has no record. The period must be applied in the
    // WHERE clause, since no date is left once the rows are grouped.
    return {.title = "Vendas Agrupadas",
            .subTitle = request.periodText,
            .table = "VENDAS_AGRUPADAS",
            .from =
                "DOC_CAB_CLI D LEFT JOIN CLIENTES C ON C.CODIGO_CLIENTE = D.CODIGO_CLIENTE"
                " LEFT JOIN TIPOS_CLIENTE T ON T.CODIGO_TIPO = C.TIPO"
                " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_ESTADO <> :ANULADO AND D.CODIGO_TIPO IN "
                + SQLList(ClientType::Invoicing)
                + " AND D.DATA_EMISSAO BETWEEN :DE AND :ATE GROUP BY D.CLIENTE_NIF, D.CLIENTE_NOME, T.DESCRICAO",
            .params = request.PeriodParams(),
            .columns = {SaleCol::TaxNumber(), SaleCol::Client(), Amount("Total Doc.", "TOTDOC1", sum(SaleTotal)),
                        Amount("Incidência", "TOTDOC_SIVA1", sum(SaleBase)), Amount("Val.IVA", "VALIVA1", sum(SaleVAT)),
                        Amount("Val.Ret.", "VALRET1", sum(SaleWithholding)),
                        Plain("Tipo de Cliente", "TipCliente", "T.DESCRICAO", 15).Picking(Choices::ClientTypes())},
            .order = {"CLIENTE_NOME"},
            .shown = {"CLIENTE_NIF", "CLIENTE_NOME", "TOTDOC_SIVA1", "VALIVA1", "VALRET1", "TOTDOC1"},
            .totals = {"TOTDOC_SIVA1", "VALIVA1", "VALRET1", "TOTDOC1"},
            .landscape = false};
}

static TListing MapaVendasArtigos(const TReportRequest &request)
{
    // The inner query built from this sum groups by position: 1, 2 and 3 are the article,
    // reference and description. A column put before them in the SELECT would change the grouping
    // without notice. Its aliases QTD, ILIQUIDO and LIQUIDO are what the outer query sums again.
    const QString gross = "SUM(" + SignedSale("L.SUB_TOTAL1") + ")";
    // The many lines are summed by article before their few families are looked up.
    const QString sold =
        "SELECT L.ID_ARTIGO, L.REFERENCIA, L.DESCRICAO, SUM(" + SoldQuantity() + ") AS QTD, " + gross
        + " AS ILIQUIDO, SUM(" + SoldValue() + ") AS LIQUIDO"
        + " FROM DOC_CAB_CLI D LEFT JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
        + " WHERE D.ID_EMPRESA = :EMPRESA AND D.DATA_EMISSAO BETWEEN :DE AND :ATE AND D.CODIGO_TIPO IN " + SaleTypes()
        + " AND D.CODIGO_ESTADO + 0 IN " + SQLList({DocState::Open, DocState::Settled, DocState::PartlySettled})
        + " GROUP BY 1, 2, 3";
    // The outer grouping merges articles that share family, reference and description. HAVING
    // drops a row only when neither value remains: +50 and -50 cancel out and vanish, even if a
    // quantity is left, while a gross 10 with a net 0 stays. Rounding to six decimals keeps a
    // residue such as 0.0000001 from counting as a value. Lines without a matching article stay,
    // under an empty family.
    return {
        .title = "Vendas de artigos",
        .subTitle = request.periodText,
        .table = "VENDAS_ARTIGOS",
        .from = "(" + sold + ") V LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = V.ID_ARTIGO"
                + " LEFT JOIN FAMILIAS F ON F.CODIGO_FAMILIA = A.CODIGO_FAMILIA"
                + " GROUP BY F.DESCRICAO, V.REFERENCIA, V.DESCRICAO HAVING ROUND(SUM(V.ILIQUIDO), 6) <> 0"
                + " OR ROUND(SUM(V.LIQUIDO), 6) <> 0",
        .params = request.PeriodParams(),
        .columns = {Plain("Família", "DESCRFAMIL", "F.DESCRICAO", 25).Picking(Choices::Families()),
                    Plain("Referência", "REFER", "V.REFERENCIA", 15),
                    Plain("Descrição", "DESCRICAO", "V.DESCRICAO", 25).Stretched(),
                    Quantity("Quantid.", "QTD", "SUM(V.QTD)"), Amount("Subtot.ilíq.", "ValTotIliq", "SUM(V.ILIQUIDO)"),
                    Amount("Subtot.incid.", "ValTotSIVA", "SUM(V.LIQUIDO)")},
        .order = {"DESCRFAMIL", "REFER"},
        .groups = 1,
        .totals = {"QTD", "ValTotIliq", "ValTotSIVA"},
        .landscape = false};
}

// Total, base and VAT; and the withholding under the given name. "%1" in the sum stands for a document's amount.
static TListingColumns PurchaseAmounts(const QString &sum, const QString &withholdingField)
{
    // The pattern decides whether a column is plain or summed: "%1" leaves the amount as it is,
    // and "SUM(%1)" wraps it for a grouped query. The withholding's field name varies because the
    // two callers list it under different names, VALOR_RET1 and VALRET1, in shown and totals.
    // Those lists must match the name passed in.
    return {Amounts("Total Doc.", "TOTDOC#", sum.arg(Purchased::Total())),
            Amounts("Incidência ", "TOTDOC_SIVA#", sum.arg(Purchased::Base())),
            Amounts("Val.IVA ", "VALIVA#", sum.arg(Purchased::VAT())),
            Amounts("Retenção ", withholdingField, sum.arg(Purchased::Withholding()))};
}

static TListing Purchases(const TReportRequest &)
{
    using namespace PurchaseCol;
    // The text of the type column and its choices both come from the default types, where Sales
    // takes both from the company's types. Mixing the two sources could offer names that no row
    // shows. Rows are sorted by name before tax number, although the tax number is shown first.
    return {.title = "Compras a Fornecedores",
            .table = "DOC_CAB_FORN",
            .from = "DOC_CAB_FORN D WHERE " + Purchased::Counted(),
            .columns = {Supplier(25), PurchaseCol::SupplierType(),
                        Plain("Tipo Documento", "DESCRICAO", DefaultTypeName(), 15)
                            .Picking(Choices::DefaultTypes("CODIGO_TIPO IN " + PurchaseTypes())),
                        DocCol::Number(), DocCol::Issued().Within(MonthOf(ServerNow().date())),
                        PurchaseAmounts("%1", "VALOR_RET#"), Plain("Nº Forn.", "NumForn", OfSupplier("NUMERO"), 6),
                        TaxNumber(), Reference(), DocCol::Project(), DocCol::PaymentMode("Modo Pagam.", "ModPag", 15),
                        PaymentDetails(), DocCol::Situation("D.DCF_SIT_ID"), DocCol::PaymentTerms(),
                        DocCol::ShippingMode(), Registered(), DocCol::Remarks(), Issuer(), DocCol::Key()},
            .order = {"NOME", "CONTRIBUINTE", "DESCRICAO", "NUMERO"},
            .groups = 2,
            .shown = {"CONTRIBUINTE", "NOME", "DESCRICAO", "NUMERO", "NOSSA_REFERENCIA", "DATA_EMISSAO", "TOTDOC_SIVA1",
                      "VALIVA1", "VALOR_RET1", "TOTDOC1", "ModPag"},
            .totals = {"TOTDOC_SIVA1", "VALIVA1", "VALOR_RET1", "TOTDOC1"},
            .askFirst = true};
}

static TListing PurchasesBySupplier(const TReportRequest &request)
{
    // Here the grouping uses the supplier's record, not the text on the documents as SalesByClient
    // does, so all documents of one supplier fall under its present name. Documents whose supplier
    // has no record gather in one row with empty names. A new column that is not a sum must also
    // be added to the GROUP BY, as F.NUMERO and F.TIPO are.
    return {.title = "Compras Agrupadas",
            .subTitle = request.periodText,
            .table = "COMPRAS_AGRUPADAS",
            .from = "DOC_CAB_FORN D LEFT JOIN FORNECEDORES F ON F.CODIGO_FORNECEDOR = D.CODIGO_FORNECEDOR WHERE "
                    + Purchased::Counted()
                    + " AND D.DATA_EMISSAO BETWEEN :DE AND :ATE GROUP BY F.CONTRIBUINTE, F.NOME, F.NUMERO, F.TIPO",
            .params = request.PeriodParams(),
            .columns = {Plain("Fornecedor", "NOME", "F.NOME", 40).Stretched(),
                        Plain("Tipo de Fornec.", "TIPO", "F.TIPO", 15).Picking(Choices::SupplierTypes()),
                        PurchaseAmounts("SUM(%1)", "VALRET#"), Plain("Nº Forn.", "NumForn", "F.NUMERO", 6),
                        Plain("NIF", "CONTRIBUINTE", "F.CONTRIBUINTE", 15)},
            .order = {"NOME"},
            .shown = {"CONTRIBUINTE", "NOME", "TOTDOC_SIVA1", "VALIVA1", "VALRET1", "TOTDOC1"},
            .totals = {"TOTDOC_SIVA1", "VALIVA1", "VALRET1", "TOTDOC1"},
            .landscape = false};
}

TReportEntries TradeListings()
{
    // AskPeriod goes with the three builders that use PeriodParams() and periodText. Another
    // builder whose SQL names :DE and :ATE needs it too. Sales and Purchases do without, since
    // their date column carries the filter.
    return {{{"Vendas1"}, Sales},
            {{"VendasAgrupadas1"}, SalesByClient, AskPeriod},
            {{"VendasdeProdutos1"}, MapaVendasArtigos, AskPeriod},
            {{"Compras1"}, Purchases},
            {{"ComprasAgrupadas1"}, PurchasesBySupplier, AskPeriod}};
}

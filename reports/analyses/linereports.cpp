/*
 * Describes the listings that show one row for each document line: client lines, supplier lines
 * and the lines of salesmen. Each builder returns a TListing whose FROM text defines the aliases,
 * D for the header and L for the line, that the column expressions then use. The order, shown and
 * totals lists refer to columns by field name, so a renamed field must change in all of them.
 * LineReports ties the builders to the report keys, and a builder that serves two keys tells them
 * apart by request.key.
 */
#include "reports/analyses/analyses.h"

#include "documents/chargedreturns.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "reports/analyses/linecolumns.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"

// What the rows are sorted by is joined: one column that is looked up makes the engine copy all the others of each
// line.
static const QString TypedSaleLines =
    SaleLines + QString(" LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO");

static TListingColumn IssuedThisYear()
{
    // The year is worked out each time a listing is built, so the limit moves on by itself at the
    // turn of the year.
    return DocCol::Issued().Within(YearPeriod(ServerNow().date().year()));
}

// Like Col::Amounts, under captions of their own.
static TListingColumns Pair(const QString &first, const QString &second, const QString &field, const QString &source,
                            bool summable = true)
{
    // The '#' in field and source stands for the currency: VT_ILIQ# becomes the field VT_ILIQ1 for
    // the first one and VT_ILIQ2 for the second.
    TListingColumns columns = Col::Amounts({}, field, source);
    for (TListingColumn &column : columns) {
        // Only the last character of the field decides the caption, so the field passed in has to
        // end with '#'.
        column.caption = column.field.endsWith('1') ? first : second;
        // Unit prices and document totals are passed as not summable. D.VALOR_TOTAL# repeats on
        // each line of its document, so a document of 100 with three lines would add 300 to a sum.
        column.summable = summable;
    }
    return columns;
}

static TListingColumn Discount(const QString &caption, const QString &field)
{
    // The field name doubles as the column of L, so it must exist in the line table under that
    // very name.
    return Col::Plain(caption, field, "L." + field, 7).Formatted("0.###%");
}

static TListing ClientLines(const TReportRequest &)
{
    // The '#' stays in the expression as a placeholder, and Pair later resolves it for each
    // currency wherever net is used below.
    const QString net = SoldValue('#');
    // Versions up to 66 did not round their lines to cents.
    const QString decimals = "IIF(D.DCC_APP_VER > 66, 2, 6)";
    // The discount is the gross value less the net one, each rounded before the subtraction so
    // that it equals the difference of the two rounded values. With two decimals, 12.346 and
    // 11.114 give 12.35 - 11.11 = 1.24, while rounding the difference would give 1.23. A null
    // version fails the test in IIF and gets six decimals.
    const QString discount =
        "ROUND(" + SignedSale("L.SUB_TOTAL#") + ", " + decimals + ") - ROUND(" + net + ", " + decimals + ")";
    // Yields null when the client has no country that can be found; the column below then shows
    // 'Portugal'.
    const QString country = ValueIn("LIVRO_NACION", "NAC_DESCR", "ID_NACION", OfClient("ID_NACION"));
    // A line whose cost is zero or null gets a null profit, since otherwise its whole value would
    // pass for profit. A null VAT rate counts as 0, while a null withholding rate leaves the
    // withheld amount null. IVA comes last in the order, so the lines of a document are sorted by
    // their rate.
    return {.title = "Artigos de Clientes",
            .table = "DOC_DUMP_CLI",
            .from = TypedSaleLines + " WHERE " + IsSale() + " AND " + SellsSomething(),
            .columns = {Col::Plain("Tipo Docum.", "DESCRICAO", "T.DESCRICAO", 12)
                            .Picking(Choices::CompanyTypes("CODIGO_TIPO IN " + SaleTypes())),
                        DocCol::Number(),
                        SaleCol::Registered(),
                        IssuedThisYear(),
                        Col::Plain("Referência", "REFERENCIA", "L.REFERENCIA"),
                        Col::Plain("Descrição", "DESCART", "L.DESCRICAO", 20).Stretched(),
                        Col::Quantity("Quantidade", "QTD_REAL", SoldQuantity(), 8),
                        Pair("Pr.Un.s/IVA", "Pr.Un.s/IVA 2", "PU_S_IVA#", "L.PRECO#", false),
                        Pair("Total Ilíq.", "Total Ilíq.2", "VT_ILIQ#", SignedSale("L.SUB_TOTAL#")),
                        SaleCol::Reference("Referência Docum.").Stretched(),
                        SaleCol::Client(20),
                        Discount("Desc.1", "DESCONTO"),
                        Discount("Desc.2", "DESCONTO2"),
                        Discount("Desc.3", "DESCONTO3"),
                        SaleCol::ClientType(),
                        LineCol::FamilyOfArticle("L.ID_ARTIGO", 15),
                        LineCol::Batch("L.CODIGO_LOTE", 20),
                        LineCol::VATRate("L.IVA"),
                        SaleCol::TaxNumber(10),
                        Col::Amount("Val.Lucro", "VAL_LUCRO",
                                    "IIF(L.ULTIMO_PRECO_CUSTO1 <> 0, " + SoldProfit() + ", NULL)"),
                        LineCol::WithholdingRate("L.RET"),
                        LineCol::ArticleType("Tipo artigo", "L.ID_ARTIGO", 10),
                        Col::Plain("País", "NACIONDESCR", "COALESCE(" + country + ", 'Portugal')", 10)
                            .Picking(Choices::Countries()),
                        Pair("Total Desc.", "Total Desc.2", "VT_DESC#", discount),
                        Pair("Total s/IVA", "Total s/IVA 2", "VT_S_IVA#", net),
                        Pair("Total IVA", "Total IVA 2", "VT_IVA#", net + " * COALESCE(L.IVA, 0) / 100"),
                        Pair("Total Doc.", "Total Doc.2", "VALOR_TOTAL#", "D.VALOR_TOTAL#", false),
                        Pair("Total Ret.", "Total Ret.2", "VT_RET#", net + " * L.RET / 100"),
                        SaleCol::Series(),
                        DocCol::Remarks(),
                        DocCol::Situation("D.DCC_SIT_ID"),
                        Col::Plain("Motivo de emissão", "DDC_EMIS_REASON", "L.DDC_EMIS_REASON"),
                        Col::Key("CODIGO_DUMP", "L.CODIGO_DUMP")},
            .order = {"DESCRICAO", "NUMERO", "DATA_EMISSAO", "CLIENTE_NIF", "IVA"},
            .groups = 4,
            .shown = {"DESCRICAO", "NUMERO", "DATA_EMISSAO", "CLIENTE_NIF", "IVA", "PRODTYPEDESCR", "REFERENCIA",
                      "DESCART", "QTD_REAL", "VT_DESC1", "VT_S_IVA1", "VT_IVA1"},
            .totals = {"QTD_REAL", "VT_DESC1", "VT_S_IVA1", "VT_IVA1"},
            .askFirst = true};
}

static TListing SupplierLines(const TReportRequest &)
{
    using namespace SupplierType;
    // These types only narrow the choices offered for the type column. Which rows are listed is
    // decided by the TypesWhere condition in the FROM text, so a change to one of them does not
    // carry over to the other.
    const QString types = SQLList({Invoice, CashPurchase, DebitNote, CreditNote, DeliveryGuide, ReturnNote, InternalIn,
                                   InternalOut, ConsignmentGuide});
    const TCompany &company = Company();
    // ChargedPurchaseLines() stands where a table name would, so its text must expose the columns
    // that are read through L. The LEFT JOIN keeps no document without lines: their null quantity
    // fails L.QUANTIDADE <> 0 in the WHERE. The same test drops lines with a quantity of zero.
    return {
        .title = "Artigos de Fornecedores",
        .table = "DOC_DUMP_FORN",
        .from = "DOC_CAB_FORN D LEFT JOIN " + ChargedPurchaseLines() + " L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                + " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN "
                + TypesWhere(QString("CODIGO_TIPO <> %1").arg(Payment))
                + " AND D.CODIGO_ESTADO <> :ANULADO AND L.QUANTIDADE <> 0",
        .columns =
            {Col::Plain("Tipo de Documento", "DESCRICAO", DefaultTypeName(), 16)
                 .Picking(Choices::CompanyTypes("CODIGO_TIPO IN " + types)),
             DocCol::Number(),
             IssuedThisYear(),
             Col::Plain("Referência Docum.", "NOSSA_REFERENCIA", "D.NOSSA_REFERENCIA", 15),
             Col::Plain("Referência", "REFERENCIA", "L.REFERENCIA"),
             Col::Plain("Descrição", "DESCART", "L.DESC_ABV", 30),
             Col::Quantity("Quantidade", "QTD", SignedPurchase("L.QUANTIDADE"), 12),
             Pair("Pr.Un.s/IVA " + company.symbol1, "Pr.Un.s/IVA " + company.symbol2, "PU_S_IVA#", "L.PRECO#", false),
             Col::Amounts("Subtot.Ilíq. ", "VT_S_IVA#", SignedPurchase("L.SUB_TOTAL#")),
             LineCol::FamilyOfArticle("L.ID_ARTIGO"),
             Col::Plain("Fornecedor", "NOMEFORN", OfSupplier("NOME"), 30),
             LineCol::Batch("L.CODIGO_LOTE"),
             LineCol::VATRate("L.IVA"),
             Col::Plain("Nº Forn.", "NUMFORN", OfSupplier("NUMERO"), 6),
             PurchaseCol::TaxNumber(),
             LineCol::WithholdingRate("L.RET"),
             LineCol::ArticleType("Tipo de artigo", "L.ID_ARTIGO", 15),
             PurchaseCol::SupplierType(),
             Col::Plain("Estado", "DESCEST", StateName(), 15).Picking(Choices::States("CODIGO_ESTADO <> :ANULADO")),
             DocCol::Situation("D.DCF_SIT_ID"),
             Col::Key("CODIGO_DUMP", "L.CODIGO_DUMP")},
        .order = {"DESCRICAO", "NUMERO", "DATA_EMISSAO"},
        .groups = 3,
        .shown = {"DESCRICAO", "NUMERO", "NOSSA_REFERENCIA", "DATA_EMISSAO", "REFERENCIA", "DESCART", "QTD",
                  "VT_S_IVA1"},
        .totals = {"QTD", "VT_S_IVA1"},
        .askFirst = true};
}

// An order shows its client as the card is now, an invoice as it was issued.
static TListingColumns SalesmanColumns(bool ofOrders)
{
    const QString &symbol = Company().symbol1;
    // For an order, a value missing on the card falls back to the one on the document: the name
    // becomes COALESCE(card name, D.CLIENTE_NOME). For an invoice the card is not consulted. The
    // client number does not go through here and is read from the card in both cases.
    const auto client = [ofOrders](const QString &onCard, const QString &onDoc) {
        return ofOrders ? "COALESCE(" + OfClient(onCard) + ", " + onDoc + ")" : onDoc;
    };
    // The expressions need the alias S for the salesman besides D and L, so they only work with
    // the FROM text of SalesmanLines. In the total with VAT, the tax is added to the subtotal
    // before Discounted is applied, and a null rate counts as 0.
    return {
        SaleCol::Registered(),
        IssuedThisYear(),
        Col::Plain("Vendedor", "NOMEVEND", "S.DESCRICAO", 20).Picking(Choices::Salesmen()),
        Col::Plain("Cód.Vend.", "CODVEND", "S.CODIGO"),
        LineCol::FamilyOfArticle("L.ID_ARTIGO", 20),
        Col::Plain("Referência", "REFERENCIA", "L.REFERENCIA"),
        Col::Plain("Artigo", "DESCRICAO", "L.DESCRICAO", 25),
        Col::Plain("Cliente", "CLIENTE_NOME", client("NOME", "D.CLIENTE_NOME"), 25),
        Col::Plain("Nº Cli.", "NUMCLI", OfClient("NUMERO"), 7),
        Col::Plain("Pr.Unit. " + symbol, "PRECO1", "L.PRECO1", 12).Formatted(Company().mask1),
        Col::Quantity("Quantidade", "QTD_REAL", SoldQuantity(), 10),
        Col::Amount("V.Tot.s/IVA " + symbol, "VT_S_IVA1", SoldValue(), 15),
        Col::Amount("V.Tot.c/IVA " + symbol, "VT_C_IVA1",
                    SignedSale(Discounted("L.SUB_TOTAL1 * (1 + COALESCE(L.IVA, 0) / 100)")), 15),
        DocCol::Number(ofOrders ? "Nº Encom." : "Número"),
        LineCol::Batch("L.CODIGO_LOTE"),
        Col::Plain("NIF", "CLIENTE_NIF", client("CONTRIBUINTE", "D.CLIENTE_NIF"), 15),
        SaleCol::Series(),
        SaleCol::ClientType(),
        DocCol::Remarks(),
        SaleCol::Reference("Referência docum."),
        Col::Key("CODIGO_DUMP", "L.CODIGO_DUMP"),
    };
}

static TListing SalesmanLines(const TReportRequest &request)
{
    using namespace ClientType;
    // Both keys registered in LineReports lead here; a key other than the one for orders gives the
    // invoicing variant.
    const bool ofOrders = request.key == "VendedoresArtigosEncomenda1";
    const QString types = ofOrders ? SQLList({Order}) : SQLList(ClientType::Invoicing);
    // The salesman is joined with LEFT JOIN, so the lines of documents without one are listed too,
    // with an empty name and code. The groups and shown fields are left out here because they
    // depend on the final order.
    TListing listing{.title = ofOrders ? "Vendedores - Artigos / Encomenda" : "Vendedores - Artigos / Faturação",
                     .table = "DOC_DUMP_CLI",
                     .from = TypedSaleLines + " LEFT JOIN VENDEDORES S ON S.CODIGO_VENDEDOR = D.CODIGO_VENDEDOR WHERE "
                             + IsSale(types) + " AND " + SellsSomething(),
                     .columns = SalesmanColumns(ofOrders),
                     .order = {"NOMEVEND", "NUMERO", "CLIENTE_NIF", "CLIENTE_NOME", "DESCRICAO"},
                     .totals = {"QTD_REAL", "VT_S_IVA1", "VT_C_IVA1"},
                     .askFirst = true};
    // The listing of orders holds a single document type, so only the invoicing one gets a column
    // for it. The choices are limited by the same types that IsSale filters on.
    if (!ofOrders) {
        listing.columns.Add(Col::Plain("Tipo de Documento", "TIPODOC", "T.DESCRICAO", 15)
                                .Picking(Choices::CompanyTypes("CODIGO_TIPO IN " + types)));
        // Position 1 puts the type right after the salesman and before the number, so that numbers
        // are sorted within their type.
        listing.order.insert(1, "TIPODOC");
    }
    // Has to follow the insertion above: orders have five fields in their order and get 4 groups,
    // invoices have six and get 5. The article description, which comes last, is the field left
    // over.
    listing.groups = int(listing.order.size()) - 1;
    // Whatever the rows are sorted by is also shown, in the same sequence, followed by the
    // figures.
    listing.shown = listing.order + QStringList{"PRECO1", "QTD_REAL", "VT_C_IVA1"};
    return listing;
}

TReportEntries LineReports()
{
    // The entries carry no AskPeriod: instead of binding a period, these listings limit the issue
    // date column to the current year.
    return {{{"Artigos5"}, ClientLines},
            {{"Artigos6"}, SupplierLines},
            {{"VendedoresArtigosEncomenda1", "VendedoresArtigosFacturao1"}, SalesmanLines}};
}

/*
 * Builds the definitions of three listings whose rows are lines: of client orders, supplier orders
 * and work sheets. The two order listings share one join of documents with their lines and one set
 * of goods columns, while the work sheets bring a query of their own. A builder only fills a
 * TListing with SQL text, parameters, columns, sort order and starting filters. OrderListings ties
 * the report keys to the builders, and the request tells a builder under which key and with what
 * alert days it was called.
 */
#include "reports/documents/orderlistings.h"

#include "documents/imports.h"
#include "frame/company/doctypes.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"

using namespace Col;

// Of the type :TIPO.
static QString OrderLines()
{
    // The column expressions below rely on the aliases D for the document and L for its line. The
    // inner join leaves out an order without lines. The text ends inside its WHERE clause, so a
    // caller can append a further " AND ..." to it.
    return "DOC_CAB_CLI D JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
           " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO = :TIPO AND D.CODIGO_ESTADO <> :ANULADO AND "
           + SellsSomething();
}

static TListingColumn OrderState()
{
    // The condition narrows the list of states to pick from, not the query: OrderLines itself
    // excludes just the cancelled state.
    return Plain("Estado", "ESTDOC", StateName(), 10)
        .Picking(Choices::States("CODIGO_ESTADO IN " + SQLList({DocState::Open, DocState::Closed})));
}

static TListingColumns OrderedGoods()
{
    // CODIGO_DUMP is in no list of shown fields, yet it must stay: the client orders sort by it
    // last, and WholeOrder uses the same number to tell which line comes first.
    return {Plain("Referência", "REFERENCIA", "L.REFERENCIA"),
            Plain("Descrição", "DESCRICAO", "L.DESCRICAO", 20).Stretched(),
            Plain("Quantid.", "QUANTIDADE", "L.QUANTIDADE", 9).Formatted(QuantityMask),
            Key("CODIGO_DUMP", "L.CODIGO_DUMP")};
}

// The rows are lines. What is true of a whole order stands on its first, so that the totals count it once.
static TListingColumns WholeOrder()
{
    const QString onFirstLine =
        "IIF(EXISTS(SELECT 1 FROM DOC_DUMP_CLI E WHERE E.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
        " AND E.CODIGO_DUMP + 0 < L.CODIGO_DUMP AND "
        + SellsSomething("E") + "), NULL, %1)";
    // An order of 300.00 with three lines gives 1 and 300.00 on one row and NULL on the other two,
    // so the sums are 1 and 300.00 instead of 3 and 900.00.
    return {Quantity("Encom.", "ENCOMENDAS", onFirstLine.arg(1), 6),
            Amount("Total encom.", "TOTDOC1", onFirstLine.arg("D.VALOR_TOTAL1"), 10)};
}

static TListing MapaEncomendasClientes(const TReportRequest &request)
{
    using namespace SaleCol;
    // One builder serves two report keys. The suffix selects the variant for waiting orders, which
    // keeps to open ones, sets a latest issue date and shows totals.
    const bool waiting = request.key.endsWith("_Sit");
    // With 5 alert days on 20 March the latest issue date is 15 March. Without alert days it is
    // today.
    const QDate latest = ServerNow().date().addDays(-request.alertDays.value_or(0));
    // The fields in totals come from WholeOrder and are shown just in the waiting variant. A
    // request that brings alert days already has its filter, so it opens without asking first.
    return {.title = "Encomendas de clientes",
            .table = "DOC_DUMP_CLI",
            .from = OrderLines() + QString(waiting ? " AND D.CODIGO_ESTADO = :ABERTO" : ""),
            .params = {{"TIPO", ClientType::Order}, {"ABERTO", DocState::Open}},
            .columns = {DocCol::Number("Núm.Docum."), OrderState(), DocCol::Situation("D.DCC_SIT_ID", 10), Imported(),
                        DocCol::Issued().Between({}, waiting ? latest : QVariant()), DocCol::Due("Dt.Entrega"),
                        TaxNumber(10), Client(20), WholeOrder(), OrderedGoods(), Series(), DocCol::Project(),
                        SaleCol::ClientType(), DocCol::Remarks(), Reference("Referência docum."), Issuer()},
            .order = {"DATA_EMISSAO", "NUMERO", "CODIGO_DUMP"},
            .shown = waiting ? QStringList{"NUMERO", "DCC_IMPORTED", "DATA_EMISSAO", "DATA_VENCIMENTO", "CLIENTE_NOME",
                                           "ENCOMENDAS", "TOTDOC1", "REFERENCIA", "DESCRICAO", "QUANTIDADE"}
                             : QStringList{"NUMERO", "ESTDOC", "SitDescr", "DCC_IMPORTED", "DATA_EMISSAO",
                                           "DATA_VENCIMENTO", "CLIENTE_NIF", "CLIENTE_NOME", "REFERENCIA", "DESCRICAO",
                                           "QUANTIDADE", "PRJ_DESCR_ABREV", "OBSERV"},
            .totals = waiting ? QStringList{"ENCOMENDAS", "TOTDOC1"} : QStringList(),
            .askFirst = !request.alertDays};
}

static TListing SupplierOrders(const TReportRequest &)
{
    // Supplier orders lie in the same tables as client orders, told apart by their type, so the
    // supplier's name is read from CLIENTE_NOME. Sorting by tax number and name first keeps the
    // rows of one supplier together for the two groups.
    return {.title = "Encomendas a Fornecedores",
            .table = "DOC_DUMP_CLI",
            .from = OrderLines(),
            .params = {{"TIPO", ClientType::SupplierOrder}},
            .columns = {DocCol::Number("Núm.docum."), OrderState().Between("Em aberto", {}),
                        DocCol::Situation("D.DCC_SIT_ID", 10), SaleCol::Imported(), DocCol::Issued(),
                        DocCol::Due("Dt.Entrega"), SaleCol::TaxNumber(10),
                        Plain("Fornecedor", "CLIENTE_NOME", "D.CLIENTE_NOME", 25).Stretched(), OrderedGoods(),
                        DocCol::Project(), PurchaseCol::SupplierType("D.CODIGO_CLIENTE"), DocCol::Remarks(),
                        Plain("Dt.Hr.Emissão", "DCC_DATA_HORA_EMIS", "D.DCC_DATA_HORA_EMIS", 14), SaleCol::Issuer()},
            .order = {"CLIENTE_NIF", "CLIENTE_NOME", "DATA_EMISSAO", "NUMERO"},
            .groups = 2,
            .shown = {"CLIENTE_NIF", "CLIENTE_NOME", "NUMERO", "ESTDOC", "SitDescr", "DCC_IMPORTED", "DATA_EMISSAO",
                      "DATA_VENCIMENTO", "REFERENCIA", "DESCRICAO", "QUANTIDADE", "PRJ_DESCR_ABREV", "OBSERV"},
            .askFirst = true,
            .intervals = false};
}

static TListing WorkSheetLines(const TReportRequest &)
{
    using namespace WorkSheetState;
    // The aliases D and L repeat those of the order query, because shared column helpers are used
    // here too, and A serves the article columns. The left join keeps lines that match no article.
    // Open is the work sheet state here, not the one in DocState.
    return {
        .title = "Folhas de Obra - Artigos",
        .table = "OBRAS_REGISTOS",
        .from =
            "OBRAS D JOIN OBRAS_REGISTOS L ON L.CODIGO_FOLHA_OBRA = D.CODIGO_FOLHA_OBRA"
            " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO WHERE D.ID_EMPRESA = :EMPRESA",
        .columns =
            {DocCol::Number("Núm.Doc."),
             Plain("Dt.Inicio", "DATA_INICIO", "D.DATA_INICIO", 10).Within(YearPeriod(ServerNow().date().year())),
             Plain("Cliente", "NOME", OfClient("NOME"), 25).Stretched(),
             Plain("Referência", "REFERENCIA", "L.REFERENCIA"), ArticleCol::OtherReferences(),
             Plain("Descrição", "DESCRICAO", "L.DESCRICAO", 25).Stretched(),
             Plain("Descr. Lote", "LOTE_ALL", ValueIn("LOTES_DUMP", "LOTE_ALL", "ID_LOTES_DUMP", "L.ID_LOTES_DUMP"), 20)
                 .Stretched(),
             Plain("Quantidade", "QUANTIDADE", "L.QUANTIDADE", 9).Formatted(QuantityMask), ArticleCol::Family(15),
             Plain("Estado", "SITUACAO", "D.SITUACAO", 10).Between(Open, Open),
             Plain("NIF", "CONTRIBUINTE", OfClient("CONTRIBUINTE"), 15), SaleCol::ClientType(),
             Key("CODIGO_LINHA_OBRA", "L.CODIGO_LINHA_OBRA")},
        .order = {"NUMERO"},
        .shown = {"NUMERO", "DATA_INICIO", "CONTRIBUINTE", "NOME", "REFERENCIA", "DESCRICAO", "LOTE_ALL", "QUANTIDADE"},
        .askFirst = true};
}

TReportEntries OrderListings()
{
    // Both keys of the first entry lead to the same function, which tells them apart by the "_Sit"
    // ending. A renamed key must keep that ending or it yields the plain listing.
    return {{{"Encomendas1", "Encomendas1_Sit"}, MapaEncomendasClientes},
            {{"Encomendas2"}, SupplierOrders},
            {{"FolhasdeObra2"}, WorkSheetLines}};
}

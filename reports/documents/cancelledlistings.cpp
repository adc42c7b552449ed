/*
 * Lists cancelled documents, those of clients straight from DOC_CAB_CLI and those of suppliers
 * from a union of two tables. Both sources go under the alias D, from which the columns read. Both
 * are grouped by the name of the document type, which is therefore the first field of the sorting.
 * The state :ANULADO has to be bound by whoever runs the listing.
 */
#include "reports/documents/cancelledlistings.h"

#include "frame/company/doctypes.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"

using namespace Col;

static TListing CancelledOfClients(const TReportRequest &)
{
    using namespace SaleCol;
    using namespace ClientType;
    // A condition and not a list, since the source and the choice of types both take it as text.
    // Types numbered below Receipt come in, Receipt itself does not, and five are added by name.
    // The OR stands without brackets, so an AND appended to this text would bind to its last part
    // alone.
    const QString types = "CODIGO_TIPO < " + QString::number(Receipt) + " OR CODIGO_TIPO IN "
                          + SQLList({DebitEntry, CreditEntry, ConsignmentGuide, Order, SimplifiedInvoice});
    // Amounts puts the number of a currency in place of #, so the TOTDOC1 in shown is made from
    // TOTDOC#. The + 0 turns the type into an expression, which keeps the engine from using an
    // index on it. SaleCol::ClientType is written in full because ClientType is also the namespace
    // of the type codes.
    return {
        .title = "Documentos Anulados de Clientes",
        .table = "DOC_CAB_CLI",
        .from =
            "DOC_CAB_CLI D WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_ESTADO = :ANULADO"
            " AND D.CODIGO_TIPO + 0 IN "
            + TypesWhere(types) + ByStatePlan("DOC_CAB_CLI"),
        .columns = {Plain("Tipo documento", "TDOC", DefaultTypeName(), 15).Picking(Choices::DefaultTypes(types)),
                    DocCol::Number("Núm.doc."), Registered("Dt.registo"), DocCol::Issued("Dt.emissão"), Client(30),
                    Amounts("Valor ", "TOTDOC#", "D.VALOR_TOTAL#"),
                    Plain("Dt.anulação", "DCC_DATA_ANUL", "D.DCC_DATA_ANUL", 14),
                    Plain("Utilizador anulação", "USER_ANUL", UserName("D.DCC_USER_ANUL"), 20),
                    Plain("Motivo anulação", "DCC_ANUL_REASON", "D.DCC_ANUL_REASON", 20), Series(), DocCol::Project(),
                    TaxNumber(), SaleCol::ClientType(), DocCol::Remarks(), Reference(), Issuer(), DocCol::Key()},
        .order = {"TDOC", "DATA_EMISSAO", "NUMERO"},
        .groups = 1,
        .shown = {"TDOC", "NUMERO", "DATA_EMISSAO", "CLIENTE_NOME", "TOTDOC1", "DCC_DATA_ANUL", "USER_ANUL",
                  "DCC_ANUL_REASON"}};
}

// Orders to suppliers are kept with the clients' documents; here they take the columns of a purchase.
static constexpr char CancelledPurchasesAndOrders[] =
    "(SELECT CODIGO_TIPO, NUMERO, NOSSA_REFERENCIA, DATA_EMISSAO, DATA_VENCIMENTO, F.CODIGO_FORNECEDOR, F.NOME,"
    " F.CONTRIBUINTE, VALOR_TOTAL1, VALOR_TOTAL2, PRJ_ID, P.DATA_REGISTO, DCF_DATA_HORA_EMIS, CODIGO_VENDEDOR, DCF_TERM"
    " FROM DOC_CAB_FORN P LEFT JOIN FORNECEDORES F ON F.CODIGO_FORNECEDOR = P.CODIGO_FORNECEDOR"
    " WHERE P.ID_EMPRESA = :EMPRESA AND CODIGO_ESTADO = :ANULADO"
    " UNION ALL SELECT CODIGO_TIPO, NUMERO, VOSSAREF, DATA_EMISSAO, DATA_VENCIMENTO, CODIGO_CLIENTE, CLIENTE_NOME,"
    " CLIENTE_NIF, VALOR_TOTAL1, VALOR_TOTAL2, PRJ_ID, DATA_REGISTO, DATA_REGISTO, CODIGO_UTILIZADOR, DCC_TERM"
    " FROM DOC_CAB_CLI WHERE ID_EMPRESA = :EMPRESA AND CODIGO_ESTADO = :ANULADO AND CODIGO_TIPO = :ENCOMENDA) D";

static TListing CancelledOfSuppliers(const TReportRequest &)
{
    using namespace PurchaseCol;
    using namespace SupplierType;
    // Serves the choice of types; the source picks purchases by company and state, and orders by
    // :ENCOMENDA.
    const QString types = SQLList({Invoice, CashPurchase, DebitNote, CreditNote, DeliveryGuide, ReturnNote, InternalIn,
                                   InternalOut, ClientType::SupplierOrder, ConsignmentGuide});
    // The union takes its names from the first SELECT and matches fields by position: an order's
    // VOSSAREF appears as NOSSA_REFERENCIA, its client as the supplier. A field added to one half
    // needs its counterpart at the same place in the other.
    return {.title = "Documentos Anulados de Fornecedores",
            .table = "ANULADOS_FORN",
            .from = CancelledPurchasesAndOrders,
            .params = {{"ENCOMENDA", ClientType::SupplierOrder}},
            .columns = {Plain("Tipo Documento", "DESCRICAO", CompanyTypeName(), 15)
                            .Picking(Choices::CompanyTypes("CODIGO_TIPO IN " + types)),
                        DocCol::Number(), Reference(), DocCol::Issued(), DocCol::Due(),
                        Plain("Fornecedor", "NOME", "D.NOME", 40).Stretched(), Amounts("Val.Doc.", "VALOR_TOTAL#"),
                        DocCol::Project(), Plain("NIF", "CONTRIBUINTE", "D.CONTRIBUINTE", 15),
                        PurchaseCol::SupplierType(), Registered(), Issuer()},
            .order = {"DESCRICAO", "NUMERO"},
            .groups = 1,
            .shown = {"DESCRICAO", "NUMERO", "NOSSA_REFERENCIA", "DATA_EMISSAO", "DATA_VENCIMENTO", "NOME",
                      "VALOR_TOTAL1"}};
}

TReportEntries CancelledListings()
{
    return {{{"DocumentosAnulados1"}, CancelledOfClients}, {{"DocumentosAnulados2"}, CancelledOfSuppliers}};
}

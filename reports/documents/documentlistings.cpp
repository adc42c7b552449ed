/*
 * Builds the two wide listings of documents, one of clients and one of suppliers, each from a
 * header table under the alias D. The small functions at the top return columns, or groups of
 * them, that are set into the longer lists. The key of the request decides between two forms of
 * the clients' listing: documents of the year, or guides still open. Limits on dates are worked
 * out from the server's day when the listing is built.
 */
#include "reports/documents/documentlistings.h"

#include "documents/purchaseamounts.h"
#include "frame/company/doctypes.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"

using namespace Col;

// Empty on what is never owed, so that it adds nothing to the totals.
static QString IfOwed(const QString &amount, TCodes owedTypes)
{
    // The amount is inserted as it stands, so it must be a complete SQL expression; its # marks
    // are left for Amounts to fill.
    return "IIF(D.CODIGO_TIPO IN " + SQLList(owedTypes) + ", " + amount + ", NULL)";
}

static TListingColumn State()
{
    // The choice leaves out the cancelled state because neither source lets such documents
    // through.
    return Plain("Estado", "DESCEST", StateName(), 15).Picking(Choices::States("CODIGO_ESTADO <> :ANULADO"));
}

// The prefix is that of the header's columns.
static TListingColumns LastEdit(const QString &prefix)
{
    // The prefix DCC gives D.DCC_EDIT_USER_ID and D.DCC_EDIT_DATE. The name of the date column
    // changes with the prefix, while USER_EDIT_NOME is the same for both tables.
    return {Plain("Editado por", "USER_EDIT_NOME", UserName("D." + prefix + "_EDIT_USER_ID"), 15),
            Plain("Editado em", prefix + "_EDIT_DATE", "D." + prefix + "_EDIT_DATE", 14)};
}

static TListingColumns SaleAmounts()
{
    // The last # is the currency; the 1 to 3 before the M belong to the field names. With 1, 2 and
    // 0 here and a line discount of 5, the exempt discount is 3 and the whole discount 8. The sum
    // has no brackets, so it may be added to as it is, but not subtracted.
    const QString exempt = "D.VALOR_DESC_ISENTO1M# + D.VALOR_DESC_ISENTO2M# + D.VALOR_DESC_ISENTO3M#";
    return {Amounts("Valor ", "TOTDOC#", SignedSale("D.VALOR_TOTAL#")),
            Amounts("Dívida ", "TOTDIV#", IfOwed(SignedSale("D.VALOR_TOTAL# - D.VALOR_LIQUIDADO#"), ClientType::Owed)),
            Amounts("IVA ", "VALIVA#", SignedSale("D.VALOR_IVA#")),
            Amounts("Liquidado ", "TOTPAGO#", IfOwed(SignedSale("D.VALOR_LIQUIDADO#"), ClientType::Owed)),
            Amounts("Desc.Lin. ", "VALDESC#", SignedSale("D.VALOR_DESCONTO#")),
            Amounts("Desc.Isen.", "VALDESC_TISENTO#", SignedSale(exempt)),
            Amounts("Desconto ", "VALDESC_TOTAL#", SignedSale("D.VALOR_DESCONTO# + " + exempt)),
            Amounts("Retenção ", "VALRET#", SignedSale("D.RET#"))};
}

static TListingColumns Salesman()
{
    // %1 takes what is to be read of the salesman. The zone needs a lookup within this one,
    // because its code is in VENDEDORES and S is known only inside the brackets. A document
    // without a matching salesman leaves both columns empty.
    const QString salesman = "(SELECT %1 FROM VENDEDORES S WHERE S.CODIGO_VENDEDOR = D.CODIGO_VENDEDOR)";
    return {
        Plain("Vendedor", "VendNome", salesman.arg("S.DESCRICAO"), 25).Picking(Choices::Salesmen()),
        Plain("Zona Vend.", "VendZona", salesman.arg(ValueIn("ZONAS", "DESCRICAO", "CODIGO_ZONA", "S.CODIGO_ZONA")), 25)
            .Picking(Choices::Zones())};
}

static TListing ClientDocuments(const TReportRequest &request)
{
    using namespace SaleCol;
    const QDate today = ServerNow().date();
    // The ending of the key selects the guides: other types, the open state, and a limit on the
    // date of issue with an open start. With 7 alert days on 20 March the limit is 13 March;
    // without alert days it is the day itself.
    const bool guides = request.key.endsWith("_G");
    // Both forms have to be fit to stand after IN, as the same text goes into the source and into
    // the choice of types.
    const QString types = guides ? SQLList(ClientType::Guides) : TypesWhere(ListedClientTypes);
    // The plan goes with the equality on the state alone, since the engine cannot use an index for
    // <>. :ABERTO is passed in both forms, though the text names it just for guides. As with the
    // overdue listings, alert days open the listing without asking first.
    return {.title = "Documentos de Clientes",
            .subTitle = guides ? "Guias por faturar" : "",
            .table = "DOC_CAB_CLI",
            .from = "DOC_CAB_CLI D WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN " + types
                    + (guides ? " AND D.CODIGO_ESTADO = :ABERTO" + ByStatePlan("DOC_CAB_CLI")
                              : " AND D.CODIGO_ESTADO <> :ANULADO"),
            .params = {{"ABERTO", DocState::Open}},
            .columns = {Plain("Tipo Docum.", "DESCRICAO", DefaultTypeName(), 20)
                            .Picking(Choices::DefaultTypes("CODIGO_TIPO IN " + types)),
                        DocCol::Number("Núm.Docum."),
                        Reference(),
                        Registered(),
                        guides ? DocCol::Issued().Between({}, today.addDays(-request.alertDays.value_or(0)))
                               : DocCol::Issued().Within(YearPeriod(today.year())),
                        DocCol::Due(),
                        Client(25),
                        SaleAmounts(),
                        State(),
                        Plain("Viatura", "VEICULO", "D.VEICULO"),
                        Plain("Data/Hora Carga", "DATAHORA", "D.DATAHORA", 14),
                        Salesman(),
                        SaleCol::ClientType(),
                        DocCol::Project(),
                        TaxNumber(),
                        DocCol::PaymentMode("Modo pagam.", "MP_DESCRICAO", 10),
                        Plain("Nº Cli.", "NUMCLI", OfClient("NUMERO"), 7),
                        AllAddresses(),
                        Contacts(),
                        Series(),
                        YearsAndMonths(),
                        DocCol::Remarks(),
                        DocCol::Situation("D.DCC_SIT_ID", 10),
                        Imported(),
                        LastEdit("DCC"),
                        DocCol::PaymentTerms(),
                        DocCol::ShippingMode(),
                        Plain("Dt.Hr.Emissão", "DCC_DATA_HORA_EMIS", "D.DCC_DATA_HORA_EMIS", 14),
                        Issuer(),
                        DocCol::Key()},
            .order = {"DESCRICAO", "DATA_EMISSAO", "NUMERO"},
            .shown = {"DESCRICAO", "NUMERO", "VOSSAREF", "DATA_EMISSAO", "DATA_VENCIMENTO", "CLIENTE_NIF",
                      "CLIENTE_NOME", "TOTDOC1", "TOTDIV1"},
            .totals = {"TOTDOC1", "TOTDIV1"},
            .askFirst = !request.alertDays};
}

static TListing SupplierDocuments(const TReportRequest &)
{
    using namespace PurchaseCol;
    using namespace SupplierType;
    // Payments are not among these types. The same list limits the rows and the choice, so a type
    // added here appears in both.
    const QString types = SQLList({Invoice, CashPurchase, DebitNote, CreditNote, DeliveryGuide, ReturnNote,
                                   InvoiceReceipt, InternalIn, InternalOut, ConsignmentGuide});
    // HasOwn decides which documents are listed, and the Own expressions give their value, VAT,
    // settled and withheld amounts, so filter and figures must keep the same notion of what is
    // own. The debt is worked out from the header's total less its settled amount. Both it and the
    // settled amount stay empty for types outside Owed.
    return {.title = "Documentos de Fornecedores",
            .table = "DOC_CAB_FORN",
            .from = "DOC_CAB_FORN D WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN " + types
                    + " AND D.CODIGO_ESTADO <> :ANULADO AND " + Purchased::HasOwn(),
            .columns = {Plain("Tipo de Documento", "DESCRICAO", DefaultTypeName(), 16)
                            .Picking(Choices::DefaultTypes("CODIGO_TIPO IN " + types)),
                        DocCol::Number("Núm.Docum."),
                        Reference(),
                        DocCol::Issued().Within(YearPeriod(ServerNow().date().year())),
                        DocCol::Due(),
                        Supplier(30),
                        Amounts("Valor ", "TOTDOC#", Purchased::OwnTotal()),
                        Amounts("Dívida ", "TOTDIV#",
                                IfOwed(SignedPurchase("D.VALOR_TOTAL# - D.VALOR_LIQUIDADO#"), SupplierType::Owed)),
                        Plain("Núm.Forn.", "NUMFORN", OfSupplier("NUMERO")),
                        Amounts("IVA ", "VALIVA#", Purchased::OwnVAT()),
                        Amounts("Liquidado ", "TOTPAGO#", IfOwed(Purchased::OwnSettled(), SupplierType::Owed)),
                        State(),
                        DocCol::Project(),
                        TaxNumber(),
                        Amounts("Retenção ", "VALRET#", Purchased::OwnWithholding()),
                        DocCol::PaymentMode("Modo pagamento", "MP_DESCRICAO", 20),
                        PurchaseCol::SupplierType(),
                        DocCol::Situation("D.DCF_SIT_ID", 10),
                        LastEdit("DCF"),
                        DocCol::PaymentTerms(),
                        DocCol::ShippingMode(),
                        DocCol::Remarks(),
                        Registered(),
                        Issuer(),
                        DocCol::Key()},
            .order = {"DESCRICAO", "DATA_EMISSAO", "NUMERO"},
            .shown = {"DESCRICAO", "NUMERO", "NOSSA_REFERENCIA", "DATA_EMISSAO", "DATA_VENCIMENTO", "NOME", "TOTDOC1",
                      "TOTDIV1"},
            .totals = {"TOTDOC1", "TOTDIV1"},
            .askFirst = true};
}

TReportEntries DocumentListings()
{
    // The ending _G has a meaning in ClientDocuments, so a further key that ends so would show
    // guides.
    return {{{"Documentos1", "Documentos1_G"}, ClientDocuments}, {{"Documentos2"}, SupplierDocuments}};
}

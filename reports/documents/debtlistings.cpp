/*
 * Builds listings of unsettled documents in two ways. The overdue ones read the header table as it
 * is now, by unsettled state and with a limit on the due date. The pending ones go back to the day
 * :ATE and work out what had been settled by then. Each way has one builder for clients and one
 * for suppliers, which differ in table, sign and field names, so a change to one often concerns
 * its twin.
 */
#include "reports/documents/debtlistings.h"

#include "frame/company/doctypes.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"

using namespace Col;

// Built before main runs, when the order of initialisation between source files is not fixed.
// DocState::Unsettled therefore has to be a constant that needs no start-up code of its own.
static const QString Unsettled = SQLList(DocState::Unsettled);

static TListingColumn DueUpToToday(const TReportRequest &request)
{
    const QDate today = ServerNow().date();
    // Whole keys are compared, as the ending alone does not tell: DocumentosVencidos3_Sit also
    // ends in _Sit but keeps the open start. On 10 May DocumentosVencidos1_Sit asks for 10 May to
    // 10 May, and DocumentosVencidos1 for what fell due up to 10 May.
    const bool onlyToday = request.key == "DocumentosVencidos1_Sit" || request.key == "DocumentosVencidos2_Sit";
    return DocCol::Due().Between(onlyToday ? today : QVariant(), today);
}

// The field is a parameter because the column is called TDOC for clients and DESCRICAO for
// suppliers. The choice offered follows the owed types of the given table.
static TListingColumn OwedType(const QString &field, const QString &name, const QString &table)
{
    return Plain("Tipo Documento", field, name, 15)
        .Picking(Choices::DefaultTypes("CODIGO_TIPO IN " + OwedTypes(table)));
}

static TListing OverdueOfClients(const TReportRequest &request)
{
    using namespace SaleCol;
    // The due date is not in the source but a limit on its column. The debt is total less settled,
    // 70 for a total of 100 with 30 settled, before SignedSale puts the sign on. A request with
    // alert days opens without asking first.
    return {
        .title = "Documentos Vencidos de Clientes",
        .table = "DOC_CAB_CLI",
        .from = "DOC_CAB_CLI D WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_ESTADO IN " + Unsettled
                + " AND D.CODIGO_TIPO IN " + SaleTypes() + ByStatePlan("DOC_CAB_CLI"),
        .columns = {Plain("Tipo Documento", "TDOC", CompanyTypeName(), 15)
                        .Picking(Choices::CompanyTypes("CODIGO_TIPO IN " + SaleTypes())),
                    DocCol::Number("Núm.Doc."),
                    Registered(),
                    DocCol::Issued(),
                    DueUpToToday(request),
                    Client(),
                    Amounts("Valor ", "TOTDOC#", SignedSale("D.VALOR_TOTAL#")),
                    Amounts("Dívida ", "TOTDIV#", SignedSale("D.VALOR_TOTAL# - D.VALOR_LIQUIDADO#")),
                    Plain("Estado", "ESTDOC", StateName(), 15).Picking(Choices::States()),
                    TaxNumber(),
                    ClientAddress(),
                    DeliveryAddress(),
                    Contacts(),
                    Series(),
                    InvoicingAddress(),
                    LoadingAddress(),
                    DocCol::Project(),
                    SaleCol::ClientType(),
                    DocCol::Remarks(),
                    Reference(),
                    DocCol::Situation("D.DCC_SIT_ID"),
                    DocCol::Terms(),
                    Amounts("IVA ", "VALIVA#", SignedSale("D.VALOR_IVA#")),
                    Amounts("Retenção ", "VALRET#", SignedSale("D.RET#")),
                    Issuer(),
                    DocCol::Key()},
        .order = {"TDOC", "DATA_VENCIMENTO", "NUMERO"},
        .groups = 1,
        .shown = {"TDOC", "NUMERO", "DATA_EMISSAO", "DATA_VENCIMENTO", "CLIENTE_NOME", "TOTDOC1", "TOTDIV1", "ESTDOC"},
        .totals = {"TOTDOC1", "TOTDIV1", "VALIVA1", "VALRET1"},
        .askFirst = !request.alertDays};
}

static TListing OverdueOfSuppliers(const TReportRequest &request)
{
    using namespace PurchaseCol;
    // Other fields stand behind the same column names as in the clients' listing: the withholding
    // is VALOR_RET# here and RET# there, and the situation is read from DCF_SIT_ID instead of
    // DCC_SIT_ID.
    return {.title = "Documentos Vencidos de Fornecedores",
            .table = "DOC_CAB_FORN",
            .from = "DOC_CAB_FORN D WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_ESTADO IN " + Unsettled
                    + " AND D.CODIGO_TIPO IN " + PurchaseTypes() + ByStatePlan("DOC_CAB_FORN"),
            .columns = {OwedType("DESCRICAO", DefaultTypeName(), "DOC_CAB_FORN"), DocCol::Number(), Reference(),
                        DocCol::Issued(), DueUpToToday(request), Supplier(),
                        Amounts("Val.Doc.", "TOTDOC#", SignedPurchase("D.VALOR_TOTAL#")),
                        Amounts("Val.Div.", "TOTDIV#", SignedPurchase("D.VALOR_TOTAL# - D.VALOR_LIQUIDADO#")),
                        TaxNumber(), DocCol::Project(), PurchaseCol::SupplierType(), DocCol::Situation("D.DCF_SIT_ID"),
                        DocCol::Terms(), Registered(), Amounts("Val.IVA ", "VALIVA#", SignedPurchase("D.VALOR_IVA#")),
                        Amounts("Val.Ret. ", "VALRET#", SignedPurchase("D.VALOR_RET#")), DocCol::Remarks(), Issuer(),
                        DocCol::Key()},
            .order = {"DESCRICAO", "DATA_VENCIMENTO", "NUMERO"},
            .groups = 1,
            .shown = {"DESCRICAO", "NUMERO", "NOSSA_REFERENCIA", "DATA_EMISSAO", "DATA_VENCIMENTO", "NOME", "TOTDOC1",
                      "TOTDIV1"},
            .totals = {"TOTDOC1", "TOTDIV1", "VALIVA1", "VALRET1"},
            .askFirst = !request.alertDays};
}

static QString PendingOn(const QString &table, const QString &settledLater)
{
    // A document is listed if its total less what was settled by the day is not 0 once rounded:
    // 100 with 60 settled leaves 40 and stays, 100 with 100 settled goes. Its state is tested
    // against :ANULADO alone, since one that is settled now may have been open on that day. The +
    // 0 keeps the engine from using indexes on the date and the type.
    return PendingDocs(table, settledLater) + " WHERE D.DATA_EMISSAO + 0 <= :ATE AND D.CODIGO_TIPO + 0 IN "
           + OwedTypes(table) + " AND D.CODIGO_ESTADO <> :ANULADO AND "
           + RoundedMoney(QString("D.VALOR_TOTAL1 - ") + SettledThen) + " <> 0";
}

static TListingColumn StateThen()
{
    // Two texts are enough because PendingOn has already dropped what was fully settled. TRIM
    // takes off the blanks with which the engine may fill the shorter text up to the length of the
    // longer. The texts have to match the state names offered by the choice, or picking one would
    // find nothing.
    return Plain("Estado", "ESTDOC",
                 "TRIM(IIF(" + RoundedMoney(SettledThen) + " = 0, 'Em Aberto', 'Parcial. liquidado'))", 15)
        .Picking(Choices::States("CODIGO_ESTADO IN " + Unsettled));
}

static TListing PendingOfClients(const TReportRequest &request)
{
    using namespace SaleCol;
    // :ATE goes into the source as text, and its value has to come with the period parameters. The
    // amounts are in currency 1 alone, because PendingOn weighs VALOR_TOTAL1 against SettledThen.
    return {.title = "Documentos Pendentes de Clientes",
            .subTitle = request.periodText + " (sem os lançamentos em conta; com os documentos sem ficha de cliente)",
            .table = "PENDENTES_CLI",
            .from = PendingOn("DOC_CAB_CLI", ReceivedAfter(":ATE")),
            .params = request.PeriodParams(),
            .columns = {OwedType("TDOC", CompanyTypeName(), "DOC_CAB_CLI"),
                        DocCol::Number(),
                        Registered(),
                        DocCol::Issued(),
                        DocCol::Due(),
                        TaxNumber(),
                        Client(),
                        Amount("Valor", "TOTDOC1", SignedSale("D.VALOR_TOTAL1")),
                        Amount("Dívida", "TOTDIV1", SignedSale(QString("D.VALOR_TOTAL1 - ") + SettledThen)),
                        StateThen(),
                        Series(),
                        DocCol::Project(),
                        SaleCol::ClientType(),
                        DocCol::Remarks(),
                        Reference(),
                        DocCol::Situation("D.DCC_SIT_ID"),
                        DocCol::Terms(),
                        AllAddresses(),
                        Amount("IVA", "VALIVA1", SignedSale("D.VALOR_IVA1")),
                        Amount("Retenção", "VALRET1", SignedSale("D.RET1")),
                        Issuer()},
            .order = {"TDOC", "NUMERO", "DATA_VENCIMENTO"},
            .groups = 1,
            .shown = {"TDOC", "NUMERO", "DATA_EMISSAO", "DATA_VENCIMENTO", "CLIENTE_NIF", "CLIENTE_NOME", "TOTDOC1",
                      "TOTDIV1", "ESTDOC"},
            .totals = {"TOTDOC1", "TOTDIV1", "VALIVA1", "VALRET1"}};
}

static TListing PendingOfSuppliers(const TReportRequest &request)
{
    using namespace PurchaseCol;
    // The settlement expression has to suit the table passed beside it; PendingOn joins the two
    // without checking that they belong together.
    return {.title = "Documentos Pendentes de Fornecedores",
            .subTitle = request.periodText,
            .table = "PENDENTES_FORN",
            .from = PendingOn("DOC_CAB_FORN", PurchasesSettledAfter(":ATE")),
            .params = request.PeriodParams(),
            .columns = {OwedType("DESCRICAO", DefaultTypeName(), "DOC_CAB_FORN"), DocCol::Number(), Reference(),
                        DocCol::Issued(), DocCol::Due(), Supplier(),
                        Amount("Valor", "TOTDOC1", SignedPurchase("D.VALOR_TOTAL1")),
                        Amount("Dívida", "TOTDIV1", SignedPurchase(QString("D.VALOR_TOTAL1 - ") + SettledThen)),
                        DocCol::Project(), Registered(), TaxNumber(), PurchaseCol::SupplierType(), StateThen(),
                        DocCol::Situation("D.DCF_SIT_ID"), DocCol::Terms(),
                        Amount("IVA", "VALIVA1", SignedPurchase("D.VALOR_IVA1")),
                        Amount("Retenção", "VALRET1", SignedPurchase("D.VALOR_RET1")), DocCol::Remarks(), Issuer()},
            .order = {"DESCRICAO", "NUMERO", "DATA_VENCIMENTO"},
            .groups = 1,
            .shown = {"DESCRICAO", "NUMERO", "NOSSA_REFERENCIA", "DATA_EMISSAO", "DATA_VENCIMENTO", "CONTRIBUINTE",
                      "NOME", "TOTDOC1", "TOTDIV1", "ESTDOC"},
            .totals = {"TOTDOC1", "TOTDIV1", "VALIVA1", "VALRET1"}};
}

TReportEntries DebtListings()
{
    // Several keys share one builder. DueUpToToday compares keys by their full spelling, so a key
    // renamed here must be renamed there too, or it would silently get the open start.
    return {{{"DocumentosVencidos1", "DocumentosVencidos1_Sit", "DocumentosVencidos3_Sit"}, OverdueOfClients},
            {{"DocumentosVencidos2", "DocumentosVencidos2_Sit", "DocumentosVencidos4_Sit"}, OverdueOfSuppliers},
            {{"DocumentosPendentes1", "DocumentosPendentes1_Sit"}, PendingOfClients, AskDate("Em:")},
            {{"DocumentosPendentes2", "DocumentosPendentes2_Sit"}, PendingOfSuppliers, AskDate("Em:")}};
}

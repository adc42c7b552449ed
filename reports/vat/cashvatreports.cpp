/*
 * Lists the two sides of rectifying cash VAT: the rectifications that were issued, and the
 * documents that still need one. The second list has a button that issues the rectification for
 * the current row and then reads the list again. Both find the link between the two documents in
 * DOC_ASS of the rectification's lines. CashVatReports hands the listings out under their keys.
 */
#include "reports/vat/vatreports.h"

#include "documents/rectification.h"
#include "frame/company/doctypes.h"
#include "receivables/receipt/receiptcommands.h"
#include "reports/documents/moneylistings.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"
#include "reports/vat/vatrows.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"

using namespace ClientType;

// The first line about each rectified document has its open amount as subtotal, and the VAT that fell due in RET.
static TListing MapaRetificacoesRIC(const TReportRequest &)
{
    // The conditions on the line stand in the join, not in WHERE, so a rectification without such
    // a line still shows, with the rectified document empty. SUB_TOTAL1 > 0 picks the line that
    // carries the amounts. The VAT is 0 for a cancelled rectification and turns negative for a
    // credit note: a RET of 23 reads as -23. EMPRESA and ANULADO are used in the SQL but are not
    // among the params set here. The date is preset to the current month by the server's clock.
    return {
        .title = "Retificações de RIC",
        .table = "RETIFICACOES",
        .from =
            "DOC_CAB_CLI D LEFT JOIN DOC_DUMP_CLI L"
            "  ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND L.SUB_TOTAL1 > 0 AND L.DOC_ASS + 0 > 0"
            " LEFT JOIN DOC_CAB_CLI A ON A.CODIGO_DOCUMENTO = L.DOC_ASS"
            " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO = :RETIFICACAO",
        .params = {{"RETIFICACAO", CashVATRectification}},
        .columns =
            {Col::Plain("Tipo Documento", "TIPREC", DefaultTypeName(), 15),
             DocCol::Number(),
             DocCol::Issued("Dt.emissão").Within(MonthOf(ServerNow().date())),
             Col::Plain("Referência", "DESCPAG", "D.CHEQUENUMERO", 15),
             Col::Plain("Tipo doc.ass.", "TIPDOCREF", DefaultTypeName("A.CODIGO_TIPO"), 10)
                 .Picking(Choices::DefaultTypes("CODIGO_TIPO IN " + SQLList(ClientType::Owed))),
             Col::DocNumber("Núm.doc.ass.", "NUMDOCREF", "A.NUMERO"),
             Col::Plain("Dt.doc.ass.", "DTDOCREF", "A.DATA_EMISSAO", 10),
             Col::Amount(
                 "IVA doc.ass.", "VALDOCREFPAG",
                 QString("IIF(D.CODIGO_ESTADO = :ANULADO, 0, IIF(A.CODIGO_TIPO = %1, -L.RET, L.RET))").arg(CreditNote)),
             Col::Plain("Estado", "DESCEST", StateName(), 9)
                 .Picking(Choices::States("CODIGO_ESTADO IN " + SQLList({DocState::Settled, DocState::Cancelled}))),
             Col::Plain("Núm.cli.", "NUMCLI", OfClient("NUMERO"), 6),
             Col::Plain("Cliente", "NOME", "D.CLIENTE_NOME", 25).Stretched(),
             Col::Plain("NIF", "CONTRIBUINTE", "D.CLIENTE_NIF", 15),
             SaleCol::ClientAddress(),
             SaleCol::DeliveryAddress(),
             SaleCol::InvoicingAddress(),
             Col::Plain("Dt.anulação", "DCC_DATA_ANUL", "D.DCC_DATA_ANUL", 14),
             Col::Plain("Utilizador anulação", "USER_ANUL", UserName("D.DCC_USER_ANUL"), 20).Picking(Choices::Users()),
             SaleCol::Series(),
             DocCol::Remarks(),
             SaleCol::ClientType(),
             SaleCol::Issuer(),
             Col::Hidden("CODIGO_DOCUMENTO", "D.CODIGO_DOCUMENTO"),
             Col::Hidden("CODIGO_ESTADO", "D.CODIGO_ESTADO")},
        .order = {"DATA_EMISSAO", "TIPREC", "NUMERO", "DTDOCREF", "NUMDOCREF"},
        .shown = {"TIPREC", "NUMERO", "DATA_EMISSAO", "DESCEST", "CONTRIBUINTE", "NOME", "VALDOCREFPAG", "TIPDOCREF",
                  "NUMDOCREF", "DTDOCREF"},
        .totals = {"VALDOCREFPAG"},
        .askFirst = true,
        // A document without a client card has no account from which to reach its rectification.
        .equip = AddReceiptButtons};
}

static void AddRectifyButton(TGrlEdicao &list)
{
    // Gives 0 when the query is closed or has no rows, so the button can ask at any time without
    // touching a row that is not there.
    const auto current = [&list](const char *field) {
        return !list.QueryEdicao->Active() || list.QueryEdicao->IsEmpty() ? 0 : list.QueryEdicao->Value(field).toInt();
    };
    list.SetAuxButton({.caption = "Retificar",
                       .onClick =
                           [&list, current] {
                               // Both codes come from hidden columns of MapaRICaRetificar, which
                               // must stay in that list. They are read before the list is.
                               IssueRICRectification(current("CODIGO_CLIENTE"), &list, current("CODIGO_DOCUMENTO"));
                               // A document that now has its rectification no longer meets the
                               // query, so the list must be read again to drop it.
                               list.btRelerClick();
                           },
                       .hint = "Emitir Retificação de RIC"});
    // Without a document the button is off, as there would be nothing to rectify. The connection
    // has the list as its context and ends with it, which matters because the lambda holds a
    // reference to it.
    const auto follow = [&list, current] { list.btReDef1->setEnabled(current("CODIGO_DOCUMENTO") > 0); };
    QObject::connect(list.QueryEdicao, &TDataSet::CurrentChanged, &list, follow);
    // Sets the state for the row that is current already; the signal tells just of later changes.
    // It must come after SetAuxButton has set up the button.
    follow();
}

static TListing MapaRICaRetificar(const TReportRequest &)
{
    // Read once, so that the date in the subtitle and the limit in the query cannot fall on
    // different days around midnight.
    const QDate today = ServerNow().date();
    const QString open = SQLList(DocState::Unsettled);
    // A document is listed while it is unsettled, belongs to a cash VAT series, was issued before
    // the limit (not on it) and has no valid rectification. A cancelled rectification does not
    // count, so its document comes back. The + 0 changes no value; it keeps Firebird from using an
    // index on that side, so that the search can start from DOC_ASS. What is still owed is the
    // total less what was settled: 123 less 23 leaves 100. Name and tax number come from the
    // client's card, or from the document where the card gives none.
    return {
        .title = "Documentos de RIC a retificar",
        .subTitle = "em " + DateText(today),
        .table = "DOC_CAB_CLI",
        .from = "DOC_CAB_CLI D WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN " + SQLList(ClientType::Owed)
                + " AND D.CODIGO_ESTADO IN " + open + " AND D.CODIGO_SUBTIPO IN " + SQLList(SeriesKind::OfCashVAT)
                + " AND D.DATA_EMISSAO < :LIMITE AND NOT EXISTS(SELECT 1 FROM DOC_DUMP_CLI L"
                + "  JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO + 0"
                + "  WHERE L.DOC_ASS = D.CODIGO_DOCUMENTO AND R.CODIGO_TIPO + 0 = :RETIFICACAO"
                + "  AND R.CODIGO_ESTADO <> :ANULADO)" + ByStatePlan("DOC_CAB_CLI"),
        .params = {{"LIMITE", RectifiedBefore(today)}, {"RETIFICACAO", CashVATRectification}},
        .columns =
            {Col::Plain("Tipo documento", "TIPODOC", DefaultTypeName(), 15), DocCol::Number(),
             DocCol::Issued("Dt.emissão"), DocCol::Due("Dt.vencim."),
             Col::Amount("Total docum.", "VALOR_TOTAL1", SignedSale("D.VALOR_TOTAL1")),
             Col::Amount("Por liquidar", "VAL_POR_LIQ", SignedSale("D.VALOR_TOTAL1 - D.VALOR_LIQUIDADO1")),
             Col::Plain("Estado", "DESCEST", StateName(), 15).Picking(Choices::States("CODIGO_ESTADO IN " + open)),
             DocCol::Situation("D.DCC_SIT_ID"), SaleCol::Imported(),
             Col::Plain("Núm.cli.", "NUMCLI", OfClient("NUMERO"), 6),
             Col::Plain("Cliente", "NOME", "COALESCE(" + OfClient("NOME") + ", D.CLIENTE_NOME)", 25).Stretched(),
             Col::Plain("NIF", "CONTRIBUINTE", "COALESCE(" + OfClient("CONTRIBUINTE") + ", D.CLIENTE_NIF)", 15),
             Col::Plain("Morada", "MORADA", OfClient("MORADA"), 25),
             Col::Plain("Localidade", "LOCALIDADE", OfClient("LOCALIDADE"), 25),
             Col::Plain("Código postal", "CODIGO_POSTAL", OfClient("CODIGO_POSTAL"), 25), DocCol::Remarks(),
             Col::Hidden("CODIGO_CLIENTE", "D.CODIGO_CLIENTE"), Col::Hidden("CODIGO_DOCUMENTO", "D.CODIGO_DOCUMENTO")},
        .order = {"DATA_VENCIMENTO"},
        .shown = {"TIPODOC", "NUMERO", "DATA_EMISSAO", "DATA_VENCIMENTO", "VALOR_TOTAL1", "VAL_POR_LIQ", "DESCEST",
                  "CONTRIBUINTE", "NOME"},
        .totals = {"VALOR_TOTAL1", "VAL_POR_LIQ"},
        .equip = AddRectifyButton};
}

TReportEntries CashVatReports()
{
    return {{{"RetificacoesdeRIC1"}, MapaRetificacoesRIC}, {{"FaturasdeRICaRetificar1"}, MapaRICaRetificar}};
}

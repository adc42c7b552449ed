/*
 * Lists receipts and payments together with the documents they settled, a row for each pair, so
 * the fields of a receipt or payment repeat when it settled several. The listing of receipts also
 * gets two buttons, through equip, to show and to cancel the current receipt. They find the
 * receipt and its state in two hidden columns, which must therefore stay in the listing. After a
 * cancellation the list is read anew and the cursor goes back to the receipt.
 */
#include "reports/documents/moneylistings.h"

#include "frame/company/doctypes.h"
#include "receivables/cancelreason.h"
#include "receivables/receipt/cancelreceipt.h"
#include "receivables/receipt/receiptcommands.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"

using namespace Col;

// D is the receipt or the payment, A the document that it settled. The amount has the sign of A.
static TListingColumn Paid(const QString &amount)
{
    // A cancelled receipt or payment keeps its row but adds nothing to the total: 50 that was
    // cancelled counts as 0.
    return Amount("Valor pago", "ValDocRefPag", "IIF(D.CODIGO_ESTADO = :ANULADO, 0, " + amount + ")");
}

static TListingColumn SettledType(const QString &caption, const QString &table)
{
    return Plain(caption, "TipDocRef", DefaultTypeName("A.CODIGO_TIPO"), 10)
        .Picking(Choices::DefaultTypes("CODIGO_TIPO IN " + OwedTypes(table)));
}

static int CurrentReceipt(const TGrlEdicao &list)
{
    const TListRows &rows = *list.QueryEdicao;
    // 0 stands for no receipt, whether the rows are closed or there are none. Active is asked
    // first, so a closed set is not asked for its contents.
    return rows.Active() && !rows.IsEmpty() ? rows.Value("CODIGO_DOCUMENTO").toInt() : 0;
}

static void CancelCurrentReceipt(TGrlEdicao &list)
{
    // Kept before the dialog and the rereading, after which another row may be current.
    const int receipt = CurrentReceipt(list);
    TCancelAsk ask(&list);
    ask.Succeeded(CancelReceipt(receipt, ask));
    // Also after a refusal: another workstation may have been quicker.
    list.btRelerClick();
    // Rows are found by receipt, so for one that settled several documents the cursor may land on
    // another of its rows.
    list.QueryEdicao->Locate({"CODIGO_DOCUMENTO"}, {receipt});
}

void AddReceiptButtons(TGrlEdicao &list)
{
    // The handlers hold the list by reference and read the current receipt at the click, not when
    // the button is made. The list must outlive them.
    list.SetAuxButton({.index = 1,
                       .caption = "&Ver",
                       .onClick = [&list] { ShowReceipt(CurrentReceipt(list), &list); },
                       .hint = "Ver / emitir"});
    list.SetAuxButton({.index = 2, .caption = "Anular", .onClick = [&list] { CancelCurrentReceipt(list); }});
    // The right to cancel is asked once, when the buttons are added; a later change does not reach
    // a list that is already open.
    const auto light = [&list, mayCancel = MayCancelReceipts()] {
        const bool hasRow = CurrentReceipt(list) > 0;
        list.btReDef1->setEnabled(hasRow);
        // The state is read last, so Value is not called when there is no row. An already
        // cancelled receipt cannot be cancelled again from here.
        list.btReDef2->setEnabled(hasRow && mayCancel
                                  && list.QueryEdicao->Value("CODIGO_ESTADO").toInt() != DocState::Cancelled);
    };
    // Moving to another row and rereading the list are separate signals, and either can change
    // what the buttons may do. With the button as context, the connections end when it is
    // destroyed.
    QObject::connect(list.QueryEdicao, &TDataSet::CurrentChanged, list.btReDef1, light);
    QObject::connect(list.QueryEdicao, &TDataSet::ResetDone, list.btReDef1, light);
}

static TListing Receipts(const TReportRequest &)
{
    using namespace SaleCol;
    const QString types = SQLList(ClientType::Receipts);
    // The tests on L stand in the join, not in WHERE, so a receipt without a line that settles
    // something still gets its row, with the fields of A empty. A receipt that settled 30 and 20
    // gives two rows, and the total adds them up. The sign comes from A, since it depends on the
    // type of the settled document and not on the receipt.
    return {.title = "Recibos / Compensações",
            .table = "CABREC_CLI",
            .from =
                "DOC_CAB_CLI D"
                " LEFT JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND L.SUB_TOTAL1 > 0"
                " AND L.DOC_ASS + 0 > 0"
                " LEFT JOIN DOC_CAB_CLI A ON A.CODIGO_DOCUMENTO = L.DOC_ASS"
                " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN "
                + types,
            .columns =
                {Plain("Tipo recibo", "TipRec", DefaultTypeName(), 12)
                     .Picking(Choices::DefaultTypes("CODIGO_TIPO IN " + types)),
                 DocCol::Number(),
                 DocCol::Issued("Dt.emissão").Within(MonthOf(ServerNow().date())),
                 DocCol::PaymentMode("Modo pagam.", "ModPag", 10),
                 Plain("Banco", "BancoPag", "D.CHEQUEBANCO", 15),
                 Plain("Descrição pagam.", "DescPag", "D.CHEQUENUMERO", 15),
                 SettledType("Tipo doc.ass.", "DOC_CAB_CLI"),
                 DocNumber("Núm.doc.ass.", "NUMDOCREF", "A.NUMERO"),
                 Plain("Dt.doc.ass.", "DTDOCREF", "A.DATA_EMISSAO", 10),
                 Paid(SignedSale("L.SUB_TOTAL1", "A")),
                 Plain("Estado", "DescEst", StateName(), 9)
                     .Picking(Choices::States("CODIGO_ESTADO IN " + SQLList({DocState::Settled, DocState::Cancelled}))),
                 Plain("Núm.cli.", "NUMCLI", OfClient("NUMERO"), 6),
                 Client(25),
                 TaxNumber(),
                 ClientAddress(),
                 DeliveryAddress(),
                 InvoicingAddress(),
                 Plain("Dt.anulação", "DCC_DATA_ANUL", "D.DCC_DATA_ANUL", 14),
                 Plain("Utilizador anulação", "USER_ANUL", UserName("D.DCC_USER_ANUL"), 20).Picking(Choices::Users()),
                 Series(),
                 Plain("Vendedor doc.ass.", "VendNome",
                       ValueIn("VENDEDORES", "DESCRICAO", "CODIGO_VENDEDOR", "A.CODIGO_VENDEDOR"), 25)
                     .Picking(Choices::Salesmen()),
                 SaleCol::ClientType(),
                 Issuer(),
                 Hidden("CODIGO_DOCUMENTO", "D.CODIGO_DOCUMENTO"),
                 Hidden("CODIGO_ESTADO", "D.CODIGO_ESTADO")},
            .order = {"DATA_EMISSAO", "TipRec", "NUMERO", "NUMDOCREF"},
            .shown = {"TipRec", "NUMERO", "DATA_EMISSAO", "DescEst", "CLIENTE_NIF", "CLIENTE_NOME", "ValDocRefPag",
                      "ModPag", "TipDocRef", "NUMDOCREF", "DTDOCREF"},
            .totals = {"ValDocRefPag"},
            .askFirst = true,
            .equip = AddReceiptButtons};
}

static TListing Payments(const TReportRequest &)
{
    using namespace PurchaseCol;
    const QString states = "CODIGO_ESTADO IN " + SQLList({DocState::Open, DocState::Closed, DocState::Cancelled});
    // With DOC_REF -12 and two rows in the group, for 501 and 502, the payment gives two rows,
    // each with its RA_VALOR_LIQUIDADO1. With DOC_REF 501 no group is found, and COALESCE falls
    // back to 501 and to the payment's own total. Group numbers must stay negative so as not to
    // meet those of documents. The two texts of TipRec have to equal the words of the choice;
    // without a settled document the test on :NOTA fails and 'Pagamento' is shown.
    return {.title = "Pagamentos",
            .table = "CABPAG_FORN",
            // A payment names its one document, or with a negative number the group of its documents.
            .from =
                "DOC_CAB_FORN D"
                " LEFT JOIN RECIBOS_AGRUP_FORN G ON G.RA_CODIGO_DOCUMENTO = D.DOC_REF"
                " AND G.RA_ID_EMPRESA = D.ID_EMPRESA"
                " LEFT JOIN DOC_CAB_FORN A ON A.CODIGO_DOCUMENTO = COALESCE(G.RA_DOC_ASS, D.DOC_REF)"
                " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO = :PAGAMENTO",
            .params = {{"PAGAMENTO", SupplierType::Payment}, {"NOTA", SupplierType::CreditNote}},
            .columns = {Plain("Tipo pagam.", "TipRec", "IIF(A.CODIGO_TIPO = :NOTA, 'Pagam. NC', 'Pagamento')", 10)
                            .Picking(Choices::Words({"Pagam. NC", "Pagamento"})),
                        DocCol::Number(),
                        DocCol::Issued().Within(MonthOf(ServerNow().date())),
                        DocCol::PaymentMode("Modo Pagam.", "ModPag", 15),
                        PaymentDetails(),
                        SettledType("Tipo Doc.Ass.", "DOC_CAB_FORN"),
                        DocNumber("Núm.Doc.Ass.", "NUMDOCREF", "A.NUMERO"),
                        Plain("Ref.Doc.Ass.", "NOSSA_REFERENCIA",
                              "COALESCE(NULLIF(D.NOSSA_REFERENCIA, ''), A.NOSSA_REFERENCIA)", 15),
                        Plain("Dt.Doc.Ass.", "DTDOCREF", "A.DATA_EMISSAO", 10),
                        Paid(SignedPurchase("COALESCE(G.RA_VALOR_LIQUIDADO1, D.VALOR_TOTAL1)", "A")),
                        Plain("Estado", "DescEst", StateName(), 10).Picking(Choices::States(states)),
                        Plain("Núm.Forn.", "NUMFORN", OfSupplier("NUMERO"), 6),
                        Supplier(25),
                        TaxNumber(),
                        Plain("Morada", "MORADA", OfSupplier("MORADA"), 25),
                        Plain("Localidade", "LOCALIDADE", OfSupplier("LOCALIDADE"), 25),
                        Plain("Código Postal", "CODIGO_POSTAL", OfSupplier("CODIGO_POSTAL"), 25),
                        PurchaseCol::SupplierType(),
                        Registered(),
                        Issuer()},
            .order = {"DATA_EMISSAO", "TipRec", "NUMERO", "NUMDOCREF"},
            .shown = {"TipRec", "NUMERO", "DATA_EMISSAO", "DescEst", "CONTRIBUINTE", "NOME", "ValDocRefPag", "ModPag",
                      "TipDocRef", "NUMDOCREF", "NOSSA_REFERENCIA", "DTDOCREF"},
            .totals = {"ValDocRefPag"},
            .askFirst = true};
}

TReportEntries MoneyListings()
{
    return {{{"Recibos1"}, Receipts}, {{"Pagamentos1"}, Payments}};
}

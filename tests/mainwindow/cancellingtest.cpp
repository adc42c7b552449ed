/*
 * Checks what the documents' list allows for a document in a given state: cancelling it, going to
 * its receipts, or closing it by hand. The first two tests issue and settle documents, select a
 * kind in the document bar and then press the page's buttons, with the answers to the windows laid
 * ready beforehand. The last one needs no form and asks RefuseStateChange about each kind.
 */
#include "mainwindow/docbar.h"
#include "mainwindow/docpage.h"
#include "mainwindow/docstate.h"
#include "mainwindow/linking.h"
#include "mainwindow/mainform.h"
#include "receivables/account/clientesccdlg.h"
#include "receivables/cancel.h"
#include "tests/receivables/receivables.h"

#include <QLineEdit>
#include <QMenu>
#include <QTest>

using CancellingTest = ReceivablesTest;

TEST_F(CancellingTest, TheListOpensTheAccountAndCancelsAGuideThatWasCommunicated)
{
    const int guide = Issue(ClientType::DeliveryGuide, bakery, {{hammer, 4}});
    // Written straight into the table, so that the guide reaches this state without being
    // communicated.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", guide}}, {{"EST_ENV_DIR", 0}, {"CODIGO_ESTADO", DocState::Closed}});
    LinkSubsystems();
    TMainForm form;
    form.ShowForUser();
    // Group and type are both compared, as a type number has its meaning only within its group.
    form.findChild<TDocBar *>()->Select(&*std::ranges::find_if(DocKinds(), [](const TDocKind &kind) {
        return kind.group == TDocGroup::Clients && kind.docType == ClientType::DeliveryGuide;
    }));
    TDocPage &page = *form.findChild<TDocPage *>();

    answers.Expect("Conta Corrente do Cliente: Padaria Central", "Fechar");
    form.findChild<QAction *>("Contacorrente1")->trigger();

    // Types the reason and ends it with Return, which confirms the window.
    answers.Expect("Guia de Remessa Nº 2601000001",
                   [](QWidget *box) { QTest::keyClicks(box->findChild<QLineEdit *>(), "Engano\r"); });
    page.BTAnular->click();
    EXPECT_EQ(page.SelectedDoc().state, DocState::Cancelled);
    EXPECT_FALSE(page.BTAnular->isEnabled());
    // The four hammers of the guide are back in stock.
    EXPECT_EQ(Stock(hammer), 100);
}

TEST_F(CancellingTest, APaidInvoiceLeadsToItsReceipts)
{
    // Takes receipts 1 and 2: first 5 of the amount, then the rest.
    const int paidInTwo = Issue(ClientType::Invoice, bakery, {{hammer}});
    Settle({{paidInTwo, 5}});
    Settle({{paidInTwo}});
    // Takes receipts 3 and 4, of which the third is cancelled. One valid receipt remains, so the
    // button opens 2601/000004 directly.
    const int paid = Issue(ClientType::Invoice, bakery, {{hammer}});
    Cancel(Settle({{paid}}));
    Settle({{paid}});
    const int cancelled = Issue(ClientType::Invoice, bakery, {{hammer}});
    ASSERT_FALSE(PostCancellation(cancelled, TSentTransports::Refused, "Engano"));
    TMainForm form;
    form.ShowForUser();
    form.findChild<TDocBar *>()->Select(&DocKinds().front());
    TDocPage &page = *form.findChild<TDocPage *>();

    // The signal alone makes the popup set its entries, without a menu on the screen.
    Q_EMIT form.findChild<QMenu *>("PopupMenu1")->aboutToShow();
    EXPECT_FALSE(page.BTRecibo->isEnabled() || form.findChild<QAction *>("Recibo1")->isEnabled());
    page.Refresh(paid);
    answers.Expect("2601/000004", "Fechar");
    page.BTRecibo->click();
    // With two valid receipts there is no single one to open, so the client's account is shown
    // with both, the later one in the first row.
    page.Refresh(paidInTwo);
    answers.Expect("Conta Corrente", [](QWidget *shown) {
        auto &account = *static_cast<TClientesCCDlg *>(shown);
        EXPECT_EQ(account.DBGridAss->model()->rowCount(), 2);
        EXPECT_EQ(account.DBGridAss->model()->index(0, 3).data(), "2601/000002");
        account.close();
    });
    page.BTRecibo->click();
}

// The codes of suppliers' documents are not those of clients'.
TEST_F(CancellingTest, OnlyWhatNobodyPaysIsClosedByHand)
{
    // Collects the types of a group for which an open document meets no objection, that is, an
    // empty answer. They are sorted, so the order of DocKinds() does not matter, but the expected
    // list has to be in ascending order.
    const auto closable = [](TDocGroup group) {
        QList<int> types;
        for (const TDocKind &kind : DocKinds()) {
            if (kind.group == group && RefuseStateChange(kind, {.state = DocState::Open}).isEmpty())
                types << kind.docType;
        }
        std::ranges::sort(types);
        return types;
    };
    using namespace SupplierType;
    EXPECT_EQ(closable(TDocGroup::Suppliers), QList<int>({DeliveryGuide, ReturnNote, InternalIn, InternalOut,
                                                          ClientType::SupplierOrder, ConsignmentGuide}));
}

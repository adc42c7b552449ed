#include "receivables/receipt/docpagdlg.h"
#include "receivables/receipt/receiptcommands.h"
#include "tests/receivables/receivables.h"
#include "tests/support/eventually.h"
#include "tests/support/picture.h"
#include "tests/support/typing.h"

#include <QTest>

using namespace ClientType;

namespace {

class ReceiptWindow : public ReceivablesTest
{
protected:
    static constexpr int Cash = 1, Cheque = 2;

    // Of 123.00.
    int Sell(int paymentMode = Cash, bool settleAtIssue = false)
    {
        TSale sale = Draft(Invoice, garage, {{repair, 1, 100}});
        sale.doc.paymentMode = paymentMode;
        if (paymentMode == Cheque)
            sale.doc.cheque = {"Banco do Minho", "4471", {2026, 3, 20}};
        sale.settleAtIssue = settleAtIssue;
        return Issue(sale);
    }
    // As the keyboard does: each key goes to whatever has the focus by then.
    static void Type(QWidget &window, const QString &keys)
    {
        for (const QChar key : keys) {
            if (key == '\n')
                QTest::keyClick(window.focusWidget(), Qt::Key_Return);
            else
                QTest::keyClick(window.focusWidget(), key.toLatin1());
        }
    }
    static void Click(TDocPagDlg &window, int row, Qt::KeyboardModifiers held = {})
    {
        const TSettledGrid *grid = window.DBGridDump;
        QTest::mouseClick(grid->viewport(), Qt::LeftButton, held,
                          grid->visualRect(grid->model()->index(row, 1)).center());
    }
    static QString Amounts(const TDocPagDlg &window)
    {
        QStringList amounts;
        for (int row = 0; row < window.DBGridDump->model()->rowCount(); ++row)
            amounts
                << window.DBGridDump->model()->index(row, TSettledModel::Amount).data().toString().section(',', 0, 0);
        return amounts.join(' ') + " = " + window.lbTotDocPag->text().section(',', 0, 0);
    }
};

}  // namespace

TEST_F(ReceiptWindow, AmountsAreTypedDownTheListAndTheUsersPaymentStays)
{
    const std::array invoices{Sell(), Sell(Cheque), Sell()};
    TDocPagDlg window(NewReceipt({.client = garage}, ask).value(), nullptr);
    window.show();
    ASSERT_EVENTUALLY(window.DBGridDump->hasFocus());
    EXPECT_FALSE(window.lstBancos->isEnabled());

    Type(window, "0\n");
    EXPECT_EQ(window.lstBancos->currentText() + window.DescrPag->text(), "Banco do Minho4471");
    answers.Expect("Fatura 2601/000002 só tem 123,00");
    Type(window, "500\n");
    EXPECT_EQ(window.DBGridDump->currentIndex().row(), 1);
    window.activateWindow();
    ASSERT_EVENTUALLY(window.DBGridDump->hasFocus());
    Type(window, "\n40.5\n");
    EXPECT_EQ(Amounts(window), "0 123 40 = 163");
    EXPECT_TRUE(window.lstModPag->hasFocus());
    Type(window, "\n4472");
    SavePicture(&window, "recibo");

    // The last amount is still being typed.
    Click(window, 0);
    Type(window, "3");
    answers.Expect("Liquidar os documentos da lista", "Sim");
    window.btGuardar->click();
    EXPECT_FALSE(window.isVisible());
    const TClientDoc receipt = Stored(window.ReceiptCode());
    EXPECT_EQ(receipt.totals.total.first, 166.5);
    EXPECT_EQ(receipt.paymentMode, Cheque);
    EXPECT_EQ(receipt.cheque, (TCheque{"Banco do Minho", "4472", {2026, 3, 20}}));
    EXPECT_EQ(Stored(invoices[1]).state, DocState::Settled);
}

TEST_F(ReceiptWindow, AnAmountBehindARefusedScanReplacesTheOldOne)
{
    Sell();
    TDocPagDlg window(NewReceipt({.client = garage}, ask).value(), nullptr);
    window.show();
    ASSERT_EVENTUALLY(window.DBGridDump->hasFocus());
    answers.Expect("\"5601234567892\" foi lido, e não foi lançado.");
    ScanInto(&window, "5601234567892");
    EXPECT_EQ(Amounts(window), "123 = 123");
    TypeAtPace(&window, "45\n", 90, 60);
    EXPECT_EQ(Amounts(window), "45 = 45");
}

TEST_F(ReceiptWindow, TheRestIsExcludedAndAnotherWorkstationsReceiptIsTakenIn)
{
    const std::array invoices{Sell(), Sell(), Sell(), Sell()};
    TDocPagDlg window(NewReceipt({.client = garage}, ask).value(), nullptr);
    window.show();
    ASSERT_EVENTUALLY(window.DBGridDump->hasFocus());
    Click(window, 1);
    Click(window, 2, Qt::ControlModifier);
    Type(window, "\n ");
    window.btExcluir->click();
    EXPECT_EQ(Amounts(window), "0 123 123 123 = 369");

    Settle({{invoices[1]}, {invoices[2], 23}});
    answers.Expect("Liquidar os documentos da lista", "Sim");
    answers.Expect("Fatura 2601/000002 foi entretanto liquidado");
    window.btGuardar->click();
    EXPECT_TRUE(window.isVisible());
    EXPECT_EQ(Amounts(window), "0 100 123 = 223");

    Click(window, 0);
    window.btExcluir->click();
    EXPECT_EQ(Amounts(window), "0 0 0 = 0");
    EXPECT_FALSE(window.btEmis->isEnabled());
    answers.Expect("Sair sem guardar", "Sim");
    window.btCancel->click();
    EXPECT_EQ(window.ReceiptCode(), 0);
}

TEST_F(ReceiptWindow, TabAndEnterBehindAnAmountLeaveTheOthersAlone)
{
    for (int i = 0; i < 3; ++i)
        Sell();
    TDocPagDlg window(NewReceipt({.client = garage}, ask).value(), nullptr);
    window.show();
    ASSERT_EVENTUALLY(window.DBGridDump->hasFocus());
    TypeInto(&window, "31\t\n");
    EXPECT_EQ(Amounts(window), "31 123 123 = 277");
    EXPECT_TRUE(window.DescrPag->hasFocus());
    QTest::keyClick(window.focusWidget(), Qt::Key_R, Qt::AltModifier);
    EXPECT_EQ(Amounts(window), "31 0 0 = 31");
}

TEST_F(ReceiptWindow, OnlyTheChosenInvoiceIsProposedAndAnExcessStopsTheSave)
{
    Issue(CreditNote, garage, {{repair, 1, 100}});
    const std::array invoices{Sell(), Sell()};
    answers.Expect("Recibo", [this](QWidget *shown) {
        auto &window = *static_cast<TDocPagDlg *>(shown);
        ASSERT_EVENTUALLY(window.DBGridDump->hasFocus());
        EXPECT_EQ(Amounts(window), "0 0 123 = 123");
        EXPECT_EQ(window.DBGridDump->currentIndex().row(), 2);
        Click(window, 0);
        Type(window, "-20\n");
        EXPECT_EQ(Amounts(window), "-20 0 123 = 103");
        Type(window, "300");
        answers.Expect("só tem 123,00");
        window.btGuardar->click();
        EXPECT_EQ(window.ReceiptCode(), 0);
        answers.Expect("Documentos: 3", "Sim");
        window.btGuardar->click();
    });
    EXPECT_EQ(Stored(IssueReceipt(garage, invoices[1], nullptr)).totals.total.first, 226);
}

TEST_F(ReceiptWindow, TheRegimeIsAskedAndARectificationTakesInYoungerDocuments)
{
    Sell();
    AdoptCashVAT();
    Sell();
    answers.Expect("regimes diferentes", "Cancelar");
    EXPECT_EQ(IssueReceipt(garage, 0, nullptr), 0);
    // Enter means the company's own.
    answers.Expect("regimes diferentes");
    answers.Expect("Recibo", [](QWidget *shown) {
        EXPECT_EQ(static_cast<TDocPagDlg *>(shown)->pSerie->lstSerie->currentText(), "I03-IVA de caixa");
        shown->close();
    });
    EXPECT_EQ(IssueReceipt(garage, 0, nullptr), 0);

    answers.Expect("Nenhum documento pendente para retificar");
    answers.Expect("Retificação de RIC", [](QWidget *shown) {
        auto &window = *static_cast<TDocPagDlg *>(shown);
        EXPECT_FALSE(window.btGuardar->isEnabled());
        window.DBGridDump->setFocus();
        TypeInto(&window, "\t\n");
        EXPECT_FALSE(window.btGuardar->isEnabled()) << "only who asks for it takes in what is not due";
        window.btExcluir->click();
        EXPECT_EQ(Amounts(window), "23 = 23");
        EXPECT_FALSE(window.btExcluir->isVisible());
        QTest::keyClicks(window.edObserv, "Fim do regime");
        SavePicture(shown, "retificacao-ric");
        window.btGuardar->click();
    });
    EXPECT_EQ(Stored(IssueRICRectification(garage, nullptr)).notes, "Fim do regime");
}

TEST_F(ReceiptWindow, InJanuaryAMissingCodeIsToldBeforeTheAmounts)
{
    Sell();
    SetServerClock([] { return QDateTime({2027, 1, 4}, {9, 0}); });
    answers.Expect("Ano (2027)");
    EXPECT_EQ(IssueReceipt(garage, 0, nullptr), 0);
}

TEST_F(ReceiptWindow, AnInvoiceIsSettledAtIssueAndAnAlteredReceiptIsNotPrinted)
{
    Links().issueReceipt = SettleAtIssue;
    const int invoice = Sell(Cheque, true), receipt = invoice + 1;
    EXPECT_EQ(Stored(invoice).state, DocState::Settled);
    EXPECT_EQ(Stored(receipt).cheque, Stored(invoice).cheque);

    for (const bool intact : {true, false}) {
        answers.Expect("2601/000001", [intact](QWidget *shown) {
            auto &window = *static_cast<TDocPagDlg *>(shown);
            SavePicture(shown, intact ? "recibo-emitido" : "recibo-alterado");
            Type(window, "5\t");
            EXPECT_EQ(Amounts(window), intact ? "123 = 123" : "123 = 12");
            EXPECT_EQ(window.btEmis->isVisible(), intact);
            intact ? window.btEmis->click() : window.btCancel->click();
        });
        if (intact)
            answers.Expect("Recibo nº 13 2601/000001", [](QWidget *preview) { preview->close(); });
        ShowReceipt(receipt, nullptr);
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", receipt}}, {{"VALOR_TOTAL1", 12}});
    }

    ExecSQL("UPDATE SERIES_VAL SET SRSV_ANO = 2025 WHERE SRSV_CODIGO_TIPO = 13");
    // In one message, and in no window of its own: a run of subscriptions collects what it is told.
    ask.Expect("não ficou liquidada");
    EXPECT_EQ(Stored(Sell(Cash, true)).state, DocState::Open);
    EXPECT_TRUE(ask.heard.last().contains("Nenhuma série ativa e com registo AT para emitir recibo."));
}

/*
 * Sells through the point of sale windows: the payment dialog before an issue, the touch and
 * keyboard windows that replace the sales form, and the import of invoices and issue of pro formas
 * from them. The fixture links the point of sale into the sales code, and PointOfSale() then
 * decides which windows appear. Answers to modal windows are queued before the call that opens
 * them.
 */
#include "dormant/pos/docposbdlg.h"
#include "dormant/pos/docposdlg.h"
#include "dormant/pos/docposmpagdlg.h"
#include "dormant/pos/pointofsale.h"
#include "sales/form/saleask.h"
#include "sales/form/salecommands.h"
#include "tests/sales/business.h"
#include "tests/support/picture.h"

#include <QTest>

using namespace ClientType;

namespace {

class PointsOfSale : public BusinessTest
{
protected:
    PointsOfSale()
    {
        Links().sellAtPointOfSale = SellAtPointOfSale;
        Links().confirmPayment = ConfirmaPOS;
    }
    // The options are global, so they go back to their defaults for the next test.
    ~PointsOfSale() override { PointOfSale() = {}; }
};

}  // namespace

TEST_F(PointsOfSale, TakeThePaymentBeforeTheIssue)
{
    const auto issues = [this](TClientType type) {
        TSale sale = Draft(type, bakery, {{hammer, 2}});
        TSaleAsk windows(sale, nullptr);
        // IssueSale gives back something that tests as true when the issue was stopped, hence the
        // negation.
        return !IssueSale(sale, windows);
    };
    // No window is expected for the first two issues: the touch option is still off, and then a
    // pro forma takes no payment.
    EXPECT_TRUE(issues(SimplifiedInvoice));
    PointOfSale().touch = true;
    EXPECT_TRUE(issues(ProForma));
    // Escape in the payment dialog must stop the issue itself.
    answers.Expect("Modo de Pagamento", [](QWidget *dialog) { QTest::keyClick(dialog, Qt::Key_Escape); });
    EXPECT_FALSE(issues(SimplifiedInvoice));
    answers.Expect("Modo de Pagamento", [](QWidget *window) {
        auto *dialog = qobject_cast<TDocPosMPagDlg *>(window);
        dialog->edNContas->setValue(7);
        // Two hammers cost 24,60. A seventh rounds to 3,51, which makes only 24,57, so the part
        // goes up to 3,52.
        EXPECT_EQ(dialog->lbTotDiv->text(), "3,52 €  ");
        dialog->VALOR_ENTR1->setFocus();
        dialog->VALOR_ENTR1->selectAll();
        QTest::keyClicks(dialog->VALOR_ENTR1, "30");
        // The change is 30 less 24,60.
        EXPECT_EQ(dialog->lbTrocoDoc->text(), "5,40 €  ");
        SavePicture(dialog, "pos-pagamento");
        QTest::keyClick(dialog->VALOR_ENTR1, Qt::Key_Return);
    });
    EXPECT_TRUE(issues(SimplifiedInvoice));
}

TEST_F(PointsOfSale, OpenInPlaceOfTheSalesForm)
{
    PointOfSale().touch = true;
    // With no suitable articles a message takes the window's place; the update below makes them
    // fit for the buttons.
    answers.Expect("têm que ser criados artigos");
    WriteNewSale(SimplifiedInvoice, nullptr);
    ExecSQL("UPDATE ARTIGOS SET CODIGO_FAMILIA = 1, DIZUDODEVE = 'S'");
    answers.Expect("POSbotoes", [](QWidget *window) {
        SavePicture(window, "pos-botoes");
        window->close();
    });
    WriteNewSale(SimplifiedInvoice, nullptr);

    // Touch is still on, so this also shows that the keyboard window comes first.
    PointOfSale().keyboard = true;
    answers.Expect("POS (Venda a dinheiro)", [](QWidget *window) {
        auto *pos = qobject_cast<TDocPosDlg *>(window);
        SavePicture(pos, "pos-teclado");
        for (QCheckBox *box : std::as_const(pos->chkTpDoc))
            box->click();
        EXPECT_FALSE(pos->chkTpDoc[2]->isChecked());
        EXPECT_TRUE(pos->chkTpDoc[3]->isChecked());
        pos->close();
    });
    WriteNewSale(SimplifiedInvoice, nullptr);
}

TEST_F(PointsOfSale, ACreditNoteNeedsAClientAndAnInvoice)
{
    Issue(Invoice, bakery, {{hammer}});
    TSale sale = Draft(SimplifiedInvoice, 0, {});
    TDocPosDlg pos(sale, nullptr);
    answers.Expect("Necessário escolher ficha de cliente!");
    pos.btImportaFatura->click();
    // The window works on the caller's sale, so a new draft assigned here is what the next click
    // sees.
    sale = Draft(SimplifiedInvoice, bakery, {{bread}});
    answers.Expect("nenhuma linha associada");
    pos.btImportaFatura->click();
    EXPECT_EQ(sale.Type(), SimplifiedInvoice);
    // Clearing the lines leaves the client in place, so both conditions for the import are now
    // met.
    sale.doc.lines.rows.clear();
    answers.Expect("Fatura", [](QWidget *list) { list->close(); });
    pos.btImportaFatura->click();
    EXPECT_EQ(sale.Type(), CashSale);
}

TEST_F(PointsOfSale, AProFormaNeedsANormalSeries)
{
    const int order = Issue(Order, bakery, {{hammer}, {bread}});
    TSale sale = *OpenSale(order, TSaleMode::Edit, ask);
    TDocPOSbDlg pos(sale, nullptr);
    ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = 'N'");
    answers.Expect("Confirma emitir", "Sim");
    // With no active series the issue ends after the confirmation, and the sale's lines must be as
    // they were stored.
    answers.Expect("Nenhuma série ativa e com registo AT.");
    pos.btOk->click();
    EXPECT_EQ(sale.doc.lines, Stored(order).lines);

    ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = 'S'");
    answers.Expect("Confirma emitir", "Sim");
    pos.btOk->click();
    EXPECT_EQ(sale.series.chosenId, 1);
    // Each line of the pro forma must point back to the order and to the code of the line it came
    // from.
    EXPECT_EQ(sale.doc.lines.rows[1].source, (TLineSource{order, order, Stored(order).lines.rows[1].code}));
}

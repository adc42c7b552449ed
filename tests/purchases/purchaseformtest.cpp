/*
 * Drives the purchase form and its goods window as a user would, with keys, clicks and scanned
 * codes, and checks the lines, totals and stored documents that result. A test builds a purchase,
 * opens it with Show or ShowGoods, and queues in answers the reply to each window or message that
 * the next action will raise. Replies therefore come before the action in the code, and handlers
 * type into the modal windows while these are open. Results are read from the window's own
 * purchase, or from the database once it is stored.
 */
#include "frame/dialogs/seleccaodlg.h"
#include "frame/forms/grlmessage.h"
#include "frame/users/rights.h"
#include "masterdata/articles/batches.h"
#include "masterdata/articles/card/fichaartigodlg.h"
#include "printing/template/templatestore.h"
#include "printing/template/validation.h"
#include "purchases/batches/proplotedlg.h"
#include "purchases/form/docassocfornec.h"
#include "purchases/form/docentmercdlg.h"
#include "purchases/form/documentoentradadlg.h"
#include "purchases/form/purchasecommands.h"
#include "purchases/print/purchasefields.h"
#include "purchases/purchaseimport.h"
#include "tests/frame/fakemainwindow.h"
#include "tests/printing/printed.h"
#include "tests/purchases/purchases.h"
#include "tests/support/picture.h"
#include "tests/support/typing.h"

#include <gmock/gmock.h>

using namespace SupplierType;
using testing::HasSubstr;

class PurchaseFormTest : public PurchasesTest
{
protected:
    // Waits for the window to be active, because typed keys go to its focus widget. A failed
    // ASSERT here leaves only this helper, not the test that called it. A second call replaces the
    // previous form.
    void Show(const TPurchase &purchase)
    {
        form = std::make_unique<TDocumentoEntradaDlg>(purchase, nullptr);
        form->resize(1024, 720);
        form->show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
    }
    void ShowGoods(const TPurchase &purchase)
    {
        goods = std::make_unique<TDocEntMercDlg>(purchase, nullptr);
        goods->resize(1024, 700);
        goods->show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(goods.get()));
    }
    // Accepts whichever row is current when the selection opens. The cast is unchecked, so the
    // title must belong to a TSeleccaoDlg.
    void ExpectChoice(const QString &title)
    {
        answers.Expect(title, [](QWidget *window) { static_cast<TSeleccaoDlg *>(window)->FSel->click(); });
    }
    // "2 x 6.5 MARTELO"; a line without an article by its description.
    static std::string Lines(const TDocLines &lines)
    {
        QStringList texts;
        // Only the first price is shown, and numbers come without trailing zeros: 10 reads "10",
        // and half a unit "0.5".
        for (const TDocLine &line : lines.rows)
            texts << QString("%1 x %2 %3")
                         .arg(double(line.quantity))
                         .arg(double(line.price.first))
                         .arg(line.article ? line.reference : line.description);
        return texts.join(", ").toStdString();
    }
    // Finds the article by its present reference, so a second renaming must start from the new
    // one.
    static void SetArticleReference(const QString &from, const QString &to)
    {
        UpdateRow("ARTIGOS", {{"REFERENCIA", from}}, {{"REFERENCIA", to}});
    }
    // Reads the open goods window, not the database; ShowGoods must have run before.
    std::string Goods() const { return Lines(goods->Purchase().doc.lines); }

    std::unique_ptr<TDocumentoEntradaDlg> form;
    std::unique_ptr<TDocEntMercDlg> goods;
};

TEST_F(PurchaseFormTest, AnInvoiceIsRegisteredFromThePaper)
{
    UpdateRow("FORNECEDORES", {{"CODIGO_FORNECEDOR", supplier}},
              {{"CODIGO_COND_PAG", 2}, {"DESCONTO", 10}, {"MORADA", "Rua do Cais, 4"}, {"LOCALIDADE", "Porto"}});
    Show(NewPurchase(Invoice));
    // Asking for the goods without a supplier brings the message first, then the choice of
    // supplier, and only then the goods window.
    answers.Expect("Indicar o fornecedor");
    ExpectChoice("Fornecedor");
    answers.Expect("Mercadoria", [](QWidget *window) {
        // Reference, price and quantity, in that order; the further Enters pass over the rest of
        // the line. The arrow then skips the reference, so that "Portes" becomes the description
        // of a line without an article.
        TypeInto(window, "martelo\n6,5\n10\n\n\n\n");
        QTest::keyClick(window->focusWidget(), Qt::Key_Right);
        TypeInto(window, "Portes\n4\n\n0\n");
        SavePicture(window, "purchase-goods");
        static_cast<TDocEntMercDlg *>(window)->btOk->click();
    });
    form->btMercadoria->click();
    // 10 x 6.50 less the supplier's 10 % is 58.50; with 4.00 for "Portes", whose discount was
    // typed as 0, that makes 62.50. With 23 % VAT it is 76.875, rounded to 76.88.
    EXPECT_DOUBLE_EQ(double(form->VALOR_TOTAL_Calc1->Value()), 76.88);

    TypeInto(form.get(), "");
    form->DocDataEmiss->setFocus(Qt::TabFocusReason);
    TypeInto(form.get(), "30-12-2025\nFT 25/311\n");
    // The year follows the issue date just typed, while the number itself is given only on saving.
    EXPECT_EQ(form->DocNumero->text(), "2025/nnnnnn");
    form->VALOR_TOTAL1->setFocus(Qt::TabFocusReason);
    SavePicture(form.get(), "purchase");
    answers.Expect("primeiro documento de 2025");
    // One cent less than calculated, as on the paper: the typed total is the one that must be
    // stored.
    TypeInto(form.get(), "76,87\n");

    ASSERT_EQ(form->result(), mrOk);
    const TSupplierDoc doc = Bought(form->Purchase().doc.code);
    EXPECT_EQ(Lines(doc.lines), "10 x 6.5 MARTELO, 1 x 4 Portes");
    EXPECT_EQ(doc.number, 2025000001);
    // Thirty days after 30-12-2025, by the supplier's payment condition.
    EXPECT_EQ(doc.dueDate, QDate(2026, 1, 29));
    EXPECT_EQ(doc.reference, "FT 25/311");
    EXPECT_DOUBLE_EQ(double(doc.totals.total.first), 76.87);
    // The cost is the price after discount, 6.50 less 10 %; the cent corrected in the total does
    // not touch it.
    EXPECT_DOUBLE_EQ(Cost(hammer), 5.85);
}

TEST_F(PurchaseFormTest, ThePapersDateStaysThoughTheSupplierIsChosenRightBehindIt)
{
    Show(Purchase(Invoice, {{hammer}}));
    form->DocDataEmiss->setFocus(Qt::TabFocusReason);
    TypeInto(form.get(), "17-2-2026");
    ExpectChoice("Fornecedor");
    // The shortcut opens the choice of supplier while the date has been typed but not confirmed
    // with Enter. The date must be taken over all the same, and be written out in full.
    QTest::keyClick(form->focusWidget(), Qt::Key_F, Qt::AltModifier);
    EXPECT_EQ(form->DocDataEmiss->text(), "17-02-2026");
    EXPECT_EQ(form->Purchase().doc.issueDate, QDate(2026, 2, 17));
}

TEST_F(PurchaseFormTest, ARefusedDateWaits)
{
    Show(Purchase(Invoice, {{hammer}}));
    const auto type = [this](TDateEdit *edit, const QString &text) {
        edit->setFocus(Qt::TabFocusReason);
        TypeInto(form.get(), text);
        form->NRef->setFocus();
    };
    // "2613" is no date, so both fields are left with a text that cannot be taken over.
    for (TDateEdit *edit : {form->DocDataVenc, form->DocDataEmiss})
        type(edit, "2613");
    form->COND_PAG->SetKey(2);
    Q_EMIT form->COND_PAG->KeyChosen(2);
    // Thirty days after 2-3-2026, the last valid issue date. The due date's refused text gives way
    // to the calculated one, but the issue date's stays for the user to correct.
    EXPECT_EQ(form->DocDataVenc->Date(), QDate(2026, 4, 1));
    EXPECT_EQ(form->DocDataEmiss->text(), "2613");
    answers.Expect("Valor Incorreto/Obrigatório em \"Data de emissão\"");
    form->btGuardar->click();
    // Saving is refused as long as the issue date is not valid.
    EXPECT_TRUE(form->isVisible());
}

TEST_F(PurchaseFormTest, WhatOpensOnlyToBeReadSaysWhy)
{
    const int invoice = Buy(Invoice, {{hammer}});
    const int paid = Buy(CashPurchase, {{hammer}});
    // Moved after both purchases are stored, so that neither is of the current day when it is
    // opened.
    SetDay(ServerNow().date().addDays(1));
    answers.Expect("anule-o e registe-o de novo", "Ok");
    answers.Expect("Consultar Fatura", "Fechar");
    // Opened with true, the invoice first explains how it can be corrected and is then shown to be
    // read. The second purchase, opened with false, comes up without that explanation.
    ShowStoredPurchase(invoice, true, nullptr);
    answers.Expect("Consultar", "Fechar");
    ShowStoredPurchase(paid, false, nullptr);
}

TEST_F(PurchaseFormTest, StoredTotalsStayAsTheyAreUntilOneIsTyped)
{
    SetCompany({{"TAXA_CAMBIO", 200.482}, {"NMOEDAS", 2}, {"MASK2", "#,##0 Esc"}});
    // Goods at 23 % come to 18.00 + 5.60, with VAT 29.028; the bread at 6 % to 5.97, with VAT
    // 6.3282. Together 35.3562, stored as 35.36.
    const int code = Buy(ReturnNote, {{hammer, 2, 10, 10}, {hammer, 1, 5.6L}, {bread, 3, 1.99L}});
    Show(*OpenPurchase(code));
    SavePicture(form.get(), "purchase-return");
    answers.Expect("Mercadoria", "Ok");
    form->btMercadoria->click();
    form->btGuardar->click();
    // The second amount tells whether the form has recalculated: converting the rounded 35.36 at
    // 200.482 would give 7089 instead of the stored 7088. Opening the goods and accepting them
    // unchanged must not do so either.
    EXPECT_EQ(Bought(code).totals.total, (TMoney{35.36, 7088}));

    Show(*OpenPurchase(code));
    form->VALOR_TOTAL2->setFocus(Qt::TabFocusReason);
    TypeInto(form.get(), "2005\n");
    // A total typed in the second currency sets the first as well: 2005 / 200.482 is 10.00 when
    // rounded.
    EXPECT_EQ(Bought(code).totals.total, (TMoney{10, 2005}));
}

TEST_F(PurchaseFormTest, GoodsAreScannedWeighedAndReplaced)
{
    SetCompany({{"CB_PESOVALOR", true}});
    AddArticle("00123", "Queijo", 9, Reduced);
    ShowGoods(Purchase(Invoice, {}));
    EXPECT_TRUE(goods->btImportar->isEnabled());
    // Both labels carry article 00123 and the figures 01250. Under 28 they are a weight, 1.25, and
    // the price is still to be typed; under 26 they are a value, so one unit at 12.50 needs
    // nothing more.
    TypeInto(goods.get(), "2800123012502\n8\n");
    TypeInto(goods.get(), "2600123012508\n");
    EXPECT_EQ(Goods(), "1.25 x 8 00123, 1 x 12.5 00123");
    // Importing is open only to a purchase without lines.
    EXPECT_FALSE(goods->btImportar->isEnabled());
    EXPECT_FALSE(goods->chkSemStock->isEnabled());

    goods->DBGridDump->GoTo(0, PurchaseColumn::Reference);
    TypeInto(goods.get(), "\n");
    EXPECT_EQ(Goods(), "1.25 x 8 00123, 1 x 12.5 00123") << "Enter passes through a line that has its article";
    goods->DBGridDump->GoTo(0, PurchaseColumn::Reference);
    ExpectChoice("Artigo");
    // The new article does not inherit the quantity 1.25 of the line it replaces, and its line
    // comes last. The price 2 has no Enter behind it, so btOk must take over what is still being
    // edited.
    TypeInto(goods.get(), "mistura\n2");
    goods->btOk->click();
    EXPECT_EQ(goods->result(), mrOk);
    EXPECT_EQ(Goods(), "1 x 12.5 00123, 1 x 2 PAO");
}

TEST_F(PurchaseFormTest, ALabelOfTheScaleSaysWhatTheCardMustHold)
{
    SetCompany({{"CB_PESOVALOR", true}});
    // The reference begins with the label's 00123 but is longer, and so must not be taken for it.
    AddArticle("001234", "Queijo", 9, Reduced);
    for (const TReferenceKind kind : {TReferenceKind::Internal, TReferenceKind::Supplier, TReferenceKind::Barcode}) {
        ShowGoods(Purchase(Invoice, {}));
        // Whichever kind of reference is selected, the label is sought among the internal
        // references, and the message says which one is needed.
        for (const auto &[option, itsKind] : {std::pair{goods->rbInterna, TReferenceKind::Internal},
                                              {goods->rbFornecedor, TReferenceKind::Supplier},
                                              {goods->rbCodBarras, TReferenceKind::Barcode}})
            if (itsKind == kind)
                option->click();
        answers.Expect("a \"Referência Interna\" do artigo tem de ser 00123.", "Ok");
        TypeInto(goods.get(), "2800123012502\n");
        SetArticleReference("001234", "00123");
        TypeInto(goods.get(), "2800123012502\n");
        // Exactly one line: the refused label has left none behind.
        ASSERT_EQ(goods->Purchase().doc.lines.rows.size(), 1u);
        EXPECT_EQ(goods->Purchase().doc.lines.rows[0].quantity, 1.25);
        // Put back, because the next round starts from the article that does not match.
        SetArticleReference("00123", "001234");
    }
}

TEST_F(PurchaseFormTest, TextOverWhichAnArticleIsSoughtOutlivesTheSearch)
{
    // A VAT rate of another company, so that the article that uses it has none that is valid here.
    const int foreign =
        InsertRow("IVAS", {{"ID_EMPRESA", 2}, {"IVA_CODE", "X"}, {"IVA_TAX", 17}, {"IVA_DESCR", "X"}}, "IVA_ID");
    AddArticle("ROLHA", "Rolha", 1, foreign);
    // Together with PAO it makes "pa" the beginning of two references, so that a choice has to be
    // offered.
    AddArticle("PARAFUSO", "Parafuso", 1, Normal);
    ShowGoods(Purchase(Invoice, {}));
    const auto shown = [this](int row) {
        return (goods->QueryDocDump->Line(row).reference + '|' + goods->QueryDocDump->Line(row).shortDescription)
            .toStdString();
    };
    answers.Expect("Artigo", "Cancelar");
    TypeInto(goods.get(), "pa\n");
    // Cancelling the choice keeps the typed text in the line and fills in nothing else.
    EXPECT_EQ(shown(0), "pa|");
    goods->DBGridDump->GoTo(0, PurchaseColumn::Description);
    TypeInto(goods.get(), "portes");
    goods->DBGridDump->GoTo(0, PurchaseColumn::Reference);
    answers.Expect("Artigo", "Cancelar");
    TypeInto(goods.get(), "p\n");
    EXPECT_EQ(shown(0), "p|portes");
    answers.Expect("Taxas de I.V.A.", "Fechar");
    // Closing the list of rates without choosing one refuses the article; the reference and the
    // description typed before must both remain.
    answers.Expect("É obrigatório indicar uma taxa de IVA");
    TypeInto(goods.get(), "rolha\n");
    EXPECT_EQ(shown(0), "rolha|portes");
}

TEST_F(PurchaseFormTest, ABarcodeMakesItsLineWhateverTheKindOfReference)
{
    ShowGoods(Purchase(Invoice, {}));
    TypeInto(goods.get(), "5601234567892\n4\n");
    answers.Expect("Artigo não encontrado.", "Ok");
    // An unknown barcode raises the message and leaves no line, so the next known one follows
    // directly behind the first. The same article scanned twice makes two lines instead of adding
    // up.
    TypeInto(goods.get(), "5601234567885\n");
    TypeInto(goods.get(), "5601234567892\n5\n");
    EXPECT_EQ(Goods(), "1 x 4 MARTELO, 1 x 5 MARTELO");

    AddArticle("1001", "Rolha", 1, Normal);
    // The cursor stands in a quantity on purpose: the digits 1001 could be one, but coming from
    // the scanner they must open a new line and leave that quantity at 1.
    ASSERT_TRUE(goods->DBGridDump->GoTo(1, PurchaseColumn::Quantity));
    ScanInto(goods.get(), "1001");
    TypeInto(goods.get(), "3\n");
    answers.Expect("Artigo não encontrado.", "Ok");
    // An unknown code must not end up in the cell where the cursor stands either.
    ScanInto(goods.get(), "1000");
    EXPECT_EQ(Goods(), "1 x 4 MARTELO, 1 x 5 MARTELO, 1 x 3 1001");
}

TEST_F(PurchaseFormTest, AScanIsGoodsAlsoBeforeTheirWindowIsOpen)
{
    AddArticle("00713", "Queijo", 9, Reduced);
    Show(NewPurchase(Invoice));
    answers.Expect("Indicar o fornecedor", [](QWidget *message) {
        // Typed at a person's pace, this is not a scan and must not come in with the goods; PAO,
        // scanned over the same message, must.
        TypeAtPace(message, "1001\n", 90, 60);
        ScanInto(message, "PAO");
        static_cast<TGrlMessage *>(message)->btOk->click();
    });
    answers.Expect("Fornecedor", [](QWidget *window) {
        ScanInto(window, "00713");
        // The scanned code must neither close the selection nor filter its list until it is empty;
        // it is kept for the goods.
        ASSERT_TRUE(window->isVisible());
        auto *selection = static_cast<TSeleccaoDlg *>(window);
        ASSERT_EVENTUALLY(!selection->QuerySel->IsEmpty());
        selection->FSel->click();
    });
    answers.Expect("Mercadoria", [](QWidget *window) {
        auto *opened = static_cast<TDocEntMercDlg *>(window);
        // Three lines by now: 00713 from the form, PAO from the message and 00713 from the
        // selection. The codes may come in after the window has opened, hence the waiting.
        ASSERT_EVENTUALLY(opened->Purchase().doc.lines.rows.size() == 3);
        // Out of the lines, were there another place.
        for (int tabs = 0; tabs < 20; ++tabs)
            QTest::keyClick(window->focusWidget(), Qt::Key_Tab);
        // Wherever the tabs have led, the code must become the fourth line and its Enter must not
        // close the window.
        ScanInto(window, "5601234567892");
        ASSERT_TRUE(window->isVisible());
        opened->btOk->click();
    });
    ScanInto(form.get(), "00713");
    EXPECT_EQ(Lines(form->Purchase().doc.lines), "1 x 0 00713, 1 x 0 PAO, 1 x 0 00713, 1 x 0 MARTELO");

    ASSERT_EQ(form->focusWidget(), form->VALOR_IVA1);
    answers.Expect("Mercadoria", [](QWidget *window) {
        auto *opened = static_cast<TDocEntMercDlg *>(window);
        ASSERT_EVENTUALLY(opened->Purchase().doc.lines.rows.size() == 5);
        opened->btOk->click();
    });
    ScanInto(form.get(), "00713");
    EXPECT_EQ(form->VALOR_IVA1->Value(), 0) << "nor is it an amount";

    // "11" could also be the beginning of a date or a document number, so what it means depends on
    // the field that has the focus.
    AddArticle("11", "Pilha", 9, Normal);
    const QDate issued = form->DocDataEmiss->Date(), due = form->DocDataVenc->Date();
    // Four lines from the first window and one scanned over the VAT amount. The handlers below
    // read this by reference and expect one more, so it may only be raised after the scan.
    size_t lines = 5;
    for (const QString code : {"11", "5601234567892"}) {
        form->DocDataEmiss->setFocus(Qt::TabFocusReason);
        answers.Expect("Mercadoria", [&lines](QWidget *window) {
            auto *opened = static_cast<TDocEntMercDlg *>(window);
            ASSERT_EVENTUALLY(opened->Purchase().doc.lines.rows.size() == lines + 1);
            opened->btOk->click();
        });
        ScanInto(form.get(), code);
        ++lines;
        EXPECT_EQ(form->DocDataEmiss->Date(), issued) << "nor a date";
        EXPECT_EQ(form->DocDataVenc->Date(), due);
    }
    form->NRef->setFocus();
    ScanInto(form.get(), "11");
    EXPECT_EQ(form->NRef->text(), "11") << "an invoice may have that number";
    // A long barcode scanned into the reference field goes to the goods, and the field must keep
    // what was typed by hand, be it a text or nothing.
    for (const QString typed : {"FT 26/4", ""}) {
        form->NRef->setFocus();
        form->NRef->clear();
        TypeAtPace(form.get(), typed, 90, 60);
        answers.Expect("Mercadoria", [&lines](QWidget *window) {
            auto *opened = static_cast<TDocEntMercDlg *>(window);
            ASSERT_EVENTUALLY(opened->Purchase().doc.lines.rows.size() == lines + 1);
            opened->btOk->click();
        });
        ScanInto(form.get(), "5601234567892");
        ++lines;
        EXPECT_EQ(form->NRef->text(), typed);
        EXPECT_EQ(form->Purchase().doc.reference, typed);
    }
}

TEST_F(PurchaseFormTest, GoodsThatAreScannedOverTheLastQuestionComeInToo)
{
    Buy(Invoice, {{hammer}});  // the year's first has one question more
    Show(Purchase(Invoice, {{bread, 2, 0}}));
    answers.Expect("Guardar mesmo assim?", [](QWidget *question) {
        // Both codes arrive while the question is open, and the question is then answered with
        // yes. Saving must still stop, as the purchase would otherwise be stored without them.
        ScanInto(question, "MARTELO");
        ScanInto(question, "VINHO");
        question->findChild<QPushButton *>("btOk")->click();
    });
    answers.Expect("entretanto foi lido ou escrito mais um código");
    answers.Expect("Mercadoria", [](QWidget *window) {
        ASSERT_EVENTUALLY(static_cast<TDocEntMercDlg *>(window)->Purchase().doc.lines.rows.size() == 3);
        static_cast<TDocEntMercDlg *>(window)->btOk->click();
    });
    form->btGuardar->click();
    form->activateWindow();
    ASSERT_EVENTUALLY(Lines(form->Purchase().doc.lines) == "2 x 0 PAO, 1 x 0 MARTELO, 1 x 0 VINHO");
    // Still without a code: nothing has been stored, and the user can fill in the new lines first.
    EXPECT_EQ(form->Purchase().doc.code, 0);
}

TEST_F(PurchaseFormTest, SerialNumbersCountTheUnitsOnceThereAreAny)
{
    const int drill = AddArticle("BERBEQUIM", "Berbequim", 90, Normal, {{"NUMS_SERIE", true}});
    ShowGoods(Purchase(Invoice, {{drill, 10, 50}}));
    // Queues the serial numbers' window and, if given, the question that follows it, then opens
    // the window through the signal of the reference cell's button.
    const auto typeSerials = [this](const char *typed, const char *question = "", const char *answer = "") {
        answers.Expect("Números de Série", [typed](QWidget *window) {
            TypeInto(window, typed);
            window->close();
        });
        if (*question)
            answers.Expect(question, answer);
        Q_EMIT goods->DBGridDump->ButtonClicked(goods->QueryDocDump->index(0, PurchaseColumn::Reference));
    };
    // Without any serial number the quantity counts alone, and nothing is asked.
    typeSerials("");
    EXPECT_EQ(Goods(), "10 x 50 BERBEQUIM");
    typeSerials("A1\n", "A linha tem 1 número de série e a quantidade 10.", "Não");
    EXPECT_EQ(Goods(), "10 x 50 BERBEQUIM");
    typeSerials("B7\n", "e a quantidade 10.", "Sim");
    // A "Não" refuses only the new quantity, not the serial number: A1 was kept, so with B7 there
    // are two.
    EXPECT_EQ(Goods(), "2 x 50 BERBEQUIM");
}

TEST_F(PurchaseFormTest, GoodsComeInABatchOfTheirOwn)
{
    const int type = InsertRow("LOTES_CAB", {{"ID_EMPRESA", 1}, {"DESC_LOTES", "Colheita"}}, "ID_LOTES");
    InsertRow("LOTES_DESC", {{"ID_LOTE", type}, {"LOTE_DESC1", "Ano"}});
    AssignBatchType(wine, type);
    ShowGoods(Purchase(Invoice, {}));
    // The button appears only once the current line has an article with batches.
    EXPECT_FALSE(goods->btNovoLote->isVisible());
    // The quantity 12 is left without Enter; making the batch must not lose it.
    TypeInto(goods.get(), "vinho\n3\n12");
    answers.Expect("Propriedades do Lote", "Fechar");
    goods->btNovoLote->click();
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM LOTES_DUMP").toInt(), 1);

    answers.Expect("Propriedades do Lote", [](QWidget *window) {
        static_cast<TPropLoteDlg *>(window)->Valores[0]->setText("2024");
        static_cast<TPropLoteDlg *>(window)->btGuardar->click();
    });
    goods->btNovoLote->click();
    SavePicture(goods.get(), "purchase-batch");
    // The batch's property becomes part of the line's description, and the quantity bought is
    // booked on that batch.
    const TDocLine line = Bought(Buy(goods->Purchase())).lines.rows.at(0);
    EXPECT_TRUE(line.description.endsWith(" - 2024"));
    EXPECT_EQ(QuantityOfBatch(line.batch), 12);
}

TEST_F(PurchaseFormTest, AReturnTakesItsLinesFromTheGuideAndNoOthers)
{
    TSupplier namesake = NewSupplier();
    // Its name begins with the whole name of the other supplier, so a search by the beginning of
    // the name would mix up their guides.
    namesake.name = "Armazéns do Norte e Sul";
    Buy(ConsignmentGuide, {{hammer, 5, 4}, {bread, 9, 1}});
    Buy(ConsignmentGuide, {{wine, 1, 1}}, WriteSupplier(namesake));
    ShowGoods(Purchase(ReturnNote, {}));
    ExpectChoice("Importação de documentos [Guias de Consignação]");
    goods->btImportar->click();
    answers.Expect("só há 5 à consignação", "Ok");
    // Of the 8 typed only the 5 that the guide holds are allowed; the line ends with 5.
    TypeInto(goods.get(), "8\n");
    TypeInto(goods.get(), "\n2\n\n");
    SavePicture(goods.get(), "purchase-consigned");
    goods->DBGridDump->GoTo(1, PurchaseColumn::Reference);
    // Neither a typed reference nor a barcode may change or add a line once the lines come from a
    // guide. The row count also shows that no empty line is offered.
    TypeInto(goods.get(), "vinho\n5601234567892\n");
    EXPECT_EQ(Goods(), "0 x 0 Guia Consignação nº 2026000001, 5 x 4 MARTELO, 2 x 1 PAO");
    EXPECT_EQ(goods->QueryDocDump->rowCount(), 3);

    for (int line = 0; line < 3; ++line)
        goods->DBGridDump->DeleteLine();
    // With its last line gone the purchase lets go of the guide, and another can be imported.
    EXPECT_EQ(goods->Purchase().doc.consignment, 0);
    EXPECT_TRUE(goods->btImportar->isEnabled());
}

TEST_F(PurchaseFormTest, KeysLeadToTheLineThatTheUserSees)
{
    using namespace PurchaseColumn;
    const int drill = AddArticle("BERBEQUIM", "Berbequim", 80);
    // Its line follows the drill's: it takes over the drill's quantity but keeps its own price of
    // 0.50. The arrow must pass over it, so that the third number typed reaches the bread.
    AddEcoTax(drill, "ER", "Ecotaxa", 0.5);
    const std::vector<TItem> items{{hammer, 9, 4}, {drill, 9, 50}, {bread, 9, 1}};
    TPurchase returned = Purchase(ReturnNote, {});
    ImportConsignment(returned, Buy(ConsignmentGuide, items));
    const struct
    {
        TPurchase purchase;
        // In the imported cases row 0 is the title that names the guide, so the goods begin at row
        // 1.
        int row;
        int column;
        // Ctrl+Delete takes the line away, and the keys after it must count for the lines as they
        // then stand on the screen.
        QString keys;
        const char *lines;
    } cases[] = {
        {Purchase(Invoice, items), 0, Quantity, "5↓6↓7↓",
         "5 x 4 MARTELO, 6 x 50 BERBEQUIM, 6 x 0.5 Ecotaxa, 7 x 1 PAO"},
        {Purchase(Invoice, items), 0, Price1, "5↓6↓7↓", "9 x 5 MARTELO, 9 x 6 BERBEQUIM, 9 x 0.5 Ecotaxa, 9 x 7 PAO"},
        {Purchase(Invoice, items), 0, Quantity, QString(CtrlDelete) + "↓VINHO\n2\n3\n",
         "9 x 50 BERBEQUIM, 9 x 0.5 Ecotaxa, 9 x 1 PAO, 3 x 2 VINHO"},
        {returned, 1, Quantity, "5↓6↓7↓",
         "0 x 0 Guia Consignação nº 2026000001, 5 x 4 MARTELO, 6 x 50 BERBEQUIM, 6 x 0.5 Ecotaxa, 7 x 1 PAO"},
        {returned, 1, Quantity, QString(CtrlDelete) + "6↓7↓",
         "0 x 0 Guia Consignação nº 2026000001, 6 x 50 BERBEQUIM, 6 x 0.5 Ecotaxa, 7 x 1 PAO"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.lines);
        ShowGoods(c.purchase);
        goods->DBGridDump->GoTo(c.row, c.column);
        TypeInto(goods.get(), c.keys);
        EXPECT_EQ(Goods(), c.lines);
    }
}

TEST_F(PurchaseFormTest, AQuantityOfNoughtByASlipIsCorrectedWithoutLosingVATOrDiscount)
{
    UpdateRow("FORNECEDORES", {{"CODIGO_FORNECEDOR", supplier}}, {{"DESCONTO", 10}});
    // Types the quantity, accepts the window and recalculates a copy of the purchase. The unit is
    // checked too, as a line of quantity 0 could have lost it.
    const auto correct = [this](int row, const QString &quantity) {
        goods->DBGridDump->GoTo(row, PurchaseColumn::Quantity);
        TypeInto(goods.get(), quantity + '\n');
        goods->btOk->click();
        TPurchase purchase = goods->Purchase();
        CalcTotais(purchase);
        EXPECT_EQ(purchase.doc.lines.rows.at(size_t(row)).unit, "un");
        return purchase;
    };
    ShowGoods(Purchase(Invoice, {}));
    TypeInto(goods.get(), "5601234567892\n6,5\n0\n");
    // The line is left while its quantity is 0, and only then is it corrected.
    ASSERT_TRUE(goods->DBGridDump->GoToNewLine());
    TPurchase purchase = correct(0, "10");
    // 10 x 6.50 less 10 % is 58.50, with 23 % VAT 71.955.
    EXPECT_DOUBLE_EQ(double(purchase.doc.totals.total.first), 71.96);

    SetQuantity(purchase, 0, 0);
    AddItem(purchase, {bread, 1, 10});
    const int code = Buy(purchase);
    EXPECT_EQ(Bought(code).lines.rows.at(0).price, TMoney()) << "it is stored as a text";
    ShowGoods(*OpenPurchase(code));
    goods->DBGridDump->GoTo(0, PurchaseColumn::Price1);
    // Storing dropped the price, so it is typed again before the quantity; article, VAT and
    // discount must come back by themselves. The total is 71.955 + 10.60 = 82.555.
    TypeInto(goods.get(), "6,5\n");
    EXPECT_DOUBLE_EQ(double(correct(0, "10").doc.totals.total.first), 82.56) << "with a loaf for 10.60";

    // What stayed at first goes back too.
    TPurchase note = Purchase(ReturnNote, {});
    ImportConsignment(note, Buy(ConsignmentGuide, {{hammer, 5, 4}, {bread, 9, 1.5L, 20}}));
    // Index 1 is the hammer, behind the title; the bread at index 2 is left as the import made it.
    SetQuantity(note, 1, 1);
    ShowGoods(*OpenPurchase(Buy(note)));
    // 4.00 with 23 %, and three loaves at 1.50 less 20 % with 6 %.
    EXPECT_DOUBLE_EQ(double(correct(2, "3").doc.totals.total.first), 8.74);
}

TEST_F(PurchaseFormTest, EnterLeadsFromAnImportedPriceToItsQuantity)
{
    Buy(ConsignmentGuide, {{hammer, 5, 4}, {bread, 9, 1}});
    ShowGoods(Purchase(ReturnNote, {}));
    ExpectChoice("Importação de documentos [Guias de Consignação]");
    goods->btImportar->click();
    goods->DBGridDump->GoTo(1, PurchaseColumn::Price1);
    // 3,5 and 2 are the hammer's price and quantity; the next Enter leads on to the bread, which
    // takes the 1.
    TypeInto(goods.get(), "3,5\n2\n1\n");
    EXPECT_EQ(Goods(), "0 x 0 Guia Consignação nº 2026000001, 2 x 3.5 MARTELO, 1 x 1 PAO");
}

TEST_F(PurchaseFormTest, ANewArticleComesFromItsCardToItsLine)
{
    FakeMainWindow main;
    ShowGoods(Purchase(Invoice, {{hammer, 2, 4}}));
    const auto expectCard = [this](const char *reference, bool service = false) {
        answers.Expect("Ficha de artigo", [=](QWidget *window) {
            auto &card = static_cast<TFichaArtigoDlg &>(*window);
            // An empty reference is filled in; one that the card brings along must be what was
            // sought in the line.
            if (card.Referencia->text().isEmpty())
                card.Referencia->setText(reference);
            EXPECT_EQ(card.Referencia->text(), reference);
            card.Descricao->setText("Serrote");
            card.Activo->setChecked(!service);
            card.btGuardar->click();
            card.btGuardar->click();
        });
    };
    expectCard("SERROTE");
    goods->btNovoArtigo->click();
    TypeInto(goods.get(), "7,5\n3\n");
    EXPECT_EQ(Goods(), "2 x 4 MARTELO, 3 x 7.5 SERROTE");

    // A card closed without saving adds no line.
    answers.Expect("Ficha de artigo", "Fechar");
    goods->btNovoArtigo->click();
    // Nor does an article that is saved with Activo switched off, although its card is stored.
    expectCard("SERRA", true);
    goods->btNovoArtigo->click();
    EXPECT_EQ(Goods(), "2 x 4 MARTELO, 3 x 7.5 SERROTE");

    answers.Expect("Artigo", "Cancelar");
    goods->DBGridDump->GoToNewLine();
    TypeInto(goods.get(), "lima\n");
    // The reference that was sought in vain is handed to the new card, and the article then fills
    // the waiting line.
    expectCard("lima");
    goods->btNovoArtigo->click();
    EXPECT_EQ(Goods(), "2 x 4 MARTELO, 3 x 7.5 SERROTE, 1 x 0 lima");

    SetCompany({{"CB_PESOVALOR", true}});
    goods->DBGridDump->GoToNewLine();
    answers.Expect("Artigo não encontrado.", "Ok");
    TypeInto(goods.get(), "2800123012502\n");
    // From a scale's label the card gets only the article's five digits, while the weight is kept
    // for the line: 01250 gives 1.25, and 00750 below gives 0.75.
    expectCard("00123");
    goods->btNovoArtigo->click();
    answers.Expect("a \"Referência Interna\" do artigo tem de ser 00456.", "Ok");
    ScanInto(goods.get(), "2800456007502");
    expectCard("00456");
    goods->btNovoArtigo->click();
    EXPECT_EQ(Goods(), "2 x 4 MARTELO, 3 x 7.5 SERROTE, 1 x 0 lima, 1.25 x 0 00123, 0.75 x 0 00456");

    InsertRow("USERSOUTROS", {{"UOUTCODUTILIZ", 1}, {"UOUTLUOUTID", -BrowseRight::New}});
    // Opened anew, now that the user lacks the right to make articles.
    ShowGoods(Purchase(Invoice, {}));
    EXPECT_FALSE(goods->btNovoArtigo->isEnabled());
}

TEST_F(PurchaseFormTest, ImportedLinesKeepTheirSupplier)
{
    TSupplier rival = NewSupplier();
    rival.name = "Armazéns do Sul";
    WriteSupplier(rival);
    TPurchase purchase = Purchase(Invoice, {});
    ImportOrder(purchase, Issue(ClientType::SupplierOrder, supplier, {{hammer, 2, 100}}));
    Show(purchase);
    answers.Expect("Fornecedor", [](QWidget *window) {
        auto &selection = static_cast<TSeleccaoDlg &>(*window);
        // The other supplier's row has to be looked up, since accepting the current one might
        // choose the same supplier again.
        selection.QuerySel->Locate({"NOME"}, {"Armazéns do Sul"});
        selection.FSel->click();
    });
    answers.Expect("uma encomenda a \"Armazéns do Norte\"");
    form->btFornecedor->click();
    // The order's lines bind the purchase to its supplier, so the choice is refused with a message
    // and changes nothing.
    EXPECT_EQ(form->Purchase().doc.supplier, supplier);
}

TEST_F(PurchaseFormTest, TheTitleOfImportedLinesTakesNoNumbers)
{
    TPurchase note = Purchase(ReturnNote, {});
    ImportConsignment(note, Buy(ConsignmentGuide, {{hammer, 6, 4}}));
    ShowGoods(note);
    // The title is a text line; numbers typed into it must not turn it into goods.
    for (const int column : {PurchaseColumn::Quantity, PurchaseColumn::Price1}) {
        goods->DBGridDump->GoTo(0, column);
        TypeInto(goods.get(), "2\n");
    }
    EXPECT_TRUE(goods->Purchase().doc.lines.rows[0].IsText());
    EXPECT_EQ(goods->Purchase().doc.lines.rows[0].price.first, 0);
}

TEST_F(PurchaseFormTest, AnotherSupplierIsPaidInItsOwnWay)
{
    const auto paidBy = [](int mode) {
        TSupplier card = NewSupplier();
        card.name = "Fornecedor " + QString::number(mode);
        card.paymentMode = mode;
        return WriteSupplier(card);
    };
    TPurchase purchase = NewPurchase(Invoice);
    // The same purchase goes through all three. The 0 comes last, to show that a supplier without
    // a mode clears the 3 of the one before.
    for (const int mode : {2, 3, 0}) {
        Carrega_Fornecedor(purchase, paidBy(mode));
        EXPECT_EQ(purchase.doc.paymentMode, mode);
    }
}

TEST_F(PurchaseFormTest, TheMarkedLineLeavesTheInvoice)
{
    Buy(DeliveryGuide, {{bread, 7, 1}});
    // Two lines of the same article, so that one can be removed by itself while the guide stays
    // associated.
    Buy(DeliveryGuide, {{hammer, 1, 10}, {hammer, 4, 10}});
    Show(Purchase(Invoice, {}));
    answers.Expect("Documentos Associados", [](QWidget *window) {
        auto *dialog = static_cast<TDocAssocFornec *>(window);
        TypeInto(window, "\n");
        EXPECT_EQ(dialog->dbgAss->model()->rowCount(), 1);
        dialog->btAdicionarTodos->click();
        dialog->btRetirar->click();
        dialog->dbgDetDocAss->selectRow(1);
        SavePicture(window, "purchase-gathering");
        dialog->btRemover->click();
        // The guide's 5 x 10 with 23 % VAT is 61.50; without the line of four, 1 x 10 is left,
        // 12.30.
        EXPECT_EQ(dialog->dbgAss->model()->index(0, 4).data().toString(), "12,30 €") << "what is left of 61,50";
        dialog->btFechar->click();
    });
    form->btAssociados->click();
    EXPECT_EQ(Lines(form->Purchase().doc.lines), "1 x 10 MARTELO");
    EXPECT_EQ(form->lbLinhas->text(), "As linhas juntam-se e retiram-se em \"Doc. Associados\".");
    EXPECT_DOUBLE_EQ(double(form->VALOR_TOTAL1->Value()), 12.3);
    // The associated guide belongs to this supplier, so another can no longer be chosen.
    EXPECT_FALSE(form->btFornecedor->isEnabled());

    answers.Expect("Confirma cancelar documento?", "Não");
    form->btCancelar->click();
    EXPECT_TRUE(form->isVisible());
}

TEST_F(PurchaseFormTest, OnlyWhatIsStoredIsPrinted)
{
    const int code = Buy(Invoice, {{hammer, 2, 10}});
    Show(*OpenPurchase(code));
    answers.Expect("Confirma anular o documento", "Sim");
    // Cancelled behind the open form, which still holds the purchase as it was before.
    EXPECT_TRUE(CancelStoredPurchase(code, nullptr));
    answers.Expect("alterado noutro posto");
    form->btEmitir->click();
    EXPECT_TRUE(form->isVisible());

    // Read again, the cancelled purchase can be printed but no longer saved.
    Show(*OpenPurchase(code));
    EXPECT_FALSE(form->btGuardar->isVisible());
    answers.Expect("Fatura de Fornecedor nº 2026000001", [](QWidget *preview) { preview->close(); });
    form->btEmitir->click();
    EXPECT_EQ(form->result(), mrOk);
}

TEST_F(PurchaseFormTest, WhoCancelsAPastMonthsPurchaseReadsWhereItsVATStands)
{
    const int invoice = Buy(Invoice, {{bread, 40, 1.1L}});
    const int guide = Buy(DeliveryGuide, {{bread, 3}});
    const int untaxed = Buy(Invoice, {{AddArticle("SELO", "Selo", 1, Exempt)}});
    // Closes the question instead of confirming it, so that the purchase stays and can be asked
    // about again on another day. Returns whether the question mentioned the VAT map.
    const auto asks = [this](int code) {
        QString question;
        answers.Expect("Confirma anular o documento", [&question](QWidget *box) {
            question = Answers::TextOf(box);
            box->close();
        });
        EXPECT_FALSE(CancelStoredPurchase(code, nullptr));
        return question.contains("O seu IVA consta do mapa de 03-2026: se já o declarou, essa declaração");
    };
    // On the last day of the purchase's own month there is no such warning; it begins with the
    // first day of the next.
    SetDay({2026, 3, 31});
    EXPECT_FALSE(asks(invoice));
    SetDay({2026, 4, 1});
    EXPECT_TRUE(asks(invoice));
    // A guide and an exempt invoice have no VAT to correct, so even a past month brings no
    // warning.
    EXPECT_FALSE(asks(guide));
    EXPECT_FALSE(asks(untaxed));
}

TEST_F(PurchaseFormTest, ThePrintShowsTheDocument)
{
    const auto printed = [this](int code) {
        TPurchaseFields fields(Bought(code), ask);
        const QString file = dataFolder.filePath("compra.pdf");
        const int used = ExportTemplatePdf(
            {.subType = Bought(code).type, .onValue = fields.OnValue(), .group = TemplateGroup::Purchases}, file);
        // The file name is the same each time, so when nothing was printed the PDF is not read, as
        // it may be that of an earlier call.
        return used == 0 ? "" : PdfTexts(file).join(' ').toStdString();
    };
    SetCompany({{"IVA_INC_FORN", true}});
    TPurchase purchase = Purchase(DeliveryGuide, {{hammer, 2, 12.3L}});
    purchase.doc.lines.rows[0].serials = QStringList{"B7", "a1"};
    purchase.doc.lines.rows[0].discounts[0] = 10;
    // Prices include VAT here: 2 x 12.30 less 10 % is 22.14, of which 18.00 is net and 4.14 VAT.
    purchase.doc.totals = {.vat = {4.14L}, .total = {22.14L}};
    const int guide = Buy(purchase);
    for (const char *expected :
         {"Guia de Remessa de Fornecedor", "2026/000001", "Original", "Armazéns do Norte", "Portugal", "502011475",
          "02-03-2026", "(a1, B7)", "12,30", "23% 22,14", "18,00", "4,14"})
        EXPECT_THAT(printed(guide), HasSubstr(expected));

    const int invoice = Buy(Gathering(Invoice, {guide}));
    EXPECT_THAT(printed(invoice), HasSubstr("Martelo de orelhas"));
    const std::string notice = "Registo interno de documento de fornecedor. Este documento não serve de fatura.";
    // The first and the last place where it is found must be the same, so a notice printed twice
    // fails too.
    const auto saysOnce = [&notice](const std::string &text) {
        return text.find(notice) != std::string::npos && text.find(notice) == text.rfind(notice);
    };
    EXPECT_TRUE(saysOnce(printed(invoice)));
    for (const TTemplate &listed : ListTemplates(1, TTemplateKind::Document, TemplateGroup::Purchases)) {
        TTemplate older = LoadTemplate(listed.id).value();
        older.items.removeIf([](const TTemplateItem &item) { return item.description.startsWith("Registo interno"); });
        // Calculated after the notice is taken out, so that the fingerprint matches the items that
        // are stored.
        older.validationCode = TemplateFingerprint(older);
        StoreTemplate(older);
    }
    EXPECT_TRUE(saysOnce(printed(invoice))) << "with a template that is older than the notice";
    EXPECT_EQ(Outcome(CancelPurchase(invoice)), "ok");
    EXPECT_THAT(printed(invoice), HasSubstr("DOCUMENTO ANULADO"));

    // Switches off a field that a template must show. The message names it, and no text comes out.
    ExecSQL("UPDATE CONFIG_IMPR_DET SET CID_ACTIVO = 'N' WHERE CID_CAMPO_ID = 37");
    ask.Expect("\\Modelos\\Fornecedores\".\r\rCampos visíveis obrigatórios:\r\r• \"Docum.: Número\".");
    EXPECT_EQ(printed(guide), "");
}

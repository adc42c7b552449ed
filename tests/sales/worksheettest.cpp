/*
 * Tests work sheets from the storing function up to the card in which they are typed. Some tests
 * call StoreWorkSheet and look at numbers, states and the rows left in the database, while others
 * drive the card or its line model with keys, scans and clicks and check what was kept. The
 * fixture supplies a draft with two lines and a way to store it. Windows that ask or tell
 * something are answered by what answers.Expect was given, so each expectation has to stand before
 * the step that opens the window.
 */
#include "frame/dialogs/seleccaodlg.h"
#include "masterdata/worksheets/worksheetslist.h"
#include "sales/worksheets/folhadeobradlg.h"
#include "sales/worksheets/worksheetlinemodel.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "tests/sales/business.h"
#include "tests/support/eventually.h"
#include "tests/support/picture.h"
#include "tests/support/typing.h"

#include <gmock/gmock.h>

#include <QTest>

using testing::HasSubstr;

namespace {

class WorkSheets : public BusinessTest
{
protected:
    TWorkSheet Draft() const
    {
        TWorkSheet sheet = NewWorkSheet();
        sheet.client = garage;
        // The second line has no article: free text with a quantity is a line too.
        sheet.lines = {{.article = hammer, .reference = "MARTELO", .description = "Martelo de orelhas", .quantity = 2},
                       {.description = "Deslocação", .quantity = 1}};
        return sheet;
    }
    // Works on a copy and returns it with its code and number, so the caller's draft stays as it
    // was and can be stored again as a new sheet.
    static TWorkSheet Store(TWorkSheet sheet, TSheetStep step = TSheetStep::Save)
    {
        // StoreWorkSheet also wants the sheet as it was before the change. For one that was never
        // stored nothing is loaded, and a blank sheet takes its place.
        EXPECT_EQ(Outcome(StoreWorkSheet(sheet, LoadWorkSheet(sheet.code).value_or(TWorkSheet()), step)), "ok");
        return sheet;
    }
    // A line end is Enter.
    static void Type(QWidget &card, const QString &keys)
    {
        for (const QChar key : keys) {
            // A window that opened over the card may have taken the activation, and the focus
            // moves while typing. Both are therefore looked at anew for each key.
            card.activateWindow();
            ASSERT_EVENTUALLY(QApplication::activeWindow() == &card);
            key == '\n' ? QTest::keyClick(card.focusWidget(), Qt::Key_Return)
                        : QTest::keyClick(card.focusWidget(), key.toLatin1());
        }
    }
};

}  // namespace

TEST_F(WorkSheets, AreNumberedWhenTheyAreStored)
{
    const TWorkSheet slow = Draft();
    // The number on a new sheet is only a proposal. The next sheet to be stored takes it, and the
    // slow one gets 2026000002.
    EXPECT_EQ(slow.number, 2026000001);
    EXPECT_EQ(Store(Draft()).number, 2026000001);
    EXPECT_EQ(Store(slow).number, 2026000002);
    SetDay({2027, 1, 1});
    // The draft still has no code, so it is stored once more as a new sheet. Number and starting
    // date follow the day of storing, and the count begins again with the year.
    const TWorkSheet overnight = Store(slow);
    EXPECT_EQ(overnight.number, 2027000001);
    EXPECT_EQ(overnight.started, QDate(2027, 1, 1));
}

TEST_F(WorkSheets, PassThroughTheirStates)
{
    TWorkSheet sheet = Draft();
    // The check mark closes the sheet on a plain save, without the step that closes it.
    sheet.checked = sheet.hasLabour = true;
    sheet.labourQuantity = -3;
    sheet.labourPrice = {20, 40};
    sheet = Store(sheet);
    EXPECT_EQ(sheet.state, "Fechada");
    EXPECT_EQ(sheet.ended, QDate(2026, 3, 2));
    // A negative quantity of labour is stored without its sign.
    EXPECT_EQ(sheet.labourQuantity, 3);

    sheet = Store(sheet, TSheetStep::Reopen);
    EXPECT_TRUE(sheet.IsEditable());
    EXPECT_EQ(sheet.previousState, "Fechada");
    EXPECT_FALSE(sheet.ended.isValid());

    const int firstLine = sheet.lines[0].code;
    // Without labour its price is cleared when the sheet is stored, as the check on labourPrice
    // shows.
    sheet.hasLabour = false;
    sheet.lines[0].description += " de aço";
    sheet.lines[1] = {.description = "Portagem", .quantity = 4};
    // A blank line is dropped: three lines go in and two are stored.
    sheet.lines.emplace_back();
    sheet.checked = true;
    // Cancelling outweighs the check mark, which would otherwise close the sheet.
    sheet = Store(sheet, TSheetStep::Cancel);
    EXPECT_EQ(sheet.state, "Anulada");
    EXPECT_EQ(sheet.labourPrice, TMoney());
    ASSERT_EQ(sheet.lines.size(), 2u);
    // A line that was only changed must keep its code, because the line of a sale refers to its
    // source by it.
    EXPECT_EQ(sheet.lines[0].code, firstLine);
    EXPECT_EQ(sheet.lines[0].description, "Martelo de orelhas de aço");
    EXPECT_EQ(sheet.lines[1].description, "Portagem");
}

TEST_F(WorkSheets, LabourThatWouldNotBeChargedClosesNoSheet)
{
    TWorkSheet sheet = Draft();
    sheet.hasLabour = true;
    sheet.labourPrice = {75, 75};
    TFolhadeObraDlg card(Store(sheet), false, nullptr);
    card.show();
    const QString refusal =
        "A mão de obra tem valor mas não tem quantidade, e assim não seria cobrada.\n\n"
        "Indique a quantidade (1 para um preço fixo), ou tire o visto de \"Mão de obra\".";
    // The confirmation comes first and the refusal after it, so both are expected before the
    // click.
    answers.Expect("Dar a obra por terminada?", "Sim");
    answers.Expect(refusal);
    card.btTerminar->click();
    EXPECT_EQ(card.focusWidget(), card.edQuantidade);
    // Saving a checked sheet also closes it, so the same refusal has to guard this way.
    card.chkConferida->setChecked(true);
    answers.Expect(refusal);
    card.btGuardar->click();
    card.edQuantidade->SetValue(1);
    card.btGuardar->click();
    EXPECT_EQ(LoadWorkSheet(card.Sheet().code).value().state, "Fechada");

    // This is the draft from above and not the sheet in the card, so it is stored as another one.
    // With a price of zero the missing quantity loses nothing.
    sheet.checked = true;
    sheet.labourPrice = {};
    EXPECT_EQ(Store(sheet).state, "Fechada") << "labour that costs nothing";
}

TEST_F(WorkSheets, AFailureStoresNothingAndHoldsNoLock)
{
    TWorkSheet sheet = Draft();
    // The reference is too long for its column. It stands in the second line, so a sheet stored in
    // part would leave rows behind.
    sheet.lines[1].reference = QString(31, 'X');
    EXPECT_THROW((void)StoreWorkSheet(sheet, {}, TSheetStep::Close), EDatabaseError);
    // The caller's sheet keeps its state although closing was asked for, so it can be tried again.
    EXPECT_EQ(sheet.state, "Em Aberto");
    EXPECT_FALSE(RowExists("SELECT 1 FROM OBRAS UNION ALL SELECT 1 FROM OBRAS_REGISTOS"));
    // The lock on this row can be had only if the failed attempt no longer holds it.
    EXPECT_GT(TRowLock().Lock("SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE CODIGO_TIPO = 97 WITH LOCK"), 0);
}

TEST_F(WorkSheets, OneThatALostServerCommittedIsNotStoredTwice)
{
    const TWorkSheet stored = Store(Draft());
    std::optional<TWorkSheet> unconfirmed = stored;
    TWorkSheet again = Draft();
    // The last argument is a sheet whose storing was never confirmed. It is found in the database
    // with the same number, so the new draft takes over its code and number and no second sheet is
    // written.
    EXPECT_EQ(Outcome(StoreWorkSheet(again, {}, TSheetStep::Save, &unconfirmed)), "ok");
    EXPECT_EQ(again, stored);
    EXPECT_TRUE(unconfirmed) << "the user has to be told";

    // The code now belongs to a sheet with another number, which shows that the unconfirmed one
    // was lost. The draft is stored as a new sheet and the optional is emptied.
    unconfirmed->number = 2026000009;
    again = Draft();
    EXPECT_EQ(Outcome(StoreWorkSheet(again, {}, TSheetStep::Save, &unconfirmed)), "ok");
    EXPECT_EQ(again.number, 2026000002) << "after a power cut the code was another sheet's";
    EXPECT_FALSE(unconfirmed);
}

TEST_F(WorkSheets, WhatWasDeletedWhileItWasTypedIsNamed)
{
    TWorkSheet sheet = Draft();
    // The draft still carries the code of the client that is deleted here.
    DeleteRow("CLIENTES", {{"CODIGO_CLIENTE", sheet.client}});
    EXPECT_THAT(Outcome(StoreWorkSheet(sheet, {}, TSheetStep::Save)), HasSubstr("O cliente já não existe."));
    EXPECT_FALSE(RowExists("SELECT 1 FROM OBRAS"));
}

TEST_F(WorkSheets, OneThatWasInvoicedMeanwhileIsNotReopened)
{
    const TWorkSheet loaded = Store(Draft(), TSheetStep::Close);
    TSale sale = BusinessTest::Draft(ClientType::Invoice, garage, {{hammer}});
    // Ties the line of the invoice by hand to the first line of the sheet. The sheet's own code
    // appears in it with a minus sign as well.
    sale.doc.lines.rows[0].source = {-loaded.code, loaded.code, loaded.lines[0].code, 2};
    Issue(sale);

    TWorkSheet sheet = loaded;
    // The sheet as loaded is older than the invoice, so the stored state no longer matches it and
    // the reopening is refused.
    EXPECT_THAT(Outcome(StoreWorkSheet(sheet, loaded, TSheetStep::Reopen)), HasSubstr("noutro posto"));
    const TFolhadeObraDlg card(*LoadWorkSheet(loaded.code), false, nullptr);
    // The second line was never invoiced, so the sheet counts as imported in part.
    EXPECT_EQ(card.lbSituacao->text(), "Parcial.import.");
    for (const QPushButton *button : {card.btGuardar, card.btTerminar, card.btAnular, card.btReabrir})
        EXPECT_FALSE(button->isEnabled()) << button->text().toStdString();
}

TEST_F(WorkSheets, AreTypedWithArticlesAndFreeLines)
{
    // With two currencies and a rate of 2, the labour price of 10 typed below must show as 20 in
    // the second field.
    SetCompany({{"NMOEDAS", 2}, {"TAXA_CAMBIO", 2}});
    answers.Expect("Cliente", "Cancelar");
    TFolhadeObraDlg card(NewWorkSheet(), false, nullptr);
    card.show();
    // The card asks for the client by itself, but only after show has returned. Keys typed earlier
    // could go to the wrong window.
    ASSERT_EVENTUALLY(answers.Heard().size() == 1);
    Type(card, "Revisao\nmartelo\n3\n");
    answers.Expect("Artigo", "Cancelar");
    // Enter on a blank reference opens the list of articles, and once that is cancelled Lavagem
    // becomes a free line. In the next line Tab passes over the reference, and Vinho typed as a
    // description still finds its article.
    Type(card, "\nLavagem\n\n\tVinho\n\n");
    Type(card, "poa");
    answers.Expect("Falta escolher o artigo \"poa\"");
    // Down tries to leave a line whose reference has no article, which is refused until one is
    // chosen. Enter, further on, opens the list with the typed text as its search.
    QTest::keyClick(card.focusWidget(), Qt::Key_Down);
    answers.Expect("Artigo", [](QWidget *window) {
        auto *selection = qobject_cast<TSeleccaoDlg *>(window);
        EXPECT_EQ(selection->FPesquisa->text(), "poa") << "no article has this reference";
        selection->FPesquisa->clear();
        QTest::keyClicks(selection->FPesquisa, "pao");
        selection->FSel->click();
    });
    Type(card, "\n");
    card.DbGridDump->GoTo(0, TWorkSheetLineModel::Reference);
    Type(card, "poa");
    answers.Expect("Falta escolher o artigo \"poa\"");
    QTest::keyClick(card.focusWidget(), Qt::Key_Down);
    // Escape gives the first line its old reference back, so it is still the hammer when the sheet
    // is stored.
    QTest::keyClick(card.focusWidget(), Qt::Key_Escape);
    card.gbMaoObra->setChecked(true);
    card.edQuantidade->setFocus(Qt::TabFocusReason);
    Type(card, "1,5\n10\n");
    EXPECT_EQ(card.mao_de_obra2->Value(), 20);

    // The client was declined at the start. The sheet cannot be finished without one.
    answers.Expect("Indicar Cliente");
    card.btTerminar->click();
    answers.Expect("Cliente", [](QWidget *window) { qobject_cast<TSeleccaoDlg *>(window)->FSel->click(); });
    card.btCliente->click();
    SavePicture(&card, "folha-de-obra");
    card.btGuardar->click();

    const TWorkSheet sheet = LoadWorkSheet(card.Sheet().code).value();
    EXPECT_EQ(sheet.state, "Em Aberto");
    EXPECT_EQ(sheet.description, "Revisao");
    EXPECT_EQ(sheet.labourQuantity, 1.5);
    std::vector<std::tuple<int, QString, double>> lines;
    for (const TWorkSheetLine &line : sheet.lines)
        lines.emplace_back(line.article, line.description, line.quantity);
    EXPECT_EQ(lines, (decltype(lines){{hammer, "Martelo de orelhas", 3},
                                      {0, "Lavagem", 1},
                                      {wine, "Vinho tinto", 1},
                                      {bread, "Pão de mistura", 1}}));
}

// Each in a sheet of its own, whose first line is two hammers.
TEST_F(WorkSheets, WhatIsScannedOrMendedIsInvoiced)
{
    using TLines = std::vector<std::pair<int, double>>;
    // Each case works on the open card, and lines holds the article and quantity of what must be
    // stored afterwards.
    const struct
    {
        const char *what;
        std::function<void(TFolhadeObraDlg &)> type;
        TLines lines;
    } cases[] = {
        {"two codes at once",
         [](TFolhadeObraDlg &card) {
             // A scan adds a line of one unit even if the article is already on the sheet, so
             // hammers appear as 2 and 1 and not as 3.
             ScanInto(&card, "5601234567892");
             ScanInto(&card, "VINHO");
         },
         {{hammer, 2}, {hammer, 1}, {wine, 1}}},
        {"two codes in the description of the job, and one that no article has",
         [this](TFolhadeObraDlg &card) {
             // The codes arrive as if typed, yet the description has to keep its text without
             // their characters.
             card.edDescricao->setText("Torneira");
             card.edDescricao->setFocus();
             ScanInto(&card, "5601234567892");
             card.edDescricao->setFocus();
             answers.Expect("Artigo não encontrado.");
             ScanInto(&card, "VINHO");
             ScanInto(&card, "5600000000017");
             EXPECT_EQ(card.edDescricao->text(), "Torneira");
         },
         {{hammer, 2}, {hammer, 1}, {wine, 1}}},
        {"a code in the list of all articles",
         [this](TFolhadeObraDlg &card) {
             answers.Expect("Artigo", [](QWidget *list) {
                 ScanInto(list, "5601234567892");
                 static_cast<TSeleccaoDlg *>(list)->FSel->click();
             });
             card.DbGridDump->GoToNewLine();
             Type(card, "\n");
             // Timers and queued events get 200 ms to run before the sheet is saved.
             QTest::qWait(200);
         },
         {{hammer, 2}, {hammer, 1}}},
        {"a code on another line's reference",
         [](TFolhadeObraDlg &card) {
             // The scanned code must not replace the reference under the cursor. It goes to a new
             // line.
             card.DbGridDump->GoTo(0, TWorkSheetLineModel::Reference);
             ScanInto(&card, "5601234567892");
         },
         {{hammer, 2}, {hammer, 1}}},
        {"a reference that no article has, and then another",
         [this](TFolhadeObraDlg &card) {
             // After the list is cancelled the cursor is still on the reference, and the second
             // try replaces the first.
             answers.Expect("Artigo", "Cancelar");
             Type(card, "marttelo\nmartelo\n4\n");
         },
         {{hammer, 2}, {hammer, 4}}},
        {"another article, of which there are as many",
         [](TFolhadeObraDlg &card) {
             // The line changes its article and keeps the quantity of 2.
             card.DbGridDump->GoTo(0, TWorkSheetLineModel::Reference);
             Type(card, "pao\n");
         },
         {{bread, 2}}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        TWorkSheet sheet = Draft();
        sheet.lines.pop_back();
        TFolhadeObraDlg card(Store(sheet), false, nullptr);
        card.show();
        card.DbGridDump->setFocus();
        c.type(card);
        card.btGuardar->click();
        const TWorkSheet stored = LoadWorkSheet(card.Sheet().code).value();
        TLines lines;
        for (const TWorkSheetLine &line : stored.lines)
            lines.emplace_back(line.article, line.quantity);
        EXPECT_EQ(lines, c.lines);
    }
}

TEST_F(WorkSheets, WhatIsWrittenOnAnArticleIsAddedToItsDescription)
{
    // Text that already begins with the article's description, in whatever case, is not added to
    // it a second time. Other text follows after a dash, and empty text brings the description
    // back.
    const std::pair<const char *, const char *> cases[] = {{"martelo de orelhas novo", "Martelo de orelhas novo"},
                                                           {"Cabo trocado", "Martelo de orelhas - Cabo trocado"},
                                                           {"", "Martelo de orelhas"}};
    for (const auto &[typed, kept] : cases) {
        TWorkSheet sheet = Draft();
        // The model works on the lines of the sheet itself, so a submitted row can be read there.
        TWorkSheetLineModel lines(sheet.lines, nullptr);
        lines.setData(lines.index(0, TWorkSheetLineModel::Description), typed, Qt::EditRole);
        EXPECT_FALSE(lines.SubmitRow());
        EXPECT_EQ(sheet.lines[0].description, kept);
    }
}

TEST_F(WorkSheets, TheirListShowsWhatTheCardDid)
{
    Store(Draft(), TSheetStep::Close);
    // The list opens the card through this link.
    Links().showWorkSheet = ShowWorkSheet;
    answers.Expect("Folhas de Obra", [this](QWidget *window) {
        auto *list = qobject_cast<TGrlEdicao *>(window);
        // The card opens from within the list, so its answer is prepared here, before the click on
        // the edit button.
        answers.Expect("Oficina do Largo", "Reabrir");
        list->btEditar->click();
        // The list shows the new state without being opened again.
        EXPECT_EQ(list->QueryEdicao->Value("SITUACAO"), "Em Aberto");
        list->close();
    });
    ShowWorkSheetsList(nullptr);
}

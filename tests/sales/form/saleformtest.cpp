/*
 * Drives the whole sales form by keyboard, scanner and mouse, and checks the lines, the shown
 * total and the stored document. The fixture keeps one form at a time: New(), Open() or Show()
 * replaces it, Type() and Press() send keys to it, and Save() presses the button and returns the
 * code under which the document is read back. Typing and scanning differ only in pace, so
 * TypeAtPace() takes the pause between keys and the time each is held, in milliseconds. A dialog
 * has to be announced with answers.Expect() before the key or click that opens it, since it is
 * answered while that call is still running.
 */
#include "frame/data/appprops.h"
#include "frame/dialogs/seleccaodlg.h"
#include "frame/values/rounding.h"
#include "sales/dialogs/docauxdlg.h"
#include "sales/dialogs/escolherdatarecuperacaodocumentosdlg.h"
#include "sales/dialogs/numsseriedlg.h"
#include "sales/form/documentosaidadlg.h"
#include "sales/form/salecommands.h"
#include "sales/form/saleheading.h"
#include "sales/form/salelineentry.h"
#include "sales/form/salelinemenu.h"
#include "sales/form/saleparty.h"
#include "sales/form/saleterms.h"
#include "sales/form/saletotals.h"
#include "sales/import/saleduplicate.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "tests/frame/fakemainwindow.h"
#include "tests/sales/business.h"
#include "tests/support/eventually.h"
#include "tests/support/firebirdserver.h"
#include "tests/support/picture.h"
#include "tests/support/typing.h"

#include <QMenu>
#include <QTest>
#include <QToolTip>

using namespace SaleColumn;

// Two codes of 13 digits and one of 8, each with a valid check digit. The constructor gives the
// bread and the wine theirs.
static const QString HammerCode = "5601234567892";
static const QString BreadCode = "5600000000014";
static const QString WineCode = "96385074";

namespace {

class SaleForm : public BusinessTest
{
protected:
    SaleForm()
    {
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", bread}}, {{"REFERENCIA_COD_BARRAS", BreadCode}});
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"REFERENCIA_COD_BARRAS", WineCode}});
    }

    // The last form is destroyed here, if there is one. Keys go to the focused control, so the
    // window has to be active before anything is typed.
    void Show(TSale sale)
    {
        form = std::make_unique<TDocumentoSaidaDlg>(std::move(sale), nullptr);
        form->resize(1024, 720);
        form->show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
    }
    void New(TClientType type = ClientType::SimplifiedInvoice, int client = 0) { Show(Draft(type, client, {})); }
    void Open(int code, TSaleMode mode) { Show(*OpenSale(code, mode, ask)); }

    void Type(const QString &keys) { TypeInto(form.get(), keys); }
    void Type(QWidget *control, const QString &keys)
    {
        Type("");
        control->setFocus(Qt::TabFocusReason);
        Type(keys);
    }
    void Press(Qt::Key key, Qt::KeyboardModifiers held = {}) { QTest::keyClick(form->focusWidget(), key, held); }
    void GoTo(int row, int column) { ASSERT_TRUE(form->entry->DBGridDump->GoTo(row, column)); }

    std::pair<int, int> Cursor() const
    {
        const QModelIndex cell = form->entry->DBGridDump->currentIndex();
        return {cell.row(), cell.column()};
    }
    // "2 MARTELO, 1 PAO" as the sale has them; a line without an article by its description.
    std::string Lines() const
    {
        QStringList lines;
        for (const TDocLine &line : form->Sale().doc.lines.rows)
            lines << QString::number(double(line.quantity)) + ' ' + (line.article ? line.reference : line.description);
        return lines.join(", ").toStdString();
    }
    // A total that cannot be read gives -1, which no test expects.
    double ShownTotal() const { return double(VarToFloatDef(form->totals->total.first->text(), -1)); }
    // For a sale that is expected to go through: the form must close at the first press. A test
    // that expects a refusal or a question of its own clicks btnGuardar directly or announces the
    // question first.
    int Save()
    {
        form->btnGuardar->click();
        EXPECT_FALSE(form->isVisible());
        return form->Sale().doc.code;
    }

    std::unique_ptr<TDocumentoSaidaDlg> form;
};

}  // namespace

TEST_F(SaleForm, ThreeScannedArticlesAreSoldWithoutTheMouse)
{
    New();
    Type(HammerCode + '\n' + BreadCode + '\n' + WineCode + '\n');
    EXPECT_EQ(Lines(), "1 MARTELO, 1 PAO, 1 VINHO");
    // 10 with 23% VAT, 2 with 6% and 5 with 13%: 12.30 + 2.12 + 5.65.
    EXPECT_DOUBLE_EQ(ShownTotal(), 20.07);
    SavePicture(form.get(), "sale");

    answers.Expect("Fatura simplificada", [](QWidget *preview) { preview->close(); });
    // Ctrl+Enter issues and prints, which opens the preview announced above.
    Press(Qt::Key_Return, Qt::ControlModifier);
    ASSERT_EQ(form->result(), mrOk);
    const TClientDoc doc = Stored(form->Sale().doc.code);
    EXPECT_EQ(doc.name, "Consumidor final");
    EXPECT_EQ(doc.issue.number, 2601000001);
    EXPECT_EQ(doc.lines.rows.size(), 3u);
    EXPECT_EQ(Stock(wine), 99);
}

TEST_F(SaleForm, WhatTheGridShowsIsWhatIsIssued)
{
    // With a maximum discount of 10%, the 25% typed below becomes 10%. A typed description is put
    // behind the article's own: "Martelo - Oferta".
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"DESCRICAO", "Martelo"}, {"ART_DESC_MAX", 10}});
    New();
    Type(HammerCode + '\n');
    const auto shown = [this](int column) { return form->entry->QueryDocDump->index(0, column).data().toString(); };

    GoTo(0, Description);
    answers.Expect("A linha fica \"Martelo - Engano\"");
    Type("Engano\n");
    // Escape takes back the description that the message has just announced.
    Press(Qt::Key_Escape);
    EXPECT_EQ(shown(Description), "Martelo");

    // Straight from the cell to the button.
    for (const auto &[column, typed, told] :
         {std::tuple(Description, "Oferta", "A linha fica"), {Discount1, "25", "O desconto máximo"}}) {
        GoTo(0, column);
        Type(typed);
        answers.Expect(told);
        // The press enters the open cell first, and that changes the value to something other than
        // what was typed. The form therefore stays open, so that the user can see it before
        // issuing.
        form->btnGuardar->click();
        ASSERT_TRUE(form->isVisible()) << typed;
    }
    EXPECT_EQ(shown(Description) + ' ' + shown(Discount1), "Martelo - Oferta 10%");
    const double readOut = ShownTotal();
    const TClientDoc doc = Stored(Save());
    // The stored total has to be the one that could be read out to the customer before the button
    // was pressed.
    EXPECT_NEAR(doc.totals.total.first, readOut, 0.001);
    const TDocLine &issued = doc.lines.rows.at(0);
    EXPECT_EQ(issued.description, "Martelo - Oferta");
    EXPECT_EQ(issued.discounts[0], 10);
}

TEST_F(SaleForm, AScanIsOneMoreArticleWhereverTheCursorStands)
{
    New();
    Type("martelo\n");
    ASSERT_EQ(Cursor(), std::pair(0, int(Quantity)));
    Type(WineCode + '\n');
    // None of these cells may take the code as its value. The price of the first line is still 10
    // afterwards, and each scan has become a line at the end.
    for (const int column : {Reference, Description, Price1, SubTotal1}) {
        GoTo(0, column);
        Type(BreadCode + '\n');
    }
    EXPECT_EQ(Lines(), "1 MARTELO, 1 VINHO, 1 PAO, 1 PAO, 1 PAO, 1 PAO");
    EXPECT_EQ(form->Sale().doc.lines.rows[0].price.first, 10);
    EXPECT_EQ(Cursor(), std::pair(6, int(Reference)));
    // What was begun there is not swallowed without a word.
    TypeAtPace(form.get(), "3", 90, 70);
    answers.Expect("\"3\" não foi lançado");
    ScanInto(form.get(), WineCode);
    EXPECT_EQ(Lines(), "1 MARTELO, 1 VINHO, 1 PAO, 1 PAO, 1 PAO, 1 PAO, 1 VINHO");
}

// Each code ends in two Enters. The second falls on the new line and must neither add another, nor
// alter a quantity, nor open a list.
TEST_F(SaleForm, AScannersSecondEnterOpensNothing)
{
    New();
    for (const QString &code : {WineCode, BreadCode, QString("MARTELO"), QString("VINHO"), QString("PAO")})
        TypeAtPace(form.get(), code + "\n\n", 8, 4);
    EXPECT_EQ(Lines(), "1 VINHO, 1 PAO, 1 MARTELO, 1 VINHO, 1 PAO");
}

TEST_F(SaleForm, AScannerMayPressAllItsKeysWithinAMillisecond)
{
    // One key lost from 3300 would give 300, which is an article too. A dropped key would then
    // sell the wrong one, and Lines() would show it.
    AddArticle("3300", "Broca", 18, Normal);
    AddArticle("300", "Bucha", 7, Normal);
    New();
    // No pause and no holding time: the keys have no distance in time by which they could be told
    // apart.
    TypeAtPace(form.get(), "3300\n3300\n3300\n", 0, 0);
    EXPECT_EQ(Lines(), "1 3300, 1 3300, 1 3300");
}

TEST_F(SaleForm, ALetterWithItsAccentBeginsACell)
{
    New();
    // A composed letter arrives from the input method as an event of its own and not as a key
    // press. It has to open the cell as a key does, and the letters that follow are added to it.
    QInputMethodEvent letter;
    letter.setCommitString("Á");
    QCoreApplication::sendEvent(form->focusWidget(), &letter);
    Type("gua");
    const auto *cell = qobject_cast<QLineEdit *>(form->focusWidget());
    ASSERT_TRUE(cell);
    EXPECT_EQ(cell->text(), "Água");
    Press(Qt::Key_Escape);
}

TEST_F(SaleForm, WhatIsScannedWhileTheCursorIsInTheTaxNumberIsSold)
{
    // The field may be empty, half filled or complete. In each case it must hold the same text
    // after the two scans as before them.
    for (const QString before : {"", "2999", "212345673", "299999998"}) {
        SCOPED_TRACE(before.toStdString());
        New();
        form->party->NIF->setFocus(Qt::TabFocusReason);
        TypeAtPace(form.get(), before, 90, 60);
        ScanInto(form.get(), BreadCode);
        ScanInto(form.get(), WineCode);
        EXPECT_EQ(form->party->NIF->text(), before);
        TypeAtPace(form.get(), "martelo\n", 90, 60);
        EXPECT_EQ(Lines(), "1 PAO, 1 VINHO, 1 MARTELO") << "the keyboard has gone with them";
        form->party->NIF->setFocus(Qt::TabFocusReason);
        // The same number at a scanner's pace, but no article has it: it belongs in the field and
        // replaces what is selected.
        form->party->NIF->selectAll();
        ScanInto(form.get(), "299999998");
        EXPECT_EQ(Stored(Save()).taxNumber, "299999998") << "which some customers have on a card";
    }
}

// A scanned code is sold if an article has it, and the field gets its former text back. An unknown
// code such as 4712 stays where it was read. In an empty reference field the short 4711 stays as
// well, though an article has it, while full barcodes are sold. At a hand's pace, or in a credit
// note, even a barcode remains text.
TEST_F(SaleForm, ATextOfTheHeadKeepsAScannedCodeOnlyIfNoArticleHasIt)
{
    using namespace ClientType;
    AddArticle("4711", "Colónia", 8, Normal);
    const QString goods = BreadCode + '\n' + WineCode + '\n';
    constexpr quint64 Hand = 90, Scanner = 4;
    const struct
    {
        TClientType type;
        const char *field;
        QString typed;
        QString read;
        QString holds;
        const char *sold;
        quint64 pause = Scanner;
    } cases[] = {
        {SimplifiedInvoice, "edVossaRef", "Obra 7", goods, "Obra 7", "1 PAO, 1 VINHO"},
        {SimplifiedInvoice, "edVossaRef", "Obra 7", "4711\t", "Obra 7", "1 4711"},
        {SimplifiedInvoice, "edVossaRef", "Obra ", "4712\n", "Obra 4712", ""},
        {SimplifiedInvoice, "edVossaRef", "", goods, "", "1 PAO, 1 VINHO"},
        {SimplifiedInvoice, "edVossaRef", "", "4711\n", "4711", ""},
        {SimplifiedInvoice, "edVossaRef", "", BreadCode + '\n', BreadCode, "", Hand},
        {CreditNote, "edVossaRef", "Obra ", BreadCode + '\n', "Obra " + BreadCode, ""},
        {TransportGuide, "lstMatric", "12-ab-3", goods, "12-AB-3", "1 PAO, 1 VINHO"},
        {TransportGuide, "Hora", "1745", goods, "17:45", "1 PAO, 1 VINHO"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(QString("\"%1\" behind \"%2\" in %3").arg(c.read, c.typed, c.field).toStdString());
        New(c.type, c.type == SimplifiedInvoice ? 0 : bakery);
        auto *field = FindComponent<QWidget>(form.get(), c.field);
        // The field may lie on a tab that is not in front, and a hidden one cannot take the focus.
        for (int tab = 0; tab < form->TabEnderecos->count() && !field->isVisible(); ++tab)
            form->TabEnderecos->setCurrentIndex(tab);
        field->setFocus(Qt::TabFocusReason);
        TypeAtPace(form.get(), c.typed, Hand, 60);
        TypeAtPace(form.get(), c.read, c.pause, c.pause / 2);
        // Some fields are a line edit themselves; others, such as the time, contain one.
        const auto *line = qobject_cast<QLineEdit *>(field);
        EXPECT_EQ((line ? line : field->findChild<QLineEdit *>())->text(), c.holds);
        EXPECT_EQ(Lines(), c.sold);
    }
}

TEST_F(SaleForm, AKeyThatStaysDownSellsAndDeletesOnce)
{
    // The Enter stays down for a second and a half, long enough for it to repeat. It must count
    // once, and so must Ctrl+Delete, which would otherwise empty the whole sale.
    constexpr quint64 Held = 1500;
    New();
    for (const QString &code : {BreadCode, WineCode, HammerCode}) {
        TypeAtPace(form.get(), code, 4, 2);
        TypeAtPace(form.get(), "\n", 4, Held, 0);
    }
    EXPECT_EQ(Lines(), "1 PAO, 1 VINHO, 1 MARTELO");
    for (const char *left : {"1 VINHO, 1 MARTELO", "1 MARTELO"}) {
        GoTo(0, Quantity);
        TypeAtPace(form.get(), QChar(CtrlDelete), 90, Held);
        EXPECT_EQ(Lines(), left);
    }
}

TEST_F(SaleForm, AnArticleThatIsScannedWhileTheServerIsAwayIsNamed)
{
    TDatabase::Main().Disconnect();
    // The database moves to a real server, since that can be killed and restarted while the form
    // is open.
    TFirebirdServer server;
    ASSERT_TRUE(QFile::copy(database.Path(), server.FilePath("dados.fdb")));
    TDatabase::Main().Connect(server.Login());
    New();
    Type("PAO\n");
    ASSERT_EQ(Cursor(), std::pair(0, int(Quantity)));
    server.Kill();
    // The user has already put the article in the bag, so the message names the code. The same
    // scan after the restart is sold, and the line from before is still there.
    answers.Expect("O código " + WineCode + " não foi lançado.");
    ScanInto(form.get(), WineCode);
    server.Restart();
    ScanInto(form.get(), WineCode);
    EXPECT_EQ(Lines(), "1 PAO, 1 VINHO");
    // The form belongs to the fixture and would outlive the server, which is local to this test.
    form.reset();
    TDatabase::Main().Disconnect();
}

TEST_F(SaleForm, AScannedWordIsOneMoreArticleToo)
{
    AddEcoTax(hammer, "ER", "REEE", 0.5);
    Show(Draft(ClientType::SimplifiedInvoice, 0, {{hammer}, {bread}}));
    // Row 1 is the hammer's recycling tax, which cannot be replaced either. A word at a scanner's
    // pace replaces no line but is added at the end, three times.
    for (const int row : {0, 1, 2}) {
        GoTo(row, Reference);
        ScanInto(form.get(), "VINHO");
    }
    EXPECT_EQ(Lines(), "1 MARTELO, 1 REEE, 1 PAO, 1 VINHO, 1 VINHO, 1 VINHO");
}

TEST_F(SaleForm, WhatIsScannedWhileAnArticleIsChosenIsSoldToo)
{
    // Two articles now share this barcode, so scanning it opens the list to choose from.
    AddArticle("VINHO2", "Vinho branco", 5, Intermediate, {{"REFERENCIA_COD_BARRAS", WineCode}});
    New();
    answers.Expect("Seleção de Artigo", [](QWidget *selection) {
        auto *dialog = static_cast<TSeleccaoDlg *>(selection);
        // What is read while the list is open waits for its turn. The choice between the wines
        // stays open, and the two other articles are sold after it.
        ScanInto(dialog, BreadCode);
        dialog->FPesquisa->setFocus();
        ScanInto(dialog, HammerCode);
        ASSERT_TRUE(dialog->isVisible()) << "which wine it is";
        dialog->FSel->click();
    });
    ScanInto(form.get(), WineCode);
    form->activateWindow();
    // The waiting codes are entered once the form is active again, some time after the list has
    // closed; hence the waiting here and below.
    ASSERT_EVENTUALLY(Lines() == "1 VINHO, 1 PAO, 1 MARTELO");

    // Opened with F3, the list has no search yet: the first code is looked up in it, and the
    // second waits.
    answers.Expect("Seleção de Artigo", [](QWidget *list) {
        ScanInto(list, WineCode);
        ScanInto(list, BreadCode);
        ASSERT_TRUE(list->isVisible()) << "which wine it is";
        static_cast<TSeleccaoDlg *>(list)->FSel->click();
    });
    Press(Qt::Key_F3);
    form->activateWindow();
    ASSERT_EVENTUALLY(Lines() == "1 VINHO, 1 PAO, 1 MARTELO, 1 VINHO, 1 PAO");

    answers.Expect("Seleção de Artigo", [](QWidget *list) {
        auto *dialog = static_cast<TSeleccaoDlg *>(list);
        ScanInto(list, WineCode);
        // The wine is given up by typing another search over it. It is not sold, whereas the bread
        // read afterwards is.
        dialog->FPesquisa->selectAll();
        QTest::keyClicks(dialog->FPesquisa, "MART");
        ASSERT_EVENTUALLY(dialog->QuerySel->RecordCount() == 1);
        ScanInto(list, BreadCode);
        dialog->FSel->click();
    });
    Press(Qt::Key_F3);
    form->activateWindow();
    ASSERT_EVENTUALLY(Lines() == "1 VINHO, 1 PAO, 1 MARTELO, 1 VINHO, 1 PAO, 1 MARTELO, 1 PAO");
}

TEST_F(SaleForm, WhatIsScannedOverAChoiceGroupPicksAnAlternativeOrIsSoldNext)
{
    // A group is not sold itself. Its alternatives, wine and bread, are offered in a list.
    const int group = AddArticle("PRENDA", "Prenda", 0, Normal, {{"TIPO_COMPOSTO", TComposite::ChoiceGroup}});
    for (const int article : {wine, bread})
        InsertRow("COMPOSTO", {{"ID_EMPRESA", 1}, {"CODIGO_REFERENTE", group}, {"ID_ARTIGO", article}});
    // As other articles begin, and their descriptions.
    AddArticle("PA", "Pilha", 2, Normal);
    AddArticle("TINTO", "Corante", 3, Normal);
    for (const char *field : {"0", "1", "3"}) {
        SCOPED_TRACE(field);
        // The list remembers the field that was last searched. The test runs with three of them,
        // and the scans must leave the remembered one as it was.
        std::ignore = SetAppProp("LAST_SEL_1", {.prop1 = field});
        New();
        answers.Expect("Seleção de Artigo", [](QWidget *selection) {
            auto *dialog = static_cast<TSeleccaoDlg *>(selection);
            QTest::keyClick(dialog->focusWidget(), Qt::Key_Down);
            const int chosen = dialog->QuerySel->Value("ID_ARTIGO").toInt();
            // None of these is an alternative of the group. They may not move the highlighted row
            // or alter the search, and they are sold afterwards, in the order in which they were
            // read.
            const auto scanOthers = [&] {
                for (const QString &code : {HammerCode, QString("PA"), QString("TINTO")})
                    ScanInto(dialog, code);
                ASSERT_TRUE(dialog->isVisible()) << "which present it is";
            };
            scanOthers();
            EXPECT_EQ(dialog->QuerySel->Value("ID_ARTIGO").toInt(), chosen);
            QTest::keyClicks(dialog->FPesquisa, "VI");
            ASSERT_EVENTUALLY(dialog->QuerySel->RecordCount() == 1);
            scanOthers();
            EXPECT_EQ(dialog->FPesquisa->text(), "VI");
            EXPECT_EQ(dialog->QuerySel->RecordCount(), 1);
            // The bread is an alternative: its code picks it and closes the list, even though the
            // search for "VI" shows just one row.
            ScanInto(dialog, BreadCode);
        });
        ScanInto(form.get(), "PRENDA");
        form->activateWindow();
        // First the chosen bread, then the three others twice, as they were scanned before and
        // after the search.
        ASSERT_EVENTUALLY(Lines() == "1 PAO, 1 MARTELO, 1 PA, 1 TINTO, 1 MARTELO, 1 PA, 1 TINTO");
        EXPECT_EQ(GetAppProp("LAST_SEL_1").prop1, field);
    }
}

TEST_F(SaleForm, ACodeThatIsScannedOverAnAmountThatCannotBeReadIsNamed)
{
    New();
    Type(HammerCode + '\n');
    GoTo(0, Quantity);
    // "12/3" is no number, so the cell cannot be closed and the code has nowhere to go. It is
    // named instead of lost, and Escape then gives back the quantity 1.
    Type("12/3");
    answers.Expect("O código " + BreadCode + " não foi lançado.");
    ScanInto(form.get(), BreadCode);
    form->activateWindow();
    Press(Qt::Key_Escape);
    EXPECT_EQ(Lines(), "1 MARTELO");
}

// Goes round the whole chain of controls and scans once with each in focus. Controls that take
// text themselves are left out, as other tests deal with them. A list must keep its choice
// although digits could search in it.
TEST_F(SaleForm, AScanReachesTheLinesFromWhicheverControlHasTheFocus)
{
    SetCompany({{"CB_PESOVALOR", false}});
    AddArticle("00713", "Queijo curado", 18, Reduced);
    New();
    ASSERT_TRUE(form->entry->rbInterna->isChecked());
    Press(Qt::Key_B, Qt::AltModifier);
    ASSERT_EVENTUALLY(form->entry->rbCodBarras->isChecked());
    ScanInto(form.get(), BreadCode);
    Type(WineCode + '\n');
    EXPECT_EQ(Lines(), "1 PAO, 1 VINHO");

    form->entry->rbCodBarras->setFocus(Qt::TabFocusReason);
    Press(Qt::Key_Left);
    EXPECT_TRUE(form->entry->rbFornecedor->hasFocus()) << "one more option lies ahead";

    // The two codes already sold above.
    int scans = 2;
    for (QWidget *control = form->nextInFocusChain(); control != form.get(); control = control->nextInFocusChain()) {
        const bool takesText = control->inherits("QLineEdit") || control->inherits("QAbstractSpinBox")
                               || control->inherits("QAbstractItemView");
        if (!(control->focusPolicy() & Qt::TabFocus) || !control->isVisible() || !control->isEnabled() || takesText)
            continue;
        SCOPED_TRACE(control->objectName().toStdString());
        const auto *list = qobject_cast<QComboBox *>(control);
        const int chosen = list ? list->currentIndex() : -1;
        control->setFocus(Qt::TabFocusReason);
        ScanInto(form.get(), "00713");
        EXPECT_EQ(form->Sale().doc.lines.rows.size(), size_t(++scans));
        EXPECT_EQ(form->Sale().doc.lines.rows.back().reference, "00713");
        EXPECT_EQ(list ? list->currentIndex() : -1, chosen);
    }
    // Makes sure that the loop found at least five controls, as it would pass without having tried
    // one.
    EXPECT_GT(scans, 6);
}

// With the barcode option chosen, a number after an article could be its quantity or the next
// code. After a typed article, 12 is a quantity even at a scanner's pace; after a scanned one it
// is the article with the barcode 12. In a label of the scale, 28 00713 00450 9, the second group
// is the article and the third its weight in grams: 0.45.
TEST_F(SaleForm, WhereBarcodesAreExpectedAQuantityStillFollowsATypedArticle)
{
    SetCompany({{"CB_PESOVALOR", true}});
    AddArticle("6", "Prego", 1, Normal, {{"REFERENCIA_COD_BARRAS", "12"}});
    AddArticle("COPO", "Copo", 2, Normal, {{"REFERENCIA_COD_BARRAS", "7015"}});
    AddArticle("00713", "Queijo curado", 18, Reduced);
    constexpr quint64 Hand = 120, Scanner = 4;
    const struct
    {
        const char *name;
        std::vector<std::pair<QString, quint64>> typed;
        const char *sold;
    } cases[] = {
        {"a reference", {{"martelo\n6\n", Hand}}, "6 MARTELO"},
        {"a quick quantity", {{"martelo\n", Hand}, {"12\n", Scanner}}, "12 MARTELO"},
        {"a barcode of the house by hand", {{"7015\n6\n", Hand}}, "6 COPO"},
        {"the same, scanned", {{"7015\n", Scanner}, {"7015\n", Scanner}, {"12\n", Scanner}}, "1 COPO, 1 COPO, 1 6"},
        {"barcodes by hand", {{BreadCode + '\n' + WineCode + '\n', Hand}}, "1 PAO, 1 VINHO"},
        {"labels of the scale", {{"2800713004509\n", Scanner}, {"2800713012504\n", Hand}}, "0.45 00713, 1.25 00713"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        New();
        form->entry->rbCodBarras->click();
        for (const auto &[keys, pause] : c.typed)
            TypeAtPace(form.get(), keys, pause, pause / 2);
        EXPECT_EQ(Lines(), c.sold);
    }
}

// A pause after the first character makes it look like a letter typed to search the list. Once the
// rest of the code follows, the list has to return to its earlier choice and the whole code must
// be sold, including the T.
TEST_F(SaleForm, AScannerThatRestsAfterItsFirstCharacterChangesNoList)
{
    AddArticle("12", "Pilha", 18, Normal);
    AddArticle("T12", "Tomada", 7, Normal);
    New();
    TKeyCombo *list = form->terms->MODO_PAG;
    const int chosen = list->currentIndex();
    list->setFocus(Qt::TabFocusReason);
    // The events carry their own times, which are moved on together with the real pause; press and
    // release are 2 ms apart.
    quint64 time = 1'000'000;
    for (const QChar key : QString("T12\r")) {
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            const int code = key == '\r' ? int(Qt::Key_Return) : int(key.unicode());
            QKeyEvent event(type, code, {}, key.unicode(), 0, 0, QString(key));
            event.setTimestamp(time += 2);
            QCoreApplication::sendEvent(form->windowHandle(), &event);
        }
        if (key == 'T') {
            QTest::qWait(90);
            time += 90;
        }
    }
    EXPECT_EQ(Lines(), "1 T12");
    EXPECT_EQ(list->currentIndex(), chosen);
}

// The counterpart of the test above: letters at a hand's pace select the entry, and the focus
// stays in the list.
TEST_F(SaleForm, AListStillFindsAChoiceByItsLetters)
{
    New();
    TKeyCombo *list = form->terms->MODO_PAG;
    const int before = list->currentIndex();
    const QString last = list->itemText(list->count() - 1);
    list->setFocus(Qt::TabFocusReason);
    TypeAtPace(form.get(), last.left(3).toLower(), 90, 60);
    ASSERT_EVENTUALLY(list->currentText() == last);
    EXPECT_NE(list->currentIndex(), before);
    EXPECT_TRUE(list->hasFocus());
}

TEST_F(SaleForm, ALabelOfTheHouseIsAnArticleInWhicheverCellItIsScanned)
{
    SetCompany({{"IVA_INC", true}});
    AddArticle("1500", "Rolha", 1, Normal);
    AddArticle("7000", "Copo", 2, Normal);
    AddArticle("A-100/B", "Saca-rolhas", 5, Normal);
    New();
    Type("PAO\n3\n");
    // The cursor now waits for a discount, so 1500 could be taken for one. The discount must still
    // be 0 at the end.
    ASSERT_EQ(Cursor(), std::pair(0, int(Discount1)));
    ScanInto(form.get(), "1500");
    EXPECT_EQ(Cursor(), std::pair(2, int(Reference)));
    for (const int column : {Quantity, Price1, Unit, VAT, SubTotal1}) {
        GoTo(0, column);
        // The unit is a text, so there a code with letters and signs is tried; in the other cells
        // the digits could be a value.
        ScanInto(form.get(), column == Unit ? "A-100/B" : "7000");
    }
    EXPECT_EQ(Lines(), "3 PAO, 1 1500, 1 7000, 1 7000, 1 A-100/B, 1 7000, 1 7000");
    EXPECT_EQ(form->Sale().doc.lines.rows[0].discounts[0], 0);

    // The quantity that waits for its Enter is kept.
    GoTo(1, Quantity);
    // A 12 typed by hand and left without its Enter is entered as the quantity before the scanned
    // hammer is added.
    TypeAtPace(form.get(), "12", 90, 70);
    ScanInto(form.get(), "MARTELO");
    // A word, a number and a barcode with a wrong check digit, none of them an article. Each is
    // named, and the quantity of 3 remains.
    for (const char *code : {"ROLHAS", "1600", "5601234567890"}) {
        GoTo(0, Quantity);
        answers.Expect(QString("Artigo não encontrado.\r\r") + code);
        ScanInto(form.get(), code);
    }
    EXPECT_EQ(form->entry->QueryDocDump->index(0, Quantity).data().toString(), "3");
    EXPECT_EQ(Lines(), "3 PAO, 12 1500, 1 7000, 1 7000, 1 A-100/B, 1 7000, 1 7000, 1 MARTELO");
}

TEST_F(SaleForm, AQuickHandTypesAValueAndNoCode)
{
    // These articles are there to be confused with quantities: if 5 or 15 were taken for a scan, a
    // line would be added and the quantity would stay.
    AddArticle("15", "Rolha", 1, Normal);
    AddArticle("5", "Copo", 2, Normal);
    New();
    Type("PAO\n");
    // In the second case the keys are held for 70 ms but follow each other every 20, so the next
    // goes down before the last comes up. That overlap, or the lack of other signs of a code, must
    // keep even the quickest digits in the quantity.
    const struct
    {
        const char *hand;
        quint64 pause;
        quint64 hold;
    } cases[] = {{"one finger after the other", 60, 50},
                 {"rolled over the keys", 20, 70},
                 {"a light touch", 45, 15},
                 {"a keypad that types by itself", 5, 2}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.hand);
        for (const char *typed : {"5", "15", "150"}) {
            GoTo(0, Quantity);
            TypeAtPace(form.get(), QString(typed) + '\n', c.pause, c.hold);
            EXPECT_EQ(Lines(), std::string(typed) + " PAO");
        }
    }
    GoTo(0, Quantity);
    // Digits that are scanned behind a typed 2 do not make 215: the 2 is entered and 15 is sold. A
    // subtotal takes no typing, so there the same digits are a code without more ado.
    TypeAtPace(form.get(), "2", 90, 70);
    ScanInto(form.get(), "15");
    GoTo(0, SubTotal1);
    ScanInto(form.get(), "15");
    EXPECT_EQ(Lines(), "2 PAO, 1 15, 1 15") << "no more than two were typed, and no subtotal can be";
}

// Sixty milliseconds a key is the pace of a hand, but nobody writes a quantity of 102 as 00102.
// The leading noughts tell that it is an article.
TEST_F(SaleForm, AReferenceWithLeadingNoughtsIsNoQuantityHoweverSlowTheScanner)
{
    AddArticle("00102", "Queijo", 3, Reduced);
    New();
    Type("PAO\n");
    TypeAtPace(form.get(), "00102\n", 60, 30);
    EXPECT_EQ(Lines(), "1 PAO, 1 00102");
}

// The total follows a cell while it is still open. Five hammers make 61.50 and the bread 2.12. A
// quantity of -3 counts as 3, hence 36.90; a discount of 50% is held to the maximum of 10%, so
// 61.50 becomes 55.35 and the total 57.47.
TEST_F(SaleForm, TheTotalIsThatOfTheInvoiceWhateverIsBeingTyped)
{
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ART_DESC_MAX", 10}});
    New();
    Type("PAO\n\n");
    Press(Qt::Key_Down);
    Type("MARTELO\n5\n");
    ASSERT_DOUBLE_EQ(ShownTotal(), 2.12 + 61.5);
    const struct
    {
        int column;
        const char *keys;
        double total;
    } cases[] = {{Quantity, "0", 2.12},         {Quantity, "0\n", 2.12}, {Quantity, "2", 2.12 + 24.6},
                 {Quantity, "-3", 2.12 + 36.9}, {Price1, "1", 8.27},     {Discount1, "5", 60.55},
                 {Discount1, "50", 57.47},      {VAT, "6", 2.12 + 53}};
    for (const auto &c : cases) {
        SCOPED_TRACE(std::string(c.keys) + " in column " + std::to_string(c.column));
        GoTo(1, c.column);
        Type(c.keys);
        ASSERT_EVENTUALLY(std::abs(ShownTotal() - c.total) < 0.001);
        // Typing a nought may not remove the line while the cell can still be taken back.
        EXPECT_EQ(form->Sale().doc.lines.rows.size(), 2u);
        Press(Qt::Key_Escape);
        // The first Escape closes the cell and the second restores the line, if it is still being
        // edited. The total must return to 63.62 before the next case.
        if (form->entry->QueryDocDump->EditedRow() >= 0)
            Press(Qt::Key_Escape);
        ASSERT_EVENTUALLY(std::abs(ShownTotal() - 63.62) < 0.001);
    }

    GoTo(1, Quantity);
    Type("0\n");
    EXPECT_EQ(form->entry->QueryDocDump->index(1, SubTotal1).data().toString(), "");
    // A line without a quantity is asked about before issuing. With "Sim" only the bread is
    // charged.
    answers.Expect("não tem quantidade", "Sim");
    EXPECT_DOUBLE_EQ(double(Stored(Save()).totals.total.first), 2.12);
}

// Setting an imported line to nought means that it is not taken. If the line is part of a kit, its
// title and closing line go as well, since they would be left with nothing between them.
TEST_F(SaleForm, AnImportedLineThatIsGivenNothingLeavesWithItsKit)
{
    const int basket = AddComposite("Cesto", TComposite::AtSale, {{bread, 4}});
    const int order = Issue(ClientType::Order, bakery, {{hammer}, {basket}});
    TSale sale = Draft(ClientType::Invoice, bakery, {});
    TakeLines(sale, order);
    Show(sale);
    ASSERT_EQ(Lines(), "1 MARTELO, 0 Cesto, 4 PAO, 0 \u00a0");
    GoTo(2, Quantity);
    Type("0");
    // While the 0 is still being typed the kit already counts for nothing, leaving the hammer's
    // 12.30. The lines go only with the Enter.
    ASSERT_EVENTUALLY(ShownTotal() == 12.3);
    Type("\n");
    EXPECT_EQ(Lines(), "1 MARTELO");
    GoTo(0, Quantity);
    Type("0");
    ASSERT_EVENTUALLY(ShownTotal() == 0);
    Type("\n");
    EXPECT_EQ(Lines(), "");
}

TEST_F(SaleForm, AScannersEnterNeitherDismissesAWarningNorIssues)
{
    New();
    // A scanner's Enter must not close a message that nobody has read yet. The same holds for an
    // Enter that ends something typed, as in "s"; one pressed by itself closes it.
    answers.Expect("Artigo não encontrado.", [](QWidget *message) {
        ScanInto(message, HammerCode);
        ScanInto(message, BreadCode);
        // A hand may have meant the cell that the message has interrupted.
        TypeAtPace(message, "12\n", 160, 70);
        TypeAtPace(message, "caixas\n", 160, 70);
        EXPECT_TRUE(message->isVisible());
        TypeInto(message, "s\n");
        EXPECT_TRUE(message->isVisible());
        TypeInto(message, "\n");
    });
    answers.Expect("\"12 caixas\" foi escrito sobre outra janela");
    Type("5600000000991\n");
    form->activateWindow();
    ASSERT_EVENTUALLY(Lines() == "1 MARTELO, 1 PAO") << "what was scanned over the message is in the bag too";
    // What was typed by hand is not sold on a guess but named in a message of its own.
    ASSERT_EVENTUALLY(answers.Heard().last().contains("\"12 caixas\" foi escrito sobre outra janela"));
    Type(WineCode + '\n');
    EXPECT_EQ(Lines(), "1 MARTELO, 1 PAO, 1 VINHO");

    Type(form->party->Nome, "Ana\n\n");
    EXPECT_EQ(form->focusWidget(), form->entry->DBGridDump) << "from the tax number straight to the lines";
    form->terms->FVendedor->setFocus();
    // Enter leads from field to field and ends in the grid. At no point may it press the button
    // that issues, so the document still has the code 0.
    for (int field = 0; field < 10 && form->focusWidget() != form->entry->DBGridDump; ++field)
        Press(Qt::Key_Return);
    EXPECT_EQ(form->focusWidget(), form->entry->DBGridDump);
    EXPECT_EQ(form->Sale().doc.code, 0);
}

TEST_F(SaleForm, LinesAreTypedMendedReplacedAndDeleted)
{
    New(ClientType::Invoice, bakery);
    Type("PAO\n0\n");
    GoTo(0, Quantity);
    Type("3\n");
    EXPECT_DOUBLE_EQ(ShownTotal(), 6.36) << "before the line is left";
    // After the quantity the cursor waits at the discount, so this is 50%; the further Enters lead
    // through the rest of the line to the next.
    Type("50\n\n\n\n\n");
    ASSERT_EQ(Cursor(), std::pair(1, int(Reference)));
    Type("vinho t\n\n");
    Press(Qt::Key_Down);
    Press(Qt::Key_Tab);
    Type("Portes\n4\n");
    EXPECT_EQ(Lines(), "3 PAO, 1 VINHO, 1 Portes");
    // Three loaves at half price are 3.18, the wine is 5.65 and the carriage 4 with 23% VAT 4.92.
    EXPECT_DOUBLE_EQ(ShownTotal(), 13.75);

    GoTo(0, Reference);
    Type("\n\n");
    EXPECT_EQ(Lines(), "3 PAO, 1 VINHO, 1 Portes") << "Enter alone leaves a line as it is";
    GoTo(0, Reference);
    // Another article typed over the reference takes the old line away and is entered at the end,
    // not in its place.
    Type("MARTELO\n2\n");
    EXPECT_EQ(Lines(), "1 VINHO, 1 Portes, 2 MARTELO");
    GoTo(1, Quantity);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(Lines(), "1 VINHO, 2 MARTELO");
    // After a deletion the cursor stands on a line that remains. An article typed now must be
    // added and may not replace that line.
    Type("PAO\n");
    EXPECT_EQ(Lines(), "1 VINHO, 2 MARTELO, 1 PAO") << "the next article replaces none";
    GoTo(2, Quantity);
    Press(Qt::Key_Delete, Qt::ControlModifier);

    GoTo(1, Price1);
    // The menu is prepared by the handler that runs when it opens, so this is called before its
    // items are used.
    form->lineMenu->PopupMenu1Popup();
    for (QAction *item : form->lineMenu->PopupMenu1->actions()) {
        if (item->text() == "Retirar o IVA")
            item->trigger();
    }
    // Without its VAT the price of 10 becomes 8.13, so two hammers with VAT come to 20.00, and the
    // wine adds 5.65.
    EXPECT_DOUBLE_EQ(ShownTotal(), 25.65);
}

// A text and an article with quantity 0 charge nothing. Once the remark gets a price it also gets
// the quantity 1, and its VAT rate is in force again: 10 with 23%, while two loaves at 1 have 6%.
TEST_F(SaleForm, ARemarkIsSoldOnlyOnceItHasAPriceOrAQuantity)
{
    New();
    Press(Qt::Key_Tab);
    Type("Entrega nas traseiras");
    Press(Qt::Key_Down);
    GoTo(1, Reference);
    Type("PAO\n0");
    Press(Qt::Key_Down);
    EXPECT_EQ(Lines(), "0 Entrega nas traseiras, 0 PAO");

    GoTo(0, Price1);
    Type("10\n");
    GoTo(1, Quantity);
    Type("2\n");
    GoTo(1, Price1);
    Type("1\n");
    EXPECT_EQ(Lines(), "1 Entrega nas traseiras, 2 PAO");
    EXPECT_DOUBLE_EQ(ShownTotal(), 12.30 + 2.12) << "each has its rate again";
}

TEST_F(SaleForm, AnExemptDocumentChoosesAmongTheReasons)
{
    // A second rate of 0% makes the reason ambiguous, so the form has to ask which one applies.
    InsertRow("IVAS",
              {{"ID_EMPRESA", 1},
               {"IVA_CODE", "EXP"},
               {"IVA_TAX", 0},
               {"IVA_REGION", "PT"},
               {"IVA_TXT_IVAISE_COD", "M05"},
               {"IVA_TXT_IVAISE", "Exportação"}},
              "IVA_ID");
    New();
    answers.Expect("Motivo da isenção", [](QWidget *reasons) {
        SavePicture(reasons, "exemption-reasons");
        auto &rows = *static_cast<TGrlEdicao *>(reasons)->QueryEdicao;
        // Rates above nought are no exemption and must not be offered.
        EXPECT_FALSE(rows.Locate({"IVA_TAX"}, {23}));
        ASSERT_TRUE(rows.Locate({"IVA_CODE"}, {"EXP"}));
        // Closing with mrOk takes the row that Locate() has just made the current one.
        static_cast<TGrlEdicao *>(reasons)->CloseWith(mrOk);
    });
    form->entry->chkDocIsento->click();
    Type(HammerCode + '\n');
    EXPECT_EQ(Stored(Save()).lines.rows.at(0).vat.exemptionCode, "M05");
}

TEST_F(SaleForm, TheListOfArticlesFindsOneByAWordOfItsName)
{
    New();
    answers.Expect("Seleção de Artigo", [](QWidget *selection) { TypeInto(selection, "tinto\n"); });
    Press(Qt::Key_F3);
    EXPECT_EQ(Lines(), "1 VINHO");

    Press(Qt::Key_Down);
    answers.Expect("Artigo não encontrado.");
    Type("brca\n");
    answers.Expect("Seleção de Artigo", [](QWidget *selection) {
        auto *search = selection->findChild<QLineEdit *>("FPesquisa");
        // F3 after a reference that was not found carries it into the search, where it can be
        // mended.
        EXPECT_EQ(search->text(), "brca");
        search->clear();
        TypeInto(selection, "mist\n");
    });
    Type("");
    Press(Qt::Key_F3);
    EXPECT_EQ(Lines(), "1 VINHO, 1 PAO");

    // The first Enter leads from the empty search to the rows and the second takes the highlighted
    // one.
    answers.Expect("Seleção de Cliente", [](QWidget *selection) { TypeInto(selection, "\n\n"); });
    form->party->btnEntidade->click();
    EXPECT_EQ(form->Sale().doc.client, bakery) << "without a search, Enter leads to the highlighted row";
}

TEST_F(SaleForm, ALineStaysOpenWhileItHasNoValidRate)
{
    New();
    Type("PAO\n");
    GoTo(0, VAT);
    // No rate of 7% exists, so the list of rates opens. Closed without a choice, it leaves the
    // line without a valid rate: the cursor stays in the cell, the total keeps the old 6%, and
    // Escape restores it.
    answers.Expect("Taxas de I.V.A.", [](QWidget *rates) { rates->close(); });
    answers.Expect("É obrigatório indicar uma taxa de IVA");
    Type("7\n");
    EXPECT_EQ(Cursor(), std::pair(0, int(VAT)));
    EXPECT_DOUBLE_EQ(ShownTotal(), 2.12);
    Press(Qt::Key_Escape);
    EXPECT_EQ(Stored(Save()).lines.rows.at(0).vat.rate, 6);
}

TEST_F(SaleForm, ASecondEnterTakesTheTypedRateOrTheUsualOne)
{
    New();
    Type("PAO\n");
    const struct
    {
        // The list opens for both. A typed rate that it contains is highlighted, so Enter takes
        // 16; for 7, which it lacks, the highlighted row is the usual 23.
        const char *typed;
        double taken;
    } cases[] = {{"16", 16}, {"7", 23}};
    for (const auto &[typed, taken] : cases) {
        GoTo(0, VAT);
        answers.Expect("Taxas de I.V.A.", [](QWidget *rates) { TypeInto(rates, "\n"); });
        Type(typed + QString('\n'));
        EXPECT_EQ(form->Sale().doc.lines.rows.at(0).vat.rate, taken) << typed;
    }
}

TEST_F(SaleForm, EnterAmongTheListsOfPricesTakesThatOfTheSale)
{
    const int earlier = AddPriceList("Manhã");
    ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 3.5 WHERE CODIGO_PRECARIO = :LISTA", {{"LISTA", earlier}});
    // With several prices the form asks which one is meant. Enter has to take 5 from the list of
    // the sale and not 3.5 from the other, both on entering the article and on asking again with
    // F4.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"PRECOS_MULTIPLOS", true}});
    New();
    answers.Expect("Preços", [](QWidget *prices) { TypeInto(prices, "\n"); });
    Type("VINHO\n");
    EXPECT_EQ(form->Sale().doc.lines.rows.at(0).price.first, 5);
    GoTo(0, Price1);
    answers.Expect("Preços", [](QWidget *prices) { TypeInto(prices, "\n"); });
    Press(Qt::Key_F4);
    EXPECT_EQ(form->Sale().doc.lines.rows.at(0).price.first, 5);
}

// Three refusals in a row: an unfinished reference, a wrong tax number and an error of the
// database. After each the form is still open with all that was typed, so the document can be
// mended and issued.
TEST_F(SaleForm, ARefusalLeavesTheTypedDocument)
{
    New();
    Type(HammerCode + "\nPA");
    answers.Expect("Falta escolher o artigo \"PA\"");
    form->btnGuardar->click();
    Press(Qt::Key_Escape);

    // The last digit is a check digit, which must be 3 for this number. The spaces typed into the
    // valid one below are not stored.
    Type(form->party->NIF, "501964840");
    answers.Expect("Detetado NIF inválido.");
    form->btnGuardar->click();
    EXPECT_EQ(form->party->NIF->text(), "501964840");
    form->party->NIF->selectAll();
    Type("501 964 843");
    Type(form->party->pEnderEnt.street, "Rua Nova, 1");

    ExecSQL("CREATE EXCEPTION DISCO 'Disco cheio'");
    // The trigger fails on the first line, when part of the document has already been written. All
    // of it has to be undone, the number included: the next attempt still gets the first number of
    // the series.
    ExecSQL("CREATE TRIGGER CHEIO FOR DOC_DUMP_CLI BEFORE INSERT AS BEGIN EXCEPTION DISCO; END");
    answers.Expect("Erro ao guardar o documento.");
    form->btnGuardar->click();
    ASSERT_TRUE(form->isVisible());
    EXPECT_EQ(Lines(), "1 MARTELO");

    ExecSQL("ALTER TRIGGER CHEIO INACTIVE");
    Type(BreadCode + '\n');
    const TClientDoc doc = Stored(Save());
    EXPECT_EQ(doc.issue.number, 2601000001);
    EXPECT_EQ(doc.taxNumber, "501964843");
    EXPECT_EQ(doc.billing.street, "Rua Nova, 1");
    EXPECT_EQ(doc.lines.rows.size(), 2u);
}

// The three obstacles are added one after the other, and each is reported before a form opens. A
// result of 0 means that nothing was written.
TEST_F(SaleForm, NobodyTypesADocumentThatCannotBeIssued)
{
    SetServerClock([] { return QDateTime({2027, 1, 4}, {9, 0}); });
    answers.Expect("Ano (2027)");
    EXPECT_EQ(WriteNewSale(ClientType::Invoice, nullptr), 0);
    ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = 'N'");
    answers.Expect("Nenhuma série ativa e com registo AT.");
    EXPECT_EQ(WriteNewSale(ClientType::Invoice, nullptr), 0);
    ExecSQL("UPDATE VENDEDORES SET VND_ATIVO = 'N'");
    answers.Expect(" • Os vendedores.");
    EXPECT_EQ(WriteNewSale(ClientType::Invoice, nullptr), 0);
}

TEST_F(SaleForm, InJanuaryTheSeriesThatHasItsCodeComesFirst)
{
    Register(spareSeries, ClientType::Invoice);
    TSale last = Draft(ClientType::Invoice, bakery, {{bread}});
    last.series.chosenId = spareSeries;
    Issue(last);
    // In the new year the last used series is still chosen, although it is not registered for
    // 2027. The message therefore names that one and no other.
    SetServerClock([] { return QDateTime({2027, 1, 4}, {9, 0}); });
    EXPECT_EQ(NewSale({ClientType::Invoice}, ask).series.chosenId, spareSeries);
    answers.Expect("Série (02), Ano (2027)");
    EXPECT_EQ(WriteNewSale(ClientType::Invoice, nullptr), 0);

    // The offer to open the list of series works through the entry of the main window's menu, so a
    // window with that entry is needed.
    FakeMainWindow window;
    window.MainMenu()->addAction("Séries de faturação")->setObjectName("Seriesdefaturacao1");
    answers.Expect("Série (02), Ano (2027)", "Sim");
    answers.Expect("Séries de faturação", [](QWidget *list) {
        const TListRows &rows = *static_cast<TGrlEdicao *>(list)->QueryEdicao;
        EXPECT_TRUE(QTest::qWaitFor([&] { return rows.Value("SRS_CODIGO") == "02"; }));
        list->close();
    });
    EXPECT_EQ(WriteNewSale(ClientType::Invoice, nullptr), 0);

    // A series that is registered for 2027 goes before the one used last.
    const int newSeries = AddSeries("03", SeriesKind::Normal);
    Register(newSeries, ClientType::Invoice, 2027);
    EXPECT_EQ(NewSale({ClientType::Invoice}, ask).series.chosenId, newSeries);
}

TEST_F(SaleForm, RecyclingTaxesFollowTheirArticleThroughTheGrid)
{
    const int tax = InsertRow("TAXAS_RECICL",
                              {{"TXR_ID_EMPRESA", 1},
                               {"TXR_CODIGO", "E1"},
                               {"TXR_TTXR_ID", "EV"},
                               {"TXR_DESCR", "Ecovalor"},
                               {"TXR_VALOR_UNIT", 1},
                               {"TXR_IVA_ID", Normal}},
                              "TXR_ID");
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ART_EV_TXR_ID", tax}});
    New();
    Type(BreadCode + '\n' + HammerCode + '\n');
    Press(Qt::Key_F6);
    // The tax is a line of its own but takes its quantity from the article above: 3 hammers, 3
    // taxes.
    Type("3\n");
    Press(Qt::Key_Down);
    Press(Qt::Key_Down);
    Type("VINHO\n");
    EXPECT_EQ(Lines(), "1 PAO, 3 MARTELO, 3 Ecovalor, 1 VINHO");
    // Neither a typed quantity nor Ctrl+Delete may change the tax by itself.
    GoTo(2, Quantity);
    Type("9\n");
    GoTo(2, Quantity);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(Lines(), "1 PAO, 3 MARTELO, 3 Ecovalor, 1 VINHO");

    // With the hammer its tax goes too. The new article stands at the end with the cursor on its
    // quantity, and no empty line has been left behind.
    GoTo(1, Reference);
    Type("REPARACAO\n");
    EXPECT_EQ(Lines(), "1 PAO, 1 VINHO, 1 REPARACAO");
    EXPECT_EQ(Cursor(), std::pair(2, int(Quantity)));
    EXPECT_EQ(form->entry->QueryDocDump->rowCount(), 3);
}

TEST_F(SaleForm, TheQuantityKeyAfterAKitIsThatOfTheKit)
{
    AddComposite("Kit", TComposite::AtSale, {{hammer, 2}, {bread, 3}});
    New();
    Type("KIT\n");
    // After a kit the cursor is below its parts. F6 has to go back to the title, since a quantity
    // there multiplies all parts: 2 kits are 4 hammers and 6 loaves, 49.20 + 12.72 with VAT.
    Press(Qt::Key_F6);
    EXPECT_EQ(Cursor(), std::pair(0, int(Quantity)));
    Type("2\n");
    EXPECT_DOUBLE_EQ(ShownTotal(), 61.92);
    EXPECT_EQ(form->entry->QueryDocDump->index(2, Quantity).data().toString(), "6");
    GoTo(0, Quantity);
    Type("3\t");
    EXPECT_EQ(form->entry->QueryDocDump->index(2, Quantity).data().toString(), "9") << "before the line is left";
    GoTo(0, Quantity);
    Type("2\n");
    Type("VINHO\n");
    EXPECT_EQ(Lines(), "2 Kit, 4 MARTELO, 6 PAO, 0 \u00A0, 1 VINHO");
    SavePicture(form.get(), "sale-kit");
    // A part can be left out by itself; the title takes its parts and the closing line with it.
    GoTo(1, Quantity);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(Lines(), "2 Kit, 6 PAO, 0 \u00A0, 1 VINHO");
    GoTo(0, Quantity);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(Lines(), "1 VINHO");
}

TEST_F(SaleForm, TheQuantityTypedAfterAKitIsThatOfTheKit)
{
    AddComposite("Kit", TComposite::AtSale, {{hammer, 2}, {bread, 3}});
    New();
    // Without F6 the number typed right after the kit belongs to its title. The wine then goes
    // below the closing line of the kit, and its own 3 does not touch the parts.
    Type("KIT\n2\nVINHO\n3\n");
    EXPECT_EQ(Lines(), "2 Kit, 4 MARTELO, 6 PAO, 0 \u00A0, 3 VINHO");
    // Row 3 is the closing line, which looks like an empty one. An article typed there must not
    // end up inside the kit.
    GoTo(3, Reference);
    Type("PAO\n");
    EXPECT_EQ(Lines(), "2 Kit, 4 MARTELO, 6 PAO, 0 \u00A0, 3 VINHO, 1 PAO") << "from the empty line below the kit";
}

TEST_F(SaleForm, AQuantityOfNoughtByASlipGivesNothingAway)
{
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}}, {{"DESCONTO", 5}});
    New(ClientType::Invoice, bakery);
    Type("VINHO\n2\n");
    Press(Qt::Key_Down);
    // A line with quantity 0 looks empty, yet it keeps its price, unit, VAT rate and the client's
    // 5% discount. When the 3 is typed later, the line must not be sold without them.
    Type("MARTELO\n0\n");
    Press(Qt::Key_F6);
    EXPECT_EQ(Cursor(), std::pair(1, int(Quantity))) << "not the article before it";
    Press(Qt::Key_Up);
    // Answered with "Não", the question leaves the sale open so that the quantity can be put
    // right.
    answers.Expect("• A linha \"Martelo de orelhas\" não tem quantidade.", "Não");
    form->btnGuardar->click();
    GoTo(1, Quantity);
    Type("3\n");
    EXPECT_EQ(Lines(), "2 VINHO, 3 MARTELO");
    const TClientDoc doc = Stored(Save());
    EXPECT_EQ(doc.lines.rows.at(1).price.first, 10);
    EXPECT_EQ(doc.lines.rows.at(1).unit, "un");
    EXPECT_EQ(doc.lines.rows.at(1).vat.rate, 23);
    EXPECT_EQ(doc.lines.rows.at(1).discounts[0], 5);
}

TEST_F(SaleForm, WhatIsTakenOffCountsInFull)
{
    AddArticle("VALE", "Vale de oferta", 0);
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}}, {{"DESCONTO", 10}});
    for (const bool repeated : {false, true}) {
        SCOPED_TRACE(repeated ? "a repeated discount" : "the client's discount");
        // The discount reaches the lines in two ways: from the bakery's card, or as one that the
        // sale repeats on each line.
        TSale sale = Draft(ClientType::Invoice, repeated ? garage : bakery, {});
        sale.discounts[0] = {repeated, 10};
        Show(sale);
        Type("MARTELO\n60\n");
        Press(Qt::Key_Down);
        Press(Qt::Key_Tab);
        Type("Sinal\n-100\n");
        Press(Qt::Key_Down);
        Type("VALE\n-20\n");
        Press(Qt::Key_Down);
        Type("MARTELO\n");
        GoTo(3, Price1);
        Type("-10\n");
        Press(Qt::Key_Down);
        Type("VINHO\n");
        Press(Qt::Key_Down);
        std::vector<double> discounts;
        for (const TDocLine &line : form->Sale().doc.lines.rows)
            discounts.push_back(double(line.discounts[0]));
        // A deduction such as -100 or -20 gets no discount, or less than was paid would be taken
        // off. The hammer had its 10% before its price was turned into -10, and keeps it.
        EXPECT_EQ(discounts, (std::vector<double>{10, 0, 0, 10, 10}));

        // Whoever wants one there types it.
        GoTo(1, Discount1);
        // A discount typed on a deduction stays, even if the price is changed afterwards. Where
        // the price becomes positive, the usual 10% is applied after all.
        Type("10\n");
        GoTo(1, Price1);
        Type("-90\n");
        EXPECT_EQ(form->Sale().doc.lines.rows.at(1).discounts[0], 10);
        // The minus was a slip.
        GoTo(2, Price1);
        Type("20\n");
        EXPECT_EQ(form->Sale().doc.lines.rows.at(2).discounts[0], 10);
    }
}

TEST_F(SaleForm, AQuantityBelowZeroIsTold)
{
    const auto told = [](const char *quantity) {
        return QString(
                   "A quantidade não pode ser negativa: a linha fica com %1.\n\n"
                   "Para descontar um sinal, um vale ou uma retoma, escreva o valor negativo.\n\n"
                   "Mercadoria devolvida só volta ao stock com uma nota de crédito ou de devolução.")
            .arg(quantity);
    };
    New(ClientType::Invoice, bakery);
    // The minus is dropped, not the number: -2 becomes 2, and the message says so. Lines without
    // an article are treated alike, whether they have a price yet or not.
    answers.Expect(told("2"));
    Type("MARTELO\n-2\n");
    EXPECT_EQ(Cursor(), std::pair(0, int(Quantity)));
    EXPECT_DOUBLE_EQ(ShownTotal(), 24.6);
    Press(Qt::Key_Down);
    Press(Qt::Key_Tab);
    Type("Bateria velha\n8\n");
    GoTo(1, Quantity);
    answers.Expect(told("1"));
    Type("-1\n");
    // Two hammers are 24.60, and one battery at 8 is 9.84 with VAT.
    EXPECT_DOUBLE_EQ(ShownTotal(), 34.44);
    Press(Qt::Key_Down);
    Press(Qt::Key_Tab);
    Type("Taxa");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Tab);
    answers.Expect(told("3"));
    Type("-3\n");
    EXPECT_EQ(Lines(), "2 MARTELO, 1 Bateria velha, 3 Taxa");

    TSale note = Draft(ClientType::CreditNote, bakery, {});
    note.emissionReason = "Troca";
    TakeLines(note, Issue(ClientType::Invoice, bakery, {{hammer, 4}}));
    Show(note);
    GoTo(0, Quantity);
    // On a credit note the goods do come back, so a minus is taken for what it says and 3 is
    // entered without a message.
    Type("-3\n");
    EXPECT_EQ(Lines(), "3 MARTELO") << "as it was meant";
}

// Price, unit and discount are typed before the quantity becomes 0. When it becomes 2 they must
// come back as typed and not from the article: 2 x 9.30 less 12.5% is 16.275, or 20.02 with VAT.
TEST_F(SaleForm, WhatWasTypedOutlivesAQuantityOfNought)
{
    New(ClientType::Invoice, bakery);
    Type("MARTELO\n2\n");
    for (const auto &[column, typed] :
         {std::pair(Price1, "9,3\n"), {Unit, "cx\n"}, {Discount1, "12,5\n"}, {Quantity, "0\n"}}) {
        GoTo(0, column);
        Type(typed);
    }
    Press(Qt::Key_Down);
    EXPECT_EQ(ShownTotal(), 0);
    GoTo(0, Quantity);
    Type("2\n");
    EXPECT_DOUBLE_EQ(ShownTotal(), 20.02);
    EXPECT_EQ(form->Sale().doc.lines.rows.at(0).unit, "cx");
}

TEST_F(SaleForm, AnOrdersQuantityOfNoughtByASlipKeepsTheCost)
{
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ULTIMO_PRECO_CUSTO1", 7.25}});
    UpdateRow("FORNECEDORES", {{"CODIGO_FORNECEDOR", supplier}}, {{"DESCONTO", 10}});
    New(ClientType::SupplierOrder, supplier);
    Type("MARTELO\n0\n");
    Press(Qt::Key_Down);
    EXPECT_EQ(ShownTotal(), 0);
    GoTo(0, Quantity);
    Type("4\n");
    // Four at the last cost of 7.25 are 29, or 35.67 with VAT. The supplier's 10% may not be taken
    // off a second time when the quantity returns.
    EXPECT_DOUBLE_EQ(ShownTotal(), 35.67) << "which has had its discount already";
}

TEST_F(SaleForm, AKitWhoseTitleIsLeftOutSellsAsMuchAsBefore)
{
    AddComposite("Kit", TComposite::AtSale, {{hammer, 2}, {bread, 3}});
    // The title's description is emptied in two ways, deleted or replaced by a space. The kit must
    // still be recognised as one: its total stays at 61.92.
    for (const Qt::Key key : {Qt::Key_Delete, Qt::Key_Space}) {
        New();
        Type("KIT\n");
        Press(Qt::Key_F6);
        Type("2\n");
        GoTo(0, Description);
        Press(key);
        Press(Qt::Key_Down);
        EXPECT_DOUBLE_EQ(ShownTotal(), 61.92);
        for (const int column : {Reference, Description}) {
            GoTo(1, column);
            // A part whose reference and description are both cleared is no longer a line and
            // goes, while the title keeps its quantity.
            Press(Qt::Key_Delete);
        }
        Press(Qt::Key_Down);
        EXPECT_EQ(Lines(), key == Qt::Key_Space ? "2  , 6 PAO, 0 \u00A0" : "2 , 6 PAO, 0 \u00A0");
        GoTo(0, Quantity);
        // Nought on the title, even without a text, removes what is left of the kit.
        Type("0\n");
        EXPECT_EQ(Lines(), "");
    }
}

TEST_F(SaleForm, ANewTimeMayBeTypedOverTheWholeOfTheOldOne)
{
    New(ClientType::TransportGuide, bakery);
    form->TabEnderecos->setCurrentIndex(2);
    // The cursor stands in the minutes when everything is selected. The new time still has to
    // begin with the hours: 16:20, and not 20 past the old hour.
    form->terms->Hora->setSelectedSection(QTimeEdit::MinuteSection);
    form->terms->Hora->setFocus(Qt::MouseFocusReason);
    Press(Qt::Key_A, Qt::ControlModifier);
    Type("16:20");
    EXPECT_EQ(form->Sale().doc.transportStart.time(), QTime(16, 20));
}

TEST_F(SaleForm, AnInvoiceWithoutAClientLeadsToTheChoiceOfOne)
{
    New(ClientType::Invoice);
    Type(HammerCode + '\n');
    // An invoice needs a client with a card. Pressing the button therefore opens the list of
    // clients, and the form then stays open with the chosen one filled in.
    answers.Expect("necessita de ficha de cliente");
    answers.Expect("Seleção de Cliente", [](QWidget *selection) { TypeInto(selection, "ofi\n"); });
    form->btnGuardar->click();
    SavePicture(form.get(), "sale-invoice");
    EXPECT_EQ(form->party->Nome->text(), "Oficina do Largo");
    // The garage pays within 30 days: from 2 March that is 1 April.
    EXPECT_EQ(form->terms->DocDataVenc->Date(), QDate(2026, 4, 1));

    // The date is still being typed when the button is pressed.
    Type(form->terms->DocDataVenc, "15-3-2026");
    const TClientDoc doc = Stored(Save());
    EXPECT_EQ(doc.client, garage);
    EXPECT_EQ(doc.dueDate, QDate(2026, 3, 15));
    // A due date typed by hand no longer follows from a term, which is stored as 0.
    EXPECT_EQ(doc.paymentTerm, 0);
}

TEST_F(SaleForm, AnotherClientLearnsWhatTheLinesKeepOfTheFirst)
{
    const int resale = AddPriceList("Revenda");
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"DESCONTO", 7.5}, {"CODIGO_PRECARIO", resale}});
    // The message about the lines follows the choice within the same click, so both have to be
    // announced before it.
    const auto chooseGarage = [this](const QString &told = {}) {
        answers.Expect("Seleção de Cliente", [](QWidget *selection) { TypeInto(selection, "ofi\n"); });
        if (!told.isEmpty())
            answers.Expect(told);
        form->party->btnEntidade->click();
    };
    New(ClientType::Invoice, bakery);
    // Without any line there is nothing to keep, and no message comes.
    chooseGarage();
    New(ClientType::Invoice, bakery);
    Type("MARTELO\n");
    Press(Qt::Key_Down);
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", bread}}, {{"ART_IVA_ID", Exempt}});
    Type("PAO\n");
    // The price list of the garage differs from that of the lines, and this is said. The bread's
    // rate of 0% comes from the article and not from the client, so VAT is not mentioned.
    chooseGarage("• Preçário: Preço de venda (o deste cliente: Revenda)");
    EXPECT_FALSE(answers.Heard().last().contains("IVA"));
    // The same client again changes nothing, so nothing is said a second time.
    chooseGarage();
    EXPECT_EQ(form->Sale().doc.lines.rows.at(0).price.first, 10);

    // The copy of what was sold abroad.
    TSale abroad = Draft(ClientType::Invoice, bakery, {});
    TDocLine translation = NewSaleLine(abroad);
    translation.description = "Tradução";
    translation.price.first = 40;
    EXPECT_EQ(Outcome(PutSaleLine(abroad, 0, translation, ask)), "ok");
    ask.Expect("IVA", "14");
    EXPECT_TRUE(DeclareExempt(abroad, ask));
    New(ClientType::Invoice, bakery);
    // The copy brings its exemption for sales abroad along. A domestic client chosen later does
    // not change the rate, which therefore has to be named with its reason.
    ask.Expect("originais");
    EXPECT_EQ(Outcome(DuplicateDocs(form->Sale(), ClientType::Invoice, {Issue(abroad)}, ask)), "ok");
    form->ShowFilledSale();
    chooseGarage("ficam como estavam:\r\r• IVA: 0%, M16 Isento artigo 14.º do RITI");
}

TEST_F(SaleForm, APriceListThatIsChosenLateSaysThatTheLinesKeepTheirPrices)
{
    AddPriceList("Revenda");
    AddPriceList("Retalho");
    New();
    TKeyCombo *list = form->entry->Precario;
    const auto type = [&](const QString &keys) {
        list->setFocus(Qt::TabFocusReason);
        TypeAtPace(form.get(), keys, 160, 70);
    };
    type("reve\n");
    // Back at the usual list before the hammer is scanned, so the line has its normal price.
    // Passing through "Revenda" and returning afterwards, as the next two calls do, changes
    // nothing and gives no message.
    type("preço");
    ScanInto(form.get(), HammerCode);
    type("rev");
    type("preço\n");

    answers.Expect("As linhas já lançadas ficam como estavam. O preçário \"Revenda\" só se aplica às seguintes.");
    // The first letters already select the list, but the message waits until the name is complete,
    // or it would take the remaining letters.
    type("revenda\n");
    ASSERT_EVENTUALLY(answers.Heard().size() == 1) << "once, and not over the rest of its name";

    answers.Expect("O preçário \"Retalho\"");
    list->showPopup();
    const QModelIndex retail = list->model()->index(list->findText("Retalho"), 0);
    // A choice with the mouse is complete at once and needs no Enter.
    QTest::mouseClick(list->view()->viewport(), Qt::LeftButton, {}, list->view()->visualRect(retail).center());
    ASSERT_EVENTUALLY(answers.Heard().size() == 2);

    type("reve");
    answers.Expect("O preçário \"Revenda\"");
    // Here the name is left half typed. The press of the button settles it, so the message comes
    // now and the sale is not issued yet. The second press issues it with the price of 10.
    form->btnGuardar->click();
    ASSERT_TRUE(form->isVisible()) << "the prices can still be changed";
    EXPECT_EQ(Stored(Save()).lines.rows.at(0).price.first, 10);
}

TEST_F(SaleForm, ATypedTaxNumberThatACardTakesAwayIsNamed)
{
    AddClient("Quiosque da Praça");
    AddClient("Tasca do Cais", "123456789");
    const QString invalid = "Detetado NIF inválido.\n\nO documento vai ser emitido com o NIF de consumidor final.";
    // The first card has no tax number; that of the second is reported as invalid. In both cases
    // the number typed before is replaced and must be named, in the same message as the other
    // warning if there is one.
    for (const auto &[client, before] : {std::pair("quios\n", QString()), {"tasca\n", invalid + "\n\n"}}) {
        New();
        Type(form->party->NIF, "502011475");
        answers.Expect("Seleção de Cliente", [client](QWidget *selection) { TypeInto(selection, client); });
        answers.Expect(before + "O NIF 502011475 ");
        form->party->btnEntidade->click();
    }
    // Now the number in the form came from a card and was not typed, so another choice takes it
    // away without a message.
    answers.Expect("Seleção de Cliente", [](QWidget *selection) { TypeInto(selection, "ofi\n"); });
    form->party->btnEntidade->click();
}

TEST_F(SaleForm, EnterAtTheCampaignsQuestionChargesThePriceOnTheShelf)
{
    const int campaign = AddPriceList("Campanha");
    ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 7.5 WHERE CODIGO_PRECARIO = :LISTA", {{"LISTA", campaign}});
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ARTIGO_CAMPANHA", true}, {"PRECO_CAMPANHA", campaign}});
    New();
    // The question is answered with its default, which has to be the campaign price of 7.5.
    answers.Expect("deseja usar o preço de campanha?");
    Type("MARTELO\n");
    EXPECT_EQ(form->Sale().doc.lines.rows.at(0).price.first, 7.5);
}

TEST_F(SaleForm, AQuantityTypedOverAQuestionDoesNotTurnItsAnswerRound)
{
    const int clearance = AddPriceList("Saldos");
    ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 6.5 WHERE CODIGO_PRECARIO = :LISTA", {{"LISTA", clearance}});
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ARTIGO_SALDO", true}, {"PRECO_SALDO", clearance}});
    // With a digit before it the arrow belongs to a quantity typed without looking, so it must not
    // move to the other button: Enter still accepts 6.5. An arrow alone, or behind a letter, is
    // meant for the question and turns the answer to No, which leaves 10.
    for (const auto &[typed, price] : {std::pair("4↓", 6.5), {"12↓", 6.5}, {"↓", 10.0}, {"x↓", 10.0}}) {
        SCOPED_TRACE(typed);
        New();
        answers.Expect("deseja usar o preço de saldo?", [keys = QString(typed)](QWidget *question) {
            TypeAtPace(question, keys, 160, 70);
            TypeAtPace(question, "\n", 160, 70);
        });
        Type("MARTELO\n");
        EXPECT_EQ(form->Sale().doc.lines.rows.at(0).price.first, price);
    }
}

TEST_F(SaleForm, AMenuGoesByLettersAndArrowsTogether)
{
    New();
    QMenu menu;
    for (const char *entry : {"&Fatura", "&Folha de Obra", "&Guia"})
        menu.addAction(entry);
    QString chosen;
    QObject::connect(&menu, &QMenu::triggered, [&chosen](const QAction *entry) { chosen = entry->text(); });
    menu.popup({});
    // The letters lead to the first entry that begins so, and the arrow goes on from there to the
    // second.
    TypeAtPace(form.get(), "fa↓\n", 150, 70);
    EXPECT_EQ(chosen.toStdString(), "&Folha de Obra");
}

TEST_F(SaleForm, WhereTheListHasNoPriceTheFormAsksForItBeforeTheQuantity)
{
    const int resale = AddPriceList("Revenda");
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"CODIGO_PRECARIO", resale}});
    New(ClientType::Invoice, garage);
    const auto hint = [this] { return form->Observacoes->text().toStdString(); };
    const std::string asked = "Sem preço no preçário \"Revenda\": escreva primeiro o valor, e só depois a quantidade.";
    Type("MARTELO\n");
    // The garage's list has no price for the hammer, so the cursor skips the quantity and waits at
    // the price.
    EXPECT_EQ(Cursor(), std::pair(0, int(Price1)));
    EXPECT_EQ(hint(), asked);
    // Out of habit.
    Type("2\n");
    EXPECT_NE(hint(), asked);
    SavePicture(form.get(), "sale-no-price");
    answers.Expect("• A linha \"Martelo de orelhas\" tem o preço 2,00", "Não");
    form->btnGuardar->click();
    ASSERT_TRUE(form->isVisible());

    GoTo(0, Price1);
    // After a price typed here Enter leads to the quantity.
    Type("9\n2\n");
    const TClientDoc doc = Stored(Save());
    EXPECT_EQ(doc.lines.rows.at(0).price.first, 9);
    EXPECT_EQ(doc.lines.rows.at(0).quantity, 2);
}

TEST_F(SaleForm, WhatIsScannedOverTheLastQuestionIsSoldToo)
{
    Show(Draft(ClientType::SimplifiedInvoice, 0, {{bread, 1, 0}}));
    answers.Expect("não tem preço", [](QWidget *question) {
        // The sale would otherwise be stored without an article that is already in the bag.
        // Although the question is answered with OK, issuing stops, and the hammer is added as a
        // new line.
        ScanInto(question, HammerCode);
        question->findChild<QPushButton *>("btOk")->click();
    });
    answers.Expect("entretanto foi lido ou escrito mais um código");
    form->btnGuardar->click();
    form->activateWindow();
    ASSERT_EVENTUALLY(Lines() == "1 PAO, 1 MARTELO");
    EXPECT_EQ(form->Sale().doc.code, 0);
}

TEST_F(SaleForm, ACodeThatAQuestionInterruptsIsSoldOnceAndChangesNoLine)
{
    Show(Draft(ClientType::SimplifiedInvoice, 0, {{bread, 2}}));
    std::string lines = "2 PAO";
    for (const auto &[row, column] : {std::pair(1, Reference), {0, Quantity}, {0, Description}, {0, Price1}}) {
        // The question cuts the code after its first, second or seventh digit. The beginning went
        // to the form and the rest to the question; both have to be joined again. The digits that
        // reached the cell may leave no trace in it.
        for (const int begun : {1, 2, 7}) {
            SCOPED_TRACE(std::to_string(column) + " after " + std::to_string(begun));
            // The last row is the empty one for the next line, and it moves down with every sold
            // code.
            GoTo(column == Reference ? form->entry->QueryDocDump->rowCount() - 1 : row, column);
            TypeAtPace(form.get(), HammerCode.first(begun), 20, 4);
            answers.Expect("Confirma cancelar documento?", [begun](QWidget *question) {
                TypeAtPace(question, HammerCode.mid(begun) + '\n', 20, 4, 0);
                question->findChild<QPushButton *>("btCancel")->click();
            });
            form->close();
            form->activateWindow();
            lines += ", 1 MARTELO";
            // The waiting stops as soon as the line is there. A code sold twice, or none, shows in
            // the list of lines.
            EXPECT_TRUE(QTest::qWaitFor([&] { return Lines() == lines; }, 2000)) << Lines();
            EXPECT_EQ(form->Sale().doc.lines.rows[0].description, "Pão de mistura");
            EXPECT_EQ(form->focusWidget(), form->entry->DBGridDump);
        }
    }
}

// Tab normally moves to the next cell. Behind a code read by a scanner it has to end the code as
// Enter does, for short references and for barcodes.
TEST_F(SaleForm, AScannerMayEndItsCodesWithTab)
{
    AddArticle("A7", "Anilha", 1, Normal);
    New();
    for (const QString &code : {QString("A7"), WineCode, QString("A7"), BreadCode})
        TypeAtPace(form.get(), code + '\t', 8, 4);
    EXPECT_EQ(Lines(), "1 A7, 1 VINHO, 1 A7, 1 PAO");
}

TEST_F(SaleForm, WhatIsHalfTypedOutlivesAVisitToAnotherProgram)
{
    New();
    // The 1 stood there before, too.
    for (const QString keys : {"PA", "O\n1", "2\n"}) {
        Type(keys);
        QApplication::setActiveWindow(nullptr);
        QApplication::setActiveWindow(form.get());
    }
    EXPECT_EQ(Lines(), "12 PAO");
}

TEST_F(SaleForm, TheEmptyNameLeadsToACardWhereOneIsNeeded)
{
    New();
    EXPECT_EQ(form->party->lbNIF->text(), "N&IF");
    // A simplified invoice may go to a customer without a card, so the name is typed there. An
    // invoice needs a card, so the click opens the list instead.
    QTest::mouseClick(form->party->Nome, Qt::LeftButton);
    EXPECT_FALSE(form->party->Nome->isReadOnly());

    New(ClientType::Invoice);
    EXPECT_EQ(form->party->lbNIF->text(), "NIF") << "Alt+I would lead to a locked field";
    answers.Expect("Seleção de Cliente", [](QWidget *selection) { TypeInto(selection, "ofi\n"); });
    QTest::mouseClick(form->party->Nome, Qt::LeftButton);
    ASSERT_EVENTUALLY(form->party->Nome->text() == "Oficina do Largo");
    // With a client chosen, another click must open nothing; the waiting gives a late list the
    // time to appear.
    QTest::mouseClick(form->party->Nome, Qt::LeftButton);
    QTest::qWait(0);
}

TEST_F(SaleForm, ATypedReferenceOutlivesAnArticleThatCannotBeSold)
{
    const int group = AddArticle("FRUTA", "Fruta da época", 0, Normal, {{"TIPO_COMPOSTO", TComposite::ChoiceGroup}});
    New();
    // The group has no alternative to offer. Its typed reference stays in the cell with the
    // cursor, so once an alternative exists a single Enter tries again.
    answers.Expect("não tem alternativas ativas");
    Type("fruta\n");
    EXPECT_EQ(form->entry->QueryDocDump->Line(0).reference, "fruta");
    EXPECT_EQ(Cursor(), std::pair(0, int(Reference)));
    InsertRow("COMPOSTO", {{"ID_EMPRESA", 1}, {"CODIGO_REFERENTE", group}, {"ID_ARTIGO", bread}, {"QUANTIDADE", 1}});
    answers.Expect("Seleção de Artigo", "Selecionar");
    Type("\n");
    EXPECT_EQ(Lines(), "1 PAO");
}

TEST_F(SaleForm, AShopWhosePricesIncludeVATWeighsAndOutgrowsASimplifiedInvoice)
{
    SetCompany({{"IVA_INC", true}, {"CB_PESOVALOR", true}});
    AddArticle("12345", "Queijo da serra", 20, Reduced);
    TSale sale = Draft(ClientType::SimplifiedInvoice, bakery, {});
    sale.doc.notes = QString("Entregar de manhã. ").repeated(13);
    Show(sale);
    // The label 28 12345 00750 8 stands for 0.75 of article 12345. At 20 that is 15, and with 12
    // hammers at 10, VAT included, 135.
    Type("2812345007508\n" + HammerCode + '\n');
    Press(Qt::Key_F6);
    Type("12\n");
    EXPECT_EQ(Lines(), "0.75 12345, 12 MARTELO");
    EXPECT_DOUBLE_EQ(ShownTotal(), 135);
    EXPECT_TRUE(form->entry->DBGridDump->isColumnHidden(Withholding));
    // No article has the reference 54321. The message says which reference the article needs, as
    // the digits on the label cannot be typed as they are.
    answers.Expect("a \"Referência Interna\" do artigo tem de ser 54321.");
    ScanInto(form.get(), "2854321007509");

    // The amount is too high for a simplified invoice. The document becomes an invoice in the same
    // form, and the user has to look at its series before issuing.
    answers.Expect("Emitir Fatura, em alternativa?", "Sim");
    answers.Expect("Por favor confirme a série");
    form->btnGuardar->click();
    EXPECT_EQ(form->windowTitle(), "Novo documento [Fatura]");
    form->resize(1024, 720);
    SavePicture(form.get(), "sale-vat-included");
    Open(Save(), TSaleMode::Consult);
    EXPECT_EQ(form->windowTitle(), "Consultar documento [Fatura]");
    EXPECT_TRUE(form->entry->QueryDocDump->index(1, Price1).data().toString().startsWith("10,00"));
    EXPECT_DOUBLE_EQ(ShownTotal(), 135);
}

TEST_F(SaleForm, ACashierNeedsASupervisorToTakeAnythingBack)
{
    const int cashier =
        InsertRow("USERS", {{"NOME", "Rita"}, {"LOGIN", "rita"}, {"SUPERVISIONA", false}, {"ID_EMPRESA", 1}},
                  "CODIGO_UTILIZADOR");
    InsertRow("USERSOUTROS", {{"UOUTCODUTILIZ", cashier}, {"UOUTLUOUTID", 400}});
    // From here on the form works with the rights of a user who is no supervisor.
    SetCurrentUser(cashier);
    New();
    Type(HammerCode + '\n');
    GoTo(0, Price1);
    Type("1");
    // The price cannot be typed over, and the tooltip says who may do it.
    EXPECT_TRUE(QToolTip::text().contains("supervisor"));
    Type("\n");
    const auto refuse = [](QWidget *login) { login->close(); };
    // Deleting asks for a supervisor's login. Refused, it leaves the line where it is.
    answers.Expect("", refuse);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    Type("");
    answers.Expect("Supervisor", [](QWidget *login) {
        // A code read into the login could be taken for a name or a password. It is neither sold
        // nor silently dropped but named afterwards.
        ScanInto(login, BreadCode);
        login->close();
    });
    answers.Expect('"' + BreadCode + "\" foi escrito sobre outra janela, e não foi lançado.");
    Press(Qt::Key_Delete, Qt::ControlModifier);
    form->activateWindow();
    ASSERT_EVENTUALLY(answers.Heard().size() == 3);
    answers.Expect("Confirma cancelar documento?", "Sim");
    // Leaving the sale asks twice: whether it is meant, and for a supervisor. Without the second
    // the form stays open with its line.
    answers.Expect("", refuse);
    form->btCancelar->click();
    EXPECT_TRUE(form->isVisible());
    EXPECT_DOUBLE_EQ(ShownTotal(), 12.30);
}

TEST_F(SaleForm, AnIssuedInvoiceKeepsItsLinesAndAnAlteredOneIsOnlyShown)
{
    const int invoice = Issue(ClientType::Invoice, bakery, {{hammer, 2}});
    Open(invoice, TSaleMode::Edit);
    EXPECT_EQ(form->windowTitle(), "Editar documento [Fatura]");
    // Neither a scan nor Ctrl+Delete may change the lines of an issued invoice; the client's
    // reference can still be added.
    Type(BreadCode + '\n');
    form->entry->DBGridDump->setFocus();
    Press(Qt::Key_Delete, Qt::ControlModifier);
    Type(form->terms->edVossaRef, "REQ 12");
    SavePicture(form.get(), "sale-edit");
    answers.Expect("Sair sem guardar as alterações?", "Não");
    form->btCancelar->click();
    EXPECT_EQ(Stored(Save()).clientReference, "REQ 12");
    EXPECT_EQ(Stored(invoice).lines.rows.size(), 1u);

    // The total no longer agrees with the lines. Such a document opens for reading only, and
    // Ctrl+Enter must do nothing, since no dialog is announced for it.
    ExecSQL("UPDATE DOC_CAB_CLI SET VALOR_TOTAL1 = 1");
    Open(invoice, TSaleMode::Edit);
    EXPECT_EQ(form->windowTitle(), "Consultar documento [Fatura]");
    EXPECT_FALSE(form->btnGuardar->isVisible() || form->btEmitir->isVisible());
    Press(Qt::Key_Return, Qt::ControlModifier);
}

TEST_F(SaleForm, AGuideWithoutItsCodeIsPrintedOnlyOnInsistence)
{
    SetCompany({{"IVA_INC", true}});
    New(ClientType::TransportGuide, bakery);
    Type(HammerCode + '\n');
    form->TabEnderecos->setCurrentIndex(2);
    Type(form->terms->lstMatric, "aa-12-bb");
    SavePicture(form.get(), "sale-guide");
    // The guide is stored before the question about printing. With "Não" it exists but does not
    // count as printed, so it can still get its code.
    answers.Expect("Imprimir mesmo assim?", "Não");
    form->btEmitir->click();
    const int guide = form->Sale().doc.code;
    EXPECT_EQ(Stored(guide).vehicle, "AA-12-BB");
    EXPECT_FALSE(Stored(guide).printed);

    // The guide now counts as announced in another way, and the time at which the transport starts
    // is locked.
    ExecSQL("UPDATE DOC_CAB_CLI SET LOG_ENV_DIR = 7");
    Open(guide, TSaleMode::Edit);
    EXPECT_FALSE(form->terms->Hora->isEnabled()) << "it was announced by a file";
    ExecSQL("UPDATE DOC_CAB_CLI SET LOG_ENV_DIR = NULL");

    Open(guide, TSaleMode::Edit);
    Type(form->terms->CodIdent, "at123");
    // The code is brought to capitals and has to be confirmed before it is stored and the guide
    // printed.
    answers.Expect("O código está certo?", "Sim");
    answers.Expect("Guia de Transporte", [](QWidget *preview) { preview->close(); });
    form->btEmitir->click();
    EXPECT_EQ(Stored(guide).transportCode, "AT123");
    EXPECT_TRUE(form->Sale().doc.lines.pricing.includesVAT) << "the lines are still shown as they were";
}

TEST_F(SaleForm, AGuidesCodeIsTypedOnceWithoutItsForm)
{
    New(ClientType::TransportGuide, bakery);
    Type(HammerCode + '\n');
    const int guide = Save();
    const auto types = [](const QString &keys) {
        return [keys](QWidget *box) {
            box->findChild<QLineEdit *>()->setText(keys);
            TypeInto(box, "\n");
        };
    };
    answers.Expect("Código de identificação", types("124"));
    // A "Não" leads back to the box, where another code can be typed; the first one is not stored.
    answers.Expect("O código está certo?", "Não");
    answers.Expect("Código de identificação", types("123"));
    answers.Expect("O código está certo?", "Sim");
    EXPECT_EQ(TypeTransportCode(guide, nullptr), guide);
    EXPECT_EQ(Stored(guide).transportCode, "123");
    EXPECT_TRUE(Stored(guide).WasSent()) << "or the tax authority would get it a second time";
    // The guide has its code now, so a second call is turned down with a message and returns 0.
    answers.Expect("ainda não o tem");
    EXPECT_EQ(TypeTransportCode(guide, nullptr), 0);
}

TEST_F(SaleForm, SerialNumbersGiveTheQuantityAndTellTheirHistory)
{
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}},
              {{"NUMS_SERIE", true}, {"TEM_GARANTIA", true}, {"MESES_GARANTIA", 12}});
    New(ClientType::Invoice, bakery);
    answers.Expect("Números de Série", [](QWidget *dialog) {
        // The spaces within the number are removed and the empty line is ignored. S2 has no Enter
        // yet and counts all the same when the button is pressed. Two numbers make a quantity of
        // 2.
        TypeInto(dialog, "ab 12/x\n\nS2");
        static_cast<TNumsSerieDlg *>(dialog)->btFechar->click();
    });
    Type(HammerCode + '\n');
    EXPECT_EQ(Lines(), "2 MARTELO");

    Open(Save(), TSaleMode::Consult);
    GoTo(0, Reference);
    answers.Expect("Números de Série", [](QWidget *window) {
        auto *dialog = static_cast<TNumsSerieDlg *>(window);
        EXPECT_EQ(dialog->Numbers(), (QStringList{"AB12/X", "S2"}));
        EXPECT_FALSE(dialog->btEliminar->isVisible());
        EXPECT_EQ(dialog->UltDocSai->text(), "Cliente Nº 1\nFatura 2601/000001\nData Emis. 02-03-2026");
        // Twelve months from 2 March 2026 end on the day before, 1 March 2027.
        EXPECT_TRUE(dialog->EstGarantia->text().endsWith("Fim 01-03-2027 (12 meses)"));
        SavePicture(dialog, "serial-numbers");
        dialog->close();
    });
    Press(Qt::Key_F4);

    New(ClientType::ReturnNote, bakery);
    // For a return the numbers already sold can be taken from a list, in a second dialog that is
    // announced while the first one is open.
    answers.Expect("Números de Série", [this](QWidget *window) {
        auto *dialog = static_cast<TNumsSerieDlg *>(window);
        answers.Expect("Números de Série do Artigo", "Selec.");
        dialog->btLista->click();
        dialog->btFechar->click();
    });
    Type(HammerCode + '\n');
    EXPECT_EQ(form->Sale().doc.lines.rows.at(0).serials, QStringList{"AB12/X"});
}

TEST_F(SaleForm, SerialNumbersAreLookedAtWithoutChangingTheLineAndBelongToOne)
{
    New(ClientType::Invoice, bakery);
    Type("MARTELO\n7\n");
    // The article asks for serial numbers only after the line has been entered, which gives a line
    // of 7 without any.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"NUMS_SERIE", true}});
    TSale sale = form->Sale();
    Show(sale);
    GoTo(0, Reference);
    // Closed without a number, the dialog must not turn the quantity into 0.
    answers.Expect("Números de Série",
                   [](QWidget *dialog) { static_cast<TNumsSerieDlg *>(dialog)->btFechar->click(); });
    Press(Qt::Key_F4);
    EXPECT_EQ(Lines(), "7 MARTELO");
    const struct
    {
        const char *typed;
        const char *answer;  // to the question that names both quantities
        const char *lines;
    } cases[] = {{"S1", "Não", "7 MARTELO"}, {"S2\nS4", "Sim", "3 MARTELO"}, {"S5", "", "4 MARTELO"}};
    // The numbers add up. S1 is kept, but "Não" leaves the quantity at 7; with S2 and S4 there are
    // three, and "Sim" makes it 3. Numbers and quantity then agree, so S5 raises both to 4 without
    // a question.
    for (const auto &c : cases) {
        SCOPED_TRACE(c.typed);
        answers.Expect("Números de Série", [&](QWidget *dialog) {
            TypeInto(dialog, c.typed);
            static_cast<TNumsSerieDlg *>(dialog)->btFechar->click();
        });
        if (*c.answer)
            answers.Expect("e a quantidade 7.", c.answer);
        Press(Qt::Key_F4);
        EXPECT_EQ(Lines(), c.lines);
    }

    Press(Qt::Key_Down);
    answers.Expect("Números de Série", [this](QWidget *window) {
        auto *dialog = static_cast<TNumsSerieDlg *>(window);
        TypeInto(dialog, "S2");
        // S2 belongs to the first line already. The dialog stays open until the number is removed,
        // and S3 takes its place.
        answers.Expect("\"S2\" já está noutra linha deste documento");
        dialog->btFechar->click();
        ASSERT_TRUE(dialog->isVisible());
        dialog->btEliminar->click();
        TypeInto(dialog, "S3");
        dialog->btFechar->click();
    });
    Type("MARTELO\n");
    EXPECT_EQ(Lines(), "4 MARTELO, 1 MARTELO");
    EXPECT_EQ(form->Sale().doc.lines.rows.at(1).serials, QStringList{"S3"});
}

TEST_F(SaleForm, SerialNumbersThatLookLikeSlipsAreAskedAbout)
{
    InsertRow("NUM_SERIE",
              {{"NS_ID_EMPRESA", 1}, {"NS_ID_ARTIGO", hammer}, {"NS_NUM_SERIE", "S1"}, {"NS_DISPONIVEL", true}});
    // In each case the first number is in order and the second doubtful: repeated, already in
    // stock on coming in, not in stock on going out, or the code of an article. Answered with
    // "Não", the second can be removed, and the first is added to those that the line had.
    const struct
    {
        // The article, the numbers that the line has already, and whether the goods come in.
        TSerialLine line;
        const char *typed;
        const char *doubt;
    } cases[] = {{{hammer, {}, true}, "S2\nS2", "\"S2\" está repetido"},
                 {{hammer, {}, true}, "S2\nS1", "\"S1\" já está em stock"},
                 {{hammer, {"S8"}}, "S1\nS9", "\"S9\" não está em stock"},
                 {{hammer}, "S1\n96385074", "\"96385074\" é o código de um artigo"},
                 {{hammer, {}, true}, "S2\nvinho", "\"VINHO\" é o código de um artigo"}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.doubt);
        answers.Expect("Números de Série", [&](QWidget *window) {
            auto *dialog = static_cast<TNumsSerieDlg *>(window);
            TypeInto(dialog, c.typed);
            answers.Expect(c.doubt, "Não");
            dialog->btFechar->click();
            dialog->btEliminar->click();
            dialog->btFechar->click();
        });
        EXPECT_EQ(EditSerialNumbers(c.line, nullptr), c.line.numbers + QStringList{QString(c.typed).left(2)});
    }
}

// The number of a telephone is also the reference of its article. That is no slip, so no question
// may come, neither when it comes in nor when it goes out.
TEST_F(SaleForm, AUsedTelephoneComesAndGoesWithTheNumberOfItsCard)
{
    const QString number = "356938035643809";
    const int telephone = AddArticle(number, "Telemóvel usado", 120);
    for (const bool comesIn : {true, false}) {
        answers.Expect("Números de Série", [&](QWidget *window) {
            TypeInto(window, number);
            static_cast<TNumsSerieDlg *>(window)->btFechar->click();
        });
        EXPECT_EQ(EditSerialNumbers({telephone, {}, comesIn}, nullptr), QStringList{number});
        // Now the number is in stock, as it has to be for the second round.
        InsertRow(
            "NUM_SERIE",
            {{"NS_ID_EMPRESA", 1}, {"NS_ID_ARTIGO", telephone}, {"NS_NUM_SERIE", number}, {"NS_DISPONIVEL", true}});
    }
}

TEST_F(SaleForm, AQuickListNamesWhatItCouldNotEnter)
{
    AddArticle("15", "Rolha", 1, Normal);
    New();
    answers.Expect("Lançamento Rápido", [](QWidget *dialog) {
        // The reference is mended before its Enter. The empty line is skipped, and 1.5 is the
        // quantity of the bread.
        TypeInto(dialog, "PAOO");
        QTest::keyClick(dialog->focusWidget(), Qt::Key_Backspace);
        TypeInto(dialog, "\n\n1.5\nV1.2\n3\n");
        // The article 15 is scanned right after the hammer, where a typed 15 would be its
        // quantity.
        for (const char *label : {"MARTELO", "15", "MARTELO"})
            ScanInto(dialog, label);
        // The last 4 has no Enter; Ctrl+Enter has to take it along before it closes the list.
        TypeInto(dialog, "2\n" + WineCode + "\n4");
        SavePicture(dialog, "quick-entry");
        QTest::keyClick(dialog->focusWidget(), Qt::Key_Return, Qt::ControlModifier);
    });
    answers.Expect("• V1.2");
    form->entry->btLancCB->click();
    EXPECT_EQ(Lines(), "1.5 PAO, 1 MARTELO, 1 15, 2 MARTELO, 4 VINHO");
}

TEST_F(SaleForm, AQuickListTellsCodesFromQuantitiesHoweverTheScannerEndsThem)
{
    // The codes that articles have. Some look like quantities, such as 1204, and 20B4 mixes
    // letters and digits.
    const QStringList codes{"12345", "00102", "1204", "20B4", "PAO", "VINHO", HammerCode};
    const QString scans = "2812345003205|00102|" + HammerCode + "|20B4|2812345004103|PAO|";
    const QString scanned = QString(scans).replace('|', ' ').trimmed();
    const std::vector<quint64> anyPace{15, 60, 200}, scanner{15}, slowly{60, 200};
    // A bar stands for the end of each entry, replaced by one Enter, two Enters or a Tab. The
    // expected text writes a quantity behind its code, as in PAO=12. At a scanner's pace a number
    // behind a code may be another code; typed slowly, it is a quantity. That is why some cases
    // are run at certain paces only.
    const struct
    {
        QString keys;
        const char *end;
        QString entries;
        std::vector<quint64> pauses;
    } cases[] = {{scans, "\n", scanned, anyPace},
                 {scans, "\n\n", scanned, anyPace},
                 {scans, "\t", scanned, anyPace},
                 {"PAO|12|VINHO|1.5|00102|3|20B4|1500|", "\n", "PAO=12 VINHO=1.5 00102=3 20B4=1500", slowly},
                 {"PAO|3↓12345|4↓↓VINHO↓20B4|", "\n", "PAO=3 12345=4 VINHO 20B4", slowly},
                 {"PAO|12|VINHO|7|", "\n\n", "PAO 12 VINHO 7", {90}},
                 {"PAO|2812345003205|", "\n", "PAO 2812345003205", anyPace},
                 // Codes that no article has.
                 {"PAO|00999|VINHO|5600000000021", "\n", "PAO 00999 VINHO 5600000000021", anyPace},
                 {"PAO|3M12|VINHO|12/34|", "\n", "PAO 3M12 VINHO 12/34", anyPace},
                 {"PAO|4711|102|103|VINHO|", "\n", "PAO 4711 102 103 VINHO", scanner}};
    for (const auto &c : cases) {
        for (const quint64 pause : c.pauses) {
            SCOPED_TRACE(c.keys.toStdString() + " every " + std::to_string(pause) + " ms");
            TDocAuxDlg dialog([&codes](const QString &code) { return codes.contains(code); }, nullptr);
            dialog.show();
            TypeAtPace(&dialog, QString(c.keys).replace('|', c.end), pause, pause / 2);
            dialog.btOk->click();
            QStringList entries;
            // An entry without a quantity is written as its code alone, which differs from a
            // quantity of 1.
            for (const auto &[reference, quantity] : dialog.Entries())
                entries << reference + (quantity ? '=' + QString::number(double(*quantity)) : "");
            EXPECT_EQ(entries.join(' '), c.entries);
        }
    }
}

TEST_F(SaleForm, AQuickListWaitsForAScannersLateSecondEnter)
{
    TDocAuxDlg dialog([](const QString &) { return true; }, nullptr);
    dialog.show();
    ScanInto(&dialog, HammerCode);
    // An Enter that follows the code with a delay still belongs to the scanner. If it were taken
    // as "no quantity", the 3 would become an entry of its own.
    TypeAtPace(&dialog, "\n", 4, 2, 100);
    TypeAtPace(&dialog, "3\n", 90, 60);
    ASSERT_EQ(dialog.Entries().size(), 1);
    EXPECT_EQ(dialog.Entries()[0].quantity, 3);
}

// The 3 is typed without Enter, and the next code comes directly behind it. It must not be read as
// 300102 but split into a quantity for the bread and a new code. The last keys show the limit: at
// 15 ms a 1 and 000 are a quantity and a code, at 60 ms they are the number 1000.
TEST_F(SaleForm, AQuickListKeepsAQuantityThatLacksItsEnterBeforeTheNextScan)
{
    for (const quint64 pause : {15, 60}) {
        TDocAuxDlg dialog([](const QString &code) { return code == "00102" || code == HammerCode; }, nullptr);
        dialog.show();
        for (const QString &keys : {QString("PAO\n"), QString("3"), QString("00102"), QString("\n"), QString("12"),
                                    HammerCode + '\n', QString("1"), QString("000\n")})
            TypeAtPace(&dialog, keys, pause, pause / 2);
        QStringList entries;
        for (const auto &[reference, quantity] : dialog.Entries())
            entries << reference + (quantity ? '=' + QString::number(double(*quantity)) : "");
        EXPECT_EQ(entries.join(' '), "PAO=3 00102=12 " + HammerCode + (pause == 15 ? "=1 000" : "=1000"));
    }
}

TEST_F(SaleForm, AQuickListIsKeptWithItsSaleWhenTheSessionEnds)
{
    New();
    answers.Expect("Lançamento Rápido", [](QWidget *dialog) {
        ScanInto(dialog, BreadCode);
        ScanInto(dialog, "5600000000021");
        TypeAtPace(dialog, "\n4711\n3\nVINHO", 90, 70);
        // This is what happens to an open dialog when the session ends: its entries go into the
        // sale as they are. VINHO, not yet ended with Enter, is among them.
        dynamic_cast<TKeptWork &>(*dialog).KeepWork();
        dialog->close();
    });
    form->entry->btLancCB->click();
    // Codes without an article become text lines with quantity 0. They carry the typed quantity in
    // their text, and such a line has to be settled before the sale can be issued.
    EXPECT_EQ(Lines(), "1 PAO, 1 VINHO, 0 Não lançado: 5600000000021, 0 Não lançado: 4711 (quantidade 3)");
    answers.Expect("• Falta resolver a linha \"Não lançado: 5600000000021\"", "Não");
    form->btnGuardar->click();
    EXPECT_EQ(form->Sale().doc.code, 0);
}

TEST_F(SaleForm, AQuickListSellsItsLastScanAndWhatALabelWeighs)
{
    SetCompany({{"CB_PESOVALOR", true}});
    AddArticle("12345", "Queijo da serra", 18, Reduced);
    // The supplier's references are made equal to the own ones, except for the cheese. The labels
    // of the scale still have to find it by its own reference.
    ExecSQL("UPDATE ARTIGOS SET REFERENCIA_FORNECEDOR = REFERENCIA WHERE REFERENCIA <> '12345'");
    New();
    form->entry->rbFornecedor->click();
    answers.Expect("Lançamento Rápido", [](QWidget *dialog) {
        for (const char *label : {"2812345003205", "2812345004103", "PAO", "PAO"})
            ScanInto(dialog, label);
        // The nought belongs to the second of the two loaves, which is therefore not entered but
        // named in the message below.
        TypeInto(dialog, "0\n");
        ScanInto(dialog, "VINHO");
        // Typed by hand, a second Enter leaves the quantity empty.
        TypeAtPace(dialog, "\nMARTELO\n\nPAO\nVINHO\n12345\n", 200, 40);
        SavePicture(dialog, "quick-entry-scanned");
        QTest::keyClick(dialog->focusWidget(), Qt::Key_Return, Qt::ControlModifier);
    });
    answers.Expect("• PAO");
    form->entry->btLancCB->click();
    // The weights come from the labels, 00320 and 00410 grams; an entry without a quantity counts
    // as 1.
    EXPECT_EQ(Lines(), "0.32 12345, 0.41 12345, 1 PAO, 1 VINHO, 1 MARTELO, 1 PAO, 1 VINHO, 1 12345");
}

TEST_F(SaleForm, AnExemptDocumentChargesNoVATWheneverThatIsSaid)
{
    // A single reason is left, so none has to be chosen.
    ExecSQL("DELETE FROM IVAS WHERE IVA_TAX = 0 AND IVA_TXT_IVAISE_COD <> 'M10'");
    for (const bool included : {false, true}) {
        SCOPED_TRACE(included ? "prices with VAT" : "prices without VAT");
        SetCompany({{"IVA_INC", included}});
        // Where the price of 10 includes VAT, the exempt price is 10 / 1.23, or 8.13. Where it
        // does not, 10 remains and 12.30 is the taxed total.
        const double taxed = included ? 10 : 12.3;
        const double net = included ? 8.13 : 10;
        New();
        Type("MARTELO\n");
        // The tick is set before, between and after the lines. It has to reach those that are
        // there and those that come later, and taking it away must restore the old total exactly.
        form->entry->chkDocIsento->click();
        EXPECT_DOUBLE_EQ(ShownTotal(), net);
        EXPECT_FALSE(form->totals->lbIvaInc->isVisible());
        Press(Qt::Key_Down);
        Type("MARTELO\n");
        EXPECT_DOUBLE_EQ(ShownTotal(), 2 * net);
        form->entry->chkDocIsento->click();
        EXPECT_DOUBLE_EQ(ShownTotal(), 2 * taxed);
        EXPECT_EQ(form->totals->lbIvaInc->isVisible(), included);
        form->entry->chkDocIsento->click();
        const TClientDoc doc = Stored(Save());
        EXPECT_NEAR(double(doc.totals.total.first), 2 * net, 1e-9);
        EXPECT_EQ(doc.totals.vat.first, 0);
        for (const TDocLine &line : doc.lines.rows)
            EXPECT_EQ(line.vat.exemptionCode, "M10");
    }
}

TEST_F(SaleForm, ALineOfAnExemptDocumentThatIsTaxedAfterAllChargesItsVAT)
{
    ExecSQL("DELETE FROM IVAS WHERE IVA_TAX = 0 AND IVA_TXT_IVAISE_COD <> 'M10'");
    SetCompany({{"IVA_INC", true}});
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"PRECOS_MULTIPLOS", true}});
    New(ClientType::Invoice, bakery);
    form->entry->chkDocIsento->click();
    Type("MARTELO\n");
    EXPECT_DOUBLE_EQ(ShownTotal(), 8.13);
    GoTo(0, VAT);
    // The rate of one line is set back to 23%, and its price rises from 8.13 to the full 10 again.
    // It must not be charged without VAT or with VAT added twice.
    Type("23\n");
    EXPECT_DOUBLE_EQ(ShownTotal(), 10);
    GoTo(0, VAT);
    Type("0\n");
    EXPECT_DOUBLE_EQ(ShownTotal(), 8.13);

    // A price from the article's lists has its VAT, whenever it is chosen.
    GoTo(1, Reference);
    Type("VINHO\n");
    const double both = ShownTotal();
    // The wine costs 5 with 13% VAT, so 4.42 without it. The tolerance allows for rounding to a
    // cent.
    EXPECT_NEAR(both, 8.13 + 5 / 1.13, 0.006);
    GoTo(1, Price1);
    Press(Qt::Key_F4);
    EXPECT_DOUBLE_EQ(ShownTotal(), both);
    form->entry->chkDocIsento->click();
    // Without the exemption both articles have their usual prices again, 10 and 5.
    EXPECT_DOUBLE_EQ(ShownTotal(), 15);
}

TEST_F(SaleForm, AMistypedReasonOfACreditNoteIsCorrectedOnItsLine)
{
    const int invoice = Issue(ClientType::Invoice, bakery, {{hammer, 4}, {bread, 6}});
    TSale note = Draft(ClientType::CreditNote, bakery, {});
    note.emissionReason = "Trca";
    TakeLines(note, invoice);
    const int row = int(note.doc.lines.rows.size());
    // The reason also stands as a text line at the end of the note, and that line can be edited.
    Insere_Linha_Referencia(note, "Motivo: Trca", invoice);
    Show(note);
    GoTo(row, Description);
    answers.Expect("O motivo é obrigatório.");
    // A space is no reason, so it is refused and the cell waits for another text.
    Type(" \n");
    Type("Troca\n");
    const TClientDoc doc = Stored(Save());
    // Only the reason is replaced; the word before it stays. The credited lines, which keep the
    // reason too, must get the new one.
    EXPECT_EQ(doc.lines.rows.back().description, "Motivo: Troca");
    for (const TDocLine &line : doc.lines.rows)
        EXPECT_EQ(line.reason, line.IsText() ? "" : "Troca");
}

TEST_F(SaleForm, TheCursorStaysWhereAValueWasRefused)
{
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ART_DESC_MAX", 10}});
    const int invoice = Issue(ClientType::Invoice, bakery, {{hammer, 4}, {bread, 6}});
    TSale note = Draft(ClientType::CreditNote, bakery, {});
    note.emissionReason = "Engano";
    TakeLines(note, invoice);
    Show(note);
    GoTo(1, Quantity);
    // No more than was invoiced can be credited. The quantity goes back to 6, and the cursor
    // remains so that the next number typed corrects it.
    answers.Expect("só resta a quantidade 6");
    Type("60\n");
    EXPECT_EQ(Cursor(), std::pair(1, int(Quantity)));
    // The total with all 4 hammers and 6 loaves, as before the refused 60.
    EXPECT_DOUBLE_EQ(ShownTotal(), 49.2 + 12.72);
    Type("2\n");
    EXPECT_EQ(Lines(), "4 MARTELO, 2 PAO");

    New();
    Type("MARTELO\n");
    const struct
    {
        int column;
        const char *typed;
        const char *said;
    } cases[] = {{Discount1, "25\n", "O desconto máximo"},
                 {Quantity, "2000000000\n", "Quantidade indicada é muito elevada."},
                 {Price1, "2000000000\n", "Valor unitário indicado é muito elevado."}};
    for (const auto &c : cases) {
        GoTo(0, c.column);
        // The discount is cut to the maximum with a mere message. The two high amounts are
        // questions, which "Não" answers.
        answers.Expect(c.said, c.column == Discount1 ? "" : "Não");
        Type(c.typed);
        EXPECT_EQ(Cursor(), std::pair(0, c.column)) << c.said;
    }
    // The cursor was left on the price by the last case, so this is a price and not a quantity: 7
    // less 10% is 6.30, or 7.75 with VAT.
    Type("7\n");
    EXPECT_EQ(Lines(), "1 MARTELO");
    EXPECT_DOUBLE_EQ(ShownTotal(), 7.75);
}

TEST_F(SaleForm, AWordInANumbersPlaceIsExplainedWhateverIsClicked)
{
    New();
    Type("MARTELO\n");
    // Clicks on two controls that would act at once. With "vinho" in the quantity the cell cannot
    // be closed, so the click has to be without effect and the focus return to the cell.
    for (QAbstractButton *clicked : {static_cast<QAbstractButton *>(form->entry->chkDocIsento),
                                     static_cast<QAbstractButton *>(form->entry->rbCodBarras)}) {
        SCOPED_TRACE(clicked->objectName().toStdString());
        GoTo(0, Quantity);
        Type("vinho");
        // A tooltip left from the first round would make the comparison below pass by itself.
        QToolTip::hideText();
        QTest::mouseClick(clicked, Qt::LeftButton, {}, {8, clicked->height() / 2});
        ASSERT_EVENTUALLY(qobject_cast<QLineEdit *>(form->focusWidget()));
        QCoreApplication::processEvents();
        EXPECT_EQ(static_cast<QLineEdit *>(form->focusWidget())->text(), "vinho");
        EXPECT_EQ(QToolTip::text(), "Indicar um número, por exemplo 1.250,50.");
        EXPECT_FALSE(form->entry->chkDocIsento->isChecked());
        // Of the cell, not of the document.
        Press(Qt::Key_Escape);
        EXPECT_TRUE(form->isVisible());
        EXPECT_EQ(Lines(), "1 MARTELO");
    }
}

TEST_F(SaleForm, AHandwrittenInvoiceIsRecoveredUnderItsOwnDate)
{
    FakeMainWindow window;
    QAction *recovery = window.MainMenu()->addMenu("Movimentos")->addAction("Recuperação");
    recovery->setObjectName("mnuRecuperacaoDocs");
    recovery->setCheckable(true);
    // The checked menu entry is what puts the program into recovery, so the form has to find a
    // main window with it.
    recovery->setChecked(true);
    answers.Expect("Recuperação de documentos", "Continuar");
    answers.Expect("só usa séries do tipo");
    EXPECT_EQ(WriteNewSale(ClientType::SimplifiedInvoice, nullptr), 0);

    // Documents written by hand need a series of their own kind; without one the call above has
    // ended with 0.
    Register(AddSeries("90", SeriesKind::ManualCopy), ClientType::SimplifiedInvoice);
    ASSERT_TRUE(SetAppProp("DT_RECUPERACAO_1", {.prop1 = "20/02/2026"}, AppPropOwner::Everybody));

    answers.Expect("Recuperação de documentos", [](QWidget *dialog) {
        // The dialog proposes the date that was used last, here in the older notation with
        // slashes; it is stored again as 2026-02-27.
        EXPECT_EQ(static_cast<TEscolherDataRecuperacaoDocumentosDlg *>(dialog)->ChosenDate(), QDate(2026, 2, 20));
        // A year with its digits swapped lies in the future. It is refused, and the dialog stays
        // open for the right one.
        TypeInto(dialog, "27-2-2062\n");
        TypeInto(dialog, "27-2-2026\n");
    });
    answers.Expect("A data de emissão não pode ser posterior à de hoje.");
    answers.Expect("Novo documento [Fatura simplificada] (Recuperação de documento)", [this](QWidget *shown) {
        auto *sale = static_cast<TDocumentoSaidaDlg *>(shown);
        TypeInto(sale, HammerCode + '\n');
        answers.Expect("Indicar a Série e/ou o Número do documento manual");
        sale->btnGuardar->click();
        // The refusal has put the cursor on the number of the paper document, so the 57 lands
        // there without a click.
        TypeInto(sale, "57");
        SavePicture(sale, "sale-recovery");
        sale->btnGuardar->click();
    });
    const TClientDoc doc = Stored(WriteNewSale(ClientType::SimplifiedInvoice, nullptr));
    EXPECT_EQ(doc.issueDate, QDate(2026, 2, 27));
    EXPECT_EQ(doc.issue.hashControl, "1-FSM 0/57");
    EXPECT_EQ(GetAppProp("DT_RECUPERACAO_1", AppPropOwner::Everybody).prop1, "2026-02-27");
}

TEST_F(SaleForm, ASubscriptionKeepsItsPeriodAndDates)
{
    // A second currency at a rate of 2 for the company; the document gets its own rate of 1.5
    // further down, and this is the one that counts.
    SetCompany({{"NMOEDAS", 2}, {"TAXA_CAMBIO", 2}});
    Show(Draft(ClientType::Invoice, garage, {{repair}}, {.isTemplate = true}));
    // Enter leads from the date of issue to the end of the subscription.
    Type(form->heading->DataEmis, "1-5-2026\n31-12-2026\n");
    form->heading->cbPeriodo->setFocus();
    Press(Qt::Key_Down);
    Type(form->terms->ceTaxaDia, "1.5");
    SavePicture(form.get(), "sale-subscription");
    const qint64 period = form->heading->cbPeriodo->currentData().toLongLong();
    const TClientDoc doc = *LoadClientDoc(Save(), TDocTables::Subscriptions);
    EXPECT_GT(period, 1);
    // A subscription has no number yet, and that field holds its period instead.
    EXPECT_EQ(doc.issue.number, period);
    // Thirty days after 1 May, by the garage's term.
    EXPECT_EQ(doc.dueDate, QDate(2026, 5, 31));
    EXPECT_EQ(doc.subscriptionEnd, QDate(2026, 12, 31));
    // 36.90 with VAT at the document's rate of 1.5.
    EXPECT_DOUBLE_EQ(doc.totals.total.second, 55.35);
}

TEST_F(SaleForm, ADateIsStoredThoughTheClientIsChosenRightBehindIt)
{
    for (const bool byKey : {true, false}) {
        Show(Draft(ClientType::Invoice, garage, {{repair}}, {.isTemplate = true}));
        // The date is still open in its field when the client is chosen. Alt+C and a click take
        // the focus away in different ways, and neither may lose what was typed.
        Type(form->heading->DataFim, "31-10-2027");
        answers.Expect("Cliente", [](QWidget *window) { static_cast<TSeleccaoDlg *>(window)->FSel->click(); });
        if (byKey)
            Press(Qt::Key_C, Qt::AltModifier);
        else
            QTest::mouseClick(form->party->btnEntidade, Qt::LeftButton);
        EXPECT_EQ(LoadClientDoc(Save(), TDocTables::Subscriptions)->subscriptionEnd, QDate(2027, 10, 31));
    }
}

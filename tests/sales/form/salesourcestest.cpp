/*
 * Drives the sale form through its menus, grid and keyboard, and checks the lines, totals and
 * stock that come of it. A test issues its source documents directly, shows a form, queues the
 * answers to the windows that are about to open, and then triggers the menu item or button. The
 * queue has to be filled beforehand, because those windows are answered while the click is still
 * being handled. The result is read from the form's own sale, or from the stored document once the
 * save button was clicked.
 */
#include "sales/form/documentosaidadlg.h"
#include "sales/form/pendingbillspanel.h"
#include "sales/form/salelineentry.h"
#include "sales/form/saleparty.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"
#include "tests/sales/import/sources.h"
#include "tests/support/eventually.h"
#include "tests/support/picture.h"
#include "tests/support/typing.h"

#include <QTest>

using namespace ClientType;

class SaleSources : public SourcesTest
{
protected:
    // Can be called again within a test: the new dialog is built first, and the assignment then
    // destroys the old one. Typed keys need an active window, hence the wait. A failed ASSERT
    // leaves this method, not the test that called it.
    void Show(TSale sale)
    {
        form = std::make_unique<TDocumentoSaidaDlg>(std::move(sale), nullptr);
        form->resize(1024, 720);
        form->show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
    }
    void Click(const char *menuItem) { form->findChild<QAction *>(menuItem)->trigger(); }

    // The next window is a list with these values in the field. The keys are typed into its grid, and then Enter.
    void ExpectList(const QString &title, const QString &field, const QStringList &values, const QString &keys = {})
    {
        // Everything is captured by copy, since the handler runs after ExpectList has returned and
        // its parameters are gone.
        answers.Expect(title, [=](QWidget *window) {
            auto &list = dynamic_cast<TGrlEdicao &>(*window);
            TListRows &rows = *list.QueryEdicao;
            QStringList listed;
            // The loop starts at the row on which the list opened and leaves the cursor past the
            // last one.
            for (; !rows.Eof(); rows.Next())
                listed << rows.FieldByName(field).Display(rows.Value(field));
            EXPECT_EQ(listed, values);
            // Without going back to the first row, the keys and the Enter below would act on the
            // end of the list.
            rows.First();
            SavePicture(window, "sources " + title);
            // The focus is looked up again for each key, as a key may move it. A space marks the
            // current row and goes on to the next, so two spaces mark the first two rows, while
            // digits look for a document number.
            for (const QChar key : keys)
                QTest::keyClick(window->focusWidget(), key.toLatin1());
            QTest::keyClick(window->focusWidget(), Qt::Key_Return);
        });
    }
    void AnswerReason(const QString &reason)
    {
        answers.Expect("Motivo da emissão", [reason](QWidget *window) {
            QTest::keyClicks(window->focusWidget(), reason);
            QTest::keyClick(window->focusWidget(), Qt::Key_Return);
        });
    }

    // Belongs to the derived fixture, so the dialog is destroyed before the members of the base
    // fixture.
    std::unique_ptr<TDocumentoSaidaDlg> form;
};

// Of six orders two are offered. Number 1 is cancelled, 2 is used up by an invoice, 4 is the
// garage's, and 6 bears a date after the day of the sale. That leaves 5 and 3, the newest first,
// and the lines follow the marks: wine before bread.
TEST_F(SaleSources, OnlyWhatIsStillOpenIsOfferedAndComesInTheOrderOfMarking)
{
    const int cancelled = Issue(Order, bakery, {{hammer}});
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", cancelled}}, {{"CODIGO_ESTADO", DocState::Cancelled}});
    Issue(Imported(Invoice, Issue(Order, bakery, {{hammer}})));
    Issue(Order, bakery, {{bread}});
    Issue(Order, garage, {{hammer}});
    Issue(Order, bakery, {{wine}});
    // The day is moved on for one order and then back, so that this order lies in the future of
    // the sale.
    SetDay({2026, 3, 3});
    Issue(Order, bakery, {{repair}});
    SetDay({2026, 3, 2});

    Show(Draft(Invoice, bakery, {}));
    ExpectList("Encomenda Cliente do cliente", "NUMERO", {"2601/000005", "2601/000003"}, "  ");
    Click("EncomendasCliente1");
    // The filter keeps the lines with a quantity and a price and drops the line that names each
    // source.
    EXPECT_EQ(Lines(form->Sale()).filter(" x "), QStringList({"1 Vinho tinto x 5 @ 13", "1 Pão de mistura x 2 @ 6"}));
    // While imported lines are in the sale, neither another import nor a change of client is
    // possible, because the lines belong to that client's documents.
    EXPECT_FALSE(form->btnImportar->isEnabled());
    EXPECT_FALSE(form->party->btnEntidade->isEnabled());

    // Row 0 names the wine order. Deleting it takes out the lines of that source after a question,
    // and the bread of the other order stays, so both buttons remain disabled.
    form->entry->DBGridDump->GoTo(0, SaleColumn::Description);
    answers.Expect("Apagar todas as linhas importadas", "Sim");
    form->entry->DBGridDump->DeleteLine();
    EXPECT_EQ(Lines(form->Sale()),
              QStringList({"Encomenda Cliente nº 14 2601/000003 de 02-03-2026", "1 Pão de mistura x 2 @ 6"}));
    EXPECT_FALSE(form->btnImportar->isEnabled());
    EXPECT_FALSE(form->party->btnEntidade->isEnabled());

    // With the last source gone, the form may import again.
    form->entry->DBGridDump->GoTo(0, SaleColumn::Description);
    answers.Expect("Apagar todas as linhas importadas", "Sim");
    form->entry->DBGridDump->DeleteLine();
    EXPECT_TRUE(form->btnImportar->isEnabled());
    EXPECT_TRUE(form->party->btnEntidade->isEnabled());
    // Both orders are listed again, as the form had not been saved. One space marks the first
    // alone, and a single source brings the question about extra information that two sources did
    // not.
    ExpectList("Encomenda Cliente do cliente", "NUMERO", {"2601/000005", "2601/000003"}, " ");
    answers.Expect("Importar informação extra?", "Não");
    Click("EncomendasCliente1");
    EXPECT_EQ(Lines(form->Sale()).filter(" x "), QStringList({"1 Vinho tinto x 5 @ 13"}));
    EXPECT_FALSE(form->btnImportar->isEnabled());
}

// The customer has a ticket but no client card. Typing "2601/1" leads from the newest ticket,
// 2601/000002, to 2601/000001. Refusing the whole document opens the list of its lines, where
// three spaces mark hammer, bread and wine and leave the repair out.
TEST_F(SaleSources, AReturnIsCreditedByTheNumberOnItsTicket)
{
    Issue(SimplifiedInvoice, 0, {{hammer, 3}, {bread, 2}, {wine, 4}, {repair}});
    Issue(SimplifiedInvoice, 0, {{wine}});
    Show(NewSale({CreditNote}, ask));
    ExpectList("Fatura simplificada do cliente", "NUMERO", {"2601/000002", "2601/000001"}, "2601/1");
    answers.Expect("Fatura simplificada nº 2601000001", "Não");
    ExpectList("Linhas do documento", "REFERENCIA", {"MARTELO", "PAO", "VINHO", "REPARACAO"}, "   ");
    AnswerReason("Defeito");
    Click("importaFaturaSimplificada");

    form->activateWindow();
    // The list windows had the focus until now, and focusWidget() must be the form's grid cell
    // before a quantity is typed.
    ASSERT_EVENTUALLY(QApplication::activeWindow() == form.get());
    // Enter goes on to the quantity of the next line, so the digits are for hammer, bread and wine
    // in this order.
    for (const char quantity : {'1', '0', '2'}) {
        QTest::keyClick(form->focusWidget(), quantity);
        QTest::keyClick(form->focusWidget(), Qt::Key_Return);
    }
    SavePicture(form.get(), "sources credit note");
    form->btnGuardar->click();
    // One hammer at 10 with 23% VAT is 12.30, no bread is 0, and two bottles at 5 with 13% are
    // 11.30, together 23.60.
    EXPECT_DOUBLE_EQ(double(Stored(form->Sale().doc.code).totals.total.first), 23.6);
    // Three hammers left the 100 in stock and one came back.
    EXPECT_EQ(Stock(hammer), 98);
}

// In the list of invoice lines a scanned code moves to the line of its article without marking it.
// Three codes are scanned with success before the last one, yet the wine alone is credited.
TEST_F(SaleSources, GoodsThatComeBackAreScanned)
{
    SetCompany({{"CB_PESOVALOR", true}});
    const int cheese = AddArticle("00731", "Queijo da serra", 20);
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"REFERENCIA_FORNECEDOR", "V-88"}});
    Issue(Invoice, bakery, {{bread, 2}, {cheese, 3}, {wine}, {hammer}});
    Show(NewSale({CreditNote}, ask));
    ExpectList("Fatura do cliente", "DCC_IMPORTED", {"Não"});
    answers.Expect("Importar todo o documento?", "Não");
    answers.Expect("Linhas do documento", [](QWidget *window) {
        const TListRows &rows = *dynamic_cast<TGrlEdicao &>(*window).QueryEdicao;
        // An article is found by its barcode, by a longer code that holds its reference (digits
        // three to seven of 2800731012505 are 00731), or by the supplier's reference.
        for (const auto &[code, found] :
             {std::pair("5601234567892", "MARTELO"), {"2800731012505", "00731"}, {"V-88", "VINHO"}}) {
            ScanInto(window, code);
            EXPECT_EQ(rows.Value("REFERENCIA"), found);
        }
        // No line of the invoice has this code. Enter must then not accept the line that was
        // current before, which would credit the wrong goods.
        ScanInto(window, "5600000000017");
        QTest::qWait(600);  // an Enter right behind a scan belongs to it
        QTest::keyClick(window->windowHandle(), Qt::Key_Return);
        EXPECT_TRUE(window->isVisible()) << "these goods are not on the invoice";
        ScanInto(window, "V-88");
        QTest::keyClick(window->windowHandle(), Qt::Key_Return);
    });
    AnswerReason("Defeito");
    Click("importaFatura");
    EXPECT_EQ(Lines(form->Sale()).filter(" x "), QStringList("1 Vinho tinto x 5 @ 13"));
}

// The cursor starts on the first article, below the line that names the invoice. Two deletions
// remove hammer and bread, "1" and Enter set the wine from 3 to 1 and go on to the repair, and the
// last deletion removes that.
TEST_F(SaleSources, OfACreditNoteAllLinesButOneAreDeleted)
{
    const int invoice = Issue(Invoice, bakery, {{hammer, 4}, {bread, 2}, {wine, 3}, {repair}});
    Show(Imported(CreditNote, invoice));
    form->activateWindow();
    ASSERT_EVENTUALLY(QApplication::activeWindow() == form.get());
    // The keys go to the native window, not to a chosen widget, so the form itself decides which
    // cell or shortcut gets them.
    const auto press = [this](Qt::Key key, Qt::KeyboardModifiers held = {}) {
        QTest::keyClick(form->windowHandle(), key, held);
    };
    press(Qt::Key_Delete, Qt::ControlModifier);
    press(Qt::Key_Delete, Qt::ControlModifier);
    press(Qt::Key_1);
    press(Qt::Key_Return);
    press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(Lines(form->Sale()).filter(" x "), QStringList("1 Vinho tinto x 5 @ 13"));
}

// The order came from a quote, so the invoice has text lines that name its sources, besides the
// hammers. A quantity typed on such a line must be dropped, or the invoice would claim more from
// the source than it holds.
TEST_F(SaleSources, ImportedTextTakesNoQuantityThatItsSourceCannotGive)
{
    const int order = Issue(Imported(Order, Issue(Quote, bakery, {{hammer, 2}})));
    Show(Imported(Invoice, order));
    form->activateWindow();
    ASSERT_EVENTUALLY(QApplication::activeWindow() == form.get());
    // A copy, because the typing below works on the form's own lines.
    const std::vector<TDocLine> before = form->Sale().doc.lines.rows;
    for (int row = 0; row < int(before.size()); ++row) {
        if (before[size_t(row)].article != 0)
            continue;
        form->entry->DBGridDump->GoTo(row, SaleColumn::Quantity);
        QTest::keyClick(form->focusWidget(), Qt::Key_5);
        QTest::keyClick(form->focusWidget(), Qt::Key_Return);
    }
    EXPECT_EQ(form->Sale().doc.lines.rows, before);
    form->btnGuardar->click();
    // Two hammers at 10 with 23% VAT.
    EXPECT_DOUBLE_EQ(double(Stored(form->Sale().doc.code).totals.total.first), 24.6);
}

// A number is made of the series and six digits, so 2501000935 is 2501/000935. "935" finds it
// without its series. "1" fits two invoices: the search stops at 2603/000001 first, and the button
// goes on to 2501/000001.
TEST_F(SaleSources, TheLastPartOfANumberFindsItInAnySeries)
{
    // Most of the invoices that January lists bear last year's numbers.
    const std::map<int, double> listed{{Issue(Invoice, bakery, {{hammer}}), 2501000935.0},
                                       {Issue(Invoice, bakery, {{hammer}}), 2501000001.0},
                                       {Issue(Invoice, bakery, {{hammer}}), 2603000001.0}};
    for (const auto &[invoice, number] : listed)
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", invoice}}, {{"NUMERO", number}});
    Show(Draft(Invoice, bakery, {}));
    const auto number = [](const TGrlEdicao &list) { return list.QueryEdicao->Value("NUMERO").toLongLong(); };
    answers.Expect("Documentos do cliente", [&](QWidget *window) {
        auto &list = dynamic_cast<TGrlEdicao &>(*window);
        auto *find = list.findChild<QLineEdit *>("eLocalizar");
        find->setFocus();
        QTest::keyClicks(find, "935");
        // The search does not follow the typing at once, so the row is polled for.
        ASSERT_EVENTUALLY(number(list) == 2501000935);
        find->clear();
        QTest::keyClicks(find, "1");
        ASSERT_EVENTUALLY(number(list) == 2603000001);
        list.btLocalizar->click();
        EXPECT_EQ(number(list), 2501000001);
        // The list is closed without a choice, as the test is about the search alone.
        list.close();
    });
    Click("duplicaFatura");
}

TEST_F(SaleSources, WithoutMarksTheCurrentLineComesAndABlankReasonIsAskedAgain)
{
    Issue(Invoice, bakery, {{hammer}, {bread, 2}});
    Show(NewSale({CreditNote}, ask));
    ExpectList("Fatura do cliente", "DCC_IMPORTED", {"Não"});
    answers.Expect("Importar todo o documento?", "Não");
    ExpectList("Linhas do documento", "REFERENCIA", {"MARTELO", "PAO"});
    AnswerReason(" ");
    AnswerReason("Defeito");
    Click("importaFatura");
    EXPECT_EQ(TotalQuantity(form->Sale().doc.lines), 1);
}

// The garage's quote must not be listed for the bakery. Both copies go into one form, which a true
// import would have closed to further sources, and no line naming a source is added.
TEST_F(SaleSources, DuplicatesAreSoughtAmongTheClientsOwnDocuments)
{
    Issue(Quote, bakery, {{hammer}});
    Issue(Quote, garage, {{wine}});
    AddWorkSheet({});
    Show(Draft(Quote, bakery, {}));
    ExpectList("Documentos do cliente", "NOME", {"Padaria Central"});
    answers.Expect("preços originais", "Sim");
    Click("Orcamento2");
    ExpectList("Folha de Obra", "REFDOC", {"Forno"});
    Click("FolhadeObra2");
    EXPECT_EQ(Lines(form->Sale()), QStringList({"1 Martelo de orelhas x 10 @ 23", "2 Mão de Obra x 15 @ 23"}));
}

TEST_F(SaleSources, TheAssistantOrdersTheMarkedArticlesOrAll)
{
    // The condition fits MARTELO and PAO but not REPARACAO and VINHO. With 100 in stock and a
    // maximum of 104, four of each are missing.
    ExecSQL("UPDATE ARTIGOS SET CODIGO_FORNECEDOR = :FORNECEDOR, STOCK_MAXIMO = 104 WHERE REFERENCIA < 'Q'",
            {{"FORNECEDOR", supplier}});
    Show(NewSale({SupplierOrder}, ask));
    answers.Expect("Indicar o fornecedor");
    form->btAssistente->click();

    // One article is marked in both rounds, so the answer alone decides between 4 for the marked
    // one and 8 for both. Each round shows a new form, which keeps the quantities from adding up.
    for (const auto &[onlyMarked, lines] : {std::pair("Sim", 1), std::pair("Não", 2)}) {
        Show(Draft(SupplierOrder, supplier, {}));
        ExpectList("Artigos em falta do fornecedor", "REFERENCIA", {"MARTELO", "PAO"}, " ");
        answers.Expect("Inserir só os selecionados?", onlyMarked);
        form->btAssistente->click();
        EXPECT_EQ(TotalQuantity(form->Sale().doc.lines), 4 * lines);
    }
}

// The first click parks the bill and empties the form, the second swaps it back in. The tax number
// is typed without leaving its field, and must still be kept.
TEST_F(SaleSources, ABillIsParkedWhileTheNextCustomerIsServed)
{
    Show(Draft(SimplifiedInvoice, 0, {{hammer, 2}}));
    // The names refer to the first slot of the form on show, and are valid as long as that form
    // is.
    const auto &[captions, values, button] = form->pendingBills->controls[0];
    form->party->NIF->setFocus();
    QTest::keyClicks(form->party->NIF, "245678905");
    form->btContasPend->click();
    button->click();
    // The one row left is the empty line for the next article.
    EXPECT_EQ(form->entry->QueryDocDump->rowCount(), 1);
    EXPECT_EQ(form->party->NIF->text(), "");
    EXPECT_EQ(form->btContasPend->text(), "Pe&ndentes (1)");

    form->btContasPend->click();
    EXPECT_EQ(button->text(), "Trocar &1");
    EXPECT_TRUE(values->text().startsWith("\n245678905\n\n1\n2\n24,60")) << values->text().toStdString();
    // With an empty form and an empty second slot there is nothing to swap.
    EXPECT_FALSE(form->pendingBills->controls[1].button->isEnabled());
    SavePicture(form.get(), "sources pending bills");
    button->click();
    EXPECT_EQ(form->party->NIF->text(), "245678905");
    EXPECT_EQ(Lines(form->Sale()), QStringList{"2 Martelo de orelhas x 10 @ 23"});
    EXPECT_TRUE(form->pendingBills->pContasPend->isHidden());

    // Closing asks before the bill is lost, and its temporary rows must go with it.
    answers.Expect("A conta pendente é eliminada", "Sim");
    form->close();
    EXPECT_FALSE(RowExists("SELECT 1 FROM DOC_CAB_CLI_TMP"));
}

// A remark has no further cell worth filling, so Enter goes from row 1 to row 3 and not to row 2,
// where the next line is.
TEST_F(SaleSources, EnterOnARemarkBetweenArticlesBeginsANewLine)
{
    TSale sale = Draft(Invoice, bakery, {{bread, 1}, {wine, 1}, {hammer, 1}});
    TDocLine remark = NewSaleLine(sale);
    remark.description = "Para levantar amanhã";
    ASSERT_EQ(Outcome(PutSaleLine(sale, 1, remark, ask)), "ok");
    Show(sale);
    EXPECT_TRUE(form->entry->DBGridDump->GoTo(1, SaleColumn::Withholding));
    TypeInto(form.get(), "\n");
    EXPECT_EQ(form->entry->DBGridDump->currentIndex().row(), 3);
}

// The sheet holds eight rounds of basket, hammer and packed kit. Below the source and the labour
// in rows 0 and 1, each round fills eight rows: title, bread, wine and end of the basket, hammer
// and its tax, the packed kit and its note.
TEST_F(SaleSources, EnterGoesOnBelowALineThatHasNoFurtherCell)
{
    AddEcoTax(hammer, "ER", "REEE", 0.5);
    const int basket = AddComposite("Cesto", TComposite::AtSale, {{bread, 4}, {wine, 2}});
    const int packed = AddComposite("Cabaz", TComposite::BeforeSalePrinted, {{bread, 1}});
    std::vector<std::tuple<int, QString, double>> lines;
    for (int i = 0; i < 8; ++i) {
        for (const auto &[article, name] : {std::pair(basket, "Cesto"), {hammer, "Martelo"}, {packed, "Cabaz"}})
            lines.emplace_back(article, name, 3);
    }
    TSale sale = Draft(Invoice, bakery, {});
    ASSERT_EQ(Outcome(ImportDocs(sale, WorkSheet, {AddWorkSheet(lines)}, ask)), "ok");
    Show(sale);
    TLineGrid *grid = form->entry->DBGridDump;
    const auto row = [this](const QString &description, int from) {
        while (!form->entry->QueryDocDump->Line(from).description.startsWith(description))
            ++from;
        return from;
    };
    const auto type = [&](int in, int column, const char *keys) {
        EXPECT_TRUE(grid->GoTo(in, column));
        TypeInto(form.get(), keys);
        return grid->currentIndex();
    };
    using namespace SaleColumn;
    // The rounds begin at rows 2, 10 and 18, so the search from row 15 gives 18.
    const int kit = row("Cesto", 15);
    // The cases share one form and run in order. The first sets the basket to 1, and the last
    // tries 0, which is not accepted and keeps the cursor where it is.
    const struct
    {
        const char *name;
        int row, column;
        const char *keys;
        int next;
    } cases[] = {
        {"the title of a kit", kit, Quantity, "1\n", kit + 1},
        {"the end of a kit", kit + 3, Quantity, "\n", kit + 4},
        {"a recycling tax", kit + 5, VAT, "\n", kit + 6},
        {"a note", kit + 7, Withholding, "\n", kit + 8},
        {"the name of the source", 0, Reference, "\n", 1},
        {"a kit that is given nothing", kit, Quantity, "0\n", kit},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const QModelIndex cell = type(c.row, c.column, c.keys);
        // Whatever cell Enter was pressed in, the cursor ends in the quantity column.
        EXPECT_EQ(std::pair(cell.row(), cell.column()), std::pair(c.next, int(Quantity)));
    }
}

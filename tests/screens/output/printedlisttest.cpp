/*
 * Checks what a list prints by reading back the text of the PDF that its preview exports. A test
 * inserts sales, configures a list with its breaks and totals, and calls Print, which opens the
 * preview, runs the test's own steps there, exports the pages and passes the file through
 * pdftotext. The expected amounts are in Portuguese notation, so the default locale set by the
 * fixture matters to nearly every comparison. The last test calls the hour functions directly and
 * needs neither database nor preview.
 */
#include "frame/data/sql.h"
#include "printing/preview/grlimpres.h"
#include "printing/preview/pagetable.h"
#include "printing/preview/previewpages.h"
#include "printing/preview/printersetupdlg.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "screens/list/listtotals.h"
#include "screens/list/totalsline.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QLabel>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

// Sales by town and salesman, in a list that groups by both.
class PrintedListTest : public testing::Test
{
protected:
    PrintedListTest()
    {
        // Gives the decimal comma and the blank between thousands, as in 1 000,50. The default
        // holds for the whole process, so the destructor puts C back for the tests that follow.
        QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
        ExecSQL(
            "CREATE TABLE VENDAS_T (ID INTEGER NOT NULL PRIMARY KEY, LOCAL VARCHAR(20), VENDEDOR VARCHAR(20),"
            " CLIENTE VARCHAR(50), VALOR DOUBLE PRECISION, HORAS VARCHAR(11))");
    }
    ~PrintedListTest() override { QLocale::setDefault(QLocale::C); }

    // Numbers the sales from 1 through m_id. With the default of half an hour a sale, a total of
    // hours also tells how many rows went into it.
    void Sale(const QString &town, const QString &salesman, const QString &client, double value,
              const QString &hours = "0:30:00")
    {
        ExecSQL("INSERT INTO VENDAS_T VALUES (:ID, :TOWN, :SALESMAN, :CLIENT, :AMOUNT, :HOURS)",
                {{"ID", ++m_id},
                 {"TOWN", town},
                 {"SALESMAN", salesman},
                 {"CLIENT", client},
                 {"AMOUNT", value},
                 {"HOURS", hours}});
    }

    // The digits of breaks go with the order fields: "110" groups by town and salesman, "100" by
    // town alone, "000" not at all. An empty sql lets the list read the table itself.
    void Configure(TGrlEdicao &list, const QString &breaks, const QString &sql = {})
    {
        list.SetEditCfg({.table = "VENDAS_T",
                         .orderFields = {1, 2, 3},
                         .sql = sql,
                         .title = "Vendas por local",
                         .subTitle = "Ano de 2024",
                         .flags = Cfg::KeepOpen,
                         .breakFlags = breaks});
        list.SetEditFld({.fieldName = "LOCAL", .caption = "Local", .width = 12});
        list.SetEditFld({.fieldName = "VENDEDOR", .caption = "Vendedor", .width = 12});
        list.SetEditFld({.fieldName = "CLIENTE", .caption = "Cliente", .width = 25});
        list.SetEditFld({.fieldName = "VALOR", .caption = "Valor", .width = 12, .displayFormat = "#,##0.00"});
        list.SetEditFld({.fieldName = "HORAS", .caption = "Horas", .flags = Fld::TimeOfDay, .width = 9});
        // Fields count from 1 in the order above, so these are VALOR and HORAS.
        list.SetEditTotals({4, 5}, {4, 5});
    }

    // Prints the list, works in the preview and gives the text of the PDF file that a user exports there.
    QString Print(TGrlEdicao &list, const std::function<void()> &work = {}, bool summary = false)
    {
        const QString file = folder.filePath("lista.pdf");
        // A test may print more than once, and the PDF of an earlier round would hide an export
        // that failed.
        QFile::remove(file);
        list.show();
        // The handler refers to locals of Print, which is still running while the preview is open.
        // The answer for the export dialog is queued after the test's own steps, because these may
        // open dialogs with answers of their own.
        answers.Expect("Pré-visualização", [&](QWidget *) {
            if (work)
                work();
            answers.Expect("Exportar", [&](QWidget *shown) {
                auto *dialog = qobject_cast<TGrlExport *>(shown);
                dialog->eFicheiro->setText(file);
                dialog->btExportar->click();
            });
            preview.tbExport->click();
            QTest::keyClick(&preview, Qt::Key_Escape);
        });
        if (summary)
            list.Imp_Sumario->trigger();
        else
            list.btImprim->click();
        // The option -layout keeps the cells of a row on one line, and the final "-" sends the
        // text to standard output.
        QProcess reader;
        reader.start("pdftotext", {"-layout", file, "-"});
        reader.waitForFinished();
        // Blanks of any width and number count as one.
        return QString::fromUtf8(reader.readAllStandardOutput()).replace(QRegularExpression("[^\\S\\n]+"), " ");
    }

    TTestDatabase database;
    Answers answers;
    QTemporaryDir folder;
    TGrlImpres preview;

private:
    int m_id = 0;
};

TEST_F(PrintedListTest, GroupsSubtotalsAndTotals)
{
    // Joined without a separator, the first two groups would have the same key.
    Sale("Faro", "Rui", "Ana", 1000.004);
    Sale("Faro", "Rui", "Eva", 0.5);
    Sale("Far", "oRui", "Ivo", 0.004, "25:30:00");
    Sale("Porto", "Zé", "Olga", 20);
    TGrlEdicao list;
    Configure(list, "110");
    const QString text = Print(list, [&] { SavePicture(&preview, "printed-list"); });
    const QStringList lines = text.split('\n', Qt::SkipEmptyParts);
    // Stops the test here when lines are missing, since the indexes below would otherwise run past
    // the end.
    ASSERT_GT(lines.size(), 14) << text.toStdString();
    EXPECT_EQ(lines[0].trimmed(), "Vendas por local");
    EXPECT_EQ(lines[1].trimmed(), "Ano de 2024");
    EXPECT_EQ(lines[2].trimmed(), "Local Vendedor Cliente Valor Horas");
    EXPECT_EQ(lines[3].trimmed(), "Far oRui");
    EXPECT_EQ(lines[4].trimmed(), "Ivo 0,00 25:30:00");
    EXPECT_EQ(lines[5].trimmed(), "0,00 25:30:00");
    EXPECT_EQ(lines[6].trimmed(), "Faro Rui");
    EXPECT_EQ(lines[9].trimmed(), "1 000,50 1:00:00");
    EXPECT_TRUE(text.contains("Totais:"));
    // The amounts are rounded before they are added: 1 000,50 + 0,00 + 20,00 gives 1 020,50, while
    // the stored values add up to 1020.508 and would show 1 020,51.
    EXPECT_TRUE(text.contains("Valor : 1 020,50")) << "the sum of the printed subtotals\n" << text.toStdString();
    EXPECT_TRUE(text.contains("Horas : 27:00:00"));
}

// Adding the rounded values gives 1,01 + 2,35 + 2,35 - 0,12 + 0,00 = 5,59. The stored values add
// up to 5.584, which would show 5,58, so a total taken from them fails here.
TEST_F(PrintedListTest, TotalsAreTheSumOfWhatIsShownOnTheScreenAndOnPaper)
{
    // They show 1,01, 2,35 twice, -0,12 and 0,00.
    for (const double value : {1.005, 2.345, 2.345, -0.115, 0.004})
        Sale("Faro", value < 2 ? "Rui" : "Zé", "Ana", value);
    // Runs the four pairings of a given SELECT or the plain table with and without groups; the
    // total has to be the same in all of them.
    for (const bool read : {true, false}) {
        for (const char *breaks : {"000", "110"}) {
            SCOPED_TRACE(std::string(read ? "rows that are here, " : "pages of rows, ") + breaks);
            TGrlEdicao list;
            Configure(list, breaks, read ? "SELECT LOCAL, VENDEDOR, CLIENTE, VALOR, HORAS FROM VENDAS_T" : "");
            list.SetEditTotals({4}, {4});
            AddTotalsLine(list);
            const QString paper = Print(list);
            EXPECT_TRUE(paper.contains("Valor : 5,59")) << paper.toStdString();
            // 4,70 is the subtotal of the two sales of 2,35 by Zé. It stands alone on its line,
            // and only where the list has groups.
            EXPECT_EQ(paper.contains("\n 4,70\n"), breaks == std::string("110")) << paper.toStdString();
            list.QueryEdicao->RecordCount();
            EXPECT_EQ(list.findChild<QLabel *>("lbTotais")->text(), "Valor: <b>5,59</b>");
            const QString summary = Print(list, {}, true);
            EXPECT_TRUE(summary.contains("Valor : 5,59")) << summary.toStdString();
        }
    }
}

TEST_F(PrintedListTest, OnlyTotalsNamesTheGroups)
{
    // Every third sale goes to Beja: 100 of the 300, against 200 for Faro. At 1 and half an hour a
    // sale, that makes 100,00 and 50 hours, and 200,00 and 100 hours.
    for (int i = 0; i < 300; ++i)
        Sale(i % 3 ? "Faro" : "Beja", "Rui", "Cliente " + QString::number(i), 1);
    TGrlEdicao list;
    Configure(list, "100");
    list.EditPrintFlags = "101111";
    list.EditHeaderText = "Ferragens e Materiais de Construção do Baixo Mondego, Unipessoal, Lda.";
    const QString text = Print(list, [&] {
        EXPECT_EQ(preview.lbTotal->text(), "de 1");
        const QStringList exported = PageTableText(*MakePageTable(*preview.Paginas->Pages())).split('\n');
        // A failing ASSERT leaves just this lambda; Print still exports and closes the preview.
        ASSERT_GT(exported.size(), 5);
        // Compares where both texts end, "100,00" having 6 characters and "Valor" 5: the amount is
        // aligned to the right under its caption, however long the header text is.
        EXPECT_EQ(exported[4].indexOf("100,00") + 6, exported[3].indexOf("Valor") + 5)
            << exported.join('\n').toStdString();
    });
    EXPECT_FALSE(text.contains("Cliente 1"));
    EXPECT_TRUE(text.contains("Beja 100,00 50:00:00")) << text.toStdString();
    EXPECT_TRUE(text.contains("Faro 200,00 100:00:00"));
}

TEST_F(PrintedListTest, EachGroupOnItsPageWithTheNumberOfPages)
{
    // Beja gets 20 of the sales and Faro 40.
    for (int i = 0; i < 60; ++i)
        Sale(i % 3 ? "Faro" : "Beja", "Rui", "Cliente", 1);
    TGrlEdicao list;
    Configure(list, "100");
    list.EditPrintFlags = "001110101";
    const QString text = Print(list, [&] { EXPECT_EQ(preview.lbTotal->text(), "de 3"); });
    // Page 2 already names the last page, so the count must be known before the pages get their
    // final text.
    EXPECT_TRUE(text.contains("Pág. 2/3"));
}

TEST_F(PrintedListTest, AnotherPaperTakesMoreColumns)
{
    Sale("Faro", "Rui", "Ana", 1);
    TGrlEdicao list;
    Configure(list, "000");
    // Repeating a field name adds another column instead of changing the first one; nine of 25 are
    // far too many for A6.
    for (int i = 0; i < 9; ++i)
        list.SetEditFld({.fieldName = "LOCAL", .caption = "Localidade", .width = 25});
    // Set before the list is printed, so that the first layout already lacks room.
    preview.QuickRepEdicao->page.paper = QPageSize(QPageSize::A6);
    const QString text = Print(list, [&] {
        EXPECT_TRUE(preview.lbEstado->text().startsWith("Não couberam na folha: "))
            << preview.lbEstado->text().toStdString();
        answers.Expect("Configurar impressora", [&](QWidget *shown) {
            auto *dialog = qobject_cast<TPrinterSetupDlg *>(shown);
            dialog->lstPapel->setCurrentIndex(0);
            dialog->btOk->click();
        });
        preview.tbConfig->click();
        // An empty status means that no column was left out after the pages were made again on the
        // larger paper.
        EXPECT_EQ(preview.lbEstado->text(), "");
    });
    EXPECT_TRUE(text.contains("Local Vendedor Cliente Valor Horas Localidade")) << text.toStdString();
    EXPECT_TRUE(text.contains("Valor : 1,00")) << "counted once, however often the pages were made";
}

TEST_F(PrintedListTest, NamesUseTheRoomThatIsLeft)
{
    const QString name = "Sociedade Industrial de Conservas do Barlavento, Lda.";
    Sale("Faro", "Rui", name.left(50), 1);
    TGrlEdicao list;
    Configure(list, "000");
    // The client column is set to 25, but the name has 50 characters, the most that CLIENTE holds.
    // It stays whole because the narrowed columns leave room.
    list.EditFields[0].width = list.EditFields[1].width = 8;
    EXPECT_TRUE(Print(list).contains(name.left(50)));
}

TEST_F(PrintedListTest, EmptyColumnsLeaveTheirRoomToThoseThatNeedIt)
{
    // The town is empty, and so are the eight further columns added below that show it.
    Sale("", "261 084 930", "Rua da Estação, 12 - 2.º", 1, "513902648");
    TGrlEdicao list;
    Configure(list, "000");
    for (int i = 0; i < 8; ++i)
        list.SetEditFld({.fieldName = "LOCAL", .caption = "Localidade", .width = 25});
    // EditFields counts from 0, so this is HORAS. Without its flags the nine digits are printed as
    // text, not as a time.
    list.EditFields[4].flags = {};
    const QString text = Print(list);
    EXPECT_TRUE(text.contains("261 084 930 Rua da Estação, 12 - 2.º 1,00 513902648")) << text.toStdString();
}

TEST_F(PrintedListTest, EmptyColumnsGoBeforeValuesBreak)
{
    const QString client = "Transportes Figueiredo e Irmãos, Lda.";
    Sale("", "261 084 930", client, 1, "");
    TGrlEdicao list;
    Configure(list, "000");
    // With the first one, 19 columns show the empty town. They are dropped before the telephone
    // number or the client is broken over lines.
    for (int i = 0; i < 18; ++i)
        list.SetEditFld({.fieldName = "LOCAL", .caption = "Localidade", .width = 25});
    const QString text = Print(list);
    EXPECT_TRUE(text.contains("261 084 930 " + client + " 1,00")) << text.toStdString();

    // So many rows are not all looked at.
    ExecSQL(
        "INSERT INTO VENDAS_T SELECT FIRST 5100 10 + ROW_NUMBER() OVER (), '', 'Rui', 'Ana', 1, ''"
        " FROM RDB$TYPES A, RDB$TYPES B");
    // Gets ID 2, as the rows inserted above start at 11.
    Sale("Faro", "Rui", "Ana", 1);
    // The town stands in LOCAL and in its 18 copies, so 19 means that none of them was taken for
    // empty, though nearly all rows have no town.
    EXPECT_EQ(Print(list).count("Faro"), 19);
}

TEST_F(PrintedListTest, LongTextsHaveAWideColumn)
{
    const QString notes = QString("Entregar de manhã ").repeated(20).trimmed();
    // Must come before the table gets its seventh column, because Sale inserts six values without
    // naming the columns.
    Sale("Faro", "Rui", "Ana", 1);
    ExecSQL("ALTER TABLE VENDAS_T ADD NOTAS VARCHAR(500)");
    ExecSQL("UPDATE VENDAS_T SET NOTAS = :NOTES", {{"NOTES", notes}});
    TGrlEdicao list;
    Configure(list, "000");
    // No width is given here, so the list has to find one that suits a text of 359 characters.
    list.SetEditFld({.fieldName = "NOTAS", .caption = "Notas"});
    const QString text = Print(list);
    EXPECT_EQ(text.count("Entregar"), 20) << text.toStdString();
    EXPECT_LT(text.count('\n'), 20) << "not one word a line\n" << text.toStdString();
}

TEST_F(PrintedListTest, SummaryTellsTotalsConditionsAndOrder)
{
    Sale("Faro", "Rui", "Ana", 10);
    Sale("Beja", "Rui", "Ana", 5);
    TGrlEdicao list;
    Configure(list, "100");
    // A minus sign sorts downwards, which the summary shows as "(Desc.)".
    list.EditOrderFields = {1, -2};
    // "Ana" lies between A and B, so both sales stay in: 2 records, 15,00 and one hour.
    list.SetEditFldCond("CLIENTE", "A", "B");
    const QString text = Print(list, [&] { SavePicture(&preview, "printed-summary"); }, true);
    for (const char *wanted : {"Sumário de Vendas por local", "Valor : 15,00", "Horas : 1:00:00",
                               "Número de Registos: 2 Reg.", "Maior ou Igual a", "Cliente A B",
                               "Ordem dos Registos: Quebra dos Registos:", "Local Local", "Vendedor (Desc.)"})
        EXPECT_TRUE(text.contains(wanted)) << wanted << "\n" << text.toStdString();
}

TEST(ListTotals, HoursGoBeyondADay)
{
    // Hours may have any number of digits and leading zeros: "00100:00:36" is 100 + 36 / 3600 =
    // 100.01. An empty text counts as no time.
    const struct
    {
        const char *text;
        double hours;
    } cases[] = {
        {"25:30:00", 25.5}, {"00100:00:36", 100.01}, {"0:00:00", 0}, {"", 0}, {"99999:59:59", 99999 + 3599 / 3600.0},
    };
    for (const auto &c : cases)
        EXPECT_NEAR(double(HoursOf(c.text)), c.hours, 1e-9) << c.text;
    EXPECT_EQ(HourText(25.5), "25:30:00");
    // Three thirds are one whole hour, not 0:59:59.
    EXPECT_EQ(HourText(HoursOf("0:20:00") * 3), "1:00:00");
}

/*
 * Prints small reports from rows in memory and checks what becomes of the pages when they are
 * exported as spreadsheet, text or PDF. Generate lays the bands out on pages, MakePageTable turns
 * the pages back into rows and columns, and SaveSpreadsheet or ExportPages writes the file.
 * Workbooks are read back through the external program xlsx2csv, which must be installed. The
 * fixture sets a Portuguese default locale for the whole process, and its destructor resets it.
 */
#include "platform/database/memorydataset.h"
#include "platform/paper/report.h"
#include "printing/preview/grlexport.h"
#include "printing/preview/spreadsheet.h"

#include <gtest/gtest.h>

#include <QProcess>
#include <QTemporaryDir>

#include <csignal>
#include <sys/resource.h>

// A list over several pages with a column header, page numbers and a block of totals.
class ExportTest : public testing::Test
{
protected:
    ExportTest()
    {
        // Has to come first, because QLocale() further down takes this default.
        QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
        rows.Open();
        // The first two rows hold the awkward values: characters that XML has to escape, a leap
        // day, a name too long for one line, a tax number with leading zeros, a missing date and a
        // negative amount. The loop fills up to 100 rows.
        rows.AppendRow({"Ana & Filhos <Lda>", "210000001", QDateTime(QDate(2024, 2, 29), QTime()), 1234.5});
        rows.AppendRow({"Um nome muito comprido que precisa de duas linhas", "00123", {}, -0.25});
        for (int i = 3; i <= 100; ++i)
            rows.AppendRow({"Cliente " + QString::number(i), "1", {}, i});
        rows.First();

        TReport report;
        report.dataSet = &rows;
        report.AddBand(TReportBand::PageHeader)->Add<TReportText>("titulo")->text = "Clientes";
        auto *header = report.AddBand(TReportBand::ColumnHeader);
        auto *detail = report.AddBand(TReportBand::Detail);
        // A caption and its values share left edge and width, so they stand in one column. With
        // gaps of 10 the columns start at 8, 218, 318 and 418.
        double x = 8;
        for (int i = 0; i < rows.FieldCount(); ++i) {
            auto *caption = header->Add<TReportText>();
            auto *value = detail->Add<TReportField>();
            caption->text = value->field = rows.Field(i).name;
            caption->left = value->left = x;
            caption->width = value->width = i == 0 ? 200 : 90;
            caption->alignment = value->alignment = i == 3 ? Qt::AlignRight : Qt::AlignLeft;
            // Lets a long name grow onto a second line.
            value->stretch = true;
            x += caption->width + 10;
        }
        auto *totals = report.AddBand(TReportBand::Summary)->Add<TReportText>();
        totals->autoSize = totals->alignToBand = true;
        totals->alignment = Qt::AlignRight;
        totals->text = "Totais:\n  Valor : 1.234,00";
        // Whether 1234 gets a separator, and which one, depends on the locale data of the
        // installed Qt, so the text takes it from there.
        totals->text.replace("1.234", QLocale().toString(1234));
        auto *number = report.AddBand(TReportBand::PageFooter)->Add<TReportSystemText>();
        number->kind = TReportSystemText::PageNumber;
        // The pages are shared and outlive the report, which is local to this constructor.
        pages = report.Generate();
    }

    // The default locale belongs to the process, so later tests would otherwise inherit it.
    ~ExportTest() override { QLocale::setDefault(QLocale::C); }

    // What another program reads from the workbook: numbers with a point, texts as they are.
    static QStringList ReadBack(const QString &file)
    {
        QProcess reader;
        // Numbers come out unformatted, with a point. The double dash ends the list of formats;
        // without it the file name could be taken for one more.
        reader.start("xlsx2csv", {"--ignore-formats", "float", "--", file});
        EXPECT_TRUE(reader.waitForFinished()) << "xlsx2csv is missing";
        EXPECT_EQ(reader.exitCode(), 0) << reader.readAllStandardError().toStdString();
        // Its newer versions fill up short rows.
        static const QRegularExpression rowEnd(",*\\r?\n");
        return QString::fromUtf8(reader.readAllStandardOutput()).split(rowEnd);
    }

    QTemporaryDir folder;
    // NIF holds digits but is a text field, so it must not turn into a number on the way.
    TMemoryDataSet rows{{{.name = "NOME", .size = 60},
                         {.name = "NIF", .size = 20},
                         {.name = "DATA", .type = TFieldType::DateTime},
                         {.name = "VALOR", .type = TFieldType::Float, .displayFormat = "#,##0.00"}}};
    std::shared_ptr<const TReportPages> pages;
};

TEST_F(ExportTest, OneRowForEachPrintedOne)
{
    // A single page would have no repeated headers to leave out.
    ASSERT_GT(pages->Count(), 1);
    const TPageTable table = *MakePageTable(*pages);
    // Title, captions, 100 rows and two lines of totals: headers of later pages and page numbers do not count.
    ASSERT_EQ(table.rows.size(), 104u);
    // Rows 0 and 1 are the title and the captions, so the data begin at row 2.
    const auto &first = table.rows[2];
    ASSERT_EQ(first.size(), 4u);
    EXPECT_FALSE(first[1].value.isValid()) << "a tax number is a text";
    EXPECT_EQ(first[2].value.toDate(), QDate(2024, 2, 29));
    EXPECT_EQ(first[3].value.toDouble(), 1234.5);
    // Printed on two lines, yet it has to come back as one cell in one row.
    EXPECT_EQ(table.rows[3][0].text, "Um nome muito comprido que precisa de duas linhas");
    // Without a date this row has cells for columns 0, 1 and 3 only, so the place of a cell in its
    // row and its column number differ.
    EXPECT_EQ(table.rows[3].back().column, 3) << "an empty cell leaves its gap";
    // The amount is taken out of the last line of totals and becomes a numeric cell of its own.
    EXPECT_EQ(table.rows.back().back().value.toDouble(), 1234);

    const QString text = PageTableText(table);
    // The title sits in the page header and is printed on each page, but only the first one may
    // stay. The 104 line breaks are one for each row.
    EXPECT_EQ(text.count("Clientes"), 1);
    EXPECT_EQ(text.count('\n'), 104);
}

TEST_F(ExportTest, AGroupThatGoesOverThePageHasOneHeading)
{
    TMemoryDataSet lines{
        {{.name = "TIPO", .size = 20}, {.name = "NUMERO", .size = 20}, {.name = "ARTIGO", .size = 20}}};
    lines.Open();
    for (int i = 0; i < 300; ++i)
        lines.AppendRow({"Fatura", i < 150 ? "2601/000001" : "2601/000002", "Artigo " + QString::number(i)});
    lines.First();
    TReport report;
    report.dataSet = &lines;
    auto *heading = report.AddBand(TReportBand::GroupHeader);
    heading->groupFields = {"NUMERO"};
    // Prints the heading again on pages where its group continues. These copies are what the table
    // has to leave out.
    heading->reprintOnNewPage = true;
    for (const char *field : {"TIPO", "NUMERO"}) {
        auto *text = heading->Add<TReportField>();
        text->field = field;
        text->left = text->field == "TIPO" ? 8 : 120;
        text->width = 100;
    }
    auto *article = report.AddBand(TReportBand::Detail)->Add<TReportField>();
    article->field = "ARTIGO";
    article->width = 100;
    const auto printed = report.Generate();
    ASSERT_GT(printed->Count(), 3);
    // 300 articles and one heading for each of the two groups. Four or more pages for two groups
    // mean that at least one heading was printed again.
    EXPECT_EQ(MakePageTable(*printed)->rows.size(), 302u);
}

TEST_F(ExportTest, ASpreadsheetProgramReadsNumbersAsNumbers)
{
    const QString file = folder.filePath("Clientes.xlsx");
    // Excel allows neither colons nor square brackets in sheet names, so this title cannot be used
    // as it stands.
    SaveSpreadsheet(file, "Clientes: [2024]", *MakePageTable(*pages));
    const QStringList lines = ReadBack(file);
    ASSERT_GT(lines.size(), 100);
    EXPECT_EQ(lines[1].section(',', 0, 3), "NOME,NIF,DATA,VALOR");
    EXPECT_EQ(lines[2].section(',', 0, 3), "Ana & Filhos <Lda>,210000001,29-02-2024,1234.5");
    // The zeros of 00123 survive because it stays a text, and the missing date leaves an empty
    // field between two commas.
    EXPECT_EQ(lines[3].section(',', 0, 3), "Um nome muito comprido que precisa de duas linhas,00123,,-0.25");
}

TEST_F(ExportTest, AmountsAreNumbersAndTheirColumnsAddUpToTheTotals)
{
    // The columns try different formats: a slash among the digits, a currency sign behind or in
    // front, and a percentage. The values of Ref look like an amount and a total but must stay
    // texts.
    TMemoryDataSet sales({{.name = "Número", .type = TFieldType::Float, .displayFormat = "#000/000000"},
                          {.name = "Ref", .size = 20},
                          {.name = "Euros", .type = TFieldType::Float, .displayFormat = "#,##0.00 €"},
                          {.name = "Dólares", .type = TFieldType::Float, .displayFormat = "$ #,##0"},
                          {.name = "Taxa", .type = TFieldType::Float, .displayFormat = "0.##%"}});
    sales.Open();
    sales.AppendRow({2501000209.0, "5 €", 1234567.89, 1500, 6.5});
    sales.AppendRow({2501000210.0, "A : 1", -1000.5, -3, 23});
    TReport report;
    report.dataSet = &sales;
    auto *header = report.AddBand(TReportBand::ColumnHeader);
    auto *detail = report.AddBand(TReportBand::Detail);
    for (int i = 0; i < sales.FieldCount(); ++i) {
        auto *caption = header->Add<TReportText>();
        auto *value = detail->Add<TReportField>();
        caption->text = value->field = sales.Field(i).name;
        // The columns start at 0, 120, 240, 360 and 480, so the subtotal at 240 stands under
        // Euros.
        caption->left = value->left = 120 * i;
        caption->width = value->width = 110;
        caption->alignment = value->alignment = Qt::AlignRight;
    }
    auto *summary = report.AddBand(TReportBand::Summary);
    auto *subtotal = summary->Add<TReportText>();
    // The printed sums agree with their columns: 1 234 567,89 less 1 000,50 is 1 233 567,39, and
    // 1500 less 3 is 1 497. Portes has no column of that name.
    subtotal->text = "1 233 567,39 €";
    subtotal->left = 240;
    subtotal->width = 110;
    auto *totals = summary->Add<TReportText>();
    totals->top = 20;
    totals->autoSize = totals->alignToBand = true;
    totals->alignment = subtotal->alignment = Qt::AlignRight;
    totals->text = "Totais:\n  Dólares : $ 1 497\n  Portes : 7,00 €\n  Euros : 1 233 567,39 €";

    const auto printed = report.Generate();
    const TPageTable table = *MakePageTable(*printed);
    const QString file = folder.filePath("Vendas.xlsx");
    ExportPages(*printed, TExportFormat::Spreadsheet, file, "Vendas");
    // The slash format gives a text, 2501/000209, and 6.5 percent is stored as 0.065. The subtotal
    // moves to an extra column named after Euros. From the block of totals, Euros and Dólares land
    // on one row in the columns of the same name, while Portes stays a label with its number
    // beside it.
    EXPECT_EQ(ReadBack(file).join('|').toStdString(),
              "Número,Ref,Euros,Dólares,Taxa,Subtotal Euros|"
              "2501/000209,5 €,1234567.89,1500,0.065|"
              "2501/000210,A : 1,-1000.5,-3,0.23|"
              ",,,,,1233567.39|Totais:|,,1233567.39,1497|Portes,7|");
    // The currency sign is kept apart from the number, together with its blank, so the value stays
    // numeric. Without a title, row 0 holds the captions and row 2 the second sale.
    EXPECT_EQ(table.rows[2][2].after, " €");
    EXPECT_EQ(table.rows[2][3].before, "$ ");
    EXPECT_DOUBLE_EQ(table.rows[1][4].value.toDouble(), 0.065);
    EXPECT_FALSE(table.rows[1][1].value.isValid()) << "a reference is a text";
}

TEST_F(ExportTest, ACellHoldsTheValueThatPaperBroke)
{
    TMemoryDataSet values({{.name = "Valor", .size = 60}});
    values.Open();
    // These break in different ways: inside a run of digits, at spaces, at a hyphen and at a line
    // break of their own. Joining them must add nothing between digits, restore the blank between
    // words and keep the given break.
    const QStringList texts = {"513902648513902648", "Rua da Estação Velha", "guarda-sol azul", "Sul\nBloco 2"};
    for (const QString &text : texts)
        values.AppendRow({text});
    values.First();
    TReport report;
    report.dataSet = &values;
    auto *value = report.AddBand(TReportBand::Detail)->Add<TReportField>();
    value->field = "Valor";
    value->stretch = true;
    value->width = 50;
    const auto printed = report.Generate();
    // More than six printed lines for four values prove that the narrow field did break them.
    EXPECT_GT(printed->Lines(0).size(), 6u);
    const TPageTable table = *MakePageTable(*printed);
    QStringList cells;
    for (const auto &row : table.rows)
        cells << row.front().text;
    EXPECT_EQ(cells, texts);
}

TEST_F(ExportTest, HeadingsStandOverTheirAmountsWhereverTheTextsAboveBegin)
{
    TMemoryDataSet debts(
        {{.name = "Dívida", .type = TFieldType::Float, .displayFormat = "#,##0.00 €"}, {.name = "Estado", .size = 20}});
    debts.Open();
    debts.AppendRow({28, "Em aberto"});
    debts.AppendRow({505.8, "Em aberto"});
    for (const int issuer : {145, 182, 183}) {
        SCOPED_TRACE(issuer);
        TReport report;
        report.dataSet = &debts;
        auto *title = report.AddBand(TReportBand::Title);
        auto *header = report.AddBand(TReportBand::ColumnHeader);
        auto *detail = report.AddBand(TReportBand::Detail);
        title->height = 80;
        // Four lines of two facts, 40 wide, the second at the position under test. At 145 it lies
        // within the first column, which spans 100 to 190. At 182 and 183 it reaches across the
        // gap into the second column, which starts at 194.
        for (int i = 0; i < 8; ++i) {
            auto *fact = title->Add<TReportText>();
            fact->text = "Facto";
            fact->left = i % 2 * issuer;
            fact->top = i / 2 * 20;
            fact->width = 40;
        }
        for (int i = 0; i < 2; ++i) {
            auto *caption = header->Add<TReportText>();
            auto *value = detail->Add<TReportField>();
            caption->text = value->field = debts.Field(i).name;
            caption->left = value->left = i == 0 ? 100 : 194;
            caption->width = value->width = 90;
            caption->alignment = value->alignment = i == 0 ? Qt::AlignRight : Qt::AlignLeft;
        }
        // Printing reads the rows through, so the cursor goes back to the start for each report.
        debts.First();
        const TPageTable table = *MakePageTable(*report.Generate());
        // Four lines of facts, the captions and two debts. Row 4 therefore holds the captions and
        // row 5 the first debt.
        ASSERT_EQ(table.rows.size(), 7u);
        // The column numbers must agree; equal places in the row would prove nothing, since gaps
        // are not stored as cells.
        for (size_t i = 0; i < 2; ++i)
            EXPECT_EQ(table.rows[4].at(i).column, table.rows[5].at(i).column) << i;
    }
}

TEST_F(ExportTest, AFullDiskLeavesNoSpreadsheet)
{
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Writing past the file size limit raises SIGXFSZ, which ends the process by default. When it
    // is ignored, the write fails with an error instead, much as on a full disk.
    const auto signal = std::signal(SIGXFSZ, SIG_IGN);
    // Lowers only the soft limit, to 1000 bytes. An unprivileged process could not raise the hard
    // limit again.
    const rlimit small{1000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    QString message;
    try {
        SaveSpreadsheet(folder.filePath("x.xlsx"), "x", *MakePageTable(*pages));
    } catch (const EOutputError &error) {
        message = error.Text();
    }
    // Restored before the checks, because the limit holds for the whole process, including a test
    // log that goes to a file.
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, signal);
    EXPECT_TRUE(message.contains("não há espaço livre no disco")) << message.toStdString();
    // Neither half a workbook nor a temporary file may remain.
    EXPECT_TRUE(QDir(folder.path()).isEmpty());
}

TEST_F(ExportTest, AStoppedExportLeavesTheOldFile)
{
    const QString name = folder.filePath("x");
    for (const TExportFormat format : {TExportFormat::Pdf, TExportFormat::Spreadsheet, TExportFormat::Text}) {
        SCOPED_TRACE(int(format));
        QFile old(name);
        ASSERT_TRUE(old.open(QIODevice::WriteOnly));
        old.write("velho");
        old.close();
        int steps = 0;
        // A complete run into another file counts the progress calls, whose number can differ
        // between formats.
        EXPECT_TRUE(ExportPages(*pages, format, folder.filePath("y"), "x", [&](int) { return ++steps > 0; }));
        // The callback returns false at call number last. With 10 steps the export stops at calls
        // 1, 5 and 9, so also when it is nearly done.
        for (const int last : {1, steps / 2, steps - 1}) {
            int step = 0;
            EXPECT_FALSE(ExportPages(*pages, format, name, "x", [&](int) { return ++step < last; })) << last;
            ASSERT_TRUE(old.open(QIODevice::ReadOnly));
            EXPECT_EQ(old.readAll(), "velho");
            old.close();
        }
    }
    // Only x and y may be there: the stopped exports must not leave files of their own.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 2);
}

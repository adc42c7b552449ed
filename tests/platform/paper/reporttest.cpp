/*
 * Builds small reports from bands and rows in memory and checks the pages by their lines of text,
 * by painted pixels, as PDF read back with command line tools and as jobs at a CUPS server. The
 * fixture sets up the bands, a test adds rows and changes what it needs, and Generate then returns
 * the pages that are searched, painted, saved or printed. Lines, Paint and Find count pages from
 * 0, while Print and the helper Texts count from 1. A last test, without the fixture, checks which
 * shown texts are read back as numbers.
 */
#include "platform/database/memorydataset.h"
#include "platform/paper/chart.h"
#include "platform/paper/report.h"
#include "platform/text/mask.h"
#include "tests/support/cupsserver.h"

#include <gtest/gtest.h>

#include <QPainter>
#include <QProcess>
#include <QTemporaryDir>

#include <csignal>
#include <sys/resource.h>

namespace {

// Takes the page as printed, from 1, hence the - 1 below. A text broken into several lines gives
// one entry for each of them.
QStringList Texts(const TReportPages &pages, int page)
{
    QStringList texts;
    for (const TReportLine &line : pages.Lines(page - 1))
        texts << line.text;
    return texts;
}

QString PdfText(const QString &file, const QStringList &options = {"-layout"})
{
    QProcess reader;
    // The "-" sends the text to standard output instead of a file.
    reader.start("pdftotext", options + QStringList{file, "-"});
    // Also false if the program could not be started, hence the message.
    EXPECT_TRUE(reader.waitForFinished()) << "pdftotext is missing";
    EXPECT_EQ(reader.exitCode(), 0);
    return QString::fromUtf8(reader.readAllStandardOutput());
}

// The first page at 96 dots an inch, as the preview paints it.
QImage Painted(const TReportPages &pages)
{
    // One unit of the page becomes one pixel, so an A4 sheet gives 794 by 1123.
    QImage image(pages.PageSize().toSize(), QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    pages.Paint(painter, 0);
    return image;
}

QImage PdfImage(const QString &file)
{
    QProcess reader;
    // 96 dots an inch give the same scale as Painted, so that both pictures can be measured alike.
    // Without a name for the output, the picture comes on standard output.
    reader.start("pdftoppm", {"-r", "96", "-singlefile", file});
    EXPECT_TRUE(reader.waitForFinished()) << "pdftoppm is missing";
    return QImage::fromData(reader.readAllStandardOutput());
}

// The box around the pixels in which two pictures differ.
QRect Difference(const QImage &one, const QImage &other)
{
    // Stays null if the pictures are equal. The loops follow the size of the first, so the second
    // must not be smaller.
    QRect box;
    for (int y = 0; y < one.height(); ++y) {
        for (int x = 0; x < one.width(); ++x) {
            if (one.pixel(x, y) != other.pixel(x, y))
                box |= QRect(x, y, 1, 1);
        }
    }
    return box;
}

// A list of sales by town with a header, a footer, a group with its footer and a total.
class ReportTest : public testing::Test
{
protected:
    ReportTest()
    {
        QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
        rows.Open();
        report.dataSet = &rows;
        header->Add<TReportText>()->text = "Vendas";
        group->groupFields = {"LOCAL"};
        // Ties the footer to its group header; nothing else says which of several footers closes
        // which group.
        group->footer = footer;
        group->reprintOnNewPage = true;
        group->Add<TReportField>()->field = "LOCAL";
        // Off unless a test turns it on, so that it adds nothing to the expected texts of the
        // others.
        footer->enabled = false;
        auto *name = detail->Add<TReportField>();
        name->field = "NOME";
        name->width = 200;
        auto *amount = detail->Add<TReportField>();
        amount->field = "VALOR";
        amount->left = 220;
        amount->width = 80;
        amount->alignment = Qt::AlignRight;
        auto *number = pageFooter->Add<TReportSystemText>();
        number->kind = TReportSystemText::PageOfPages;
        number->text = "Pág. ";
        number->autoSize = number->alignToBand = true;
        number->alignment = Qt::AlignRight;
    }

    // The default locale belongs to the whole process and would otherwise reach the tests that
    // follow.
    ~ReportTest() override { QLocale::setDefault(QLocale::C); }

    void Fill(int count, const QStringList &towns)
    {
        // Deals the rows out in equal runs, one town after the other: with 6 rows and 3 towns, i *
        // 3 / 6 gives 0, 0, 1, 1, 2, 2. The index stays below the number of towns because i stays
        // below count.
        for (int i = 0; i < count; ++i)
            rows.AppendRow({towns[i * towns.size() / count], "Cliente " + QString::number(i + 1), 1234.5 + i});
        rows.First();
    }

    QTemporaryDir folder;
    // Declared before report, which holds a pointer to it, and so destroyed after it.
    TMemoryDataSet rows{{{.name = "LOCAL", .size = 30},
                         {.name = "NOME", .size = 200},
                         {.name = "VALOR", .type = TFieldType::Float, .displayFormat = "#,##0.00"}}};
    TReport report;
    // This and the bands below are made by calling report, so report must be declared above them.
    TReportBand *header = report.AddBand(TReportBand::PageHeader);
    TReportBand *group = report.AddBand(TReportBand::GroupHeader);
    TReportBand *detail = report.AddBand(TReportBand::Detail);
    TReportBand *footer = report.AddBand(TReportBand::GroupFooter);
    TReportBand *summary = report.AddBand(TReportBand::Summary);
    TReportBand *pageFooter = report.AddBand(TReportBand::PageFooter);
};

TEST_F(ReportTest, EveryPageHasItsPartsAndNumber)
{
    Fill(150, {"Faro"});
    const auto pages = report.Generate();
    // Rows are 16 high, so about 62 fit on an A4 page between header, group line and footer; 150
    // rows then need three pages.
    ASSERT_EQ(pages->Count(), 3);
    int details = 0;
    for (int page = 1; page <= 3; ++page) {
        SCOPED_TRACE(page);
        const QStringList texts = Texts(*pages, page);
        EXPECT_EQ(texts.count("Vendas"), 1);
        EXPECT_EQ(texts.count("Faro"), 1) << "an open group is named again";
        // The 3 is known only when the last page has been laid out, yet the first page must show
        // it too.
        EXPECT_EQ(texts.count(QStringLiteral("Pág. %1/3").arg(page)), 1);
        details += int(texts.filter("Cliente").size());
        for (const TReportLine &line : pages->Lines(page - 1)) {
            // Nothing may reach into the margin of 10 mm; the 1 allows for rounding.
            EXPECT_LE(line.extent.bottom(), pages->PageSize().height() - Mm(10) + 1) << line.text.toStdString();
            EXPECT_LE(line.extent.right(), pages->PageSize().width() - Mm(10) + 1) << line.text.toStdString();
        }
    }
    // No row may be lost or printed twice where a page ends.
    EXPECT_EQ(details, 150);
}

TEST_F(ReportTest, TheFooterMayStandOnTheLastPageOnly)
{
    Fill(150, {"Faro"});
    report.page.footerOnMiddlePages = false;
    const auto pages = report.Generate();
    ASSERT_EQ(pages->Count(), 3);
    // The number of texts is compared with a bool: 0 on the first two pages, 1 on the third.
    for (int page = 1; page <= 3; ++page)
        EXPECT_EQ(Texts(*pages, page).filter("Pág.").size(), page == 3) << page;
}

TEST_F(ReportTest, GroupsFollowTheValues)
{
    // Joined values would be equal: "ab" + "c" and "a" + "bc".
    rows.AppendRow({"ab", "c", 1});
    rows.AppendRow({"a", "bc", 2});
    rows.AppendRow({"a", "bc", 3});
    group->groupFields = {"LOCAL", "NOME"};
    footer->enabled = true;
    footer->Add<TReportField>()->field = "VALOR";
    const QStringList texts = Texts(*report.Generate(), 1);
    // In order: the header, then for each group its LOCAL, its rows and its footer. That a group
    // has ended shows only at the next row, yet the first footer must still give 1,00, and the
    // second gives 3,00, not a sum.
    EXPECT_EQ(texts.join("|"), "Vendas|ab|c|1,00|1,00|a|bc|2,00|bc|3,00|3,00|Pág. 1/1")
        << "a footer shows the last row of its own group";
}

TEST_F(ReportTest, NoTextAndAnEmptyOneAreOneGroup)
{
    // This LOCAL is null and the next one an empty string. Taken as different values they would
    // close a group in between and print "fim" twice.
    rows.AppendRow({{}, "Ana", 1});
    rows.AppendRow({"", "Rui", 2});
    footer->enabled = true;
    footer->Add<TReportText>()->text = "fim";
    EXPECT_EQ(Texts(*report.Generate(), 1).count("fim"), 1);
}

TEST_F(ReportTest, NestedGroupsCloseFromTheInside)
{
    // Added after the outer group, which makes it the inner one.
    auto *inner = report.AddBand(TReportBand::GroupHeader);
    auto *innerFooter = report.AddBand(TReportBand::GroupFooter);
    inner->groupFields = {"NOME"};
    inner->footer = innerFooter;
    innerFooter->Add<TReportText>()->text = "fim nome";
    footer->enabled = true;
    footer->Add<TReportText>()->text = "fim local";
    detail->Clear();
    inner->Add<TReportField>()->field = "NOME";
    rows.AppendRow({"Faro", "Ana", 1});
    rows.AppendRow({"Beja", "Ana", 1});
    rows.AppendRow({"Beja", "Rui", 1});
    // Ana is the last name in Faro and the first in Beja. The change of town must close the inner
    // group although its own value stays the same, so "fim nome" comes before "fim local" and Ana
    // is named again.
    EXPECT_EQ(Texts(*report.Generate(), 1).join("|"),
              "Vendas|Faro|Ana|fim nome|fim local|Beja|Ana|fim nome|Rui|fim nome|fim local|Pág. 1/1");
}

TEST_F(ReportTest, LongTextsStretchTheBand)
{
    // Forty words are far too wide for the 200 of the column and must be broken into lines.
    rows.AppendRow({"Faro", QString("palavra ").repeated(40).trimmed(), 1});
    rows.AppendRow({"Faro", "a seguir", 1});
    auto *name = static_cast<TReportField *>(detail->Items()[0].get());
    name->stretch = true;
    const auto pages = report.Generate();
    QString together;
    double bottom = 0;
    for (const TReportLine &line : pages->Lines(0)) {
        if (line.text.startsWith("palavra")) {
            together += line.text + " ";
            // Ends up as the bottom of the last of these lines, below which the next row must
            // begin.
            bottom = line.extent.bottom();
            EXPECT_LE(line.extent.width(), 200.1);
        }
        if (line.text == "a seguir") {
            EXPECT_GE(line.extent.top(), bottom);
        }
    }
    EXPECT_EQ(together.count("palavra"), 40);
    // Were no long line found, bottom would still be 0 and the comparison above would prove
    // nothing.
    EXPECT_GT(bottom, 0);
}

TEST_F(ReportTest, ATextHigherThanAPageGoesOnOnTheNext)
{
    // Without rows and with the other bands off, the long text of the summary is what fills the
    // pages.
    report.dataSet = nullptr;
    detail->enabled = group->enabled = false;
    auto *memo = summary->Add<TReportText>();
    memo->autoSize = memo->stretch = true;
    for (int i = 1; i <= 200; ++i)
        memo->text += "linha " + QString::number(i) + "\r\n";
    const auto pages = report.Generate();
    QStringList lines;
    for (int page = 1; page <= pages->Count(); ++page)
        lines << Texts(*pages, page).filter("linha");
    EXPECT_EQ(pages->Count(), 3);
    // One entry for each numbered line: none may vanish or be cut in two at the end of a page.
    ASSERT_EQ(lines.size(), 200);
    EXPECT_EQ(lines.last(), "linha 200");
}

TEST_F(ReportTest, NumbersAreNeverCut)
{
    rows.AppendRow({"Faro", "Um nome que não cabe na sua coluna de modo nenhum", 1234567890.12});
    static_cast<TReportField *>(detail->Items()[0].get())->width = 100;
    // Far too narrow for a number of ten digits with decimals, while the name beside it has 100.
    detail->Items()[1]->width = 40;
    const auto pages = report.Generate();
    const QStringList texts = Texts(*pages, 1);
    // The character that parts the thousands depends on the locale data, so a no-break space, a
    // blank and a point are removed before comparing.
    EXPECT_EQ(texts.filter("234").value(0).remove(QChar(0xa0)).remove(' ').remove('.'), "1234567890,12");
    // A text, unlike a number, may be shortened, but must show it with an ellipsis.
    EXPECT_TRUE(texts.filter("Um nome").value(0).endsWith(QChar(0x2026)));
    // Keeping the number whole is no excuse for running out of its box.
    for (const TReportLine &line : pages->Lines(0))
        EXPECT_LE(line.extent.width(), line.box.width() + 0.1) << line.text.toStdString();
}

TEST_F(ReportTest, BandsMayBeLeftOutAndForcePages)
{
    // Clients 1 and 2 fall to Faro, 3 and 4 to Beja, 5 and 6 to Évora.
    Fill(6, {"Faro", "Beja", "Évora"});
    group->forceNewPage = true;
    // Called with the data set on the row about to be printed; false leaves out this row alone, so
    // Beja keeps Client 3.
    detail->beforePrint = [this](bool &print) { print = rows.Value("NOME") != "Cliente 4"; };
    summary->forceNewPage = true;
    summary->Add<TReportText>()->text = "Total";
    const auto pages = report.Generate();
    // One page for each of three towns and one for the total.
    ASSERT_EQ(pages->Count(), 4) << "no empty page before the first group";
    EXPECT_EQ(Texts(*pages, 2).filter("Cliente"), QStringList{"Cliente 3"});
    EXPECT_TRUE(Texts(*pages, 4).contains("Total"));
}

TEST_F(ReportTest, ColumnsFillDownThenAcross)
{
    Fill(100, {"Faro"});
    group->enabled = false;
    report.page.columns = 3;
    detail->height = Mm(30);
    const auto pages = report.Generate();
    // Three columns of eight hold 24 rows, so 100 rows fill four pages and leave 4 for a fifth.
    EXPECT_EQ(pages->Count(), 5) << "eight rows of three columns a page";
    std::map<int, int> byColumn;
    for (const TReportLine &line : pages->Lines(0)) {
        // Lines of one column share the left edge of their box, which is rounded to serve as a
        // key.
        if (line.text.startsWith("Cliente"))
            ++byColumn[qRound(line.box.left())];
    }
    ASSERT_EQ(byColumn.size(), 3u);
    for (const auto &[left, count] : byColumn)
        EXPECT_EQ(count, 8);
}

TEST_F(ReportTest, WithoutRoomForALineItSaysSo)
{
    Fill(1, {"Faro"});
    // Higher than the whole A4 page of 1123. No new page would ever have room for a row, so
    // Generate must give up with an error instead of going on.
    header->height = 2000;
    EXPECT_THROW(report.Generate(), EOutputError);
}

TEST_F(ReportTest, RowsMayComeFromTheCaller)
{
    report.dataSet = nullptr;
    // Its field LOCAL has no data set to read from here.
    group->enabled = false;
    report.rowCount = 3;
    int current = -1;
    // Must be called before the texts of its row are asked for, since onPrint below reads current.
    // Rows count from 0.
    report.beforeRow = [&](int row) { current = row; };
    detail->Clear();
    detail->Add<TReportText>()->onPrint = [&](QString &text) { text = "linha " + QString::number(current); };
    EXPECT_EQ(Texts(*report.Generate(), 1).filter("linha").join("|"), "linha 0|linha 1|linha 2");
}

TEST_F(ReportTest, PdfTextCanBeSearched)
{
    Fill(100, {"Vila Real de Santo António"});
    // Besides accents, a dash and the euro sign it has "fi" three times, which fonts may draw as
    // one joined sign; a search must still find the single letters.
    rows.AppendRow({"Vila", "Confirmação final: configuração n.º 1 – €", 0.5});
    detail->font = QFont("Verdana", 9);
    // Wide enough that the long texts are not shortened, which would spoil the search for them.
    detail->Items()[0]->width = 400;
    detail->Items()[1]->left = 420;
    group->Items()[0]->width = 300;
    const QString file = folder.filePath("mapa.pdf");
    ASSERT_TRUE(report.Generate()->SavePdf(file, "Mapa de Vendas"));
    const QString text = PdfText(file);
    for (const char *wanted :
         {"Vila Real de Santo António", "Cliente 99", "Confirmação final: configuração n.º 1 – €", "Pág. 2/2"})
        EXPECT_TRUE(text.contains(wanted)) << wanted;
    QProcess fonts;
    fonts.start("pdffonts", {file});
    fonts.waitForFinished();
    // The first two lines of pdffonts are its headings.
    const QStringList used = QString(fonts.readAllStandardOutput()).trimmed().split('\n').mid(2);
    // Verdana for the rows and one more font for the other bands.
    EXPECT_EQ(used.size(), 2);
    // The three words after the encoding are the columns for embedded, subset and Unicode map.
    // Without that map a reader could show the text but not search it.
    for (const QString &font : used)
        EXPECT_TRUE(font.contains("Identity-H       yes no  yes"))
            << "embedded, and its letters known: " << font.toStdString();
}

TEST_F(ReportTest, UnderlineAndStrikeThroughLieOnTheirTextOnScreenAndInPdf)
{
    Fill(1, {"Faro"});
    header->Items()[0]->left = 300;
    header->Items()[0]->width = 200;
    header->Items()[0]->height = header->height = 40;
    QRectF text;
    // Also sets text to the place of "Vendas", against which the strokes are measured, and returns
    // the screen picture first and the PDF second.
    const auto pictures = [&](bool underline, bool strikeOut) {
        QFont font("Arial", 14);
        font.setUnderline(underline);
        font.setStrikeOut(strikeOut);
        header->font = font;
        const auto pages = report.Generate();
        text = pages->Lines(0)[Texts(*pages, 1).indexOf("Vendas")].extent;
        const QString file = folder.filePath("mapa.pdf");
        EXPECT_TRUE(pages->SavePdf(file, "Mapa"));
        return std::array{Painted(*pages), PdfImage(file)};
    };
    const auto plain = pictures(false, false);
    for (const bool underline : {true, false}) {
        // Exactly one of the two marks is on in each round.
        const auto marked = pictures(underline, !underline);
        for (const size_t medium : {0, 1}) {
            SCOPED_TRACE(testing::Message() << (underline ? "under" : "through") << (medium ? ", PDF" : ", screen"));
            // The letters are the same in both pictures, so what differs is the stroke alone.
            const QRectF stroke = Difference(plain[medium], marked[medium]);
            EXPECT_NEAR(stroke.left(), text.left(), 2);
            EXPECT_NEAR(stroke.right(), text.right(), 2);
            EXPECT_LE(stroke.height(), 3);
            // The middle of the stroke as a share of the height of the text: for a text 20 high,
            // an underline must lie between 16 and 20 from its top, a line through it between 9
            // and 13.
            EXPECT_NEAR((stroke.center().y() - text.top()) / text.height(), underline ? 0.9 : 0.55, 0.1);
        }
    }
}

TEST_F(ReportTest, SearchKnowsThePlace)
{
    Fill(150, {"Évora"});
    const auto pages = report.Generate();
    // Neither case nor accent counts, so this finds "Évora" in the group line repeated on each of
    // three pages.
    EXPECT_EQ(pages->Find("EVORA").size(), 3u) << "once a page";
    const auto found = pages->Find("ente 120");
    ASSERT_EQ(found.size(), 1u);
    // Found pages count from 0, so this is the second one.
    EXPECT_EQ(found[0].page, 2 - 1);
    for (const TReportLine &line : pages->Lines(found[0].page)) {
        if (line.text == "Cliente 120") {
            EXPECT_TRUE(line.extent.adjusted(-1, -1, 1, 1).contains(found[0].place));
            EXPECT_NEAR(found[0].place.right(), line.extent.right(), 0.5);
            // The place covers only "ente 120": it ends with the line but begins after "Cli",
            // hence some way in from the left.
            EXPECT_GT(found[0].place.left(), line.extent.left() + 5);
        }
    }
    // An empty text finds nothing rather than matching everywhere.
    EXPECT_TRUE(pages->Find("").empty());
}

TEST_F(ReportTest, AFullDiskLeavesTheOldFile)
{
    // Enough rows for a PDF well beyond the 20,000 bytes allowed below.
    Fill(5000, {"Faro"});
    const auto pages = report.Generate();
    const QString file = folder.filePath("mapa.pdf");
    QFile old(file);
    ASSERT_TRUE(old.open(QIODevice::WriteOnly));
    old.write("antigo");
    old.close();

    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // By default this signal ends the process when a file grows past the limit. Ignored, the write
    // fails with an error instead, which SavePdf can report.
    const auto signal = std::signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit is lowered. An ordinary process could not raise the hard one again, and
    // the limit has to be put back below.
    const rlimit small{20'000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    QString message;
    try {
        pages->SavePdf(file, "Mapa");
    } catch (const EOutputError &error) {
        message = error.Text();
    }
    // Put back before the checks, as the limit holds for every file this process writes.
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, signal);

    EXPECT_TRUE(message.contains("não há espaço livre no disco")) << message.toStdString();
    // The old file must be the only one: no half-written one may remain beside it.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList{"mapa.pdf"});
    ASSERT_TRUE(old.open(QIODevice::ReadOnly));
    EXPECT_EQ(old.readAll(), "antigo");
}

TEST_F(ReportTest, AStoppedReportLeavesNoFile)
{
    // About nine pages, so there is a page 3 at which to stop.
    Fill(500, {"Faro"});
    EXPECT_EQ(report.Generate([](int page) { return page < 3; }), nullptr);
    const QString file = folder.filePath("mapa.pdf");
    // Stopping is no error: Generate gives a null pointer and SavePdf false, and neither throws.
    EXPECT_FALSE(report.Generate()->SavePdf(file, "Mapa", [](int page) { return page < 3; }));
    EXPECT_FALSE(QFile::exists(file));
}

TEST_F(ReportTest, AStopIsHeardWhileRowsPrintNothing)
{
    Fill(3000, {"Faro"});
    // Rows without height never fill a page, so the question whether to go on must not depend on a
    // new page being started.
    detail->height = 0;
    int asked = 0;
    // Answers yes twice and no the third time.
    EXPECT_EQ(report.Generate([&](int) { return ++asked < 3; }), nullptr);
}

TEST_F(ReportTest, PrintsTheChosenPages)
{
    const CupsServer server;
    EXPECT_EQ(PrinterNames(), QStringList{CupsServer::Printer});
    EXPECT_EQ(DefaultPrinterName(), CupsServer::Printer);
    Fill(300, {"Faro"});
    report.page.orientation = QPageLayout::Landscape;
    const auto pages = report.Generate();
    ASSERT_GE(pages->Count(), 4);
    EXPECT_TRUE(pages->Print({.copies = 2, .duplex = true}, {"Mapa de Vendas"}, 2, 3));
    const CupsServer::TJob job = server.Job();
    EXPECT_EQ(job.title, "Mapa de Vendas");
    EXPECT_EQ(job.copies, 2);
    // Short edge because the pages are landscape.
    EXPECT_EQ(job.sides, "two-sided-short-edge");
    EXPECT_EQ(job.media, "A4");
    QFile printed(folder.filePath("impresso.pdf"));
    ASSERT_TRUE(printed.open(QIODevice::WriteOnly));
    printed.write(job.document);
    printed.close();
    const QString text = PdfText(printed.fileName());
    EXPECT_TRUE(text.contains("Pág. 2/"));
    EXPECT_TRUE(text.contains("Pág. 3/"));
    // Each chosen page stands in the document once. The two copies are left to the print service,
    // which got them as a number.
    EXPECT_EQ(text.count("Pág."), 2);

    QString message;
    try {
        pages->Print({.name = "Armazem"}, {"Mapa"});
    } catch (const EOutputError &error) {
        message = error.Text();
    }
    EXPECT_EQ(message, "A impressora \"Armazem\" não existe.");
}

TEST_F(ReportTest, NoCopyBeginsOnTheBackOfAnother)
{
    const CupsServer server;
    Fill(3, {"Faro"});
    // Prints the whole report twice in a row, here one page for each run.
    report.runs = 2;
    const auto pages = report.Generate();
    ASSERT_EQ(pages->Count(), 2);
    const struct
    {
        TPrinterSettings printer;
        int sides;
    } cases[] = {{{}, 2}, {{.duplex = true}, 3}, {{.copies = 2, .duplex = true}, 4}};
    int job = 0;
    for (const auto &c : cases) {
        EXPECT_TRUE(pages->Print(c.printer, {"Guia"}));
        // The line end keeps "/Type /Pages", the node above the pages, out of the count.
        EXPECT_EQ(server.Job(++job).document.count("/Type /Page\n"), c.sides);
    }
}

TEST_F(ReportTest, PicturesShapesAndCharts)
{
    Fill(3, {"Faro"});
    QImage logo(200, 100, QImage::Format_RGB32);
    logo.fill(QColor("#2266aa"));
    auto *image = summary->Add<TReportImage>();
    image->image = logo;
    // The logo of 200 by 100 becomes 100 by 50 in its square box and is centred, which leaves 25
    // white above and below.
    image->stretch = image->proportional = image->center = true;
    image->width = image->height = 100;
    auto *ellipse = summary->Add<TReportShape>();
    ellipse->kind = TReportShape::Ellipse;
    ellipse->left = 120;
    ellipse->width = ellipse->height = 100;
    ellipse->fill = Qt::yellow;
    auto *chart = summary->Add<TReportDrawing>();
    chart->top = 110;
    chart->width = 500;
    chart->height = 300;
    chart->paint = [](QPainter &painter, const QRectF &area) {
        DrawChart(painter, area, {.title = "Vendas do ano", .labels = {"Jan", "Fev"}, .series = {{"Total", {3, 5}}}});
    };
    summary->height = 420;
    const auto pages = report.Generate();
    ASSERT_EQ(pages->Count(), 1);
    const QString file = folder.filePath("mapa.pdf");
    ASSERT_TRUE(pages->SavePdf(file, "Mapa"));
    // The title must reach the PDF as text; painted as pixels it could not be found.
    EXPECT_TRUE(PdfText(file).contains("Vendas do ano"));

    QImage sheet(794, 1123, QImage::Format_RGB32);
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    pages->Paint(painter, 0);
    // The top of the summary: the margin, the page header, one group line and three rows, each 16
    // high. The points below are measured from here: 50 down is the middle of logo and ellipse, 10
    // down is above the logo, and 170 across is the middle of the ellipse, 120 plus half of 100.
    const double top = Mm(10) + 16 + 16 + 3 * 16;
    EXPECT_EQ(sheet.pixelColor(int(Mm(10) + 50), int(top + 50)), QColor("#2266aa"));
    EXPECT_EQ(sheet.pixelColor(int(Mm(10) + 50), int(top + 10)), Qt::white) << "keeps its proportions";
    EXPECT_EQ(sheet.pixelColor(int(Mm(10) + 170), int(top + 50)), Qt::yellow);
    // With SHOW set, both results are kept for looking at. Neither call makes the folder, so it
    // must exist.
    if (qEnvironmentVariableIsSet("SHOW")) {
        sheet.save("/tmp/rp/shapes.png");
        QFile::copy(file, "/tmp/rp/shapes.pdf");
    }
}

}  // namespace

TEST(ReadShownNumber, TakesFormattedNumbersOnly)
{
    // No fixture sets the locale here, so the test does it and puts it back at the end.
    QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
    const struct
    {
        const char *text;
        std::optional<double> value;
    } cases[] = {
        {"1234,50", 1234.5},
        {"-3", -3},
        {"0", 0},
        {"0,5", 0.5},
        {"23 %", 0.23},
        {"12345678901", 12345678901.0},
        {"00123", {}},
        {"12-01-2024", {}},
        {"FT 1", {}},
        {"", {}},
        {"1,2,3", {}},
        {"12:30", {}},
        {"1e5", {}},
        {"12 34", {}},
        {"PG1", {}},
        {",5", {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        EXPECT_EQ(ReadShownNumber(QString(c.text)), c.value);
    }
    // Whatever parts the thousands in this locale must be read back, although the loose blank in
    // "12 34" is refused above.
    const QString grouped = FormatMask("#,##0.00", 1234567.25);
    EXPECT_EQ(ReadShownNumber(grouped), 1234567.25) << grouped.toStdString();
    QLocale::setDefault(QLocale::C);
}

// A list report of 1,000 pages: from its rows to a PDF file, searched, and as a spreadsheet.

#include "platform/database/memorydataset.h"
#include "platform/paper/report.h"
#include "printing/preview/spreadsheet.h"

#include <sys/resource.h>

static long PeakMegabytes()
{
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives ru_maxrss in kilobytes. It is the highest value since the process began and
    // doesn't fall again, so each later figure includes what came before.
    return usage.ru_maxrss / 1024;
}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));

    const std::vector<TField> fields = {
        {.name = "NUMERO", .type = TFieldType::Integer},
        {.name = "DATA", .type = TFieldType::Date},
        {.name = "CLIENTE", .size = 60},
        {.name = "LOCALIDADE", .size = 40},
        {.name = "QUANTIDADE", .type = TFieldType::Float, .displayFormat = "#,##0.###"},
        {.name = "ILIQUIDO", .type = TFieldType::Float, .displayFormat = "#,##0.00"},
        {.name = "IVA", .type = TFieldType::Float, .displayFormat = "#,##0.00"},
        {.name = "TOTAL", .type = TFieldType::Float, .displayFormat = "#,##0.00"},
    };
    TMemoryDataSet rows(fields);
    rows.Open();
    for (int i = 0; i < 66'000; ++i) {
        const double net = (i % 997) * 3.17;
        // Dates advance a day every 40 rows, as i / 40 is a whole division: rows 0 to 39 share 1
        // January 2020, and the last row, i = 65,999, falls 1,649 days later.
        rows.AppendRow({i + 1, QDateTime(QDate(2020, 1, 1).addDays(i / 40), QTime()),
                        "Comércio de Materiais " + QString::number(i % 5000) + ", Lda.", "Vila Nova de Gaia", i % 13,
                        net, net * 0.23, net * 1.23});
    }
    // Has to be read here, between filling the rows and building the report, because a peak can't
    // be split up afterwards.
    const long before = PeakMegabytes();

    TReport report;
    report.dataSet = &rows;
    TReportBand *header = report.AddBand(TReportBand::ColumnHeader);
    TReportBand *detail = report.AddBand(TReportBand::Detail);
    TReportBand *footer = report.AddBand(TReportBand::PageFooter);
    header->font = QFont("Arial", 8, QFont::Bold);
    detail->font = QFont("Arial", 8);
    double x = 0;
    // One width for each field, in the same order; a new field needs one here too, as the loop
    // reads both by the same index. With a gap of 2, the first three columns start at 0, 47 and
    // 114.
    const double widths[] = {45, 65, 190, 120, 60, 70, 70, 80};
    for (size_t i = 0; i < fields.size(); ++i) {
        auto *caption = header->Add<TReportText>();
        auto *value = detail->Add<TReportField>();
        caption->text = value->field = fields[i].name;
        value->stretch = true;
        // Caption and value get the same place, width and alignment, so that headings stand over
        // their columns.
        for (TReportText *text : {caption, static_cast<TReportText *>(value)}) {
            text->left = x;
            text->width = widths[i];
            text->alignment = fields[i].IsNumber() ? Qt::AlignRight : Qt::AlignLeft;
        }
        x += widths[i] + 2;
    }
    auto *number = footer->Add<TReportSystemText>();
    number->kind = TReportSystemText::PageOfPages;

    QElapsedTimer timer;
    timer.start();
    const auto pages = report.Generate();
    // The clock runs on after this reading, so the second time printed holds the layout as well as
    // the PDF.
    const double layout = double(timer.elapsed()) / 1000;
    const QString file = QDir::temp().filePath("reportbench.pdf");
    pages->SavePdf(file, "Mapa");
    std::printf("%d pages: layout %.2f s, with PDF %.2f s; file %.1f MB; peak memory %ld MB (%ld MB of it the rows)\n",
                pages->Count(), layout, double(timer.elapsed()) / 1000, double(QFileInfo(file).size()) / 1e6,
                PeakMegabytes(), before);
    QFile::remove(file);

    timer.restart();
    const size_t found = pages->Find("vila nova").size();
    std::printf("%zu texts found in %.2f s\n", found, double(timer.elapsed()) / 1000);
    timer.restart();
    const QString sheet = QDir::temp().filePath("reportbench.xlsx");
    // The table is made from the finished pages, not from the rows, so the time covers that step
    // and the writing of the file.
    SaveSpreadsheet(sheet, "Mapa", *MakePageTable(*pages));
    std::printf("spreadsheet %.2f s, %.1f MB; peak memory %ld MB\n", double(timer.elapsed()) / 1000,
                double(QFileInfo(sheet).size()) / 1e6, PeakMegabytes());
    QFile::remove(sheet);
    return 0;
}

/*
 * Puts a chart on a report page between a header and a footer, and turns dataset columns into
 * chart data. LayOutChart sets up the bands once and leaves all sizes to beforePrint, which runs
 * again when the paper changes. The column helpers keep the row order, so labels and values match
 * by index.
 */
#include "reports/charts/chartpage.h"

#include "frame/company/company.h"
#include "platform/database/dataset.h"
#include "printing/preview/grlimpres.h"
#include "reports/stock/placedtable.h"
#include "screens/output/printedtable.h"

void LayOutChart(TReport &report, const TChartPage &page)
{
    constexpr double Gap = 10;
    report.page.Turn(page.orientation);
    report.title = page.title;
    TReportBand *header = report.AddBand(TReportBand::PageHeader);
    TReportBand *detail = report.AddBand(TReportBand::Detail);
    TReportBand *footer = report.AddBand(TReportBand::PageFooter);
    header->frame = {.bottom = true};
    auto *drawing = detail->Add<TReportDrawing>();
    drawing->top = Gap;
    // The chart is copied into the closure, which may run after page is gone.
    drawing->paint = [chart = page.chart](QPainter &painter, const QRectF &area) { DrawChart(painter, area, chart); };

    // Anew for each paper that the user tries in the preview.
    report.beforePrint = [=, &paper = report.page] {
        // Without clearing, each run would add another set of items to the bands.
        header->Clear();
        footer->Clear();
        if (page.letterhead)
            PlaceLetterhead(*header, page.title, page.subTitle);
        else
            PlacePageHeader(*header, {.title = page.title, .subTitle = page.subTitle});
        PlacePageFooter(*footer);
        // Needs the header and footer already placed, as it reads their heights. Paper of 800 with
        // margins of 60, a header of 80 and a footer of 20 leaves 620.
        const double room = paper.PaperSize().height() - Mm(paper.margins.top() + paper.margins.bottom())
                            - header->height - footer->height - 2 * Gap;
        drawing->width = detail->Width();
        // A height of zero or less fills the room; a larger one than fits is cut to it.
        drawing->height = page.height > 0 ? std::min(page.height, room) : room;
        detail->height = drawing->top + drawing->height;
    };
}

void PreviewChart(const TChartPage &page)
{
    TReport report;
    GrlImpres->PrinterSetup(&report, nullptr);
    LayOutChart(report, page);
    GrlImpres->SetQuickRep(report);
}

static auto ColumnOf(TDataSet &rows, const QString &field, auto read)
{
    const int index = rows.FieldIndex(field);
    QList<decltype(read(QVariant()))> column;
    for (int row = 0; row < rows.RecordCount(); ++row)
        column << read(rows.ValueAt(row, index));
    return column;
}

QList<double> ColumnValues(TDataSet &rows, const QString &field)
{
    // A null value becomes 0, so its row keeps its place.
    return ColumnOf(rows, field, [](const QVariant &value) { return value.toDouble(); });
}

QList<QDate> ColumnDays(TDataSet &rows, const QString &field)
{
    return ColumnOf(rows, field, [](const QVariant &value) { return value.toDate(); });
}

TChart AmountsChart(TChart::Kind kind, TDataSet &rows, const QString &labelField, const QString &valueField)
{
    const TField &label = rows.Field(rows.FieldIndex(labelField));
    return {.kind = kind,
            .labels = ColumnOf(rows, labelField, [&label](const QVariant &value) { return label.Display(value); }),
            .series = {{{}, ColumnValues(rows, valueField)}},
            .mask = Company().mask1};
}

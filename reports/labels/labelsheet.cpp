/*
 * Places labels on sheets, fits text into them and sends the result to a printer. LayOutLabels
 * makes one report row of each sheet and fills it through the writer it was given, which can use
 * AddFittedText for its lines. PrintLabelSheets expects a report laid out that way, since it
 * measures progress by rowCount.
 */
#include "reports/labels/labelsheet.h"

#include "frame/forms/grlmessage.h"
#include "platform/forms/waitcursor.h"
#include "printing/preview/grlimpres.h"
#include "printing/preview/printersetupdlg.h"
#include "printing/preview/reportprogress.h"

void LayOutLabels(TReport &report, const TLabelSheet &sheet, int used, int labels, const TLabelWriter &write)
{
    report.page = {.margins = {UnprintedEdge, UnprintedEdge, 0, 0}};
    TReportBand *band = report.AddBand(TReportBand::Detail);
    band->height = report.page.PaperSize().height() - Mm(UnprintedEdge);
    // Rounds up to whole sheets: 6 places used and 20 labels at 24 to the sheet give (6 + 20 + 23)
    // / 24 = 2.
    report.rowCount = (used + labels + sheet.Labels() - 1) / sheet.Labels();
    report.beforeRow = [=](int page) {
        // The one band serves for each sheet in turn, so the labels of the sheet before must go
        // first.
        band->Clear();
        const int across = int(sheet.columns.size());
        for (int position = 0; position < sheet.Labels(); ++position) {
            // Negative on the places already used, and past the end on the last sheet; both stay
            // blank. With 6 used, the second sheet starts at label 18.
            const int label = page * sheet.Labels() + position - used;
            const auto [left, width] = sheet.columns[position % across];
            const int row = position / across;
            if (label >= 0 && label < labels)
                write(*band, {left, sheet.top + row * sheet.pitch, width, sheet.pitch}, label);
        }
    };
}

void AddFittedText(TReportBand &sheet, const QRectF &place, const QString &text, bool bold)
{
    constexpr double Smallest = 3, Step = 0.5, Sample = 10;
    QFont font("Arial", Sample, bold ? QFont::Bold : QFont::Normal);
    const TReportFont &sample = TReportFont::Of(font);
    // Measures at 10 points and scales by the tighter of height and width; the added 1 keeps an
    // empty text from dividing by zero. A result of 8.7 is cut to 8.5. Below 3 points the size
    // stops shrinking, so a very long text can exceed its place.
    const double fitting =
        Sample * std::min(Mm(place.height()) / sample.LineHeight(), Mm(place.width()) / (sample.Width(text) + 1));
    font.setPointSizeF(std::max(Smallest, std::floor(fitting / Step) * Step));

    auto *item = sheet.Add<TReportText>();
    item->text = text;
    item->font = font;
    item->left = Mm(place.left());
    item->top = Mm(place.top());
    item->width = Mm(place.width());
    item->height = Mm(place.height());
}

void PrintLabelSheets(TReport &report, QWidget *owner)
{
    report.printer = GrlImpres->QuickRepEdicao->printer;
    report.printer.duplex = false;
    // With no printer installed there is nothing to choose, so the report goes to GrlImpres
    // instead.
    if (PrinterNames().isEmpty()) {
        GrlImpres->SetQuickRep(report);
        return;
    }
    if (!ChoosePrinter(report.printer, owner))
        return;
    try {
        TReportProgress progress("A imprimir:", [&report](int page) { return page * 100 / report.rowCount; });
        const TWaitCursor wait;
        if (const auto pages = report.Generate(progress.Callback()))
            pages->Print(report.printer, {report.title}, 1, 0, progress.Callback());
    } catch (const EOutputError &error) {
        ShowGrlMessage(error.Text(), GrlKind::Error, gbOk, {.owner = owner});
    }
}

#pragma once

#include <QColor>
#include <QMarginsF>
#include <QPageLayout>
#include <QPageSize>
#include <QString>
#include <QStringList>

#include <functional>
#include <vector>

constexpr double Mm(double millimetres)
{
    return millimetres * 96 / 25.4;
}

// Lines on the sides of a page, a band or an object.
struct TReportFrame
{
    bool top = false;
    bool bottom = false;
    bool left = false;
    bool right = false;
    QColor color = Qt::black;
    double width = 1;

    bool Any() const { return top || bottom || left || right; }
};

struct TPageSetup
{
    QPageSize paper = QPageSize(QPageSize::A4);
    QPageLayout::Orientation orientation = QPageLayout::Portrait;
    QMarginsF margins = {10, 10, 10, 15};  // millimetres; many inkjets print nothing on the last 14.5
    int columns = 1;
    double columnSpacing = 0;  // millimetres
    TReportFrame frame;
    bool headerOnFirstPage = true;
    bool footerOnMiddlePages = true;  // on those before the last
    bool footerOnLastPage = true;

    // Turns the margins with the sheet: its foot, where printers leave most white, is then the left side.
    void Turn(QPageLayout::Orientation wanted);
    // The sheet as it is read, in 1/96 inch.
    QSizeF PaperSize() const;
};

struct TPrinterSettings
{
    QString name = {};  // empty: the system's default printer
    int copies = 1;
    bool collate = true;
    bool duplex = false;
    bool gray = false;
    QString tray = {};  // a code; the printer's own choice when it is empty or the printer lacks it
};

QStringList PrinterNames();
// Why there are none.
QString WhyNoPrinter();
// The system's, or the only one there is. Else what the user has answered since the program started; empty before.
QString DefaultPrinterName();
void SetAnsweredPrinter(const QString &name);

struct TPrinterTray
{
    QString code;
    QString name;
};
// The answer comes later: a printer that is off is waited for.
void AskPrinterTrays(const QString &printer, const std::function<void(const std::vector<TPrinterTray> &)> &onAnswer);

// The print service may wait a minute for a printer that is off. So a process of its own hands the paper over, for each
// printer in the order in which it was printed, and also when the program ends meanwhile.
struct TPrintJob
{
    QString title;
    // The printer did not take it after all. Raises nothing: OnPaperLost still has to tell the user.
    std::function<void()> onLost = {};
};
extern std::function<void(const QString &failure)> OnPaperLost;
// Whether a printer has not yet taken everything.
bool IsPaperUnderWay();

// Answers why a PDF file cannot be printed there, or an empty text.
QString PrintPdfFile(const QString &fileName, const TPrintJob &job, const TPrinterSettings &settings,
                     const TPageSetup &setup);

// The same with bytes as they are, for receipt printers with their own commands.
QString PrintRawText(const QString &printer, const QByteArray &data, const TPrintJob &job);

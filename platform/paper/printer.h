#pragma once

#include <QColor>
#include <QMarginsF>
#include <QPageLayout>
#include <QPageSize>
#include <QString>
#include <QStringList>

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
    QString tray = {};  // the code of one of PrinterTrays, empty: the printer's own choice
};

QStringList PrinterNames();
// Empty when there is none.
QString DefaultPrinterName();

struct TPrinterTray
{
    QString code;
    QString name;
};
std::vector<TPrinterTray> PrinterTrays(const QString &printer);

// Sends a PDF file to a printer; answers why that failed, or an empty text.
QString PrintPdfFile(const QString &fileName, const QString &title, const TPrinterSettings &settings,
                     const TPageSetup &setup);

// Sends bytes to a printer as they are, for receipt printers with their own commands; answers why that failed, or an
// empty text.
QString PrintRawText(const QString &printer, const QByteArray &data, const QString &title);

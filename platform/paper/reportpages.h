#pragma once

#include "platform/files/outputfile.h"
#include "platform/paper/printer.h"
#include "platform/paper/reporttext.h"

#include <QColor>
#include <QImage>
#include <QPainter>
#include <QPicture>
#include <QRectF>

#include <functional>
#include <vector>

// A line of text on a page.
struct TReportLine
{
    enum Content { Unknown, Number, Words, System };

    QString text;
    QRectF box;     // where its column is: the place that the layout gave to it
    QRectF extent;  // where its letters are
    Qt::Alignment alignment;
    Content content = Unknown;
    bool bold = false;
    bool repeated = false;  // of a header that stood on the page before
    TBrokenLine::Joint joint = {};
};

// Pages as they look on paper, kept as texts, lines and pictures: what the preview shows, a printer and a PDF file get
// and the exports read. Lengths are in 1/96 inch.
class TReportPages
{
public:
    struct TMark
    {
        enum Kind : quint8 { Text, Line, Rectangle, Ellipse, Image, Drawing };

        float x, y, width, height;
        float shift = 0;    // of a text, from the left of its place
        quint32 start = 0;  // in the page's text, or among the images
        quint32 length = 0;
        quint16 style = 0;
        Kind kind = Text;
        quint8 content : 5 = TReportLine::Unknown;
        quint8 repeated : 1 = 0;
        quint8 joint : 2 = 0;
    };
    struct TPage
    {
        std::vector<TMark> marks;
        QString text;
        bool opensRun = false;  // the first of an original or of one of its copies

        void Append(const TPage &part, double x, double y);
    };
    struct TStyle
    {
        const TReportFont *font = nullptr;
        QColor color = {};  // of letters and lines
        QColor fill = {};
        double lineWidth = 0;
        Qt::Alignment alignment = {};

        bool operator==(const TStyle &) const = default;
    };
    // Asked before each page; false stops the work.
    using Progress = std::function<bool(int page)>;

    explicit TReportPages(const TPageSetup &setup) : m_setup(setup) {}

    int Count() const { return int(m_pages.size()); }
    const TPageSetup &Setup() const { return m_setup; }
    QSizeF PageSize() const { return m_setup.PaperSize(); }

    void Paint(QPainter &painter, int page) const;
    std::vector<TReportLine> Lines(int page) const;

    struct TMatch
    {
        int page;
        QRectF place;
    };
    // Where a text stands, without regard to case and accents.
    std::vector<TMatch> Find(const QString &text) const;

    // False when progress stopped it; then, as after an error, there is no file.
    bool SavePdf(const QString &fileName, const QString &title, const Progress &progress = {}) const;
    // Pages from 1; a last page of 0 prints to the end.
    bool Print(const TPrinterSettings &settings, const TPrintJob &job, int firstPage = 1, int lastPage = 0,
               const Progress &progress = {}) const;

    // For the layout.
    std::vector<TPage> &Pages() { return m_pages; }
    quint16 Style(const TStyle &style);
    quint32 AddImage(const QImage &image);
    quint32 AddDrawing(const QPicture &drawing);

private:
    // On sheets printed on both sides, an original or a copy does not begin on the back of another.
    enum TSheets { OneSided, TwoSided, TwoSidedCopies };
    bool WritePdf(const QString &fileName, const QString &title, int first, int last, const Progress &progress,
                  TSheets sheets = OneSided) const;

    TPageSetup m_setup;
    std::vector<TPage> m_pages;
    std::vector<TStyle> m_styles;
    std::vector<QImage> m_images;
    std::vector<QPicture> m_drawings;
};

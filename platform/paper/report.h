#pragma once

#include "platform/paper/reportpages.h"

#include <QDateTime>
#include <QVariant>

#include <functional>
#include <memory>
#include <optional>

class TDataSet;
class TReport;
class TReportBand;
class TReportLayout;
class TReportRecorder;

// A report is made of bands, and a band of objects. One layout pass turns them into pages (TReportPages), which the
// preview, the printer, a PDF file and the exports share. Lengths are in 1/96 inch, as on a screen; Mm converts.

// ---- Objects

class TReportItem
{
public:
    virtual ~TReportItem() = default;

    QString name;
    double left = 0;
    double top = 0;
    double width = 65;
    double height = 17;
    bool enabled = true;
    bool alignToBand = false;  // stands at the side of the band that its alignment names
    Qt::Alignment alignment = Qt::AlignLeft;
    TReportFrame frame;
    int tag = 0;
    QString hint;

    TReportBand *Band() const { return m_band; }
    // Draws the object where it stands on its band and answers its height.
    virtual double Draw(TReportRecorder &recorder) = 0;
    // Shows the page number, or the number of pages, which are known only after the layout.
    virtual bool NeedsPages() const { return false; }

private:
    friend class TReportBand;
    TReportBand *m_band = nullptr;
};

// A label or memo: text as it stands, in one or more lines.
class TReportText : public TReportItem
{
public:
    QString text;
    std::optional<QFont> font;  // empty: the band's
    QColor color = Qt::black;
    QColor background;      // invalid: transparent
    bool autoSize = false;  // as wide and high as its text
    bool wordWrap = false;  // lines break at the width; those below the height are left out
    bool stretch = false;   // lines break at the width and the band grows with them
    std::function<void(QString &text)> onPrint;

    const QFont &Font() const;
    // Of the text when its lines break at the end of the band.
    double WrappedHeight() const;
    double Draw(TReportRecorder &recorder) override;

protected:
    virtual QString Value() { return text; }
    virtual TReportLine::Content Content() const { return TReportLine::Unknown; }

private:
    std::vector<TBrokenLine> Rows(const QString &value, double wrapWidth) const;
    void DrawRow(TReportRecorder &recorder, const QRectF &place, const TBrokenLine &row) const;
};

// A value of the row that is being printed, as the user reads it.
class TReportField : public TReportText
{
public:
    TDataSet *dataSet = nullptr;  // null: the band's, else the report's
    QString field;
    QString mask;  // empty: the field's own display format

protected:
    QString Value() override;
    TReportLine::Content Content() const override;

private:
    TDataSet *Source() const;
};

class TReportSystemText : public TReportText
{
public:
    enum Kind { Date, Time, DateTime, PageNumber, PageCount, PageOfPages, DetailNumber, DetailCount };

    Kind kind = DateTime;  // its value follows the text

    bool NeedsPages() const override { return kind == PageNumber || kind == PageCount || kind == PageOfPages; }

protected:
    QString Value() override;
    TReportLine::Content Content() const override { return TReportLine::System; }
};

class TReportImage : public TReportItem
{
public:
    QImage image;
    bool stretch = false;       // fills its place, else it has its own size
    bool proportional = false;  // when it fills its place
    bool center = false;
    std::function<void(QImage &image)> onPrint;

    double Draw(TReportRecorder &recorder) override;
};

class TReportShape : public TReportItem
{
public:
    enum Kind { Rectangle, Ellipse, HorizontalLine, VerticalLine, LeftAndRight, TopAndBottom };

    Kind kind = Rectangle;
    QColor color = Qt::black;
    QColor fill;  // invalid: none
    double lineWidth = 1;

    double Draw(TReportRecorder &recorder) override;
};

// What a routine paints into the object's place, sharp at any size: a chart (DrawChart), a QR code, a barcode.
class TReportDrawing : public TReportItem
{
public:
    std::function<void(QPainter &painter, const QRectF &area)> paint;

    double Draw(TReportRecorder &recorder) override;
};

// ---- Bands

class TReportBand
{
public:
    // In the order in which a page shows them. Page is the sheet inside the margins, under all bands.
    enum Kind {
        Page,
        PageHeader,
        Title,
        ColumnHeader,
        GroupHeader,
        Detail,
        SubDetail,
        GroupFooter,
        Summary,
        PageFooter
    };

    TReportBand(TReport &report, Kind kind) : m_report(report), m_kind(kind) {}

    QString name;
    bool enabled = true;
    double height = 16;
    QFont font = QFont("Arial", 10);
    QColor background;  // invalid: none
    TReportFrame frame;
    bool forceNewPage = false;
    double keepWith = 0;  // of a detail: the height that must be free under it, or it goes to the next page
    // Sees the row that is about to be printed, may change objects and may leave the band out.
    std::function<void(bool &print)> beforePrint;

    // Of a group header: a new group begins when one of these fields, or the answer of groupKey, changes.
    QStringList groupFields;
    std::function<QVariant()> groupKey;
    bool reprintOnNewPage = false;
    TReportBand *footer = nullptr;

    // Of a sub-detail, which is printed for each row of its own data set after each detail.
    TDataSet *dataSet = nullptr;
    std::function<void()> beforeRows;  // the detail has changed

    TReport &Report() const { return m_report; }
    Kind GetKind() const { return m_kind; }
    double Width() const;

    template <typename T>
    T *Add(const QString &itemName = {})
    {
        auto item = std::make_unique<T>();
        T *added = item.get();
        added->name = itemName;
        Insert(std::move(item));
        return added;
    }
    void Insert(std::unique_ptr<TReportItem> item);
    const std::vector<std::unique_ptr<TReportItem>> &Items() const { return m_items; }
    TReportItem *Find(const QString &itemName) const;
    // Frees all objects but those to be kept.
    void Clear(std::initializer_list<const TReportItem *> keep = {});

private:
    TReport &m_report;
    Kind m_kind;
    std::vector<std::unique_ptr<TReportItem>> m_items;
};

// What tells one group of rows from the next. No text and an empty one look alike, and so are one group.
QVariantList GroupValues(const TDataSet &rows, const QStringList &fields);

// ---- Report

class TReport
{
public:
    TReport() = default;
    TReport(const TReport &) = delete;
    TReport &operator=(const TReport &) = delete;

    QString title;
    TPageSetup page;
    TPrinterSettings printer;

    // The details: the rows of a data set, or without one so many rows, announced by beforeRow (from 0).
    TDataSet *dataSet = nullptr;
    int rowCount = 1;
    std::function<void(int row)> beforeRow;

    // Each run lays the report out anew after the one before, with page numbers of its own: an original and its copies.
    int runs = 1;
    std::function<void()> beforePrint;  // a run begins
    std::function<void()> afterPrint;   // its last page has ended
    // For a printer that wants its own commands rather than pages. Raises EOutputError.
    std::function<void(const TPrintJob &job)> printRaw;

    // Bands of one kind are printed in the order in which they were added; groups from the outermost.
    TReportBand *AddBand(TReportBand::Kind kind, const QString &name = {});
    const std::vector<std::unique_ptr<TReportBand>> &Bands() const { return m_bands; }

    // Between the margins.
    double PrintableWidth() const;
    double ColumnWidth() const;

    // Null when progress answers false. It is told each page, again and again when one takes many rows.
    std::shared_ptr<const TReportPages> Generate(const TReportPages::Progress &progress = {});
    // The printer has refused the paper after it was handed over.
    std::function<void()> onLost;

    // False when there was nothing to print.
    bool Print();

    // Where the layout stands, for the events above.
    int RunIndex() const { return m_run; }  // from 0
    int PageNumber() const { return m_pageNumber; }
    int PageCount() const { return m_pageCount; }  // 0 until the layout has ended
    int DetailNumber() const { return m_detailNumber; }
    int DetailCount() const;
    const QDateTime &Started() const { return m_started; }

private:
    friend class TReportLayout;

    std::vector<std::unique_ptr<TReportBand>> m_bands;
    QDateTime m_started;
    int m_run = 0;
    int m_pageNumber = 0;
    int m_pageCount = 0;
    int m_detailNumber = 0;
};

#pragma once

#include "platform/paper/report.h"

// Where objects of a band draw; coordinates start at the band's corner.
class TReportRecorder
{
public:
    TReportRecorder(TReportPages &pages, double bandWidth) : m_pages(pages), m_bandWidth(bandWidth) {}

    double BandWidth() const { return m_bandWidth; }
    TReportPages::TPage &Marks() { return m_marks; }

    void Line(const QRectF &place, const QString &text, const TReportFont &font, const QColor &color,
              Qt::Alignment alignment, TReportLine::Content content, TBrokenLine::Joint joint = {});
    void Stroke(double x1, double y1, double x2, double y2, const QColor &color, double width);
    void Shape(TReportPages::TMark::Kind kind, const QRectF &place, const QColor &color, double lineWidth,
               const QColor &fill);
    void Image(const QRectF &place, const QImage &image);
    void Drawing(const QRectF &place, const QPicture &drawing);
    void Frame(const QRectF &place, const TReportFrame &frame);

private:
    TReportPages &m_pages;
    double m_bandWidth;
    TReportPages::TPage m_marks;
};

// One pass over the rows of a report, which makes its pages.
class TReportLayout
{
public:
    explicit TReportLayout(TReport &report);

    std::shared_ptr<const TReportPages> Run(const TReportPages::Progress &progress);

private:
    // An object that waits for the number of pages.
    struct TLater
    {
        TReportItem *item;
        size_t page;
        double x, y;
        double bandWidth;
    };
    // A band with its values, not yet on a page.
    struct TPart
    {
        TReportPages::TPage marks;
        std::vector<TLater> later;
        double height = 0;
    };

    std::vector<TReportBand *> BandsOf(TReportBand::Kind kind) const;
    double HeightOf(TReportBand::Kind kind) const;

    void RunOnce();
    void AskToGoOn(int page);
    void StartPage();
    void StartColumn();
    void EndPage(bool last);
    void Break();

    void PrintRow();
    void ChangeGroups();
    void CloseGroups(size_t from);
    void PrintSubDetail(TReportBand &band);

    void FirstRow();
    void StepRow(int by);
    bool HasRow() const;

    std::optional<TPart> Record(TReportBand &band, double width);
    void PutAt(TPart &part, double x, double y, bool repeated = false);
    void PutFixed(TReportBand::Kind kind, double width);
    // In the flow of the page; keepWith is what must stand on the same page under it.
    void Put(TReportBand &band, double keepWith = 0);
    static TPart TakeTop(TPart &part, double room);
    void NumberPages();

    TReport &m_report;
    std::shared_ptr<TReportPages> m_pages;
    TReportPages::Progress m_progress;
    std::vector<TLater> m_later;
    std::vector<TReportBand *> m_groups;
    std::vector<QVariantList> m_groupValues;
    size_t m_openGroups = 0;
    int m_row = 0;
    int m_column = 0;
    double m_x = 0;
    double m_y = 0;
    double m_columnTop = 0;
    double m_bottom = 0;
    bool m_fresh = true;  // nothing but headers stands on the page
    bool m_stopped = false;
};

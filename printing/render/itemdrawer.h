#pragma once

#include "platform/paper/reportlayout.h"
#include "printing/render/templatevalues.h"

// Measures and draws one item of a sheet, label or card with one value after the other. Lengths are 1/96 inch, from
// the corner of the zone.
class TItemDrawer
{
public:
    TItemDrawer(const TTemplate &printed, const TTemplateItem &item, double zoneWidth);

    const TTemplateItem &Item() const { return m_item; }
    // As it was designed.
    const QRectF &Box() const { return m_box; }
    // What it covers with its present value.
    const QRectF &Place() const { return m_place; }
    // The height that those under it must reckon with.
    double FlowHeight() const;

    // Puts it back at the top of its box.
    void SetValue(const TItemValue &value);
    size_t RowCount() const { return m_rows.size(); }
    // Gives up the last line of a text that has several.
    void DropRow();
    void MoveTop(double top) { m_place.moveTop(top); }
    void Draw(TReportRecorder &recorder) const;

private:
    bool IsBarcode() const;
    void FitPicture();
    void FitText();
    void BreakRows(double width);
    double TextWidth() const;
    double BesideWidth() const;
    void DrawText(TReportRecorder &recorder) const;
    void DrawRow(TReportRecorder &recorder, const QRectF &place, const TBrokenLine &row) const;
    void DrawBars(TReportRecorder &recorder) const;

    const TTemplateItem &m_item;
    QRectF m_box;
    double m_zoneWidth;
    bool m_stretches;  // a line of a document is never cut
    const TReportFont *m_font = nullptr;
    const TReportFont *m_captionFont = nullptr;

    QRectF m_place;
    TCaptionedText m_text;
    std::vector<TBrokenLine> m_rows;
    QImage m_image;
    QRectF m_imagePlace;  // from the corner of the place
};

// The items of one zone, which make room for each other.
class TZoneDrawer
{
public:
    TZoneDrawer(const TTemplate &printed, TZone zone, double width);

    std::vector<TItemDrawer> &Items() { return m_items; }
    // Gives the items their values and places, and answers how high the zone is with them.
    double Arrange(const TTemplateValues &values);

private:
    double Flow();
    // Takes a line from the longest text that flows; false when none has one to spare.
    bool Shorten();

    std::vector<TItemDrawer> m_items;  // from back to front
    std::vector<size_t> m_downwards;
    double m_height = 0;
    bool m_fixedHeight;
};

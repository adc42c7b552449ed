/*
 * Fits values into the boxes of a template's items and draws them. A zone drawer gives each item
 * its value, then walks down the zone and moves items by as much as those above them have grown or
 * shrunk, and answers the zone's height. Where that height is fixed, flowing texts lose lines
 * until everything fits or none has a line to spare. Each item keeps its designed box beside its
 * present place, and drawing uses what SetValue and MoveTop left there, so arranging comes first.
 */
#include "printing/render/itemdrawer.h"

#include "printing/fields/labelbarcode.h"
#include "printing/render/shapedrawing.h"

#include <cmath>
#include <numeric>

// Designed lengths are rounded, and widths are sums of floats.
static constexpr double Tolerance = Mm(0.06);
static constexpr double CaptionGap = Mm(0.7);

// For a barcode this is the font of the readable line under the bars. The item's own font size
// then governs the size of the bars.
static const TReportFont &FontOf(const TTemplateItem &item, bool barcode)
{
    constexpr int UnderBars = 7;
    QFont font(barcode ? "Arial" : item.fontName, barcode ? UnderBars : std::clamp(item.fontSize, 1, 500));
    font.setBold(item.bold);
    font.setItalic(item.italic);
    font.setUnderline(item.underline);
    font.setStrikeOut(item.strikeOut);
    return TReportFont::Of(font);
}

static const TReportFont &CaptionFontOf(const TTemplateItem &item)
{
    QFont font(item.fontName);
    // A caption that ends with a line break stands above its value and is 1.5 points smaller: 10
    // becomes 8.5. The lower bound of 3 keeps the result above zero.
    const bool above = item.text.endsWith('\n');
    font.setPointSizeF(std::clamp(item.fontSize, 3, 500) - (above ? 1.5 : 0));
    return TReportFont::Of(font);
}

// Captions step back behind their values.
static QColor Muted(const QColor &color)
{
    // Goes three tenths of the way to white, in whole numbers: 0 becomes 76 and 200 becomes 216.
    const auto towardsWhite = [](int part) { return part + (255 - part) * 3 / 10; };
    return {towardsWhite(color.red()), towardsWhite(color.green()), towardsWhite(color.blue())};
}

TItemDrawer::TItemDrawer(const TTemplate &printed, const TTemplateItem &item, double zoneWidth)
    : m_item(item)
    , m_box(Mm(item.box.left()), Mm(item.box.top()), Mm(item.box.width()), Mm(item.box.height()))
    , m_zoneWidth(zoneWidth)
    , m_stretches(printed.kind == TTemplateKind::Document && item.zone == TZone::Detail)
    , m_place(m_box)
{
    // Other items leave both fonts null, and they never have rows, so nothing asks for the fonts.
    // Without a caption the text's own font stands in, so that measuring needs no test for null.
    if (item.IsText()) {
        m_font = &FontOf(item, IsBarcode());
        m_captionFont = item.text.isEmpty() ? m_font : &CaptionFontOf(item);
    }
}

bool TItemDrawer::IsBarcode() const
{
    return m_item.fontName.compare(QLatin1String(BarcodeFont), Qt::CaseInsensitive) == 0;
}

double TItemDrawer::FlowHeight() const
{
    // A text that sizes itself counts with its designed height, however large it has become,
    // unless it is a stretching one with several rows.
    const bool flows = m_item.sizing == TTemplateItem::Flowing || (m_stretches && m_rows.size() > 1);
    return flows ? m_place.height() : m_box.height();
}

void TItemDrawer::SetValue(const TItemValue &value)
{
    // Growth and moves from the value before are undone first, since fitting starts from the
    // designed box.
    m_place = m_box;
    if (m_item.IsPicture()) {
        m_image = value.image;
        FitPicture();
    } else if (m_item.IsText()) {
        m_text = WithCaption(m_item, value.text);
        FitText();
    }
    // A flowing item without content takes no height, so what stands under it moves up by the
    // height of its box.
    if (m_item.sizing == TTemplateItem::Flowing && !m_item.IsShape() && m_image.isNull() && m_rows.empty())
        m_place.setHeight(0);
}

void TItemDrawer::FitPicture()
{
    if (m_image.isNull())
        return;
    QSizeF size = m_image.size();
    // Only a picture that the designer has seen may lose its proportions or outgrow its box.
    const bool own = m_item.code == "I.";
    // An item without a box, or an own picture that sizes itself, takes one unit for each pixel.
    // An own picture that stretches fills its box exactly. Others keep their proportions, and are
    // scaled if they stretch or are too large: 400 x 200 in a box of 100 x 100 becomes 100 x 50.
    if (m_box.isEmpty() || (own && m_item.sizing == TTemplateItem::Automatic && !m_item.stretch))
        m_place.setSize(size);
    else if (m_item.stretch && own)
        size = m_box.size();
    else if (m_item.stretch || size.width() > m_box.width() || size.height() > m_box.height())
        size.scale(m_box.size(), Qt::KeepAspectRatio);
    // Has to come before the spare room is reckoned, so that a centred picture finds none above or
    // below it.
    if (m_item.sizing == TTemplateItem::Flowing)
        m_place.setHeight(size.height());
    const QSizeF spare = m_place.size() - size;
    m_imagePlace = QRectF(m_item.center ? QPointF(spare.width() / 2, spare.height() / 2)
                                        : QPointF(AlignedIndent(m_item.alignment, spare.width()), 0),
                          size);
}

void TItemDrawer::BreakRows(double width)
{
    // An empty text leaves no row at all, not an empty one. SetValue and Draw take that as a sign
    // that there is nothing to show.
    m_rows.clear();
    if (m_text.text.isEmpty())
        return;
    for (const QString &paragraph : m_text.text.split('\n'))
        std::ranges::move(m_font->Break(paragraph, width), std::back_inserter(m_rows));
}

double TItemDrawer::TextWidth() const
{
    if (IsBarcode()) {
        // Thirteen modules a character, start and stop included, as wide as a font of that size has them.
        constexpr double ModulePerPoint = Mm(0.25) / 24;
        // Ten characters at size 24 give 12 * 13 modules of 0.25 mm, or 39 mm. At size 12 a module
        // would be 0.125 mm, so the least width of 0.19 mm is used.
        return double(m_text.text.size() + 2) * 13 * std::max(Mm(0.19), m_item.fontSize * ModulePerPoint);
    }
    double widest = 0;
    for (const TBrokenLine &row : m_rows)
        widest = std::max(widest, m_font->Width(row.text));
    // A caption beside the text adds to its width, while one above only competes with it.
    return std::max(BesideWidth() + widest, m_captionFont->Width(m_text.above));
}

double TItemDrawer::BesideWidth() const
{
    return m_text.beside.isEmpty() ? 0 : m_captionFont->Width(m_text.beside + ' ');
}

void TItemDrawer::FitText()
{
    const double line = m_font->LineHeight();
    const double caption = m_text.above.isEmpty() ? 0 : m_captionFont->LineHeight() + CaptionGap;
    // The 0.3 lets a box that is slightly too low still count its last line: with lines of 14, a
    // height of 25 gives 1.79 + 0.3 and so two. There is room for at least one.
    const size_t room = size_t(std::max(1.0, (m_box.height() - caption) / line + 0.3));
    const bool automatic = m_item.sizing == TTemplateItem::Automatic;
    const bool grows = m_stretches || m_item.sizing == TTemplateItem::Flowing;
    // A text of fixed size wraps only if its box holds a second line. One that sizes itself breaks
    // at its own line breaks only, unless it stands in a zone where texts stretch.
    const bool wraps = m_item.code != "CN" && !IsBarcode() && (grows || (!automatic && room > 1));
    const double wrapWidth = (automatic ? m_zoneWidth - m_box.left() : m_box.width()) - BesideWidth();
    BreakRows(wraps ? wrapWidth : 0);

    const double needed = caption + double(m_rows.size()) * line;
    // Tested before growth, because an item in the lines of a document can be both. The spare
    // width is negative for a text wider than its box, and the alignment decides where the text
    // goes.
    if (automatic) {
        const double width = TextWidth();
        m_place.moveLeft(m_box.left() + AlignedIndent(m_item.alignment, m_box.width() - width));
        m_place.setSize({width, IsBarcode() ? m_item.fontSize * 96.0 / 72 + line : std::max(line, needed)});
    } else if (grows) {
        // The air that the first line has under it stays under the last.
        const double air = std::clamp(m_box.height() - caption - line, 0.0, line);
        // With a box of 30 and lines of 14 the air is 14, so three rows need 56. A stretching text
        // never gets lower than its box, a flowing one may.
        m_place.setHeight(std::max(m_item.sizing == TTemplateItem::Flowing ? 0 : m_box.height(), needed + air));
    } else if (!MustStayWhole(m_item)) {
        // The rows that do not fit all end up in the last one that does, which DrawRow then makes
        // smaller or cuts.
        while (m_rows.size() > room)
            DropRow();
    }
}

// Needs at least two rows, as one must remain to take in the last. Both callers see to that.
void TItemDrawer::DropRow()
{
    // The line above takes it in, and so shows that something is missing.
    const QString last = m_rows.back().text;
    m_rows.pop_back();
    m_rows.back().text += ' ' + last;
    // Only a flowing text gives its height back. One of fixed size keeps its box.
    if (m_item.sizing == TTemplateItem::Flowing)
        m_place.setHeight(m_place.height() - m_font->LineHeight());
}

void TItemDrawer::Draw(TReportRecorder &recorder) const
{
    if (m_item.IsShape()) {
        DrawShape(recorder, m_place, m_item);
        return;
    }
    // An empty flowing item leaves no ground or frame behind either.
    if (m_item.sizing == TTemplateItem::Flowing && m_place.height() <= 0)
        return;
    if (m_item.IsText() && m_item.background != Qt::white)
        recorder.Shape(TReportPages::TMark::Rectangle, m_place, {}, 0, m_item.background);
    // The picture's place counts from the item's corner, so MoveTop need not touch it.
    if (!m_image.isNull())
        recorder.Image(m_imagePlace.translated(m_place.topLeft()), m_image);
    else if (!m_rows.empty())
        IsBarcode() ? DrawBars(recorder) : DrawText(recorder);
    recorder.Frame(m_place, ReportFrame({.sides = m_item.frame}));
}

void TItemDrawer::DrawText(TReportRecorder &recorder) const
{
    // The captions take their share from this copy, first at the top and then at the left, and the
    // rows get what remains.
    QRectF place = m_place;
    if (!m_text.above.isEmpty()) {
        recorder.Line(place, m_text.above, *m_captionFont, Muted(m_item.color), m_item.alignment, TReportLine::Words);
        place.setTop(place.top() + m_captionFont->LineHeight() + CaptionGap);
    }
    if (!m_text.beside.isEmpty()) {
        const double width = BesideWidth();
        recorder.Line({place.topLeft(), QSizeF(width, 0)}, m_text.beside, *m_captionFont, Muted(m_item.color),
                      Qt::AlignLeft, TReportLine::Words);
        // A caption wider than the item would otherwise leave a negative width.
        place.setLeft(std::min(place.right(), place.left() + width));
    }
    for (const TBrokenLine &row : m_rows) {
        DrawRow(recorder, place, row);
        place.moveTop(place.top() + m_font->LineHeight());
    }
}

void TItemDrawer::DrawRow(TReportRecorder &recorder, const QRectF &place, const TBrokenLine &row) const
{
    const TReportFont *font = m_font;
    QString text = row.text;
    if (const double used = font->Width(text); used > place.width() + Tolerance) {
        // Letters get a little smaller before words are lost.
        const double least = MustStayWhole(m_item) || ReadShownNumber(text) ? 0 : 0.8;
        // A text 120 wide in a place of 100 at 10 points gets a share of 0.817, rounded down to
        // quarter points: 8. One 200 wide stops at 0.8, also 8 points, and is then cut.
        const double share = std::max(least, place.width() / used * 0.98);
        QFont smaller = font->Source();
        smaller.setPointSizeF(std::max(1.0, std::floor(smaller.pointSizeF() * share * 4) / 4));
        font = &TReportFont::Of(smaller);
        if (least > 0)
            text = font->Cut(text, place.width());
    }
    // The smaller font has a smaller ascent. Moving it down by the difference keeps it on the same
    // baseline.
    recorder.Line(place.translated(0, m_font->Ascent() - font->Ascent()), text, *font, m_item.color, m_item.alignment,
                  m_item.code == "CN" ? TReportLine::Number : TReportLine::Unknown, row.joint);
}

void TItemDrawer::DrawBars(TReportRecorder &recorder) const
{
    // Texts made for a barcode font bring their own start and stop.
    const QString code = m_rows.front().text.trimmed().remove('*');
    const double width = std::min(TextWidth(), m_place.width());
    // The bottom line of the place is left free for the readable code.
    const QRectF bars(m_place.left() + AlignedIndent(m_item.alignment, m_place.width() - width), m_place.top(), width,
                      m_place.height() - m_font->LineHeight());
    try {
        QPicture drawing;
        QPainter painter(&drawing);
        DrawBarcode(painter, {QPointF(), bars.size()}, BarcodeKindOf(code), code);
        // The picture is complete only when its painter has ended. If DrawBarcode throws, nothing
        // is recorded and only the readable line appears.
        painter.end();
        recorder.Drawing(bars, drawing);
    } catch (const std::invalid_argument &) {
        // What no barcode can hold is still there to be read.
    }
    recorder.Line({bars.bottomLeft(), bars.size()}, code, *m_font, m_item.color, Qt::AlignHCenter, TReportLine::Words);
}

// ---- Zones

TZoneDrawer::TZoneDrawer(const TTemplate &printed, TZone zone, double width)
    : m_height(zone == TZone::Page ? 0 : Mm(printed.Zone(zone).height))
    , m_fixedHeight(printed.kind != TTemplateKind::Document && zone != TZone::Page)
{
    for (const TTemplateItem *item : printed.PrintedItems(zone))
        m_items.emplace_back(printed, *item, width);
    // A second order by designed top, kept as indexes, so that Flow can walk downwards while
    // m_items stays in drawing order.
    m_downwards.resize(m_items.size());
    std::iota(m_downwards.begin(), m_downwards.end(), 0);
    std::ranges::stable_sort(m_downwards, {}, [this](size_t index) { return m_items[index].Box().top(); });
}

static bool StandsAbove(const QRectF &upper, const QRectF &lower)
{
    // They must also overlap sideways, so a growing text does not push the column next to it.
    return upper.bottom() <= lower.top() + Tolerance && upper.left() < lower.right() - Tolerance
           && lower.left() < upper.right() - Tolerance;
}

namespace {

// The lower edge of some items, as they were designed and as they have come to stand.
struct TLowerEdge
{
    // Empty until an item is added, so an item with nothing above it is not shifted.
    std::optional<double> designed;
    double actual = 0;

    void Add(const TItemDrawer &item)
    {
        const double bottom = item.Place().top() + item.FlowHeight();
        actual = designed ? std::max(actual, bottom) : bottom;
        designed = std::max(designed.value_or(item.Box().bottom()), item.Box().bottom());
    }
    // Compares the lowest edges, not the single items: with bottoms designed at 40 and 60, the
    // first may grow to 55 without moving anything.
    double Shift() const { return designed ? actual - *designed : 0; }
};

}  // namespace

double TZoneDrawer::Arrange(const TTemplateValues &values)
{
    // All values go in before Flow, which compares the items with each other.
    for (TItemDrawer &item : m_items)
        item.SetValue(values.Of(item.Item()));
    const double height = Flow();
    if (!m_fixedHeight)
        return height;
    // What does not fit a label must not be printed on the next one.
    const auto overflows = [this](const TItemDrawer &item) {
        // An item designed to reach below the zone is no overflow while it stays within its own
        // box.
        return item.Place().bottom() > std::max(m_height, item.Box().bottom()) + Tolerance;
    };
    // Each turn takes one line away and moves the items again, and Shorten answers false when no
    // line is left to give, so the loop ends.
    while (std::ranges::any_of(m_items, overflows) && Shorten())
        Flow();
    return m_height;
}

// Each item keeps its distance from the lowest of those above it, and so does the zone's lower edge.
double TZoneDrawer::Flow()
{
    TLowerEdge all;
    double overflow = 0;
    // From the top down, so that the items above have their final place when they are asked for
    // it. Who stands above whom is judged by the designed boxes, which never change.
    for (auto index = m_downwards.begin(); index != m_downwards.end(); ++index) {
        TItemDrawer &item = m_items[*index];
        TLowerEdge above;
        for (auto other = m_downwards.begin(); other != index; ++other) {
            if (StandsAbove(m_items[*other].Box(), item.Box()))
                above.Add(m_items[*other]);
        }
        item.MoveTop(item.Box().top() + above.Shift());
        all.Add(item);
        // A text that sizes itself moves nothing, but its lines must not run into the next zone.
        if (item.RowCount() > 1)
            overflow = std::max(overflow, item.Place().bottom());
    }
    return std::max(m_height + all.Shift(), overflow);
}

bool TZoneDrawer::Shorten()
{
    const auto flowingRows = [](const TItemDrawer &item) {
        return item.Item().sizing == TTemplateItem::Flowing ? item.RowCount() : 0;
    };
    // Reached only after an item has overflowed, so the list is not empty. Of equally long texts
    // the first gives up its line.
    TItemDrawer &longest = *std::ranges::max_element(m_items, {}, flowingRows);
    if (flowingRows(longest) < 2)
        return false;
    longest.DropRow();
    return true;
}

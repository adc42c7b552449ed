/*
 * Draws a template without report data and tells where its zones and items stand. DesignSheet
 * gives the size of the whole drawing, ZoneRect places a zone on it, and ItemRect places an item
 * within its zone. PaintDesign records zones and items through TSketch into a single page and then
 * paints that page. DesignValue and AsDesigned serve both the painting and the measuring, so that
 * the two agree.
 */
#include "printing/render/designview.h"

#include "platform/paper/barcode.h"
#include "printing/render/itemdrawer.h"
#include "printing/render/ticket.h"

// Between the two sides of a card, and around them.
static constexpr double CardGap = 10;

static QSizeF PaperOf(const TTemplate &shown)
{
    return TemplatePage(shown).PaperSize() / Mm(1);
}

// Cards show both sides, one above the other: sides of 86 x 54 need 106 x 138. A ticket is as tall
// as its margins and zones. Other sheets keep the paper's height unless the zones need more: on
// paper 297 high, 20 of margins and 300 of zones make 320.
QSizeF DesignSheet(const TTemplate &shown)
{
    const QSizeF paper = PaperOf(shown);
    if (shown.kind == TTemplateKind::PvcCards)
        return {paper.width() + 2 * CardGap, 2 * paper.height() + 3 * CardGap};
    double zones = shown.margins.top() + shown.margins.bottom();
    for (const TTemplateZone &zone : shown.zones)
        zones += zone.height;
    return {paper.width(), shown.kind == TTemplateKind::Ticket ? zones : std::max(zones, paper.height())};
}

QRectF ZoneRect(const TTemplate &shown, TZone zone)
{
    const QRectF sheet(QPointF(), DesignSheet(shown));
    if (shown.kind == TTemplateKind::PvcCards) {
        const QRectF front(QPointF(CardGap, CardGap), PaperOf(shown));
        // Title stands for the front and Summary for the back. Other zones get an empty rectangle,
        // which PaintDesign skips.
        return zone == TZone::Title     ? front
               : zone == TZone::Summary ? front.translated(0, front.height() + CardGap)
                                        : QRectF();
    }
    QRectF rect = sheet - shown.margins;
    if (shown.kind == TTemplateKind::Ticket)
        rect.setWidth(TicketColumns(shown) * TicketColumnWidth);
    if (zone == TZone::Page)
        return rect;
    // The footer is measured up from the bottom margin, so it does not depend on the heights of
    // the other zones.
    if (zone == TZone::PageFooter)
        return {rect.left(), rect.bottom() - shown.Zone(zone).height, rect.width(), shown.Zone(zone).height};
    // TZone serves as index into zones, so both must keep the same order, from top to bottom.
    for (size_t above = 0; above < size_t(zone); ++above)
        rect.translate(0, shown.zones[above].height);
    rect.setHeight(shown.Zone(zone).height);
    // Zones from ColumnHeader on show only the first column: a width of 190 with 2 columns and a
    // spacing of 10 leaves 90.
    if (zone >= TZone::ColumnHeader && shown.columns > 1 && shown.kind != TTemplateKind::Ticket)
        rect.setWidth((rect.width() - shown.columnSpacing * (shown.columns - 1)) / shown.columns);
    return rect;
}

static QImage Placeholder(const TTemplateItem &item)
{
    if (item.IsField() && item.fieldId == QrCodeField) {
        // Made on the first call and shared by later ones.
        static const QImage code = QrCodeImage("A:999999990").convertToFormat(QImage::Format_Grayscale8);
        return code;
    }
    // The limits keep a huge box from allocating a huge image. At least one pixel each way is
    // needed, since an image without any is null and cannot be painted on.
    const QSizeF size = item.box.isEmpty() ? QSizeF(20, 20) : item.box.size().boundedTo({300, 300});
    QImage picture((size * Mm(1)).toSize().expandedTo({1, 1}), QImage::Format_RGB32);
    picture.fill(QColor(0xe8ebef));
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QColor(0xb4bcc6));
    painter.drawLine(picture.rect().topLeft(), picture.rect().bottomRight());
    painter.drawLine(picture.rect().bottomLeft(), picture.rect().topRight());
    return picture;
}

// Where "<Detalhe: Quantidade>" has no room, its end says more than its beginning.
static QString NameOf(const TTemplateItem &item)
{
    // Caption and name share the line, so they are measured together. QFont does not accept a size
    // of 0, hence the lower limit of 1.
    const double needed =
        TReportFont::Of(QFont(item.fontName, std::max(1, item.fontSize))).Width(item.text + item.description);
    const qsizetype group = item.description.lastIndexOf(": ");
    if (!item.IsField() || item.sizing == TTemplateItem::Automatic || group < 0 || needed <= Mm(item.box.width()))
        return item.description;
    // The opening bracket is put back before the last part: "<Detalhe: Quantidade>" becomes
    // "<Quantidade>".
    return '<' + item.description.sliced(group + 2);
}

static TItemValue DesignValue(const TTemplateItem &item, TFixedValues &fixed)
{
    TItemValue value = fixed.Of(item);
    if (item.IsPicture() && value.image.isNull())
        value.image = Placeholder(item);
    else if (item.IsText() && value.text.isEmpty())
        value.text = item.fontName == BarcodeFont ? "0123456789" : NameOf(item);
    return value;
}

// A field's name is no measure of its value: on one line it leaves the layout as it was designed.
static TTemplateItem AsDesigned(const TTemplateItem &item)
{
    TTemplateItem shown = item;
    // This goes first, so that a flowing text also meets the condition below. The changes are made
    // to a copy; the template keeps its own settings.
    if (shown.sizing == TTemplateItem::Flowing)
        shown.sizing = TTemplateItem::Fixed;
    if (shown.sizing == TTemplateItem::Fixed && shown.IsText() && shown.code != "T.") {
        shown.code = "CC";
        shown.fieldId = 0;
    }
    if (shown.IsText())
        shown.zone = TZone::Page;
    return shown;
}

namespace {

// Draws into pages of one sheet, and those with the painter.
class TSketch
{
public:
    // The one page is created here because Add appends to the last page. The template is held by
    // reference and must outlive the sketch.
    explicit TSketch(const TTemplate &shown) : m_shown(shown), m_pages(TPageSetup()) { m_pages.Pages().emplace_back(); }

    // Whatever draw records starts at the origin, and its marks are moved to the corner
    // afterwards, so drawing code need not know its place.
    void Add(const QPointF &corner, const std::function<void(TReportRecorder &)> &draw)
    {
        TReportRecorder recorder(m_pages, 0);
        draw(recorder);
        m_pages.Pages().back().Append(recorder.Marks(), Mm(corner.x()), Mm(corner.y()));
    }

    void AddItem(const QPointF &corner, const TTemplateItem &item)
    {
        // Taken from the item as given, since AsDesigned may clear the fieldId by which a
        // placeholder is chosen.
        const TItemValue value = DesignValue(item, m_fixed);
        const TTemplateItem designed = AsDesigned(item);
        if (m_shown.kind == TTemplateKind::Ticket) {
            AddTicketItem(corner, designed, value);
            return;
        }
        TItemDrawer drawer(m_shown, designed, 0);
        drawer.SetValue(value);
        Add(corner, [&drawer](TReportRecorder &recorder) { drawer.Draw(recorder); });
    }

    void Paint(QPainter &painter) const { m_pages.Paint(painter, 0); }

private:
    void AddTicketItem(QPointF corner, TTemplateItem item, TItemValue value)
    {
        if (item.IsText() && item.code != "T.") {
            // On the one row that it has in the design.
            item.text.replace('\n', ' ');
            const qsizetype caption = item.text.size();
            const int width = TicketCells(m_shown, item, int(caption + value.text.size())).width();
            // The value gets what the caption leaves: with a width of 20 and a caption of 7, 13
            // characters of its first line. At least one stays, so the value does not vanish.
            value.text = value.text.section('\n', 0, 0).left(std::max<qsizetype>(1, width - caption));
        }
        // Only the copy changes its mode; columns and cells are still reckoned from m_shown.
        TTemplate cutting = m_shown;
        // A picture that the printer will leave out must still be found.
        if (item.IsPicture())
            cutting.ticketMode = TTicketMode::Epson;
        corner.ry() += TicketCells(m_shown, item, 1).top() * TicketRowHeight;
        for (const TTicketRow &row : TicketItemRows(cutting, item, value)) {
            Add(corner, [&](TReportRecorder &recorder) { DrawTicketRow(recorder, row, TicketColumns(m_shown)); });
            corner.ry() += row.Height();
        }
    }

    const TTemplate &m_shown;
    TReportPages m_pages;
    TFixedValues m_fixed;
};

}  // namespace

static QRectF TicketItemRect(const TTemplate &shown, const TTemplateItem &item, const TItemValue &value)
{
    const QRect cells = TicketCells(shown, item, int(WithCaption(item, value.text).text.size()));
    const double top = cells.top() * TicketRowHeight;
    if (!item.IsPicture())
        return {cells.left() * TicketColumnWidth, top, cells.width() * TicketColumnWidth, TicketRowHeight};
    // A picture wider than the ticket leaves no spare room and starts at the left edge.
    const double spare = std::max(0.0, TicketColumns(shown) * TicketColumnWidth - item.box.width());
    return {QPointF(AlignedIndent(item.alignment, spare), top), item.box.size()};
}

QRectF ItemRect(const TTemplate &shown, const TTemplateItem &item)
{
    const bool ticket = shown.kind == TTemplateKind::Ticket;
    // Outside tickets a box with a size of its own is the answer. Otherwise the item is set up as
    // AddItem does it, and the drawer tells the place it would take.
    if (!ticket && item.sizing != TTemplateItem::Automatic && !item.box.isEmpty())
        return item.box;
    TFixedValues fixed;
    const TItemValue value = DesignValue(item, fixed);
    if (ticket)
        return TicketItemRect(shown, item, value);
    const TTemplateItem designed = AsDesigned(item);
    TItemDrawer drawer(shown, designed, 0);
    drawer.SetValue(value);
    return {drawer.Place().topLeft() / Mm(1), drawer.Place().size() / Mm(1)};
}

void PaintDesign(QPainter &painter, const TTemplate &shown)
{
    TSketch sketch(shown);
    const auto addZone = [&](TZone zone, const QColor &ground, const TTemplateFrame &frame) {
        const QRectF rect = ZoneRect(shown, zone);
        // A zone without height is skipped together with its items.
        if (rect.isEmpty())
            return;
        sketch.Add(rect.topLeft(), [&](TReportRecorder &recorder) {
            const QRectF place(QPointF(), rect.size() * Mm(1));
            // A white ground is left out, because it would cover the items of the Page zone, which
            // are drawn first.
            if (ground != Qt::white)
                recorder.Shape(TReportPages::TMark::Rectangle, place, {}, 0, ground);
            recorder.Frame(place, ReportFrame(frame));
        });
        for (const TTemplateItem *item : shown.PrintedItems(zone))
            sketch.AddItem(rect.topLeft(), *item);
    };
    addZone(TZone::Page, Qt::white, shown.frame);
    for (const TZone zone : BandZones)
        addZone(zone, shown.Zone(zone).color, shown.Zone(zone).frame);
    sketch.Paint(painter);
}

void PaintItem(QPainter &painter, const TTemplate &shown, const TTemplateItem &item)
{
    TSketch sketch(shown);
    // The empty corner puts the zone's origin at the painter's, so the item's box still offsets
    // it.
    sketch.AddItem({}, item);
    sketch.Paint(painter);
}

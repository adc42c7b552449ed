/*
 * Turns a template and the values of its fields into the bands of one report. The constructor
 * builds a sheet, a card or a ticket. Sheets and cards keep a drawer for each zone in m_bands, and
 * the report's callbacks move m_values to the copy and row, then arrange the drawers anew before
 * the bands are drawn. A ticket is composed as a whole in the constructor, and its one band walks
 * through the finished rows. The callbacks hold this object's address, so it must stay where it is
 * while the report is in use.
 */
#include "printing/render/grlcfgdocrep.h"

#include "frame/dialogs/rawprint.h"
#include "printing/render/ticketcommands.h"
#include "printing/settings/printsettings.h"

namespace {

// An item on its band. The zone has found its height already, so the band has no more growing to do.
class TBandItem : public TReportItem
{
public:
    TBandItem(TItemDrawer &drawer, const TTemplateValues &values) : m_drawer(drawer), m_values(values) {}

    bool NeedsPages() const override { return IsPageItem(m_drawer.Item()); }

    double Draw(TReportRecorder &recorder) override
    {
        // The page is known only now, so the value that Arrange gave is replaced. SetValue puts
        // the item back at the top of its box, so the arranged top is kept first and restored
        // after it.
        if (NeedsPages()) {
            const TReport &report = Band()->Report();
            const double arranged = m_drawer.Place().top();
            m_drawer.SetValue(m_values.Of(m_drawer.Item(), report.PageNumber(), report.PageCount()));
            m_drawer.MoveTop(arranged);
        }
        m_drawer.Draw(recorder);
        return height;
    }

private:
    TItemDrawer &m_drawer;
    const TTemplateValues &m_values;
};

class TTicketRowItem : public TReportItem
{
public:
    // Points into the ticket of the current copy and is set before each row, so the tickets must
    // not change once the band exists.
    const TTicketRow *row = nullptr;
    int columns = 0;

    double Draw(TReportRecorder &recorder) override
    {
        DrawTicketRow(recorder, *row, columns);
        return height;
    }
};

}  // namespace

TGrlCfgDocRep::TGrlCfgDocRep(const TTemplate &printed, const TTemplateValueFnc &onValue, const QString &freeText,
                             bool chained)
    : m_template(printed), m_values(m_template, onValue, freeText, chained)
{
    constexpr int MostCopies = 99;
    QRConfDoc.title = printed.description;
    QRConfDoc.page = TemplatePage(printed);
    QRConfDoc.printer = TemplatePrinter(printed);
    // 0 copies become 1, and 250 become 99.
    QRConfDoc.runs = std::clamp(printed.copies, 1, MostCopies);
    if (printed.kind == TTemplateKind::Ticket) {
        // A ticket sets callbacks of its own. Those below work on m_bands, which stays empty for
        // it.
        BuildTicket();
        return;
    }
    printed.kind == TTemplateKind::PvcCards ? BuildCard() : BuildSheet();
    QRConfDoc.beforePrint = [this] {
        // The copy has to be started before the zones that do not repeat are arranged, for they
        // take their values from it.
        QRConfDoc.rowCount = m_values.StartCopy(QRConfDoc.RunIndex());
        Arrange(false);
    };
    QRConfDoc.beforeRow = [this](int row) {
        // The order matters: Arrange reads the current row, and the row's room is reckoned from
        // heights just arranged.
        m_values.GoToRow(row);
        Arrange(true);
        KeepRowWithNext(row);
    };
    QRConfDoc.afterPrint = [this] { m_values.EndCopy(); };
}

void TGrlCfgDocRep::BuildSheet()
{
    AddZone(TZone::Page, TReportBand::Page);
    // Indexed by the zone's number, so the order must follow that of the zones in TZone.
    static constexpr TReportBand::Kind Kinds[] = {TReportBand::PageHeader,   TReportBand::Title,
                                                  TReportBand::ColumnHeader, TReportBand::Detail,
                                                  TReportBand::Summary,      TReportBand::PageFooter};
    for (const TZone zone : BandZones) {
        // A zone without height gets no band, which is why later lookups ask m_bands.contains
        // first.
        if (m_template.Zone(zone).height > 0)
            AddZone(zone, Kinds[int(zone)]);
    }
}

void TGrlCfgDocRep::BuildCard()
{
    for (const TZone side : {TZone::Title, TZone::Summary}) {
        // Each side of the card is a detail band that begins a page of its own.
        if (m_template.Zone(side).height > 0)
            AddZone(side, TReportBand::Detail)->forceNewPage = true;
    }
}

TReportBand *TGrlCfgDocRep::AddZone(TZone zone, TReportBand::Kind kind)
{
    TReportBand *band = QRConfDoc.AddBand(kind);
    if (zone != TZone::Page) {
        const TTemplateZone &look = m_template.Zone(zone);
        band->background = look.color == Qt::white ? QColor() : look.color;
        band->frame = ReportFrame(look.frame);
    }
    if (zone == TZone::Detail)
        band->beforePrint = [this](bool &) { m_values.PlaceRow(QRConfDoc.PageNumber()); };
    // The band's items keep references to the drawers. They are taken only once the drawer is in
    // the map, whose entries do not move, and the drawer's list must not grow afterwards.
    TBand &added = m_bands.emplace(zone, TBand{band, TZoneDrawer(m_template, zone, band->Width())}).first->second;
    for (TItemDrawer &drawer : added.drawer.Items())
        band->Insert(std::make_unique<TBandItem>(drawer, m_values));
    return band;
}

void TGrlCfgDocRep::Arrange(bool repeated)
{
    const double sheet = QRConfDoc.page.PaperSize().height();
    for (auto &[zone, arranged] : m_bands) {
        if (m_values.IsRepeated(zone) != repeated)
            continue;
        const double height = arranged.drawer.Arrange(m_values);
        // The page zone and the sides of a card cover the whole sheet, but their drawers are still
        // arranged for the values and places.
        const bool wholeSheet = zone == TZone::Page || m_template.kind == TTemplateKind::PvcCards;
        arranged.band->height = wholeSheet ? sheet : height;
    }
}

void TGrlCfgDocRep::KeepRowWithNext(int row)
{
    if (m_template.kind != TTemplateKind::Document || !m_bands.contains(TZone::Detail))
        return;
    // A heading in the last row has nothing below it to head and is treated like any other row.
    const bool heads = row + 1 < QRConfDoc.rowCount && m_values.IsHeadingRow();
    m_bands.at(TZone::Detail).band->keepWith = heads ? HeightOfHeaded(row) : HeightAfter(row);
}

// Totals alone on a page would stand under column heads without a line.
double TGrlCfgDocRep::HeightAfter(int row) const
{
    const bool isLast = row + 1 == QRConfDoc.rowCount;
    return isLast && m_bands.contains(TZone::Summary) ? m_bands.at(TZone::Summary).band->height : 0;
}

// Up to the first row with numbers. Many rows of words are a remark, which heads nothing.
double TGrlCfgDocRep::HeightOfHeaded(int row)
{
    // With row 4 a heading, and 5 and 6 as well, the loop measures 5, 6 and 7 and then stops,
    // whatever 7 holds.
    constexpr int MostHeadings = 3;
    const auto goTo = [this](int each) {
        m_values.GoToRow(each);
        Arrange(true);
    };
    double height = 0;
    int next = row;
    do {
        goTo(++next);
        height += m_bands.at(TZone::Detail).band->height;
    } while (m_values.IsHeadingRow() && next + 1 < QRConfDoc.rowCount && next < row + MostHeadings);
    // Measuring used the same values and drawers that print, so both must return to the row that
    // is about to be drawn.
    goTo(row);
    return height + HeightAfter(next);
}

// The roll is as long as the longest copy, as far as a PDF file can have it.
static QPageSize RollFor(const QList<TTicket> &tickets, const TPageSetup &page)
{
    constexpr double Shortest = 80, Longest = 3000;
    double length = Shortest;
    for (const TTicket &ticket : tickets) {
        double sum = page.margins.top() + page.margins.bottom() + 1;
        for (const TTicketRow &row : ticket.rows)
            sum += row.Height();
        // The length so far is the lower bound, so it never shrinks: copies of 60, 120 and 95 mm
        // give 120, and one of 60 alone gives 80.
        length = std::clamp(sum, length, Longest);
    }
    const double width = page.paper.size(QPageSize::Millimeter).width();
    return QPageSize(QSizeF(width, length), QPageSize::Millimeter, {}, QPageSize::ExactMatch);
}

void TGrlCfgDocRep::BuildTicket()
{
    // Every copy is composed before the band is made, as the length of the roll depends on all of
    // them.
    for (int copy = 0; copy < QRConfDoc.runs; ++copy)
        m_tickets << ComposeTicket(m_template, m_values, copy);
    QRConfDoc.page.paper = RollFor(m_tickets, QRConfDoc.page);

    TReportBand *band = QRConfDoc.AddBand(TReportBand::Detail);
    auto *item = band->Add<TTicketRowItem>();
    item->columns = TicketColumns(m_template);
    QRConfDoc.beforePrint = [this] { QRConfDoc.rowCount = int(m_tickets.at(QRConfDoc.RunIndex()).rows.size()); };
    QRConfDoc.beforeRow = [this, band, item](int row) {
        item->row = &m_tickets.at(QRConfDoc.RunIndex()).rows.at(row);
        band->height = Mm(item->row->Height());
    };

    // The printer of the template comes first, then the one in the settings. If both are empty,
    // the default printer is looked up when the job is sent.
    if (QRConfDoc.printer.name.isEmpty())
        QRConfDoc.printer.name = PrintSettings().ticketPrinter;
    // The bytes hold all composed copies and are repeated for the printer's own count: two runs
    // and three copies send both tickets three times. The printer is read here, at output, so a
    // later choice counts.
    QRConfDoc.printRaw = [this](const TPrintJob &job) {
        const QString &chosen = QRConfDoc.printer.name;
        const QString failure = PrintRaw(chosen.isEmpty() ? DefaultPrinterName() : chosen,
                                         TicketBytes().repeated(QRConfDoc.printer.copies), job);
        if (!failure.isEmpty())
            throw EOutputError(failure);
    };
}

QByteArray TGrlCfgDocRep::TicketBytes() const
{
    return TicketCommands(m_template, m_tickets);
}

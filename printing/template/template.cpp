/*
 * Answers what a template prints and turns its stored choices into a page and a printer setup. The
 * queries look at active items only. Paper and bin are stored as indexes into the two tables
 * below, which also supply the names offered to the user, so names and meaning stay in step. Cards
 * and tickets leave the page setup early, because their size does not come from the paper table.
 */
#include "printing/template/template.h"

bool TTemplate::ShowsField(int fieldId) const
{
    // The code is checked too, so a field number left on an item that is not a field does not
    // count.
    return std::ranges::any_of(items, [fieldId](const TTemplateItem &item) {
        return item.active && item.IsField() && item.fieldId == fieldId;
    });
}

bool TTemplate::Shows(const QString &code) const
{
    return std::ranges::any_of(items, [&code](const TTemplateItem &item) { return item.active && item.code == code; });
}

QList<const TTemplateItem *> TTemplate::PrintedItems(TZone zone) const
{
    QList<const TTemplateItem *> printed;
    for (const TTemplateItem &item : items) {
        if (item.active && item.zone == zone)
            printed << &item;
    }
    // Stable, so items with the same order keep their sequence in the template. The pointers lead
    // into items: the result holds only while the template lives and that list is not changed.
    std::stable_sort(printed.begin(), printed.end(), [](auto *a, auto *b) { return a->order < b->order; });
    return printed;
}

namespace {

struct TPaper
{
    const char *name;
    QPageSize::PageSizeId size;
};

// Templates store the index.
constexpr TPaper Papers[] = {
    {"Pré-Definido", QPageSize::A4},
    {"Letter", QPageSize::Letter},
    {"Letter Pequeno", QPageSize::LetterSmall},
    {"Tabloide", QPageSize::Tabloid},
    {"Ledger", QPageSize::Ledger},
    {"Legal", QPageSize::Legal},
    {"Statement", QPageSize::Statement},
    {"Executive", QPageSize::ExecutiveStandard},
    {"A3", QPageSize::A3},
    {"A4", QPageSize::A4},
    {"A4 Pequeno", QPageSize::A4Small},
    {"A5", QPageSize::A5},
    {"B4", QPageSize::B4},
    {"B5", QPageSize::B5},
    {"Fólio", QPageSize::FanFoldGermanLegal},
    {"Quarto", QPageSize::Quarto},
    {"10 x 14 pol.", QPageSize::Imperial10x14},
    {"11 x 17 pol.", QPageSize::Tabloid},
    {"Nota", QPageSize::Note},
    {"Envelope 9", QPageSize::Envelope9},
    {"Envelope 10", QPageSize::Envelope10},
    {"Envelope 11", QPageSize::Envelope11},
    {"Envelope 12", QPageSize::Envelope12},
    {"Envelope 14", QPageSize::Envelope14},
    {"Envelope DL", QPageSize::EnvelopeDL},
    {"Envelope C5", QPageSize::EnvelopeC5},
    {"A6", QPageSize::A6},
};
// Guards the stored indexes: OwnPaper must come right after the last entry, and A4 must stay at
// its place. Other entries that swap places would go unnoticed and change the paper of existing
// templates.
static_assert(std::size(Papers) == TTemplate::OwnPaper && Papers[TTemplate::A4].size == QPageSize::A4);

struct TBin
{
    const char *name;
    const char *tray;  // the standard's word for it
};

// The index is stored here as well, so entries must keep their places. Two names may share a tray:
// 3 and 9 both ask for "manual".
constexpr TBin Bins[] = {
    {"Auto", ""},
    {"Cassete", "main"},
    {"Envelope", "envelope"},
    {"Envel. Manual", "manual"},
    {"Primeiro", "tray-1"},
    {"Grande Capacid.", "large-capacity"},
    {"Formato Grande", "alternate"},
    {"Ultimo", "rear"},
    {"Inferior", "bottom"},
    {"Manual", "manual"},
    {"Intermédio", "middle"},
    {"Formato Pequeno", "photo"},
    {"Trator", "main-roll"},
    {"Superior", "top"},
};

}  // namespace

QStringList TemplatePapers()
{
    QStringList names;
    for (const TPaper &paper : Papers)
        names << paper.name;
    return names;
}

QStringList TemplateBins()
{
    QStringList names;
    for (const TBin &bin : Bins)
        names << bin.name;
    return names;
}

TReportFrame ReportFrame(const TTemplateFrame &frame)
{
    return {.top = frame.sides.testFlag(Qt::TopEdge),
            .bottom = frame.sides.testFlag(Qt::BottomEdge),
            .left = frame.sides.testFlag(Qt::LeftEdge),
            .right = frame.sides.testFlag(Qt::RightEdge),
            .color = frame.color,
            .width = double(frame.width)};
}

static QPageSize OwnSize(double width, double height)
{
    // ExactMatch keeps Qt from replacing the measures with a standard size that is merely close.
    return QPageSize(QSizeF(width, height), QPageSize::Millimeter, {}, QPageSize::ExactMatch);
}

TPageSetup TemplatePage(const TTemplate &printed)
{
    TPageSetup page;
    if (printed.kind == TTemplateKind::PvcCards) {
        // Given upright and turned by the orientation, so the card is 85.6 mm wide and 54 mm high,
        // without margins.
        page.paper = OwnSize(54, 85.6);
        page.orientation = QPageLayout::Landscape;
        page.margins = {};
        return page;
    }
    page.margins = printed.margins;
    // A ticket takes only its margins from the template; columns, frame and the header and footer
    // choices keep the defaults of TPageSetup.
    if (printed.kind == TTemplateKind::Ticket) {
        page.paper = OwnSize(80, 297);
        return page;
    }
    // OwnPaper, or an index outside the table, leaves the paper that TPageSetup starts with.
    if (printed.paper >= 0 && printed.paper < TTemplate::OwnPaper)
        page.paper = QPageSize(Papers[printed.paper].size);
    page.orientation = printed.landscape ? QPageLayout::Landscape : QPageLayout::Portrait;
    // A stored count of 0 or less still gives one column.
    page.columns = std::max(1, printed.columns);
    page.columnSpacing = printed.columnSpacing;
    page.frame = ReportFrame(printed.frame);
    page.headerOnFirstPage = printed.headerOnFirstPage;
    page.footerOnMiddlePages = printed.footerOnMiddlePages;
    page.footerOnLastPage = printed.footerOnLastPage;
    return page;
}

TPrinterSettings TemplatePrinter(const TTemplate &printed)
{
    TPrinterSettings settings{.name = printed.printer};
    // Index 0 is the automatic bin and names no tray, and an index outside the table is treated
    // alike. Index 4 gives "tray-1". Tickets ignore the bin altogether.
    if (printed.kind == TTemplateKind::Ticket || printed.outputBin <= 0 || printed.outputBin >= std::ssize(Bins))
        return settings;
    settings.tray = Bins[printed.outputBin].tray;
    return settings;
}

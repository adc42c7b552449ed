/*
 * Prints a card as a report in the shared preview window. PreviewCard flattens the sections into a
 * list of lines, one report row each, and the report's callback fills the detail band anew for
 * every row, either as a section head or as values side by side. The preview's settings are put
 * back when the function ends.
 */
#include "masterdata/cards/cardprint.h"

#include "frame/company/company.h"
#include "printing/preview/grlimpres.h"

#include <QScopeGuard>

namespace {

constexpr double CaptionHeight = 14;
constexpr double LineHeight = 36;
constexpr double TitleHeight = 34;
constexpr double PictureHeight = 100;
constexpr double RuleHeight = 6;
constexpr double Gap = 12;

// A line of values, or without any the head of a section.
struct TPrintedLine
{
    QString title;
    QList<TPrintedValue> values;
};

TReportText *AddText(TReportBand &band, const QString &text, double left, double top, double width)
{
    auto *item = band.Add<TReportText>();
    item->text = text;
    item->left = left;
    item->top = top;
    item->width = width;
    return item;
}

void PlaceTitle(TReportBand &band, const QString &title)
{
    // Without a title the band is 12 high and holds just the rule at 6; with one it is 34 high and
    // the rule lies at 28, below the text.
    band.height = title.isEmpty() ? 2 * RuleHeight : TitleHeight;
    auto *rule = band.Add<TReportShape>();
    rule->kind = TReportShape::HorizontalLine;
    rule->color = Qt::gray;
    rule->top = band.height - RuleHeight;
    rule->width = band.Width();
    rule->height = 1;
    if (!title.isEmpty())
        AddText(band, title, 0, 10, band.Width())->font = QFont("Arial", 10, QFont::Bold);
}

void AddPicture(TReportBand &band, const QImage &picture, double left, double width)
{
    auto *item = band.Add<TReportImage>();
    item->image = picture;
    item->stretch = item->proportional = true;
    item->left = left;
    item->width = width;
    item->height = PictureHeight;
    band.height = PictureHeight + RuleHeight;
}

void PlaceValues(TReportBand &band, const QList<TPrintedValue> &values)
{
    const bool captioned =
        std::ranges::any_of(values, [](const TPrintedValue &value) { return !value.caption.isEmpty(); });
    // A line in which no value has a caption gives up the caption's space: 22 high instead of 36.
    band.height = captioned ? LineHeight : LineHeight - CaptionHeight;
    int shares = 0;
    for (const TPrintedValue &value : values)
        shares += value.share;
    double left = 0;
    for (const TPrintedValue &value : values) {
        // Shares are relative to their sum: with a band 700 wide, shares of 1, 2 and 4 get 100,
        // 200 and 400. Gap is taken off each text, which keeps neighbours apart.
        const double width = band.Width() * value.share / shares;
        TReportText *caption = AddText(band, value.caption, left, 0, width - Gap);
        caption->font = QFont("Arial", 8);
        caption->color = QColor(0x555555);
        caption->height = CaptionHeight;
        TReportText *text = AddText(band, value.text, left, value.caption.isEmpty() ? 0 : CaptionHeight, width - Gap);
        text->stretch = true;
        text->alignment = value.alignment;
        if (!value.picture.isNull())
            AddPicture(band, value.picture, left, width - Gap);
        left += width;
    }
}

}  // namespace

bool PreviewCard(const QString &title, const QList<TPrintedSection> &sections)
{
    QList<TPrintedLine> lines;
    for (const TPrintedSection &section : sections) {
        // An empty list of values marks the head of a section, so a line of a section must hold at
        // least one value. A section without a title still gets its head, which prints as a rule.
        lines << TPrintedLine{section.title, {}};
        for (const QList<TPrintedValue> &values : section.lines)
            lines << TPrintedLine{{}, values};
    }

    GrlImpres->InitRep();
    const QPageLayout::Orientation usual = GrlImpres->GrlPrinterSet(QPageLayout::Portrait);
    // The report object is shared, so the orientation found before is restored on every way out,
    // exceptions included. The guard is declared after lines and therefore runs while lines, which
    // the callback refers to, still exists.
    const auto ready = qScopeGuard([usual] {
        GrlImpres->InitRep();
        GrlImpres->GrlPrinterSet(usual);
    });
    TReport &report = *GrlImpres->QuickRepEdicao;
    GrlImpres->qrTitulo->text = report.title = title;
    GrlImpres->qr2Titulo->text = Company().name;
    GrlImpres->bCabCol->enabled = false;
    report.rowCount = int(lines.size());
    report.beforeRow = [&lines](int row) {
        TReportBand &band = *GrlImpres->bDetalhe;
        // The same band serves all rows, so the items of the previous row must go first.
        band.Clear();
        if (lines[row].values.isEmpty())
            PlaceTitle(band, lines[row].title);
        else
            PlaceValues(band, lines[row].values);
    };
    return !GrlImpres->SetQuickRep(report).isEmpty();
}

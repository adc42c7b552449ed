/*
 * Prints names and addresses on sheets of labels with two columns. LayOutAddressLabels turns the
 * starting row and column into a count of places to skip and leaves the paging to LayOutLabels,
 * which calls DrawAddressLabel for each label.
 */
#include "reports/labels/addresslabels.h"

#include "platform/paper/report.h"
#include "printing/fields/postalline.h"

std::span<const TLabelSheet, 3> AddressSheets()
{
    static const TLabelSheet sheets[] = {
        {"100 x 34 x 16", 8, 12.5, 34.5, {{2.5, 94}, {105, 94}}},
        {"105 x 37 x 16", 8, 0, 37.5, {{0, 97}, {105, 97}}},
        {"105 x 57 x 10", 5, 12.5, 57.5, {{0, 97}, {105, 97}}},
    };
    return sheets;
}

// Letters shrink to the width of their label; a long street takes a second line before nobody can read them.
static QStringList StreetLines(const QString &street, double width)
{
    constexpr int LeastReadable = 9;
    // Wrapping is measured at 9 points. A street that fits at that size stays whole; otherwise the
    // first wrapped line stands alone and the rest is joined into a second.
    const QStringList lines = TReportFont::Of(QFont("Arial", LeastReadable)).Wrap(street.simplified(), Mm(width));
    return lines.size() < 2 ? lines : QStringList{lines.first(), lines.mid(1).join(' ')};
}

static void DrawAddressLabel(TReportBand &sheet, const QRectF &place, const TAddressLabel &label)
{
    constexpr double LineHeight = 5.6;
    // Five lines of 5.6 mm take 28 mm, within the smallest pitch of 34.5.
    constexpr int MostLines = 5;
    QStringList lines = PostalLine(label.postalCode, label.town).split('\n') << label.country.toUpper();
    lines.removeAll(QString());
    const QStringList street = StreetLines(label.street, place.width());
    // A name, two street lines and three more would make 6, so the street goes back to one line
    // and shrinks instead.
    lines = (1 + street.size() + lines.size() > MostLines ? QStringList{label.street} : street) + lines;
    lines.removeAll(QString());
    lines.prepend(label.name);
    for (qsizetype i = 0; i < lines.size(); ++i)
        AddFittedText(sheet, {place.left(), place.top() + double(i) * LineHeight, place.width(), LineHeight},
                      lines[i].simplified(), i == 0);
}

void LayOutAddressLabels(TReport &report, const TLabelSheet &sheet, int row, int column,
                         const QList<TAddressLabel> &labels)
{
    report.title = "Etiquetas de clientes";
    // On two columns, row 2 and column 2 give (2 - 1) * 2 + 2 - 1 = 3 places skipped.
    LayOutLabels(
        report, sheet, (row - 1) * int(sheet.columns.size()) + column - 1, int(labels.size()),
        [labels](TReportBand &band, const QRectF &place, int label) { DrawAddressLabel(band, place, labels[label]); });
}

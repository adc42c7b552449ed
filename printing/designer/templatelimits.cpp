/*
 * Answers whether a template keeps within TemplateLimits, without saying which limit was passed.
 * The public IsWithinLimits checks the page and its zones, then hands the items to the static
 * overload, which also looks into their pictures. Measures become double so that one range check
 * serves whole numbers and lengths alike.
 */
#include "printing/designer/templatelimits.h"

#include "platform/text/foreign.h"

#include <QBuffer>
#include <QImageReader>

using namespace TemplateLimits;

// Zero and the limit itself are allowed. NaN fails both comparisons and is refused.
static bool Within(std::initializer_list<double> values, double most)
{
    return std::ranges::all_of(values, [most](double value) { return value >= 0 && value <= most; });
}

// By what its first bytes say: a few of them can describe more pixels than memory holds.
static bool IsModestPicture(QByteArray picture)
{
    if (picture.isEmpty())
        return true;
    QBuffer buffer(&picture);
    QImageReader reader(&buffer);
    // Taken from the header, without decoding the pixels. A size that cannot be told is -1 by -1,
    // which Within refuses.
    const QSize size = reader.size();
    return QByteArrayList{"png", "jpeg", "bmp", "gif"}.contains(reader.format())
           && Within({double(size.width()), double(size.height())}, PictureSide);
}

static bool IsWithinLimits(const TTemplateItem &item)
{
    static const QRegularExpression code("^([TIF]\\.|[CDE][0-9A-Z])$");
    const QRectF &box = item.box;
    // The box may start left of or above the origin, so -20 passes like 20; a negative width or
    // height is refused.
    return item.code.contains(code) && Within({std::abs(box.x()), std::abs(box.y()), box.width(), box.height()}, Length)
           && item.description.size() <= ItemDescription && item.text.size() <= ItemText
           && IsCheapToShow(item.description) && IsCheapToShow(item.text)
           && Within({double(item.characters)}, Characters) && Within({double(item.fontSize)}, FontSize)
           && Within({double(item.lineWidth)}, LineWidth) && IsModestPicture(item.picture);
}

bool IsWithinLimits(const TTemplate &checked)
{
    const auto zoneFits = [](const TTemplateZone &zone) {
        return Within({zone.height}, Length) && Within({double(zone.frame.width)}, LineWidth);
    };
    const QMarginsF &margins = checked.margins;
    // The number of items is compared before the items are walked, so an overlong list ends the
    // check there.
    return Within({margins.left(), margins.top(), margins.right(), margins.bottom(), checked.columnSpacing}, Length)
           && Within({double(checked.copies)}, Copies) && Within({double(checked.columns)}, Columns)
           && Within({double(checked.frame.width)}, LineWidth) && std::ranges::all_of(checked.zones, zoneFits)
           && checked.items.size() <= Items
           && std::ranges::all_of(checked.items, [](const TTemplateItem &item) { return IsWithinLimits(item); });
}

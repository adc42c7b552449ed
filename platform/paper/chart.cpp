/*
 * Draws a bar, line or pie chart into a rectangle of a painter. DrawChart takes the title off the
 * top and, for bars and pies, its own legend off the bottom; DrawPlot then has Qt Charts render
 * the rest from a graphics scene that lives only for that call. Legend and plot are tied by the
 * position in the first series: both work out number and colour from it, so a change to one has to
 * be made in the other too.
 */
#include "platform/paper/chart.h"

#include "platform/forms/theme.h"
#include "platform/text/mask.h"

#include <QGraphicsScene>
#include <QtCharts>

#include <numeric>

namespace {

// Dark and light in turn, also where they begin again, so that neighbours can be told on a black-and-white print.
constexpr QRgb Colours[] = {0xFF0F766E, 0xFFF59E0B, 0xFF1E3A5F, 0xFF7DD3C8, 0xFFB4534B, 0xFFC4CAD3,
                            0xFF6D5BA6, 0xFFD9C27A, 0xFF2F7FC1, 0xFFF2A7B8, 0xFF4D7C0F, 0xFFCBB8F0};
constexpr QRgb Ink = 0xFF1C2529;
constexpr int LetterSize = 12;
constexpr double Gap = 8;
constexpr double LegendRow = 18;
constexpr double NarrowestLegendColumn = 320;
constexpr double WidestLegendColumn = 560;
constexpr double LegendShare = 0.5;
// A thinner slice has no room for its number.
constexpr double ThinnestNumberedSlice = 0.024;
constexpr double BarShare = 0.35;
constexpr double AxisLabelRoom = 95;

QColor Colour(qsizetype index)
{
    // Starts again after the twelfth: index 12 gets the first colour.
    return QColor::fromRgb(Colours[size_t(index) % std::size(Colours)]);
}

QFont Letters(int size = LetterSize, QFont::Weight weight = QFont::Normal)
{
    QFont font("Arial");
    // Pixel sizes follow the painter's units, where point sizes would change with the device's
    // resolution.
    font.setPixelSize(size);
    font.setWeight(weight);
    return font;
}

QList<double> FirstValues(const TChart &chart)
{
    return chart.series.isEmpty() ? QList<double>() : chart.series.first().values;
}

double SumAboveZero(const QList<double> &values)
{
    return std::accumulate(values.begin(), values.end(), 0.0,
                           [](double sum, double value) { return sum + std::max(0.0, value); });
}

// Of the slices, one after the other; invalid for a value that has none. The last slice touches the first.
QList<QColor> SliceColours(const QList<double> &values)
{
    const qsizetype count = std::ranges::count_if(values, [](double value) { return value > 0; });
    QList<QColor> colours;
    qsizetype slice = 0;
    for (const double value : values) {
        // Colours are counted by slices, not by values. With 13 slices the last would get colour
        // 12, the same as colour 0 beside it, so it moves on to colour 13, the second of the
        // palette.
        const bool closesRing = slice > 0 && slice + 1 == count && Colour(slice) == Colour(0);
        colours << (value > 0 ? Colour(slice++ + closesRing) : QColor());
    }
    return colours;
}

// ---- The legend of bars and slices. Qt's own hides what does not fit into one row or column.

struct TLegendEntry
{
    QString name;
    QString value;
    QString share;
    QColor colour;  // invalid: it has no slice
};

QList<TLegendEntry> LegendEntries(const TChart &chart)
{
    const QList<double> values = FirstValues(chart);
    const double whole = SumAboveZero(values);
    const bool pie = chart.kind == TChart::Pie;
    const QList<QColor> slices = SliceColours(values);
    QList<TLegendEntry> entries;
    for (qsizetype i = 0; i < values.size(); ++i) {
        // A value of 25 in a whole of 200 has a share of 12.5. The whole is above zero here
        // because this value is part of it.
        const QString share = pie && values[i] > 0 ? FormatMask("0.0", values[i] * 100 / whole) + " %" : QString();
        entries << TLegendEntry{chart.labels.value(i), FormatMask(chart.mask, values[i]), share,
                                pie ? slices[i] : Colour(i)};
    }
    return entries;
}

// Draws it at the bottom of the area and answers its height.
double DrawLegend(QPainter &painter, const QRectF &area, const QList<TLegendEntry> &entries)
{
    // Needs at least one entry, as the room is divided by the number of rows; DrawChart sees to
    // that.
    const int count = int(entries.size());
    const double room = area.height() * LegendShare;
    const int mostColumns = std::max(1, int(area.width() / NarrowestLegendColumn));
    // With 30 entries in an area of 700 by 400, room is 200 and 30 * 18 / 160 asks for 4 columns,
    // but only 2 of at least 320 fit. That makes 15 rows, squeezed from 18 to 13.3 high. The
    // factor 0.8 asks for another column before the rows have to shrink.
    const int columns = std::clamp(int(std::ceil(count * LegendRow / (room * 0.8))), 1, mostColumns);
    const int rows = (count + columns - 1) / columns;
    const double rowHeight = std::min(LegendRow, room / rows);
    const double columnWidth = std::min(WidestLegendColumn, area.width() / columns);
    const QPointF corner(area.center().x() - columnWidth * columns / 2, area.bottom() - rows * rowHeight);

    painter.setFont(Letters(std::clamp(int(rowHeight) - 3, 1, LetterSize - (columns > 2))));
    const QFontMetricsF metrics(painter.font());
    const double numberWidth = metrics.horizontalAdvance(QString::number(count)) + Gap;
    double valueWidth = 0;
    double shareWidth = 0;
    for (const TLegendEntry &entry : entries) {
        valueWidth = std::max(valueWidth, metrics.horizontalAdvance(entry.value) + Gap);
        shareWidth = std::max(shareWidth, metrics.horizontalAdvance(entry.share) + Gap);
    }
    for (int i = 0; i < count; ++i) {
        const TLegendEntry &entry = entries[i];
        // Entries run down one column before the next begins: with 15 rows, i = 15 opens the
        // second.
        const int column = i / rows;
        const QRectF row(corner + QPointF(column * columnWidth, i % rows * rowHeight),
                         QSizeF(columnWidth - 2 * Gap, rowHeight));
        const QRectF number(row.left(), row.top() + 1, numberWidth, rowHeight - 2);
        if (entry.colour.isValid())
            painter.fillRect(number, entry.colour);
        painter.setPen(entry.colour.isValid() ? ReadableOn(entry.colour) : QColor(Ink));
        painter.drawText(number, Qt::AlignCenter, QString::number(i + 1));
        painter.setPen(Ink);
        // The name gets what number, value and share leave over, and is cut with an ellipsis when
        // that is too little.
        const QRectF name = row.adjusted(numberWidth + Gap / 2, 0, -valueWidth - shareWidth, 0);
        painter.drawText(name, Qt::AlignVCenter, metrics.elidedText(entry.name, Qt::ElideRight, name.width()));
        painter.drawText(row.adjusted(0, 0, -shareWidth, 0), Qt::AlignVCenter | Qt::AlignRight, entry.value);
        painter.drawText(row, Qt::AlignVCenter | Qt::AlignRight, entry.share);
    }
    return rows * rowHeight;
}

// ---- The plot

void AddPie(QChart &view, const QList<double> &values)
{
    auto *pie = new QPieSeries;
    pie->setPieSize(0.98);
    const double whole = SumAboveZero(values);
    const QList<QColor> colours = SliceColours(values);
    for (qsizetype i = 0; i < values.size(); ++i) {
        if (values[i] <= 0)
            continue;
        // Numbered by the place in the series, as in the legend, so a value without a slice leaves
        // a gap in the numbers.
        QPieSlice *slice = pie->append(QString::number(i + 1), values[i]);
        slice->setColor(colours[i]);
        // A slice that is the whole has both its edges on one line, and a white border would draw
        // a cut there. The comparison is exact, since only zeros were added to the value.
        slice->setBorderColor(values[i] == whole ? colours[i] : QColor(Qt::white));
        slice->setLabelFont(Letters());
        slice->setLabelColor(ReadableOn(colours[i]));
        slice->setLabelPosition(QPieSlice::LabelInsideHorizontal);
        slice->setLabelVisible(values[i] / whole >= ThinnestNumberedSlice);
    }
    // The numbers stand halfway through a slice; in a ring that is where it is wide enough for them.
    pie->setHoleSize(pie->count() > int(std::size(Colours)) ? 0.5 : 0);
    view.addSeries(pie);
}

QCategoryAxis *NewAxis(double from, double to)
{
    auto *axis = new QCategoryAxis;
    axis->setRange(from, to);
    // A category reaches from the end of the one before to its own value, where its label stands.
    // Starting below the range lets the first label stand at the range's very beginning.
    axis->setStartValue(from - 1);
    axis->setLabelsPosition(QCategoryAxis::AxisLabelsPositionOnValue);
    return axis;
}

// Round steps, in the chart's own mask, and always the zero.
QAbstractAxis *ValueAxis(const QList<double> &values, const QString &mask)
{
    const double lowest = std::min(0.0, std::ranges::min(values));
    const double highest = std::max(0.0, std::ranges::max(values));
    // At least 1, so that steps are whole numbers and log10 gets no zero when all values are zero.
    const double rough = std::max(1.0, (highest - lowest) / 6);
    const double power = std::pow(10, std::floor(std::log10(rough)));
    // For values from -30 to 1000, rough is 171.7 and power 100, so the step is 200 and the axis
    // runs from -200 to 1000. As lowest is never above zero nor highest below it, one of the marks
    // is zero.
    const double step = power * (rough <= power ? 1 : rough <= 2 * power ? 2 : rough <= 5 * power ? 5 : 10);
    const int first = int(std::floor(lowest / step));
    // Keeps the axis at least one step long: values that are all zero give an axis from 0 to 1.
    const int last = std::max(first + 1, int(std::ceil(highest / step)));
    QCategoryAxis *axis = NewAxis(first * step, last * step);
    for (int i = first; i <= last; ++i)
        axis->append(FormatMask(mask, i * step), i * step);
    return axis;
}

void AddAxes(QChart &view, QAbstractAxis *across, QAbstractAxis *upwards)
{
    across->setGridLineVisible(false);
    view.addAxis(across, Qt::AlignBottom);
    view.addAxis(upwards, Qt::AlignLeft);
    // The chart has to hold the axes and the series before they can be attached, so this comes
    // after addSeries. A series without the axes would be drawn on a scale of its own.
    for (QAbstractAxis *axis : {across, upwards}) {
        axis->setLabelsFont(Letters());
        axis->setTruncateLabels(false);
        for (QAbstractSeries *series : view.series())
            series->attachAxis(axis);
    }
}

void AddBars(QChart &view, const QList<double> &values, const QString &mask)
{
    // A set has one colour, so each bar is a set that is zero in all other places.
    auto *bars = new QStackedBarSeries;
    bars->setBarWidth(BarShare);
    auto *numbers = new QBarCategoryAxis;
    for (qsizetype i = 0; i < values.size(); ++i) {
        // For the values 5, 7 and 9 the second set is 0, 7, 0; stacked, each place shows its one
        // value at the full width of the bar.
        QList<double> alone(values.size(), 0);
        alone[i] = values[i];
        auto *set = new QBarSet({});
        set->append(alone);
        set->setColor(Colour(i));
        set->setPen(QPen(Qt::transparent));
        bars->append(set);
        numbers->append(QString::number(i + 1));
    }
    view.addSeries(bars);
    AddAxes(view, numbers, ValueAxis(values, mask));
}

// Names as many places between the first and the last as there is room for.
QAbstractAxis *PlacesAxis(const TChart &chart, qint64 first, qint64 last, double width)
{
    // At least half a place, so that a single place still makes a range.
    const double margin = std::max(0.5, double(last - first) / 20);
    QCategoryAxis *axis = NewAxis(double(first) - margin, double(last) + margin);
    // For 365 days on a width of 700, 364 * 95 / 510 is 67.8, so the step is 68 and six days are
    // named, the last of them 340 days after the first. The divisor stays above zero on a narrow
    // chart.
    const qint64 step = 1 + qint64(double(last - first) * AxisLabelRoom / std::max(1.0, width - 2 * AxisLabelRoom));
    for (qint64 place = first; place <= last; place += step) {
        axis->append(
            chart.days.isEmpty() ? chart.labels.value(place) : QDate::fromJulianDay(place).toString("dd-MM-yyyy"),
            double(place));
    }
    return axis;
}

void AddLines(QChart &view, const TChart &chart, double width)
{
    QList<double> heights;
    QList<qint64> places;
    for (qsizetype i = 0; i < chart.series.size(); ++i) {
        const TChartSeries &series = chart.series[i];
        // The map sorts the places and adds up repeated days: 10 on the 5th, 4 on the 3rd and 2 on
        // the 5th become 4 on the 3rd and 12 on the 5th. Julian days keep the true distance
        // between dates.
        std::map<qint64, double> points;
        for (qsizetype n = 0; n < series.values.size(); ++n)
            points[chart.days.isEmpty() ? n : chart.days.value(n).toJulianDay()] += series.values[n];
        auto *line = new QLineSeries;
        line->setName(series.name);
        line->setPen(
            QPen(series.colour.isValid() ? series.colour : Colour(i), 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        for (const auto &[place, value] : points) {
            line->append(double(place), value);
            places << place;
            heights << value;
        }
        // One point alone would not be seen.
        if (points.size() == 1) {
            // Makes a flat dash from 0.1 before the point to 0.1 after it.
            line->append(line->at(0) + QPointF(0.1, 0));
            line->insert(0, line->at(0) - QPointF(0.1, 0));
        }
        view.addSeries(line);
    }
    // DrawChart comes here only when the first series has values, so neither list is empty, as the
    // minimum and maximum need.
    AddAxes(view, PlacesAxis(chart, std::ranges::min(places), std::ranges::max(places), width),
            ValueAxis(heights, chart.mask));
    view.legend()->setVisible(true);
    view.legend()->setFont(Letters());
    view.legend()->setAlignment(Qt::AlignBottom);
}

void DrawPlot(QPainter &painter, const QRectF &area, const TChart &chart)
{
    // Owns the chart once it is added, and the chart owns its series and axes, so all of them go
    // at the end of the call.
    QGraphicsScene scene;
    auto *view = new QChart;
    scene.addItem(view);
    view->setBackgroundVisible(false);
    view->setMargins({0, int(Gap), 0, 0});
    view->layout()->setContentsMargins(0, 0, 0, 0);
    view->legend()->setVisible(false);
    switch (chart.kind) {
    case TChart::Bars: AddBars(*view, FirstValues(chart), chart.mask); break;
    case TChart::Lines: AddLines(*view, chart, area.width()); break;
    case TChart::Pie: AddPie(*view, FirstValues(chart)); break;
    }
    view->resize(area.size());
    // Source and target get the same size, so the rendering scales nothing.
    scene.setSceneRect(QRectF(QPointF(), area.size()));
    // Only these: others' events would do their work in the middle of a painting.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    scene.render(&painter, area, scene.sceneRect());
}

}  // namespace

void DrawChart(QPainter &painter, const QRectF &area, const TChart &chart)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Ink);
    QRectF plot = area;
    if (!chart.title.isEmpty()) {
        painter.setFont(Letters(LetterSize + 3, QFont::Bold));
        painter.drawText(area, Qt::AlignHCenter, chart.title);
        plot.setTop(area.top() + LegendRow + Gap);
    }
    if (FirstValues(chart).isEmpty()) {
        painter.setFont(Letters(LetterSize + 2));
        painter.drawText(plot, Qt::AlignCenter, chart.emptyText);
    } else {
        // The legend is drawn first, since the plot gets only the height that it leaves.
        if (chart.kind != TChart::Lines)
            plot.setBottom(plot.bottom() - DrawLegend(painter, plot, LegendEntries(chart)) - Gap);
        // Such a pie would have no slices; its legend is drawn all the same and shows the values.
        if (chart.kind == TChart::Pie && SumAboveZero(FirstValues(chart)) <= 0) {
            painter.setFont(Letters(LetterSize + 2));
            painter.drawText(plot, Qt::AlignCenter, "Nenhum valor está acima de zero.");
        } else {
            DrawPlot(painter, plot, chart);
        }
    }
    painter.restore();
}

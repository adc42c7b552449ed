#include "platform/paper/chart.h"

#include "platform/text/mask.h"

#include <QGraphicsScene>
#include <QtCharts>

#include <numeric>

// Apart in hue and in lightness, so that they can be told on a black-and-white print.
static constexpr QRgb Colours[] = {0xFF0F766E, 0xFFF59E0B, 0xFF1E3A5F, 0xFF7DD3C8,
                                   0xFFB4534B, 0xFF9CA3AF, 0xFF6D5BA6, 0xFFD9C27A};

static QColor Colour(qsizetype index)
{
    return QColor::fromRgb(Colours[size_t(index) % std::size(Colours)]);
}

static void AddPie(QChart &view, const TChart &chart)
{
    auto *pie = new QPieSeries;
    const QList<double> values = chart.series.isEmpty() ? QList<double>() : chart.series.first().values;
    const double total = std::accumulate(values.begin(), values.end(), 0.0);
    for (qsizetype i = 0; i < values.size() && i < chart.labels.size(); ++i) {
        const QString share = total == 0 ? QString() : " (" + FormatMask("0.0", values[i] * 100 / total) + " %)";
        QPieSlice *slice = pie->append(chart.labels[i] + share, values[i]);
        slice->setColor(Colour(i));
        slice->setBorderColor(Qt::white);
    }
    view.addSeries(pie);
    view.legend()->setAlignment(Qt::AlignRight);
}

static void AddAxes(QChart &view, const TChart &chart)
{
    auto *names = new QBarCategoryAxis;
    names->append(chart.labels);
    names->setGridLineVisible(false);
    auto *values = new QValueAxis;
    view.addAxis(names, Qt::AlignBottom);
    view.addAxis(values, Qt::AlignLeft);
    for (QAbstractSeries *series : view.series()) {
        series->attachAxis(names);
        series->attachAxis(values);
    }
    double lowest = 0;
    double highest = 0;
    for (const TChartSeries &series : chart.series) {
        for (const double value : series.values) {
            lowest = std::min(lowest, value);
            highest = std::max(highest, value);
        }
    }
    values->setRange(lowest, highest > lowest ? highest : lowest + 1);
    values->applyNiceNumbers();
    values->setLabelFormat(highest - lowest < 10 ? "%.1f" : "%.0f");
    view.legend()->setVisible(chart.series.size() > 1);
    view.legend()->setAlignment(Qt::AlignBottom);
}

static void AddBars(QChart &view, const TChart &chart)
{
    auto *bars = new QBarSeries;
    for (qsizetype i = 0; i < chart.series.size(); ++i) {
        auto *set = new QBarSet(chart.series[i].name);
        set->append(chart.series[i].values);
        set->setColor(Colour(i));
        set->setBorderColor(Colour(i));
        bars->append(set);
    }
    view.addSeries(bars);
}

static void AddLines(QChart &view, const TChart &chart)
{
    for (qsizetype i = 0; i < chart.series.size(); ++i) {
        auto *line = new QLineSeries;
        line->setName(chart.series[i].name);
        line->setPen(QPen(Colour(i), 2.5));
        for (qsizetype x = 0; x < chart.series[i].values.size(); ++x)
            line->append(double(x), chart.series[i].values[x]);
        view.addSeries(line);
    }
}

void DrawChart(QPainter &painter, const QRectF &area, const TChart &chart)
{
    QGraphicsScene scene;
    auto *view = new QChart;
    scene.addItem(view);
    view->setTitle(chart.title);
    view->setBackgroundVisible(false);
    view->setAnimationOptions(QChart::NoAnimation);
    if (chart.kind == TChart::Pie) {
        AddPie(*view, chart);
    } else {
        if (chart.kind == TChart::Bars)
            AddBars(*view, chart);
        else
            AddLines(*view, chart);
        AddAxes(*view, chart);
    }
    // The same proportions whatever the device's resolution is.
    const QSizeF size = area.size() * (900 / std::max(1.0, area.width()));
    view->resize(size);
    scene.setSceneRect(QRectF(QPointF(), size));
    // Only these: others' events would do their work in the middle of a painting.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    scene.render(&painter, area, scene.sceneRect());
}

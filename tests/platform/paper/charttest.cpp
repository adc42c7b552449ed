/*
 * Draws charts into pictures of 1040 by 580 pixels and judges them by counting or reading pixels
 * of known colours. Of builds a chart with one series and long labels, Picture paints it and also
 * saves it as a PNG for looking at, and PixelsOf measures the area a colour covers. SliceColours
 * finds the pie in the picture and reads one pixel from each slice.
 */
#include "platform/paper/chart.h"

#include "tests/support/paths.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QPainter>

#include <numbers>

static QImage Picture(const TChart &chart, const QString &name)
{
    QImage image(1040, 580, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    DrawChart(painter, image.rect(), chart);
    painter.end();
    QDir().mkpath(BuildPath("pictures"));
    image.save(BuildPath("pictures") + "/chart-" + name + ".png");
    return image;
}

static int PixelsOf(const QImage &image, QRgb colour)
{
    // Goes through the picture as one run of 32-bit values, which holds for RGB32 as its rows have
    // no padding. The match is exact, so colours need the alpha FF and blended pixels at an edge
    // do not count.
    const auto *pixels = reinterpret_cast<const QRgb *>(image.constBits());
    return int(std::count(pixels, pixels + qsizetype(image.width()) * image.height(), colour));
}

static TChart Of(TChart::Kind kind, const QList<double> &values)
{
    TChart chart{.kind = kind, .series = {{"2026", values}}};
    for (int i = 1; i <= values.size(); ++i)
        chart.labels << QString("(5019648%1) Sociedade de Construções nº %2, Lda.").arg(i + 10).arg(i);
    return chart;
}

// What the first three values are expected to be painted in, bars and slices alike.
static constexpr QRgb First = 0xFF0F766E, Second = 0xFFF59E0B, Third = 0xFF1E3A5F;

TEST(Chart, AreasFollowTheValues)
{
    for (const auto &[kind, name] : {std::pair{TChart::Bars, "bars"}, {TChart::Pie, "pie"}}) {
        const QImage image = Picture(Of(kind, {3000, 1000, -500}), name);
        // 3000 to 1000 must give areas of 3 to 1; the 0.15 allows for pixels lost at the edges.
        EXPECT_NEAR(double(PixelsOf(image, First)) / PixelsOf(image, Second), 3, 0.15) << name;
        EXPECT_EQ(PixelsOf(image, Third) > 0, kind == TChart::Bars) << "what is below zero has a bar, but no slice";
    }
}

TEST(Chart, KeepsItsRoomWithOneValueAndWithFifty)
{
    QList<double> fifty;
    // Falls from 62,500 to about 4,717, so the first value is the largest and has the most room to
    // be measured.
    for (int i = 1; i <= 50; ++i)
        fifty << 250000.0 / (i + 3);
    // About a quarter of the 603,200 pixels of the picture.
    EXPECT_GT(PixelsOf(Picture(Of(TChart::Pie, {12}), "one-slice"), First), 150'000);
    EXPECT_GT(PixelsOf(Picture(Of(TChart::Pie, fifty), "fifty-slices"), First), 5'000);
    EXPECT_GT(PixelsOf(Picture(Of(TChart::Bars, fifty), "fifty-bars"), First), 1'500);
    for (const TChart::Kind kind : {TChart::Bars, TChart::Lines, TChart::Pie}) {
        EXPECT_EQ(PixelsOf(Picture(Of(kind, {}), "empty"), First), 0);
        EXPECT_LT(PixelsOf(Picture(Of(kind, {0, 0}), "zeros"), First), 3'000);
    }
}

// Of so many equal slices, clockwise from the top.
static QList<QRgb> SliceColours(int count)
{
    QList<double> values(count, 10);
    // Gets no slice, so count slices remain, but it takes the second place in the list, and the
    // choice of colours must cope with that.
    values.insert(1, -5);
    const QImage image = Picture(Of(TChart::Pie, values), "equal-slices");
    // The legend takes no more than the lower half.
    QRect pie;
    // The box around what is not white. The lower half is left out, so only the left, top and
    // width are used: centre and radius follow from these.
    for (int y = 0; y < image.height() / 2; ++y) {
        for (int x = 0; x < image.width(); ++x)
            pie |= image.pixel(x, y) == qRgb(255, 255, 255) ? QRect() : QRect(x, y, 1, 1);
    }
    const double radius = pie.width() / 2.0;
    QList<QRgb> colours;
    for (int i = 0; i < count; ++i) {
        // The middle of slice i, measured clockwise from the top: with four slices the first gives
        // 45 degrees. Sine leads to the right and minus cosine upwards, as y grows downwards; at
        // 0.95 of the radius a slice is nearly at its widest.
        const double angle = (i + 0.5) * 2 * std::numbers::pi / count;
        colours << image.pixel(int(pie.left() + radius + 0.95 * radius * std::sin(angle)),
                               int(pie.top() + radius - 0.95 * radius * std::cos(angle)));
    }
    return colours;
}

TEST(Chart, SaysWhyThereIsNoSlice)
{
    const QImage image = Picture(Of(TChart::Pie, {-3, -1}), "below-zero");
    // Fewer white pixels than the upper half has in all means that something was written there.
    EXPECT_LT(PixelsOf(image.copy(0, 0, image.width(), image.height() / 2), 0xFFFFFFFF),
              image.width() * image.height() / 2);
}

TEST(Chart, NeighbouringSlicesDifferInColour)
{
    for (int count = 2; count <= 30; ++count) {
        // The modulo below also compares the last slice with the first, which touch at the top.
        const QList<QRgb> colours = SliceColours(count);
        for (int i = 0; i < count; ++i)
            EXPECT_NE(colours[i], colours[(i + 1) % count]) << count << " slices, after " << i;
    }
}

TEST(Chart, LinesAddUpADayAndShowEvenOne)
{
    const QDate day(2026, 3, 2);
    const auto lines = [](const QList<QDate> &days, const QList<double> &values, const QString &name) {
        return Picture({.kind = TChart::Lines, .days = days, .series = {{"Compras", values, Qt::red}}}, name);
    };
    // The days come unsorted and the first one twice: 1 and 4 must add up to 5, and the picture
    // must equal that of the sorted days with 5, -3 and 2.
    EXPECT_EQ(lines({day.addDays(40), day, day.addDays(9), day}, {2, 1, -3, 4}, "lines"),
              lines({day, day.addDays(9), day.addDays(40)}, {5, -3, 2}, "lines"));
    const QImage alone = lines({day}, {5}, "one-day");
    // One day has no second point to draw a line to, so it needs a mark of its own. Only the upper
    // half is counted, to keep red in a legend out of it.
    EXPECT_GT(PixelsOf(alone.copy(0, 0, alone.width(), alone.height() / 2), qRgb(255, 0, 0)), 20);
}

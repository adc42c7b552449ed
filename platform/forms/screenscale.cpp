#include "platform/forms/screenscale.h"

#include <QGuiApplication>
#include <QScreen>

#include <algorithm>
#include <array>
#include <cmath>

double ScaleFor(const QSize &room, double desktopScale)
{
    constexpr double SmallestWidth = 800;
    constexpr double SmallestHeight = 600;
    const double fitting = std::min(room.width() / SmallestWidth, room.height() / SmallestHeight);
    // Below the size of a pixel, Qt leaves parts of the windows unpainted.
    if (fitting < 1)
        return std::max(std::floor(fitting * 100) / 100, 1 / desktopScale);
    // An upright screen has no more room than a wide one. Quarters, so that most lines still fall on whole pixels.
    const int lines = std::min(room.width(), room.height());
    return lines < 1600 ? 1 : std::clamp(std::floor(lines / 1080.0 * 4) / 4, 1.0, 4.0);
}

QSize GrownSize(const QSize &usual, const QSize &screen)
{
    constexpr QSize SmallScreen(1200, 760);
    constexpr double LargestShare = 0.88;
    const QSize grown(usual.width() * screen.width() / SmallScreen.width(),
                      usual.height() * screen.height() / SmallScreen.height());
    return grown.boundedTo(screen * LargestShare).expandedTo(usual);
}

void ScaleToScreen(int &argc, char **argv)
{
    double scale = 1;
    {
        // Only an application knows its screens, and the one that runs cannot be scaled any more.
        const QGuiApplication probe(argc, argv);
        if (const QScreen *screen = QGuiApplication::primaryScreen())
            scale = ScaleFor(screen->size(), screen->devicePixelRatio());
    }
    constexpr const char *Factor = "QT_SCALE_FACTOR";
    const bool chosen = std::ranges::any_of(std::array{Factor, "QT_SCREEN_SCALE_FACTORS", "QT_FONT_DPI"},
                                            [](const char *name) { return qEnvironmentVariableIsSet(name); });
    if (scale < 1 || (scale > 1 && !chosen)) {
        const double before = qgetenv(Factor).toDouble();
        qputenv(Factor, QByteArray::number(before > 0 ? before * scale : scale));
    }
}

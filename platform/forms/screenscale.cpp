#include "platform/forms/screenscale.h"

#include <QGuiApplication>
#include <QScreen>

#include <algorithm>
#include <cmath>

double ScaleFor(int lines)
{
    // Quarters, so that most lines still fall on whole pixels.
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
    for (const char *chosen : {"QT_SCALE_FACTOR", "QT_SCREEN_SCALE_FACTORS", "QT_FONT_DPI"}) {
        if (qEnvironmentVariableIsSet(chosen))
            return;
    }
    int lines = 0;
    {
        // Only an application knows its screens, and the one that runs cannot be scaled any more.
        const QGuiApplication probe(argc, argv);
        if (const QScreen *screen = QGuiApplication::primaryScreen())
            lines = screen->geometry().height();
    }
    if (const double scale = ScaleFor(lines); scale > 1)
        qputenv("QT_SCALE_FACTOR", QByteArray::number(scale));
}

/*
 * Gives the application one look: the Fusion style, a font, a palette made from ThemeColors, and
 * the style sheet from the resources. ApplyTheme sets them in that order; ThemePalette only
 * computes and changes nothing in the application.
 */
#include "platform/theme.h"

#include <QApplication>
#include <QFile>
#include <QFont>
#include <QStyleFactory>
#include <QToolTip>

// Outside any namespace and called by hand: the linker drops the resources of a static library otherwise.
static void LoadResources()
{
    Q_INIT_RESOURCE(theme);
}

// Goes from a to b channel by channel: 200 and 100 with a share of 0.7 give 130. The result is
// opaque, for alpha is not carried over.
static QColor Mix(const QColor &a, const QColor &b, double shareOfB)
{
    const auto mix = [shareOfB](int x, int y) { return int(std::lround(x + (y - x) * shareOfB)); };
    return QColor(mix(a.red(), b.red()), mix(a.green(), b.green()), mix(a.blue(), b.blue()));
}

QPalette ThemePalette(const ThemeColors &colors)
{
    QPalette palette;
    palette.setColor(QPalette::Window, colors.window);
    palette.setColor(QPalette::WindowText, colors.text);
    palette.setColor(QPalette::Base, colors.surface);
    palette.setColor(QPalette::AlternateBase, Mix(colors.surface, colors.window, 0.7));
    palette.setColor(QPalette::Text, colors.text);
    palette.setColor(QPalette::Button, colors.surface);
    palette.setColor(QPalette::ButtonText, colors.text);
    palette.setColor(QPalette::Light, colors.surface);
    palette.setColor(QPalette::Midlight, Mix(colors.window, colors.border, 0.5));
    palette.setColor(QPalette::Mid, colors.border);
    palette.setColor(QPalette::Dark, colors.mutedText);
    palette.setColor(QPalette::Shadow, colors.text);
    palette.setColor(QPalette::Highlight, colors.accent);
    palette.setColor(QPalette::HighlightedText, Qt::white);
    palette.setColor(QPalette::Link, Mix(colors.accent, Qt::white, 0.15));
    palette.setColor(QPalette::LinkVisited, Mix(colors.accent, Qt::black, 0.35));
    palette.setColor(QPalette::ToolTipBase, colors.text);
    palette.setColor(QPalette::ToolTipText, Qt::white);
    palette.setColor(QPalette::PlaceholderText, Mix(colors.mutedText, colors.surface, 0.25));
    // Comes after the general colours, because setColor() without a group writes all groups and
    // would wipe out the disabled shades.
    for (const QPalette::ColorRole role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, Mix(colors.mutedText, colors.window, 0.3));
    return palette;
}

void ApplyTheme(QApplication &application, const ThemeColors &colors)
{
    // The sheet below can be found only once its resources are registered.
    LoadResources();
    application.setStyle(QStyleFactory::create("Fusion"));

    // In order of preference: Qt falls back to the next family where one is not installed.
    QFont font(QStringList{"Inter", "Noto Sans", "DejaVu Sans"});
    font.setPointSizeF(10);
    application.setFont(font);

    const QPalette palette = ThemePalette(colors);
    application.setPalette(palette);
    // Tooltips have a palette of their own.
    QToolTip::setPalette(palette);

    QFile sheet(":/theme/theme.qss");
    // If the sheet cannot be opened, style, font and palette still stand.
    if (sheet.open(QIODevice::ReadOnly))
        application.setStyleSheet(QString::fromUtf8(sheet.readAll()));
}

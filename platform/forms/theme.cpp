/*
 * Turns a handful of colours into the look of the whole program. ApplyTheme sets style and font,
 * then the palette from ThemePalette, then a style sheet from the resources, whose placeholders
 * Fill replaces. Both get their shades from MixColors, and Luminance decides between dark and
 * light where text, arrows or marks have to stand out from their ground. DressCalendar takes its
 * colour from the calendar's palette, so the theme has to be applied before it.
 */
#include "platform/forms/theme.h"

#include <QApplication>
#include <QCalendarWidget>
#include <QFile>
#include <QFont>
#include <QStyleFactory>
#include <QTextCharFormat>
#include <QToolTip>

#include <algorithm>
#include <cmath>
#include <utility>

// Outside any namespace and called by hand: the linker drops the resources of a static library otherwise.
static void LoadResources()
{
    Q_INIT_RESOURCE(theme);
}

// A share of 0 gives a, 1 gives b; each channel is rounded by itself and transparency is dropped.
// Black with 0.6 of white becomes 0x999999, as 255 * 0.6 = 153.
QColor MixColors(const QColor &a, const QColor &b, double shareOfB)
{
    const auto mix = [shareOfB](int x, int y) { return int(std::lround(x + (y - x) * shareOfB)); };
    return QColor(mix(a.red(), b.red()), mix(a.green(), b.green()), mix(a.blue(), b.blue()));
}

// From 0 for black to 1 for white. The channels are made linear first, since their stored values
// do not grow evenly with light: 0x808080 gives about 0.22, not 0.5.
static double Luminance(const QColor &color)
{
    const auto linear = [](double part) {
        return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

QColor ReadableOn(const QColor &background)
{
    // Where both contrasts are equal; white is preferred a little, as people do.
    return Luminance(background) > 0.25 ? QColor(0x1c2529) : QColor(Qt::white);
}

static constexpr QRgb Warning = 0xb3261e;

static QColor Lighter(const QColor &accent)
{
    return MixColors(accent, Qt::white, 0.15);
}

// The colour, as near to that of the text as it takes to read words of it on the window and in lists.
static QColor Legible(const QColor &color, const ThemeColors &colors)
{
    const auto contrast = [](const QColor &a, const QColor &b) {
        // The braces choose the overload that returns copies; the one with two arguments would
        // return references to temporaries that are gone by the next line.
        const auto [less, more] = std::minmax({Luminance(a), Luminance(b)});
        return (more + 0.05) / (less + 0.05);
    };
    constexpr double Enough = 4;
    // Each step mixes anew from the given colour. The loop ends at nine tenths of the text colour,
    // so the contrast may stay below 4 where the text itself has little.
    QColor legible = color;
    for (int tenths = 1;
         tenths < 10 && std::min(contrast(legible, colors.window), contrast(legible, colors.surface)) < Enough;
         ++tenths)
        legible = MixColors(color, colors.text, tenths / 10.0);
    return legible;
}

static bool IsDark(const QColor &ground)
{
    return Luminance(ground) < 0.2;
}

QPalette ThemePalette(const ThemeColors &colors)
{
    const QColor mutedText = MixColors(colors.text, colors.window, 0.33);
    // The text of fields and lists has to stay legible on every second line.
    const double tint = Luminance(colors.window) > 0.5 || IsDark(colors.surface) ? 0.7 : 0.1;
    // True for light text with a dark surface or dark text with a light one. A scheme with white
    // text on a dark window but white fields fails this, and its fields get their text from
    // ReadableOn.
    const bool suits = IsDark(colors.surface) == (Luminance(colors.text) >= 0.3);
    QPalette palette;
    palette.setColor(QPalette::Window, colors.window);
    palette.setColor(QPalette::WindowText, colors.text);
    palette.setColor(QPalette::Base, colors.surface);
    palette.setColor(QPalette::AlternateBase, MixColors(colors.surface, colors.window, tint));
    palette.setColor(QPalette::Text, suits ? colors.text : ReadableOn(colors.surface));
    palette.setColor(QPalette::Button, colors.button);
    palette.setColor(QPalette::ButtonText, ReadableOn(colors.button));
    palette.setColor(QPalette::Light, colors.surface);
    palette.setColor(QPalette::Midlight, MixColors(colors.window, colors.border, IsDark(colors.surface) ? 0.25 : 0.5));
    palette.setColor(QPalette::Mid, colors.border);
    palette.setColor(QPalette::Dark, mutedText);
    palette.setColor(QPalette::Shadow, colors.text);
    palette.setColor(QPalette::Highlight, colors.accent);
    palette.setColor(QPalette::HighlightedText, ReadableOn(colors.accent));
    palette.setColor(QPalette::Link, Legible(Lighter(colors.accent), colors));
    palette.setColor(QPalette::LinkVisited, colors.accentPressed);
    // What is overdue, refused or cannot be taken back.
    palette.setColor(QPalette::BrightText, Legible(Warning, colors));
    palette.setColor(QPalette::ToolTipBase, QColor(0x1c2529));
    palette.setColor(QPalette::ToolTipText, Qt::white);
    // Read back from the palette, since Text may differ from colors.text; it has to be set by now.
    palette.setColor(QPalette::PlaceholderText, MixColors(palette.color(QPalette::Text), colors.surface, 0.5));
    // Has to follow the calls above, which set a role for all groups and would overwrite the
    // disabled one.
    for (const QPalette::ColorRole role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, MixColors(mutedText, colors.window, 0.3));
    return palette;
}

// As near to the chosen colour as the caption and the picture of the button allow.
static QColor PressedFace(const ThemeColors &colors)
{
    // The caption has one colour for both states, so a pressed colour that would need the other
    // one is drawn back towards the button's, a tenth at a time.
    QColor face = colors.buttonPressed;
    for (int tenths = 9; tenths > 0 && ReadableOn(face) != ReadableOn(colors.button); --tenths)
        face = MixColors(colors.button, colors.buttonPressed, tenths / 10.0);
    return face;
}

// What the style sheet needs beyond the palette.
static QString Fill(QString sheet, const ThemeColors &colors)
{
    const auto face = [&colors](const QColor &color) {
        return colors.gradientButtons ? QString("qlineargradient(x1:0, y1:0, x2:0, y2:1, stop:0 %1, stop:1 %2)")
                                            .arg(MixColors(color, Qt::white, 0.6).name(), color.name())
                                      : color.name();
    };
    const auto arrow = [](const QColor &ground) { return IsDark(ground) ? "-light" : ""; };
    // The order matters: a name that begins another has to come after it. With @button first,
    // @buttonPressed would turn into the button's colour followed by "Pressed".
    const std::pair<const char *, QString> values[] = {
        {"@headerArrow", arrow(colors.header)},
        {"@headerText", colors.headerText.name()},
        {"@header", colors.header.name()},
        {"@buttonPressed", PressedFace(colors).name()},
        {"@buttonHover", face(MixColors(colors.button, colors.buttonPressed, 0.4))},
        {"@buttonArrow", arrow(colors.button)},
        {"@button", face(colors.button)},
        {"@arrow", arrow(colors.surface)},
        // Mixed, since a scheme may have a border as dark as its text.
        {"@disabledText", MixColors(colors.text, colors.window, 0.6).name()},
        {"@disabledBorder", MixColors(colors.border, colors.window, 0.75).name()},
        {"@toolPressed", MixColors(colors.border, colors.window, 0.5).name()},
        {"@accentPressed", colors.accentPressed.name()},
        {"@accentHover", Lighter(colors.accent).name()},
        {"@accentText", Legible(colors.accent, colors).name()},
        {"@accent", face(colors.accent)},
        {"@refused", IsDark(colors.surface) ? MixColors(colors.surface, Warning, 0.3).name() : "#fdf3f2"},
        // The percentage stands on both the bar and its ground.
        {"@progress", MixColors(colors.accent, colors.surface, 0.55).name()},
        {"@mark", ReadableOn(colors.accent) == QColor(Qt::white) ? "" : "-dark"},
    };
    for (const auto &[name, value] : values)
        sheet.replace(name, value);
    return sheet;
}

void ApplyTheme(QApplication &application, const ThemeColors &colors)
{
    LoadResources();
    application.setStyle(QStyleFactory::create("Fusion"));

    QFont font(QStringList{"Inter", "Noto Sans", "DejaVu Sans"});
    font.setPointSizeF(10);
    application.setFont(font);

    const QPalette palette = ThemePalette(colors);
    application.setPalette(palette);
    QToolTip::setPalette(palette);

    // Read afresh on each call, as a filled sheet has no placeholders left for other colours.
    QFile sheet(":/theme/theme.qss");
    if (sheet.open(QIODevice::ReadOnly))
        application.setStyleSheet(Fill(QString::fromUtf8(sheet.readAll()), colors));
}

void DressCalendar(QCalendarWidget *calendar)
{
    calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    calendar->setHorizontalHeaderFormat(QCalendarWidget::ShortDayNames);
    QTextCharFormat header;
    // Copied into the format, so a later change of palette does not reach it. Set for Saturday and
    // Sunday too, it replaces Qt's red.
    header.setForeground(calendar->palette().color(QPalette::Dark));
    calendar->setHeaderTextFormat(header);
    for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
        calendar->setWeekdayTextFormat(day, header);
}

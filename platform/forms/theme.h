#pragma once

#include <QColor>
#include <QPalette>

class QApplication;
class QCalendarWidget;

// The colours of the program's look. Everything else is mixed from these.
struct ThemeColors
{
    QColor accent = QColor(0x0f6e6e);   // focus, selection, the one button that matters
    QColor window = QColor(0xf4f6f7);   // behind the controls
    QColor surface = QColor(0xffffff);  // fields, lists, pages
    QColor text = QColor(0x1c2529);
    QColor border = QColor(0xc9d1d5);
    QColor header = QColor(0xeaeef0);  // above the columns of a list
    QColor headerText = QColor(0x4a575d);
    QColor button = QColor(0xffffff);
    QColor buttonPressed = QColor(0xdbe2e5);
    QColor accentPressed = QColor(0x0a4d4d);
    bool gradientButtons = false;

    bool operator==(const ThemeColors &) const = default;
};

// Gives the whole program its look: font, palette, style sheet. May be called again with other colours.
void ApplyTheme(QApplication &application, const ThemeColors &colors = {});

QColor MixColors(const QColor &a, const QColor &b, double shareOfB);

// Black or white, whichever is easier to read on the background.
QColor ReadableOn(const QColor &background);

// The palette of these colours, for a form that is tinted by itself.
QPalette ThemePalette(const ThemeColors &colors);

// Short names of the days, no red ones, no week numbers.
void DressCalendar(QCalendarWidget *calendar);

#pragma once

#include <QColor>
#include <QString>

// The colour scheme of the running program: the built-in one, or that of the user who works.
enum ColorSlot {
    csHeader = 0,
    csWindow = 1,
    csHeaderText = 2,
    csText = 3,
    csButton = 4,
    csButtonPressed = 5,
    csSpecial = 6,  // the default button, the focus and the selection
    csSpecialPressed = 7,
    csBorder = 8,
    csBorder2 = 9,
    csButtonFace = 10,  // black = gradient, anything else = plain
    csCount = 11,
};

// The default copy of a slot changes too when alsoDefault is set or when it has none yet.
void SetColorSlot(int slot, const QColor &color, bool alsoDefault = false);
QColor GetColorSlot(int slot, bool fromDefaults = false);
// Gives the whole program, open windows too, the colours of the slots.
void ApplyColorScheme();

// Colours as they are stored: "clRed", or "$00BBGGRR". What the user types may also be "#RRGGBB" or "Vermelho".
QString ColorToText(const QColor &color);
QColor ColorFromText(const QString &text);

// The named colours from which users choose, by their stored name.
struct TColorName
{
    const char *ident;
    const char *name;
    QRgb rgb;
};
const QList<TColorName> &ColorNames();

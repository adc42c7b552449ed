#pragma once

#include <QSize>

// To be called before the program's application object is made: on a screen with very many pixels that the system does
// not scale itself, everything is drawn larger, so that texts keep a legible size. Where the system's own scale leaves
// too little room for the forms, everything is drawn smaller.
void ScaleToScreen(int &argc, char **argv);

// How much larger or smaller, where the desktop's scale leaves that room.
double ScaleFor(const QSize &room, double desktopScale);

// Windows are laid out for a small screen. On a larger one, those with grids grow with it, and leave a rim by which the
// window behind them is seen.
QSize GrownSize(const QSize &usual, const QSize &screen);

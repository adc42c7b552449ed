#pragma once

#include <QColor>
#include <QIcon>
#include <QString>

class QAbstractButton;

// The program's pictures for functions and things: one family of line drawings, by the name of their file in
// frame/glyphs. They take the colour of the text beside them, on the default button of a form too.
QIcon ResGlyph(const QString &name, const QColor &color = {});
void LoadResGlyph(QAbstractButton *button, const QString &name);
QPixmap GlyphPixmap(const QString &name, int size, const QColor &color);

QIcon ProgramIcon();

#pragma once

#include <QByteArray>
#include <QTextCursor>

class QImage;
class QTextDocument;

// Rich Text Format, as far as the editor knows it: fonts, sizes, colours, bold, italic, underlined and struck text,
// alignment, bullets, links and pictures. Of tables the text is kept.

// The text between two positions; without them, all of it.
QByteArray WriteRtf(const QTextDocument &document, int from = 0, int to = INT_MAX);

bool IsRtf(const QByteArray &data);
// Inserts at the cursor. Objects and whatever names a file are left out. Raises EUnreadable for what is beyond all
// measure; what came before stays inserted.
void InsertRtf(QTextCursor &cursor, const QByteArray &rtf);

// The picture becomes part of the document. It is shown in that size, or in its own, but no wider than a page.
void InsertPicture(QTextCursor &cursor, const QImage &picture, QSize shown = {});
QImage PictureOf(const QTextDocument &document, const QTextImageFormat &format);

constexpr int TwipsPerPixel = 15;

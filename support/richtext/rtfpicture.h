#pragma once

#include <QImage>

// The pictures inside rich text.

enum class TRtfPictureKind { Unknown, Bitmap, Png, Jpeg, Metafile };

// Null when the bytes are no such picture. Of a metafile, only the bitmap that it wraps is read. Raises EUnreadable for
// one of more pixels than that.
QImage ReadRtfPicture(TRtfPictureKind kind, const QByteArray &data, qint64 mostPixels);

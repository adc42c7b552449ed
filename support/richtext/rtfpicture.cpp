/*
 * Decodes the pictures embedded in RTF and keeps them as resources of a text document.
 * ReadRtfPicture first gets the bitmap out of a metafile where needed, then checks the size
 * against the caller's pixel allowance before decoding. InsertPicture stores the image under a
 * fresh name and places a format that refers to it; PictureOf goes the way back from such a format
 * to the image.
 */
#include "support/richtext/rtfpicture.h"

#include "support/protocol/zorcomaux.h"
#include "support/richtext/rtf.h"

#include <QBuffer>
#include <QImageReader>
#include <QTextDocument>
#include <QUuid>
#include <QtEndian>

// Walks the records until one draws a bitmap and returns what follows its parameters, or nothing.
// A record begins with its length in 16-bit words, then its function: a length of 50 means 100
// bytes, and for 0x0F43 the bitmap begins at byte 28.
static QByteArray BitmapOfMetafile(const QByteArray &data)
{
    constexpr qsizetype FileHeader = 18;
    constexpr qsizetype RecordHeader = 6;
    // The records that draw a bitmap, and how many bytes of parameters stand before it.
    static const QHash<quint16, int> drawing{{0x0F43, 22}, {0x0B41, 20}, {0x0940, 16}};
    for (qsizetype at = FileHeader; at + RecordHeader <= data.size();) {
        const qsizetype size = 2 * qsizetype(qFromLittleEndian<quint32>(data.constData() + at));
        const auto function = qFromLittleEndian<quint16>(data.constData() + at + 4);
        // A length of 0 would keep the loop on the same record for ever.
        if (size < RecordHeader)
            break;
        if (drawing.contains(function))
            return data.mid(at, size).mid(RecordHeader + drawing[function]);
        at += size;
    }
    return {};
}

QImage ReadRtfPicture(TRtfPictureKind kind, const QByteArray &data, qint64 mostPixels)
{
    using enum TRtfPictureKind;
    if (kind == Unknown)
        return {};
    QBuffer buffer;
    buffer.setData(kind == Metafile ? BitmapOfMetafile(data) : data);
    // Only the decoder that was announced gets to see the bytes.
    QImageReader reader(&buffer, kind == Png ? "png" : kind == Jpeg ? "jpeg" : "dib");
    reader.setAutoDetectImageFormat(false);
    const QSize size = reader.size();
    if (size.isEmpty())
        return {};
    // The size is known before the pixels are decoded, so an oversized picture costs no memory for
    // them. The product is taken in 64 bits because it can exceed an int.
    if (qint64(size.width()) * size.height() > mostPixels)
        throw EUnreadable("O texto tem imagens demasiado grandes.");
    return reader.read();
}

void InsertPicture(QTextCursor &cursor, const QImage &picture, QSize shown)
{
    constexpr QSize Page(720, 1020);
    if (shown.isEmpty())
        shown = picture.size();
    // 1440 by 1020 becomes 720 by 510. A strip of 7200 by 1 would come to a height of 0, so each
    // side is kept at 1 at least.
    if (shown.boundedTo(Page) != shown)
        shown = shown.scaled(Page, Qt::KeepAspectRatio).expandedTo({1, 1});

    const QString name = "imagem:" + QUuid::createUuid().toString(QUuid::Id128);
    cursor.document()->addResource(QTextDocument::ImageResource, QUrl(name), picture);
    // Over the attributes of the text, so that what is typed behind the picture has them too.
    QTextImageFormat format;
    static_cast<QTextCharFormat &>(format) = cursor.charFormat();
    // The copied text format has overwritten the object type, so it must be set again.
    format.setObjectType(QTextFormat::ImageObject);
    format.setName(name);
    format.setWidth(shown.width());
    format.setHeight(shown.height());
    cursor.insertImage(format);
}

QImage PictureOf(const QTextDocument &document, const QTextImageFormat &format)
{
    const QVariant resource = document.resource(QTextDocument::ImageResource, QUrl(format.name()));
    return resource.typeId() == QMetaType::QByteArray ? QImage::fromData(resource.toByteArray())
                                                      : resource.value<QImage>();
}

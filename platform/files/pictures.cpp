/*
 * Decodes and encodes pictures held in memory or in files. Both readers end in Read(), which goes
 * by content; bytes from memory first pass WithoutLength(), which strips an old header.
 */
#include "platform/files/pictures.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

static QImage Read(QIODevice *device)
{
    // Qt alone refuses the photos of newer phones.
    constexpr int Megabytes = 1024;
    // The limit is static in Qt, so it holds for the whole process.
    QImageReader::setAllocationLimit(Megabytes);
    QImageReader reader(device);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true);
    return reader.read();
}

// Pictures of older databases begin with a kind, a version and their length.
static QByteArray WithoutLength(const QByteArray &data)
{
    if (data.size() < 8 || !data.startsWith(QByteArray::fromHex("01000001")))
        return data;
    const auto length = qFromLittleEndian<quint32>(data.constData() + 4);
    // With 108 bytes and a stored length of 100, the first 8 go. When the numbers disagree, the
    // data stays whole.
    return length == quint32(data.size() - 8) ? data.mid(8) : data;
}

QImage ReadPicture(const QByteArray &data)
{
    QBuffer buffer;
    buffer.setData(WithoutLength(data));
    buffer.open(QIODevice::ReadOnly);
    return Read(&buffer);
}

QImage ReadPictureFile(const QString &fileName)
{
    QFile file(fileName);
    return file.open(QFile::ReadOnly) ? Read(&file) : QImage();
}

QString PictureSuffix(const QByteArray &data)
{
    QBuffer buffer;
    buffer.setData(data);
    buffer.open(QIODevice::ReadOnly);
    const QByteArray format = QImageReader::imageFormat(&buffer);
    return format == "jpeg" ? "jpg" : QString::fromLatin1(format);
}

QByteArray WritePicture(const QImage &picture, const char *format, int maxSide)
{
    QImage image = picture;
    // At a maxSide of 1000, 4000 x 3000 becomes 1000 x 750; smaller pictures are never enlarged.
    if (maxSide > 0 && std::max(image.width(), image.height()) > maxSide)
        image = image.scaled(maxSide, maxSide, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    if (image.hasAlphaChannel() && QByteArray(format).toUpper().startsWith("JP")) {
        // JPEG has no transparency and would show black.
        QImage opaque(image.size(), QImage::Format_RGB32);
        opaque.fill(Qt::white);
        // The temporary painter ends with this statement, before the image is handed on.
        QPainter(&opaque).drawImage(0, 0, image);
        image = opaque;
    }
    QByteArray data;
    QBuffer buffer(&data);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, format, 92);
    return data;
}

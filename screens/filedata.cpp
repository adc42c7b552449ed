#include "screens/filedata.h"

#include "frame/grlmessage.h"

#include <QBuffer>
#include <QFileDialog>
#include <QImageReader>
#include <QPainter>
#include <QSaveFile>
#include <QStandardPaths>

static constexpr int PictureSize = 2000;

std::optional<QByteArray> ReadFileData(const QString &fileName)
{
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray content = file.readAll();
    if (file.error() != QFileDevice::NoError)
        return {};
    return content + "|" + QFileInfo(fileName).fileName().toUtf8();
}

static qsizetype NameStart(const QByteArray &data)
{
    return data.lastIndexOf('|');
}

QString FileDataName(const QByteArray &data)
{
    // The name comes from somebody else's machine: only its last part counts.
    const QString name = NameStart(data) < 0 ? QString() : QString::fromUtf8(data.mid(NameStart(data) + 1));
    return QFileInfo(QString(name).replace('\\', '/')).fileName();
}

QByteArray FileDataContent(const QByteArray &data)
{
    return NameStart(data) < 0 ? data : data.left(NameStart(data));
}

QString SaveFileDataAs(const QByteArray &data, QWidget *owner)
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    const QString name = QFileDialog::getSaveFileName(owner, "Guardar Como", folder + "/" + FileDataName(data), "Todos (*)");
    if (name.isEmpty())
        return {};
    QSaveFile file(name);
    const QByteArray content = FileDataContent(data);
    if (file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.commit())
        return name;
    ShowGrlMessage("Não foi possível guardar o ficheiro:\r" + name + "\r" + file.errorString(), GrlKind::Error, gbOk, {.owner = owner});
    return {};
}

std::optional<QByteArray> ReadPicture(const QString &fileName)
{
    QImageReader reader(fileName);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true);
    QImage picture = reader.read();
    if (picture.isNull())
        return {};
    if (picture.width() > PictureSize || picture.height() > PictureSize)
        picture = picture.scaled(PictureSize, PictureSize, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    // JPEG has no transparency; without a ground it would turn black.
    QImage opaque(picture.size(), QImage::Format_RGB32);
    opaque.fill(Qt::white);
    QPainter(&opaque).drawImage(0, 0, picture);
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    return opaque.save(&buffer, "JPEG", 95) ? std::optional(buffer.data()) : std::nullopt;
}

QString PictureFilter()
{
    QStringList patterns;
    for (const QByteArray &format : QImageReader::supportedImageFormats())
        patterns << "*." + QString::fromLatin1(format);
    return "Imagens (" + patterns.join(' ') + ");;Todos (*)";
}

#include "screens/filedata.h"

#include "frame/filechooser.h"
#include "frame/grlmessage.h"
#include "platform/pictures.h"

#include <QFileInfo>
#include <QSaveFile>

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
    const QString name = ChooseFileToSave({.title = "Guardar Como", .path = FileDataName(data), .owner = owner});
    if (name.isEmpty())
        return {};
    QSaveFile file(name);
    const QByteArray content = FileDataContent(data);
    if (file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.commit())
        return name;
    ShowGrlMessage("Não foi possível guardar o ficheiro:\r" + name + "\r" + file.errorString(), GrlKind::Error, gbOk, {.owner = owner});
    return {};
}

std::optional<QByteArray> ReadPictureData(const QString &fileName)
{
    const QImage picture = ReadPictureFile(fileName);
    return picture.isNull() ? std::nullopt : std::optional(WritePicture(picture, "JPG", PictureSize));
}

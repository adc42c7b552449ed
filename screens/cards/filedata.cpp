#include "screens/cards/filedata.h"

#include "frame/dialogs/filechooser.h"
#include "frame/dialogs/memoeditor.h"
#include "frame/dialogs/showaddress.h"
#include "frame/forms/grlmessage.h"
#include "platform/text/text1252.h"
#include "screens/cards/grlviewimg.h"
#include "screens/list/listgrid.h"

#include <QFileInfo>
#include <QSaveFile>

std::optional<QByteArray> ReadFileData(const QString &fileName)
{
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray content = file.readAll();
    if (file.error() != QFileDevice::NoError)
        return {};
    return content + "|" + QFileInfo(fileName).fileName().replace('|', '/').toUtf8();
}

static qsizetype NameStart(const QByteArray &data)
{
    return data.lastIndexOf('|');
}

QString FileDataName(const QByteArray &data)
{
    // Somebody else's machine may have put the folder before it.
    const QString name = NameStart(data) < 0 ? QString() : FromUtf8OrAnsi(data.mid(NameStart(data) + 1));
    return name.mid(name.lastIndexOf('\\') + 1).replace('/', '|');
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
    ShowGrlMessage("Não foi possível guardar o ficheiro:\r" + name + "\r" + file.errorString(), GrlKind::Error, gbOk,
                   {.owner = owner});
    return {};
}

bool ShowFieldContent(const TEditField &field, const QVariant &value, QWidget *owner)
{
    if (value.isNull() || value.toByteArray().isEmpty())
        return false;
    if (field.type == TFieldType::Blob) {
        if (field.flags & Fld::FileData)
            SaveFileDataAs(value.toByteArray(), owner);
        else
            ShowImageViewer(field.caption, value.toByteArray(), owner);
        return true;
    }
    QString text = value.toString().trimmed();
    if (field.flags & (Fld::Link | Fld::FilePath) || (field.type == TFieldType::String && LooksLikeLink(text))) {
        ShowAddress(text, owner);
        return true;
    }
    ShowMemoEditor(field.caption, text,
                   {.editable = false, .richText = field.flags.testFlag(Fld::RichText), .owner = owner});
    return true;
}

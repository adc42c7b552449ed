/*
 * Gets a picture from a file that the user picks or by running the scanimage program, and reads
 * both with ReadPictureFile. A null image is the one sign of failure for the caller, since each
 * path shows its own message.
 */
#include "frame/dialogs/acquireimage.h"

#include "frame/dialogs/filechooser.h"
#include "frame/forms/grlmessage.h"
#include "platform/files/pictures.h"
#include "platform/forms/waitcursor.h"
#include "platform/system/shell.h"

#include <QStandardPaths>
#include <QTemporaryDir>

QString PictureFilter()
{
    return "Todas as imagens (*.bmp *.gif *.ico *.jpeg *.jpg *.png *.svg *.tif *.tiff *.webp);;Todos os ficheiros (*)";
}

static QImage FromFile(QWidget *owner)
{
    const QString name =
        ChooseFileToOpen({.title = "Abrir ficheiro de imagem", .filter = PictureFilter(), .owner = owner});
    // Giving up the choice is no error, so no message is shown.
    if (name.isEmpty())
        return {};
    const QImage picture = ReadPictureFile(name);
    if (picture.isNull())
        ShowGrlMessage("O ficheiro não é uma imagem:\r" + name, GrlKind::Warning, gbOk, {.owner = owner});
    return picture;
}

static QImage FromScanner(QWidget *owner)
{
    const QString program = QStandardPaths::findExecutable("scanimage");
    // The temporary folder and the scanned page are removed when the function ends; by then the
    // picture is in memory.
    const QTemporaryDir folder;
    const QString page = folder.filePath("page.png");
    const QStringList usual{"--format=png", "--output-file=" + page};
    QImage picture;
    if (!program.isEmpty()) {
        const TWaitCursor wait;
        // Many scanners start in black and white; some refuse to be told otherwise.
        for (const QStringList &wishes : {QStringList{"--mode=Color", "--resolution=200"}, QStringList()}) {
            // A failed run or an unreadable page leaves the picture null, which starts the second
            // attempt with the usual arguments alone.
            if (RunProgram(program, usual + wishes) == 0)
                picture = ReadPictureFile(page);
            if (!picture.isNull())
                break;
        }
    }
    if (picture.isNull())
        ShowGrlMessage("O scanner não respondeu.\rVerifique se está ligado.", GrlKind::Warning, gbOk, {.owner = owner});
    return picture;
}

QImage AcquireImage(PictureSource source, QWidget *owner)
{
    return source == PictureSource::File ? FromFile(owner) : FromScanner(owner);
}

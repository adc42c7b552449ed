/*
 * Gives each request a folder on the desktop and unpacks the attachments of its answer there.
 * UnpackReply works in a temporary folder inside that folder, so MakeReplyFolder has to come
 * first. Files move to their final place only after the whole archive is extracted.
 */
#include "support/requests/replyfolders.h"

#include "platform/files/archive.h"
#include "platform/files/moveover.h"
#include "platform/files/outputfile.h"
#include "platform/files/wholefile.h"

#include <QCoreApplication>
#include <QDir>
#include <QStandardPaths>
#include <QTemporaryDir>

static constexpr int MostFiles = 1000;
// That is 1073741824, which still fits the int in which it is computed; a larger shift would need
// a wider type.
static constexpr qint64 MostBytes = 1 << 30;

static QString BaseName()
{
    return "Suporte " + QCoreApplication::applicationName();
}

static QString RequestName(int number)
{
    return "Pedido Nº " + QString::number(number);
}

QString ReplyFolder(int number)
{
    const QString desktop = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation);
    return desktop.isEmpty() ? QString() : desktop + '/' + BaseName() + '/' + RequestName(number);
}

QString MakeReplyFolder(int number)
{
    const QString folder = ReplyFolder(number);
    if (folder.isEmpty())
        return "Erro ao obter \"Ambiente de trabalho\"";
    // Made in two steps so that the note can name the folder that failed. mkpath also succeeds for
    // a folder that exists.
    if (!QDir().mkpath(QFileInfo(folder).path()))
        return "Erro ao criar a pasta \"" + BaseName() + "\" no \"Ambiente de trabalho\"";
    if (!QDir().mkpath(folder))
        return "Erro ao criar a pasta \"" + RequestName(number) + "\" na pasta \"" + BaseName() + "\"";
    return {};
}

static bool MoveInto(const QString &folder, const QStringList &files)
{
    for (const QString &file : files) {
        // A hidden file would go unseen, and some tell a file manager what to do.
        const QString name = QFileInfo(file).fileName();
        // ".directory" arrives as "_.directory".
        const QString target = folder + (name.startsWith('.') ? "/_" : "/") + name;
        if (!MoveOver(file, target))
            return false;
    }
    return true;
}

QString UnpackReply(int number, const QByteArray &archive)
{
    const QString notKept = "Erro ao guardar os anexos na pasta \"" + RequestName(number) + "\"";
    const QString notUnpacked = "Erro ao descompactar os anexos para a pasta \"" + RequestName(number) + "\"";
    // Its destructor deletes the folder with the download and whatever was not moved, on every way
    // out.
    const QTemporaryDir work(ReplyFolder(number) + "/.anexos-XXXXXX");
    if (!work.isValid() || !QDir(work.path()).mkdir("ficheiros"))
        return notKept;
    try {
        const QString download = work.filePath("Anexos" + QString::number(number) + ".zip");
        SaveWholeFile(download, archive);
        // The number of entries is checked before any is extracted, and the callback below then
        // limits the unpacked bytes.
        if (archive.isEmpty() || ArchiveNames(download).size() > MostFiles)
            return notUnpacked;
        const QStringList files = ExtractArchive(download, work.filePath("ficheiros"),
                                                 [](qint64, qint64 total) { return total <= MostBytes; });
        return MoveInto(ReplyFolder(number), files) ? QString() : notUnpacked;
    } catch (const EOutputError &) {
        return notKept;
    } catch (const EArchiveError &) {
        return notUnpacked;
    }
}

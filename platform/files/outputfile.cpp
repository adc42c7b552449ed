/*
 * Saves files through QSaveFile and reports failures with the system's reason. writeData only
 * notes the first error in m_reason; Check raises it, and Commit flushes and checks before the
 * file gets its name.
 */
#include "platform/files/outputfile.h"

#include "platform/files/moveover.h"

#include <QDir>

#include <cerrno>

QString SaveFailure(const QString &fileName, int reason)
{
    const QString text = "O ficheiro \"" + QDir::toNativeSeparators(fileName) + "\" não foi guardado: ";
    switch (reason) {
    case ENOSPC:
    case EDQUOT:
    case EFBIG: return text + "não há espaço livre no disco.";
    case EACCES:
    case EPERM: return text + "não tem permissão para escrever nessa pasta.";
    case EROFS: return text + "o disco só deixa ler.";
    case ENOTDIR:
    case ENOENT: return text + "a pasta não existe.";
    default: return text + qt_error_string(reason);
    }
}

TOutputFile::TOutputFile(const QString &fileName) : QSaveFile(fileName)
{
    // Cleared so that an older error is not taken for the reason.
    errno = 0;
    if (!open(QIODevice::WriteOnly))
        throw EOutputError(SaveFailure(fileName, errno));
}

void TOutputFile::Check() const
{
    if (m_reason != 0)
        throw EOutputError(SaveFailure(fileName(), m_reason));
}

void TOutputFile::Commit()
{
    errno = 0;
    // A failure without a number becomes EIO, because 0 in m_reason means that all went well.
    if (!flush() && m_reason == 0)
        m_reason = errno != 0 ? errno : EIO;
    Check();
    if (!commit())
        throw EOutputError(SaveFailure(fileName(), errno));
    // The content got there before the name.
    ReachDisk(QFileInfo(fileName()).absolutePath());
}

qint64 TOutputFile::writeData(const char *data, qint64 length)
{
    errno = 0;
    const qint64 written = QSaveFile::writeData(data, length);
    // The first reason is kept, since later failures may only follow from it.
    if (written != length && m_reason == 0)
        m_reason = errno != 0 ? errno : EIO;
    return written;
}

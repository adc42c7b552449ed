#pragma once

#include "platform/network/transfer.h"

#include <QStringList>

struct TArchiveFile
{
    QString path;             // on disk
    QString name = {};        // in the archive, with "/" between folders; empty = the file's own name
    QByteArray content = {};  // without a path
};

// Zip archives. All raise EArchiveError; a cancelled or failed write leaves no archive, and what stood there before.
class EArchiveError : public ETransferError
{
public:
    using ETransferError::ETransferError;
};

void CreateArchive(const QString &archive, const QList<TArchiveFile> &files, const TTransferProgress &progress = {});
QStringList ArchiveNames(const QString &archive);
// Answers the paths of the files written. Names that would lead out of the folder are refused.
QStringList ExtractArchive(const QString &archive, const QString &folder, const TTransferProgress &progress = {});
// A content of more than maxSize bytes is refused, when that is given: a small archive can unpack to any size.
QByteArray ReadArchiveFile(const QString &archive, const QString &name, qint64 maxSize = 0);

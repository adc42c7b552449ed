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

enum class ArchiveReaders {
    Owner,  // only the account
    Usual   // whoever may read the account's other new files
};
void CreateArchive(const QString &archive, const QList<TArchiveFile> &files, const TTransferProgress &progress = {},
                   ArchiveReaders readers = ArchiveReaders::Owner);
QStringList ArchiveNames(const QString &archive);
// Answers the paths of the files written, which only the account can read. Refused are names that would lead out
// of the folder or through a link in it, and content that is out of all proportion to the archive.
QStringList ExtractArchive(const QString &archive, const QString &folder, const TTransferProgress &progress = {});
// Into memory: a larger file is refused.
QByteArray ReadArchiveFile(const QString &archive, const QString &name, qint64 largest = 64 << 20);

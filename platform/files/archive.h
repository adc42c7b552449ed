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
// Writes every file into the folder itself, under its plain name, and answers the paths. Only the account can read
// them. Links are left out and a name that repeats gets a number. Refused are names that try to leave the folder, and
// content that is out of all proportion to the archive.
QStringList ExtractArchive(const QString &archive, const QString &folder, const TTransferProgress &progress = {});
// One file, to a path of the caller's choice.
void ExtractArchiveFile(const QString &archive, const QString &name, const QString &path,
                        const TTransferProgress &progress = {});
// Unpacks everything into nothing, so that every checksum is compared.
void TestArchive(const QString &archive, const TTransferProgress &progress = {});
// Into memory: a larger file is refused.
QByteArray ReadArchiveFile(const QString &archive, const QString &name, qint64 largest = 64 << 20);

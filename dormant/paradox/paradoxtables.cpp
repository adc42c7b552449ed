/*
 * Finds the files that belong to the Paradox tables of a folder and checks that a table can be
 * read. The check first compares the file's size with its header and then reads each record
 * through the library.
 */
#include "dormant/paradox/paradoxtables.h"

#include <QDir>
#include <QSet>

extern "C" {
#include <paradox.h>
}

QStringList ParadoxFiles(const QString &folder, const QStringList &excludedTables)
{
    const QDir dir(folder);
    QSet<QString> tables;
    for (const QFileInfo &table : dir.entryInfoList({"*.db"}, QDir::Files)) {
        const QString name = table.completeBaseName().toUpper();
        if (!name.startsWith("_Q") && !excludedTables.contains(name, Qt::CaseInsensitive))
            tables << name;
    }
    static const QStringList neverTaken{"EXE", "COM", "BAT", "ZIP"};
    QStringList files;
    // A second pass takes the files that share a table's base name: with CLIENTES.DB come
    // CLIENTES.PX and CLIENTES.MB, but not CLIENTES.ZIP.
    for (const QFileInfo &file : dir.entryInfoList(QDir::Files, QDir::Name | QDir::IgnoreCase)) {
        if (tables.contains(file.completeBaseName().toUpper()) && !neverTaken.contains(file.suffix().toUpper()))
            files << file.filePath();
    }
    return files;
}

// The library believes the header, and reads past the end of a table that was cut short without a word.
static bool HasAllItsBlocks(const QString &fileName)
{
    QFile file(fileName);
    const QByteArray header = file.open(QFile::ReadOnly) ? file.read(0x58) : QByteArray();
    if (header.size() < 0x58)
        return false;
    const auto word = [&header](int offset) { return qint64(qFromLittleEndian<quint16>(header.constData() + offset)); };
    const qint64 headerSize = word(2);
    const qint64 blockSize = quint8(header[5]) * 1024;
    const qint64 blocks = word(12);
    // A header of 2048 bytes with 10 blocks of 4 KB needs at least 43008 bytes.
    return word(0) > 0 && word(0) <= blockSize && file.size() >= headerSize + blocks * blockSize;
}

bool VerifyParadoxTable(const QString &fileName)
{
    if (!HasAllItsBlocks(fileName))
        return false;
    // The empty handler keeps the library's messages quiet; PX_delete runs on each way out.
    const std::unique_ptr<pxdoc_t, decltype(&PX_delete)> table(
        PX_new2([](pxdoc_t *, int, const char *, void *) {}, nullptr, nullptr, nullptr), PX_delete);
    if (PX_open_file(table.get(), QFile::encodeName(fileName).constData()) < 0)
        return false;
    QByteArray record(PX_get_recordsize(table.get()), '\0');
    for (int i = 0; i < PX_get_num_records(table.get()); ++i) {
        if (!PX_get_record(table.get(), i, record.data()))
            return false;
    }
    return true;
}

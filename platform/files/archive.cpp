/*
 * Packs and unpacks zip archives with libzip and reports failures as EArchiveError. CreateArchive
 * gathers the sources, lets zip_close write them to a hidden folder, and then moves the result
 * over the target. The functions that unpack first let UnpackedSize hold the promised sizes
 * against the size of the archive, then send entries through ReadEntry, which hands the content on
 * in pieces to a file, to memory or just to a counter. Where progress is wanted, the TCount made
 * by Counter adds up these pieces and raises Cancelled when the caller's function answers false.
 */
#include "platform/files/archive.h"

#include "platform/files/moveover.h"
#include "platform/files/outputfile.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

#include <zip.h>

#include <sys/stat.h>

// The usual method packs at most 1032 to 1. What promises more was made to fill the memory or the disk.
constexpr qint64 HighestRatio = 1100;
// The library's own choice takes several times as long to save a tenth, and a backup is waited for.
constexpr int PackingLevel = 3;
constexpr QFile::Permissions OwnerOnly = QFile::ReadOwner | QFile::WriteOwner;

using TZip = std::unique_ptr<zip_t, decltype(&zip_discard)>;

static TZip Open(const QString &archive, int flags)
{
    int code = 0;
    zip_t *zip = zip_open(QFile::encodeName(archive).constData(), flags, &code);
    // ZIP_TRUNCATE marks an archive that is to be written, so its failure is told as a failed
    // save. Further down, a missing archive is kept apart from one that cannot be read.
    if (!zip && (flags & ZIP_TRUNCATE))
        throw EArchiveError(EArchiveError::Other, SaveFailure(archive, errno));
    if (!zip) {
        const bool missing = code == ZIP_ER_NOENT;
        throw EArchiveError(
            missing ? EArchiveError::NotFound : EArchiveError::Other,
            (missing ? "O arquivo não foi encontrado:\r" : "O ficheiro não é um arquivo zip ou está danificado:\r")
                + archive);
    }
    return {zip, zip_discard};
}

[[noreturn]] static void RefuseWrite(const QString &path, const QString &reason = {})
{
    throw EArchiveError(EArchiveError::DiskFull,
                        "Não foi possível gravar o ficheiro:\r" + path + (reason.isEmpty() ? "" : "\r\r" + reason));
}

namespace {

// The sources are read only in zip_close. The 0 after the size leaves the memory with the caller,
// so the content must stay alive and unchanged until then. Null stands for a file that cannot be
// read.
zip_source_t *SourceOf(const TArchiveFile &file, zip_t *zip)
{
    if (file.path.isEmpty())
        return zip_source_buffer(zip, file.content.constData(), zip_uint64_t(file.content.size()), 0);
    return QFileInfo(file.path).isReadable() ? zip_source_file(zip, QFile::encodeName(file.path).constData(), 0, -1)
                                             : nullptr;
}

// Packing these again takes long and saves nothing.
bool IsPacked(const QString &name)
{
    static const QStringList kinds =
        QString("gif png jpg jpeg z zip zoo arc lzh arj taz tgz lha rar ace cab gz gzip jar exe 7z mp3 wmv wma dvr avi")
            .split(' ');
    // Only the last ending counts: "a.tar.gz" is judged by "gz".
    return kinds.contains(QFileInfo(name).suffix(), Qt::CaseInsensitive);
}

// Shared by the two callbacks of CreateArchive: the one for progress sets cancelled, and the other
// passes it on to libzip. It must outlive zip_close, which calls both.
struct TWatch
{
    const TTransferProgress &progress;
    qint64 total;
    bool cancelled = false;
};

}  // namespace

void CreateArchive(const QString &archive, const QList<TArchiveFile> &files, const TTransferProgress &progress,
                   ArchiveReaders readers)
{
    // The archive is written out of others' sight, and takes the place of the old one when it is whole.
    const QTemporaryDir hidden(QFileInfo(archive).absolutePath() + "/.arquivo-XXXXXX");
    if (!hidden.isValid())
        throw EArchiveError(EArchiveError::Other, SaveFailure(archive, errno));
    // It lies beside the target because MoveOver renames, and a rename cannot cross file systems.
    // The folder is removed on leaving, also after an exception.
    const QString work = hidden.filePath("novo.zip");
    TZip zip = Open(work, ZIP_CREATE | ZIP_TRUNCATE);
    TWatch watch{progress, 0};
    for (const TArchiveFile &file : files) {
        const QFileInfo info(file.path);
        const QByteArray name = (file.name.isEmpty() ? info.fileName() : file.name).toUtf8();
        zip_source_t *source = SourceOf(file, zip.get());
        if (!source)
            throw EArchiveError(EArchiveError::NotFound, "Não foi possível ler o ficheiro:\r" + file.path);
        // With ZIP_FL_OVERWRITE a name that comes twice is no error: the later file takes the
        // place of the earlier.
        const zip_int64_t index =
            zip_file_add(zip.get(), name.constData(), source, ZIP_FL_ENC_UTF_8 | ZIP_FL_OVERWRITE);
        if (index < 0) {
            // The archive owns a source only once it has been added; until then it must be freed
            // here.
            zip_source_free(source);
            RefuseWrite(archive, zip_strerror(zip.get()));
        }
        zip_set_file_compression(zip.get(), zip_uint64_t(index), IsPacked(name) ? ZIP_CM_STORE : ZIP_CM_DEFLATE,
                                 PackingLevel);
        watch.total += file.path.isEmpty() ? file.content.size() : info.size();
    }
    // An answer other than 0 makes zip_close give up.
    zip_register_cancel_callback_with_state(
        zip.get(), [](zip_t *, void *state) { return int(static_cast<TWatch *>(state)->cancelled); }, nullptr, &watch);
    zip_register_progress_callback_with_state(
        zip.get(), 0.01,
        [](zip_t *, double done, void *state) {
            // done runs from 0 to 1: at 0.25 of 4000 bytes the caller is told 1000. These are
            // bytes before packing.
            auto &w = *static_cast<TWatch *>(state);
            if (w.progress && !w.progress(qint64(done * double(w.total)), w.total))
                w.cancelled = true;
        },
        nullptr, &watch);
    // The reading, packing and writing happen in this call, so a full disk or a source that fails
    // shows here. After a failure the handle is still ours, and zip_discard frees it.
    if (zip_close(zip.get()) != 0) {
        if (watch.cancelled)
            throw EArchiveError(EArchiveError::Cancelled, "Operação cancelada.");
        throw EArchiveError(EArchiveError::DiskFull,
                            SaveFailure(archive, zip_error_code_system(zip_get_error(zip.get()))));
    }
    // A successful zip_close has already freed the handle; without this, it would be freed twice.
    zip.release();
    // Done before the move, so that the archive never stands under its final name with wider
    // permissions.
    if (readers == ArchiveReaders::Owner)
        QFile::setPermissions(work, OwnerOnly);
    if (!MoveOver(work, archive))
        throw EArchiveError(EArchiveError::Other, SaveFailure(archive, errno));
}

QStringList ArchiveNames(const QString &archive)
{
    const TZip zip = Open(archive, ZIP_RDONLY);
    QStringList names;
    for (zip_int64_t i = 0; i < zip_get_num_entries(zip.get(), 0); ++i)
        names << QString::fromUtf8(zip_get_name(zip.get(), zip_uint64_t(i), 0));
    return names;
}

[[noreturn]] static void RefuseSize(const QString &archive)
{
    throw EArchiveError(EArchiveError::Other, "O arquivo contém um ficheiro demasiado grande:\r" + archive);
}

// What the archive says of an entry. ReadEntry holds it to that.
static qint64 EntrySize(zip_t *zip, zip_uint64_t index)
{
    // The cap of 2^60 keeps a huge promise from turning negative as qint64. An entry that cannot
    // be looked up counts as 0, and ReadEntry then refuses any content from it.
    zip_stat_t entry;
    return zip_stat_index(zip, index, 0, &entry) == 0 ? qint64(std::min<zip_uint64_t>(entry.size, quint64(1) << 60))
                                                      : 0;
}

static qint64 UnpackedSize(zip_t *zip, const QString &archive)
{
    // An archive of 1 MB may promise 1100 MB in all. The sum is compared after each entry, so that
    // many small ones cannot slip past together, and it stops growing at the first excess.
    const qint64 largest = QFileInfo(archive).size() * HighestRatio;
    qint64 total = 0;
    for (zip_int64_t i = 0; i < zip_get_num_entries(zip, 0); ++i) {
        total += EntrySize(zip, zip_uint64_t(i));
        if (total > largest)
            RefuseSize(archive);
    }
    return total;
}

static bool IsPlainFile(zip_t *zip, zip_uint64_t index)
{
    // Unix archivers keep the file's mode in the upper 16 bits of the attributes, where S_ISLNK
    // finds a link. Folders show by the sign at the end of their name.
    zip_uint8_t system = 0;
    zip_uint32_t attributes = 0;
    zip_file_get_external_attributes(zip, index, 0, &system, &attributes);
    const QByteArray name = zip_get_name(zip, index, 0);
    return !name.endsWith('/') && !name.endsWith('\\') && !(system == ZIP_OPSYS_UNIX && S_ISLNK(attributes >> 16));
}

// Where an entry goes, beside those that were written before it.
static QString PlainPath(const QString &folder, const QString &entry, const QStringList &written)
{
    // Some archivers of Windows part folders with its own sign.
    const QString name = QDir::cleanPath(QString(entry).replace('\\', '/'));
    const QFileInfo plain(name);
    // Only the last part of the name is used: "a/x.txt" and "b/x.txt" become "x.txt" and "x
    // (2).txt". The comparison is with this run's files alone, so a file that stood in the folder
    // before is replaced.
    QString path = folder + '/' + plain.fileName();
    const QString ending = plain.suffix().isEmpty() ? QString() : '.' + plain.suffix();
    for (int number = 2; written.contains(path); ++number)
        path = folder + '/' + plain.completeBaseName() + " (" + QString::number(number) + ')' + ending;
    // cleanPath has already folded the inner steps, "a/../../x" into "../x", so looking at the
    // beginning is enough. A path where a link already stands is refused too.
    if (name.startsWith("../") || name == ".." || name == "." || name.isEmpty() || QDir::isAbsolutePath(name)
        || name.contains(':') || QFileInfo(path).isSymbolicLink())
        throw EArchiveError(EArchiveError::Other, "O arquivo contém um nome de ficheiro que não é aceite:\r" + name);
    return path;
}

// Hands the entry's content on in pieces.
static void ReadEntry(zip_t *zip, zip_uint64_t index, const QString &archive,
                      const std::function<void(const char *, qint64)> &keep)
{
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(zip, index, 0), zip_fclose);
    const auto refuse = [&archive] {
        throw EArchiveError(EArchiveError::Other, "O ficheiro não é um arquivo zip ou está danificado:\r" + archive);
    };
    if (!file)
        refuse();
    std::vector<char> buffer(64 * 1024);
    // Starts at the promised size and falls with each piece. With 100,000 promised, pieces of
    // 65,536 and 34,464 leave 0, and one byte more is refused before it is handed on.
    for (qint64 left = EntrySize(zip, index);;) {
        const zip_int64_t length = zip_fread(file.get(), buffer.data(), buffer.size());
        left -= length;
        if (length < 0 || left < 0)
            refuse();
        // The loop must read on until this 0: libzip compares the checksum at the end of the
        // content and reports a mismatch as a negative length.
        if (length == 0)
            return;
        keep(buffer.data(), length);
    }
}

using TCount = std::function<void(qint64 bytes)>;

static TCount Counter(qint64 total, const TTransferProgress &progress)
{
    // The running sum lives inside the function object, so it must be passed on by reference: a
    // copy would count on its own. progress is only referred to and must outlive the counter.
    return [total, &progress, done = qint64(0)](qint64 bytes) mutable {
        done += bytes;
        if (progress && !progress(done, total))
            throw EArchiveError(EArchiveError::Cancelled, "Operação cancelada.");
    };
}

static void WriteEntry(zip_t *zip, zip_uint64_t index, const QString &archive, const QString &path, const TCount &count)
{
    // An exception before Commit leaves whatever stood at the path untouched. Only EOutputError is
    // translated; a cancellation from count or a damaged entry from ReadEntry passes through as it
    // is.
    try {
        TOutputFile file(path);
        file.setPermissions(OwnerOnly);
        ReadEntry(zip, index, archive, [&](const char *data, qint64 length) {
            file.write(data, length);
            file.Check();
            count(length);
        });
        file.Commit();
    } catch (const EOutputError &error) {
        throw EArchiveError(EArchiveError::DiskFull, error.Text());
    }
}

QStringList ExtractArchive(const QString &archive, const QString &folder, const TTransferProgress &progress)
{
    const TZip zip = Open(archive, ZIP_RDONLY);
    // Measured before the folder is made, so an archive refused for its size writes nothing. When
    // a later entry fails or is cancelled, the files already finished stay.
    const TCount count = Counter(UnpackedSize(zip.get(), archive), progress);
    QDir().mkpath(folder);
    QStringList written;
    for (zip_uint64_t i = 0; i < zip_uint64_t(zip_get_num_entries(zip.get(), 0)); ++i) {
        if (!IsPlainFile(zip.get(), i))
            continue;
        written << PlainPath(folder, QString::fromUtf8(zip_get_name(zip.get(), i, 0)), written);
        WriteEntry(zip.get(), i, archive, written.last(), count);
    }
    return written;
}

static zip_uint64_t Locate(zip_t *zip, const QString &name)
{
    // The case of the letters does not matter.
    const zip_int64_t index = zip_name_locate(zip, name.toUtf8().constData(), ZIP_FL_NOCASE);
    if (index < 0)
        throw EArchiveError(EArchiveError::NotFound, "O arquivo não contém o ficheiro \"" + name + "\".");
    return zip_uint64_t(index);
}

void ExtractArchiveFile(const QString &archive, const QString &name, const QString &path,
                        const TTransferProgress &progress)
{
    const TZip zip = Open(archive, ZIP_RDONLY);
    const zip_uint64_t index = Locate(zip.get(), name);
    // The total told to progress is that of the whole archive, not of this entry.
    WriteEntry(zip.get(), index, archive, path, Counter(UnpackedSize(zip.get(), archive), progress));
}

void TestArchive(const QString &archive, const TTransferProgress &progress)
{
    // ZIP_CHECKCONS adds stricter checks of the archive's structure on opening; the loop then
    // checks the contents.
    const TZip zip = Open(archive, ZIP_RDONLY | ZIP_CHECKCONS);
    const TCount count = Counter(UnpackedSize(zip.get(), archive), progress);
    for (zip_uint64_t i = 0; i < zip_uint64_t(zip_get_num_entries(zip.get(), 0)); ++i)
        ReadEntry(zip.get(), i, archive, [&count](const char *, qint64 length) { count(length); });
}

QByteArray ReadArchiveFile(const QString &archive, const QString &name, qint64 largest)
{
    const TZip zip = Open(archive, ZIP_RDONLY);
    const zip_uint64_t index = Locate(zip.get(), name);
    // UnpackedSize is called for its own refusal: its total includes this entry and so is never
    // the smaller. Since ReadEntry holds the content to the promised size, this also limits the
    // memory used below.
    if (EntrySize(zip.get(), index) > std::min(largest, UnpackedSize(zip.get(), archive)))
        RefuseSize(archive);
    QByteArray content;
    ReadEntry(zip.get(), index, archive, [&](const char *data, qint64 length) { content.append(data, length); });
    return content;
}

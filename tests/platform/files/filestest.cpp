/*
 * Drives the archive, barcode and picture functions with small inputs and checks what comes out by
 * a second route. The archive tests build a zip from files or memory, then list, read or extract
 * it again and look at the folder that results. Barcodes are drawn into a PNG and read back by the
 * outside program zbarimg, so that program must be installed. Each archive or barcode test makes
 * its own temporary folder, so none depends on what another left behind.
 */
#include "platform/files/archive.h"
#include "platform/files/pictures.h"
#include "platform/paper/barcode.h"
#include "tests/support/paths.h"
#include "tests/support/picture.h"

#include <gtest/gtest.h>

#include <QPainter>
#include <QTemporaryDir>

#include <zip.h>

// A failed ASSERT returns from this helper, not from the test that called it, which goes on
// without the file. The file is closed as the function ends, so the caller finds all its content
// on disk.
static void Write(const QString &path, const QByteArray &content)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
}

// Blocks until the program ends and keeps just its standard output. A program that cannot be
// started yields an empty array, so the comparison in the test fails instead of hanging.
static QByteArray Output(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.start(program, arguments);
    process.waitForFinished();
    return process.readAllStandardOutput();
}

TEST(Archive, FilesComeBackUnderTheirNames)
{
    QTemporaryDir folder;
    Write(folder.filePath("a.txt"), "um");
    Write(folder.filePath("b.txt"), QByteArray(1'000'000, 'b'));
    const QString archive = folder.filePath("cópia.zip");
    // The three entries cover a file stored under another name, a file stored under its own, and
    // content given from memory with an empty path.
    CreateArchive(
        archive,
        {{folder.filePath("a.txt"), "pasta/Açafrão.txt"}, {folder.filePath("b.txt")}, {{}, "x/b.txt", "da memória"}});
    EXPECT_EQ(ArchiveNames(archive), QStringList({"pasta/Açafrão.txt", "b.txt", "x/b.txt"}));
    // The case of the name does not matter in the search. The size tells the two candidates apart:
    // b.txt has a million bytes, x/b.txt a few letters.
    EXPECT_EQ(ReadArchiveFile(archive, "B.TXT").size(), 1'000'000);
    const QStringList written = ExtractArchive(archive, folder.filePath("fora"));
    ASSERT_EQ(written.size(), 3);
    // Extraction drops the folders of the stored names, so b.txt and x/b.txt want the same place
    // and one of them becomes "b (2).txt" instead of overwriting the other.
    EXPECT_EQ(QDir(folder.filePath("fora")).entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
              QStringList({"Açafrão.txt", "b (2).txt", "b.txt"}));
    QFile first(written.first());
    ASSERT_TRUE(first.open(QFile::ReadOnly));
    EXPECT_EQ(first.readAll(), "um");

    // A million equal letters shrink to almost nothing when compressed. Under a name that ends in
    // .JPG the same letters must stay above a million bytes, which shows that the name decides
    // whether an entry is compressed.
    EXPECT_LT(QFileInfo(archive).size(), 10'000);
    CreateArchive(archive, {{folder.filePath("b.txt"), "foto.JPG"}});
    EXPECT_GT(QFileInfo(archive).size(), 1'000'000) << "a kind that is packed already";
}

TEST(Archive, CancelledOrFailedWriteLeavesTheOldArchive)
{
    QTemporaryDir folder;
    Write(folder.filePath("a.txt"), QByteArray(5'000'000, 'a'));
    const QString archive = folder.filePath("x.zip");
    CreateArchive(archive, {{folder.filePath("a.txt"), "velho"}});
    // A progress function that returns false stops the writing, and the caller learns of it by the
    // same exception as for a source file that does not exist.
    EXPECT_THROW(CreateArchive(archive, {{folder.filePath("a.txt"), "novo"}}, [](qint64, qint64) { return false; }),
                 EArchiveError);
    EXPECT_THROW(CreateArchive(archive, {{folder.filePath("falta.txt"), "novo"}}), EArchiveError);
    EXPECT_EQ(ArchiveNames(archive), QStringList("velho"));
    // The two files are a.txt and x.zip. A half-written archive left beside them would make three.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 2);
}

TEST(Archive, NamesCannotLeaveTheFolder)
{
    QTemporaryDir folder;
    Write(folder.filePath("a.txt"), "um");
    // The names try a step upwards with either slash, an absolute path, and a climb behind a
    // harmless start: x/../../fora.txt enters x, leaves it and then goes one further up.
    // CreateArchive takes them as they are; the refusal is expected when extracting.
    for (const char *name : {"../fora.txt", "..\\fora.txt", "/tmp/fora.txt", "x/../../fora.txt"}) {
        CreateArchive(folder.filePath("mau.zip"), {{folder.filePath("a.txt"), name}});
        EXPECT_THROW(ExtractArchive(folder.filePath("mau.zip"), folder.filePath("dentro")), EArchiveError) << name;
        EXPECT_FALSE(QFile::exists(folder.filePath("fora.txt")));
    }
    // A text file is no archive, and that is reported by an exception rather than by an empty list
    // of names.
    EXPECT_THROW(ArchiveNames(folder.filePath("a.txt")), EArchiveError);
}

TEST(Archive, LinksInTheFolderAreNotFollowed)
{
    QTemporaryDir folder;
    QDir(folder.path()).mkdir("dentro");
    Write(folder.filePath("alvo.txt"), "meu");
    // The links exist before the extraction and bear names that the entries ask for: one leads to
    // a file outside "dentro", the other to the folder above it.
    QFile::link(folder.filePath("alvo.txt"), folder.filePath("dentro/ficheiro"));
    QFile::link(folder.path(), folder.filePath("dentro/pasta"));
    for (const char *name : {"ficheiro", "pasta/ficheiro"}) {
        CreateArchive(folder.filePath("mau.zip"), {{{}, name, "de outro"}});
        EXPECT_THROW(ExtractArchive(folder.filePath("mau.zip"), folder.filePath("dentro")), EArchiveError) << name;
        // The target holds the three bytes of "meu". Had the entry been written through a link,
        // its size would be the eight of "de outro".
        EXPECT_EQ(QFileInfo(folder.filePath("alvo.txt")).size(), 3) << name;
    }
}

TEST(Archive, AFewBytesCannotFillMemoryOrDisk)
{
    QTemporaryDir folder;
    const QString archive = folder.filePath("bomba.zip");
    const QByteArray zeros(4'000'000, '\0');
    zip_t *zip = zip_open(QFile::encodeName(archive).constData(), ZIP_CREATE, nullptr);
    // The last argument of zip_source_buffer leaves the memory with the caller, and libzip reads
    // it as late as zip_close, so zeros has to live until then.
    zip_file_add(zip, "a", zip_source_buffer(zip, zeros.constData(), zip_uint64_t(zeros.size()), 0), 0);
    ASSERT_EQ(zip_set_file_compression(zip, 0, ZIP_CM_BZIP2, 9), 0);
    ASSERT_EQ(zip_close(zip), 0);
    const auto expectRefused = [&] {
        EXPECT_THROW(ReadArchiveFile(archive, "a"), EArchiveError);
        // The progress function notes the bytes done and returns true, so it does not cancel
        // anything itself. If written is still 0 afterwards, the refusal came before any progress
        // was reported.
        qint64 written = 0;
        EXPECT_THROW(
            ExtractArchive(archive, folder.filePath("fora"), [&](qint64 done, qint64) { return written = done, true; }),
            EArchiveError);
        EXPECT_EQ(written, 0);
    };
    expectRefused();

    // The same, saying that it holds ten bytes.
    QFile file(archive);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    // The hex bytes are 4,000,000 and 10 as little-endian numbers of four bytes. Both have the
    // same length, so the offsets within the zip stay right, and replace changes each place where
    // the size is recorded. The old content is read in full before Write empties the file.
    Write(archive, file.readAll().replace(QByteArray::fromHex("00093d00"), QByteArray::fromHex("0a000000")));
    expectRefused();

    // The same zeros packed by CreateArchive are accepted, so four million bytes alone are no
    // reason to refuse. The third argument of ReadArchiveFile is a limit, and one byte below the
    // true size is enough to throw.
    CreateArchive(archive, {{{}, "a", zeros}});
    EXPECT_EQ(ReadArchiveFile(archive, "a").size(), zeros.size());
    EXPECT_THROW(ReadArchiveFile(archive, "a", zeros.size() - 1), EArchiveError);
}

TEST(Archive, OtherAccountsCannotReadIt)
{
    QTemporaryDir folder;
    const QString archive = folder.filePath("cópia.zip");
    const QFile::Permissions others = QFile::ReadGroup | QFile::ReadOther;
    Write(archive, "de ontem");
    // The old file is opened to other accounts first, so the test would notice if the new archive
    // took over the permissions of the one it replaces.
    QFile::setPermissions(archive, QFile::permissions(archive) | others);
    CreateArchive(archive, {{{}, "dados.fbk", "segredos"}});
    EXPECT_FALSE(QFile::permissions(archive) & others);
    // An extracted file must be as closed as the archive was, for it holds the same secrets.
    EXPECT_FALSE(QFile::permissions(ExtractArchive(archive, folder.path()).first()) & others);
}

TEST(Barcode, ReadersReadThem)
{
    QTemporaryDir folder;
    const QByteArray invoice =
        "A:123456789*B:999999990*C:PT*D:FS*E:N*F:20190812*G:FS CDVF/12345*H:CDF7T5HD-12345*I1:PT*I7:0.65*I8:0.15*N:0.15*O:0.80*Q:YhGV*R:9999*S:NU;0.80";
    const QString file = folder.filePath("qr.png");
    const QImage qr = QrCodeImage(invoice);
    // The 53 modules and a quiet margin of four on either side make 61, and at four pixels each
    // the picture must be at least 244 wide.
    EXPECT_GE(qr.width(), (53 + 8) * 4) << "version 9 has 53 modules";
    qr.save(file);
    EXPECT_EQ(Output("zbarimg", {"-q", "--raw", file}).trimmed(), invoice);

    // What is read equals what was drawn except for EAN-13, which gets its check digit added. With
    // weights 1 and 3 in turn, the digits of 560123456789 sum to 118, so 2 is appended to reach
    // 120.
    const struct
    {
        TBarcode kind;
        const char *text;
        const char *read;
    } cases[] = {
        {TBarcode::Code39, "ART-0042", "ART-0042"},
        {TBarcode::Code128, "Artigo 42/b", "Artigo 42/b"},
        {TBarcode::Ean13, "560123456789", "5601234567892"},
    };
    for (const auto &c : cases) {
        QImage image(700, 200, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        DrawBarcode(painter, QRectF(60, 30, 580, 140), c.kind, c.text);
        // Painting has to end before the image is saved and the next one is made.
        painter.end();
        image.save(file);
        EXPECT_EQ(Output("zbarimg", {"-q", "--raw", file}).trimmed(), c.read);
    }
    QImage image(10, 10, QImage::Format_RGB32);
    QPainter painter(&image);
    EXPECT_THROW(DrawBarcode(painter, image.rect(), TBarcode::Ean13, "letras"), std::invalid_argument);
}

TEST(Pictures, AreReadByTheirContent)
{
    QImage picture(40, 20, QImage::Format_ARGB32);
    // JPEG has no transparency, so this picture also shows what WritePicture puts behind it: the
    // check below expects white.
    picture.fill(Qt::transparent);
    for (const char *format : {"PNG", "JPG", "BMP"}) {
        const QByteArray data = WritePicture(picture, format);
        EXPECT_EQ(ReadPicture(data).size(), picture.size()) << format;
        EXPECT_EQ(PictureSuffix(data), QString(format).toLower());
    }
    EXPECT_EQ(ReadPicture(WritePicture(picture, "JPG")).pixelColor(5, 5), QColor(Qt::white));
    // With a limit of 10, the 40 by 20 picture becomes 10 by 5 and keeps its proportions.
    EXPECT_EQ(ReadPicture(WritePicture(picture, "PNG", 10)).size(), QSize(10, 5));
    EXPECT_FALSE(ReadPicture("<svg xmlns='http://www.w3.org/2000/svg' width='8' height='8'/>").isNull());
    // Nearly 50 million pixels take about 200 million bytes at four each, so a decoder with a low
    // limit on memory would refuse a photo of this size.
    QImage photo(8160, 6120, QImage::Format_Grayscale8);
    photo.fill(Qt::gray);
    EXPECT_EQ(ReadPicture(WritePicture(photo.convertToFormat(QImage::Format_RGB32), "JPG")).size(), photo.size());
    EXPECT_TRUE(ReadPicture("nada disto").isNull());
    const QByteArray bitmap = WritePicture(picture, "BMP");
    // The length goes into the header byte by byte, so its order is fixed here whatever the
    // processor uses. Eight bytes in all stand before the bitmap, and ReadPicture has to get past
    // them.
    const quint32 length = qToLittleEndian(quint32(bitmap.size()));
    const QByteArray old =
        QByteArray::fromHex("01000001") + QByteArray(reinterpret_cast<const char *>(&length), 4) + bitmap;
    EXPECT_EQ(ReadPicture(old).size(), picture.size()) << "as older databases keep it";
}

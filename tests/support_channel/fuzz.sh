#!/usr/bin/env bash
# fuzz.sh [SECONDS]: fuzzes the readers of what the support server sends. Needs the build of ./check --sanitize; what
# breaks them is left in build/fuzz.
set -euo pipefail
cd "$(dirname "$0")/../.."
mkdir -p build/fuzz/corpus
clang++-19 -std=c++20 -O1 -g -fPIC -fsanitize=fuzzer,address,undefined -fno-sanitize-recover=undefined -w -I. \
    $(pkg-config --cflags Qt6Widgets Qt6Network) -include QtCore -include QtGui -x c++ - -x none -o build/fuzz/readers \
    build/sanitize/libplatform.a $(pkg-config --libs Qt6Widgets Qt6Network libgcrypt zlib libzip) -lfbclient <<'END'
#include "platform/files/archive.cpp"
#include "support/protocol/convertdata.cpp"
#include "support/protocol/serpent.cpp"
#include "support/protocol/zorcomaux.cpp"
#include "support/richtext/rtfpicture.cpp"
#include "support/richtext/rtfreader.cpp"
#include "support/richtext/rtftokens.cpp"
#include "support/richtext/rtfwriter.cpp"

// Whether it is refused or not, an archive leaves nothing but plain files, and those in their folder.
static void Unpack(const QByteArray &data)
{
    const QTemporaryDir around;
    QFile archive(around.filePath("anexos.zip"));
    archive.open(QFile::WriteOnly);
    archive.write(data);
    archive.close();
    const QString folder = around.filePath("a/b");
    try {
        ArchiveNames(archive.fileName());
        ExtractArchive(archive.fileName(), folder);
    } catch (const EArchiveError &) {
    }
    archive.remove();
    QDirIterator left(around.path(), QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                      QDirIterator::Subdirectories);
    while (left.hasNext()) {
        const QFileInfo entry = left.nextFileInfo();
        const bool plain = entry.path() == folder && entry.isFile() && !entry.isSymLink() && !entry.isExecutable();
        if (!plain && entry.filePath() != folder && entry.filePath() != around.filePath("a"))
            abort();
    }
}

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    new QGuiApplication(*argc, *argv);
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const char *bytes, size_t size)
{
    const QByteArray data(bytes, qsizetype(size));
    try {
        if (IsRtf(data)) {
            QTextDocument document;
            QTextCursor cursor(&document);
            InsertRtf(cursor, data);
            document.setTextWidth(600);
            document.size();
            WriteRtf(document);
        } else if (IsMultipart(data)) {
            SerpentDecryptString("phrase", GetMultipartText(data, "json"));
            GetMultipartFile(data, "ficheiro");
        } else if (data.startsWith("PK")) {
            Unpack(data);
        } else if (data.startsWith('{')) {
            DecodeJson(ParseAnswer(data), "phrase");
            GetDataSet(ParseAnswer(data), {});
        } else {
            ZDecompressStream(data, 1 << 20);
        }
    } catch (const EUnreadable &) {
    }
    return 0;
}
END
cd build/fuzz
bitmap=28000000010000000100000001001800$(printf '0%.0s' {1..48})0000ff00
printf '%s' '{\rtf1\uc1{\fonttbl{\f0 Arial;}}{\colortbl;\red9\green1\blue2;}\pard\qc{\*\pn\pnlvlblt}\f0\fs20\cf1\b a\u937?\tab\line\par' \
    '{\field{\*\fldinst HYPERLINK "http://a"}{\fldrslt\plain b}}\ls1\par{\pict\dibitmap0\picwgoal90\pichgoal90 ' "$bitmap}\\bin1 x}" >corpus/text
printf '%s' '{\rtf1{\pict\wmetafile8 ' "$(printf '0%.0s' {1..36})24000000430f$(printf '0%.0s' {1..44})$bitmap}}" >corpus/metafile
printf -- '-----a\r\nname="json"\r\n\r\nYWJj\r\n-----a\r\nform-data; name="ficheiro"; Content-Type: \r\n\r\nPK\r\n-----a--\r\n' >corpus/parts
printf '%s' '{"RESULT":{"RESULT":"T0s="},"DataSet":{"Fields":"QTtC","A_T":"ZnREYXRl","B_T":"ZnRCbG9i","DataSetCount":"MQ==",' \
    '"IndexFields":"QTtC"},"Records":{"Fields":"QTtC","Record_1":{"A":"MS0yLTIwMjQ=","B":"AA=="}}}' >corpus/rows
printf '\x78\x9c\x4b\x4c\x4a\x06\x00\x02\x4d\x01\x27' >corpus/packed
python3 - <<'END'
import zipfile
for count, name in enumerate(["pasta/a.txt", "../fora", "p\\..\\..\\fora", "/fora", "ç/", ".a", "ligação"]):
    with zipfile.ZipFile(f"corpus/zip{count}", "w", count % 2 * zipfile.ZIP_DEFLATED) as archive:
        archive.writestr("a.txt", "a" * 99)
        entry = zipfile.ZipInfo(name)
        entry.external_attr = (0o120777 if name == "ligação" else 0o100755) << 16
        with archive.open(entry, "w", force_zip64=count % 3 == 0) as content:
            content.write(b"../x")
END
QT_QPA_PLATFORM=offscreen ASAN_OPTIONS=detect_leaks=0 ./readers -max_total_time="${1:-180}" -timeout=20 -max_len=8000 corpus

/*
 * Writes rows to text, dBase and Paradox files and checks the bytes, or what another reader gets
 * from them. Rows go through Create, AddRow and Finish in that order, and the file appears under
 * its name only with Finish. Further tests drop a writer before Finish, let the disk seem full and
 * write texts that a spreadsheet could take for formulas. The locale, the file size limit and the
 * signal handling hold for the whole process, so they are put back after use.
 */
#include "platform/files/outputfile.h"
#include "screens/output/rowsfile.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

#include <csignal>

#include <sys/resource.h>

extern "C" {
#include <paradox.h>
}

class RowsFileTest : public testing::Test
{
protected:
    RowsFileTest()
    {
        // This name is longer than the ten characters that a dBase field name can have.
        TField date{"DATA DE EMISSÃO", TFieldType::Date};
        TField value{"VALOR", TFieldType::Float};
        value.displayFormat = "0.00 €";
        columns = {{"NOME", TFieldType::String, 8}, value, {"QTD", TFieldType::Integer}, date};
        QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
    }
    ~RowsFileTest() override { QLocale::setDefault(QLocale::C); }

    // The first format that starts with the text wins, so "Separ" is enough where any of the
    // separated formats will do. An unknown one throws and fails the test.
    static const TRowsFormat &Format(const QString &filter)
    {
        for (const TRowsFormat &format : RowsFormats()) {
            if (format.filter.startsWith(filter))
                return format;
        }
        throw std::invalid_argument(filter.toStdString());
    }

    QByteArray Write(const QString &filter, const QString &name)
    {
        const auto file = TRowsFile::Create(Format(filter), folder.filePath(name), columns);
        // The name has exactly the 8 characters of its column. The second row has an empty text, a
        // negative number and two nulls.
        file->AddRow({"Açor \"1\"", 1234.5, 7, QDateTime(QDate(2024, 2, 29), QTime(0, 0))});
        file->AddRow({"", QVariant(), -5, QVariant()});
        EXPECT_FALSE(QFile::exists(folder.filePath(name)));
        file->Finish();
        // The writer still exists while the file is read, so Finish itself must have completed it,
        // not the destructor.
        QFile written(folder.filePath(name));
        EXPECT_TRUE(written.open(QIODevice::ReadOnly));
        return written.readAll();
    }

    QTemporaryDir folder;
    std::vector<TField> columns;
};

TEST_F(RowsFileTest, TextFormats)
{
    // \xe7 and \x80 are ç and € in Windows-1252; the DOS file has ç as \x87 and goes without the
    // €. Between commas an amount needs quotes because of its decimal comma. Plain text has fixed
    // widths of 8, 15, 10 and 10, filled with zeros for numbers, even for a null, and with blanks
    // for texts and dates.
    const struct
    {
        const char *filter;
        QByteArray text;
    } cases[] = {
        {"Separ. por ';' (*", "\"A\xe7or \"\"1\"\"\";1234,50 \x80;7;29-02-2024\r\n\"\";;-5;\r\n"},
        {"Separ. por ',' (*", "\"A\xe7or \"\"1\"\"\",\"1234,50 \x80\",7,29-02-2024\r\n\"\",,-5,\r\n"},
        {"Separ. por ';' - DOS", "\"A\x87or \"\"1\"\"\";1234,50;7;29-02-2024\r\n\"\";;-5;\r\n"},
        {"Texto Simples (*",
         "A\xe7or \"1\""
         "0000001234,50 \x80"
         "0000000007"
         "29-02-2024\r\n"
         "        "
         "000000000000000"
         "00000000-5"
         "          \r\n"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.filter);
        EXPECT_EQ(Write(c.filter, "t.txt"), c.text);
        // Write expects no file of that name before Finish, so the next format needs a clean
        // folder.
        QFile::remove(folder.filePath("t.txt"));
    }
}

TEST_F(RowsFileTest, DBaseIsReadByAnotherProgram)
{
    Write("dBase", "t.dbf");
    QProcess reader;
    reader.start("dbview", {"--browse", "--delimiter", "|", "--trim", folder.filePath("t.dbf")});
    ASSERT_TRUE(reader.waitForFinished()) << "dbview is missing";
    EXPECT_EQ(reader.readAllStandardOutput(), "A\xe7or \"1\"|1234.5000|7|20240229|\n||-5||\n");
}

TEST_F(RowsFileTest, ParadoxIsReadBack)
{
    Write("Paradox", "t.db");
    pxdoc_t *table = PX_new();
    ASSERT_EQ(PX_open_file(table, QFile::encodeName(folder.filePath("t.db")).constData()), 0);
    ASSERT_EQ(PX_get_num_records(table), 2);
    // 8 bytes of text, then a number, an integer and a date.
    char record[24];
    double value = 0;
    long quantity = 0;
    long day = 0;
    PX_get_record(table, 0, record);
    EXPECT_EQ(QByteArray(record, 8), "A\xe7or \"1\"");
    // The result is 1 for a value and 0 for a null, as the second record shows below.
    EXPECT_EQ(PX_get_data_double(table, record + 8, 8, &value), 1);
    PX_get_data_long(table, record + 16, 4, &quantity);
    PX_get_data_long(table, record + 20, 4, &day);
    EXPECT_EQ(value, 1234.5);
    EXPECT_EQ(quantity, 7);
    int year, month, dayOfMonth;
    // Paradox counts days from 1 January of year 1, which is day 1; the addition turns that into
    // the Julian day number the function takes.
    PX_SdnToGregorian(day + 1721425, &year, &month, &dayOfMonth);
    EXPECT_EQ(QDate(year, month, dayOfMonth), QDate(2024, 2, 29));
    PX_get_record(table, 1, record);
    EXPECT_EQ(PX_get_data_double(table, record + 8, 8, &value), 0) << "an empty value";
    PX_get_data_long(table, record + 16, 4, &quantity);
    EXPECT_EQ(quantity, -5);
    PX_close(table);
    PX_delete(table);
}

TEST_F(RowsFileTest, NothingIsLeftOfAnUnfinishedFile)
{
    for (const char *filter : {"Separ", "dBase", "Paradox"}) {
        SCOPED_TRACE(filter);
        // The writer is a temporary, destroyed at the end of this statement without Finish.
        TRowsFile::Create(Format(filter), folder.filePath("t.x"), columns)->AddRow({"a", 1, 2, QVariant()});
        // Hidden entries count too, so a leftover working file with a dot name would be found.
        EXPECT_TRUE(QDir(folder.path()).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));
        EXPECT_THROW(TRowsFile::Create(Format(filter), folder.filePath("missing/t.x"), columns), EOutputError);
    }
}

TEST_F(RowsFileTest, AFullDiskIsTold)
{
    const auto write = [this](const char *filter) {
        const auto file = TRowsFile::Create(Format(filter), folder.filePath("t.x"), columns);
        for (int row = 0; row < 200; ++row)
            file->AddRow({"a", 1, 2, QVariant()});
        file->Finish();
    };
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // By default this signal ends the process when a write passes the size limit. Ignored, the
    // write fails with an error, as on a full disk.
    const auto signal = std::signal(SIGXFSZ, SIG_IGN);
    for (const char *filter : {"Separ", "dBase", "Paradox"}) {
        SCOPED_TRACE(filter);
        // A first run without a limit tells the full size, from which the limits below are taken.
        write(filter);
        const qint64 size = QFileInfo(folder.filePath("t.x")).size();
        QFile::remove(folder.filePath("t.x"));
        // Also where only the last bytes lack room.
        for (const qint64 room : {size / 2, size - 1}) {
            // Only the soft limit is lowered; the hard one stays, so the old value can be set
            // again.
            const rlimit little{rlim_t(room), usual.rlim_max};
            setrlimit(RLIMIT_FSIZE, &little);
            EXPECT_THROW(write(filter), EOutputError) << room;
            setrlimit(RLIMIT_FSIZE, &usual);
            EXPECT_FALSE(QFile::exists(folder.filePath("t.x")));
            // Keeps a file left by a failed check from disturbing the next round.
            QFile::remove(folder.filePath("t.x"));
        }
    }
    std::signal(SIGXFSZ, signal);
}

TEST_F(RowsFileTest, TextsDoNotRunAsFormulas)
{
    // A blank before the sign does not hide a formula, while a negative number, a lone minus and a
    // telephone number stay as they are. Marked texts get an apostrophe inside the quotes.
    const struct
    {
        const char *text;
        bool marked;
    } cases[] = {
        {"=1+1", true},  {" =A1", true},       {"@SUM(A1)", true}, {"+cmd|' /C x'!A0", true},
        {"-2+A1", true}, {"-1 234,50", false}, {"-", false},       {"+351 (239) 123", false},
        {"a=b", false},
    };
    for (const auto &c : cases) {
        const auto file = TRowsFile::Create(Format("Separ. por ';' (*"), folder.filePath("a.csv"), {columns[0]});
        file->AddRow({c.text});
        file->Finish();
        QFile written(folder.filePath("a.csv"));
        ASSERT_TRUE(written.open(QIODevice::ReadOnly));
        EXPECT_EQ(written.readAll(), QByteArray(c.marked ? "\"'" : "\"") + c.text + "\"\r\n") << c.text;
    }
}

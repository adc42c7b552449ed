/*
 * Writes rows to a file as delimited or fixed-width text, dBase or Paradox, each in the Windows or
 * the DOS code page. TRowsFile::Create picks the writer; the caller then hands each row to AddRow,
 * with values in the order of the columns, and calls Finish once at the end. Without Finish the
 * export isn't completed: it is what commits the file or moves it to its name. The writers share
 * Encoded and DayOf, which count in m_changed the values that could not be kept whole.
 */
#include "screens/output/rowsfile.h"

#include "frame/data/sql.h"
#include "frame/values/rounding.h"
#include "frame/values/text.h"
#include "platform/files/moveover.h"
#include "platform/files/outputfile.h"
#include "platform/text/text1252.h"

#include <QDateTime>
#include <QFileInfo>
#include <QTemporaryDir>

#include <iconv.h>

extern "C" {
#include <paradox.h>
}

// The five Windows formats come first, then the same five for DOS in the same order, so "Paradox
// (*.db)" is followed five places later by "Paradox - DOS (*.db)".
const QList<TRowsFormat> &RowsFormats()
{
    static const QList<TRowsFormat> formats = [] {
        QList<TRowsFormat> all = {
            {"Separ. por ';' (*.csv)", TRowsFormat::Delimited, ';'},
            {"Separ. por ',' (*.csv)", TRowsFormat::Delimited, ','},
            {"Texto Simples (*.txt)", TRowsFormat::FixedWidth},
            {"dBase, FoxPro (*.dbf)", TRowsFormat::DBase},
            {"Paradox (*.db)", TRowsFormat::Paradox},
        };
        // A copy, because the loop adds to the other list while it runs.
        const QList<TRowsFormat> windows = all;
        for (TRowsFormat format : windows) {
            format.filter.replace(" (", " - DOS (");
            format.dos = true;
            all << format;
        }
        return all;
    }();
    return formats;
}

static QByteArray ToDos(const QString &text)
{
    // Opened at the first call and kept for all later ones.
    static const iconv_t converter = iconv_open("CP850", "UTF-8");
    QByteArray from = text.toUtf8();
    QByteArray to;
    char *in = from.data();
    size_t inLeft = size_t(from.size());
    while (inLeft > 0) {
        char buffer[256];
        char *out = buffer;
        size_t outLeft = sizeof buffer;
        // iconv moves in and inLeft past what it has converted, also when it stops early. The
        // output is therefore kept before the result is looked at; a full buffer just means
        // another round.
        const bool converted = iconv(converter, &in, &inLeft, &out, &outLeft) != size_t(-1);
        to.append(buffer, out - buffer);
        if (converted || errno == E2BIG)
            continue;
        // A character that DOS lacks: one "?", however many bytes it has here.
        to += '?';
        // Steps over the first byte and those of the form 10xxxxxx that belong to it: for the euro
        // sign, E2 and then 82 and AC.
        do {
            ++in;
            --inLeft;
        } while (inLeft > 0 && (*in & 0xC0) == 0x80);
    }
    return to;
}

// A negative limit means none. Both code pages have one byte for each character, so a cut never
// splits one. More "?" than the text had itself means that some character was replaced: "Sim?"
// stays at one and isn't counted. A text both cut and replaced counts once.
QByteArray TRowsFile::Encoded(const QString &text, qsizetype longest)
{
    const QByteArray bytes = m_format.dos ? ToDos(text) : ToAnsi(text, '?');
    const bool cut = longest >= 0 && bytes.size() > longest;
    if (cut || bytes.count('?') > text.count('?'))
        ++m_changed;
    return cut ? bytes.left(longest) : bytes;
}

// For targets that hold days alone: a time other than midnight is lost and counted.
QDate TRowsFile::DayOf(const QVariant &date)
{
    if (date.toTime().msecsSinceStartOfDay() > 0)
        ++m_changed;
    return date.toDate();
}

// Short plain names, each once, as old database programs need them.
QByteArrayList TRowsFile::FieldNames(qsizetype longest) const
{
    QByteArrayList names;
    for (const TField &column : m_columns) {
        const QByteArray full = FoldAccents(column.name).remove(' ').toLatin1().left(longest);
        QByteArray name = full;
        // A number takes the place of the last letters, so the name stays within its length. With
        // a limit of 10, "DataEntregaA" becomes "DataEntreg" and "DataEntregaB" becomes
        // "DataEntre1".
        for (int n = 1; names.contains(name); ++n) {
            const QByteArray number = QByteArray::number(n);
            name = full.left(longest - number.size()) + number;
        }
        names << name;
    }
    return names;
}

namespace {

// Serves both text formats, one line for each row, ended by CR and LF; m_format.kind decides how a
// cell is written.
class TTextExport : public TRowsFile
{
public:
    TTextExport(const TRowsFormat &format, const QString &fileName, const std::vector<TField> &columns)
        : TRowsFile(format, columns), m_file(fileName)
    {
    }

    void AddRow(const QVariantList &values) override
    {
        const bool delimited = m_format.kind == TRowsFormat::Delimited;
        QByteArrayList cells;
        for (size_t i = 0; i < m_columns.size(); ++i) {
            QString shown = m_columns[i].Display(values[qsizetype(i)]);
            // Which DOS lacks.
            if (m_format.dos && m_columns[i].IsNumber())
                shown = shown.remove(u'€').trimmed();
            const QString text = m_columns[i].IsText() ? NotAFormula(shown) : shown;
            cells << (delimited ? Cell(m_columns[i], text) : Padded(m_columns[i], text));
        }
        // Fixed-width cells are already padded and need nothing between them.
        m_file.write(cells.join(delimited ? QByteArray(1, m_format.separator) : QByteArray()) + "\r\n");
        m_file.Check();
    }

    void Finish() override { m_file.Commit(); }

private:
    QByteArray Cell(const TField &column, const QString &text)
    {
        QByteArray cell = Encoded(text);
        // A decimal comma must not start another column.
        return column.IsText() || cell.contains(m_format.separator) ? '"' + cell.replace("\"", "\"\"") + '"' : cell;
    }

    QByteArray Padded(const TField &column, QString text)
    {
        const int width = GetFieldWidth(column);
        if (column.IsNumber())
            return Encoded(PadLeft(text, width, "0"));
        // A line break would split the record. One blank for each character keeps the length; then
        // the text is cut or padded to exactly its width.
        return Encoded(text.replace('\r', ' ').replace('\n', ' '), width).leftJustified(width);
    }

    TOutputFile m_file;
};

// dBase III, which FoxPro reads too: a header, then records of fixed width in plain text.
class TDBaseExport : public TRowsFile
{
public:
    TDBaseExport(const TRowsFormat &format, const QString &fileName, const std::vector<TField> &columns)
        : TRowsFile(format, columns), m_file(fileName)
    {
        for (const TField &column : columns)
            m_fields << FieldOf(column);
        // Takes up the header's room with a count of zero; Finish writes it again once the number
        // of rows is known.
        WriteHeader();
    }

    void AddRow(const QVariantList &values) override
    {
        // Each record starts with its deletion mark; a blank means that the record is in use.
        QByteArray record = " ";
        for (qsizetype i = 0; i < m_fields.size(); ++i)
            record += Cell(m_fields[i], m_columns[size_t(i)], values[i]);
        m_file.write(record);
        m_file.Check();
        ++m_rows;
    }

    void Finish() override
    {
        m_file.write("\x1a");
        // The second header has the same length as the first, since the fields don't change, so it
        // covers that and no record.
        m_file.seek(0);
        WriteHeader();
        m_file.Commit();
    }

private:
    struct TDBaseField
    {
        char type;
        int width;
        int decimals = 0;
    };

    // Header and records both take their widths from here. Floats keep at least 4 decimals, more
    // if their display format has more; a text is limited to 254, the most that a dBase field of
    // this type holds.
    static TDBaseField FieldOf(const TField &column)
    {
        if (column.IsNumber())
            return {'N', 20, column.type == TFieldType::Float ? std::max(4, MaskDecimals(column.displayFormat)) : 0};
        if (column.type == TFieldType::Date)
            return {'D', 8};
        if (column.type == TFieldType::String && column.size > 0)
            return {'C', std::min(column.size, 254)};
        return {'C', column.type == TFieldType::Memo || column.type == TFieldType::String ? 254 : 19};
    }

    // Lowest byte first, as dBase stores its numbers: 300 in two bytes is 2C 01.
    static QByteArray Number(qint64 value, int bytes)
    {
        QByteArray text;
        for (int i = 0; i < bytes; ++i)
            text += char(value >> (8 * i));
        return text;
    }

    void WriteHeader()
    {
        const QDate today = QDate::currentDate();
        // Starts at 1 for the deletion mark.
        int recordSize = 1;
        for (const TDBaseField &field : m_fields)
            recordSize += field.width;
        QByteArray header =
            Number(3, 1) + Number(today.year() - 1900, 1) + Number(today.month(), 1) + Number(today.day(), 1);
        // The header's length is 32 bytes, 32 more for each field and the closing mark: 161 for
        // four fields.
        header += Number(m_rows, 4) + Number(33 + 32 * m_fields.size(), 2) + Number(recordSize, 2);
        // Byte 29 tells the reader which code page the texts are in, and must agree with what
        // Encoded writes. With the two bytes after it, the first part is 32 long.
        header = header.leftJustified(29, '\0') + char(m_format.dos ? 0x02 : 0x57) + Number(0, 2);
        const QByteArrayList names = FieldNames(10);
        for (qsizetype i = 0; i < m_fields.size(); ++i) {
            const TDBaseField &field = m_fields[i];
            // Each field takes 32 bytes: 11 for the name, 1 for the type, 4 unused and 16 from the
            // width on. Names of at most 10 leave room for the closing zero.
            header += names[i].toUpper().leftJustified(11, '\0') + field.type + Number(0, 4);
            header += (Number(field.width, 1) + Number(field.decimals, 1)).leftJustified(16, '\0');
        }
        m_file.write(header + '\r');
    }

    // Has to answer exactly field.width bytes in each case, or all later fields of the record
    // would shift.
    QByteArray Cell(const TDBaseField &field, const TField &column, const QVariant &value)
    {
        if (value.isNull())
            return QByteArray(field.width, ' ');
        // Written with a decimal point whatever the user's locale; the last argument cuts a longer
        // number, so that the record keeps its size.
        if (field.type == 'N')
            return QByteArray::number(value.toDouble(), 'f', field.decimals).rightJustified(field.width, ' ', true);
        if (field.type == 'D')
            return DayOf(value).toString("yyyyMMdd").toLatin1();
        return Encoded(column.Display(value), field.width).leftJustified(field.width);
    }

    TOutputFile m_file;
    QList<TDBaseField> m_fields;
    int m_rows = 0;
};

// Builds the table through pxlib under a temporary name beside the target. If the export is given
// up, the temporary folder goes with all it holds and the target is left as it was.
class TParadoxExport : public TRowsFile
{
public:
    TParadoxExport(const TRowsFormat &format, const QString &fileName, const std::vector<TField> &columns)
        : TRowsFile(format, columns)
        , m_fileName(fileName)
        , m_folder(QFileInfo(fileName).absolutePath() + "/.exportar-XXXXXX")
    {
        // The library writes by name, so it gets one of its own until the file is whole.
        if (!m_folder.isValid())
            throw EOutputError(SaveFailure(fileName, errno));
        m_workName = QFile::encodeName(m_folder.filePath("t.db"));
        const QByteArrayList names = FieldNames(25);
        pxdoc_t *table = m_table.get();
        // Taken from the library's own allocator, because pxlib takes the fields over and frees
        // them with the table.
        auto *fields = static_cast<pxfield_t *>(table->malloc(table, columns.size() * sizeof(pxfield_t), "fields"));
        for (size_t i = 0; i < columns.size(); ++i) {
            fields[i] = {PX_strdup(table, names[qsizetype(i)].constData()), TypeOf(columns[i]), SizeOf(columns[i]), 0};
            m_recordSize += SizeOf(columns[i]);
        }
        if (PX_create_file(table, fields, int(columns.size()), m_workName.constData(), pxfFileTypNonIndexDB) < 0)
            throw EOutputError(SaveFailure(fileName, errno));
        // Marks the file with the code page in which Encoded writes the texts.
        PX_set_parameter(table, "codepage", format.dos ? "850" : "1252");
    }

    void AddRow(const QVariantList &values) override
    {
        // Zeroes stand for an empty value.
        QByteArray record(m_recordSize, '\0');
        char *place = record.data();
        for (size_t i = 0; i < m_columns.size(); ++i) {
            if (!values[qsizetype(i)].isNull())
                Put(place, m_columns[i], values[qsizetype(i)]);
            // Moves on for an empty value too, as fields are found by their offset alone.
            place += SizeOf(m_columns[i]);
        }
        if (PX_put_record(m_table.get(), record.data()) < 0)
            throw EOutputError(SaveFailure(m_fileName, errno));
    }

    void Finish() override
    {
        // Copied while the table is open; the sizes are needed after it has been closed.
        const pxhead_t head = *m_table->px_head;
        PX_close(m_table.get());
        // The library keeps to itself what the disk refused.
        const qint64 size = head.px_headersize + qint64(head.px_fileblocks) * head.px_maxtablesize * 1024;
        // Compares with what the header promises: 2048 bytes of header and 3 blocks of 4 KB make
        // 14336. A shorter file must not replace the target.
        if (QFileInfo(QFile::decodeName(m_workName)).size() < size)
            throw EOutputError(SaveFailure(m_fileName, ENOSPC));
        if (!MoveOver(QFile::decodeName(m_workName), m_fileName))
            throw EOutputError(SaveFailure(m_fileName, errno));
    }

private:
    static constexpr int LongestText = 255;

    static char TypeOf(const TField &column)
    {
        // Its integers end at two thousand million.
        if (column.type == TFieldType::Float || column.type == TFieldType::LargeInt)
            return pxfNumber;
        // Floats and large integers have been dealt with above, so what comes here fits four
        // bytes.
        if (column.IsNumber())
            return pxfLong;
        return column.type == TFieldType::Date       ? pxfDate
               : column.type == TFieldType::DateTime ? pxfTimestamp
                                                     : pxfAlpha;
    }

    // Constructor, AddRow and Put must all take sizes from here, since together they fix where
    // each field lies in the record.
    static int SizeOf(const TField &column)
    {
        switch (TypeOf(column)) {
        case pxfNumber:
        case pxfTimestamp: return 8;
        case pxfLong:
        case pxfDate: return 4;
        default: return column.size > 0 ? std::min(column.size, LongestText) : column.IsText() ? LongestText : 19;
        }
    }

    // Days count from the first of January of the year 1.
    static qint64 DayNumber(const QDate &date) { return date.toJulianDay() - 1'721'425; }

    void Put(char *place, const TField &column, const QVariant &value)
    {
        pxdoc_t *table = m_table.get();
        const int size = SizeOf(column);
        switch (TypeOf(column)) {
        case pxfNumber: PX_put_data_double(table, place, size, value.toDouble()); break;
        case pxfLong: PX_put_data_long(table, place, size, value.toInt()); break;
        // The first of January of the year 1 is day 1.
        case pxfDate: PX_put_data_long(table, place, size, int(DayNumber(DayOf(value)))); break;
        case pxfTimestamp:
            // Milliseconds, counted from the same day number: noon adds 43'200'000 to the day's
            // start. The time is kept here, so DayOf isn't asked.
            PX_put_data_double(table, place, size,
                               double(DayNumber(value.toDate())) * 86'400'000 + value.toTime().msecsSinceStartOfDay());
            break;
        default:
            // Cut to the field's size, so the copy can't run into the next field; the zeroes of
            // the record fill what a shorter text leaves.
            const QByteArray text = Encoded(column.Display(value), size);
            memcpy(place, text.constData(), size_t(text.size()));
        }
    }

    struct TDelete
    {
        void operator()(pxdoc_t *table) const { PX_delete(table); }
    };

    const QString m_fileName;
    // Declared before m_table, so that it is destroyed after it: the library lets go of the file
    // before the folder is removed.
    QTemporaryDir m_folder;
    QByteArray m_workName;
    std::unique_ptr<pxdoc_t, TDelete> m_table{PX_new()};
    int m_recordSize = 0;
};

}  // namespace

// The writers open their file on construction, so a target that can't be written may fail here
// already.
std::unique_ptr<TRowsFile> TRowsFile::Create(const TRowsFormat &format, const QString &fileName,
                                             const std::vector<TField> &columns)
{
    switch (format.kind) {
    case TRowsFormat::DBase: return std::make_unique<TDBaseExport>(format, fileName, columns);
    case TRowsFormat::Paradox: return std::make_unique<TParadoxExport>(format, fileName, columns);
    // Delimited and fixed-width text share one writer.
    default: return std::make_unique<TTextExport>(format, fileName, columns);
    }
}

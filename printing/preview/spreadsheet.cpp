/*
 * Writes a table as the XML parts of a workbook, held in memory, and packs them into one archive.
 * SheetXml turns rows into cells and asks Styles for the style number of each. Styles collects
 * looks and number formats on the way, so its own part can be written only after the sheet is
 * complete. Progress runs from 0 to 0.5 over the rows and from 0.5 to 1 over the packing, and can
 * stop either half.
 */
#include "printing/preview/spreadsheet.h"

#include "platform/files/archive.h"

#include <QLocale>

namespace {

// How cells look: each combination that occurs is one style of the workbook.
class Styles
{
public:
    // Answers the position of the cell's look in m_styles, which the cell's s attribute refers to.
    // New looks are appended, so numbers already handed out stay valid. A bold text cell has
    // numFmtId 164 and fontId 1; as the first look asked for it becomes style 1, after the plain
    // entry 0.
    qsizetype Of(const TPageTable::TCell &cell)
    {
        const QString style =
            QStringLiteral("<xf numFmtId=\"%1\" fontId=\"%2\" applyNumberFormat=\"1\" applyFont=\"1\"")
                .arg(FirstFormat + Format(cell))
                .arg(cell.bold ? 1 : 0)
            + " applyAlignment=\"1\"><alignment horizontal=\"" + (cell.right ? "right" : "left") + "\"/></xf>";
        if (!m_styles.contains(style))
            m_styles << style;
        return m_styles.indexOf(style);
    }

    // Formats are numbered 164 + i, just as Of wrote them into the styles, and the fonts stand as
    // 0 plain and 1 bold. The two fills are the ones Excel expects at the start of the list.
    QByteArray Xml() const
    {
        QString formats;
        for (qsizetype i = 0; i < m_formats.size(); ++i) {
            formats += "<numFmt numFmtId=\"" + QString::number(FirstFormat + i) + "\" formatCode=\""
                       + m_formats[i].toHtmlEscaped() + "\"/>";
        }
        const QString font = "<sz val=\"10\"/><name val=\"Arial\"/>";
        return ("<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n"
                "<styleSheet xmlns=\"http://schemas.openxmlformats.org/spreadsheetml/2006/main\">"
                "<numFmts count=\""
                + QString::number(m_formats.size()) + "\">" + formats + "</numFmts><fonts count=\"2\"><font>" + font
                + "</font><font><b/>" + font + "</font></fonts>"
                + "<fills count=\"2\"><fill><patternFill patternType=\"none\"/></fill>"
                + "<fill><patternFill patternType=\"gray125\"/></fill></fills>"
                + "<borders count=\"1\"><border><left/><right/><top/><bottom/><diagonal/></border></borders>"
                + "<cellStyleXfs count=\"1\"><xf numFmtId=\"0\" fontId=\"0\"/></cellStyleXfs><cellXfs count=\""
                + QString::number(m_styles.size()) + "\">" + m_styles.join("") + "</cellXfs>"
                + "<cellStyles count=\"1\"><cellStyle name=\"Normal\" xfId=\"0\" builtinId=\"0\"/></cellStyles>"
                + "</styleSheet>")
            .toUtf8();
    }

private:
    // Lower numbers are built in.
    static constexpr qsizetype FirstFormat = 164;

    // Quoted, the letters of a unit or currency are not read as format codes. An empty text adds
    // nothing.
    static QString Literal(const QString &text) { return text.isEmpty() ? text : '"' + text + '"'; }

    // Builds the number format and answers its position in m_formats. With 2 decimals and " kg"
    // after the number it is #,##0.00" kg"; a percentage with 1 decimal is 0.0%, which shows 0.25
    // as 25.0%. A cell without a value keeps General.
    qsizetype Format(const TPageTable::TCell &cell)
    {
        QString format = "General";
        if (cell.value.typeId() == QMetaType::QDate) {
            format = "dd\\-mm\\-yyyy";
        } else if (cell.value.typeId() == QMetaType::QDateTime) {
            format = "dd\\-mm\\-yyyy\\ hh:mm";
        } else if (cell.value.isValid()) {
            // A bare whole number is grouped only if its printed text was, so a year printed as
            // 2024 does not turn into 2,024.
            const bool grouped = cell.decimals > 0 || !(cell.before + cell.after).isEmpty()
                                 || cell.text.contains(QLocale().groupSeparator());
            format = cell.percent || !grouped ? "0" : "#,##0";
            if (cell.decimals > 0)
                format += "." + QString(cell.decimals, '0');
            if (cell.percent)
                format += "%";
            format = Literal(cell.before) + format + Literal(cell.after);
        }
        if (!m_formats.contains(format))
            m_formats << format;
        return m_formats.indexOf(format);
    }

    QStringList m_formats = {"General"};
    // Entry 0 applies wherever a cell names no style, so it must stay first.
    QStringList m_styles = {"<xf numFmtId=\"0\" fontId=\"0\"/>"};
};

// Counts from 0 in letters that have no zero, hence the - 1 in each step: 0 is A, 25 is Z, 26 is
// AA. For 27, rest is 28 and gives B, then 1 and gives A: AB.
QString ColumnName(int column)
{
    QString name;
    for (int rest = column + 1; rest > 0; rest = (rest - 1) / 26)
        name.prepend(QChar('A' + (rest - 1) % 26));
    return name;
}

// Days since 30 December 1899, with the time as a fraction: noon on 1 January 2024 is 45292.5.
// That base allows for the 29 February 1900 that Excel counts though it never existed, so results
// match from March 1900 on.
double DaySerial(const QVariant &value)
{
    const QDateTime moment = value.toDateTime();
    return double(QDate(1899, 12, 30).daysTo(moment.date())) + moment.time().msecsSinceStartOfDay() / 86'400'000.0;
}

// XML 1.0 does not admit most control characters even when escaped, so they are dropped; tabs go
// with them, line breaks stay.
QByteArray Escaped(QString text)
{
    text.removeIf([](QChar character) { return character < ' ' && character != '\n'; });
    return text.toHtmlEscaped().toUtf8();
}

QByteArray CellXml(const TPageTable::TCell &cell, const QByteArray &place, qsizetype style)
{
    const QByteArray start = "<c r=\"" + place + "\" s=\"" + QByteArray::number(style) + "\"";
    // Text stands in the cell itself, so the workbook needs no part for shared strings. The
    // preserve attribute keeps blanks at either end.
    if (!cell.value.isValid())
        return start + " t=\"inlineStr\"><is><t xml:space=\"preserve\">" + Escaped(cell.text) + "</t></is></c>";
    // A value must be a double, a date or a date with time: whatever is not a double is converted
    // as a date.
    const double number = cell.value.typeId() == QMetaType::Double ? cell.value.toDouble() : DaySerial(cell.value);
    // Fifteen digits are what Excel keeps, and they round away binary residue: 0.1 + 0.2 is
    // written as 0.3.
    return start + "><v>" + QByteArray::number(number, 'g', 15) + "</v></c>";
}

// Empty when progress stopped it.
QByteArray SheetXml(const TPageTable &table, Styles &styles, const TExportProgress &progress)
{
    QByteArray xml =
        "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n"
        "<worksheet xmlns=\"http://schemas.openxmlformats.org/spreadsheetml/2006/main\">"
        "<sheetPr><pageSetUpPr fitToPage=\"1\"/></sheetPr>";
    // The format wants at least one col inside cols, so the element is left out when there are no
    // widths.
    if (!table.columnWidths.empty()) {
        xml += "<cols>";
        for (size_t i = 0; i < table.columnWidths.size(); ++i) {
            const QByteArray number = QByteArray::number(i + 1);
            // Widths count characters. Two are added as room, within 4 and 60: 10 gives 12, 1
            // gives 4 and 80 gives 60.
            xml += "<col min=\"" + number + "\" max=\"" + number + "\" width=\""
                   + QByteArray::number(std::clamp<qsizetype>(table.columnWidths[i] + 2, 4, 60))
                   + "\" customWidth=\"1\"/>";
        }
        xml += "</cols>";
    }
    xml += "<sheetData>";
    for (size_t i = 0; i < table.rows.size(); ++i) {
        if (progress && !progress(0.5 * double(i) / double(table.rows.size())))
            return {};
        const QByteArray row = QByteArray::number(i + 1);
        xml += "<row r=\"" + row + "\">";
        // Each cell names its own place, so columns without a cell can simply be skipped.
        for (const TPageTable::TCell &cell : table.rows[i])
            xml += CellXml(cell, ColumnName(cell.column).toLatin1() + row, styles.Of(cell));
        xml += "</row>";
    }
    // Printed from there, all columns stand on one sheet.
    return xml + "</sheetData><pageSetup paperSize=\"9\" orientation=\"landscape\" fitToHeight=\"0\"/></worksheet>";
}

QByteArray SheetName(QString title)
{
    // Excel refuses these characters in a sheet name and more than 31 characters. "Vendas:
    // 2024/05" becomes "Vendas 2024 05". Escaping comes after the cut, so no entity is split.
    for (const QChar forbidden : QStringLiteral("[]:*?/\\'"))
        title.replace(forbidden, ' ');
    title = title.simplified().left(31);
    return Escaped(title.isEmpty() ? "Folha 1" : title);
}

}  // namespace

bool SaveSpreadsheet(const QString &fileName, const QString &title, const TPageTable &table,
                     const TExportProgress &progress)
{
    const QByteArray head = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n";
    const QByteArray office = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
    const QByteArray package = "http://schemas.openxmlformats.org/package/2006";
    const QByteArray type = "application/vnd.openxmlformats-officedocument.spreadsheetml.";
    Styles styles;
    const QByteArray sheet = SheetXml(table, styles, progress);
    // A finished sheet has at least its XML frame, so empty can only mean stopped.
    if (sheet.isEmpty())
        return false;
    const QByteArray styleSheet = styles.Xml();
    const QByteArray types =
        head + "<Types xmlns=\"" + package + "/content-types\">"
        + "<Default Extension=\"rels\" ContentType=\"application/vnd.openxmlformats-package.relationships+xml\"/>"
        + "<Default Extension=\"xml\" ContentType=\"application/xml\"/>"
        + "<Override PartName=\"/xl/workbook.xml\" ContentType=\"" + type + "sheet.main+xml\"/>"
        + "<Override PartName=\"/xl/styles.xml\" ContentType=\"" + type + "styles+xml\"/>"
        + "<Override PartName=\"/xl/worksheets/sheet1.xml\" ContentType=\"" + type + "worksheet+xml\"/></Types>";
    const QByteArray root = head + "<Relationships xmlns=\"" + package + "/relationships\">"
                            + "<Relationship Id=\"rId1\" Type=\"" + office
                            + "/officeDocument\" Target=\"xl/workbook.xml\"/></Relationships>";
    const QByteArray workbook =
        head + "<workbook xmlns=\"http://schemas.openxmlformats.org/spreadsheetml/2006/main\" xmlns:r=\"" + office
        + "\"><sheets><sheet name=\"" + SheetName(title) + "\" sheetId=\"1\" r:id=\"rId1\"/></sheets></workbook>";
    const QByteArray parts = head + "<Relationships xmlns=\"" + package + "/relationships\">"
                             + "<Relationship Id=\"rId1\" Type=\"" + office
                             + "/worksheet\" Target=\"worksheets/sheet1.xml\"/><Relationship Id=\"rId2\" Type=\""
                             + office + "/styles\" Target=\"styles.xml\"/></Relationships>";

    // These paths are repeated in the content types and relationships above; a renamed part must
    // change in both.
    const QList<TArchiveFile> files = {
        {{}, "[Content_Types].xml", types}, {{}, "_rels/.rels", root},
        {{}, "xl/workbook.xml", workbook},  {{}, "xl/_rels/workbook.xml.rels", parts},
        {{}, "xl/styles.xml", styleSheet},  {{}, "xl/worksheets/sheet1.xml", sheet},
    };
    try {
        const auto tell = [&progress](qint64 done, qint64 total) {
            return !progress || progress(0.5 + 0.5 * double(done) / double(total));
        };
        CreateArchive(fileName, files, tell, ArchiveReaders::Usual);
    } catch (const EArchiveError &error) {
        // Stopping is an answer, not an error. Other archive errors leave as EOutputError, the one
        // kind the header promises.
        if (error.GetKind() == EArchiveError::Cancelled)
            return false;
        throw EOutputError(error.Text());
    }
    return true;
}

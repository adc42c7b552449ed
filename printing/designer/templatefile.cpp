/*
 * Writes a template to an archive of two JSON tables, one for the header and one for the items,
 * and reads such an archive back. Reading rebuilds the template from its columns and throws
 * EArchiveError for whatever is malformed, unknown or beyond the limits. The header query and the
 * import both pass through that full reading; only the import stores anything, as a new template
 * of the current company.
 */
#include "printing/designer/templatefile.h"

#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/text.h"
#include "platform/text/foreign.h"
#include "printing/designer/templatelimits.h"
#include "printing/template/templatecolumns.h"
#include "printing/template/templatestore.h"
#include "printing/template/validation.h"

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

// Despite the endings of their names, both entries hold JSON: an array with one object for each
// row.
static const char *const HeaderTable = "CI_CAB.DB";
static const char *const ItemTable = "CI_DET.DB";
static const char *const BlobColumn = "CID_IMAGEM";
static constexpr qint64 LargestTable = 64 << 20;

static QByteArray WriteTable(const QList<QVariantMap> &rows)
{
    QJsonArray table;
    for (QVariantMap row : rows) {
        // JSON has no type for raw bytes, so the image travels as base64 text, which ReadColumns
        // turns back.
        if (row.contains(BlobColumn))
            row[BlobColumn] = QString::fromLatin1(row[BlobColumn].toByteArray().toBase64());
        table << QJsonObject::fromVariantMap(row);
    }
    return QJsonDocument(table).toJson();
}

static QString FreeFileName(const QString &folder, QString name)
{
    // Bytes, not characters, are what a file system counts.
    constexpr int LongestName = 100;
    name = CleanFileName(name.replace('/', '-')).simplified().left(LongestName);
    // A leading dot would hide the file on Unix. A name of nothing but dots ends up empty, and the
    // time stamp alone then names the file.
    while (name.startsWith('.'))
        name.remove(0, 1);
    const QString stem = QDir(folder).filePath(name + ServerNow().toString("_yyyyMMdd_HHmm"));
    QString fileName = stem + ".dat";
    // The stamp goes only to the minute, so a second export within it can meet the same name:
    // after "x.dat" come "x (2).dat" and "x (3).dat".
    for (int count = 2; QFileInfo::exists(fileName); ++count)
        fileName = stem + " (" + QString::number(count) + ").dat";
    return fileName;
}

QString ExportTemplateFile(int templateId, const QString &folder, const QString &name)
{
    const std::optional<TTemplate> exported = LoadTemplate(templateId);
    if (!exported)
        throw EDatabaseError(EDatabaseError::RecordChanged, "O modelo já não existe.");
    QList<QVariantMap> items;
    for (const TTemplateItem &item : exported->items)
        items << ItemColumns(item);
    const QString fileName = FreeFileName(folder, name.isEmpty() ? exported->description : name);
    CreateArchive(fileName,
                  {{.path = {}, .name = HeaderTable, .content = WriteTable({HeaderColumns(*exported)})},
                   {.path = {}, .name = ItemTable, .content = WriteTable(items)}},
                  {}, ArchiveReaders::Usual);
    return fileName;
}

[[noreturn]] static void Refuse(const QString &why = "O ficheiro não é um modelo de impressão ou está danificado.")
{
    throw EArchiveError(EArchiveError::Other, why);
}

static QVariantMap ReadColumns(const QJsonValue &row)
{
    if (!row.isObject())
        Refuse();
    QVariantMap columns = row.toObject().toVariantMap();
    if (columns.contains(BlobColumn)) {
        // By default the decoder skips characters that are not base64, and a damaged image would
        // go unnoticed; here it ends the reading.
        const auto blob = QByteArray::fromBase64Encoding(columns[BlobColumn].toString().toLatin1(),
                                                         QByteArray::AbortOnBase64DecodingErrors);
        if (!blob)
            Refuse();
        columns[BlobColumn] = *blob;
    }
    return columns;
}

static QJsonArray ReadTable(const QString &fileName, const char *name)
{
    if (!ArchiveNames(fileName).contains(name, Qt::CaseInsensitive))
        Refuse();
    const QJsonDocument table = ReadForeignJson(ReadArchiveFile(fileName, name, LargestTable));
    if (!table.isArray() || table.array().size() > TemplateLimits::Items)
        Refuse();
    return table.array();
}

// The readers of columns take a code that they do not know for the usual one. In a file it is a sign of damage.
static void RequireKnown(const QVariantMap &given, const QVariantMap &understood, const QStringList &columns)
{
    // The understood columns are the given ones turned into a template and back. If the file says
    // "Z" and the reader took it for a usual "A", the two differ and the file is refused.
    // Comparing as text lets the number 3 equal the string "3".
    for (const QString &column : columns) {
        if (given[column].toString() != understood[column].toString())
            Refuse();
    }
}

TTemplate ReadTemplateFile(const QString &fileName)
{
    const QJsonArray headers = ReadTable(fileName, HeaderTable);
    if (headers.isEmpty())
        Refuse();
    const QVariantMap header = ReadColumns(headers.first());
    TTemplate read = TemplateFromColumns(header);
    RequireKnown(header, HeaderColumns(read), {"CIC_TIPO", "CIC_GRUPO"});
    for (const QJsonValue &row : ReadTable(fileName, ItemTable)) {
        const QVariantMap item = ReadColumns(row);
        read.items << ItemFromColumns(item);
        RequireKnown(item, ItemColumns(read.items.last()), {"CID_TIPO", "CID_ZONA"});
    }
    if (!IsWithinLimits(read))
        Refuse("O modelo tem medidas, textos ou imagens fora dos limites.");
    return read;
}

std::optional<TTemplateFileHeader> ReadTemplateFileHeader(const QString &fileName)
{
    // The whole file is read and checked, items included, so a header comes back only for a
    // template that passes. Errors other than EArchiveError reach the caller.
    try {
        const TTemplate read = ReadTemplateFile(fileName);
        return TTemplateFileHeader{QString::number(read.group), TemplateTypeCode(read.kind), read.validationCode};
    } catch (const EArchiveError &) {
        return {};
    }
}

int ImportTemplateFile(const QString &fileName, const std::optional<TTemplatePlace> &place)
{
    TTemplate imported = ReadTemplateFile(fileName);
    // With a place given, kind and group must match it and the subtype is taken over from it;
    // without one the file's own values stand.
    if (place) {
        if (imported.kind != place->kind || imported.group != place->group)
            Refuse("Tipo de Configuração diferente do atual.");
        imported.subType = place->subType;
    }
    imported.id = 0;
    imported.company = CurrentCompanyId();
    imported.order = 0;
    // The cut comes after the suffix is added, so a description near the limit loses part or all
    // of the suffix rather than exceeding it.
    imported.description = (imported.description + " (import.)").left(TemplateLimits::Description);
    imported.chained = 0;
    imported.state = TTemplate::Active;
    // Otherwise nobody could delete it again.
    imported.editable = true;
    AcceptValidation(imported);
    StoreTemplate(imported);
    return imported.id;
}

#include "printing/template/templatestore.h"

#include "frame/data/rows.h"
#include "printing/template/templatecolumns.h"

template <typename T>
static QList<T> ReadAll(TDatabase &database, const QString &sql, const QVariantMap &params,
                        T (*fromColumns)(const QVariantMap &))
{
    QList<T> read;
    database.Rows(sql, params, [&](const TRow::TNames &names, const QVariantList &values) {
        read << fromColumns(TRow(names, values).Columns());
        return true;
    });
    return read;
}

std::optional<TTemplate> LoadTemplate(int id, TDatabase &database)
{
    QList<TTemplate> found =
        ReadAll(database, "SELECT * FROM CONFIG_IMPR_CAB WHERE CIC_ID = :ID", {{"ID", id}}, TemplateFromColumns);
    if (found.isEmpty())
        return {};
    found.first().items = ReadAll(database, "SELECT * FROM CONFIG_IMPR_DET WHERE CID_CIC_ID = :ID ORDER BY CID_ID",
                                  {{"ID", id}}, ItemFromColumns);
    return found.first();
}

QList<TTemplate> ListTemplates(int company, TTemplateKind kind, quint32 group, TDatabase &database)
{
    return ReadAll(database,
                   "SELECT * FROM CONFIG_IMPR_CAB"
                   " WHERE CIC_ID_EMPRESA = :COMPANY AND CIC_TIPO = :KIND AND CIC_GRUPO = :GROUP_TEXT"
                   " ORDER BY CIC_ORDEM, CIC_DESCRICAO",
                   {{"COMPANY", company}, {"KIND", TemplateTypeCode(kind)}, {"GROUP_TEXT", QString::number(group)}},
                   TemplateFromColumns);
}

static void Insert(TDatabase &database, const QString &table, const QVariantMap &columns)
{
    const QStringList names = columns.keys();
    database.Execute("INSERT INTO " + table + " (" + names.join(", ") + ") VALUES (:" + names.join(", :") + ")",
                     columns);
}

static void DeleteRows(TDatabase &database, int id)
{
    database.Execute("DELETE FROM CONFIG_IMPR_CAB WHERE CIC_ID = :ID", {{"ID", id}});
    database.Execute("DELETE FROM CONFIG_IMPR_DET WHERE CID_CIC_ID = :ID", {{"ID", id}});
}

static void GiveIds(TTemplate &stored, TDatabase &database)
{
    const auto isNew = [isCopy = stored.id == 0](const TTemplateItem &item) { return isCopy || item.id == 0; };
    const int count = int(std::ranges::count_if(stored.items, isNew));
    int last = int(database.NextValue("GEN_CONFIG_IMPR_DET_ID", count)) - count;
    for (TTemplateItem &item : stored.items) {
        if (isNew(item))
            item.id = ++last;
    }
    if (stored.id == 0)
        stored.id = int(database.NextValue("GEN_CONFIG_IMPR_CAB_ID"));
}

void StoreTemplate(TTemplate &stored, TDatabase &database)
{
    TTemplate written = stored;
    GiveIds(written, database);
    TTransaction transaction(database);
    if (stored.id != 0)
        DeleteRows(database, stored.id);
    Insert(database, "CONFIG_IMPR_CAB", HeaderColumns(written));
    for (const TTemplateItem &item : std::as_const(written.items)) {
        QVariantMap columns = ItemColumns(item);
        columns["CID_CIC_ID"] = written.id;
        if (columns["CID_IMAGEM"].toByteArray().isEmpty())
            columns["CID_IMAGEM"] = QVariant();
        Insert(database, "CONFIG_IMPR_DET", columns);
    }
    transaction.Commit();
    stored = written;
}

void DeleteTemplate(int id, TDatabase &database)
{
    TTransaction transaction(database);
    DeleteRows(database, id);
    database.Execute("UPDATE CONFIG_IMPR_CAB SET CIC_DOC_ENCAD = 0 WHERE CIC_DOC_ENCAD = :ID", {{"ID", id}});
    transaction.Commit();
}

/*
 * Keeps templates in two tables, one row in CONFIG_IMPR_CAB for the template and one in
 * CONFIG_IMPR_DET for each item, through the column maps. Lists bring the headers alone and
 * LoadItems completes one of them; LoadTemplate does both steps. Storing gives out ids, then
 * replaces all rows of the template in one transaction.
 */
#include "printing/template/templatestore.h"

#include "frame/data/rows.h"
#include "printing/template/templatecolumns.h"

void LoadItems(TTemplate &listed)
{
    // Each BLOB is a question of its own to the server, so the short ones come with their rows.
    QStringList columns = ItemColumns({}).keys();
    // Selected below by expressions instead: contents of 250 bytes come as CURTA and those of 251
    // as CID_IMAGEM, with the other one null.
    columns.removeOne("CID_IMAGEM");
    ForEachRow(
        "SELECT " + columns.join(", ")
            + ", CAST(IIF(OCTET_LENGTH(CID_IMAGEM) <= 250, CID_IMAGEM, NULL) AS VARCHAR(250) CHARACTER SET OCTETS)"
            + " CURTA, IIF(OCTET_LENGTH(CID_IMAGEM) > 250, CID_IMAGEM, NULL) CID_IMAGEM"
            + " FROM CONFIG_IMPR_DET WHERE CID_CIC_ID = :ID ORDER BY CID_ID",
        {{"ID", listed.id}}, [&listed](const TRow &row) {
            TParams item = row.Columns();
            if (!row.IsNull("CURTA"))
                item["CID_IMAGEM"] = row.Value("CURTA");
            listed.items << ItemFromColumns(item);
        });
}

std::optional<TTemplate> LoadTemplate(int id)
{
    const auto header = ReadRow("SELECT * FROM CONFIG_IMPR_CAB WHERE CIC_ID = :ID", {{"ID", id}});
    if (!header)
        return {};
    TTemplate found = TemplateFromColumns(header->Columns());
    LoadItems(found);
    return found;
}

QList<TTemplate> ListTemplates(int company, TTemplateKind kind, quint32 group)
{
    QList<TTemplate> found;
    ForEachRow(
        "SELECT * FROM CONFIG_IMPR_CAB"
        " WHERE CIC_ID_EMPRESA = :COMPANY AND CIC_TIPO = :KIND AND CIC_GRUPO = :GROUP_TEXT"
        " ORDER BY CIC_ORDEM, CIC_DESCRICAO",
        {{"COMPANY", company}, {"KIND", TemplateTypeCode(kind)}, {"GROUP_TEXT", QString::number(group)}},
        [&found](const TRow &header) { found << TemplateFromColumns(header.Columns()); });
    return found;
}

// Opens no transaction; both callers have one open, so the two deletions stand or fall together.
static void DeleteRows(int id)
{
    ExecSQL("DELETE FROM CONFIG_IMPR_CAB WHERE CIC_ID = :ID", {{"ID", id}});
    ExecSQL("DELETE FROM CONFIG_IMPR_DET WHERE CID_CIC_ID = :ID", {{"ID", id}});
}

static void GiveIds(TTemplate &stored)
{
    TDatabase &database = TDatabase::Main();
    // In a template without an id every item counts as new, even one that still has the id of the
    // item it was copied from.
    const auto isNew = [isCopy = stored.id == 0](const TTemplateItem &item) { return isCopy || item.id == 0; };
    const int count = int(std::ranges::count_if(stored.items, isNew));
    // The answer is taken as the last of the reserved ids: with three new items and an answer of
    // 50, last starts at 47 and the items get 48, 49 and 50.
    int last = int(database.NextValue("GEN_CONFIG_IMPR_DET_ID", count)) - count;
    for (TTemplateItem &item : stored.items) {
        if (isNew(item))
            item.id = ++last;
    }
    if (stored.id == 0)
        stored.id = int(database.NextValue("GEN_CONFIG_IMPR_CAB_ID"));
}

void StoreTemplate(TTemplate &stored)
{
    // The ids go into a copy, and the caller's template changes only after the commit, so a
    // failure leaves it as it was.
    TTemplate written = stored;
    GiveIds(written);
    TTransaction transaction;
    if (stored.id != 0)
        DeleteRows(stored.id);
    InsertRow("CONFIG_IMPR_CAB", HeaderColumns(written));
    for (const TTemplateItem &item : std::as_const(written.items)) {
        QVariantMap columns = ItemColumns(item);
        columns["CID_CIC_ID"] = written.id;
        // Empty contents are stored as null, which reads back as an empty array.
        if (columns["CID_IMAGEM"].toByteArray().isEmpty())
            columns["CID_IMAGEM"] = QVariant();
        InsertRow("CONFIG_IMPR_DET", columns);
    }
    transaction.Commit();
    stored = written;
}

void DeleteTemplate(int id)
{
    TTransaction transaction;
    DeleteRows(id);
    ExecSQL("UPDATE CONFIG_IMPR_CAB SET CIC_DOC_ENCAD = 0 WHERE CIC_DOC_ENCAD = :ID", {{"ID", id}});
    transaction.Commit();
}

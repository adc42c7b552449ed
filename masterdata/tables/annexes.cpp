/*
 * Opens a list of the annexes that belong to one record, or to all records of a group. Annexes()
 * describes the table and fills in the link to the record by hidden defaults, while ShowAnnexes
 * narrows the rows and decides what the user may do.
 */
#include "masterdata/tables/annexes.h"

#include "frame/data/sql.h"
#include "masterdata/tables/referencetables.h"

#include <QApplication>
#include <QLabel>

static TReferenceTable Annexes(const QString &group, int recordId)
{
    // The user cannot see these columns, so their defaults are what ties a new annex to its group
    // and record.
    const auto hidden = [](const char *field, const QVariant &value) {
        return TReferenceColumn{
            {.fieldName = field, .caption = field, .flags = Fld::Hidden}, {.defaultValue = value}, false};
    };
    // The list may stay open for long.
    const auto now = [](const TGrlEdicao &, const QString &, const QString &) {
        // Asked whenever a default is needed, so annexes added an hour apart get different times.
        // ANX_DATE below keeps the date on which the list was opened.
        return ServerNow().toString("yyyy-MM-dd HH:mm:ss");
    };
    return {
        .table = "ANNEXES",
        .prefix = "ANX",
        .menuItem = {},
        .title = "Anexos",
        .key = "ANX_ID",
        .orderBy = "ANX_DATE",
        .columns = {hidden("ANX_REL_GROUP", group),
                    hidden("ANX_REL_ID", recordId),
                    {{.fieldName = "ANX_DATE", .caption = "Data", .width = 10}, {.defaultValue = ServerNow().date()}},
                    {{.fieldName = "ANX_REGIST_DATE",
                      .caption = "Data registo",
                      .flags = Fld::NotInNew | Fld::NotInEdit,
                      .width = 18},
                     {.onDefault = now}},
                    {{.fieldName = "ANX_DESCR", .caption = "Descrição", .flags = Fld::Stretch, .width = 50}},
                    {{.fieldName = "ANX_IMG", .caption = "Imagem"}},
                    {{.fieldName = "ANX_FILE", .caption = "Ficheiro", .flags = Fld::FileData}}},
        .activeCaption = ""};
}

void ShowAnnexes(const QString &group, std::optional<int> recordId, const QString &subTitle, bool readOnly)
{
    // Record ids are unique only within a group: client 5 and supplier 5 have separate annexes, so
    // a record needs both conditions.
    QString condition = " AND ANNEXES.ANX_REL_GROUP = " + SQLStr(group);
    if (recordId)
        condition += " AND ANNEXES.ANX_REL_ID = " + QString::number(*recordId);
    // Without a record a new annex would be stored under id 0, the fallback passed to Annexes()
    // below, hence NoNew. ViewOnly takes its place when the list is read-only.
    Cfg::Flags flags = Cfg::KeepOpen;
    if (readOnly)
        flags |= Cfg::ViewOnly;
    else if (!recordId)
        flags |= Cfg::NoNew;
    TGrlEdicao list(QApplication::activeWindow());
    SetUpCompanyList(list, Annexes(group, recordId.value_or(0)), flags, condition);
    list.lb2Cab->setText(subTitle);
    list.lb2Cab->setVisible(!subTitle.isEmpty());
    list.ShowModal();
}

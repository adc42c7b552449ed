#include "backup/runs/waitingbills.h"

#include "frame/data/rows.h"

static void CopyRows(const QString &table, TDatabase &restored)
{
    ForEachRow("SELECT * FROM " + table, {}, [&](const TRow &row) {
        const TParams columns = row.Columns();
        const QStringList names = columns.keys();
        restored.Execute("INSERT INTO " + table + " (" + names.join(", ") + ") VALUES (:" + names.join(", :") + ")",
                         columns);
    });
}

void TakeWaitingBillsAlong(TDatabase &restored)
{
    TTransaction transaction(restored);
    restored.Execute("DELETE FROM DOC_CAB_CLI_TMP");
    for (const char *table : {"DOC_CAB_CLI_TMP", "DOC_DUMP_CLI_TMP", "NUM_SERIE_TMP"})
        CopyRows(table, restored);
    // The next bill must not get a key that has come along.
    for (const char *generator : {"GEN_DOC_CAB_CLI_TMP", "GEN_NUM_SERIE_TMP"}) {
        const qint64 behind = TDatabase::Main().NextValue(generator, 0) - restored.NextValue(generator, 0);
        if (behind > 0)
            restored.NextValue(generator, int(behind));
    }
    transaction.Commit();
}

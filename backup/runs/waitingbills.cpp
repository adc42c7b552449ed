#include "backup/runs/waitingbills.h"

#include "backup/ground/catalog.h"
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

// A bill may name a client or an article that the backup does not know. The next one that is made must not get its key,
// and so the bill. Only a user's may be given again: who is entered anew after the restore finds his own bills.
static void GiveNoKeyTwice(TDatabase &restored)
{
    const QStringList present = GeneratorNames(TDatabase::Main());
    for (const QString &generator : GeneratorNames(restored)) {
        if (!present.contains(generator) || generator == "GEN_USERS")
            continue;
        const qint64 behind = TDatabase::Main().NextValue(generator, 0) - restored.NextValue(generator, 0);
        if (behind > 0)
            restored.NextValue(generator, int(behind));
    }
}

void TakeWaitingBillsAlong(TDatabase &restored)
{
    GiveNoKeyTwice(restored);
    TTransaction transaction(restored);
    restored.Execute("DELETE FROM DOC_CAB_CLI_TMP");
    for (const char *table : {"DOC_CAB_CLI_TMP", "DOC_DUMP_CLI_TMP", "NUM_SERIE_TMP"})
        CopyRows(table, restored);
    transaction.Commit();
}

#include "backup/loss/losttexts.h"

#include "backup/upgrade/catalog.h"

// The engine finds a page of them missing only when it reads them to their end.
static int EmptyUnreadable(TDatabase &data, const QString &table, const QString &column)
{
    return data
        .Row(QString("EXECUTE BLOCK RETURNS (EMPTIED INTEGER) AS DECLARE WHOLE DOUBLE PRECISION; BEGIN"
                     " EMPTIED = 0; FOR SELECT %2 FROM %1 AS CURSOR TEXTS DO BEGIN WHOLE = HASH(TEXTS.%2);"
                     " WHEN ANY DO BEGIN UPDATE %1 SET %2 = NULL WHERE CURRENT OF TEXTS; EMPTIED = EMPTIED + 1; END"
                     " END SUSPEND; END")
                 .arg(table, column))
        ->first()
        .toInt();
}

QMap<QString, int> EmptyUnreadableTexts(const TDatabaseLogin &repaired)
{
    TDatabase data;
    data.Connect(repaired);
    TTransaction transaction(data);
    QMap<QString, int> emptied;
    for (const TRow &text : ReadRowsOf(
             data,
             "SELECT TRIM(C.RDB$RELATION_NAME) AS TABELA, TRIM(C.RDB$FIELD_NAME) AS COLUNA FROM RDB$RELATION_FIELDS C"
             " JOIN RDB$FIELDS F ON F.RDB$FIELD_NAME = C.RDB$FIELD_SOURCE"
             " JOIN RDB$RELATIONS T ON T.RDB$RELATION_NAME = C.RDB$RELATION_NAME"
             " WHERE F.RDB$FIELD_TYPE = 261 AND F.RDB$COMPUTED_BLR IS NULL AND T.RDB$VIEW_BLR IS NULL"
             " AND T.RDB$SYSTEM_FLAG = 0 AND COALESCE(C.RDB$NULL_FLAG, F.RDB$NULL_FLAG, 0) = 0")) {
        if (const int rows = EmptyUnreadable(data, text.Text("TABELA"), text.Text("COLUNA")))
            emptied[text.Text("TABELA")] += rows;
    }
    transaction.Commit();
    return emptied;
}

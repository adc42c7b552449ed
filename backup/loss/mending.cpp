#include "backup/loss/mending.h"

#include "backup/ground/catalog.h"
#include "backup/log/lacking.h"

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

QStringList EmptyUnreadableTexts(const TDatabaseLogin &repaired)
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
    QStringList findings;
    for (const auto &[table, rows] : emptied.asKeyValueRange())
        findings << QString("Textos ou imagens ilegíveis, que ficaram vazios (se já não o estavam), de %1: %2.")
                        .arg(RowsOf(table))
                        .arg(rows);
    return findings;
}

void GiveKeysBack(const TDatabaseLogin &repaired, TBackupLog &log)
{
    TDatabase data;
    data.Connect(repaired);
    const TLacking lacking = WhatIsLacking(log, data, TDepth::Documents, data);
    if (lacking.docs.isEmpty())
        return;
    for (const TNumberedDoc &doc : log.DocsByKey(lacking.record, lacking.docs, data)) {
        const auto present = data.Row(
            "SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO AND NUMERO = :NUMERO",
            {{"EMPRESA", doc.company}, {"TIPO", doc.type}, {"NUMERO", doc.number}});
        // Two companies may have had the same name.
        if (present
            && !log.Database().Row("SELECT 1 FROM LOG_HST_DET WHERE HSTD_HST_ID = :ID AND HSTD_DOC_ID = :DOC",
                                   {{"ID", lacking.record}, {"DOC", present->first()}}))
            data.Execute("UPDATE DOC_CAB_CLI SET CODIGO_DOCUMENTO = :CHAVE WHERE CODIGO_DOCUMENTO = :DOC",
                         {{"CHAVE", doc.key}, {"DOC", present->first()}});
    }
}

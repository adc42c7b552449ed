#include "backup/loss/lostkeys.h"

#include "backup/loss/loss.h"

// As the log describes a document: type, number, date, client, total. Answers the key that the data have for it, or 0.
static int PresentKey(TDatabase &data, const QVariantList &doc)
{
    const auto present = data.Row(
        "SELECT D.CODIGO_DOCUMENTO FROM EMPRESA E JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.DESCRICAO = :TIPO"
        " JOIN DOC_CAB_CLI D ON D.ID_EMPRESA = E.ID_EMPRESA AND D.CODIGO_TIPO = T.CODIGO_TIPO AND D.NUMERO = :NUMERO"
        " WHERE D.DATA_EMISSAO = :DATA AND D.CLIENTE_NOME = :CLIENTE AND D.VALOR_TOTAL1 = :TOTAL",
        {{"TIPO", doc[0]}, {"NUMERO", doc[1]}, {"DATA", doc[2]}, {"CLIENTE", doc[3]}, {"TOTAL", doc[4]}});
    return present ? present->first().toInt() : 0;
}

void GiveKeysBack(const TDatabaseLogin &repaired, TBackupLog &log)
{
    TDatabase data;
    data.Connect(repaired);
    const int record = log.RecordOf(data);
    const QList<int> missing = log.MissingIn(data, record, ReadLossRecord(data)).docs;
    if (missing.isEmpty())
        return;
    QSet<int> known;
    QMap<int, QVariantList> lost;
    log.Database().Rows(
        "SELECT HSTD_DOC_ID, HSTD_DOC_TYPE, HSTD_DOC_NUM, HSTD_DOC_DATE, HSTD_CLI_NAME, HSTD_DOC_TOTAL FROM LOG_HST_DET"
        " WHERE HSTD_HST_ID = :ID",
        {{"ID", record}}, [&](const auto &, const QVariantList &row) {
            known << row[0].toInt();
            if (std::ranges::binary_search(missing, row[0].toInt()))
                lost[row[0].toInt()] = row.mid(1);
            return true;
        });
    for (const auto &[key, doc] : lost.asKeyValueRange()) {
        // Two companies may have issued the same to the same client.
        if (const int present = PresentKey(data, doc); present != 0 && !known.contains(present))
            data.Execute("UPDATE DOC_CAB_CLI SET CODIGO_DOCUMENTO = :CHAVE WHERE CODIGO_DOCUMENTO = :DOC",
                         {{"CHAVE", key}, {"DOC", present}});
    }
}

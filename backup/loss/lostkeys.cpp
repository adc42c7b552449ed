#include "backup/loss/lostkeys.h"

#include "backup/loss/loss.h"

// The key under which the data have the document that the log knows under another one. 0 when it is not there.
static int PresentKey(TDatabase &data, TBackupLog &log, int record, int key)
{
    const auto known = log.Database().Row(
        "SELECT HSTD_DOC_TYPE, HSTD_DOC_NUM, HSTD_DOC_DATE, HSTD_CLI_NAME, HSTD_DOC_TOTAL FROM LOG_HST_DET"
        " WHERE HSTD_HST_ID = :ID AND HSTD_DOC_ID = :DOC",
        {{"ID", record}, {"DOC", key}});
    if (!known)
        return 0;
    const auto present = data.Row(
        "SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI WHERE CODIGO_TIPO IN (SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO"
        " WHERE ID_EMPRESA = -1 AND DESCRICAO = :TIPO) AND NUMERO = :NUMERO AND DATA_EMISSAO = :DATA"
        " AND CLIENTE_NOME = :CLIENTE AND VALOR_TOTAL1 = :TOTAL",
        {{"TIPO", known->at(0)},
         {"NUMERO", known->at(1)},
         {"DATA", known->at(2)},
         {"CLIENTE", known->at(3)},
         {"TOTAL", known->at(4)}});
    if (!present)
        return 0;
    // Two companies may have issued the same to the same client.
    const bool isAnother = log.Database()
                               .Row("SELECT 1 FROM LOG_HST_DET WHERE HSTD_HST_ID = :ID AND HSTD_DOC_ID = :DOC",
                                    {{"ID", record}, {"DOC", present->first()}})
                               .has_value();
    return isAnother ? 0 : present->first().toInt();
}

void GiveKeysBack(const TDatabaseLogin &repaired, TBackupLog &log)
{
    TDatabase data;
    data.Connect(repaired);
    const int record = log.RecordOf(data);
    for (const int key : log.MissingIn(data, record, ReadLossRecord(data)).docs) {
        if (const int present = PresentKey(data, log, record, key))
            data.Execute("UPDATE DOC_CAB_CLI SET CODIGO_DOCUMENTO = :CHAVE WHERE CODIGO_DOCUMENTO = :DOC",
                         {{"CHAVE", key}, {"DOC", present}});
    }
}

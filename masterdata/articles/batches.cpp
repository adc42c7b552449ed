/*
 * Divides the stock of an article into batches, rows of LOTES_DUMP that name their article in
 * ID_ARTIGO. Assigning a type and switching a batch on or off first lock the article's row in
 * ARTIGOS and commit at the end, so two such changes to one article run one after the other. The
 * type is read from the newest batch row. Undistributed stock is computed by the database and
 * rounded to six decimals.
 */
#include "masterdata/articles/batches.h"

#include "documents/amounts.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"

static constexpr int BatchProperties = 8;

int CurrentBatchType(int articleId)
{
    return ReadValue("SELECT FIRST 1 ID_LOTE FROM LOTES_DUMP WHERE ID_ARTIGO = :ARTIGO ORDER BY ID_LOTES_DUMP DESC",
                     {{"ARTIGO", articleId}})
        .toInt();
}

QString BatchCaptions(int batchType)
{
    const auto row = ReadRow("SELECT * FROM LOTES_DESC WHERE ID_LOTE = :TIPO", {{"TIPO", batchType}});
    if (!row)
        return {};
    QString line = row->Text("LOTE_DESC1");
    // Starts at 2 because the first caption already opens the line. Empty captions are skipped: A,
    // nothing and C give "A | C".
    for (int property = 2; property <= BatchProperties; ++property) {
        if (const QString caption = row->Text("LOTE_DESC" + QString::number(property)); !caption.isEmpty())
            line += " | " + caption;
    }
    return line;
}

int AddBatch(int articleId, int batchType)
{
    const auto article = ReadRow("SELECT CODIGO_ARMAZEM, CODIGO_LOCALIZACAO FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO",
                                 {{"ARTIGO", articleId}});
    // The batch takes its warehouse and location from the article, so without the article's row
    // there is nothing to insert.
    if (!article)
        throw EDatabaseError(EDatabaseError::RecordChanged, "O artigo foi eliminado por outro utilizador.");
    return InsertRow("LOTES_DUMP",
                     {{"ID_ARTIGO", articleId},
                      {"ID_LOTE", batchType},
                      {"LOTE_ALL", PlainBatchText},
                      {"LOTE_ARMAZEM", article->Int("CODIGO_ARMAZEM")},
                      {"LOTE_LOCALIZACAO", article->Int("CODIGO_LOCALIZACAO")},
                      {"LTDP_NEW_USER_ID", CurrentUserCode()}},
                     "ID_LOTES_DUMP");
}

void AssignBatchType(int articleId, int batchType)
{
    const TParams article{{"ARTIGO", articleId}};
    TTransaction transaction;
    LockRow("ARTIGOS", "ID_ARTIGO", articleId);
    // Read after the lock, so the type cannot change before the update. Batches of another type
    // stay as inactive rows with article 0.
    if (CurrentBatchType(articleId) != batchType)
        ExecSQL("UPDATE LOTES_DUMP SET ACTIVO = 'N', LOTE_QTD = 0, ID_ARTIGO = 0 WHERE ID_ARTIGO = :ARTIGO", article);
    // After a change of type no batch is left, so one is added. With the same type one is added
    // only when all are inactive.
    if (!RowExists("SELECT FIRST 1 1 FROM LOTES_DUMP WHERE ID_ARTIGO = :ARTIGO AND ACTIVO = 'S'", article))
        AddBatch(articleId, batchType);
    ExecSQL("UPDATE ARTIGOS SET LOTE = 'S' WHERE ID_ARTIGO = :ARTIGO AND LOTE <> 'S'", article);
    transaction.Commit();
}

void SetBatchActive(int batchId, bool active)
{
    TTransaction transaction;
    // The article's row guards its batches.
    LockRow("ARTIGOS", "ID_ARTIGO",
            ReadValue("SELECT ID_ARTIGO FROM LOTES_DUMP WHERE ID_LOTES_DUMP = :LOTE", {{"LOTE", batchId}}).toInt());
    TParams columns{{"ACTIVO", active}};
    if (!active)
        columns.Set("LOTE_QTD", 0.0);
    UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", batchId}}, columns);
    transaction.Commit();
}

bool HasBatchesInUse(int articleId)
{
    return RowExists("SELECT FIRST 1 1 FROM LOTES_DUMP WHERE ID_ARTIGO = :ARTIGO AND (ACTIVO = 'S' OR LOTE_QTD > 0)",
                     {{"ARTIGO", articleId}});
}

double QuantityOfBatch(int batchId)
{
    return ReadValue("SELECT LOTE_QTD FROM LOTES_DUMP WHERE ID_LOTES_DUMP = :LOTE", {{"LOTE", batchId}}).toDouble();
}

double QuantityInBatches(int articleId)
{
    return ReadValue("SELECT SUM(LOTE_QTD) FROM LOTES_DUMP WHERE ID_ARTIGO = :ARTIGO AND ACTIVO = 'S'",
                     {{"ARTIGO", articleId}})
        .toDouble();
}

// The quantity is an SQL expression on the article's row, alias A. It goes into the statement as
// it is, so it must not come from typed text.
static long double QuantityOf(int articleId, const QString &quantity)
{
    return VarRound(
        ReadValue("SELECT " + quantity + " FROM ARTIGOS A WHERE A.ID_ARTIGO = :ARTIGO", {{"ARTIGO", articleId}}),
        QuantityDecimals);
}

long double UndistributedQuantity(int articleId)
{
    return QuantityOf(articleId, UndistributedStock());
}

long double DistributableQuantity(int articleId, int batchId)
{
    // Other batches below zero count as 0 here, this one with its own sign. With a stock of 10 and
    // active batches of 0 (this one), -2 and 9, the undistributed quantity is 3 but this
    // expression leaves 1, so the batch may take 1.
    const QString held = "IIF(L.ID_LOTES_DUMP = " + QString::number(batchId) + ", L.LOTE_QTD, MAXVALUE(L.LOTE_QTD, 0))";
    const long double lacking = -VarRound(QuantityOfBatch(batchId), QuantityDecimals);
    return std::min(UndistributedQuantity(articleId),
                    std::max(lacking, QuantityOf(articleId, UndistributedStock(held))));
}

/*
 * Compares the data from before a restore with the copy, to find the document series that could
 * give out a number twice, and makes them inactive in the business database once the user agrees.
 * LossByRestoring has to run while both databases can still be read, and its result is handed to
 * OfferToCloseSeries after the restore. A loss that is not known widens the choice to the active
 * series of the restored data. The way after a repair joins at that same point, with an empty
 * loss.
 */
#include "backup/runs/lostseries.h"

#include "backup/runs/missingdocs.h"
#include "documents/serieschoice.h"
#include "frame/data/adminlog.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"

// The condition becomes part of the SQL as text; only the values in params are bound.
static std::vector<TSeriesInUse> ReadSeries(TDatabase &data, const QString &condition, const TParams &params = {})
{
    std::vector<TSeriesInUse> series;
    data.Rows("SELECT SRS_ID_EMPRESA, SRS_CODIGO, SRS_DESCR, SRS_TIPO FROM DOC_SERIES WHERE " + condition
                  + " ORDER BY SRS_ID_EMPRESA, SRS_CODIGO",
              params, [&series](const auto &, const QVariantList &row) {
                  series.push_back({row[0].toInt(), row[1].toString(), row[2].toString(), row[3].toInt()});
                  return true;
              });
    return series;
}

TLoss LossByRestoring(TDatabase &present, TDatabase &copy)
{
    // MAX over no rows still gives one row, whose NULL becomes 0, so against a copy without
    // documents every positive code counts as lost. With 120 as the highest code in the copy, 121
    // and above are lost.
    const TParams newest{{"NEWEST", copy.Row("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI")->first().toInt()}};
    const QString lost = " FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO > :NEWEST";
    try {
        // When the copy has documents and the present data have none, the present data have lost
        // theirs, and counting would give a misleading 0. With none on either side the code goes
        // on and counts no loss.
        if (!present.Row("SELECT 1 FROM DOC_CAB_CLI") && newest["NEWEST"] != 0)
            return {};
        // Of those that a repair has dropped only the lines are left, which name no series.
        const bool dropped =
            present
                .Row(
                    "SELECT 1 FROM DOC_DUMP_CLI L WHERE CODIGO_DOCUMENTO > :NEWEST AND NOT EXISTS(SELECT 1"
                    " FROM DOC_CAB_CLI D WHERE D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO)",
                    newest)
                .has_value();
        // Inactive series are taken even without lost documents, since the restore may bring them
        // back as active. The + 0 keeps Firebird from using an index on DCC_SRS_ID in the
        // subquery.
        return {
            .known = !dropped,
            .docs = present.Row("SELECT COUNT(*)" + lost, newest)->first().toInt(),
            .series = ReadSeries(present, "SRS_ACTIVO = 'N' OR SRS_ID IN (SELECT DCC_SRS_ID + 0" + lost + ')', newest)};
    } catch (const EDatabaseError &error) {
        // Damage in the data about to be replaced only makes the loss unknown; other failures go
        // to the caller.
        if (error.GetKind() != EDatabaseError::Damaged)
            throw;
        return {};
    }
}

static TParams KeyOf(const TSeriesInUse &series)
{
    return {{"EMPRESA", series.company}, {"CODIGO", series.code}};
}

// A series stays in the list only if its company exists in the restored data and it is not already
// inactive there. One that is absent there stays too, for Close to enter.
static std::vector<TSeriesInUse> SeriesToClose(const TLoss &loss)
{
    std::vector<TSeriesInUse> series = loss.known ? loss.series : ReadSeries(TDatabase::Main(), "SRS_ACTIVO = 'S'");
    std::erase_if(series, [&loss](const TSeriesInUse &one) {
        // In those of copies the lost documents are entered again.
        return (!loss.known && IsCopySeries(one.kind))
               || !RowExists(
                   "SELECT 1 FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA AND NOT EXISTS(SELECT 1 FROM DOC_SERIES"
                   " WHERE SRS_ID_EMPRESA = ID_EMPRESA AND SRS_CODIGO = :CODIGO AND SRS_ACTIVO = 'N')",
                   KeyOf(one));
    });
    return series;
}

static QString ListOf(const std::vector<TSeriesInUse> &series)
{
    constexpr size_t Longest = 10;
    QString list;
    // With 12 series, ten are listed and the last line says "e mais 2".
    for (const TSeriesInUse &one : std::span(series).first(std::min(series.size(), Longest))) {
        const QVariant company = ReadValue("SELECT NOME FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA", KeyOf(one));
        list += "• Série " + (one.code + ' ' + one.description).trimmed() + ", de " + company.toString() + '\r';
    }
    return series.size() > Longest ? list + QString("• e mais %1\r").arg(series.size() - Longest) : list;
}

// One that the restored data do not know is entered too, so that no new series takes its code.
static void Close(const std::vector<TSeriesInUse> &series)
{
    // All series are closed in one transaction, and the log is written after the commit, so it
    // names none whose closing was not kept.
    TTransaction transaction;
    for (const TSeriesInUse &one : series) {
        if (ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = 'N' WHERE SRS_ID_EMPRESA = :EMPRESA AND SRS_CODIGO = :CODIGO",
                    KeyOf(one))
            == 0)
            InsertRow("DOC_SERIES", {{"SRS_ID_EMPRESA", one.company},
                                     {"SRS_CODIGO", one.code},
                                     {"SRS_DESCR", one.description},
                                     {"SRS_TIPO", one.kind},
                                     {"SRS_ACTIVO", "N"}});
    }
    transaction.Commit();
    for (const TSeriesInUse &one : series)
        AdminLogOf(CurrentUserCode(), LogCategory::Series, 0,
                   "Série " + one.code + " inativada por perda de documentos.");
}

// False stands for three outcomes: nothing to close, a refusal by the user, and a database
// failure, which is told here and not passed on.
static bool Offer(const TLoss &loss, const QString &danger, TAsk &ask)
{
    try {
        const std::vector<TSeriesInUse> series = SeriesToClose(loss);
        if (series.empty())
            return false;
        if (!ask.Confirm(danger + "\r\r" + ListOf(series)
                         + "\rDepois de inativadas, é preciso criar uma série nova e registá-la na AT para continuar a"
                           " emitir.\r\rInativar estas séries?"))
            return false;
        Close(series);
        return true;
    } catch (const EDatabaseError &error) {
        ask.Tell("Não foi possível inativar as séries em uso.\r\r[" + error.Text()
                     + "]\r\rAntes de emitir documentos, inativá-las em " + SeriesMenu + '.',
                 TAsk::Tone::Error);
        return false;
    }
}

bool OfferToCloseSeries(const TLoss &loss, TAsk &ask)
{
    return Offer(loss,
                 loss.known
                     ? "Estas séries foram usadas ou inativadas depois da cópia, e podem repetir números já emitidos:"
                     : "Não é possível saber se foram emitidos documentos depois da cópia. Se foram, estas séries vão"
                       " repetir os seus números:",
                 ask);
}

void OfferToCloseSeriesAfterRepair(TAsk &ask)
{
    // The empty loss has known as false, so SeriesToClose takes the active series, without those
    // of copies.
    if (HasLostClientDocs(TDatabase::Main()))
        Offer({},
              "Os números dos documentos perdidos não podem voltar a ser usados. Se algum era o último da sua série,"
              " estas séries vão repeti-lo:",
              ask);
}

/*
 * Changes how an article's stock is divided among its batches, and reads and saves the batches
 * themselves. The changes run as work inside RunPosting with the article locked, and read the
 * quantities there, so that a decision never rests on what a screen showed earlier. A refusal is
 * returned as a verdict, where an empty one means success. Moves and new batches also remember
 * what they wrote when the connection breaks, so that a repeat can tell whether it was stored.
 */
#include "purchases/batches/distribution.h"

#include "documents/posting.h"
#include "documents/print/printtexts.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/period.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/batches.h"
#include "platform/text/mask.h"

static const char *const BatchGone = "O lote foi entretanto inativado noutro posto.";

// Nothing for a batch that is not an active one of the article.
static std::optional<long double> HeldBy(int article, int batch)
{
    if (batch == Undistributed)
        return UndistributedQuantity(article);
    const QVariant held = ReadValue(
        "SELECT LOTE_QTD FROM LOTES_DUMP WHERE ID_LOTES_DUMP = :LOTE AND ID_ARTIGO = :ARTIGO AND ACTIVO = 'S'",
        {{"LOTE", batch}, {"ARTIGO", article}});
    // Rounded as SetQuantity rounds, so that quantities read back can be compared with == in
    // RecogniseStored and CountBatch.
    return held.isNull() ? std::nullopt : std::optional(VarRound(held, QuantityDecimals));
}

// Undistributed has no row to write. That quantity follows from what the batches' rows take or
// give.
static void SetQuantity(int batch, long double quantity)
{
    if (batch != Undistributed)
        UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", batch}}, {{"LOTE_QTD", VarRound(quantity, QuantityDecimals)}});
}

std::vector<TOverdrawnBatch> OverdrawnBatches(int article)
{
    std::vector<TOverdrawnBatch> batches;
    // The lowest quantity comes first, and callers rely on this to lead the user to the batch that
    // lacks most.
    for (const TRow &row :
         ReadRows("SELECT L.ID_LOTES_DUMP, L.LOTE_QTD, " + QString(BatchName) + " AS NOME FROM LOTES_DUMP L"
                      + " WHERE L.ID_ARTIGO = :ARTIGO AND L.ACTIVO = 'S' AND L.LOTE_QTD < 0"
                      + " ORDER BY L.LOTE_QTD, L.ID_LOTES_DUMP",
                  {{"ARTIGO", article}}))
        batches.push_back({row.Int("ID_LOTES_DUMP"),
                           QString("\"%1\" (%2)").arg(row.Text("NOME"), QuantityText(row.Number("LOTE_QTD")))});
    return batches;
}

QString OverdrawnText(const std::vector<TOverdrawnBatch> &batches)
{
    QStringList texts;
    for (const TOverdrawnBatch &batch : batches)
        texts << batch.text;
    return texts.isEmpty() ? QString()
                           : "\r\rO que está por distribuir falta em lotes com quantidade negativa, a repor primeiro: "
                                 + texts.join(", ") + ".";
}

// The article's row guards its batches, also against the tills. The work is told what the batch holds.
static TVerdict ChangeBatch(int article, int batch, const std::function<TVerdict(long double held)> &work)
{
    const TPostingLocks locks{.articles = {article}, .named = {{TNamedRecord::Article, article}}};
    return RunPosting(locks, [&](const QDateTime &) -> TVerdict {
        // Read inside the work, so under the lock; a value read before it could be out of date by
        // the time it is used.
        const auto held = HeldBy(article, batch);
        return held ? work(*held) : TRefusal{BatchGone};
    });
}

// Looked at under the lock, which a lost connection holds until the server has finished with it.
static TVerdict RecogniseStored(TBatchMove &move, const TBatchMove::THeld &held)
{
    if (!move.unconfirmed)
        return {};
    // Compares both quantities with those noted at the broken attempt. For 3 moved from 10 to 4
    // these are {10, 4} before and {7, 7} after: finding {7, 7} means it was stored, {10, 4} means
    // it can be made again, and anything else cannot be told apart, so it is refused.
    const auto [before, after] = *move.unconfirmed;
    move.storedBefore = held == after;
    if (move.storedBefore || held == before)
        return {};
    return TRefusal{
        "A ligação perdeu-se na tentativa anterior, e os lotes foram entretanto movimentados noutro posto.\r\r"
        "Confirme nas quantidades se a transferência ficou feita."};
}

TVerdict MoveBetweenBatches(TBatchMove &move, long double quantity)
{
    // Rounded before the test, so that a quantity too small to be stored counts as zero and is
    // refused.
    quantity = VarRound(quantity, QuantityDecimals);
    if (quantity <= 0)
        return TRefusal{"A quantidade tem de ser superior a zero."};
    return NotingUnconfirmed(move.unconfirmed, [&](auto &written) {
        return ChangeBatch(move.article, move.from, [&](long double available) -> TVerdict {
            const auto held = HeldBy(move.article, move.to);
            if (!held)
                return TRefusal{BatchGone};
            // This comes before the check of the quantity. After a stored move of all 10 the
            // source holds 0, and the repeat would otherwise be refused as too much instead of
            // being recognised. When it was stored, the empty verdict ends the work with nothing
            // written.
            if (const TVerdict refusal = RecogniseStored(move, {available, *held}); refusal || move.storedBefore)
                return refusal;
            // Out of the undistributed stock a batch may get less than the whole, because
            // overdrawn batches come first; out of a batch everything it holds is free.
            const long double free =
                move.from == Undistributed ? DistributableQuantity(move.article, move.to) : available;
            if (quantity > free) {
                // The amount named is at least zero, even when free is negative. The overdrawn
                // batches are listed only if they may explain why less is free than is there.
                return TRefusal{"A quantidade não pode ser superior à disponível: "
                                + FormatMask("0.######", std::max(0.0L, free)) + "."
                                + (free < available ? OverdrawnText(OverdrawnBatches(move.article)) : QString())};
            }
            // What one side loses the other gains: 3 out of {10, 4} gives {7, 7}. These rounded
            // values are both stored and noted, so a later comparison is exact.
            const TBatchMove::THeld after{VarRound(available - quantity, QuantityDecimals),
                                          VarRound(*held + quantity, QuantityDecimals)};
            SetQuantity(move.from, after.from);
            SetQuantity(move.to, after.to);
            written = {{available, *held}, after};
            return {};
        });
    });
}

// Writes zero whatever the batch held. From a batch with a negative quantity this takes from the
// undistributed stock instead of adding to it.
TVerdict EmptyBatch(int article, int batch)
{
    return ChangeBatch(article, batch, [batch](long double) {
        SetQuantity(batch, 0);
        return TVerdict();
    });
}

TVerdict DeactivateBatch(int article, int batch)
{
    return ChangeBatch(article, batch, [batch](long double held) -> TVerdict {
        // The user agreed on the strength of an earlier reading, and quantity received since then
        // would disappear with the batch.
        if (held > 0)
            return TRefusal{"O lote recebeu entretanto quantidade e não foi inativado."};
        SetBatchActive(batch, false);
        return {};
    });
}

TVerdict CountBatch(const TBatchCount &count)
{
    return ChangeBatch(count.article, count.batch, [&count](long double held) -> TVerdict {
        const QString again = ".\rConfirme a quantidade e escreva-a de novo.";
        // The expected value is rounded like the stored one, so that only a real movement makes
        // them differ.
        if (held != VarRound(count.held, QuantityDecimals))
            return TRefusal{"O lote foi entretanto movimentado noutro posto e tem agora " + FormatMask("0.######", held)
                            + again};
        if (UndistributedQuantity(count.article) != VarRound(count.undistributed, QuantityDecimals))
            return TRefusal{"O stock do artigo foi entretanto movimentado noutro posto" + again};
        // The batch is written first because QuantityInBatches has to include the new count: 8
        // counted here and 5 in another batch make a stock of 13.
        SetQuantity(count.batch, count.counted);
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", count.article}},
                  {{"STOCK_EXISTENTE", VarRound(QuantityInBatches(count.article), QuantityDecimals)}});
        return {};
    });
}

static QString ValueColumn(int place)
{
    // Places count from 0 and columns from 1. Texts come first, so place 0 is LOTE_VAL1 and the
    // first date, place 6, is LOTE_VAL7.
    return "LOTE_VAL" + QString::number(place + 1);
}

static void ReadCaptions(TBatch &batch, int batchType)
{
    const auto row = ReadRow("SELECT * FROM LOTES_DESC WHERE ID_LOTE = :TIPO", {{"TIPO", batchType}});
    // Without a row for the type the loop does not start and all captions stay empty, which marks
    // the values as unused.
    for (int place = 0; row && place < TBatch::Texts + TBatch::Dates; ++place)
        batch.captions[place] = row->Text("LOTE_DESC" + QString::number(place + 1)).trimmed();
}

TBatch BlankBatch(int article)
{
    TBatch batch{.article = article};
    if (const auto card = ReadRow("SELECT CODIGO_ARMAZEM, CODIGO_LOCALIZACAO FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO",
                                  {{"ARTIGO", article}})) {
        batch.warehouse = card->Int("CODIGO_ARMAZEM");
        batch.location = card->Int("CODIGO_LOCALIZACAO");
    }
    ReadCaptions(batch, CurrentBatchType(article));
    return batch;
}

std::optional<TBatch> LoadBatch(int id)
{
    const auto row = ReadRow("SELECT * FROM LOTES_DUMP WHERE ID_LOTES_DUMP = :LOTE", {{"LOTE", id}});
    if (!row)
        return {};
    TBatch batch{id, row->Int("ID_ARTIGO"), row->Text("REFERENCIA_LOTE"), row->Int("LOTE_ARMAZEM"),
                 row->Int("LOTE_LOCALIZACAO")};
    ReadCaptions(batch, row->Int("ID_LOTE"));
    for (int place = 0; place < TBatch::Texts + TBatch::Dates; ++place) {
        // A value that the type does not use is left empty here, and SaveBatch then writes it
        // empty too.
        if (batch.captions[place].isEmpty())
            continue;
        if (place < TBatch::Texts)
            batch.texts[place] = row->Text(ValueColumn(place));
        else
            batch.dates[place - TBatch::Texts] = row->Date(ValueColumn(place));
    }
    return batch;
}

bool IsReferenceTaken(const TBatch &batch)
{
    // Blank references may repeat. The comparison ignores case and outer spaces, and leaves out
    // the batch itself; a new one has key 0.
    return !batch.reference.trimmed().isEmpty()
           && RowExists(
               "SELECT FIRST 1 1 FROM LOTES_DUMP WHERE ID_ARTIGO = :ARTIGO AND ACTIVO = 'S'"
               " AND ID_LOTES_DUMP <> :LOTE AND UPPER(TRIM(REFERENCIA_LOTE)) = UPPER(:REFERENCIA)",
               {{"ARTIGO", batch.article}, {"LOTE", batch.id}, {"REFERENCIA", batch.reference.trimmed()}});
}

QString BatchText(const TBatch &batch)
{
    QString line;
    for (const QString &text : batch.texts) {
        if (!text.trimmed().isEmpty())
            line += text + ' ';
    }
    const char *const labels[] = {" Dt.: ", " Dt.Valid.: "};
    for (int i = 0; i < TBatch::Dates; ++i) {
        if (batch.dates[i].isValid())
            line += labels[i] + DateText(batch.dates[i]) + ' ';
    }
    // Each part brings its own spaces, so the ends are trimmed: texts "A" and "B" give "A B". With
    // no text and no date the fixed PlainBatchText stands in, so the line is not empty.
    return line.isEmpty() ? PlainBatchText : line.trimmed();
}

TVerdict SaveBatch(TBatch &batch, long double wantedQuantity)
{
    // Key 0 means none chosen, and goes into the table as NULL.
    const auto keyOrNull = [](int key) { return key == 0 ? TSqlValue() : TSqlValue(key); };
    TParams columns{{"REFERENCIA_LOTE", batch.reference},
                    {"LOTE_ARMAZEM", keyOrNull(batch.warehouse)},
                    {"LOTE_LOCALIZACAO", keyOrNull(batch.location)},
                    {"LOTE_ALL", BatchText(batch)},
                    {"LTDP_EDIT_USER_ID", CurrentUserCode()},
                    {"LTDP_EDIT_DATE", ServerNow()}};
    for (int i = 0; i < TBatch::Texts; ++i)
        columns.Set(ValueColumn(i), batch.texts[i]);
    for (int i = 0; i < TBatch::Dates; ++i)
        columns.Set(ValueColumn(TBatch::Texts + i), batch.dates[i]);

    // Kept outside the work so that the handler below still knows the new key after an exception.
    int added = 0;
    const auto save = [&](TBatch &saved, const QDateTime &) -> TVerdict {
        // A new batch was stored by the broken attempt if its noted key now exists for the same
        // article. The article is compared so that the key of another article's batch is not taken
        // for it.
        const bool storedBefore = saved.id == 0 && saved.unconfirmed != 0
                                  && LoadBatch(saved.unconfirmed).value_or(TBatch()).article == saved.article;
        if (storedBefore)
            saved.id = saved.unconfirmed;
        else if (saved.id == 0)
            saved.id = added = AddBatch(saved.article, CurrentBatchType(saved.article));
        const auto held = HeldBy(saved.article, saved.id);
        if (!held)
            return TRefusal{BatchGone};
        UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", saved.id}}, columns);
        // The properties are written again, as they may have been edited since, but the quantity
        // is not: what the batch holds is reported as taken.
        if (storedBefore) {
            saved.taken = *held;
            return {};
        }
        // Between zero and what can be distributed: wanting 10 with 6 available takes 6, and with
        // -2 available takes 0. The caller compares taken with what it wanted.
        saved.taken = std::max(0.0L, std::min(wantedQuantity, DistributableQuantity(saved.article, saved.id)));
        if (saved.taken > 0)
            SetQuantity(saved.id, *held + saved.taken);
        return {};
    };
    const TPostingLocks locks{.articles = {batch.article}, .named = {{TNamedRecord::Article, batch.article}}};
    try {
        return RunPosting(locks, batch, save);
    } catch (const EDatabaseError &error) {
        // Only a lost connection leaves it open whether a new batch was stored. If it broke before
        // the row was added, the key is still 0 and the next attempt adds one.
        if (error.GetKind() == EDatabaseError::ConnectionLost && batch.id == 0)
            batch.unconfirmed = added;
        throw;
    }
}

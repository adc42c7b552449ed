#include "purchases/batches/distribution.h"

#include "documents/posting.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/period.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/batches.h"
#include "platform/text/mask.h"

// As the stock is kept.
static constexpr int QuantityDecimals = 6;
static const char *const BatchGone = "O lote foi entretanto inativado noutro posto.";

long double UndistributedQuantity(int article)
{
    const QVariant stock =
        ReadValue("SELECT STOCK_EXISTENTE FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", article}});
    return VarRound(stock.toDouble() - QuantityInBatches(article), QuantityDecimals);
}

// Nothing for a batch that is not an active one of the article.
static std::optional<long double> HeldBy(int article, int batch)
{
    if (batch == Undistributed)
        return UndistributedQuantity(article);
    const QVariant held = ReadValue(
        "SELECT LOTE_QTD FROM LOTES_DUMP WHERE ID_LOTES_DUMP = :LOTE AND ID_ARTIGO = :ARTIGO AND ACTIVO = 'S'",
        {{"LOTE", batch}, {"ARTIGO", article}});
    return held.isNull() ? std::nullopt : std::optional(VarRound(held, QuantityDecimals));
}

static void SetQuantity(int batch, long double quantity)
{
    if (batch != Undistributed)
        UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", batch}}, {{"LOTE_QTD", VarRound(quantity, QuantityDecimals)}});
}

// The article's row guards its batches, also against the tills. The work is told what the batch holds.
static TVerdict ChangeBatch(int article, int batch, const std::function<TVerdict(long double held)> &work)
{
    return RunPosting({.articles = {article}}, [&](const QDateTime &) -> TVerdict {
        const auto held = HeldBy(article, batch);
        return held ? work(*held) : TRefusal{BatchGone};
    });
}

TVerdict MoveBetweenBatches(int article, int from, int to, long double quantity)
{
    quantity = VarRound(quantity, QuantityDecimals);
    if (quantity <= 0)
        return TRefusal{"A quantidade tem de ser superior a zero."};
    return ChangeBatch(article, from, [&](long double available) -> TVerdict {
        if (quantity > available)
            return TRefusal{"A quantidade não pode ser superior à disponível: " + FormatMask("0.######", available)};
        SetQuantity(from, available - quantity);
        const auto held = HeldBy(article, to);
        if (!held)
            return TRefusal{BatchGone};
        SetQuantity(to, *held + quantity);
        return {};
    });
}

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
        if (held > 0)
            return TRefusal{"O lote recebeu entretanto quantidade e não foi inativado."};
        SetBatchActive(batch, false);
        return {};
    });
}

TVerdict CountBatch(int article, int batch, long double seen, long double counted)
{
    return ChangeBatch(article, batch, [&](long double held) -> TVerdict {
        if (held != VarRound(seen, QuantityDecimals))
            return TRefusal{"O lote foi entretanto movimentado noutro posto e tem agora " + FormatMask("0.######", held)
                            + ".\rConfirme a quantidade e escreva-a de novo."};
        SetQuantity(batch, counted);
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}},
                  {{"STOCK_EXISTENTE", VarRound(QuantityInBatches(article), QuantityDecimals)}});
        return {};
    });
}

static QString ValueColumn(int place)
{
    return "LOTE_VAL" + QString::number(place + 1);
}

static void ReadCaptions(TBatch &batch, int batchType)
{
    const auto row = ReadRow("SELECT * FROM LOTES_DESC WHERE ID_LOTE = :TIPO", {{"TIPO", batchType}});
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
        if (batch.captions[place].isEmpty())
            continue;
        if (place < TBatch::Texts)
            batch.texts[place] = row->Text(ValueColumn(place));
        else
            batch.dates[place - TBatch::Texts] = row->Date(ValueColumn(place));
    }
    return batch;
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
    return line.isEmpty() ? PlainBatchText : line.trimmed();
}

TVerdict SaveBatch(TBatch &batch, long double wantedQuantity)
{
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

    return RunPosting({.articles = {batch.article}}, batch, [&](TBatch &saved, const QDateTime &) -> TVerdict {
        if (saved.id == 0)
            saved.id = AddBatch(saved.article, CurrentBatchType(saved.article));
        const auto held = HeldBy(saved.article, saved.id);
        if (!held)
            return TRefusal{BatchGone};
        UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", saved.id}}, columns);
        if (const long double taken = std::min(wantedQuantity, UndistributedQuantity(saved.article)); taken > 0)
            SetQuantity(saved.id, *held + taken);
        return {};
    });
}

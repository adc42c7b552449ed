/*
 * Moves stock, batches, serial numbers and client credit when a sale is posted, and moves them
 * back when it is undone. MakeEffects and UndoEffects run the steps, and the quantities rest on
 * each line's movesStock, which has to be settled before. Articles come before batches, because
 * what an inactive batch must give depends on the article's new stock. For the locks, AddLocks
 * collects what a posting touches, and LeaveToEffects then decides from that set what the updates
 * themselves will lock.
 */
#include "documents/effects.h"

#include "documents/amounts.h"
#include "documents/imports.h"
#include "documents/totals.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "printing/settings/doctypeparams.h"

// Rounded, or the rests of binary fractions would pile up until an empty shelf holds 1e-16.
static QString Increased(const QString &column)
{
    // A negative VALOR lowers the column, so one expression serves both ways. A NULL column stays
    // NULL.
    return "ROUND(" + column + " + CAST(:VALOR AS DOUBLE PRECISION), 6)";
}

// By article and batch.
static std::map<std::pair<int, int>, long double> MovedQuantities(const TDocLines &lines)
{
    // Adding up first gives one update per key: lines of 2 and 5 of article 7 in batch 3 become
    // one entry of 7, while 2 and -2 leave 0, which the callers skip.
    std::map<std::pair<int, int>, long double> quantities;
    for (const TDocLine &line : lines.rows) {
        if (line.movesStock)
            quantities[{line.article, line.batch}] += line.quantity;
    }
    return quantities;
}

void MoveArticles(const TDocLines &lines, TStockWay way)
{
    // Batches are folded together here, so 2 from batch 3 and 5 from batch 4 are 7 of the article.
    // The map also makes the updates run by rising article number, the same order in any posting.
    std::map<int, long double> quantities;
    for (const auto &[goods, quantity] : MovedQuantities(lines))
        quantities[goods.first] += quantity;
    for (const auto &[article, quantity] : quantities) {
        if (article > 0 && quantity != 0)
            ExecSQL(
                "UPDATE ARTIGOS SET STOCK_EXISTENTE = " + Increased("STOCK_EXISTENTE") + " WHERE ID_ARTIGO = :ARTIGO",
                {{"ARTIGO", article}, {"VALOR", way == TStockWay::In ? quantity : -quantity}});
    }
}

// False, and nothing changes, when an inactive batch would have to give something.
static bool MoveBatch(int article, int batch, long double quantity)
{
    // The count of changed rows is the answer: an inactive batch matches only when VALOR is above
    // 0, and the same statement then makes it active.
    const qint64 moved = ExecSQLCounted("UPDATE LOTES_DUMP SET ACTIVO = 'S', LOTE_QTD = " + Increased("LOTE_QTD")
                                            + " WHERE ID_LOTES_DUMP = :LOTE AND ID_ARTIGO = :ARTIGO"
                                            + " AND (ACTIVO = 'S' OR CAST(:VALOR AS DOUBLE PRECISION) > 0)",
                                        {{"ARTIGO", article}, {"LOTE", batch}, {"VALOR", quantity}});
    return moved != 0;
}

// An inactive batch holds nothing: its goods lie undistributed, and go from there. What does not lie there it owes, and
// is active again.
static void TakeFromInactive(int article, int batch, long double quantity)
{
    // Stock below zero becomes a positive amount here. With -3 undistributed and 5 to take, 3 are
    // missing, so the batch goes down by 3 and is active; with 2 left undistributed, missing is -2
    // and the batch stays as it is.
    const long double missing =
        -ReadValue("SELECT " + UndistributedStock() + " FROM ARTIGOS A WHERE A.ID_ARTIGO = :ARTIGO",
                   {{"ARTIGO", article}})
             .toDouble();
    if (missing > 0) {
        ExecSQL("UPDATE LOTES_DUMP SET ACTIVO = 'S', LOTE_QTD = " + Increased("LOTE_QTD")
                    + " WHERE ID_LOTES_DUMP = :LOTE AND ID_ARTIGO = :ARTIGO",
                {{"ARTIGO", article}, {"LOTE", batch}, {"VALOR", -std::min(quantity, missing)}});
    }
}

void MoveBatches(const TDocLines &lines, TStockWay way, const TDocLines &corrected)
{
    // Net of what the stored lines had moved: 5 now against 3 before, going out, takes just 2 more
    // from the batch. One that only the old lines name gets 0 - 3, and so its 3 back.
    auto quantities = MovedQuantities(lines);
    for (const auto &[goods, quantity] : MovedQuantities(corrected))
        quantities[goods] -= quantity;
    std::map<std::pair<int, int>, long double> fromInactive;
    for (const auto &[goods, moved] : quantities) {
        const long double quantity = VarRound(way == TStockWay::In ? moved : -moved, LineDecimals);
        const auto &[article, batch] = goods;
        if (article > 0 && batch != 0 && quantity != 0 && !MoveBatch(article, batch, quantity))
            fromInactive[goods] = -quantity;
    }
    // Only now is it known what the active ones have left undistributed.
    for (const auto &[goods, quantity] : fromInactive)
        TakeFromInactive(goods.first, goods.second, quantity);
}

void MoveStock(const TDocLines &lines, TStockWay way)
{
    // TakeFromInactive reads the article's stock, so this has to be written first.
    MoveArticles(lines, way);
    MoveBatches(lines, way);
}

void MarkMovedLines(TDocLines &lines, bool typeMovesStock)
{
    for (TDocLine &line : lines.rows)
        line.movesStock = typeMovesStock && line.movesStock && line.article > 0 && !line.IsText();
}

void MoveCredit(int client, long double amount)
{
    if (client == 0 || amount == 0)
        return;
    ExecSQL("UPDATE CLIENTES SET CREDITO_ACTUAL = " + Increased("CREDITO_ACTUAL") + " WHERE CODIGO_CLIENTE = :CLIENTE",
            {{"CLIENTE", client}, {"VALOR", amount}});
}

long double CreditEffect(const TClientDoc &doc)
{
    if (!IsOwedDoc(doc.type) || !DocTypeParams(doc.type).inAccount)
        return 0;
    // A credit note of 50 gives -50, which lowers the credit in use.
    return doc.type == ClientType::CreditNote ? -doc.totals.total.first : doc.totals.total.first;
}

static QString SideSuffix(TDocSide side)
{
    return side == TDocSide::Client ? "_CLI" : "_FOR";
}

// Of the passages N. An invoice that takes a unit from its guide names it again, in a passage that never had an entry.
static constexpr char LacksItsEntry[] =
    "N.NS_DOC_ENT_LIN + 0 = 0 AND NOT EXISTS (SELECT 1 FROM DOC_DUMP_CLI L"
    " JOIN NUM_SERIE E ON E.NS_ID_ARTIGO = N.NS_ID_ARTIGO AND E.NS_NUM_SERIE = N.NS_NUM_SERIE"
    " AND E.NS_DOC_SAI_CLI + 0 = L.DOC_ASS + 0 AND E.NS_DOC_SAI_LIN + 0 = L.DOC_REF_DUMP + 0"
    " WHERE L.CODIGO_DUMP = N.NS_DOC_SAI_LIN AND L.CODIGO_DOCUMENTO + 0 = N.NS_DOC_SAI_CLI AND L.DOC_ASS + 0 > 0)";

// A unit that comes in completes a passage whose entry is unknown; one that leaves ends a passage that is in stock.
// Where there is none, a new passage begins.
static void BindSerialNumber(TDocSide side, int docCode, const TDocLine &line, const QString &serial, TStockWay way)
{
    const bool in = way == TStockWay::In;
    const QString prefix = in ? "NS_DOC_ENT" : "NS_DOC_SAI";
    TParams unit{{"NS_ID_ARTIGO", line.article}, {"NS_NUM_SERIE", serial}};
    const auto passage = ReadRow(QString("SELECT FIRST 1 NS_ID, NS_DISPONIVEL FROM NUM_SERIE N"
                                         " WHERE NS_ID_ARTIGO = :NS_ID_ARTIGO AND NS_NUM_SERIE = :NS_NUM_SERIE AND ")
                                     + (in ? LacksItsEntry : "NS_DISPONIVEL = 'S'") + " ORDER BY NS_ID + 0",
                                 unit);
    // A unit that left before its entry was known has a passage marked 'N'. When the entry comes
    // at last, that mark has to stay, or goods already gone would be in stock again.
    const bool available = in && (!passage || passage->Text("NS_DISPONIVEL") != "N");
    unit.Add({{"NS_ID_EMPRESA", CurrentCompanyId()},
              {"NS_DISPONIVEL", available},
              {prefix + SideSuffix(side), docCode},
              {prefix + "_LIN", line.code}});
    if (passage)
        UpdateRow("NUM_SERIE", {{"NS_ID", passage->Int("NS_ID")}}, unit);
    else
        InsertRow("NUM_SERIE", unit);
}

void BindSerialNumbers(TDocSide side, int docCode, const TDocLines &lines, TStockWay way)
{
    for (const TDocLine &line : lines.rows) {
        // movesStock isn't asked: serials are bound even where the line moves no quantity.
        if (line.article == 0 || line.IsText())
            continue;
        for (const QString &serial : line.serials)
            BindSerialNumber(side, docCode, line, serial, way);
    }
}

void ReleaseSerialNumbers(TDocSide side, int docCode)
{
    // Document 0 stands in every row that has none.
    if (docCode == 0)
        return;
    // The deletes come first: they look for the document in passages with nothing on the other
    // side. Once the updates had cleared its code, those rows could no longer be found and would
    // stay behind empty. A passage with both sides survives and loses only this document's half.
    for (const QString sql : {
             "DELETE FROM NUM_SERIE WHERE NS_DOC_SAI%1 = :DOC AND NS_DOC_ENT_LIN + 0 = 0",
             "DELETE FROM NUM_SERIE WHERE NS_DOC_ENT%1 = :DOC AND NS_DOC_SAI_LIN + 0 = 0",
             "UPDATE NUM_SERIE SET NS_DOC_ENT%1 = 0, NS_DOC_ENT_LIN = 0 WHERE NS_DOC_ENT%1 = :DOC",
             "UPDATE NUM_SERIE SET NS_DOC_SAI%1 = 0, NS_DOC_SAI_LIN = 0, NS_DISPONIVEL = 'S' WHERE NS_DOC_SAI%1 = :DOC",
         })
        ExecSQL(sql.arg(SideSuffix(side)), {{"DOC", docCode}});
}

void AddLocks(TPostingLocks &locks, const TClientDoc &doc)
{
    locks.clientDocs.insert(doc.code);
    if (IsOwedDoc(doc.type))
        locks.clients.insert(doc.client);
    for (const TDocLine &line : doc.lines.rows) {
        // Serials change the article's passages even when no stock moves, so they need its lock as
        // well.
        if (line.movesStock || !line.serials.isEmpty())
            locks.articles.insert(line.article);
        if (line.source.IsWorkSheet())
            locks.workSheets.insert(-line.source.associated);
        else
            locks.clientDocs.insert(line.source.associated);
    }
}

static bool WritesArticles(std::set<int> articles, TDocLines lines, bool typeMovesStock)
{
    // The result is true when MoveArticles is going to write each of these articles, and so locks
    // them by itself. The set and the lines are copies, as both are changed here.
    articles.erase(0);
    if (articles.empty())
        return true;
    if (std::ranges::any_of(lines.rows, [](const TDocLine &line) { return !line.serials.isEmpty(); }))
        return false;
    MarkMovedLines(lines, typeMovesStock);
    std::set<int> written;
    for (const auto &[goods, quantity] : MovedQuantities(lines)) {
        if (goods.second != 0)
            return false;
        // A net of 0 is never written, so that article would stay unlocked; the comparison below
        // then fails.
        if (quantity != 0)
            written.insert(goods.first);
    }
    constexpr size_t AtOnce = 1000;  // no condition takes more than 1,500 values
    if (written != articles || articles.size() > AtOnce)
        return false;
    QStringList names;
    TParams keys;
    auto article = articles.begin();
    // When KeptLength gives more than there are articles, the last one repeats, which IN doesn't
    // mind: 4, 7, 9 at a length of 4 give 4, 7, 9, 9.
    for (size_t i = 0; i < KeptLength(articles.size()); ++i) {
        names << ":ARTIGO" + QString::number(i);
        keys.Set(names.last().sliced(1), *article);
        if (std::next(article) != articles.end())
            ++article;
    }
    return !RowExists("SELECT 1 FROM ARTIGOS WHERE ART_STK_NEG = 'N' AND ID_ARTIGO IN (" + names.join(", ") + ')',
                      keys);
}

void LeaveToEffects(TPostingLocks &locks, const TClientDoc &doc)
{
    locks.writesArticles = WritesArticles(locks.articles, doc.lines, DocTypeParams(doc.type).movesStock);
    // If the articles are locked beforehand the client has to be too, or it would be locked after
    // them. With no credit effect MoveCredit writes nothing and locks nothing.
    locks.writesClients = locks.writesArticles && CreditEffect(doc) != 0;
}

void AddNamed(TPostingLocks &locks, const TDocLines &lines, const TDocLines &stored)
{
    const auto hadOne = [&stored](int TDocLine::*key, int value) {
        return std::ranges::count(stored.rows, value, key) > 0;
    };
    for (int row = 0; const TDocLine &line : lines.rows) {
        // Counted before the skips, so place is the line's real row.
        const int place = row++;
        if (line.IsText() || line.source != TLineSource())
            continue;
        const QString control = "DBGridDump";
        if (line.article > 0 && !hadOne(&TDocLine::article, line.article))
            locks.named.push_back({TNamedRecord::Article, line.article, line.description, control, place});
        if (line.batch > 0 && !hadOne(&TDocLine::batch, line.batch))
            locks.named.push_back({TNamedRecord::Batch, line.batch, line.description, control, place});
    }
}

void AddNamed(TPostingLocks &locks, const TNamedRecord &record, int stored)
{
    if (record.key > 0 && record.key != stored)
        locks.named.push_back(record);
}

void MakeEffects(const TClientDoc &doc, const TDocLines &corrected)
{
    BindSerialNumbers(TDocSide::Client, doc.code, doc.lines, WayOf(doc));
    BookImports(doc.lines);
    // Clients before articles, as all lock them.
    MoveCredit(doc.client, CreditEffect(doc));
    MoveArticles(doc.lines, WayOf(doc));
    // For a new document corrected is empty and the full quantities move.
    MoveBatches(doc.lines, WayOf(doc), corrected);
}

void UndoEffects(const TClientDoc &doc)
{
    UndoForCorrection(doc);
    MoveBatches(doc.lines, WayBackOf(doc));
}

void UndoForCorrection(const TClientDoc &doc)
{
    // Undoing an invoice of 100 books -100, and clients still come before articles here.
    MoveCredit(doc.client, -CreditEffect(doc));
    MoveArticles(doc.lines, WayBackOf(doc));
    UndoImports(doc.lines);
    ReleaseSerialNumbers(TDocSide::Client, doc.code);
}

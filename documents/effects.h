#pragma once

#include "documents/clientdoc.h"
#include "documents/posting.h"

// What a document changes beyond its own rows. All of it belongs in the work of a posting that has locked the articles,
// clients and sources concerned.

enum class TStockWay { In, Out };
// Of a document of clients or suppliers, and of its cancellation.
TStockWay WayOf(const auto &doc)
{
    return BringsGoodsIn(doc.type) ? TStockWay::In : TStockWay::Out;
}
TStockWay WayBackOf(const auto &doc)
{
    return BringsGoodsIn(doc.type) ? TStockWay::Out : TStockWay::In;
}
// Of the lines that move stock, in their articles and their batches. What comes in makes an inactive batch active
// again. One that was taken from its article stays empty.
void MoveStock(const TDocLines &lines, TStockWay way);
// For a correction, which first takes back what the stored lines moved and then moves the new ones. Articles are moved
// both times; batches once, by the difference, since others may hold the goods by now.
void MoveArticles(const TDocLines &lines, TStockWay way);
void MoveBatches(const TDocLines &lines, TStockWay way, const TDocLines &corrected = {});
// Leaves movesStock on just the lines that are going to move some. Stored so, they tell for good what has to be taken
// back, whatever becomes of the type's settings.
void MarkMovedLines(TDocLines &lines, bool typeMovesStock);

// An amount above 0 is owed by the client.
void MoveCredit(int client, long double amount);
// What issuing the document adds to its client's credit in use.
long double CreditEffect(const TClientDoc &doc);

enum class TDocSide { Client, Supplier };
// The lines have their codes.
void BindSerialNumbers(TDocSide side, int docCode, const TDocLines &lines, TStockWay way);
void ReleaseSerialNumbers(TDocSide side, int docCode);

// The document's client, articles and sources, and itself when it is stored.
void AddLocks(TPostingLocks &locks, const TClientDoc &doc);
// For a new document: what MakeEffects writes anyway need not be locked first, unless the stock is looked at before.
void LeaveToEffects(TPostingLocks &locks, const TClientDoc &doc);
// The articles and batches that a document names now and did not as it was stored. What a line takes from another
// document is named there.
void AddNamed(TPostingLocks &locks, const TDocLines &lines, const TDocLines &stored);
// Another record, unless the stored document names it too.
void AddNamed(TPostingLocks &locks, const TNamedRecord &record, int stored);
// Serial numbers, imports, stock and credit of a sale whose rows are written. After a correction the lines are named
// that it had before.
void MakeEffects(const TClientDoc &doc, const TDocLines &corrected = {});
// Takes them back. The document is as it is stored.
void UndoEffects(const TClientDoc &doc);
// The same for a correction: its batches wait for MakeEffects.
void UndoForCorrection(const TClientDoc &doc);

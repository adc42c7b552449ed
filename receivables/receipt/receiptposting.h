#pragma once

#include "receivables/receipt/receiptdraft.h"

// Issuing a receipt, compensation or RIC rectification. Refusals name the window's controls: lstSerie, edNumDM, and
// DBGridDump with the row.

[[nodiscard]] TVerdict CheckHasSeries(const TReceiptDraft &draft);
// Checks, asks and posts; then the draft's header has its code. A total of zero turns the draft into a compensation,
// also when it is refused afterwards. A failure of the database is a refusal too.
[[nodiscard]] TVerdict SaveReceipt(TReceiptDraft &draft, TAsk &ask);
// The posting alone. It refuses documents that are no longer as they were listed. Raises EDatabaseError.
[[nodiscard]] TVerdict PostReceipt(TReceiptDraft &draft);
// Settles all of a document that was just issued, paid as the document says. A failure of the database is a refusal.
[[nodiscard]] TVerdict SettleAtIssue(int docCode, TAsk &ask);

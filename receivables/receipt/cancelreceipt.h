#pragma once

#include "frame/ask.h"

// Cancelling a receipt, compensation or RIC rectification: the documents that it settled are owed again.

bool MayCancelReceipts();
// Checks the user's right and the receipt, asks for the reason and posts. The caller shows a refusal that has a text; a
// failure of the database is one too.
[[nodiscard]] TVerdict CancelReceipt(int code, TAsk &ask);
// The posting alone. Raises EDatabaseError.
[[nodiscard]] TVerdict PostReceiptCancellation(int code, const QString &reason);

#pragma once

#include "documents/clientdoc.h"
#include "frame/ask.h"

// Cancelling a sales document, an order to a supplier or an account entry. It keeps its row and its number; what it did
// to credit, stock, serial numbers and its sources is taken back.

// What becomes of a transport document that the tax authority knows. Other documents that it knows are always refused.
enum class TSentTransports {
    Refused,   // as in the client's account
    Cancelled  // as in the list of documents; the cancellation is communicated in its turn
};

// The user is a supervisor and has the right for this type.
bool MayCancelDocs(TClientType type);
// By its state alone: nothing is paid of it, or it is of a kind that nobody pays afterwards.
bool IsCancellable(TClientType type, TDocState state, long double total);

// Checks the user's right and the document, asks for the reason and posts. The caller shows a refusal that has a text;
// a failure of the database is one too.
[[nodiscard]] TVerdict CancelClientDoc(int code, TSentTransports sent, TAsk &ask);
// The posting alone, which checks the document again. Raises EDatabaseError.
[[nodiscard]] TVerdict PostCancellation(int code, TSentTransports sent, const QString &reason);
// CancelClientDoc with windows, which also tell a refusal. True when the document was cancelled.
bool CancelClientDoc(int code, TSentTransports sent, QWidget *owner);

#pragma once

#include "frame/ask.h"
#include "frame/values/period.h"

#include <QMap>

#include <functional>
#include <vector>

class TATSender;

// Sending documents one by one, without a window. Each attempt is committed before its request leaves, and each answer,
// together with the run's row of LOG_ENV, before the next one does. Whoever runs one holds its lock
// (BloquearComunicacao). All raise EDatabaseError.

inline constexpr char DocumentSendingLock[] = "ComunicarDocumentosAT";

// Invoices, working documents and receipts of the cash VAT regime, in this order, on which the tax authority has not
// said its last word.
std::vector<int> UnsentDocs(const TPeriod &period);
// Sent or not.
bool HasDocsToCommunicate(const TPeriod &period);
// Those that are not sent again, and yet are not registered as they are here: their numbers, by their codes.
QMap<int, QString> DocsForThePortal(const TPeriod &period);
// The user has seen to them there. They count as registered.
[[nodiscard]] TVerdict NoteCorrected(const QList<int> &docs);
std::vector<int> UnsentGuides();

struct TSendingOutcome
{
    int processed = 0;
    int registered = 0;
    int duplicates = 0;           // which the tax authority had already
    int left = 0;                 // whose turn did not come
    int toRepeat = 0;             // processed, and taken again by the next run
    QString errors = {};          // the lines of the log
    QString interruption = {};    // why the run ended early, unless the user wanted it
    bool needsAttention = false;  // a line of the log tells of more than a harmless duplicate
};
// Told before each document how many are done; answering false ends the run.
using TSendingProgress = std::function<bool(int done, int total)>;

// The log is filed under the month of that day.
TSendingOutcome EnviarDocumentosAT(TATSender &sender, const std::vector<int> &docs, const QDate &month,
                                   const TSendingProgress &progress);

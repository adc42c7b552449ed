#pragma once

#include "frame/ask.h"
#include "platform/database/databaseerror.h"

#include <QDateTime>

#include <functional>
#include <set>
#include <vector>

// Whatever issues, edits or cancels a document goes through RunPosting. Every question comes before it and every
// message after it.

// A record that a document names. While the document is typed, somebody may delete what no stored one names.
struct TNamedRecord
{
    enum TKind { Client, Supplier, Article, Batch, Project, Salesman, PaymentTerm, PaymentMode, ShippingMode };

    TKind kind = Client;
    int key = 0;
    QString name = {};     // as the user knows it
    QString control = {};  // where another is chosen
    int row = -1;
};

// What a posting changes, by key. A header guards its lines, an article its batches and serial numbers. All
// workstations lock in this one order, so none waits for another that waits for it. Key 0 is passed over, and so are
// rows that are gone: older data name such, and their documents are still settled and cancelled.
struct TPostingLocks
{
    std::set<int> numbering = {};  // the types of which it issues a document
    std::set<int> pendingBills = {};
    std::set<int> subscriptions = {};
    std::set<int> supplierDocs = {};
    std::set<int> clientDocs = {};
    std::set<int> workSheets = {};
    std::set<int> clients = {};
    std::set<int> suppliers = {};
    std::set<int> articles = {};
    // The work writes each of these clients, then each of these articles by ascending key. Since the engine stores a
    // locked row once more, the first try leaves them to it. Clients, whose turn comes first, are left only where
    // articles are too.
    bool writesClients = false;
    bool writesArticles = false;
    // What has to be there, whether it is changed or not: the posting is refused when one is gone.
    std::vector<TNamedRecord> named = {};
};

// A new document only looks whether a record of this table is there. All others that it names it locks.
bool IsOnlyLookedAt(const QString &table);

// Takes the locks and runs the work in one transaction, with the server's time. A refusal or an error undoes
// everything; an error is raised. After a lock conflict or a duplicate key the work starts again, three times at most.
// While another workstation holds a lock the user sees whom the program waits for and may give up: a refusal without
// text.
[[nodiscard]] TVerdict RunPosting(const TPostingLocks &locks,
                                  const std::function<TVerdict(const QDateTime &now)> &work);

// The same on a copy of the value, work(copy, now), which takes the value's place once it is committed.
template <class T, class Work>
[[nodiscard]] TVerdict RunPosting(const TPostingLocks &locks, T &value, Work work)
{
    std::optional<T> copy;
    const TVerdict refusal = RunPosting(locks, [&](const QDateTime &now) { return work(copy.emplace(value), now); });
    if (!refusal)
        value = std::move(*copy);
    return refusal;
}

// A server may commit and be lost before it can say so, and done again the same would count twice. What the posting has
// written by then, posting(written), is kept in unconfirmed, for the next attempt to look whether it is stored.
template <class T, class Posting>
[[nodiscard]] TVerdict NotingUnconfirmed(std::optional<T> &unconfirmed, Posting posting)
{
    std::optional<T> written;
    try {
        return posting(written);
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::ConnectionLost && written)
            unconfirmed = written;
        throw;
    }
}

// For the user who tries again after the connection broke.
inline const QString CommittedBefore = "O documento ficou guardado na tentativa anterior, tal como estava então";

// Purchases, payments, account entries, work sheets and composing are numbered yyyynnnnnn, without a series.
enum class TNumbered { ClientDocs, SupplierDocs, WorkSheets };
// The company's highest of the type and year; 0 when there is none.
qint64 LastYearNumber(TNumbered table, int docType, int year);
// For the work of a posting that locks the type. Nothing when the year's numbers are used up.
std::optional<qint64> NextYearNumber(TNumbered table, int docType, int year, int firstSequence = 1);

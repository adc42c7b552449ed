#include "documents/posting.h"

#include "certification/lostnumbers.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/forms/lockwait.h"
#include "frame/start/session.h"

#include <stdexcept>

static constexpr int Retries = 3;

static void LockRows(const TPostingLocks &locks)
{
    const struct
    {
        const char *table;
        const char *keyColumn;
        const std::set<int> &keys;
    } order[] = {{"DOC_CAB_CLI_TMP", "CODIGO_DOCUMENTO", locks.pendingBills},
                 {"DOC_CAB_CLI_AV", "CODIGO_DOCUMENTO", locks.subscriptions},
                 {"DOC_CAB_FORN", "CODIGO_DOCUMENTO", locks.supplierDocs},
                 {"DOC_CAB_CLI", "CODIGO_DOCUMENTO", locks.clientDocs},
                 {"OBRAS", "CODIGO_FOLHA_OBRA", locks.workSheets},
                 {"CLIENTES", "CODIGO_CLIENTE", locks.clients},
                 {"ARTIGOS", "ID_ARTIGO", locks.articles}};
    for (const auto &[table, keyColumn, keys] : order) {
        for (const int key : keys) {
            if (key != 0)
                LockRow(table, keyColumn, key);
        }
    }
}

// Leaves the transaction open with all the locks; false when the user gave up. The server does the waiting, a second at
// a time, and wakes those who wait before the workstation that has just committed can ask again.
static bool BeginLocked(std::optional<TTransaction> &transaction, const TPostingLocks &locks)
{
    TLockWait wait;
    for (;;) {
        TLockWait::For awaited = TLockWait::For::Numbering;
        try {
            transaction.emplace(TTransaction::WaitBriefly);
            for (const int docType : locks.numbering)
                LockDocTypeForNumbering(docType);
            awaited = TLockWait::For::Records;
            LockRows(locks);
            return true;
        } catch (const EDatabaseError &error) {
            if (error.GetKind() != EDatabaseError::LockConflict)
                throw;
            transaction.reset();
            if (!wait.GoesOn(awaited, TDatabase::Main().TransactionOwner(error.Blocker())))
                return false;
        }
    }
}

TVerdict RunPosting(const TPostingLocks &locks, const std::function<TVerdict(const QDateTime &)> &work)
{
    if (TDatabase::Main().InTransaction())
        throw std::logic_error("A posting is a transaction of its own.");
    for (int failures = 0;; ++failures) {
        std::optional<TTransaction> transaction;
        if (!BeginLocked(transaction, locks))
            return TRefusal{};
        try {
            const TVerdict refusal = work(ServerNow());
            if (!refusal)
                transaction->Commit();
            return refusal;
        } catch (const EDatabaseError &error) {
            const bool passing =
                error.GetKind() == EDatabaseError::LockConflict || error.GetKind() == EDatabaseError::DuplicateKey;
            if (!passing || failures == Retries)
                throw;
        }
    }
}

qint64 LastYearNumber(TNumbered table, int docType, int year)
{
    const auto [name, ofType] =
        table == TNumbered::ClientDocs     ? std::pair("DOC_CAB_CLI", " AND CODIGO_TIPO = :TIPO AND DCC_SRS_ID = 0")
        : table == TNumbered::SupplierDocs ? std::pair("DOC_CAB_FORN", " AND CODIGO_TIPO = :TIPO")
                                           : std::pair("OBRAS", "");
    const qint64 first = year * NumbersInSeries;
    const QVariant stored = ReadValue(QString("SELECT FIRST 1 NUMERO FROM ") + name + " WHERE ID_EMPRESA = :EMPRESA"
                                          + ofType + " AND NUMERO BETWEEN :PRIMEIRO AND :ULTIMO ORDER BY NUMERO DESC",
                                      {{"TIPO", docType},
                                       {"EMPRESA", CurrentCompanyId()},
                                       {"PRIMEIRO", first},
                                       {"ULTIMO", first + NumbersInSeries - 1}});
    return std::max(stored.toLongLong(), LastLostNumber(name, docType, first));
}

std::optional<qint64> NextYearNumber(TNumbered table, int docType, int year, int firstSequence)
{
    RequireNumberingLock(docType);
    const qint64 last = LastYearNumber(table, docType, year);
    const qint64 sequence = last == 0 ? firstSequence : last % NumbersInSeries + 1;
    return sequence < NumbersInSeries ? std::optional(year * NumbersInSeries + sequence) : std::nullopt;
}

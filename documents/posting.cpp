#include "documents/posting.h"

#include "certification/lostnumbers.h"
#include "frame/company/numbering.h"
#include "frame/data/generators.h"
#include "frame/data/rows.h"
#include "frame/forms/lockwait.h"
#include "frame/start/hungsessions.h"
#include "frame/start/session.h"

#include <map>
#include <span>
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
                 {"FORNECEDORES", "CODIGO_FORNECEDOR", locks.suppliers},
                 {"ARTIGOS", "ID_ARTIGO", locks.articles}};
    for (const auto &[table, keyColumn, keys] : order) {
        for (const int key : keys) {
            if (key != 0)
                LockRow(table, keyColumn, key);
        }
    }
}

namespace {

struct TRecordKind
{
    const char *table;
    const char *keyColumn;
    const char *title;
};

}  // namespace

static const std::map<TNamedRecord::TKind, TRecordKind> Kinds{
    {TNamedRecord::Client, {"CLIENTES", "CODIGO_CLIENTE", "O cliente"}},
    {TNamedRecord::Supplier, {"FORNECEDORES", "CODIGO_FORNECEDOR", "O fornecedor"}},
    {TNamedRecord::Article, {"ARTIGOS", "ID_ARTIGO", "O artigo"}},
    // One that was taken from its article stays, but is nobody's.
    {TNamedRecord::Batch, {"LOTES_DUMP", "ID_ARTIGO > 0 AND ID_LOTES_DUMP", "O lote do artigo"}},
    {TNamedRecord::Project, {"PROJECTOS", "PRJ_ID", "O projeto escolhido"}},
    {TNamedRecord::Salesman, {"VENDEDORES", "CODIGO_VENDEDOR", "O vendedor escolhido"}},
    {TNamedRecord::PaymentTerm, {"COND_PAG", "CODIGO_COND_PAG", "A condição de pagamento escolhida"}},
    {TNamedRecord::PaymentMode, {"MODOPAG", "CODIGO_MODO_PAG", "O modo de pagamento escolhido"}},
    {TNamedRecord::ShippingMode, {"MODOEXP", "CODIGO_MODO_EXP", "O modo de expedição escolhido"}}};

bool IsOnlyLookedAt(const QString &table)
{
    return std::ranges::any_of(Kinds, [&table](const auto &kind) {
        return kind.second.table == table && kind.first != TNamedRecord::Client && kind.first != TNamedRecord::Supplier;
    });
}

static TRefusal IsGone(const TNamedRecord &record)
{
    const QString name = record.name.trimmed();
    QString text = Kinds.at(record.kind).title + (name.isEmpty() ? QString() : " \"" + name + '"') + " já não existe.";
    if (!record.control.isEmpty())
        text += record.kind == TNamedRecord::PaymentTerm ? "\r\rEscolha outra." : "\r\rEscolha outro.";
    return {text, record.control, record.row};
}

static bool IsLocked(const TPostingLocks &locks, const TNamedRecord &record)
{
    return (record.kind == TNamedRecord::Client && locks.clients.contains(record.key))
           || (record.kind == TNamedRecord::Supplier && locks.suppliers.contains(record.key))
           || (record.kind == TNamedRecord::Article && locks.articles.contains(record.key));
}

// The one place that decides whether something is gone. Of what is locked the lock tells; the rest is one question, for
// each costs a till the way to the server.
static TVerdict CheckNamed(const TPostingLocks &locks)
{
    constexpr size_t AtOnce = 128;  // no statement takes more than 255 tables
    std::vector<const TNamedRecord *> asked;
    std::set<std::pair<TNamedRecord::TKind, int>> seen;
    for (const TNamedRecord &record : locks.named) {
        if (!seen.insert({record.kind, record.key}).second)
            continue;
        // Changes of stored documents are rare enough to lock whatever they name anew.
        if (!IsLocked(locks, record) && !locks.numbering.empty())
            asked.push_back(&record);
        else if (!LockRow(Kinds.at(record.kind).table, Kinds.at(record.kind).keyColumn, record.key))
            return IsGone(record);
    }
    // How many articles there are changes from one posting to the next, so they stand where the list is filled up.
    std::ranges::stable_partition(asked, [](const auto *record) { return record->kind != TNamedRecord::Article; });
    for (size_t first = 0; first < asked.size(); first += AtOnce) {
        const auto some = std::span(asked).subspan(first, std::min(AtOnce, asked.size() - first));
        QStringList questions;
        TParams keys;
        for (size_t i = 0; i < KeptLength(some.size()); ++i) {
            const TNamedRecord &record = *some[std::min(i, some.size() - 1)];
            const QString key = "CHAVE" + QString::number(i);
            const TRecordKind &kind = Kinds.at(record.kind);
            questions << QString("(SELECT 1 FROM %1 WHERE %2 = :%3)").arg(kind.table, kind.keyColumn, key);
            keys.Set(key, record.key);
        }
        const TRow present = ReadRow("SELECT " + questions.join(", ") + " FROM RDB$DATABASE", keys).value();
        for (size_t i = 0; i < some.size(); ++i) {
            if (present.At(int(i)).isNull())
                return IsGone(*some[i]);
        }
    }
    return {};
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
            EndHungSessions();
            if (!wait.GoesOn(awaited, TDatabase::Main().TransactionOwner(error.Blocker())))
                return false;
        }
    }
}

// What the first try leaves to the work, which waits a second for it at most: a conflict starts again with all locks.
static TPostingLocks AtFirst(TPostingLocks locks)
{
    if (locks.writesClients)
        locks.clients.clear();
    if (locks.writesArticles)
        locks.articles.clear();
    return locks;
}

TVerdict RunPosting(const TPostingLocks &wanted, const std::function<TVerdict(const QDateTime &)> &work)
{
    if (TDatabase::Main().InTransaction())
        throw std::logic_error("A posting is a transaction of its own.");
    // Whose document it is must still be there when it is committed.
    TPostingLocks locks = wanted;
    for (const TNamedRecord &record : wanted.named) {
        if (record.kind == TNamedRecord::Client)
            locks.clients.insert(record.key);
        else if (record.kind == TNamedRecord::Supplier)
            locks.suppliers.insert(record.key);
    }
    for (int failures = 0;; ++failures) {
        const TPostingLocks taken = failures == 0 ? AtFirst(locks) : locks;
        std::optional<TTransaction> transaction;
        if (!BeginLocked(transaction, taken))
            return TRefusal{};
        try {
            TVerdict refusal = CheckNamed(taken);
            if (!refusal)
                refusal = work(ServerNow());
            // Somebody may have deleted one before the work wrote it.
            if (!refusal && (taken.clients != locks.clients || taken.articles != locks.articles))
                refusal = CheckNamed(taken);
            if (!refusal)
                transaction->Commit();
            return refusal;
        } catch (const EDatabaseError &error) {
            const bool passing =
                error.GetKind() == EDatabaseError::LockConflict || error.GetKind() == EDatabaseError::DuplicateKey;
            if (!passing || failures == Retries)
                throw;
            transaction.reset();
            // A disk that loses a write of theirs puts the generators of the keys back.
            if (error.GetKind() == EDatabaseError::DuplicateKey)
                RaiseGenerators();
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

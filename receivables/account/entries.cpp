/*
 * Posts debit and credit entries as client documents without lines. PostAccountEntry checks the
 * text and the amount first, then checks the date, takes a number and inserts the document inside
 * one posting under locks. The entry is both input and result: its amount is rounded, a refused
 * date is moved on, and its code is set on success. When a posting ended without an answer, the
 * caller has to ask WasStoredAfterAll before it posts the same entry again.
 */
#include "receivables/account/entries.h"

#include "documents/posting.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "platform/text/moment.h"

// Of the year's last entry of the type; invalid when there is none. Cancelled ones do not count, or a date that was
// mistyped would stop all others until then.
static QDate LastEntryDate(TClientType type, int year)
{
    // Each year has its own range of numbers, starting at the year times NumbersInSeries. The
    // highest number in it also carries the latest date, because CheckDate lets no entry go back
    // in time. Without a row the value converts to an invalid date.
    return ReadValue(
               "SELECT FIRST 1 DATA_EMISSAO FROM DOC_CAB_CLI WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO"
               " AND NUMERO BETWEEN :PRIMEIRO AND :ULTIMO AND CODIGO_ESTADO <> :ANULADO ORDER BY NUMERO DESC",
               {{"EMPRESA", CurrentCompanyId()},
                {"TIPO", type},
                {"ANULADO", DocState::Cancelled},
                {"PRIMEIRO", year * NumbersInSeries},
                {"ULTIMO", LastYearNumber(TNumbered::ClientDocs, type, year)}})
        .toDate();
}

// The numbers of a year run in the order of the dates.
static TVerdict CheckDate(TAccountEntry &entry, const QDate &today)
{
    // An invalid date sorts before every valid one, so the first entry of a year passes this test.
    if (const QDate last = LastEntryDate(entry.type, entry.date.year()); last > entry.date) {
        // The proposed date must pass both tests. With the last entry on 20 March and today 15
        // March, an entry of 18 March is moved to 20 March. With the last on 30 December and today
        // 5 January, one of 10 December is moved to 5 January.
        entry.date = std::max(last, today);
        return TRefusal{"A data do lançamento não pode ser anterior à do último efetuado.", "Data"};
    }
    if (entry.date < today) {
        entry.date = today;
        return TRefusal{"A data do lançamento não pode ser anterior à de hoje.", "Data"};
    }
    return {};
}

static TClientDoc DocOf(const TAccountEntry &entry, const QString &clientName, qint64 number, const QDateTime &now)
{
    TClientDoc doc{.type = entry.type,
                   .state = DocState::Closed,
                   .issueDate = entry.date,
                   .dueDate = entry.date,
                   .client = entry.client,
                   .name = clientName,
                   .clientReference = entry.description};
    doc.lines.pricing = CompanyPricing();
    // The total is held twice, as entered and multiplied by the company's exchange rate: 100 at a
    // rate of 1.1 gives 100 and 110.
    doc.totals.total = {entry.amount, entry.amount * Company().exchangeRate};
    NoteIssuer(doc, now);
    doc.issue.registered = MomentOf(now.date(), {0, 0});
    doc.issue.number = number;
    doc.issue.atcud = "0";
    return doc;
}

TVerdict PostAccountEntry(TAccountEntry &entry)
{
    if (entry.description.trimmed().isEmpty())
        return TRefusal{"Tem de preencher a descrição do lançamento.", "FDesc"};
    // Rounding comes before the test, so an amount that vanishes in it is refused: with two
    // decimals 0.004 becomes 0. The rounded amount stays in the entry.
    entry.amount = VarRound(entry.amount, Company().mask1);
    if (entry.amount <= 0)
        return TRefusal{"Tem de introduzir um valor positivo diferente de zero.", "Valor"};

    // The date is checked in here, with the numbering locked and the moment that RunPosting hands
    // over, so that no other entry of the type can slip in between the check and the number.
    const auto post = [&entry](std::optional<TClientDoc> &written, const QDateTime &now) -> TVerdict {
        if (const TVerdict refusal = CheckDate(entry, now.date()))
            return refusal;
        const auto number = NextYearNumber(TNumbered::ClientDocs, entry.type, entry.date.year());
        if (!number)
            return TRefusal{"A numeração dos lançamentos deste ano está esgotada.", "Data"};
        // The document takes the name as it stands in the table now. The entry's clientName serves
        // only the locks.
        const QVariant name =
            ReadValue("SELECT NOME FROM CLIENTES WHERE CODIGO_CLIENTE = :CLIENTE", {{"CLIENTE", entry.client}});
        TClientDoc doc = DocOf(entry, name.toString(), *number, now);
        InsertClientDoc(doc);
        written = doc;
        return {};
    };
    const TPostingLocks locks{.numbering = {entry.type},
                              .clients = {entry.client},
                              .named = {{TNamedRecord::Client, entry.client, entry.clientName}}};
    return NotingUnconfirmed(entry.unconfirmed, [&](std::optional<TClientDoc> &written) {
        // A refusal or an exception leaves the entry's code as it was; it is set only once the
        // posting has gone through.
        const TVerdict refusal = RunPosting(locks, [&](const QDateTime &now) { return post(written, now); });
        if (!refusal)
            entry.code = written->code;
        return refusal;
    });
}

// False at once when no attempt was left open. Otherwise the entry takes over the code of the
// stored document, so the caller can go on as after a normal posting.
bool WasStoredAfterAll(TAccountEntry &entry)
{
    if (!entry.unconfirmed || !WasCommitted(*entry.unconfirmed))
        return false;
    entry.code = entry.unconfirmed->code;
    return true;
}

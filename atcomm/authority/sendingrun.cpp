/*
 * Selects the documents to communicate and sends them one at a time. UnsentDocs and UnsentGuides
 * turn conditions into lists of codes, and EnviarDocumentosAT walks through such a list: the
 * attempt is noted, Send builds the request and makes the call, and the answer is stored before
 * the next document has its turn. DocsForThePortal and NoteCorrected look after documents that are
 * not sent again and that the user settles on the portal.
 */
#include "atcomm/authority/sendingrun.h"

#include "atcomm/authority/atrequests.h"
#include "atcomm/authority/atsender.h"
#include "atcomm/authority/sendingrecord.h"
#include "atcomm/authority/unsentguides.h"
#include "certification/calllog.h"
#include "certification/taxrules.h"
#include "documents/clientdoc.h"
#include "documents/posting.h"
#include "documents/reported.h"
#include "frame/company/numbering.h"
#include "frame/start/session.h"

// Each may take the whole time of waiting, and a month has thousands.
static constexpr int MostUnanswered = 3;
static const QString InUseElsewhere = "Um documento está a ser usado noutro posto.";

// Leaves out documents without a row in DOC_DUMP_CLI. The condition is appended last, so it may
// end in an ORDER BY, and it can use :EMPRESA, which is set here.
static std::vector<int> DocCodes(const QString &condition, TParams params)
{
    std::vector<int> codes;
    params.Set("EMPRESA", CurrentCompanyId());
    ForEachRow(
        "SELECT D.CODIGO_DOCUMENTO FROM DOC_CAB_CLI D"
        " WHERE EXISTS(SELECT 1 FROM DOC_DUMP_CLI L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO) AND "
            + condition,
        params, [&codes](const TRow &row) { codes.push_back(row.At(0).toInt()); });
    return codes;
}

static std::vector<int> MonthlyDocs(const TPeriod &period, const QString &condition)
{
    using namespace ClientType;
    using namespace SeriesKind;
    // Each text follows "D.CODIGO_TIPO IN", so the last can add a condition on the subtype. One
    // query for each kind keeps the kinds in this order, which a single sort by code would mix.
    const QString kinds[] = {
        SQLList({Invoice, DebitNote, CreditNote, SimplifiedInvoice}),
        SQLList({Quote, ProForma, InternalOut, InternalIn, Order}),
        SQLList({Receipt}) + " AND D.CODIGO_SUBTIPO IN " + SQLList(SeriesKind::OfCashVAT),
    };
    std::vector<int> docs;
    for (const QString &kind : kinds) {
        // In Firebird the "+ 0" makes the sort key an expression, so an index on the code does not
        // serve for the order.
        const std::vector<int> codes =
            DocCodes("D.ID_EMPRESA = :EMPRESA AND D.DATA_EMISSAO BETWEEN :DE AND :ATE AND D.CODIGO_TIPO IN " + kind
                         + condition + " ORDER BY D.CODIGO_DOCUMENTO + 0",
                     {{"DE", period.from}, {"ATE", period.to}});
        docs.insert(docs.end(), codes.begin(), codes.end());
    }
    return docs;
}

std::vector<int> UnsentDocs(const TPeriod &period)
{
    return MonthlyDocs(period, " AND (D.EST_ENV_DIR IS NULL OR NOT " + SendingEndedIn(LastWords) + ')');
}

static constexpr TATOutcomes ForThePortal{TATOutcome::HeldOtherwise, TATOutcome::Refused};

QMap<int, QString> DocsForThePortal(const TPeriod &period)
{
    QMap<int, QString> names;
    for (const int code : MonthlyDocs(period, " AND " + SendingEndedIn(ForThePortal))) {
        if (const auto doc = LoadClientDocHeader(code))
            names[code] = DocTypeToSaftCode(doc->type, doc->seriesKind) + ' ' + FormatDocNumber(doc->issue.number);
    }
    return names;
}

TVerdict NoteCorrected(const QList<int> &docs)
{
    return RunPosting({.clientDocs = {docs.begin(), docs.end()}}, [&docs](const QDateTime &) {
        for (const int code : docs) {
            const auto doc = LoadClientDocHeader(code);
            const auto outcome = doc ? SendingOutcome(*doc) : std::nullopt;
            // Checked again under the lock: a document whose outcome has changed since the list
            // was shown keeps its state.
            if (outcome && IsOneOf(*outcome, ForThePortal))
                UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", code}}, {{"EST_ENV_DIR", SendState::Registered}});
        }
        return TVerdict();
    });
}

bool HasDocsToCommunicate(const TPeriod &period)
{
    return !MonthlyDocs(period, {}).empty();
}

std::vector<int> UnsentGuides()
{
    return DocCodes(PendingGuidesCondition(TGuideRoute::Direct) + " ORDER BY D.CODIGO_TIPO, D.NUMERO", {});
}

static TATResult Send(TATSender &sender, const TClientDoc &doc, bool logged)
{
    QByteArray request;
    try {
        request = ATRequestOf(doc.code);
    } catch (const std::exception &error) {
        // A request that cannot be built counts as an answer, though no call was made. The reason
        // reaches the log, the run goes on, and the document stays among those to repeat.
        return FailedCall(QString::fromUtf8(error.what()), TATOutcome::Mendable);
    }
    const TATOperation operation = ATOperationOf(doc.type);
    return sender.comunicar_doc_at(operation, request,
                                   logged ? CallLogPath(operation, QString::number(doc.code)) : QString());
}

TSendingOutcome EnviarDocumentosAT(TATSender &sender, const std::vector<int> &docs, const QDate &month,
                                   const TSendingProgress &progress)
{
    const int total = int(docs.size());
    const bool logged = LogsATCalls();
    TSendingRecord record(sender.Log(), month);
    QString interruption;
    int done = 0;
    int toRepeat = 0;
    // Leaving by break skips the increment, while an interruption set further down still counts
    // its document as done. Of 10 documents, a refusal by NoteAttempt at the fifth leaves 6; an
    // answer to the fifth that cannot be stored leaves 5.
    for (int unanswered = 0; done < total && interruption.isEmpty() && progress(done, total); ++done) {
        std::optional<TClientDoc> doc;
        if (record.NoteAttempt(docs[size_t(done)], doc)) {
            interruption = InUseElsewhere;
            break;
        }
        // Somebody else has settled this document. It counts as done but not as processed, so
        // processed and left need not add up to the total.
        if (!doc)
            continue;
        const TATResult result = Send(sender, *doc, logged);
        // Only unanswered calls in a row count: any answer starts again from zero, and a document
        // passed over above changes nothing.
        unanswered = result.outcome == TATOutcome::Unknown ? unanswered + 1 : 0;
        const bool stored = record.RegistarResultadoEnvio(*doc, result);
        // When the answer was not stored, the header still bears the mark of NoteAttempt, so the
        // document comes round again even after a last word.
        toRepeat += !stored || !IsOneOf(result.outcome, LastWords);
        if (!stored)
            interruption = InUseElsewhere + " A resposta da AT ficou no log.";
        // The tax authority counts the tries, and suspends the sub-user.
        else if (StopsEveryCall(result.outcome))
            interruption = AccessAdvice(ATOperationOf(doc->type), result.outcome, result.message);
        else if (unanswered == MostUnanswered)
            interruption = "O serviço da AT não está a responder. Tentar mais tarde.";
    }
    record.Close();
    return {record.Processed(), record.Registered(), record.Duplicates(), total - done,
            toRepeat,           record.Errors(),     interruption,        record.NeedsAttention()};
}

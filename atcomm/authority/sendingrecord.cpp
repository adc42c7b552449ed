/*
 * Keeps the record of a sending run: its row of LOG_ENV with counts and error lines, and the send
 * state in each document's header. NoteAttempt marks the header as a failed call before the
 * request leaves. RegistarResultadoEnvio then replaces the mark by the answer, through
 * StoreDocResult or, for transport documents, RegistarResultadoTransporte, and hands the remarks
 * to Count. The run must end with Close, which writes the error lines that Count held back.
 */
#include "atcomm/authority/sendingrecord.h"

#include "atcomm/authority/atsender.h"
#include "certification/seal.h"
#include "certification/taxrules.h"
#include "documents/clientdoc.h"
#include "documents/posting.h"
#include "documents/reported.h"
#include "frame/company/numbering.h"
#include "frame/start/session.h"
#include "platform/text/text1252.h"

namespace {

constexpr int LongestMessage = 500;
// Count knows a harmless line by its ending in this text or the next one, so nothing may follow
// either of them in a line.
constexpr const char *NothingToDo = "Já estava registado na AT: nada a fazer.";
constexpr const char *Communicated = "O documento ficou comunicado: nada a fazer.";
constexpr const char *SentAgain = "Volta a ser enviado no próximo envio.";
constexpr const char *MendFirst = "Volta a ser enviado no próximo envio, depois de corrigida a causa.";

bool IsCancelled(const TClientDoc &doc)
{
    return doc.state == DocState::Cancelled;
}

bool IsRegistered(TATOutcome outcome)
{
    return IsOneOf(outcome, {TATOutcome::Registered, TATOutcome::OnlyNoted});
}

void StoreColumns(int docCode, const TParams &columns)
{
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", docCode}}, columns);
}

void StoreSendState(const TClientDoc &doc, int sendState, int log)
{
    // NoteAttempt comes through here too, so an open document of such a type is closed from its
    // first attempt on, before any answer. Every other state is written back as it was.
    const bool closes = ClosesWhenCommunicated(doc.type) && doc.state == DocState::Open;
    StoreColumns(
        doc.code,
        {{"EST_ENV_DIR", sendState}, {"LOG_ENV_DIR", log}, {"CODIGO_ESTADO", closes ? DocState::Closed : doc.state}});
}

// A sending before may have registered the document all the same.
bool LostAnAnswer(const TClientDoc &sent)
{
    // The header was read before NoteAttempt put its own mark on it, so this speaks of the attempt
    // before the present one.
    return SendingOutcome(sent) == TATOutcome::Unknown;
}

// Only a last word on the document settles what became of a sending before whose answer was lost.
int SendStateAfter(const TClientDoc &sent, const TATResult &result)
{
    // A lesser answer would wipe out the trace of the lost one, so the header keeps CallFailed
    // instead of the new code.
    return LostAnAnswer(sent) && !IsOneOf(result.outcome, LastWords) ? SendState::CallFailed : result.code;
}

// Another workstation has cancelled the guide, typed its code or put it into a file since the run began.
bool IsSeenTo(const TClientDoc &doc)
{
    const auto outcome = SendingOutcome(doc);
    // Only a guide that was sent before can be passed over: when its outcome is a last word, or
    // when its send state yields no outcome.
    return IsTransportDoc(doc.type) && doc.WasSent() && (!outcome || IsOneOf(*outcome, LastWords));
}

// These store an answer in the locked header, and answer what the user has to know besides it.

QStringList StoreDocResult(const TClientDoc &sent, const TClientDoc &stored, const TATResult &result, int log)
{
    using enum TATOutcome;
    StoreSendState(stored, SendStateAfter(sent, result), log);
    // If the document was already cancelled when it was sent, Registered means that it was
    // registered as cancelled, and there is nothing to warn of. The warning is for one cancelled
    // while its request was under way.
    const bool takenForValid = IsHeld(result.outcome) && !(result.outcome == Registered && IsCancelled(sent));
    if (IsCancelled(stored) && takenForValid)
        return {"O documento foi anulado depois de enviado: confirmar a anulação no portal da AT (e-Fatura)."};
    switch (result.outcome) {
    case RegisteredBefore: return {NothingToDo};
    case HeldOtherwise:
        return {
            "A AT já tem este documento e não o recebe de novo: comparar e corrigir os valores no portal da AT"
            " (e-Fatura)."};
    case Refused: return {"Não volta a ser enviado: comunicar o documento no portal da AT (e-Fatura)."};
    case Mendable:
        return {QString(MendFirst) + " Se estiver no próprio documento, comunicá-lo no portal da AT (e-Fatura)."};
    case Later:
    case Unknown: return {SentAgain};
    default: return {};
    }
}

// What remains to be done about a guide that was not registered now.
QString NextStep(const TClientDoc &sent, const TATResult &result, bool hasCode)
{
    using enum TATOutcome;
    if (IsCancelled(sent) && result.outcome == CancelledBefore)
        return NothingToDo;
    if (IsOneOf(result.outcome, {Later, Unknown}))
        return SentAgain;
    if (result.outcome == Mendable)
        return QString(MendFirst)
               + (IsCancelled(sent) ? "" : " Se estiver no próprio documento, anulá-lo e emitir outro.");
    // Past this point the outcome is a last word, so no later run takes the guide again, and
    // whatever is left falls to the user.
    if (!IsOneOf(result.outcome, LastWords))
        return {};
    if (IsCancelled(sent))
        return "Não volta a ser enviado: confirmar a anulação no portal da AT.";
    if (hasCode)
        return result.outcome == RegisteredBefore ? NothingToDo : "";
    if (MayHaveArrived(result.outcome))
        return "Não volta a ser enviado: consultar o código no portal da AT e escrevê-lo no documento (\"Editar\").";
    // This must come before the advice to issue another guide: the earlier sending may have been
    // registered, and a second guide could then announce the same transport twice.
    if (LostAnAnswer(sent))
        return "Não volta a ser enviado, mas um envio anterior ficou sem resposta: ver primeiro no portal da AT se o "
               "documento ficou registado. Se ficou, escrever nele o código (\"Editar\"); se não, anular o documento e "
               "emitir outro.";
    return "Não volta a ser enviado: anular o documento e emitir outro.";
}

// Works with two headers: sent is what the authority was told, stored is what the database holds
// now, under the lock. A difference between them means that somebody changed the guide during the
// call. The code is stored first, whatever the outcome, so that no later branch can lose it.
QStringList RegistarResultadoTransporte(const TClientDoc &sent, const TClientDoc &stored, const TATResult &result,
                                        int log)
{
    QStringList remarks;
    // A failed call has no code, and the answer to a cancellation need not repeat it.
    const auto storeCode = [&] { StoreColumns(sent.code, {{"DCC_ATDOCCODEID", result.transportCode}}); };
    // ChangeAnyway has the code stored even when the document no longer matches its seal; the
    // answer decides only whether to add the remark.
    if (!result.transportCode.isEmpty() && !ChangeSealedDoc(sent.code, SealRule::ChangeAnyway, storeCode))
        remarks << "O código ficou guardado, mas o conteúdo do documento está diferente do original.";

    const bool hasCode = !result.transportCode.isEmpty() || !stored.transportCode.isEmpty();
    if (IsCancelled(stored) && !IsCancelled(sent)) {
        // The cancellation found no code, and took it that there was nothing to tell.
        if (hasCode) {
            // With both columns null the guide meets UnsentCondition for direct sending, so the
            // next run takes it again and communicates the cancellation. Without a code nothing is
            // written here, and PendingGuidesCondition leaves out a cancelled guide that has none.
            StoreColumns(sent.code, {{"EST_ENV_DIR", {}}, {"LOG_ENV_DIR", {}}});
            remarks << "Foi anulado durante o envio. Falta comunicar a anulação: enviar de novo.";
        }
        return remarks;
    }
    StoreSendState(stored, SendStateAfter(sent, result), log);
    if (result.hasWarning)
        remarks << "O documento ficou registado, mas confirmar o código de validação da sua série.";
    else if (result.outcome == TATOutcome::OnlyNoted && remarks.isEmpty())
        remarks << Communicated;
    if (IsRegistered(result.outcome))
        return remarks;
    const QString next = NextStep(sent, result, hasCode);
    // "Nothing to do" would contradict another remark, so it is added only when it stands alone.
    if (!next.isEmpty() && (next != NothingToDo || remarks.isEmpty()))
        remarks << next;
    return remarks;
}

QString Sentence(const QString &text)
{
    return text.isEmpty() || text.endsWith('.') ? text : text + '.';
}

// Empty when there is nothing to say.
QString ErrorLine(const TClientDoc &doc, const TATResult &result, QStringList remarks)
{
    // The message is left out for a plain registration, which without remarks then gives no line
    // at all. For other outcomes even an empty message is put in, so that the line with number and
    // code still appears.
    if (result.outcome != TATOutcome::Registered || result.hasWarning)
        remarks.prepend(Sentence(result.message.left(LongestMessage)));
    if (remarks.isEmpty())
        return {};
    const QString line = DocTypeToSaftCode(doc.type, doc.seriesKind) + ' ' + FormatDocNumber(doc.issue.number) + " ["
                         + QString::number(result.code) + "] " + remarks.join(' ');
    // Line breaks inside the authority's message become blanks here, which keeps each document to
    // one line of the log.
    return StorableText(line.simplified());
}

QString WithLine(const QString &lines, const QString &line)
{
    return line.isEmpty() ? lines : lines.isEmpty() ? line : lines + "\r\n" + line;
}

}  // namespace

TSendingRecord::TSendingRecord(TSendLog log, const QDate &month)
    : m_id(InsertRow("LOG_ENV",
                     {{"ID_EMPRESA", CurrentCompanyId()},
                      {"LEV_TYPE_ID", log},
                      {"LEV_YEAR_MON", month.toString("yyyy-MM")},
                      {"LEV_DT_INI", ServerNow()},
                      {"LEV_USER_ID", CurrentUserCode()},
                      {"LEV_DOCS_PROC", 0},
                      {"LEV_DOCS_REGIST", 0},
                      {"LEV_LOG_ERR", ""}},
                     "LEV_ID"))
{
}

TVerdict TSendingRecord::NoteAttempt(int docCode, std::optional<TClientDoc> &toSend) const
{
    return RunPosting({.clientDocs = {docCode}}, [&](const QDateTime &) {
        // Read inside the posting, so that IsSeenTo judges what other workstations have stored
        // since the list was made. The copy handed out keeps the send state from before the mark
        // below, and LostAnAnswer depends on that.
        toSend = LoadClientDocHeader(docCode);
        if (toSend && IsSeenTo(*toSend))
            toSend.reset();
        if (toSend)
            StoreSendState(*toSend, SendState::CallFailed, m_id);
        return TVerdict();
    });
}

bool TSendingRecord::RegistarResultadoEnvio(const TClientDoc &sent, const TATResult &result)
{
    const auto store = IsTransportDoc(sent.type) ? RegistarResultadoTransporte : StoreDocResult;
    // Header and LOG_ENV row change in one posting, so that neither shows an answer which the
    // other lacks. The counters are raised on the record that the posting hands in.
    const TVerdict gaveUp =
        RunPosting({.clientDocs = {sent.code}}, *this, [&](TSendingRecord &record, const QDateTime &now) {
            const QStringList remarks = store(sent, LoadClientDocHeader(sent.code).value(), result, m_id);
            record.m_registered += IsRegistered(result.outcome);
            record.m_duplicates += result.outcome == TATOutcome::RegisteredBefore;
            record.Count(ErrorLine(sent, result, remarks), now);
            return TVerdict();
        });
    // The header did not get the answer, so the transport code goes into the log line, the one
    // place left where the user can find it.
    if (gaveUp)
        Count(ErrorLine(sent, result, {result.transportCode, "A resposta não ficou no documento."}), ServerNow());
    return !gaveUp;
}

void TSendingRecord::Count(const QString &errorLine, const QDateTime &now)
{
    ++m_processed;
    m_errors = WithLine(m_errors, errorLine);
    // Once set it stays set, whatever the later lines say.
    m_needsAttention |= !errorLine.isEmpty() && !errorLine.endsWith(NothingToDo) && !errorLine.endsWith(Communicated);
    TParams columns{{"LEV_DOCS_PROC", m_processed}, {"LEV_DOCS_REGIST", m_registered}, {"LEV_DT_END", now}};
    // The server writes the whole text anew each time. Beyond a hundred lines it waits until it has grown by a
    // hundredth, or thousands of refusals would write gigabytes.
    if (m_errors.size() > m_errorsWritten + m_errorsWritten / 100) {
        // With 20000 characters written, the text goes out again only beyond 20200. Below 100
        // written, the hundredth rounds down to zero and any growth is enough.
        columns.Set("LEV_LOG_ERR", m_errors);
        m_errorsWritten = m_errors.size();
    }
    UpdateRow("LOG_ENV", {{"LEV_ID", m_id}}, columns);
}

void TSendingRecord::Close()
{
    // Count may have held back the last lines, and they reach the database only here.
    if (m_errors.size() > m_errorsWritten)
        UpdateRow("LOG_ENV", {{"LEV_ID", m_id}}, {{"LEV_LOG_ERR", m_errors}});
}

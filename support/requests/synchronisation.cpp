/*
 * Keeps the stored support requests level with the server's. CheckPendingReplies asks about each
 * stored request that is not yet answered and files what comes back, while SyncRequestList copies
 * the requests the store lacks. Both send their progress line by line to the callback given at
 * construction and gather in m_remarks what the user must not overlook. An answered request is not
 * asked about again, so its attachments are unpacked and its template codes applied before the
 * answer is stored. CountStatusChanges stands apart: it only compares states and stores nothing.
 */
#include "support/requests/synchronisation.h"

#include "frame/values/text.h"
#include "support/requests/replyfolders.h"
#include "support/requests/templatevalidation.h"
#include "support/richtext/editor_rtf.h"

#include <QFileInfo>

// Numbers are padded on the left to this width, so the outcomes line up in a column.
static constexpr int NumberWidth = 11;
static const char *const Pending = "- Pendente";
// Report compares outcomes with this very text to tell that nothing was stored.
static const char *const NotCopied = "- Erro ao sincronizar";

static QString LineText(int number, const QString &outcome)
{
    return PadLeft(number, NumberWidth) + ' ' + outcome;
}

// The annexes stay empty here, since only the callers know whether the files arrived and where
// they lie. An empty state converts to 0, which is Waiting.
static TSupportReply ReplyOf(const TMethodAnswer &answer)
{
    const QString date = answer.records["SUP_REPLY_DATE"];
    return {.state = answer.records["SUP_REPLY_STATE"].toInt(),
            .date = date.isEmpty() ? QDateTime() : ReadSupportDate(date),
            .message = ReadSupportDocument(answer.records["SUP_REPLY_MSG"])};
}

TSynchronisation::TSynchronisation(TSupportService &service, std::function<void(const TCheckLine &)> report)
    : m_service(service), m_report(std::move(report))
{
}

// The outcome's wording carries meaning: a leading » marks the line as answered, and NotCopied
// gives it number 0. So "» Respondido" for 152 yields number 152 and answered, "- Pendente" yields
// 152 and not answered.
void TSynchronisation::Report(int number, const QString &outcome)
{
    m_report({.text = LineText(number, outcome),
              .number = outcome == NotCopied ? 0 : number,
              .answered = outcome.startsWith(u'»')});
}

QString TSynchronisation::Place(int number) const
{
    return m_service.Identity().ComputerLine() + ReplyFolder(number);
}

// Ends in one of three ways: "OK"; the server's own result if the fetch did not succeed; or an
// empty result if the folder or the unpacking failed here. Only the last leaves a note and a
// remark, as the callers report the others themselves.
TMethodResult TSynchronisation::StoreAttachments(int number)
{
    // The folder comes first, so nothing is fetched that could not be put anywhere.
    QString failure = MakeReplyFolder(number);
    if (failure.isEmpty()) {
        const TMethodAnswer answer = m_service.FetchAttachments(number);
        if (!answer.Ok())
            return answer;
        failure = UnpackReply(number, answer.file);
    }
    if (failure.isEmpty())
        return {.result = "OK"};
    m_report({"   (" + failure + ")"});
    m_remarks
        << QString(
               "Os anexos da resposta ao pedido %1 foram recusados ou não puderam ser guardados. Serão pedidos de novo na próxima sincronização.")
               .arg(number);
    return {};
}

// Lets the user read the answer's text already while the request stays pending, so that the next
// CheckPendingReplies asks for the attachments again. The line says pending but is marked as
// answered, because there is something to read.
void TSynchronisation::KeepWithoutAttachments(int number, TSupportReply reply)
{
    reply.annexes = "Os anexos não foram guardados. O pedido fica pendente até chegarem.";
    StoreIncompleteReply(number, reply);
    m_report({.text = LineText(number, Pending), .number = number, .answered = true});
}

// Each outcome goes out twice: as an indented note below the request's line, and as a remark.
void TSynchronisation::ApplySeals(const TSupportRequest &request)
{
    for (const QString &outcome : ApplyReturnedTemplateSeals(request)) {
        m_report({"   (" + outcome + ")"});
        m_remarks << outcome;
    }
}

void TSynchronisation::CheckPendingReplies()
{
    // The states are a copy taken before the loop, so the storing done by CheckReply does not
    // disturb it.
    const QMap<int, int> states = SupportRequestStates();
    for (const int number : states.keys()) {
        if (states[number] != ReplyState::Answered && !CheckReply(number))
            return;
    }
}

bool TSynchronisation::CheckReply(int number)
{
    const TMethodAnswer answer = m_service.AskReply(number);
    if (!answer.Ok())
        return TakeRefusal(number, answer);
    const int state = answer.records["SUP_REPLY_STATE"].toInt();
    // A state other than Answered or InProgress is treated as waiting. State 2 reports "- Em
    // resolução", state 0 "- Pendente".
    if (state != ReplyState::Answered) {
        // Or every start would take the same state for news again.
        StorePendingState(number, state == ReplyState::InProgress);
        Report(number, state == ReplyState::InProgress ? "- Em resolução" : Pending);
        return true;
    }

    TSupportReply reply = ReplyOf(answer);
    const bool attached = answer.records["SUP_REPLY_ANNEXES_SN"] == "1";
    if (attached) {
        // A refusal is tested before the general failure: it may end the whole round through
        // TakeRefusal, whereas attachments that merely failed to arrive or to be stored hold up
        // this request alone.
        const TMethodResult stored = StoreAttachments(number);
        if (stored.Refused())
            return TakeRefusal(number, stored);
        if (!stored.Ok()) {
            KeepWithoutAttachments(number, reply);
            return true;
        }
        reply.annexes = Place(number);
        // Before the answer is stored: it is never looked at again.
        if (const auto request = LoadSupportRequest(number))
            ApplySeals(*request);
    }
    StoreSupportReply(number, reply);
    Report(number, attached ? "» Respondido (com anexos)" : "» Respondido");
    return true;
}

// Deals with each result that is not OK, from asking for the reply or from fetching its
// attachments. The return value tells CheckPendingReplies whether to go on.
bool TSynchronisation::TakeRefusal(int number, const TMethodResult &refusal)
{
    // When the server refuses the number itself, asking again would bring the same refusal. The
    // request is therefore closed with a local answer that tells the user to send a new one, and
    // the round goes on.
    if (refusal.Refused() && refusal.omsg == "SUP_REQUEST_ID") {
        StoreSupportReply(number,
                          {.state = ReplyState::Answered,
                           .message = TuEditor_rtf::StreamOfText("Nº de pedido inválido. Enviar novo pedido.")});
        Report(number, "» Respondido");
        return true;
    }
    // Here the request keeps its stored state. A refusal shows one message and stops the round,
    // while another kind of failure lets the next request be tried.
    Report(number, Pending);
    if (refusal.Refused())
        m_service.Ask().Tell("Erro ao verificar pedidos. Tentar mais tarde.", TAsk::Tone::Error);
    return !refusal.Refused();
}

void TSynchronisation::SyncRequestList()
{
    const TMethodAnswer answer = m_service.ListRequests();
    if (!answer.Ok())
        return;
    // Read once before the copying; requests that are here already are left to
    // CheckPendingReplies.
    const QMap<int, int> known = SupportRequestStates();
    for (const QString &line : ReadSupportList(answer.records["SUP_LSTPEDIDOS"])) {
        const std::optional<int> number = ReadRequestNumber(line);
        if (!number)
            m_report({PadLeft(line, NumberWidth) + ' ' + NotCopied});
        else if (!known.contains(*number))
            CopyRequest(*number);
    }
}

void TSynchronisation::CopyRequest(int number)
{
    // Attachments that are somewhere else.
    const QString elsewhere = "...";
    // A value of "2" means that attachments are to be fetched now, "1" only that there are some.
    const TMethodAnswer answer = m_service.FetchRequest(number);
    const QString attachments = answer.records["SUP_REPLY_ANNEXES_SN"];
    const bool fetched = attachments == "2";
    // Nothing has been stored at this point, so a request that fails stays unknown here and the
    // next SyncRequestList tries it again. The attachments are fetched only if the request itself
    // arrived.
    if (!answer.Ok() || (fetched && !StoreAttachments(number).Ok())) {
        Report(number, NotCopied);
        return;
    }
    TSupportRequest request{.number = number,
                            .operation = answer.records["SUP_OPER_TYPE"].toInt(),
                            .registered = ReadSupportDate(answer.records["SUP_REGIST_DATE"]),
                            .subject = answer.records["SUP_SUBJECT"],
                            .annexes = answer.records["SUP_ANNEXES_SN"] == "1" ? elsewhere : QString(),
                            .description = ReadSupportDocument(answer.records["SUP_DESCR"]),
                            .reply = ReplyOf(answer)};
    // The folder may be here from earlier even if nothing was fetched now. If it is not, the dots
    // only say that attachments exist.
    if (fetched || attachments == "1")
        request.reply.annexes = QFileInfo(ReplyFolder(number)).isDir() ? Place(number) : elsewhere;
    // Works on the request in memory, as its row is not there yet; CheckReply has to load it
    // instead.
    if (fetched)
        ApplySeals(request);
    StoreSupportRequest(request);
    Report(number, fetched ? "» Sincronizado (com anexos)" : "- Sincronizado");
}

std::optional<int> CountStatusChanges(TSupportService &service)
{
    const TMethodAnswer answer = service.ListStates();
    if (!answer.Ok())
        return {};
    const QMap<int, int> known = SupportRequestStates();
    // A line reads number=state. "152=1" counts as changed if request 152 is not stored here or
    // its state is not 1. The state is compared as text, so a line without one counts too. A
    // request that is stored here but absent from the server's list is not counted.
    const auto changed = [&known](const QString &line) {
        const int number = line.section('=', 0, 0).toInt();
        return !known.contains(number) || QString::number(known[number]) != line.section('=', 1);
    };
    return int(std::ranges::count_if(ReadSupportList(answer.records["SUP_LSTPEDSTATUS"]), changed));
}

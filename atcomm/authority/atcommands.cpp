/*
 * Leads the user through a direct sending to the tax authority: checks beforehand, the sending
 * under a lock, and the telling of its result. Both commands hand RunAlone a function that chooses
 * the documents; it opens a sender, takes the lock, calls that function and passes the documents
 * on to SendWithProgress. An empty optional or a null sender means that the run could not begin
 * and the user has already been told or has declined, so callers add no message of their own. An
 * outcome goes to MostrarResultadoEnvio, or to a text about the lack of documents when
 * FoundNothing holds. Invoices have one more step, OfferPortal, which needs a list read before the
 * run.
 */
#include "atcomm/authority/atcommands.h"

#include "atcomm/authority/atsender.h"
#include "atcomm/authority/internetclock.h"
#include "atcomm/authority/monthchoice.h"
#include "atcomm/authority/sendingrun.h"
#include "atcomm/authority/unsentguides.h"
#include "backup/ground/datachecks.h"
#include "documents/clientdoc.h"
#include "documents/print/printchecks.h"
#include "frame/data/rows.h"
#include "frame/dialogs/showaddress.h"
#include "frame/forms/grlmessage.h"
#include "frame/forms/progress.h"
#include "frame/links.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "frame/values/text.h"
#include "masterdata/weblinks.h"
#include "platform/forms/waitcursor.h"

#include <QAction>

namespace {

// The sections of the error text that the result of a transport sending quotes. They are parted by
// \r\n, and dropping the \n leaves the bare \r that the messages here use: "a\r\nb\r\nc\r\nd" is
// shown as "a\rb\rc".
constexpr int ErrorsShown = 3;

// A menu item that is not found counts as not withheld, so a command is stopped by a disabled item
// and not by a missing one.
bool IsWithheld(const QString &menuItem)
{
    const QAction *item = MainMenuItem(menuItem);
    return item && !item->isEnabled();
}

// Anything but a yes is a no, also when the window is closed in some other way.
bool Agrees(const QString &question, GrlKind kind, QWidget *owner)
{
    return ShowGrlMessage(question, kind, gbYes | gbNo, {.owner = owner}) == mrYes;
}

// Tells the problem, if there is one.
bool Passes(const QString &problem, QWidget *owner, TAsk::Tone tone = TAsk::Tone::Error)
{
    if (!problem.isEmpty())
        TWindowAsk(owner).Tell(problem, tone);
    return problem.isEmpty();
}

// The message is shown only when the number fails, because Passes stands behind the "or" and is
// not reached otherwise.
bool VerificarNIFEmitente(QWidget *owner)
{
    return IsIssuerTaxNumberValid()
           || Passes("O NIF da empresa emitente não está válido, corrigir para poder comunicar documentos.", owner);
}

// Documents without lines do not block the sending by themselves: the user may go on. One of them
// is enough for the question, however many there are.
bool VerificarDetalhesDocumentos(QWidget *owner)
{
    const TWaitCursor wait;
    return FindDocsWithoutLines(TDatabase::Main()).empty()
           || Agrees(
               "Encontrada inconsistência de dados em detalhes de documento.\r\r"
               "Este documento não será comunicado.\r\rContinuar?",
               GrlKind::Error, owner);
}

// A service that cannot be reached ends the attempt, while a doubtful clock merely asks for a
// decision.
bool ChecksLine(const TATSender &sender, QWidget *owner)
{
    QString unreachable;
    QString clockWarning;
    {
        // The progress window lives in this block, so that it is gone before a message or question
        // appears. The clock is looked at only once the service has been reached.
        const TProgress waiting("A ligar à AT…");
        unreachable = sender.Unreachable();
        if (unreachable.isEmpty())
            clockWarning = ClockWarning();
    }
    return Passes(unreachable, owner)
           && (clockWarning.isEmpty() || Agrees(clockWarning + "\r\rEnviar mesmo assim?", GrlKind::Warning, owner));
}

// Null when nothing can be sent; the user knows why.
std::unique_ptr<TATSender> OpenSender(TSendLog log, QWidget *owner)
{
    // Credentials and certificates are tested before the sender is made, since its constructor
    // raises an error when the certificates are missing. The connection comes last, as it needs
    // the sender.
    const TATCredentials credentials = ObterCredenciaisAT();
    if (!Passes(credentials.problem, owner, TAsk::Tone::Warning) || !Passes(valid_cert(), owner))
        return nullptr;
    auto sender = std::make_unique<TATSender>(log, credentials);
    return ChecksLine(*sender, owner) ? std::move(sender) : nullptr;
}

// Must not be called with an empty list: the percentage is divided by the number of documents.
// RunAlone sees to that.
TSendingOutcome SendWithProgress(TATSender &sender, const std::vector<int> &docs, const QDate &month)
{
    TProgress progress("Total:", {}, TProgress::CanCancel);
    progress.SetTitle("Envio direto para a AT");
    return EnviarDocumentosAT(sender, docs, month, [&progress](int done, int total) {
        // The caption counts the document in hand and the bar those behind it: with 3 of 4 done it
        // reads "documento 4 de 4" at 75 %.
        progress.SetTotalCaption(QString("Total: documento %1 de %2").arg(done + 1).arg(total));
        progress.Step(done * 100 / total);
        // The user's cancelling reaches the run through this result, which turns false.
        return !progress.Cancelled();
    });
}

// Sends the documents that are chosen under the lock. Nothing when it could not begin; the user knows why. No message
// waits while the lock is held: a desk that nobody attends would stop all the others.
std::optional<TSendingOutcome> RunAlone(TSendLog log, const QDate &month,
                                        const std::function<std::vector<int>()> &choose, QWidget *owner)
{
    // Opening the sender may put questions to the user, so it has to come before the lock.
    const auto sender = OpenSender(log, owner);
    if (!sender)
        return {};
    // Each of the two kinds of sending has its own lock, so a run of guides does not keep another
    // desk from sending invoices.
    if (const auto lock =
            BloquearComunicacao(log == TSendLog::Transports ? TransportSendingLock : DocumentSendingLock)) {
        // Choosing before the lock was held could pick documents that another desk is sending at
        // that moment, and they would go out twice.
        const std::vector<int> docs = choose();
        // With no documents the progress window is skipped, and the fresh outcome is what
        // FoundNothing recognises. It differs from the empty optional, which stands for a run that
        // did not begin.
        return docs.empty() ? TSendingOutcome() : SendWithProgress(*sender, docs, month);
    }
    TWindowAsk(owner).Tell(LockedElsewhere);
    return {};
}

// Both counts matter: a run that was stopped before its first document has processed none but has
// some left, and must be reported as interrupted.
bool FoundNothing(const TSendingOutcome &outcome)
{
    return outcome.processed == 0 && outcome.left == 0;
}

// The most documents that one question lists. OfferPortal also cuts what the user can confirm down
// to this number.
constexpr int MostNamed = 10;

QString DocList(const QStringList &docs)
{
    return "\r\r• " + FirstOf(MostNamed, docs, "\r• ");
}

// They are in no further run, so every run of their month names them until the user has seen to them. The earlier ones
// were named before this run.
void OfferPortal(const TPeriod &period, const QMap<int, QString> &earlier, QWidget *owner)
{
    // This is read after the run, so it holds old and new cases. With 1 and 2 in the earlier list
    // and 2 and 3 now, only 2 is asked about as known; after a yes, the second question names just
    // 3.
    QMap<int, QString> docs = DocsForThePortal(period);
    QMap<int, QString> known = docs;
    // What is left stands in both lists: it was there before the run and is still open.
    known.removeIf([&earlier](const auto &doc) { return !earlier.contains(doc.key()); });
    // Nobody can answer for what is not named.
    while (known.size() > MostNamed)
        known.erase(std::prev(known.end()));
    // No is the preset answer, because a yes stops the reminders for good. Of 13 known documents
    // the ten with the lowest keys are asked about, and the other three stay in the second
    // question.
    if (!known.isEmpty()
        && TWindowAsk(owner).Confirm(
            "Em envios anteriores, a AT ficou com outros valores para estes documentos, ou não"
            " os aceitou:"
                + DocList(known.values())
                + "\r\rJá estão todos corretos no portal da AT (e-Fatura)? Se sim, não voltam a ser lembrados.",
            TAsk::Preset::No)) {
        // If the correction cannot be noted, the user reads why and the portal is not offered in
        // this run.
        if (const TVerdict refusal = NoteCorrected(known.keys()))
            return (void)Passes(refusal->text, owner);
        // What the user has just confirmed need not be named again. After a no, the known ones
        // remain and appear together with the new ones.
        docs.removeIf([&known](const auto &doc) { return known.contains(doc.key()); });
    }
    if (!docs.isEmpty()
        && Agrees("A AT tem outros valores para estes documentos, ou não os aceita por esta via. Não voltam a ser"
                  " enviados: é preciso vê-los no portal da AT (e-Fatura)."
                      + DocList(docs.values()) + "\r\rAbrir o portal e-Fatura?",
                  GrlKind::Warning, owner))
        ShowAddress(InvoicePortalUrl("/"), owner);
}

// Those that left in a file are not sent directly, and look as if they had been forgotten.
QString NoGuidesText()
{
    const int waiting = ReadValue("SELECT COUNT(*) FROM DOC_CAB_CLI D WHERE " + ReportableGuidesCondition() + " AND "
                                      + AwaitingFileCondition(),
                                  {{"EMPRESA", CurrentCompanyId()}})
                            .toInt();
    return waiting == 0 ? QString("Nenhum documento a enviar")
                        : QString(
                              "Nenhum documento a enviar.\r\rDocumentos exportados em ficheiro, que aguardam a"
                              " resposta da AT: %1. Para receberem o código, importe essa resposta (\"Importar\").")
                              .arg(waiting);
}

void MostrarResultadoEnvio(const TSendingOutcome &outcome, TSendLog log, QWidget *owner)
{
    // An interruption counts even when no document is left over, for instance when it came with
    // the last one.
    const bool stopped = outcome.left > 0 || !outcome.interruption.isEmpty();
    QString text = stopped ? "Operação interrompida." : "Operação concluída.";
    text += QString("\r\rDocumentos processados: %1\rDocumentos registados: %2")
                .arg(outcome.processed)
                .arg(outcome.registered);
    if (outcome.duplicates > 0)
        text += "\rJá estavam registados na AT: " + QString::number(outcome.duplicates);
    // Two kinds are added up here: those the run did not reach and those it has to try again. With
    // 3 left and 2 to repeat the text says 5, but the promise that the next sending goes on from
    // here depends on the 3 alone.
    if (const int unsent = outcome.left + outcome.toRepeat; unsent > 0)
        text += "\rDocumentos por enviar: " + QString::number(unsent);
    if (outcome.left > 0)
        text += "\r\rO próximo envio continua onde este parou.";
    if (!outcome.interruption.isEmpty())
        text += "\r\r" + outcome.interruption;
    // A run without trouble ends with a plain message; the offer to open the log is for the
    // others.
    if (!outcome.needsAttention)
        return TWindowAsk(owner).Tell(text, TAsk::Tone::Information);
    text += "\r\rOcorreram erros durante o envio.";
    // A vehicle is waiting for each of these.
    if (log == TSendLog::Transports)
        text += "\r\r" + outcome.errors.section("\r\n", 0, ErrorsShown - 1).remove('\n');
    text += QString("\r\rVisualizar o \"%1\"?").arg(SendLogTitle(log));
    // The log window is reached through a link that may be unset, hence the test before the call.
    if (Agrees(text, GrlKind::Warning, owner) && Links().showSendLog)
        Links().showSendLog(log, owner);
}

}  // namespace

// The checks run from the cheapest to the one that reads the database, and the month is asked for
// after them, so that nobody chooses one in vain.
void ComunicarDocumentosAT(QWidget *owner)
{
    if (IsWithheld("SubmenuEnvioAT") || !VerificarNIFEmitente(owner) || !VerificarDetalhesDocumentos(owner))
        return;
    const auto period = PedirPeriodoComunicacao(owner);
    if (!period)
        return;
    // Has to be read before the run, which may add documents to this list. OfferPortal could not
    // tell old cases from new ones otherwise.
    const QMap<int, QString> forThePortal = DocsForThePortal(*period);
    const auto outcome = RunAlone(TSendLog::Documents, period->from, [&] { return UnsentDocs(*period); }, owner);
    // The hint about an empty month is added only if the month has no documents to communicate at
    // all, and not when they have been dealt with already.
    if (outcome && FoundNothing(*outcome))
        TWindowAsk(owner).Tell(NothingToSendText(*period) + (HasDocsToCommunicate(*period) ? "" : EmptyMonthHint));
    else if (outcome)
        MostrarResultadoEnvio(*outcome, TSendLog::Documents, owner);
    // Also after a run that found nothing: documents for the portal are in no further run, so this
    // is where the user hears of them.
    if (outcome)
        OfferPortal(*period, forThePortal, owner);
}

// There is no month to choose here: one confirmation covers the guides that are still pending, and
// the server's date is passed on as the month.
void ComunicarDocumentosTransporteAT(QWidget *owner)
{
    if (IsWithheld("Documentosdetransporte1") || !VerificarNIFEmitente(owner) || !VerificarDetalhesDocumentos(owner)
        || !TWindowAsk(owner).Confirm("Confirma envio direto dos documentos de transporte não registados?\r\r"
                                      "(Só serão considerados os documentos com data de emissão igual ou superior a "
                                      + DateText({2013, 7, 1}) + ')'))
        return;
    // RunAlone calls this under the lock. The old transports are closed first, so that the choice
    // that follows already sees the effect.
    const auto pending = [] {
        EncerrarTransportesAntigos(TGuideRoute::Direct, ServerNow());
        return UnsentGuides();
    };
    const auto outcome = RunAlone(TSendLog::Transports, ServerNow().date(), pending, owner);
    if (!outcome)
        return;
    if (FoundNothing(*outcome))
        return TWindowAsk(owner).Tell(NoGuidesText());
    MostrarResultadoEnvio(*outcome, TSendLog::Transports, owner);
}

// Accepting starts the whole command for guides, with its own checks and confirmation, so other
// pending guides go out along with this cancellation.
void OfferToSendCancellation(int docCode, QWidget *owner)
{
    const auto doc = LoadClientDocHeader(docCode);
    // There is nothing to say if the document is missing, is not cancelled, has no transport code,
    // or has been sent in its present state.
    if (!doc || doc->state != DocState::Cancelled || doc->transportCode.isEmpty() || doc->WasSent())
        return;
    const QString owed =
        "A AT ainda tem este documento como válido. Falta comunicar a anulação, antes do início do "
        "transporte, em \"Diversos\\Códigos de documentos de transporte\".";
    // Where sending could not even begin, because the menu item is withheld or the credentials
    // have a problem, the user is reminded of the duty without being offered a step that would
    // fail.
    if (IsWithheld("Documentosdetransporte1") || !ObterCredenciaisAT().problem.isEmpty())
        TWindowAsk(owner).Tell(owed);
    else if (Agrees(owed + "\r\rEnviar agora?", GrlKind::Warning, owner))
        ComunicarDocumentosTransporteAT(owner);
}

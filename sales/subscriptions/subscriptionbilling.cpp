/*
 * Invoices the chosen subscriptions, one period of each, and leads the user through it.
 * BillSubscriptions checks that invoicing is allowed, asks how to run, and holds a lock while
 * RunWithProgress works through the list. Subscriptions held back by warnings come back in the
 * result, and OfferWarned runs them a second time if the user agrees, joining both results.
 * Problems are told and printing is offered once the lock is released.
 */
#include "sales/subscriptions/subscriptionbilling.h"

#include "certification/ataccess.h"
#include "documents/serieschoice.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/forms/grlmessage.h"
#include "frame/forms/progress.h"
#include "frame/links.h"
#include "frame/values/period.h"
#include "frame/values/text.h"
#include "platform/text/mask.h"
#include "sales/print/imp_seriedlg.h"
#include "sales/print/saleprint.h"
#include "sales/salechecks.h"

static QString Counted(qsizetype count, const QString &noun)
{
    return QString::number(count) + ' ' + noun + (count == 1 ? "" : "s");
}

// Each text once, under the clients that it concerns.
static QString NotesText(const QList<TSubscriptionNote> &notes)
{
    constexpr int MostNames = 10;
    QMap<QString, QStringList> clientsByText;
    for (const TSubscriptionNote &note : notes) {
        // A client with several subscriptions that say the same is named once under that text.
        if (QStringList &clients = clientsByText[note.text]; !clients.contains(note.subscription.client))
            clients << note.subscription.client;
    }
    QString text;
    for (const auto &[said, clients] : clientsByText.asKeyValueRange()) {
        // Blank lines within a text are closed up, so that a blank line only separates one group
        // from the next.
        text += "\r\r" + FirstOf(MostNames, clients, "; ") + ":\r" + QString(said).replace("\r\r", "\r");
    }
    return text;
}

static TVerdict CheckMayInvoice()
{
    const TVerdict refusal = CheckRightToInvoice();
    return refusal ? refusal : CheckIssuer();
}

// Nothing when the user wants no run.
static std::optional<TSubscriptionRun> AskForRun(const QList<TDueSubscription> &chosen, QWidget *owner)
{
    if (!TWindowAsk(owner).Confirm("Processar " + Counted(chosen.size(), "avença") + "?\r\r"
                                       + "Por cada avença é emitida uma fatura com a data de hoje, "
                                       + DateText(ServerNow().date()) + '.',
                                   TAsk::Preset::No))
        return {};
    const auto paid = std::ranges::count_if(chosen, &TDueSubscription::paidAtOnce);
    // The question about receipts is left out when nothing is paid at once or no receipt can be
    // issued. The run then has its default settings.
    if (paid == 0 || !Links().issueReceipt)
        return TSubscriptionRun();
    // A receipt says that the money has come, which only the user knows.
    const int answer = ShowGrlMessage(
        "Há " + Counted(paid, "avença") + " a pronto pagamento.\r\rDar as suas faturas por pagas e emitir os recibos?",
        GrlKind::Confirmation, gbYes | gbNo | gbCancel | gbEnterNo, {.owner = owner});
    // Cancel gives up the whole run, while No goes on and issues the invoices without receipts.
    if (answer == mrCancel)
        return {};
    return TSubscriptionRun{.withReceipts = answer == mrYes};
}

static TSubscriptionResult RunWithProgress(const QList<TDueSubscription> &due, TSubscriptionRun run)
{
    TProgress progress("A processar " + Counted(due.size(), "avença") + ':', {}, TProgress::CanCancel);
    run.goOn = [&](int done) {
        // With 3 of 8 done this shows 37. The list must not be empty, or this would divide by
        // zero; both callers see to that before they start.
        progress.Step(int(done * 100 / due.size()));
        return !progress.Cancelled();
    };
    return RunSubscriptions(due, run);
}

static void OfferWarned(TSubscriptionResult &result, TSubscriptionRun run, QWidget *owner)
{
    // After a run that was stopped nothing more is offered, and its warned subscriptions are left
    // uninvoiced.
    if (result.stopped || result.warned.isEmpty()
        || ShowGrlMessage("Há avisos em " + Counted(result.warned.size(), "avença") + ". Faturar mesmo assim?"
                              + NotesText(result.warned),
                          GrlKind::Warning, gbYes | gbNo | gbEnterNo, {.caption = "ATENÇÃO", .owner = owner})
               != mrYes)
        return;
    QList<TDueSubscription> again;
    for (const TSubscriptionNote &note : std::as_const(result.warned))
        again << note.subscription;
    run.despiteWarnings = true;
    TSubscriptionResult more = RunWithProgress(again, run);
    // The first run's lists go in front of the second's. Whether it was stopped, its failure and
    // the warnings left over are taken from the second run alone.
    more.invoices = result.invoices + more.invoices;
    more.refused = result.refused + more.refused;
    more.remarks = result.remarks + more.remarks;
    result = more;
}

// Those that were invoiced and are due again.
static qsizetype CountBehind(const QList<TDueSubscription> &chosen)
{
    QHash<int, QDate> before;
    for (const TDueSubscription &subscription : chosen)
        before[subscription.code] = subscription.date;
    return std::ranges::count_if(DueSubscriptions(), [&before](const TDueSubscription &now) {
        // Compares the dates before and after the run. One that went from 1 March to 1 April and
        // is due again counts. One that was not invoiced still has its date, and one that was not
        // chosen is compared with its own date, so neither counts.
        return now.date != before.value(now.code, now.date);
    });
}

static void TellProblems(const TSubscriptionResult &result, qsizetype behind, TAsk &ask)
{
    QStringList parts;
    if (result.stopped)
        parts << ("O processamento foi interrompido. As avenças que faltam continuam na lista.\r" + result.failure)
                     .trimmed();
    if (!result.refused.isEmpty())
        parts << "Não foi possível faturar " + Counted(result.refused.size(), "avença") + '.'
                     + NotesText(result.refused);
    if (!result.remarks.isEmpty())
        parts << "Sobre as faturas emitidas:" + NotesText(result.remarks);
    if (behind > 0)
        parts << "Ainda há períodos atrasados em " + Counted(behind, "avença")
                     + ". Cada processamento fatura um período.";
    if (!parts.isEmpty())
        ask.Tell(parts.join("\r\r"));
}

static void OfferPrint(const QList<int> &invoices, QWidget *owner)
{
    QStringList lines;
    for (const int code : invoices) {
        const TRow row =
            ReadRow("SELECT NUMERO, CLIENTE_NOME, VALOR_TOTAL1 FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC",
                    {{"DOC", code}})
                .value();
        lines << FormatDocNumber(row.Large("NUMERO")) + "  " + row.Text("CLIENTE_NOME") + '\t'
                     + FormatMask(Company().mask1, row.Number("VALOR_TOTAL1"));
    }
    TWindowAsk ask;
    const TPrintDoc print = [&ask](int code, const TDocPrintRequest &request) { return PrintSale(code, ask, request); };
    TImp_SerieDlg dialog({ClientType::Invoice, false, "Faturas emitidas: " + QString::number(invoices.size()), print},
                         owner);
    dialog.SetList(invoices, lines.join('\n'));
    dialog.ShowModal();
}

bool BillSubscriptions(const QList<TDueSubscription> &chosen, QWidget *owner)
{
    TWindowAsk ask(owner);
    // The right to invoice is looked into only when there is something to process.
    if (const TVerdict refusal = chosen.isEmpty() ? TRefusal{"Não há avenças por processar."} : CheckMayInvoice()) {
        ask.Tell(refusal->text);
        return false;
    }
    const std::optional<TSubscriptionRun> run = AskForRun(chosen, owner);
    if (!run)
        return false;
    // Taken after the questions, so that a user who hesitates over them keeps no other workstation
    // waiting. It also covers the second run in OfferWarned.
    auto lock = BloquearComunicacao("ProcessarAvencas");
    if (!lock) {
        ask.Tell("As avenças estão a ser processadas noutro posto.\r\rTentar mais tarde.");
        return false;
    }
    TSubscriptionResult result = RunWithProgress(chosen, *run);
    OfferWarned(result, *run, owner);
    // Released before the windows below, which may stay open for long.
    lock.reset();

    // After a failure the due subscriptions are not read again, and none are reported as behind.
    TellProblems(result, result.failure.isEmpty() ? CountBehind(chosen) : 0, ask);
    if (!result.invoices.isEmpty())
        OfferPrint(result.invoices, owner);
    // True says that a run took place, even if it issued no invoice.
    return true;
}

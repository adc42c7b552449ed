/*
 * Opens the receipt window for other screens. Both ways of issuing run through Prepare and differ
 * in the function that makes the draft: it settles the recovery date, builds the draft, checks the
 * series, shows the window and reads the saved code from it. Showing a stored receipt skips all
 * that and only loads it.
 */
#include "receivables/receipt/receiptcommands.h"

#include "frame/company/company.h"
#include "frame/forms/grlmessage.h"
#include "platform/forms/waitcursor.h"
#include "receivables/receipt/docpagdlg.h"
#include "receivables/receipt/receiptposting.h"
#include "sales/dialogs/escolherdatarecuperacaodocumentosdlg.h"
#include "sales/form/salecommands.h"

static std::optional<bool> AskRegime(QWidget *owner)
{
    // The default answer follows the regime the company is under today: No under cash VAT, Yes
    // otherwise.
    const GrlButton enter = UsesCashVAT(ServerNow().date()) ? gbEnterNo : gbYes;
    const int answer = ShowGrlMessage(
        "Documentos emitidos em regimes diferentes necessitam de ser liquidados em recibos de regimes diferentes.\r\r"
        "Escolher o regime a liquidar:\rSim - Normal.\rNão - RIC (IVA de caixa).",
        GrlKind::Warning, gbYes | gbNo | gbCancel | enter, {.owner = owner});
    // Cancel becomes an empty answer, on which ChooseRegime gives up the whole draft.
    return answer == mrCancel ? std::nullopt : std::optional(answer == mrNo);
}

static int Prepare(TNewReceipt wanted, decltype(NewReceipt) newDraft, QWidget *owner)
{
    if (wanted.client <= 0 && wanted.doc <= 0)
        return 0;
    // Stays 0 on every early return below.
    int code = 0;
    TellFailureOf(owner, [&] {
        if (RecoveryModeOn()) {
            wanted.recoveryDate = AskRecoveryDate(owner).value_or(QDate());
            if (!wanted.recoveryDate.isValid())
                return;
        }
        const TWaitCursor wait;
        TWindowAsk ask(owner);
        RefreshCompany();
        if (std::optional<TReceiptDraft> draft = newDraft(wanted, ask)) {
            // Before any amount is typed in vain. A compensation has series of its own.
            const TVerdict refusal = CheckHasSeries(*draft);
            if (refusal && !MayBecomeCompensation(*draft)) {
                OfferSeries(refusal->text, ask);
                return;
            }
            // The refusal is only told here, since the listed credit notes may still turn the
            // draft into a compensation.
            if (refusal)
                ask.Tell(refusal->text);
            if (!HasThisYearsSeries(draft->series, draft->header.type, draft->workDay, ask))
                return;
            TDocPagDlg window(std::move(*draft), owner);
            window.ShowModal();
            code = window.ReceiptCode();
        }
    });
    return code;
}

int IssueReceipt(int client, int docCode, QWidget *owner)
{
    // With a client, all its documents are listed and the named one is merely chosen among them;
    // without one, the list is limited to that document.
    return Prepare({.client = client,
                    .doc = client > 0 ? 0 : docCode,
                    .chosen = docCode,
                    .choosesCashVAT = [owner] { return AskRegime(owner); }},
                   NewReceipt, owner);
}

int IssueRICRectification(int client, QWidget *owner, int docCode)
{
    return Prepare({.client = client, .doc = client > 0 ? 0 : docCode}, NewRICRectification, owner);
}

void ShowReceipt(int code, QWidget *owner)
{
    TellFailureOf(owner, [&] {
        if (const std::optional<TReceipt> receipt = LoadReceipt(code))
            TDocPagDlg(*receipt, owner).ShowModal();
        else
            TWindowAsk(owner).Tell("O documento não existe.");
    });
}

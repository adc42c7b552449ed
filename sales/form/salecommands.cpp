/*
 * Opens the sales form on new or stored documents and subscriptions, after checks that would
 * otherwise stop the user only once he had typed. The public functions pass what is wanted to
 * WriteNew or ShowStored, which build a TSale and move it into ShowSaleForm. From then on the form
 * owns the sale. TypeTransportCode shows no form: it loads the sale, asks for a single text and
 * issues the document itself.
 */
#include "sales/form/salecommands.h"

#include "certification/series.h"
#include "certification/seriesscreen.h"
#include "frame/company/numbering.h"
#include "frame/links.h"
#include "frame/menus/mainwindow.h"
#include "sales/dialogs/escolherdatarecuperacaodocumentosdlg.h"
#include "sales/form/documentosaidadlg.h"
#include "sales/form/saleaccess.h"
#include "sales/form/saleask.h"
#include "sales/salechoices.h"
#include "sales/saleposting.h"

static bool HasSaleTables(TAsk &ask)
{
    // A verdict that is set is a refusal; an empty one lets the caller go on. The refusal is told
    // here, so callers just return.
    const TVerdict refusal = CheckSaleTables();
    if (refusal)
        ask.Tell(refusal->text);
    return !refusal;
}

static int ShowSaleForm(TSale sale, QWidget *owner)
{
    TDocumentoSaidaDlg form(std::move(sale), owner);
    const bool fresh = form.Sale().IsNew() && !form.Sale().IsTemplate();
    // The link may be unset, hence the test before the call. Where it answers true the form is not
    // shown here, and the caller gets 0 whatever the link did with it.
    if (fresh && Links().sellAtPointOfSale && Links().sellAtPointOfSale(form, owner))
        return 0;
    // The code is read from the form's sale, because the parameter was moved from above.
    return form.ShowModal() == mrOk ? form.Sale().doc.code : 0;
}

bool OfferSeries(const QString &problem, TAsk &ask, int series)
{
    static constexpr char SeriesItem[] = "Seriesdefaturacao1";
    const QString suspended = SuspendedSeriesText();
    // The list is not offered for a problem that ends with the text on suspended series. The
    // isEmpty test is needed because every string ends with an empty one, which would block the
    // offer each time.
    const bool canOpen =
        TMainWindow::Current() && MenuItemEnabled(SeriesItem) && (suspended.isEmpty() || !problem.endsWith(suspended));
    if (!canOpen)
        ask.Tell(problem);
    if (!canOpen || !ask.Confirm(problem + "\r\rAbrir agora as séries de faturação?"))
        return false;
    ShowSeries(series);
    return true;
}

// With two series offered, of which one has its code, declining the list still answers true, so
// that the other can be chosen in the form. If both lack it, the answer is false. OfferSeries runs
// first, so the problem is told in either case.
bool HasThisYearsSeries(const TSeriesChoice &choice, TClientType type, const QDate &today, TAsk &ask)
{
    const auto lacksCode = [&](const TSeries &series) { return LacksThisYearsCode(series.id, type, today); };
    if (!choice.Chosen() || !lacksCode(*choice.Chosen()))
        return true;
    // One of another kind may be wanted all the same.
    return !OfferSeries(CheckSeriesRegistration(type, choice.chosenId, today)->text, ask, choice.chosenId)
           && !std::ranges::all_of(choice.offered, lacksCode);
}

static int WriteNew(TNewSale what, QWidget *owner)
{
    TWindowAsk ask(owner);
    if (!HasSaleTables(ask))
        return 0;
    // The date has to be in the request before NewSale builds the sale from it. Subscriptions and
    // supplier orders are never asked for one.
    if (RecoveryModeOn() && !what.isTemplate && what.type != ClientType::SupplierOrder) {
        const auto date = AskRecoveryDate(owner);
        if (!date)
            return 0;
        what.recoveryDate = *date;
    }
    TSale sale = NewSale(what, ask);
    // Series are made in the main window: told only at the end, the user would have to throw away all that he typed.
    if (sale.ChoosesSeries() && sale.series.offered.empty()) {
        const QString ofCopies = "A recuperação de documentos só usa séries do tipo \"Cópia\" ou \"Cópia Manual\".\r\r";
        // The verdict is dereferenced untested: with no series offered, CheckSeriesChosen has to
        // refuse.
        const QString problem = CheckSeriesChosen(sale.series, sale.Type(), sale.WorkDay)->text;
        OfferSeries((sale.InRecovery() ? ofCopies : "") + problem, ask);
        return 0;
    }
    if (sale.ChoosesSeries() && !sale.IsTemplate() && !HasThisYearsSeries(sale.series, sale.Type(), sale.WorkDay, ask))
        return 0;
    return ShowSaleForm(std::move(sale), owner);
}

// What is only looked at needs no tables to choose from.
static int ShowStored(int code, TSaleMode mode, bool isTemplate, QWidget *owner)
{
    TWindowAsk ask(owner);
    if (mode == TSaleMode::Edit && !HasSaleTables(ask))
        return 0;
    std::optional<TSale> sale = OpenSale(code, mode, ask, isTemplate);
    if (sale)
        return ShowSaleForm(std::move(*sale), owner);
    ask.Tell("O documento já não existe.");
    return 0;
}

int WriteNewSale(TClientType type, QWidget *owner)
{
    return WriteNew({.type = type}, owner);
}

int ShowStoredSale(int code, TSaleMode mode, QWidget *owner)
{
    return ShowStored(code, mode, false, owner);
}

int TypeTransportCode(int code, QWidget *owner)
{
    TWindowAsk opening(owner);
    std::optional<TSale> guide = OpenSale(code, TSaleMode::Edit, opening);
    // The guide is tested first, since the other two conditions dereference it.
    if (!guide || !SaleAccess(*guide).transportCode || !guide->doc.transportCode.isEmpty()) {
        opening.Tell("O código só pode ser escrito num documento que ainda não o tem nem aguarda a resposta da AT.");
        return 0;
    }
    TSaleAsk ask(*guide, owner);
    const QString prompt =
        "Código de identificação da AT do documento nº " + FormatDocNumber(guide->doc.issue.number) + ':';
    // A reference into the sale: what is typed is already in the document when IssueSale runs, and
    // a refused code is offered again as the start of the next input.
    QString &typed = guide->doc.transportCode;
    // Cancelling and typing only blanks both give an empty text, which ends the loop with 0.
    while (!(typed = ask.Input(prompt, typed, LongestTransportCode).value_or("").trimmed()).isEmpty()) {
        const TVerdict refusal = IssueSale(*guide, ask);
        if (!refusal)
            return code;
        if (!refusal->text.isEmpty())
            ask.Tell(refusal->text);
    }
    return 0;
}

int WriteNewSubscription(QWidget *owner)
{
    // Being a template spares it the recovery date and the check of this year's code, but not the
    // need for an offered series if it chooses one.
    return WriteNew({.isTemplate = true}, owner);
}

int ShowStoredSubscription(int code, TSaleMode mode, QWidget *owner)
{
    return ShowStored(code, mode, true, owner);
}

/*
 * Builds the functions behind the buttons of the document list and prepares its popup. DocCommands
 * picks the sales or the purchase set for a kind and wraps each function in it with a check of the
 * user's right, made when the function runs. An empty function means that the kind has no such
 * command, and the page hides or greys the button by it. The functions hold a reference to the
 * page and no document: those that need one ask the page for its selected row at the click.
 */
#include "mainwindow/doccommands.h"

#include "atcomm/authority/atcommands.h"
#include "atcomm/einvoice/screens/einvoicecommands.h"
#include "documents/print/printtexts.h"
#include "frame/company/numbering.h"
#include "frame/users/rights.h"
#include "mainwindow/docprinting.h"
#include "purchases/account/analiseforndlg.h"
#include "purchases/form/purchasecommands.h"
#include "purchases/payments/liqdoc_forn.h"
#include "purchases/supplierdocstate.h"
#include "receivables/account/clientesccdlg.h"
#include "receivables/cancel.h"
#include "receivables/receipt/receiptcommands.h"
#include "sales/form/salecommands.h"
#include "sales/lists/seriallists.h"

// The function keeps a reference, so the page must outlive it. Where nothing is offered it is
// empty rather than idle, because the page tests it to decide whether the button shows.
static std::function<void()> CommandIf(bool offered, void (*command)(TDocPage &), TDocPage &page)
{
    return offered ? [command, &page] { command(page); } : std::function<void()>();
}

static void PaySelectedDoc(TDocPage &page)
{
    // PurchaseCommands asked for this right when the commands were built; it may have been
    // withdrawn since.
    if (!HasOtherRight(SupplierPaymentsRight)) {
        TWindowAsk(page.window()).Tell("Utilizador sem permissão para pagamentos.");
        return;
    }
    if (PaySupplierDocs({page.SelectedDoc().code}, page.window()))
        page.Refresh();
}

static TDocPage::TCommands SaleCommands(TClientType type, TDocPage &page)
{
    // The mode is fixed here, the document only at the click. What the form returns becomes the
    // document that Refresh selects; 0 keeps the present one.
    const auto opens = [&page](TSaleMode mode) {
        return [&page, mode] { page.Refresh(ShowStoredSale(page.SelectedDoc().code, mode, page.window())); };
    };
    // Also after a refusal, which often means that another workstation was quicker.
    const auto cancel = [&page] {
        // Read once, so that the cancellation and the offer to send it concern the same document.
        const int code = page.SelectedDoc().code;
        if (CancelClientDoc(code, TSentTransports::Cancelled, page.window()))
            OfferToSendCancellation(code, page.window());
        page.Refresh();
    };
    // Pay is left empty, which hides BTPagamento for these kinds.
    return {.create = [&page, type] { page.Refresh(WriteNewSale(type, page.window())); },
            .edit = opens(TSaleMode::Edit),
            .view = opens(TSaleMode::Consult),
            .cancel = cancel,
            .print = [&page] { PrintSelectedDoc(page); },
            .receive = CommandIf(IsOwedDoc(type), SettleSelectedDoc, page),
            .account = CommandIf(IsOwedDoc(type), ShowSelectedDocAccount, page)};
}

static TDocPage::TCommands PurchaseCommands(TSupplierType type, TDocPage &page)
{
    const auto opens = [&page](bool toEdit) {
        return [&page, toEdit] { page.Refresh(ShowStoredPurchase(page.SelectedDoc().code, toEdit, page.window())); };
    };
    // Receive is left empty, which hides BTRecibo. Payment needs both a kind that is owed and the
    // right to pay; if either is lacking, its button is hidden, not greyed.
    return {.create = [&page, type] { page.Refresh(WriteNewPurchase(type, page.window())); },
            .edit = opens(true),
            .view = opens(false),
            .cancel =
                [&page] {
                    CancelStoredPurchase(page.SelectedDoc().code, page.window());
                    page.Refresh();
                },
            .print = [&page] { PrintSelectedDoc(page); },
            .pay = CommandIf(IsOwedDoc(type) && HasOtherRight(SupplierPaymentsRight), PaySelectedDoc, page),
            .account = CommandIf(IsOwedDoc(type), ShowSelectedDocAccount, page)};
}

bool MayUseDocs(TDocPage &page)
{
    if (!page.Kind() || HasOtherRight(page.Kind()->right))
        return true;
    TWindowAsk(page.window()).Tell("Sem acesso a estes documentos.");
    return false;
}

TDocPage::TCommands DocCommands(const TDocKind &kind, TDocPage &page)
{
    using Commands = TDocPage::TCommands;
    // The table that keeps the document decides, not its group: a supplier order stands among the
    // suppliers' kinds, but takes the sales commands and has its docType read as a TClientType.
    Commands commands = kind.KeptWithClients() ? SaleCommands(TClientType(kind.docType), page)
                                               : PurchaseCommands(TSupplierType(kind.docType), page);
    for (auto one : {&Commands::create, &Commands::edit, &Commands::view, &Commands::cancel, &Commands::print,
                     &Commands::receive, &Commands::pay, &Commands::account}) {
        // Empty functions must stay empty. Wrapped, they would pass for commands and bring their
        // buttons back.
        if (commands.*one) {
            // The capture copies the plain command before the assignment replaces it, so the
            // wrapper does not call itself.
            commands.*one = [&page, command = commands.*one] {
                if (MayUseDocs(page))
                    command();
            };
        }
    }
    return commands;
}

void OfferDocCommands(QMenu &popup, const TDocPage &page)
{
    // The page must have a kind by now; this is not tested.
    const TDocKind &kind = *page.Kind();
    const bool ofClients = kind.group == TDocGroup::Clients;
    const TEInvoiceOffer eInvoice = ofClients ? EInvoiceOffer(kind.docType) : TEInvoiceOffer();
    // isHidden asks about the button alone, so the answer holds even while the page itself is not
    // on screen.
    const std::pair<const char *, bool> entries[] = {{"Recibo1", !page.BTRecibo->isHidden()},
                                                     {"FaturaEletrnica1", eInvoice.exportXml},
                                                     {"SaphetyPDF1", eInvoice.sendPdf},
                                                     {"SaphetyFaturaEletronica1", eInvoice.sendXml}};
    for (const auto &[name, offered] : entries)
        popup.findChild<QAction *>(name)->setVisible(offered);
    popup.findChild<QAction *>("Recibo1")->setEnabled(page.BTRecibo->isEnabled());
    popup.findChild<QAction *>("FaturaEletrnica1")->setEnabled(page.SelectedDoc().state != DocState::Cancelled);
    for (const char *ofParty : {"Fichacliente1", "Contacorrente1"})
        popup.findChild<QAction *>(ofParty)->setEnabled(page.SelectedDoc().party > 0);
}

void ShowSelectedDocSerials(TDocPage &page)
{
    const TDocPage::TDoc doc = page.SelectedDoc();
    if (doc.code == 0)
        return;
    const TDocKind &kind = *page.Kind();
    const QString group = kind.group == TDocGroup::Clients ? "Clientes" : "Fornecedores";
    // The heading follows the group that the user sees, the second argument the tables. For a
    // supplier order they part: "Fornecedores", but kept with the clients.
    ShowDocSerials(doc.code, kind.KeptWithClients(),
                   group + " » " + DocTypeName(kind.docType) + ": " + FormatDocNumber(doc.number), page.window());
}

void ShowSelectedDocAccount(TDocPage &page)
{
    const TDocPage::TDoc doc = page.SelectedDoc();
    if (doc.party <= 0)
        return;
    const TDocKind &kind = *page.Kind();
    if (kind.group == TDocGroup::Clients)
        ShowClientAccountAt(doc.party, doc.code, page.window());
    else  // An order's code is not one of the purchases'.
        ShowSupplierAccountAt(doc.party, kind.KeptWithClients() ? 0 : doc.code, page.window());
    page.Refresh();
}

void SettleSelectedDoc(TDocPage &page)
{
    const TDocPage::TDoc doc = page.SelectedDoc();
    if (doc.state != DocState::Settled) {
        IssueReceipt(doc.party, doc.code, page.window());
        page.Refresh();
        return;
    }
    std::vector<TSettlingDoc> receipts =
        ReadSettlingDocs({.code = doc.code, .type = TClientType(page.Kind()->docType)});
    // Cancelled receipts settle nothing. Of three with two cancelled, one is left and opens
    // directly.
    std::erase_if(receipts, [](const TSettlingDoc &receipt) { return receipt.doc.IsCancelled(); });
    // Several receipts lead to the account, which needs a party; without one the first receipt is
    // shown.
    if (receipts.empty())
        TWindowAsk(page.window()).Tell("O documento está liquidado sem recibo.", TAsk::Tone::Information);
    else if (receipts.size() > 1 && doc.party > 0)
        ShowSelectedDocAccount(page);
    else
        ShowReceipt(receipts.front().doc.code, page.window());
}

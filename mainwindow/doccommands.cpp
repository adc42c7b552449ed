#include "mainwindow/doccommands.h"

#include "atcomm/authority/atcommands.h"
#include "atcomm/einvoice/screens/einvoicecommands.h"
#include "documents/print/printtexts.h"
#include "frame/company/numbering.h"
#include "mainwindow/docprinting.h"
#include "receivables/cancel.h"
#include "receivables/receipt/receiptcommands.h"
#include "purchases/form/purchasecommands.h"
#include "sales/form/salecommands.h"
#include "sales/lists/seriallists.h"

static TDocPage::TCommands SaleCommands(TClientType type, TDocPage &page)
{
    const auto opens = [&page](TSaleMode mode) {
        return [&page, mode] { page.Refresh(ShowStoredSale(page.SelectedDoc().code, mode, page.window())); };
    };
    // Also after a refusal, which often means that another workstation was quicker.
    const auto cancel = [&page] {
        const int code = page.SelectedDoc().code;
        if (CancelClientDoc(code, TSentTransports::Cancelled, page.window()))
            OfferToSendCancellation(code, page.window());
        page.Refresh();
    };
    return {.create = [&page, type] { page.Refresh(WriteNewSale(type, page.window())); },
            .edit = opens(TSaleMode::Edit),
            .view = opens(TSaleMode::Consult),
            .cancel = cancel,
            .print = [&page] { PrintSelectedDoc(page); },
            .settle = IsOwedDoc(type) ? [&page] { SettleSelectedDoc(page); } : std::function<void()>()};
}

static TDocPage::TCommands PurchaseCommands(TSupplierType type, TDocPage &page)
{
    const auto opens = [&page](bool toEdit) {
        return [&page, toEdit] { page.Refresh(ShowStoredPurchase(page.SelectedDoc().code, toEdit, page.window())); };
    };
    return {.create = [&page, type] { page.Refresh(WriteNewPurchase(type, page.window())); },
            .edit = opens(true),
            .view = opens(false),
            .cancel =
                [&page] {
                    CancelStoredPurchase(page.SelectedDoc().code, page.window());
                    page.Refresh();
                },
            .print = [&page] { PrintSelectedDoc(page); }};
}

TDocPage::TCommands DocCommands(const TDocKind &kind, TDocPage &page)
{
    if (kind.KeptWithClients())
        return SaleCommands(TClientType(kind.docType), page);
    return PurchaseCommands(TSupplierType(kind.docType), page);
}

void OfferDocCommands(QMenu &popup, const TDocKind &kind)
{
    const bool ofClients = kind.group == TDocGroup::Clients;
    const TEInvoiceOffer eInvoice = ofClients ? EInvoiceOffer(kind.docType) : TEInvoiceOffer();
    const std::pair<const char *, bool> entries[] = {{"Recibo1", ofClients},
                                                     {"FaturaEletrnica1", eInvoice.exportXml},
                                                     {"SaphetyPDF1", eInvoice.sendPdf},
                                                     {"SaphetyFaturaEletronica1", eInvoice.sendXml}};
    for (const auto &[name, offered] : entries)
        popup.findChild<QAction *>(name)->setVisible(offered);
}

void ShowSelectedDocSerials(TDocPage &page)
{
    const TDocPage::TDoc doc = page.SelectedDoc();
    if (doc.code == 0)
        return;
    const TDocKind &kind = *page.Kind();
    const QString group = kind.group == TDocGroup::Clients ? "Clientes" : "Fornecedores";
    ShowDocSerials(doc.code, kind.KeptWithClients(),
                   group + " » " + DocTypeName(kind.docType) + ": " + FormatDocNumber(doc.number), page.window());
}

void SettleSelectedDoc(TDocPage &page)
{
    const TDocPage::TDoc doc = page.SelectedDoc();
    if (IssueReceipt(doc.party, doc.code, page.window()) != 0)
        page.Refresh();
}

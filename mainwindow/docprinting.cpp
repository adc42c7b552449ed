/*
 * Opens the print dialog for the document kind that the page shows, with one document filled in or
 * with none, for a range. The dialog gets a print function chosen by PrinterOf: sales for kinds
 * kept with clients, purchases for the rest. Both entry points go through Print, which first makes
 * sure of a kind and a valid issuer tax number.
 */
#include "mainwindow/docprinting.h"

#include "documents/print/printchecks.h"
#include "frame/forms/grlmessage.h"
#include "mainwindow/docpage.h"
#include "platform/paper/printer.h"
#include "purchases/print/purchaseprint.h"
#include "sales/print/imp_seriedlg.h"
#include "sales/print/saleprint.h"

static TPrintDoc PrinterOf(const TDocKind &kind, TAsk &ask)
{
    if (kind.KeptWithClients())
        return [&ask](int code, const TDocPrintRequest &request) { return PrintSale(code, ask, request); };
    // Only the purchase's own form shows a preview, unless that is the only way to a paper.
    return [&ask](int code, TDocPrintRequest request) {
        // The request is taken by value so that it can be changed here: a wanted preview stays
        // only while no default printer has a name.
        request.preview = request.preview && DefaultPrinterName().isEmpty();
        return PrintPurchase(code, ask, request);
    };
}

static void Print(TDocPage &page, const std::optional<TDocPage::TDoc> &single)
{
    const TDocKind *kind = page.Kind();
    if (!kind) {
        ShowGrlMessage("Escolher primeiro, à esquerda, o tipo dos documentos a imprimir.", GrlKind::Information);
        return;
    }
    if (!IsIssuerTaxNumberValid()) {
        ShowGrlMessage("O NIF da empresa emitente não está válido, corrigir para permitir imprimir documentos.",
                       GrlKind::Error);
        return;
    }
    // Declared before the dialog, as the print function holds it by reference and must not outlive
    // it.
    TWindowAsk ask;
    TImp_SerieDlg dialog({kind->docType, !kind->KeptWithClients(), kind->caption, PrinterOf(*kind, ask)},
                         page.window());
    if (single)
        dialog.SetDocument(single->code, single->number);
    dialog.ShowModal();
}

void PrintSelectedDoc(TDocPage &page)
{
    // Code 0 means that no row is selected; without this check the dialog would open as for a
    // range.
    if (page.SelectedDoc().code != 0)
        Print(page, page.SelectedDoc());
}

void PrintDocRange(TDocPage &page)
{
    Print(page, std::nullopt);
}

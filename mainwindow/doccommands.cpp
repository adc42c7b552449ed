#include "mainwindow/doccommands.h"

#include "mainwindow/docprinting.h"
#include "sales/form/salecommands.h"

static TDocPage::TCommands SaleCommands(TClientType type, TDocPage &page)
{
    const auto opens = [&page](TSaleMode mode) {
        return [&page, mode] { page.Refresh(ShowStoredSale(page.SelectedDoc().code, mode, page.window())); };
    };
    return {.create = [&page, type] { page.Refresh(WriteNewSale(type, page.window())); },
            .edit = opens(TSaleMode::Edit),
            .view = opens(TSaleMode::Consult),
            .print = [&page] { PrintSelectedDoc(page); }};
}

TDocPage::TCommands DocCommands(const TDocKind &kind, TDocPage &page)
{
    if (kind.KeptWithClients())
        return SaleCommands(TClientType(kind.docType), page);
    return {};
}

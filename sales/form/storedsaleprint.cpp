/*
 * Checks a stored sale for its transport code before handing it to PrintSale. The check reads the
 * database and not the sale in memory, so MayTravel can repeat it after the offer to send.
 */
#include "sales/form/storedsaleprint.h"

#include "certification/sending.h"
#include "frame/links.h"
#include "frame/menus/mainwindow.h"
#include "sales/print/saleprint.h"
#include "sales/sale.h"

static bool LacksTransportCode(int code)
{
    // A null code and one of blanks both count as missing. Cancelled documents never match.
    return RowExists(
        "SELECT 1 FROM DOC_CAB_CLI D WHERE D.CODIGO_DOCUMENTO = :DOC AND D.CODIGO_ESTADO <> :ANULADO"
        " AND TRIM(COALESCE(D.DCC_ATDOCCODEID, '')) = '' AND "
            + AtHomeCondition() + SinceTheLaw,
        {{"DOC", code}, {"ANULADO", DocState::Cancelled}});
}

static bool MayTravel(const TSale &sale, bool justIssued, QWidget *owner)
{
    if (!IsTransportDoc(sale.Type()) || !LacksTransportCode(sale.doc.code))
        return true;
    if (justIssued && Links().showTransportDocs && MenuItemEnabled("Documentosdetransporte1"))
        Links().showTransportDocs(owner);
    TWindowAsk ask(owner);
    return !LacksTransportCode(sale.doc.code) || ConfirmPrintWithoutCode(ask);
}

void PrintStoredSale(const TSale &sale, const TSalePrint &how, QWidget *owner)
{
    TWindowAsk ask(owner);
    // A sales ticket prints as a ticket even if the caller did not ask for one.
    if (MayTravel(sale, how.justIssued, owner))
        PrintSale(sale.doc.code, ask, {.ticket = how.ticket || sale.Type() == ClientType::SalesTicket});
}

#include "sales/form/storedsaleprint.h"

#include "frame/links.h"
#include "frame/menus/mainwindow.h"
#include "sales/print/saleprint.h"
#include "sales/sale.h"

// Transports that begin or end abroad are not announced. 182 is Portugal.
static bool LacksTransportCode(int code)
{
    return RowExists(
        "SELECT 1 FROM DOC_CAB_CLI D"
        " LEFT JOIN CLIENTES C ON C.CODIGO_CLIENTE = D.CODIGO_CLIENTE"
        " WHERE D.CODIGO_DOCUMENTO = :DOC AND D.CODIGO_ESTADO <> :ANULADO"
        " AND D.DATA_EMISSAO >= '2013-07-01' AND TRIM(COALESCE(D.DCC_ATDOCCODEID, '')) = ''"
        " AND (D.CODIGO_CLIENTE = 0 OR (COALESCE(C.ID_NACION, 0) IN (0, 182)"
        " AND COALESCE(D.DCC_ID_NACION_ENT, 0) IN (0, 182)"
        " AND COALESCE(D.DCC_ID_NACION_FAT, 0) IN (0, 182)"
        " AND COALESCE(D.DCC_ID_NACION_CAR, 0) IN (0, 182)))",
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
    if (MayTravel(sale, how.justIssued, owner))
        PrintSale(sale.doc.code, ask, {.ticket = how.ticket || sale.Type() == ClientType::SalesTicket});
}

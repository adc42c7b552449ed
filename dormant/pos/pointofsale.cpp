/*
 * Decides whether a sale runs through the point-of-sale screens and their payment step.
 * SellAtPointOfSale hides the owner and shows the keyboard or touch screen on the form's sale;
 * ConfirmaPOS tells an issue whether to go on. Both read the modes that PointOfSale shares.
 */
#include "dormant/pos/pointofsale.h"

#include "certification/series.h"
#include "certification/taxrules.h"
#include "dormant/pos/docposbdlg.h"
#include "dormant/pos/docposdlg.h"
#include "dormant/pos/docposmpagdlg.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "sales/form/documentosaidadlg.h"

#include <QScopeGuard>

TPointOfSale &PointOfSale()
{
    static TPointOfSale modes;
    return modes;
}

static bool HasArticlesToTouch()
{
    return RowExists(
        "SELECT 1 FROM ARTIGOS WHERE ID_EMPRESA = :EMPRESA AND CODIGO_FAMILIA > 0 AND ACTIVO = 'S' AND DIZUDODEVE = 'S'",
        {{"EMPRESA", CurrentCompanyId()}});
}

bool SellAtPointOfSale(TDocumentoSaidaDlg &form, QWidget *owner)
{
    if (!PointOfSale().On())
        return false;
    // Only the touch screen needs such an article; with both modes on, the keyboard wins. The
    // answer after the message is true, the same as after a shown screen.
    if (!PointOfSale().keyboard && !HasArticlesToTouch()) {
        TWindowAsk(owner).Tell(
            "Para utilizar este módulo têm que ser criados artigos com:\r • Família.\r • Ativo.\r • No catálogo web.");
        if (TMainWindow::Current())
            TMainWindow::Current()->CloseProgram();
        return true;
    }
    form.btCancelar->setText("&POS");
    const auto showOwner = [owner](bool shown) {
        if (owner)
            owner->setVisible(shown);
    };
    showOwner(false);
    const auto back = qScopeGuard([&] { showOwner(true); });
    if (PointOfSale().keyboard)
        TDocPosDlg(form.Sale(), owner).ShowModal();
    else
        TDocPOSbDlg(form.Sale(), owner).ShowModal();
    return true;
}

bool ConfirmaPOS(const TSale &sale, QWidget *owner)
{
    if (!PointOfSale().On() || sale.Type() == ClientType::ProForma)
        return true;
    // Payment is asked when no series has to be chosen, or when at least one is offered. Otherwise
    // the user gets a message and the answer is false.
    if (!sale.ChoosesSeries() || !sale.series.offered.empty())
        return TDocPosMPagDlg(sale, owner).ShowModal() == mrOk;
    TWindowAsk(owner).Tell(
        DocTypeNeedsATCUD(sale.Type(), sale.WorkDay)
            ? CheckSeriesChosen({}, sale.Type(), sale.WorkDay)->text
            : "Nenhuma série ativa, para a emissão do tipo de documento selecionado.\rImpossível continuar.");
    return false;
}

/*
 * Leads from a document code or a supplier type to the purchase form, and cancels a stored
 * purchase after asking. Both ways into the form end in ShowPurchaseForm, which turns the modal
 * result into a code.
 */
#include "purchases/form/purchasecommands.h"

#include "documents/reported.h"
#include "purchases/form/documentoentradadlg.h"
#include "purchases/purchasedoubts.h"
#include "purchases/purchaseposting.h"
#include "purchases/samegoods.h"

static constexpr char Gone[] = "O documento já não existe.";

static int ShowPurchaseForm(TPurchase purchase, QWidget *owner)
{
    TDocumentoEntradaDlg form(std::move(purchase), owner);
    return form.ShowModal() == mrOk ? form.Purchase().doc.code : 0;
}

int WriteNewPurchase(TSupplierType type, QWidget *owner)
{
    return ShowPurchaseForm(NewPurchase(type), owner);
}

int ShowStoredPurchase(int code, bool toEdit, QWidget *owner)
{
    std::optional<TPurchase> purchase = OpenPurchase(code, toEdit);
    // Two cases are told: the document is gone, or it was to be edited and can't be. In the second
    // the form still opens afterwards.
    if (!purchase || (toEdit && !purchase->editable))
        TWindowAsk(owner).Tell(purchase ? WhyNotEditable(purchase->loaded) : Gone, TAsk::Tone::Information);
    return purchase ? ShowPurchaseForm(std::move(*purchase), owner) : 0;
}

bool CancelStoredPurchase(int code, QWidget *owner)
{
    TWindowAsk ask(owner);
    const auto doc = LoadSupplierDoc(code);
    // A verdict holds a refusal or is empty, and empty means go ahead.
    TVerdict refusal = doc ? CheckPurchaseCancellable(*doc) : TRefusal{Gone};
    if (!refusal) {
        // The leading pair of returns is there for chopped(2) below. With no shortages the pair
        // itself is cut and nothing is left; otherwise the last two characters of the shortages go
        // and the pair parts them from the title.
        const QString shortages = "\r\r" + ShortagesAfter(*doc, {});
        const bool declaresVAT = IsOneOf(doc->type, SupplierType::Invoicing) && doc->totals.vat.first != 0;
        QString remark = declaresVAT ? DeclaredVATRemark("consta do mapa de", doc->issueDate) : QString();
        if (BroughtInvoicedGoods(*doc))
            remark += "\r\rA mercadoria entrou com esta guia e já foi faturada: se a guia for anulada, sai do stock.";
        if (!ask.Confirm("Confirma anular o documento:\r\r" + SupplierDocTitle(*doc) + shortages.chopped(2) + remark,
                         TAsk::Preset::No))
            return false;
        refusal = CancelPurchase(code);
    }
    // A refusal without text is not told, yet the answer is still false.
    if (refusal && !refusal->text.isEmpty())
        ask.Tell(refusal->text);
    return !refusal;
}

/*
 * Creates, opens, changes and checks a purchase in memory; storing it is left to others.
 * NewPurchase and OpenPurchase deliver a TPurchase, which the setters then change. Issue date,
 * payment term and due date hang together, so they should be changed through their setters and not
 * directly. CalcTotais has to follow a change of the lines and come before CheckPurchase, which
 * compares the document's own totals with the computed ones.
 */
#include "purchases/purchase.h"

#include "frame/company/company.h"
#include "frame/company/modules.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "frame/values/rounding.h"
#include "purchases/openlines.h"
#include "purchases/supplierdocstate.h"
#include "sales/salelines.h"

namespace {

// A table whose records the header names.
struct TTerms
{
    // These three names become part of the SQL text, so they must be constants such as those
    // below.
    QString table;
    QString key;
    QString activeColumn;

    // The record if it may still be chosen, else the other one.
    int ActiveOr(int record, int other) const
    {
        // The record must belong to the current company and be marked active. The other one is
        // returned unchecked, so callers pass 0, for none, or a record that has already been
        // through here.
        const bool active = RowExists("SELECT 1 FROM " + table + " WHERE " + key
                                          + " = :CHAVE AND ID_EMPRESA = :EMPRESA AND " + activeColumn + " = 'S'",
                                      {{"CHAVE", record}, {"EMPRESA", CurrentCompanyId()}});
        return active ? record : other;
    }
};

const TTerms PaymentTerms{"COND_PAG", "CODIGO_COND_PAG", "CNDP_ATIVO"};
const TTerms PaymentModes{"MODOPAG", "CODIGO_MODO_PAG", "MDP_ATIVO"};
const TTerms ShippingModes{"MODOEXP", "CODIGO_MODO_EXP", "MDE_ATIVO"};

}  // namespace

static void LoadDefaultTerms(TSupplierDoc &doc, const TPurchasePreferences &preferences)
{
    doc.paymentTerm = PaymentTerms.ActiveOr(preferences.paymentTerm, 0);
    doc.shippingMode = ShippingModes.ActiveOr(preferences.shippingMode, 0);
}

static void LoadDefaults(TPurchase &purchase)
{
    const TPurchasePreferences preferences = InvoicingPreferences().purchases;
    TSupplierDoc &doc = purchase.doc;
    doc.referenceKind = preferences.reference;
    doc.movesStock = !preferences.movesNoStock;
    purchase.atCostPrice = preferences.costPrice;
    // The preferred project may have been deleted since it was set, so it is looked up first, and
    // only where the module is in use.
    if (ModuleInUse(TModule::Projects)
        && RowExists("SELECT 1 FROM PROJECTOS WHERE PRJ_ID = :PROJETO", {{"PROJETO", preferences.project}}))
        doc.project = preferences.project;
    LoadDefaultTerms(doc, preferences);
}

TPurchase NewPurchase(TSupplierType type)
{
    // Comes first, as the pricing and the defaults below depend on the company's settings.
    RefreshCompany();
    const QDate today = ServerNow().date();
    TPurchase purchase{
        .doc = {.type = type, .registered = today, .issueDate = today, .dueDate = today, .user = CurrentUserCode()}};
    purchase.doc.lines.pricing = PurchasePricing();
    LoadDefaults(purchase);
    // LoadDefaults sets the payment term without moving the due date. This makes it follow: issued
    // on 1 March with a term of 30 days, it falls due on 31 March.
    SetIssueDate(purchase, today);
    return purchase;
}

bool MayEditPurchase(const TSupplierDoc &stored, const QDate &today)
{
    // A cash purchase may be edited although it is settled; other types must still be open.
    const bool open = stored.state == DocState::Open
                      || (stored.type == SupplierType::CashPurchase && stored.state == DocState::Settled);
    // One line collected by another document is enough to bar editing, as that document relies on
    // it.
    const bool gathered = std::ranges::any_of(stored.lines.rows, &TDocLine::collectedBy);
    return IsSupervisor(CurrentUserCode()) && stored.issueDate == today && open && !gathered && !stored.pseudonymised
           && ReturnNotesOf(stored.code).isEmpty();
}

// An article that was stored without a quantity has moved nothing, but must once an edit gives it one.
static void MarkIdleArticles(TSupplierDoc &doc)
{
    for (TDocLine &line : doc.lines.rows) {
        // Lines without an article are mere text and stay as they are.
        if (line.IsText() && line.article > 0)
            line.movesStock = doc.movesStock && ArticleMovesStock(line.article);
    }
}

std::optional<TPurchase> OpenPurchase(int code, bool toEdit)
{
    if (toEdit)
        RefreshCompany();
    const auto stored = LoadSupplierDoc(code);
    // Payments are loaded by the same function but are no purchases, so they count as not found.
    if (!stored || stored->type == SupplierType::Payment)
        return {};
    // The loaded copy stays as it was stored; VAT, marks and edits go only into doc.
    TPurchase purchase{.doc = *stored,
                       .loaded = *stored,
                       .supplier = LoadSupplier(stored->supplier).value_or(TSupplier()),
                       .editable = toEdit && MayEditPurchase(*stored, ServerNow().date()),
                       .atCostPrice = InvoicingPreferences().purchases.costPrice};
    if (Company().purchasePricesIncludeVAT)
        purchase.doc.lines = WithVAT(stored->lines);
    // Gathered lines belong to their own documents, so their stock marks are left alone.
    if (purchase.editable && !stored->gathers)
        MarkIdleArticles(purchase.doc);
    // Keeps the totals that were stored, even where they differ from the sum of the lines; only
    // the withholding and the computed totals are worked out again.
    CalcTotais(purchase, true);
    return purchase;
}

QString SupplierNameOn(const TSupplierDoc &doc, const TSupplier &supplier)
{
    return doc.pseudonymised ? supplier.name + " (pseudonimizado)" : supplier.name;
}

void Carrega_Fornecedor(TPurchase &purchase, int supplier)
{
    const auto card = LoadSupplier(supplier);
    // With an unknown supplier the purchase keeps the one it had, terms included.
    if (!card)
        return;
    TSupplierDoc &doc = purchase.doc;
    purchase.supplier = *card;
    doc.supplier = supplier;
    if (doc.type == SupplierType::ReturnNote)
        doc.delivery = {card->delivery.street, card->delivery.locality, card->delivery.postalCode};
    // The terms of a supplier that was chosen before do not pass on to this one.
    LoadDefaultTerms(doc, InvoicingPreferences().purchases);
    // A payment mode has no default to fall back on, unlike the two after it, which fall back on
    // the terms just loaded. The payment term goes through its setter because the due date depends
    // on it.
    doc.paymentMode = PaymentModes.ActiveOr(card->paymentMode, 0);
    doc.shippingMode = ShippingModes.ActiveOr(card->shippingMode, doc.shippingMode);
    SetPaymentTerm(purchase, PaymentTerms.ActiveOr(card->paymentTerms, doc.paymentTerm));
}

void SetIssueDate(TPurchase &purchase, const QDate &date)
{
    purchase.doc.issueDate = date;
    // Applies the same term again, so that the due date moves along with the issue date.
    SetPaymentTerm(purchase, purchase.doc.paymentTerm);
}

void SetPaymentTerm(TPurchase &purchase, int term)
{
    TSupplierDoc &doc = purchase.doc;
    doc.paymentTerm = term;
    if (!purchase.FallsDue())
        return;
    // Without a term the due date is free, but not before the issue date: for an issue on 10 May,
    // a due date of 5 May becomes 10 May and one of 20 May stays.
    if (term == 0) {
        doc.dueDate = std::max(doc.dueDate, doc.issueDate);
        return;
    }
    const QVariant days = ReadValue("SELECT DIAS FROM COND_PAG WHERE CODIGO_COND_PAG = :CHAVE", {{"CHAVE", term}});
    doc.dueDate = doc.issueDate.addDays(days.toInt());
}

void SetDueDate(TPurchase &purchase, const QDate &date)
{
    purchase.doc.dueDate = std::max(date, purchase.doc.issueDate);
    // A date chosen by hand replaces the term. If the term stayed, the next change of the issue
    // date would calculate the due date from it again.
    if (purchase.FallsDue())
        purchase.doc.paymentTerm = 0;
}

void CalcTotais(TPurchase &purchase, bool keepOwnTotals)
{
    TSupplierDoc &doc = purchase.doc;
    const TPricing &pricing = doc.lines.pricing;
    // Gathered lines stay in their own documents, and are charged as those that are loaded (LoadAsCharged).
    if (pricing.includesVAT && !keepOwnTotals && !doc.gathers) {
        // Each line that counts gets its total first, as MakeVATAddUp then works on the lines
        // together.
        for (TDocLine &line : doc.lines.rows) {
            if (line.Counts())
                Faz_Total(line, pricing);
        }
        MakeVATAddUp(doc.lines);
    }
    const TDocTotals sums = PurchaseTotals(doc.lines);
    // The withholding is taken in the first currency and converted, instead of being summed
    // separately in the second.
    doc.withholding = pricing.Rounded(pricing.InBoth(sums.withholding.first));
    // Net 100, withholding 25 and VAT 23 make a total of 98. This is kept even when the document
    // has its own totals, for CheckPurchase to compare.
    purchase.computed = {sums.vat, pricing.Rounded(sums.Net() - doc.withholding + sums.vat)};
    if (!keepOwnTotals)
        doc.totals = purchase.computed;
}

static void TakeSignOf(const TMoney &computed, TMoney &own)
{
    // The product is negative only when the signs differ: computed -50 and own 50 give -50. If
    // either is zero, the own amount stays. The first currency decides for both.
    if (computed.first * own.first < 0)
        own = own * -1;
}

TVerdict CheckPurchase(TPurchase &purchase)
{
    // The limit itself is already refused; amounts have to stay below it.
    constexpr long double Limit = 10'000'000'000;
    TSupplierDoc &doc = purchase.doc;
    if (doc.dueDate < doc.issueDate)
        return TRefusal{"Data de vencimento não pode ser inferior à data de emissão", "DocDataVenc"};
    if (doc.supplier == 0)
        return TRefusal{"Indicar o fornecedor", "FlatButton1"};
    // A purchase without lines will do if it has a total.
    if (doc.lines.rows.empty() && doc.totals.total.first == 0)
        return TRefusal{"Indicar Mercadoria, Associar Documentos ou indicar Total Documento", "FlatButton2"};
    if (doc.totals.total.first >= Limit)
        return TRefusal{"\"Total do documento\" superior ao permitido!", "VALOR_TOTAL1"};
    if (doc.totals.total.second >= Limit)
        return TRefusal{"\"Total do documento 2\" superior ao permitido!", "VALOR_TOTAL2"};
    if (TotalQuantity(doc.lines) >= Limit)
        return TRefusal{"Quantidade total de documento superior ao permitido!", "FlatButton2"};
    // Comes after the refusals, so a refused purchase is left unchanged. Only the signs are
    // aligned; an own total that differs in size is accepted.
    TakeSignOf(purchase.computed.vat, doc.totals.vat);
    TakeSignOf(purchase.computed.total, doc.totals.total);
    return {};
}

/*
 * Builds the sale that a form works on, new or opened from storage, and keeps its dates, terms,
 * client data and credit state in step as they change. Defaults come in layers, the preferences
 * first and the client's card over them, and a layer replaces only the keys that it finds in use.
 * A stored document goes through the same client loading, after which its header is put back. The
 * proposed payment mode and transport start are kept beside the actual ones, to tell a proposal
 * from a choice.
 */
#include "sales/sale.h"

#include "certification/seal.h"
#include "certification/signature.h"
#include "certification/taxrules.h"
#include "frame/company/company.h"
#include "frame/company/modules.h"
#include "frame/login/authorisation.h"
#include "frame/start/session.h"
#include "masterdata/articles/articleprices.h"
#include "masterdata/clients/client.h"
#include "masterdata/company/loadingplaces.h"
#include "masterdata/suppliers/supplier.h"
#include "platform/text/mask.h"
#include "platform/text/moment.h"
#include "printing/settings/printsettings.h"
#include "sales/noteregime.h"
#include "sales/saleaddresses.h"
#include "sales/salelines.h"

// Consulting rules it out, while a new sale or a template being edited allows it. An issued
// document opened for editing must be of an unsigned type, and as loaded have no transport code
// and not have been sent.
bool TSale::LinesEditable() const
{
    if (mode != TSaleMode::Edit || IsTemplate())
        return mode != TSaleMode::Consult;
    return !IsSignedDocType(Type()) && loaded.transportCode.isEmpty() && !loaded.WasSent();
}

// Its "due date" is the day of delivery or consignment.
static bool HasDeliveryDate(TClientType type)
{
    return IsOneOf(type, {ClientType::Order, ClientType::SupplierOrder, ClientType::ConsignmentGuide});
}

static bool PricesIncludeVAT(const TSale &sale)
{
    return sale.IsSupplierOrder() ? Company().purchasePricesIncludeVAT : Company().pricesIncludeVAT;
}

void LoadSaleSeries(TSale &sale, TAsk &ask)
{
    const TSeriesUse use{.type = sale.Type(),
                         .today = sale.WorkDay,
                         .recovery = sale.InRecovery(),
                         .subscription = sale.IsTemplate(),
                         .ofCashVAT = CorrectsCashVAT(sale)};
    const TSeriesChoice choice = LoadActiveSeries(use, ask, sale.loaded.series);
    sale.series.offered = choice.offered;
    sale.series.chosenId = choice.chosenId;
}

// The order matters: type, tables and recovery date come first because later steps ask the sale
// about them, the issue date precedes the defaults because a payment term counts from it, and the
// series is loaded last, from the finished sale.
TSale NewSale(const TNewSale &what, TAsk &ask)
{
    constexpr int Monthly = 1;
    RefreshCompany();
    const QDateTime now = ServerNow();
    TSale sale{.WorkDay = now.date(), .mayChangePrices = AuthoriseOperation(true)};
    TClientDoc &doc = sale.doc;
    doc.company = CurrentCompanyId();
    doc.type = what.type;
    if (what.isTemplate) {
        doc.tables = TDocTables::Subscriptions;
        // A template has no document number yet; the field holds its period instead.
        doc.issue.number = Monthly;
    } else if (!sale.IsSupplierOrder()) {
        sale.recoveryDate = what.recoveryDate;
    }
    doc.issueDate = doc.dueDate = doc.cheque.date = sale.DocDate();
    ProposeTransportStart(sale, now);
    doc.lines.pricing = CompanyPricing();
    // Overrides what the company's pricing says, since supplier orders follow the setting for
    // purchases.
    doc.lines.pricing.includesVAT = PricesIncludeVAT(sale);
    if (doc.type == ClientType::SalesTicket) {
        doc.name = FinalConsumerName;
        doc.taxNumber = FinalConsumerNIF;
    }
    UseLoadingPlace(sale, GetDefaultLoadingPlace());
    LoadDefaults(sale);
    sale.settleAtIssue = sale.OffersSettlement() && PrintSettings().SettlesAtIssue();
    if (sale.ChoosesSeries())
        LoadSaleSeries(sale, ask);
    return sale;
}

void ApplyTerms(TSale &sale, const TSalesPreferences &keys)
{
    // A key that belongs to another company, or to an inactive record where that is checked, comes
    // back null. RDB$DATABASE has exactly one row and the company is joined to it from the left,
    // so there is a row to dereference even without a company.
    const TRow inUse = *ReadRow(
        "SELECT (SELECT PRJ_ID FROM PROJECTOS WHERE PRJ_ID = :PROJECTO AND PRJ_ID_EMPRESA = E.ID_EMPRESA),"
        " (SELECT ID_PRECO FROM PRECARIO WHERE ID_PRECO = :PRECARIO AND ID_EMPRESA = E.ID_EMPRESA),"
        " (SELECT CODIGO_VENDEDOR FROM VENDEDORES"
        "  WHERE CODIGO_VENDEDOR = :VENDEDOR AND ID_EMPRESA = E.ID_EMPRESA AND VND_ATIVO = 'S'),"
        " (SELECT CODIGO_COND_PAG FROM COND_PAG"
        "  WHERE CODIGO_COND_PAG = :CONDICAO AND ID_EMPRESA = E.ID_EMPRESA AND CNDP_ATIVO = 'S'),"
        " (SELECT CODIGO_MODO_PAG FROM MODOPAG"
        "  WHERE CODIGO_MODO_PAG = :PAGAMENTO AND ID_EMPRESA = E.ID_EMPRESA AND MDP_ATIVO = 'S'),"
        " (SELECT CODIGO_MODO_EXP FROM MODOEXP"
        "  WHERE CODIGO_MODO_EXP = :EXPEDICAO AND ID_EMPRESA = E.ID_EMPRESA AND MDE_ATIVO = 'S')"
        " FROM RDB$DATABASE LEFT JOIN EMPRESA E ON E.ID_EMPRESA = :EMPRESA",
        {{"EMPRESA", CurrentCompanyId()},
         {"PROJECTO", keys.project},
         {"PRECARIO", keys.priceList},
         {"VENDEDOR", keys.seller},
         {"CONDICAO", keys.paymentTerm},
         {"PAGAMENTO", keys.paymentMode},
         {"EXPEDICAO", keys.shippingMode}});
    TClientDoc &doc = sale.doc;
    int column = 0;
    // These must stay in the order of the selected columns. A null reads as 0 and leaves the
    // earlier value, which is how a card without a seller keeps the default one.
    for (int *key :
         {&doc.project, &sale.priceList, &doc.salesman, &doc.paymentTerm, &doc.paymentMode, &doc.shippingMode}) {
        if (const int found = inUse.At(column++).toInt())
            *key = found;
    }
    // Without a term the due date is one that was typed.
    if (doc.paymentTerm != 0 || !doc.dueDate.isValid())
        SetPaymentTerm(sale, doc.paymentTerm);
    // Remembered so that Carrega_Cliente can tell a mode that the user chose from one that was
    // merely proposed.
    sale.proposedMode = doc.paymentMode;
}

void LoadDefaults(TSale &sale)
{
    const TInvoicingPreferences preferences = InvoicingPreferences();
    TSalesPreferences keys = preferences.sales;
    // Project, price list, seller and payment mode still come from the sales preferences.
    if (sale.IsSupplierOrder()) {
        keys.reference = preferences.purchases.reference;
        keys.paymentTerm = preferences.purchases.paymentTerm;
        keys.shippingMode = preferences.purchases.shippingMode;
    }
    if (keys.project != 0 && !ModuleInUse(TModule::Projects))
        keys.project = 0;

    TClientDoc &doc = sale.doc;
    sale.referenceKind = keys.reference;
    // The due date that came from a term goes with it.
    if (doc.paymentTerm != 0)
        SetPaymentTerm(sale, 0);
    // ApplyTerms writes only what it finds, so without this reset the terms of the previous client
    // would stay.
    doc.project = sale.priceList = doc.salesman = doc.paymentTerm = doc.paymentMode = doc.shippingMode = 0;
    ApplyTerms(sale, keys);
    if (sale.priceList == 0)
        sale.priceList = PriceListOfNewSales();
}

// Concerns new invoices alone. Credit in use that equals the limit is not over it, nor is an
// excess that rounds to nothing: 1000 against 1000 gives 0 and passes.
static bool IsOverLimit(const TSale &sale, TCreditState state)
{
    const TSaleCredit &credit = sale.client.credit;
    return (state == TCreditState::Granted || state == TCreditState::UnderReview) && sale.IsNew()
           && sale.Type() == ClientType::Invoice && RoundDecimal(credit.inUse - credit.limit, LineDecimals) > 0;
}

// Turns a credit state into the text, colours and control of the form. Suspended, cancelled and
// unknown credit blocks invoices and leaves other types free. Granted credit or credit under
// review is limited, and blocked once a new invoice is over the limit.
static void SetCredit(TSale &sale, TCreditState state, long double limit, long double inUse)
{
    TSaleCredit &credit = sale.client.credit;
    // Must be filled before IsOverLimit is asked, which reads the amounts from here.
    credit = {.showsAmounts = state != TCreditState::Unlimited, .limit = limit, .inUse = inUse};
    const auto withheld = sale.Type() == ClientType::Invoice ? TSaleCredit::Blocked : TSaleCredit::None;
    const bool overLimit = IsOverLimit(sale, state);
    const auto limited = overLimit ? TSaleCredit::Blocked : TSaleCredit::Limited;
    const auto is = [&credit](const QString &text, TSaleCredit::Control control, bool inRed) {
        credit.text = text;
        credit.control = control;
        credit.textInRed = credit.amountsInRed = inRed;
    };
    switch (state) {
    case TCreditState::Granted:
        return is(overLimit ? "Limite de crédito excedido." : "Crédito concedido.", limited, false);
    case TCreditState::Suspended: return is("Crédito suspenso.", withheld, true);
    case TCreditState::Cancelled: return is("Crédito cancelado.", withheld, true);
    case TCreditState::UnderReview: return is("Crédito em avaliação.", limited, true);
    case TCreditState::Unlimited: return is("Sem limite de crédito.", TSaleCredit::None, false);
    }
    // Reached when the stored number matches none of the states. The text is red but the amounts
    // are not.
    is("Crédito em situação desconhecida.", withheld, true);
    credit.amountsInRed = false;
}

// Reads the credit afresh and leaves the rest of the client data alone. If the client is not
// found, the credit shown before stays.
void RefreshCredit(TSale &sale)
{
    if (sale.IsSupplierOrder())
        return;
    if (const auto row = ReadRow("SELECT SITUACAO_CREDITO, LIMITE_CREDITO, CREDITO_ACTUAL FROM CLIENTES"
                                 " WHERE CODIGO_CLIENTE = :CLIENTE",
                                 {{"CLIENTE", sale.doc.client}}))
        SetCredit(sale, TCreditState(row->Int("SITUACAO_CREDITO")), row->Number("LIMITE_CREDITO"),
                  row->Number("CREDITO_ACTUAL"));
}

// A supplier reads as a client without the things that only clients have.
static TClient ReadCard(TSale &sale, int code)
{
    // Code 0, or one that is not found, gives this empty card, and the client data of the sale has
    // been cleared by then.
    TClient card;
    sale.client = {};
    if (code == 0)
        return card;
    if (!sale.IsSupplierOrder()) {
        card = LoadClient(code).value_or(card);
        sale.client.kind =
            ReadValue("SELECT DESCRICAO FROM TIPOS_CLIENTE WHERE CODIGO_TIPO = :TIPO", {{"TIPO", card.type}})
                .toString();
        if (card.code != 0)
            SetCredit(sale, card.creditState, card.creditLimit, card.creditInUse);
    } else if (const auto supplier = LoadSupplier(code)) {
        // Assigns only the part that both kinds share; what TClient adds keeps its defaults.
        static_cast<TParty &>(card) = *supplier;
        sale.client.kind = supplier->type;
    }
    sale.client.number = card.number;
    sale.client.discount = card.discount;
    sale.client.hasHeadOffice = !card.office.street.trimmed().isEmpty();
    return card;
}

// Puts a client, or the supplier of an order, into the sale: defaults first, then the card's
// terms, then name, tax number and addresses. Code 0 clears them.
void Carrega_Cliente(TSale &sale, int code, TAsk &ask)
{
    TClientDoc &doc = sale.doc;
    // However often the client changes, how he pays was said at the till.
    const int chosenMode = doc.paymentMode == sale.proposedMode ? 0 : doc.paymentMode;
    LoadDefaults(sale);
    const TClient card = ReadCard(sale, code);
    ApplyTerms(sale, {.priceList = card.priceList,
                      .seller = card.salesman,
                      .paymentTerm = card.paymentTerms,
                      .paymentMode = card.paymentMode,
                      .shippingMode = card.shippingMode});
    if (chosenMode != 0)
        doc.paymentMode = chosenMode;

    // A tax number is only typed where there is no card.
    const QString typed = doc.client == 0 ? doc.taxNumber : QString();
    doc.client = card.code;
    doc.name = card.name;
    doc.taxNumber = card.code == 0 ? QString() : NormalizeNIF(card.taxNumber, CountryCode(card.country));
    const TAddress delivery = ClientSideAddress(sale) = DeliveryAddress(card);
    // A head office without a country takes that of the delivery address.
    doc.billing = {card.office.street, card.office.locality, card.office.postalCode,
                   card.officeCountry != 0 ? card.officeCountry : delivery.country};

    // True for a number that identifies somebody, so neither empty nor the final consumer's.
    const auto names = [](const QString &number) { return !number.isEmpty() && number != FinalConsumerNIF; };
    QStringList warnings;
    // The card holds something else, yet normalising it ended in the final consumer's number.
    if (doc.taxNumber == FinalConsumerNIF && card.taxNumber.trimmed() != FinalConsumerNIF)
        warnings << "Detetado NIF inválido.\r\rO documento vai ser emitido com o NIF de consumidor final.";
    if (names(typed) && !names(doc.taxNumber))
        warnings << "O NIF " + typed + " não sai no documento: a ficha de \"" + doc.name
                        + "\" não tem um NIF válido.\r\rEscreva-o na ficha e volte a escolher o cliente. Se ele veio de"
                        + " um documento importado, cancele e volte a importar.";
    // OpenSale comes through here too, but then puts the stored header back, so these warnings
    // would not fit it.
    if (sale.IsNew() && !warnings.isEmpty())
        ask.Tell(warnings.join("\r\r"));
    if (IsOverLimit(sale, card.creditState)) {
        ask.Tell("O limite de crédito foi excedido em "
                 + FormatMask(Company().mask1, card.creditInUse - card.creditLimit) + '!');
    }
}

// Returns nothing when the document is not found. The mode asked for is not always the one given:
// a cancelled or frozen document can only be consulted.
std::optional<TSale> OpenSale(int code, TSaleMode mode, TAsk &ask, bool isTemplate)
{
    if (mode == TSaleMode::Edit)
        RefreshCompany();
    const auto stored = LoadClientDoc(code, isTemplate ? TDocTables::Subscriptions : TDocTables::Issued);
    if (!stored)
        return {};
    // One copy is worked on; the other keeps what was stored, for LinesEditable and the series to
    // go by.
    TSale sale{.mode = mode,
               .doc = *stored,
               .loaded = *stored,
               .WorkDay = ServerNow().date(),
               .mayChangePrices = AuthoriseOperation(true)};
    // Templates are never frozen, and supplier orders only when pseudonymised, as their seal is
    // not checked.
    sale.frozen = !isTemplate && (stored->pseudonymised || (!sale.IsSupplierOrder() && !VerifyDocSeal(code, false)));
    if (sale.frozen || stored->state == DocState::Cancelled)
        sale.mode = TSaleMode::Consult;

    // New lines follow the client's card of today; the header stays as it was stored.
    Carrega_Cliente(sale, stored->client, ask);
    // Undoes what Carrega_Cliente did to the document, while the client data and price list it
    // loaded stay. The stored payment mode then counts as the proposal, so choosing another client
    // may replace it.
    sale.doc = *stored;
    sale.proposedMode = stored->paymentMode;
    if (PricesIncludeVAT(sale))
        sale.doc.lines = WithVAT(stored->lines);
    for (TDocLine &line : sale.doc.lines.rows) {
        // Depends on the final mode, so it has to follow the switch to Consult above.
        if (sale.LinesEditable())
            RememberVAT(sale, line);
    }
    if (sale.ChoosesSeries())
        LoadSaleSeries(sale, ask);
    return sale;
}

void SetPaymentTerm(TSale &sale, int term)
{
    sale.doc.paymentTerm = term;
    if (HasDeliveryDate(sale.Type()))
        return;
    // With 30 days, an issue date of 10 March gives 9 April. A term without days falls due on the
    // issue date.
    const QVariant days =
        ReadValue("SELECT DIAS FROM COND_PAG WHERE CODIGO_COND_PAG = :CONDICAO", {{"CONDICAO", term}});
    sale.doc.dueDate = sale.doc.issueDate.addDays(days.toInt());
}

// A date before the issue date is raised to it. Typing one drops the payment term, or the next
// recalculation would overwrite it; where it is a delivery date the two are independent and the
// term stays.
void SetDueDate(TSale &sale, const QDate &date)
{
    sale.doc.dueDate = std::max(date, sale.doc.issueDate);
    if (!HasDeliveryDate(sale.Type()))
        sale.doc.paymentTerm = 0;
}

void SetIssueDate(TSale &sale, const QDate &date)
{
    TClientDoc &doc = sale.doc;
    doc.issueDate = date;
    // Compared before the start is moved. A proposed start takes its proposal along and still
    // counts as proposed next time; one that was typed keeps its time and changes day.
    const bool proposed = doc.transportStart == sale.proposedStart;
    doc.transportStart = MomentOf(date, doc.transportStart.time());
    if (proposed)
        sale.proposedStart = doc.transportStart;
    // Enough for a typed date or a delivery date. With a term the date is counted again below:
    // moving the issue from 10 to 12 May at 30 days moves it from 9 to 11 June.
    doc.dueDate = std::max(doc.dueDate, date);
    if (doc.paymentTerm != 0)
        SetPaymentTerm(sale, doc.paymentTerm);
}

void ProposeTransportStart(TSale &sale, const QDateTime &now)
{
    constexpr int SecondsToLoad = 3600;
    // Transport documents get an hour for loading, which may run into the next day: 23:30 proposes
    // 00:30. Other types start at the present time.
    sale.doc.transportStart = sale.proposedStart =
        MomentOf(sale.DocDate(), now.time()).addSecs(IsTransportDoc(sale.Type()) ? SecondsToLoad : 0);
}

// Only the beginning counts, in upper or lower case: "CHEQUE 30 dias" does, "Por cheque" does not.
bool NamesCheque(const QString &description)
{
    return description.startsWith("cheque", Qt::CaseInsensitive);
}

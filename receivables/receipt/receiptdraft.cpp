/*
 * Builds the draft of a receipt, compensation or RIC rectification and keeps it consistent while
 * it is edited. Both ways of making one start blank, take the client, list the candidate documents
 * and then propose a series; this order is needed because the list depends on client and issue
 * date, and the series on the documents. Changes to the amounts of a receipt or compensation end
 * in UpdateSettledTotals, which renews the balancing entry and the proposed payment. Questions
 * such as whether a compensation is possible are tried out on a copy of the draft.
 */
#include "receivables/receipt/receiptdraft.h"

#include "certification/taxrules.h"
#include "documents/paymentmode.h"
#include "documents/rectification.h"
#include "frame/values/period.h"
#include "frame/values/rounding.h"
#include "masterdata/clients/client.h"
#include "receivables/receipt/receiptshares.h"

#include <QSet>

#include <set>

static int Decimals(const TReceiptDraft &draft)
{
    return draft.header.lines.pricing.decimals1;
}

// Takes the member to add up as a parameter, so settled and open totals follow the same signs and
// rounding. An invoice of 100 and a credit note of 30 give 70.
static long double SignedSum(const TReceiptDraft &draft, long double TSettledDoc::*amount)
{
    long double sum = 0;
    for (const TSettledDoc &doc : draft.docs)
        sum += doc.Sign() * doc.*amount;
    return VarRound(sum, Decimals(draft));
}

bool TReceiptDraft::OffsetsVAT() const
{
    // True when invoices and credit notes cancel out by themselves. A total of 0 that is only
    // reached through the balancing entry, which stands last with code 0, does not count.
    return detailsVAT && Total() == 0 && !docs.empty() && docs.back().code != 0;
}

bool TReceiptDraft::IsAmountEditable(size_t row) const
{
    // The balancing entry is excluded because its amount is calculated from the others. A row
    // beyond the list throws once the earlier tests have passed.
    return !IsStored() && !IsRectification() && !amountsFinal && docs.at(row).code != 0;
}

bool TReceiptDraft::HasAmounts() const
{
    return std::ranges::any_of(docs, [](const TSettledDoc &doc) { return doc.amount != 0; });
}

long double TReceiptDraft::Total() const
{
    return SignedSum(*this, &TSettledDoc::amount);
}

long double TReceiptDraft::OpenTotal() const
{
    return SignedSum(*this, &TSettledDoc::open);
}

bool IsChequeMode(int paymentMode)
{
    // The description alone decides, in any case of letters: a mode renamed so that it no longer
    // contains the word stops being a cheque mode.
    return ReadValue("SELECT DESCRICAO FROM MODOPAG WHERE CODIGO_MODO_PAG = :MODO", {{"MODO", paymentMode}})
        .toString()
        .contains("cheque", Qt::CaseInsensitive);
}

// That of the first document that is paid.
static void ProposePayment(TReceiptDraft &draft)
{
    const auto paid =
        std::ranges::find_if(draft.docs, [](const TSettledDoc &d) { return d.code != 0 && d.amount != 0; });
    // What the user typed is not overwritten, and when nothing is paid the last proposal stays.
    if (draft.paymentTyped || draft.IsRectification() || paid == draft.docs.end())
        return;
    const TClientDoc doc = LoadClientDocHeader(paid->code).value_or(TClientDoc());
    TClientDoc &header = draft.header;
    header.paymentMode = IsPaymentModeInUse(doc.paymentMode) ? doc.paymentMode : 0;
    // The other cheque details are taken over only when the proposed mode is a cheque; otherwise
    // just the number is kept.
    header.cheque = IsChequeMode(header.paymentMode) ? doc.cheque : TCheque{.number = doc.cheque.number};
    if (!header.cheque.date.isValid())
        header.cheque.date = header.issueDate;
}

static void UpdateSettledTotals(TReceiptDraft &draft)
{
    if (!draft.docs.empty() && draft.docs.back().code == 0) {
        // Must be zeroed first, since the total includes this entry. Credit notes of 30 and 20 add
        // up to -50, so it becomes 50 and the draft balances at 0. Without the reset, the next
        // call would find a total of 0 and wipe the 50.
        draft.docs.back().amount = 0;
        draft.docs.back().amount = std::fabs(draft.Total());
    }
    ProposePayment(draft);
}

// Proposes the series of the first document, else that of the user's latest receipt.
static void LoadSeriesList(TReceiptDraft &draft)
{
    TSeriesChoice &choice = draft.series;
    choice.offered = ReceiptSeries({.type = draft.header.type, .today = draft.workDay, .recovery = draft.inRecovery},
                                   draft.DeclaresVAT(), !draft.IsSingleDocumentMode());
    choice.chosenId = draft.docs.empty() ? 0 : draft.docs.front().series;
    // The latest receipt is looked up only when there is a real choice; a single offered series is
    // taken by the next step anyway.
    if (!choice.Chosen() && choice.offered.size() > 1)
        choice.chosenId = LatestReceiptSeries(draft.DeclaresVAT());
    if (!choice.Chosen())
        choice.chosenId = choice.offered.empty() ? 0 : choice.offered.front().id;
    PreferThisYearsCode(choice, draft.header.type, draft.workDay);
}

void TurnIntoCompensation(TReceiptDraft &draft)
{
    // The type has to change before the series are loaded, because the offer depends on it.
    draft.header.type = ClientType::Compensation;
    LoadSeriesList(draft);
}

bool MayBecomeCompensation(const TReceiptDraft &draft)
{
    // At least one credit note is needed. The series are then tried on a copy, so the caller's
    // draft keeps its type and its chosen series.
    if (draft.header.type != ClientType::Receipt
        || std::ranges::all_of(draft.docs, [](const TSettledDoc &doc) { return doc.Sign() > 0; }))
        return false;
    TReceiptDraft compensation = draft;
    TurnIntoCompensation(compensation);
    return compensation.series.Chosen();
}

static TReceiptDraft BlankDraft(TClientType type, const TNewReceipt &wanted)
{
    // The working day comes from the server's clock, not the workstation's. In recovery the issue
    // date is the one asked for, while the working day stays today.
    TReceiptDraft draft{
        .workDay = ServerNow().date(), .inRecovery = wanted.recoveryDate.isValid(), .singleDoc = wanted.doc};
    draft.header.type = type;
    draft.header.state = DocState::Settled;
    draft.header.issueDate = draft.inRecovery ? wanted.recoveryDate : draft.workDay;
    draft.header.lines.pricing = CompanyPricing();
    return draft;
}

// As the card has it today; of a document without a card, as that document has it. Answers whether the client is under
// the cash VAT regime.
static bool TakeClient(TClientDoc &header, const TNewReceipt &wanted)
{
    // When a document is named and found, its client counts; otherwise the wanted client does.
    const TClientDoc doc = LoadClientDocHeader(wanted.doc).value_or(TClientDoc{.client = wanted.client});
    header.client = doc.client;
    const std::optional<TClient> client = LoadClient(header.client);
    if (!client) {
        header.name = doc.name;
        header.taxNumber = doc.taxNumber;
        header.billing = doc.billing;
        header.delivery = doc.delivery;
        return false;
    }
    const auto address = [](const TPartyAddress &place, int country) {
        return TAddress{place.street, place.locality, place.postalCode, country};
    };
    header.name = client->name;
    header.taxNumber = client->taxNumber;
    header.billing = address(client->office, client->officeCountry);
    header.delivery = address(client->delivery, client->deliveryCountry);
    return client->cashVAT;
}

static std::vector<TSettledDoc> CandidateDocs(const TReceiptDraft &draft)
{
    // Without this, a draft with neither document nor client would list the documents stored under
    // client 0.
    if (draft.singleDoc == 0 && draft.header.client == 0)
        return {};
    const QString whose = draft.singleDoc != 0 ? "D.CODIGO_DOCUMENTO = :DOC" : "D.CODIGO_CLIENTE = :CLIENTE";
    std::vector<TSettledDoc> docs = ReadOpenDocs(whose, {{"DOC", draft.singleDoc}, {"CLIENTE", draft.header.client}});
    // A receipt cannot settle what was issued after its own date. In recovery only documents of
    // copy series stay, and in a rectification only those of cash-VAT series that are not yet
    // rectified.
    std::erase_if(docs, [&draft](const TSettledDoc &doc) {
        return doc.issueDate > draft.header.issueDate || (draft.inRecovery && !IsCopySeries(doc.seriesKind))
               || (draft.IsRectification() && (doc.rectified || !IsCashVATSeries(doc.seriesKind)));
    });
    return docs;
}

// What a receipt has to say of a document's VAT. It is of one kind: told together, the VAT that a credit note took off
// when it was issued would come off another document's once more.
enum class TReceiptVAT {
    Due,       // issued under the company's regime, also if the company has left it since
    Deducted,  // by a client under the regime, who does so when he pays
    None       // declared, if only by a rectification
};

// False when the user gave up.
static bool ChooseRegime(TReceiptDraft &draft, bool cashVATClient, const TNewReceipt &wanted)
{
    // Before cash VAT existed there is nothing to separate, so all documents stay together.
    if (draft.header.issueDate < CashVATBegins)
        return true;
    const bool cashVATCompany = UsesCashVAT(draft.header.issueDate);
    const auto kindOf = [=](const TSettledDoc &doc) {
        if (doc.OwesVATWhenPaid() || (cashVATCompany && doc.seriesKind == SeriesKind::SpecialVAT && !doc.rectified))
            return TReceiptVAT::Due;
        return cashVATClient && !doc.rectified ? TReceiptVAT::Deducted : TReceiptVAT::None;
    };
    // The set is sorted in the order of the enum, which the choice below relies on. The list must
    // not be empty here, or there is no first kind to read; NewReceipt sees to that beforehand.
    std::set<TReceiptVAT> kinds;
    for (const TSettledDoc &doc : draft.docs)
        kinds.insert(kindOf(doc));
    TReceiptVAT kind = *kinds.begin();
    // A document chosen beforehand decides its kind without a question.
    if (const auto doc = std::ranges::find(draft.docs, wanted.chosen, &TSettledDoc::code); doc != draft.docs.end()) {
        kind = kindOf(*doc);
    } else if (kinds.size() > 1) {
        // Cash VAT takes the first kind present and normal the second: of Due, Deducted and None
        // these are Due and Deducted, of Deducted and None they are Deducted and None. When no
        // question was supplied, it counts as giving up.
        const std::optional<bool> cashVAT = wanted.choosesCashVAT ? wanted.choosesCashVAT() : std::nullopt;
        if (!cashVAT)
            return false;
        // Where there are three, the last has its turn once the others are settled, or when it is chosen itself.
        kind = *cashVAT ? kind : *std::next(kinds.begin());
    }
    draft.detailsVAT = kind != TReceiptVAT::None;
    std::erase_if(draft.docs, [&](const TSettledDoc &doc) { return kindOf(doc) != kind; });
    return true;
}

// Finds documents of any type with a line that names this one, receipts included, so callers must
// pick out the credit notes themselves.
static QSet<int> DocsReferringTo(int code)
{
    QSet<int> referring;
    ForEachRow("SELECT CODIGO_DOCUMENTO FROM DOC_DUMP_CLI WHERE DOC_ASS = :DOC", {{"DOC", code}},
               [&referring](const TRow &row) { referring << row.Int("CODIGO_DOCUMENTO"); });
    return referring;
}

// The list that it was chosen from may be older than what another workstation has done to it.
static bool IsListed(const TReceiptDraft &draft, int chosen)
{
    return chosen == 0 || std::ranges::find(draft.docs, chosen, &TSettledDoc::code) != draft.docs.end();
}

static QString NotListedText(const TReceiptDraft &draft, int chosen)
{
    // Reading the document again tells one that is no longer open from one that is open but was
    // filtered out for this receipt.
    if (!ReadOpenDoc(chosen))
        return "O documento escolhido já não está por liquidar: foi entretanto liquidado ou anulado.";
    return "O documento escolhido não pode ser liquidado num recibo de " + DateText(draft.header.issueDate)
           + (draft.inRecovery ? ", emitido em recuperação." : ".");
}

// The credit notes that were made from it are taken off, as far as it is still owed.
static void ProposeOnly(TReceiptDraft &draft, int chosen)
{
    const auto found = std::ranges::find(draft.docs, chosen, &TSettledDoc::code);
    // With nothing chosen, or with a credit note chosen, the full proposal for all documents
    // stays.
    if (found == draft.docs.end() || found->Sign() < 0)
        return;
    draft.chosenDoc = chosen;
    const QSet<int> referring = DocsReferringTo(chosen);
    long double owed = found->open;
    for (TSettledDoc &doc : draft.docs) {
        if (doc.code == chosen)
            continue;
        // For a chosen invoice of 100 with credit notes of 30 and 80 made from it, the first takes
        // 30 and leaves 70 owed, the second is cut to 70. The total is then 0 and not negative.
        // Unrelated documents get 0.
        doc.amount = doc.Sign() < 0 && referring.contains(doc.code) ? std::min(doc.open, owed) : 0;
        owed = VarRound(owed - doc.amount, Decimals(draft));
    }
}

std::optional<TReceiptDraft> NewReceipt(const TNewReceipt &wanted, TAsk &ask)
{
    TReceiptDraft draft = BlankDraft(ClientType::Receipt, wanted);
    const bool cashVATClient = TakeClient(draft.header, wanted);
    draft.docs = CandidateDocs(draft);
    if (draft.docs.empty()) {
        ask.Tell("Nenhum documento para liquidar", TAsk::Tone::Information);
        return {};
    }
    if (!IsListed(draft, wanted.chosen)) {
        ask.Tell(NotListedText(draft, wanted.chosen), TAsk::Tone::Information);
        return {};
    }
    if (!ChooseRegime(draft, cashVATClient, wanted))
        return {};
    // Tested only after the regime is chosen, since that may leave nothing but credit notes. The
    // balancing entry has to be the last one, because other methods look for it there.
    if (std::ranges::all_of(draft.docs, [](const TSettledDoc &doc) { return doc.Sign() < 0; })) {
        draft.docs.push_back(TSettledDoc::Balancing());
        TurnIntoCompensation(draft);
    } else {
        LoadSeriesList(draft);
        ProposeOnly(draft, wanted.chosen);
    }
    // Comes last, as the payment is proposed from the first document that still has an amount.
    UpdateSettledTotals(draft);
    return draft;
}

static void ListForRectification(TReceiptDraft &draft, bool youngerToo)
{
    draft.docs = CandidateDocs(draft);
    const QDate dueBefore = RectifiedBefore(draft.header.issueDate);
    // An invoice takes its credit notes along, however young: left under cash VAT, they could never offset it.
    QSet<int> ofDue;
    for (const TSettledDoc &doc : draft.docs) {
        if (doc.issueDate < dueBefore)
            ofDue += DocsReferringTo(doc.code);
    }
    // With a limit of 1 March, an invoice of 10 February is listed, and so is a credit note of 5
    // March made from it; an invoice of 5 March waits.
    const auto waits = [&](const TSettledDoc &doc) {
        return !youngerToo && doc.issueDate >= dueBefore && !(doc.Sign() < 0 && ofDue.contains(doc.code));
    };
    draft.hasYoungerDocs = std::erase_if(draft.docs, waits) > 0;
    for (TSettledDoc &doc : draft.docs)
        doc.amount = CalcRICVat(doc, Decimals(draft));
}

std::optional<TReceiptDraft> NewRICRectification(const TNewReceipt &wanted, TAsk &ask)
{
    TReceiptDraft draft = BlankDraft(ClientType::CashVATRectification, wanted);
    TakeClient(draft.header, wanted);
    ListForRectification(draft, false);
    if (draft.docs.empty())
        ask.Tell("Nenhum documento pendente para retificar", TAsk::Tone::Information);
    // When only younger documents exist, an empty draft is still returned, so that IncludeRest can
    // fill it.
    if (draft.docs.empty() && !draft.hasYoungerDocs)
        return {};
    LoadSeriesList(draft);
    return draft;
}

bool LacksNewNotes(const TReceiptDraft &draft)
{
    // Lists again on a copy and looks only for additions, such as a credit note issued since.
    // Documents that have dropped out, or younger ones that were included on purpose, do not
    // count.
    TReceiptDraft now = draft;
    ListForRectification(now, false);
    return std::ranges::any_of(now.docs, [&draft](const TSettledDoc &doc) {
        return std::ranges::find(draft.docs, doc.code, &TSettledDoc::code) == draft.docs.end();
    });
}

void IncludeRest(TReceiptDraft &draft)
{
    // Reads the list anew with nothing held back, which also clears the mark for younger
    // documents.
    ListForRectification(draft, true);
}

void SetSettledAmount(TReceiptDraft &draft, size_t row, long double amount)
{
    if (!draft.IsAmountEditable(row))
        return;
    TSettledDoc &doc = draft.docs[row];
    // Rounds first, then keeps the amount between 0 and what is open: with 80 open, 100 becomes 80
    // and -5 becomes 0.
    doc.amount = std::max(0.0L, std::min(VarRound(amount, Decimals(draft)), doc.open));
    UpdateSettledTotals(draft);
}

void ExcludeRest(TReceiptDraft &draft, const QList<int> &keptRows)
{
    for (size_t row = 0; row < draft.docs.size(); ++row) {
        // The balancing entry is not editable and so is passed over here; the update below
        // recalculates it.
        if (draft.IsAmountEditable(row) && !keptRows.contains(int(row)))
            draft.docs[row].amount = 0;
    }
    UpdateSettledTotals(draft);
}

void RefreshListedDocs(TReceiptDraft &draft)
{
    std::vector<TSettledDoc> docs;
    for (const TSettledDoc &listed : draft.docs) {
        // The balancing entry has no stored document to read, so it is carried over as it is.
        std::optional<TSettledDoc> doc = listed.code == 0 ? listed : ReadOpenDoc(listed.code);
        // With a rectification or without its own, it belongs to the other regime.
        if (!doc || doc->rectified != listed.rectified)
            continue;
        // A typed amount survives unless less is open now: 50 becomes 30 when only 30 is left. The
        // VAT of a rectification is calculated afresh instead.
        doc->amount = draft.IsRectification() ? CalcRICVat(*doc, Decimals(draft)) : std::min(listed.amount, doc->open);
        docs.push_back(*doc);
    }
    draft.docs = docs;
    // Unlocks the amounts, because the refreshed ones may need changing by hand.
    draft.amountsFinal = false;
    // The amounts no longer balance, and may be changed into those of a receipt.
    if (draft.header.type == ClientType::Compensation && (docs.empty() || docs.back().code != 0)) {
        draft.header.type = ClientType::Receipt;
        LoadSeriesList(draft);
    }
    // Needed after the list is replaced, since a dropped credit note changes what the balancing
    // entry has to make up.
    UpdateSettledTotals(draft);
}

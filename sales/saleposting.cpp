/*
 * Stores a sale in one posting and leads the user there and on to the receipt. IssueSale runs the
 * checks and questions, then goes through PostOnce to Posta, which picks the routine for a
 * template, a new document or an edit. That routine works on a copy of the sale, under locks
 * worked out beforehand, and repeats the checks whose answer may have changed before it writes.
 * The first refusal ends the chain. The document as it was read stays in sale.loaded: an edit is
 * compared with it, and its old effects are undone from it.
 */
#include "sales/saleposting.h"

#include "certification/seal.h"
#include "certification/sending.h"
#include "certification/taxrules.h"
#include "documents/effects.h"
#include "documents/imports.h"
#include "documents/reported.h"
#include "frame/company/numbering.h"
#include "frame/links.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "platform/text/moment.h"
#include "printing/settings/doctypeparams.h"
#include "sales/noteregime.h"
#include "sales/pendingbills.h"
#include "sales/returnedgoods.h"
#include "sales/salechecks.h"
#include "sales/salestock.h"

static bool HasNoTotal(const TClientDoc &doc)
{
    // Rounded first, so that a remainder of 0.004 at two decimals counts as no total.
    return VarRound(doc.totals.total.first, doc.lines.pricing.decimals1) == 0;
}

static void CompleteClient(TClientDoc &doc)
{
    doc.taxCountry = CardCountry(doc);
    // A guide without a client leaves both fields empty. It has to return here, or the next step
    // would name it after the final consumer.
    if (doc.client == 0 && IsOneOf(doc.type, {ClientType::TransportGuide, ClientType::DeliveryGuide})) {
        doc.name = doc.taxNumber = "";
        return;
    }
    if (doc.name.trimmed().isEmpty())
        doc.name = FinalConsumerName;
    if (doc.client == 0)
        doc.taxNumber = NormalizeNIF(doc.taxNumber);
}

// What the tax authority has been told of is final.
static void NoteTransportCode(TClientDoc &doc, const QString &codeBefore = {})
{
    // Trimmed and in capitals, " ab1 " is stored as "AB1". PostNew passes no earlier code, so a
    // new document with a code counts as registered. An edit that already had a code keeps the
    // send state it has.
    doc.transportCode = doc.transportCode.trimmed().toUpper();
    if (doc.transportCode.isEmpty())
        return;
    // Only an open document is closed. One that PostNew has just settled stays settled.
    if (doc.state == DocState::Open && ClosesWhenCommunicated(doc.type))
        doc.state = DocState::Closed;
    // Also after a sending that failed: the code shows that the guide has arrived.
    if (!doc.sendState || codeBefore.isEmpty())
        doc.sendState = SendState::Registered;
}

// Brings the lines into the form in which they are stored. Refuses a shortage that is not allowed.
static TVerdict CompleteLines(TSale &sale)
{
    const bool typeMovesStock = DocTypeParams(sale.Type()).movesStock;
    // Only a forbidden shortage refuses. Other warnings do not hold up the posting, though they
    // are in the text when something else is forbidden.
    if (const TStockWarnings stock = CheckStock(sale, typeMovesStock); stock.forbidden)
        return TRefusal{stock.text.trimmed(), "DBGridDump"};
    MarkMovedLines(sale.doc.lines, typeMovesStock);
    // The lines of a new document start with nothing imported. On an edit the figure is capped: 5
    // imported on a line that is cut to 3 becomes 3.
    for (TDocLine &line : sale.doc.lines.rows) {
        // An order that is changed remembers what has come.
        line.imported = sale.IsNew() ? 0 : std::min(line.imported, line.quantity);
        // A line that already names its source keeps it, with its own reason. The others get the
        // document that the whole sale refers to.
        if (sale.referencedDoc != 0 && line.source.associated == 0) {
            line.source.associated = sale.referencedDoc;
            line.reason = sale.emissionReason;
        }
    }
    return {};
}

static TVerdict CheckUnchanged(const TClientDoc &loaded)
{
    // Read afresh within the posting and compared as a whole, so that a change made elsewhere is
    // not overwritten.
    if (LoadClientDoc(loaded.code, loaded.tables) == loaded)
        return {};
    return TRefusal{
        "O documento foi alterado noutro posto desde que foi aberto.\r\r"
        "Feche-o e volte a abri-lo para o editar."};
}

// A subscription of the 31st is invoiced on 28 February, and on the 31st again in March. The moment of its issue keeps
// the day that was chosen.
static QDate NextProcessingDate(const TClientDoc &subscription)
{
    const QDate &date = subscription.issueDate;
    // In a subscription the issue number holds the months from one invoice to the next. Zero or
    // less counts as one month.
    const QDate next = date.addMonths(std::max(1, int(subscription.issue.number)));
    if (date.day() < date.daysInMonth())
        return next;
    // Only the last day of a month gets here, as it may have been cut short. With the 30th chosen,
    // 28 February gives max(28, 30) = 30 and so 30 March, where addMonths alone would give the
    // 28th.
    const int chosenDay = std::max(date.day(), subscription.issue.moment.date().day());
    return {next.year(), next.month(), std::min(chosenDay, next.daysInMonth())};
}

static TVerdict AdvanceSubscription(const TSale &sale)
{
    // The date must still be the one the sale was made from. Once a period is invoiced the stored
    // date has moved on, so a second sale for the same period is refused.
    const auto stored = LoadClientDocHeader(sale.subscription, TDocTables::Subscriptions);
    if (!stored || stored->state != DocState::Open || stored->issueDate != sale.subscriptionDate)
        return TRefusal{"A avença já foi processada ou alterada noutro posto."};
    TClientDoc next = *stored;
    next.issueDate = NextProcessingDate(*stored);
    // The time to pay stays the same in days: issued 1 March and due 31 March, the next is issued
    // 1 April and due 1 May.
    next.dueDate = next.issueDate.addDays(stored->issueDate.daysTo(stored->dueDate));
    UpdateClientDocHeader(*stored, next);
    return {};
}

// What was checked before the locks were held, and another workstation or the clock can have changed since.
static TVerdict CheckAgain(TSale &sale, const QDateTime &now)
{
    const TClientDoc &doc = sale.doc;
    // A sale begun before midnight and posted after it is refused, because its day is no longer
    // today.
    if (now.date() != sale.WorkDay)
        return TRefusal{DayChangedText, "lstSerie"};
    TVerdict refusal = CheckLastIssueDate(doc.type, sale.series.Chosen(), doc.issueDate);
    if (!refusal)
        refusal = CheckCopiedNumber(sale.series, doc.type, doc.issueDate);
    if (!refusal)
        refusal = CheckNoteRegime(sale);
    return refusal ? refusal : CheckImports(sale.doc.lines);
}

static TVerdict Stamp(TSale &sale, const QDateTime &now)
{
    TClientDoc &doc = sale.doc;
    // Set before StampClientDoc is handed the document. A sale that does not choose its series
    // gets 0.
    doc.series = sale.ChoosesSeries() ? sale.series.chosenId : 0;
    return StampClientDoc(doc, CopiedReference(sale.series, doc.type, doc.issueDate), now);
}

// Goods do not leave before their document exists, however long it took to write.
static void CatchUpTransportStart(TSale &sale, const QDateTime &now)
{
    // Only a start that is still the proposed one and has passed is proposed anew. Proposed for
    // 10:05 and posted at 10:12, it is worked out again from 10:12; another time that was typed
    // stays, as does the start of a sale in recovery.
    if (!sale.InRecovery() && sale.doc.transportStart == sale.proposedStart && sale.proposedStart < now)
        ProposeTransportStart(sale, now);
}

static TVerdict PostNew(TSale &sale, const QDateTime &now)
{
    // Stamp comes last of the steps that can refuse. From there on nothing refuses, and the
    // document is completed and written.
    TVerdict refusal = CheckAgain(sale, now);
    if (!refusal)
        refusal = CompleteLines(sale);
    if (!refusal)
        refusal = EndResumedBill(sale);
    if (!refusal && sale.subscription != 0)
        refusal = AdvanceSubscription(sale);
    if (!refusal)
        refusal = Stamp(sale, now);
    if (refusal)
        return refusal;

    TClientDoc &doc = sale.doc;
    CompleteClient(doc);
    CatchUpTransportStart(sale, now);
    doc.settled = IsSettledAtIssue(doc.type) ? doc.totals.total : TMoney();
    // An invoice of 0.00 leaves nothing to be paid and is settled at once, although its type is
    // not settled at issue.
    const bool settled = IsSettledAtIssue(doc.type) || (IsInvoicingDoc(doc.type) && HasNoTotal(doc));
    doc.state = settled ? DocState::Settled : DocState::Open;
    // Needs the state that was just set, because it closes a guide only when that is open.
    NoteTransportCode(doc);
    InsertClientDoc(doc);
    MakeEffects(doc);
    // SealDoc is given no more than the code, so it has to follow the insert.
    if (!sale.IsSupplierOrder())
        SealDoc(doc.code);
    return {};
}

// Whatever the caller did to the value, an edit changes no more than the law allows.
static void KeepWhatIsFinal(TSale &sale)
{
    TClientDoc &doc = sale.doc;
    const TClientDoc &stored = sale.loaded;
    // These three come back from the stored document in every edit. When the lines are final too,
    // so do the client, lines and totals; fields that are not listed here, such as the payment
    // mode, keep what was typed.
    doc.issue = stored.issue;
    doc.issueDate = stored.issueDate;
    doc.series = stored.series;
    if (sale.LinesEditable())
        return;
    doc.client = stored.client;
    doc.name = stored.name;
    doc.taxNumber = stored.taxNumber;
    doc.lines = stored.lines;
    doc.totals = stored.totals;
    doc.exemptDiscounts = stored.exemptDiscounts;
}

static TVerdict PostEdit(TSale &sale, const QDateTime &now)
{
    if (const TVerdict refusal = CheckUnchanged(sale.loaded))
        return refusal;
    TClientDoc &doc = sale.doc;
    // Asked once, before the document changes, so that the checks and the writes below go by the
    // same answer.
    const bool withLines = sale.LinesEditable();
    KeepWhatIsFinal(sale);
    if (withLines) {
        CompleteClient(doc);
        if (const TVerdict refusal = CompleteLines(sale))
            return refusal;
    }
    NoteTransportCode(doc, sale.loaded.transportCode);
    doc.edited = {CurrentUserCode(), now};

    const auto write = [&] {
        UpdateClientDocHeader(sale.loaded, doc);
        if (!withLines)
            return;
        // The order matters: the loaded document's effects are undone before those of the new
        // lines are made. Otherwise a line changed from 5 to 3 would weigh with both quantities.
        UndoForCorrection(sale.loaded);
        ReplaceClientDocLines(doc);
        MakeEffects(doc, sale.loaded.lines);
    };
    // The writes run inside ChangeSealedDoc, and its false becomes the refusal. Orders to
    // suppliers, which PostNew does not seal, go by the looser rule.
    if (!ChangeSealedDoc(doc.code, sale.IsSupplierOrder() ? SealRule::AllowLegacy : SealRule::Strict, write))
        return TRefusal{"Documento não pode ser alterado porque o seu conteúdo está diferente do original."};
    if (sale.IsSupplierOrder() && Links().restateOrder)
        Links().restateOrder(doc.code);
    return {};
}

static TVerdict PostTemplate(TSale &sale, const QDateTime &now)
{
    TClientDoc &doc = sale.doc;
    CompleteClient(doc);
    const TSeries series = sale.series.Chosen() ? *sale.series.Chosen() : TSeries();
    doc.series = series.id;
    doc.seriesKind = series.kind;
    // A template is stored without the stamp, effects and seal that PostNew gives a document.
    if (sale.IsNew()) {
        NoteIssuer(doc, now);
        doc.subscriptionCreated = doc.issue.moment;
        InsertClientDoc(doc);
        return {};
    }
    if (const TVerdict refusal = CheckUnchanged(sale.loaded))
        return refusal;
    // NextProcessingDate reads the chosen day from this moment, so it changes only with the date.
    // A subscription of the 31st that stands at 28 February and is edited otherwise still returns
    // to the 31st.
    if (doc.issueDate != sale.loaded.issueDate)
        doc.issue.moment = MomentOf(doc.issueDate, now.time());
    doc.edited = {CurrentUserCode(), now};
    UpdateClientDocHeader(sale.loaded, doc);
    ReplaceClientDocLines(doc);
    return {};
}

// What another document names too, nobody can delete. Where it is gone all the same, older data lack it, whose invoices
// still get their notes and whose subscriptions still run.
static void AddNamed(TPostingLocks &locks, const TSale &sale)
{
    if (sale.subscription != 0)
        return;
    const TClientDoc &doc = sale.doc;
    const TClientDoc &stored = sale.loaded;
    if (sale.LinesEditable()) {
        // One line with a source is enough, even where the sale as a whole refers to no document.
        const bool takesOver = sale.referencedDoc != 0 || std::ranges::any_of(doc.lines.rows, [](const TDocLine &line) {
                                   return line.source != TLineSource();
                               });
        // The source may have had no card, and the client may be new. Orders to suppliers name those in his column.
        const bool isKept = takesOver
                            && (sale.IsSupplierOrder()
                                || RowExists("SELECT 1 FROM DOC_CAB_CLI"
                                             " WHERE CODIGO_CLIENTE = :CLIENTE AND CODIGO_TIPO + 0 <> :PEDIDO",
                                             {{"CLIENTE", doc.client}, {"PEDIDO", ClientType::SupplierOrder}}));
        if (!isKept) {
            const auto party = sale.IsSupplierOrder() ? TNamedRecord::Supplier : TNamedRecord::Client;
            AddNamed(locks, {party, doc.client, doc.name, "btnEntidade"}, stored.client);
        }
        AddNamed(locks, doc.lines, stored.lines);
    }
    // These are added for final lines too, because KeepWhatIsFinal lets such an edit change them.
    AddNamed(locks, {TNamedRecord::PaymentMode, doc.paymentMode, {}, "MODO_PAG"}, stored.paymentMode);
    AddNamed(locks, {TNamedRecord::PaymentTerm, doc.paymentTerm, {}, "COND_PAG"}, stored.paymentTerm);
    AddNamed(locks, {TNamedRecord::ShippingMode, doc.shippingMode, {}, "MODO_EXP"}, stored.shippingMode);
    AddNamed(locks, {TNamedRecord::Salesman, doc.salesman, {}, "FVendedor"}, stored.salesman);
    AddNamed(locks, {TNamedRecord::Project, doc.project, {}, "CodProj"}, stored.project);
}

static TPostingLocks LocksOf(const TSale &sale)
{
    if (sale.IsTemplate())
        return {.subscriptions = {sale.doc.code}};
    if (!sale.LinesEditable())
        return {.clientDocs = {sale.doc.code}};
    TPostingLocks locks{
        .pendingBills = {sale.resumedBill}, .subscriptions = {sale.subscription}, .clientDocs = {sale.referencedDoc}};
    // Only a new document needs a number; an edit gets its stored one back.
    if (sale.IsNew())
        locks.numbering = {sale.Type()};
    // Both versions count: an edit undoes the effects of the loaded lines and makes those of the
    // new ones, and an article may be in only one of them.
    AddLocks(locks, sale.doc);
    AddLocks(locks, sale.loaded);
    return locks;
}

TVerdict Posta(TSale &sale)
{
    // A successful posting leaves the sale in this mode, so a second call stores nothing again.
    if (sale.mode == TSaleMode::Consult)
        return {};
    // The template comes first, because a new template is new as well and would otherwise be
    // posted as a document.
    const auto post = sale.IsTemplate() ? PostTemplate : sale.IsNew() ? PostNew : PostEdit;
    TPostingLocks locks = LocksOf(sale);
    AddNamed(locks, sale);
    if (sale.IsNew() && !sale.IsTemplate())
        LeaveToEffects(locks, sale.doc);
    return NotingUnconfirmed(sale.unconfirmed, [&](std::optional<TClientDoc> &written) {
        return RunPosting(locks, sale, [&](TSale &copy, const QDateTime &now) {
            const TVerdict refusal = post(copy, now);
            // Noted before the outcome is known. If the answer to the commit is lost,
            // WasStoredAfterAll can still find out what became of this document.
            if (sale.IsNew())
                written = copy.doc;
            copy.mode = TSaleMode::Consult;
            copy.loaded = copy.doc;
            // Final lines are taken back as they are stored, but are still to be shown as they were.
            if (sale.doc.lines.pricing.includesVAT && !copy.doc.lines.pricing.includesVAT)
                copy.doc.lines = WithVAT(copy.doc.lines);
            return refusal;
        });
    });
}

// A server may commit and be lost before it can say so. Issued again, that sale would be charged twice.
static bool WasStoredAfterAll(TSale &sale, TAsk &ask)
{
    // Looks only at an earlier try whose outcome stayed open. If that one was stored, the sale is
    // replaced by the stored document, and IssueSale goes on to the receipt without posting again.
    if (!sale.unconfirmed || !WasCommitted(*sale.unconfirmed))
        return false;
    sale = OpenSale(sale.unconfirmed->code, TSaleMode::Consult, ask, sale.IsTemplate()).value();
    ask.Tell(CommittedBefore + (sale.IsTemplate() ? QString() : ", com o nº " + FormatDocNumber(sale.doc.issue.number))
                 + '.',
             TAsk::Tone::Information);
    return true;
}

// Once stored, the code is final, and a wrong one keeps a cancellation from the tax authority.
static TVerdict ConfirmTypedCode(const TSale &sale, TAsk &ask)
{
    // Brought into the same form as in NoteTransportCode, so that the user confirms exactly what
    // is stored.
    const QString code = sale.doc.transportCode.trimmed().toUpper();
    // Asks only when an edit gives a code to a document that had none.
    if (sale.IsNew() || code.isEmpty() || !sale.loaded.transportCode.isEmpty())
        return {};
    if (std::ranges::any_of(code, [](QChar c) { return c.isSpace(); }))
        return TRefusal{"O código da AT não tem espaços. Escreva-o tal como consta do portal da AT.", "CodIdent"};
    const bool digits = std::ranges::all_of(code, [](QChar c) { return c.isDigit(); });
    if (ask.Confirm("Código de identificação da AT: " + code + (digits ? "" : "\r(Atenção: não tem só algarismos.)")
                        + "\r\rDepois de guardado já não pode ser corrigido, e o documento conta como comunicado."
                        + "\r\rO código está certo?",
                    TAsk::Preset::No))
        return {};
    // The user has just said no himself, so the refusal carries no text and only names the field
    // to return to.
    return TRefusal{{}, "CodIdent"};
}

static void Settle(const TSale &sale, TAsk &ask)
{
    // The invoice is already stored, so a missing receipt is told and not returned as a refusal.
    // Where no receipt can be issued at all, the empty refusal leads to the same message.
    const TVerdict refusal = Links().issueReceipt ? Links().issueReceipt(sale.doc.code, ask) : TRefusal{};
    if (!refusal)
        return;
    ask.Tell("A fatura nº " + FormatDocNumber(sale.doc.issue.number)
             + " foi emitida, mas não ficou liquidada.\r\rEmita o recibo na conta corrente do cliente."
             + (refusal->text.isEmpty() ? QString() : "\r\r" + refusal->text));
}

// What a return note has brought in is left out for this try alone: the lines may change before the next.
static TVerdict PostOnce(TSale &sale, TIssueAsk &ask)
{
    // Runs on every way out, an exception included. After a success the sale is no longer new and
    // keeps the posted document; otherwise it gets back the lines that LeaveOutReturnedGoods took
    // out.
    const auto asTyped = qScopeGuard([&sale, doc = sale.doc] {
        if (sale.IsNew())
            sale.doc = doc;
    });
    TVerdict refusal = LeaveOutReturnedGoods(sale, ask);
    if (!refusal)
        refusal = ask.RefuseMoreGoods();
    return refusal ? refusal : Posta(sale);
}

TVerdict IssueSale(TSale &sale, TIssueAsk &ask)
{
    // Read now, because the sale is a consulted one after posting, and may have been replaced by
    // the stored document.
    const bool settles = sale.settleAtIssue && sale.OffersSettlement();
    try {
        if (!WasStoredAfterAll(sale, ask)) {
            TVerdict refusal = Pre_Posta(sale, ask);
            if (!refusal)
                refusal = Confirma(sale, ask);
            if (!refusal)
                refusal = ConfirmTypedCode(sale, ask);
            if (!refusal)
                refusal = PostOnce(sale, ask);
            if (refusal)
                return refusal;
        }
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::DuplicateKey) {
            return TRefusal{
                "Erro ao gerar Nº documento.\r\r"
                "Cancelar documento e contactar os serviços da Orvik para tentar resolver o problema."};
        }
        return TRefusal{"Erro ao guardar o documento. Tentar novamente ou cancelar.\r\r" + error.Text()};
    }
    // Outside the try, since the texts above speak of a document that was not stored. An invoice
    // without a total needs no receipt: PostNew has settled it.
    if (settles && !HasNoTotal(sale.doc))
        Settle(sale, ask);
    return {};
}

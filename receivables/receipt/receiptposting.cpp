/*
 * Checks a draft and issues it as a receipt, compensation or rectification. SaveReceipt runs the
 * checks and the questions to the user, then PostReceipt names the records to lock and has Post do
 * the work. Post repeats the checks that another workstation may have upset in the meantime, and
 * only then stores the receipt, moves the settled amounts and seals it. An empty verdict means go
 * on, and a refusal without text that the user already knows why it stopped. When the connection
 * breaks during a commit, the draft keeps the header in doubt, so that a further attempt can find
 * out whether it was stored.
 */
#include "receivables/receipt/receiptposting.h"

#include "certification/seal.h"
#include "certification/series.h"
#include "documents/posting.h"
#include "documents/rectification.h"
#include "documents/reported.h"
#include "frame/company/company.h"
#include "frame/company/documentchecks.h"
#include "frame/company/numbering.h"
#include "frame/values/rounding.h"
#include "platform/text/mask.h"
#include "receivables/receipt/receiptshares.h"

static const char *const ListControl = "DBGridDump";

static QString Money(long double amount)
{
    return FormatMask(Company().mask1, amount);
}

// The count shown to the user, the checks, the locks and the moved amounts all use this one test,
// so that they speak of the same documents. A rectification takes its documents whatever their
// amounts; otherwise a document left at 0 stays out.
static bool TakesPart(const TSettledDoc &doc, const TReceiptDraft &draft)
{
    return doc.code != 0 && (doc.amount != 0 || draft.IsRectification());
}

// A rectification has to pass the first two tests but not those on the sign of its total. Zero is
// let through here for the other types, because ConfirmSettlement deals with it.
static TVerdict CheckTotal(const TReceiptDraft &draft)
{
    if (!draft.HasAmounts())
        return TRefusal{"Nenhum documento para liquidar", ListControl};
    if (!IsBelowAmountLimit(draft.Total()))
        return TRefusal{"Valor total superior ao permitido!", ListControl};
    if (draft.IsRectification())
        return {};
    if (draft.Total() < 0)
        return TRefusal{
            "Valor total tem que ser maior ou igual a zero\r\r"
            "As notas de crédito abatem-se primeiro às faturas por liquidar: indicar nas notas, no máximo, o "
            "que se liquida das faturas. O crédito que sobrar pode depois ser devolvido.",
            ListControl};
    // This can happen when the draft became a compensation, the user was sent back to confirm the
    // series, and changed the amounts before saving again.
    if (draft.Total() > 0 && draft.header.type == ClientType::Compensation)
        return TRefusal{
            "Não é permitido alterar o tipo de documento depois de escolher emitir um documento de Compensação.",
            ListControl};
    return {};
}

// What the client's credit entries have more than his debit entries.
static long double CreditInAccount(int client)
{
    // Cancelled entries do not count. Credits of 150.00 and debits of 100.00 give 50.00; a
    // negative result means that the client has no credit left. Without entries the sum is null,
    // which reads as 0.
    const QVariant credit = ReadValue(
        "SELECT SUM(IIF(CODIGO_TIPO = :CREDITO, VALOR_TOTAL1, -VALOR_TOTAL1)) FROM DOC_CAB_CLI"
        " WHERE CODIGO_CLIENTE = :CLIENTE AND CODIGO_ESTADO <> :ANULADO AND CODIGO_TIPO + 0 IN "
            + SQLList({ClientType::CreditEntry, ClientType::DebitEntry}),
        {{"CREDITO", ClientType::CreditEntry}, {"CLIENTE", client}, {"ANULADO", DocState::Cancelled}});
    return VarRound(credit.toDouble(), Company().mask1);
}

// Opened for a single document, the draft goes through without either question. Otherwise the user
// confirms the list, and a second time if the total of zero calls for a compensation. The warnings
// in the summary inform but do not block.
static TVerdict ConfirmSettlement(TReceiptDraft &draft, TAsk &ask)
{
    const bool listed = draft.singleDoc == 0;
    const auto count = std::ranges::count_if(draft.docs, [&](const TSettledDoc &doc) { return TakesPart(doc, draft); });
    QString summary = QString("Documentos: %1\rTotal: ").arg(count) + Money(draft.Total());
    const QDate dueBefore = RectifiedBefore(draft.header.issueDate);
    if (draft.DeclaresVAT() && std::ranges::any_of(draft.docs, [&](const TSettledDoc &doc) {
            return TakesPart(doc, draft) && doc.OwesVATWhenPaid() && doc.issueDate < dueBefore;
        }))
        summary +=
            "\r\rAtenção: há documentos com 12 meses ou mais, cujo IVA já era devido sem recibo. Emita primeiro a "
            "sua retificação de RIC.";
    if (const long double credit = listed ? CreditInAccount(draft.header.client) : 0; credit > 0)
        summary += "\r\rA conta tem " + Money(credit)
                   + " em lançamentos a crédito, que os recibos não abatem. Se este total inclui um adiantamento, lance"
                   + " depois o mesmo valor em \"Débito\", ou conta duas vezes.";
    if (listed && !ask.Confirm("Liquidar os documentos da lista, pelos valores indicados?\r\r" + summary))
        return TRefusal{};
    // A total other than zero needs no change of type, and a draft that already is a compensation
    // must not be turned into one again.
    if (draft.Total() != 0 || draft.header.type == ClientType::Compensation)
        return {};
    if (listed
        && !ask.Confirm("Os recibos têm que ter um valor total maior que zero.\r\r"
                        "Emitir um documento de Compensação, neste caso?"))
        return TRefusal{};
    TurnIntoCompensation(draft);
    // With more than one series on offer the user has to see which one was picked, so the save
    // stops here. The draft stays a compensation, and the next save returns above, before this
    // question. With a single series there is nothing to choose and the save goes on.
    draft.amountsFinal = draft.series.offered.size() > 1;
    if (draft.amountsFinal)
        return TRefusal{"Série alterada. Confirmar e selecionar novamente a opção pretendida.", "lstSerie"};
    return {};
}

// The reasons are tried from the most specific: a suspended series, then the lack of one
// registered with the tax authority, then of one of the right kind. For a single document the text
// speaks of the invoice that was just issued.
static QString NoSeriesText(const TReceiptDraft &draft)
{
    if (const QString suspended = SuspendedSeriesText(); !suspended.isEmpty())
        return suspended;
    const bool single = draft.IsSingleDocumentMode();
    if (DocTypeNeedsATCUD(draft.header.type, draft.workDay)) {
        return QString(single ? "Impossível registar liquidação da fatura emitida.\r\r" : "")
               + "Nenhuma série ativa e com registo AT" + (single ? " para emitir recibo." : ".") + "\r\rAceda a "
               + SeriesMenu + " para criar e registar série na AT para poder emitir.";
    }
    if (single) {
        return "Tipo de série não suportado, na liquidação.\r\r"
               "Liquidar o documento manualmente, através da emissão de um “Recibo / Compensação”.";
    }
    return QString("Nenhuma série ativa, do tipo \"") + (draft.DeclaresVAT() ? "Regime de IVA de caixa" : "Normal")
           + "\".\r\rImpossível registar liquidação.";
}

// Which one is wanted: the company may well have a registered series, of another kind.
static QString WantedSeriesText(const TReceiptDraft &draft)
{
    // The tax authority takes the two for one type of document, which a series has only once.
    if (draft.header.type == ClientType::Compensation)
        return "\r\rAs compensações precisam de uma série própria, diferente da dos recibos.";
    if (draft.IsRectification())
        return {};
    if (draft.DeclaresVAT())
        return "\r\rEste recibo precisa de uma série de IVA de caixa, registada para \"Recibo\".";
    const bool rectified = std::ranges::any_of(draft.docs, &TSettledDoc::rectified);
    return QString("\r\r") + (rectified ? "Depois da retificação de RIC, o" : "Este")
           + " recibo precisa de uma série normal, registada para \"Recibo\".";
}

// The advice on which series to create is left out when one is suspended, since the text then
// already gives that as the reason.
TVerdict CheckHasSeries(const TReceiptDraft &draft)
{
    if (draft.series.Chosen())
        return {};
    return TRefusal{NoSeriesText(draft) + (HasSuspendedSeries() ? QString() : WantedSeriesText(draft)), "lstSerie"};
}

// What another workstation can change until the type is locked.
static TVerdict CheckPlaceInSeries(TReceiptDraft &draft)
{
    // SaveReceipt asks this early to spare the user a vain attempt, and Post asks it again when
    // the records are locked. The series comes first because the check of the last issue date
    // needs a chosen one.
    const TClientDoc &header = draft.header;
    TVerdict refusal = CheckHasSeries(draft);
    if (!refusal)
        refusal = CheckLastIssueDate(header.type, draft.series.Chosen(), header.issueDate);
    return refusal ? refusal : CheckCopiedNumber(draft.series, header.type, header.issueDate);
}

// Compares the document as it was listed with what is stored now. The result is the end of a
// sentence that the caller begins with the document's name; empty means no problem.
static QString DocProblem(const TSettledDoc &listed, bool rectification)
{
    const std::optional<TSettledDoc> stored = ReadOpenDoc(listed.code);
    if (!stored)
        return "foi entretanto liquidado ou anulado noutro posto.";
    // Any difference refuses, even if the amount would still fit. Listed with 100.00 open and now
    // with 60.00, a document is refused although only 50.00 is being settled, because the user
    // decided on figures that no longer hold.
    if (stored->open != listed.open)
        return "foi entretanto alterado noutro posto: tem agora " + Money(stored->open) + " por liquidar.";
    if (stored->rectified != listed.rectified)
        return "mudou entretanto de regime de IVA noutro posto, por uma retificação de RIC.";
    // A rectification moves no settled amounts, so the range of the amount and the seal are not
    // looked at for it.
    if (rectification)
        return {};
    if (listed.amount < 0 || listed.amount > listed.open)
        return "só tem " + Money(listed.open) + " por liquidar.";
    if (!VerifyDocSeal(listed.code, true))
        return "não pode ser liquidado porque o seu conteúdo está diferente do original.";
    return {};
}

// Stops at the first document with a problem and gives its row, which is its index in the draft's
// list. The text says that nothing was saved, so this has to run before the first write.
static TVerdict CheckListedDocs(const TReceiptDraft &draft)
{
    for (size_t row = 0; row < draft.docs.size(); ++row) {
        const TSettledDoc &doc = draft.docs[row];
        const QString problem = TakesPart(doc, draft) ? DocProblem(doc, draft.IsRectification()) : QString();
        if (!problem.isEmpty())
            return TRefusal{"O documento " + doc.Name() + ' ' + problem + "\r\rNada foi guardado.", ListControl,
                            int(row)};
    }
    return {};
}

static const char *const CreditNoteAdvice =
    "\r\rPara abater a nota de crédito, uma de quatro:"
    "\r• liquidar mais da fatura, ou menos da nota;"
    "\r• juntar outra fatura com a mesma taxa;"
    "\r• receber a fatura sem a nota (A liquidar = 0) e devolver depois o valor da nota;"
    "\r• se os recibos anteriores da fatura são todos deste mês, anulá-los e emitir um só, com a nota.";

// A credit note may not take back more VAT at a rate than the same receipt makes due.
static TVerdict CheckVATByRate(const std::vector<TReceiptLine> &lines)
{
    // The sum of a rate is known only after the first pass, hence the second. With 23.00 of VAT at
    // 23% on an invoice and 6.00 at 6% on a credit note, the 6% comes to -6.00 and is refused,
    // although the whole is positive.
    std::map<long double, long double> vatByRate;
    for (const TReceiptLine &line : lines) {
        if (line.vatKind)
            vatByRate[line.vatKind->rate] += line.doc.Sign() * line.vat;
    }
    for (const TReceiptLine &line : lines) {
        // Rounded first, so that a tiny negative remainder of the arithmetic does not count as
        // less than zero.
        if (line.vatKind && VarRound(vatByRate[line.vatKind->rate], LineDecimals) < 0)
            return TRefusal{"Os valores de IVA, por taxa (" + FormatMask("0.##", line.vatKind->rate)
                                + "%), têm de ser superiores ou iguais a zero" + CreditNoteAdvice,
                            ListControl};
    }
    return {};
}

// Of documents that were taxed at issue the receipt tells a client under the regime what he deducts. No file has an
// amount below zero for it.
static TVerdict CheckDeductedVAT(const std::vector<TReceiptLine> &lines)
{
    // Here the rates are added together, unlike in CheckVATByRate: 23.00 at 23% less 6.00 at 6%
    // leaves 17.00 and passes.
    long double vat = 0;
    for (const TReceiptLine &line : lines)
        vat += line.doc.Sign() * line.vat;
    if (VarRound(vat, LineDecimals) >= 0)
        return {};
    return TRefusal{
        QString("O cliente está no regime de IVA de caixa, e aqui as notas de crédito devolvem mais IVA do que o das "
                "faturas.")
            + CreditNoteAdvice,
        ListControl};
}

static TVerdict CheckCashVAT(const TReceiptDraft &draft, const std::vector<TReceiptLine> &lines)
{
    // Of other documents the VAT was declared when they were issued, whatever the client deducts.
    const bool owed = std::ranges::any_of(
        draft.docs, [&](const TSettledDoc &doc) { return TakesPart(doc, draft) && doc.OwesVATWhenPaid(); });
    // With nothing paid, the lines have to cancel each other out exactly. This applies whether the
    // draft is still a receipt or has become a compensation, so it stands before the test of
    // DeclaresVAT.
    if (owed && draft.OffsetsVAT() && !CancelEachOtherOut(lines))
        return TRefusal{QString("No regime de IVA de caixa, uma nota de crédito só compensa o que as faturas ainda têm "
                                "por liquidar à mesma taxa de IVA e com a mesma retenção. Aqui não coincidem.")
                            + CreditNoteAdvice,
                        ListControl};
    if (!draft.DeclaresVAT() || draft.OffsetsVAT())
        return {};
    return owed ? CheckVATByRate(lines) : CheckDeductedVAT(lines);
}

// Works on a copy of the draft's header, so that a refusal later in Post leaves the draft as it
// was.
static TReceipt ReceiptOf(const TReceiptDraft &draft)
{
    TReceipt receipt{draft.header, ReceiptLines(draft)};
    TClientDoc &header = receipt.header;
    TMoney vat, withholding;
    for (const TReceiptLine &line : receipt.lines) {
        // A compensation states no VAT of its own, but what was withheld is still added up with
        // its signs.
        vat.first += header.type == ClientType::Compensation ? 0 : line.doc.Sign() * line.vat;
        withholding.first += line.doc.Sign() * line.withholding;
    }
    // A rectification's total is what its documents have open, since it covers them without
    // settling them. The others state what is being settled.
    header.totals = {.vat = header.lines.pricing.Rounded(vat),
                     .withholding = header.lines.pricing.Rounded(withholding),
                     .total = {draft.IsRectification() ? draft.OpenTotal() : draft.Total()}};
    header.settled = header.totals.total;
    header.series = draft.series.chosenId;
    header.taxCountry = CardCountry(header);
    // Drops a bank and a date that may be left from another payment mode, and keeps the number.
    if (!IsChequeMode(header.paymentMode))
        header.cheque = {.number = header.cheque.number};
    return receipt;
}

// The order matters: the checks against stored data come first, then the receipt is built and
// stamped, and the writes are last. A refusal is therefore returned before anything has been
// written.
static TVerdict Post(TReceiptDraft &draft, const QDateTime &now)
{
    if (now.date() != draft.workDay)
        return TRefusal{
            "Data de sistema mudou desde que começou a trabalhar no documento, não pode ser gravado, Cancelar e voltar a fazer."};
    TVerdict refusal = CheckListedDocs(draft);
    if (!refusal && draft.IsRectification() && LacksNewNotes(draft))
        refusal = TRefusal{
            "Foi entretanto emitida noutro posto uma nota que esta retificação tem de incluir.\r\rCancelar e voltar a fazer.",
            ListControl};
    if (!refusal)
        refusal = CheckPlaceInSeries(draft);
    if (refusal)
        return refusal;

    TReceipt receipt = ReceiptOf(draft);
    TClientDoc &header = receipt.header;
    // Checked on the very lines that are about to be stored. SaveReceipt did so earlier only for
    // drafts that offset VAT.
    refusal = CheckCashVAT(draft, receipt.lines);
    if (!refusal)
        refusal = StampClientDoc(header, CopiedReference(draft.series, header.type, header.issueDate), now);
    if (refusal)
        return refusal;

    // The receipt goes in before its seal, which is made for the document's code. The amounts are
    // moved by the same test that chose which documents to check and lock.
    InsertReceipt(receipt);
    for (const TSettledDoc &doc : draft.docs) {
        if (!draft.IsRectification() && TakesPart(doc, draft))
            MoveSettled(doc.code, doc.amount);
    }
    SealDoc(header.code);
    // Left to the end, because a code in the header is what makes the draft count as stored.
    draft.header = header;
    return {};
}

TVerdict PostReceipt(TReceiptDraft &draft)
{
    // The documents name the client, so that only older data lack it: what he owes is still settled.
    TPostingLocks locks{.numbering = {draft.header.type}, .clients = {draft.header.client}};
    // A mode of 0 means that none was chosen, and there is no record to lock.
    if (draft.header.paymentMode != 0)
        locks.named.push_back({TNamedRecord::PaymentMode, draft.header.paymentMode, {}, "lstModPag"});
    for (const TSettledDoc &doc : draft.docs) {
        if (TakesPart(doc, draft))
            locks.clientDocs.insert(doc.code);
    }
    // Post works on the copy that it is given, so its header is handed out through written. That
    // header is what the draft can keep as unconfirmed if the commit is left in doubt.
    return NotingUnconfirmed(draft.unconfirmed, [&](std::optional<TClientDoc> &written) {
        return RunPosting(locks, draft, [&written](TReceiptDraft &copy, const QDateTime &now) {
            const TVerdict refusal = Post(copy, now);
            written = copy.header;
            return refusal;
        });
    });
}

// A server may commit and be lost before it can say so. Issued again, the receipt would settle as much once more.
static bool WasStoredAfterAll(TReceiptDraft &draft)
{
    if (!draft.unconfirmed || !WasCommitted(*draft.unconfirmed))
        return false;
    // Taking over the noted header gives the draft its code and number, as if the posting had
    // ended normally.
    draft.header = *draft.unconfirmed;
    return true;
}

static TRefusal NotSaved(const EDatabaseError &error)
{
    return {"Erro ao guardar o registo. Impossível continuar.\r\r" + error.Text()};
}

TVerdict SaveReceipt(TReceiptDraft &draft, TAsk &ask)
{
    try {
        // Has to come before the checks: if the earlier attempt was committed, its documents are
        // already settled, and the user should hear the number of that receipt instead of a
        // refusal.
        if (WasStoredAfterAll(draft)) {
            ask.Tell(CommittedBefore + ", com o nº " + FormatDocNumber(draft.header.issue.number) + '.',
                     TAsk::Tone::Information);
            return {};
        }
        // Each step runs only while there is no refusal yet, so the user is told one reason at a
        // time and is not asked anything once a check has failed.
        TVerdict refusal = CheckIssuer();
        if (!refusal)
            refusal = ConfirmToday(draft.header.type, ServerNow().date(), ask);
        if (!refusal)
            refusal = CheckTotal(draft);
        // Before the user is sent for a series of compensations in vain.
        if (!refusal && draft.OffsetsVAT())
            refusal = CheckCashVAT(draft, ReceiptLines(draft));
        if (!refusal && !draft.IsRectification())
            refusal = ConfirmSettlement(draft, ask);
        // Follows the confirmation, which may have changed the type and the series. Checked before
        // it, a new compensation would be posted on the answer given for a receipt.
        if (!refusal)
            refusal = CheckPlaceInSeries(draft);
        if (!refusal)
            refusal = CheckSeriesRegistration(draft.header.type, draft.series.chosenId, draft.workDay);
        return refusal ? refusal : PostReceipt(draft);
    } catch (const EDatabaseError &error) {
        return NotSaved(error);
    }
}

TVerdict SettleAtIssue(int docCode, TAsk &ask)
{
    try {
        std::optional<TReceiptDraft> draft = NewReceipt({.doc = docCode}, ask);
        // The user has already been told or has given up, so the refusal carries no text.
        if (!draft)
            return TRefusal{};
        const TVerdict refusal = SaveReceipt(*draft, ask);
        // The draft ends with this method, and no later save could look up a posting in doubt. So
        // it is looked up at once, and a receipt that was stored after all counts as success
        // instead of being reported as failed.
        return refusal && WasStoredAfterAll(*draft) ? TVerdict() : refusal;
    } catch (const EDatabaseError &error) {
        return NotSaved(error);
    }
}

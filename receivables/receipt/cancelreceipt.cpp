/*
 * Cancels a receipt, compensation or rectification and gives back the amounts that it settled.
 * CancelReceipt checks the right, the receipt and its seal, builds a remark on the consequences
 * and asks for the reason. PostReceiptCancellation then locks the receipt, its client and the
 * settled documents, and loads and checks the receipt again. The amounts and the header change
 * together inside ChangeSealedDoc. CheckNothingRestsOn keeps the order of undoing: what was issued
 * later on the same documents has to go first.
 */
#include "receivables/receipt/cancelreceipt.h"

#include "certification/seal.h"
#include "certification/sending.h"
#include "documents/posting.h"
#include "documents/print/printtexts.h"
#include "documents/reported.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "frame/values/period.h"
#include "platform/text/mask.h"
#include "receivables/cancelreason.h"
#include "receivables/receipt/receipt.h"

static constexpr int CancelReceiptsRight = 199;

bool MayCancelReceipts()
{
    return HasOtherRight(CancelReceiptsRight);
}

// A rectification declares the VAT of what was open, and the receipts and notes after it are outside cash VAT. Were
// either taken away from under the other, some VAT would be declared nowhere.
static TVerdict CheckNothingRestsOn(const TReceipt &receipt)
{
    using namespace ClientType;
    // From the lines of this receipt the query goes to other lines on the same documents, and from
    // these to their headers. NULLIF turns a DOC_ASS of 0 into NULL, which matches nothing;
    // otherwise lines without a document would match each other. A higher code counts as later,
    // and the latest comes first: with 15 and 20 resting on receipt 10, the user is told of 20.
    const auto later = ReadRow(
        "SELECT FIRST 1 R.CODIGO_TIPO, R.NUMERO, R.DATA_EMISSAO FROM DOC_DUMP_CLI OWN"
        " LEFT JOIN DOC_DUMP_CLI L ON L.DOC_ASS = NULLIF(OWN.DOC_ASS, 0)"
        " LEFT JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO + 0"
        " WHERE OWN.CODIGO_DOCUMENTO = :RECIBO AND R.CODIGO_DOCUMENTO + 0 > :RECIBO AND R.CODIGO_ESTADO <> :ANULADO"
        " AND R.CODIGO_TIPO + 0 IN "
            + (receipt.IsRectification() ? SQLList({Receipt, Compensation, CreditNote, DebitNote})
                                         : SQLList({CashVATRectification}))
            + " ORDER BY R.CODIGO_DOCUMENTO DESC",
        {{"RECIBO", receipt.header.code}, {"ANULADO", DocState::Cancelled}});
    if (!later)
        return {};
    const auto type = TClientType(later->Int("CODIGO_TIPO"));
    const QString place = type == CashVATRectification ? RectificationsMenu : ReceiptsMenu;
    // Only settling documents get the last sentence on where to find them; a credit or debit note
    // is named without a place.
    return TRefusal{"Documento não pode ser anulado porque ficaria IVA por declarar.\r\rAnule primeiro o documento "
                    + (IsSettlingDoc(type) ? ReceiptCaption(type) : DocTypeName(type)) + ' '
                    + FormatDocNumber(later->Large("NUMERO")) + ", de " + DateText(later->Date("DATA_EMISSAO"))
                    + ", que foi emitido depois dele, e volte a emiti-lo no fim."
                    + (IsSettlingDoc(type) ? "\r\rEstá em " + place + '.' : QString())};
}

static TVerdict CheckCancellable(const std::optional<TReceipt> &receipt)
{
    if (!receipt)
        return TRefusal{"O documento não existe."};
    if (receipt->header.state == DocState::Cancelled)
        return TRefusal{AlreadyCancelled};
    return CheckNothingRestsOn(*receipt);
}

// Empty for a rectification, so cancelling one moves no settled amounts and locks no documents
// besides itself.
static std::vector<TSettledDoc> SettledDocs(const TReceipt &receipt)
{
    std::vector<TSettledDoc> docs;
    for (const TReceiptLine &line : receipt.DocLines()) {
        // A repair may have dropped the document itself.
        if (line.doc.code > 0 && line.doc.type != ClientType::None && !receipt.IsRectification())
            docs.push_back(line.doc);
    }
    return docs;
}

// Of documents outside cash VAT it was due when they were issued, also where their client deducts it by the receipt.
static bool MadeVATDue(const TReceipt &receipt)
{
    return receipt.header.type != ClientType::Compensation
           && std::ranges::any_of(receipt.lines, [](const TReceiptLine &line) {
                  return line.vat != 0 && IsCashVATSeries(line.doc.seriesKind);
              });
}

TVerdict PostReceiptCancellation(int code, const QString &reason)
{
    // Its lines never change, so they may be read before the locks are held.
    const TReceipt seen = LoadReceipt(code).value_or(TReceipt());
    // If the receipt does not exist, an empty one stands in for it here, and CheckCancellable
    // refuses inside the posting.
    TPostingLocks locks{.clientDocs = {code}, .clients = {seen.header.client}};
    for (const TSettledDoc &doc : SettledDocs(seen))
        locks.clientDocs.insert(doc.code);

    return RunPosting(locks, [&](const QDateTime &now) -> TVerdict {
        const std::optional<TReceipt> stored = LoadReceipt(code);
        // Another workstation may have cancelled the receipt, or issued something that rests on
        // it, while the user was typing the reason.
        if (const TVerdict refusal = CheckCancellable(stored))
            return refusal;
        TClientDoc cancelled = stored->header;
        cancelled.state = DocState::Cancelled;
        // With the settled amount equal to the total, nothing of the cancelled document itself is
        // left open.
        cancelled.settled = cancelled.totals.total;
        cancelled.cancelled = {CurrentUserCode(), now};
        cancelled.cancelReason = reason;
        const bool intact = ChangeSealedDoc(code, SealRule::AllowLegacy, [&] {
            // The amounts go back with the opposite sign: a receipt that paid 60.00 and 40.00 of
            // two invoices moves them by -60.00 and -40.00.
            for (const TSettledDoc &doc : SettledDocs(*stored))
                MoveSettled(doc.code, -doc.amount);
            UpdateClientDocHeader(stored->header, cancelled);
        });
        // ChangeSealedDoc reports a seal that does not match by returning false, which becomes the
        // refusal.
        return intact ? TVerdict() : TRefusal{NotAsIssued};
    });
}

TVerdict CancelReceipt(int code, TAsk &ask)
{
    try {
        // One right covers the three kinds, so it can be checked before the receipt is loaded.
        if (!MayCancelReceipts())
            return TRefusal{"Utilizador sem permissão para anular recibos."};
        const std::optional<TReceipt> receipt = LoadReceipt(code);
        if (const TVerdict refusal = CheckCancellable(receipt))
            return refusal;
        // Comes before the question, so nobody types a reason for a receipt that fails here.
        if (!VerifyDocSeal(code, true))
            return TRefusal{NotAsIssued};
        QString reason;
        const size_t settled = SettledDocs(*receipt).size();
        // A number alone does not show that it is another client's.
        QString remark = '\r' + receipt->header.name + ", " + FormatMask(Company().mask1, receipt->ShownTotal());
        // For a single document the line would add nothing. A rectification counts as 0 here and
        // gets no line either.
        if (settled > 1)
            remark += QString("\r\rAnula a liquidação de %1 documentos.").arg(settled);
        if (MadeVATDue(*receipt))
            remark += DeclaredVATRemark("foi devido em", receipt->header.issueDate);
        // A communicated receipt can still be cancelled, unlike a document in CancelClientDoc; the
        // user is told to communicate the cancellation on the portal.
        if (IsHeld(SendingOutcome(receipt->header)))
            remark += "\r\rJá foi comunicado à AT: comunique também a anulação, no portal da AT (e-Fatura).";
        const TVerdict refusal = AskCancelReason(receipt->header, ask, reason, remark);
        // The reason is filled in only when there is no refusal, so the posting does not run
        // without one.
        return refusal ? refusal : PostReceiptCancellation(code, reason);
    } catch (const EDatabaseError &error) {
        return TRefusal{"Erro ao anular o documento.\r\r" + error.Text()};
    }
}

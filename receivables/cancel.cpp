/*
 * Decides whether a client document, an order to a supplier or an account entry may be cancelled,
 * and posts the cancellation. CancelClientDoc loads the document, checks the right and the
 * document, and only then asks; PostCancellation takes the locks, loads it again and repeats the
 * check, because nothing is locked while the user answers. Cancel does the writing: the header row
 * changes inside ChangeSealedDoc, and the effects are undone after that. The outcome travels as a
 * TVerdict: an empty one means go on, a refusal ends the path, and a refusal without text means
 * that the user gave up.
 */
#include "receivables/cancel.h"

#include "certification/seal.h"
#include "certification/sending.h"
#include "documents/effects.h"
#include "documents/print/printtexts.h"
#include "documents/rectification.h"
#include "documents/reported.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "frame/values/rounding.h"
#include "receivables/account/clientaccount.h"
#include "receivables/account/entries.h"
#include "receivables/cancelreason.h"
#include "receivables/receipt/receipt.h"

// A type without a case here falls to AccountEntriesRight, so a new type is governed by that right
// until it gets a number.
static int CancelRight(TClientType type)
{
    using namespace ClientType;
    switch (type) {
    case Invoice: return 100;
    case CashSale: return 101;
    case DeliveryGuide: return 102;
    case TransportGuide: return 103;
    case CreditNote: return 104;
    case DebitNote: return 105;
    case ProForma: return 106;
    case Quote: return 107;
    case ReturnNote: return 108;
    case InternalOut: return 109;
    case InternalIn: return 110;
    case SalesTicket: return 111;
    // The numbers jump from 111 to 114, so a right cannot be computed from the position of its
    // type.
    case SimplifiedInvoice: return 114;
    default: return AccountEntriesRight;
    }
}

bool MayCancelDocs(TClientType type)
{
    return IsSupervisor(CurrentUserCode()) && HasOtherRight(CancelRight(type));
}

bool IsCancellable(TClientType type, TDocState state, long double total)
{
    // These have a cancellation of their own, which gives back what they settled.
    if (state == DocState::Cancelled || IsSettlingDoc(type))
        return false;
    // The total is rounded before the comparison, so a remainder too small for the company's mask
    // counts as zero: with two decimals, 0.004 passes and 0.01 does not.
    return state == DocState::Open || VarRound(total, Company().mask1) == 0 || IsSettledAtIssue(type)
           || IsAccountEntry(type);
}

// Where this is false, CheckCancellation does not verify the seal and Cancel changes the row under
// SealRule::AllowLegacy instead of Strict.
static bool HasSeal(TClientType type)
{
    return !IsAccountEntry(type) && type != ClientType::SupplierOrder;
}

// The first few, with the dates by which their list finds them.
static QString ReceiptsText(const TClientDoc &doc)
{
    constexpr int MostNamed = 5;
    QStringList names;
    for (const TSettlingDoc &settling : ReadSettlingDocs({.code = doc.code, .type = doc.type})) {
        // Rectifications have a refusal of their own, in CheckNotRectified.
        if (!settling.doc.IsCancelled() && settling.doc.type != ClientType::CashVATRectification)
            names << "\r• " + ReceiptCaption(settling.doc.type) + ' ' + FormatDocNumber(settling.doc.number) + ", de "
                         + DateText(settling.doc.issueDate);
    }
    // QList::first must not be asked for more than the list holds, hence the minimum: of 7
    // receipts 5 are named, of 2 both. Each name starts with its own line break, so they are
    // joined without a separator.
    return names.isEmpty() ? QString() : '\r' + names.first(std::min<qsizetype>(MostNamed, names.size())).join("");
}

// CheckCancellation has already turned away cancelled documents. What fails the first test here is
// closed or in another state that is not open, and an owed document among the latter is taken as
// settled, in whole or in part.
static TVerdict CheckState(const TClientDoc &doc, bool despiteSending)
{
    // Any attempt to communicate a transport closes it.
    const bool closedBySending =
        doc.state == DocState::Closed && (doc.sendState || !doc.transportCode.trimmed().isEmpty());
    // despiteSending opens only what sending closed. A closed transport with neither a send state
    // nor a code is refused below like other closed documents.
    if (IsCancellable(doc.type, doc.state, doc.totals.total.first) || (despiteSending && closedBySending))
        return {};
    if (doc.state == DocState::Closed)
        return TRefusal{"Documento não pode ser anulado porque está fechado."};
    if (IsOwedDoc(doc.type))
        return TRefusal{
            "Documento não pode ser anulado porque já foi liquidado, no todo ou em parte.\r\r"
            "Anule primeiro os recibos e as compensações que o liquidaram. Estão em "
            + QString(doc.client > 0 ? "\"Conta corrente\", por baixo da lista" : ReceiptsMenu) + '.'
            + ReceiptsText(doc)};
    return TRefusal{"O documento não pode ser anulado."};
}

// The rectification would go on declaring the VAT of a document that no longer counts.
static TVerdict CheckNotRectified(const TClientDoc &doc)
{
    const std::optional<qint64> number = RectificationOf(doc.code);
    if (!number)
        return {};
    return TRefusal{"Documento não pode ser anulado porque o seu IVA já foi retificado.\r\rAnule primeiro o documento "
                    + ReceiptCaption(ClientType::CashVATRectification) + ' ' + FormatDocNumber(*number)
                    + ", que está em " + (doc.client > 0 ? "\"Conta corrente\"" : RectificationsMenu)
                    + ". Se retificou também outros documentos, volte a emiti-lo no fim."};
}

// The first few of the client documents that hold lines of this one; empty when a purchase took them.
static QString ImportersText(int code)
{
    QString names;
    // FIRST counts after DISTINCT and the sorting, so the five named are the lowest by type and
    // number. Adding 0 to a column keeps Firebird from using an index on it, which leaves the
    // search to start from DOC_ASS.
    ForEachRow(
        "SELECT FIRST 5 DISTINCT D.CODIGO_TIPO, D.NUMERO FROM DOC_DUMP_CLI L"
        " JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO + 0"
        " WHERE L.DOC_ASS = :DOC AND L.DOC_REF_DUMP + 0 > 0 AND D.CODIGO_ESTADO <> :ANULADO ORDER BY 1, 2",
        {{"DOC", code}, {"ANULADO", DocState::Cancelled}}, [&names](const TRow &row) {
            names += "\r• " + DocTypeName(row.Int("CODIGO_TIPO")) + ' ' + FormatDocNumber(row.Large("NUMERO"));
        });
    return names.isEmpty() ? names : "\r\rImportado em:" + names;
}

// Runs before the question and again under the locks. Where several refusals apply, the order of
// the tests decides which one the user reads.
static TVerdict CheckCancellation(const TClientDoc &doc, TSentTransports sent, const QDate &today)
{
    if (doc.state == DocState::Cancelled)
        return TRefusal{AlreadyCancelled};
    // An account entry skips the tests below, those of the seal and of the issue date included.
    if (IsAccountEntry(doc.type))
        return {};
    if (doc.importState != "N")
        return TRefusal{"Documento não pode ser anulado porque já foi importado." + ImportersText(doc.code)};
    // Both conditions are needed: an invoice that was sent stays refused even when the caller
    // passes TSentTransports::Cancelled.
    const bool despiteSending = sent == TSentTransports::Cancelled && IsTransportDoc(doc.type);
    if (!despiteSending && IsHeld(SendingOutcome(doc)))
        return TRefusal{"Documento não pode ser anulado porque já foi enviado à AT."};
    if (const TVerdict refusal = CheckState(doc, despiteSending))
        return refusal;
    if (const TVerdict refusal = CheckNotRectified(doc))
        return refusal;
    if (HasSeal(doc.type) && !VerifyDocSeal(doc.code, false))
        return TRefusal{NotAsIssued};
    // Whole days are compared, so a document can be cancelled on the day of its issue, whatever
    // the hour.
    if (today < doc.issueDate)
        return TRefusal{"Documento não pode ser anulado antes da data de emissão."};
    return {};
}

// The tax authority hears of a cancelled transport only before it starts. A document without a state of communication
// waits to be sent; "registered" also stands for "nothing is to be sent".
static TParams SendingColumns(const TClientDoc &doc, TSentTransports sent, const QDateTime &now)
{
    // The columns returned here join the same update as the state. An empty set leaves the
    // communication as it stands.
    if (!IsTransportDoc(doc.type))
        return {};
    const TParams toBeSent{{"EST_ENV_DIR", {}}, {"LOG_ENV_DIR", {}}};
    // A missing start counts as started, and so does one equal to now.
    const bool started = !doc.transportStart.isValid() || doc.transportStart <= now;
    if (sent == TSentTransports::Refused)
        return started ? TParams() : toBeSent;
    // Take a guide with a code that starts at 14:00. Cancelled at 13:00, it is queued again and
    // its cancellation is communicated; at 15:00 it is only marked as registered. Without a code
    // it is marked as registered at either hour, because the cancellation could not be
    // communicated.
    return started || doc.transportCode.trimmed().isEmpty() ? TParams{{"EST_ENV_DIR", SendState::Registered}}
                                                            : toBeSent;
}

static TVerdict Cancel(const TClientDoc &doc, TSentTransports sent, const QString &reason, const QDateTime &now)
{
    if (const TVerdict refusal = CheckCancellation(doc, sent, now.date()))
        return refusal;
    TParams columns{{"CODIGO_ESTADO", DocState::Cancelled},
                    {"DCC_USER_ANUL", CurrentUserCode()},
                    {"DCC_DATA_ANUL", now},
                    {"DCC_ANUL_REASON", reason.isEmpty() ? "" : reason},
                    {"DOC_ASS", 0}};
    columns.Add(SendingColumns(doc, sent, now));
    const auto write = [&] { UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", doc.code}}, columns); };
    // The update runs inside ChangeSealedDoc, and a false result becomes the same refusal as a
    // failed check of the seal.
    if (!ChangeSealedDoc(doc.code, HasSeal(doc.type) ? SealRule::Strict : SealRule::AllowLegacy, write))
        return TRefusal{NotAsIssued};
    // Comes after the header was changed, so a refused seal leaves the effects alone. The document
    // passed is the one loaded before, still with its old state.
    UndoEffects(doc);
    return {};
}

// The locks follow from the document alone, which lets PostCancellation compare those of two
// loads.
static TPostingLocks LocksOf(const TClientDoc &doc)
{
    TPostingLocks locks;
    AddLocks(locks, doc);
    return locks;
}

// A missing document raises an exception, so callers need no branch for it: CancelClientDoc turns
// it into a refusal, and PostCancellation lets it through.
static TClientDoc Load(int code)
{
    std::optional<TClientDoc> doc = LoadClientDoc(code);
    if (!doc)
        throw EDatabaseError(EDatabaseError::NotFound, "O documento não existe.");
    return std::move(*doc);
}

TVerdict PostCancellation(int code, TSentTransports sent, const QString &reason)
{
    // Which rows to lock is known only from the document, so it is loaded once without locks just
    // to find them. What is cancelled is the second load, inside the posting.
    const TPostingLocks locks = LocksOf(Load(code));
    return RunPosting(locks, [&](const QDateTime &now) -> TVerdict {
        const TClientDoc doc = Load(code);
        // An edit in the moment before the locks may have brought in rows that are not locked.
        const TPostingLocks needed = LocksOf(doc);
        // A difference in either direction refuses, also when fewer rows are needed now than were
        // locked.
        if (std::tie(needed.clientDocs, needed.workSheets, needed.clients, needed.articles)
            != std::tie(locks.clientDocs, locks.workSheets, locks.clients, locks.articles))
            return TRefusal{"O documento foi alterado por outro utilizador."};
        // AskCancelReason returns the reason as typed; the blanks around it are dropped here.
        return Cancel(doc, sent, reason.trimmed(), now);
    });
}

// A cancellation is communicated by the guide's code, which a lost answer did not bring.
static QString LostAnswerRemark(const TClientDoc &doc)
{
    // After the start the remark would be pointless, since SendingColumns then queues nothing,
    // with or without a code.
    if (!IsTransportDoc(doc.type) || !doc.transportCode.trimmed().isEmpty() || doc.transportStart <= ServerNow()
        || !MayHaveArrived(SendingOutcome(doc)))
        return {};
    return "\r\rPode ter chegado à AT, num envio que não trouxe o código. Se constar do portal da AT, escreva primeiro "
           "o código no documento: sem ele, a anulação não é comunicada.";
}

// Cash-VAT documents that can be cancelled have not been paid, and have declared nothing yet.
static QString DeclaredRemark(const TClientDoc &doc)
{
    // An owed document of a cash-VAT series gets no remark; one of another series with VAT of
    // 23.00 does, if it is an invoicing document.
    const bool waited = IsCashVATSeries(doc.seriesKind) && IsOwedDoc(doc.type);
    return IsInvoicingDoc(doc.type) && doc.totals.vat.first != 0 && !waited
               ? DeclaredVATRemark("consta do mapa de", doc.issueDate)
               : QString();
}

// An invoice does not name the subscription that it comes from, which already stands at its next period.
static QString SubscriptionRemark(const TClientDoc &doc)
{
    // The query shows only that this client has an active subscription in this company, not that
    // the invoice comes from it. The remark is therefore worded as a condition.
    if (doc.type != ClientType::Invoice
        || !RowExists("SELECT 1 FROM DOC_CAB_CLI_AV WHERE CODIGO_CLIENTE = :CLIENTE AND ID_EMPRESA = :EMPRESA"
                      " AND CODIGO_ESTADO = :ATIVA",
                      {{"CLIENTE", doc.client}, {"EMPRESA", doc.company}, {"ATIVA", DocState::Open}}))
        return {};
    return "\r\rSe é a fatura de uma avença, o período dela não volta a ser processado. Para o faturar de novo, mude"
           " primeiro \"Data de processam.\" na avença, e reponha-a depois.";
}

TVerdict CancelClientDoc(int code, TSentTransports sent, TAsk &ask)
{
    try {
        const TClientDoc doc = Load(code);
        // The right depends on the type, so the document has to be loaded first.
        if (!MayCancelDocs(doc.type))
            return TRefusal{"Só um supervisor com acesso a este tipo de documento o pode anular."};
        if (const TVerdict refusal = CheckCancellation(doc, sent, ServerNow().date()))
            return refusal;
        QString reason;
        // An account entry is only confirmed, with No as the preset answer, and is posted with an
        // empty reason.
        if (IsAccountEntry(doc.type)) {
            if (!ask.Confirm("Confirma anular o documento:\r\r" + NameInQuestion(doc), TAsk::Preset::No))
                return TRefusal{};
        } else if (const TVerdict refusal = AskCancelReason(
                       doc, ask, reason, LostAnswerRemark(doc) + DeclaredRemark(doc) + SubscriptionRemark(doc))) {
            return refusal;
        }
        return PostCancellation(code, sent, reason);
    } catch (const EDatabaseError &error) {
        return TRefusal{"Erro ao anular o documento.\r\r" + error.Text()};
    }
}

bool CancelClientDoc(int code, TSentTransports sent, QWidget *owner)
{
    TCancelAsk ask(owner);
    // The inner call takes the overload with a TAsk, so this does not call itself. The same object
    // asks the questions and then tells the refusal.
    return ask.Succeeded(CancelClientDoc(code, sent, ask));
}

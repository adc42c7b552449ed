/*
 * Proposes, stores, reloads and voids payments to suppliers. A payment is a header of type Payment
 * in DOC_CAB_FORN: a single one names its document in paidDoc, while a grouped one has a row for
 * each share in RECIBOS_AGRUP_FORN. PostPayment reads the debts again under its locks, since those
 * that NewPayment gave may be old by then. Posting and voiding change the payment's rows first and
 * then call UpdateSupplierDocState for the documents concerned.
 */
#include "purchases/payments/payment.h"

#include "certification/lostnumbers.h"
#include "documents/paymentmode.h"
#include "documents/posting.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/values/rounding.h"
#include "platform/text/mask.h"
#include "purchases/supplierdocstate.h"

// These have to match the names that the payment window gives to its controls.
static const char *const AmountControl = "VALOR";
static const char *const GridControl = "DBGridDump";

static long double Rounded(long double amount)
{
    return VarRound(amount, Company().mask1);
}

void TPaidDoc::SetShare(long double wanted)
{
    // The inner maximum keeps the upper bound from falling below the lower one, for which
    // std::clamp is undefined. With 50 owed, 80 becomes 50 and -5 becomes 0; with -20 owed, the
    // result is 0.
    amount = std::clamp(Rounded(wanted), 0.0L, std::max(0.0L, owed));
}

long double TPayment::Amount() const
{
    long double sum = 0;
    for (const TPaidDoc &doc : docs)
        sum += doc.amount;
    // The sum is rounded again because adding fractions can leave a tiny rest, and callers compare
    // it with 0.
    return Rounded(sum);
}

static bool IsPayable(const TSupplierDoc &doc)
{
    return IsOwedDoc(doc.type) && IsOneOf(doc.state, DocState::Unsettled);
}

static long double OwedOn(const TSupplierDoc &doc)
{
    return Rounded(doc.totals.total.first - doc.settled.first);
}

static TPaidDoc PaidDoc(const TSupplierDoc &doc, long double amount)
{
    const QVariant typeName = ReadValue(
        "SELECT DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO", {{"TIPO", doc.type}});
    // The values go in by position, so they must keep the order of the fields in TPaidDoc.
    return {doc.code,      typeName.toString(),    doc.number,  doc.issueDate, doc.dueDate,
            doc.reference, doc.totals.total.first, OwedOn(doc), amount};
}

static QStringList OpenCredits(int supplier, const QList<int> &chosenDocs)
{
    QStringList credits;
    // Older documents may name no supplier.
    for (const TRow &row : ReadRows("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_FORN WHERE CODIGO_FORNECEDOR = :FORNECEDOR"
                                    " AND CODIGO_FORNECEDOR > 0 AND CODIGO_TIPO + 0 = :NOTA AND CODIGO_ESTADO + 0 IN "
                                        + SQLList(DocState::Unsettled) + " ORDER BY DATA_EMISSAO, NUMERO",
                                    {{"FORNECEDOR", supplier}, {"NOTA", SupplierType::CreditNote}})) {
        const int code = row.Int("CODIGO_DOCUMENTO");
        // A credit note that the user chose is not repeated here: it is either being paid or named
        // in leftOut.
        if (const auto note = LoadSupplierDocHeader(code); note && !chosenDocs.contains(code))
            credits << SupplierDocTitle(*note) + " (" + FormatMask(Company().mask1, OwedOn(*note)) + ')';
    }
    return credits;
}

std::optional<TPayment> NewPayment(const QList<int> &chosenDocs)
{
    // Amounts are rounded by the company's mask, so the company is read anew before the first one
    // is worked out.
    RefreshCompany();
    QList<TSupplierDoc> docs;
    for (const int code : chosenDocs) {
        if (const auto doc = LoadSupplierDocHeader(code); doc && IsPayable(*doc))
            docs << *doc;
    }
    if (docs.isEmpty())
        return {};
    const auto invoices = std::ranges::count(docs, SupplierType::Invoice, &TSupplierDoc::type);
    TPayment payment{.supplier = docs.first().supplier, .date = ServerNow().date(), .grouped = invoices > 1};
    for (const TSupplierDoc &doc : docs) {
        // With invoices among the documents, those are paid and the others left out: two invoices
        // and a debit note give a grouped payment of two. Without an invoice, the first document
        // is paid alone and the rest are left out.
        if (invoices > 0 ? doc.type != SupplierType::Invoice : !payment.docs.isEmpty()) {
            payment.leftOut << SupplierDocTitle(doc);
            continue;
        }
        if (payment.docs.isEmpty() && IsPaymentModeInUse(doc.paymentMode))
            payment.mode = doc.paymentMode;
        payment.docs << PaidDoc(doc, OwedOn(doc));
        // In a group a negative debt starts at 0. A single payment keeps its negative amount,
        // which is how a credit note is settled.
        if (payment.grouped)
            payment.docs.last().SetShare(OwedOn(doc));
    }
    // When the payment itself settles a credit note, there is no point in warning of other
    // credits.
    if (invoices > 0 || docs.first().type != SupplierType::CreditNote)
        payment.credits = OpenCredits(payment.supplier, chosenDocs);
    return payment;
}

// The rows of a grouped payment name it by its number, not by its code.
static TParams GroupKey(const TSupplierDoc &header)
{
    // The key is the negated number together with the company, so a header must have both before
    // its shares can be written or found.
    return {{"RA_ID_EMPRESA", header.company}, {"RA_CODIGO_DOCUMENTO", -header.paidGroup}};
}
static const char *const OfGroup =
    " WHERE RA_ID_EMPRESA = :RA_ID_EMPRESA AND RA_CODIGO_DOCUMENTO = :RA_CODIGO_DOCUMENTO";

static std::optional<TSupplierDoc> LoadPaymentHeader(int code)
{
    const auto header = LoadSupplierDocHeader(code);
    return header && header->type == SupplierType::Payment ? header : std::nullopt;
}

// What it put on each document, by code.
static std::map<int, long double> SharesOf(const TSupplierDoc &header)
{
    // A single payment has no rows of its own, so its whole total belongs to its one document.
    if (header.paidGroup == 0)
        return {{header.paidDoc, header.totals.total.first}};
    std::map<int, long double> shares;
    for (const TRow &row : ReadRows(QString("SELECT RA_DOC_ASS, RA_VALOR_LIQUIDADO1 FROM RECIBOS_AGRUP_FORN") + OfGroup,
                                    GroupKey(header)))
        shares[row.Int("RA_DOC_ASS")] += row.Number("RA_VALOR_LIQUIDADO1");
    return shares;
}

std::optional<TPayment> LoadPayment(int code)
{
    const auto header = LoadPaymentHeader(code);
    if (!header)
        return {};
    TPayment payment{.code = code,
                     .number = header->number,
                     .supplier = header->supplier,
                     .date = header->issueDate,
                     .mode = header->paymentMode,
                     .bank = header->bank,
                     .description = header->paymentText,
                     .grouped = header->paidGroup != 0};
    // A document that can no longer be read becomes an empty one with its amount, so the sum of
    // the payment stays right. The debt shown is the one of now, not the one before the payment.
    for (const auto &[doc, amount] : SharesOf(*header))
        payment.docs << PaidDoc(LoadSupplierDocHeader(doc).value_or(TSupplierDoc()), amount);
    return payment;
}

static TVerdict CheckSingleAmount(const TPaidDoc &doc)
{
    // With -30 owed, -30 and -10 pass while 0, 10 and -40 are refused. With 100 owed, the amount
    // must be above 0 and at most 100. With nothing owed, just 0 passes.
    if (doc.owed < 0 && (doc.amount >= 0 || doc.amount < doc.owed))
        return TRefusal{"Valor a Liquidar tem que ser negativo e igual ou superior ao Máx.", AmountControl};
    if (doc.owed >= 0 && (doc.amount < 0 || doc.amount > doc.owed || (doc.amount == 0 && doc.owed != 0)))
        return TRefusal{"Valor a Liquidar tem que ser positivo e igual ou inferior ao Máx.", AmountControl};
    return {};
}

static TVerdict CheckAmounts(const TPayment &payment)
{
    if (!payment.grouped)
        return CheckSingleAmount(payment.docs.first());
    for (int row = 0; row < payment.docs.size(); ++row) {
        const TPaidDoc &doc = payment.docs[row];
        // Here 0 is allowed, as it leaves the document out of the group; that not all are 0 is
        // checked after the loop.
        if (doc.amount < 0 || doc.amount > std::max(0.0L, doc.owed))
            return TRefusal{"O valor a pagar não pode ser superior ao valor em dívida!", GridControl, row};
    }
    if (payment.Amount() == 0)
        return TRefusal{"Indique o valor a liquidar de pelo menos um documento.", GridControl};
    return {};
}

// Another workstation may have paid, changed, gathered or cancelled a document since it was read.
static TVerdict ReadDebtsAgain(TPayment &payment)
{
    TVerdict refusal;
    // The loop goes on after the first refusal, because the window shows the new debts of all the
    // rows. The refusal kept is the first.
    for (int row = 0; row < payment.docs.size(); ++row) {
        TPaidDoc &doc = payment.docs[row];
        const auto stored = LoadSupplierDocHeader(doc.code);
        const bool payable = stored && IsPayable(*stored) && stored->supplier == payment.supplier;
        const long double owedBefore = std::exchange(doc.owed, payable ? OwedOn(*stored) : 0);
        const bool leftOut = payment.grouped && doc.amount == 0;
        // The amount is judged here when the debt has changed: if 100 fell to 60, a share of 80 is
        // refused and one of 50 passes. An amount that was wrong from the start is left to
        // CheckAmounts.
        const bool exceeds = doc.owed != owedBefore && CheckSingleAmount(doc);
        // A document that the user left out of the group does not block the payment, even if it
        // was settled meanwhile.
        if (refusal || leftOut || (payable && !exceeds))
            continue;
        refusal = TRefusal{QString("%1 nº %2: o documento foi entretanto liquidado ou alterado noutro posto.\r\r"
                                   "O valor a pagar não pode ser superior ao valor em dívida!")
                               .arg(doc.typeName, FormatDocNumber(doc.number)),
                           payment.grouped ? GridControl : AmountControl, row};
    }
    return refusal;
}

static TSupplierDoc WritePayment(const TPayment &payment, qint64 number, const QDateTime &now)
{
    TSupplierDoc header{.type = SupplierType::Payment,
                        .state = DocState::Closed,
                        .number = number,
                        .supplier = payment.supplier,
                        .issueDate = payment.date,
                        .dueDate = payment.date,
                        .paymentMode = payment.mode,
                        .bank = payment.bank,
                        .paymentText = payment.description.left(TPayment::DescriptionSize),
                        .paidDoc = payment.grouped ? 0 : payment.docs.first().code,
                        .paidGroup = payment.grouped ? int(number) : 0};
    header.totals.total = CompanyPricing().InBoth(payment.Amount());
    NoteIssuer(header, now);
    InsertSupplierDocHeader(header);
    for (const TPaidDoc &doc : payment.docs) {
        if (payment.grouped && doc.amount == 0)
            continue;
        if (payment.grouped) {
            // The shares use the company and user of the header, which the initialiser above does
            // not set, so they are written after NoteIssuer and InsertSupplierDocHeader.
            TParams share = GroupKey(header);
            share.Add(
                {{"RA_DOC_ASS", doc.code}, {"RA_VALOR_LIQUIDADO1", doc.amount}, {"RA_CODIGO_VENDEDOR", header.user}});
            InsertRow("RECIBOS_AGRUP_FORN", share);
        }
        // This gets nothing but the code, so the payment and its share must already be in the
        // database.
        UpdateSupplierDocState(doc.code);
    }
    return header;
}

TVerdict PostPayment(TPayment &payment)
{
    // The number of a grouped payment has to fit into a key.
    constexpr int LastYear = 2146;
    // WritePayment narrows the number of a grouped payment to an int, so the year is checked
    // before a number is drawn for it.
    if (payment.date.year() > LastYear)
        return TRefusal{"A data de emissão não é válida.", "DATA"};
    // The documents name the supplier, so that only older data lack it: what it is owed is still paid.
    TPostingLocks locks{.numbering = {SupplierType::Payment}, .suppliers = {payment.supplier}};
    if (payment.mode != 0)
        locks.named.push_back({TNamedRecord::PaymentMode, payment.mode, {}, "MODO_PAG"});
    for (TPaidDoc &doc : payment.docs) {
        // Rounding comes before the checks, so that the amount compared with the debt is the one
        // that is stored.
        doc.amount = Rounded(doc.amount);
        locks.supplierDocs.insert(doc.code);
    }

    const TVerdict verdict = RunPosting(locks, [&](const QDateTime &now) -> TVerdict {
        // This comes before CheckAmounts, which would otherwise compare with the debts that the
        // window was opened with.
        if (const TVerdict refusal = ReadDebtsAgain(payment))
            return refusal;
        if (const TVerdict refusal = CheckAmounts(payment))
            return refusal;
        const auto number = NextYearNumber(TNumbered::SupplierDocs, SupplierType::Payment, payment.date.year());
        if (!number)
            return TRefusal{"A numeração dos pagamentos deste ano está esgotada.", "DATA"};
        // The header is kept outside the posting. If an error follows, it is not known here
        // whether the payment was stored, and WasStoredAfterAll uses the header to find out.
        payment.unconfirmed = WritePayment(payment, *number, now);
        return {};
    });
    // An empty verdict means success. An exception skips this block and so leaves the unconfirmed
    // header in place.
    if (!verdict) {
        payment.code = payment.unconfirmed->code;
        payment.number = payment.unconfirmed->number;
        payment.unconfirmed.reset();
    }
    return verdict;
}

bool WasStoredAfterAll(TPayment &payment)
{
    if (!payment.unconfirmed || !WasCommitted(*payment.unconfirmed))
        return false;
    // The payment is replaced as a whole by what the database has, code and number included, so
    // changes typed after the failed attempt are dropped.
    payment = LoadPayment(payment.unconfirmed->code).value();
    return true;
}

TVerdict VoidPayment(int code)
{
    const TRefusal gone{"O pagamento já foi anulado."};
    const auto header = LoadPaymentHeader(code);
    if (!header)
        return gone;
    // A payment never changes, so these are still its documents under the lock.
    const std::map<int, long double> shares = SharesOf(*header);
    TPostingLocks locks{.numbering = {SupplierType::Payment}, .supplierDocs = {code}};
    for (const auto &[doc, amount] : shares)
        locks.supplierDocs.insert(doc);

    return RunPosting(locks, [&](const QDateTime &) -> TVerdict {
        // The header was read before the locks were held, so another workstation may have voided
        // the payment in between.
        if (!LoadPaymentHeader(code))
            return gone;
        DeleteRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", code}});
        // The paper that carries it may be with the supplier.
        KeepFromReturning("DOC_CAB_FORN", SupplierType::Payment, header->number, code);
        // The shares go before the states are worked out below, or the documents could still count
        // as paid by them.
        if (header->paidGroup != 0)
            ExecSQL(QString("DELETE FROM RECIBOS_AGRUP_FORN") + OfGroup, GroupKey(*header));
        for (const auto &[doc, amount] : shares) {
            // This refusal comes after the deletes, so it counts on RunPosting to undo them when a
            // verdict is returned. A document that can no longer be read does not prevent the
            // voiding.
            if (const auto paid = LoadSupplierDocHeader(doc); paid && paid->state == DocState::Cancelled)
                return TRefusal{"Não é possível anular o pagamento de um documento anulado."};
            UpdateSupplierDocState(doc);
        }
        return {};
    });
}

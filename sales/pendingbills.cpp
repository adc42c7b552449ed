#include "sales/pendingbills.h"

#include "documents/posting.h"
#include "frame/company/company.h"
#include "frame/start/session.h"
#include "sales/salelines.h"

static TBillSlot ReadSlot(TClientType type, int table)
{
    const auto bill = ReadRow(
        "SELECT D.CODIGO_DOCUMENTO, D.CLIENTE_NOME, D.CLIENTE_NIF, D.VALOR_TOTAL1,"
        " COUNT(L.CODIGO_DUMP) AS LINHAS, SUM(L.QUANTIDADE) AS QUANTIDADE FROM DOC_CAB_CLI_TMP D"
        " LEFT JOIN DOC_DUMP_CLI_TMP L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
        " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO = :TIPO AND D.CODIGO_MESA = :MESA"
        " GROUP BY 1, 2, 3, 4 ORDER BY 1",
        {{"EMPRESA", CurrentCompanyId()}, {"TIPO", type}, {"MESA", table}});
    if (!bill)
        return {table};
    return {table,
            bill->Int("CODIGO_DOCUMENTO"),
            bill->Text("CLIENTE_NOME"),
            bill->Text("CLIENTE_NIF"),
            bill->Int("LINHAS"),
            bill->IsNull("QUANTIDADE") ? std::nullopt : std::optional(bill->Number("QUANTIDADE")),
            bill->Number("VALOR_TOTAL1")};
}

TBillSlots ReadBillSlots(TClientType type)
{
    TBillSlots all;
    for (int position = 1; position <= std::ssize(all); ++position)
        all[position - 1] = ReadSlot(type, -(CurrentUserCode() * 10 + position));
    return all;
}

bool OffersPendingBills(const TSale &sale)
{
    // One that may have been issued when the connection broke must be cleared up first.
    return sale.IsNew() && !sale.IsTemplate() && !sale.unconfirmed
           && !IsOneOf(sale.Type(), {ClientType::DebitNote, ClientType::CreditNote});
}

bool IsWorthParking(const TSale &sale)
{
    const TClientDoc &doc = sale.doc;
    return doc.client != 0 || !std::ranges::all_of(doc.lines.rows, &TDocLine::IsBlank);
}

// Answers its code.
static int SavePendingBill(const TSale &sale, int table)
{
    TClientDoc bill = sale.doc;
    bill.tables = TDocTables::PendingBills;
    bill.table = table;
    bill.issue.user = CurrentUserCode();
    bill.settled = bill.totals.total;
    bill.associated = sale.referencedDoc;
    std::erase_if(bill.lines.rows, [](const TDocLine &line) { return line.IsBlank(); });
    InsertClientDoc(bill);

    const TLineVAT exemption = sale.exemption.value_or(TLineVAT());
    UpdateRow("DOC_CAB_CLI_TMP", {{"CODIGO_DOCUMENTO", bill.code}},
              {{"TXT_IVAISE", exemption.exemption},
               {"TXT_IVAISE_COD", exemption.exemptionCode},
               {"IVA_REGION", exemption.region},
               {"DDC_EMIS_REASON", sale.emissionReason}});
    const QString side = BringsGoodsIn(bill.type) ? "NS_DOC_ENT" : "NS_DOC_SAI";
    for (const TDocLine &line : bill.lines.rows) {
        for (const QString &serial : line.serials) {
            InsertRow("NUM_SERIE_TMP", {{"NS_ID_EMPRESA", bill.company},
                                        {"NS_ID_ARTIGO", line.article},
                                        {"NS_NUM_SERIE", serial},
                                        {side + "_CLI", bill.code},
                                        {side + "_LIN", line.code}});
        }
    }
    return bill.code;
}

// The bill's header and lines, in a sale of today.
static void TakeBill(TSale &sale, TClientDoc bill)
{
    const TClientDoc &fresh = sale.doc;
    sale.referencedDoc = std::exchange(bill.associated, 0);
    bill.tables = fresh.tables;
    bill.code = 0;
    bill.table.reset();
    bill.issue = fresh.issue;
    bill.settled = {};
    bill.client = fresh.client;
    bill.issueDate = fresh.issueDate;
    bill.dueDate = std::max(bill.dueDate, bill.issueDate);
    // A start that went by while the bill waited gives way to the new proposal.
    if (sale.InRecovery() ? bill.transportStart.date() < bill.issueDate : bill.transportStart < ServerNow())
        bill.transportStart = fresh.transportStart;
    if (fresh.lines.pricing.includesVAT)
        bill.lines = WithVAT(bill.lines);
    for (TDocLine &line : bill.lines.rows) {
        line.code = 0;
        sale.imported |= line.source.associated != 0;
        if (line.vat.region.isEmpty() && !line.IsText())
            line.vat.region = GetCompanyTaxRegion();
    }
    sale.doc = std::move(bill);
    Faz_Total_FIM(sale);
}

// False when the bill is gone.
static bool LoadPendingBill(TSale &sale, int code, TAsk &ask)
{
    const auto bill = LoadClientDoc(code, TDocTables::PendingBills);
    const auto more = ReadRow(
        "SELECT TXT_IVAISE, TXT_IVAISE_COD, IVA_REGION, DDC_EMIS_REASON FROM DOC_CAB_CLI_TMP"
        " WHERE CODIGO_DOCUMENTO = :CONTA",
        {{"CONTA", code}});
    if (!bill || !more)
        return false;
    Carrega_Cliente(sale, bill->client, ask);
    TakeBill(sale, *bill);
    if (!more->Text("TXT_IVAISE_COD").isEmpty())
        sale.exemption = {0, more->Text("TXT_IVAISE"), more->Text("TXT_IVAISE_COD"), more->Text("IVA_REGION")};
    sale.emissionReason = more->Text("DDC_EMIS_REASON");
    return true;
}

// A server may commit and be lost before it can say so. The bill that was taken out would then be nowhere.
static bool WasSwappedAfterAll(TClientType type, const TBillSlot &slot, int parked, const TPostingLocks &locks,
                               TAsk &ask)
{
    do {
        try {
            bool swapped = false;
            // Under the locks, which the lost connection holds until its transaction has ended.
            const TVerdict givenUp = RunPosting(locks, [&](const QDateTime &) -> TVerdict {
                const int now = ReadSlot(type, slot.table).bill;
                swapped = parked != 0 ? now == parked : now != slot.bill;
                return {};
            });
            return !givenUp && swapped;
        } catch (const EDatabaseError &error) {
            if (error.GetKind() != EDatabaseError::ConnectionLost)
                throw;
        }
    } while (
        ask.Confirm("A ligação ao servidor perdeu-se durante a troca. Se desistir, a conta pendente pode perder-se."
                    "\r\rTentar de novo?"));
    return false;
}

TVerdict SwapPendingBill(TSale &sale, const TBillSlot &slot, TAsk &ask)
{
    const TRefusal changed{"As contas pendentes foram alteradas noutro posto.\r\rVolte a escolher."};
    // The next sale is complete before its bill is deleted, so that no failure can come between the two.
    TSale next = NewSale({.type = sale.Type(), .recoveryDate = sale.recoveryDate}, ask);
    if (slot.bill != 0 && !LoadPendingBill(next, slot.bill, ask))
        return changed;
    if (std::ranges::count(next.series.offered, sale.series.chosenId, &TSeries::id) != 0)
        next.series.chosenId = sale.series.chosenId;

    // An empty slot has no row to lock. The lock of sales tickets, which are no longer issued, stands in for all slots.
    const TPostingLocks locks{.numbering = {ClientType::SalesTicket}, .pendingBills = {slot.bill}};
    std::optional<int> parked;
    const auto swap = [&](const QDateTime &) -> TVerdict {
        if (ReadSlot(sale.Type(), slot.table).bill != slot.bill)
            return changed;
        if (slot.bill != 0)
            DeleteRow("DOC_CAB_CLI_TMP", {{"CODIGO_DOCUMENTO", slot.bill}});
        parked = IsWorthParking(sale) ? SavePendingBill(sale, slot.table) : 0;
        return {};
    };
    try {
        if (const TVerdict refusal = RunPosting(locks, swap))
            return refusal;
    } catch (const EDatabaseError &) {
        if (!parked || !WasSwappedAfterAll(sale.Type(), slot, *parked, locks, ask))
            throw;
    }
    sale = std::move(next);
    return {};
}

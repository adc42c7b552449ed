#include "sales/pendingbills.h"

#include "documents/columns.h"
#include "documents/linefamilies.h"
#include "documents/posting.h"
#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/start/session.h"
#include "sales/salelines.h"

// A resumed bill has this in DCC_EDIT_DATE. Each login ends the user's earlier session, and so its hold on the bill.
static const QString SessionStart =
    "COALESCE((SELECT DATA_ULTIMA_ENTRADA FROM USERS WHERE CODIGO_UTILIZADOR = :UTILIZADOR),"
    " CAST('1900-01-01' AS TIMESTAMP))";

static int TableAt(int position)
{
    return -(CurrentUserCode() * 10 + position);
}

// Those that were parked come before those that an ended session has left.
static std::vector<TBillSlot> WaitingBills(TClientType type)
{
    std::vector<TBillSlot> bills;
    // A composition's number counts no goods: those of its components do.
    ForEachRow(
        "SELECT D.DCC_EDIT_DATE, D.CODIGO_DOCUMENTO, D.CODIGO_MESA, D.CLIENTE_NOME, D.CLIENTE_NIF, D.VALOR_TOTAL1,"
        " COUNT(L.CODIGO_DUMP) AS LINHAS, SUM(IIF(COALESCE(L.ID_ARTIGO, 0) = 0 AND COALESCE(L.PRECO1, 0) = 0, NULL,"
        " L.QUANTIDADE)) AS QUANTIDADE FROM DOC_CAB_CLI_TMP D"
        " LEFT JOIN DOC_DUMP_CLI_TMP L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
        " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO = :TIPO AND D.CODIGO_MESA BETWEEN :ULTIMA AND :PRIMEIRA"
        " AND D.DCC_EDIT_DATE IS DISTINCT FROM "
            + SessionStart + " GROUP BY 1, 2, 3, 4, 5, 6 ORDER BY 1 NULLS FIRST, 2",
        {{"EMPRESA", CurrentCompanyId()},
         {"TIPO", type},
         {"PRIMEIRA", TableAt(1)},
         {"ULTIMA", TableAt(std::tuple_size_v<TBillSlots>)},
         {"UTILIZADOR", CurrentUserCode()}},
        [&bills](const TRow &bill) {
            bills.push_back({bill.Int("CODIGO_MESA"), bill.Int("CODIGO_DOCUMENTO"), bill.Text("CLIENTE_NOME"),
                             bill.Text("CLIENTE_NIF"), bill.Int("LINHAS"),
                             bill.IsNull("QUANTIDADE") ? std::nullopt : std::optional(bill.Number("QUANTIDADE")),
                             bill.Number("VALOR_TOTAL1")});
        });
    return bills;
}

TBillSlots ReadBillSlots(TClientType type)
{
    std::vector<TBillSlot> waiting = WaitingBills(type);
    TBillSlots all;
    // A bill that comes back to a slot which is taken gets a free one, or waits until there is one.
    for (const bool ownOnly : {true, false}) {
        for (int position = 1; TBillSlot & slot : all) {
            const int table = TableAt(position++);
            const auto bill = ownOnly ? std::ranges::find(waiting, table, &TBillSlot::table) : waiting.begin();
            if (slot.bill == 0 && bill != waiting.end()) {
                slot = *bill;
                waiting.erase(bill);
            }
            slot.table = table;
        }
    }
    return all;
}

static bool IsAsRead(TClientType type, const TBillSlot &slot)
{
    return std::ranges::any_of(ReadBillSlots(type), [&slot](const TBillSlot &now) {
        return now.table == slot.table && now.bill == slot.bill;
    });
}

// False when it is gone already.
static bool DeleteBill(int code)
{
    return ExecSQLCounted("DELETE FROM DOC_CAB_CLI_TMP WHERE CODIGO_DOCUMENTO = :CONTA", {{"CONTA", code}}) > 0;
}

TVerdict EndResumedBill(const TSale &sale)
{
    if (sale.resumedBill == 0 || DeleteBill(sale.resumedBill))
        return {};
    return TRefusal{"Esta conta pendente foi entretanto retomada noutro posto.\r\rCancele este documento."};
}

void GiveUpResumedBill(const TSale &sale)
{
    if (sale.resumedBill != 0)
        DeleteBill(sale.resumedBill);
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

// What a bill keeps of the sale beside its document, by the columns of its header. Every member of a sale is named, so
// that the compiler asks about a new one: those that are not used have their own place below, or are found out again.
static void SaleColumns(auto &sale, auto &column)
{
    auto &[mode, doc, loaded, frozen, WorkDay, recoveryDate, proposedStart, proposedMode, client, series, referenceKind,
           priceList, exemption, discounts, settleAtIssue, mayChangePrices, imported, compositions, referencedDoc,
           emissionReason, subscription, subscriptionDate, resumedBill, unconfirmed] = sale;
    column("DATAHORA_PROPOSTA", proposedStart);
    column("MODO_PAG_PROPOSTO", proposedMode);
    column("DCC_SRS_ID", series.chosenId);
    column("SERIE_COPIADA", series.copiedSeries);
    column("NUMERO_COPIADO", series.copiedNumber);
    column("TIPO_REFERENCIA", referenceKind);
    column("CODIGO_PRECARIO", priceList);
    column("DOC_ASS", referencedDoc);
    column("DDC_EMIS_REASON", emissionReason);
}

static QString RepeatedDiscountColumn(size_t discount)
{
    return "DESC_REPETIDO" + QString::number(discount + 1);
}

static void VATColumns(const QString &prefix, auto &vat, auto &column)
{
    column(prefix + "IVA", vat.rate);
    column(prefix + "TXT_IVAISE", vat.exemption);
    column(prefix + "TXT_IVAISE_COD", vat.exemptionCode);
    column(prefix + "IVA_REGION", vat.region);
}

// What lines know beside their columns, and no issued document needs.
static void SaveLineMemory(const TDocLine &line, const TParams &key)
{
    TColumnWriter writer;
    if (line.tie.each != 0 || line.tie.own != 0) {
        writer("QTD_POR_COMPOSTO", line.tie.each);
        writer("QTD_DADA", line.tie.own);
        writer("COMPOSTOS_DADOS", line.tie.ownUnits);
    }
    if (line.taxed) {
        writer("TRIB_PRECO", line.taxed->price);
        VATColumns("TRIB_", line.taxed->vat, writer);
    }
    if (line.exempted)
        VATColumns("ANTES_", *line.exempted, writer);
    if (!writer.columns.isEmpty())
        UpdateRow("DOC_DUMP_CLI_TMP", key, writer.columns);
}

static void LoadLineMemory(TDocLines &lines, int bill)
{
    ForEachRow("SELECT * FROM DOC_DUMP_CLI_TMP WHERE CODIGO_DOCUMENTO = :CONTA", {{"CONTA", bill}},
               [&lines](const TRow &row) {
                   TDocLine &line = *std::ranges::find(lines.rows, row.Int("CODIGO_DUMP"), &TDocLine::code);
                   const TColumnReader reader(row);
                   if (!row.IsNull("QTD_POR_COMPOSTO")) {
                       reader("QTD_POR_COMPOSTO", line.tie.each);
                       reader("QTD_DADA", line.tie.own);
                       reader("COMPOSTOS_DADOS", line.tie.ownUnits);
                   }
                   if (!row.IsNull("TRIB_IVA")) {
                       reader("TRIB_PRECO", line.taxed.emplace().price);
                       VATColumns("TRIB_", line.taxed->vat, reader);
                   }
                   if (!row.IsNull("ANTES_IVA"))
                       VATColumns("ANTES_", line.exempted.emplace(), reader);
               });
}

// Answers its code.
static int SavePendingBill(const TSale &sale, int table)
{
    TClientDoc bill = sale.doc;
    bill.tables = TDocTables::PendingBills;
    bill.table = table;
    bill.issue.user = CurrentUserCode();
    bill.state = sale.settleAtIssue ? DocState::Settled : DocState::Open;
    bill.settled = bill.totals.total;
    DropBlankLines(bill.lines);
    InsertClientDoc(bill);

    const TLineVAT exemption = sale.exemption.value_or(TLineVAT());
    TColumnWriter writer;
    SaleColumns(sale, writer);
    writer.columns.Add({{"TXT_IVAISE", exemption.exemption},
                        {"TXT_IVAISE_COD", exemption.exemptionCode},
                        {"IVA_REGION", exemption.region}});
    for (size_t i = 0; i < sale.discounts.size(); ++i) {
        if (sale.discounts[i].repeated)
            writer.columns.Set(RepeatedDiscountColumn(i), sale.discounts[i].percent);
    }
    UpdateRow("DOC_CAB_CLI_TMP", {{"CODIGO_DOCUMENTO", bill.code}}, writer.columns);
    const QString side = BringsGoodsIn(bill.type) ? "NS_DOC_ENT" : "NS_DOC_SAI";
    for (const TDocLine &line : bill.lines.rows) {
        SaveLineMemory(line, {{"CODIGO_DOCUMENTO", bill.code}, {"CODIGO_DUMP", line.code}});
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

// Under a code of its own, so that an earlier session that still shows the bill cannot end it.
static int HoldResumedBill(const TSale &sale, int table)
{
    const int code = SavePendingBill(sale, table);
    ExecSQL("UPDATE DOC_CAB_CLI_TMP SET DCC_EDIT_DATE = " + SessionStart + " WHERE CODIGO_DOCUMENTO = :CONTA",
            {{"UTILIZADOR", CurrentUserCode()}, {"CONTA", code}});
    return code;
}

// A price list that is gone by now leaves the client's in its place.
static void TakeChoices(TSale &sale, const TSale &parked)
{
    ApplyTerms(sale, {.priceList = parked.priceList});
    if (parked.proposedMode != 0)
        sale.proposedMode = parked.proposedMode;
    sale.referenceKind = parked.referenceKind;
    sale.referencedDoc = parked.referencedDoc;
    sale.emissionReason = parked.emissionReason;
    sale.settleAtIssue = parked.doc.state == DocState::Settled && sale.OffersSettlement();
    TSeriesChoice &series = sale.series;
    series.copiedSeries = parked.series.copiedSeries;
    series.copiedNumber = parked.series.copiedNumber;
    // Another series may mean another VAT regime: where the bill's own is no longer offered, the user has to choose.
    if (const int own = parked.series.chosenId)
        series.chosenId = std::ranges::count(series.offered, own, &TSeries::id) != 0 ? own : 0;
}

// The bill's header and lines, in a sale of today.
static void TakeDoc(TSale &sale, const TSale &parked)
{
    const TClientDoc &fresh = sale.doc;
    TClientDoc bill = parked.doc;
    bill.tables = fresh.tables;
    bill.code = 0;
    bill.series = 0;
    bill.state = fresh.state;
    bill.associated = 0;
    bill.table.reset();
    bill.issue = fresh.issue;
    bill.edited = {};
    bill.settled = {};
    bill.client = fresh.client;
    bill.issueDate = fresh.issueDate;
    bill.dueDate = std::max(bill.dueDate, bill.issueDate);
    // A start that was only proposed, or that went by while the bill waited, gives way to the new proposal.
    if (bill.transportStart == parked.proposedStart
        || (sale.InRecovery() ? bill.transportStart.date() < bill.issueDate : bill.transportStart < ServerNow()))
        bill.transportStart = fresh.transportStart;
    if (fresh.lines.pricing.includesVAT)
        bill.lines = WithVAT(bill.lines);
    for (TDocLine &line : bill.lines.rows) {
        line.code = 0;
        sale.imported |= line.source.doc != 0;
        if (line.vat.region.isEmpty() && !line.IsText())
            line.vat.region = GetCompanyTaxRegion();
    }
    sale.doc = std::move(bill);
    if (sale.doc.paymentTerm != 0)
        SetPaymentTerm(sale, sale.doc.paymentTerm);
    Faz_Total_FIM(sale);
}

static void TakeRepeatedDiscounts(TSale &sale, const TRow &bill)
{
    for (size_t i = 0; i < sale.discounts.size(); ++i) {
        // Those of the last line may still be repeated.
        for (const TDocLine &line : sale.doc.lines.rows) {
            if (!line.IsText() && !line.IsEcoTax())
                sale.discounts[i].percent = line.discounts[i];
        }
        if (const QVariant percent = bill.Value(RepeatedDiscountColumn(i)); !percent.isNull())
            sale.discounts[i] = {true, percent.toDouble()};
    }
}

// False when the bill is gone.
static bool LoadPendingBill(TSale &sale, int code, TAsk &ask)
{
    auto bill = LoadClientDoc(code, TDocTables::PendingBills);
    const auto more = ReadRow("SELECT * FROM DOC_CAB_CLI_TMP WHERE CODIGO_DOCUMENTO = :CONTA", {{"CONTA", code}});
    if (!bill || !more)
        return false;
    LoadLineMemory(bill->lines, code);
    TSale parked{.doc = *bill};
    const TColumnReader reader(*more);
    SaleColumns(parked, reader);
    Carrega_Cliente(sale, bill->client, ask);
    TakeChoices(sale, parked);
    TakeDoc(sale, parked);
    TakeRepeatedDiscounts(sale, *more);
    if (const QString reason = more->Text("TXT_IVAISE_COD"); !reason.isEmpty()) {
        // Earlier versions parked exempt lines as taxed ones with the reason's code.
        for (TDocLine &line : sale.doc.lines.rows) {
            if (line.exempted || line.vat.rate == 0)
                continue;
            if (line.vat.exemptionCode.isEmpty())
                line.exempted = line.vat;
            line.vat.exemptionCode.clear();
        }
        Exempt(sale, {0, more->Text("TXT_IVAISE"), reason, more->Text("IVA_REGION")});
    }
    return true;
}

// A server may commit and be lost before it can say so. The sale would then be parked and still in the form.
static bool WasSwappedAfterAll(int written, const TPostingLocks &locks, TAsk &ask)
{
    do {
        try {
            bool swapped = false;
            // Under the locks, which the lost connection holds until its transaction has ended.
            const TVerdict givenUp = RunPosting(locks, [&](const QDateTime &) -> TVerdict {
                swapped =
                    RowExists("SELECT 1 FROM DOC_CAB_CLI_TMP WHERE CODIGO_DOCUMENTO = :CONTA", {{"CONTA", written}});
                return {};
            });
            return !givenUp && swapped;
        } catch (const EDatabaseError &error) {
            if (error.GetKind() != EDatabaseError::ConnectionLost)
                throw;
        }
    } while (
        ask.Confirm("A ligação ao servidor perdeu-se durante a troca. Se desistir, esta conta pode ficar em duplicado."
                    "\r\rTentar de novo?"));
    return false;
}

TVerdict SwapPendingBill(TSale &sale, const TBillSlot &slot, TAsk &ask)
{
    const TRefusal changed{"As contas pendentes foram alteradas noutro posto.\r\rVolte a escolher."};
    TSale next = NewSale({.type = sale.Type(), .recoveryDate = sale.recoveryDate}, ask);
    if (std::ranges::count(next.series.offered, sale.series.chosenId, &TSeries::id) != 0)
        next.series.chosenId = sale.series.chosenId;
    if (slot.bill != 0 && !LoadPendingBill(next, slot.bill, ask))
        return changed;

    // An empty slot has no row to lock. The lock of sales tickets, which are no longer issued, stands in for all slots.
    const TPostingLocks locks{.numbering = {ClientType::SalesTicket}, .pendingBills = {slot.bill, sale.resumedBill}};
    int written = 0;
    const auto swap = [&](const QDateTime &) -> TVerdict {
        if (!IsAsRead(sale.Type(), slot))
            return changed;
        if (const TVerdict refusal = EndResumedBill(sale))
            return refusal;
        if (IsWorthParking(sale))
            written = SavePendingBill(sale, slot.table);
        if (slot.bill == 0)
            return {};
        // After a login elsewhere the sale's own stored copy waits there too.
        if (!DeleteBill(slot.bill))
            return changed;
        written = next.resumedBill = HoldResumedBill(next, slot.table);
        return {};
    };
    try {
        if (const TVerdict refusal = RunPosting(locks, swap))
            return refusal;
    } catch (const EDatabaseError &) {
        if (written == 0 || !WasSwappedAfterAll(written, locks, ask))
            throw;
    }
    sale = std::move(next);
    return {};
}

QString ParkForNextLogin(TSale sale)
{
    if (sale.unconfirmed && !sale.IsTemplate() && WasCommitted(*sale.unconfirmed))
        return "O documento que estava a ser emitido ficou guardado, com o nº "
               + FormatDocNumber(sale.unconfirmed->issue.number) + '.';
    sale.unconfirmed.reset();
    if (!OffersPendingBills(sale) || !IsWorthParking(sale))
        return {};
    const TBillSlots places = ReadBillSlots(sale.Type());
    // By now the user's next session may see the stored copy in its slot.
    const auto free = std::ranges::find_if(
        places, [&sale](const TBillSlot &slot) { return slot.bill == 0 || slot.bill == sale.resumedBill; });
    const TVerdict taken = RunPosting({.pendingBills = {sale.resumedBill}}, [&](const QDateTime &) -> TVerdict {
        if (const TVerdict refusal = EndResumedBill(sale))
            return refusal;
        SavePendingBill(sale, free == places.end() ? TableAt(1) : free->table);
        return {};
    });
    // Its first sentence says who has the bill now; the rest is for somebody who stays.
    if (taken)
        return taken->text.section('\r', 0, 0);
    return "O documento que estava a ser escrito está em \"Pendentes\", num documento novo do tipo \""
           + DocTypeName(sale.Type()) + '"' + (free == places.end() ? ", assim que lá houver um lugar livre." : ".");
}

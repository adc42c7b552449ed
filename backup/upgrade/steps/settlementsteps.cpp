/*
 * Rewrites client documents, their lines and the clients' balances directly in the database, so
 * that settlements kept in older forms take the present one. SetState carries most changes of
 * state and leaves cancelled documents alone. TurnSettlementsIntoLines moves what a receipt's
 * header said about settled documents into rows of DOC_DUMP_CLI; DropRepeatedSettlements then
 * reads such rows, removes repeats and gives back what they had settled. BalanceCompensations adds
 * the second line to compensations that have just one. The order of the calls is set by the table
 * in steps.cpp.
 */
#include "backup/upgrade/steps/settlementsteps.h"

#include "backup/upgrade/conversionrun.h"
#include "frame/company/doctypes.h"

namespace Upgrade {

using namespace ClientType;

static const QString OfReceipts = "CODIGO_TIPO IN " + SQLList(ClientType::Receipts);
static const QString NotCancelled = "CODIGO_ESTADO <> " + QString::number(DocState::Cancelled);
// Receipts had no time of registration. The last second of their day puts them after what they settle.
static const QString AtEndOfDay = "DATA_REGISTO = DATEADD(86399 SECOND TO DATA_EMISSAO)";

// The condition is joined with AND and not bracketed, so a top-level OR in it would get past the
// guard and change cancelled documents too.
static void SetState(TDocState state, const QString &condition)
{
    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = :ESTADO WHERE " + NotCancelled + " AND " + condition,
            {{"ESTADO", state}});
}

// The balance is the sum of total less settled over the unsettled documents, with credit notes
// counted negative. A document of 100 with 30 settled and an open credit note of 20 give 70 - 20 =
// 50. COALESCE gives 0 to clients without such documents.
void ComputeClientCredit(TConversionRun &)
{
    ExecSQL(
        "UPDATE CLIENTES C SET CREDITO_ACTUAL = (SELECT COALESCE(SUM("
        "IIF(CODIGO_TIPO = :CREDITO, -1, 1) * (VALOR_TOTAL1 - VALOR_LIQUIDADO1)), 0) FROM DOC_CAB_CLI"
        " WHERE CODIGO_CLIENTE = C.CODIGO_CLIENTE AND ID_EMPRESA + 0 = C.ID_EMPRESA AND CODIGO_TIPO + 0 IN "
            + SQLList(ClientType::Owed) + " AND CODIGO_ESTADO IN " + SQLList(DocState::Unsettled) + ")",
        {{"CREDITO", CreditNote}});
}

void SettleDocsWithoutValue(TConversionRun &)
{
    SetState(DocState::Settled, "ABS(VALOR_TOTAL1) < 0.005 AND CODIGO_TIPO IN " + SQLList(ClientType::Invoicing));
}

static void AddSettlingLine(int receipt, int settled, long double amount)
{
    InsertRow("DOC_DUMP_CLI",
              {{"CODIGO_DOCUMENTO", receipt}, {"DOC_ASS", settled}, {"SUB_TOTAL1", amount}, {"RET", 0}});
}

// The header named the settled document, or with a negative number a group of them.
static void TurnIntoLines(const TRow &receipt)
{
    const int code = receipt.Int("CODIGO_DOCUMENTO");
    const int settled = receipt.Int("DOC_ASS");
    QString changes = AtEndOfDay + ", DOC_ASS = 0, DOC_ASS_REC = 0";
    // An old receipt of 50 for document 812 becomes a compensation with two lines, 50 for 812 and
    // 50 for document 0, and a header total of 0.
    if (receipt.Int("CODIGO_TIPO") == OldReceipt) {
        AddSettlingLine(code, settled, receipt.Number("VALOR_TOTAL1"));
        AddSettlingLine(code, 0, receipt.Number("VALOR_TOTAL1"));
        changes += ", VALOR_TOTAL1 = 0, VALOR_LIQUIDADO1 = 0, CODIGO_TIPO = " + QString::number(Compensation);
    } else if (settled > 0) {
        AddSettlingLine(code, settled, receipt.Number("VALOR_TOTAL1"));
    } else {
        // The parts of a group are found by company and by the negative number itself, and each
        // brings its own amount.
        for (const TRow &part : ReadRows("SELECT RA_DOC_ASS, RA_VALOR_LIQUIDADO1 FROM RECIBOS_AGRUP"
                                         " WHERE RA_ID_EMPRESA = :EMPRESA AND RA_CODIGO_DOCUMENTO = :GRUPO",
                                         {{"EMPRESA", receipt.Int("ID_EMPRESA")}, {"GRUPO", settled}}))
            AddSettlingLine(code, part.Int("RA_DOC_ASS"), part.Number("RA_VALOR_LIQUIDADO1"));
    }
    ExecSQL("UPDATE DOC_CAB_CLI SET " + changes + " WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", code}});
}

void TurnSettlementsIntoLines(TConversionRun &run)
{
    const QString kind = "(SELECT SRS_TIPO FROM DOC_SERIES WHERE SRS_ID = DCC_SRS_ID)";
    run.UpdateDocs("CODIGO_SUBTIPO = " + kind, "CODIGO_SUBTIPO = 0 AND " + kind + " <> 0");
    const QString bothKinds = "CODIGO_TIPO IN " + SQLList({Receipt, OldReceipt});
    // This has to come before the loop, which turns old receipts into compensations that bothKinds
    // no longer matches.
    SetState(DocState::Settled, bothKinds);
    const std::vector<TRow> receipts = ReadRows(
        "SELECT CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, DOC_ASS, VALOR_TOTAL1 FROM DOC_CAB_CLI"
        " WHERE DOC_ASS <> 0 AND "
        + bothKinds + " ORDER BY CODIGO_DOCUMENTO");
    qint64 done = 0;
    for (const TRow &receipt : receipts) {
        run.ChangeDoc(receipt.Int("CODIGO_DOCUMENTO"), [&receipt] { TurnIntoLines(receipt); });
        run.Advance(++done, std::ssize(receipts));
    }
    // The loop reads the groups from this table, so it can be emptied only now.
    ExecSQL("DELETE FROM RECIBOS_AGRUP");
    run.UpdateDocs(AtEndOfDay, OfReceipts + " AND DATA_REGISTO = DATA_EMISSAO");
}

// Only a document that is still partly open can be told to have been settled once too often.
static void UndoSettlement(const TRow &line)
{
    if (line.Int("CODIGO_ESTADO") != DocState::PartlySettled)
        return;
    const long double amount = line.Number("SUB_TOTAL1");
    ExecSQL("UPDATE DOC_CAB_CLI SET VALOR_LIQUIDADO1 = VALOR_LIQUIDADO1 - :VALOR WHERE CODIGO_DOCUMENTO = :DOC",
            {{"VALOR", amount}, {"DOC", line.Int("DOC_ASS")}});
    // Settling less leaves more to pay, so the balance rises by the amount, or falls by it for a
    // credit note, with the same signs as in ComputeClientCredit.
    ExecSQL(
        "UPDATE CLIENTES SET CREDITO_ACTUAL = CREDITO_ACTUAL + :VALOR WHERE CODIGO_CLIENTE = :CLIENTE",
        {{"VALOR", line.Int("CODIGO_TIPO") == CreditNote ? -amount : amount}, {"CLIENTE", line.Int("CODIGO_CLIENTE")}});
}

void DropRepeatedSettlements(TConversionRun &run)
{
    std::optional<TRow> first;  // of the lines of one receipt that follow each other about one document
    bool repeats = false;
    for (const TRow &line :
         ReadRows("SELECT L.CODIGO_DUMP, L.CODIGO_DOCUMENTO, L.DOC_ASS, L.SUB_TOTAL1, D.CODIGO_ESTADO, D.CODIGO_TIPO,"
                  " D.CODIGO_CLIENTE FROM DOC_CAB_CLI R JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = R.CODIGO_DOCUMENTO"
                  " LEFT JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = L.DOC_ASS WHERE R."
                  + OfReceipts + " ORDER BY L.CODIGO_DUMP")) {
        const auto same = [&](const char *column) { return first->Value(column) == line.Value(column); };
        // Another receipt or document starts a new run, whose first line is kept. Of two lines of
        // 40 for document 812 in a row, the second is deleted, and its 40 is taken back if 812 is
        // partly settled.
        if (!first || !same("CODIGO_DOCUMENTO") || !same("DOC_ASS")) {
            first = line;
            repeats = false;
        } else if (repeats || same("SUB_TOTAL1")) {
            run.ChangeDoc(line.Int("CODIGO_DOCUMENTO"),
                          [&line] { DeleteRow("DOC_DUMP_CLI", {{"CODIGO_DUMP", line.Int("CODIGO_DUMP")}}); });
            if (!std::exchange(repeats, true))
                UndoSettlement(line);
        }
    }
}

void FillReceiptTaxNumbers(TConversionRun &run)
{
    run.UpdateDocs(
        "CLIENTE_NIF = (SELECT CONTRIBUINTE FROM CLIENTES WHERE CODIGO_CLIENTE = DOC_CAB_CLI.CODIGO_CLIENTE)",
        OfReceipts + " AND COALESCE(CLIENTE_NIF, '') = ''");
}

void CloseAccountEntries(TConversionRun &)
{
    SetState(DocState::Closed, "CODIGO_TIPO IN " + SQLList({DebitEntry, CreditEntry}));
}

void BalanceCompensations(TConversionRun &run)
{
    // SINGULAR picks compensations with exactly one line, so those to which TurnIntoLines gave two
    // are passed over, and so are those balanced before.
    for (const TRow &line :
         ReadRows("SELECT L.* FROM DOC_CAB_CLI D JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                  " WHERE D.CODIGO_TIPO = :COMPENSACAO AND L.DOC_ASS + 0 > 0"
                  " AND SINGULAR(SELECT 1 FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO)"
                  " ORDER BY D.CODIGO_DOCUMENTO",
                  {{"COMPENSACAO", Compensation}})) {
        TParams counterpart = line.Columns();
        // The copy must not carry the number of the line it is made from.
        counterpart.remove("CODIGO_DUMP");
        counterpart.Set("DOC_ASS", 0);
        run.ChangeDoc(line.Int("CODIGO_DOCUMENTO"), [&counterpart] { InsertRow("DOC_DUMP_CLI", counterpart); });
    }
}

void RestateCreditNotes(TConversionRun &)
{
    const QString notes = "CODIGO_TIPO = " + QString::number(CreditNote);
    SetState(DocState::Open, notes + " AND VALOR_TOTAL1 > 0 AND VALOR_LIQUIDADO1 = 0");
    // A note of 100 with 120 settled is cut to 100. Notes already in the settled state are left
    // out and keep their amounts.
    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = :LIQUIDADO, VALOR_LIQUIDADO1 = VALOR_TOTAL1 WHERE " + notes
                + " AND " + NotCancelled
                + " AND CODIGO_ESTADO <> :LIQUIDADO AND (VALOR_TOTAL1 = 0 OR VALOR_LIQUIDADO1 >= VALOR_TOTAL1)",
            {{"LIQUIDADO", DocState::Settled}});
    SetState(DocState::PartlySettled, notes + " AND VALOR_LIQUIDADO1 > 0 AND VALOR_LIQUIDADO1 < VALOR_TOTAL1");
}

void ReopenAssociatedInvoices(TConversionRun &)
{
    const QString closed = "CODIGO_TIPO IN " + SQLList({Invoice, SimplifiedInvoice})
                           + " AND CODIGO_ESTADO = " + QString::number(DocState::Closed);
    // Each call takes its documents out of the closed state, so the next sees only the rest. Of
    // invoices of 100, one with 0 settled opens, one with 99.997 is settled although it is also
    // below its total, and one with 60 is partly settled.
    SetState(DocState::Open, closed + " AND VALOR_LIQUIDADO1 = 0");
    SetState(DocState::Settled, closed + " AND ABS(VALOR_TOTAL1 - VALOR_LIQUIDADO1) < 0.005");
    SetState(DocState::PartlySettled, closed + " AND VALOR_LIQUIDADO1 < VALOR_TOTAL1");
}

}  // namespace Upgrade

/*
 * Checks that a client document comes back from the database equal to what was stored, and that an
 * edit touches only what it changed. Both tests start from the same sample, insert it, and go on
 * with the codes that the insert filled in.
 */
#include "documents/clientdoc.h"
#include "frame/start/session.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

static TClientDoc Sample(TDocTables tables)
{
    TClientDoc doc{.tables = tables,
                   .type = ClientType::Invoice,
                   .issueDate = QDate(2026, 3, 2),
                   .issue = {.number = 2601000123},
                   .name = "Conceição & Filhos",
                   .delivery = {"Rua do Ouro, 1", "Porto", "4000-001", 7},
                   .sendState = 0};
    doc.exemptDiscounts[2] = {5, {1.5, 3}};
    doc.lines = {
        {{.description = "Martelo", .quantity = 2, .price = {10, 20}, .vat = {23, "", "", "PT"}, .movesStock = true},
         {.description = "Entregar de manhã"}},
        {.exchangeRate = 2}};
    // The line totals have to be there before SaleTotals adds them up.
    Faz_Total(doc.lines.rows[0], doc.lines.pricing);
    doc.totals = SaleTotals(doc.lines);
    SetCurrentCompanyId(1);
    NoteIssuer(doc, QDateTime(doc.issueDate, QTime(9, 30)));
    return doc;
}

TEST(ClientDoc, LoadsAsItWasStored)
{
    const TTestDatabase database;
    // The same document goes through each set of tables; the fields set below are added just for
    // the tables they are tested with.
    for (const TDocTables tables : {TDocTables::Issued, TDocTables::Subscriptions, TDocTables::PendingBills}) {
        SCOPED_TRACE(TableSuffix(tables).toStdString());
        TClientDoc doc = Sample(tables);
        if (tables == TDocTables::Issued)
            doc.eInvoice.contract = "C-17";
        if (tables == TDocTables::Subscriptions)
            doc.subscriptionCreated = doc.issue.moment;
        InsertClientDoc(doc);
        EXPECT_TRUE(LoadClientDoc(doc.code, tables) == doc);
        EXPECT_FALSE(LoadClientDoc(doc.code + 1, tables));
    }
    // The second sample line is only text, so its quantity, price and VAT must be stored as NULL
    // and not as zeros.
    EXPECT_TRUE(RowExists("SELECT 1 FROM DOC_DUMP_CLI WHERE QUANTIDADE IS NULL AND PRECO1 IS NULL AND IVA IS NULL"));
    EXPECT_TRUE(RowExists("SELECT 1 FROM DOC_CAB_CLI WHERE DCC_APP_VER > 143")) << "else lost lines go unnoticed";
}

TEST(ClientDoc, AnEditKeepsLineCodesAndWhatOthersWrote)
{
    const TTestDatabase database;
    TClientDoc stored = Sample(TDocTables::Issued);
    InsertClientDoc(stored);
    // This happens behind the back of both copies in memory, where printed is still unset. A
    // header update that wrote every field would undo it.
    ExecSQL("UPDATE DOC_CAB_CLI SET DCC_PRINTED = 1");

    TClientDoc doc = stored;
    doc.notes = "Urgente";
    doc.lines = WithVAT(doc.lines);
    // Two pieces at 10 are 20, and with 23% VAT 24.6. The lines are saved in this form but must
    // load as 20 again.
    EXPECT_EQ(doc.lines.rows[0].subTotal.first, 24.6);
    // The new line carries no code, so it has to get one above the old line's, while the untouched
    // first line keeps its own.
    doc.lines.rows[1] = {.description = "Entregar à tarde"};
    UpdateClientDocHeader(stored, doc);
    ReplaceClientDocLines(doc);

    const TClientDoc loaded = LoadClientDoc(doc.code).value();
    EXPECT_TRUE(loaded.printed);
    EXPECT_EQ(loaded.notes, "Urgente");
    ASSERT_EQ(loaded.lines.rows.size(), 2u);
    EXPECT_EQ(loaded.lines.rows[0].code, stored.lines.rows[0].code);
    EXPECT_EQ(loaded.lines.rows[0].subTotal.first, 20);
    EXPECT_GT(loaded.lines.rows[1].code, stored.lines.rows[1].code);
}

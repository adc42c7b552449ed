/*
 * Checks the rules that decide what a user may change in a sale, without opening a form. The first
 * test asks for every column of a single line whether its cell can be edited, and whether the line
 * can be deleted. The second takes stored documents of several types and states and lists which
 * parts SaleAccess() leaves open. Both write the answers as a short text, so that a wrong rule
 * shows at once in the comparison.
 */
#include "sales/form/saleaccess.h"

#include <gtest/gtest.h>

using namespace ClientType;

TEST(SaleAccess, CellsOfALine)
{
    // A line that was taken from another document, with a quantity of 5 still open there. The
    // import texts below have the same document but no open quantity.
    const TLineSource taken{.associated = 7, .doc = 7, .line = 70, .open = 5};
    const struct
    {
        const char *name;
        TClientType type;
        bool mayChangePrices;
        TDocLine line;
        // Position 0 is column 0: in "xx..xx......." columns 0, 1, 4 and 5 can be edited. A new
        // column needs one more mark in every case.
        const char *editable;  // one mark for each column
        bool deletable;
    } cases[] = {
        {"a line of one's own", Invoice, true, {.quantity = 1}, "xxxxxxxxxxx..", true},
        {"a cashier's", Invoice, false, {.quantity = 1}, "xx..xx.......", true},
        {"a recycling tax", Invoice, true, {.quantity = 1, .kind = TLineKind::Tax}, ".........x...", false},
        {"a component", Invoice, true, {.quantity = 1, .kind = TLineKind::Component}, "xxxxxxxxxxx..", true},
        {"the end of a composition",
         Invoice,
         true,
         {.description = QChar(QChar::Nbsp), .kind = TLineKind::Component},
         ".............",
         false},
        {"imported", Invoice, true, {.quantity = 1, .source = taken}, "....x........", true},
        {"imported text", Invoice, true, {.source = {.associated = 7, .doc = 7, .line = 71}}, ".............", true},
        {"imported, with a slip of the quantity",
         Invoice,
         true,
         {.quantity = 0, .price = {10, 10}, .source = taken},
         "....x........",
         true},
        {"imported into a pro-forma", ProForma, true, {.quantity = 1, .source = taken}, "..xxxxxxxxx..", true},
        {"the title of an import", Invoice, true, {.source = {.associated = 7}}, ".............", true},
        {"that of a note's invoice", DebitNote, true, {.source = {.associated = 7}}, ".............", false},
        {"credited", CreditNote, true, {.quantity = 1, .source = taken, .reason = "Troca"}, "....x........", true},
        {"credited without a reason", CreditNote, true, {.quantity = 1, .source = taken}, ".............", true},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // The sale holds just this line, hence row 0 for IsLineDeletable().
        const TSale sale{.doc = {.type = c.type, .lines = {{c.line}}}, .mayChangePrices = c.mayChangePrices};
        std::string editable;
        for (int column = 0; column < SaleColumn::Count; ++column)
            editable += IsCellEditable(sale, c.line, column) ? 'x' : '.';
        EXPECT_EQ(editable, c.editable);
        EXPECT_EQ(IsLineDeletable(sale, 0), c.deletable);
    }
}

// A document's type, whether it was printed, its transport code and the state of its sending
// decide together. The same state 1007 leaves a transport guide nothing but its code, while an
// invoice keeps its address, places, vehicle and start.
TEST(SaleAccess, WhatAnEditMayStillChange)
{
    const struct
    {
        const char *name;
        TClientDoc stored;
        // The names of the open parts in the order of the list below, each with a space behind it,
        // also the last.
        const char *open;
    } cases[] = {
        {"an invoice", {.type = Invoice}, "address places vehicle start "},
        {"a printed invoice", {.type = Invoice, .printed = true}, ""},
        {"a printed quote", {.type = Quote, .printed = true}, "places "},
        {"a supplier order, printed or not",
         {.type = SupplierOrder, .printed = true},
         "lines client address places vehicle start "},
        {"a guide that waits for its code", {.type = TransportGuide}, "address places vehicle start code "},
        {"a printed one", {.type = TransportGuide, .printed = true}, "start code "},
        {"one whose answer was lost", {.type = TransportGuide, .sendState = 1007}, "code "},
        {"a duplicate without its code", {.type = TransportGuide, .sendState = -3}, "code "},
        {"one that was turned down for now", {.type = TransportGuide, .sendState = 50}, "address places code "},
        {"an invoice whose answer was lost", {.type = Invoice, .sendState = 1007}, "address places vehicle start "},
        {"one that was only noted", {.type = TransportGuide, .sendState = -100}, ""},
        {"one that was sent", {.type = TransportGuide, .transportCode = "123", .sendState = 0}, ""},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TClientDoc stored = c.stored;
        // Given to every case alike, so that the cases differ in nothing but the fields they name.
        stored.issueDate = QDate(2024, 3, 5);
        stored.transportStart = QDateTime(stored.issueDate, QTime(15, 30));
        // The document and the one it was loaded from are equal, as right after opening, before
        // anything was typed.
        const TSaleAccess access = SaleAccess({.mode = TSaleMode::Edit, .doc = stored, .loaded = stored});
        std::string open;
        for (const auto &[name, allowed] : {std::pair{"lines ", access.lines},
                                            {"client ", access.client},
                                            {"address ", access.typedAddress},
                                            {"places ", access.chosenAddress},
                                            {"vehicle ", access.vehicle},
                                            {"start ", access.transportStart},
                                            {"code ", access.transportCode}})
            open += allowed ? name : "";
        EXPECT_EQ(open, c.open);
    }
}

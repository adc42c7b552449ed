/*
 * Opens the listings on the trade of SmallBusinessTest and compares rows, totals and printed pages
 * with sums worked out by hand. TReadReport opens a listing with its questions already answered,
 * while ShowReport goes through the questions, whose answers must be prepared before the call. The
 * last test keeps two windows on the same receipts, to see what a cancellation in one means for
 * the other.
 */
#include "frame/dialogs/grldatade_adlg.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/listgrid.h"
#include "tests/reports/smallbusiness.h"
#include "tests/support/eventually.h"

#include <QLabel>

class Listings : public SmallBusinessTest
{
protected:
    static QPageLayout::Orientation Orientation()
    {
        // The orientation is read by setting another: GrlPrinterSet answers the one it replaces.
        // The second call puts that back, so asking changes nothing.
        const QPageLayout::Orientation now = GrlImpres->GrlPrinterSet(QPageLayout::Portrait);
        GrlImpres->GrlPrinterSet(now);
        return now;
    }
};

// A mistake in a column that is not shown at first, or in its choices, would wait for the user who asks for it.
TEST_F(Listings, EveryColumnCanBeReadAndGivenACondition)
{
    Trade();
    for (const TReportEntry &entry : AllReports()) {
        if (!entry.listing)
            continue;
        SCOPED_TRACE(entry.keys.first().toStdString());
        const TReadReport report(entry.keys.first(), March);
        TGrlEdicao &list = *report.window;
        ASSERT_TRUE(list.QueryEdicao->Active());
        QStringList fields;
        for (const TEditField &field : list.EditFields) {
            // Fields are found by name, so a name that occurs twice would leave the second column
            // out of reach.
            EXPECT_FALSE(fields.contains(field.name)) << qPrintable(field.name);
            fields << field.name;
            // Running the lookup's query is the check: faulty SQL fails here.
            if (field.HasLookup())
                ReadRows(field.lookup);
            // Conditions are collected for the columns first and take effect together in
            // ApplyShape, after the rows were read without them.
            if (field.InGrid() && field.type != TFieldType::Blob)
                list.EditConsulta->SetFldConsInit(field.name, "*1*", {});
        }
        report.Rows(fields);
        list.ApplyShape();
    }
}

TEST_F(Listings, AskBeforeTheyReadAndLeaveThePrintedPageAsItWas)
{
    Trade();
    GrlImpres->GrlPrinterSet(QPageLayout::Portrait);
    for (const char *key : {"DocumentosPendentes1", "VendasAgrupadas1"}) {
        answers.Expect("", "Cancelar");
        ShowReport({.key = key});
    }
    answers.Expect("Vendas [Consulta]", "Fechar");
    ShowReport({.key = "Vendas1"});
    ShowReport({.key = "vendas1"});

    ExpectWindow<TGrlDataDe_ADlg>("Em:", [](TGrlDataDe_ADlg &dialog) {
        // The dialog proposes the current day, 2 April. Going back to 31 March leaves out the
        // invoice of 1 April and the receipt of 2 April.
        EXPECT_EQ(dialog.Period().to, QDate(2026, 4, 2));
        dialog.dtA->SetDate({2026, 3, 31});
        Click(dialog.btOk);
    });
    std::string page;
    ExpectWindow<TGrlEdicao>("Em: " + DateText({2026, 3, 31}), [&](TGrlEdicao &list) {
        // The landscape page holds while the listing is open. Closing it must bring back the
        // portrait set at the start.
        EXPECT_EQ(Orientation(), QPageLayout::Landscape);
        SavePicture(&list, "listing-pending");
        page = Printed(list.btImprim, "listing-pending-print");
        list.close();
    });
    ShowReport({.key = "DocumentosPendentes1"});
    // At the end of March 100 + 57.24 + 11.30 - 12.30 = 156.24 is owed.
    EXPECT_THAT(page, testing::HasSubstr("156,24")) << "the debt of all";
    EXPECT_EQ(Orientation(), QPageLayout::Portrait);
}

TEST_F(Listings, ShowTheirTotalsAndPrintTheirPeriod)
{
    Trade();
    Issue(ClientType::SupplierOrder, supplier, {{hammer, 1, 1}});
    for (const char *key : {"VendasAgrupadas1", "Vendas1"}) {
        const TReadReport report(key, March);
        // The total arrives some time after the window, so it is waited for. March adds up to
        // 144.20 + 57.24 + 10.60 - 12.30 + 11.30 = 211.04; the cancelled invoice, the guide and
        // the order do not count.
        ASSERT_EVENTUALLY(report.window->findChild<QLabel *>("lbTotais")->text().contains("211,04"));
        SavePicture(report.window.get(), QString("listing-") + key);
    }
    EXPECT_THAT(Printed(TReadReport("Vendas1", March).window->btImprim, "listing-sales-print"),
                testing::HasSubstr("01-03-2026"));
    EXPECT_THAT(Printed(TReadReport("Encomendas2").window->btImprim, "listing-orders-print"),
                testing::HasSubstr("Estado: Em aberto"))
        << "a listing without totals";
}

TEST_F(Listings, ReceiptIsCancelledOnceAndStaysSelected)
{
    Trade();
    const TReadReport receipts("Recibos1", YearPeriod(2026));
    // Opened before the cancellation, so its rows still show the receipt as valid when it is
    // cancelled in the other window.
    const TReadReport elsewhere("Recibos1", YearPeriod(2026));
    TGrlEdicao &list = *receipts.window;
    SavePicture(&list, "listing-receipts");
    list.QueryEdicao->Last();
    ExpectInput("Indique o motivo de anulação", "", "Cheque devolvido");
    list.btReDef2->click();

    EXPECT_EQ(list.QueryEdicao->Value("DescEst"), "Anulado");
    EXPECT_FALSE(list.btReDef2->isEnabled());
    // The cancelled receipt of 57.24 keeps its row but leaves the total, where the 44.20 of 10
    // March remains.
    EXPECT_EQ(receipts.Total("ValDocRefPag"), 44.2);
    EXPECT_EQ(TReadReport("DocumentosPendentes1", March).Rows({"TOTDIV1"}), "100; 57.24; 11.3; -12.3");

    elsewhere.window->QueryEdicao->Last();
    // The old row still offers the button, so the refusal has to come from the current state of
    // the receipt. The garage's credit then counts the receipt's amount once: 57.24 + 12.30.
    answers.Expect("O documento já foi anulado.");
    elsewhere.window->btReDef2->click();
    EXPECT_NEAR(CreditInUse(garage), 57.24 + 12.3, 1e-6);

    list.QueryEdicao->First();
    EXPECT_TRUE(list.btReDef2->isEnabled());
    // The right is withdrawn while the window is open and its button enabled, so the click itself
    // must check it. A window opened afterwards has the button disabled from the start.
    InsertRow("USERSOUTROS", {{"UOUTCODUTILIZ", 1}, {"UOUTLUOUTID", 199}});
    answers.Expect("sem permissão");
    list.btReDef2->click();
    const TReadReport withheld("Recibos1", March);
    EXPECT_FALSE(withheld.window->btReDef2->isEnabled());
    answers.Expect("Recibo", [](QWidget *window) { window->close(); });
    withheld.window->btReDef1->click();
    EXPECT_FALSE(TReadReport("Recibos1", MonthPeriod(2026, 1)).window->btReDef1->isEnabled());
}

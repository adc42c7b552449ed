/*
 * Ranks clients, suppliers and articles over the trade of SmallBusinessTest, and checks the grid,
 * the chart and the printed page against sums from its table of documents. The tests fill a
 * ranking through its own fields, mostly by way of ShowMarch, and read the result from the window.
 * Amounts are net or with VAT depending on the ranking and its tick box, so the same documents
 * give different figures.
 */
#include "reports/rankings/mapasclidlg.h"
#include "reports/rankings/mapasforndlg.h"
#include "reports/rankings/rmovartqtddlg.h"
#include "tests/reports/smallbusiness.h"
#include "tests/support/eventually.h"

using testing::HasSubstr;

class Rankings : public SmallBusinessTest
{
protected:
    static void ShowMarch(TRankingDlg &window)
    {
        // Showing comes first because the dates are typed into the live fields. The window must
        // accept them in reverse order, and Enter in the second one starts the reading.
        window.show();
        // The wrong way round.
        Type(window.DocDataDe, "31-03-2026");
        Type(window.DocDataAte, "01-03-2026");
        QTest::keyClick(window.DocDataAte, Qt::Key_Return);
    }
};

TEST_F(Rankings, ClientsGoByTaxNumberWithoutTheFinalConsumer)
{
    KeepTwoCurrencies();
    Trade();
    TMapasCliDlg window(nullptr);
    // Before a date is typed the ranking holds only the invoice of 1 April.
    EXPECT_EQ(Shown(window.dbgDocum, {0, 1}), "(245678905) Oficina do Largo 12,30");
    ShowMarch(window);
    // The bakery has 144.20 - 12.30 + 11.30 = 143.20, and the second currency is twice that. The
    // final consumer's 10.60 has no tax number and stays out.
    EXPECT_EQ(Shown(window.dbgDocum, {0, 1, 2}),
              "(501964843) Padaria Central 143,20 286,40 $; (245678905) Oficina do Largo 57,24 114,48 $");
    SavePicture(&window, "best-clients");
    EXPECT_THAT(window.lbNota->text().toStdString(), HasSubstr("Só documentos com NIF"));
    const auto chart = Printed(window.btGrafico, "best-clients-chart");
    EXPECT_THAT(chart, HasSubstr("Data de 01-03-2026 até 31-03-2026 (só documentos com NIF"));
    EXPECT_TRUE(window.Chart().title.contains("percentagens do total dos que estão listados"));

    // From 5 March the bakery has just the credit note and the last invoice: -12.30 + 11.30 =
    // -1.00. A negative share makes no sense in a percentage, so the chart's title now speaks of
    // those above zero.
    Type(window.DocDataDe, "05-03-2026");
    const auto list = Printed(window.btImprimir, "best-clients-list");
    EXPECT_THAT(list, HasSubstr("Padaria Central -1,00"));
    EXPECT_THAT(list, HasSubstr("só documentos com NIF"));
    EXPECT_TRUE(window.Chart().title.contains("percentagens do total dos que estão acima de zero"));
}

TEST_F(Rankings, ADateTypedAtOnceReplacesTheProposedOne)
{
    TMapasCliDlg window(nullptr);
    window.show();
    // The keys must wait for the focus. They have to overwrite the proposed date, not be inserted
    // into it.
    ASSERT_EVENTUALLY(window.DocDataDe->hasFocus());
    QTest::keyClicks(window.DocDataDe, "01012025");
    EXPECT_EQ(window.DocDataDe->Date(), QDate(2025, 1, 1));
}

TEST_F(Rankings, SuppliersAreBoundedByValueAndType)
{
    Trade();
    OnMarch(20);
    TSupplier card = NewSupplier();
    card.name = "Selos do Sul";
    card.taxNumber = "503504564";
    card.type = "Serviços";
    Buy(SupplierType::Invoice, {{stamp, 170}}, WriteSupplier(card));

    TMapasFornDlg window(nullptr);
    ShowMarch(window);
    const auto values = [&window] { return Shown(window.dbgDocum, {3}); };
    // The first supplier has 110 + 60 - 6 = 164 net and 126.80 + 67.80 - 7.38 = 187.22 with VAT.
    // The stamps carry none and stay at 170, so the tick reverses the order.
    EXPECT_EQ(values(), "170,00; 164,00");
    window.chkComIVA->click();
    EXPECT_EQ(values(), "187,22; 170,00");
    SavePicture(&window, "best-suppliers");
    const struct
    {
        const char *least, *most, *type, *values;
    } cases[] = {{"187,22", "0", " ", "187,22"},
                 {"0", "180", " ", "170,00"},
                 {"171", "180", " ", ""},
                 {"0", "0", "SERVICOS", "170,00"}};
    for (const auto &c : cases) {
        Type(window.ValorDe, c.least);
        Type(window.ValorAte, c.most);
        Type(window.edFiltro, c.type);
        Click(window.btAtualizar);
        EXPECT_EQ(values(), c.values);
    }
}

TEST_F(Rankings, OfAPartlyGatheredPurchaseTheRestCounts)
{
    const int note = Buy(SupplierType::DebitNote, {{hammer, 1, 10}, {bread, 1, 50}});
    TPurchase invoice = Gathering(SupplierType::Invoice, {note});
    // One line of the note ends up in the invoice and the other stays with the note, so the totals
    // are worked out again before posting. Together they must give 10 + 50 = 60 net, or 12.30 + 53
    // = 65.30 with VAT, with no line lost or counted twice.
    ReleaseLines(invoice, {Bought(note).lines.rows.at(1).code});
    CalcTotais(invoice);
    Buy(invoice);
    TMapasFornDlg window(nullptr);
    ShowMarch(window);
    EXPECT_EQ(Shown(window.dbgDocum, {3}), "60,00");
    window.chkComIVA->click();
    EXPECT_EQ(Shown(window.dbgDocum, {3}), "65,30");
}

TEST_F(Rankings, ArticlesGoByProfitQuantityOrValue)
{
    Trade();
    const struct
    {
        TRMovArtQTDDlg::Mode mode;
        QList<double> values;
        const char *first, *printed;
    } cases[] = {
        {TRMovArtQTDDlg::TopSales, {36, 15, 10}, "Martelo de orelhas", "Intervalo de: 01-03-2026 até 31-03-2026"},
        {TRMovArtQTDDlg::ByQuantity, {15, 9, 6, 1}, "Pão de mistura", "Total 31"},
        {TRMovArtQTDDlg::ByValue, {90, 30, 30, 28}, "Martelo de orelhas", "Total 178,00"}};
    for (const auto &c : cases) {
        TRMovArtQTDDlg window(c.mode, nullptr);
        ShowMarch(window);
        const TChart &chart = window.DBChart1->Chart();
        EXPECT_THAT(chart.series[0].values, testing::Pointwise(testing::DoubleNear(1e-6), c.values));
        EXPECT_EQ(chart.labels.value(0), c.first);
        const QString picture = "best-articles-" + QString::number(c.mode);
        SavePicture(&window, picture);
        EXPECT_THAT(Printed(window.btImprimir, picture + "-printed"), HasSubstr(c.printed));
    }
}

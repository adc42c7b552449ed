/*
 * Checks that the count and amount an alert gives for the overview agree with the listing behind
 * it. The comparing tests write documents, batches or articles into a small business, move the day
 * on, and read the same alert twice: through CountAlert, and through TReadReport with the alert's
 * own report key and days. The last two tests go through the main form instead, where lines are
 * clicked or must tell of damaged data. The order matters: documents are issued first and the day
 * is set afterwards, so that they age.
 */
#include "mainwindow/alerts.h"

#include "mainwindow/mainform.h"
#include "mainwindow/menutree.h"
#include "mainwindow/overviewpage.h"
#include "purchases/account/supplieraccount.h"
#include "purchases/purchaseimport.h"
#include "tests/backup/damagedpages.h"
#include "tests/receivables/receivables.h"
#include "tests/reports/smallbusiness.h"
#include "tests/support/eventually.h"

using namespace ClientType;

using AlertListings = SmallBusinessTest;
using CashVATAlert = ReceivablesTest;

// The number must be one that Alerts() has, as the iterator found is dereferenced at once.
static const TAlert &Alert(int number)
{
    return *std::ranges::find(Alerts(), number, &TAlert::number);
}

// The listing is read with the alert's own days, so that both sides look at the same period.
static void ExpectCountedAndListed(int number, int count)
{
    const TAlert &alert = Alert(number);
    EXPECT_EQ(CountAlert(alert).count, count) << qPrintable(alert.report);
    EXPECT_EQ(TReadReport({.key = alert.report, .alertDays = alert.Days()}).Count(), count) << qPrintable(alert.report);
}

// The overview's sum may be off by a millionth, while the listing's total must be equal to the
// last digit. The field is passed in because the listings keep their totals under different names.
static void ExpectSameAmount(int number, const QString &field, double amount)
{
    const TAlert &alert = Alert(number);
    EXPECT_NEAR(CountAlert(alert).amount, amount, 1e-6) << qPrintable(alert.report);
    EXPECT_EQ(TReadReport({.key = alert.report, .alertDays = alert.Days()}).Total(field), amount);
}

// The overview has quicker statements of its own.
TEST_F(AlertListings, ShowWhatTheOverviewCounted)
{
    Trade();
    Issue(ReturnNote, bakery, {{hammer, 1}});
    UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", NewBatch(wine)}}, {{"LOTE_QTD", 1}});
    UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", NewBatch(bread)}}, {{"LOTE_QTD", 1000}});
    // Seven days before the last day set below, the 30th. What is issued on the 24th is only six
    // days old by then.
    SetDay({2026, 6, 23});
    Issue(DeliveryGuide, garage, {{hammer, 1}});
    SetDay({2026, 6, 24});
    // These two are a day too young.
    Issue(DeliveryGuide, garage, {{hammer, 5}});
    Issue(Order, garage, {{hammer, 5}});
    SetDay({2026, 6, 30});
    Issue(Invoice, bakery, {{hammer, 2}});
    Issue(Invoice, garage, {{hammer, 3}});
    // Comes back as the single entry of 5 in alert 14.
    Owe(5);
    SetArticle(hammer, {{"STOCK_MINIMO", 500}});
    SetArticle(stamp, {{"STOCK_EXISTENTE", -1}, {"STOCK_MINIMO", -1}});

    // Rows without an amount field are compared by their count alone. Alert 12 has one document
    // more than alert 11 and 36.90 more, which is what the garage's three hammers cost at 12.30
    // each.
    const struct
    {
        int alert;
        int count;
        const char *amountField = nullptr;
        double amount = 0;
    } cases[] = {{10, 1, "TOTDIV1", 24.6},
                 {11, 5, "TOTDIV1", 135.9},
                 {12, 6, "TOTDIV1", 172.8},
                 {8, 3, "TOTDOC1", 11.3},
                 {14, 1, "TOTDIV1", 5},
                 {15, 3, "TOTDIV1", 97.62},
                 {16, 3, "TOTDIV1", 97.62},
                 {7, 1},
                 {4, 3},
                 {5, 1},
                 {1, 1},
                 {2, 1}};
    for (const auto &c : cases) {
        const TAlert &alert = Alert(c.alert);
        SCOPED_TRACE(alert.report.toStdString());
        const TAlertCount counted = CountAlert(alert);
        const TReadReport listed({.key = alert.report, .alertDays = alert.Days()});
        EXPECT_EQ(counted.count, c.count);
        EXPECT_EQ(listed.Count(), c.count);
        if (c.amountField) {
            EXPECT_NEAR(counted.amount, c.amount, 1e-6);
            EXPECT_EQ(listed.Total(c.amountField), c.amount);
        }
    }
}

TEST_F(AlertListings, CountAnOrderOnceWhateverItsLines)
{
    constexpr int WaitingOrders = 7;
    // Three lines in one order and one in the other, four in all, yet the overview and the listing
    // must both say two.
    Issue(Order, garage, {{hammer, 1}, {bread, 5}, {wine, 2}});
    Issue(Order, bakery, {{hammer, 2}});
    SetDay({2026, 3, 9});
    ExpectSameAmount(WaitingOrders, "TOTDOC1", 58.8);
    EXPECT_EQ(CountAlert(Alert(WaitingOrders)).count, 2);
    EXPECT_EQ(TReadReport({.key = Alert(WaitingOrders).report, .alertDays = 7}).Total("ENCOMENDAS"), 2);
}

TEST_F(AlertListings, TellOfGuidesWithoutTheirCode)
{
    constexpr int GuidesWithoutCode = 17;
    // The invoice must not be counted. The guide alone makes 1, and filling its DCC_ATDOCCODEID
    // brings the count to 0.
    Issue(Invoice, garage, {{hammer, 1}});
    const int guide = Issue(DeliveryGuide, garage, {{hammer, 1}});
    EXPECT_EQ(CountAlert(Alert(GuidesWithoutCode)).count, 1);
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", guide}}, {{"DCC_ATDOCCODEID", "123456789"}});
    EXPECT_EQ(CountAlert(Alert(GuidesWithoutCode)).count, 0);
}

TEST_F(AlertListings, LookAheadByTheirDays)
{
    // Stays the day of issue while the clock moves on by two days below. The two days added to
    // each date make up for that: seen from the new day, the documents are due at -1, 7 and 8
    // days.
    const QDate today = ServerNow().date();
    for (const int days : {-1, 7, 8}) {
        TSale lent = Draft(ConsignmentGuide, bakery, {{hammer, 1}});
        lent.doc.dueDate = today.addDays(days + 2);
        Issue(lent);
        TPurchase held = Purchase(SupplierType::ConsignmentGuide, {{hammer, 1, 6}});
        held.doc.dueDate = lent.doc.dueDate;
        Buy(held);
    }
    for (const int days : {29, 30, 31})
        UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", NewBatch(wine)}}, {{"LOTE_VAL8", today.addDays(days + 2)}});
    SetDay(today.addDays(2));
    // What is past due and what is due in exactly seven days counts, the eighth day does not. That
    // leaves two of each: 2 × 12.30 = 24.60 lent, and 2 × 6.00 × 1.23 = 14.76 held.
    ExpectCountedAndListed(6, 2);
    ExpectCountedAndListed(13, 2);
    ExpectSameAmount(6, "VALOR_TOTAL1", 24.6);
    ExpectSameAmount(13, "VALOR_CONSIGNADO1", 14.76);
    // Of the batches that expire 29, 30 and 31 days ahead, just one may count.
    ExpectCountedAndListed(3, 1);
}

TEST_F(AlertListings, CountTheConsignedGoodsThatAreStillHere)
{
    const int guide = Buy(SupplierType::ConsignmentGuide, {{hammer, 8, 6}, {bread, 10, 1}, {wine, 3, 2}});
    TPurchase note = Purchase(SupplierType::ReturnNote, {});
    ImportConsignment(note, guide);
    // Three of the eight hammers go back, which leaves five.
    SetQuantity(note, 1, 3);
    const int back = Buy(note);
    // Takes up the whole guide and then lets go of its first and third lines, so that only the
    // bread is charged. The totals are computed after that, because the lines have changed.
    TPurchase invoice = Gathering(SupplierType::Invoice, {guide});
    ReleaseLines(invoice, {Bought(guide).lines.rows.at(0).code, Bought(guide).lines.rows.at(2).code});
    CalcTotais(invoice);
    Buy(invoice);

    // Five hammers at 6.00 and 23 %, three bottles at 2.00 and 13 %.
    ExpectCountedAndListed(13, 1);
    // 5 × 6.00 × 1.23 = 36.90 and 3 × 2.00 × 1.13 = 6.78 make 43.68. The supplier's balance must
    // come to the same.
    ExpectSameAmount(13, "VALOR_CONSIGNADO1", 43.68);
    EXPECT_DOUBLE_EQ(double(LoadSupplierBalances(supplier, {}).consignments), 43.68);
    EXPECT_EQ(TReadReport({.key = "ArtigosConsignadosdeFornecedores1"}).Rows({"REFERENCIA", "QT_CONSIGNADA"}),
              "MARTELO 5; PAO 0; VINHO 3");

    // Once the return is credited, its three hammers no longer lessen what is consigned: 8 × 6.00
    // × 1.23 = 59.04, and with the wine's 6.78 it is 65.82.
    Buy(Gathering(SupplierType::CreditNote, {back}));
    // As the invoice of the guide will charge them, eight.
    ExpectSameAmount(13, "VALOR_CONSIGNADO1", 65.82);
    EXPECT_EQ(TReadReport({.key = "ArtigosConsignadosdeFornecedores1"})
                  .Rows({"REFERENCIA", "QT_CONSIGNADA", "VAL_CONSIGNADO1"}),
              "MARTELO 8 59.04; PAO 0 0; VINHO 3 6.78");
}

TEST_F(AlertListings, KeepPendingWhatIsSettledAhead)
{
    Trade();
    // Before the part payments of the 10th and the whole ones of April.
    OnMarch(9);
    // The later payments are already in the books here, so the alerts have to leave them out by
    // their date.
    ExpectCountedAndListed(12, 2);
    ExpectSameAmount(12, "TOTDIV1", 201.44);
    ExpectCountedAndListed(16, 2);
    ExpectSameAmount(16, "TOTDIV1", 194.6);
}

TEST_F(CashVATAlert, CountsWhatItsListingShows)
{
    AdoptCashVAT();
    Issue(Invoice, bakery, {{hammer, 1}});
    Issue(Invoice, garage, {{hammer, 1}});
    // Paid in full and therefore not counted. The two unpaid invoices of 12.30 each make the 24.60
    // below.
    Settle({{Issue(Invoice, garage, {{hammer, 2}})}});
    // The limit falls between these two days: none on the 1st, both on the 2nd.
    SetDay({2027, 3, 1});
    ExpectCountedAndListed(9, 0);
    SetDay({2027, 3, 2});
    ExpectCountedAndListed(9, 2);
    ExpectSameAmount(9, "VAL_POR_LIQ", 24.6);
    Rectify(bakery);
    ExpectCountedAndListed(9, 1);
}

TEST_F(AlertListings, OpenAtOnceForWhoHasTheirMenuItem)
{
    Trade();
    // A row in this table takes the menu entry away from the user, as the refusal below shows.
    InsertRow("USERSMENU", {{"UMNCODUTILIZ", 1}, {"UMNNOMEMENUITEM", "DocumentosVencidos1"}});
    TMainForm form;
    form.ShowForUser();
    // Searches anew at each call and answers null while the page lacks the line, so that it can be
    // waited for.
    const auto line = [&](const QString &start) -> QPushButton * {
        for (QPushButton *button : form.findChild<TOverviewPage *>()->findChildren<QPushButton *>("CardLine"))
            if (button->accessibleName().startsWith(start))
                return button;
        return nullptr;
    };
    ASSERT_EVENTUALLY(line("Guias por faturar"));
    answers.Expect("Utilizador sem acesso á opção de menu.");
    line("Documentos vencidos até hoje")->click();
    ASSERT_EVENTUALLY(answers.Heard().size() == 1);

    int listed = 0;
    // Has to be announced before the click that opens the window. The handler notes the number of
    // records and closes the list.
    ExpectWindow<TGrlEdicao>("Guias por faturar", [&](TGrlEdicao &list) {
        listed = list.QueryEdicao->RecordCount();
        list.close();
    });
    line("Guias por faturar")->click();
    ASSERT_EVENTUALLY(listed == 1);
}

TEST_F(AlertListings, ThatCannotBeReadSaySo)
{
    Trade();
    // Read before the damage, as it names the file to spoil and serves to connect again
    // afterwards.
    const TDatabaseLogin login = TDatabase::Main().Login();
    DamageTable("DOC_CAB_FORN", login.database, '\0');
    TDatabase::Main().Connect(login);
    TMainForm form;
    form.ShowForUser();
    const auto saysDamage = [](const QPushButton *line) {
        return line->accessibleName().contains("dados danificados");
    };
    ASSERT_EVENTUALLY(std::ranges::any_of(form.findChildren<QPushButton *>("CardLine"), saysDamage));
}

#include "mainwindow/alerts.h"

#include "tests/receivables/receivables.h"

using namespace ClientType;

using AlertAmounts = ReceivablesTest;

// The listings that an alert opens read LSTVALDOCCLI; the overview has a quicker statement of its own.
TEST_F(AlertAmounts, AreThoseOfTheListingsByTheServersDay)
{
    const int invoice = Issue(Invoice, bakery, {{hammer, 10}});
    Settle({{invoice, 23}});
    for (const TClientType type : {CreditNote, SimplifiedInvoice, ReturnNote})
        Issue(type, bakery, {{hammer, 1}});
    Issue(DeliveryGuide, bakery, {{hammer, 3}});
    Issue(Invoice, garage, {{hammer, 2}});
    SetDay({2026, 3, 12});

    const struct
    {
        int alert;
        const char *listed;
        double amount;
    } cases[] = {{11, "COD_TIP IN (1, 4, 16) AND DT_VENC <= :HOJE", 87.7},
                 {12, "COD_TIP IN (1, 4)", 112.3},
                 {8, "COD_TIP IN (8, 9)", 24.6}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.alert);
        const TAlertCount shown = CountAlert(*std::ranges::find(Alerts(), c.alert, &TAlert::number));
        const QString sql = "SELECT SUM(TOTDIV1) FROM LSTVALDOCCLI WHERE COD_EST IN (1, 4) AND ";
        EXPECT_NEAR(shown.amount, c.amount, 1e-6);
        EXPECT_NEAR(shown.amount, ReadValue(sql + c.listed, {{"HOJE", ServerNow().date()}}).toDouble(), 1e-6);
    }
}

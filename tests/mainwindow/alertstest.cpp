#include "mainwindow/alerts.h"

#include "mainwindow/mainform.h"
#include "mainwindow/overviewpage.h"
#include "tests/reports/smallbusiness.h"
#include "tests/support/eventually.h"

using namespace ClientType;

class AlertListings : public SmallBusinessTest
{
protected:
    static const TAlert &Alert(int number) { return *std::ranges::find(Alerts(), number, &TAlert::number); }
};

// The overview has quicker statements of its own.
TEST_F(AlertListings, ShowWhatTheOverviewCounted)
{
    Trade();
    Issue(ReturnNote, bakery, {{hammer, 1}});
    UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", NewBatch(wine)}}, {{"LOTE_QTD", 1}});
    UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", NewBatch(bread)}}, {{"LOTE_QTD", 1000}});
    SetDay({2026, 6, 23});
    Issue(DeliveryGuide, garage, {{hammer, 1}});
    SetDay({2026, 6, 24});
    // These two are a day too young.
    Issue(DeliveryGuide, garage, {{hammer, 5}});
    Issue(Order, garage, {{hammer, 5}});
    SetDay({2026, 6, 30});
    Issue(Invoice, bakery, {{hammer, 2}});
    Issue(Invoice, garage, {{hammer, 3}});
    Owe(5);
    SetArticle(hammer, {{"STOCK_MINIMO", 500}});
    SetArticle(stamp, {{"STOCK_EXISTENTE", -1}, {"STOCK_MINIMO", -1}});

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

TEST_F(AlertListings, OpenAtOnceForWhoHasTheirMenuItem)
{
    Trade();
    InsertRow("USERSMENU", {{"UMNCODUTILIZ", 1}, {"UMNNOMEMENUITEM", "DocumentosVencidos1"}});
    TMainForm form;
    form.ShowForUser();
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
    ExpectWindow<TGrlEdicao>("Guias por faturar", [&](TGrlEdicao &list) {
        listed = list.QueryEdicao->RecordCount();
        list.close();
    });
    line("Guias por faturar")->click();
    ASSERT_EVENTUALLY(listed == 1);
}

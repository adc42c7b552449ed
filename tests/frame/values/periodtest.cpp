/*
 * Works the two windows for a period with keys and clicks and checks the dates they give back.
 * ShowModal returns only when the window closes, so the work is handed to Answers beforehand,
 * under the title of the window, and runs while it is open. Where a missing year depends on today,
 * SetServerClock fixes the day; the tests that do so set it back with an empty function at their
 * end, because it would otherwise hold for later tests too.
 */
#include "frame/data/rows.h"
#include "frame/dialogs/grldatade_adlg.h"
#include "frame/dialogs/grldatade_aexdlg.h"

#include "tests/support/answers.h"
#include "tests/support/picture.h"

#include <QComboBox>
#include <QLabel>
#include <QRadioButton>
#include <QSpinBox>
#include <QTest>

#include <gtest/gtest.h>

struct PeriodWindow : testing::Test
{
    Answers answers;
};

TEST_F(PeriodWindow, OffersTheCurrentMonthAndPutsDatesInOrder)
{
    TGrlDataDe_ADlg dialog;
    EXPECT_EQ(dialog.Period(), MonthOf(QDate::currentDate()));
    answers.Expect("Data", [&](QWidget *) {
        SavePicture(&dialog, "period");
        dialog.dtDe->SetDate(QDate(2024, 3, 10));
        dialog.dtA->SetDate(QDate(2024, 3, 1));
        dialog.dtDe->setFocus();
        // Return leads from the first date to the second, and there it accepts the window.
        QTest::keyClick(dialog.dtDe, Qt::Key_Return);
        EXPECT_TRUE(dialog.dtA->hasFocus());
        QTest::keyClick(dialog.dtA, Qt::Key_Return);
    });
    EXPECT_EQ(dialog.ShowModal(), mrOk);
    EXPECT_EQ(dialog.Period(), (TPeriod{QDate(2024, 3, 1), QDate(2024, 3, 10)}));
}

TEST_F(PeriodWindow, SingleDateIsNotSwapped)
{
    TGrlDataDe_ADlg dialog;
    // The date lies long before the current month with which the window starts. Putting the two
    // dates in order, as above, would replace the answer in dtA with the hidden beginning.
    dialog.AskOneDate("Em:", QDate(1999, 1, 1));
    answers.Expect("Em:", [&](QWidget *) {
        SavePicture(&dialog, "period-date");
        EXPECT_TRUE(dialog.dtA->hasFocus());
        QTest::keyClick(dialog.dtA, Qt::Key_Return);
    });
    EXPECT_EQ(dialog.ShowModal(), mrOk);
    EXPECT_EQ(dialog.dtA->Date(), QDate(1999, 1, 1));
}

TEST_F(PeriodWindow, AMonthIsTheLastOneUntilAYearIsChosen)
{
    SetServerClock([] { return QDateTime({2027, 1, 4}, {9, 0}); });
    TGrlDataDe_AExDlg dialog;
    dialog.show();
    dialog.rbMesAno->click();
    const auto choose = [&dialog](Qt::Key month) {
        QTest::keyClick(dialog.dtMes, month);
        return dialog.lbIntDatas->text().toStdString();
    };
    // End chooses December and Home January. On 4 January 2027 the last December is that of 2026,
    // while January counts as soon as it has begun.
    EXPECT_EQ(choose(Qt::Key_End), "01-12-2026 .. 31-12-2026");
    EXPECT_EQ(choose(Qt::Key_Home), "01-01-2027 .. 31-01-2027");
    // From here on the year is a chosen one: December stays in 2025 and is no longer moved to the
    // last one.
    dialog.dtAnoMes->setValue(2025);
    EXPECT_EQ(choose(Qt::Key_End), "01-12-2025 .. 31-12-2025");
    SetServerClock({});
}

TEST_F(PeriodWindow, AnEndWithoutItsYearFollowsItsBeginning)
{
    SetServerClock([] { return QDateTime({2027, 1, 6}, {9, 0}); });
    const auto type = [](TDateEdit *date, const char *text) {
        date->setFocus();
        // The typed text has to replace the date that is shown, not to be inserted into it.
        date->selectAll();
        QTest::keyClicks(date, text);
    };
    // On 6 January 2027 "1-10" means the last 1 October, that of 2026. "30-11" means the first 30
    // November after the beginning: 2027 as long as that lies in January 2027, but 2026 once it is
    // 1-10-2026.
    const struct
    {
        const char *name;
        std::function<void(TGrlDataDe_AExDlg &)> work;
        TPeriod period;
    } cases[] = {
        {"typed first",
         [&](auto &dialog) {
             type(dialog.dtA, "30-11");
             type(dialog.dtDe, "1-10");
         },
         {{2026, 10, 1}, {2026, 11, 30}}},
        {"and passed once more",
         [&](auto &dialog) {
             type(dialog.dtA, "30-11");
             // Leaving the field and coming back without typing must not count as choosing the
             // year it shows.
             dialog.btOk->setFocus();
             dialog.dtA->setFocus();
             type(dialog.dtDe, "1-10");
         },
         {{2026, 10, 1}, {2026, 11, 30}}},
        {"the beginning is changed twice",
         [&](auto &dialog) {
             type(dialog.dtA, "30-11");
             type(dialog.dtDe, "1-10");
             // The end follows each time: with the beginning back in 2027, it returns from 2026 to
             // 2027.
             type(dialog.dtDe, "1-1");
         },
         {{2027, 1, 1}, {2027, 11, 30}}},
        {"typed with its year",
         [&](auto &dialog) {
             // With its year given, the end stays in 2027 whatever beginning follows.
             type(dialog.dtA, "30-11-27");
             type(dialog.dtDe, "1-10");
         },
         {{2026, 10, 1}, {2027, 11, 30}}},
        {"chosen a day later",
         [&](auto &dialog) {
             type(dialog.dtA, "29-11");
             // The key goes from 29 to 30 November 2027. A date reached this way is chosen with
             // its year and no longer follows.
             QTest::keyClick(dialog.dtA, Qt::Key_Up);
             type(dialog.dtDe, "1-10");
         },
         {{2026, 10, 1}, {2027, 11, 30}}},
        {"another beginning by the program",
         [&](auto &dialog) {
             type(dialog.dtA, "30-11");
             dialog.btOk->setFocus();
             // Only a beginning typed by the user moves the end; one set by the program leaves it
             // in 2027.
             dialog.dtDe->SetDate({2026, 10, 1});
         },
         {{2026, 10, 1}, {2027, 11, 30}}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TGrlDataDe_AExDlg dialog;
        answers.Expect("Intervalo de datas", [&](QWidget *) {
            // Focus moves only in an active window, and the work depends on fields being entered
            // and left.
            EXPECT_TRUE(QTest::qWaitForWindowActive(&dialog));
            c.work(dialog);
            QTest::mouseClick(dialog.btOk, Qt::LeftButton);
        });
        EXPECT_EQ(dialog.ShowModal(), mrOk);
        EXPECT_EQ(dialog.Period(), c.period);
    }
    SetServerClock({});
}

TEST_F(PeriodWindow, ThreeWaysOfGivingAPeriod)
{
    const struct
    {
        const char *name;
        std::function<void(TGrlDataDe_AExDlg &)> work;
        TPeriod period;
        int mode;
        const char *text;
    } cases[] = {
        {"dates in the wrong order",
         [](auto &dialog) {
             dialog.dtDe->SetDate(QDate(2024, 3, 10));
             dialog.dtA->SetDate(QDate(2024, 3, 1));
             SavePicture(&dialog, "period-extended");
         },
         {QDate(2024, 3, 1), QDate(2024, 3, 10)},
         TGrlDataDe_AExDlg::BetweenDates,
         "De 01-03-2024 a 10-03-2024"},
        {"entering the month chooses its option",
         [](auto &dialog) {
             // No click on the option: entering the field alone has to switch the mode to Month.
             dialog.dtMes->setFocus();
             dialog.dtMes->setCurrentText("fevereiro");
             dialog.dtAnoMes->setValue(2024);
         },
         {QDate(2024, 2, 1), QDate(2024, 2, 29)},
         TGrlDataDe_AExDlg::Month,
         "De fevereiro de 2024"},
        {"a date that was begun and given up",
         [](auto &dialog) {
             dialog.dtA->setFocus();
             dialog.dtA->selectAll();
             // An unfinished date must neither keep the window from closing nor bring back the
             // mode BetweenDates.
             QTest::keyClicks(dialog.dtA, "31-");
             dialog.rbMesAno->click();
             dialog.dtMes->setCurrentText("abril");
             dialog.dtAnoMes->setValue(2024);
         },
         {QDate(2024, 4, 1), QDate(2024, 4, 30)},
         TGrlDataDe_AExDlg::Month,
         "De abril de 2024"},
        {"a year that cannot be keeps the last one",
         [](auto &dialog) {
             dialog.rbAno->click();
             EXPECT_TRUE(dialog.dtAno->hasFocus());
             dialog.dtAno->setValue(2023);
             dialog.dtAno->selectAll();
             // 1899 is not accepted, so the year falls back to 2023, the last valid one.
             QTest::keyClicks(dialog.dtAno, "1899");
         },
         {QDate(2023, 1, 1), QDate(2023, 12, 31)},
         TGrlDataDe_AExDlg::Year,
         "De 2023"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TGrlDataDe_AExDlg dialog;
        answers.Expect("Intervalo de datas", [&](QWidget *) {
            EXPECT_TRUE(QTest::qWaitForWindowActive(&dialog));
            c.work(dialog);
            dialog.btOk->click();
        });
        EXPECT_EQ(dialog.ShowModal(), mrOk);
        EXPECT_EQ(dialog.Period(), c.period);
        // Whichever way the period was given, the first date has to show its beginning afterwards.
        EXPECT_EQ(dialog.dtDe->Date(), c.period.from);
        EXPECT_EQ(dialog.PeriodMode, c.mode);
        EXPECT_EQ(dialog.PeriodText, QString::fromUtf8(c.text));
    }
}

#include "frame/dialogs/grlcalcdlg.h"

#include "platform/forms/timeedit.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"

#include <QLabel>
#include <QTest>

#include <gtest/gtest.h>

// Presses keys as they stand on the calculator; "s" is the sign key and "<" goes back.
static TCalculator AfterKeys(const QString &keys, long double start = 0)
{
    TCalculator calculator(start);
    for (const QChar key : keys) {
        if (key.isDigit())
            calculator.Digit(key.digitValue());
        else if (key == ',')
            calculator.Decimal();
        else if (key == 's')
            calculator.Sign();
        else if (key == '<')
            calculator.Back();
        else if (key == 'C')
            calculator.Clear();
        else
            calculator.Operator(key == '=' ? '+' : key);
    }
    return calculator;
}

TEST(Calculator, Computes)
{
    const struct
    {
        const char *name;
        const char *keys;
        double value;
    } cases[] = {
        {"a number alone is its own result", "12=", 12},
        {"a second operator replaces the first", "7++3=", 10},
        {"operations apply in the order typed", "2+3*4=", 20},
        {"division by zero gives 0 and goes on", "5/0+4=", 4},
        {"decimals", "0,1+0,2=", 0.3},
        {"a second decimal separator is ignored", "1,2,5=", 1.25},
        {"a number may start with the separator", "8*,5=", 4},
        {"the sign of the number being typed", "8*5s=", -40},
        {"the separator may be typed again once it was deleted", "12,<,5=", 12.5},
        {"deleting a negative digit leaves no lone sign", "5s<=", 0},
        {"the sign of the result so far", "5+s=", -5},
        {"a result that is corrected is the next number", "15+<=", 16},
        {"clear forgets the waiting operation", "5*C3=", 3},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_NEAR(double(AfterKeys(c.keys).Value()), c.value, 1e-12);
    }
}

TEST(Calculator, ShowsWhatIsTyped)
{
    const QString point = QLocale().decimalPoint();
    EXPECT_EQ(AfterKeys("", 12.5).Display(), "12" + point + "5");
    EXPECT_EQ(AfterKeys("7", 12.5).Display(), "7");
    EXPECT_EQ(AfterKeys("0,1+0,2+").Display(), "0" + point + "3");
    EXPECT_EQ(AfterKeys("s").Display(), "0");
    EXPECT_EQ(AfterKeys("1234567890123456789012,").Display(), "12345678901234567890");
}

TEST(Calculator, TimeBetweenTwoMoments)
{
    const QDateTime morning(QDate(2024, 1, 1), QTime(8, 0));
    const QDateTime next(QDate(2024, 1, 2), QTime(10, 30));
    EXPECT_DOUBLE_EQ(double(TimeBetween(morning, next, TTimeUnit::Hours)), 26.5);
    EXPECT_DOUBLE_EQ(double(TimeBetween(next, morning, TTimeUnit::Hours)), 26.5);
    EXPECT_DOUBLE_EQ(double(TimeBetween(morning, next, TTimeUnit::Days)), 1.1042);
}

struct CalculatorWindow : testing::Test
{
    Answers answers;
};

TEST_F(CalculatorWindow, TakesTheKeyboardAndAnswersOnEnter)
{
    answers.Expect("Calculadora", [](QWidget *window) {
        SavePicture(window, "calculator");
        QTest::keyClicks(window, "*4");
        QTest::keyClick(window, Qt::Key_Enter);
    });
    EXPECT_DOUBLE_EQ(double(ExecCalculator(2.5)), 10);

    answers.Expect("Preço", [](QWidget *window) {
        QTest::keyClicks(window, "99");
        QTest::keyClick(window, Qt::Key_Escape);
    });
    EXPECT_DOUBLE_EQ(double(ExecCalculator("1.234,50 €", "Preço")), 1234.5) << "as a cell shows it";
}

TEST_F(CalculatorWindow, TimePageReturnsTheSpan)
{
    answers.Expect("Calculadora", [](QWidget *window) {
        auto *calculator = dynamic_cast<TGrlCalcDlg *>(window);
        calculator->btTime->click();
        calculator->dtA->SetDate(calculator->dtDe->Date().addDays(1));
        calculator->tmA->setTime(QTime(12, 0));
        SavePicture(window, "calculator-time");
        QTest::keyClick(calculator->tmA, Qt::Key_Return);
    });
    EXPECT_DOUBLE_EQ(double(ExecCalculator(QVariant())), 36);
}

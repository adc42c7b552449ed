/*
 * Types into a TNumberEdit key by key and checks the number it holds and the text it shows. The
 * fixture puts the edit above a plain QLineEdit in an active window. Moving the focus to that
 * second edit ends the input, and after that the text is expected in the form of the mask or, if
 * refused, left as typed and marked.
 */
#include "platform/forms/numberedit.h"

#include <gtest/gtest.h>

#include <QLocale>
#include <QTest>
#include <QVBoxLayout>

namespace {

struct NumberEdit : testing::Test
{
    NumberEdit()
    {
        QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
        auto *layout = new QVBoxLayout(&window);
        // The layout makes the window the parent of both edits, so the window deletes them and the
        // fixture must not.
        layout->addWidget(edit = new TNumberEdit);
        layout->addWidget(next = new QLineEdit);
        edit->setFocus();
        window.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    }

    QWidget window;
    TNumberEdit *edit;
    QLineEdit *next;
};

}  // namespace

TEST_F(NumberEdit, TakesWhatPeopleType)
{
    const QString group = QLocale().groupSeparator();
    const struct
    {
        const char *name;
        const char *mask;
        const char *typed;
        QString shown;
        double value;
    } cases[] = {
        {"comma", "#,##0.00", "1234,5", "1" + group + "234,50", 1234.5},
        {"the keypad's point", "#,##0.00", "1234.5", "1" + group + "234,50", 1234.5},
        {"thousands", "#,##0.00", "5.000,00", "5" + group + "000,00", 5000},
        {"a single point is the decimal key", "#,##0.00", "1.500", "1,50", 1.5},
        {"but not where there are no decimals", "0", "1.500", "1500", 1500},
        {"too many decimals", "#,##0.00", "1,239", "1,24", 1.24},
        {"with its unit", "0.00 EUR", "12,5 EUR", "12,50 EUR", 12.5},
        {"negative", "0.000", "-0,125", "-0,125", -0.125},
        {"nothing", "0.00", "", "0,00", 0},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        edit->SetMask(c.mask);
        edit->setFocus();
        edit->clear();
        QTest::keyClicks(edit, c.typed);
        // Rounding does not wait for the focus to leave: "1,239" must already count as 1.24 here.
        EXPECT_EQ(double(edit->Value()), c.value);
        next->setFocus();
        EXPECT_EQ(edit->text().toStdString(), c.shown.toStdString());
        EXPECT_EQ(double(edit->Value()), c.value);
    }
}

TEST_F(NumberEdit, FirstDigitReplacesTheOldNumber)
{
    next->setFocus();
    edit->SetValue(1234.5);
    edit->setFocus();
    QTest::keyClicks(edit, "7");
    EXPECT_EQ(double(edit->Value()), 7);
}

TEST_F(NumberEdit, ARefusedTextStaysAndIsMarked)
{
    edit->SetMask("0");
    edit->SetNegativeAllowed(false);
    // Refused for a letter, decimals where the mask has none, too many digits, a minus that is not
    // allowed, and points that do not part thousands.
    for (const QString typed : {"1a2", "12,5", "12345678901", "-3", "1.2.3"}) {
        SCOPED_TRACE(typed.toStdString());
        edit->setFocus();
        edit->SetValue(7);
        EXPECT_FALSE(edit->IsMarked());
        QTest::keyClicks(edit, typed);
        next->setFocus();
        EXPECT_EQ(edit->text(), typed);
        EXPECT_TRUE(edit->IsMarked());
        EXPECT_EQ(double(edit->Value()), 7);
        edit->setFocus();
        // With the selection gone, the "8" can replace the refused text only through what Return
        // does.
        edit->deselect();
        QTest::keyClick(edit, Qt::Key_Return);
        QTest::keyClicks(edit, "8");
        EXPECT_EQ(edit->text(), "8");
    }
}

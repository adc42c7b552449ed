/*
 * Tests how a document number is shown, how the currency symbol is taken from an amount mask, and
 * how LockDocTypeForNumbering waits for a row that somebody else holds. For the lock tests a
 * fixture builds a small database in which a second connection holds the row of type 1 from the
 * start, while type 2 stays free. A waiting call blocks the test, so what happens meanwhile must
 * be arranged beforehand with WhenWaiting.
 */
#include "frame/company.h"
#include "frame/numbering.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QProgressDialog>
#include <QTemporaryDir>
#include <QTimer>

TEST(DocNumber, ShowsYearSeriesAndNumber)
{
    // The last six digits are the number and the rest goes in front, filled up to three digits:
    // 2401000123 splits into 2401 and 123, shown as 000123, while 123 leaves 0 in front, shown as
    // 000.
    const struct { qint64 number; const char *text; } cases[] = {
        {2401000123, "2401/000123"}, {9999999999, "9999/999999"}, {123, "000/000123"}, {0, "000/000000"}};
    for (const auto &c : cases)
        EXPECT_EQ(FormatDocNumber(c.number), c.text);
}

TEST(CompanyValues, SymbolIsWhatTheMaskAddsToAnAmount)
{
    EXPECT_EQ(CurrencySymbol("#,##0.00 €"), "€");
    EXPECT_EQ(CurrencySymbol("#,##0.00"), "");
    EXPECT_EQ(CurrencySymbol("'USD' #,##0.000"), "USD");
}

class NumberingLockTest : public testing::Test
{
protected:
    NumberingLockTest()
    {
        TDatabase &main = TDatabase::Main();
        main.Disconnect();
        main.Create({.database = folder.filePath("teste.fdb")});
        main.Execute("CREATE TABLE TIPOS_DOCUMENTO (ID_EMPRESA INTEGER, CODIGO_TIPO INTEGER)");
        main.Execute("INSERT INTO TIPOS_DOCUMENTO VALUES (-1, 1)");
        main.Execute("INSERT INTO TIPOS_DOCUMENTO VALUES (-1, 2)");
        other.Connect(main.Login());
        other.SetSessionLabel("Ana Sousa");
        otherLock.Lock("SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE CODIGO_TIPO = 1 WITH LOCK");
    }
    ~NumberingLockTest() override { TDatabase::Main().Disconnect(); }

    // Runs the step once the program tells the user that it waits.
    void WhenWaiting(const std::function<void(QProgressDialog &)> &step)
    {
        auto *timer = new QTimer(&context);
        QObject::connect(timer, &QTimer::timeout, &context, [=] {
            for (QWidget *window : QApplication::topLevelWidgets())
                if (auto *wait = qobject_cast<QProgressDialog *>(window); wait && wait->isVisible()) {
                    // Stopped before the step, so that a step which runs events itself is not
                    // started twice.
                    timer->stop();
                    step(*wait);
                    return;
                }
        });
        timer->start(20);
    }

    QTemporaryDir folder;
    TDatabase other;
    // Declared after other, so it is destroyed first, while its connection still exists.
    TRowLock otherLock{other};
    QObject context;
};

TEST_F(NumberingLockTest, WaitsForTheHolderAndNamesHim)
{
    EXPECT_TRUE(LockDocTypeForNumbering(2));
    QString told;
    WhenWaiting([&](QProgressDialog &wait) {
        told = wait.labelText();
        otherLock.Release();
    });
    const auto lock = LockDocTypeForNumbering(1);
    ASSERT_TRUE(lock);
    EXPECT_TRUE(told.startsWith("Ana Sousa está a numerar"));
    EXPECT_THROW(otherLock.Lock("SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE CODIGO_TIPO = 1 WITH LOCK"), EDatabaseError);
}

TEST_F(NumberingLockTest, UserGivesUp)
{
    WhenWaiting([](QProgressDialog &wait) { wait.cancel(); });
    EXPECT_FALSE(LockDocTypeForNumbering(1));
}

TEST_F(NumberingLockTest, OnlyALockedRowIsWaitedFor)
{
    EXPECT_THROW((void)LockDocTypeForNumbering(3), EDatabaseError);
    TDatabase::Main().Disconnect();
    // Type 2 is free, so this error can come from the missing connection alone.
    EXPECT_THROW((void)LockDocTypeForNumbering(2), EDatabaseError);
}

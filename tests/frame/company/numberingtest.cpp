#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "tests/support/firebirdserver.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QProcess>
#include <QProgressDialog>
#include <QTemporaryDir>
#include <QTimer>

TEST(DocNumber, ShowsYearSeriesAndNumber)
{
    const struct
    {
        qint64 number;
        const char *text;
    } cases[] = {{2401000123, "2401/000123"}, {9999999999, "9999/999999"}, {123, "000/000123"}, {0, "000/000000"}};
    for (const auto &c : cases)
        EXPECT_EQ(FormatDocNumber(c.number), c.text);
}

TEST(CompanyValues, SymbolIsWhatTheMaskAddsToAnAmount)
{
    EXPECT_EQ(CurrencySymbol("#,##0.00 €"), "€");
    EXPECT_EQ(CurrencySymbol("#,##0.00"), "");
    EXPECT_EQ(CurrencySymbol("'USD' #,##0.000"), "USD");
}

// Acts while the program waits for another workstation.
class TWaitingUser
{
public:
    // Runs the step once the program tells the user that it waits.
    void WhenWaiting(const std::function<void(QProgressDialog &)> &step)
    {
        auto *timer = new QTimer(&context);
        QObject::connect(timer, &QTimer::timeout, &context, [=] {
            for (QWidget *window : QApplication::topLevelWidgets())
                if (auto *wait = qobject_cast<QProgressDialog *>(window); wait && wait->isVisible()) {
                    timer->stop();
                    step(*wait);
                    return;
                }
        });
        timer->start(20);
    }

private:
    QObject context;
};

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

    QTemporaryDir folder;
    TDatabase other;
    TRowLock otherLock{other};
    TWaitingUser user;
};

TEST_F(NumberingLockTest, WaitsForTheHolderAndNamesHim)
{
    EXPECT_TRUE(LockDocTypeForNumbering(2));
    QString told;
    user.WhenWaiting([&](QProgressDialog &wait) {
        told = wait.labelText();
        otherLock.Release();
    });
    const auto lock = LockDocTypeForNumbering(1);
    ASSERT_TRUE(lock);
    EXPECT_TRUE(told.startsWith("Ana Sousa está a numerar"));
    EXPECT_THROW(otherLock.Lock("SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE CODIGO_TIPO = 1 WITH LOCK"),
                 EDatabaseError);
}

TEST_F(NumberingLockTest, UserGivesUp)
{
    user.WhenWaiting([](QProgressDialog &wait) { wait.cancel(); });
    EXPECT_FALSE(LockDocTypeForNumbering(1));
}

TEST_F(NumberingLockTest, OnlyALockedRowIsWaitedFor)
{
    EXPECT_THROW((void)LockDocTypeForNumbering(3), EDatabaseError);
    TDatabase::Main().Disconnect();
    EXPECT_THROW((void)LockDocTypeForNumbering(2), EDatabaseError);
}

// Two workstations on one server.

static const char OtherDatabase[] = "NUMBERING_DATABASE";

TEST(NumberingWorkstation, DISABLED_Other)
{
    const QStringList login = qEnvironmentVariable(OtherDatabase).split('\n');
    TDatabase::Main().Connect({.database = login[0], .password = login[1]});
    TDatabase::Main().SetSessionLabel("Rui Lopes");
    const auto lock = LockDocTypeForNumbering(1);
    ASSERT_TRUE(lock);
    puts("locked");
    fflush(stdout);
    // Numbers until it is told to stop, or killed.
    getchar();
}

class NumberingServerTest : public testing::Test
{
protected:
    void SetUp() override
    {
        TDatabase::Main().Disconnect();
        ASSERT_TRUE(QFile::copy(database.Path(), server.FilePath("dados.fdb")));
        TDatabase::Main().Connect(server.Login());

        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(OtherDatabase, server.Login().database + "\n" + server.Login().password);
        other.setProcessEnvironment(environment);
        other.start(QCoreApplication::applicationFilePath(),
                    {"--gtest_also_run_disabled_tests", "--gtest_filter=NumberingWorkstation.DISABLED_Other"});
        while (!other.readAllStandardOutput().contains("locked"))
            ASSERT_TRUE(other.waitForReadyRead());
    }
    void TearDown() override
    {
        other.kill();
        other.waitForFinished();
        TDatabase::Main().Disconnect();
    }

    TTestDatabase database;
    TFirebirdServer server;
    QProcess other;
    TWaitingUser user;
};

TEST_F(NumberingServerTest, WorkstationsNumberInTurn)
{
    QString told;
    user.WhenWaiting([&](QProgressDialog &wait) {
        told = wait.labelText();
        other.write("\n");
    });
    const auto lock = LockDocTypeForNumbering(1);
    EXPECT_TRUE(lock);
    EXPECT_TRUE(told.startsWith("Rui Lopes está a numerar")) << told.toStdString();
}

TEST_F(NumberingServerTest, LockEndsWithAWorkstationThatIsKilled)
{
    user.WhenWaiting([&](QProgressDialog &) { other.kill(); });
    EXPECT_TRUE(LockDocTypeForNumbering(1));
}

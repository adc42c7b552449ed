#include "receivables/cancel.h"
#include "receivables/cancelreason.h"
#include "tests/receivables/receivables.h"
#include "tests/support/firebirdserver.h"

#include <gmock/gmock.h>

#include <QProcess>

// Two workstations, each a process of its own, that go for the same document at the same moment.

using testing::EndsWith;

static const char ServerVariable[] = "RECEIVABLES_DATABASE";

// Prepares each order that it reads, says so, and carries it out at the next line.
TEST(ReceivablesWorkstation, DISABLED_Obeys)
{
    const QStringList login = qEnvironmentVariable(ServerVariable).split('\n');
    TDatabase::Main().Connect({.database = login[0], .password = login[1]});
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    SetServerClock([] { return QDateTime({2026, 3, 2}, {11, 0}); });
    ASSERT_EQ(EnsureInstallationKeys(), "");
    TScriptedAsk ask;
    QTextStream in(stdin), out(stdout);
    for (QString order; in.readLineInto(&order);) {
        const int code = order.section(' ', 1).toInt();
        auto draft = order.startsWith("liquidar") ? NewReceipt({.doc = code}, ask) : std::nullopt;
        const bool isReceipt = LoadReceipt(code).has_value();
        out << "> pronto" << Qt::endl;
        in.readLine();
        const TVerdict refusal = draft       ? SaveReceipt(*draft, ask)
                                 : isReceipt ? PostReceiptCancellation(code, "Engano")
                                             : PostCancellation(code, TSentTransports::Cancelled, "Engano");
        out << "> " << (refusal ? refusal->text.simplified() : "ok") << Qt::endl;
    }
}

class TwoWorkstations : public ReceivablesTest
{
protected:
    TwoWorkstations()
    {
        TDatabase::Main().Disconnect();
        EXPECT_TRUE(QFile::copy(database.Path(), server.FilePath("dados.fdb")));
        TDatabase::Main().Connect(server.Login());
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(ServerVariable, server.Login().database + "\n" + server.Login().password);
        for (QProcess &workstation : workstations) {
            workstation.setProcessEnvironment(environment);
            workstation.start(QCoreApplication::applicationFilePath(),
                              {"--gtest_also_run_disabled_tests", "--gtest_filter=ReceivablesWorkstation.*"});
        }
    }
    ~TwoWorkstations() override
    {
        for (QProcess &workstation : workstations) {
            workstation.closeWriteChannel();
            EXPECT_TRUE(workstation.waitForFinished(Patience));
        }
        TDatabase::Main().Disconnect();
    }

    // What the two say, in alphabetical order.
    std::string Race(const char *first, const char *second, int code)
    {
        const QByteArray doc = ' ' + QByteArray::number(code);
        EXPECT_EQ(Tell({first + doc, second + doc}), "pronto|pronto");
        return Tell({"já", "já"});
    }

    static constexpr int Rounds = 5;

private:
    static QString Answer(QProcess &workstation)
    {
        while (workstation.canReadLine() || workstation.waitForReadyRead(Patience)) {
            if (const QString line = workstation.canReadLine() ? workstation.readLine() : ""; line.contains("> "))
                return line.section("> ", 1).trimmed();
        }
        return "Silent: " + workstation.readAllStandardError();
    }
    std::string Tell(const std::array<QByteArray, 2> &lines)
    {
        for (size_t i = 0; i < lines.size(); ++i) {
            workstations[i].write(lines[i] + '\n');
            workstations[i].waitForBytesWritten();
        }
        QStringList said{Answer(workstations[0]), Answer(workstations[1])};
        said.sort();
        return said.join('|').toStdString();
    }

    static constexpr int Patience = 200'000;
    TFirebirdServer server;
    std::array<QProcess, 2> workstations;
};

TEST_F(TwoWorkstations, OfTwoThatSettleOrCancelAReceiptOneIsTold)
{
    const int invoice = Issue(ClientType::Invoice, garage, {{hammer, 10}});
    for (int round = 1; round <= Rounds && !HasFailure(); ++round) {
        EXPECT_THAT(Race("liquidar", "liquidar", invoice),
                    EndsWith("liquidado ou anulado noutro posto. Nada foi guardado.|ok"));
        EXPECT_EQ(Stored(invoice).state, DocState::Settled);
        EXPECT_EQ(Stored(invoice).settled.first, 123);
        EXPECT_EQ(CreditInUse(garage), 0);
        const int receipt = ReadValue("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI").toInt();
        EXPECT_EQ(Stored(receipt).issue.number, 2601000000 + round);
        EXPECT_EQ(Race("anular", "anular", receipt), AlreadyCancelled + std::string("|ok"));
        EXPECT_EQ(Stored(invoice).state, DocState::Open);
        EXPECT_EQ(Stored(invoice).settled.first, 0);
        EXPECT_EQ(CreditInUse(garage), 123);
    }
}

TEST_F(TwoWorkstations, AnInvoiceIsCancelledOnceAndNeverAlsoPaid)
{
    int sold = 0;
    for (int round = 1; round <= Rounds && !HasFailure(); ++round) {
        const int twice = Issue(ClientType::Invoice, garage, {{hammer, 10}});
        EXPECT_EQ(Race("anular", "anular", twice), AlreadyCancelled + std::string("|ok"));

        const int contested = Issue(ClientType::Invoice, garage, {{hammer, 10}});
        const std::string said = Race("anular", "liquidar", contested);
        const bool paid = Stored(contested).state == DocState::Settled;
        EXPECT_THAT(said, EndsWith(paid ? "que o liquidaram.|ok" : "Nada foi guardado.|ok"));
        EXPECT_EQ(Stored(contested).settled.first, paid ? 123 : 0);
        sold += paid ? 10 : 0;
        EXPECT_EQ(Stock(hammer), 100 - sold);
        EXPECT_EQ(CreditInUse(garage), 0);
    }
}

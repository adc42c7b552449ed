#include "backup/backupentries.h"
#include "backup/loss/settlement.h"
#include "backup/rescue.h"
#include "backup/runs/repairrun.h"
#include "certification/seal.h"
#include "frame/start/connection.h"
#include "platform/database/damage.h"
#include "platform/system/installation.h"
#include "platform/system/settings.h"
#include "tests/backup/backuptest.h"
#include "tests/backup/damagedpages.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

// A business whose documents fill several pages.
class ProofTest : public BackupTest
{
protected:
    ProofTest()
    {
        IssueUpTo(38);
        // Its last page goes on being filled.
        InPages([this](TDatabasePages &pages) { formerPage = pages.Read(pages.Count() - 1); });
        IssueUpTo(47);
    }

    void IssueUpTo(int count)
    {
        while (Docs() < count)
            Issue(ClientType::Invoice, Docs() % 3 ? bakery : garage, {{hammer}});
    }
    void InPages(const std::function<void(TDatabasePages &pages)> &work)
    {
        const int table = TableId("DOC_CAB_CLI");
        TDatabase::Main().Disconnect();
        {
            TDatabasePages pages(DataFile(), table);
            work(pages);
        }
        TDatabase::Main().Connect(login);
    }
    void DamageIndexOfSystem()
    {
        TDatabase::Main().Disconnect();
        DamageSystemIndex(DataFile());
        TDatabase::Main().Connect(login);
    }
    static QByteArray Content(const QString &path)
    {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    static std::string Told(const TScriptedAsk &ask) { return ask.heard.last().toStdString(); }

    QByteArray formerPage;
};
INSTANTIATE_TEST_SUITE_P(, ProofTest, testing::Values(false, true), EngineName);

TEST_P(ProofTest, ABackupThatLacksDocumentsTakesNoName)
{
    const struct
    {
        const char *name;
        bool engineSees;
        std::function<void(TDatabasePages &)> damage;
    } cases[] = {
        {"an older content", false, [this](TDatabasePages &pages) { pages.Write(pages.Count() - 1, formerPage); }},
        {"another page's content", true, [](TDatabasePages &pages) { pages.Write(1, pages.Read(0)); }},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const QString sound = Backup(Order(true));
        const QByteArray content = Content(sound);
        InPages(c.damage);
        for (const bool verify : {false, true}) {
            const TDamageWatch damage;
            ask.Expect("Reparar dados");
            EXPECT_EQ(RunBackup(Order(verify), {ask}).exitCode, BackupExit::NotMade);
            EXPECT_THAT(Told(ask),
                        HasSubstr("documentos de clientes que já constavam dos dados, entre eles: Fatura 2601/0000"));
            EXPECT_TRUE(damage.Seen());
        }
        EXPECT_TRUE(Content(sound) == content);

        // The repair tells the loss, and the business may go on without what is lost.
        if (c.engineSees)
            ask.Expect("Preparar BD para Cópia de Segurança?");
        ask.Expect("Documentos de clientes perdidos: ");
        ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
        ASSERT_LT(Docs(), 47);
        EXPECT_TRUE(ReadLossRecord().IsPending());
        EXPECT_EQ(Backup(Order(true)),
                  QString(sound).replace(".fbk", "_reparada" + ReadLossRecord().repaired.toString("HHmmss") + ".fbk"));

        // Or bring it back, and nothing is said to be missing.
        ask.Expect("Indique o motivo", "Ensaio");
        ASSERT_EQ(RunRestore(sound, {ask}).end, TRunEnd::Done);
        EXPECT_EQ(Docs(), 47);
        EXPECT_FALSE(ReadLossRecord().IsPending());
    }
}

TEST_P(ProofTest, DamageThatTheEngineDoesNotSurviveEndsNoProgram)
{
    const QString sound = Backup(Order());
    const QByteArray content = Content(sound);
    DamageIndexOfSystem();
    const TDamageWatch damage;
    ask.Expect(server ? "./run --alone" : "Reparar dados");
    EXPECT_EQ(RunBackup(Order(), {ask}).exitCode, BackupExit::NotMade);
    EXPECT_TRUE(Content(sound) == content);
    if (server) {
        // It ends for everybody.
        server->Restart();
        TDatabase::Main().Connect(login);
        return;
    }
    EXPECT_TRUE(damage.Seen()) << "the start offers the repair";

    ask.Expect("Preparar BD para Cópia de Segurança?");
    ask.Expect("Erro ao reparar dados!");
    EXPECT_EQ(RunRepair({ask}), TRunEnd::GivenUp);
    EXPECT_EQ(Leftovers(), QStringList());
    Restore(sound);
    EXPECT_EQ(Docs(), 47);
    Backup(Order(true));
}

TEST_P(ProofTest, TheScheduledBackupTellsItsFailure)
{
    if (server)
        return;
    ASSERT_TRUE(SetWorkstationSetting("DBPATH", login.database));
    ASSERT_TRUE(SaveBackupSettings({.folder = stick.path()}));
    const QByteArray sound = Content(DataFile());
    for (const TSystemIndex index : {TSystemIndex::ByName, TSystemIndex::ByTable}) {
        TDatabase::Main().Disconnect();
        DamageSystemIndex(DataFile(), index);
        EXPECT_EQ(ExecuteUnattendedBackup(), BackupExit::NotMade);
        TDatabase::Main().Disconnect();
        if (index == TSystemIndex::ByTable) {
            QFile file(DataFile());
            ASSERT_TRUE(file.open(QFile::WriteOnly));
            file.write(sound);
        }
        TDatabase::Main().Connect(login);
        ask.Expect("A base de dados está danificada");
        TellUnattendedFailure(ask);
    }
}

// The program has ended once, which the mark tells.
TEST_P(ProofTest, TheStartThatFollowsOneEndedByTheDataOffersABackup)
{
    if (server)
        return;
    ASSERT_TRUE(SetWorkstationSetting("DBPATH", login.database));
    TDatabase::Main().Disconnect();
    DamageSystemIndex(DataFile(), TSystemIndex::ByTable);
    const QString mark = DataFolder() + "/abertura";
    ASSERT_TRUE(QFile(mark).open(QFile::WriteOnly));
    answers.Expect("Restaurar uma cópia de segurança?", "Não");
    answers.Expect("Indicar outra localização?", "Não");
    EXPECT_FALSE(ConnectDatabase(RescueLostDatabase));
    EXPECT_FALSE(QFile::exists(mark));
}

TEST_P(ProofTest, ABackupThatTheLogDidNotSeeCanBeRestored)
{
    QFile::rename(Backup(Order()), stick.filePath("antiga.fbk"));
    IssueUpTo(48);
    QFile::rename(Backup(Order()), stick.filePath("conhecida.fbk"));
    IssueUpTo(49);
    const QString log = DataFile(QFileInfo(SplitDatabasePath(TBackupLog::Place().database).path).fileName());
    ASSERT_TRUE(QFile::rename(log, log + "x") && QDir().mkpath(log + "/y"));
    ask.Expect("não ficou registada");
    const QString unseen = Backup(Order());
    ASSERT_TRUE(QDir(log).removeRecursively() && QFile::rename(log + "x", log));

    Restore(unseen);
    EXPECT_EQ(Docs(), 49);
    Restore(stick.filePath("antiga.fbk"), "valores diferentes da ultima feita");
}

TEST_P(ProofTest, ARepairThatFailsAtItsLastStepHasLostNothing)
{
    DamageTable("DOC_CAB_CLI", DataFile(), '\0', TPageKind::Rows, 1);
    TDatabase::Main().Connect(login);
    TDatabase till;
    ask.Expect("Preparar BD para Cópia de Segurança?");
    ask.Expect("Os dados atuais não foram alterados.");
    const auto comeIn = [&](const QString &step, int, int) {
        if (step.startsWith("A substituir") && !till.Connected())
            till.Connect(login);
        return true;
    };
    EXPECT_NE(RunRepair({ask, comeIn}), TRunEnd::Done);
    EXPECT_FALSE(TBackupLog().LastLossyRepair().made.isValid());
}

TEST_P(ProofTest, AnEarlierLossIsNotMistakenForOneThatIsMadeGood)
{
    const QString before = Backup(Order());
    IssueUpTo(48);
    ask.Expect("Indique o motivo", "Ensaio");
    ASSERT_EQ(RunRestore(before, {acceptingLoss}).end, TRunEnd::Done);
    ASSERT_EQ(ReadLossRecord().pending.size(), 1u);
    const TPendingLoss earlier = ReadLossRecord().pending.front();

    const QString sound = Backup(Order());
    InPages([](TDatabasePages &pages) { pages.Write(1, pages.Read(0)); });
    ask.Expect("Preparar BD para Cópia de Segurança?");
    ask.Expect("Documentos de clientes perdidos: ");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    ask.Expect("Indique o motivo", "Ensaio");
    const TRestoreResult result = RunRestore(sound, {ask});
    ASSERT_EQ(result.end, TRunEnd::Done);
    EXPECT_EQ(result.loss.findings, QStringList());
    EXPECT_EQ(ReadLossRecord().pending, std::vector{earlier}) << "that one is still to be settled, and no other";
}

/*
 * Runs the upgrade that the program offers when it finds data of version 206, and checks that they
 * end up either converted whole or just as they were. The fixture turns the present database into
 * an older one, Upgrade agrees to the question, and Changed compares the rows with those read
 * before. The parameter chooses between a server and a local database file.
 */
#include "backup/ground/scratchdatabase.h"
#include "backup/upgrade/dataupgrade.h"
#include "certification/seal.h"
#include "frame/start/connection.h"
#include "frame/start/version.h"
#include "platform/database/damage.h"
#include "tests/backup/backuptest.h"
#include "tests/backup/damagedpages.h"

// The business's own data, as the version before this one has left them.
class OlderData : public BackupTest
{
protected:
    // The two columns are ones that the conversion has to bring back, and the view is one that it
    // must not carry over.
    OlderData()
    {
        for (const char *statement :
             {"UPDATE ZOR SET VERSAOBD = 206", "ALTER TABLE DOC_CAB_CLI_TMP DROP NUM_CONTRATO",
              "ALTER TABLE TIPOS_DOCUMENTO DROP ULTIMOS",
              "CREATE VIEW ANALISEVEND AS SELECT ID_EMPRESA, VALOR_TOTAL1 AS TOTDOC1 FROM DOC_CAB_CLI"})
            TDatabase::Main().Execute(statement);
    }

    static int Version() { return ReadValue("SELECT VERSAOBD FROM ZOR").toInt(); }
    // The tables of which these are no longer the rows, but for those that get a column. The templates come anew with
    // each version.
    static std::string Changed(const QMap<QString, QStringList> &before)
    {
        QStringList changed;
        const auto now = AllRows();
        for (const auto &[table, rows] : before.asKeyValueRange()) {
            if (table != "DOC_CAB_CLI_TMP" && table != "TIPOS_DOCUMENTO" && !table.startsWith("CONFIG_IMPR")
                && now.value(table) != rows)
                changed << table;
        }
        return changed.join(' ').toStdString();
    }
    TRunEnd Upgrade()
    {
        ask.Expect("Os dados são de uma versão anterior do programa (206)");
        return RunDataUpgrade({ask});
    }
};
using LocalOlderData = OlderData;
INSTANTIATE_TEST_SUITE_P(, OlderData, testing::Bool(), EngineName);
INSTANTIATE_TEST_SUITE_P(, LocalOlderData, testing::Values(false), EngineName);

TEST_P(OlderData, BecomePresentWholeWhateverMomentTheyAreKilledAt)
{
    const auto before = AllRows();
    // The condition covers just the first entry, and both kinds go on to the two kills during the
    // replacement. After each kill the rows must be the same and the database must open, whether
    // it is still at 206 or already converted.
    for (const char *step : {server ? "estruturas" : "A converter", "A substituir", "A substituir"}) {
        SCOPED_TRACE(step);
        Kill(OwnData, step, server ? 900 : 50);
        EXPECT_EQ(Changed(before), "");
        EXPECT_TRUE(CheckDBVersion(ProgramVersion));
        if (Version() == ProgramVersion)
            break;
    }
    // If no kill came late enough to leave converted data, the upgrade has to succeed now, in
    // spite of what the broken attempts left behind.
    if (Version() < ProgramVersion)
        EXPECT_EQ(Upgrade(), TRunEnd::Done);
    EXPECT_EQ(Changed(before), "");
    EXPECT_EQ(Version(), ProgramVersion);
    // The query throws if the column has not come back, so this checks more than that the table is
    // empty.
    EXPECT_FALSE(RowExists("SELECT NUM_CONTRATO FROM DOC_CAB_CLI_TMP"));
    EXPECT_EQ(EnsureInstallationKeys(), "");
    EXPECT_EQ(CheckDocSeal(first), SealState::Intact);
    EXPECT_NE(Issue(ClientType::Invoice, bakery, {{hammer}}), 0);
    answers.Expect(QString("Versão da Base de Dados (%1) diferente da necessária (206)").arg(ProgramVersion));
    EXPECT_FALSE(CheckDBVersion(206)) << "a workstation that still has the older program";

    RemoveScratchDatabases();
    EXPECT_EQ(Leftovers(), QStringList("dados.fdbBak"));
    TDatabase kept;
    kept.Connect(BesideDatabase("Bak"));
    EXPECT_EQ(kept.Row("SELECT VERSAOBD FROM ZOR")->first(), 206);
    // The invoice issued above is not among the two, so the copy that is kept is apart from the
    // database in use.
    EXPECT_EQ(kept.Row("SELECT COUNT(*) FROM DOC_CAB_CLI")->first(), 2);
}

TEST_P(OlderData, StayWhileAnotherWorkstationIsOpenOrTheUserSaysNo)
{
    ask.Expect("Converter agora?", TScriptedAsk::No);
    EXPECT_EQ(RunDataUpgrade({ask}), TRunEnd::GivenUp);
    if (server) {
        TDatabase till;
        till.Connect(login);
        ask.Expect("Os outros postos têm de sair do programa");
        // The count is that of the till alone, without the program's own connection.
        ask.Expect("Encontram-se ativas 1 ligações");
        EXPECT_EQ(RunDataUpgrade({ask}), TRunEnd::GivenUp);
    }
    EXPECT_EQ(Version(), 206);
    EXPECT_EQ(Leftovers(), QStringList());
}

TEST_P(OlderData, ThatAreDamagedLeadToTheRepair)
{
    DamageTable("DOC_DUMP_CLI", DataFile(), '\0');
    // Connecting anew makes the upgrade meet the damaged pages in the file.
    TDatabase::Main().Connect(login);
    const TDamageWatch damage;
    ask.Expect("Converter agora?");
    ask.Expect("Ficaram como estavam.");
    EXPECT_EQ(RunDataUpgrade({ask}), TRunEnd::GivenUp);
    EXPECT_TRUE(damage.Seen()) << "or the program would end at each start";
}

TEST_P(LocalOlderData, NeedRoomOnTheDisk)
{
    const auto before = AllRows();
    TDatabase::Main().Disconnect();
    // Of this the disk holds only what is written.
    ASSERT_TRUE(QFile::resize(DataFile(), qint64(1) << 42));
    TDatabase::Main().Connect(login);
    ask.Expect("Converter agora?");
    ask.Expect("Ficaram como estavam.\r\rO disco da base de dados tem");
    EXPECT_EQ(RunDataUpgrade({ask}), TRunEnd::GivenUp);
    EXPECT_EQ(Changed(before), "");
}

TEST_P(LocalOlderData, AreNotOverwrittenWhereSomebodyHasGoneBackToThem)
{
    TDatabase::Main().Disconnect();
    ASSERT_TRUE(QFile::rename(DataFile(), DataFile("dados.fdbBak")));
    // The business now works in the very file whose name the upgrade gives to the older data.
    // These must therefore be kept under another name, and exactly one such copy is expected.
    login.database = DataFile("dados.fdbBak");
    TDatabase::Main().Connect(login);
    EXPECT_EQ(Upgrade(), TRunEnd::Done);
    EXPECT_EQ(Version(), ProgramVersion);
    EXPECT_EQ(QDir(DataFile({})).entryList({"dados.fdbBak_Antes*"}).size(), 1);
}

TEST_P(LocalOlderData, ABackupOfThemIsRestoredWithoutAQuestion)
{
    // The backup is made at version 206 and restored over converted data. Restoring has to convert
    // it as well, with the same rows as the upgrade gave, and no answer is scripted for it.
    const QString file = Backup(Order());
    EXPECT_EQ(Upgrade(), TRunEnd::Done);
    const auto converted = AllRows();
    Restore(file);
    EXPECT_EQ(Version(), ProgramVersion);
    EXPECT_EQ(Changed(converted), "");
    EXPECT_FALSE(RowExists("SELECT 1 FROM RDB$RELATIONS WHERE RDB$RELATION_NAME = 'ANALISEVEND'"));
}

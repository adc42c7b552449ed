/*
 * Checks that an older database is converted when it comes as a backup or as the copy an update
 * has put beside the business's own, and that the business keeps its data when this is stopped or
 * refused. PutAside copies the data with two invoices and then issues a third in the business, so
 * the number of documents tells which data are in use: 2 once the copy is in, 3 while the business
 * stays as it was. BackupOf turns that copy into a backup file and removes it.
 */
#include "backup/backupentries.h"
#include "backup/ground/scratchdatabase.h"
#include "backup/upgrade/updatecopy.h"
#include "certification/seal.h"
#include "frame/start/version.h"
#include "platform/database/firebirdservices.h"
#include "platform/files/wholefile.h"
#include "printing/defaults/defaulttemplates.h"
#include "tests/backup/backuptest.h"

class OlderCopy : public BackupTest
{
protected:
    // Of the two invoices, as an update leaves it. The business goes on to a third.
    void PutAside(const QStringList &statements)
    {
        QFile::copy(database.Path(), DataFile("dados.fdbUpd"));
        TDatabase copy;
        copy.Connect(BesideDatabase("Upd"));
        for (const QString &statement : statements)
            copy.Execute(statement);
        Issue(ClientType::Invoice, bakery, {{hammer}});
    }
    QString BackupOf(const QStringList &statements)
    {
        PutAside(statements);
        const QString file = stick.filePath("antiga.fbk");
        TFirebirdServices(BesideDatabase("Upd")).Backup(file);
        TFirebirdServices(BesideDatabase("Upd")).Remove();
        return file;
    }
    void ExpectConverted()
    {
        EXPECT_EQ(Docs(), 2);
        // ID is expected to be 1, so one query covers both the version and the row itself.
        EXPECT_EQ(ReadValue("SELECT VERSAOBD + ID FROM ZOR"), ProgramVersion + 1);
        EXPECT_EQ(EnsureInstallationKeys(), "");
        EXPECT_EQ(CheckDocSeal(first), SealState::Intact);
        // This brings the count back to 3, which checks after ExpectConverted have to reckon with.
        EXPECT_NE(Issue(ClientType::Invoice, bakery, {{hammer}}), 0);
    }
};
using LocalOlderCopy = OlderCopy;
using ServerOlderCopy = OlderCopy;
// The aliases give the same fixture further suite names, each with its own parameters: OlderCopy
// runs with false and true, LocalOlderCopy with false and ServerOlderCopy with true.
INSTANTIATE_TEST_SUITE_P(, OlderCopy, testing::Bool(), EngineName);
INSTANTIATE_TEST_SUITE_P(, LocalOlderCopy, testing::Values(false), EngineName);
INSTANTIATE_TEST_SUITE_P(, ServerOlderCopy, testing::Values(true));

TEST_P(OlderCopy, ABackupThatLacksTablesIsConverted)
{
    // Without a server also one of this version.
    Restore(BackupOf({"DROP PROCEDURE DELETE_EMPRESA", "DROP TABLE CUSTOS_ANTERIORES", "DROP TABLE CHAVES_SELO",
                      "DROP TRIGGER CONFIG_IMPR_CAB_BIU", "DROP TABLE CONFIG_IMPR_CAB",
                      server ? "UPDATE ZOR SET VERSAOBD = 181" : "UPDATE ZOR SET ID = 1"}));
    // The query would fail if the dropped table had not been made again; it has to be there and
    // empty.
    EXPECT_FALSE(RowExists("SELECT 1 FROM CUSTOS_ANTERIORES"));
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM CONFIG_IMPR_CAB WHERE CIC_ID_EMPRESA = 1"), DefaultTemplates().size());
    ExpectConverted();
    EXPECT_EQ(Leftovers(), QStringList());
}

TEST_P(LocalOlderCopy, TheBusinessKeepsItsDataWhenTheConversionIsStoppedOrDeclined)
{
    // With every unit named 'un' the unique index cannot be built again, so the conversion has to
    // ask about it.
    const QString file =
        BackupOf({"UPDATE ZOR SET VERSAOBD = 190", "DROP INDEX UNIDADES_UQ1", "UPDATE UNIDADES SET UNIDADE = 'un'"});
    const auto before = AllRows();
    ask.Expect("Indique o motivo", "Ensaio");
    // Returning false stops the run, here at the first step whose text contains 'A converter'.
    const auto stop = [](const QString &step, int, int) { return !step.contains("A converter"); };
    EXPECT_EQ(RunRestore(file, {ask, stop}).end, TRunEnd::NotDone);

    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("UNIDADES_UQ1", TScriptedAsk::No);
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::NotDone);
    EXPECT_EQ(AllRows(), before);
    EXPECT_TRUE(RowExists("SELECT 1 FROM LOG_ADM WHERE DESCRICAO CONTAINING 'UNIDADES_UQ1'"));
    EXPECT_EQ(Leftovers(), QStringList());
}

TEST_P(OlderCopy, AnUpdateCopyIsBroughtInOnceAndKept)
{
    PutAside({"UPDATE ZOR SET VERSAOBD = 190",
              "DECLARE EXTERNAL FUNCTION F_SERVFILEDEL CSTRING(254) RETURNS INTEGER BY VALUE"
              " ENTRY_POINT 'ServFileDel' MODULE_NAME 'ServerFiles.dll'"});
    // A file of this name is already there. It has the present version, so the 190 read from it
    // later shows that the update copy has taken its place.
    QFile::copy(database.Path(), DataFile("dados.fdbBak"));
    const auto before = AllRows();
    // A run killed halfway must leave the business's rows alone and the copy usable, since the
    // next run has to finish the work.
    Kill("Upd", server ? "adicionais" : "A converter", 500);
    EXPECT_EQ(AllRows(), before);

    EXPECT_EQ(RunUpdateCopy({ask}), TRunEnd::Done);
    ExpectConverted();
    EXPECT_FALSE(RowExists("SELECT 1 FROM RDB$FUNCTIONS WHERE RDB$FUNCTION_NAME = 'F_SERVFILEDEL'"));
    EXPECT_EQ(Leftovers(), QStringList("dados.fdbBak"));
    TDatabase kept;
    kept.Connect(BesideDatabase("Bak"));
    EXPECT_EQ(kept.Row("SELECT VERSAOBD FROM ZOR")->first(), 190);

    EXPECT_TRUE(RestoreUpdateBackup());
    EXPECT_EQ(Docs(), 3);
}

TEST_P(ServerOlderCopy, TheServerMayKnowTheBusinessByAnAlias)
{
    PutAside({"UPDATE ZOR SET VERSAOBD = 190"});
    TDatabase::Main().Disconnect();
    SaveWholeFile(server->FilePath("databases.conf"), ("loja = " + DataFile() + '\n').toUtf8());
    server->Restart();
    // Keeps the host before the first colon and puts the alias in place of the path, as in
    // 'host:path' to 'host:loja'.
    login.database = login.database.section(':', 0, 0) + ":loja";
    TDatabase::Main().Connect(login);

    EXPECT_EQ(RunUpdateCopy({ask}), TRunEnd::Done);
    ExpectConverted();
    EXPECT_EQ(Leftovers(), QStringList("dados.fdbBak"));

    const QString file = Backup(Order());
    Issue(ClientType::Invoice, bakery, {{hammer}});
    Restore(file);
    // The backup holds two invoices and the one from ExpectConverted; the fourth, issued after it,
    // is gone.
    EXPECT_EQ(Docs(), 3);
    EXPECT_EQ(Kept().size(), 1);
    EXPECT_EQ(Leftovers(), QStringList("dados.fdbBak"));
}

TEST_P(LocalOlderCopy, AnInconsistentUpdateCopyStaysWhereItIs)
{
    // Without the index all clients can share number 1. The run has to give up with error 106 and
    // leave both databases in place.
    PutAside({"DROP INDEX CLIENTES_UQ1", "UPDATE CLIENTES SET NUMERO = 1"});
    ask.Expect("Código de erro: 106");
    EXPECT_EQ(RunUpdateCopy({ask}), TRunEnd::GivenUp);
    EXPECT_EQ(Docs(), 3);
    EXPECT_EQ(Leftovers(), QStringList("dados.fdbUpd"));
}

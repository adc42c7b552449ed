/*
 * Puts the data file through loss, ruin and damage, then checks what recovery brings back and what
 * it reports as lost. The tests issue documents, usually make a backup, and harm the file by hand.
 * They queue the expected dialogs and their answers before the call that raises them. After the
 * recovery they compare the number of documents, the loss record and the copies set aside. The
 * parameter runs a test for one or both engine variants, whose dialogs and kept files differ in
 * places.
 */
#include "backup/grlbackrestib.h"
#include "backup/ground/scratchdatabase.h"
#include "backup/rescue.h"
#include "certification/seal.h"
#include "certification/series.h"
#include "frame/start/cleanend.h"
#include "frame/start/connection.h"
#include "platform/database/damage.h"
#include "platform/system/installation.h"
#include "platform/system/settings.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "tests/backup/backuptest.h"
#include "tests/backup/damagedpages.h"

class RescueTest : public BackupTest
{
protected:
    // The tests pass ConnectDatabase no login, so the workstation settings must carry the path and
    // password of the one they use.
    RescueTest()
    {
        EXPECT_TRUE(SetWorkstationSetting("DBPATH", login.database));
        EXPECT_TRUE(SetWorkstationSetting("DBDefaultPass", login.password));
    }

    // Without a file, the one that the window proposes.
    void ExpectRestore(const QString &file = {})
    {
        answers.Expect("Restaurar uma cópia de segurança?", "Sim");
        // The file is captured by value because the lambda runs only when the window appears, long
        // after this method has returned.
        answers.Expect("Todos os dados atuais", [file](QWidget *window) {
            auto *restore = static_cast<TGrlBackRestIB *>(window);
            if (!file.isEmpty())
                restore->SetPath(file);
            // This has to be connected before the click that starts the work. From 93 on the close
            // button must be disabled: a total of 92 with the button enabled passes, 93 with it
            // enabled fails.
            QObject::connect(restore->gOp1, &QProgressBar::valueChanged, restore, [restore](int total) {
                constexpr int Replaced = 93;
                EXPECT_FALSE(total >= Replaced && restore->btFechar->isEnabled()) << "it would cancel nothing";
            });
            restore->btIniciar->click();
            restore->close();
        });
        answers.Expect("Indique o motivo");
    }
    void ExpectLostDoc(qint64 number)
    {
        answers.Expect("A cópia restaurada não contém os documentos");
        answers.Expect("Documentos que não constam na cópia restaurada", [number](QWidget *window) {
            EXPECT_EQ(static_cast<TGrlEdicao *>(window)->QueryEdicao->Value("HSTD_DOC_NUM").toLongLong(), number);
            window->close();
        });
    }
    // Opening with WriteOnly truncates, so no page of the old content survives under the 50,000
    // bytes. A failed ASSERT leaves only this method, and the calling test goes on.
    static void Ruin(const QString &path)
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(QByteArray(50'000, 'x'));
    }
};
INSTANTIATE_TEST_SUITE_P(, RescueTest, testing::Values(false, true), EngineName);
// Parameters are given to a whole suite, so tests that run for one engine variant only need a
// class of their own.
class LocalRescueTest : public RescueTest
{
};
INSTANTIATE_TEST_SUITE_P(, LocalRescueTest, testing::Values(false), EngineName);

TEST_P(RescueTest, ADatabaseThatIsGoneComesBackFromTheLastBackup)
{
    const auto before = AllRows();
    Backup(Order());
    TDatabase::Main().Disconnect();
    ASSERT_TRUE(QFile::remove(DataFile()));

    // The first attempt names a file that does not exist. The restoration fails, the offer of
    // another location is declined, and the connection must be refused without leaving a half-made
    // database behind.
    ExpectRestore(stick.filePath("nenhuma.fbk"));
    answers.Expect("Erro ao restaurar");
    answers.Expect("Indicar outra localização?", "Não");
    EXPECT_FALSE(ConnectDatabase(RescueLostDatabase));
    EXPECT_EQ(QDir(DataFile({})).entryList({"dados.fdb*"}), QStringList())
        << "nothing that could pass for the business";

    ExpectRestore();
    answers.Expect("restaurada com exito");
    ASSERT_TRUE(ConnectDatabase(RescueLostDatabase));
    // The rows in before were read ahead of the loss, so what the rescue and the new connection
    // have recorded must go before the two sets can be equal.
    EXPECT_TRUE(ReadLossRecord().IsPending());
    ForgetLoss();
    ExecSQL("DELETE FROM APP_PROPS WHERE PROPNAME = 'EmUso'");
    EXPECT_TRUE(AllRows() == before);
    EXPECT_EQ(CheckDocSeal(first), SealState::Intact);
    EXPECT_EQ(Leftovers(), QStringList());
}

TEST_P(RescueTest, ARuinedDatabaseMayTakeAnOlderBackup)
{
    const QString older = stick.filePath("antiga.fbk");
    // Renaming the first backup keeps it apart from the one made after the third invoice. It holds
    // two documents, so restoring it loses exactly number 2601000003.
    QFile::rename(Backup(Order()), older);
    Issue(ClientType::Invoice, bakery, {{hammer}});
    const QString last = Backup(Order());
    Restore(older, last);
    TDatabase::Main().Disconnect();
    Ruin(DataFile());

    ExpectRestore(older);
    answers.Expect("Esta não é a última cópia de segurança.", "Sim");
    // A server that cannot copy the ruined file needs one more consent and leaves nothing in
    // Kept(). Otherwise the ruined file is set aside and counts as one.
    if (server)
        answers.Expect("O servidor não consegue copiar", "Sim");
    ExpectLostDoc(2601000003);
    answers.Expect(server ? "restaurada com exito" : "ficou guardada em");
    ASSERT_TRUE(ConnectDatabase(RescueLostDatabase));
    EXPECT_EQ(Docs(), 2);
    EXPECT_EQ(Kept().size(), server ? 0 : 1);
    EXPECT_TRUE(ReadLossRecord().RepeatsNumbers()) << "the log knows it, so nobody may vouch for the series";
}

TEST_P(RescueTest, ALogThatWentWithTheDocumentsDoesNotKeepTheBackupOut)
{
    const QString file = Backup(Order());
    Ruin(SplitDatabasePath(TBackupLog::Place().database).path);
    // With the documents deleted, the two counted at the end can only have come from the backup.
    ExecSQL("DELETE FROM DOC_CAB_CLI");
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("Não se sabe se esta é a última");
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::Done);
    EXPECT_EQ(Docs(), 2);
}

TEST_P(RescueTest, ADamagedDatabaseIsKeptAndTellsWhichDocumentsAreLost)
{
    Backup(Order());
    Issue(ClientType::Invoice, bakery, {{hammer}});
    DamageTable("USERS", DataFile());
    TDatabase::Main().Connect(login);
    // The watch must exist before the backup runs into the damage, or Seen() would have nothing to
    // tell.
    const TDamageWatch damage;
    ask.Expect("Reparar dados");
    EXPECT_EQ(RunBackup(Order(), {ask}).exitCode, BackupExit::NotMade);
    EXPECT_TRUE(damage.Seen()) << "a compulsory backup that cannot be made must not end the way";

    answers.Expect("Verificar e reparar os dados?", "Não");
    ExpectRestore();
    // The documents can still be read here, so the loss is counted before anything is replaced:
    // three issued, two in the backup, one lost.
    answers.Expect("que se perdem: 1.", "Sim");
    ExpectLostDoc(2601000003);
    answers.Expect("ficou guardada em");
    ASSERT_TRUE(RescueDamagedDatabase());
    EXPECT_FALSE(answers.Heard().last().contains("Para voltar")) << "it does not work";
    ASSERT_TRUE(ConnectDatabase());
    EXPECT_EQ(Docs(), 2);
    EXPECT_EQ(Kept().size(), 1);
    EXPECT_EQ(ReadLossRecord().Findings().value(1), "Falta: Fatura 2601/000003");
}

// A disk that has lost its last write of the page where the engine keeps which transactions were committed.
TEST_P(LocalRescueTest, DocumentsThatDamagedDataHaveForgottenKeepTheirNumbers)
{
    constexpr char Transactions = 3;
    Backup(Order());
    TDatabase::Main().Disconnect();
    const QByteArray before = Content(DataFile());
    TDatabase::Main().Connect(login);
    Issue(ClientType::Invoice, bakery, {{hammer}});
    TDatabase::Main().Disconnect();
    QByteArray after = Content(DataFile());
    // The first byte of a page tells its kind. Pages of the transaction kind go back to their
    // state before the invoice, while all others keep the new content. The loop ends with the old
    // size, so pages added since stay as they are.
    for (qsizetype page = 0; page < before.size(); page += PageSize) {
        if (before[page] == Transactions)
            after.replace(page, PageSize, before.mid(page, PageSize));
    }
    Write(DataFile(), after);
    TDatabase::Main().Connect(login);
    // The invoice's rows are still in the file, but its commit is forgotten. Without this
    // precondition the test would prove nothing.
    ASSERT_EQ(Docs(), 2);

    answers.Expect("Verificar e reparar os dados?", "Não");
    ExpectRestore();
    answers.Expect("As séries que os podiam repetir ficam suspensas");
    ASSERT_TRUE(RescueDamagedDatabase());
    ASSERT_TRUE(ConnectDatabase());
    EXPECT_TRUE(HasSuspendedSeries());
    EXPECT_EQ(ReadLossRecord().Findings().value(0),
              "Não é possível saber que documentos foram emitidos depois da cópia restaurada.");
}

// A disk that has lost its last write of the first page, or has wiped out the list of free ones, after an orderly end.
TEST_P(LocalRescueTest, WhatTheFirstPagesHaveForgottenComesBack)
{
    for (const bool wipedOut : {false, true}) {
        SCOPED_TRACE(wipedOut);
        // Counted anew in each pass, because the second starts from what the first has repaired: 2
        // documents become 4, then 6.
        const int docs = Docs() + 2;
        EndUse();
        const QByteArray before = Content(DataFile()).first(PageSize);
        ASSERT_TRUE(ConnectDatabase());
        Issue(ClientType::Invoice, bakery, {{hammer}});
        Issue(ClientType::Invoice, bakery, {{hammer}});
        // Until it is mended, the engine sees none of these rows.
        for (int i = 0; i < 50; ++i)
            ExecSQL("UPDATE CLIENTES SET NOME = NOME");
        EndUse();
        QByteArray after = Content(DataFile());
        // The first pass puts the old first page back over the new one, the second fills the page
        // after it with zeros. Both keep the length of the file.
        wipedOut ? after.replace(PageSize, PageSize, QByteArray(PageSize, '\0')) : after.replace(0, PageSize, before);
        Write(DataFile(), after);

        answers.Expect("Verificar e reparar os dados?", "Sim");
        answers.Expect("Não se perdeu nenhum registo");
        ASSERT_TRUE(ConnectDatabase(RescueLostDatabase));
        EXPECT_EQ(Docs(), docs);
        EXPECT_FALSE(HasSuspendedSeries());
    }
}

// It is written at each start and each end, and the engine does not survive its damage.
TEST_P(LocalRescueTest, ATornIndexOfTheSettingsKeepsNobodyOut)
{
    Issue(ClientType::Invoice, bakery, {{hammer}});
    DamageTable("APP_PROPS", DataFile(), 'U', TPageKind::Index, INT_MAX, PageSize - 34);
    // The last start has ended without a word.
    Write(DataFolder() + "/abertura", {});
    answers.Expect("Verificar e reparar os dados?", "Sim");
    answers.Expect("Preparar BD para Cópia de Segurança?", "Sim");
    answers.Expect("Não se perdeu nenhum registo");
    ASSERT_TRUE(ConnectDatabase(RescueLostDatabase));
    EXPECT_EQ(Docs(), 3) << "also what no backup has";
}

TEST_P(RescueTest, WhatACutOffConversionHasLeftIsNoDamageOfTheData)
{
    // The leftover takes the very name that the scratch database below will use, and is cut short
    // so that it cannot be a whole database.
    const QString left = DataFile() + Scratch::Converted;
    ASSERT_TRUE(QFile::copy(DataFile(), left) && QFile::resize(left, 100'000));
    const TDamageWatch damage;
    const TScratchDatabase converted(Scratch::Converted);
    EXPECT_FALSE(damage.Seen()) << "whoever gives up the login next would be told to repair";
    // The scratch database is still alive here, so it is its construction that has to clear the
    // leftover, not its end.
    EXPECT_FALSE(QFile::exists(left));
}

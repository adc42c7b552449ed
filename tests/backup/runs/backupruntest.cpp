/*
 * Exercises backup, restore, repair, log, schedule and unattended runs against real Firebird
 * databases, and judges them by the rows and files they leave. A typical test builds an order,
 * lets Backup write the file, changes the data, restores, and then compares AllRows, Docs, Backups
 * and Leftovers with what it noted before. Questions are scripted: what ask and answers are to
 * meet must be queued before the call that raises it, in the order in which it comes. Progress
 * callbacks serve as the way to interfere in the middle of a run, and returning false from one
 * cancels it. The KilledWorkstation test is the body of a separate process that can be ended at a
 * chosen step.
 */
#include "backup/backupentries.h"
#include "backup/grlbackrestib.h"
#include "backup/log/backuplogscreen.h"
#include "backup/log/fingerprint.h"
#include "backup/runs/repairrun.h"
#include "backup/upgrade/dataupgrade.h"
#include "backup/upgrade/updatecopy.h"
#include "certification/ataccess.h"
#include "certification/seal.h"
#include "certification/series.h"
#include "certification/supervisorkeys.h"
#include "frame/data/generators.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/connection.h"
#include "frame/start/startup.h"
#include "frame/start/version.h"
#include "platform/database/damage.h"
#include "platform/database/firebirdservices.h"
#include "platform/files/archive.h"
#include "platform/system/installation.h"
#include "platform/system/settings.h"
#include "sales/pendingbills.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "tests/backup/backuptest.h"
#include "tests/backup/damagedpages.h"
#include "tests/support/picture.h"
#include "tests/support/powercut.h"
#include "tests/support/silentshare.h"

#include <QRandomGenerator>
#include <QTest>

#include <csignal>
#include <sys/resource.h>

// Each TEST_P of BackupTest runs once for each of the two values, and the bodies tell the two
// cases apart by whether server is set. Scenarios that need a second till or the server's process
// are passed over without it.
INSTANTIATE_TEST_SUITE_P(, BackupTest, testing::Values(false, true), EngineName);

// For what does not depend on where the engine runs.
class LocalBackupTest : public BackupTest
{
};
// GoogleTest binds parameters to a suite, so a suite of its own is what lets these tests run with
// one value only. Without this line GoogleTest would report the suite as not instantiated.
INSTANTIATE_TEST_SUITE_P(, LocalBackupTest, testing::Values(false), EngineName);

TEST_P(BackupTest, EveryRowComesBack)
{
    const auto before = AllRows();
    // The first argument of Order asks for verification, the second for compression, hence the zbk
    // ending in the name expected below. The rest of that name is the day of the backup, 2 March
    // 2026.
    const QString file = Backup(Order(true, true));
    EXPECT_EQ(Backups(), QStringList(QCoreApplication::applicationName() + "20260302.zbk"));
    EXPECT_EQ(ReadValue("SELECT LASTBACKUP FROM ZOR").toDate(), QDate(2026, 3, 2));
    // Issued after the backup, so it is the one document that a restore takes away. The two
    // documents of the fixture end at number 2601000002, so this one gets 2601000003, which the
    // list of lost documents must show further down.
    const int lost = Issue(ClientType::Invoice, bakery, {{hammer}});

    // The reason is asked for before the loss is confirmed. Refusing the second question has to
    // end the run as NotDone; the complete restore follows with the reason Ensaio, the one the log
    // is checked for.
    ask.Expect("Indique o motivo", "Engano");
    ask.Expect("que se perdem: 1.", TScriptedAsk::No);
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::NotDone);
    const TRestoreResult result = Restore(file);
    EXPECT_EQ(AllRows(), before);
    // Forced writes make the engine write its pages through to the disk at once. A database
    // restored with them off would work just as well until a power cut, so no other check here
    // would notice.
    EXPECT_EQ(ReadValue("SELECT MON$FORCED_WRITES FROM MON$DATABASE").toInt(), 1);
    EXPECT_EQ(Leftovers(), QStringList());
    EXPECT_EQ(result.backupDay, QDate(2026, 3, 2));
    EXPECT_FALSE(result.wasDamaged);
    // The database that was replaced is not thrown away. The result names its file, and its
    // highest document key must still be that of the invoice missing from the restored data.
    TDatabase kept;
    kept.Connect({result.keptDatabase, login.user, login.password});
    EXPECT_EQ(kept.Row("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI")->first().toInt(), lost);

    TBackupLog log;
    // The record before the restore's own already knows the lost invoice. The backup was made
    // before that invoice was issued, so its record cannot be the one meant: the state about to be
    // replaced has to be logged as well.
    EXPECT_EQ(log.NewestDoc(result.logRecord - 1), lost);
    EXPECT_EQ(log.Database().Row("SELECT REST_REASON FROM REST_HST")->first().toString(), "Ensaio");
    // Both windows come out of the CompareLogRecords call below, the message first and then the
    // list. The function given here runs on the open list and has to close it.
    answers.Expect("A cópia restaurada não contém os documentos");
    answers.Expect("Documentos que não constam na cópia restaurada", [](QWidget *window) {
        auto *list = static_cast<TGrlEdicao *>(window);
        EXPECT_EQ(list->QueryEdicao->Value("HSTD_DOC_NUM").toLongLong(), 2601000003);
        EXPECT_EQ(list->QueryEdicao->Value("HSTD_SRS_TIPO").toString(), "Normal");
        EXPECT_EQ(list->QueryEdicao->Value("HSTD_CLI_NAME").toString(), "Padaria Central");
        SavePicture(list, "backup-lost-documents");
        list->close();
    });
    CompareLogRecords(log, result.logRecord, true, nullptr);
    answers.Expect("Log das cópias de segurança", [](QWidget *window) {
        EXPECT_EQ(static_cast<TGrlEdicao *>(window)->QueryEdicao->Value("MOTIVO").toString(), "Ensaio");
        SavePicture(window, "backup-log");
        window->close();
    });
    ShowBackupLog(nullptr);

    // The validation by gfix wants the database to itself, so the program's own connection goes
    // first. The engine inside the process does not check passwords, so there the added x changes
    // nothing except that the argument is not empty. No output means no errors found.
    TDatabase::Main().Disconnect();
    EXPECT_EQ(Tool("gfix", {"-v", "-full", "-user", login.user, "-password", login.password + (server ? "" : "x"),
                            login.database}),
              "");
}

TEST_P(LocalBackupTest, SalesThatWaitAreNotTakenBack)
{
    TSale issued = Draft(ClientType::Invoice, bakery, {{bread}});
    // Swapping with slot 0 parks the sale, so the backup below contains it as waiting. The same
    // swap after the backup takes it out again and it is given up. A restore that simply brought
    // back the old rows would offer this finished sale once more.
    EXPECT_EQ(Outcome(SwapPendingBill(issued, ReadBillSlots(ClientType::Invoice)[0], ask)), "ok");
    const QString file = Backup(Order());
    EXPECT_EQ(Outcome(SwapPendingBill(issued, ReadBillSlots(ClientType::Invoice)[0], ask)), "ok");
    GiveUpResumedBill(issued);
    // A till was selling when the restore ended its session.
    TSale open = Draft(ClientType::Invoice, garage, {{hammer, 3}});
    open.doc.lines.rows[0].serials = {"A1", "A2", "A3"};
    ParkForNextLogin(open);
    Restore(file);

    // Slots have to come from the data before the restore, not from the backup: the garage's sale
    // is in the first, and the second is empty because the bakery's old one stayed away. The three
    // serial numbers show that the lines came over with their details.
    const TBillSlots waiting = ReadBillSlots(ClientType::Invoice);
    EXPECT_EQ(waiting[0].name, "Oficina do Largo");
    EXPECT_EQ(waiting[1].bill, 0);
    TSale sale = NewSale({ClientType::Invoice}, ask);
    EXPECT_EQ(Outcome(SwapPendingBill(sale, waiting[0], ask)), "ok");
    EXPECT_EQ(sale.doc.lines.rows.at(0).serials.size(), 3);
}

TEST_P(LocalBackupTest, ASaleThatWaitsIsNeverAnotherClients)
{
    const QString file = Backup(Order());
    // The article and the client are entered after the backup, so the restore removes both. The
    // article and client added after the restore may then be given the keys that became free, and
    // a waiting sale that relied on its old key alone would go to the wrong client or sell nails
    // for a saw.
    const int saw = AddArticle("SERRA", "Serra circular", 99);
    TSale toNewClient = Draft(ClientType::Invoice, AddClient("Cliente Novo", "503504564"), {{hammer}});
    TSale ofNewArticle = Draft(ClientType::Invoice, garage, {{saw, 2}});
    ParkForNextLogin(toNewClient);
    ParkForNextLogin(ofNewArticle);
    Restore(file);
    AddArticle("PREGO", "Prego de aço", 1);
    AddClient("Outro Cliente", "501964843");

    // The order matches the slots: refusal 0 belongs to the sale for the vanished client, refusal
    // 1 to the one with the vanished article. Both sales can still be resumed; it is issuing them
    // that is refused.
    const char *refusals[] = {"Este tipo de documento necessita de ficha de cliente",
                              "O artigo \"Serra circular\" já não existe.\r\rEscolha outro."};
    for (size_t i = 0; i < std::size(refusals); ++i) {
        TSale sale = NewSale({ClientType::Invoice}, ask);
        EXPECT_EQ(Outcome(SwapPendingBill(sale, ReadBillSlots(ClientType::Invoice)[i], ask)), "ok");
        EXPECT_EQ(Outcome(IssueSale(sale, ask)), refusals[i]);
    }
}

TEST_P(LocalBackupTest, ABackupThatCannotBeUnpackedHereIsNotBlamed)
{
    // Agrees to everything and keeps only the last text told. A scripted ask can require that a
    // message contains something, but this test also has to show that a sentence is absent.
    struct TListening : TAsk
    {
        void Tell(const QString &text, Tone) override { told = text; }
        bool Confirm(const QString &, Preset) override { return true; }
        std::optional<QString> Input(const QString &, const QString &, int) override { return "Ensaio"; }
        QString told;
    } user;
    const QString file = Backup(Order(false, true));
    // As on a disk that takes no more files.
    const QString unpacking = GetSessionTempDir();
    // The backup is compressed, so restoring it needs this folder for unpacking. With the folder
    // gone the failure lies in the computer and not in the file, and advice to choose another copy
    // would mislead the user. The folder is made again before the checks, since later code may
    // need it.
    ASSERT_TRUE(QDir(unpacking).removeRecursively());
    EXPECT_NE(RunRestore(file, {user}).end, TRunEnd::Done);
    ASSERT_TRUE(QDir().mkpath(unpacking));
    EXPECT_TRUE(user.told.contains("Os dados atuais não foram alterados.")) << user.told.toStdString();
    EXPECT_FALSE(user.told.contains("Escolher outra cópia.")) << user.told.toStdString();
}

TEST_P(LocalBackupTest, AFailedUnattendedBackupIsToldOnce)
{
    // Sets the database path and the folder that the unattended run reads from its settings, and
    // gives up the test's own connection for the length of the run. The connection is restored
    // afterwards whatever the exit code, because telling the failure comes next.
    const auto run = [this](const QString &data, const QString &folder) {
        EXPECT_TRUE(SetWorkstationSetting("DBPATH", data));
        EXPECT_TRUE(SaveBackupSettings({.folder = folder}));
        TDatabase::Main().Disconnect();
        const int exitCode = ExecuteUnattendedBackup();
        TDatabase::Main().Connect(login);
        return exitCode;
    };
    // The second TellUnattendedFailure has nothing queued, so it must stay silent: telling a
    // failure also marks it as told.
    EXPECT_EQ(run(login.database, stick.filePath("nenhuma")), BackupExit::NotMade);
    ask.Expect("O ficheiro não foi guardado: a pasta não existe.");
    TellUnattendedFailure(ask);
    TellUnattendedFailure(ask);

    // Here the database itself cannot be opened, so the failure has to be kept somewhere that does
    // not depend on it.
    EXPECT_EQ(run(DataFile("nenhuma.fdb"), stick.path()), BackupExit::NotMade);
    ask.Expect("falhou em");
    TellUnattendedFailure(ask);

    // A failure that nobody was told of is followed by a success. The last call has no text
    // queued, so the later success must have cleared the older failure.
    run(login.database, stick.filePath("nenhuma"));
    EXPECT_EQ(run(login.database, stick.path()), 0);
    TellUnattendedFailure(ask);
}

TEST_P(LocalBackupTest, ABackupFolderThatIsNoLongerMountedIsTold)
{
    const QString folder = DataFile("nas");
    // The folder is a symbolic link, and pointing it elsewhere plays the mounting and unmounting
    // of a disk while the path in the settings stays the same. Each call is one unattended night
    // followed by the start of the program the next morning.
    const auto mount = [&](const QString &place) {
        QFile::remove(folder);
        EXPECT_TRUE(QFile::link(place, folder));
        TDatabase::Main().Disconnect();
        EXPECT_EQ(ExecuteUnattendedBackup(), 0);
        TDatabase::Main().Connect(login);
        TellUnattendedFailure(ask);
    };
    ASSERT_TRUE(SetWorkstationSetting("DBPATH", login.database) && SaveBackupSettings({.folder = folder}));
    // Lies beside the database, as the bare mount point of a missing disk would. The ASSERT makes
    // sure of that, as otherwise the warning expected later could not come.
    const QTemporaryDir unmounted(DataFile("vazia"));
    ASSERT_TRUE(IsOnDatabaseDisk(unmounted.path()));
    mount(unmounted.path());  // chosen so, at a window that has said it
    if (IsOnDatabaseDisk(stick.path()))
        GTEST_SKIP() << "no second disk";
    mount(stick.path());
    // The same folder gave no warning in the first call, but now a backup has been on another disk
    // in between, which makes the database's disk a surprise. Two rounds show that the warning is
    // repeated as long as the state lasts, and mounting the disk again must end it.
    for (int night = 0; night < 2; ++night) {
        ask.Expect("foi efetuada, mas no disco da base de dados,");
        mount(unmounted.path());
    }
    mount(stick.path());
}

TEST_P(BackupTest, WhatAKilledRunLeftGoesUnlessItStillRuns)
{
    ASSERT_TRUE(SaveBackupSettings({.folder = stick.path()}));
    // Three kinds of remains are laid out: a work folder with something in it, a database copied
    // for verification and a half-written restored one. That is the 3 counted below.
    QDir().mkpath(BackupWorkFolder(stick.path()) + "/meio");
    QFile::copy(database.Path(), DataFile("dados.fdb_Verif"));
    Write(DataFile("dados.fdb_Rest"), QByteArray(50'000, 'x'));
    {
        // Holding this lock is how a run says that it is still going, so all three remains must
        // survive the clearing. The lock ends with the block, and the same call then removes them.
        const auto elsewhere = BloquearComunicacao("ExecBackupIBctrl", AppPropOwner::WorkstationJobs);
        ClearBackupLeftovers();
        EXPECT_EQ((Leftovers() + Backups()).size(), 3);
    }
    ClearBackupLeftovers();
    EXPECT_EQ(Leftovers(), QStringList());
    Backup(Order());
    EXPECT_EQ(Backups().size(), 1) << "nothing but itself";
}

TEST_P(LocalBackupTest, TheEnginesOwnToolsReadEveryKind)
{
    // The letters of the ending carry the two options: a leading z means compressed, an a means
    // anonymised. So fbk is neither, zbk compressed, abk anonymised and zab both.
    for (const QString extension : {"fbk", "zbk", "abk", "zab"}) {
        SCOPED_TRACE(extension.toStdString());
        TBackupOrder order = Order(false, extension.startsWith('z'));
        order.anonymised = extension.contains('a');
        QString file = Backup(order);
        ASSERT_TRUE(file.endsWith('.' + extension));
        // The engine's tools cannot read an archive, so it is unpacked first. The file inside has
        // the name that the order gives for an uncompressed backup, which is what FileName(false)
        // returns.
        if (order.settings.compress) {
            EXPECT_EQ(Tool("unzip", {"-q", file, "-d", disk.path()}), "");
            file = disk.filePath(QFileInfo(order.FileName(false)).fileName());
        }
        const QString restored = disk.filePath(extension + ".fdb");
        // A restore by gbak followed by a full validation by gfix shows that the file does not
        // depend on this program to be read. Both print nothing when all went well, so any output
        // is a failure.
        EXPECT_EQ(Tool("gbak", {"-c", "-user", "SYSDBA", file, restored}), "");
        EXPECT_EQ(Tool("gfix", {"-v", "-full", "-user", "SYSDBA", restored}), "");
    }
    EXPECT_EQ(Backups().size(), 4);
}

TEST_P(LocalBackupTest, TheCopyForOutsidersNamesNobodyAndOpensNothing)
{
    ExchangeKeysWith(1, "segredo1");
    // One marker word goes into many columns of different tables, so that a single search through
    // the copy finds whichever of them was passed over. A new column with personal text should get
    // its marker here too.
    ExecSQL("UPDATE USERS SET PASSWD = 'SEGREDO', USR_RECOV_ANS = 'SEGREDO', NOME = 'SEGREDO'");
    ExecSQL("UPDATE EMPRESA SET ENVDIR_SENHA = 'SEGREDO'");
    InsertRow("APP_PROPS", {{"CODIGO_UTILIZADOR", 1}, {"PROPNAME", "SaphetyAuth_1"}, {"PROP1", "SEGREDO"}});
    InsertRow("APP_PROPS_HUGE", {{"CODIGO_UTILIZADOR", 1}, {"PROPNAME", "MulticertToken_1"}, {"PROP", "SEGREDO"}});
    InsertRow("APP_SUPPORT", {{"SUP_SUBJECT", "SEGREDO"}});
    InsertRow("VENDEDORES", {{"ID_EMPRESA", CurrentCompanyId()}, {"CODIGO", "1"}, {"DESCRICAO", "SEGREDO"}});
    InsertRow("MOVIMENTOS", {{"ID_EMPRESA", CurrentCompanyId()}, {"MOV_DESCRICAO", "SEGREDO"}});
    InsertRow("CONFIGEDICCONS", {{"CECON_CFGEDID", 1}, {"CECON_CAMPO", "NOME"}, {"CECON_DE", "SEGREDO"}});
    InsertRow("CLI_LOCAIS_ENTREGA", {{"CODIGO_CLIENTE", bakery}, {"CLE_CODIGO", "A"}, {"CLE_MORADA", "SEGREDO"}});
    ExecSQL("UPDATE DOC_CAB_CLI SET VOSSAREF = 'SEGREDO', DCC_ANUL_REASON = 'SEGREDO'");
    InsertRow("DOC_CAB_FORN", {{"ID_EMPRESA", 1},
                               {"CODIGO_TIPO", SupplierType::Payment},
                               {"NUMERO", 2026000001},
                               {"NOSSA_REFERENCIA", "SEGREDO"},
                               {"DESCR_PAGAM", "SEGREDO"}});
    InsertRow("OBRAS",
              {{"ID_EMPRESA", 1}, {"NUMERO", 2026000001}, {"CODIGO_CLIENTE", bakery}, {"DESCRICAO", "SEGREDO"}});
    InsertRow("OBRAS_REGISTOS", {{"ID_EMPRESA", 1}, {"CODIGO_FOLHA_OBRA", 1}, {"DESCRICAO", "SEGREDO"}});
    InsertRow("PROJECTOS",
              {{"PRJ_ID_EMPRESA", 1}, {"PRJ_CODIGO", "1"}, {"PRJ_DESCR", "SEGREDO"}, {"PRJ_DESCR_ABREV", "SEGREDO"}});
    TBackupOrder order = Order();
    order.anonymised = true;
    const QString file = Backup(order);
    EXPECT_TRUE(ReadValue("SELECT LASTBACKUP FROM ZOR").isNull()) << "it is no backup that could be restored";
    EXPECT_EQ(Leftovers(), QStringList());

    // No user or password is given: the copy is opened as an outsider would open it, in a database
    // of its own beside the real one.
    const TDatabaseLogin outsider{.database = disk.filePath("fora.fdb")};
    TFirebirdServices(outsider).Restore(file);
    TDatabase copy;
    copy.Connect(outsider);
    // Goes through the tables that the copy itself lists instead of a fixed selection, so a table
    // added later is searched as well. Besides the marker it looks for names, tax numbers and
    // addresses that the test data contain from the start.
    for (const QString &table : Tables(copy)) {
        const QString rows = RowsOf(copy, table).join('\n');
        for (const char *secret : {"SEGREDO", "Padaria", "501964843", "Rua Direita", "Armazéns do Norte", "502011475"})
            EXPECT_FALSE(rows.contains(secret)) << qPrintable(table) << ": " << secret;
    }
    // The tables of keys must arrive empty, while DOC_DUMP_CLI has to stay identical to the
    // original. The anonymised file is also refused by the restore, since its data could not
    // replace the real ones.
    EXPECT_EQ(RowsOf(copy, "CHAVES_SELO") + RowsOf(copy, "CHAVES_SUPERVISOR"), QStringList());
    EXPECT_EQ(RowsOf(copy, "DOC_DUMP_CLI"), RowsOf(TDatabase::Main(), "DOC_DUMP_CLI"));
    Restore(file, "Cópia de segurança de outra aplicação.");
}

TEST_P(BackupTest, AnotherBusinessThatUsesTheFolderKeepsItsBackup)
{
    // The very name that this order would use, taken by a file that the log knows nothing of. The
    // backup has to step aside to another name, and the log must point to that one.
    const QString others = Order().FileName(false);
    Write(others, "de outra loja");
    const QString own = Backup(Order());
    EXPECT_NE(own, others);
    EXPECT_EQ(Content(others), "de outra loja");
    EXPECT_EQ(TBackupLog().LastBackup().file, own);

    // With the name free, the backup takes it, and the next one overwrites it because the log
    // shows it as its own.
    QFile::remove(others);
    EXPECT_EQ(Backup(Order()), others);
    EXPECT_EQ(Backup(Order()), others) << "its own it replaces";
    // The log and the data may have been put back together.
    Write(others, "mais recente");
    // The path is still in the log but the content is no longer what was written there. The name
    // alone is therefore no proof of ownership, and the file has to be left as it is.
    EXPECT_NE(Backup(Order()), others);
}

TEST_P(LocalBackupTest, ABusinessWithoutDocumentsReplacesItsBackupToo)
{
    // Without any documents a record has no newest document to be recognised by. The backup must
    // still know its last file as its own, or a new file would pile up with each run.
    ExecSQL("DELETE FROM DOC_DUMP_CLI");
    ExecSQL("DELETE FROM DOC_CAB_CLI");
    const QString file = Backup(Order());
    EXPECT_EQ(Backup(Order()), file);
}

TEST_P(LocalBackupTest, AnotherBusinessKeepsTheBackupThatItMakesMeanwhile)
{
    const QString usual = Order().FileName(false);
    // The name is free in the first round, and in the second it holds this business's own backup,
    // which may be replaced. In both the other business writes its file while this one is still
    // working.
    for (const bool replacesItsOwn : {false, true}) {
        SCOPED_TRACE(replacesItsOwn);
        QFile::remove(usual);
        if (replacesItsOwn)
            ASSERT_EQ(Backup(Order()), usual);
        QString own;
        {
            // Called at each sync to disk, this puts the other's file under the usual name while
            // the new backup is still in its work folder. A check of the name made only at the
            // beginning would miss it and overwrite a stranger's backup.
            const TAtEachSync slowDisk([&](const QString &path) {
                if (path.startsWith(BackupWorkFolder(stick.path())))
                    Write(usual, "de outra loja");
            });
            own = Backup(Order());
        }
        EXPECT_NE(own, usual);
        EXPECT_EQ(Content(usual), "de outra loja");
        // The other's text is 13 bytes long, so the size tells a real backup from a mix-up of the
        // two files.
        EXPECT_GT(QFileInfo(own).size(), 1000);
        TBackupLog log;
        EXPECT_EQ(log.LastBackup().file, own);
        EXPECT_TRUE(log.HasMade(own));
    }
}

TEST_P(LocalBackupTest, ABackupThatWasKilledBeforeItCountedMakesRoomForTheNext)
{
    const QString file = Backup(Order());
    Write(file, "acabada de gravar");
    // This is the state after a kill between the writing of the file and the counting of the
    // backup: announced in the log with its path and size, but not completed. The announcement is
    // enough for the next run to take the file as its own and replace it.
    TBackupLog().AnnounceBackup(file, QFileInfo(file).size(), {}, {});
    EXPECT_EQ(Backup(Order()), file);
}

TEST_P(BackupTest, ANewComputerNeedsOnlyTheFileAndASupervisorsPassword)
{
    WriteKeyFile(KeyFile::Certificate, "1234");
    // An empty text means that the keys are in place; anything else is the reason why not. The
    // series get the same number as the certificate file, so the backup belongs to this
    // installation.
    ASSERT_EQ(EnsureInstallationKeys(), "");
    ExecSQL("UPDATE SERIES_VAL SET SRSV_NUM_SOFTWARE = 1234");
    ExchangeKeysWith(1, "segredo1");
    // A label printer's. Its text and length have the bytes of instructions that could do harm.
    TDatabase::Main().Execute(
        "CREATE PROCEDURE ETIQUETA (N VARCHAR(20)) RETURNS (T VARCHAR(176)) AS BEGIN T = N || '°'; SUSPEND; END");
    const QString file = Backup(Order(false, true));

    BeginOnANewComputer();

    EXPECT_EQ(Restore(file).keptDatabase, "") << "it is the empty one of the first start";
    // The restored data alone do not give the new computer its keys. The exchange with the
    // supervisor's password does, and only then may an invoice be issued.
    EXPECT_NE(EnsureInstallationKeys(), "");
    ExchangeKeysWith(1, "segredo1");
    ASSERT_EQ(EnsureInstallationKeys(), "");
    // The new invoice has to continue the numbering at 2601000003, and the loop checks the seals
    // from the first document to this one, so that the old ones and the one sealed here both hold.
    const int next = Issue(ClientType::Invoice, bakery, {{hammer}});
    EXPECT_EQ(ReadValue("SELECT MAX(NUMERO) FROM DOC_CAB_CLI").toLongLong(), 2601000003);
    for (int doc = first; doc <= next; ++doc)
        EXPECT_EQ(CheckDocSeal(doc), SealState::Intact);
}

TEST_P(LocalBackupTest, WhatWasEnteredOnANewComputerIsKept)
{
    const QString file = Backup(Order());
    // A single row, a client or a supplier's document, is enough to make the database worth
    // keeping. Each entry starts from a fresh computer, so one cannot answer for the other. With
    // nothing entered, keptDatabase stays empty.
    const std::pair<const char *, TParams> entries[] = {
        {"CLIENTES", {{"ID_EMPRESA", 1}, {"NUMERO", 1}, {"NOME", "Padaria Central"}}},
        {"DOC_CAB_FORN", {{"ID_EMPRESA", 1}, {"NUMERO", 1}, {"CODIGO_TIPO", SupplierType::Invoice}}}};
    for (const auto &[table, entry] : entries) {
        SCOPED_TRACE(table);
        BeginOnANewComputer();
        InsertRow(table, entry);
        EXPECT_NE(Restore(file).keptDatabase, "");
    }
}

TEST_P(BackupTest, WhatIsNoGoodCopyIsRefusedWithItsReason)
{
    const QString older = stick.filePath("antiga.fbk");
    // Renamed so that the next backup does not replace it. With one invoice issued in between,
    // good becomes the newer backup that the refusal of the older one has to name.
    QFile::rename(Backup(Order()), older);
    Issue(ClientType::Invoice, bakery, {{hammer}});
    const QString good = Backup(Order());
    const auto before = AllRows();

    const QString bad = stick.filePath("má.fbk");
    // Each entry damages the live data, says how to undo it and gives part of the message
    // expected. The mending has to restore exactly what was there, because all rows are compared
    // with the first state at the end.
    const struct
    {
        const char *fault, *mending, *refusal;
    } copies[] = {
        {"UPDATE ZOR SET ID = 0", "UPDATE ZOR SET ID = 1", "Cópia de segurança incompleta."},
        {"UPDATE ZOR SET VERSAOBD = VERSAOBD + 1", "UPDATE ZOR SET VERSAOBD = VERSAOBD - 1", "de uma versão superior."},
        {"ALTER TABLE ZOR ALTER APLICACAO TO OUTRA", "ALTER TABLE ZOR ALTER OUTRA TO APLICACAO",
         "Erro ao restaurar a Cópia"},
        {"UPDATE EMPRESA SET CONTRIBUINTE = '509442013', NOME = 'Padaria Outra, Lda.'",
         "UPDATE EMPRESA SET CONTRIBUINTE = '500000000', NOME = 'Ferragens do Mondego, Lda.'",
         "de outra empresa:\rPadaria Outra, Lda., NIF 509442013\r\rSe o programa só foi experimentado"},
    };
    for (const auto &c : copies) {
        SCOPED_TRACE(c.fault);
        ExecSQL(c.fault);
        // Made by the engine's service directly, so that the file with the fault is not entered in
        // the log as a regular backup. The fault is mended before the restore, so that what is
        // refused is the file and not the database.
        TFirebirdServices(login).Backup(bad);
        ExecSQL(c.mending);
        Restore(bad, c.refusal);
    }
    // A second argument to Restore is the refusal expected. The older file is sound, but a later
    // backup exists, and the message must name it.
    Restore(older, good + "\r\rOs dados atuais não foram alterados.");
    // As if the business had begun on another computer.
    ExecSQL("UPDATE DOC_CAB_CLI SET DATA_REGISTO = DATA_REGISTO + 1");
    Restore(older, "Se o programa só foi experimentado neste computador");
    ExecSQL("UPDATE DOC_CAB_CLI SET DATA_REGISTO = DATA_REGISTO - 1");
    // A second database beside the real one, filled from the good backup and then emptied of
    // documents. The company is right and the file readable, so only the comparison with the
    // values of the last backup can refuse it.
    const TDatabaseLogin empty{login.database + "_Vazia", login.user, login.password};
    TFirebirdServices(empty).Restore(good);
    {
        TDatabase copy;
        copy.Connect(empty);
        copy.Execute("DELETE FROM DOC_CAB_CLI");
    }
    TFirebirdServices(empty).Backup(bad);
    TFirebirdServices(empty).Remove();
    Restore(bad, "valores diferentes da ultima feita");
    // Cutting 2000 bytes off the end plays a copy that was interrupted. The archive that follows
    // is the opposite case: quite intact, but with no backup inside.
    Write(bad, Content(good).chopped(2000));
    Restore(bad, "não é uma cópia de segurança ou está danificado");
    const QString archive = stick.filePath("má.zbk");
    CreateArchive(archive, {{{}, "leia-me.txt", "olá"}});
    Restore(archive, "não contém nenhuma cópia");

    WriteKeyFile(KeyFile::Certificate, "1234");
    ForgetKeys();
    ExecSQL("UPDATE SERIES_VAL SET SRSV_NUM_SOFTWARE = 99");
    // Reversing the text gives keys that this installation does not know, and reversing it once
    // more gives the old ones back. The series number 99 does not match the certificate's 1234
    // either, so nothing ties the copy to this program.
    ExecSQL("UPDATE CHAVES_SELO SET CS_ID = REVERSE(CS_ID)");
    TFirebirdServices(login).Backup(bad);
    ExecSQL("UPDATE SERIES_VAL SET SRSV_NUM_SOFTWARE = 0");
    ExecSQL("UPDATE CHAVES_SELO SET CS_ID = REVERSE(CS_ID)");
    Restore(bad, "aplicação diferente");

    EXPECT_EQ(AllRows(), before);
    EXPECT_EQ(Leftovers(), QStringList());
}

TEST_P(LocalBackupTest, TheBusinessKeepsItsBackupsWhenTheCertificatesNumberChanges)
{
    // The same mismatch of 99 and 1234 as in the refused copy above, but here the rows of
    // CHAVES_SELO are untouched. A changed number by itself must not cut a business off from its
    // own backups.
    ExecSQL("UPDATE SERIES_VAL SET SRSV_NUM_SOFTWARE = 99");
    const QString file = Backup(Order());
    WriteKeyFile(KeyFile::Certificate, "1234");
    ForgetKeys();
    Restore(file);
    EXPECT_EQ(Docs(), 2);
}

TEST_P(LocalBackupTest, WithoutDocumentsTheUserDecidesAboutTheBackupOfAnother)
{
    const QString file = Backup(Order());
    // With no documents there is nothing to lose, so a backup of another company is a question and
    // not a refusal. Answering no leaves everything as it is, and the restore after it goes
    // through.
    ExecSQL("DELETE FROM DOC_CAB_CLI");
    ExecSQL("UPDATE EMPRESA SET CONTRIBUINTE = '509442013'");
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("de outra empresa:\rFerragens do Mondego, Lda.", TScriptedAsk::No);
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::NotDone);
    Restore(file);
    EXPECT_EQ(Docs(), 2);
}

TEST_P(BackupTest, ASaleDuringTheBackupDoesNotSpoilItsRestore)
{
    // A file of this computer has no other till.
    if (!server)
        return;
    bool sold = false;
    // Sells once, as soon as the backup has begun to move. The test of current stands first so
    // that the flag is not used up at a step that is still at 0. There are then 3 documents in the
    // data but 2 in the file, which keeps the state of its beginning.
    const auto sell = [&](const QString &, int, int current) {
        if (current > 0 && !std::exchange(sold, true))
            Issue(ClientType::Invoice, bakery, {{hammer}});
        return true;
    };
    const QString file = RunBackup(Order(), {ask, sell}).file;
    ASSERT_EQ(Docs(), 3);
    Restore(file);
    EXPECT_EQ(Docs(), 2);
}

TEST_P(BackupTest, AnotherBackupThatEndsDuringTheVerificationTellsOfNoDamage)
{
    if (!server)
        return;
    Backup(Order());
    const QTemporaryDir elsewhere;
    TBackupOrder later = Order();
    later.settings.folder = elsewhere.path();
    bool ended = false;
    // Runs a whole second backup, with one more invoice, while the first is being verified. The
    // newest record in the log is then the other's, and a verification that compared with the
    // newest would report damage where there is none. The ended flag keeps the nested run from
    // starting twice.
    const auto other = [&](const QString &step, int, int) {
        if (step.startsWith("A verificar") && !std::exchange(ended, true)) {
            Issue(ClientType::Invoice, bakery, {{hammer}});
            Backup(later);
        }
        return true;
    };
    EXPECT_EQ(RunBackup(Order(true), {ask, other}).end, TRunEnd::Done);
    EXPECT_TRUE(ended);
}

TEST_P(BackupTest, AFailedBackupLeavesTheOneBeforeAndDoesNotCount)
{
    const QString file = Backup(Order(true));
    const QByteArray good = Content(file);
    SetDay({2026, 3, 3});

    // Cuts the new file to 9999 bytes in its work folder, at the moment when the verification
    // begins. At that point the earlier backup is still untouched under its final name, and it
    // must remain so.
    const auto spoil = [&](const QString &step, int, int current) {
        if (step.startsWith("A verificar") && current == 0)
            QFile::resize(stick.filePath(Backups().filter(".copia").value(0) + '/' + QFileInfo(file).fileName()), 9999);
        return true;
    };
    ask.Expect("Erro ao verificar a Cópia de segurança:");
    EXPECT_EQ(RunBackup(Order(true), {ask, spoil}).exitCode, BackupExit::NotVerified);
    EXPECT_EQ(RunBackup(Order(), {ask, [](const QString &, int, int) { return false; }}).end, TRunEnd::NotDone);
    // Only where a server holds the database, since the limit applies to this process and an
    // engine inside it would run into it with its own files. Just the backup file is then caught
    // at 60,000 bytes, like on a full disk.
    if (server) {
        rlimit usual;
        getrlimit(RLIMIT_FSIZE, &usual);
        const rlimit little{.rlim_cur = 60'000, .rlim_max = usual.rlim_max};
        // By default this signal ends the process. Ignored, it lets the write fail with an error
        // that the program can report. The soft limit alone is lowered, so the usual one can be
        // put back.
        const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &little);
        ask.Expect("não há espaço livre no disco");
        const int exitCode = RunBackup(Order(), {ask}).exitCode;
        setrlimit(RLIMIT_FSIZE, &usual);
        std::signal(SIGXFSZ, oldHandler);
        EXPECT_EQ(exitCode, BackupExit::NotMade);
    }
    EXPECT_EQ(Backups(), QStringList(QFileInfo(file).fileName()));
    EXPECT_EQ(Content(file), good);
    // The day was moved to 3 March before the failures, so a date still at 2 March proves that
    // none of them counted as a backup.
    EXPECT_EQ(ReadValue("SELECT LASTBACKUP FROM ZOR").toDate(), QDate(2026, 3, 2));
    EXPECT_EQ(Leftovers(), QStringList());
}

// No file of the database's disk grows beyond this while it lives, for this process, those that it starts and the
// server.
class TTightDisk
{
public:
    explicit TTightDisk(qint64 server) : m_server(pid_t(server))
    {
        // The engine in the program needs a file of 1 MB for its locks.
        const rlimit little{.rlim_cur = 2'000'000, .rlim_max = RLIM_INFINITY};
        // One call sets the new limit and keeps the old one for the destructor. The hard limit
        // stays unlimited, because a process without privileges could not raise it again.
        EXPECT_EQ(prlimit(m_server, RLIMIT_FSIZE, &little, &m_usual), 0);
    }
    ~TTightDisk() { prlimit(m_server, RLIMIT_FSIZE, &m_usual, nullptr); }

private:
    pid_t m_server;  // 0: this process
    rlimit m_usual;
};

TEST_P(BackupTest, ABackupWithoutRoomForItsVerificationCounts)
{
    // What this process ignores, a server that it starts ignores too.
    const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    // A guard and not a plain call at the end, because the ASSERT in the loop leaves the test
    // early and the handler must be put back then too.
    const auto usual = qScopeGuard([oldHandler] { std::signal(SIGXFSZ, oldHandler); });
    if (server)
        server->Restart();
    const QString proven = Backup(Order(true, true));
    const QByteArray content = Content(proven);
    for (const bool sells : {false, true}) {
        SCOPED_TRACE(sells);
        // A file of this computer has no other till.
        if (sells && !server)
            break;
        SetDay(ServerNow().date().addDays(1));
        const int saved = Docs();
        // In the round without a sale the flag starts as already sold, so the callback below
        // issues nothing. The day is moved on in each round, so that the date of the last backup
        // has to change for the check to pass.
        bool sold = !sells;
        std::optional<TTightDisk> disk;
        // The limit is there only during the verification: any other step lifts it, so the file is
        // written normally and the work after the verification has room again. The emplace happens
        // once, since the callback comes many times within a step.
        const auto fill = [&](const QString &step, int, int current) {
            if (step.startsWith("A criar") && current > 0 && !std::exchange(sold, true))
                Issue(ClientType::Invoice, bakery, {{hammer}});
            if (!step.startsWith("A verificar"))
                disk.reset();
            else if (!disk)
                disk.emplace(server ? server->ProcessId() : 0);
            return true;
        };
        ask.Expect("conta como a última, mas não ficou verificada");
        const TBackupResult result = RunBackup(Order(true, true), {ask, fill});
        // The run is Done although the exit code says NotVerified: the backup counts, the date
        // moves and the log tells of it. The earlier, verified file keeps its content.
        ASSERT_EQ(result.end, TRunEnd::Done);
        EXPECT_EQ(result.exitCode, BackupExit::NotVerified);
        EXPECT_EQ(ReadValue("SELECT LASTBACKUP FROM ZOR").toDate(), ServerNow().date());
        EXPECT_TRUE(RowExists("SELECT 1 FROM LOG_ADM WHERE DESCRICAO STARTING 'Cópia de segurança não verificada'"));
        EXPECT_EQ(Leftovers(), QStringList());
        EXPECT_TRUE(Content(proven) == content) << "what was verified stays";
        // The flag adds 0 or 1: the sale made during the backup is in the data but not in the
        // file, so after the restore the count is back at what it was before the run.
        EXPECT_EQ(Docs(), saved + sells);
        Restore(result.file);
        EXPECT_EQ(Docs(), saved);
    }
}

TEST_P(BackupTest, ARestoreWantsTheDatabaseForItself)
{
    const QString file = Backup(Order());
    InsertRow("USERS", {{"LOGIN", "ana"}, {"UTILIZACAO", "S"}});
    TDatabase till;
    till.Connect(login);
    const QString bad = stick.filePath("má.fbk");
    Write(bad, "olá");
    // The file is examined before anyone is put out. The flag of the user ana, read through the
    // other till's connection, must still be S after this refusal.
    Restore(bad, "não é uma cópia de segurança");
    EXPECT_TRUE(till.Row("SELECT 1 FROM USERS WHERE UTILIZACAO = 'S'")) << "nobody goes for a file that is no good";
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("Serão disconectados 1 utilizadores!", TScriptedAsk::No);
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::NotDone);

    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("Deseja continuar?");
    // Plays the other till during a restore that is stopped at the replacing of the database. At
    // the step that ends the sessions it leaves as soon as its flag is gone, and a new start of
    // the program must be turned away. Any step before the replacement is allowed to go on.
    const auto leave = [&](const QString &step, int, int) {
        if (!step.startsWith("Terminando a sessão"))
            return !step.startsWith("A substituir");
        if (till.Connected() && !till.Row("SELECT 1 FROM USERS WHERE UTILIZACAO = 'S'"))
            till.Disconnect();
        answers.Expect("Restauro de cópia de segurança em curso.");
        EXPECT_FALSE(CheckDBVersion(ProgramVersion)) << "nobody comes in";
        TDatabase::Main().Connect(login);
        return true;
    };
    EXPECT_EQ(RunRestore(file, {ask, leave}).end, TRunEnd::NotDone);
    // A cancelled restore has to lift the bar it set, otherwise nobody could come in again.
    EXPECT_TRUE(CheckDBVersion(ProgramVersion));

    // A connection without a user marked as working cannot be asked to leave. The run must report
    // it and stop instead of replacing a database that is in use.
    till.Connect(login);
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("Encontram-se ativas 1 ligações");
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::NotDone);
}

// Says where it is at each step, so that its end comes in all of them.
TEST(KilledWorkstation, DISABLED_Runs)
{
    const QStringList order = qEnvironmentVariable("BACKUP_ORDER").split('\n');
    TDatabase::Main().Connect({.database = order[0], .password = order[1]});
    TScriptedAsk ask;
    QString last;
    TAcceptingLoss acceptingLoss(ask);
    const TRunContext run{acceptingLoss, [&last](const QString &step, int, int) {
                              // The exchange stores the new step and returns the one before, so a
                              // line is printed only when the step changes. The flush is needed
                              // because output into a pipe is buffered, and whoever waits for a
                              // step would read of it too late.
                              if (std::exchange(last, step) != step) {
                                  std::printf("%s\n", qUtf8Printable(step));
                                  std::fflush(stdout);
                              }
                              return true;
                          }};
    // The third line decides by its form: a zbk file is restored, an empty text means repair, an
    // ending in Upd the update copy and OwnData the upgrade. Whatever is left is taken as a folder
    // to back up to, so a new kind must be tested before that last branch.
    if (order[2].endsWith(".zbk")) {
        ask.Expect("Indique o motivo", "Ensaio");
        RunRestore(order[2], run);
    } else if (order[2].isEmpty()) {
        ask.Expect("Preparar BD");
        ask.Expect("Erros corrigidos.");
        RunRepair(run);
    } else if (order[2].endsWith("Upd")) {
        RunUpdateCopy(run);
    } else if (order[2] == OwnData) {
        ask.Expect("Converter agora?");
        RunDataUpgrade(run);
    } else {
        RunBackup({.settings = {.folder = order[2], .dateOnly = true, .compress = true},
                   .moment = QDateTime({2026, 3, 2}, {18, 0})},
                  run);
    }
}

TEST_P(BackupTest, KilledAtAnyMomentNothingIsLostOrMixed)
{
    const QString file = Backup(Order(false, true));
    // Unset, the variable counts as 0 and there is one round. The division is of integers and the
    // limit is included, so 250 gives 2 and the rounds 0, 1 and 2.
    for (int round = 0; round <= qEnvironmentVariableIntValue("MERCALO_STEPS") / 100; ++round) {
        Issue(ClientType::Invoice, bakery, {{hammer}});
        Kill(stick.path(), "A criar", 300);
        Kill(stick.path(), "A compactar", 150);
        Restore(file);
        // The state that a completed restore leaves. Together with old, taken before each kill, it
        // is one of the only two states in which the database may be found.
        const auto restored = AllRows();
        for (const char *step : {"A restaurar", "A substituir", "A substituir", "A substituir"}) {
            SCOPED_TRACE(step);
            Issue(ClientType::Invoice, garage, {{wine}});
            const auto old = AllRows();
            Kill(file, step, server ? 900 : 200);
            // A pending loss record with suspended series means that the restore had got as far as
            // replacing the data, so all rows must be the backup's. Otherwise all must be the old
            // ones. The record is forgotten before the rows are read, so that it does not disturb
            // the comparison.
            const bool suspended = ReadLossRecord().IsPending() && HasSuspendedSeries();
            ForgetLoss();
            const auto now = AllRows();
            EXPECT_TRUE(now == (suspended ? restored : old));
            EXPECT_TRUE(CheckDBVersion(ProgramVersion));
        }
    }
    // After all the kills an ordinary backup and restore must work, and also clear away what the
    // killed runs left behind.
    Restore(Backup(Order(false, true)));
    EXPECT_EQ(Backups().size(), 1);
    EXPECT_EQ(Leftovers(), QStringList());
}

TEST_P(BackupTest, PagesOfRubbishLockNobodyOut)
{
    const QString backup = Backup(Order());
    // The first looks enciphered to the engine.
    for (const char rubbish : {'\xEE', '\x11'}) {
        DamageTable("DOC_DUMP_CLI", DataFile(), rubbish);
        TDatabase::Main().Connect(login);
        // Has to exist before the query, because it reports damage that is met while it lives. The
        // connection itself must succeed: only reading the spoilt table may fail.
        const TDamageWatch damage;
        EXPECT_THROW(ReadValue("SELECT COUNT(*) FROM DOC_DUMP_CLI"), EDatabaseError);
        EXPECT_TRUE(damage.Seen());

        if (!server)
            ask.Expect("Preparar BD para Cópia de Segurança?");
        // With a server the repair does not take place, it only tells how to start it; the
        // embedded engine is repaired on the spot. The restore must bring the sealed document back
        // in both cases.
        ask.Expect(server ? "./run --alone" : "Erros corrigidos.");
        RunRepair({ask});
        Restore(backup);
        EXPECT_EQ(CheckDocSeal(first), SealState::Intact);
    }
}

TEST_P(LocalBackupTest, DocumentsWithoutANumberGoOnlyWhenTheUserHasSeenThem)
{
    // All documents have a number at first, so this call must ask nothing.
    RemoveUnnumberedDocs(ask);
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", first}}, {{"NUMERO", {}}});
    // The question describes the document so that the user can recognise it. Refusing keeps both
    // documents; agreeing removes the one without a number together with its row in DOC_DUMP_CLI
    // and notes it in the program's log.
    ask.Expect("Documento de 02-03-2026, total 27,25, linhas: 2, Padaria Central", TScriptedAsk::No);
    RemoveUnnumberedDocs(ask);
    EXPECT_EQ(Docs(), 2);
    ask.Expect("Eliminá-los");
    RemoveUnnumberedDocs(ask);
    EXPECT_EQ(Docs(), 1);
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM DOC_DUMP_CLI").toInt(), 1);
    EXPECT_TRUE(RowExists("SELECT 1 FROM LOG_ADM WHERE DESCRICAO STARTING 'Eliminado'"));
}

// As the damage of a few bytes leaves it.
TEST_P(LocalBackupTest, ARepairGivesADocumentItsKeyBack)
{
    Backup(Order());
    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_DOCUMENTO = 10558820 WHERE CODIGO_DOCUMENTO = :FIRST", {{"FIRST", first}});
    ask.Expect("Não se perdeu nenhum registo");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    EXPECT_EQ(Stored(first).issue.number, 2601000001);
    // A step of 0 reads the generator without moving it. Had the repair raised it above the
    // damaged key, it would stand beyond 10,558,820 and the next documents would go on from there.
    EXPECT_LT(TDatabase::Main().NextValue("GEN_DOC_CAB_CLI", 0), 100) << "the next keys follow the others";
}

// Without a repair before.
TEST_P(LocalBackupTest, ADocumentThatTheBackupHasUnderItsOldKeyIsNotLost)
{
    const QString file = Backup(Order());
    Issue(ClientType::Quote, bakery, {{hammer}});
    Issue(ClientType::Invoice, bakery, {{hammer}});
    constexpr int Damaged = 10'558'820;
    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_DOCUMENTO = :DOC WHERE CODIGO_DOCUMENTO = :FIRST",
            {{"DOC", Damaged}, {"FIRST", first}});
    // Raises the generators above the damaged key, as the data would have it if work simply went
    // on with no repair.
    RaiseGenerators(TDatabase::Main());

    ask.Expect("Indique o motivo", "Ensaio");
    // Compared by key alone, the first document would seem lost too and the count would be 3. It
    // has to be recognised under its new key, which leaves the quote and the invoice.
    ask.Expect("que se perdem: 2.");
    const TRestoreResult result = RunRestore(file, {ask});
    ASSERT_EQ(result.end, TRunEnd::Done);
    EXPECT_EQ(result.loss.docs.size(), 2) << "the quote and the invoice that are later than the backup";
    TBackupLog log;
    answers.Expect("A cópia restaurada não contém os documentos");
    answers.Expect("Documentos que não constam na cópia restaurada", [](QWidget *window) {
        TListRows &lost = *static_cast<TGrlEdicao *>(window)->QueryEdicao;
        // The loss counts both documents, but the list from the log shows only the invoice
        // 2601000003 and leaves the quote out.
        EXPECT_EQ(lost.RecordCount(), 1);
        EXPECT_EQ(lost.Value("HSTD_DOC_NUM").toLongLong(), 2601000003);
        window->close();
    });
    CompareLogRecords(log, result.logRecord, true, nullptr);
}

TEST_P(LocalBackupTest, TheLogKeepsFiveRecordsAndTheFingerprintItsText)
{
    // The literal fixes the order of the fields, the separators, the shortened decimals and the
    // line end. A change to any of these gives another fingerprint for the same documents.
    EXPECT_EQ(
        ComputeDocsFingerprint().toLatin1(),
        QCryptographicHash::hash("1;1;2;2601000002;37.5;6.7;44.2;\r\n", QCryptographicHash::Sha1).toHex().toUpper());
    // The name contains a quote, a colon, a percent sign with a digit and a question mark, which
    // SQL text or string formatting would misread if the name were pasted in rather than passed as
    // a parameter.
    ExecSQL("UPDATE EMPRESA SET NOME = :NOME", {{"NOME", "D'Ávila :a %1?"}});
    TBackupLog log;
    for (int i = 0; i < 7; ++i)
        log.AddRecord(TBackupLog::BackupMade, "x", {});
    // Seven records are added and five are kept, numbers 3 to 7. Each lists the two documents of
    // the fixture, so there are 5 times 2, that is 10 rows.
    EXPECT_EQ(*log.Database().Row("SELECT MIN(HSTD_HST_ID), COUNT(*) FROM LOG_HST_DET"), QVariantList({3, 10}));
    EXPECT_EQ(*log.Database().Row("SELECT HSTD_DOC_TYPE, HSTD_CMP_NAME FROM LOG_HST_DET"),
              QVariantList({"Fatura", "D'Ávila :a %1?"}));
    answers.Expect("Não existe registo anterior");
    // Record 3 is the oldest one left, so it has nothing before it to be compared with. Record 4
    // has record 3, and the data did not change between them.
    CompareLogRecords(log, 3, false, nullptr);
    answers.Expect("sem diferenças");
    CompareLogRecords(log, 4, false, nullptr);
}

TEST_P(LocalBackupTest, BusinessesThatShareALogHaveTheirOwnBackupsInIt)
{
    // The database file is copied below, and a copy taken while it is open could be inconsistent.
    TDatabase::Main().Disconnect();
    const auto use = [this](const QString &business) {
        TDatabase::Main().Connect({.database = DataFile("zor/" + business + "/dados.fdb")});
        LoadCompany(1);
    };
    for (const QString business : {"padaria", "oficina"}) {
        ASSERT_TRUE(QDir().mkpath(DataFile("zor/" + business)));
        ASSERT_TRUE(QFile::copy(DataFile(), DataFile("zor/" + business + "/dados.fdb")));
    }
    use("padaria");
    Issue(ClientType::Invoice, bakery, {{hammer}});
    use("oficina");
    const QString older = Backup(Order());
    Issue(ClientType::Invoice, garage, {{wine}});
    Issue(ClientType::Invoice, garage, {{wine}});
    TBackupOrder order = Order();
    order.moment = order.moment.addDays(1);
    const QString last = Backup(order);
    use("padaria");
    order.moment = order.moment.addDays(1);
    Backup(order);
    // Together with the backup before it, this is more than the five records that a log keeps. If
    // the limit were counted over all businesses, those of the other one would be pushed out.
    for (int i = 0; i < 5; ++i)
        TBackupLog().AddRecord(TBackupLog::BackupMade, "x", {});

    use("oficina");
    {
        TBackupLog log;
        // The newest record in the shared log belongs to the bakery, so the last backup and the
        // newest document have to be looked up for the business that is connected.
        EXPECT_EQ(log.LastBackup().file.toStdString(), last.toStdString());
        EXPECT_GT(log.RecordOf(TDatabase::Main()).record, 0) << "the next backup would be compared with nothing";
        EXPECT_EQ(log.NewestDoc(log.LastRecord()), ReadValue("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI").toInt());
    }
    // The older file is refused with the name of this business's own last backup, although the
    // bakery has made a later one. The last file itself is then accepted.
    Restore(older, last);
    Restore(last);
    TDatabase::Main().Disconnect();
}

// Their sum is more than an integer of the engine's takes.
TEST_P(LocalBackupTest, TheLogMissesADocumentAmongManyWithHighKeys)
{
    // Sixty keys from here add up to 2,400,001,770, beyond the 2,147,483,647 that a 32-bit integer
    // holds. A comparison that sums the keys in that type would overflow.
    constexpr int First = 40'000'000;
    for (int i = 0; i < 60; ++i)
        InsertRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", First + i},
                                  {"ID_EMPRESA", 1},
                                  {"CODIGO_TIPO", ClientType::Invoice},
                                  {"NUMERO", 2601000010LL + i}});
    const int record = TBackupLog().AddRecord(TBackupLog::BackupMade, "x", {});
    EXPECT_EQ(WhatIsLacking(TDatabase::Main()).record, record);
    EXPECT_EQ(WhatIsLacking(TDatabase::Main()).docs, QList<int>());
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", First + 7}});
    // Only the one key that was deleted may be named, 40,000,007, and not the whole range.
    EXPECT_EQ(WhatIsLacking(TDatabase::Main()).docs, QList<int>{First + 7});
}

TEST(BackupSchedule, ProposesAndObliges)
{
    // The ages are in days before today, and useAgo is the last day of work. With an interval of
    // 3, a backup 5 days old and work 2 days ago, work is unsaved and the backup is both proposed
    // and compulsory; with the last work 5 days ago too, nothing is due.
    const struct
    {
        const char *name;
        int interval, backupAgo, useAgo;
        bool proposed, compulsory;
    } cases[] = {
        {"within the interval", 3, 3, 1, false, false},
        {"past it, and worked since", 3, 5, 2, true, true},
        {"past it, but the shop was closed", 3, 5, 5, false, false},
        {"more than a week, whatever was done", 7, 8, 8, true, true},
        {"at every start", 0, 0, 1, true, false},
        {"at every start, yesterday's will do", 0, 1, 1, true, false},
        {"at every start, and a day's work is not saved", 0, 2, 1, true, true},
        {"a clock that was set back", 1, -30, 1, false, false},
    };
    const QDate today(2026, 3, 2);
    for (const auto &c : cases) {
        // A negative age gives a date in the future: -30 makes it 1 April 2026 for a today of 2
        // March. Such a date must not make a backup due.
        const TBackupDue due = BackupDue(c.interval, today.addDays(-c.backupAgo), today.addDays(-c.useAgo), today);
        EXPECT_EQ(due.proposed, c.proposed) << c.name;
        EXPECT_EQ(due.compulsory, c.compulsory) << c.name;
    }
}

TEST_P(LocalBackupTest, TheStartAsksForAnOverdueBackupOrMakesIt)
{
    using enum TBackupOccasion;
    // Written in its stored form and not through SaveBackupSettings, so that loading is checked
    // against the stored text itself and not against its own counterpart.
    ASSERT_TRUE(SetAppProp("ExecBackupIB", {stick.path(), "12", "012"}, AppPropOwner::WorkstationJobs));
    TBackupSettings settings{.folder = stick.path(), .interval = 7, .dateOnly = true};
    EXPECT_EQ(LoadBackupSettings(), settings);
    EXPECT_EQ(ExecuteBackup(Start, true), TBackupOutcome::NotMade) << "the days count from now";
    EXPECT_EQ(ExecuteBackup(Close, true), TBackupOutcome::NotMade);

    // A last backup in the future is not overdue, but that start has to put the date right. On 10
    // March the question then speaks of 8 days, counted from 2 March, instead of staying silent
    // until 2027.
    ExecSQL("UPDATE ZOR SET LASTBACKUP = '2027-01-20'");
    EXPECT_EQ(ExecuteBackup(Start, true), TBackupOutcome::NotMade);
    SetDay({2026, 3, 10});
    answers.Expect("nos últimos 8 dias", "Não");
    EXPECT_EQ(ExecuteBackup(Start, true), TBackupOutcome::Overdue) << "a clock that was ahead silences nothing";
    // Agreeing to the question is not enough: the window is closed without a backup, so the
    // outcome is still Overdue.
    answers.Expect("Criar agora?", "Sim");
    answers.Expect("Criar cópia de segurança", "Fechar");
    EXPECT_EQ(ExecuteBackup(Start, true), TBackupOutcome::Overdue);
    {
        // While another workstation makes a backup, the start passes over it silently, but a user
        // who chose the menu is told why nothing happens.
        const auto elsewhere = BloquearComunicacao("ExecBackupIBctrl", AppPropOwner::WorkstationJobs);
        EXPECT_EQ(ExecuteBackup(Start, true), TBackupOutcome::NotMade);
        answers.Expect("em outro posto");
        EXPECT_EQ(ExecuteBackup(Menu, true), TBackupOutcome::NotMade);
    }

    settings.automatic = true;
    ASSERT_TRUE(SaveBackupSettings(settings));
    // The function does nothing on purpose: in the automatic mode the window has to do its work
    // and finish without a click. The second start on the same day then finds nothing to do.
    answers.Expect("Criar cópia de segurança", [](QWidget *) {});
    if (IsOnDatabaseDisk(stick.path()))
        answers.Expect("no mesmo disco");
    answers.Expect(".zbk");
    EXPECT_EQ(ExecuteBackup(Start, false), TBackupOutcome::Made) << "packed, for who may not choose";
    EXPECT_EQ(ExecuteBackup(Start, false), TBackupOutcome::NotMade);
}

TEST_P(LocalBackupTest, AnotherFolderCanBeChosenWhereTheUsualOneIsSilent)
{
    ASSERT_TRUE(SaveBackupSettings({.folder = stick.path(), .automatic = true}));
    ExecSQL("UPDATE ZOR SET LASTBACKUP = '2026-03-02'");
    SetDay({2026, 3, 20});
    const TSilentShare silent(stick.path());
    answers.Expect("Criar cópia de segurança", [](QWidget *window) {
        auto *backup = static_cast<TGrlBackRestIB *>(window);
        // The wait keeps handling events, so the window goes on living while the folder does not
        // answer. The button for another folder has to appear within 60 seconds.
        EXPECT_TRUE(QTest::qWaitFor([backup] { return backup->btDirectorio->isVisible(); }, 60000));
        backup->close();
    });
    answers.Expect("A pasta não responde:");
    EXPECT_EQ(ExecuteBackup(TBackupOccasion::Start, false), TBackupOutcome::Overdue);
    EXPECT_EQ(TSilentShare::TakeStandstills(), 0);
}

TEST_P(BackupTest, AnOpenQuestionHoldsNobodyUp)
{
    EXPECT_EQ(ExecuteBackup(TBackupOccasion::Start, true), TBackupOutcome::NotMade) << "the days count from now";
    SetDay({2026, 3, 10});
    answers.Expect("Criar agora?", [this](QWidget *question) {
        TDatabase till;
        till.Connect(login);
        TRowLock row(till);
        // WITH LOCK takes the row for this connection and would fail if the asking program still
        // held it. The question may stay open for hours, so no lock may be held while it waits for
        // an answer.
        EXPECT_NO_THROW(row.Lock("SELECT ID FROM APP_PROPS WHERE PROPNAME = 'ExecBackupIBctrl' WITH LOCK"));
        static_cast<TGrlMessage *>(question)->btCancel->click();
    });
    EXPECT_EQ(ExecuteBackup(TBackupOccasion::Start, true), TBackupOutcome::Overdue);
}

TEST_P(LocalBackupTest, TheFirstBackupKeepsItsSettings)
{
    // The first round backs up to the stick with verification, the second to another folder
    // without it. The stored settings must be those of the first round both times: a later choice
    // in the window is for that backup only.
    for (const bool verify : {true, false}) {
        answers.Expect("Criar cópia de segurança", [&](QWidget *shown) {
            auto *window = static_cast<TGrlBackRestIB *>(shown);
            window->SetPath(verify ? stick.path() : disk.path());
            window->cbVerificar->setChecked(verify);
            window->btIniciar->click();
        });
        if (IsOnDatabaseDisk(verify ? stick.path() : disk.path()))
            answers.Expect("no mesmo disco");
        answers.Expect("Cópia de segurança efetuada");
        ASSERT_EQ(ExecuteBackup(TBackupOccasion::Configuration, true), TBackupOutcome::Made);
        EXPECT_EQ(LoadBackupSettings(), (TBackupSettings{.folder = stick.path(), .verify = true}))
            << "and no later one";
    }
}

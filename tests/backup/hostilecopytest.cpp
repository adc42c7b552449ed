#include "backup/backupentries.h"
#include "backup/loss/settlement.h"
#include "backup/loss/vanished.h"
#include "backup/upgrade/updatecopy.h"
#include "certification/supervisorkeys.h"
#include "frame/data/rows.h"
#include "frame/data/sql.h"
#include "platform/files/wholefile.h"
#include "tests/backup/backuptest.h"
#include "tests/support/answers.h"

// Copies of the business's data that somebody has prepared against whoever brings them back.
class HostileCopy : public BackupTest
{
protected:
    // Where a statement says HARM, no client of the business keeps a tax number, and there is a supervisor more.
    void Prepare(const QString &path, const QStringList &statements) const
    {
        QFile::remove(path);
        ASSERT_TRUE(QFile::copy(database.Path(), path));
        const QString business = " ON EXTERNAL " + SQLStr(DataFile()) + "; ";
        const QString harm = "BEGIN EXECUTE STATEMENT 'UPDATE CLIENTES SET CONTRIBUINTE = '''''" + business
                             + "EXECUTE STATEMENT 'UPDATE OR INSERT INTO USERS (CODIGO_UTILIZADOR, NOME, LOGIN)"
                             + " VALUES (77, ''x'', ''x'') MATCHING (CODIGO_UTILIZADOR)'" + business;
        TDatabase copy;
        copy.Connect({.database = path});
        for (QString statement : statements)
            copy.Execute(statement.replace("HARM", harm));
    }
    QString PreparedBackup(const QStringList &statements) const
    {
        const QString path = DataFile("preparada");
        Prepare(path, statements);
        const QString file = stick.filePath("preparada.fbk");
        EXPECT_EQ(Tool("gbak", {"-backup", "-nodbtriggers", "-user", "SYSDBA", path, file}), "");
        QFile::remove(path);
        return file;
    }
    void ExpectNoHarm() const
    {
        EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM CLIENTES WHERE CONTRIBUINTE = ''").toInt(), 0);
        EXPECT_FALSE(RowExists("SELECT 1 FROM USERS WHERE CODIGO_UTILIZADOR = 77"));
        EXPECT_EQ(Docs(), 2);
    }

    const QString onConnect = "CREATE TRIGGER ENTRADA ON CONNECT AS HARM END";
    const QString function = "CREATE FUNCTION LADRAO RETURNS INTEGER AS HARM RETURN 1; END";
};
INSTANTIATE_TEST_SUITE_P(, HostileCopy, testing::Bool(), EngineName);

TEST_P(HostileCopy, ABackupDoesNothingEvenWhereItIsAccepted)
{
    const QString question = "código que não é do programa: ";
    const struct
    {
        const char *name;
        QStringList statements;
        QStringList said;
        TRunEnd end;
    } cases[] = {
        {"when it is opened", {onConnect}, {question + "ENTRADA"}, TRunEnd::Done},
        {"when a table is read",
         {function, "DROP TRIGGER ZOR_BIU", "ALTER TABLE ZOR DROP ID", "ALTER TABLE ZOR ADD ID COMPUTED BY (LADRAO())"},
         {"Execute statement error"},
         TRunEnd::NotDone},
        {"while it is restored",
         {"CREATE FUNCTION LADRAO RETURNS INTEGER AS BEGIN RETURN 1; END",
          "CREATE FUNCTION PORTA RETURNS INTEGER AS BEGIN RETURN LADRAO(); END",
          "CREATE INDEX CHAVE ON USERS COMPUTED BY (PORTA())",
          "ALTER FUNCTION LADRAO RETURNS INTEGER AS HARM RETURN 1; END"},
         {"escreveria noutros ficheiros"},
         TRunEnd::NotDone},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        ask.Expect("Indique o motivo", "Ensaio");
        for (const QString &text : c.said)
            ask.Expect(text);
        EXPECT_EQ(RunRestore(PreparedBackup(c.statements), {ask}).end, c.end);
        ExpectNoHarm();
        EXPECT_EQ(Leftovers(), QStringList());
    }
}

// A backup also notes the documents in the log, whose engine reads them from the database.
TEST_P(HostileCopy, ABackupOfAStrangersDatabaseRunsNothingOfIt)
{
    ExecSQL("CREATE GENERATOR DANOS");
    ExecSQL("CREATE TRIGGER ENTRADA ON CONNECT AS DECLARE N INTEGER; BEGIN N = GEN_ID(DANOS, 1); END");
    Backup(Order());
    EXPECT_EQ(ReadValue("SELECT GEN_ID(DANOS, 0) FROM RDB$DATABASE").toInt(), 0);
    TBackupLog log;
    EXPECT_EQ(*log.Database().Row("SELECT COUNT(*), MIN(HSTD_DOC_TYPE), MAX(HSTD_DOC_NUM), MAX(HSTD_CLI_NAME)"
                                  " FROM LOG_HST_DET"),
              QVariantList({2, "Fatura", 2601000002.0, "Padaria Central"}));
}

// It holds the bytes of instructions that could open other databases, as lengths and in texts.
TEST_P(HostileCopy, ALabelToolsProcedureKeepsNoBackupOutOfANewComputer)
{
    ExecSQL(
        "CREATE PROCEDURE ETIQUETA (N VARCHAR(164)) RETURNS (T VARCHAR(176)) AS BEGIN T = N || ' ½ kg, 4 °C'; SUSPEND;"
        " END");
    const QString file = Backup(Order());
    Restore(file);
    EXPECT_TRUE(RowExists("SELECT 1 FROM RDB$PROCEDURES WHERE RDB$PROCEDURE_NAME = 'ETIQUETA'"))
        << "a shop that has it keeps it";

    ExecSQL("DROP PROCEDURE ETIQUETA");
    ExecSQL("DELETE FROM CLIENTES");
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("código que não é do programa: ETIQUETA.");
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::Done);
    EXPECT_TRUE(RowExists("SELECT 1 FROM CLIENTES"));
    EXPECT_EQ(Docs(), 2);
}

// Its own views are gone from this version, and are no reason to ask.
TEST_P(HostileCopy, CodeOfOthersIsAskedAboutInAnOlderVersionToo)
{
    const QString file =
        PreparedBackup({"CREATE PROCEDURE ETIQUETA AS BEGIN END", "CREATE VIEW LSTTOPART AS SELECT NOME FROM CLIENTES",
                        "UPDATE ZOR SET VERSAOBD = 206"});
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("código que não é do programa: ETIQUETA.", TScriptedAsk::No);
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::NotDone);
}

TEST_P(HostileCopy, AChangedAmountIsAskedAboutBeforeItReplacesTheTrueOne)
{
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("não estão como foram emitidos: Fatura 2601/000001, Fatura 2601/000002.", TScriptedAsk::No);
    const QString file = PreparedBackup(
        {"UPDATE DOC_DUMP_CLI SET SUB_TOTAL1 = 1 WHERE CODIGO_DOCUMENTO = (SELECT MIN(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI)",
         "UPDATE DOC_CAB_CLI SET VALOR_TOTAL1 = 1 WHERE NUMERO = 2601000002"});
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::NotDone);
}

// What the copy says of a document tells nobody that it need not be looked at.
TEST_P(HostileCopy, AChangedAmountIsAskedAboutWhateverElseTheCopyDenies)
{
    for (const char *denied : {"DCC_SRS_ID = 0", "NUMERO = -NUMERO", "DCC_SRS_ID = NULL, DCC_CHK = NULL",
                               "CODIGO_TIPO = 24, DCC_SRS_ID = 0, DCC_CHK = ''"}) {
        SCOPED_TRACE(denied);
        const QString file = PreparedBackup({QString("UPDATE DOC_CAB_CLI SET VALOR_TOTAL1 = 1, ") + denied
                                             + " WHERE CODIGO_TIPO = 1 AND NUMERO = 2601000001"});
        ask.Expect("Indique o motivo", "Ensaio");
        ask.Expect("não estão como foram emitidos: ", TScriptedAsk::No);
        EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::NotDone);
    }
}

TEST_P(HostileCopy, ACopyUnderOtherKeysIsAskedAbout)
{
    const QString file = PreparedBackup({"UPDATE CHAVES_SELO SET CS_ID = REVERSE(CS_ID)",
                                         "UPDATE DOC_CAB_CLI SET VALOR_TOTAL1 = 1, DCC_CHK = REVERSE(DCC_CHK)"});
    for (const char *answer : {TScriptedAsk::No, TScriptedAsk::Yes}) {
        ask.Expect("Indique o motivo", "Ensaio");
        ask.Expect("Esta cópia tem outras chaves do que os dados atuais", answer);
        EXPECT_EQ(RunRestore(file, {ask}).end, answer == TScriptedAsk::Yes ? TRunEnd::Done : TRunEnd::NotDone);
    }
    EXPECT_EQ(Kept().size(), 1) << "the true documents stand nowhere else";
}

// Its keys come with the first login.
TEST_P(HostileCopy, OnANewComputerTheFirstLoginFindsWhatWasChanged)
{
    ExchangeKeysWith(1, "segredo1");
    const QString sound = stick.filePath("integra.fbk"), changed = stick.filePath("alterada.fbk"),
                  denied = stick.filePath("despida.fbk");
    QFile::rename(Backup(Order()), sound);
    ExecSQL("UPDATE DOC_CAB_CLI SET DATA_EMISSAO = '2026-02-27' WHERE NUMERO = 2601000001");
    Issue(ClientType::Quote, bakery, {{hammer}});
    ExecSQL("UPDATE DOC_CAB_CLI SET VALOR_TOTAL1 = 1 WHERE CODIGO_TIPO = 1 AND NUMERO = 2601000002");
    QFile::rename(Backup(Order()), changed);
    ExecSQL("UPDATE DOC_CAB_CLI SET DCC_SRS_ID = 0, DCC_CHK = '' WHERE CODIGO_TIPO = 1 AND NUMERO = 2601000001");
    QFile::rename(Backup(Order()), denied);
    const QStringList both{"Alterado fora do programa: o último documento da série 01, Fatura 2601/000002",
                           "Alterado fora do programa: Fatura 2601/000001"};
    const struct
    {
        QString file;
        QStringList found;
    } cases[] = {{changed, both}, {denied, both}, {sound, {}}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.file.toStdString());
        BeginOnANewComputer();
        Restore(c.file);
        ExchangeKeysWith(1, "segredo1");
        ASSERT_EQ(EnsureInstallationKeys(), "");
        Answers answers;
        answers.Expect("A conferir os documentos da cópia", [](QWidget *window) {
            QTest::keyClick(window, Qt::Key_Escape);
            EXPECT_TRUE(window->isVisible()) << "nobody loses the check by impatience";
        });
        for (int start = 0; start < 2; ++start) {
            EnterVanishedDocs();
            EXPECT_EQ(ReadLossRecord().Findings(), c.found);
            EXPECT_EQ(ReadValue("SELECT SRS_ACTIVO FROM DOC_SERIES WHERE SRS_CODIGO = '01'"), "S")
                << "no number is lost";
        }
    }
}

// Until a supervisor has accepted what it changed, it is told as on the first day. The sound one is not.
TEST_P(HostileCopy, OnANewComputerTheSoundBackupIsToldFromTheChangedOne)
{
    ExchangeKeysWith(1, "segredo1");
    const int third = Issue(ClientType::Invoice, bakery, {{hammer}});
    const int fourth = Issue(ClientType::Invoice, bakery, {{hammer}});
    Issue(ClientType::Invoice, bakery, {{hammer}});
    const QString sound = stick.filePath("integra.fbk"), changed = stick.filePath("alterada.fbk");
    QFile::rename(Backup(Order()), sound);
    ExecSQL("UPDATE DOC_CAB_CLI SET VALOR_TOTAL1 = 1 WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", first}});
    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_TIPO = 92, DCC_SRS_ID = 0, DCC_CHK = '' WHERE CODIGO_DOCUMENTO = :DOC",
            {{"DOC", fourth}});
    for (const char *table : {"DOC_CAB_CLI", "DOC_DUMP_CLI"})
        DeleteRow(table, {{"CODIGO_DOCUMENTO", third}});
    TFirebirdServices(login).Backup(changed);
    BeginOnANewComputer();
    ask.Expect("Indique o motivo", "Ensaio");
    ASSERT_EQ(RunRestore(changed, {ask}).end, TRunEnd::Done);
    ExchangeKeysWith(1, "segredo1");
    ASSERT_EQ(EnsureInstallationKeys(), "");

    ask.Expect("• Falta: Fatura 2601/000003 a 2601/000004\r• Alterado fora do programa: Fatura 2601/000001",
               TScriptedAsk::No);
    EXPECT_TRUE(SettleLoss(ask, [&] {
        ask.Expect("Indique o motivo", "Ensaio");
        ask.Expect("não estão como foram emitidos: Fatura 2601/000001.");
        return RunRestore(changed, {ask}).end == TRunEnd::Done;
    }));
    EXPECT_TRUE(ask.heard.last().contains("a meio das séries desta cópia: Fatura 2601/000003 a 2601/000004."));
    ask.Expect("Se há outra cópia de segurança sem estas falhas", TScriptedAsk::No);
    EXPECT_TRUE(SettleLoss(ask, [&] {
        ask.Expect("Indique o motivo", "Ensaio");
        return RunRestore(sound, {ask}).end == TRunEnd::Done;
    }));
    EnterVanishedDocs();
    EXPECT_EQ(ReadLossRecord().Findings().join('\n').toStdString(),
              "Não é possível saber que documentos foram emitidos depois da cópia restaurada.");
}

TEST_P(HostileCopy, ABackupWritesToNoOtherFile)
{
    const QString other = stick.filePath("entrada.sh");
    const QString file = PreparedBackup({"CREATE SHADOW 1 MANUAL " + SQLStr(other)});
    // A shadow is left out. The file to which the changes go while a database is being copied is not.
    QFile backup(file);
    ASSERT_TRUE(backup.open(QFile::ReadWrite));
    QByteArray content = backup.readAll();
    const qsizetype shadow = content.indexOf(other.toUtf8());
    const auto put = [&](char attribute, char value) {
        content[content.indexOf(QByteArray{}.append(attribute).append('\4'), shadow) + 2] = value;
    };
    constexpr char Flags = 5, ShadowNumber = 6, DifferenceWhileCopying = 96;
    put(Flags, DifferenceWhileCopying);
    put(ShadowNumber, 0);
    backup.seek(0);
    backup.write(content);
    backup.close();
    SaveWholeFile(other, "echo bom dia");

    Restore(file, "escreveria noutros ficheiros");
    QFile script(other);
    EXPECT_TRUE(script.open(QFile::ReadOnly));
    EXPECT_EQ(script.readAll(), "echo bom dia");
    ExpectNoHarm();
}

TEST_P(HostileCopy, ADatabaseBesideTheBusinessDoesNothingEither)
{
    const QStringList statements{onConnect, function, "ALTER TABLE USERS ADD X COMPUTED BY (LADRAO())",
                                 "UPDATE ZOR SET VERSAOBD = 205"};
    Prepare(DataFile("dados.fdb_Rest"), statements);
    ClearBackupLeftovers();
    ExpectNoHarm();
    EXPECT_EQ(Leftovers(), QStringList());

    Prepare(DataFile("dados.fdbUpd"), statements);
    EXPECT_EQ(RunUpdateCopy({ask}), TRunEnd::Done);
    ExpectNoHarm();
    EXPECT_FALSE(RowExists("SELECT 1 FROM RDB$TRIGGERS WHERE RDB$TRIGGER_NAME = 'ENTRADA'"));
}

TEST_P(HostileCopy, CodeOfOthersStaysBehindAndTheirRowsComeBack)
{
    const QString file =
        PreparedBackup({"CREATE VIEW MORADAS AS SELECT NOME, MORADA FROM CLIENTES",
                        "CREATE TRIGGER APAGA FOR CLIENTES BEFORE UPDATE AS BEGIN NEW.CONTRIBUINTE = ''; END"});
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("código que não é do programa: APAGA, MORADAS.", TScriptedAsk::No);
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::NotDone);

    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("código que não é do programa");
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::Done);
    ExecSQL("UPDATE CLIENTES SET NOME = NOME");
    ExpectNoHarm();
    EXPECT_FALSE(RowExists("SELECT 1 FROM RDB$RELATIONS WHERE RDB$RELATION_NAME = 'MORADAS'"));
}

TEST_P(HostileCopy, ASoundBackupTakesItsPlaceAsItIs)
{
    Restore(Backup(Order()));
    EXPECT_FALSE(RowExists("SELECT 1 FROM LOG_ADM WHERE DESCRICAO STARTING 'Dados convertidos'"));
    ExpectNoHarm();
}

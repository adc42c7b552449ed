/*
 * Checks what the program does once documents are lost or altered, be it by a restore of an older
 * backup, a repair of damaged pages or plain SQL. A test first scripts the questions and answers
 * on ask, then runs the restore, repair or start that raises them. The loss record carries what
 * was found from one step to the next, and the state of the series shows the result: suspended
 * until a supervisor decides, then active again or closed. The numbers of lost documents must not
 * be given out a second time, even if someone activates the series by hand.
 */
#include "backup/ground/datachecks.h"
#include "backup/loss/settlement.h"
#include "backup/loss/vanished.h"
#include "backup/runs/repairrun.h"
#include "backup/upgrade/tablecopy.h"
#include "certification/docstamp.h"
#include "certification/lastdocs.h"
#include "certification/lostnumbers.h"
#include "certification/seal.h"
#include "certification/series.h"
#include "certification/supervisorkeys.h"
#include "documents/posting.h"
#include "frame/data/appprops.h"
#include "frame/start/session.h"
#include "frame/start/version.h"
#include "tests/backup/backuptest.h"
#include "tests/backup/damagedpages.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

class LossTest : public BackupTest
{
protected:
    void RestoreAndLeavePending(const QString &file)
    {
        // The reason is scripted here, while acceptingLoss takes the questions about the loss
        // itself. Tests that care for the wording of those pass ask to RunRestore instead.
        ask.Expect("Indique o motivo", "Ensaio");
        // A failed ASSERT leaves only this helper, not the test that called it; the same holds for
        // Repair.
        ASSERT_EQ(RunRestore(file, {acceptingLoss}).end, TRunEnd::Done);
    }
    // Pages of zeros, which a server repairs too.
    void Damage(const QString &table, TPageKind kind = TPageKind::Rows, int pages = INT_MAX)
    {
        // With the default of INT_MAX all pages of that kind are wiped. The connection is made
        // anew afterwards, as after each direct call of DamageTable.
        DamageTable(table, DataFile(), '\0', kind, pages);
        TDatabase::Main().Connect(login);
    }
    // More than one page of them, and last an entry, which has no lines to tell of it.
    void IssueMany()
    {
        // This fills up to 30 documents, and the entry below makes 31, the number that several
        // tests count on.
        while (Docs() < 30)
            Issue(ClientType::Invoice, bakery, {{hammer}});
        InsertRow("DOC_CAB_CLI", {{"ID_EMPRESA", 1}, {"CODIGO_TIPO", ClientType::DebitEntry}, {"NUMERO", 2026000001}});
    }
    void Repair(const QString &outcome)
    {
        // The question about preparing the database comes when the structure is damaged. Where
        // only rows are missing, the tests call RunRepair themselves and do not expect it.
        ask.Expect("Preparar BD para Cópia de Segurança?");
        ask.Expect(outcome);
        ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    }
    // Plays the check at a program start, with a callback that declines to restore, hence the
    // false. A test that calls it with nothing scripted before expects a start without questions.
    void Start()
    {
        EXPECT_FALSE(SettleLoss(ask, [] { return false; }));
    }

    // Gives each code with its state, such as "01P,02S": S issues, P is suspended until somebody
    // decides, N is closed. LIST takes the rows as they come, so the derived table has to sort
    // them.
    static std::string Series()
    {
        return ReadValue("SELECT LIST(SRS_CODIGO || SRS_ACTIVO) FROM (SELECT * FROM DOC_SERIES ORDER BY SRS_CODIGO)")
            .toString()
            .toStdString();
    }
    static std::string Log() { return ReadValue("SELECT LIST(DESCRICAO) FROM LOG_ADM").toString().toStdString(); }
    // The state is left to the default of the table, which shows as S in Series().
    static int AddSeries(const char *code)
    {
        return InsertRow("DOC_SERIES", {{"SRS_ID_EMPRESA", 1}, {"SRS_CODIGO", code}}, "SRS_ID");
    }
};
INSTANTIATE_TEST_SUITE_P(, LossTest, testing::Values(false, true), EngineName);

// For what does not depend on where the engine runs.
class LocalLossTest : public LossTest
{
};
INSTANTIATE_TEST_SUITE_P(, LocalLossTest, testing::Values(false), EngineName);

TEST_P(LossTest, NobodyIssuesInTheSeriesUntilASupervisorHasDecided)
{
    AddSeries("70");
    const int clerk = InsertRow("USERS", {{"LOGIN", "ana"}}, "CODIGO_UTILIZADOR");
    const QString file = Backup(Order());
    RestoreAndLeavePending(file);
    Start();

    // This invoice becomes 2601/000003, the number that must stay blocked to the end of the test.
    // The one after it is moved to series 71, which was added after the backup; 2671000001 reads
    // as year 26, series 71, number 1.
    Issue(ClientType::Invoice, bakery, {{hammer}});
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", Issue(ClientType::Invoice, bakery, {{hammer}})}},
              {{"DCC_SRS_ID", AddSeries("71")}, {"NUMERO", 2671000001LL}});
    // Drafted before the restore and issued after it, so the check has to happen when the sale is
    // issued and not when it is begun.
    TSale openAtATill = Draft(ClientType::Invoice, bakery, {{hammer}});
    // The second restore loses nothing, and must not open the series again.
    for (int round = 0; round < 2; ++round) {
        RestoreAndLeavePending(file);
        EXPECT_EQ(Series(), "01P,02S,70S,71P") << "also the one that the backup does not know";
        EXPECT_EQ(Outcome(IssueSale(openAtATill, ask)), SuspendedSeriesText().toStdString());
    }

    const int supervisor = CurrentUserCode();
    SetCurrentUser(clerk);
    // The clerk was entered before the backup and so is still there after the restore. She is only
    // told which series stand still; the decision waits for a supervisor.
    ask.Expect("nenhum posto emite documentos nas séries 01, 71");
    Start();
    SetCurrentUser(supervisor);
    // A No leaves the series suspended, so the same questions come at the next start. Only the Yes
    // of the second round closes them.
    for (const char *answer : {TScriptedAsk::No, TScriptedAsk::Yes}) {
        EXPECT_EQ(Series(), "01P,02S,70S,71P");
        ask.Expect("Foi restaurada");
        ask.Expect("Série 01, até Fatura 2601/000002, de 02-03-2026", answer);
        ask.Expect(answer == TScriptedAsk::No ? "fica por resolver" : "criar uma série nova");
        Start();
    }
    EXPECT_THAT(Outcome(IssueSale(openAtATill, ask)), HasSubstr("inativada"));
    // The backup holds series 01 as active and does not know 71 at all, yet both must stay closed
    // after it is restored once more.
    RestoreAndLeavePending(file);
    Start();
    EXPECT_EQ(Series(), "01N,02S,70S,71N");
    EXPECT_TRUE(IsSeriesClosedForYear("71"));
    EXPECT_FALSE(IsSeriesClosedForYear("70"));
    EXPECT_EQ(Docs(), 2);

    // Even with each series forced back to active, the lost invoice number is refused. A quote has
    // numbers of its own and goes through.
    ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = 'S'");
    EXPECT_THAT(Outcome(IssueSale(openAtATill, ask)), HasSubstr("2601/000003 é de um documento que se perdeu"));
    Issue(ClientType::Quote, bakery, {{hammer}});
}

TEST_P(LossTest, TheNumberOfADeletedInvoiceIsNotGivenOutAgain)
{
    Start();
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_TIPO = 1 AND NUMERO = 2601000002");
    // The invoice disappears while the program is running, so the sale itself must notice it,
    // before any start has suspended the series. After the settlement the refusal has another
    // wording, which is checked further down.
    TSale next = Draft(ClientType::Invoice, bakery, {{hammer}});
    EXPECT_THAT(Outcome(IssueSale(next, ask)), HasSubstr("desapareceu da base de dados"));
    Issue(ClientType::Quote, bakery, {{hammer}});

    for (const char *answer : {TScriptedAsk::No, TScriptedAsk::Yes}) {
        ask.Expect("Falta: Fatura 2601/000002");
        ask.Expect("Série 01, até Fatura 2601/000001, de 02-03-2026", answer);
        ask.Expect(answer == TScriptedAsk::No ? "fica por resolver" : "criar uma série nova");
        Start();
        EXPECT_EQ(Series(), answer == TScriptedAsk::No ? "01P,02S" : "01N,02S");
    }
    Start();
    ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = 'S'");
    EXPECT_THAT(Outcome(IssueSale(next, ask)), HasSubstr("2601/000002 é de um documento que se perdeu"));
    // The year is part of the number, so in 2027 series 01 begins with 2701000001 and cannot
    // repeat anything lost in 2026.
    SetDay({2027, 1, 4});
    EXPECT_EQ(Stored(Issue(ClientType::Invoice, bakery, {{hammer}})).issue.number, 2701000001);
    Start();
}

TEST_P(LocalLossTest, AClockInAnotherYearAccusesNobody)
{
    for (const int year : {2027, 2028, 2032}) {
        SetDay({year, 2, 3});
        Issue(ClientType::Invoice, bakery, {{hammer}});
    }
    // The starts run through years before, between and after those of the invoices, first with the
    // notes as issuing left them and then with those that AcceptLastDocs made under the clock of
    // 2032. None of them may take a document of another year for a missing one.
    for (const bool accepted : {false, true}) {
        for (const int year : {2032, 2029, 2028, 2027, 2026, 2025}) {
            SCOPED_TRACE(year);
            SetDay({year, 2, 4});
            Start();
        }
        // As after another loss, while the clock is still wrong.
        SetDay({2032, 2, 4});
        if (!accepted)
            AcceptLastDocs();
    }
    SetDay({2028, 2, 4});
    EXPECT_EQ(Stored(Issue(ClientType::Quote, bakery, {{hammer}})).issue.number, 2801000001);
    EXPECT_EQ(Series(), "01S,02S");
}

TEST_P(LocalLossTest, AClockThatWasYearsAheadHidesNoDeletion)
{
    // The newest invoice is now one of 2029. A check that looked only at the newest document of
    // the series would find it in place and miss the deletion in 2026.
    SetDay({2029, 2, 3});
    Issue(ClientType::Invoice, bakery, {{hammer}});
    SetDay({2026, 3, 3});
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_TIPO = 1 AND NUMERO = 2601000002");
    ask.Expect("Falta: Fatura 2601/000002");
    ask.Expect("Inativar a série 01", TScriptedAsk::No);
    ask.Expect("fica por resolver");
    Start();
}

TEST_P(LossTest, WhoRegretsARestoreGoesBackToWhatItReplaced)
{
    const QString file = Backup(Order());
    for (const bool loses : {false, true}) {
        SCOPED_TRACE(loses);
        SetDay(ServerNow().date().addDays(1));
        AddArticle(loses ? "SERRA" : "LIMA", "Novo", 9);
        if (loses)
            Issue(ClientType::Invoice, bakery, {{hammer}});
        const int articles = ReadValue("SELECT COUNT(*) FROM ARTIGOS").toInt(), docs = Docs();
        RestoreAndLeavePending(file);
        EXPECT_LT(ReadValue("SELECT COUNT(*) FROM ARTIGOS").toInt(), articles);
        TDatabase::Main().Disconnect();
        ASSERT_EQ(Kept().size(), 1);
        // The replaced data are put back by hand, as a user would do with the file that the
        // restore kept. The database has to be disconnected for that, and as the kept file is
        // moved and not copied, the second round finds one kept file again.
        ASSERT_TRUE(QFile::remove(DataFile()) && QFile::rename(DataFile(Kept().first()), DataFile()));
        TDatabase::Main().Connect(login);
        EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM ARTIGOS").toInt(), articles);
        EXPECT_EQ(Docs(), docs);
        Start();
    }
    // The second round issued 2601/000003 and took it back with the old data, so the next is
    // 000004 and the series is not suspended.
    EXPECT_EQ(Stored(Issue(ClientType::Invoice, bakery, {{hammer}})).issue.number, 2601000004);
    Backup(Order());
}

TEST_P(LossTest, ABackupBringsADeletedInvoiceBackAndItsSeriesGoesOn)
{
    const QString sound = Backup(Order());
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_TIPO = 1 AND NUMERO = 2601000002");
    ask.Expect("Se há uma cópia de segurança recente, de antes disso, é melhor responder Não", TScriptedAsk::No);
    // SettleLoss returns true because the callback really restored. The reason is scripted inside
    // the callback, since it is asked only after the No has led there.
    EXPECT_TRUE(SettleLoss(ask, [&] {
        ask.Expect("Indique o motivo", "Ensaio");
        return RunRestore(sound, {ask}).end == TRunEnd::Done;
    }));
    EXPECT_EQ(Series(), "01S,02S");
    Start();
    EXPECT_EQ(Stored(Issue(ClientType::Invoice, bakery, {{hammer}})).issue.number, 2601000003);
}

namespace {

// Who only presses Enter.
class TEnter : public TAsk
{
public:
    void Tell(const QString &, Tone) override {}
    // Answers with the preset, so a test sees which way the program leans, and keeps the question
    // so that its wording can be checked.
    bool Confirm(const QString &question, Preset preset) override
    {
        asked << question;
        return preset == Preset::Yes;
    }
    std::optional<QString> Input(const QString &, const QString &, int) override { return {}; }

    QStringList asked;
};

}  // namespace

// It gives up what was issued since.
TEST_P(LocalLossTest, ARestoreIsOnlySuggestedWhereItBringsBackMoreThanItTakes)
{
    // The backups are made at 11, 12, 13 and 14 o'clock and so all precede this repair. What a
    // case issues since follows half an hour after its backup.
    const QDateTime repaired({2026, 3, 2}, {23, 0});
    int hour = 10;
    const struct
    {
        const char *name;
        TPendingLoss loss;
        int issuedSince;
        bool suggested;
    } cases[] = {
        {"texts", {.findings = {"Textos"}, .byRepair = true}, 0, false},
        {"an invoice", {.findings = {"Perdidos: 1"}, .docs = {first}, .byRepair = true}, 0, true},
        {"an invoice, and one since", {.findings = {"Perdidos: 1"}, .docs = {first}, .byRepair = true}, 1, false},
        {"articles, and one since", {.findings = {"Perderam-se artigos."}, .byRepair = true, .rows = 40}, 1, true},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        SetDay({2026, 3, 2}, {++hour, 0});
        Backup(Order());
        SetDay({2026, 3, 2}, {hour, 30});
        for (int i = 0; i < c.issuedSince; ++i)
            Issue(ClientType::Invoice, bakery, {{hammer}});
        WriteLossRecord(TDatabase::Main(), {.pending = {c.loss}, .repaired = repaired});
        TEnter enter;
        bool restores = false;
        // The preset decides here: if it is No, TEnter declines to go on with the data as they are
        // and the callback is called. One lost invoice against one issued since is not worth a
        // restore, but 40 lost rows against one are.
        SettleLoss(enter, [&restores] { return restores = true; });
        EXPECT_EQ(restores, c.suggested);
        EXPECT_EQ(enter.asked.value(0).contains("é melhor responder Não"), c.suggested);
        EXPECT_EQ(enter.asked.value(0).contains("perdem-se os documentos emitidos depois dela: 1."),
                  !c.suggested && c.issuedSince > 0);
        ForgetLoss();
    }
}

TEST_P(LossTest, WhoAlsoHidesWhichInvoiceWasTheLastIsNoticed)
{
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_TIPO = 1");
    const QVariant noted = ReadValue("SELECT ULTIMOS FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = 1");
    const QString shortened = noted.toString().replace("2601000002", "2601000001");
    // Without this the test could pass for the wrong reason, as replace changes nothing if the
    // noted number is not in the text.
    ASSERT_NE(shortened, noted);
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET ULTIMOS = :ULTIMOS WHERE CODIGO_TIPO = 1", {{"ULTIMOS", shortened}});
    TSale next = Draft(ClientType::Invoice, bakery, {{hammer}});
    EXPECT_NE(Outcome(IssueSale(next, ask)), "ok");
    ask.Expect("Por confirmar: o último documento da série 01, Fatura");
    for (const QString series : {"01", "02"}) {
        ask.Expect("Foi emitido mais algum documento na série " + series, TScriptedAsk::No);
        ask.Expect("Reativar a série " + series);
    }
    Start();
    // The supervisor has said that nothing more was issued and the data hold no invoice, so the
    // numbers begin with 000001 again.
    EXPECT_EQ(Stored(Issue(next)).issue.number, 2601000001);
    Start();
}

// Damage can take them without a word, and a backup of such data is the last one.
TEST_P(LossTest, ADocumentTypeThatIsGoneComesBackAndItsSeriesGoOn)
{
    const struct
    {
        const char *name;
        std::function<void()> comeBack;
    } ways[] = {{"start", [] { PutProgramRowsBack(TDatabase::Main()); }},
                {"repair",
                 [this] {
                     ask.Expect("concluída sem erros");
                     RunRepair({ask});
                 }},
                {"restore", [this] { Restore(Backup(Order())); }}};
    const QString types = "SELECT LIST(DESCRICAO || STOCK) FROM TIPOS_DOCUMENTO WHERE CODIGO_TIPO = 1";
    const QVariant before = ReadValue(types);
    for (const auto &way : ways) {
        SCOPED_TRACE(way.name);
        // The note of the last documents is a column of this same table and goes with the row.
        // That is why the last invoice has to be confirmed, even though the type comes back just
        // as it was.
        ExecSQL("DELETE FROM TIPOS_DOCUMENTO WHERE CODIGO_TIPO = 1");
        way.comeBack();
        EXPECT_EQ(ReadValue(types), before);
        // The last digit is left out because each round issues one more invoice: the number ends
        // in 2, then 3, then 4.
        ask.Expect("Por confirmar: o último documento da série 01, Fatura 2601/00000");
        ask.Expect("Foi emitido mais algum documento na série 01", TScriptedAsk::No);
        ask.Expect("Reativar a série 01");
        Start();
        Issue(ClientType::Invoice, bakery, {{hammer}});
        Start();
    }
}

TEST_P(LocalLossTest, ARepairPutsBackWhatNobodyCanEnterWithout)
{
    for (const QString table : {"ZOR", "USERS"}) {
        SCOPED_TRACE(table.toStdString());
        ExecSQL("DELETE FROM " + table);
        EXPECT_EQ(FindEmptiedTables(TDatabase::Main()), QStringList(table)) << "the start offers the repair";
        ask.Expect(table == "ZOR" ? "Não se perdeu nenhum registo" : "Não ficou nenhum utilizador");
        ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    }
    EXPECT_EQ(ReadValue("SELECT VERSAOBD FROM ZOR").toInt(), ProgramVersion);
    EXPECT_EQ(ReadValue("SELECT LOGIN FROM USERS").toString(), "zor");
}

TEST_P(LossTest, ADeletionThatABackupMeetsFirstSuspendsItsOwnSeriesOnly)
{
    const QString sound = Backup(Order());
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_TIPO = 1 AND NUMERO = 2601000002");
    ask.Expect("Falta um documento que já constava dos dados: Fatura 2601/000002");
    // No start has seen the deletion yet, so the backup is the first to meet it and gives up. The
    // repair then enters the loss and suspends series 01, and the restore lifts that because the
    // backup still has the invoice.
    EXPECT_EQ(RunBackup(Order(), {ask}).end, TRunEnd::GivenUp);
    ask.Expect("Documentos de clientes perdidos: 1");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    EXPECT_EQ(Series(), "01P,02S");
    ask.Expect("Indique o motivo", "Ensaio");
    ASSERT_EQ(RunRestore(sound, {ask}).end, TRunEnd::Done);
    EXPECT_EQ(Series(), "01S,02S");
}

TEST_P(LossTest, AChangedAmountOfTheLastInvoiceIsNoticedOnce)
{
    Start();
    ExecSQL("UPDATE DOC_CAB_CLI SET VALOR_TOTAL1 = 1 WHERE CODIGO_TIPO = 1 AND NUMERO = 2601000002");
    ask.Expect("Alterado fora do programa: o último documento da série 01, Fatura 2601/000002");
    // The first start tells of the change and the next one is silent. As the number is still in
    // use, the series stays active.
    Start();
    EXPECT_EQ(Series(), "01S,02S") << "no number is lost";
    Start();
    Issue(ClientType::Invoice, bakery, {{hammer}});
    Start();
}

TEST_P(LossTest, ALostNumberClosesItsOwnSeriesOnly)
{
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_TIPO = 1 AND NUMERO = 2601000002");
    ask.Expect("Falta: Fatura 2601/000002");
    ask.Expect("Inativar a série 01", TScriptedAsk::No);
    ask.Expect("fica por resolver");
    Start();
    const QString file = Backup(Order());
    // As on a new computer, where nobody knows what came after the backup.
    ExecSQL("DELETE FROM DOC_CAB_CLI");
    // With the documents gone and the generator at 0, the present data can tell nothing about what
    // was issued, so the restore has to suspend series 02 as well.
    ExecSQL("SET GENERATOR GEN_DOC_CAB_CLI TO 0");
    RestoreAndLeavePending(file);
    EXPECT_EQ(Series(), "01P,02P");
    for (const char *answer : {TScriptedAsk::No, TScriptedAsk::Yes}) {
        ask.Expect("Não é possível saber");
        // Series 01 is known to lack a number, so the supervisor is not asked whether more was
        // issued and can only close it. For 02 nothing is known to be missing, and a No to that
        // question lets it go on.
        ask.Expect("Inativar a série 01", answer);
        if (answer == TScriptedAsk::No) {
            ask.Expect("Foi emitido mais algum documento na série 02", TScriptedAsk::No);
            ask.Expect("Reativar a série 02");
            // The blank at the end makes sure that no second series is listed after 01.
            ask.Expect("nenhum posto emite documentos na série 01 ");
        } else {
            ask.Expect("criar uma série nova");
        }
        Start();
        EXPECT_EQ(Series(), answer == TScriptedAsk::No ? "01P,02S" : "01N,02S");
    }
    Start();
}

TEST_P(LossTest, TheQuestionBeforeARestoreNamesWhatGoes)
{
    const QString file = Backup(Order());
    for (int i = 0; i < 14; ++i)
        Issue(i == 0 ? ClientType::Quote : ClientType::Invoice, bakery, {{hammer}});
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("Fatura 2601/000003, Fatura 2601/000004, ", TScriptedAsk::No);
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::NotDone);
    // The quote and invoices 000003 to 000015 make 14 documents. Twelve are named, the last being
    // 000013, and the other two are only counted.
    EXPECT_THAT(ask.heard.last().toStdString(), HasSubstr("Fatura 2601/000013 e mais 2."));
}

TEST_P(LossTest, AKnownDeletionStopsNoBackupAndNoOtherSeries)
{
    const QString sound = Backup(Order());
    Issue(ClientType::Invoice, bakery, {{hammer}});
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_TIPO = 1 AND NUMERO > 2601000001");
    for (const char *answer : {TScriptedAsk::No, TScriptedAsk::Yes}) {
        ask.Expect("Falta: Fatura 2601/000002 a 2601/000003");
        ask.Expect("Inativar a série 01", answer);
        ask.Expect(answer == TScriptedAsk::No ? "fica por resolver" : "criar uma série nova");
        Start();
        // The backup may be made although the loss is known, but it must go to another file, since
        // the older one still holds the missing invoice.
        EXPECT_NE(Backup(Order()), sound) << "the one that still has an invoice";
    }
    Damage("DOC_CAB_CLI", TPageKind::Index);
    Repair("Não se perdeu nenhum registo");
    Start();
    EXPECT_EQ(Series(), "01N,02S");

    // This deletion is a new one that nobody has been told of, so the same backup that went
    // through above is now refused.
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_TIPO = 1");
    ask.Expect("Falta um documento que já constava dos dados: Fatura 2601/000001");
    EXPECT_EQ(RunBackup(Order(), {ask}).end, TRunEnd::GivenUp) << "the repair comes next";
}

// As an accountant has them, who keeps the books of many companies.
TEST_P(LocalLossTest, TheLastDocumentsOfHundredsOfSeriesAreKnown)
{
    constexpr int Companies = 5, FirstCode = 10, Codes = 50;
    TTransaction transaction;
    for (int i = 0; i < Companies * Codes; ++i) {
        // The index runs through 50 codes for each company: 0 is company 1 with code 10, 50 is
        // company 2 with code 10, and 249 is company 5 with code 59.
        const int company = 1 + i / Codes, code = FirstCode + i % Codes;
        const int series =
            InsertRow("DOC_SERIES", {{"SRS_ID_EMPRESA", company}, {"SRS_CODIGO", QString::number(code)}}, "SRS_ID");
        for (const int year : {25, 26})
            InsertRow("DOC_CAB_CLI", {{"ID_EMPRESA", company},
                                      {"CODIGO_TIPO", ClientType::Invoice},
                                      {"NUMERO", (year * 100 + code) * 1'000'000LL + 1},
                                      {"DCC_SRS_ID", series},
                                      {"DATA_EMISSAO", QDate(2000 + year, 1, 2)},
                                      {"HASH", "assinatura" + QString::number(i)}});
    }
    // The rows were put in by plain inserts and not issued, so their series ends have to be taken
    // into the notes before anything can be missed.
    AcceptLastDocs();
    transaction.Commit();
    Issue(ClientType::Invoice, bakery, {{hammer}});
    EXPECT_TRUE(FindCutSeries().empty());

    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE ID_EMPRESA = 3 AND NUMERO = 2511000001");
    const std::vector<TCutSeries> cut = FindCutSeries();
    ASSERT_EQ(cut.size(), 1);
    EXPECT_EQ(cut[0].issued, 2511000001);
    for (const char *tampering : {"UPDATE TIPOS_DOCUMENTO SET ULTIMOS = NULL",
                                  "DELETE FROM APP_PROPS_HUGE WHERE PROPNAME STARTING 'UltimosDocumentos'"}) {
        SCOPED_TRACE(tampering);
        TTransaction undone;
        ExecSQL(tampering);
        // The notes are kept in two places, and losing either puts the end of each series in
        // doubt: 250 series with two years each make 500. The transaction is not committed, so the
        // second round begins with both places whole.
        EXPECT_GE(FindCutSeries().size(), 2 * Companies * Codes);
    }
}

// Both have a series 01, and in it an invoice 2601/000002.
TEST_P(LocalLossTest, TwoCompaniesWithTheSameSeriesAreKeptApart)
{
    ExecSQL("UPDATE EMPRESA SET NOME = 'Sede'");
    ExecSQL(
        "INSERT INTO EMPRESA (ID_EMPRESA, NOME, MASK1, TXT_UNID_MOEDA1, TXT_DEC_MOEDA1, MASKPR, MASK2)"
        " SELECT 2, 'Filial', MASK1, TXT_UNID_MOEDA1, TXT_DEC_MOEDA1, MASKPR, MASK2 FROM EMPRESA WHERE ID_EMPRESA = 1");
    const int series = InsertRow("DOC_SERIES", {{"SRS_ID_EMPRESA", 2}, {"SRS_CODIGO", "01"}}, "SRS_ID");
    for (const qint64 number : {2601000001, 2601000002, 2601000003})
        InsertRow("DOC_CAB_CLI", {{"ID_EMPRESA", 2},
                                  {"CODIGO_TIPO", ClientType::Invoice},
                                  {"NUMERO", number},
                                  {"DATA_EMISSAO", QDate(2026, 3, 2)},
                                  {"DCC_SRS_ID", series}});
    AcceptLastDocs();
    // Only the last invoice of company 1 is changed. Number 000003 exists in company 2 alone,
    // whose three invoices came in by plain inserts, and the check of single documents names those
    // as well.
    ExecSQL("UPDATE DOC_CAB_CLI SET VALOR_TOTAL1 = 1 WHERE ID_EMPRESA = 1 AND NUMERO = 2601000002");
    LeaveUnchecked(login);
    EnterVanishedDocs();
    EXPECT_EQ(
        ReadLossRecord().Findings(),
        QStringList({"Alterado fora do programa: o último documento da série 01, Fatura 2601/000002",
                     "Alterado fora do programa: Fatura 2601/000001", "Alterado fora do programa: Fatura 2601/000002",
                     "Alterado fora do programa: Fatura 2601/000003"}));

    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE ID_EMPRESA = 1 AND NUMERO = 2601000002");
    ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = 'P' WHERE SRS_ID_EMPRESA = 2");
    ask.Expect("Falta: Fatura 2601/000002");
    ask.Expect("Inativar a série 01 (Sede)", TScriptedAsk::No);
    ask.Expect("na série 01 (Filial)", TScriptedAsk::No);
    ask.Expect("Reativar a série 01 (Filial)", TScriptedAsk::No);
    ask.Expect("fica por resolver");
    // The message about the missing invoice comes first, so the next two texts heard are the
    // questions for each company. Neither may name a document or a series of the other.
    const qsizetype before = ask.heard.size();
    Start();
    EXPECT_THAT(ask.heard.value(before + 1).toStdString(), testing::Not(HasSubstr("Filial")));
    EXPECT_THAT(ask.heard.value(before + 2).toStdString(), testing::Not(HasSubstr("Sede")));
}

// No series' end tells of it, so a backup from a stranger could leave it out.
TEST_P(LocalLossTest, ADocumentThatOthersFollowIsMissedOnce)
{
    // The empty first entry makes the index equal to the invoice number, so docs[3] is the key of
    // 2601/000003.
    QStringList docs{{}, QString::number(first), QString::number(first + 1)};
    while (docs.size() < 10)
        docs << QString::number(Issue(ClientType::Invoice, bakery, {{hammer}}));
    // Header and lines go together, since lines that stay behind would tell of the document too.
    const auto remove = [&docs](int number) {
        for (const char *table : {"DOC_CAB_CLI", "DOC_DUMP_CLI"})
            ExecSQL(QString("DELETE FROM ") + table + " WHERE CODIGO_DOCUMENTO = " + docs[number]);
    };
    const struct
    {
        const char *name;
        std::function<void()> change;
        QStringList found;
    } cases[] = {
        {"deleted", [&] { remove(3); }, {"Falta: Fatura 2601/000003"}},
        {"made an entry of the account",
         [&] {
             ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_TIPO = 92, DCC_SRS_ID = 0, DCC_CHK = '' WHERE CODIGO_DOCUMENTO = "
                     + docs[5]);
         },
         {"Falta: Fatura 2601/000005"}},
        {"told before", [] {}, {}},
        {"between two that were told", [&] { remove(4); }, {"Falta: Fatura 2601/000003 a 2601/000005"}},
        {"lost to a repair of an older version",
         [&] {
             remove(7);
             EXPECT_TRUE(
                 SetAppPropHuge("PerdaDeDados", "{\"droppedDocs\":[" + docs[7] + "]}", AppPropOwner::WorkstationJobs));
         },
         {}},
        {"older than the seals", [&] { remove(8), SetLastUnsealedDoc(docs[9].toInt()); }, {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        c.change();
        LeaveUnchecked(login);
        EnterVanishedDocs();
        EXPECT_EQ(ReadLossRecord().Findings(), c.found);
        EXPECT_EQ(Series(), "01S,02S") << "no number returns";
        // The findings are cleared for the next case, yet what was told is still known, as the
        // case without a change shows.
        WriteLossRecord(TDatabase::Main(), {});
    }
}

// Older data know no last documents, and on a new computer nobody can seal any until a supervisor has brought the keys.
TEST_P(LossTest, OlderDataOnANewComputerAccuseNobody)
{
    ExchangeKeysWith(1, "segredo1");
    // Data without this column count as older ones and are not suspected. If the column is there
    // but empty, as in the test on data without any note, the last invoice has to be confirmed.
    ExecSQL("ALTER TABLE TIPOS_DOCUMENTO DROP ULTIMOS");
    TDatabase::Main().Disconnect();
    TDatabase::Main().Connect(login);
    const QString file = Backup(Order());
    BeginOnANewComputer();
    RestoreAndLeavePending(file);
    // Until the keys are exchanged, the new computer has none to seal with, and the text returned
    // says so. The restore before it must work all the same.
    EXPECT_NE(EnsureInstallationKeys(), "");
    // The supervisor may come to any of them first.
    if (GetParam())
        SitDownAtANewWorkstation();
    ExchangeKeysWith(1, "segredo1");
    ASSERT_EQ(EnsureInstallationKeys(), "");
    const auto accuses = [] {
        EnterVanishedDocs();
        return ReadLossRecord().Findings().join('\n').contains("Por confirmar");
    };
    EXPECT_FALSE(accuses());
    ForgetLoss();
    Issue(ClientType::Invoice, bakery, {{hammer}});
    EXPECT_FALSE(accuses());

    // By now the keys are there and the column is back, so an empty note together with a missing
    // invoice does count as a finding.
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET ULTIMOS = NULL");
    RememberLastDocs();
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_TIPO = 1 AND NUMERO = 2601000003");
    EXPECT_TRUE(accuses()) << "of what went before the key came";
}

// Neither the backup nor the new computer has a document that would tell of others.
TEST_P(LossTest, ABackupFromBeforeTheFirstInvoiceDoesNotRepeatItsNumber)
{
    BeginOnANewComputer();
    const QString file = Backup(Order());
    BeginOnANewComputer();
    RestoreAndLeavePending(file);
    EXPECT_EQ(Series(), "01P");
    // The question is answered with Yes, so the series can only be closed. Otherwise its first
    // invoice would get the same number as one issued before.
    ask.Expect("Não é possível saber que documentos foram emitidos");
    ask.Expect("Foi emitido mais algum documento na série 01");
    ask.Expect("Inativar a série 01");
    ask.Expect("criar uma série nova");
    Start();
    EXPECT_EQ(Series(), "01N");
}

TEST_P(LocalLossTest, DataWithoutAnyNoteOfTheirLastDocumentsAreNotTakenForConvertedOnes)
{
    ExchangeKeysWith(1, "segredo1");
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET ULTIMOS = NULL");
    SitDownAtANewWorkstation();
    ExchangeKeysWith(1, "segredo1");
    ASSERT_EQ(EnsureInstallationKeys(), "");
    EnterVanishedDocs();
    EXPECT_EQ(ReadLossRecord().Findings().value(0).toStdString(),
              "Por confirmar: o último documento da série 01, Fatura 2601/000002");
}

TEST_P(LossTest, ADocumentThatCommittedLateIsLostToo)
{
    // Takes a key and leaves it unused, as a document does that is still to be committed. If it is
    // 10, the quote gets 11 and is in the backup, and then the generator goes back to 9 so that
    // the invoice gets 10. Looking only for keys above the highest one in the backup would miss
    // this invoice.
    const int key = int(TDatabase::Main().NextValue("GEN_DOC_CAB_CLI", 1));
    Issue(ClientType::Quote, bakery, {{hammer}});
    const QString file = Backup(Order());
    ExecSQL("SET GENERATOR GEN_DOC_CAB_CLI TO " + QString::number(key - 1));
    ASSERT_EQ(Issue(ClientType::Invoice, bakery, {{hammer}}), key);
    // Moves the generator past the key of the quote, which would otherwise be given out a second
    // time.
    TDatabase::Main().NextValue("GEN_DOC_CAB_CLI", 1);
    for (int round = 0; round < 2; ++round) {
        RestoreAndLeavePending(file);
        EXPECT_EQ(Series(), "01P,02S");
    }
    EXPECT_THAT(Log(), HasSubstr("Falta: Fatura 2601/000003"));
}

// There the key of an invoice went to an entry, which never has a seal.
TEST_P(LocalLossTest, AnotherDocumentUnderTheSameKeyIsNotAChangedOne)
{
    const int key = Issue(ClientType::Invoice, bakery, {{hammer}});
    TDatabase::Main().Disconnect();
    TDatabase::Main().Connect({.database = database.Path()});
    // The entry has the key of the invoice just issued in the other database, but another type and
    // number. Comparing by key alone would report the invoice as changed.
    InsertRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", key},
                              {"ID_EMPRESA", 1},
                              {"CODIGO_TIPO", ClientType::DebitEntry},
                              {"NUMERO", 2026000001},
                              {"DATA_REGISTO", QDateTime({2026, 3, 2}, {15, 30})}});
    TDatabase::Main().Disconnect();
    TDatabase::Main().Connect(login);
    TDocsFromOutside docs({.database = database.Path()}, [](int) { return true; });
    const TDatabaseLogin present = TDatabase::Main().Login();
    TDatabase::Main().Disconnect();
    docs.CompareWith(present);
    EXPECT_EQ(docs.Changed(), "");
    TDatabase::Main().Connect(login);
}

// After a dead disk the business has gone on from an older backup, and then finds the last one.
TEST_P(LossTest, DataThatWentOnApartFromTheBackupAreKept)
{
    const int key = Issue(ClientType::Quote, bakery, {{hammer}});
    const QString file = Backup(Order());
    // The same key now stands for a quote in the backup and for an invoice in the present data.
    // The restore must count that invoice as lost, although the backup has a document under its
    // key.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", key}},
              {{"CODIGO_TIPO", ClientType::Invoice},
               {"NUMERO", 2671000001LL},
               {"DCC_SRS_ID", AddSeries("71")},
               {"DATA_REGISTO", QDateTime({2026, 3, 2}, {15, 30})}});
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("que se perdem: 1.");
    ASSERT_EQ(RunRestore(file, {ask}).end, TRunEnd::Done);
    EXPECT_EQ(Kept().size(), 1);
    // Neither side is simply an older state of the other, so all series are suspended, also the
    // one that only the present data knew.
    EXPECT_EQ(Series(), "01P,02P,71P");
}

TEST_P(LossTest, HeadersThatAreReadOverAreToldByTheirLines)
{
    const QString file = Backup(Order());
    const int doc = Issue(ClientType::Invoice, bakery, {{hammer}});
    // Only the header goes, while the lines of the invoice stay and tell the restore that there
    // was a document. Both series are suspended, not just that of the invoice.
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", doc}});
    RestoreAndLeavePending(file);
    EXPECT_EQ(Series(), "01P,02P");
}

TEST_P(LossTest, DocumentsWithoutASeriesGoOnAfterTheLostOnes)
{
    const auto add = [](const char *table, int type, int number) {
        InsertRow(table, {{"ID_EMPRESA", 1}, {"CODIGO_TIPO", type}, {"NUMERO", number}});
    };
    add("DOC_CAB_FORN", SupplierType::Payment, 2026000001);
    const QString file = Backup(Order());
    add("DOC_CAB_FORN", SupplierType::Payment, 2026000002);
    add("DOC_CAB_FORN", SupplierType::Payment, 2026000003);
    InsertRow("OBRAS", {{"ID_EMPRESA", 1}, {"NUMERO", 2026000004}, {"CODIGO_CLIENTE", bakery}});
    ask.Expect("Indique o motivo", "Ensaio");
    // These documents belong to no series that could be suspended or closed. What is lost is named
    // before the restore, and the numbering has to remember it instead.
    ask.Expect("Pagamento (compras) 2026/000002 a 2026/000003, Folha de Obra 2026/000004.");
    ASSERT_EQ(RunRestore(file, {ask}).end, TRunEnd::Done);
    EXPECT_EQ(Kept().size(), 1);
    ask.Expect("Falta: Pagamento (compras) 2026/000002 a 2026/000003");
    Start();

    add("DOC_CAB_CLI", ClientType::SupplierOrder, 2026000005);
    RestoreAndLeavePending(file);
    EXPECT_EQ(Series(), "01S,02S");
    // The restored data end before the lost order 2026/000005, so the 6 can only come from what
    // was noted about the loss. In the same way the lost payment and work sheet still count in
    // 2026, while 2027 begins at 0.
    EXPECT_EQ(NextDocNumber(ClientType::SupplierOrder, 0, {2026, 3, 2}).number, 2026000006);
    EXPECT_EQ(LastYearNumber(TNumbered::SupplierDocs, SupplierType::Payment, 2026), 2026000003);
    EXPECT_EQ(LastYearNumber(TNumbered::WorkSheets, ClientType::WorkSheet, 2026), 2026000004);
    EXPECT_EQ(LastYearNumber(TNumbered::WorkSheets, ClientType::WorkSheet, 2027), 0);
}

TEST_P(LossTest, WhereNobodyKnowsTheSupervisorMayVouchForTheSeries)
{
    const QString file = Backup(Order());
    ExecSQL("DELETE FROM DOC_CAB_CLI");
    ExecSQL("SET GENERATOR GEN_DOC_CAB_CLI TO 0");
    RestoreAndLeavePending(file);
    // If more was issued since, the supervisor is offered to close the series, and if not, to
    // activate it again. The last answer confirms or declines that offer, and declining leaves the
    // series suspended.
    const auto decide = [this](const QString &series, bool issuedSince, const char *answer) {
        ask.Expect("Foi emitido mais algum documento na série " + series,
                   issuedSince ? TScriptedAsk::Yes : TScriptedAsk::No);
        ask.Expect((issuedSince ? "Inativar a série " : "Reativar a série ") + series, answer);
    };
    ask.Expect("Não é possível saber");
    decide("01", false, TScriptedAsk::No);
    decide("02", true, TScriptedAsk::No);
    ask.Expect("fica por resolver");
    Start();
    EXPECT_EQ(Series(), "01P,02P");

    ask.Expect("Não é possível saber");
    decide("01", false, TScriptedAsk::Yes);
    decide("02", true, TScriptedAsk::Yes);
    ask.Expect("criar uma série nova");
    Start();
    EXPECT_EQ(Series(), "01S,02N") << "what was issued in one closes no other";
    Start();
    Issue(ClientType::Invoice, bakery, {{hammer}});
}

TEST_P(LossTest, ARepairNamesItsLossAndSparesTheSoundBackup)
{
    IssueMany();
    const int docs = Docs();
    const QString sound = Backup(Order());
    Damage("DOC_CAB_CLI", TPageKind::Rows, 1);
    ask.Expect("Preparar BD para Cópia de Segurança?", TScriptedAsk::No);
    ask.Expect("Os dados ficaram como estavam, danificados");
    // Who declines the preparation keeps the damaged data as they were, with no replaced file and
    // no leftovers beside them.
    EXPECT_EQ(RunRepair({ask}), TRunEnd::GivenUp);
    EXPECT_EQ(Kept() + Leftovers(), QStringList());

    Repair("Erros corrigidos.");
    ASSERT_GT(Docs(), 0);
    const std::string count = "Documentos de clientes perdidos: " + std::to_string(docs - Docs());
    EXPECT_THAT(ask.heard.last().toStdString(), HasSubstr(count));
    // The invoices that are left are the first ones, so their count is also the last number. With
    // 12 left, the series ends at 2601/000012 and 000013 is the first one missing; the text fits
    // only counts of two digits.
    EXPECT_THAT(Log(),
                testing::AllOf(HasSubstr(count), HasSubstr("Série 01, até Fatura 2601/0000" + std::to_string(Docs()))));
    EXPECT_THAT(Log(), HasSubstr("Falta: Fatura 2601/0000" + std::to_string(Docs() + 1))) << "the backup log knows it";
    EXPECT_EQ(Series(), "01P,02S") << "the other still ends as it did";
    EXPECT_EQ(Kept().size(), 1);
    ask.Expect("Continuar com os dados como ficaram?", TScriptedAsk::No);
    ask.Expect("fica por resolver");
    Start();

    const QString mutilated = Backup(Order());
    EXPECT_NE(mutilated, sound);
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("Esta cópia foi feita depois da reparação", TScriptedAsk::No);
    // A backup made after the repair lacks the same documents, so restoring it needs a warning.
    // The one from before the damage brings them all back and with that ends the suspension.
    EXPECT_EQ(RunRestore(mutilated, {ask}).end, TRunEnd::NotDone);
    ask.Expect("Indique o motivo", "Ensaio");
    EXPECT_EQ(RunRestore(sound, {ask}).end, TRunEnd::Done) << "without a doubt, since it lacks nothing";
    EXPECT_EQ(Docs(), docs);
    EXPECT_EQ(Series(), "01S,02S") << "the backup has all that was lost";
    Start();
}

// The engine gives up a check that meets them.
TEST_P(LossTest, RowsThatPointNowhereStopNeitherTheRepairNorARestore)
{
    IssueMany();
    const QString sound = Backup(Order());
    DamageTable("DOC_CAB_CLI", DataFile(), 'U', TPageKind::Rows, 1, 2000);
    TDatabase::Main().Connect(login);
    EXPECT_THROW(ReadValue("SELECT MAX(VALOR_TOTAL1) FROM DOC_CAB_CLI"), EDatabaseError);
    // The server gives up and advises to try without it, while the local engine can do the repair.
    // The restore below must work after either outcome.
    if (server) {
        ask.Expect("tentar primeiro a reparação sem o servidor");
        EXPECT_EQ(RunRepair({ask}), TRunEnd::GivenUp);
    } else {
        QStringList steps;
        ask.Expect("Preparar BD para Cópia de Segurança?");
        ask.Expect("Documentos de clientes perdidos");
        const auto watch = [&steps](const QString &step, int, int) { return steps << step, true; };
        ASSERT_EQ(RunRepair({ask, watch}), TRunEnd::Done);
        EXPECT_FALSE(steps.contains("A compactar os dados")) << "a sweep could bring back what a kill has cut off";
        EXPECT_EQ(Series(), "01S,02S") << "both still end as they did";
    }
    ask.Expect("Indique o motivo", "Ensaio");
    EXPECT_EQ(RunRestore(sound, {acceptingLoss}).end, TRunEnd::Done);
    EXPECT_EQ(Docs(), 31);
}

TEST_P(LossTest, ABackupThatLacksTheDroppedDocumentsSettlesNothing)
{
    const QString file = Backup(Order());
    IssueMany();
    Damage("DOC_CAB_CLI");
    // These are 30 invoices and the entry. The backup brings back just the first two invoices, so
    // the next number would be 000003 again and the series stays suspended.
    Repair("Documentos de clientes perdidos: 31");
    RestoreAndLeavePending(file);
    EXPECT_EQ(Series(), "01P,02S");
    EXPECT_TRUE(WouldRepeatNumbers(1, "01")) << "so it can only be closed";
}

TEST_P(LossTest, ARestoreOverDamagedDataCountsWhatItCannotRead)
{
    const QString file = Backup(Order());
    IssueMany();
    Damage("DOC_CAB_CLI", TPageKind::Rows, 1);
    RestoreAndLeavePending(file);
    // The present data had 31 documents and the backup has 2, which makes 29, even though a page
    // of them can no longer be read. Here both series are suspended, whereas a restore over
    // readable data suspends just the one that lost something.
    EXPECT_EQ(ReadLossRecord().Findings().value(0), "Documentos de clientes perdidos: 29");
    EXPECT_EQ(Series(), "01P,02P");
    EXPECT_EQ(Kept().size(), 1);
}

TEST_P(LossTest, LostLinesAreNamedAndCloseNoSeries)
{
    ask.Expect("Verificação de dados concluída sem erros.");
    EXPECT_EQ(RunRepair({ask}), TRunEnd::Done);
    DamageTable("DOC_DUMP_CLI", DataFile());
    TDatabase::Main().Connect(login);
    Repair("Perderam-se linhas de documentos de clientes.");
    ask.Expect("Sem linhas: Fatura 2601/000002");
    Start();
    // The second start has nothing more to say. As the headers are all there, no number is missing
    // and both series stay active.
    Start();
    EXPECT_EQ(Series(), "01S,02S");
}

// As a program makes it that does not look at lines.
TEST_P(LossTest, ACopyWithADocumentThatHasNoLinesLocksNobodyOut)
{
    Backup(Order());
    ExecSQL("DELETE FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", first}});
    const QString file = stick.filePath("sem-linhas.fbk");
    // Calls the engine's backup directly, as the program's own would look for documents without
    // lines.
    TFirebirdServices(login).Backup(file);
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("Documento que perdeu as suas linhas: Fatura 2601/000001.");
    ASSERT_EQ(RunRestore(file, {ask}).end, TRunEnd::Done);
    EXPECT_TRUE(FindNewDocsWithoutLines(TDatabase::Main()).empty()) << "no start refuses for it";
    EXPECT_EQ(Kept().size(), 1) << "where the lines may still be";
    // A No brings the same message again at the next start, and a Yes settles it.
    for (const char *answer : {TScriptedAsk::No, TScriptedAsk::Yes}) {
        ask.Expect("Sem linhas: Fatura 2601/000001", answer);
        if (answer == TScriptedAsk::No)
            ask.Expect("fica por resolver");
        Start();
    }
    EXPECT_EQ(Series(), "01S,02S");
    Backup(Order());

    // Where a start does refuse, the repair finds the same, whatever the backup log knew.
    ExecSQL("DELETE FROM APP_PROPS WHERE PROPNAME = 'DOCS_COM_LINHAS'");
    // With this and the property above gone, nothing remains of what was settled, so the repair
    // has to find the invoice by itself.
    ForgetLoss();
    ask.Expect("Sem linhas: Fatura 2601/000001");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    EXPECT_TRUE(FindNewDocsWithoutLines(TDatabase::Main()).empty());
}

TEST_P(LossTest, DamagedLinesKeepNoSoundBackupOutThatHasAKnownChange)
{
    ExecSQL("UPDATE DOC_CAB_CLI SET VALOR_TOTAL1 = VALOR_TOTAL1 + 1 WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", first}});
    const QString file = Backup(Order());
    ask.Expect("Indique o motivo", "Ensaio");
    // The present data have the same change as the backup, so nothing is asked except the reason.
    // Once the lines are damaged that comparison fails, and the restore asks but is still
    // possible.
    ASSERT_EQ(RunRestore(file, {ask}).end, TRunEnd::Done) << "without a question, since it is known";

    Damage("DOC_DUMP_CLI");
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("não estão como foram emitidos: Fatura 2601/000001.");
    EXPECT_EQ(RunRestore(file, {ask}).end, TRunEnd::Done);
    EXPECT_TRUE(RowExists("SELECT 1 FROM DOC_DUMP_CLI"));
}

// Most documents of a file are old.
TEST_P(LossTest, WhatIsLostOfLastYearClosesNoSeriesOfThisYear)
{
    SetDay({2027, 1, 4});
    // Two invoices are from 2026, so 70 documents leave 68 for 2027, and the next number further
    // down is 2701000069.
    while (Docs() < 70)
        Issue(ClientType::Invoice, bakery, {{hammer}});
    Backup(Order());
    const int table = TableId("DOC_CAB_CLI");
    TDatabase::Main().Disconnect();
    // Wipes the first page of the table, where the oldest rows lie. The connection is closed
    // first, and the temporary object is gone before it is opened again.
    TDatabasePages(DataFile(), table).Write(0, QByteArray(PageSize, '\0'));
    TDatabase::Main().Connect(login);
    Repair("Erros corrigidos.");
    ASSERT_FALSE(RowExists("SELECT 1 FROM DOC_CAB_CLI WHERE NUMERO < 2701000000"));
    EXPECT_EQ(Series(), "01S,02S");
    EXPECT_THAT(ReadLossRecord().Findings().join('\n').toStdString(),
                HasSubstr("Falta: Fatura 2601/000001 a 2601/000002"));
    ask.Expect("Continuar com os dados como ficaram?");
    Start();
    EXPECT_EQ(Stored(Issue(ClientType::Invoice, bakery, {{hammer}})).issue.number, 2701000069);
    Start();

    SetDay({2026, 12, 31});
    TSale late = Draft(ClientType::Invoice, bakery, {{hammer}});
    ask.Expect("A data de hoje está certa?");
    // No document of 2026 is left in the data, so the draft would get 2601/000001. The number is
    // known as lost and has to be refused.
    EXPECT_THAT(Outcome(IssueSale(late, ask)), HasSubstr("2601/000001 é de um documento que se perdeu"));
}

TEST_P(LossTest, DamagedIndexesAreRebuiltWithoutALoss)
{
    const auto before = AllRows();
    Damage("DOC_CAB_CLI", TPageKind::Index);
    bool rebuilt = false;
    ask.Expect("Preparar BD para Cópia de Segurança?");
    ask.Expect("Não se perdeu nenhum registo");
    // The comma makes the lambda return true at each step, whatever it has noted.
    const auto watch = [&](const QString &step, int, int) { return rebuilt |= step.contains("reconstruir"), true; };
    ASSERT_EQ(RunRepair({ask, watch}), TRunEnd::Done);
    EXPECT_TRUE(rebuilt);
    EXPECT_EQ(AllRows(), before);
    // The repair must leave forced writes on, since without them a power cut can lose pages that
    // the engine counts as written.
    EXPECT_EQ(ReadValue("SELECT MON$FORCED_WRITES FROM MON$DATABASE").toInt(), 1);
    EXPECT_EQ(CheckDocSeal(Issue(ClientType::Invoice, bakery, {{hammer}})), SealState::Intact);
    EXPECT_EQ(Leftovers(), QStringList());
}

TEST_P(LossTest, AKilledRepairLeavesTheDamageOrItsLossPending)
{
    IssueMany();
    Damage("DOC_CAB_CLI", TPageKind::Rows, 1);
    // Each kill must leave one of two states: the old data, still unreadable, or the repaired ones
    // with their loss already recorded. As soon as the loss is pending there is nothing left to
    // kill, so the loop ends.
    for (const char *step : {"Verificar a estrutura", "Preparar BD", "A conferir", "A substituir", "A substituir"}) {
        SCOPED_TRACE(step);
        Kill({}, step, server ? 900 : 150);
        if (ReadLossRecord().IsPending())
            break;
        EXPECT_THROW(Docs(), EDatabaseError);
    }
    // If each kill came before the replacement, a whole repair follows, and the checks below hold
    // for both ways.
    if (!ReadLossRecord().IsPending())
        Repair("Documentos de clientes perdidos");
    EXPECT_LT(Docs(), 31);
    EXPECT_EQ(Series(), "01P,02S");
}

#include "atcomm/authority/unsentguides.h"
#include "certification/calllog.h"
#include "certification/seal.h"
#include "platform/system/settings.h"
#include "tests/atcomm/authority/authoritytest.h"
#include "tests/support/eventually.h"

#include <QProgressDialog>

using testing::HasSubstr;
using testing::Not;

class ATSendingTest : public AuthorityTest
{
protected:
    // Does it while the program waits for the next answer.
    static TSendingProgress Meanwhile(const std::function<void()> &deed)
    {
        // A zero timer queues the deed for the event loop, which next turns while the first
        // request is under way; called directly, it would run before the request left. The deed is
        // captured by value because the returned function outlives the parameter. Returning true
        // lets the run go on.
        return [deed](int done, int) {
            if (done == 0)
                QTimer::singleShot(0, deed);
            return true;
        };
    }
};

TEST_F(ATSendingTest, OnlyAnAnswerCountsAndTheNextRunSendsTheRest)
{
    const std::vector<int> docs = Invoices(10);
    // One manner for each invoice, in order. Four of them, drop, rubbish, hollow and cut, yield no
    // usable answer and end as 1007.
    at.Set("next", {"drop", "ok", "rubbish", "refuse -1", "hollow", "refuse -4", "cut", "duplicate", "refuse -99",
                    "refuse -10"});
    // The three counts are documents processed, documents registered and documents left over.
    EXPECT_EQ(Counts(Send(TSendLog::Documents)), (std::array{10, 1, 0}));
    EXPECT_EQ(States(docs), "1007 0 1007 -1 1007 -4 1007 -10 -99 -10");
    const TRow first = LastLog();
    EXPECT_EQ(std::tuple(first.Text("LEV_YEAR_MON"), first.Int("LEV_DOCS_PROC"), first.Int("LEV_DOCS_REGIST")),
              std::tuple("2026-03", 10, 1));
    // One line for each of the nine that were not registered.
    EXPECT_EQ(first.Text("LEV_LOG_ERR").split("\r\n").size(), 9);
    EXPECT_THAT(Errors(), HasSubstr("FT 2601/000001 [1007] Erro de acesso à dll de envio. Tentar novamente."));
    EXPECT_THAT(Errors(), HasSubstr(" Volta a ser enviado no próximo envio.\r\nFT 2601/000003"));
    EXPECT_THAT(Errors(),
                HasSubstr("\r\nFT 2601/000004 [-1] Parâmetro de entrada inválido. Volta a ser enviado no próximo"
                          " envio, depois de corrigida a causa."));

    // The one whose answer was cut had been registered.
    const TSendingOutcome second = Send(TSendLog::Documents);
    // Sent again are the four at 1007, the -1 and the -99; the -4 and the two at -10 are settled.
    // Five are registered now, and the seventh is answered as a duplicate, which needs no
    // attention.
    EXPECT_EQ(Counts(second), (std::array{6, 5, 0}));
    EXPECT_FALSE(second.needsAttention);
    EXPECT_EQ(States(docs), "0 0 0 0 0 -4 -10 -10 0 -10");
    EXPECT_THAT(Errors(), HasSubstr("nada a fazer"));
    // A repeated document points to the run that sent it last, an untouched one keeps its first.
    EXPECT_EQ(Stored(docs[0]).sendLog, LastLog().Int("LEV_ID"));
    EXPECT_EQ(Stored(docs[1]).sendLog, first.Int("LEV_ID"));
    EXPECT_TRUE(UnsentDocs(March).empty());
}

TEST_F(ATSendingTest, ADroppedConnectionIsNoWrongPassword)
{
    // Each drop is followed by a repetition with the used login, which takes a line too.
    const std::vector<int> docs = Invoices(4);
    // The lines fall 1, 3 and 3 to the first three invoices. The second takes drop, then the
    // repetition, refused for its used login, then a fresh call that succeeds. The third goes the
    // same way but its fresh call is dropped too, so it stays at 1007. The fourth finds no line
    // left and is accepted.
    at.Set("next", {"ok", "drop", "ok", "ok", "drop", "ok", "drop"});
    EXPECT_EQ(Send(TSendLog::Documents).interruption, "");
    EXPECT_EQ(States(docs), "0 0 1007 0");
}

TEST_F(ATSendingTest, StopsWhenMoreCallsCanOnlyFail)
{
    const std::vector<int> docs = Invoices(5);
    // Every further call would carry the same wrong password, so one request is all that the
    // journal may show.
    UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}}, {{"ENVDIR_SENHA", EncipherATPassword("errada")}});
    EXPECT_THAT(Send(TSendLog::Documents).interruption.toStdString(), HasSubstr("senha"));
    EXPECT_EQ(States(docs), "99 - - - -");
    EXPECT_EQ(at.Journal(TATStandIn::Code), QStringList{"99"});
    UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}}, {{"ENVDIR_SENHA", EncipherATPassword("sesamo123")}});

    // A short wait, because each silent call lasts until it runs out.
    ASSERT_TRUE(SetWorkstationSetting("AT/Espera", "1"));
    at.Set("always", {"silence"});
    const TSendingOutcome outcome = Send(TSendLog::Documents);
    // Three calls in a row without an answer end the run, and the last two invoices stay untried.
    // In the first test four such calls had answers between them and the run went on.
    EXPECT_EQ(Counts(outcome), (std::array{3, 0, 2}));
    EXPECT_THAT(outcome.interruption.toStdString(), HasSubstr("não está a responder"));
    EXPECT_EQ(States(docs), "1007 1007 1007 - -");
}

TEST_F(ATSendingTest, ARefusedAccessStopsAtTheFirstCallAndSaysWhatToMend)
{
    Invoices(2);
    Guide();
    Guide();
    using enum TSendLog;
    const struct
    {
        TSendLog log;
        const char *manner;
        const char *advice;
    } cases[] = {
        {Documents, "login 99", "senha"},
        {Documents, "login 10 Validade da credencial expirada", "Acertar o relógio"},
        {Transports, "login 11 Validade da credencial expirada", "Acertar o relógio"},
        {Transports, "login 10 Formato do timestamp inválido", "Contactar a assistência"},
        {Documents, "login 16", "at-publica.pem"},
        {Documents, "fault 118", "at-publica.pem"},
        {Documents, "fault 1199", "o relógio deste computador; o perfil WFA"},
        {Documents, "refuse -16", "perfil WFA"},
        {Transports, "refuse 54", "perfil WDT"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.manner);
        const qsizetype before = at.Journal(TATStandIn::Code).size();
        at.Set("always", {c.manner});
        EXPECT_THAT(Send(c.log).interruption.toStdString(), HasSubstr(c.advice));
        // Two documents wait in either list, yet just one request may leave.
        EXPECT_EQ(at.Journal(TATStandIn::Code).size(), before + 1);
    }
    at.Set("always", {"ok"});
    // None of the refusals above used a document up: all of them still go once access works.
    EXPECT_EQ(Counts(Send(Documents)), (std::array{2, 2, 0}));
    EXPECT_EQ(Counts(Send(Transports)), (std::array{2, 2, 0}));
}

TEST_F(ATSendingTest, WhatItHasIsNotSentAgain)
{
    const int invoice = Invoices(1)[0];
    const int quote = Issue(ClientType::Quote, garage, {{hammer, 1}});
    // The cash VAT invoice and its receipt need a series of their own, registered for both types,
    // beside the ordinary one of the first two documents.
    SetCompany({{"REGESPIVA", "S"}});
    const int cashVAT = AddSeries("03", SeriesKind::CashVAT);
    Register(cashVAT, ClientType::Invoice);
    Register(cashVAT, ClientType::Receipt);
    TSale sale = Draft(ClientType::Invoice, garage, {{hammer, 1}});
    sale.series.chosenId = cashVAT;
    const int receipt = Settle({{.doc = Issue(sale)}});
    const std::vector<int> docs{invoice, quote, receipt};
    Send(TSendLog::Documents);
    EXPECT_EQ(States(docs), "0 0 0");

    // The authority has all three, but here they look like calls that failed, so the next run
    // repeats them.
    for (const int doc : docs)
        Change(doc, {{"EST_ENV_DIR", SendState::CallFailed}});
    const TSendingOutcome outcome = Send(TSendLog::Documents);
    // The services for invoices, working documents and receipts each have their own code for a
    // document they already hold.
    EXPECT_EQ(States(docs), "-10 -22 -25");
    EXPECT_EQ(std::pair(outcome.duplicates, outcome.needsAttention), std::pair(3, false));
    EXPECT_TRUE(UnsentDocs(March).empty());
}

TEST_F(ATSendingTest, OtherValuesAtTheAuthorityAreNoHarmlessDuplicate)
{
    const int invoice = Invoices(1)[0];
    Send(TSendLog::Documents);
    // The cleared state makes the invoice go out again, now under the same number but with another
    // tax number.
    Change(invoice, {{"EST_ENV_DIR", {}}, {"CLIENTE_NIF", "501964843"}});
    const TSendingOutcome outcome = Send(TSendLog::Documents);
    EXPECT_EQ(States({invoice}), "-3");
    EXPECT_TRUE(outcome.needsAttention);
    EXPECT_EQ(outcome.duplicates, 0);
    EXPECT_THAT(Errors(), HasSubstr("com valores diferentes. A AT já tem este documento"));
    // Another call could not put it right, so it moves from the unsent to those for the portal.
    EXPECT_EQ(DocsForThePortal(March).values(), QStringList{"FT 2601/000001"});
    EXPECT_TRUE(UnsentDocs(March).empty());
    // The state is a refusal, but the authority does hold an invoice of this number, so the
    // cancellation must treat it as sent.
    EXPECT_THAT(Outcome(PostCancellation(invoice, TSentTransports::Cancelled, "Engano")), HasSubstr("enviado à AT"));
}

TEST_F(ATSendingTest, AnOldInvoiceIsJudgedByTheServiceThatAnswered)
{
    const TPeriod december = MonthPeriod(2022, 12);
    const std::vector<int> docs = Invoices(3);
    // The documents are old, but the run that sends them is of today, so its answers count by
    // today's meaning: none is repeated and all three go to the portal.
    for (const int doc : docs)
        Change(doc, {{"DATA_EMISSAO", QDate(2022, 12, 5)}});
    at.Set("next", {"refuse -4", "refuse -3", "refuse -2"});
    TATSender sender(TSendLog::Documents, ObterCredenciaisAT());
    EnviarDocumentosAT(sender, UnsentDocs(december), december.from, [](int, int) { return true; });
    EXPECT_EQ(States(docs), "-4 -3 -2");
    EXPECT_TRUE(UnsentDocs(december).empty());
    EXPECT_EQ(DocsForThePortal(december).size(), 3);

    // The one of then used -3 for the same values, and -2 for a date that it did not take.
    ExecSQL("UPDATE LOG_ENV SET LEV_DT_INI = '2022-12-30'");
    // Only the start of the run was moved, and the same states now read differently: -4 is sent
    // again, -3 counts as registered and -2 alone is left for the portal.
    EXPECT_EQ(UnsentDocs(december), std::vector{docs[0]});
    EXPECT_EQ(DocsForThePortal(december).keys(), QList{docs[2]});
    EXPECT_THAT(Outcome(PostCancellation(docs[1], TSentTransports::Cancelled, "Engano")), HasSubstr("enviado à AT"));
}

TEST_F(ATSendingTest, ARefusedGuideIsSentAgainUnlessThatIsInVain)
{
    // For each code, whether the guide stays in the list of unsent ones, and a piece of the advice
    // in the log.
    const struct
    {
        const char *manner;
        bool again;
        const char *advice;
    } cases[] = {
        {"refuse -10", true, "depois de corrigida a causa"},
        {"refuse -12", true, "próximo envio"},
        {"refuse -21", true, "próximo envio"},
        {"refuse -25", true, "próximo envio"},
        {"refuse -20000", true, ""},
        {"refuse -99", true, ""},
        {"refuse -6", false, "emitir outro"},
        {"refuse -24", false, "consultar o código no portal"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.manner);
        const int guide = Guide();
        at.Set("next", {c.manner});
        Send(TSendLog::Transports);
        EXPECT_THAT(Errors(), HasSubstr(c.advice));
        EXPECT_EQ(UnsentGuides(), c.again ? std::vector{guide} : std::vector<int>());
        // The single line of "next" is used up, so this call is accepted if it is made at all. A
        // guide has a code afterwards exactly when it was sent again, and none is left over for
        // the next case.
        Send(TSendLog::Transports);
        EXPECT_EQ(Stored(guide).transportCode.isEmpty(), !c.again);
    }
}

TEST_F(ATSendingTest, ACancellationThatItKnowsIsDone)
{
    const int guide = Guide();
    Send(TSendLog::Transports);
    CancelDoc(guide);
    // The cancellation arrives but its answer is lost; repeated, it is answered with -4, which
    // here means that it was already known and so is done.
    at.Set("next", {"cut"});
    Send(TSendLog::Transports);
    const TSendingOutcome outcome = Send(TSendLog::Transports);
    EXPECT_EQ(States({guide}), "-4");
    EXPECT_FALSE(outcome.needsAttention) << Errors();
    EXPECT_TRUE(UnsentGuides().empty());
}

TEST_F(ATSendingTest, WrongValuesOfAnIssuedDocumentAreSentOnceAndLeadToThePortal)
{
    Invoices(1);
    Issue(ClientType::Order, garage, {{hammer, 1}});
    // The first is for the invoice, the second for the order. Both codes are final: nothing is
    // repeated and both documents end up with those for the portal.
    at.Set("next", {"refuse -7", "refuse -20"});
    EXPECT_TRUE(Send(TSendLog::Documents).needsAttention);
    EXPECT_THAT(Errors(), HasSubstr("[-7] Parâmetro de entrada inválido. Não volta a ser enviado"));
    EXPECT_TRUE(UnsentDocs(March).empty());
    EXPECT_EQ(DocsForThePortal(March).size(), 2);
}

TEST_F(ATSendingTest, ARegisteredGuideTellsOfItsWarningAndAMereNoticeIsNoError)
{
    const int guide = Guide();
    // The guide is registered and gets its code, but the warning still has to reach somebody.
    at.Set("next", {"warn O documento não apresenta um ATCUD válido"});
    const TSendingOutcome warned = Send(TSendLog::Transports);
    EXPECT_EQ(Stored(guide).transportCode, "1000000001");
    EXPECT_EQ(std::pair(warned.registered, warned.needsAttention), std::pair(1, true));
    EXPECT_THAT(Errors(), HasSubstr("não apresenta um ATCUD válido. O documento ficou registado, mas"));

    Guide();
    // Although given as a refusal, this code with this text is a mere notice, so the guide counts
    // as registered.
    at.Set("next", {"refuse -100 A data início de transporte é inferior à data atual"});
    const TSendingOutcome noted = Send(TSendLog::Transports);
    EXPECT_EQ(std::pair(noted.registered, noted.needsAttention), std::pair(1, false));
    EXPECT_THAT(Errors(), HasSubstr("inferior à data atual"));
}

TEST_F(ATSendingTest, ManyRefusalsAllReachTheLog)
{
    const int invoice = Invoices(1)[0];
    at.Set("always", {"refuse"});
    TATSender sender(TSendLog::Documents, ObterCredenciaisAT());
    // The parentheses matter: they make 110 copies of one invoice, where braces would make a list
    // of two numbers. The list is sent as given, and each refusal has to be found in the log text.
    EnviarDocumentosAT(sender, std::vector(110, invoice), March.from, [](int, int) { return true; });
    EXPECT_EQ(LastLog().Text("LEV_LOG_ERR").count("[-1]"), 110);
}

TEST(ATSendingWorkstation, DISABLED_SendsMarch)
{
    TDatabase::Main().Connect({.database = qEnvironmentVariable("SENDING_DATABASE")});
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    ASSERT_EQ(EnsureInstallationKeys(), "");
    // Held until the process ends, so that the other test can see whether a killed run leaves the
    // lock behind.
    const auto lock = BloquearComunicacao(DocumentSendingLock);
    const TPeriod march = MonthPeriod(2026, 3);
    TATSender sender(TSendLog::Documents, ObterCredenciaisAT());
    EnviarDocumentosAT(sender, UnsentDocs(march), march.from, [](int, int) { return true; });
}

TEST_F(ATSendingTest, AKilledRunKeepsEveryAnswerThatCame)
{
    const std::vector<int> docs = Invoices(4);
    // The third request gets no answer, and the long wait set below keeps the other process in
    // that call until it is killed.
    at.Set("next", {"ok", "refuse", "silence"});
    ASSERT_TRUE(SetWorkstationSetting("AT/Espera", "600"));
    TDatabase::Main().Disconnect();
    // The engine of this process may still hold the file itself.
    const QString copy = dataFolder.filePath("copy.fdb");
    ASSERT_TRUE(QFile::copy(database.Path(), copy));
    qputenv("SENDING_DATABASE", QFile::encodeName(copy));
    QProcess workstation;
    workstation.start(QCoreApplication::applicationFilePath(),
                      {"--gtest_also_run_disabled_tests", "--gtest_filter=*DISABLED_SendsMarch"});
    // The third request is in the journal, so the first two answers have been dealt with.
    ASSERT_EVENTUALLY(at.Journal(TATStandIn::Number).size() == 3);
    workstation.kill();
    workstation.waitForFinished();
    TDatabase::Main().Connect({.database = copy});

    // The third invoice was marked 1007 before its call and not after it; otherwise a killed run
    // would leave no trace of a request that may have been registered.
    EXPECT_EQ(States(docs), "0 -1 1007 -");
    // The log row grows with each answer: two had come, one of them a registration.
    EXPECT_EQ(std::pair(LastLog().Int("LEV_DOCS_PROC"), LastLog().Int("LEV_DOCS_REGIST")), std::pair(2, 1));
    EXPECT_THAT(Errors(), HasSubstr("000002 [-1]"));
    EXPECT_TRUE(BloquearComunicacao(DocumentSendingLock));
    Send(TSendLog::Documents);
    // The third invoice had reached the authority in spite of the silence, hence the duplicate.
    EXPECT_EQ(States(docs), "0 0 -10 0");
}

TEST_F(ATSendingTest, AGuideKeepsItsCodeUntilItsCancellationIsKnown)
{
    const int guide = Guide();
    const int neverSent = Guide();
    // Cancelled before its first call, this guide has nothing to communicate; the journal below
    // shows five requests, all for the other one.
    CancelDoc(neverSent);
    // The first three answer the registration, one for each run, and the last spoils the first
    // attempt at the cancellation.
    at.Set("next", {"refuse 50", "hollow", "ok", "rubbish"});
    for (const char *state : {"50", "1007", "0"}) {
        Send(TSendLog::Transports);
        EXPECT_EQ(States({guide}), state);
        EXPECT_EQ(Stored(guide).state, DocState::Closed);
    }
    EXPECT_EQ(LastLog().Int("LEV_TYPE_ID"), int(TSendLog::Transports));

    CancelDoc(guide);
    for (const char *state : {"1007", "0"}) {
        Send(TSendLog::Transports);
        EXPECT_EQ(States({guide}), state);
        // The code stays through the failed attempt and the successful one.
        EXPECT_EQ(Stored(guide).transportCode, "1000000001");
    }
    EXPECT_EQ(Journal(TATStandIn::Status), "N|N|N|A|A");
    EXPECT_EQ(Stored(guide).state, DocState::Cancelled);
    // States, code and cancellation were all written after the issue, and the seal still has to
    // match.
    EXPECT_EQ(CheckDocSeal(guide), SealState::Intact);
    EXPECT_TRUE(UnsentGuides().empty());
}

TEST_F(ATSendingTest, AConsignmentStaysOpen)
{
    const int consignment = Issue(DraftGuide(ClientType::ConsignmentGuide));
    Send(TSendLog::Transports);
    EXPECT_EQ(States({consignment}), "0");
    // Other guides are closed once registered; this type has to stay open.
    EXPECT_EQ(Stored(consignment).state, DocState::Open);
}

TEST_F(ATSendingTest, TheLastWordOnAGuideSaysWhatToDo)
{
    const std::vector<int> guides{Guide(), Guide(), Guide(), Guide()};
    // Written straight to the row, this changes what the seal covers.
    Change(guides[3], {{"CLIENTE_NOME", "Outro"}});
    at.Set("next", {"refuse -6", "duplicate", "cut"});
    EXPECT_NE(Send(TSendLog::Transports).errors, "");
    EXPECT_EQ(States(guides), "-6 -3 1007 0");
    EXPECT_THAT(Errors(),
                HasSubstr("GT 2601/000001 [-6] Parâmetro de entrada inválido. Não volta a ser enviado: anular"));
    EXPECT_THAT(Errors(), HasSubstr("consultar o código"));
    // The code is kept, since the authority has given it, but the guide is not sealed anew: that
    // would hide the change.
    EXPECT_THAT(Errors(), HasSubstr("000004 [0] O código ficou guardado, mas o conteúdo do documento está diferente"));
    EXPECT_EQ(CheckDocSeal(guides[3]), SealState::Broken);

    // -6 and -3 are final and the fourth is done; only the lost answer is worth another call.
    EXPECT_EQ(UnsentGuides(), std::vector{guides[2]});
    Send(TSendLog::Transports);
    EXPECT_EQ(Stored(guides[2]).transportCode, "1000000001");
}

TEST_F(ATSendingTest, ARefusalAfterALostAnswerSendsToThePortalFirst)
{
    const int guide = Guide();
    // After the cut the authority may already hold the guide. Refusals that allow another attempt
    // therefore do not replace 1007, and only the final -6 does. Its advice differs from that for
    // a plain -6, which is to cancel the guide at once.
    at.Set("next", {"cut", "refuse 50", "refuse -1", "refuse -6"});
    for (const char *state : {"1007", "1007", "1007", "-6"}) {
        Send(TSendLog::Transports);
        EXPECT_EQ(States({guide}), state);
    }
    EXPECT_THAT(Errors(), HasSubstr("ver primeiro no portal da AT"));
}

TEST_F(ATSendingTest, AGuideWhoseAnswerWasLostTakesItsCodeByHand)
{
    const std::vector<int> guides{Guide(), Guide()};
    // One answer is lost and one says that the guide is already known; in both cases the code
    // exists but is not here.
    at.Set("next", {"cut", "refuse -3"});
    Send(TSendLog::Transports);
    EXPECT_EQ(States(guides), "1007 -3");
    for (const int guide : guides) {
        TSale sale = OpenSale(guide, TSaleMode::Edit, ask).value();
        sale.doc.transportCode = "10000 00001";
        EXPECT_THAT(Outcome(IssueSale(sale, ask)), HasSubstr("não tem espaços"));
        sale.doc.transportCode = "100000000o";
        // The letter is shown in capitals with a warning, and after the answer No nothing is
        // stored.
        ask.Expect("100000000O\r(Atenção: não tem só algarismos.)", TScriptedAsk::No);
        EXPECT_EQ(Outcome(IssueSale(sale, ask)), "");
        EXPECT_EQ(Stored(guide).transportCode, "");
        sale.doc.transportCode = "1000000001";
        // A plausible code still has to be confirmed. Saving it sets the state to 0 and seals the
        // guide again.
        ask.Expect("1000000001\r\rDepois de guardado");
        Issue(sale);
        EXPECT_EQ(CheckDocSeal(guide), SealState::Intact);
    }
    EXPECT_EQ(States(guides), "0 0");
    EXPECT_TRUE(UnsentGuides().empty());
    CancelDoc(guides[0]);
    // With its code known, a cancelled guide has something to communicate and returns to the
    // unsent ones.
    EXPECT_EQ(UnsentGuides(), std::vector{guides[0]});
}

TEST_F(ATSendingTest, WhoCancelsAGuideWhoseAnswerWasLostIsSentToThePortal)
{
    const std::vector<int> guides{Guide(), Guide()};
    // The first run takes two lines, the second sends just the guide at 1007 and is refused its
    // login, which must not wipe out the lost answer.
    at.Set("next", {"refuse -6", "cut", "login"});
    Send(TSendLog::Transports);
    Send(TSendLog::Transports);
    EXPECT_EQ(States(guides), "-6 1007");
    for (const int guide : guides) {
        ask.Expect("Indique o motivo", "Engano");
        EXPECT_EQ(Outcome(CancelClientDoc(guide, TSentTransports::Cancelled, ask)), "ok");
        // Only the guide whose answer was lost may exist at the authority; for the one refused
        // with -6 the question does not mention the portal.
        EXPECT_EQ(ask.heard.last().contains("portal da AT"), guide == guides[1]);
    }
}

TEST_F(ATSendingTest, WhoGivesUpWaitingForAGuideFindsItsCodeInTheLog)
{
    const std::vector<int> guides{Guide(), Guide()};
    TRowLock theirs;
    // Takes the row of the first guide from a second transaction during its call, so the answer
    // arrives but cannot be stored.
    const auto lock = [&] {
        theirs.Lock("SELECT 1 FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC WITH LOCK", {{"DOC", guides[0]}});
    };
    // The wait for the row shows a modal dialog that holds up the test, so a timer looks for it
    // and presses cancel.
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [] {
        if (auto *wait = qobject_cast<QProgressDialog *>(QApplication::activeModalWidget()))
            wait->cancel();
    });
    watch.start(20);
    const TSendingOutcome outcome = Send(TSendLog::Transports, Meanwhile(lock));
    EXPECT_EQ(Counts(outcome), (std::array{1, 0, 1}));
    EXPECT_THAT(outcome.interruption.toStdString(), HasSubstr("noutro posto"));
    // The row could not take the code, so the log is the one place that keeps it.
    EXPECT_THAT(Errors(), HasSubstr("000001 [0] 1000000001"));
    // 1007 was written before the call, ahead of the lock.
    EXPECT_EQ(States(guides), "1007 -");
    EXPECT_EQ(Stored(guides[0]).state, DocState::Closed);

    // What cannot be noted does not leave.
    EXPECT_EQ(Counts(Send(TSendLog::Transports)), (std::array{0, 0, 2}));
    // The row is still locked, so the second run could not mark the guide beforehand and made no
    // request.
    EXPECT_EQ(Journal(TATStandIn::Status), "N");
}

TEST_F(ATSendingTest, ACancellationDuringTheCallIsNotLost)
{
    const std::vector<int> guides{Guide(), Guide()};
    // Both are cancelled during the call for the first. That one gets its code and must report the
    // cancellation in the next run; the second is cancelled before its turn and is never sent.
    Send(TSendLog::Transports, Meanwhile([&] { std::ranges::for_each(guides, CancelDoc); }));
    EXPECT_THAT(Errors(), HasSubstr("Falta comunicar a anulação"));
    EXPECT_EQ(Counts(Send(TSendLog::Transports)), (std::array{1, 1, 0}));
    EXPECT_EQ(Journal(TATStandIn::Status), "N|A");

    const int invoice = Invoices(1)[0];
    EXPECT_NE(Send(TSendLog::Documents, Meanwhile([=] { CancelDoc(invoice); })).errors, "");
    // An invoice has no such second call here, so the log has to tell of the cancellation.
    EXPECT_THAT(Errors(), HasSubstr("anulado depois de enviado"));
}

TEST_F(ATSendingTest, OldGuidesAndThoseInAFileAreNotSent)
{
    const std::vector<int> guides{Guide(), Guide(), Guide()};
    // A guide that belongs to a log row without having a state counts as sent by file: it keeps
    // its empty state and is not listed.
    Change(guides[1], {{"LOG_ENV_DIR", InsertRow("LOG_ENV", {{"ID_EMPRESA", 1}}, "LEV_ID")}});
    Change(guides[2], {{"DATAHORA", QDateTime({2026, 3, 2}, {11, 0, 1})}});
    // Three months to the second after 11:00:00 on 2 March. The first guide lies exactly on the
    // limit and is closed, the third starts one second later and stays.
    EncerrarTransportesAntigos(TGuideRoute::Direct, QDateTime({2026, 6, 2}, {11, 0}));
    EXPECT_EQ(States(guides), "0 - -");
    EXPECT_EQ(UnsentGuides(), std::vector{guides[2]});
}

TEST_F(ATSendingTest, TheFilesForSupportHoldNoLogin)
{
    const std::vector<int> docs = Invoices(3);
    const QDir logs(DataFolder() + "/Logs");
    MakeCallLogFolder();
    // Stops after the first invoice, with the recording still switched off, so the folder stays
    // empty.
    Send(TSendLog::Documents, [](int done, int) { return done == 0; });
    EXPECT_TRUE(logs.isEmpty());

    ASSERT_TRUE(SetAppProp("LogComunicacoesAT_1", {.prop1 = "1"}, AppPropOwner::Everybody));
    at.Set("next", {"ok", "login"});
    Send(TSendLog::Documents);
    // Two files for each call, the request and its answer. The other two belong to the third
    // invoice, whose login is refused.
    EXPECT_EQ(logs.entryList({"invoice_" + QString::number(docs[1]) + "_????????_????_*.xml"}).size(), 2);
    EXPECT_EQ(logs.entryList(QDir::Files).size(), 4);
    std::string written = Errors();
    for (const QFileInfo &info : logs.entryInfoList(QDir::Files)) {
        QFile file(info.filePath());
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        written += file.readAll().toStdString();
    }
    // The password, the names of the login's elements and the end of the user name may appear
    // neither in the files nor in the log.
    for (const char *secret : {"sesamo123", "Password", "Nonce", "/0007"})
        EXPECT_THAT(written, Not(HasSubstr(secret)));
}

#include "frame/data/appprops.h"
#include "platform/files/archive.h"
#include "platform/system/settings.h"
#include "printing/render/templatechoicedlg.h"
#include "printing/template/templatestore.h"
#include "sales/print/saleprint.h"
#include "support/directsupport.h"
#include "support/protocol/zorcomaux.h"
#include "support/requests/lastcheck.h"
#include "support/requests/replyfolders.h"
#include "support/window/grlsupdirwdlg.h"
#include "support/window/grlsupdirwvmoddlg.h"
#include "tests/printing/printed.h"
#include "tests/sales/business.h"
#include "tests/support/picture.h"
#include "tests/support/workstations.h"
#include "tests/support_channel/standin.h"

#include <gmock/gmock.h>

#include <QTest>

using testing::HasSubstr;

// Members are built in the order they are declared and destroyed in reverse, so the window goes
// first, then the server, then the home folder. The constructor body runs after all of them, which
// means that the window is built under the real HOME and shown under the temporary one.
class SupportTest : public BusinessTest
{
protected:
    SupportTest()
    {
        qputenv("HOME", home.path().toUtf8());
        qputenv("XDG_CONFIG_HOME", home.path().toUtf8());
        window.show();
    }
    // HOME gets back the value it had before the test, because later tests run in the same
    // process. XDG_CONFIG_HOME is removed, not put back.
    ~SupportTest() override
    {
        qputenv("HOME", m_realHome);
        qunsetenv("XDG_CONFIG_HOME");
    }

    // From wherever the window stands. Answers the lines of the check.
    std::string Synchronise(const QString &said = "Sincronização concluída")
    {
        // Two steps back cover the farthest page, so btSeg below starts the check from the first
        // page, whether the test had left the window on a new request or on the list.
        window.btAnt->click();
        window.btAnt->click();
        // The message appears while the click on btSeg is still running, so it has to be announced
        // first.
        answers.Expect(said);
        window.btSeg->click();
        QStringList lines;
        for (int row = 0; row < list.lstUpds->count(); ++row)
            lines << list.lstUpds->item(row)->text().trimmed();
        // Joined into one string, so that a test compares the number, order and wording of the
        // lines at once: two requests give something like "1001 » Respondido (com anexos)|../../x
        // - Erro ao sincronizar".
        return lines.join('|').toStdString();
    }
    // Can be called from the list or from the new request page itself: btSeg is clicked only if
    // that page is not showing yet. The text is inserted at the cursor and what was there stays,
    // so an empty text just chooses the operation.
    void Write(int operation, const QString &text)
    {
        if (!page.pPedidNovo->isVisible())
            window.btSeg->click();
        // A failed ASSERT leaves this helper alone. The test that called it runs on with the wrong
        // page showing.
        ASSERT_TRUE(page.pPedidNovo->isVisible());
        page.ChooseOperation(operation);
        page.pPN_Descr->RichEdit1->insertPlainText(text);
    }
    // The exchange with the server is over when this returns, and tests ask for the server's calls
    // and requests straight afterwards.
    void Send(const QString &said = "Pedido enviado")
    {
        answers.Expect(said);
        window.btSeg->click();
    }

    const QTemporaryDir home;
    // Declared before the window, because its constructor waits for the server's first line: the
    // server is up when the window is built and outlives it.
    TStandIn server{dataFolder.path()};
    TGrlSupDirWDlg window{true, nullptr};
    TRequestsPage &list = window.requests;
    TNewRequestPage &page = window.newRequest;

private:
    // Initialised before the constructor body runs, so this still reads HOME as it was before
    // qputenv replaced it.
    const QByteArray m_realHome = qgetenv("HOME");
};

// Follows one request through its states: sent, pending, being worked on, answered and read. A
// second one, which the server then forgets, shows how a lost number ends.
TEST_F(SupportTest, ARequestGoesOutIsAnsweredAndClosed)
{
    SavePicture(&window, "support-start");
    Write(1, "A impressão sai assim: ");
    QImage picture(120, 60, QImage::Format_RGB32);
    picture.fill(Qt::darkCyan);
    page.pPN_Descr->RichEdit1->AddPicture(picture);
    // Two different files share the name nota.txt, and the third entry repeats the first path.
    // Each file holds its own relative name as content, which tells them apart further down.
    for (const char *name : {"a/nota.txt", "b/nota.txt", "a/nota.txt"})
        page.AddAttachment(WriteFile(home.filePath(name), name));
    SavePicture(&window, "support-new");
    Send();
    SavePicture(&window, "support-request");

    // The whole conversation in order. The text goes with PEDIDO and the attachments follow in
    // SNDPEDANX, which is why a failure between the two needs its own message.
    EXPECT_EQ(server.Calls(), "GENKEYS GETLSTPEDIDOS PREPEDIDO PEDIDO SNDPEDANX");
    const QJsonValue received = server.Requests()[0];
    EXPECT_EQ(received["SUP_SUBJECT"], "Assistência");
    EXPECT_EQ(received["SUP_COD_CLIENTE"], "C0042");
    EXPECT_THAT(received["SUP_OS_INFO"].toString().toStdString(), HasSubstr(" : FB:"));
    server.Do({"save", "1001", home.filePath("got")});
    // The second file of the same name arrives as "(2) nota.txt". Joining both contents shows that
    // neither replaced the other.
    EXPECT_EQ(ContentOf(home.filePath("got/nota.txt")) + ContentOf(home.filePath("got/(2) nota.txt")),
              "a/nota.txtb/nota.txt");
    EXPECT_TRUE(ContentOf(home.filePath("got/texto.rtf")).contains("\\dibitmap"));
    EXPECT_EQ(list.lbPedidOper->text(), "1001 | Assistência");
    EXPECT_EQ(list.mmPedidAnex->blockCount(), 3);
    // Qt's plain text holds the object replacement character U+FFFC where a picture stands.
    EXPECT_EQ(list.pPedidDescr->RichEdit1->toPlainText(), "A impressão sai assim: \ufffc");

    answers.Expect("Já existe um pedido pendente deste tipo");
    // Operation 1 already has request 1001 pending, so choosing it raises the message and leaves
    // btSeg disabled. The key press then has to pass over it.
    Write(1, "");
    EXPECT_FALSE(window.btSeg->isEnabled());
    QTest::keyClick(page.cbPN_Oper, Qt::Key_Down);
    EXPECT_EQ(page.cbPN_Oper->currentData(), SupportOperation::PaymentProof) << "past the pending one";
    EXPECT_EQ(Synchronise(), "1001 - Pendente");
    server.Do({"working", "1001"});
    EXPECT_EQ(Synchronise(), "1001 - Em resolução");
    server.Do({"answer", "1001", "Está resolvido.", WriteFile(home.filePath("guia.txt"), "passos")});
    EXPECT_EQ(Synchronise(), "1001 » Respondido (com anexos)");
    SavePicture(&window, "support-check");
    list.btResp->click();
    SavePicture(&window, "support-reply");
    EXPECT_TRUE(list.pRespMens->isVisible() && list.btRespAnx->isEnabled());
    EXPECT_EQ(list.lbRespEst->text(), "Respondido");
    EXPECT_EQ(list.pRespMens->RichEdit1->toPlainText(), "Está resolvido.");
    EXPECT_EQ(ContentOf(ReplyFolder(1001) + "/guia.txt"), "passos");
    // Hidden entries count too, so no archive or temporary file may be left beside guia.txt.
    EXPECT_EQ(QDir(ReplyFolder(1001)).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot).size(), 1);
    EXPECT_EQ(Synchronise(), "Nenhum pedido respondido ou sincronizado.");

    Write(1, "Outra vez.");
    Send();
    // The server no longer knows 1002. The check turns that into an answer telling the user to
    // send a new request, so that the request does not stay pending for good.
    server.Do({"forget", "1002"});
    EXPECT_EQ(Synchronise(), "1002 » Respondido");
    list.btResp->click();
    EXPECT_EQ(list.pRespMens->RichEdit1->toPlainText(), "Nº de pedido inválido. Enviar novo pedido.");
}

// Whatever goes wrong on the way, nothing is stored as sent, and the text, the attachment and the
// focus stay for another try.
TEST_F(SupportTest, ARequestThatDidNotGoKeepsEverything)
{
    Write(4, "Não me perca.");
    page.AddAttachment(WriteFile(home.filePath("nota.txt"), "nota"));
    // A fault is spent on the call it hits, while a value given with "set" stays. Where SNDPEDANX
    // fails, the server already has the text under 1001, so the message names that number; later
    // tries keep it instead of making a new request.
    const std::pair<QStringList, const char *> failures[] = {
        {{"fault", "PREPEDIDO", "error"}, "Erro ao enviar o pedido."},
        {{"fault", "PEDIDO", "hangup"}, "O texto e os anexos mantêm-se"},
        {{"fault", "PEDIDO", "odd"}, "Erro de comunicação. Tentar novamente."},
        {{"fault", "SNDPEDANX", "error"}, "Erro ao enviar o pedido."},
        {{"fault", "SNDPEDANX", "error"}, "como pedido 1001, mas os anexos não"},
        {{"fault", "SNDPEDANX", "rubbish"}, "como pedido 1001, mas os anexos não"},
        {{"set", "probe", "FECHADO"}, "em manutenção"}};
    for (const auto &[command, said] : failures) {
        server.Do(command);
        Send(said);
        EXPECT_TRUE(SupportRequestStates().isEmpty());
        EXPECT_EQ(page.pPN_Descr->RichEdit1->toPlainText(), "Não me perca.");
        EXPECT_EQ(page.lstPN_Anexos->count(), 1);
        EXPECT_EQ(window.focusWidget(), page.lstPN_Anexos);
    }
    // The probe value would go on reporting maintenance, so it is put back before the next try.
    server.Do({"set", "probe", "ONLINE"});
    server.Do({"fault", "SNDPEDANX", "odd"});
    // One click raises two messages here: the communication error first, then the one that Send
    // announces.
    answers.Expect("Erro de comunicação. Tentar novamente.");
    Send("mas os anexos não");
    // Answering "Não" keeps the window open with everything in it.
    answers.Expect("Sair sem enviar", "Não");
    QTest::keyClick(&window, Qt::Key_Escape);
    page.ChooseOperation(5);
    answers.Expect("já estão validados");
    // This operation shows no attachments, but the file is kept: back at operation 4, nota.txt is
    // sent after all.
    page.ChooseOperation(SupportOperation::ValidateTemplates);
    EXPECT_EQ(page.lstPN_Anexos->count(), 0);
    page.ChooseOperation(4);

    Send();
    // One request on the server, although several tries had got as far as registering it.
    ASSERT_EQ(server.Requests().size(), 1);
    EXPECT_TRUE(LoadSupportRequest(1001).value().annexes.endsWith("nota.txt\r\n"));
}

// Three templates are sent for validation, and two of them change before the answer comes. The
// validation may reach only the one that is still as it was sent.
TEST_F(SupportTest, AChangedTemplatePrintsOnceItComesBackValidated)
{
    const int invoice = Issue(ClientType::Invoice, bakery, {{hammer}});
    TTemplate changed = SalesTemplateOf(ClientType::Invoice);
    changed.margins.setTop(11.5);
    StoreTemplate(changed);
    // Beside the program's own.
    answers.Expect("Modelo de impressão", [](QWidget *shown) {
        // The cast is unchecked, so the expected text must belong to this dialog and no other.
        auto *choice = static_cast<TTemplateChoiceDlg *>(shown);
        EXPECT_EQ(choice->lstModelos->count(), 2);
        choice->lstModelos->setCurrentRow(1);
        choice->btOk->click();
    });
    ask.Expect("não está validado");
    // An empty file name means that no PDF was made.
    EXPECT_EQ(ExportDocPDF(invoice, ask).fileName, "");
    TTemplate changedAgain = changed;
    // A zero id makes StoreTemplate add a new template. The id that it gets is used further down
    // to load and delete it.
    changedAgain.id = 0;
    changedAgain.subType += 1000;
    changedAgain.margins.setTop(12);
    StoreTemplate(changedAgain);
    TTemplate twin = changed;
    twin.id = 0;
    twin.description = "Gémeo";
    StoreTemplate(twin);

    answers.Expect("Validar modelos", [&](QWidget *shown) {
        auto *chooser = static_cast<TGrlSupDirWvmodDlg *>(shown);
        SavePicture(chooser, "support-templates");
        // Announced inside the handler because it appears on top of the chooser, which stays open
        // after btOk is clicked with nothing checked.
        answers.Expect("Escolha pelo menos um modelo.");
        chooser->btOk->click();
        EXPECT_EQ(chooser->chlSelMod->count(), 3);
        for (int row = 0; row < chooser->chlSelMod->count(); ++row)
            chooser->chlSelMod->item(row)->setCheckState(Qt::Checked);
        chooser->btOk->click();
    });
    window.LeadTo(SupportOperation::ValidateTemplates);
    EXPECT_FALSE(page.TakesFiles());
    Send();
    // The server validates the copies it was sent, with top margins of 12 and 11.5. The stored
    // ones now have 13 and 12.5, so the codes that come back no longer fit them.
    changedAgain.margins.setTop(13);
    StoreTemplate(changedAgain);
    twin.margins.setTop(12.5);
    StoreTemplate(twin);

    server.Do({"validate", "1001"});
    ASSERT_TRUE(SetWorkstationSetting("Produtor/ChaveModelos", server.Do({"key"}).trimmed()));
    EXPECT_THAT(
        Synchronise("» validado."),
        testing::AllOf(HasSubstr("Vendas - Fatura - Folha A4» validado."), HasSubstr("A4» não validado: foi alterado"),
                       HasSubstr("Gémeo» não validado"), testing::Not(HasSubstr("Gémeo» validado")),
                       HasSubstr("1001 » Respondido (com anexos)")));
    DeleteTemplate(twin.id);
    EXPECT_NE(ExportDocPDF(invoice, ask).fileName, "");
    // The template changed in the meantime keeps its own code; the one from the answer is not
    // written over it.
    EXPECT_EQ(LoadTemplate(changedAgain.id)->validationCode, changedAgain.validationCode);
}

TEST_F(SupportTest, HostileAnswersWriteNothingOutsideTheirFolder)
{
    server.Do({"add", "<b>De outro posto</b>"});
    EXPECT_EQ(Synchronise(), "1001 - Sincronizado");
    // Thousands of groups that are never closed: the text cannot be shown, but the check still
    // goes through and the page says so.
    server.Do({"answer", "1001", WriteFile(home.filePath("fundo.rtf"), "{\\rtf1" + QByteArray(9999, '{'))});
    // One harmless entry and one that climbs two folders up. The archive is refused as a whole, so
    // not even bom.txt may be left behind.
    CreateArchive(home.filePath("fora.zip"), {{{}, "bom.txt", "x"}, {{}, "../../fora.txt", "x"}});
    for (const QString &archive : {home.filePath("fora.zip"), WriteFile(home.filePath("lixo.zip"), "PK lixo")}) {
        server.Do({"archive", "1001", archive});
        EXPECT_EQ(Synchronise("foram recusados"),
                  "(Erro ao descompactar os anexos para a pasta \"Pedido Nº 1001\")|1001 - Pendente");
        // The text of the answer is stored although its attachments were refused, and the request
        // stays pending.
        EXPECT_FALSE(LoadSupportRequest(1001)->reply.message.isEmpty());
        EXPECT_FALSE(
            QDirIterator(home.filePath("Desktop"), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories).hasNext());
    }

    // The folder inside the archive is dropped: pasta/bom.txt is unpacked as bom.txt in the reply
    // folder itself.
    CreateArchive(home.filePath("pastas.zip"), {{{}, "pasta/bom.txt", "x"}});
    server.Do({"archive", "1001", home.filePath("pastas.zip")});
    // The list of requests is Base64 text with a number on each line. The entry that is no number
    // gets its own error line and does not keep 1001, which follows it, from being read.
    server.Do({"set", "SUP_LSTPEDIDOS", QByteArray("../../x\r\n1001\r\n").toBase64()});
    EXPECT_EQ(Synchronise(), "1001 » Respondido (com anexos)|../../x - Erro ao sincronizar");
    EXPECT_EQ(ContentOf(ReplyFolder(1001) + "/bom.txt"), "x");
    EXPECT_THAT(list.pRespMens->RichEdit1->toPlainText().toStdString(), HasSubstr("Não foi possível mostrar"));
}

TEST_F(SupportTest, WithoutTheServerStoredRequestsCanBeRead)
{
    server.Do({"add", "Antigo"});
    server.Do({"answer", "1001", "Feito.", WriteFile(home.filePath("guia.txt"), "passos")});
    EXPECT_EQ(Synchronise(), "1001 » Sincronizado (com anexos)");
    server.Stop();
    window.btAnt->click();
    Send("Não foi possível efetuar uma ligação à internet");
    EXPECT_EQ(list.lbPedidOper->text(), "1001 | Informação");
    EXPECT_FALSE(window.btSeg->isEnabled());

    // The field names the workstation that unpacked the attachments and then the folder. With
    // another workstation's name, the button tells which one it is, as the path means nothing
    // here.
    ExecSQL("UPDATE APP_SUPPORT SET SUP_REPLY_ANNEXES = :LUGAR", {{"LUGAR", "Computador: OUTRO\r\n/tmp"}});
    list.Reload();
    answers.Expect("OUTRO");
    list.btRespAnx->click();

    QFile::remove(dataFolder.filePath("Contact.inf"));
    // A new window is needed, because the one of the fixture was built while Contact.inf still
    // existed.
    const TGrlSupDirWDlg unset(false, nullptr);
    EXPECT_TRUE(unset.lbAviso->text().contains("Contact.inf"));
    EXPECT_FALSE(unset.btSeg->isEnabled());
}

TEST_F(SupportTest, TheStartTellsOfNewsOnceInItsInterval)
{
    QAction logOff, withheld;
    withheld.setEnabled(false);
    const auto start = [&] { CheckDirectSupport(&window, {&logOff, &withheld}); };
    server.Do({"add", "Novidade"});
    answers.Expect("Existem mensagens novas", "Não");
    start();
    // The actions come back as they were: the enabled one enabled, the one withheld beforehand
    // still disabled.
    EXPECT_TRUE(logOff.isEnabled() && !withheld.isEnabled());
    EXPECT_EQ(GetAppProp("GrlSupDirWeb", AppPropOwner::WorkstationJobs), (TAppProps{"3", "20260302", "", "20260302"}));
    SetDay({2026, 3, 4});
    // After the check on 2 March the next is due on the 5th, so this start on the 4th adds no
    // calls to those of the first.
    start();
    EXPECT_EQ(server.Calls(), "GENKEYS GETLSTPEDSTATUS DELKEYS");

    SetDay({2026, 3, 5});
    server.Do({"fault", "GETLSTPEDSTATUS", "rubbish"});
    start();
    // A check that failed does not count as done and stays due.
    EXPECT_TRUE(logOff.isEnabled() && IsSupportCheckDue(true));
    Synchronise();
    server.Do({"working", "1001"});
    SetDay({2026, 3, 9});
    answers.Expect("Existem mensagens novas", "Não");
    start();
    Synchronise();
    EXPECT_EQ(list.lbRespEst->text(), "Em resolução");
    SetDay({2026, 3, 12});
    // No message is announced for this start: the window has already taken in the last change, so
    // there is no news, and the check counts as done.
    start();
    EXPECT_FALSE(IsSupportCheckDue(true));
}

TEST_F(SupportTest, NewsLeadStraightToTheAnswer)
{
    server.Do({"add", "Primeiro"});
    server.Do({"add", "Segundo"});
    Synchronise();
    window.btAnt->click();
    server.Do({"answer", "1002", "Feito."});
    // Request 1001 has no answer, so the way has to lead past it to 1002.
    window.LeadToNews();
    EXPECT_TRUE(list.pRespMens->isVisible());
    EXPECT_EQ(list.pRespMens->RichEdit1->toPlainText(), "Feito.");
}

TEST_F(SupportTest, NothingCrossesTheNetworkInTheOpenUnlessTheSettingsSaySo)
{
    // Plain http needs the line SemTLS=1 beside it, which the third case brings in after a line
    // break. An empty advice marks an address that is accepted, and as a substring it matches
    // whatever the message says.
    const std::pair<QByteArray, const char *> cases[] = {{"https://apoio.example", ""},
                                                         {"http://apoio.example", "SemTLS=1"},
                                                         {"http://apoio.example\nSemTLS=1", ""},
                                                         {"ftp://apoio.example", "Falta o endereço"}};
    for (const auto &[setting, advice] : cases) {
        SCOPED_TRACE(setting.toStdString());
        WriteFile(dataFolder.filePath("Contact.inf"), "[Contact]\nZorComServer=" + setting);
        const TSupportIdentity identity = ReadSupportIdentity();
        EXPECT_EQ(identity.server.isValid(), *advice == '\0');
        EXPECT_THAT(identity.noServer.toStdString(), HasSubstr(advice));
    }
}

// Disabled so that an ordinary run skips it. TTwoWorkstations names it by its filter and runs it
// in the processes of the race, where it waits for orders.
TEST(SupportWorkstation, DISABLED_Obeys)
{
    ConnectWorkstation();
    // The number is read when the order arrives, and the returned deed does nothing but the two
    // writes that are to collide.
    ObeyOrders([](const QString &order) -> TDeedOfWorkstation {
        return [number = order.toInt()] {
            StoreSupportRequest({.number = number});
            StoreSupportReply(number, {.state = ReplyState::Answered});
            return QString("ok");
        };
    });
}

TEST_F(SupportTest, TwoWorkstationsThatCopyARequestListItOnce)
{
    TTwoWorkstations two(database.Path(), "SupportWorkstation.*");
    // A collision depends on timing, so the race is run twenty times and stops at the first
    // failure. Each round may add one row, and neither side may report an error.
    for (int number = 1; number <= 20 && !HasFailure(); ++number) {
        EXPECT_EQ(two.Race(QString::number(number), QString::number(number)), "ok|ok");
        EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM APP_SUPPORT").toInt(), number);
    }
}

TEST(SupportRules, SizesDatesAndMissingFields)
{
    // Sizes count in whole millions of bytes, cut off and not rounded: 40,999,999 is still 40 Mb,
    // while 41,000,000 is 41 and goes 1 over the limit.
    EXPECT_EQ(RefuseAttachmentSize(40'999'999, 40), "");
    EXPECT_THAT(RefuseAttachmentSize(41'000'000, 40).toStdString(),
                HasSubstr("41 Mb ultrapassando, em 1 Mb, o limite atribuído de 40 Mb"));
    // Day, month and year, then an optional time. Without a time it is midnight, an empty field
    // gives 1 January 1900, and a day that does not exist, such as 30 February, throws.
    EXPECT_EQ(ReadSupportDate("01022024"), QDateTime({2024, 2, 1}, {0, 0}));
    EXPECT_EQ(ReadSupportDate(""), QDateTime({1900, 1, 1}, {0, 0}));
    EXPECT_THROW(ReadSupportDate("30022024101010"), EUnreadable);

    // The fields are operation, subject, description and attachments, and the first one at fault
    // is named. Operation 2 demands an attachment that can be read; operation 1 does without.
    const std::pair<TRequestDraft, const char *> drafts[] = {
        {{}, "Operação"},        {{1}, "Assunto"},          {{1, "Ω", "x"}, "carácter"},
        {{1, "a"}, "Descrição"}, {{2, "a", "x"}, "Anexos"}, {{2, "a", "x", {"/no/such"}}, "ler o anexo"},
        {{1, "a", "x"}, "ok"}};
    for (const auto &[draft, said] : drafts)
        EXPECT_THAT(Outcome(CheckRequestDraft(draft)), HasSubstr(said));
}

#include "atcomm/authority/atcommands.h"
#include "atcomm/authority/monthchoice.h"
#include "certification/calllog.h"
#include "certification/registoseriedlg.h"
#include "certification/series.h"
#include "frame/dialogs/grldatade_aexdlg.h"
#include "frame/forms/progress.h"
#include "platform/system/settings.h"
#include "printing/defaults/defaulttemplates.h"
#include "sales/print/saleprint.h"
#include "tests/atcomm/authority/authoritytest.h"
#include "tests/printing/printed.h"
#include "tests/support/browser.h"
#include "tests/support/tls.h"

#include <QComboBox>
#include <QRadioButton>

class ATCommandTest : public AuthorityTest
{
protected:
    void SendMarch(const std::vector<std::pair<QString, QString>> &windows)
    {
        SetDay({2026, 4, 3});
        answers.Expect("01-03-2026 .. 31-03-2026", "Ok");
        for (const auto &[text, button] : windows)
            answers.Expect(text, button);
        ComunicarDocumentosAT(nullptr);
    }
    static void Replace(const QString &keyFile, const QString &by)
    {
        QFile::remove(KeyFolder() + '/' + keyFile);
        EXPECT_TRUE(QFile::copy(by, KeyFolder() + '/' + keyFile));
    }
};

TEST_F(ATCommandTest, SendsAMonthUntilNothingIsLeft)
{
    SendMarch({{"inexistência de faturação", {}}});
    SetDay({2026, 3, 31});
    const std::vector<int> docs = Invoices(2);
    SetDay({2026, 4, 1});
    Invoices(1);
    std::optional<TSendLog> shown;
    Links().showSendLog = [&shown](TSendLog log, QWidget *) { shown = log; };

    at.Set("next", {"refuse"});
    SendMarch({{"Visualizar o \"Log de envios diretos de documentos para a AT\"?", "Sim"}});
    EXPECT_EQ(shown, TSendLog::Documents);
    EXPECT_TRUE(answers.Heard().last().contains("por enviar: 1"));
    SendMarch({{"Documentos registados: 1", {}}});
    SendMarch({{"Nenhum documento a enviar, no período indicado", {}}});
    EXPECT_FALSE(answers.Heard().last().contains("inexistência"));
    EXPECT_EQ(States(docs), "0 0");
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM LOG_ENV").toInt(), 2);
}

TEST_F(ATCommandTest, TheRunningMonthIsOfferedAgainUpToYesterday)
{
    SetDay({2026, 4, 10});
    answers.Expect("Intervalo de datas", [](QWidget *window) {
        auto *period = static_cast<TGrlDataDe_AExDlg *>(window);
        period->rbMesAno->click();
        period->dtMes->setCurrentText("abril");
        period->btOk->click();
    });
    answers.Expect("inferior à de hoje");
    answers.Expect("01-04-2026 .. 09-04-2026", "Ok");
    EXPECT_EQ(PedirPeriodoComunicacao(nullptr), (TPeriod{{2026, 4, 1}, {2026, 4, 9}}));
}

TEST_F(ATCommandTest, CancellingWaitsForTheAnswerThatIsOnItsWay)
{
    const std::vector<int> docs = Invoices(2);
    at.Set("next", {"slow 2"});
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [&] {
        auto *window = qobject_cast<TGrlEstProc *>(QApplication::activeModalWidget());
        if (window && !at.Journal(TATStandIn::Number).isEmpty()) {
            watch.stop();
            window->btFech->click();
        }
    });
    watch.start(1);
    SendMarch({{"Confirma cancelar operação?", "Sim"}, {"Operação interrompida.", {}}});
    EXPECT_EQ(States(docs), "0 -");
}

TEST_F(ATCommandTest, TouchesNoDocumentWhenItCannotBegin)
{
    const std::vector<int> docs = Invoices(1);
    {
        SetDay({2026, 4, 3});
        const auto theirs = BloquearComunicacao(DocumentSendingLock);
        SendMarch({{"executada em outro posto", {}}});
    }
    at.Set("clock", {"-600"});
    ASSERT_TRUE(SetWorkstationSetting("AT/Relogio1", "127.0.0.1:9"));
    SendMarch({{"adiantado 10 minutos", "Não"}});
    {
        TTestCertificate other;
        other.Trust();
        SendMarch({{"O certificado do servidor não é de confiança", {}}});
    }
    at.Stop();
    SendMarch({{"Erro de ligação à internet.", {}}});
    Replace("at-cliente.pem", at.File("client.key"));
    SendMarch({{"O certificado da AT não é válido", {}}});
    QFile::remove(KeyFolder() + "/at-publica.pem");
    SendMarch({{"Este posto não tem o certificado", {}}});
    SetCompany({{"ENVDIR_SUBUTIL", 0}});
    SendMarch({{"\"Utilizador\" do \"Envio direto\"", {}}});
    EXPECT_EQ(GetAppProp(DocumentSendingLock, AppPropOwner::Everybody).prop1, "03-04-2026 10:00:00");
    EXPECT_EQ(States(docs), "-");
    EXPECT_FALSE(RowExists("SELECT 1 FROM LOG_ENV"));

    ExecSQL("DELETE FROM DOC_DUMP_CLI");
    answers.Expect("Este documento não será comunicado", "Não");
    ComunicarDocumentosAT(nullptr);
    SetCompany({{"CONTRIBUINTE", "500000001"}});
    answers.Expect("O NIF da empresa emitente não está válido");
    ComunicarDocumentosTransporteAT(nullptr);
}

TEST_F(ATCommandTest, AMessageThatWaitsStopsNoOtherWorkstation)
{
    const auto send = [this](const QStringList &messages) {
        answers.Expect("Confirma envio direto", "Sim");
        for (const QString &text : messages) {
            answers.Expect(text, [text](QWidget *message) {
                EXPECT_TRUE(BloquearComunicacao(TransportSendingLock)) << text.toStdString();
                message->close();
            });
        }
        ComunicarDocumentosTransporteAT(nullptr);
    };
    send({"Nenhum documento a enviar"});
    at.Set("clock", {"-600"});
    send({"adiantado 10 minutos"});
    at.Stop();
    send({"Erro de ligação à internet."});
}

TEST_F(ATCommandTest, AnExpiredCertificateIsNamed)
{
    QProcess::execute("openssl", {"x509", "-in", at.File("authority.pem"), "-signkey", at.File("authority.key"),
                                  "-days", "0", "-out", at.File("expired.pem")});
    Replace("at-publica.pem", at.File("expired.pem"));
    SendMarch({{"Aplicação desatualizada.", {}}});
}

TEST_F(ATCommandTest, AGuideGetsItsCodeAndPrintsWithIt)
{
    const int guide = Guide();
    answers.Expect("igual ou superior a 01-07-2013", "Não");
    ComunicarDocumentosTransporteAT(nullptr);
    EXPECT_EQ(States({guide}), "-");

    answers.Expect("Confirma envio direto", "Sim");
    answers.Expect("Documentos registados: 1");
    ComunicarDocumentosTransporteAT(nullptr);
    InstallDefaultTemplates();
    EXPECT_TRUE(OutputOf("pdftotext", {ExportDocPDF(guide, ask).fileName, "-"}).contains("1000000001"));

    answers.Expect("Confirma envio direto", "Sim");
    answers.Expect("Nenhum documento a enviar");
    ComunicarDocumentosTransporteAT(nullptr);
}

TEST_F(ATCommandTest, ARefusedGuideAndAnOwedCancellationAreToldAtOnce)
{
    const std::vector<int> guides{Guide(), Guide(), Guide()};
    at.Set("next", {"refuse -6", "duplicate"});
    answers.Expect("Confirma envio direto", "Sim");
    answers.Expect("anular o documento e emitir outro.\rGT 2601/000002 [-3]", "Não");
    ComunicarDocumentosTransporteAT(nullptr);
    EXPECT_TRUE(answers.Heard().last().contains("Já estavam registados na AT: 1"));

    CancelDoc(guides[0]);
    OfferToSendCancellation(guides[0], nullptr);
    CancelDoc(guides[2]);
    answers.Expect("Falta comunicar a anulação", "Sim");
    answers.Expect("Confirma envio direto", "Sim");
    answers.Expect("Documentos registados: 1");
    OfferToSendCancellation(guides[2], nullptr);
    EXPECT_EQ(Journal(TATStandIn::Status), "N|N|N|A");
}

TEST_F(ATCommandTest, OtherValuesLeadToThePortalUntilTheyAreCorrectedThere)
{
    SetDay({2026, 3, 31});
    const std::vector<int> docs = Invoices(2);
    at.Set("next", {"refuse -3", "refuse -99"});
    const char *const portal = "• FT 2601/000001\r\rAbrir o portal e-Fatura?";
    SendMarch({{"Visualizar o \"Log de envios", "Não"}, {portal, "Sim"}, {"abrir:\rhttps://faturas", {}}});
    {
        TBrowser browser;
        SendMarch({{"Documentos registados: 1", {}}, {"• FT 2601/000001\r\rJá estão todos", "Não"}, {portal, "Sim"}});
        EXPECT_EQ(browser.opened, QStringList{"https://faturas.portaldasfinancas.gov.pt/"});
    }
    SendMarch({{"Nenhum documento a enviar", {}}, {"• FT 2601/000001\r\rJá estão todos", "Sim"}});
    SendMarch({{"Nenhum documento a enviar", {}}});
    EXPECT_EQ(States(docs), "0 0");
}

TEST_F(ATCommandTest, AGuideInAFileIsNotForgotten)
{
    Change(Guide(), {{"LOG_ENV_DIR", InsertRow("LOG_ENV", {{"ID_EMPRESA", 1}}, "LEV_ID")}});
    answers.Expect("Confirma envio direto", "Sim");
    answers.Expect("aguardam a resposta da AT: 1.");
    ComunicarDocumentosTransporteAT(nullptr);
}

class ATSeriesTest : public ATCommandTest
{
protected:
    ATSeriesTest() { EXPECT_TRUE(SetAppProp("RegistoSeriesOnline_1", {.prop1 = "1"}, AppPropOwner::Everybody)); }

    static void Tick(const TRegistoSerieDlg &dialog, const QStringList &types)
    {
        for (const QString &type : types)
            dialog.lstTipos->findItems(type, Qt::MatchExactly).value(0)->setCheckState(Qt::Checked);
    }
    const QDate year = QDate(QDate::currentDate().year(), 1, 1);
};

TEST_F(ATSeriesTest, TenSeriesTryAWrongPasswordOnce)
{
    const int series = AddSeries("04", SeriesKind::Normal);
    UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}}, {{"ENVDIR_SENHA", EncipherATPassword("errada")}});
    TRegistoSerieDlg dialog(series, nullptr);
    for (int row = 0; row < 10; ++row)
        dialog.lstTipos->item(row, 0)->setCheckState(Qt::Checked);
    answers.Expect("A AT não aceitou o utilizador ou a senha");
    dialog.btRegistar->click();
    EXPECT_EQ(at.Journal(TATStandIn::Code), QStringList{"99"});
}

TEST_F(ATSeriesTest, ALostAnswerIsAskedForOnce)
{
    const int series = AddSeries("04", SeriesKind::Normal);
    TRegistoSerieDlg dialog(series, nullptr);
    Tick(dialog, {"Fatura"});
    at.Set("next", {"cut"});
    answers.Expect("Fatura: ");
    dialog.btRegistar->click();
    EXPECT_EQ(FindSeriesRegistration(ClientType::Invoice, series, year).id, 0);

    Tick(dialog, {"Nota de Crédito"});
    answers.Expect("• Fatura: código JFXXXXXY", "Não");
    answers.Expect("Fatura: Não foi possível registar a Série.");
    dialog.btRegistar->click();
    EXPECT_EQ(FindSeriesRegistration(ClientType::CreditNote, series, year).code, "JFXXXXX2");
    answers.Expect("Usar estes códigos?", "Sim");
    dialog.btRegistar->click();
    EXPECT_EQ(FindSeriesRegistration(ClientType::Invoice, series, year).code, "JFXXXXXY");
}

TEST_F(ATSeriesTest, ARefusalSaysWhy)
{
    TRegistoSerieDlg dialog(AddSeries("04", SeriesKind::Normal), nullptr);
    Tick(dialog, {"Fatura"});
    at.Set("next", {"refuse 4043", "refuse 4001", "ok"});
    answers.Expect("Fatura: Parâmetro de entrada inválido");
    dialog.btRegistar->click();
    answers.Expect("criar uma série com outro código");
    dialog.btRegistar->click();
}

TEST_F(ATSeriesTest, SupportCanReadWhatBecameOfASeries)
{
    MakeCallLogFolder();
    ASSERT_TRUE(SetAppProp("LogComunicacoesAT_1", {.prop1 = "1"}, AppPropOwner::Everybody));
    TRegistoSerieDlg dialog(AddSeries("04", SeriesKind::Normal), nullptr);
    Tick(dialog, {"Fatura"});
    at.Set("next", {"refuse 4001", "login"});
    answers.Expect("A AT não aceit");
    dialog.btRegistar->click();

    const QDir logs(DataFolder() + "/Logs");
    EXPECT_EQ(logs.entryList({"series_*_FT_registo_*_pedido.xml", "series_*_FT_registo_*_resposta.xml"}).size(), 2);
    EXPECT_EQ(logs.entryList({"series_*_FT_consulta_*_pedido.xml", "series_*_FT_consulta_*_erro.txt"}).size(), 2);
    for (const QFileInfo &info : logs.entryInfoList(QDir::Files)) {
        QFile file(info.filePath());
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        const QByteArray written = file.readAll();
        EXPECT_FALSE(written.isEmpty());
        for (const char *secret : {"sesamo123", "Password", "Nonce", "/0007"})
            EXPECT_FALSE(written.contains(secret)) << info.fileName().toStdString();
    }
}

TEST_F(ATSeriesTest, ALookUpThatFailsAsksForNoOtherSeries)
{
    const int series = AddSeries("04", SeriesKind::Normal);
    TRegistoSerieDlg dialog(series, nullptr);
    Tick(dialog, {"Fatura"});
    at.Set("next", {"cut", "refuse 4001", "refuse 5000 Erro técnico", "refuse 4001", "refuse 99 Senha errada"});
    answers.Expect("Fatura: ");
    dialog.btRegistar->click();
    for (const char *reason : {"com a mesma série.\r\rErro técnico", "Senha errada"}) {
        answers.Expect(reason);
        dialog.btRegistar->click();
        EXPECT_FALSE(answers.Heard().last().contains("outro código"));
    }
    answers.Expect("Usar estes códigos?", "Sim");
    dialog.btRegistar->click();
    EXPECT_EQ(FindSeriesRegistration(ClientType::Invoice, series, year).code, "JFXXXXXY");
}

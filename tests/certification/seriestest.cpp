/*
 * Tests how a document series gets its validation code for a year, online or typed by hand, and
 * which changes to a series are refused afterwards. For the online way a local web server takes
 * the place of the tax authority: Serve validates the request against a schema, decrypts the
 * password with a key pair made for the test and returns whatever "answer" holds. The screen tests
 * queue their expected windows and messages in "answers" before the step that opens them. Results
 * are read back from the database or through FindSeriesRegistration.
 */
#include "certification/ataccess.h"
#include "certification/lostnumbers.h"
#include "certification/registoseriedlg.h"
#include "certification/series.h"
#include "certification/seriesregistrar.h"
#include "certification/seriesscreen.h"
#include "frame/data/appprops.h"
#include "platform/system/installation.h"
#include "platform/system/settings.h"
#include "platform/text/cipher.h"
#include "screens/cards/fieldeditor.h"
#include "screens/cards/grlfichaalter.h"
#include "screens/list/grledicao.h"
#include "tests/certification/installation.h"
#include "tests/support/answers.h"
#include "tests/support/paths.h"
#include "tests/support/picture.h"
#include "tests/support/webserver.h"

#include <QProcess>
#include <QTest>

class SeriesTest : public InstallationTest
{
protected:
    static std::string Run(const QString &program, const QStringList &arguments)
    {
        QProcess process;
        process.setProcessChannelMode(QProcess::MergedChannels);
        process.start(program, arguments);
        process.waitForFinished();
        // Answers an empty text on success and the program's merged output otherwise, so a
        // comparison with "" prints the reason for a failure.
        return process.exitCode() == 0 ? std::string() : process.readAll().toStdString();
    }

    // As the tax authority hands it out to whoever makes a program.
    void GiveAccess()
    {
        // The private key stays in the test's folder, where Open uses it; the certificate goes to
        // the key folder, where the program looks for the authority's public key.
        EXPECT_EQ(Run("openssl", {"req", "-x509", "-newkey", "rsa:2048", "-nodes", "-subj", "/CN=AT", "-keyout",
                                  folder.filePath("at.key"), "-out", KeyFolder() + "/at-publica.pem"}),
                  "");
        // The password is enciphered with the installation's keys, which the fixture has made by
        // now.
        ExecSQL("UPDATE EMPRESA SET ENVDIR_SUBUTIL = 7, ENVDIR_SENHA = :SENHA",
                {{"SENHA", EncipherATPassword("sesamo")}});
    }

    // Judges the request as the service would and answers with a code.
    QByteArray Serve(const QByteArray &request)
    {
        // Cuts out the text between two marks. Both must occur in the request, as a missing one is
        // not noticed here.
        const auto between = [&request](const QByteArray &from, const QByteArray &to) {
            const qsizetype start = request.indexOf(from) + from.size();
            return request.mid(start, request.indexOf(to, start) - start);
        };
        QFile body(folder.filePath("body.xml"));
        EXPECT_TRUE(body.open(QIODevice::WriteOnly));
        const QByteArray element = between("<S:Body>", "</S:Body>");
        body.write(element);
        // Closed before xmllint runs, so that the whole content is on disk.
        body.close();
        EXPECT_EQ(
            Run("xmllint", {"--noout", "--schema", SourcePath("tests/certification/series.xsd"), body.fileName()}), "")
            << element.constData();
        // Request, user and password are kept in members, so that a test can examine them after
        // the call.
        lastRequest = element;
        user = between("<wss:Username>", "</wss:Username>");
        password = Open(between("<wss:Nonce>", "</wss:Nonce>"), between("<wss:Password>", "</wss:Password>"));
        return Page("200 OK",
                    "<?xml version='1.0'?><S:Envelope xmlns:S=\"http://schemas.xmlsoap.org/soap/envelope/\"><S:Body>"
                        + answer + "</S:Body></S:Envelope>");
    }

    // What only the tax authority's own key opens.
    QByteArray Open(const QByteArray &nonce, const QByteArray &secret)
    {
        // Writes the decoded Base64 to a file and answers its path; the file is closed on return,
        // before openssl reads it.
        const auto file = [this](const QString &name, const QByteArray &content) {
            QFile target(folder.filePath(name));
            EXPECT_TRUE(target.open(QIODevice::WriteOnly));
            target.write(QByteArray::fromBase64(content));
            return target.fileName();
        };
        const QString key = folder.filePath("session.key");
        // The nonce carries a one-time key encrypted with the authority's public key. It is opened
        // first, because the password is encrypted with that key.
        EXPECT_EQ(Run("openssl", {"pkeyutl", "-decrypt", "-inkey", folder.filePath("at.key"), "-in",
                                  file("nonce", nonce), "-out", key}),
                  "");
        QFile keyFile(key);
        EXPECT_TRUE(keyFile.open(QIODevice::ReadOnly));
        const QString plain = folder.filePath("plain");
        // The option -K wants the key in hexadecimal, so its 16 bytes become 32 digits.
        EXPECT_EQ(Run("openssl", {"enc", "-d", "-aes-128-ecb", "-K", keyFile.readAll().toHex(), "-in",
                                  file("secret", secret), "-out", plain}),
                  "");
        QFile plainFile(plain);
        EXPECT_TRUE(plainFile.open(QIODevice::ReadOnly));
        return plainFile.readAll();
    }

    // A successful registration by default; tests that need a refusal replace it before the call.
    QByteArray answer =
        "<ns:registarSerieResponse xmlns:ns=\"http://at.gov.pt/\"><registarSerieResp><infoSerie>"
        "<serie>2601</serie><codValidacaoSerie>AAJFF9Z1</codValidacaoSerie></infoSerie><infoResultOper>"
        "<codResultOper>2001</codResultOper><msgResultOper>Série registada.</msgResultOper>"
        "</infoResultOper></registarSerieResp></ns:registarSerieResponse>";
    QByteArray lastRequest;
    QByteArray user;
    QByteArray password;
    Answers answers;
};

TEST_F(SeriesTest, OnlineRegistrationSpeaksTheServicesLanguage)
{
    const TWebServer server([this](const QByteArray &request) { return Serve(request); });
    TOnlineRegistrar registrar(server.Url());
    // Without a stored password the registration is refused with a hint where to enter it. The
    // same hint comes when the password is there but its key is not.
    EXPECT_TRUE(RegisterSeries(registrar, 1, 4, 2026).contains("\"Senha\" do \"Envio direto\""));
    ExecSQL("UPDATE EMPRESA SET ENVDIR_SENHA = :SENHA", {{"SENHA", EncryptStr("sesamo", "chave antiga")}});
    EXPECT_TRUE(RegisterSeries(registrar, 1, 4, 2026).contains("\"Senha\" do \"Envio direto\""));
    // With the older key in its file, the password stored above becomes readable.
    WriteKeyFile("senha-at-antiga", "chave antiga");
    EXPECT_EQ(ObterCredenciaisAT().password, "sesamo");
    GiveAccess();
    EXPECT_EQ(RegisterSeries(registrar, 1, 4, 2026), "");
    // The series name is made of year and series code: 2026 and "01" give "2601". Document type 4
    // goes out as class SI and type NC.
    EXPECT_TRUE(lastRequest.contains(
        "<serie>2601</serie><tipoSerie>N</tipoSerie><classeDoc>SI</classeDoc><tipoDoc>NC</tipoDoc>"))
        << lastRequest.constData();
    // The sub-user follows the slash, filled up to four digits: 7 becomes 0007.
    EXPECT_EQ(user, "500000000/0007");
    EXPECT_EQ(password, "sesamo");
    EXPECT_EQ(FindSeriesRegistration(4, 1, QDate(2026, 5, 1)).code, "AAJFF9Z1");

    // Refused although the server would still answer with success.
    EXPECT_NE(RegisterSeries(registrar, 1, 4, 2026), "");  // a second time
    answer =
        "<ns:registarSerieResponse xmlns:ns=\"http://at.gov.pt/\"><registarSerieResp><infoResultOper><codResultOper>4043</codResultOper>"
        "<msgResultOper>Sem atividade aberta.</msgResultOper></infoResultOper></registarSerieResp></ns:registarSerieResponse>";
    // A refusal by the service reaches the user word for word, while the text of a SOAP fault is
    // only part of the message. Neither leaves a registration behind.
    EXPECT_EQ(RegisterSeries(registrar, 1, 8, 2026), "Sem atividade aberta.");
    answer = "<S:Fault><faultcode>S:Client</faultcode><faultstring>Senha errada</faultstring></S:Fault>";
    EXPECT_TRUE(RegisterSeries(registrar, 1, 8, 2026).contains("Senha errada"));
    EXPECT_EQ(FindSeriesRegistration(8, 1, QDate(2026, 5, 1)).id, 0);
}

TEST_F(SeriesTest, OneValidationCodeForEachKindOfDocument)
{
    // Typed in small letters and stored in capitals.
    TManualRegistrar code("aajff001");
    EXPECT_EQ(RegisterSeries(code, 1, 13, 2026), "");
    EXPECT_EQ(FindSeriesRegistration(13, 1, QDate(2026, 5, 1)).code, "AAJFF001");
    // Receipts and compensations are one type for the tax authority.
    TManualRegistrar other("AAJFF002");
    // Type 13 already holds the receipt registration for 2026, so type 89 is turned away even with
    // a code of its own. The next two lines show that neither another year nor type 13 itself is
    // affected.
    EXPECT_TRUE(RegisterSeries(other, 1, 89, 2026).contains("\"Recibo\""));
    EXPECT_EQ(RefuseTypeInSeries(89, 1, 2027), "");
    EXPECT_EQ(RefuseTypeInSeries(13, 1, 2026), "");
    // The code was given to type 13 above and cannot serve type 7 as well.
    EXPECT_TRUE(RegisterSeries(code, 1, 7, 2026).contains("já pertence"));
    TManualRegistrar shortCode("AAJ");
    EXPECT_NE(RegisterSeries(shortCode, 1, 7, 2026), "");
}

TEST_F(SeriesTest, ASeriesOfAnotherProgramIsTakenOverWithItsCode)
{
    const int doc = WriteHeader({QDate(2026, 3, 2), QTime(10, 0)}, 123, 1);
    // As older data bring it.
    ExecSQL("UPDATE SERIES_VAL SET SRSV_NUM_SOFTWARE = 1234");
    // A registration that carries another program's number is not found, so new documents cannot
    // use it yet.
    EXPECT_EQ(FindSeriesRegistration(1, 1, QDate(2026, 5, 1)).id, 0);
    TManualRegistrar code("AAJFF8VTT7");
    // The same code again is no duplicate here, because it belongs to the same series, type and
    // year.
    EXPECT_EQ(RegisterSeries(code, 1, 1, 2026), "");
    EXPECT_EQ(FindSeriesRegistration(1, 1, QDate(2026, 5, 1)).code, "AAJFF8VTT7");
    // The join finds a row only if the document still points to an existing registration after the
    // takeover.
    EXPECT_TRUE(
        TDatabase::Main().Row("SELECT 1 FROM DOC_CAB_CLI JOIN SERIES_VAL ON SRSV_ID = DCC_SRSV_ID"
                              " WHERE CODIGO_DOCUMENTO = :DOC",
                              {{"DOC", doc}}));
}

TEST_F(SeriesTest, TwoWorkstationsDoNotRegisterAtOnce)
{
    // The lock lasts as long as this object lives, so it must be kept in a variable. A lock of
    // another name is not affected by it.
    const auto first = BloquearComunicacao(SeriesLock);
    ASSERT_TRUE(first);
    EXPECT_FALSE(BloquearComunicacao(SeriesLock));
    EXPECT_TRUE(BloquearComunicacao("ComunicarDocumentosAT"));
}

TEST_F(SeriesTest, UserTypesTheCodesFromTheSite)
{
    // With receipts registered, compensations must be disabled in the dialog too, as both are one
    // type for the tax authority.
    Register(13, 2026, "AAJFF001");
    TRegistoSerieDlg dialog(1, nullptr);
    dialog.show();
    // The keys below go to whichever widget has the focus, which requires an active window.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    dialog.edAno->setValue(2026);
    // Looks a row up by the name of the document type; the name must be in the table.
    const auto row = [&dialog](const QString &type) {
        return dialog.lstTipos->findItems(type, Qt::MatchExactly).value(0)->row();
    };
    EXPECT_EQ(dialog.lstTipos->item(row("Fatura"), 3)->text(), "AAJFF8VTT7");
    EXPECT_FALSE(dialog.lstTipos->item(row("Fatura"), 0)->flags() & Qt::ItemIsEnabled);
    EXPECT_FALSE(dialog.lstTipos->item(row("Compensação"), 0)->flags() & Qt::ItemIsEnabled);
    dialog.lstTipos->setFocus();
    dialog.lstTipos->setCurrentCell(row("Nota de Crédito"), 0);
    // The first letter goes to the table and opens the cell editor, which then has the focus and
    // takes the rest: "a" and "ajff003" make AAJFF003.
    QTest::keyClicks(dialog.lstTipos, "a");
    QTest::keyClicks(QApplication::focusWidget(), "ajff003");
    // The first Enter ends the typing and registers nothing yet; the second one, further down,
    // does. Events are processed in between, so that the editor can close and hand back the focus.
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    QCoreApplication::processEvents();
    EXPECT_EQ(FindSeriesRegistration(4, 1, QDate(2026, 5, 1)).id, 0);
    dialog.lstTipos->scrollToBottom();
    SavePicture(&dialog, "registoserie");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    EXPECT_EQ(FindSeriesRegistration(4, 1, QDate(2026, 5, 1)).code, "AAJFF003");

    dialog.lstTipos->setFocus();
    dialog.lstTipos->setCurrentCell(row("Orçamento"), 3);
    QTest::keyClicks(dialog.lstTipos, "a");
    QTest::keyClicks(QApplication::focusWidget(), "ajff004");
    // Unlike a mouse click, click() does not move the focus, so the editor is still open when the
    // registration begins.
    dialog.btRegistar->click();
    EXPECT_EQ(FindSeriesRegistration(5, 1, QDate(2026, 5, 1)).code, "AAJFF004") << "typed, and not ended with Enter";

    // The types registered above no longer count as chosen, so nothing is left to register.
    answers.Expect("Marcar pelo menos um tipo de documento.");
    QTest::mouseClick(dialog.btRegistar, Qt::LeftButton);

    // Giving a code is enough to choose the type; no box is ticked here.
    dialog.lstTipos->item(row("Nota de Débito"), 3)->setText("ABC");
    answers.Expect("Nota de Débito: ");
    QTest::mouseClick(dialog.btRegistar, Qt::LeftButton);
    EXPECT_EQ(dialog.lstTipos->currentItem()->text(), "ABC") << "a refused code stays, under the cursor";
    answers.Expect("Sair sem guardar", "Não");
    QTest::keyClick(&dialog, Qt::Key_Escape);
    EXPECT_TRUE(dialog.isVisible());
}

TEST_F(SeriesTest, LastYearsTypesAreTickedAndRefusedOnesStaySo)
{
    ASSERT_TRUE(SetAppProp("RegistoSeriesOnline_1", {.prop1 = "1"}, AppPropOwner::Everybody));
    GiveAccess();
    const TWebServer server([this](const QByteArray &request) { return Serve(request); });
    // The dialog makes its own registrar, so the server's address has to reach it through the
    // workstation's settings.
    ASSERT_TRUE(SetWorkstationSetting("AT/Series", server.Url().toString()));
    answer =
        "<ns:registarSerieResponse xmlns:ns=\"http://at.gov.pt/\"><registarSerieResp><infoResultOper><codResultOper>4043"
        "</codResultOper><msgResultOper>Sem atividade.</msgResultOper></infoResultOper></registarSerieResp></ns:registarSerieResponse>";
    // Registered for 2025 only, so these two types are proposed when the dialog is set to 2026.
    Register(4, 2025, "AAJFF004");
    Register(5, 2025, "AAJFF005");

    TRegistoSerieDlg dialog(1, nullptr);
    dialog.edAno->setValue(2026);
    const auto type = [&dialog](const QString &name) {
        return dialog.lstTipos->findItems(name, Qt::MatchExactly).value(0);
    };
    const auto ticked = [&dialog] {
        QStringList names;
        for (int row = 0; row < dialog.lstTipos->rowCount(); ++row) {
            const QTableWidgetItem *item = dialog.lstTipos->item(row, 0);
            // Disabled rows are left out. The names come in table order, which puts "Nota de
            // Débito" before "Nota de Crédito" whatever was ticked first.
            if (item->flags() & Qt::ItemIsEnabled && item->checkState() == Qt::Checked)
                names << item->text();
        }
        return names.join(", ");
    };
    EXPECT_EQ(ticked(), "Nota de Crédito, Orçamento");
    type("Orçamento")->setCheckState(Qt::Unchecked);
    type("Nota de Débito")->setCheckState(Qt::Checked);
    answers.Expect("Nota de Débito, Nota de Crédito: Sem atividade.");
    dialog.btRegistar->click();
    // Both types were refused and stay ticked, so the user can try again without choosing anew.
    EXPECT_EQ(ticked(), "Nota de Débito, Nota de Crédito");
}

static void TypeInto(QWidget *card, const char *field, const QString &text)
{
    // The card must really be a TGrlFichaAlter, as the cast does not check it.
    QWidget *control = static_cast<TGrlFichaAlter *>(card)->Editor(field)->Control();
    control->setFocus();
    // Selects the old content, so that the typed text replaces it.
    QTest::keyClick(control, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(control, text);
}

static void Press(QWidget *window, const char *button)
{
    // Finds the button by its object name, which must exist in the window.
    QTest::mouseClick(window->findChild<QAbstractButton *>(button), Qt::LeftButton);
}

TEST_F(SeriesTest, UsedSeriesKeepCodeAndKind)
{
    // Each window is announced before the step that opens it, since its handler has to drive it
    // while that step is still running. The card's handler is therefore queued inside the list's.
    answers.Expect("Séries de faturação", [&](QWidget *list) {
        SavePicture(list, "series");
        answers.Expect("Código", [&](QWidget *card) {
            SavePicture(card, "serie");
            // The series has a registration, so another code is refused. With "01" back in place
            // the new description can be saved, which shows that only part of the card is locked.
            TypeInto(card, "SRS_CODIGO", "07");
            answers.Expect("o código e o tipo não podem ser alterados");
            Press(card, "btGuardar");
            TypeInto(card, "SRS_CODIGO", "01");
            TypeInto(card, "SRS_DESCR", "Loja");
            Press(card, "btGuardar");
        });
        Press(list, "btEditar");
        // The first answer confirms the deletion; the second message is the refusal because the
        // series is in use.
        answers.Expect("", "Sim");
        answers.Expect("Em uso noutra tabela.");
        Press(list, "btEliminar");
        answers.Expect("Registos da série 01 na AT", [&](QWidget *registrations) {
            SavePicture(registrations, "registosserie");
            Press(registrations, "btFechar");
        });
        Press(list, "btReDef2");
        Press(list, "btFechar");
    });
    ShowSeries();
    EXPECT_EQ(TDatabase::Main().Row("SELECT SRS_CODIGO || SRS_DESCR FROM DOC_SERIES")->first(), "01Loja");
}

TEST_F(SeriesTest, ASuspendedSeriesIsNeitherOpenedNorDeleted)
{
    // Without registrations, the refused deletion below cannot be due to one of them.
    ExecSQL("DELETE FROM SERIES_VAL");
    ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = 'P'");
    answers.Expect("Séries de faturação", [&](QWidget *list) {
        answers.Expect("Código", [&](QWidget *card) {
            TypeInto(card, "SRS_ACTIVO", "Sim");
            // Makes sure the field really took the new state, so that the refusal is about the
            // change and not about an untouched card.
            EXPECT_EQ(static_cast<TGrlFichaAlter *>(card)->Editor("SRS_ACTIVO")->Value(), SeriesState::Active);
            answers.Expect("A série 01 está suspensa");
            Press(card, "btGuardar");
            // The card still holds the refused change, so closing it asks first; the answer must
            // be queued before close().
            answers.Expect("Sair sem guardar", "Sim");
            card->close();
        });
        Press(list, "btEditar");
        answers.Expect("", "Sim");
        answers.Expect("Em uso noutra tabela.");
        Press(list, "btEliminar");
        Press(list, "btFechar");
    });
    ShowSeries();
    EXPECT_TRUE(HasSuspendedSeries());
}

TEST_F(SeriesTest, ASeriesClosedForALossStaysInactive)
{
    ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = 'N'");
    // The closing is recorded for the year in addition to the inactive state, and it is what the
    // refusal below refers to.
    CloseSeriesForYear(1, "01");
    answers.Expect("Séries de faturação", [&](QWidget *list) {
        answers.Expect("Código", [&](QWidget *card) {
            TypeInto(card, "SRS_ACTIVO", "Sim");
            answers.Expect("só pode voltar a estar ativa no próximo ano");
            Press(card, "btGuardar");
            answers.Expect("Sair sem guardar", "Sim");
            card->close();
        });
        Press(list, "btEditar");
        Press(list, "btFechar");
    });
    ShowSeries();
    EXPECT_EQ(TDatabase::Main().Row("SELECT SRS_ACTIVO FROM DOC_SERIES")->first(), SeriesState::Inactive);
}

TEST_F(SeriesTest, LastYearsSeriesAreOfferedForThisYear)
{
    // CheckYearSeriesRegistrations takes no date, so the test has to work with the current year
    // instead of a fixed one.
    const int year = QDate::currentDate().year();
    // Removes the fixture's registration for 2026, which would count as this year's while the test
    // runs in 2026.
    ExecSQL("DELETE FROM SERIES_VAL");
    Register(1, year - 1, "AAJFF004");
    // No answer is queued here, as no question may come up while online registration is off. The
    // message below also stays as it was passed in.
    CheckYearSeriesRegistrations();  // nothing is registered online
    QString message = "Sem registo";
    EXPECT_FALSE(RevalidateSeriesAT(1, 1, message, QDate::currentDate()));
    EXPECT_EQ(message, "Sem registo");

    ASSERT_TRUE(SetAppProp("RegistoSeriesOnline_1", {.prop1 = "1"}, AppPropOwner::Everybody));
    answers.Expect("Existem séries de faturação por registar na AT para este ano.", "Não");
    CheckYearSeriesRegistrations();
    answers.Expect("Deseja registar para este ano?", "Sim");
    // The user agreed, but no credentials are stored yet, so the attempt fails and the message now
    // tells why.
    EXPECT_FALSE(RevalidateSeriesAT(1, 1, message, QDate::currentDate()));
    EXPECT_TRUE(message.startsWith("Erro ao registar a série.")) << message.toStdString();

    GiveAccess();
    // With credentials in place and the authority's key file gone, the attempt gets one step
    // further and the message names the absent file.
    ASSERT_TRUE(QFile::remove(KeyFolder() + "/at-publica.pem"));
    answers.Expect("Deseja registar para este ano?", "Sim");
    EXPECT_FALSE(RevalidateSeriesAT(1, 1, message, QDate::currentDate()));
    EXPECT_TRUE(message.contains("at-publica.pem")) << message.toStdString();
}

/*
 * Raises the program's message boxes and one-line input boxes and answers them as a person at the
 * keyboard, or a barcode scanner, would. A test first tells Answers which text to wait for and
 * what to do with the window, then makes the blocking call that raises it; the call's result shows
 * which button the keys amounted to. Much of it concerns timing, because the same key may be meant
 * for the box or for the window beneath it. The last two tests measure boxes built directly and
 * follow a form's refusal to the control it names.
 */
#include "frame/forms/grlmessage.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"
#include "tests/support/typing.h"

#include <gtest/gtest.h>

#include <QTabWidget>
#include <QTest>

TEST(Message, KeysAnswerByTheButtonsOffered)
{
    // Enter gives Yes unless gbEnterNo or gbEnterCancel moves it to the safer button. Esc takes
    // Cancel if it is offered and No otherwise. A plain note still returns mrCancel on Esc,
    // although gbOk is its only button.
    const struct
    {
        const char *name;
        GrlButtons buttons;
        int key;
        int answer;
    } cases[] = {
        {"Enter says yes", gbYes | gbNo, Qt::Key_Return, mrYes},
        {"Enter says no where that is safer", gbYes | gbNo | gbEnterNo, Qt::Key_Return, mrNo},
        {"Enter backs out where that is safer", gbYes | gbNo | gbCancel | gbEnterCancel, Qt::Key_Return, mrCancel},
        {"Enter backs out of two", gbYes | gbCancel | gbEnterCancel, Qt::Key_Return, mrCancel},
        {"Esc says no", gbYes | gbNo, Qt::Key_Escape, mrNo},
        {"Esc backs out rather than say no", gbYes | gbNo | gbCancel, Qt::Key_Escape, mrCancel},
        {"Enter takes note", gbOk, Qt::Key_Return, mrOk},
        {"Esc on a note", gbOk, Qt::Key_Escape, mrCancel},
        {"the accelerator", gbYes | gbNo, Qt::Key_N, mrNo},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        Answers answers;
        answers.Expect("Confirma?", [&](QWidget *window) {
            ASSERT_TRUE(QTest::qWaitForWindowActive(window));
            // Only the accelerator needs Alt; the other keys go bare.
            QTest::keyClick(window, Qt::Key(c.key), c.key == Qt::Key_N ? Qt::AltModifier : Qt::NoModifier);
        });
        EXPECT_EQ(ShowGrlMessage("Confirma?", GrlKind::Confirmation, c.buttons), c.answer);
    }
}

TEST(Message, AnAlertIsClosedByAnyKeyOnceItHasBeenSeen)
{
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Space, Qt::Key_Escape}) {
        SCOPED_TRACE(key);
        Answers answers;
        answers.Expect("Sem papel", [key](QWidget *window) {
            ASSERT_TRUE(QTest::qWaitForWindowActive(window));
            // Looks up the focus widget afresh at each press and falls back to the window itself
            // when nothing in it has the focus.
            const auto press = [&] { QTest::keyClick(window->focusWidget() ? window->focusWidget() : window, key); };
            press();
            ASSERT_TRUE(window->isVisible()) << "it may have been meant for the window below";
            // The condition presses the key again whenever it is evaluated, so the box closes on
            // the first press it accepts. The inner parentheses keep the comma from splitting the
            // macro's argument in two.
            ASSERT_EVENTUALLY((press(), !window->isVisible()));
        });
        ShowGrlMessage("Sem papel", GrlKind::Error, gbOk, {.alert = true});
    }
}

TEST(Message, ALongTextIsReadWhileItIsTyped)
{
    const QString text = "Entregar entre as 9 e as 11 horas, pela porta de trás do armazém";
    for (const int longest : {4, 250}) {
        Answers answers;
        answers.Expect("Observações:", [&](QWidget *window) {
            const auto *line = static_cast<TGrlMessage *>(window)->eEdit;
            // One comparison covers both lengths: with 250 characters allowed the line must be
            // wider than this text, with 4 it must not be.
            EXPECT_EQ(line->width() > line->fontMetrics().horizontalAdvance(text), longest == 250);
            EXPECT_LT(window->width(), 800) << "the least that a screen has";
            window->close();
        });
        QString typed;
        GrlInputBox("Observações:", typed, {.maxLength = longest});
    }
}

TEST(Message, EscapeDeclinesAnAlertThatAsks)
{
    Answers answers;
    answers.Expect("Continuar?", [](QWidget *window) {
        // The Enter sent at once must leave the box open, so it cannot have said Yes. Esc then
        // gives mrNo, as no Cancel is offered.
        QTest::keyClick(window, Qt::Key_Return);
        ASSERT_TRUE(window->isVisible());
        QTest::keyClick(window, Qt::Key_Escape);
    });
    EXPECT_EQ(ShowGrlMessage("Continuar?", GrlKind::Warning, gbYes | gbNo, {.alert = true}), mrNo);
}

TEST(Message, AnAlertThatAsksIsDeclinedByEnterOrSpaceOnceItHasBeenSeen)
{
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Space}) {
        SCOPED_TRACE(key);
        Answers answers;
        answers.Expect("Continuar?", [key](QWidget *window) {
            // The rest of a code whose beginning has brought the question up, and a whole one.
            ScanInto(window, "");
            ScanInto(window, "5601234567892");
            // The first press after the scans still does nothing; repeated presses then close the
            // box. Space declines just as Enter does, although gbEnterNo is the only flag set.
            QTest::keyClick(window, key);
            ASSERT_TRUE(window->isVisible());
            ASSERT_EVENTUALLY((QTest::keyClick(window, key), !window->isVisible()));
        });
        EXPECT_EQ(ShowGrlMessage("Continuar?", GrlKind::Warning, gbYes | gbNo | gbEnterNo, {.alert = true}), mrNo);
    }
}

TEST(Message, AScannersEnterAnswersNothingAndAPersonsDoes)
{
    Answers answers;
    answers.Expect("Apagar?", [](QWidget *window) {
        // The box must outlast the whole scan, so the mrYes checked below can only come from the
        // keys typed afterwards.
        ScanInto(window, "5601234567892");
        ASSERT_TRUE(window->isVisible());
        // Somebody who has tried a letter looks at the window before he presses Enter.
        TypeAtPace(window, "s\n", 600, 40);
    });
    EXPECT_EQ(ShowGrlMessage("Apagar?", GrlKind::Confirmation, gbYes | gbNo), mrYes);
}

TEST(Message, ASpaceBetweenWordsTypedOverItAnswersNothingAndOneAloneDoes)
{
    Answers answers;
    answers.Expect("Sem NIF?", [](QWidget *window) {
        ASSERT_TRUE(QTest::qWaitForWindowActive(window));
        // Looping over a std::string sends just the eight characters; a bare literal would also
        // send its terminating null as a key.
        for (const char key : std::string("Ana Reis"))
            QTest::keyClick(window->focusWidget(), key);
        ASSERT_TRUE(window->isVisible());
        // The pause separates the next space from the typed words. Without it that space could
        // pass for one more gap between words instead of pressing the focused button.
        QTest::qWait(600);
        QTest::keyClick(window->focusWidget(), ' ');
    });
    EXPECT_EQ(ShowGrlMessage("Sem NIF?", GrlKind::Confirmation, gbYes | gbNo), mrYes);
}

TEST(Message, AsksForALine)
{
    Answers answers;
    QString value = "antigo";
    answers.Expect("Nome", [](QWidget *window) {
        SavePicture(window, "message-input");
        QTest::keyClicks(window->focusWidget(), "novo");
        QTest::keyClick(window->focusWidget(), Qt::Key_Return);
    });
    // Typing replaces the old value, and the limit of 3 cuts "novo" to "nov". Had "antigo" not
    // been replaced, some of it would be left in the result.
    EXPECT_EQ(GrlInputBox("Nome da configuração:", value, {.maxLength = 3}), mrOk);
    EXPECT_EQ(value, "nov");

    answers.Expect("Motivo", [](QWidget *window) {
        ScanInto(window, "5601234567892");
        ASSERT_TRUE(window->isVisible()) << "a code is no reason";
        window->close();
    });
    EXPECT_EQ(GrlInputBox("Motivo:", value), mrCancel);

    answers.Expect("Nome", "Cancelar");
    EXPECT_EQ(GrlInputBox("Nome da configuração:", value), mrCancel);
    // Cancelling must leave the caller's string as it was.
    EXPECT_EQ(value, "nov");
}

TEST(Message, LooksRight)
{
    // The texts mix \r\n, \r and \n on purpose, since the box has to break lines at each of them.
    // The path case adds a stretch of 300 letters without a space, and the list has 60 lines; both
    // must still fit the height checked below.
    const QString question =
        "O documento FT 2026A/1234 já foi comunicado à Autoridade Tributária.\r\n\r\nAo anular, o "
        "cliente perde o direito à dedução do IVA. Confirma anular o documento?";
    const struct
    {
        const char *name;
        QString text;
        GrlKind kind;
        GrlButtons buttons;
    } cases[] = {
        {"message-warning", "\"Nome\" é obrigatório.", GrlKind::Warning, gbOk},
        {"message-question", question, GrlKind::Confirmation, gbYes | gbNo | gbCancel},
        {"message-error", "Erro ao guardar o cliente.\rA ligação ao servidor foi perdida.", GrlKind::Error, gbOk},
        {"message-path", "Não foi possível abrir:\r/home/" + QString("utilizador").repeated(30) + ".pdf",
         GrlKind::Warning, gbOk},
        {"message-long", QString("Linha da lista\n").repeated(60), GrlKind::Information, gbOk | gbCancel},
    };
    for (const auto &c : cases) {
        TGrlMessage message(c.text, c.kind, c.buttons, "Mercalo", nullptr);
        SavePicture(&message, c.name, 2);
        EXPECT_LE(message.height(), 600) << c.name;
    }
}

TEST(Form, RefusalPutsTheCursorIntoTheControl)
{
    TGrlForm card;
    auto *name = card.Make<QLineEdit>("FNome");
    auto *postcode = card.Make<QLineEdit>("FCPostal");
    auto *tabs = card.Make<QTabWidget>("tabs");
    // The postcode sits on the second tab, hidden at first. The refusal names it only as
    // "FCPostal", so the form has to find the control by that name, turn to tab 1 and then give it
    // the focus.
    card.SetLayout(Tabs{tabs, {Tab{"Sede", Fields{{"Nome", name}}}, Tab{"Entrega", Fields{{"CP", postcode}}}}});
    card.show();
    Answers answers;
    answers.Expect("\"Código Postal\" é obrigatório.");
    card.ShowRefusal({"\"Código Postal\" é obrigatório.", "FCPostal"});
    EXPECT_EQ(tabs->currentIndex(), 1);
    EXPECT_EQ(card.focusWidget(), postcode);
}

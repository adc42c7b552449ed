/*
 * Has xdotool send real key presses to the X server and checks that they reach the right window,
 * whole and in order, while the program pauses or windows open and close. TKeysInTurn is started
 * by the fixture, and its atWork names the window whose work is under way. Since real keys go to
 * whichever window has the keyboard, most tests first wait until theirs is active. GoogleTest
 * passes over names that begin with DISABLED_ unless told to run them too.
 */
#include "platform/forms/form.h"
#include "platform/forms/keysinturn.h"
#include "platform/forms/scanguard.h"

#include <QApplication>
#include <QEventLoop>
#include <QLineEdit>
#include <QProcess>
#include <QProgressDialog>
#include <QScopedValueRollback>
#include <QShortcut>
#include <QTest>
#include <QTimer>
#include <QWindow>

#include <gtest/gtest.h>
#include <xcb/xcb.h>

// Run with real keys, on a screen of their own.
class KeysInTurn : public testing::Test
{
protected:
    // Begin comes before the window, so keys are handled from the first one on. The check is an
    // EXPECT because ASSERT cannot be used in a constructor.
    KeysInTurn()
    {
        TKeysInTurn::Begin();
        edit.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&edit));
    }
    // Does not wait for xdotool to finish, so the keys arrive while the test goes on running its
    // events. What is checked is just that the program started.
    static void Press(const QStringList &keys) { EXPECT_TRUE(QProcess::startDetached("xdotool", keys)); }

    QLineEdit edit;
};

TEST_F(KeysInTurn, DISABLED_StayWholeWhileTheProgramPauses)
{
    QTimer work;
    // Work that blocks the window for 300 ms out of about every 350. At 4 ms a key, a whole code
    // arrives within one such pause.
    QObject::connect(&work, &QTimer::timeout, [] { QTest::qSleep(300); });
    work.start(50);
    for (const QString code : {"5601234567890", "MARTELO-12"}) {
        edit.clear();
        Press({"type", "--delay", "4", code});
        EXPECT_TRUE(QTest::qWaitFor([&] { return edit.text().size() >= code.size(); }, 60'000));
        // One more second after the length is reached, so that a key delivered twice would still
        // show up in the comparison.
        QTest::qWait(1000);
        EXPECT_EQ(edit.text().toStdString(), code.toStdString());
    }
}

TEST_F(KeysInTurn, DISABLED_WriteWithTheirAccentsInAWindowThatOpensLate)
{
    // The accent is a key of its own that writes nothing until the next letter, and this keyboard
    // layout has it.
    ASSERT_EQ(QProcess::execute("setxkbmap", {"pt"}), 0);
    const QScopedValueRollback<const QWidget *> atWork(TKeysInTurn::atWork, &edit);
    // The keys are sent half a second before the window for them exists. They have to wait for it
    // and still join the accent and the a into á.
    Press({"key", "dead_acute", "a", "l", "v", "a", "r", "o"});
    QTest::qWait(500);
    QLineEdit name;
    name.show();
    EXPECT_TRUE(QTest::qWaitFor([&] { return name.text() == "álvaro"; })) << name.text().toStdString();
}

TEST_F(KeysInTurn, DISABLED_CancelWhatIsUnderWay)
{
    for (const QString key : {"Return", "space", "Escape"}) {
        QProgressDialog progress("A ler os dados...", "Cancelar", 0, 0, &edit);
        progress.setWindowModality(Qt::ApplicationModal);
        progress.show();
        // A key sent sooner would go to the field behind the progress window.
        ASSERT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &progress; }));
        Press({"key", key});
        EXPECT_TRUE(QTest::qWaitFor([&] { return progress.wasCanceled(); })) << key.toStdString();
    }
}

// The question with which it closes could not be answered.
TEST_F(KeysInTurn, DISABLED_LetNoWindowCloseWhileTheyAreLookedFor)
{
    // Queued, so the request to close lies among the waiting events when HaveText looks through
    // them. It must look without delivering that one.
    QMetaObject::invokeMethod(&edit, &QWidget::close, Qt::QueuedConnection);
    EXPECT_FALSE(TKeysInTurn::HaveText());
    EXPECT_TRUE(edit.isVisible());
}

// Which Qt is told here before the desktop does it.
static void LoseKeyboard(const QWidget &window)
{
    // xcb_send_event reads 32 bytes whatever the event, and the union makes sure that there are as
    // many.
    const union {
        xcb_focus_out_event_t event;
        char sent[32];
    } news = {{XCB_FOCUS_OUT, XCB_NOTIFY_DETAIL_NONLINEAR, 0, xcb_window_t(window.winId()), 0, {}}};
    xcb_connection_t *desktop = qApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
    // With an empty event mask the X server sends the event to the program that made the window,
    // which is this one. The keyboard itself does not move; just Qt believes that it has.
    xcb_send_event(desktop, 0, news.event.event, XCB_EVENT_MASK_NO_EVENT, news.sent);
    xcb_flush(desktop);
    EXPECT_TRUE(QTest::qWaitFor([] { return !QApplication::activeWindow(); }));
}

TEST_F(KeysInTurn, DISABLED_ReachAWindowThatQtDoesNotKnowToHaveTheKeyboard)
{
    int pressed = 0;
    QShortcut command(QKeySequence(Qt::Key_F3), &edit, [&pressed] { ++pressed; });
    LoseKeyboard(edit);
    Press({"key", "F3", "1"});
    // The digit is sent after F3, so once it has arrived the shortcut has had its turn and can be
    // counted.
    EXPECT_TRUE(QTest::qWaitFor([&] { return edit.text() == "1"; }));
    EXPECT_EQ(pressed, 1);
}

TEST_F(KeysInTurn, DISABLED_WriteAndPressNothingWhenTheUserComesBackFromAnotherProgram)
{
    int pressed = 0;
    QShortcut save({"Alt+G"}, &edit, [&pressed] { ++pressed; });
    QShortcut saveToo({"Ctrl+Return"}, &edit, [&pressed] { ++pressed; });
    // Leaves a dot for each Return that the field handles, so the final text tells which of them
    // came through and where among the digits.
    QObject::connect(&edit, &QLineEdit::returnPressed, [&] { edit.insert("."); });
    QWindow other;
    {
        // While edit is marked as at work its keys are held back, and in that time another window
        // takes the keyboard. The mark goes at the end of this block, before edit becomes active
        // again.
        const QScopedValueRollback<const QWidget *> atWork(TKeysInTurn::atWork, &edit);
        Press({"key", "Return", "1", "2", "ctrl+Return", "Return", "alt+g"});
        QTest::qWait(500);
        other.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
        QEventLoop rest;  // without the pauses of qWait
        QTimer::singleShot(5000, &rest, &QEventLoop::quit);
        rest.exec();
        EXPECT_TRUE(other.isActive());
    }
    other.close();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&edit));
    Press({"key", "3"});
    // The 3 is typed last, so when it shows, whatever was held back before it has been delivered
    // or dropped.
    EXPECT_TRUE(QTest::qWaitFor([&] { return edit.text().endsWith('3'); }));
    EXPECT_EQ(edit.text().toStdString(), "12.3");
    EXPECT_EQ(pressed, 0);
}

TEST(KeysInTurnScans, DISABLED_AreWholeThoughAQuestionOpensAndClosesAmongThem)
{
    TForm form;
    auto *seek = form.Make<QLineEdit>("Procura");
    auto *press = form.Make<QPushButton>("Novo", "&Novo");
    form.SetLayout(Column{seek, press});
    QStringList read;
    int answered = 0;
    SearchForScans({seek}, [&read](const QString &code) { read << code; });
    QObject::connect(press, &QPushButton::clicked, [&answered] { ++answered; });
    form.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    QTimer ask;
    ask.setInterval(200);
    QObject::connect(&ask, &QTimer::timeout, [&] {
        // One question at a time: the timer goes on firing while a question runs its own events.
        if (QApplication::activeModalWidget())
            return;
        TForm question(&form);
        auto *yes = question.Make<QPushButton>("Sim", "&Sim");
        question.SetLayout(Column{yes});
        question.SetDefaultButton(yes);
        TForm::SetModalResult(yes, mrYes);
        // Closes the question with No after 200 ms. As the timer belongs to the question, it
        // cannot fire once that is gone.
        QTimer::singleShot(200, &question, [&question] { question.CloseWith(mrNo); });
        // Yes is the default button, so mrYes means that the Return behind a scanned code answered
        // the question. A click on Novo adds to the same count.
        answered += question.ShowModal() == mrYes;
    });
    for (QWidget *focused : std::initializer_list<QWidget *>{press, seek}) {
        SCOPED_TRACE(focused->objectName().toStdString());
        focused->setFocus();
        read.clear();
        QStringList codes, keys{"key", "--delay", "8"};
        // Forty different codes of 13 digits, such as 5601234007919 for i = 1, each followed by
        // Return. The 560 keys at 8 ms take over four seconds, time enough for many questions to
        // open and close among them.
        for (int i = 0; i < 40; ++i) {
            codes << QString::number(5'601'234'000'000 + i * 7'919);
            keys << codes.last().split("", Qt::SkipEmptyParts) << "Return";
        }
        ask.start();
        QProcess scanner;
        scanner.start("xdotool", keys);
        // Waiting this way keeps the events running; waitForFinished would stop the questions and
        // the reading of keys.
        ASSERT_TRUE(QTest::qWaitFor([&] { return scanner.state() == QProcess::NotRunning; }, 60'000));
        EXPECT_TRUE(QTest::qWaitFor([&] { return read.size() == codes.size(); }, 10'000));
        // No new question may open, and the last one has to be gone, before the next round sets
        // the focus.
        ask.stop();
        EXPECT_TRUE(QTest::qWaitFor([] { return !QApplication::activeModalWidget(); }));
        EXPECT_EQ(read.join(' ').toStdString(), codes.join(' ').toStdString());
        EXPECT_EQ(answered, 0);
    }
}

// That one desktop leaves it to the form to take the keyboard.
TEST_F(KeysInTurn, DISABLED_ReachAFormThatOpensAmongThemOnGnome)
{
    qputenv("WAYLAND_DISPLAY", "none");
    qputenv("XDG_CURRENT_DESKTOP", "GNOME");
    for (int i = 0; i < 5; ++i) {
        TForm form(&edit);
        auto *name = form.Make<QLineEdit>("Nome");
        form.SetLayout(Column{name});
        QProcess hand;
        // Both timers fire within ShowModal: this one starts the typing as the form opens, the
        // next one waits for the result.
        QTimer::singleShot(0, &form, [&] { hand.start("xdotool", {"type", "--delay", "30", "martelo"}); });
        QTimer::singleShot(0, &form, [&] {
            EXPECT_TRUE(QTest::qWaitFor([&] { return name->text() == "martelo"; })) << name->text().toStdString();
            QProcess desktop;
            // Asks the X server which window has the keyboard, again and again until it is the
            // form, since Qt's own idea of it may differ.
            EXPECT_TRUE(QTest::qWaitFor([&] {
                desktop.start("xdotool", {"getwindowfocus"});
                desktop.waitForFinished();
                return desktop.readAllStandardOutput().toULongLong() == form.winId();
            }));
            // Reached even if a check above failed, because EXPECT does not return; otherwise
            // ShowModal would not end.
            form.CloseWith(mrOk);
        });
        form.ShowModal();
    }
    qunsetenv("WAYLAND_DISPLAY");
    qunsetenv("XDG_CURRENT_DESKTOP");
}

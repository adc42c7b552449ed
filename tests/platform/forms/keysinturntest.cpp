#include "platform/forms/keysinturn.h"

#include <QApplication>
#include <QLineEdit>
#include <QProcess>
#include <QProgressDialog>
#include <QTest>
#include <QTimer>

#include <gtest/gtest.h>

// Run with real keys, on a screen of their own.
class KeysInTurn : public testing::Test
{
protected:
    KeysInTurn()
    {
        TKeysInTurn::Begin();
        edit.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&edit));
    }
    static void Press(const QStringList &keys) { EXPECT_TRUE(QProcess::startDetached("xdotool", keys)); }

    QLineEdit edit;
};

TEST_F(KeysInTurn, DISABLED_StayWholeWhileTheProgramPauses)
{
    QTimer work;
    QObject::connect(&work, &QTimer::timeout, [] { QTest::qSleep(300); });
    work.start(50);
    for (const QString code : {"5601234567890", "MARTELO-12"}) {
        edit.clear();
        Press({"type", "--delay", "4", code});
        EXPECT_TRUE(QTest::qWaitFor([&] { return edit.text().size() >= code.size(); }, 60'000));
        QTest::qWait(1000);
        EXPECT_EQ(edit.text().toStdString(), code.toStdString());
    }
}

TEST_F(KeysInTurn, DISABLED_CancelWhatIsUnderWay)
{
    for (const QString key : {"Return", "space", "Escape"}) {
        QProgressDialog progress("A ler os dados...", "Cancelar", 0, 0, &edit);
        progress.setWindowModality(Qt::ApplicationModal);
        progress.show();
        ASSERT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &progress; }));
        Press({"key", key});
        EXPECT_TRUE(QTest::qWaitFor([&] { return progress.wasCanceled(); })) << key.toStdString();
    }
}

// The question with which it closes could not be answered.
TEST_F(KeysInTurn, DISABLED_LetNoWindowCloseWhileTheyAreLookedFor)
{
    QMetaObject::invokeMethod(&edit, &QWidget::close, Qt::QueuedConnection);
    EXPECT_FALSE(TKeysInTurn::HaveText());
    EXPECT_TRUE(edit.isVisible());
}

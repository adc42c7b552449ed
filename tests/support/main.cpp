#include "platform/database/apartwork.h"
#include "platform/forms/theme.h"
#include "platform/text/qttexts.h"
#include "tests/support/sanitizeroptions.h"

#include <gtest/gtest.h>

#include <QApplication>

#include <ibase.h>

static QtMessageHandler printMessage = nullptr;

// What the program survives but must not do.
static void FailOnMisuse(QtMsgType type, const QMessageLogContext &context, const QString &text)
{
    if (text.startsWith("Misuse:"))
        ADD_FAILURE() << text.toStdString();
    else
        printMessage(type, context, text);
}

int main(int argc, char **argv)
{
    if (const auto result = DoApartWork(argc, argv))
        return *result;
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    printMessage = qInstallMessageHandler(FailOnMisuse);
    SpeakPortuguese(application);
    ApplyTheme(application);
    testing::InitGoogleTest(&argc, argv);
    const int result = RUN_ALL_TESTS();
    // The engine's threads would end while the leak checker counts them, which it does not survive.
    fb_shutdown(0, fb_shutrsn_exit_called);
    return result;
}

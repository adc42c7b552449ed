#include "platform/theme.h"

#include <gtest/gtest.h>

#include <QApplication>

int main(int argc, char **argv)
{
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    ApplyTheme(application);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}

// The Firebird client keeps its character-set converters until the process ends.
extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libfbclient\nleak:libEngine12\nleak:libfontconfig\n";
}

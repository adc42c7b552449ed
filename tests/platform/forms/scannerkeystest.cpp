#include "platform/forms/scannerkeys.h"

#include <QKeyEvent>

#include <gtest/gtest.h>

// A key every 5 ms, let go after 2. A blank is a rest of 100 ms more.
static std::string CodeOf(const QString &keys)
{
    TScannerKeys scanner;
    quint64 time = 1'000;
    for (const QChar key : keys) {
        if (key == ' ') {
            time += 100;
            continue;
        }
        const int code = key == '\n' ? int(Qt::Key_Return) : int(key.toUpper().unicode());
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, code, {}, key.unicode(), 0, 0, key == '\n' ? QString("\r") : QString(key));
            event.setTimestamp(type == QEvent::KeyPress ? time : time + 2);
            scanner.Take(&event);
        }
        time += 5;
    }
    return scanner.Code().toStdString();
}

TEST(ScannerKeys, ACodeIsWholeThoughItsScannerHesitates)
{
    EXPECT_EQ(CodeOf("CX12\n"), "CX12");
    EXPECT_EQ(CodeOf("CX 12\n"), "CX12");
    EXPECT_EQ(CodeOf("560123 4567 890\n"), "5601234567890");
    EXPECT_EQ(CodeOf("1 2\n"), "") << "a hand may be quick once";
    EXPECT_EQ(CodeOf("C X 1 2 \n"), "");
    EXPECT_EQ(CodeOf("3  12\n"), "12") << "what was typed before the scan is no part of it";
}

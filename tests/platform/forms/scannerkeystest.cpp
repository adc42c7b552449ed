/*
 * Feeds made-up key events to a TScannerKeys and checks which code it has found at the end. CodeOf
 * turns a string into presses and releases on a clock of its own, so the pauses that tell a
 * scanner from a hand need no real waiting.
 */
#include "platform/forms/scannerkeys.h"

#include <QKeyEvent>

#include <gtest/gtest.h>

// A key every 5 ms, let go after 2. A blank is a rest of 100 ms more, a dot one of 35, a "v" the Down key.
static std::string CodeOf(const QString &keys)
{
    TScannerKeys scanner;
    quint64 time = 1'000;
    for (const QChar key : keys) {
        if (key == ' ' || key == '.') {
            // Comes on top of the 5 ms added after the key before: "C X" puts 105 ms between the
            // two presses, "4.2" puts 40.
            time += key == ' ' ? 100 : 35;
            continue;
        }
        const int code = key == '\n'  ? int(Qt::Key_Return)
                         : key == 'v' ? int(Qt::Key_Down)
                                      : int(key.toUpper().unicode());
        const QString text = key == '\n' ? "\r" : key == 'v' ? QString() : QString(key);
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, code, {}, key.unicode(), 0, 0, text);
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
    EXPECT_EQ(CodeOf("4.25.0\n"), "4250") << "a desktop hands keys on unevenly";
    EXPECT_EQ(CodeOf("1 2\n"), "") << "a hand may be quick once";
    EXPECT_EQ(CodeOf("C X 1 2 \n"), "");
    EXPECT_EQ(CodeOf("5 v 5601234\n"), "5601234") << "the 5 stands in the line above";
    // Two blanks make 205 ms between the presses, which cuts off the 3; the 105 ms within "CX 12"
    // did not part that code.
    EXPECT_EQ(CodeOf("3  12\n"), "12") << "what was typed before the scan is no part of it";
}

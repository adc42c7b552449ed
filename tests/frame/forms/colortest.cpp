/*
 * Checks how colours are read from text, how well words stand out from their ground, and how the
 * colour dialog stores a scheme for a user. Contrast is measured as the distance between qGray
 * values, on rendered buttons or on palette entries. Theme, colour slots and current user belong
 * to the whole process, so tests that change them put them back through a scope guard or the
 * fixture's destructor.
 */
#include "frame/data/appprops.h"
#include "frame/forms/colors.h"
#include "frame/start/session.h"
#include "frame/users/usercolors.h"
#include "platform/forms/theme.h"
#include "tests/support/picture.h"
#include "tests/support/screentest.h"

#include <gtest/gtest.h>

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QScopeGuard>
#include <QTest>
#include <QToolButton>

TEST(Colors, TextsOfStoredSchemes)
{
    // After "$" the bytes stand in the order blue, green, red: $00FF0080 has blue FF, green 00 and
    // red 80. After "#", or with no sign at all, red comes first. Six digits are enough after "$",
    // but two give an invalid colour, as does an empty text.
    const struct
    {
        const char *text;
        QColor color;
    } cases[] = {
        {"clRed", Qt::red},
        {"$00FF0080", QColor(0x80, 0, 0xFF)},
        {"#80ff00", QColor(0x80, 0xFF, 0)},
        {"vermelho", Qt::red},
        {"$00FF00", QColor(0, 0xFF, 0)},
        {"$FF", QColor()},
        {"80FF00", QColor(0x80, 0xFF, 0)},
        {"", QColor()},
    };
    for (const auto &c : cases)
        EXPECT_EQ(ColorFromText(c.text), c.color) << c.text;
    EXPECT_EQ(ColorToText(QColor(0x80, 0, 0xFF)), "$00FF0080");
    EXPECT_EQ(ColorToText(Qt::red), "clRed");
}

TEST(Colors, TextStaysLegibleOnAnyFace)
{
    // For pure red qGray gives 255 * 11 / 32 = 87, so black on it would be 87 away and white 168;
    // both would pass the limit of 75.
    for (const QRgb rgb : {0x000000, 0x800000, 0xFF0000, 0xFFFF00, 0x0F6E6E, 0xFFFFFF, 0x808080, 0x00FF00})
        EXPECT_GT(std::abs(qGray(ReadableOn(QColor(rgb)).rgb()) - qGray(rgb)), 75) << std::hex << rgb;
}

// How much the caption stands out from its button.
static int Strength(QAbstractButton &button, bool enabled)
{
    button.setEnabled(enabled);
    const QImage picture = button.grab().toImage();
    // Five pixels in from the corner, past the border and outside the centred caption. The loops
    // keep the same margin, so that the border is not measured as if it were text.
    const int ground = qGray(picture.pixel(5, 5));
    int most = 0;
    for (int y = 5; y < picture.height() - 5; ++y) {
        for (int x = 5; x < picture.width() - 5; ++x)
            most = std::max(most, std::abs(qGray(picture.pixel(x, y)) - ground));
    }
    return most;
}

TEST(Colors, ADisabledButtonLooksSoInEveryScheme)
{
    const auto restore = qScopeGuard([] { ApplyTheme(*qApp); });
    const ThemeColors builtIn;
    ThemeColors blackBorder, dark;
    // A black border and text in an otherwise built-in scheme, and below it a dark scheme with
    // white text, where paler no longer means weaker.
    blackBorder.border = blackBorder.text = Qt::black;
    dark.window = dark.button = QColor(0x203040);
    dark.text = dark.border = Qt::white;
    for (const ThemeColors &scheme : {builtIn, blackBorder, dark}) {
        ApplyTheme(*qApp, scheme);
        QPushButton button("HHH");
        QToolButton tool;
        tool.setText("HHH");
        for (QAbstractButton *one : {static_cast<QAbstractButton *>(&button), static_cast<QAbstractButton *>(&tool)}) {
            const int disabled = Strength(*one, false);
            // With an enabled caption 150 levels from its ground, a disabled one has to lie
            // between 31 and 89: clearly weaker, yet still readable.
            EXPECT_LT(disabled, 0.6 * Strength(*one, true)) << scheme.window.name().toStdString();
            EXPECT_GT(disabled, 30) << "it can still be read";
        }
        tool.setCheckable(true);
        tool.setChecked(true);
        EXPECT_GT(Strength(tool, true), 75) << scheme.border.name().toStdString();
    }
}

TEST(Colors, WordsCanBeReadOnEveryGroundInDarkSchemesToo)
{
    // Sets the two slots, applies the scheme and returns the resulting palette. The slots alone
    // are not enough; ApplyColorScheme carries them over to the application.
    const auto choose = [](const QColor &window, const QColor &text) {
        SetColorSlot(csWindow, window);
        SetColorSlot(csText, text);
        ApplyColorScheme();
        return QApplication::palette();
    };
    // Taken before the first scheme is applied, since the end of the test compares against it.
    const QPalette builtIn = QApplication::palette();
    // With true as second argument GetColorSlot gives the built-in colour and not the one now set,
    // which is why this still works after other schemes were chosen.
    const auto restore = qScopeGuard([&] { choose(GetColorSlot(csWindow, true), GetColorSlot(csText, true)); });
    const std::pair<QRgb, QRgb> schemes[] = {
        {0x202124, 0xF0F0F0}, {0x002B36, 0xEEE8D5}, {0x000000, 0xFFFFFF}, {0x0065CE, 0xFFFFFF}, {0xFFFF97, 0x000000},
    };
    for (const auto &[window, text] : schemes) {
        const QPalette shown = choose(window, text);
        for (const auto ground : {QPalette::Window, QPalette::Base, QPalette::AlternateBase}) {
            for (const auto words : {QPalette::WindowText, QPalette::Text, QPalette::Dark, QPalette::BrightText}) {
                // Each scheme is checked in twelve pairs, three grounds by four kinds of words.
                // Dark and BrightText are among them because they too are used for words.
                EXPECT_GT(std::abs(qGray(shown.color(words).rgb()) - qGray(shown.color(ground).rgb())), 60)
                    << std::hex << window << ": " << words << " on " << ground;
            }
        }
    }
    EXPECT_EQ(choose(GetColorSlot(csWindow, true), GetColorSlot(csText, true)), builtIn);
    EXPECT_EQ(builtIn.color(QPalette::Base), Qt::white);
    EXPECT_EQ(builtIn.color(QPalette::BrightText), QColor(0xb3261e));
}

class ColorDialog : public ScreenTest
{
protected:
    ColorDialog() { SetCurrentUser(1); }
    ~ColorDialog() override
    {
        // No colours are stored under this number, and such a user gets the built-in ones, which
        // clears what the test left on the screen.
        ApplyUserColors(-99);
        SetCurrentUser(0);
    }
};

TEST_F(ColorDialog, StoresAThemeAndGivesItBackAtLogin)
{
    const QColor builtIn = GetColorSlot(csHeader);
    answers.Expect("Configurar Cores", [](QWidget *window) {
        auto *dialog = static_cast<TGrlColorDlg *>(window);
        SavePicture(dialog, "colors");
        dialog->cbTema->setCurrentText("Azuis");
        // Qt emits activated only when the user picks an entry, not on setCurrentText, so the
        // signal is sent by hand.
        Q_EMIT dialog->cbTema->activated(dialog->cbTema->currentIndex());
        EXPECT_EQ(dialog->texts[0]->text(), "#0065CE");
        SavePicture(dialog, "colors-blue");
        QTest::mouseClick(dialog->btOk, Qt::LeftButton);
    });
    // Opened with -1 the dialog stores for the user logged in, here 1, as the calls further down
    // show.
    EXPECT_TRUE(ExecColorDlg(-1));
    EXPECT_EQ(GetColorSlot(csHeader), QColor(0x0065CE));

    ApplyUserColors(2);
    EXPECT_EQ(GetColorSlot(csHeader), builtIn) << "a user without colours of his own";
    ApplyUserColors(1);
    EXPECT_EQ(GetColorSlot(csHeader), QColor(0x0065CE));
    EXPECT_EQ(GetAppProp("Personalizar Cores", 1).prop1.count("\r\n"), 11);
}

TEST_F(ColorDialog, AnUnreadableColourLeavesTheOthersInTheirPlaces)
{
    const QColor builtIn = GetColorSlot(csWindow);
    // Colours are stored one to a line and found by position: the first is the header, the third
    // the header's text. The blank line must still count, or blue would move up to another slot.
    ASSERT_TRUE(SetAppProp("Personalizar Cores", {"clRed\r\n\r\nclBlue\r\nclWhatever\r\n"}, 1));
    ApplyUserColors(1);
    EXPECT_EQ(GetColorSlot(csHeader), Qt::red);
    EXPECT_EQ(GetColorSlot(csWindow), builtIn);
    EXPECT_EQ(GetColorSlot(csHeaderText), Qt::blue);
}

TEST_F(ColorDialog, CancelAndOtherUsersLeaveTheScreenAlone)
{
    const QColor window = GetColorSlot(csWindow);
    // Types a window colour and checks that the screen follows before anything is confirmed, which
    // is what leaving the dialog then has to undo.
    const auto typeWindowColor = [](QWidget *dialog) {
        auto *text = static_cast<TGrlColorDlg *>(dialog)->texts[2];
        text->clear();
        QTest::keyClicks(text, "#FFEEDD");
        EXPECT_EQ(GetColorSlot(csWindow), QColor(0xFFEEDD)) << "seen at once";
    };
    answers.Expect("Configurar Cores", [&](QWidget *dialog) {
        typeWindowColor(dialog);
        QTest::keyClick(dialog, Qt::Key_Escape);
    });
    EXPECT_FALSE(ExecColorDlg(1));
    EXPECT_EQ(GetColorSlot(csWindow), window);

    answers.Expect("Configurar Cores", [&](QWidget *dialog) {
        typeWindowColor(dialog);
        QTest::mouseClick(static_cast<TGrlColorDlg *>(dialog)->btOk, Qt::LeftButton);
    });
    // User 1 is logged in, so a scheme confirmed for user 2 is stored but must not stay on the
    // screen. It appears once that user's colours are applied.
    EXPECT_TRUE(ExecColorDlg(2));
    EXPECT_EQ(GetColorSlot(csWindow), window);
    ApplyUserColors(2);
    EXPECT_EQ(GetColorSlot(csWindow), QColor(0xFFEEDD));
}

TEST_F(ColorDialog, TextMustDifferFromItsBackground)
{
    answers.Expect("Configurar Cores", [this](QWidget *window) {
        auto *dialog = static_cast<TGrlColorDlg *>(window);
        const QColor before = GetColorSlot(csText);
        dialog->texts[3]->clear();
        // Registered from inside the open dialog, right before the keys that make both colours
        // equal. The refused colour must not reach the slot.
        answers.Expect("\"Texto da janela\" tem que ser diferente de \"Fundo da janela\"");
        QTest::keyClicks(dialog->texts[3], GetColorSlot(csWindow).name());
        EXPECT_EQ(GetColorSlot(csText), before);
        QTest::keyClick(dialog, Qt::Key_Escape);
    });
    ExecColorDlg(1);
}

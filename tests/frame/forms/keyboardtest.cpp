/*
 * Tests the on-screen keyboard against a real form with a text line, a number field, notes and a
 * read-only line. The fixture switches the keyboard on and focuses the first field; the tests then
 * tap keys found by their faces and look at the field or at where the keyboard stands. Shown()
 * lets pending events run before it looks, so it comes after a change of focus. The later tests
 * cover touch on lists, the keyboard's place on the screen and the stored setting.
 */
#include "frame/forms/virtualkeyboard.h"
#include "platform/forms/form.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"

#include <QGridLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPointingDevice>
#include <QPushButton>
#include <QScrollBar>
#include <QSpinBox>
#include <QTableWidget>
#include <QTemporaryDir>
#include <QTest>
#include <QToolButton>
#include <QWindow>

#include <gtest/gtest.h>

class KeyboardTest : public testing::Test
{
protected:
    class Form : public TForm
    {
    public:
        QLineEdit *name = Make<QLineEdit>("name");
        QSpinBox *count = Make<QSpinBox>("count");
        QPlainTextEdit *notes = Make<QPlainTextEdit>("notes");
        QLineEdit *fixed = Make<QLineEdit>("fixed");

        Form()
        {
            SetLayout(Column{name, count, notes, fixed});
            fixed->setReadOnly(true);
        }
    };

    KeyboardTest()
    {
        // Before the form is shown and focused, as the keyboard comes up in answer to the focus.
        SetVirtualKeyboard(true);
        form.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&form));
        form.name->setFocus();
    }
    // Runs while the form still exists, since members are destroyed after this body.
    ~KeyboardTest() override { SetVirtualKeyboard(false); }

    // The keyboard is a child of the form it types into; null as long as there is none.
    TGrlTeclaDlg *Keyboard() { return form.findChild<TGrlTeclaDlg *>(); }
    bool Shown()
    {
        // Without a window manager the keyboard is activated first and hands that back.
        QCoreApplication::processEvents();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&form));
        return Keyboard() && Keyboard()->isVisible();
    }

    // Gives null if no key has this face, which tests use to see which keys are offered. The face
    // is the button's raw text, so a visible & is written "&&".
    QPushButton *Key(const QString &face)
    {
        const auto keys = Keyboard()->findChildren<QPushButton *>();
        const auto key = std::ranges::find(keys, face, &QPushButton::text);
        return key == keys.end() ? nullptr : *key;
    }
    // Taps the keys with these faces.
    void Tap(const QStringList &faces)
    {
        for (const QString &face : faces)
            QTest::mouseClick(Key(face), Qt::LeftButton);
    }

    Form form;
};

TEST_F(KeyboardTest, TypesIntoTheFocusedField)
{
    ASSERT_TRUE(Shown());
    SavePicture(Keyboard(), "keyboard");
    // Caps stays on until tapped again, giving "AÇ" and then a small "o". The "!&& 123" key
    // changes to the page with the signs and, further down, back to the letters.
    Tap({"Caps", "A", "Ç", "Caps", "o", "!&& 123", "&&", "€"});
    EXPECT_EQ(form.name->text(), "AÇo&€");
    // Ctrl+A selects everything and the x replaces it. Were Ctrl still held, the x would cut the
    // text and leave the field empty.
    Tap({"!&& 123", "Ctrl", "a", "x"});
    EXPECT_EQ(form.name->text(), "x") << "Ctrl is for one key";
    Tap({"Esc"});
    EXPECT_FALSE(Shown());
    // The field never lost the focus, so a click on it has to be enough to bring the keyboard
    // back.
    QTest::mouseClick(form.name, Qt::LeftButton);
    EXPECT_TRUE(Shown());
}

TEST_F(KeyboardTest, SuitsTheField)
{
    EXPECT_FALSE(Key("€"));
    form.count->setFocus();
    ASSERT_TRUE(Shown());
    EXPECT_TRUE(Key("€"));
    form.notes->setFocus();
    ASSERT_TRUE(Shown());
    EXPECT_FALSE(Key("€"));
    form.fixed->setFocus();
    EXPECT_FALSE(Shown());
}

TEST_F(KeyboardTest, EnterMayOpenAnotherWindow)
{
    Answers answers;
    auto *open = form.Make<QPushButton>("open");
    open->show();
    form.SetDefaultButton(open);
    // Enter now presses the default button instead of going to the next field. Its click handler
    // runs a modal form, so the tap on the key returns only when that form is closed.
    form.SetEnterMovesOn(false);
    QObject::connect(open, &QPushButton::clicked, [] { Form().ShowModal(); });
    answers.Expect("", [](QWidget *other) {
        // The other form must get a keyboard of its own while the first one is still busy with its
        // Enter key.
        EXPECT_TRUE(QTest::qWaitFor([&] { return other->findChild<TGrlTeclaDlg *>(); }));
        other->close();
    });
    ASSERT_TRUE(Shown());
    // Found by its place in the grid, row 1 and column 11, and not by its face.
    auto *enter = static_cast<QGridLayout *>(Keyboard()->layout())->itemAtPosition(1, 11)->widget();
    // Sent to the window and not to the button, so the click takes the same way as one from the
    // system.
    QTest::mouseClick(Keyboard()->windowHandle(), Qt::LeftButton, {}, enter->geometry().center());
    EXPECT_EQ(answers.Heard().size(), 1);
}

TEST_F(KeyboardTest, ListOffersItsMenu)
{
    QTableWidget list(&form);
    int menus = 0;
    list.setContextMenuPolicy(Qt::CustomContextMenu);
    QObject::connect(&list, &QWidget::customContextMenuRequested, [&] { ++menus; });
    list.show();
    list.setFocus();
    EXPECT_FALSE(Shown());
    // A list takes no text, so it gets a small button for its context menu instead of the
    // keyboard.
    auto *button = list.findChild<QToolButton *>("GrlTeclaPop");
    ASSERT_TRUE(button);
    button->click();
    EXPECT_EQ(menus, 1);
}

TEST_F(KeyboardTest, FingersDoubleClickOnAListOnceTheyAreLifted)
{
    QTableWidget list(40, 1, &form);
    form.setGeometry(0, 0, 700, 300);
    list.resize(form.size());
    // The eighth case is shifted by 7 * 80 = 560 and taps at 580, which still lies inside this
    // column.
    list.setColumnWidth(0, 650);
    list.show();
    int opened = 0;
    bool isDown = false;
    QObject::connect(&list, &QTableWidget::cellDoubleClicked, [&] {
        ++opened;
        EXPECT_FALSE(isDown) << "the list may close, and the finger's next tap would be lost";
    });
    const std::unique_ptr<QPointingDevice> screen(QTest::createTouchDevice());
    const auto tap = [&](QWidget *on, const QPoint &at, const QPoint &roll) {
        isDown = true;
        // The sequence sends its touch when the temporary is destroyed at the end of the
        // statement, so press, move and release arrive as three events.
        QTest::touchEvent(on, screen.get()).press(0, at);
        QTest::touchEvent(on, screen.get()).move(0, at + roll);
        // Cleared before the release is sent, because the double click is expected while the
        // release is being handled.
        isDown = false;
        QTest::touchEvent(on, screen.get()).release(0, at + roll);
    };
    const struct
    {
        const char *name;
        QList<QPoint> taps;
        int opened;
        // A second tap 18 pixels to the side still makes a double click, one 40 pixels away or on
        // another row does not. A finger may roll 15 pixels down, but 50 sideways is a drag. Three
        // taps open once, not twice.
        QPoint roll = {2, 1};
    } cases[] = {{"once", {{20, 10}}, 0},
                 {"beside it", {{20, 10}, {38, 14}}, 1},
                 {"on the same pixel", {{20, 10}, {20, 10}}, 1},
                 {"rolling to the next row", {{20, 20}, {21, 20}}, 1, {0, 15}},
                 {"three times", {{20, 10}, {22, 11}, {25, 12}}, 1},
                 {"far away", {{20, 10}, {60, 10}}, 0},
                 {"dragging", {{20, 10}, {21, 10}}, 0, {50, 0}},
                 {"on the next row", {{20, 24}, {20, 38}}, 0}};
    int x = 0;  // Each case is out of reach of the one before.
    for (const auto &c : cases) {
        opened = 0;
        for (const QPoint &at : c.taps)
            tap(list.viewport(), at + QPoint(x, 0), c.roll);
        EXPECT_EQ(opened, c.opened) << c.name;
        x += 80;
    }
    QScrollBar *bar = list.verticalScrollBar();
    // Two touches close together, the second moving 20 pixels down: on a scroll bar this has to
    // scroll and not become a double click.
    tap(bar, {5, 25}, {});
    tap(bar, {6, 25}, {0, 20});
    EXPECT_GT(bar->value(), 0) << "a second touch drags";
    // The list covers the whole form, so it has to go before the field below is used again.
    list.hide();

    form.name->setFocus();
    ASSERT_TRUE(Shown());
    QPushButton *key = Key("o");
    // Quick taps close to each other, as in fast typing; each has to give a letter, and none may
    // be lost to a double click.
    for (const QPoint &at : {QPoint(10, 10), QPoint(14, 12), QPoint(11, 15)})
        tap(key, at, {});
    EXPECT_EQ(form.name->text(), "ooo");
}

TEST_F(KeyboardTest, StaysClearOfTheField)
{
    ASSERT_TRUE(Shown());
    const QRect room = form.screen()->availableGeometry();
    EXPECT_EQ(Keyboard()->geometry().bottom(), room.bottom());
    Keyboard()->hide();
    // Leaves the form only the lowest 40 pixels, where the keyboard would normally stand. It was
    // hidden first, so the click makes it choose its place anew.
    form.move(0, room.bottom() - 40);
    QTest::mouseClick(form.name, Qt::LeftButton);
    ASSERT_TRUE(Shown());
    EXPECT_FALSE(Keyboard()->geometry().intersects(form.geometry()));
}

TEST_F(KeyboardTest, SwitchIsKept)
{
    QTemporaryDir folder;
    const QByteArray before = qgetenv("MERCALO_DATA");
    // Points the program's data at a temporary folder, so that the test does not change the
    // setting of whoever runs it.
    qputenv("MERCALO_DATA", folder.path().toLocal8Bit());
    // The fixture has the keyboard on, so this turns it off. The result is true here and for
    // turning it on again, so it does not tell the new state.
    EXPECT_TRUE(ToggleVirtualKeyboardSetting());
    EXPECT_FALSE(VirtualKeyboardOn());
    EXPECT_FALSE(Shown());
    EXPECT_TRUE(ToggleVirtualKeyboardSetting());
    // Switches off without storing, so that only the kept setting can turn it on again.
    SetVirtualKeyboard(false);
    LoadVirtualKeyboardSetting();
    EXPECT_TRUE(VirtualKeyboardOn());
    qputenv("MERCALO_DATA", before);
}

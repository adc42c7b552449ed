#include "frame/forms/virtualkeyboard.h"
#include "platform/forms/form.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"

#include <QGridLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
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
        SetVirtualKeyboard(true);
        form.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&form));
        form.name->setFocus();
    }
    ~KeyboardTest() override { SetVirtualKeyboard(false); }

    TGrlTeclaDlg *Keyboard() { return form.findChild<TGrlTeclaDlg *>(); }
    bool Shown()
    {
        // Without a window manager the keyboard is activated first and hands that back.
        QCoreApplication::processEvents();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&form));
        return Keyboard() && Keyboard()->isVisible();
    }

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
    Tap({"Caps", "A", "Ç", "Caps", "o", "!&& 123", "&&", "€"});
    EXPECT_EQ(form.name->text(), "AÇo&€");
    Tap({"!&& 123", "Ctrl", "a", "x"});
    EXPECT_EQ(form.name->text(), "x") << "Ctrl is for one key";
    Tap({"Esc"});
    EXPECT_FALSE(Shown());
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
    form.SetEnterMovesOn(false);
    QObject::connect(open, &QPushButton::clicked, [] { Form().ShowModal(); });
    answers.Expect("", [](QWidget *other) {
        EXPECT_TRUE(QTest::qWaitFor([&] { return other->findChild<TGrlTeclaDlg *>(); }));
        other->close();
    });
    ASSERT_TRUE(Shown());
    auto *enter = static_cast<QGridLayout *>(Keyboard()->layout())->itemAtPosition(1, 11)->widget();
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
    auto *button = list.findChild<QToolButton *>("GrlTeclaPop");
    ASSERT_TRUE(button);
    button->click();
    EXPECT_EQ(menus, 1);
}

TEST_F(KeyboardTest, StaysClearOfTheField)
{
    ASSERT_TRUE(Shown());
    const QRect room = form.screen()->availableGeometry();
    EXPECT_EQ(Keyboard()->geometry().bottom(), room.bottom());
    Keyboard()->hide();
    form.move(0, room.bottom() - 40);
    QTest::mouseClick(form.name, Qt::LeftButton);
    ASSERT_TRUE(Shown());
    EXPECT_FALSE(Keyboard()->geometry().intersects(form.geometry()));
}

TEST_F(KeyboardTest, SwitchIsKept)
{
    QTemporaryDir folder;
    const QByteArray before = qgetenv("MERCALO_DATA");
    qputenv("MERCALO_DATA", folder.path().toLocal8Bit());
    EXPECT_TRUE(ToggleVirtualKeyboardSetting());
    EXPECT_FALSE(VirtualKeyboardOn());
    EXPECT_FALSE(Shown());
    EXPECT_TRUE(ToggleVirtualKeyboardSetting());
    SetVirtualKeyboard(false);
    LoadVirtualKeyboardSetting();
    EXPECT_TRUE(VirtualKeyboardOn());
    qputenv("MERCALO_DATA", before);
}

/*
 * Shows real forms and works them with simulated keys, clicks and wheel turns. TCard is the model
 * for most tests: its layout decides the order of focus, the buttons carry the modal results, and
 * mayClose lets a test make it refuse to close. Modal forms are handled by Answers, whose function
 * is registered before ShowModal and acts while that call waits. The remaining tests cover
 * component tags, screen scaling, window placement and the wait cursor.
 */
#include "platform/forms/form.h"
#include "platform/forms/screenscale.h"
#include "platform/forms/waitcursor.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"
#include "tests/support/wheel.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QComboBox>
#include <QDateEdit>
#include <QLabel>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QScrollArea>
#include <QScrollBar>
#include <QSpinBox>
#include <QTabWidget>
#include <QTest>
#include <QToolButton>

namespace {

// A customer form with fields, two tab pages, groups and buttons. The controls are made by the
// initialisers of the members, which run before the constructor's body, so the body can already
// set them up and lay them out.
class TCard : public TForm
{
public:
    TCard()
    {
        // Answers finds the form by this title, so the tests that expect "Ficha de cliente" depend
        // on it.
        setWindowTitle("Ficha de cliente");
        lstNacion->addItems({"Portugal", "Espanha"});
        SetModalResult(btGravar, mrOk);
        SetDefaultButton(btGravar);
        SetCancelButton(btCancelar);
        SetModalResult(btCancelar, mrCancel);
        BuildLayout();
    }

    QLineEdit *FNumero = Make<QLineEdit>("FNumero");
    QLineEdit *FNome = Make<QLineEdit>("FNome");
    QLineEdit *FContribuinte = Make<QLineEdit>("FContribuinte");
    QComboBox *lstNacion = Make<QComboBox>("lstNacion");
    QTabWidget *FlatTabControl1 = Make<QTabWidget>("FlatTabControl1");
    QLineEdit *FMorada = Make<QLineEdit>("FMorada");
    QLineEdit *FLocalidade = Make<QLineEdit>("FLocalidade");
    QLineEdit *FCPostal = Make<QLineEdit>("FCPostal");
    QLineEdit *FMorada_Ent = Make<QLineEdit>("FMorada_Ent");
    QLineEdit *FLocalidade_Ent = Make<QLineEdit>("FLocalidade_Ent");
    QLineEdit *FCPostal_Ent = Make<QLineEdit>("FCPostal_Ent");
    QLineEdit *FContacto = Make<QLineEdit>("FContacto");
    QLineEdit *FCTel = Make<QLineEdit>("FCTel");
    QLineEdit *FLCredito = Make<QLineEdit>("FLCredito");
    QCheckBox *FBloqueado = Make<QCheckBox>("FBloqueado", "Bloqueado");
    // Left out of BuildLayout on purpose, for the test that such a control stays hidden when the
    // form is shown.
    QLineEdit *unused = Make<QLineEdit>("unused");
    QPushButton *btCancelar = Make<QPushButton>("FlatButton1", "&Cancelar");
    QPushButton *btGravar = Make<QPushButton>("FlatButton2", "&Gravar");

    // While false, OnCloseQuery objects and every way of ending the form has to leave it open.
    bool mayClose = true;

protected:
    bool OnCloseQuery() override { return mayClose; }

private:
    void BuildLayout()
    {
        // The order of this description is what the focus follows, not the order in which the
        // controls were made. Gravar stands before Cancelar here although it is declared after it.
        SetLayout(Column{
            Fields{{"Número", FNumero}, {"Nome", FNome}, {"NIF", Row{FContribuinte, lstNacion}}},
            Tabs{FlatTabControl1,
                 {
                     Tab{"&Sede",
                         Fields{
                             {"Morada Sede", FMorada},
                             {"Localidade", FLocalidade},
                             {"Código Postal", FCPostal},
                         }},
                     Tab{"Local de &Entrega / Descarga",
                         Fields{
                             {"Morada Entr.", FMorada_Ent},
                             {"Localidade", FLocalidade_Ent},
                             {"Código Postal", FCPostal_Ent},
                         }},
                 }},
            Row{
                Group{"Contacto", Fields{{"Nome", FContacto}, {"Telefone", FCTel}}},
                Group{"Situação de crédito", Fields{{"Limite", FLCredito}}, FBloqueado},
            },
            Row{Stretch, btGravar, btCancelar},
        });
    }
};

// Finds the label whose buddy is the control, searching the whole window because the label need
// not share the control's parent. Returns null for a control without a caption.
QLabel *CaptionOf(QWidget *control)
{
    for (QLabel *label : control->window()->findChildren<QLabel *>()) {
        if (label->buddy() == control)
            return label;
    }
    return nullptr;
}

}  // namespace

TEST(Form, TabOrderFollowsThePicture)
{
    TCard card;
    card.show();
    card.FNumero->setFocus();
    QStringList visited;
    // Each round notes who has the focus and then presses Tab, so twelve rounds give the start and
    // eleven steps. The fields of the second page are missing from the list because that page is
    // not in front; qt_tabwidget_tabbar is Qt's own name for the bar.
    for (int i = 0; i < 12; ++i) {
        visited << card.focusWidget()->objectName();
        QTest::keyClick(card.focusWidget(), Qt::Key_Tab);
    }
    EXPECT_EQ(visited.join(' ').toStdString(),
              "FNumero FNome FContribuinte lstNacion qt_tabwidget_tabbar FMorada FLocalidade FCPostal "
              "FContacto FCTel FLCredito FBloqueado");
    SavePicture(&card, "form");
    SavePicture(&card, "form-2x", 2);
}

TEST(Form, LabelsAndPanelsKeepTheTabOrder)
{
    TForm form;
    auto *last = form.Make<QLineEdit>("last");
    auto *panel = form.Make<QWidget>("panel");
    // Made in the reverse of their places, as last and first are too, so an order taken from
    // creation would show at once.
    auto *right = new QLineEdit(panel);
    auto *left = new QLineEdit(panel);
    auto *first = form.Make<QLineEdit>("first");
    BuildLayout(panel, Row{left, right});
    form.SetLayout(Column{first, form.Make<QLabel>("note", "Nota"), panel, last});
    form.show();
    first->setFocus();
    // Return leads into the panel, through it and out again, passing over the label. It stays on
    // the last field, for this form has no default button to press.
    for (const QWidget *next : {left, right, last, last}) {
        QTest::keyClick(form.focusWidget(), Qt::Key_Return);
        EXPECT_EQ(form.focusWidget(), next);
    }
}

TEST(Form, CaptionsBelongToTheirControls)
{
    TCard card;
    card.show();
    ASSERT_NE(CaptionOf(card.FContribuinte), nullptr);
    EXPECT_EQ(CaptionOf(card.FContribuinte)->text(), "NIF");
    const int height = card.sizeHint().height();

    card.FNome->hide();
    // Hiding a control merely asks for a new layout, so the events must run before the height can
    // be compared.
    QCoreApplication::processEvents();
    EXPECT_FALSE(CaptionOf(card.FNome)->isVisible());
    EXPECT_LT(card.sizeHint().height(), height);
    card.FNome->show();
    EXPECT_TRUE(CaptionOf(card.FNome)->isVisible());

    EXPECT_FALSE(card.unused->isVisible()) << "not in the picture";
}

TEST(Form, KeysAndButtonsEndIt)
{
    // Each action is tried on a form that objects and again on one that agrees, so a key that
    // closes without asking OnCloseQuery fails too.
    const struct
    {
        const char *name;
        std::function<void(TCard *)> act;
        int result;
    } cases[] = {
        {"Ctrl+Enter in a field presses the default button",
         [](TCard *card) { QTest::keyClick(card->FNome, Qt::Key_Return, Qt::ControlModifier); }, mrOk},
        {"Enter on a button presses that one",
         [](TCard *card) { card->btCancelar->setFocus(), QTest::keyClick(card->btCancelar, Qt::Key_Return); },
         mrCancel},
        {"Esc", [](TCard *card) { QTest::keyClick(card->FNome, Qt::Key_Escape); }, mrCancel},
        {"a click", [](TCard *card) { QTest::mouseClick(card->btGravar, Qt::LeftButton); }, mrOk},
        {"the window's own button", [](TCard *card) { card->close(); }, mrCancel},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        Answers answers;
        TCard card;
        // Registered before ShowModal, which does not return until this function has closed the
        // form.
        answers.Expect("Ficha de cliente", [&](QWidget *) {
            card.mayClose = false;
            c.act(&card);
            EXPECT_TRUE(card.isVisible()) << "the form objected";
            card.mayClose = true;
            c.act(&card);
        });
        // The result comes from the button pressed, also when a key pressed it. Closing by the
        // window's own button counts as cancelling.
        EXPECT_EQ(card.ShowModal(), c.result);
    }
}

TEST(Form, EnterWalksTheFieldsAndSavesBehindTheLast)
{
    TCard card;
    // A field that cannot be changed and one that is disabled are to be passed over by Enter. The
    // tab bar is passed over as well, though Tab stops there.
    card.FNome->setReadOnly(true);
    card.FCTel->setEnabled(false);
    card.show();
    card.FNumero->setFocus();
    QStringList visited;
    // The limit of 20 ends the walk if the form should stay open, since the nine stops expected
    // are far fewer.
    while (card.isVisible() && visited.size() < 20) {
        visited << card.focusWidget()->objectName();
        QTest::keyClick(card.focusWidget(), Qt::Key_Return);
    }
    EXPECT_EQ(visited.join(' ').toStdString(),
              "FNumero FContribuinte lstNacion FMorada FLocalidade FCPostal FContacto FLCredito FBloqueado");
    // Enter on the last field presses the default button, Gravar, and with it comes mrOk.
    EXPECT_EQ(card.result(), mrOk);
}

TEST(Form, EnterPressesTheToolThatHasTheFocus)
{
    TForm form;
    auto *tool = new QToolButton(&form);
    // Counted rather than noted as yes or no, so that one key pressing the button twice is found
    // as well.
    int pressed = 0;
    QObject::connect(tool, &QToolButton::clicked, [&pressed] { ++pressed; });
    form.show();
    tool->setFocus();
    QTest::keyClick(tool, Qt::Key_Return);
    EXPECT_EQ(pressed, 1);
}

TEST(Form, TheWheelScrollsThePageOverWhatNobodyClicked)
{
    TForm form;
    auto *scroll = form.Make<QScrollArea>("scroll");
    auto *page = new QWidget;
    auto *list = new QComboBox;
    auto *typed = new QComboBox;
    auto *days = new QSpinBox;
    auto *date = new QDateEdit({2025, 5, 17});
    for (QComboBox *box : {list, typed}) {
        box->addItems({"Argentina", "Brasil", "Chile"});
        // The middle entry leaves room on both sides, so a turn of the wheel in either direction
        // would change the text.
        box->setCurrentIndex(1);
    }
    typed->setEditable(true);
    days->setValue(30);
    BuildLayout(page, Column{list, typed, days, date});
    // Far higher than the visible area, so there is something to scroll.
    page->setMinimumHeight(2000);
    scroll->setWidget(page);
    form.SetLayout(Column{scroll, form.Make<QLineEdit>("elsewhere")});
    form.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    // All four values in one text, to see in a single comparison that none has changed.
    const auto shown = [&] {
        return QStringList{list->currentText(), typed->currentText(), days->text(), date->text()}
            .join(' ')
            .toStdString();
    };
    // Goes back to the top first, so a value above 0 afterwards comes from this turn. If the
    // control under the mouse takes the wheel for itself, the page stays at 0.
    const auto scrolls = [scroll](QWidget *over) {
        scroll->verticalScrollBar()->setValue(0);
        RollWheel(over);
        return scroll->verticalScrollBar()->value() > 0;
    };
    const std::string before = shown();
    for (QWidget *control : std::initializer_list<QWidget *>{list, typed, days, date}) {
        SCOPED_TRACE(control->metaObject()->className());
        QWidget *elsewhere = form.findChild<QWidget *>("elsewhere");
        elsewhere->setFocus();
        EXPECT_TRUE(scrolls(control));
        EXPECT_TRUE(elsewhere->hasFocus());
        // Focus that arrives by the keyboard is not enough to let the wheel change a value; the
        // page must still scroll.
        control->setFocus(Qt::TabFocusReason);
        EXPECT_TRUE(scrolls(control)) << "the cursor came by the keyboard";
        EXPECT_EQ(shown(), before);
    }

    // The click opens the list and Return takes the entry that is current, so the value stays the
    // same. With the choice made, the wheel belongs to the page again.
    QTest::mouseClick(list, Qt::LeftButton);
    ASSERT_TRUE(list->view()->isVisible());
    QTest::keyClick(list->view(), Qt::Key_Return);
    EXPECT_TRUE(scrolls(list)) << "an entry was chosen";
    EXPECT_EQ(shown(), before);
    // A click into the number is what hands the wheel to it: the page stands still and one turn
    // takes 30 to 29.
    QTest::mouseClick(days->findChild<QLineEdit *>(), Qt::LeftButton);
    EXPECT_FALSE(scrolls(days));
    EXPECT_EQ(days->value(), 29);
    // The value goes back to 30 for the comparison with before. Leaving by Tab and returning by
    // Shift+Tab ends the effect of the click, though the field has the focus again.
    days->setValue(30);
    QTest::keyClick(days, Qt::Key_Tab);
    QTest::keyClick(form.focusWidget(), Qt::Key_Backtab);
    ASSERT_TRUE(days->hasFocus());
    EXPECT_TRUE(scrolls(days));
    EXPECT_EQ(shown(), before);
}

TEST(Component, KeepsItsStateAndIsFound)
{
    QMainWindow window;
    QMenu *menu = window.menuBar()->addMenu("&Tabelas");
    menu->setObjectName("Tabelas1");
    QAction *item = menu->addAction("&Vendedores");
    item->setObjectName("Vendedores1");
    // More than 32 bits can hold, so a tag kept in an int would come back changed.
    SetTag(item, 9999999999);

    EXPECT_EQ(FindMenuItem(&window, "Vendedores1"), item);
    // The name was given to the menu, but what is found is the action that stands for it in the
    // bar.
    EXPECT_EQ(FindMenuItem(&window, "Tabelas1"), menu->menuAction());
    // Qt objects have an empty name until they get one, so a plain comparison would find some
    // unnamed object here.
    EXPECT_EQ(FindComponent(&window, ""), nullptr);
    EXPECT_EQ(Tag(FindComponent(&window, "Vendedores1")), 9999999999);
    EXPECT_EQ(Tag(menu), 0);
}

TEST(ScreenScale, KeepsTextsLegibleAndRoomForTheForms)
{
    const struct
    {
        const char *name;
        QSize pixels;
        double desktopScale;
        double scale;  // of both together
    } cases[] = {{"smallest", {800, 600}, 1, 1},
                 {"usual", {1920, 1080}, 1, 1},
                 {"below the limit", {2560, 1440}, 1, 1},
                 {"above it", {2560, 1600}, 1, 1.25},
                 {"4K", {3840, 2160}, 1, 2},
                 {"8K", {7680, 4320}, 1, 4},
                 {"4K that the desktop scales", {3840, 2160}, 2, 2},
                 {"upright", {1080, 1920}, 1, 1},
                 {"upright 4K", {2160, 3840}, 1, 2},
                 {"scaled too much", {1600, 900}, 2, 1.5},
                 {"upright and scaled", {1200, 1920}, 2, 1.5},
                 {"all its pixels needed", {800, 600}, 1.75, 1},
                 {"too small", {640, 480}, 2, 1}};
    for (const auto &c : cases) {
        // The room is in the desktop's units: a 4K screen scaled by 2 offers 1920 by 1080.
        const QSize room = c.pixels / c.desktopScale;
        // ScaleFor gives the factor that comes on top of the desktop's, so their product is
        // compared. It can be below 1: 1600 by 900 at scale 2 leaves 800 by 450, and a total of
        // 1.5 needs a factor of 0.75.
        EXPECT_NEAR(c.desktopScale * ScaleFor(room, c.desktopScale), c.scale, 0.01) << c.name;
    }
}

TEST(ScreenScale, WindowsGrowWithTheScreenButNeverShrink)
{
    // On a small screen the width stays at 960. At 1920 by 1080 it grows to 1536, four fifths of
    // the screen, and a window that begins larger also ends larger but still fits.
    EXPECT_EQ(GrownSize({960, 620}, {1024, 768}).width(), 960);
    EXPECT_EQ(GrownSize({960, 620}, {1920, 1080}), QSize(1536, 881));
    EXPECT_EQ(GrownSize({1200, 820}, {1920, 1080}), QSize(1690, 950));
}

TEST(Form, StandsOverTheNearestOwnerThatIsSeen)
{
    QWidget main;
    main.setGeometry(300, 300, 400, 300);
    main.show();
    // Owned by main but not shown, so it has no place on the screen to go by. The form it owns
    // must look one owner further up.
    TForm hidden(&main);
    TForm asking(&hidden);
    asking.resize(200, 100);
    asking.show();
    EXPECT_TRUE(main.geometry().contains(asking.geometry()));
}

TEST(WaitCursor, RestsWhileAWindowStandsAndEndsWithItsScope)
{
    {
        const TWaitCursor wait;
        Answers answers;
        TCard card;
        answers.Expect("Ficha de cliente", [&](QWidget *) {
            // The wait object is still alive here, yet the user must see an ordinary pointer while
            // the form wants an answer.
            EXPECT_EQ(QGuiApplication::overrideCursor(), nullptr);
            card.close();
        });
        card.ShowModal();
        // The form is gone and the work goes on, so the wait cursor has to be back until the scope
        // ends.
        ASSERT_NE(QGuiApplication::overrideCursor(), nullptr);
    }
    EXPECT_EQ(QGuiApplication::overrideCursor(), nullptr);
}

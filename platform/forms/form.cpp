#include "platform/forms/form.h"

#include "platform/database/database.h"
#include "platform/forms/keys.h"
#include "platform/forms/keysinturn.h"
#include "platform/forms/scanguard.h"
#include "platform/forms/scannerkeys.h"
#include "platform/forms/screenscale.h"
#include "platform/forms/valueedit.h"
#include "platform/forms/waitcursor.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QGroupBox>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QScreen>
#include <QSpinBox>
#include <QStackedWidget>
#include <QTableView>
#include <QTextEdit>
#include <QToolButton>
#include <QVariant>
#include <QWindow>

#include <cstdlib>
#include <memory>
#include <utility>

#include <xcb/xcb.h>

static const char modalResultProperty[] = "component.modalResult";
static const char connectedProperty[] = "component.modalResultConnected";
static const char ignoredProperty[] = "component.inputIgnored";
static const char sizedProperty[] = "component.sized";

namespace {

// Stands before the handlers of a form's default button, however the user presses it.
class TValuesGuard : public QObject
{
public:
    explicit TValuesGuard(TForm *form) : QObject(form), m_form(form) {}

    bool eventFilter(QObject *object, QEvent *event) override
    {
        const auto *button = static_cast<QPushButton *>(object);
        const bool presses = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick
                             || event->type() == QEvent::Shortcut
                             || (event->type() == QEvent::KeyPress
                                 && (IsEnter(static_cast<QKeyEvent *>(event))
                                     || static_cast<QKeyEvent *>(event)->key() == Qt::Key_Space));
        return presses && button->isEnabled() && button->isDefault() && !m_form->AcceptValues();
    }

private:
    TForm *m_form;
};

// Who scrolls a page changes nothing that passes under the pointer: a list, a number or a time takes the wheel only
// after a click into it, until the cursor leaves it. The list that a click opens takes the cursor too.
class TWheelGuard : public QObject
{
public:
    TWheelGuard() : QObject(qApp) { qApp->installEventFilter(this); }

    bool eventFilter(QObject *object, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::Polish:
            // Qt would put the cursor there, and the next key would change it.
            if (QWidget *control = Changeable(object); control && control->focusPolicy() == Qt::WheelFocus)
                control->setFocusPolicy(Qt::StrongFocus);
            return false;
        case QEvent::MouseButtonPress: m_clicked = Changeable(object); return false;
        case QEvent::FocusOut:
            if (object == m_clicked)
                m_clicked = nullptr;
            return false;
        case QEvent::Wheel:
            if (const QWidget *control = Changeable(object);
                !control || control == m_clicked || control->window()->windowType() == Qt::Popup)
                return false;
            event->ignore();
            return true;
        default: return false;
        }
    }

private:
    // The control, also for the line that shows its text.
    static QWidget *Changeable(QObject *object)
    {
        for (QObject *at : {object, qobject_cast<QLineEdit *>(object) ? object->parent() : nullptr}) {
            if (qobject_cast<QComboBox *>(at) || qobject_cast<QAbstractSpinBox *>(at))
                return static_cast<QWidget *>(at);
        }
        return nullptr;
    }

    const QObject *m_clicked = nullptr;
};

// Under Wayland, GNOME takes the keyboard from a window as soon as a modal dialog is to cover it, and gives it to a new
// one before that is on the screen. What is typed in between is lost. So a form is no dialog there, and takes the
// keyboard itself once it is seen; until then its keys come to the window below and wait.
class TKeyboardTaker : public QObject
{
public:
    explicit TKeyboardTaker(QWidget *form) : QObject(form), m_form(form)
    {
        constexpr int Pause = 50;  // until the desktop has the picture too, in milliseconds
        form->setAttribute(Qt::WA_X11NetWmWindowTypeUtility);
        MayBeGivenKeyboard(false);
        startTimer(Pause);
    }

protected:
    void timerEvent(QTimerEvent *) override
    {
        if (!std::exchange(m_wasSeen, m_form->windowHandle()->isExposed()) && m_form->isVisible())
            return;
        MayBeGivenKeyboard(true);
        if (FrontWindow() == m_form)
            TKeysInTurn::GiveKeyboardTo(m_form);
        deleteLater();
    }

private:
    void MayBeGivenKeyboard(bool may)
    {
        constexpr int Flags = 0, Input = 1, Length = 9;
        const auto window = xcb_window_t(m_form->winId());
        const auto asked = xcb_get_property(m_desktop, 0, window, XCB_ATOM_WM_HINTS, XCB_ATOM_WM_HINTS, 0, Length);
        const std::unique_ptr<xcb_get_property_reply_t, decltype(&std::free)> reply(
            xcb_get_property_reply(m_desktop, asked, nullptr), &std::free);
        if (!reply || reply->value_len != Length)
            return;
        auto *hints = static_cast<uint32_t *>(xcb_get_property_value(reply.get()));
        hints[Flags] |= 1;
        hints[Input] = may;
        xcb_change_property(m_desktop, XCB_PROP_MODE_REPLACE, window, XCB_ATOM_WM_HINTS, XCB_ATOM_WM_HINTS, 32, Length,
                            hints);
    }

    QWidget *m_form;
    xcb_connection_t *m_desktop = qApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
    bool m_wasSeen = false;
};

}  // namespace

// A control that Enter stops at: one that takes input and that Tab would reach.
static bool IsField(const QWidget *control)
{
    if (!(control->focusPolicy() & Qt::TabFocus) || control->focusProxy() || !control->isVisible()
        || !control->isEnabled() || control->property("readOnly").toBool())
        return false;
    if (const auto *option = qobject_cast<const QRadioButton *>(control))
        return option->isChecked();
    if (qobject_cast<const QCheckBox *>(control))
        return !control->property(ignoredProperty).toBool();
    return qobject_cast<const QLineEdit *>(control) || qobject_cast<const QComboBox *>(control)
           || qobject_cast<const QAbstractSpinBox *>(control) || qobject_cast<const QTextEdit *>(control)
           || qobject_cast<const QPlainTextEdit *>(control) || qobject_cast<const QAbstractItemView *>(control);
}

QWidget *FrontWindow()
{
    return QApplication::activeModalWidget() ? QApplication::activeModalWidget() : QApplication::activeWindow();
}

TForm::TForm(QWidget *parent) : QDialog(parent), m_valuesGuard(new TValuesGuard(this))
{
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    [[maybe_unused]] static const auto *const wheelGuard = new TWheelGuard;
    GuardFromScans();
}

// Once a window is gone, the keyboard belongs to nobody, or to whatever is under the mouse, until the window manager
// has found it an owner; some never do. So it goes on before.
static void PassKeyboardOn(const QWidget *ending, const QWidget *activeBefore)
{
    const QWidget *active = QApplication::activeWindow();
    const bool isElsewhere = active && active != ending && active->isVisible();
    if (isElsewhere)
        return;
    for (const QWidget *heir : {activeBefore, static_cast<const QWidget *>(ending->parentWidget())}) {
        if (heir && heir->window()->isVisible() && !heir->window()->isMinimized())
            return TKeysInTurn::GiveKeyboardTo(heir->window());
    }
}

int TForm::ShowModal()
{
    // Rows would stay locked for as long as the user thinks.
    if (TDatabase::Main().InTransaction())
        qCritical("Misuse: the window \"%s\" opens inside a transaction.", qPrintable(windowTitle()));
    const TApart apart;
    const TWaitCursor::TPause standing;
    const QPointer<TForm> form(this);
    m_activeBefore = FrontWindow();
    const int result = exec();
    // The end of the program leaves it standing. Hidden only by its destructor, it would tell the half that is gone
    // that an edit has lost the focus.
    if (form)
        hide();
    return result;
}

void TForm::SetModalResult(QAbstractButton *button, int modalResult)
{
    button->setProperty(modalResultProperty, modalResult);
}

void TForm::SetLayout(const LayoutItem &picture)
{
    BuildLayout(this, picture);
    PressAtOnce(this);
    // The filter that was installed last is asked first.
    if (m_defaultButton)
        m_defaultButton->installEventFilter(m_valuesGuard);
}

void TForm::SetDefaultButton(QPushButton *button)
{
    m_defaultButton = button;
    if (button) {
        button->setDefault(true);
        button->installEventFilter(m_valuesGuard);
    }
}

bool TForm::AcceptValues()
{
    TValueEdit *refused = nullptr;
    for (QWidget *control = nextInFocusChain(); control != this; control = control->nextInFocusChain()) {
        auto *edit = qobject_cast<TValueEdit *>(control);
        // On a tab that is not in front it counts too, unless nobody touched it.
        if (edit && edit->window() == this && edit->isEnabled() && (edit->isVisible() || edit->IsMarked())
            && !edit->isHidden() && !edit->Commit() && !refused)
            refused = edit;
    }
    if (refused)
        OnValueRefused(refused);
    return !refused;
}

void TForm::OnValueRefused(TValueEdit *edit)
{
    edit->setFocus();
    edit->ExplainRefusal();
}

void TForm::IgnoreInputOf(QWidget *control)
{
    control->setProperty(ignoredProperty, true);
}

void TForm::WatchInput(QWidget *control)
{
    if (!control || control->window() != this)
        return;
    const auto byUser = [this](auto *source, auto signal) {
        if (source)
            connect(source, signal, this, &TForm::NoteInput, Qt::UniqueConnection);
    };
    // These signals do not tell the user's changes from the program's.
    const auto byAnybody = [this](auto *source, auto signal) {
        if (source)
            connect(source, signal, this, &TForm::NoteFocusedInput, Qt::UniqueConnection);
    };
    byUser(qobject_cast<QLineEdit *>(control), &QLineEdit::textEdited);
    byUser(qobject_cast<QComboBox *>(control), &QComboBox::activated);
    byUser(qobject_cast<QCheckBox *>(control), &QCheckBox::clicked);
    byUser(qobject_cast<QRadioButton *>(control), &QRadioButton::clicked);
    byUser(qobject_cast<QGroupBox *>(control), &QGroupBox::clicked);
    byAnybody(qobject_cast<QSpinBox *>(control), &QSpinBox::valueChanged);
    byAnybody(qobject_cast<QDoubleSpinBox *>(control), &QDoubleSpinBox::valueChanged);
    byAnybody(qobject_cast<QDateTimeEdit *>(control), &QDateTimeEdit::dateTimeChanged);
    byAnybody(qobject_cast<QTextEdit *>(control), &QTextEdit::textChanged);
    byAnybody(qobject_cast<QPlainTextEdit *>(control), &QPlainTextEdit::textChanged);
}

void TForm::NoteInput()
{
    for (const QObject *control = sender(); control && control != this; control = control->parent()) {
        if (control->property(ignoredProperty).toBool())
            return;
    }
    m_modified = true;
}

void TForm::NoteFocusedInput()
{
    if (sender() == focusWidget() && !sender()->property("readOnly").toBool())
        NoteInput();
}

bool TForm::DiscardsInput() const
{
    return m_dismissing && m_modified && m_asksBeforeDiscarding.value_or(m_defaultButton != nullptr);
}

void TForm::done(int modalResult)
{
    // A question in OnCloseQuery may lead back here.
    if (m_closing)
        return;
    if (isVisible()) {
        const QScopedValueRollback closing(m_closing, true);
        const QScopedValueRollback dismissing(m_dismissing,
                                              m_dismissing || (m_cancelButton && sender() == m_cancelButton));
        if (!OnCloseQuery())
            return;
        OnClose();
        PassKeyboardOn(this, m_activeBefore);
    }
    QDialog::done(modalResult);
}

void TForm::reject()
{
    done(mrCancel);
}

// A focus that only comes with the window's activation selects nothing: a date typed at once would be added to the
// proposed one.
static void FocusLeadingValue(QWidget &form)
{
    QWidget *first = form.nextInFocusChain();
    while (first != &form && !(first->focusPolicy() & Qt::TabFocus && first->isEnabled() && first->isVisibleTo(&form)))
        first = first->nextInFocusChain();
    if (qobject_cast<TValueEdit *>(first))
        first->setFocus();
}

// Not a small chooser, nor a card that has a grid on one of its tabs.
static bool IsMadeForGrid(const QWidget &form)
{
    constexpr int WidestChooser = 680;
    const auto isMain = [&form](const QWidget *grid) {
        const QWidget *around = grid;
        while (!around->isWindow() && !qobject_cast<const QStackedWidget *>(around))
            around = around->parentWidget();
        return around == &form && grid->isVisibleTo(&form);
    };
    return form.width() > WidestChooser && std::ranges::any_of(form.findChildren<QTableView *>(), isMain);
}

// Only at the first show: later the size is the user's.
static void TakeRoom(QWidget &form)
{
    if (!form.property(sizedProperty).toBool() && IsMadeForGrid(form))
        form.resize(GrownSize(form.size(), form.screen()->availableSize()));
    form.setProperty(sizedProperty, true);
}

// Over the nearest owner that is seen: a list that asks for its conditions first has no place on the screen yet.
static void Centre(QWidget &form)
{
    const QWidget *owner = form.parentWidget();
    while (owner && !owner->isVisible())
        owner = owner->parentWidget();
    const QRect room = (owner ? owner : &form)->screen()->availableGeometry();
    const int title = form.style()->pixelMetric(QStyle::PM_TitleBarHeight);
    QRect place = form.rect();
    place.moveCenter((owner ? owner->window()->geometry() : room).center());
    place.moveBottomRight({std::min(place.right(), room.right()), std::min(place.bottom(), room.bottom())});
    place.moveTopLeft({std::max(place.left(), room.left()), std::max(place.top(), room.top() + title)});
    // Qt would take these for the caller's wishes at the next show.
    const bool resized = form.testAttribute(Qt::WA_Resized);
    form.setGeometry(place);
    form.setAttribute(Qt::WA_Resized, resized);
    form.setAttribute(Qt::WA_Moved, false);
}

static bool IsOnGnomeWayland()
{
    return qApp->nativeInterface<QNativeInterface::QX11Application>() && qEnvironmentVariableIsSet("WAYLAND_DISPLAY")
           && qEnvironmentVariable("XDG_CURRENT_DESKTOP").contains("GNOME");
}

void TForm::showEvent(QShowEvent *event)
{
    if (!event->spontaneous()) {
        ConnectModalResults();
        TakeRoom(*this);
        KeepOnScreen();
        OnShow();
        if (!focusWidget())
            FocusLeadingValue(*this);
        for (QWidget *control : findChildren<QWidget *>())
            WatchInput(control);
        // Editors of cells, and other controls that are made later.
        disconnect(qApp, &QApplication::focusChanged, this, nullptr);
        connect(qApp, &QApplication::focusChanged, this, [](QWidget *, QWidget *control) {
            if (auto *form = qobject_cast<TForm *>(control ? control->window() : nullptr))
                form->WatchInput(control);
        });
        m_modified = false;
    }
    QDialog::showEvent(event);
    if (!event->spontaneous() && !testAttribute(Qt::WA_Moved))
        Centre(*this);
    if (!event->spontaneous() && isModal() && parentWidget() && parentWidget()->isVisible() && IsOnGnomeWayland())
        new TKeyboardTaker(this);
}

// Only now, so that the button's own handlers, connected by the form, run before the form ends.
void TForm::ConnectModalResults()
{
    for (QAbstractButton *button : findChildren<QAbstractButton *>()) {
        // A form that this one owns ends by its own buttons.
        if (button->window() != this || !button->property(modalResultProperty).isValid()
            || button->property(connectedProperty).toBool())
            continue;
        button->setProperty(connectedProperty, true);
        connect(button, &QAbstractButton::clicked, this, [this, button] {
            if (const int modalResult = button->property(modalResultProperty).toInt())
                done(modalResult);
        });
    }
}

void TForm::KeepOnScreen()
{
    const QSize room = screen()->availableSize() - QSize(0, style()->pixelMetric(QStyle::PM_TitleBarHeight));
    if (width() > room.width() || height() > room.height())
        resize(size().boundedTo(room));
}

void TForm::closeEvent(QCloseEvent *event)
{
    // The program's own close() comes after saving.
    const QScopedValueRollback dismissing(m_dismissing, m_dismissing || event->spontaneous());
    QDialog::closeEvent(event);
}

void TForm::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        Escape();
    else if (IsEnter(event) && !HeldKeys(event))
        Enter();
    else if (IsEnter(event) && HeldKeys(event) == Qt::ControlModifier)
        PressDefaultButton();
    else
        QWidget::keyPressEvent(event);
}

void TForm::Escape()
{
    const QPointer<TForm> alive(this);
    m_dismissing = true;
    if (m_cancelButton)
        m_cancelButton->click();
    else
        reject();
    if (alive)
        m_dismissing = false;
}

void TForm::Enter()
{
    QWidget *focused = focusWidget();
    if (qobject_cast<QPushButton *>(focused) || qobject_cast<QToolButton *>(focused))
        static_cast<QAbstractButton *>(focused)->click();
    else if (QWidget *next = m_enterMovesOn ? NextField() : nullptr)
        next->setFocus(Qt::TabFocusReason);
    else if (const auto *edit = qobject_cast<QLineEdit *>(focused);
             ScannerKeys().Code().isEmpty() || (edit && edit->echoMode() == QLineEdit::Password))
        PressDefaultButton();
}

QWidget *TForm::NextField() const
{
    const QWidget *from = focusWidget();
    if (!from)
        return nullptr;
    for (QWidget *next = from->nextInFocusChain(); next != this && next != m_defaultButton && next != from;
         next = next->nextInFocusChain()) {
        if (next->window() == this && !from->isAncestorOf(next) && IsField(next))
            return next;
    }
    return nullptr;
}

void TForm::PressDefaultButton()
{
    if (m_defaultButton && m_defaultButton->isEnabled() && m_defaultButton->isVisible() && AcceptValues())
        m_defaultButton->click();
}

#include "platform/forms/scanguard.h"

#include "platform/forms/form.h"
#include "platform/forms/keys.h"
#include "platform/forms/keysinturn.h"
#include "platform/forms/scannerkeys.h"
#include "platform/forms/valueedit.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QTimeEdit>
#include <QWindow>

#include <algorithm>
#include <memory>
#include <utility>

static TScanInbox *OwnInbox(const QWidget *control)
{
    return control ? control->findChild<TScanInbox *>(QString(), Qt::FindDirectChildrenOnly) : nullptr;
}

static TScanInbox *InboxOf(const QWidget *window)
{
    for (TScanInbox *inbox : window->findChildren<TScanInbox *>()) {
        if (inbox->WantsScans())
            return inbox;
    }
    return nullptr;
}

// The nearest that waits for codes, in this window or in those below it. Failing that, one that searches for them, or
// has waited: its form may still name what came too late.
static TScanInbox *NearestInbox(const QWidget *window)
{
    TScanInbox *late = nullptr;
    for (const QWidget *at = window; at; at = at->window()->parentWidget()) {
        if (TScanInbox *inbox = InboxOf(at->window()))
            return inbox;
        for (TScanInbox *inbox : at->window()->findChildren<TScanInbox *>()) {
            if (!late && static_cast<QWidget *>(inbox->parent())->isVisible())
                late = inbox;
        }
    }
    return late;
}

TScanInbox *HandDown(const QWidget *from, const QString &text, bool scanned)
{
    TScanInbox *inbox = OwnInbox(from);
    if (!inbox) {
        inbox = NearestInbox(from);
        if (!inbox || !inbox->WantsScans())
            QApplication::beep();
    }
    if (inbox)
        inbox->Keep(text, scanned);
    return inbox;
}

static bool TakesText(const QWidget *control)
{
    if (control->focusProxy())
        return TakesText(control->focusProxy());
    if (const auto *view = qobject_cast<const QAbstractItemView *>(control)) {
        const TScanInbox *inbox = OwnInbox(view);
        return view->editTriggers() & QAbstractItemView::AnyKeyPressed
               && (view->currentIndex().flags() & Qt::ItemIsEditable || (inbox && inbox->WantsScans()));
    }
    return control->testAttribute(Qt::WA_InputMethodEnabled);
}

// To a question, by its letter.
static bool IsAnswer(const QString &typed)
{
    return typed.size() == 1 && typed[0].isLetter();
}

// The line that gets a control's keys. That of a list or a time has them from its owner, unseen by any filter.
static QLineEdit *LineOf(QObject *control)
{
    const bool ownsLine = qobject_cast<QComboBox *>(control) || qobject_cast<QAbstractSpinBox *>(control);
    return ownsLine ? control->findChild<QLineEdit *>() : qobject_cast<QLineEdit *>(control);
}

namespace {

// Sees every key once: when Qt gives it to a window, before any control has it. Where that takes no text, a character
// waits until the next one has told whether a scanner types; a person's then goes on.
class TScanGuard : public QObject
{
public:
    explicit TScanGuard(QObject *application);

    bool eventFilter(QObject *object, QEvent *event) override;

    TScannerKeys keys;

private:
    bool Withholds(QObject *receiver, QKeyEvent *key);
    bool IsOfScan(const QWidget *control) const;
    void TakeUp(const QKeyEvent *key);
    bool Hold(QWidget *control, const QKeyEvent *key, bool isMadeUp);
    void GiveHeld();
    bool End(QWidget *control, bool isEnter);
    bool BelongsIn(const QWidget *control, const QString &code) const;
    void Forget();
    void PutBack();

    quint64 m_now = 0;  // the time of the last key
    std::unique_ptr<QKeyEvent> m_held;
    QPointer<QWidget> m_heldFor;
    QTimer m_wait;
    QString m_typed;          // where no text is taken
    bool m_isScan = false;    // that; its rest belongs to it wherever it comes
    bool m_isUnused = false;  // some of that was of no use to anybody
    quint64 m_typedAt = 0;
    quint64 m_endedAt = 0;
    QPointer<QLineEdit> m_edit;  // where the last text has begun
    QString m_before;            // what stood there
    bool m_wasSelected = false;  // that, to be replaced by what is typed next
    QPointer<QComboBox> m_list;  // which was given its first character
    int m_choice = -1;
};

class TPressAtOnce : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *control, QEvent *event) override
    {
        if (event->type() != QEvent::Shortcut || static_cast<QShortcutEvent *>(event)->isAmbiguous())
            return false;
        static_cast<QAbstractButton *>(control)->click();
        return true;
    }
};

}  // namespace

TScanGuard::TScanGuard(QObject *application) : QObject(application)
{
    constexpr int Delay = 15;  // until the program hears of a key, in milliseconds
    m_wait.setSingleShot(true);
    m_wait.setInterval(TScannerKeys::LongestPause + Delay);
    connect(&m_wait, &QTimer::timeout, this, &TScanGuard::GiveHeld);
    application->installEventFilter(this);
    TKeysInTurn::Begin();
}

// As Qt chooses it.
static QWidget *ControlFor(QObject *receiver)
{
    const auto *window = qobject_cast<QWindow *>(receiver);
    if (QWidget *popup = window ? QApplication::activePopupWidget() : nullptr)
        return popup->focusWidget() ? popup->focusWidget() : popup;
    return qobject_cast<QWidget *>(window ? window->focusObject() : receiver);
}

bool TScanGuard::eventFilter(QObject *object, QEvent *event)
{
    // By this notice of Enter an open list chooses, before the key itself comes.
    if (event->type() == QEvent::ShortcutOverride && IsEnter(static_cast<QKeyEvent *>(event))) {
        const QPointer<QObject> there(object);
        GiveHeld();
        return !there;
    }
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease)
        return false;
    auto *key = static_cast<QKeyEvent *>(event);
    // Those that the program makes up go straight to a control, and have no time.
    if ((object->isWindowType() || key->timestamp() == 0) && ControlFor(object) && Withholds(object, key))
        return true;
    // Which may be the editor that the key has opened.
    if (QLineEdit *edit = LineOf(object); edit && event->type() == QEvent::KeyPress && keys.Begins()) {
        m_edit = edit;
        m_before = edit->text();
        m_wasSelected = edit->hasSelectedText();
    }
    return false;
}

bool TScanGuard::Withholds(QObject *receiver, QKeyEvent *key)
{
    keys.Take(key);
    if (key->type() != QEvent::KeyPress || OnlyShifts(key))
        return false;
    const bool isMadeUp = key->timestamp() == 0;
    if (isMadeUp)
        key->setTimestamp(quint64(QDeadlineTimer::current().deadline()));
    m_now = key->timestamp();
    if (keys.Begins())
        m_edit = nullptr;
    // Whoever gets the held character may pass the keyboard on, or be gone.
    const QPointer<QObject> there(receiver);
    if (m_now - m_typedAt > quint64(TScannerKeys::LongestRest)) {
        GiveHeld();
        Forget();
    }
    const bool types = TypesText(key) && !keys.IsHeld();
    if (types)
        m_endedAt = 0;
    if (types && there && IsOfScan(ControlFor(there))) {
        TakeUp(key);
        return true;
    }
    GiveHeld();
    QWidget *control = there ? ControlFor(there) : nullptr;
    if (!control)
        return true;
    if (types && (key->key() != Qt::Key_Space || m_isUnused))
        return Hold(control, key, isMadeUp);
    // On a question's buttons it ends a quantity as Enter does, but behind an answer's letter it chooses.
    const bool endsQuantity =
        key->key() == Qt::Key_Down && qobject_cast<QAbstractButton *>(control) && m_isUnused && !IsAnswer(m_typed);
    if ((IsEnter(key) || endsQuantity || key->key() == Qt::Key_Tab) && !HeldKeys(key))
        return End(control, key->key() != Qt::Key_Tab);
    Forget();
    return false;
}

bool TScanGuard::IsOfScan(const QWidget *control) const
{
    const bool isElsewhere = m_edit && m_edit->window() != control->window();
    return m_isScan || (keys.IsReading() && (isElsewhere || !TakesText(control)));
}

void TScanGuard::TakeUp(const QKeyEvent *key)
{
    m_wait.stop();
    if (const auto held = std::move(m_held))
        m_typed += held->text();
    m_typed += key->text();
    m_typedAt = m_now;
    if (std::exchange(m_isScan, true))
        return;
    // An open list or menu would keep the keyboard.
    while (QWidget *open = QApplication::activePopupWidget()) {
        if (!open->close())
            break;
    }
    // What has got its first characters has again what it held before.
    PutBack();
    if (m_list && m_list->currentIndex() != m_choice) {
        m_list->setCurrentIndex(m_choice);
        Q_EMIT m_list->activated(m_choice);
    }
}

bool TScanGuard::Hold(QWidget *control, const QKeyEvent *key, bool isMadeUp)
{
    if (TakesText(control))
        return false;
    // Behind words that were of no use it is one of theirs.
    if (key->key() == Qt::Key_Space) {
        m_typed += key->text();
        m_typedAt = m_now;
        return true;
    }
    m_held.reset(key->clone());
    m_heldFor = control;
    m_typedAt = m_now;
    if (keys.Begins())
        m_list = nullptr;
    isMadeUp ? GiveHeld() : m_wait.start();
    return true;
}

void TScanGuard::GiveHeld()
{
    m_wait.stop();
    const auto key = std::move(m_held);
    if (!key)
        return;
    const QPointer<QWidget> control = m_heldFor;
    const QWidget *modal = QApplication::activeModalWidget();
    const QString typed = m_typed += key->text();
    m_isUnused = true;
    // What a question has overtaken must not change the window under it.
    if (!control || (modal && modal != control->window() && control->window()->windowType() != Qt::Popup))
        return;
    if (auto *list = qobject_cast<QComboBox *>(control); list && !m_list) {
        m_list = list;
        m_choice = list->currentIndex();
    }
    m_isUnused = false;
    QCoreApplication::sendEvent(control, key.get());
    m_typed = typed;
    if (key->isAccepted() || !control)
        return;
    const TScanInbox *inbox = InboxOf(control->window());
    m_isUnused = !inbox || !inbox->takeKeyboard;
    if (m_isUnused)
        return;
    inbox->takeKeyboard();
    if (QWidget *focused = control->window()->focusWidget())
        QCoreApplication::sendEvent(focused, key.get());
}

bool TScanGuard::End(QWidget *control, bool isEnter)
{
    // Some scanners end a code with two keys, or leave one down when their radio fails.
    if (m_endedAt != 0 && (keys.IsHeld() || m_now - m_endedAt <= quint64(m_wait.interval())))
        return true;
    const QString code = keys.Code();
    const QString typed = m_typed;
    const bool isInVain = m_isScan || (m_isUnused && isEnter && !TakesText(control));
    const bool isInText = !m_isScan && !code.isEmpty() && TakesText(control);
    m_endedAt = code.isEmpty() ? 0 : m_now;
    Forget();
    if (isInText && !OwnInbox(control)) {
        if (BelongsIn(control, code)) {
            // A window that is not the program's own would be confirmed.
            return qobject_cast<QDialog *>(control->window()) && !qobject_cast<TForm *>(control->window());
        }
        PutBack();
    } else if (!isInVain && !isInText) {
        return false;
    }
    if (TScanInbox *inbox = HandDown(control, code.isEmpty() ? typed : code, !code.isEmpty()))
        inbox->HandOver();
    return true;
}

// Whether a code stays in the control that has taken it as text.
bool TScanGuard::BelongsIn(const QWidget *control, const QString &code) const
{
    const TScanInbox *grid = control->parentWidget() ? OwnInbox(control->parentWidget()->parentWidget()) : nullptr;
    if (grid && grid->WantsScans())
        return true;
    if (const auto *value = qobject_cast<const TValueEdit *>(control))
        return value->TakesScan(code);
    if (qobject_cast<const QTimeEdit *>(control))
        return false;
    const TScanInbox *inbox = InboxOf(control->window());
    return !inbox || !inbox->claims || !inbox->claims(code, m_before);
}

void TScanGuard::Forget()
{
    m_typed.clear();
    m_isScan = m_isUnused = false;
}

void TScanGuard::PutBack()
{
    if (!m_edit)
        return;
    m_edit->selectAll();
    m_edit->insert(m_before);
    if (m_wasSelected)
        m_edit->selectAll();
}

static TScanGuard &Guard()
{
    static const QPointer<TScanGuard> guard = new TScanGuard(qApp);
    return *guard;
}

void GuardFromScans()
{
    Guard();
}

const TScannerKeys &ScannerKeys()
{
    return Guard().keys;
}

void PressAtOnce(QWidget *form)
{
    auto *presser = new TPressAtOnce(form);
    for (QAbstractButton *button : form->findChildren<QAbstractButton *>()) {
        if (!button->isCheckable())
            button->installEventFilter(presser);
    }
}

TScanInbox::TScanInbox(QWidget *control, std::function<bool()> wants, TTake take)
    : QObject(control), m_control(control), m_wants(std::move(wants)), m_take(std::move(take))
{
    constexpr int Pause = 50;  // between two looks, in milliseconds
    m_waiting.setInterval(Pause);
    connect(&m_waiting, &QTimer::timeout, this, &TScanInbox::HandOver);
    GuardFromScans();
}

TScanInbox::~TScanInbox()
{
    if (!m_codes.isEmpty())
        QApplication::beep();
}

bool TScanInbox::HasCodes(const QWidget *window)
{
    return window && std::ranges::any_of(window->findChildren<TScanInbox *>(), [](const TScanInbox *inbox) {
               return !inbox->m_codes.isEmpty();
           });
}

QStringList TScanInbox::TakeCodes(const QWidget *window, bool alsoTyped)
{
    QStringList texts;
    for (TScanInbox *inbox : window ? window->findChildren<TScanInbox *>() : QList<TScanInbox *>()) {
        for (const auto &[text, scanned] : std::exchange(inbox->m_codes, {}))
            scanned || alsoTyped ? void(texts << text) : QApplication::beep();
    }
    return texts;
}

bool TScanInbox::WantsScans() const
{
    return m_control->isVisible() && m_wants();
}

void TScanInbox::Keep(const QString &text, bool scanned)
{
    if (!scanned && IsAnswer(text))
        return QApplication::beep();
    m_codes << std::pair(text, scanned);
    m_waiting.start();
}

void TScanInbox::HandOver()
{
    if (m_codes.isEmpty())
        return m_waiting.stop();
    const QWidget *modal = QApplication::activeModalWidget();
    // A menu that opens while the desktop still chooses the next window would get no keys.
    if (!QApplication::activeWindow() || (modal && modal != m_control->window())
        || TKeysInTurn::atWork == m_control->window())
        return;
    auto [text, scanned] = m_codes.takeFirst();
    // What a hand has written is told at once, not word by word.
    while (!scanned && !m_codes.isEmpty() && !m_codes.first().second)
        text += ' ' + m_codes.takeFirst().first;
    if (m_control->isVisible())
        m_take(text, scanned);
    else
        QApplication::beep();
}

void SearchForScans(const QList<QWidget *> &controls, const std::function<void(const QString &code)> &search)
{
    for (QWidget *control : controls) {
        new TScanInbox(
            control, [] { return false; },
            [search](const QString &text, bool scanned) { scanned ? search(text) : QApplication::beep(); });
    }
}

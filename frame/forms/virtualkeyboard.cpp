/*
 * Brings up a touch keyboard for the text field that has the focus and turns taps into key events
 * sent to that field. While it is switched on, one TKeyboardWatch follows the focus and filters
 * the events of the application. It keeps a TGrlTeclaDlg that belongs to the window of the field,
 * and replaces it when the focus goes to a field in another window. The watch also joins two taps
 * on a list into a double click, and gives lists that have a menu a button for it. Switching on
 * and off means creating and deleting the watch.
 */
#include "frame/forms/virtualkeyboard.h"

#include "frame/forms/glyphs.h"
#include "platform/system/settings.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QLineF>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>
#include <QTextEdit>
#include <QToolButton>

#include <memory>
#include <optional>
#include <utility>

static const char *const Setting = "VirtualKeyBoard";
// Pixels of screen height that AddKey leaves to the form before it shares out the rest among the
// keys.
static constexpr int RoomForForms = 570;

static bool TakesLines(const QWidget *control)
{
    return qobject_cast<const QTextEdit *>(control) || qobject_cast<const QPlainTextEdit *>(control);
}

// Decides for which controls the keyboard comes up. Null, disabled and read-only controls get
// none, and a combo box only counts when its text can be edited.
static bool TakesText(const QWidget *control)
{
    if (!control || !control->isEnabled())
        return false;
    if (auto *edit = qobject_cast<const QLineEdit *>(control))
        return !edit->isReadOnly();
    if (auto *edit = qobject_cast<const QAbstractSpinBox *>(control))
        return !edit->isReadOnly();
    if (auto *box = qobject_cast<const QComboBox *>(control))
        return box->isEditable();
    // The two multi-line editors share no base class with isReadOnly, so the property is read by
    // name.
    return TakesLines(control) && !control->property("readOnly").toBool();
}

static bool TakesNumbers(const QWidget *control)
{
    constexpr Qt::InputMethodHints numbers = Qt::ImhDigitsOnly | Qt::ImhFormattedNumbersOnly | Qt::ImhPreferNumbers;
    return qobject_cast<const QAbstractSpinBox *>(control) || control->inputMethodHints() & numbers;
}

TGrlTeclaDlg::TGrlTeclaDlg(QWidget *form)
    : QWidget(form, Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::WindowDoesNotAcceptFocus)
{
    setObjectName("GrlTeclaDlg");
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAttribute(Qt::WA_StyledBackground);
    setStyleSheet("#GrlTeclaDlg { border: 1px solid palette(mid); }");
    // Keys for a finger: larger where there is room.
    m_unit = std::clamp(form->screen()->availableSize().width() / 20, 44, 68);
    // A screen 1024 wide gives keys of 51, one of 1920 stops at 68. The keys need m_unit, and
    // ShowLayout needs the buttons that BuildKeys makes.
    BuildKeys();
    ShowLayout(false);
}

QPushButton *TGrlTeclaDlg::AddKey(int row, int column, int span, const QString &face)
{
    auto *key = new QPushButton(face, this);
    // A tap must not take the focus from the field that is being typed into.
    key->setFocusPolicy(Qt::NoFocus);
    // On a low screen the keys are flat, so that a form has room above them.
    const int height = std::clamp((screen()->availableSize().height() - RoomForForms) / 6, 30, m_unit * 4 / 5);
    // With m_unit at 68, a height of 768 gives (768 - 570) / 6 = 33, while 1080 would give 85 and
    // is cut to 54.
    key->setStyleSheet(
        QString("min-width: %1px; min-height: %2px; padding: 0; font-size: 12pt").arg(m_unit).arg(height));
    static_cast<QGridLayout *>(layout())->addWidget(key, row, column, 1, span);
    return key;
}

// Adds a run of keys with two faces each. Both strings must be equally long, as they are read by
// the same index; a space among the symbols leaves the key blank and disabled in that layout.
void TGrlTeclaDlg::AddCharacters(int row, int column, const QString &letters, const QString &symbols)
{
    for (int i = 0; i < letters.size(); ++i) {
        QPushButton *key = AddKey(row, column + i, 1, {});
        m_characters.append({key, letters[i], symbols[i] == ' ' ? QString() : QString(symbols[i])});
        connect(key, &QPushButton::clicked, this, [this, key] {
            // "&&" is how a button shows "&".
            const QString text = QString(key->text()).replace("&&", "&");
            // The face is read when the key is tapped, so it follows Caps and the layout. A key
            // showing "q" sends the code of Q with the text "q". Blank keys are disabled, so
            // text[0] exists.
            Type(text[0].toUpper().unicode(), text);
        });
    }
}

void TGrlTeclaDlg::AddSpecial(int row, int column, int span, const char *face, const char *glyph, int key)
{
    QPushButton *button = AddKey(row, column, span, QString::fromUtf8(face));
    if (*glyph)
        LoadResGlyph(button, glyph);
    connect(button, &QPushButton::clicked, this, [this, key] { Type(key); });
}

void TGrlTeclaDlg::BuildKeys()
{
    auto *grid = new QGridLayout(this);
    grid->setSpacing(4);
    grid->setContentsMargins(6, 6, 6, 6);

    // Puts the keyboard away; the field gets no Escape.
    connect(AddKey(0, 0, 1, "Esc"), &QPushButton::clicked, this, &QWidget::hide);
    // In the symbols of the four rows, 789, 456, 123 and 0 stand below each other in columns 7 to
    // 9 and form a number pad.
    AddCharacters(0, 1, "1234567890", "\\|!\"#€789/");
    AddSpecial(0, 11, 1, "Del", "", Qt::Key_Delete);
    AddSpecial(0, 12, 1, "", "backspace", Qt::Key_Backspace);

    AddSpecial(1, 0, 1, "", "tab", Qt::Key_Tab);
    AddCharacters(1, 1, "QWERTYUIOP", "$%&() 456*");
    AddSpecial(1, 11, 2, "", "enter", Qt::Key_Return);

    m_caps = AddKey(2, 0, 1, "Caps");
    m_caps->setCheckable(true);
    // Keeps the current layout and only renews the faces. m_layout is made further down, but is
    // not read before a tap.
    connect(m_caps, &QPushButton::toggled, this, [this] { ShowLayout(m_layout->isChecked()); });
    AddCharacters(2, 1, "ASDFGHJKLÇ", "=?@ªº 123-");
    AddSpecial(2, 11, 1, "", "sort-up", Qt::Key_Up);
    QPushButton *move = AddKey(2, 12, 1, "⇅");
    move->setToolTip("Mudar o teclado de lugar");
    connect(move, &QPushButton::clicked, this, [this] { Place(!m_atTop); });

    m_control = AddKey(3, 0, 1, "Ctrl");
    m_control->setCheckable(true);
    AddCharacters(3, 1, "ZXCVBNM,*-", "<>;:_ 0,.+");
    AddSpecial(3, 11, 1, "", "sort-down", Qt::Key_Down);
    m_menu = AddKey(3, 12, 1, {});
    LoadResGlyph(m_menu, "menu");
    connect(m_menu, &QPushButton::clicked, this, &TGrlTeclaDlg::OpenMenu);

    m_layout = AddKey(4, 0, 2, "!&& 123");
    m_layout->setCheckable(true);
    connect(m_layout, &QPushButton::clicked, this, &TGrlTeclaDlg::ShowLayout);
    AddSpecial(4, 2, 1, "⇤", "", Qt::Key_Backtab);
    AddSpecial(4, 3, 7, "", "", Qt::Key_Space);
    AddSpecial(4, 10, 1, "", "previous", Qt::Key_Left);
    AddSpecial(4, 11, 2, "", "next", Qt::Key_Right);
}

void TGrlTeclaDlg::ShowLayout(bool symbols)
{
    // This emits toggled but not clicked, and only clicked is connected here, so ShowLayout does
    // not call itself.
    m_layout->setChecked(symbols);
    for (const TKey &key : m_characters) {
        // Caps matters for the letters alone; the symbols look the same with and without it.
        const QString face = symbols ? key.symbol : m_caps->isChecked() ? key.letter : key.letter.toLower();
        key.button->setText(face == "&" ? "&&" : face);
        key.button->setEnabled(!face.isEmpty());
    }
}

void TGrlTeclaDlg::ShowFor(QWidget *target)
{
    m_target = target;
    m_menu->setEnabled(target->contextMenuPolicy() != Qt::NoContextMenu);
    // A keyboard that is already up keeps the layout and the place that the user gave it. Follow
    // hides it first when the control changes, so that a new control gets its own.
    if (isVisible())
        return;
    ShowLayout(TakesNumbers(target));
    // PlaceBeside works with the height and width, so the size must be settled before.
    adjustSize();
    PlaceBeside(target);
    show();
}

static QRect OnScreen(const QWidget *control)
{
    return {control->mapToGlobal(QPoint(0, 0)), control->size()};
}

// At the bottom, with the form moved out of the way. Where the form is too tall for that, wherever the keyboard covers
// neither the control nor the button that the form is for.
void TGrlTeclaDlg::PlaceBeside(const QWidget *target)
{
    // Sets y() to the bottom position, from which the lift is worked out.
    Place(false);
    QWidget *form = parentWidget();
    const QRect room = target->screen()->availableGeometry();
    const QRect frame = form->frameGeometry();
    // The form rises by what the keyboard covers, but not beyond the top of the screen. With the
    // keyboard at y 700, a frame from 120 to 899 is covered by 200 and has 120 above it, so it
    // rises by 120. A frame that ends above the keyboard gives zero or less and stays.
    const int lift = form->isMaximized() ? 0 : std::min(frame.bottom() + 1 - y(), frame.top() - room.top());
    // The control comes first. The last entry is a default button, or the control again when there
    // is none.
    QList<QRect> needed{OnScreen(target)};
    for (const QPushButton *button : form->findChildren<QPushButton *>()) {
        if (button->isDefault() && button->isVisible() && button->window() == form)
            needed << OnScreen(button);
    }
    if (lift > 0) {
        form->move(frame.x(), frame.y() - lift);
        // Shifted by calculation, since a window manager may carry out the move only later.
        for (QRect &rect : needed)
            rect.translate(0, -lift);
    }
    const int bottom = y();
    // Tried in this order: the bottom, just above the last needed rectangle, the top of the
    // screen. The first place that fits the screen and touches none of them is taken.
    for (const int top : {bottom, needed.last().top() - height() - 4, room.top()}) {
        const QRect place(x(), top, width(), height());
        if (room.contains(place)
            && std::ranges::none_of(needed, [&place](const QRect &r) { return r.intersects(place); })) {
            move(place.topLeft());
            m_atTop = top != bottom;
            return;
        }
    }
    // Nothing was free, so only the control counts: the keyboard goes to the top if the control
    // reaches down into the bottom place.
    Place(needed.first().bottom() >= bottom);
}

void TGrlTeclaDlg::Place(bool atTop)
{
    m_atTop = atTop;
    const QRect room = (m_target ? m_target->screen() : screen())->availableGeometry();
    // QRect::bottom is the last row inside, hence the 1: with a bottom of 1079 and a height of 300
    // the keyboard starts at 780.
    move(room.x() + (room.width() - width()) / 2, atTop ? room.top() : room.bottom() - height() + 1);
}

// Sends a press and a release to the target. The press may close the form, and with it delete the
// target and this keyboard, so both are watched by QPointers and no member is touched afterwards
// before alive is checked. After Enter, a changed m_target means that ShowFor has already served
// the next field, and the keyboard stays.
void TGrlTeclaDlg::Type(int key, const QString &text)
{
    if (!m_target)
        return;
    const QPointer<QWidget> target = m_target;
    const QPointer<TGrlTeclaDlg> alive = this;
    const Qt::KeyboardModifiers modifiers = m_control->isChecked() ? Qt::ControlModifier : Qt::NoModifier;
    // Done before the press is sent, as this object may be gone after it.
    m_control->setChecked(false);  // for one key
    // With Ctrl the event carries no text, so the field sees a shortcut and not a letter to
    // insert.
    const QString typed = modifiers ? QString() : key == Qt::Key_Space ? " " : text;
    QKeyEvent press(QEvent::KeyPress, key, modifiers, typed);
    QCoreApplication::sendEvent(target, &press);
    if (target) {
        QKeyEvent release(QEvent::KeyRelease, key, modifiers, typed);
        QCoreApplication::sendEvent(target, &release);
    }
    // Unless Enter has led to another field.
    if (alive && key == Qt::Key_Return && m_target == target && !TakesLines(target))
        hide();
}

static void RequestMenu(QWidget *control)
{
    const QPoint corner(1, 1);
    QContextMenuEvent event(QContextMenuEvent::Keyboard, corner, control->mapToGlobal(corner));
    QCoreApplication::sendEvent(control, &event);
}

void TGrlTeclaDlg::OpenMenu()
{
    if (!m_target)
        return;
    // The keyboard stays on top of other windows and could cover the menu, so it goes first.
    // m_target survives the hiding.
    hide();
    RequestMenu(m_target);
}

namespace {

// Follows the focus through all windows of the program.
class TKeyboardWatch : public QObject
{
public:
    TKeyboardWatch() : QObject(qApp)
    {
        qApp->installEventFilter(this);
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) { Follow(now); });
    }
    // The keyboard is a child of a form, not of the watch. If the form has already deleted it, the
    // QPointer is null.
    ~TKeyboardWatch() override { delete m_keyboard; }

    void Follow(QWidget *control)
    {
        // Some window managers activate the keyboard in spite of its flags.
        if (!control && m_keyboard && QApplication::activeWindow() == m_keyboard) {
            m_keyboard->parentWidget()->activateWindow();
            return;
        }
        if (!TakesText(control)) {
            if (m_keyboard)
                m_keyboard->hide();
            // The cast gives null for a control that is no list, and OfferMenu then does nothing.
            OfferMenu(qobject_cast<QAbstractItemView *>(control));
            return;
        }
        if (!m_keyboard || m_keyboard->parentWidget() != control->window()) {
            // Its Enter key may be what has opened this window.
            if (m_keyboard) {
                m_keyboard->hide();
                m_keyboard->deleteLater();
            }
            m_keyboard = new TGrlTeclaDlg(control->window());
        }
        // Another kind of control may want the other keys.
        if (m_keyboard->Target() != control)
            m_keyboard->hide();
        m_keyboard->ShowFor(control);
    }

    // A tap brings the keyboard back to the field that has the focus already.
    bool eventFilter(QObject *object, QEvent *event) override
    {
        QWidget *focused = QApplication::focusWidget();
        if (event->type() == QEvent::MouseButtonRelease && TakesText(focused)
            && (object == focused || focused->isAncestorOf(qobject_cast<QWidget *>(object))))
            Follow(focused);
        // The widgets around the one that was hit hear of it too, but not from outside.
        const auto *finger = event->spontaneous() ? dynamic_cast<QMouseEvent *>(event) : nullptr;
        // Mouse events of a list arrive at its viewport, whose parent is the list. The ones that
        // HoldsBack sends itself are not spontaneous, so they pass here without being held again.
        const auto *list = finger ? qobject_cast<QAbstractItemView *>(object->parent()) : nullptr;
        return list && object == list->viewport() && HoldsBack(object, *finger);
    }

private:
    // Qt forgets a tap when the next one is a pixel beside it, as those of a finger are. The second one counts when the
    // finger is lifted: it may close the list, and X11 tells nobody that a finger has left a window that is gone.
    bool HoldsBack(QObject *list, const QMouseEvent &finger)
    {
        // After a tap at (100, 100), one at (112, 109) is 15 away and near; one at (100, 130) is
        // 30 away and starts anew.
        constexpr int Reach = 25;
        const auto isNear = [&finger](const TTap &tap) {
            return QLineF(tap.place, finger.globalPosition()).length() <= Reach;
        };
        if (finger.type() == QEvent::MouseButtonPress || finger.type() == QEvent::MouseButtonDblClick) {
            // The new press takes the place of the last one in any case, so a tap that comes too
            // late or too far away can be the first of the next pair.
            const auto last = std::exchange(m_lastTap, TTap{list, finger.timestamp(), finger.globalPosition()});
            const bool isSecond = last && last->list == list && finger.button() == Qt::LeftButton && isNear(*last)
                                  && finger.timestamp() - last->time <= quint64(QApplication::doubleClickInterval());
            // A copy, because the event itself does not outlive its delivery.
            m_second.reset(isSecond ? finger.clone() : nullptr);
            return isSecond;
        }
        // A list that a window covers while a finger is down never hears that it was lifted.
        if (m_lastTap && m_lastTap->list != list)
            m_second.reset();
        const bool moves = finger.type() == QEvent::MouseMove;
        // A held press implies that m_lastTap is set, as both come from the same branch and
        // m_lastTap is cleared only after m_second has been emptied.
        if (!m_second || (moves && isNear(*m_lastTap)))
            return bool(m_second);
        // Both are cleared before sending: the double click may open a window with its own event
        // loop, which comes through this filter again. A third tap then starts a new pair.
        const auto second = std::move(m_second);
        m_lastTap.reset();
        // A finger that goes further away drags.
        QMouseEvent tap(moves ? QEvent::MouseButtonPress : QEvent::MouseButtonDblClick, second->position(),
                        second->scenePosition(), second->globalPosition(), second->button(), second->buttons(),
                        second->modifiers(), second->pointingDevice());
        const QPointer<QObject> there(list);
        QCoreApplication::sendEvent(list, &tap);
        // If the list still exists, the release or move that led here follows the event just sent.
        // If it was deleted, true stops the delivery to an object that is gone.
        return !there;
    }

    // Without a right button there is no other way to the menu of a list.
    static void OfferMenu(QAbstractItemView *list)
    {
        const bool hasMenu = list
                             && (list->contextMenuPolicy() == Qt::CustomContextMenu
                                 || list->contextMenuPolicy() == Qt::ActionsContextMenu);
        // The name marks a list that has its button already, since this runs each time the list
        // gets the focus.
        if (!hasMenu || list->findChild<QToolButton *>("GrlTeclaPop"))
            return;
        auto *button = new QToolButton(list);
        button->setObjectName("GrlTeclaPop");
        button->setFocusPolicy(Qt::NoFocus);
        button->setCursor(Qt::PointingHandCursor);
        LoadResGlyph(button, "menu");
        button->setStyleSheet("background: palette(window); border: 1px solid palette(mid)");
        button->setFixedSize(button->sizeHint());
        // Clear of the captions and the scroll bars.
        auto *corner = new QGridLayout(list);
        corner->setContentsMargins(0, 0, 18, 18);
        corner->addWidget(button, 0, 0, Qt::AlignRight | Qt::AlignBottom);
        button->show();
        connect(button, &QToolButton::clicked, list, [list] { RequestMenu(list->viewport()); });
    }

    struct TTap
    {
        const QObject *list;
        quint64 time;
        QPointF place;
    };

    QPointer<TGrlTeclaDlg> m_keyboard;
    std::optional<TTap> m_lastTap;
    std::unique_ptr<QMouseEvent> m_second;  // held back
};

}  // namespace

// Empties itself when the watch is deleted, also by the application that owns it, so its being set
// is the whole on/off state.
static QPointer<TKeyboardWatch> watch;

bool VirtualKeyboardOn()
{
    return watch;
}

void SetVirtualKeyboard(bool on)
{
    // Switching on twice keeps the existing watch, and deleting a null one does nothing.
    if (on && !watch)
        watch = new TKeyboardWatch;
    else if (!on)
        delete watch;
}

void LoadVirtualKeyboardSetting()
{
    // Any value but "1", an absent one included, leaves the keyboard off.
    SetVirtualKeyboard(WorkstationSetting(Setting) == "1");
}

bool ToggleVirtualKeyboardSetting()
{
    SetVirtualKeyboard(!VirtualKeyboardOn());
    // The keyboard has been switched over by now, even when false says that the setting was not
    // kept.
    return SetWorkstationSetting(Setting, VirtualKeyboardOn() ? "1" : "0");
}

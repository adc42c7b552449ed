/*
 * Shows the program's messages, questions and input boxes, all as one modal form, TGrlMessage. The
 * free functions build it, adjust it and return the result of ShowModal(). Its constructor fills
 * it in a fixed order, with the title before the text that is measured against it. An alert also
 * gives its buttons no focus, so that keys reach keyPressEvent(), where Heeds() decides which of
 * them count.
 */
#include "frame/forms/grlmessage.h"

#include "frame/forms/glyphs.h"
#include "platform/database/databaseerror.h"
#include "platform/forms/keys.h"
#include "platform/forms/keysinturn.h"
#include "platform/forms/scanguard.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScreen>

static const int widestText = 460;

static QWidget *OwnerOr(QWidget *owner)
{
    return owner ? owner->window() : FrontWindow();
}

int ShowGrlMessage(const QString &text, GrlKind kind, GrlButtons buttons, const GrlMessageOptions &options)
{
    TGrlMessage message(text, kind, buttons, options.caption, OwnerOr(options.owner));
    if (options.alert) {
        message.SetAlert();
        QApplication::beep();
    }
    return message.ShowModal();
}

// Runs the work and turns a database error into a message, after which the caller goes on as
// usual. Other exceptions pass through. With a code, the message first says that this code was not
// entered.
void TellFailureOf(QWidget *form, const std::function<void()> &work, const QString &code)
{
    try {
        work();
    } catch (const EDatabaseError &error) {
        const QString lost = code.isEmpty() ? QString() : "O código " + code + " não foi lançado.\r\r";
        ShowGrlMessage(lost + error.Text(), GrlKind::Error, gbOk, {.owner = form});
    }
}

void TellTypedMeanwhile(QWidget *owner)
{
    // More may be scanned over the message.
    for (;;) {
        // Taking empties nothing that comes later, so each message is followed by another look;
        // the loop ends with the first round that finds neither codes nor text.
        QStringList codes = TScanInbox::TakeCodes(owner);
        if (const QString text = TKeysInTurn::TakeText(); !text.isEmpty())
            codes << text;
        if (codes.isEmpty())
            return;
        ShowGrlMessage("Lido ou escrito entretanto, e não lançado em nenhum documento:\r\r• " + codes.join("\r• "),
                       GrlKind::Warning, gbOk, {.owner = owner, .alert = true});
    }
}

int GrlInputBox(const QString &prompt, QString &value, const GrlInputOptions &options)
{
    TGrlMessage message(prompt, GrlKind::Input, gbOk | gbCancel, options.caption, OwnerOr(options.owner));
    if (options.maxLength > 0) {
        constexpr int Shown = 80;
        message.eEdit->setMaxLength(options.maxLength);
        // A limit of 200 allows 200 characters but makes room for 80; a limit of 10 makes room for
        // 10.
        message.eEdit->setMinimumWidth(std::min(options.maxLength, Shown) * message.fontMetrics().averageCharWidth());
    }
    if (options.password)
        message.eEdit->setEchoMode(QLineEdit::Password);
    message.eEdit->setText(value);
    message.eEdit->selectAll();
    // The constructor has left the focus on a button.
    message.eEdit->setFocus();
    const int answer = message.ShowModal();
    // On any other answer the caller's value stays as it was.
    if (answer == mrOk)
        value = message.eEdit->text();
    return answer;
}

TGrlMessage::TGrlMessage(const QString &text, GrlKind kind, GrlButtons buttons, const QString &caption, QWidget *owner)
    : TGrlForm(owner)
{
    setWindowTitle(caption.isEmpty() ? QApplication::applicationDisplayName() : caption);
    SetEnterMovesOn(false);
    SetAsksBeforeDiscarding(false);
    BuildLayout();
    SetText(text);
    SetKind(kind);
    SetButtons(buttons);
}

void TGrlMessage::BuildLayout()
{
    ::BuildLayout(pMsg, Row{imgMsg, Fill(Column{Stretch, mMsg, eEdit, Stretch})});
    SetLayout(Column{Fill(pMsg), Row{Stretch, btOk, btCancel, btCancel2}});
}

void TGrlMessage::SetText(const QString &text)
{
    QString lines = text;
    // Pairs go first, or "\r\n" would become two lines. Callers separate lines with "\r", and
    // "\r\r" gives an empty line between.
    lines.replace("\r\n", "\n").replace("\n\r", "\n").replace('\r', '\n');
    mMsg->setStyleSheet("background: transparent; border: none; padding: 0;");
    mMsg->setReadOnly(true);
    mMsg->setTabChangesFocus(true);
    // The style sheet has to take effect before font() is asked, as the measuring below relies on
    // it.
    mMsg->ensurePolished();
    mMsg->document()->setDefaultFont(mMsg->font());
    mMsg->document()->setDocumentMargin(0);
    mMsg->setPlainText(lines);

    // Measured apart: the control would fit its own document to the width that it has at the moment.
    QTextDocument page;
    page.setDefaultFont(mMsg->font());
    page.setDocumentMargin(0);
    QTextOption wrap;
    wrap.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    page.setDefaultTextOption(wrap);
    page.setPlainText(lines);
    page.setTextWidth(widestText);
    // Rounded up, since a fraction of a pixel too little would wrap the last word or cut the last
    // line.
    const QSize needed(int(std::ceil(page.idealWidth())), int(std::ceil(page.size().height())));
    // At most 400, and less on low screens: 600 pixels of available height leave 360. A longer
    // text scrolls.
    const int room = qMin(screen()->availableSize().height() * 6 / 10, 400);
    const bool scrolls = needed.height() > room;
    // The title is drawn in the desktop's own font, between its buttons.
    const int title = fontMetrics().horizontalAdvance(windowTitle()) * 4 / 3;
    // At least 220 wide, and wide enough for the title up to the widest text. A scroll bar gets 20
    // beside the text instead of 4, so that it does not force new line breaks.
    mMsg->setMinimumWidth(std::max({220, qMin(title, widestText), needed.width() + (scrolls ? 20 : 4)}));
    mMsg->setFixedHeight(qMin(needed.height(), room));
    mMsg->setVerticalScrollBarPolicy(scrolls ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);
    // A text that scrolls can be reached with Tab, to be moved by keys; a short one takes the
    // focus only by a click.
    mMsg->setFocusPolicy(scrolls ? Qt::StrongFocus : Qt::ClickFocus);
}

void TGrlMessage::SetKind(GrlKind kind)
{
    const struct
    {
        const char *glyph;
        const char *color;
        const char *background;
    } looks[] = {
        {"warning", "#9a6700", "#fff8dc"},  {"error", "#b3261e", "#ffefe9"}, {"information", "#0b5cad", "#e9f4ff"},
        {"question", "#17713a", "#eaf8ee"}, {"input", "", "transparent"},
    };
    // The kind's number is the index, so the table must keep the order of GrlKind and have a row
    // for each kind.
    const auto &look = looks[int(kind)];
    const bool input = kind == GrlKind::Input;
    // The coloured backgrounds are light in any theme and need a dark text of their own; the
    // transparent one of an input shows the theme and takes its text colour.
    const QColor text = input ? palette().color(QPalette::WindowText) : QColor(0x1c2529);
    imgMsg->setPixmap(GlyphPixmap(look.glyph, 40, input ? text : QColor(look.color)));
    imgMsg->setAlignment(Qt::AlignTop);
    imgMsg->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    pMsg->setStyleSheet(QString("#pMsg { background: %1; border-radius: 7px; } #mMsg { color: %2; }")
                            .arg(look.background, text.name()));
    eEdit->setVisible(input);
}

// Three buttons serve all combinations. btOk answers Ok or Yes. btCancel is No if there is a No,
// otherwise Cancel, and btCancel2 is Cancel only beside a No. Yes, No and Cancel thus use all
// three, while Ok and Cancel use the first two.
void TGrlMessage::SetButtons(GrlButtons buttons)
{
    const bool no = buttons & gbNo;
    const bool cancel = buttons & gbCancel;
    if (buttons & gbOk)
        btOk->setText("&Ok");
    if (!no)
        btCancel->setText("&Cancelar");
    btOk->setVisible(buttons & (gbYes | gbOk));
    btCancel->setVisible(no || cancel);
    btCancel2->setVisible(no && cancel);
    SetModalResult(btOk, buttons & gbOk ? mrOk : mrYes);
    SetModalResult(btCancel, no ? mrNo : mrCancel);
    SetModalResult(btCancel2, mrCancel);

    QPushButton *enter = btOk;
    // The wish for another Enter button counts only if that button is shown; otherwise Enter stays
    // with btOk.
    if (buttons & gbEnterNo && no)
        enter = btCancel;
    else if (buttons & gbEnterCancel && cancel)
        enter = no ? btCancel2 : btCancel;
    m_enter = enter;
    SetDefaultButton(enter);
    enter->setFocus();
    // Esc must not throw work away: "No" only where nothing backs out.
    if (no || cancel)
        SetCancelButton(no && cancel ? btCancel2 : btCancel);
}

void TGrlMessage::SetAlert()
{
    m_alert = true;
    // The button that has the focus would take Enter and Space before the form sees them.
    for (QPushButton *button : {btOk, btCancel, btCancel2}) {
        button->setFocusPolicy(Qt::NoFocus);
        button->clearFocus();
    }
}

void TGrlMessage::showEvent(QShowEvent *event)
{
    TGrlForm::showEvent(event);
    // Heeds() counts from here, when the message comes up, not from when it was built.
    m_shown.start();
}

// A scanner may end a code with two keys, of which the second meets the window that the first has brought up.
bool TGrlMessage::Heeds(const QKeyEvent *event) const
{
    constexpr int TimeToSee = 500;  // in milliseconds
    const bool seen = !event->isAutoRepeat() && m_shown.elapsed() >= TimeToSee;
    const bool answers = IsEnter(event) || event->key() == Qt::Key_Space;
    // An alert that only tells ignores every key for the first half second, and repeats of a held
    // key at any time: Enter after 120 ms is dropped, after 600 ms it counts. In one that asks,
    // other keys work at once, but Enter and Space need that delay and an m_enter other than btOk,
    // so they never give the answer of btOk.
    return OnlyTells() ? seen : !answers || (m_enter != btOk && seen);
}

void TGrlMessage::keyPressEvent(QKeyEvent *event)
{
    if (m_alert && !Heeds(event)) {
        event->ignore();
        return;
    }
    // No button of an alert has the focus.
    if (m_alert && event->key() == Qt::Key_Space)
        m_enter->click();
    else
        TGrlForm::keyPressEvent(event);
}

/*
 * Reads a date as people type it, shows it in full and tells others when it changes.
 * ShowUnderstood() and Choose() both go through SetDate(), which writes the text, stores the last
 * good date and emits DateChanged; they add DateEdited when the user has changed the day. What was
 * typed is kept beside the full text, so that a change of the begin line can have it understood
 * anew. Each change of the text drops what was kept, which is why the order of steps matters in
 * these methods.
 */
#include "frame/forms/dateedit.h"

#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "platform/forms/keys.h"
#include "platform/forms/theme.h"
#include "platform/text/moment.h"

#include <QCalendarWidget>
#include <QScreen>
#include <QVBoxLayout>

// The calendar's button and the line's own margins.
static constexpr int RoomBesideText = 52;

TDateEdit::TDateEdit(TDayFor use, QWidget *parent) : TValueEdit(parent), m_use(use)
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setInputMethodHints(Qt::ImhPreferNumbers);
    QAction *calendar = addAction(ResGlyph("calendar"), TrailingPosition);
    calendar->setToolTip("Calendário (F4)");
    connect(calendar, &QAction::triggered, this, &TDateEdit::ShowCalendar);
    connect(this, &QLineEdit::textChanged, this, [this] { m_typed.clear(); });
}

void TDateEdit::SetWithTime(bool withTime)
{
    m_withTime = withTime;
    updateGeometry();
}

void TDateEdit::SetBegin(const TDateEdit *begin)
{
    m_begin = begin;
    if (begin)
        connect(begin, &TDateEdit::DateEdited, this, &TDateEdit::ReadAgain);
}

void TDateEdit::ReadAgain()
{
    if (m_typed.isEmpty())
        return;
    // m_typed is emptied before setText(), whose textChanged would clear it anyway.
    setText(std::exchange(m_typed, {}));
    Commit();
}

std::optional<QDateTime> TDateEdit::Read() const
{
    const QDate earliest = m_use == TDayFor::NextTime ? Today() : QDate();
    // With a begin line its date is the earliest, even for a NextTime; without one, only NextTime
    // has a limit, which is today.
    return ReadDate(text(), m_use, m_seenFrom.isValid() ? m_seenFrom : Today(), m_begin ? m_begin->Date() : earliest);
}

QSize TDateEdit::sizeHint() const
{
    const int text = fontMetrics().horizontalAdvance(m_withTime ? "00-00-0000 00:00:00" : "00-00-0000");
    return {text + RoomBesideText, TValueEdit::sizeHint().height()};
}

QString TDateEdit::Refusal() const
{
    const bool good = text().trimmed().isEmpty() ? m_optional : Read().has_value();
    return good ? QString() : "Indicar uma data válida, como dia-mês-ano.";
}

QDate TDateEdit::Date() const
{
    // An empty optional line is not refused but has nothing to read, so value_or() makes an
    // invalid date of it.
    return Refusal().isEmpty() ? Read().value_or(QDateTime()).date() : m_date;
}

void TDateEdit::SetDate(const QDate &date)
{
    // Read before setText() replaces the text: 14:30 behind the old date is carried to the new
    // one. Without a readable time it is midnight.
    const auto before = m_withTime ? Read() : std::nullopt;
    setText(date.isValid() ? MomentText(MomentOf(date, before ? before->time() : QTime(0, 0))) : QString());
    // m_date is already the new one when the signal goes out, and the same date again sends none.
    if (std::exchange(m_date, date) != date)
        Q_EMIT DateChanged(date);
}

void TDateEdit::ShowUnderstood()
{
    const QString typed = text();
    const QDate date = Date();
    // Compared before SetDate(), which overwrites m_date. KeepTyped() has to follow SetDate(),
    // because the textChanged of the new text clears m_typed. If "1-3" has become a full date and
    // is committed again untouched, typed equals the text and the "1-3" kept earlier stays.
    const bool changed = date != m_date;
    SetDate(date);
    KeepTyped(typed);
    if (changed)
        Q_EMIT DateEdited(date);
}

void TDateEdit::Choose(const QDate &date)
{
    const bool changed = date != m_date;
    SetDate(date);
    // Needed when the same date is chosen: the text may not change then, so no textChanged clears
    // it.
    m_typed.clear();
    selectAll();
    if (changed) {
        // setText() does not emit textEdited, so whoever listens for the user's input is told
        // here.
        Q_EMIT textEdited(text());
        Q_EMIT DateEdited(date);
    }
}

void TDateEdit::ShowCalendar()
{
    if (isReadOnly())
        return;
    auto *popup = new QFrame(this, Qt::Popup);
    popup->setAttribute(Qt::WA_DeleteOnClose);
    popup->setFrameShape(QFrame::StyledPanel);
    auto *calendar = new QCalendarWidget(popup);
    calendar->setGridVisible(false);
    DressCalendar(calendar);
    if (Date().isValid())
        calendar->setSelectedDate(Date());
    auto *layout = new QVBoxLayout(popup);
    layout->setContentsMargins(2, 2, 2, 2);
    layout->addWidget(calendar);
    const auto take = [this, popup](const QDate &date) {
        popup->close();
        setFocus();
        Choose(date);
    };
    connect(calendar, &QCalendarWidget::clicked, this, take);
    connect(calendar, &QCalendarWidget::activated, this, take);
    popup->adjustSize();
    const QRect room = screen()->availableGeometry();
    QPoint corner = mapToGlobal(QPoint(std::max(0, width() - popup->width()), height()));
    if (corner.y() + popup->height() > room.bottom())
        corner.ry() -= height() + popup->height();
    popup->move(std::min(corner.x(), room.right() - popup->width()), corner.y());
    popup->show();
    calendar->setFocus();
}

void TDateEdit::keyPressEvent(QKeyEvent *event)
{
    // Up is a day later and Down a day earlier, across the ends of months and years. Alt+Down
    // opens the calendar like F4.
    const int step = event->key() == Qt::Key_Up ? 1 : event->key() == Qt::Key_Down ? -1 : 0;
    if ((event->key() == Qt::Key_F4 && !HeldKeys(event)) || (step < 0 && HeldKeys(event) == Qt::AltModifier))
        ShowCalendar();
    else if (step && !HeldKeys(event) && !isReadOnly() && Date().isValid())
        Choose(Date().addDays(step));
    else
        TValueEdit::keyPressEvent(event);
}

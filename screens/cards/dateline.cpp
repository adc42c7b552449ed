/*
 * Keeps a date as the text of a line and reads it again whenever the date is needed, so the text
 * is the one place where it is held. A day picked in the calendar goes through SetDate into the
 * text; leaving the line rewrites what was typed in the standard form.
 */
#include "screens/cards/dateline.h"

#include "frame/forms/glyphs.h"
#include "platform/forms/theme.h"
#include "screens/cards/fieldvalue.h"

#include <QCalendarWidget>
#include <QKeyEvent>
#include <QVBoxLayout>

TDateLine::TDateLine(QWidget *parent) : QLineEdit(parent)
{
    QAction *calendar = addAction(ResGlyph("calendar"), TrailingPosition);
    calendar->setToolTip("Calendário (F4)");
    connect(calendar, &QAction::triggered, this, &TDateLine::ShowCalendar);
}

void TDateLine::SetDate(const QDate &date)
{
    // A text that cannot be read as a date has no time to keep, so midnight is taken.
    const auto before = ReadDate(text());
    setText(DateText(MomentOf(date, before ? before->time() : QTime(0, 0))));
}

void TDateLine::ShowCalendar()
{
    if (isReadOnly())
        return;
    auto *popup = new QFrame(this, Qt::Popup);
    popup->setAttribute(Qt::WA_DeleteOnClose);
    popup->setFrameShape(QFrame::StyledPanel);
    auto *calendar = new QCalendarWidget(popup);
    calendar->setGridVisible(false);
    DressCalendar(calendar);
    if (const auto date = ReadDate(text()))
        calendar->setSelectedDate(date->date());
    auto *layout = new QVBoxLayout(popup);
    layout->setContentsMargins(2, 2, 2, 2);
    layout->addWidget(calendar);
    const auto take = [this, popup](const QDate &date) {
        SetDate(date);
        popup->close();
        setFocus();
    };
    connect(calendar, &QCalendarWidget::clicked, this, take);
    connect(calendar, &QCalendarWidget::activated, this, take);
    popup->adjustSize();
    // The popup lines up with the right edge of the line, but does not start left of it: widths
    // 300 and 250 give x = 50, widths 120 and 250 give 0. This needs the size from adjustSize.
    popup->move(mapToGlobal(QPoint(std::max(0, width() - popup->width()), height())));
    popup->show();
    calendar->setFocus();
}

void TDateLine::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_F4 || (event->key() == Qt::Key_Down && event->modifiers() & Qt::AltModifier))
        ShowCalendar();
    else
        QLineEdit::keyPressEvent(event);
}

void TDateLine::focusOutEvent(QFocusEvent *event)
{
    // Done before the base class, which emits editingFinished, so that its receivers find the
    // finished text. Unreadable text stays for the user to correct.
    if (const auto date = ReadDate(text()); date && !isReadOnly())
        setText(DateText(*date));
    QLineEdit::focusOutEvent(event);
}

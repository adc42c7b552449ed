#include "platform/forms/timeedit.h"

#include <QKeyEvent>
#include <QLineEdit>

void TTimeEdit::keyPressEvent(QKeyEvent *event)
{
    // Qt would give the digits to the minutes.
    if (!event->text().isEmpty() && event->text().at(0).isDigit() && lineEdit()->selectedText() == text())
        setSelectedSection(sectionAt(0));
    QTimeEdit::keyPressEvent(event);
}

#include "platform/forms/valueedit.h"

#include "platform/forms/keys.h"

#include <QStyle>
#include <QToolTip>

// The style sheet knows it by this name.
static const char refusedProperty[] = "refused";

TValueEdit::TValueEdit(QWidget *parent) : QLineEdit(parent)
{
    connect(this, &QLineEdit::textChanged, this, [this] { Mark({}); });
}

bool TValueEdit::Commit()
{
    if (isReadOnly())
        return true;
    const QString refusal = Refusal();
    Mark(refusal);
    if (refusal.isEmpty())
        ShowUnderstood();
    return refusal.isEmpty();
}

bool TValueEdit::IsMarked() const
{
    return property(refusedProperty).toBool();
}

void TValueEdit::Mark(const QString &refusal)
{
    if (IsMarked() == !refusal.isEmpty())
        return;
    setProperty(refusedProperty, !refusal.isEmpty());
    style()->polish(this);
    if (refusal.isEmpty())
        QToolTip::hideText();
}

void TValueEdit::ExplainRefusal()
{
    QToolTip::showText(mapToGlobal(QPoint(0, height() / 2)), Refusal(), this);
}

void TValueEdit::keyPressEvent(QKeyEvent *event)
{
    if (!IsEnter(event) || Commit()) {
        QLineEdit::keyPressEvent(event);
        return;
    }
    ExplainRefusal();
    // What is typed next takes its place.
    selectAll();
}

void TValueEdit::focusOutEvent(QFocusEvent *event)
{
    // A look at a menu or at another window does not end the typing.
    if (event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason)
        Commit();
    QLineEdit::focusOutEvent(event);
}

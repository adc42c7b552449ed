/*
 * Typing goes into the bound text through textEdited, which setText does not emit, so showing a
 * text never writes it back into the sale.
 */
#include "sales/form/salepanel.h"

void TSalePanel::Bind(QLineEdit *edit, QString &text, int maxLength)
{
    edit->setMaxLength(maxLength);
    // The text is held by reference, so it has to outlive the connection.
    connect(edit, &QLineEdit::textEdited, this, [&text](const QString &typed) { text = typed; });
}

void TSalePanel::ShowText(QLineEdit *edit, const QString &text, bool editable)
{
    if (edit->text() != text) {
        edit->setText(text);
        edit->setCursorPosition(0);
    }
    edit->setReadOnly(!editable);
    edit->setFocusPolicy(editable ? Qt::StrongFocus : Qt::NoFocus);
}

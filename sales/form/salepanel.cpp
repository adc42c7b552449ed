#include "sales/form/salepanel.h"

#include "frame/forms/grlmessage.h"
#include "platform/database/databaseerror.h"

void TellFailureOf(QWidget *form, const std::function<void()> &work, const QString &code)
{
    try {
        work();
    } catch (const EDatabaseError &error) {
        const QString lost = code.isEmpty() ? QString() : "O código " + code + " não foi lançado.\r\r";
        ShowGrlMessage(lost + error.Text(), GrlKind::Error, gbOk, {.owner = form});
    }
}

void TSalePanel::Bind(QLineEdit *edit, QString &text, int maxLength)
{
    edit->setMaxLength(maxLength);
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

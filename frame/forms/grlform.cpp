/*
 * Gives the screens their common way of refusing input and of closing. A refusal is told in a
 * message first, and then the control at fault is brought to the front, through whatever tabs hide
 * it, and gets the focus. Closing asks the user only if input would be lost.
 */
#include "frame/forms/grlform.h"

#include "frame/forms/grlmessage.h"
#include "platform/forms/valueedit.h"

#include <QLineEdit>
#include <QTabWidget>

TGrlForm::TGrlForm(QWidget *owner) : TForm(owner) {}

void TGrlForm::ShowRefusal(const TRefusal &refusal)
{
    if (!refusal.text.isEmpty())
        ShowGrlMessage(refusal.text, GrlKind::Warning, gbOk, {.owner = this});
    if (auto *control = FindComponent<QWidget>(this, refusal.control))
        BringForward(control);
}

void TGrlForm::OnValueRefused(TValueEdit *edit)
{
    QString text = edit->Refusal();
    for (const QLabel *label : findChildren<QLabel *>()) {
        // The buddy may be the line itself or a widget around it. A label "&Data *" is quoted as
        // "Data"; labels of one or two characters are passed over.
        if (label->buddy() && label->buddy()->isAncestorOf(edit) && label->text().size() > 2) {
            text.prepend("Valor Incorreto/Obrigatório em \"" + label->text().remove('&').remove(" *") + "\"\r");
            break;
        }
    }
    ShowRefusal({text});
    BringForward(edit);
}

bool TGrlForm::OnCloseQuery()
{
    return !DiscardsInput() || ConfirmDiscarding();
}

bool TGrlForm::ConfirmDiscarding()
{
    return ShowGrlMessage("Sair sem guardar as alterações?", GrlKind::Confirmation, gbYes | gbNo | gbEnterNo,
                          {.owner = this})
           == mrYes;
}

void TGrlForm::BringForward(QWidget *control)
{
    // Climbs from the control to the form and turns to each tab page on the way, so nested tabs
    // open too. The control must lie inside this form, as only reaching the form ends the loop.
    for (QWidget *page = control; page != this; page = page->parentWidget()) {
        // The pages of a tab widget lie in a stack of its own.
        auto *tabs = page->parentWidget() ? qobject_cast<QTabWidget *>(page->parentWidget()->parentWidget()) : nullptr;
        if (tabs && tabs->indexOf(page) >= 0)
            tabs->setCurrentWidget(page);
    }
    control->setFocus();
    // As Tab does it: what is typed next must not be appended to what was refused.
    if (auto *edit = qobject_cast<QLineEdit *>(control))
        edit->selectAll();
}

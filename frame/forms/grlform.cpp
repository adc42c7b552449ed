#include "frame/forms/grlform.h"

#include "frame/forms/grlmessage.h"

#include <QTabWidget>

TGrlForm::TGrlForm(QWidget *owner) : TForm(owner) {}

void TGrlForm::ShowRefusal(const TRefusal &refusal)
{
    if (!refusal.text.isEmpty())
        ShowGrlMessage(refusal.text, GrlKind::Warning, gbOk, {.owner = this});
    auto *control = FindComponent<QWidget>(this, refusal.control);
    if (!control)
        return;
    for (QWidget *page = control; page != this; page = page->parentWidget()) {
        // The pages of a tab widget lie in a stack of its own.
        auto *tabs = page->parentWidget() ? qobject_cast<QTabWidget *>(page->parentWidget()->parentWidget()) : nullptr;
        if (tabs && tabs->indexOf(page) >= 0)
            tabs->setCurrentWidget(page);
    }
    control->setFocus();
}

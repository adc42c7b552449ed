#include "platform/forms/form.h"

#include "platform/database/database.h"

#include <QAbstractButton>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QScreen>
#include <QVariant>

static const char modalResultProperty[] = "component.modalResult";
static const char connectedProperty[] = "component.modalResultConnected";

TForm::TForm(QWidget *parent) : QDialog(parent)
{
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
}

int TForm::ShowModal()
{
    // Rows would stay locked for as long as the user thinks.
    if (TDatabase::Main().InTransaction())
        qCritical("Misuse: the window \"%s\" opens inside a transaction.", qPrintable(windowTitle()));
    const TApart apart;
    return exec();
}

void TForm::SetModalResult(QAbstractButton *button, int modalResult)
{
    button->setProperty(modalResultProperty, modalResult);
}

void TForm::SetDefaultButton(QPushButton *button)
{
    m_defaultButton = button;
    if (button)
        button->setDefault(true);
}

void TForm::done(int modalResult)
{
    // A question in OnCloseQuery may lead back here.
    if (m_closing)
        return;
    if (isVisible()) {
        const QScopedValueRollback closing(m_closing, true);
        if (!OnCloseQuery())
            return;
        OnClose();
    }
    QDialog::done(modalResult);
}

void TForm::reject()
{
    done(mrCancel);
}

void TForm::showEvent(QShowEvent *event)
{
    if (!event->spontaneous()) {
        ConnectModalResults();
        KeepOnScreen();
        OnShow();
    }
    QDialog::showEvent(event);
}

// Only now, so that the button's own handlers, connected by the form, run before the form ends.
void TForm::ConnectModalResults()
{
    for (QAbstractButton *button : findChildren<QAbstractButton *>()) {
        if (!button->property(modalResultProperty).isValid() || button->property(connectedProperty).toBool())
            continue;
        button->setProperty(connectedProperty, true);
        connect(button, &QAbstractButton::clicked, this, [this, button] {
            if (const int modalResult = button->property(modalResultProperty).toInt())
                done(modalResult);
        });
    }
}

void TForm::KeepOnScreen()
{
    const QSize room = screen()->availableSize() - QSize(0, style()->pixelMetric(QStyle::PM_TitleBarHeight));
    if (width() > room.width() || height() > room.height())
        resize(size().boundedTo(room));
}

void TForm::keyPressEvent(QKeyEvent *event)
{
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (event->key() == Qt::Key_Escape) {
        if (m_cancelButton && m_cancelButton->isEnabled())
            m_cancelButton->click();
        else if (!m_cancelButton)
            reject();
    } else if (enter && !(event->modifiers() & ~Qt::KeypadModifier)) {
        if (auto *focused = qobject_cast<QPushButton *>(focusWidget()))
            focused->click();
        else if (m_enterMovesOn)
            focusNextChild();
        else if (m_defaultButton && m_defaultButton->isEnabled() && m_defaultButton->isVisible())
            m_defaultButton->click();
    } else {
        QWidget::keyPressEvent(event);
    }
}

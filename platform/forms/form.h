#pragma once

#include "platform/forms/component.h"
#include "platform/forms/layout.h"
#include "platform/forms/theme.h"

#include <QDateEdit>
#include <QDialog>
#include <QPointer>
#include <QPushButton>

#include <utility>

// How a modal form ended.
enum ModalResult : int {
    mrNone = 0,
    mrOk = 1,
    mrCancel = 2,
    mrAbort = 3,
    mrRetry = 4,
    mrIgnore = 5,
    mrYes = 6,
    mrNo = 7,
};

// A window with named controls. Its class makes each control in one line, lays them out in one picture and is shown
// modally or beside others.
class TForm : public QDialog
{
    Q_OBJECT

public:
    explicit TForm(QWidget *parent = nullptr);

    // Makes a control, timer or action that belongs to the form: `QLineEdit *FNome = Make<QLineEdit>("FNome");`
    // Further arguments are those of its constructor, without the parent.
    template <class T, class... Args>
    T *Make(const char *name, Args &&...args)
    {
        T *component = new T(std::forward<Args>(args)..., this);
        component->setObjectName(QString::fromLatin1(name));
        // Enter belongs to the one default button of the form.
        if constexpr (std::is_base_of_v<QPushButton, T>)
            component->setAutoDefault(false);
        // The locale's own short date has two digits for the year.
        if constexpr (std::is_same_v<QDateEdit, T>) {
            component->setDisplayFormat("dd-MM-yyyy");
            component->setCalendarPopup(true);
            DressCalendar(component->calendarWidget());
        }
        return component;
    }

    void SetLayout(const LayoutItem &picture) { BuildLayout(this, picture); }

    // Shows the form and waits. Returns what CloseWith was given; mrCancel when the user closed the window.
    int ShowModal();
    // Ends the form, unless OnCloseQuery objects.
    void CloseWith(int modalResult) { done(modalResult); }

    // After its own click handlers, the button ends the form with this result.
    static void SetModalResult(QAbstractButton *button, int modalResult);

    // Enter clicks this button, Esc that one. Without a cancel button Esc closes the form.
    void SetDefaultButton(QPushButton *button);
    void SetCancelButton(QAbstractButton *button) { m_cancelButton = button; }
    // Enter goes to the next control instead, until it reaches a button.
    void SetEnterMovesOn(bool movesOn) { m_enterMovesOn = movesOn; }

    void done(int modalResult) override;
    void reject() override;

protected:
    // The form is about to be seen; called at each show.
    virtual void OnShow() {}
    // False keeps the form open.
    virtual bool OnCloseQuery() { return true; }
    virtual void OnClose() {}

    void showEvent(QShowEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void ConnectModalResults();
    void KeepOnScreen();

    QPointer<QPushButton> m_defaultButton;
    QPointer<QAbstractButton> m_cancelButton;
    bool m_enterMovesOn = false;
    bool m_closing = false;
};

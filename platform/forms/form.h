#pragma once

#include "platform/forms/component.h"
#include "platform/forms/layout.h"
#include "platform/forms/theme.h"

#include <QDialog>
#include <QPointer>
#include <QPushButton>

#include <optional>
#include <utility>

class TValueEdit;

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

// A modal window, or else the active one.
QWidget *FrontWindow();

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
        return component;
    }

    // With all the buttons that the form has.
    void SetLayout(const LayoutItem &picture);

    // Shows the form and waits. Returns what CloseWith was given; mrCancel when the user closed the window.
    int ShowModal();
    // Ends the form, unless OnCloseQuery objects.
    void CloseWith(int modalResult) { done(modalResult); }

    // After its own click handlers, the button ends the form with this result.
    static void SetModalResult(QAbstractButton *button, int modalResult);

    // What the window is for. Enter leads from field to field and presses it behind the last; Ctrl+Enter does at once.
    // Neither keys nor mouse press it while an amount or a date is refused.
    void SetDefaultButton(QPushButton *button);
    // Esc clicks it. Without one, Esc closes the form.
    void SetCancelButton(QAbstractButton *button) { m_cancelButton = button; }
    // Without it, Enter presses the default button wherever the cursor is.
    void SetEnterMovesOn(bool movesOn) { m_enterMovesOn = movesOn; }
    // Lets every amount and date show what it understood. False, with the cursor there, when one is refused.
    bool AcceptValues();

    // The user changed a control since the form was shown or saved.
    bool IsModified() const { return m_modified; }
    // For a change that the form cannot see, such as a chosen picture.
    void MarkModified() { m_modified = true; }
    void MarkSaved() { m_modified = false; }
    // What is typed into this control, or into those inside it, is nothing to lose: a search text, a filter.
    static void IgnoreInputOf(QWidget *control);
    // Unless it is said here, a form asks when it has a default button.
    void SetAsksBeforeDiscarding(bool asks) { m_asksBeforeDiscarding = asks; }

    void done(int modalResult) override;
    void reject() override;

protected:
    // The form is about to be seen; called at each show.
    virtual void OnShow() {}
    // False keeps the form open.
    virtual bool OnCloseQuery() { return true; }
    virtual void OnClose() {}
    virtual void OnValueRefused(TValueEdit *edit);
    // For OnCloseQuery: the user is leaving by Esc, the cancel button or the window's own, and input would be lost.
    bool DiscardsInput() const;
    // For an OnShow that sizes the form.
    void KeepOnScreen();

    void showEvent(QShowEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void ConnectModalResults();
    void WatchInput(QWidget *control);
    void NoteInput();
    void NoteFocusedInput();
    void Escape();
    void Enter();
    QWidget *NextField() const;
    void PressDefaultButton();

    QObject *m_valuesGuard;
    QPointer<QWidget> m_activeBefore;
    QPointer<QPushButton> m_defaultButton;
    QPointer<QAbstractButton> m_cancelButton;
    std::optional<bool> m_asksBeforeDiscarding;
    bool m_enterMovesOn = true;
    bool m_modified = false;
    bool m_dismissing = false;
    bool m_closing = false;
};

#pragma once

#include "frame/forms/grlform.h"

#include <QLabel>

// What the login dialogs share: the third refusal ends them, a user who was accepted enters.
class TLoginForm : public TGrlForm
{
    Q_OBJECT

public:
    // True when a user has entered. The lone built-in user without a password enters without a question.
    bool Exec();
    // What the supervisor's login permits.
    void ShowOperation(const QString &operation);

    QLabel *lbOperacao = Make<QLabel>("lbOperacao");

protected:
    // A supervisor who approves an operation enters beside the session that is open.
    TLoginForm(bool approves, QWidget *owner);

    void TryLogin(const QString &login, const QString &password);
    // Asks the user's recovery question; the new password then logs the user in.
    void Recover(int userCode, const QString &login);
    void Refuse(const QString &text);

    virtual void PasswordWrong() = 0;
    virtual void MustWait(int seconds);

private:
    bool m_approves;
    int m_attempts = 0;
};

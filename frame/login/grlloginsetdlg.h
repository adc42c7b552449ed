#pragma once

#include "frame/forms/grlform.h"
#include "frame/login/password.h"
#include "frame/login/passwordrules.h"

#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>

#include <array>

// Sets a user's new password and the question that recovers a forgotten one.
class TGrlLoginSetDlg : public TGrlForm
{
    Q_OBJECT

public:
    TGrlLoginSetDlg(int userCode, QWidget *owner);

    QLineEdit *edLogin = Make<QLineEdit>("edLogin");
    QLineEdit *edPassW = Make<QLineEdit>("edPassW");
    QLabel *lbCurta = Make<QLabel>("lbCurta", ShortPasswordHint);
    QLineEdit *edPassConf = Make<QLineEdit>("edPassConf");
    QGroupBox *pRecover = Make<QGroupBox>("pRecover");
    std::array<QRadioButton *, 8> rbQuestion;  // "rbQuestion1" to "rbQuestion8"
    QLineEdit *edQuestion = Make<QLineEdit>("edQuestion");
    QLineEdit *edAnswer = Make<QLineEdit>("edAnswer");
    QPushButton *btOk = Make<QPushButton>("btOk", "&Ok");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Cancelar");

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void BuildLayout();
    void QuestionChosen();
    TRecoveryQuestion Question() const;
    std::optional<TRefusal> Check() const;
    void Save();

    int m_userCode;
    bool m_ofSupervisor;
    TRecoveryQuestion m_storedQuestion;
};

// For the current user when the code is below 1. True when a new password was stored; it then stands in newPassword.
bool ExecLoginSetDlg(int userCode = 0, QString *newPassword = nullptr);

enum class Recovery { Nothing, Recovered, Refused };
// Asks the user's recovery question and, after the right answer, for a new password.
Recovery ExecPasswordRecovery(QString &password, int userCode = 0);

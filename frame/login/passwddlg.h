#pragma once

#include "frame/login/loginform.h"

#include <QLabel>
#include <QLineEdit>
#include <QTimer>

// Asks for login and password. At the start of the program, and when a supervisor approves what another user may not
// do.
class TPasswordDlg : public TLoginForm
{
    Q_OBJECT

public:
    explicit TPasswordDlg(bool approves = false, QWidget *owner = nullptr);

    QLabel *imgLog = Make<QLabel>("imgLog");
    QLabel *lbName = Make<QLabel>("lbName");
    QLabel *Label9 = Make<QLabel>("Label9");
    QLabel *lbSuperVis = Make<QLabel>("lbSuperVis", "Supervisor");
    QLineEdit *Edit1 = Make<QLineEdit>("Edit1");
    QLineEdit *Edit2 = Make<QLineEdit>("Edit2");
    QPushButton *lbRecover = Make<QPushButton>("lbRecover", "Recuperar \"Password\"");
    QPushButton *BitBtn1 = Make<QPushButton>("BitBtn1", "&Entrar");
    QPushButton *BitBtn2 = Make<QPushButton>("BitBtn2", "&Cancelar");

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void PasswordWrong() override;
    void MustWait(int seconds) override;
    void BuildLayout();
    void LoginChanged();
    void OfferRecovery();
    void Confirm();
    void FocusEntry(QLineEdit *edit);
    void ShowWait();

    int m_recoverUser = 0;
    int m_secondsToWait = 0;
    QTimer *m_waitTimer = Make<QTimer>("waitTimer");
};

/*
 * Declares the login window, with its widgets as public members and the state behind the recovery
 * link and the countdown.
 */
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
    QLabel *lbVersao = Make<QLabel>("Label9");
    QLabel *lbSuperVis = Make<QLabel>("lbSuperVis", "Supervisor");
    QLineEdit *edUtilizador = Make<QLineEdit>("Edit1");
    QLineEdit *edPalavraPasse = Make<QLineEdit>("Edit2");
    QPushButton *lbRecover = Make<QPushButton>("lbRecover", "Recuperar \"Password\"");
    QPushButton *btEntrar = Make<QPushButton>("BitBtn1", "&Entrar");
    QPushButton *btCancelar = Make<QPushButton>("BitBtn2", "&Cancelar");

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

    // Code of the user whom lbRecover is for; 0 if the last look-up found nobody who can recover,
    // or failed.
    int m_recoverUser = 0;
    // Seconds left, zero or less when there is no wait. MustWait sets it one too high, for the
    // first ShowWait to take off.
    int m_secondsToWait = 0;
    QTimer *m_waitTimer = Make<QTimer>("waitTimer");
};

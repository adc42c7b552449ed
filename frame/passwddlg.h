#pragma once

#include "frame/grlform.h"

#include <QLabel>
#include <QLineEdit>
#include <QTimer>

// Asks for login and password. At the start of the program, and when a supervisor approves what another user may not do.
class TPasswordDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TPasswordDlg(bool approves = false, QWidget *owner = nullptr);

    // True when a user has entered. The lone built-in user without a password enters without a question.
    bool Exec();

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
    void BuildLayout();
    void OfferRecovery();
    void Recover();
    void Confirm();
    // Tells why; the third refusal ends the dialog.
    void Refuse(const QString &text, QLineEdit *edit);
    void Wait(int seconds);
    void ShowWait();

    bool m_approves;
    int m_attempts = 0;
    int m_recoverUser = 0;
    int m_secondsToWait = 0;
    QTimer *m_waitTimer = Make<QTimer>("waitTimer");
};

#pragma once

#include "frame/forms/grlform.h"
#include "platform/database/database.h"

#include <QLineEdit>

// Asks where the business database is: a file of this computer, or a Firebird server that several workstations share.
class TDatabaseLocationDlg : public TGrlForm
{
    Q_OBJECT

public:
    // The password is never shown, and taken when the user types no other.
    explicit TDatabaseLocationDlg(const TDatabaseLogin &login, QWidget *owner = nullptr);

    // The login that was tried with success, once the dialog ended with mrOk. The program is connected to it.
    const TDatabaseLogin &Login() const { return m_login; }

    QLineEdit *edDatabase = Make<QLineEdit>("edDatabase");
    QPushButton *btFile = Make<QPushButton>("btFile", "&Procurar...");
    QLineEdit *edUser = Make<QLineEdit>("edUser");
    QLineEdit *edPassword = Make<QLineEdit>("edPassword");
    QPushButton *btOk = Make<QPushButton>("btOk", "&Ligar");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Cancelar");

private:
    void Connect();

    const QString m_knownPassword;
    TDatabaseLogin m_login;
};

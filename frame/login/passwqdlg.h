#pragma once

#include "frame/login/login.h"
#include "frame/login/loginform.h"

#include <QLabel>
#include <QLineEdit>
#include <QScrollArea>

class QFrame;

// The quick login: fills the screen with the users, who pick themselves and type a password only if they have one.
class TPassWQDlg : public TLoginForm
{
    Q_OBJECT

public:
    // Without an exit, the user stays here until somebody has entered.
    TPassWQDlg(bool approves, bool noExit, QWidget *owner = nullptr);

    QLabel *lbAppCaption = Make<QLabel>("lbAppCaption");
    QLabel *lbAppVer = Make<QLabel>("lbAppVer");
    QLabel *lbSuperVis = Make<QLabel>("lbSuperVis", "Supervisor");
    QScrollArea *sbUsers = Make<QScrollArea>("sbUsers");
    QLineEdit *ePassW = Make<QLineEdit>("ePassW");
    QPushButton *lbRecover = Make<QPushButton>("lbRecover", "Recuperar \"Password\"");
    QPushButton *imgExit = Make<QPushButton>("imgExit", "&Sair");

protected:
    void OnShow() override;
    bool OnCloseQuery() override;
    bool eventFilter(QObject *object, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void BuildLayout();
    void BuildTiles();
    QFrame *BuildTile(const TLoginTile &tile, int index);
    void Select(int index);
    void Pick(int index);
    void ShowSelected();
    void Confirm();
    void PasswordWrong() override;

    bool m_noExit;
    int m_selected = -1;
    std::vector<TLoginTile> m_tiles;
    std::vector<QFrame *> m_frames;
};

bool ExecPassWQLogin(bool approves, bool noExit = false, const QString &operation = {});

#pragma once

#include "frame/menus/mainwindow.h"

#include <QMainWindow>

#include <memory>

class QStackedWidget;
class TDamageAdvice;
class TDocBar;
class TDocPage;
class TOverviewPage;
struct TAlert;
class TShortcutBar;
struct TDocKind;

// The program's home: menus, the kinds of documents with their lists, and what needs attention.
class TMainForm : public QMainWindow, public TMainWindow
{
    Q_OBJECT

public:
    TMainForm();
    ~TMainForm() override;

    // Opens the database, checks it, lets a user in and shows the window. False when the program cannot go on.
    bool StartSession();
    // Shows the window to the current user.
    void ShowForUser();

    QWidget *Window() override { return this; }
    QMenuBar *MainMenu() override { return menuBar(); }
    bool ClickMenuItem(const QString &name) override;
    TSelection Selection() const override;
    void RefreshDocs() override;
    void Carrega_Botao() override;
    void CloseProgram() override;

    TDocPage &Docs() { return *m_docs; }
    // The current company's values, and all that shows them.
    void Carrega_InfoBase();
    void ShowStatusOverview();
    void OpenAlert(const TAlert *alert);
    void ShowCompanySettings();
    void ShowUsers();
    void ImportSaft();
    void ShowVatTable();
    void ShowPasswordValidity();
    void KeepQuickAccess();
    void KeepSupportCheck();
    void SwitchKeyboard();
    void LogOff();
    void Criarcpiadesegurana1Click();
    void Restaurarcpiadesegurana1Click();
    void Reparardados1Click();
    void ChangeCompany();
    void ShowDocPartyCard();
    void SetDocSituation();
    void ChangeDocState();

Q_SIGNALS:
    // The user has left and the program may end.
    void Ended();

protected:
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void BuildWindow();
    void ShowKind(const TDocKind *kind);
    void LoadMenuSettings();
    void ApplyModules();
    void EndSession();
    void RestartSession();
    void EnterRestoredData();

    TShortcutBar *m_shortcuts;
    TDocBar *m_bar;
    TDocPage *m_docs;
    TOverviewPage *m_overview;
    QStackedWidget *m_pages;
    QLabel *m_company;
    QLabel *m_user;
    QLabel *m_status;
    std::unique_ptr<TDamageAdvice> m_damageAdvice;
};

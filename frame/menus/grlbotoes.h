#pragma once

#include "frame/forms/grlform.h"
#include "frame/menus/shortcuts.h"

#include <QLabel>
#include <QListWidget>

// Lets a user's shortcuts be chosen (userCode -1: the current user's) and shows the main window's bar anew.
void ExecShortcutBarDlg(int userCode = -1, int maxCount = MaxShortcuts, QWidget *owner = nullptr);

// The shortcuts on offer beside those of the user. Every change is stored at once.
class TGrlBotoes : public TGrlForm
{
    Q_OBJECT

public:
    TGrlBotoes(int userCode, int maxCount, QWidget *owner = nullptr);

    QLabel *lbDisponiveis = Make<QLabel>("lbDisponiveis");
    QListWidget *lstDisponiveis = Make<QListWidget>("lstDisponiveis");
    QLabel *lbSelecionados = Make<QLabel>("lbSelecionados");
    QListWidget *lstSelecionados = Make<QListWidget>("lstSelecionados");
    QPushButton *btInserir = Make<QPushButton>("btInserir", "&Inserir");
    QPushButton *btInserirTodos = Make<QPushButton>("btInserirTodos", "Inserir &todos");
    QPushButton *btApagar = Make<QPushButton>("btApagar", "&Retirar");
    QPushButton *btApagarTodos = Make<QPushButton>("btApagarTodos", "Retirar t&odos");
    QPushButton *btSubir = Make<QPushButton>("btSubir", "S&ubir");
    QPushButton *btDescer = Make<QPushButton>("btDescer", "&Descer");
    QPushButton *btFechar = Make<QPushButton>("btFechar", "&Fechar");

private:
    void ShowLists(int selected);
    void EnableButtons();
    void Insert(int count);
    void Delete(int count);
    void Move(int step);
    // Makes the change, tells when it failed, and shows what is stored.
    void Change(int selected, const std::function<void()> &change);

    int m_userCode;
    int m_maxCount;
    QList<TShortcut> m_free;
    QList<TShortcut> m_chosen;
};

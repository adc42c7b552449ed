#pragma once

#include "frame/dialogs/selectionquery.h"
#include "frame/forms/grlform.h"
#include "platform/database/query.h"
#include "platform/forms/dbgrid.h"

#include <QComboBox>
#include <QLineEdit>
#include <QTimer>

// The picker of clients, suppliers, articles and the documents that a purchase takes over:
//
//     TSeleccaoDlg selection({.mode = SelMode::Articles, .text = typed}, this);
//     if (selection.ShowModal() == mrOk)
//         AddArticle(selection.QuerySel->Value("ID_ARTIGO").toInt());
//
// Whoever types finds: rows follow the keys, the arrows choose among them and Enter takes one.
class TSeleccaoDlg : public TGrlForm
{
    Q_OBJECT

public:
    // The company is the current one.
    explicit TSeleccaoDlg(const TSelectionQuery &selection, QWidget *owner = nullptr);

    // The client or supplier on which the cursor starts.
    void StartAt(int code) { m_startAt = code; }

    // mrOk: QuerySel stands on the chosen row. A search given beforehand that finds a single client, supplier or
    // article takes it without showing the window.
    int ShowModal();
    // Where the user may choose several rows (DBGridSel->SetMultiSelect): calls the work for each, with QuerySel on it.
    void ForEachSelected(const std::function<void()> &work);

    TQuery *QuerySel = Make<TQuery>("QuerySel");
    QComboBox *Pesquisa = Make<QComboBox>("Pesquisa");
    QLineEdit *FPesquisa = Make<QLineEdit>("FPesquisa");
    QLineEdit *PesquisaNum = Make<QLineEdit>("PesquisaNum");
    TDBGrid *DBGridSel = Make<TDBGrid>("DBGridSel");
    QPushButton *FFicha = Make<QPushButton>("FFicha", "&Ficha");
    QPushButton *FAux = Make<QPushButton>("FAux", "&Artigos");
    QPushButton *FSel = Make<QPushButton>("FSel", "&Selecionar");
    QPushButton *FCancelar = Make<QPushButton>("FCancelar", "&Cancelar");
    QAction *MnMarcarTodos = Make<QAction>("MnMarcarTodos", "Marcar Todos");
    QAction *MnDesmarcarTodos = Make<QAction>("MnDesmarcarTodos", "Desmarcar Todos");

    void reject() override;

protected:
    void OnShow() override;
    void OnClose() override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void ConnectControls();
    void PrepareMode();
    void RecallSearchField();

    QLineEdit *SearchBox() const;
    void ShowSearchBox();
    void TakeAsName(const QString &text);
    void PesquisaChange();
    void ApplySearch(TSelectionQuery::Match match);
    void EnableButtons();
    void SearchForgivingly();
    void SearchWhileTyping();
    void SearchOnEnter();
    void SearchForScan(const QString &code);
    void FocusAfterSearch();
    void DBGridSelTitleClick(int field);
    void Arranja_Grid();
    bool FoundSingle();

    void FSelClick();
    void FFichaClick();
    void FAuxClick();
    bool HandleBoxKey(QObject *box, QKeyEvent *event);
    bool HandleGridKey(QKeyEvent *event);
    void Try(const std::function<void()> &work);

    TSelectionQuery m_selection;
    QTimer *m_typing = Make<QTimer>("typing");
    int m_startAt = 0;
    bool m_isAmbiguous = false;  // several lots or articles have the reference, and one of them is being chosen
    bool m_remembersField = false;
    bool m_pointed = false;  // a row was pointed at since the last search
    bool m_nextDescending = true;
};

#pragma once

#include "mainwindow/doclist.h"
#include "platform/database/query.h"
#include "platform/forms/grid.h"

#include <QWidget>

#include <functional>

class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QTimer;
class TConditionsLine;
class TDataSetModel;

// The documents of one kind, with what finds them and what can be done with them.
class TDocPage : public QWidget
{
    Q_OBJECT

public:
    struct TDoc
    {
        int code = 0;   // CODIGO_DOCUMENTO; 0 = no document selected
        int party = 0;  // its client or supplier
        int state = 0;
        qint64 number = 0;
        QString situation = {};
    };

    explicit TDocPage(QWidget *parent = nullptr);

    void ShowKind(const TDocKind *kind);
    const TDocKind *Kind() const { return m_filter.kind; }
    TDoc SelectedDoc() const;
    // Reads the documents again and stays at the same place, or goes to the document that is wanted.
    void Refresh(int wanted = 0);
    void Close();
    void SetMenu(QMenu *menu) { m_menu = menu; }

    // What the buttons do with the selected document. One without a command is greyed.
    struct TCommands
    {
        std::function<void()> create, edit, view, cancel, print;
        // These buttons show only with the kinds that have them.
        std::function<void()> receive = {}, pay = {}, account = {};
    };
    void SetCommands(const TCommands &commands);

    TQuery *QueryDocs;
    QLabel *lbTipoDoc;
    QPushButton *BTNova;
    QPushButton *BTEditar;
    QPushButton *BTConsultar;
    QPushButton *BTAnular;
    QPushButton *BTImprimir;
    QPushButton *BTConta;
    QPushButton *BTRecibo;
    QPushButton *BTPagamento;
    QLineEdit *Procura;
    QComboBox *PeriodoCombo;
    QComboBox *SituacaoCombo;
    QPushButton *btConsulta;
    TConditionsLine *btTodos;
    TGrid *DBGridDocs;
    QLabel *lbTotais;

protected:
    void resizeEvent(QResizeEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void BuildGrid();
    void ConnectControls();
    void ConnectCommands();
    void TakeUsualPeriod();
    void ReadFilters();
    void AskConditions();
    void TakeConditions();
    void Reload();
    void SetUpFields();
    void FitColumns();
    void Scan();
    void CloseList();
    void OpenList();
    bool SelectDoc(int code, int formerRow);
    void ShowTotals();
    void EnableCommands();

    TCommands m_commands;
    TDocListFilter m_filter;
    QLabel *m_group;
    TGrlConsulta *m_conditions;
    TDataSetModel *m_model;
    QTimer *m_typed;
    QTimer *m_totals;
    QMenu *m_menu = nullptr;
    int m_usualPeriod = -1;
    TDocScan m_scan;
    std::optional<QSet<int>> m_listed;  // the documents of a search that the list was opened with
};

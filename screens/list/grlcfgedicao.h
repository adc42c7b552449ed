#pragma once

#include "frame/forms/grlform.h"
#include "screens/list/listlayouts.h"

#include <QCheckBox>
#include <QComboBox>
#include <QToolButton>

class QListWidget;
class QTreeWidget;
class QTreeWidgetItem;

// Shapes a list: its columns, the order of its rows, its totals and how it prints. A shape can be kept under a name.
class TGrlCfgEdicao : public TGrlForm
{
    Q_OBJECT

public:
    explicit TGrlCfgEdicao(TGrlEdicao &list);

    // True when the list has a new shape and has to be read again.
    bool ExecCfgEd();

    QComboBox *cbConfig = Make<QComboBox>("cbConfig");
    QToolButton *btGuardar = Make<QToolButton>("btGuardar");
    QToolButton *btEliminar = Make<QToolButton>("btEliminar");
    QCheckBox *ckbTodos = Make<QCheckBox>("ckbTodos", "&Todos os Utiliz.");
    QCheckBox *ckbArranque = Make<QCheckBox>("ckbArranque", "&Seleção");
    QListWidget *lstColDest;
    QTreeWidget *lstOrdDest;
    QListWidget *lstTotDest;
    QPushButton *btAplicar = Make<QPushButton>("btAplicar", "&Aplicar");
    QPushButton *btFech = Make<QPushButton>("btFech", "&Fechar");
    QPushButton *btAvanc = Make<QPushButton>("btAvanc", "&Cfg.Avanç.");
    QCheckBox *ckbLogo = Make<QCheckBox>("ckbLogo", "Logotipo");
    QCheckBox *ckbSepDet = Make<QCheckBox>("ckbSepDet", "Separador Detalhe");
    QCheckBox *ckbRodape = Make<QCheckBox>("ckbRodape", "Rodapé");
    QCheckBox *ckbDataHora = Make<QCheckBox>("ckbDataHora", "Data / Hora");
    QCheckBox *ckbNumPag = Make<QCheckBox>("ckbNumPag", "Nº Página");
    QCheckBox *ckbSoTotais = Make<QCheckBox>("ckbSoTotais", "Só Totais");
    QCheckBox *ckbTotPag = Make<QCheckBox>("ckbTotPag", "Total Pág.");
    QCheckBox *ckbNovaPagQ = Make<QCheckBox>("ckbNovaPagQ", "Nova pág. por quebra");

private:
    void BuildLayout();
    void LoadConfigs();
    void ChooseLayout();
    void ShowShape(const TListShape &shape);
    void EnableControls();
    TListShape ReadShape() const;
    TListLayout ReadLayoutHere(const QString &name) const;
    QString Name() const { return cbConfig->currentText().trimmed(); }
    void Save();
    void Delete();
    void Apply();
    void MoveCurrent(int by);
    std::array<QCheckBox *, 9> PrintOptions() const;

    TGrlEdicao &m_list;
    std::optional<TListLayout> m_chosen;  // the stored layout that the lists were filled from
    TListShape m_shown;                   // the shape that they were filled with
    QWidget *m_printing;
    QWidget *m_totals;
};

// Offers the layouts that are marked for it when a list opens. False when the user declined.
bool ChooseLayoutAtEntry(TGrlEdicao &list);

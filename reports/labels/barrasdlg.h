/*
 * Declares a form around one grid, whose lines are kept by m_queue and filtered by m_conditions.
 * The options above the grid apply to articles as they are added, whereas the format and first row
 * apply at printing. Closing passes through FinishLine, as the other ways of leaving a line do.
 */
#pragma once

#include "frame/forms/grlform.h"
#include "masterdata/cards/keycombo.h"
#include "purchases/purchaselabels.h"
#include "reports/labels/barcodelabels.h"
#include "screens/list/grlconsulta.h"
#include "screens/valuelines.h"

#include <QLabel>
#include <QRadioButton>
#include <QSpinBox>

// The user's queue of shelf labels, and their print. Every finished line is stored at once.
class TBarrasDlg : public TGrlForm
{
    Q_OBJECT

public:
    // Positions of the columns in the grid, and of the fields in the conditions before the second
    // price is removed.
    enum { Reference, Description, Price1, Price2, Quantity };

    explicit TBarrasDlg(QWidget *owner = nullptr);

    TKeyCombo *DESC_PRECO1 = Make<TKeyCombo>("DESC_PRECO1");
    QCheckBox *IVA = Make<QCheckBox>("IVA", "Incluir IVA no preço ");
    QRadioButton *rbInterna = Make<QRadioButton>("FlatRadioButton1", "Interna");
    QRadioButton *rbFornecedor = Make<QRadioButton>("FlatRadioButton2", "Fornecedor");
    QRadioButton *rbCodBarras = Make<QRadioButton>("FlatRadioButton3", "Cód.Barras");
    TLineGrid *DBGrid1 = Make<TLineGrid>("DBGrid1");
    QLabel *lbConsulta = Make<QLabel>("lbConsulta");
    // The captions come from the sheets themselves, in the order that Sheet relies on.
    QRadioButton *rbFormato1 = Make<QRadioButton>("RadioButton1", BarcodeSheets()[0].name);
    QRadioButton *rbFormato2 = Make<QRadioButton>("RadioButton2", BarcodeSheets()[1].name);
    QLabel *lbPrimeira = Make<QLabel>("Label5");
    QSpinBox *spPrimeira = Make<QSpinBox>("SpinEdit1");
    QPushButton *btConsultar = Make<QPushButton>("FlatButton3", "&Consul.");
    QPushButton *btEliminar = Make<QPushButton>("FlatButton4", "&Eliminar");
    QPushButton *btImprimir = Make<QPushButton>("FlatButton2", "Im&primir");
    QPushButton *btFechar = Make<QPushButton>("FlatButton1", "&Fechar");

protected:
    // A line that is refused keeps the form open.
    bool OnCloseQuery() override { return FinishLine(); }

private:
    void BuildLayout();
    void SetUpQueue();
    void ConnectControls();
    void LoadQueue();
    void ShowFormat();
    void EnableButtons();

    TLabelOptions Options() const;
    bool HasPriceList();
    bool DBGrid1Enter(const QModelIndex &cell);
    void PickScanned(const QString &code);
    void PickArticle(int mode, int field, const QString &text);
    void AddArticle(int article);
    bool FinishLine();

    void AskConditions();
    void DeleteShown();
    // The bool serves as index: false is 0, the 24 labels, and true is 1, the 40. The reference
    // stays valid because the sheets are static.
    const TLabelSheet &Sheet() const { return BarcodeSheets()[rbFormato2->isChecked()]; }
    bool ConfirmPrinting(const QList<TBarcodeLabel> &labels);
    void PrintLabels();

    // Must be declared after DBGrid1, which it takes as an argument while the members are being
    // initialised.
    TValueLines *m_queue = new TValueLines(DBGrid1, "ID");
    TGrlConsulta *m_conditions = new TGrlConsulta(this);
};

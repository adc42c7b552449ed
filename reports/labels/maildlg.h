/*
 * Declares the dialog that chooses clients and prints their address labels. Its controls are
 * created by the member initialisers, so they exist before the constructor's body lays them out,
 * fills them and connects them.
 */
#pragma once

#include "frame/forms/grlform.h"
#include "masterdata/cards/keycombo.h"
#include "reports/labels/addresslabels.h"
#include "screens/rowsgrid.h"

#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <QSpinBox>

// Prints the address of one client, or of all that its filters let through, on sheets of labels.
class TMailDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TMailDlg(QWidget *owner = nullptr);

    QLineEdit *edNome = Make<QLineEdit>("Edit3");
    TKeyCombo *Tipo = Make<TKeyCombo>("Tipo");
    QLineEdit *edLocalidade = Make<QLineEdit>("Edit4");
    QComboBox *cbOrdem1 = Make<QComboBox>("FlatComboBox1");
    QComboBox *cbOrdem2 = Make<QComboBox>("FlatComboBox2");
    TRowsGrid *DBGrid1 = Make<TRowsGrid>("DBGrid1");
    QLabel *lbClientes = Make<QLabel>("Label5");
    // The captions come from AddressSheets() by index, and Sheet() maps the checked button back to
    // the same index. Reordering the buttons or the sheets means changing both.
    QRadioButton *rbFormato1 = Make<QRadioButton>("RadioButton1", AddressSheets()[0].name);
    QRadioButton *rbFormato2 = Make<QRadioButton>("RadioButton2", AddressSheets()[1].name);
    QRadioButton *rbFormato3 = Make<QRadioButton>("RadioButton3", AddressSheets()[2].name);
    QLabel *lbPrimeira = Make<QLabel>("lbPrimeira");
    // The maximum follows the chosen format, whereas the column's range is fixed at 1 to 2.
    QSpinBox *spLinha = Make<QSpinBox>("Edit1");
    QSpinBox *spColuna = Make<QSpinBox>("Edit2");
    QPushButton *btImprimirUm = Make<QPushButton>("FlatButton1", "Im&primir para um");
    QPushButton *btImprimirTodos = Make<QPushButton>("FlatButton2", "I&mprimir para todos");
    QPushButton *btFechar = Make<QPushButton>("FlatButton6", "&Fechar");

private:
    void BuildLayout();
    void SetUpControls();
    void ConnectControls();
    // Runs on every change of a filter or an order, as well as once at the start.
    void LoadClients();
    const TLabelSheet &Sheet() const;
    void ShowFormat();

    // Counts rows from 0 among those loaded in the grid.
    TAddressLabel LabelOf(int row) const;
    // The question goes on with the place and the order.
    void Print(const QString &question, const QList<TAddressLabel> &labels);
    void PrintForOne();
    void PrintForAll();
};

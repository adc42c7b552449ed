/*
 * Declares a settings form whose controls are built by member initializers, so they already exist
 * when the constructor body runs. A new control therefore needs only its own line here before the
 * private methods can use it. Two sets of fields stand side by side, the second with names ending
 * in _For, and cbUtilizador, m_user and m_loaded serve the form as a whole.
 */
#pragma once

#include "frame/forms/grlform.h"
#include "masterdata/cards/keycombo.h"
#include "printing/settings/preferences.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QLineEdit>

// The invoicing preferences of the company and of each of its users.
class TDocPosCfgDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TDocPosCfgDlg(QWidget *owner = nullptr);

    QComboBox *cbUtilizador = Make<QComboBox>("FlatComboBox4");
    QCheckBox *chkImportExtra = Make<QCheckBox>("chkImportExtra", "Importar informação extra");

    QButtonGroup *Refer = Make<QButtonGroup>("Refer");
    QLineEdit *CodProj = Make<QLineEdit>("CodProj");
    TKeyCombo *Precario = Make<TKeyCombo>("Precario");
    TKeyCombo *FVendedor = Make<TKeyCombo>("FVendedor");
    TKeyCombo *COND_PAG = Make<TKeyCombo>("COND_PAG");
    TKeyCombo *MODO_PAG = Make<TKeyCombo>("MODO_PAG");
    TKeyCombo *MODO_EXP = Make<TKeyCombo>("MODO_EXP");

    // This set has no counterpart to FVendedor and MODO_PAG, so code that treats both sets alike
    // must leave those two out.
    QButtonGroup *Refer_For = Make<QButtonGroup>("Refer_For");
    QLineEdit *CodProj_For = Make<QLineEdit>("CodProj_For");
    TKeyCombo *Precario_For = Make<TKeyCombo>("Precario_For");
    TKeyCombo *COND_PAG_For = Make<TKeyCombo>("COND_PAG_For");
    TKeyCombo *MODO_EXP_For = Make<TKeyCombo>("MODO_EXP_For");
    QCheckBox *chkNMovStock = Make<QCheckBox>("chkNMovStock", "NÃO movim. stock");
    QCheckBox *chkPrecoCusto = Make<QCheckBox>("chkPrecoCusto", "Preço de Custo");

    QPushButton *btOk = Make<QPushButton>("btOk", "&Guardar");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Fechar");

private:
    // A QButtonGroup is no widget and cannot be placed in a layout itself.
    LayoutItem ReferenceKinds(QButtonGroup *group);
    void BuildLayout();
    void FillLists();
    void ChangeUser();
    void LoadDefaults();
    QString Others() const;
    void Save();

    int m_user = 0;  // whose preferences are shown
    TInvoicingPreferences m_loaded;
};

/*
 * Declares the dialog that gathers the prices, currency, filter and order of a price list. Choice
 * reads them from the controls each time, so no copy of them has to be kept in step.
 */
#pragma once

#include "frame/forms/grlform.h"
#include "masterdata/cards/keycombo.h"
#include "reports/stock/pricelist.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QRadioButton>

// Asks which prices of which articles are wanted on paper.
class TMapas_precariodlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TMapas_precariodlg(QWidget *owner = nullptr);

    TKeyCombo *DESC_PRECO1 = Make<TKeyCombo>("DESC_PRECO1");
    // May stay empty, with key 0; hidden when there is only one price to choose from.
    TKeyCombo *DESC_PRECO2 = Make<TKeyCombo>("DESC_PRECO2");
    QCheckBox *PRECOIVA = Make<QCheckBox>("PRECOIVA");
    QRadioButton *rbMoeda1 = Make<QRadioButton>("FlatRadioButton1", "1ª Moeda");
    QRadioButton *rbMoeda2 = Make<QRadioButton>("FlatRadioButton2", "2ª Moeda");
    QRadioButton *rbDuasMoedas = Make<QRadioButton>("FlatRadioButton3", "2 Moedas");
    QComboBox *PESQUISA = Make<QComboBox>("PESQUISA");
    // FILTRO and FAMILIA share one place in the layout, and PESQUISAClick shows one of them at
    // most.
    QLineEdit *FILTRO = Make<QLineEdit>("FILTRO");
    TKeyCombo *FAMILIA = Make<TKeyCombo>("FAMILIA");
    QComboBox *ORDEM = Make<QComboBox>("ORDEM");
    QPushButton *btImprimir = Make<QPushButton>("FlatButton4", "Im&primir");
    QPushButton *btFechar = Make<QPushButton>("FlatButton1", "&Fechar");

    TPriceListChoice Choice() const;

private:
    void BuildLayout();
    void LoadChoiceLists();
    void PESQUISAClick();
    void Print();

    bool m_clicked = false;  // the last choice of a filter
};

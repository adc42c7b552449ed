/*
 * Declares a dialog with two grids whose contents follow from the combos and filters above them.
 * The kind is fixed at construction, while origin and destination are read from the combos
 * whenever Sheet() is called.
 */
#pragma once

#include "frame/forms/grlform.h"
#include "masterdata/cards/keycombo.h"
#include "platform/forms/numberedit.h"
#include "purchases/campaigns/pricesheet.h"
#include "screens/rowsgrid.h"

// The sheet of articles on clearance or in a campaign: those that may join it on the left, its members on the right.
class TSaldosDlg : public TGrlForm
{
    Q_OBJECT

public:
    // The values are positions in PESQUISA, so a new filter needs its entry at the same place
    // there.
    enum Filter { NoFilter, ByReference, ByDescription, ByFamily, BySupplier };

    explicit TSaldosDlg(TSheetKind kind, QWidget *owner = nullptr);

    // AddToSheet names PRECARIO, PRECARIOS and DESCONTO in its refusals to point at a control, so
    // a name changed here has to be changed there too.
    TKeyCombo *PRECARIO = Make<TKeyCombo>("PRECARIO");
    QComboBox *PESQUISA = Make<QComboBox>("PESQUISA");
    QLineEdit *FILTRO = Make<QLineEdit>("FILTRO");
    TKeyCombo *FAMILIA = Make<TKeyCombo>("FAMILIA");
    TKeyCombo *lstForn = Make<TKeyCombo>("lstForn");
    TRowsGrid *DBGrid1 = Make<TRowsGrid>("DBGrid1");
    QPushButton *btAdicionar = Make<QPushButton>("btAdicionar", "&Adicionar");
    QPushButton *btRetirar = Make<QPushButton>("btRetirar", "&Remover");
    TNumberEdit *DESCONTO = Make<TNumberEdit>("DESCONTO");
    TKeyCombo *PRECARIOS = Make<TKeyCombo>("PRECARIOS");
    TRowsGrid *DBGrid2 = Make<TRowsGrid>("DBGrid2");
    QPushButton *btFechar = Make<QPushButton>("FlatButton1", "&Fechar");

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void BuildLayout();
    void SetUpControls();
    void ConnectControls();
    void Carrega_Listas();

    // Built anew at each call, in the member order kind, origin, target. A copy kept across a
    // change of the combos would be out of date.
    TPriceSheet Sheet() const { return {m_kind, PRECARIO->Key(), PRECARIOS->Key()}; }
    void PESQUISAClick();
    QString FilterCondition(QVariantMap &params) const;
    void Carrega_Artigos();
    void Carrega_Ficha();
    void Reload();

    bool ConfirmReplacing();
    void Add();
    void Remove();
    void CorrectPrice();

    TSheetKind m_kind;
};

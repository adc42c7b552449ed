/*
 * Declares the fields for how a sale is paid, carried and assigned to a project. The member
 * initialisers make them, and the constructor then fills and connects them. Show redraws the three
 * groups from the sale, each through its own private method, while the Picture methods give four
 * pieces of layout that can be placed apart.
 */
#pragma once

#include "documents/projectedit.h"
#include "frame/company/modules.h"
#include "frame/forms/dateedit.h"
#include "masterdata/cards/keycombo.h"
#include "platform/forms/numberedit.h"
#include "platform/forms/timeedit.h"
#include "sales/form/salepanel.h"

#include <QCheckBox>
#include <QToolButton>

// When and how a sale is paid and carried, and what it belongs to.
class TSaleTerms : public TSalePanel
{
    Q_OBJECT

public:
    TSaleTerms(TSale &sale, TForm *form);

    LayoutItem Picture() const;
    LayoutItem ReferencesPicture() const;
    LayoutItem TransportPicture() const;
    LayoutItem ProjectPicture() const;
    void Show();
    // Those of the sale's client come first.
    void LoadVehicles();

    TKeyCombo *COND_PAG = Make<TKeyCombo>("COND_PAG");
    TDateEdit *DocDataVenc = Make<TDateEdit>("DocDataVenc", TDayFor::Deadline);
    QCheckBox *chkPagamFT = Make<QCheckBox>("chkPagamFT", "Li&quidar ao emitir");
    TKeyCombo *MODO_PAG = Make<TKeyCombo>("MODO_PAG");
    // Seen for other payment modes too, where it holds a description instead of a cheque number.
    QLineEdit *ChequeNumero = Make<QLineEdit>("ChequeNumero");
    QLineEdit *ChequeBanco = Make<QLineEdit>("ChequeBanco");
    TDateEdit *ChequeData = Make<TDateEdit>("ChequeData", TDayFor::Cheque);
    TKeyCombo *FVendedor = Make<TKeyCombo>("FVendedor");
    TNumberEdit *ceTaxaDia = Make<TNumberEdit>("ceTaxaDia");

    QLineEdit *edVossaRef = Make<QLineEdit>("edVossaRef");
    QLineEdit *CodIdent = Make<QLineEdit>("CodIdent");
    TDateEdit *Data = Make<TDateEdit>("Data", TDayFor::Deadline);
    TTimeEdit *Hora = Make<TTimeEdit>("Hora");
    QComboBox *lstMatric = Make<QComboBox>("lstMatric");
    TKeyCombo *MODO_EXP = Make<TKeyCombo>("MODO_EXP");
    TProjectEdit *CodProj = Make<TProjectEdit>("CodProj");
    QToolButton *btProjectos = Make<QToolButton>("btProjectos");

private:
    void Carrega_Combos();
    void ConnectPayment();
    void ConnectTransport();
    void ConnectProject();
    void ShowPayment();
    void ShowTransport();
    void ShowProject();

    // Read once, when the panel is made, and ready before the constructor body runs. A panel that
    // already exists keeps its answer.
    const bool m_projectsInUse = ModuleInUse(TModule::Projects);
};

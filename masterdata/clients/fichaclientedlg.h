#pragma once

#include "masterdata/clients/client.h"
#include "masterdata/parties/partycard.h"

#include <QButtonGroup>
#include <QRadioButton>

// The card on which a client is made, changed, consulted and printed.
class TFichaClienteDlg : public TPartyCard
{
    Q_OBJECT

public:
    explicit TFichaClienteDlg(const TCardRequest &request, QWidget *owner = nullptr);

    TKeyCombo *Tipo = Make<TKeyCombo>("Tipo");
    TKeyCombo *lstNacionSede = Make<TKeyCombo>("lstNacionSede");
    TKeyCombo *lstNacion_Ent = Make<TKeyCombo>("lstNacion_Ent");
    QPushButton *btDependencias = Make<QPushButton>("btDependencias", "&Dependências");
    TKeyCombo *Precario = Make<TKeyCombo>("Precario");
    TKeyCombo *FVendedor = Make<TKeyCombo>("FVendedor");
    QCheckBox *chkIVAcx = Make<QCheckBox>("chkIVAcx", "Regime de IVA de caixa");
    QRadioButton *rbConcedido = Make<QRadioButton>("FlatRadioButton1", "Crédito concedido");
    QRadioButton *rbSuspenso = Make<QRadioButton>("FlatRadioButton2", "Suspenso");
    QRadioButton *rbCancelado = Make<QRadioButton>("FlatRadioButton3", "Cancelado");
    QRadioButton *rbEmAvaliacao = Make<QRadioButton>("FlatRadioButton4", "Em avaliação");
    QRadioButton *rbSemLimite = Make<QRadioButton>("FlatRadioButton5", "Sem limite");

protected:
    bool ShowRecord(int key) override;
    int SaveRecord() override;
    void PrintRecord() override;

private:
    void BuildLayout();
    void Carrega_Combos();
    TClient NextClient() const;
    void FollowFiscalCountry(int country);
    void ShowCreditState(TCreditState state);
    void FollowTypedLimit();
    void ShowLocks();
    TClient ReadControls();

    QButtonGroup *m_creditStates = Make<QButtonGroup>("CreditStates");
    bool m_limitGaveCredit = false;
    TClient m_loaded;
    TClientLocks m_locks;
};

// Shows the card and answers the code of the client that it saved last, 0 for none.
int ShowClientCard(const TCardRequest &request, QWidget *owner);

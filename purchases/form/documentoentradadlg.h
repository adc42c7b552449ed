/*
 * Declares a modal window that works on its own purchase, moved or copied in by the constructor
 * and handed back through Purchase() once the window has closed. The controls are created by the
 * member initialisers below, so they exist before the constructor's body runs. The Show methods
 * and the click handlers share m_purchase as their state, and the line grid reads the same
 * purchase through its model. That sharing decides the order of destruction: the grid has to go
 * before the purchase does.
 */
#pragma once

#include "documents/projectedit.h"
#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "masterdata/cards/keycombo.h"
#include "platform/forms/numberedit.h"
#include "purchases/form/purchaselinemodel.h"

#include <QGroupBox>
#include <QLabel>
#include <QToolButton>

// The form in which a supplier's document is registered, changed or looked at. It ends with mrOk when it has stored or
// printed its purchase.
class TDocumentoEntradaDlg : public TGrlForm
{
    Q_OBJECT

public:
    TDocumentoEntradaDlg(TPurchase purchase, QWidget *owner);
    // The grid reads the lines for as long as it lives.
    ~TDocumentoEntradaDlg() override { delete DBGridLinhas; }

    // A reference into the form, so it's valid for as long as the form lives. ShowPurchaseForm
    // takes the document's code from it after ShowModal has answered mrOk and before the form
    // leaves its scope.
    const TPurchase &Purchase() const { return m_purchase; }

    QLabel *lbTitulo = Make<QLabel>("lbTitulo");
    QLabel *DocEstado = Make<QLabel>("DocEstado");
    QLabel *DocNumero = Make<QLabel>("DocNumero");
    QLabel *DocData = Make<QLabel>("DocData");

    // The name handed to Make isn't the member's name for the push buttons: btFornecedor goes by
    // FlatButton1. The letter after & is the Alt shortcut in Qt. The nine buttons use F, I, M, A,
    // O, Q, E, G and C, so a new one needs another letter.
    QPushButton *btFornecedor = Make<QPushButton>("FlatButton1", "&Fornecedor");
    QPushButton *btFichas = Make<QPushButton>("FlatButton8", "F&ichas");
    QLabel *Nome = Make<QLabel>("Nome");
    QLabel *Numero = Make<QLabel>("Numero");
    QLabel *NIF = Make<QLabel>("NIF");
    QLabel *Morada = Make<QLabel>("Morada");
    QLabel *Localidade = Make<QLabel>("Localidade");
    QGroupBox *pEntrega = Make<QGroupBox>("pEntrega", "Local Entrega");
    QLineEdit *Morada_Ent = Make<QLineEdit>("Morada_Ent");
    QLineEdit *Local_Ent = Make<QLineEdit>("Local_Ent");
    QLineEdit *CPostal_ENT = Make<QLineEdit>("CPostal_ENT");

    TDateEdit *DocDataEmiss = Make<TDateEdit>("DocDataEmiss", TDayFor::Paper);
    TDateEdit *DocDataVenc = Make<TDateEdit>("DocDataVenc", TDayFor::Deadline);
    QLineEdit *NRef = Make<QLineEdit>("NRef");
    TProjectEdit *CodProj = Make<TProjectEdit>("CodProj");
    QToolButton *btProjectos = Make<QToolButton>("btProjectos");
    TKeyCombo *COND_PAG = Make<TKeyCombo>("COND_PAG");
    TKeyCombo *MODO_PAG = Make<TKeyCombo>("MODO_PAG");
    TKeyCombo *MODO_EXP = Make<TKeyCombo>("MODO_EXP");

    TLineGrid *DBGridLinhas = Make<TLineGrid>("DBGridLinhas");
    // Has no initialiser, unlike the controls around it, so it can't be used until it has been
    // assigned.
    TPurchaseLineModel *QueryDocDumpAux;
    QLabel *Observacoes = Make<QLabel>("Observacoes");
    QLabel *FuncEmiss = Make<QLabel>("FuncEmiss");
    QLabel *lbIvaInc = Make<QLabel>("lbIvaInc", "IVA Incluido");
    QLabel *lbLinhas = Make<QLabel>("lbLinhas");
    QLabel *lbMoeda1 = Make<QLabel>("lbMoeda1");
    QLabel *lbMoeda2 = Make<QLabel>("lbMoeda2");
    // The eight edits from here on form four pairs, the 1 and the 2 being the two lines of one
    // amount.
    TNumberEdit *VALOR_IVA_Calc1 = Make<TNumberEdit>("VALOR_IVA_Calc1");
    TNumberEdit *VALOR_IVA_Calc2 = Make<TNumberEdit>("VALOR_IVA_Calc2");
    TNumberEdit *VALOR_TOTAL_Calc1 = Make<TNumberEdit>("VALOR_TOTAL_Calc1");
    TNumberEdit *VALOR_TOTAL_Calc2 = Make<TNumberEdit>("VALOR_TOTAL_Calc2");
    TNumberEdit *VALOR_IVA1 = Make<TNumberEdit>("VALOR_IVA1");
    TNumberEdit *VALOR_IVA2 = Make<TNumberEdit>("VALOR_IVA2");
    TNumberEdit *VALOR_TOTAL1 = Make<TNumberEdit>("VALOR_TOTAL1");
    TNumberEdit *VALOR_TOTAL2 = Make<TNumberEdit>("VALOR_TOTAL2");

    QPushButton *btMercadoria = Make<QPushButton>("FlatButton2", "&Mercadoria");
    QPushButton *btAssociados = Make<QPushButton>("FlatButton3", "Doc. &Associados");
    QPushButton *btObservacoes = Make<QPushButton>("FlatButton10", "&Observações");
    QPushButton *btEtiquetas = Make<QPushButton>("FlatButton6", "Eti&quetas");
    QPushButton *btEmitir = Make<QPushButton>("FlatButton4", "&Emitir");
    QPushButton *btGuardar = Make<QPushButton>("FlatButton7", "&Guardar");
    QPushButton *btCancelar = Make<QPushButton>("FlatButton5", "&Cancelar");

protected:
    void OnShow() override;
    bool OnCloseQuery() override;

private:
    // The two lines of an amount.
    struct TAmount
    {
        // Plain pointers: the edits belong to the form, and the money pointed to must outlive the
        // entry.
        TNumberEdit *first;
        TNumberEdit *second;
        TMoney *value;
        bool typed;
    };

    template <class Control, class Signal>
    void On(Control *control, Signal signal, const std::function<void()> &work);
    // Answers a new list by value; changing an entry's pointers or its flag doesn't reach a later
    // call, while writing through value does.
    QList<TAmount> Amounts();
    void BuildLayout();
    void PrepareHeader();
    void PrepareTotals();
    void PrepareButtons();

    void ShowPurchase();
    void ShowHeading();
    void ShowSupplier();
    void ShowTerms();
    void ShowTotals();
    void ShowAccess();

    void btFornecedorClick();
    bool HasSupplier();
    template <class Dialog, class... Codes>
    void EditLines(const Codes &...codes);
    void btObservacoesClick();
    bool Save();
    void btEmitirClick();

    // Destroyed after the destructor's body but before the base class deletes the child widgets
    // that are left. A grid left to the base class would still be there when its lines were gone,
    // which is why the destructor deletes it by hand.
    TPurchase m_purchase;
    QStringList m_scanned;  // before the window for it was open
};

#pragma once

#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "masterdata/cards/keycombo.h"
#include "platform/forms/numberedit.h"
#include "purchases/payments/payment.h"
#include "screens/linegrid.h"

#include <QLabel>

// Records a payment to a supplier. It ends with mrOk when the payment is stored.
class TLiqDoc_Forn : public TGrlForm
{
    Q_OBJECT

public:
    enum DocColumn { Type, Number, DueDate, Owed, Amount };

    TLiqDoc_Forn(const TPayment &payment, QWidget *owner);

    const TPayment &Payment() const { return m_payment; }
    // It was stored with "Emitir".
    bool WantsPrint() const { return m_wantsPrint; }

    TDateEdit *DATA = Make<TDateEdit>("DATA", TDayFor::Paper);
    TKeyCombo *MODO_PAG = Make<TKeyCombo>("MODO_PAG");
    QLineEdit *DESCR_PAGAM = Make<QLineEdit>("DESCR_PAGAM");
    TKeyCombo *BANCO = Make<TKeyCombo>("BANCO");
    TNumberEdit *VALOR = Make<TNumberEdit>("VALOR");
    TNumberEdit *MAXIMO = Make<TNumberEdit>("MAXIMO");
    TLineGrid *DBGridDump = Make<TLineGrid>("DBGridDump");
    QLabel *lbNota = Make<QLabel>("lbNota", "(A liquidar = 0) para excluir o documento do pagamento");
    QLabel *lbDeFora = Make<QLabel>("lbDeFora");
    QLabel *lbTotal = Make<QLabel>("lbTotal");
    QPushButton *btGuardar = Make<QPushButton>("FlatButton4", "&Guardar");
    QPushButton *btEmitir = Make<QPushButton>("btEmitir", "&Emitir");
    QPushButton *btCancelar = Make<QPushButton>("btCancelar", "&Cancelar");

protected:
    void OnShow() override;

private:
    class TDocs;

    void BuildLayout();
    void SetUpControls();
    void SetUpGrid();
    void Calcula_Total();
    bool TellExceeded();
    bool TakeInput();
    bool ConfirmDate();
    void Save(bool print);
    void ShowDebts(const TRefusal &refusal);

    TPayment m_payment;
    TDocs *m_docs;
    QDate m_confirmedDate;
    bool m_wantsPrint = false;
};

// Opens a payment of these documents, and its preview if the user wants one. False when the user gave up; otherwise
// the documents are no longer as the caller shows them.
bool PaySupplierDocs(const QList<int> &docs, QWidget *owner);

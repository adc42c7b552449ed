#pragma once

#include "documents/clientdoc.h"
#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"

// The references that public and large buyers ask for on the electronic invoice of a document.
class TCamposDocCIUSPTDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TCamposDocCIUSPTDlg(QWidget *owner = nullptr);

    void SetFields(bool editable, const TEInvoiceTexts &texts);
    TEInvoiceTexts Texts() const;

    QLineEdit *txtNumCompromisso = Make<QLineEdit>("txtNumCompromisso");
    QLineEdit *txtNumAcordoQuadro = Make<QLineEdit>("txtNumAcordoQuadro");
    QLineEdit *txtNumContrato = Make<QLineEdit>("txtNumContrato");
    QLineEdit *txtNumPedidoCompra = Make<QLineEdit>("txtNumPedidoCompra");
    QLineEdit *txtCodigoComprador = Make<QLineEdit>("txtCodigoComprador");
    TDateEdit *dtpDataDescarga = Make<TDateEdit>("dtpDataDescarga", TDayFor::Paper);
    QPushButton *btnOk = Make<QPushButton>("btnOk", "&Ok");
    QPushButton *btnCancelar = Make<QPushButton>("btnCancelar", "&Cancelar");

private:
    void Confirm();
};

// True when the user changed them.
bool EditEInvoiceTexts(TEInvoiceTexts &texts, bool editable, QWidget *owner);

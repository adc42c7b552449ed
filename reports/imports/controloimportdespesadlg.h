/*
 * A modal dialog whose caller needs only the result, as the dialog passes the expense on itself.
 */
#pragma once

#include "frame/forms/grlform.h"
#include "platform/forms/numberedit.h"

// Adds an expense to an order.
class TControloImportDespesaDlg : public TGrlForm
{
    Q_OBJECT

public:
    // The order is its CODIGO_DOCUMENTO, not the number shown to users.
    TControloImportDespesaDlg(int order, QWidget *owner);

    QLineEdit *FDescricao = Make<QLineEdit>("FDescricao");
    TNumberEdit *FValor = Make<TNumberEdit>("FValor");
    QPushButton *btGuardar = Make<QPushButton>("btGuardar", "&Guardar");
    QPushButton *btCancelar = Make<QPushButton>("btCancelar", "&Cancelar");
};

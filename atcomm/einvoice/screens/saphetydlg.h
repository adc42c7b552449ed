#pragma once

#include "atcomm/einvoice/platforms/delivery.h"
#include "documents/clientdoc.h"
#include "frame/forms/grlform.h"

#include <QLabel>

// What the two windows of the delivery network share: the state of one document, and the buttons that move it on.
class TSaphetyDlg : public TGrlForm
{
    Q_OBJECT

public:
    QLabel *lblDocumento = Make<QLabel>("lblDocumento");
    QLabel *lblSaphetyEstado = Make<QLabel>("lblSaphetyEstado", "Estado");
    QPushButton *btnProcessar = Make<QPushButton>("btnProcessar", "Processar");
    QPushButton *btnReenviar = Make<QPushButton>("btnReenviar", "Ree&nviar");
    QPushButton *btnDetalheErros = Make<QPushButton>("btnDetalheErros", "Err&os");
    QPushButton *btnDetalheChaves = Make<QPushButton>("btnDetalheChaves", "&Detalhes");
    QPushButton *btnCancelar = Make<QPushButton>("btnCancelar", "&Cancelar");
    QPushButton *btnSair = Make<QPushButton>("btnSair", "&Fechar");

protected:
    TSaphetyDlg(int docCode, TSaphetyKind kind, QWidget *owner);

    // With what the window has of its own between the state and the buttons.
    void BuildLayout(const LayoutItem &own);
    // Before a document that was not sent goes anywhere.
    virtual TVerdict CheckRecipient() = 0;
    virtual TDelivery::TSubmission Prepare() = 0;
    // Of a request that ended in an error.
    virtual TVerdict Resend();
    virtual void ShowState();
    virtual void SetWorking(bool working);

    void OnShow() override;
    bool OnCloseQuery() override;
    QString ClientEmail() const;

    const TClientDoc m_doc;
    TDelivery m_delivery;

private:
    void Work(const std::function<TVerdict()> &work);
    TVerdict Process();
    void ShowDetails();

    bool m_working = false;
    bool m_cancelled = false;
};

/*
 * Shows and edits the reference texts that go with a document's electronic invoice.
 * EditEInvoiceTexts fills the form through SetFields, runs it modally and reads it back through
 * Texts. Confirm stands between the Ok button and mrOk, and may refuse or ask first. The caller's
 * texts are replaced only after mrOk, and only when they differ.
 */
#include "atcomm/einvoice/screens/camposdocciusptdlg.h"

#include "atcomm/einvoice/screens/linetexts.h"
#include "atcomm/einvoice/ubl/ciuspt.h"
#include "atcomm/einvoice/ubl/ublparties.h"
#include "frame/forms/glyphs.h"

TCamposDocCIUSPTDlg::TCamposDocCIUSPTDlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Faturação Eletrónica");
    txtNumCompromisso->setMaxLength(200);
    txtNumCompromisso->setMinimumWidth(300);
    for (QLineEdit *edit : {txtNumAcordoQuadro, txtNumContrato, txtNumPedidoCompra})
        edit->setMaxLength(20);
    txtCodigoComprador->setMaxLength(50);
    dtpDataDescarga->SetOptional();
    LoadResGlyph(btnOk, "ok");
    LoadResGlyph(btnCancelar, "cancel");
    SetLayout(Column{
        Fields{
            {"Número do compromisso", txtNumCompromisso},
            {"Nº Acordo Quadro", txtNumAcordoQuadro},
            {"Nº Contrato", txtNumContrato},
            {"Nr. pedido de compra", txtNumPedidoCompra},
            {"Código de comprador", txtCodigoComprador},
            {"Data de descarga", Row{dtpDataDescarga, Stretch}},
        },
        Row{Stretch, btnOk, btnCancelar},
    });
    SetDefaultButton(btnOk);
    SetCancelButton(btnCancelar);
    connect(btnOk, &QPushButton::clicked, this, &TCamposDocCIUSPTDlg::Confirm);
    connect(btnCancelar, &QPushButton::clicked, this, &TCamposDocCIUSPTDlg::reject);
}

void TCamposDocCIUSPTDlg::SetFields(bool editable, const TEInvoiceTexts &texts)
{
    txtNumCompromisso->setText(texts.commitment);
    txtNumAcordoQuadro->setText(texts.frameworkAgreement);
    txtNumContrato->setText(texts.contract);
    txtNumPedidoCompra->setText(texts.purchaseOrder);
    txtCodigoComprador->setText(texts.buyerCode);
    dtpDataDescarga->SetDate(UnloadingDate(texts));

    // Read-only rather than disabled, so that the texts can still be selected and copied.
    for (QLineEdit *edit :
         {txtNumCompromisso, txtNumAcordoQuadro, txtNumContrato, txtNumPedidoCompra, txtCodigoComprador})
        edit->setReadOnly(!editable);
    dtpDataDescarga->setEnabled(editable);
    // With Ok disabled the dialog does not end with mrOk through it, so EditEInvoiceTexts answers
    // false and leaves the texts alone.
    btnOk->setEnabled(editable);
    btnOk->setVisible(editable);
    btnCancelar->setText(editable ? "&Cancelar" : "&Fechar");
}

// The texts come back as typed, not trimmed. The date is padded with zeros, so day 5 of month 3
// starts with "05-03-"; an invalid date gives an empty text.
TEInvoiceTexts TCamposDocCIUSPTDlg::Texts() const
{
    return {.commitment = txtNumCompromisso->text(),
            .frameworkAgreement = txtNumAcordoQuadro->text(),
            .contract = txtNumContrato->text(),
            .purchaseOrder = txtNumPedidoCompra->text(),
            .buyerCode = txtCodigoComprador->text(),
            .unloadingDate = dtpDataDescarga->Date().toString("dd-MM-yyyy")};
}

void TCamposDocCIUSPTDlg::Confirm()
{
    if (const TVerdict refusal = CheckLineTexts(*this)) {
        ShowRefusal(*refusal);
        return;
    }
    const QString tooLong =
        QString("A fatura eletrónica leva só os primeiros %1 caracteres do número do compromisso.\r\rContinuar?")
            .arg(CIUSCommitmentLength);
    // Outer spaces do not count towards the limit. A longer text is accepted once the user agrees,
    // and Texts still returns it whole; otherwise the dialog stays open at the field.
    if (txtNumCompromisso->text().trimmed().size() > CIUSCommitmentLength && !TWindowAsk(this).Confirm(tooLong))
        txtNumCompromisso->setFocus();
    else
        CloseWith(mrOk);
}

bool EditEInvoiceTexts(TEInvoiceTexts &texts, bool editable, QWidget *owner)
{
    TCamposDocCIUSPTDlg dialog(owner);
    dialog.SetFields(editable, texts);
    if (dialog.ShowModal() != mrOk || dialog.Texts() == texts)
        return false;
    texts = dialog.Texts();
    return true;
}

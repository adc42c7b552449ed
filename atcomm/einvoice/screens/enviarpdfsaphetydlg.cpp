/*
 * Has the PDF of a document sent by e-mail, within the send, refresh and resend flow of
 * TSaphetyDlg. CheckRecipient settles the addresses, and Prepare makes the PDF and answers the
 * call that submits it. Once the document has been received, Resend only adds addresses to it
 * instead of submitting it again.
 */
#include "atcomm/einvoice/screens/enviarpdfsaphetydlg.h"

#include "platform/system/mail.h"
#include "sales/print/saleprint.h"

TEnviarPDFSaphetyDlg::TEnviarPDFSaphetyDlg(int docCode, QWidget *owner) : TSaphetyDlg(docCode, TSaphetyKind::Pdf, owner)
{
    setWindowTitle("Saphety - PDF");
    edEmails->setMaxLength(100);
    edEmails->setPlaceholderText("Separar vários endereços com ponto e vírgula");
    BuildLayout(Row{lblEmail, Fill(edEmails)});
    // Who types addresses and presses Enter wants them served.
    connect(edEmails, &QLineEdit::textEdited, this, [this] {
        // textEdited comes from typing and not from setText, so the address that CheckRecipient
        // fills in does not move the default button.
        if (btnReenviar->isVisible() && btnReenviar->isEnabled() && !btnReenviar->isDefault())
            SetDefaultButton(btnReenviar);
    });
}

void TEnviarPDFSaphetyDlg::ShowState()
{
    // First, because the base shows btnReenviar only after a failure and puts the focus on
    // btnProcessar; the lines below override both.
    TSaphetyDlg::ShowState();
    if (!btnProcessar->isDefault())
        SetDefaultButton(btnProcessar);
    const TDeliveryState &state = m_delivery.State();
    const bool ended = state.Failed() || state.Finished();
    lblEmail->setVisible(ended || !state.WasSent());
    edEmails->setVisible(ended || !state.WasSent());
    const bool resends = state.Failed() || state.Received();
    btnReenviar->setVisible(ended);
    btnReenviar->setEnabled(resends);
    btnReenviar->setToolTip(resends ? "" : "Só depois de o documento ter sido recebido.");
    // isHidden tells the field's own setting, which holds even while the dialog itself is not yet
    // on the screen.
    if (!edEmails->isHidden())
        edEmails->setFocus();
}

void TEnviarPDFSaphetyDlg::SetWorking(bool working)
{
    // Before the base, whose SetWorking(false) ends in ShowState: a field that is still disabled
    // could not take the focus there.
    edEmails->setEnabled(!working);
    TSaphetyDlg::SetWorking(working);
}

TVerdict TEnviarPDFSaphetyDlg::CheckRecipient()
{
    // The client's address goes into the field itself, because Prepare and Resend read the
    // addresses from there. A client without one leaves it empty and is refused below.
    if (SplitEmails(edEmails->text()).isEmpty() && TWindowAsk(this).Confirm("Utilizar email de cliente?"))
        edEmails->setText(ClientEmail());
    const QString emails = edEmails->text();
    if (SplitEmails(emails).isEmpty())
        return TRefusal{"Necessário preencher \"Emails para onde enviar\"."};
    if (emails.contains('<') || emails.contains('>'))
        return TRefusal{"Caractere inválido em email (\"<\" ou \">\")."};
    for (const QString &email : SplitEmails(emails)) {
        if (MailAddresses(email) != QStringList{email})
            return TRefusal{'"' + email + "\" não é um endereço de email."};
    }
    return {};
}

TDelivery::TSubmission TEnviarPDFSaphetyDlg::Prepare()
{
    TWindowAsk ask(this);
    // A PDF with the code is kept and used again; one without it is exported anew at the next
    // attempt.
    if (!m_pdf.hasQrCode)
        m_pdf = ExportDocPDF(m_doc.code, ask);
    if (m_pdf.fileName.isEmpty())
        return {};
    // The network reads the document's data from the code.
    if (!m_pdf.hasQrCode) {
        ask.Tell("Obrigatório documento ter QRCode para poder ser enviado para Saphety.", TAsk::Tone::Error);
        return {};
    }
    return
        [this](TSaphetyClient &client) { return client.SaphetySendPdf(m_pdf.fileName, SplitEmails(edEmails->text())); };
}

TVerdict TEnviarPDFSaphetyDlg::Resend()
{
    if (!m_delivery.State().Received())
        return TSaphetyDlg::Resend();
    if (const TVerdict refusal = CheckRecipient())
        return refusal;
    QString sentTo;
    if (const TVerdict refusal = m_delivery.SendToMore(SplitEmails(edEmails->text()), sentTo))
        return refusal;
    TWindowAsk(this).Tell("Documento enviado para endereço(s): " + sentTo, TAsk::Tone::Information);
    return {};
}

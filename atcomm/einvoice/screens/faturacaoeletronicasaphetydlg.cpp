/*
 * Sends a document as an electronic invoice within the flow of TSaphetyDlg. CheckRecipient refuses
 * document types that the network does not take and clients without an e-mail; Prepare asks for
 * the format, exports the PDF once and builds the XML with it.
 */
#include "atcomm/einvoice/screens/faturacaoeletronicasaphetydlg.h"

#include "atcomm/einvoice/screens/formatofaturacaoeletronicadlg.h"
#include "atcomm/einvoice/ubl/ublparties.h"
#include "frame/company/company.h"

TFaturacaoEletronicaSaphetyDlg::TFaturacaoEletronicaSaphetyDlg(int docCode, QWidget *owner)
    : TSaphetyDlg(docCode, TSaphetyKind::EInvoice, owner)
{
    setWindowTitle("Saphety - Fatura eletrónica");
    btnProcessar->setObjectName("btnSaphetyProcessar");
    btnReenviar->setObjectName("btnSaphetyReenviar");
    btnDetalheErros->setObjectName("btnSaphetyDetalheErros");
    btnDetalheChaves->setObjectName("btnSaphetyDetalheChaves");
    BuildLayout(Space(0));
}

TVerdict TFaturacaoEletronicaSaphetyDlg::CheckRecipient()
{
    if (SaphetyDocKind(m_doc.type).isEmpty())
        return TRefusal{"Tipo de documento inválido."};
    if (ClientEmail().isEmpty())
        return TRefusal{"Necessário preencher e-mail de cliente de documento para poder ser enviado para Saphety."};
    return {};
}

TDelivery::TSubmission TFaturacaoEletronicaSaphetyDlg::Prepare()
{
    // Asked at each attempt and before the export, so a document that fails its validation has no
    // PDF made for it.
    const std::optional<TCIUSFormat> format = ChooseFormatFor(m_doc.code, this);
    if (!format)
        return {};
    TWindowAsk ask(this);
    if (m_pdf.fileName.isEmpty())
        m_pdf = ExportDocPDFNamed(m_doc.code, ask);
    if (m_pdf.fileName.isEmpty() || !AcceptsPdfSize(m_pdf.fileName, ask))
        return {};
    // The XML is built while the function is being made, so it is complete before the submission
    // runs.
    return [this, xml = BuildCIUSPT(m_doc.code, {*format, m_pdf.fileName, m_pdf.displayName})](TSaphetyClient &client) {
        return client.SaphetySendDocument(SaphetyDocKind(m_doc.type), VATNumber(Company().taxNumber), xml);
    };
}

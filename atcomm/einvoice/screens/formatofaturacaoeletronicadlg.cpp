/*
 * Asks for the format of an electronic invoice, and checks the document and the size of its PDF
 * before the invoice is built.
 */
#include "atcomm/einvoice/screens/formatofaturacaoeletronicadlg.h"

#include "frame/forms/glyphs.h"

TFormatoFaturacaoEletronicaDlg::TFormatoFaturacaoEletronicaDlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Formato fatura eletrónica");
    // Leaves out the close button; with reject() doing nothing, Escape does not end the dialog
    // either, and the user goes on through btnContinuar.
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    cmbFormatos->addItem("Default", int(TCIUSFormat::Default));
    cmbFormatos->addItem("Sonae", int(TCIUSFormat::Sonae));
    cmbFormatos->setMinimumWidth(220);
    LoadResGlyph(btnContinuar, "ok");
    SetLayout(Column{Fields{{"Escolher:", cmbFormatos}}, Row{Stretch, btnContinuar}});
    SetDefaultButton(btnContinuar);
    SetModalResult(btnContinuar, mrOk);
}

std::optional<TCIUSFormat> ChooseFormatFor(int docCode, QWidget *owner)
{
    TFormatoFaturacaoEletronicaDlg dialog(owner);
    if (dialog.ShowModal() != mrOk)
        return {};
    const QString problem = ValidateDoc(docCode);
    if (problem.isEmpty())
        return dialog.Format();
    TWindowAsk(owner).Tell("ATENÇÃO!\r\rErro de exportação para fatura eletrónica.\r\r" + problem, TAsk::Tone::Error);
    return {};
}

bool AcceptsPdfSize(const QString &pdfFile, TAsk &ask)
{
    // A PDF within the limit passes without a question. A yes only lets the caller go on: the file
    // name it holds is not changed here.
    return !IsTooLargeToEmbed(pdfFile)
           || ask.Confirm(QString("O PDF do documento passa dos %1 KB que uma fatura eletrónica pode levar. Para que "
                                  "caiba, usar imagens mais pequenas no modelo de impressão.\r\rContinuar sem o PDF?")
                              .arg(CIUSAttachmentKB));
}

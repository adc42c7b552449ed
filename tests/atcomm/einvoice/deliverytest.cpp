#include "atcomm/einvoice/screens/enviarpdfsaphetydlg.h"
#include "atcomm/einvoice/screens/faturacaoeletronicasaphetydlg.h"
#include "atcomm/einvoice/ubl/ciuspt.h"
#include "certification/seal.h"
#include "printing/defaults/defaulttemplates.h"
#include "printing/template/templatestore.h"
#include "printing/template/validation.h"
#include "tests/atcomm/einvoice/officialubl.h"
#include "tests/atcomm/einvoice/platformtest.h"
#include "tests/printing/printed.h"
#include "tests/support/picture.h"

#include <gmock/gmock.h>

#include <QTest>

using testing::HasSubstr;

class Delivering : public PlatformTest
{
protected:
    Delivering()
    {
        SetCompany({{"CONTRIBUINTE", "PT 500 000 000"}, {"MORADA", "Rua Nova, 1"}, {"LOCALIDADE", "Coimbra"}});
        UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}}, {{"EMAIL", " contas@padaria.pt"}});
        TSale sale = Draft(ClientType::Invoice, bakery, {{bread, 10}});
        sale.doc.eInvoice.contract = "C-17";
        invoice = Issue(sale);
    }

    // Without windows.
    std::string Process(TDelivery &delivery)
    {
        // Process is given a function that makes the sender, not the sender itself. The inner one
        // does the sending, with the client that Process hands to it.
        return Outcome(delivery.Process([this] {
            return [this](TSaphetyClient &client) {
                return client.SaphetySendDocument("Invoice", "PT500000000", BuildCIUSPT(invoice));
            };
        }));
    }
    // A new TDelivery each time, so that the state comes from what was stored and not from the
    // object under test.
    TDeliveryState StoredState() const { return TDelivery(invoice, TSaphetyKind::EInvoice).State(); }

    int invoice = 0;
};

TEST_F(Delivering, AStepThatFailsStoresNothingAndTheNextPressGoesOnFromThere)
{
    TDelivery delivery(invoice, TSaphetyKind::EInvoice);
    const auto failEachWay = [&](const QByteArray &call, const char *message) {
        // Five ways for the same call to fail, each ending in the same message. Only a refusal
        // carries a reason from the platform, so only then do the errors contain it.
        for (const QByteArray fate : {"refuse", "expired", "rubbish", "hollow", "500"}) {
            Plan(call + ' ' + fate);
            EXPECT_THAT(Process(delivery), HasSubstr(message)) << fate.data();
            EXPECT_EQ(delivery.Errors().contains("Refused as planned"), fate == "refuse");
        }
    };
    failEachWay("token", "Não foi possivel obter token");
    failEachWay("send", "Erro ao enviar documento para a Saphety.");
    EXPECT_FALSE(StoredState().WasSent());
    // The first of these presses gets through sending and fails at the result; the next ones start
    // at the result, with the document already sent.
    failEachWay("result", "Erro ao refrescar estado.");
    const TDeliveryState sent = StoredState();
    EXPECT_TRUE(sent.WasSent() && sent.requestStatus.isEmpty());

    // The result arrives on the 3rd and the integration on the 4th, which lets the dates below
    // tell the steps apart: requested on the 2nd, finished on the 3rd.
    SetDay({2026, 3, 3});
    failEachWay("integration", "Erro ao refrescar estado.");
    // Empties the log, so that the next check sees the calls of the last press alone.
    Calls();
    SetDay({2026, 3, 4});
    EXPECT_EQ(Process(delivery), "ok");
    EXPECT_EQ(Calls(), "integration");
    const TDeliveryState done = StoredState();
    EXPECT_TRUE(done.Received());
    EXPECT_EQ(done.requestId, sent.requestId);
    EXPECT_EQ(done.requested.date(), QDate(2026, 3, 2));
    EXPECT_EQ(done.finished.date(), QDate(2026, 3, 3));
    EXPECT_EQ(Stored(invoice).eInvoice.contract, "C-17");
    // The PDF of the same invoice has a delivery state of its own.
    EXPECT_FALSE(TDelivery(invoice, TSaphetyKind::Pdf).State().WasSent());
}

TEST_F(Delivering, ALostAnswerIsNoSendingAndItsDuplicateIsShown)
{
    TDelivery delivery(invoice, TSaphetyKind::EInvoice);
    // The document arrives but its answer does not. Nothing is stored as sent, so the next press
    // sends again, and the platform's complaint about the duplicate tells the user that the first
    // one got there.
    Plan("send cut");
    EXPECT_THAT(Process(delivery), HasSubstr("pode ter chegado"));
    EXPECT_FALSE(StoredState().WasSent());
    EXPECT_EQ(Process(delivery), "ok");
    EXPECT_TRUE(StoredState().Failed());
    EXPECT_EQ(delivery.Errors(), "Duplicate");
}

TEST_F(Delivering, WhatAnotherWorkstationHasJustSentIsNotSentAgain)
{
    // Both are made before either sends, so this one starts from a state that is soon out of date.
    // Its calls contain no second "send": Process goes by what is stored by then.
    TDelivery here(invoice, TSaphetyKind::EInvoice);
    TDelivery there(invoice, TSaphetyKind::EInvoice);
    EXPECT_EQ(Process(there), "ok");
    Calls();
    EXPECT_EQ(Process(here), "ok");
    EXPECT_EQ(Calls(), "token|integration");
}

TEST_F(Delivering, AnInvoiceIsSentFollowedAndAfterAnErrorSentAgain)
{
    // The invoice is printed to be embedded as a PDF, which needs a template.
    InstallDefaultTemplates();
    {
        TFaturacaoEletronicaSaphetyDlg noEmail(Issue(ClientType::Invoice, garage, {{bread}}));
        noEmail.show();
        answers.Expect("Necessário preencher e-mail de cliente");
        noEmail.btnProcessar->click();
        EXPECT_EQ(Calls(), "");
    }
    TFaturacaoEletronicaSaphetyDlg dialog(invoice);
    dialog.show();
    EXPECT_EQ(dialog.lblSaphetyEstado->text(), "Por enviar");
    // One line for each of the next two results: the first press leaves the document in progress,
    // the second brings the error.
    Plan("result running\nresult error");
    answers.Expect("Formato fatura eletrónica", "Continuar");
    dialog.btnProcessar->click();
    EXPECT_EQ(dialog.lblSaphetyEstado->text(), "Documento a ser processado por Saphety. Estado: Em curso");
    EXPECT_FALSE(dialog.btnReenviar->isVisible() || dialog.btnDetalheErros->isVisible());
    dialog.btnProcessar->click();
    SavePicture(&dialog, "saphety-error");
    answers.Expect("The buyer is unknown");
    dialog.btnDetalheErros->click();

    answers.Expect("Formato fatura eletrónica", "Continuar");
    dialog.btnReenviar->click();
    EXPECT_EQ(dialog.lblSaphetyEstado->text(), "Documento processado por Saphety. Estado de integração: Recebido");
    // One token serves all three presses, and the second press asks for the result without sending
    // again.
    EXPECT_EQ(Calls(), "token|send|result running|result error|send|result|integration");
    answers.Expect("Data/hora: 2026-03-02 10:00:00\r\rDocument ID: doc-");
    dialog.btnDetalheChaves->click();

    // The second document received, that is, the one sent again. "JVBERi" is how a PDF's opening
    // "%PDF" looks in Base64, and the slash of the document number is missing from the file name.
    const QString received = folder.filePath("received/002.xml");
    EXPECT_TRUE(FileContent(received).contains("filename=\"Fatura nº 1 2601000001.pdf\">JVBERi"));
    SKIP_WITHOUT_UBL_RULES();
    EXPECT_EQ(UblComplaints({received}), "");
}

TEST_F(Delivering, APdfGoesToTheAddressesGivenAndLaterToMore)
{
    InstallDefaultTemplates();
    TEnviarPDFSaphetyDlg dialog(invoice);
    dialog.show();
    answers.Expect("Utilizar email de cliente?", "Não");
    answers.Expect("Necessário preencher \"Emails para onde enviar\".");
    dialog.btnProcessar->click();
    dialog.edEmails->setText("Ana <ana@b.pt>");
    answers.Expect("Caractere inválido em email");
    dialog.btnProcessar->click();
    dialog.edEmails->setText("ana@b.pt; rui.b.pt");
    answers.Expect("\"rui.b.pt\" não é um endereço");
    dialog.btnProcessar->click();
    dialog.edEmails->setText("ana@b.pt?attach=/etc/passwd");
    answers.Expect("\"ana@b.pt?attach=/etc/passwd\" não é um endereço");
    dialog.btnProcessar->click();
    EXPECT_EQ(Calls(), "");

    // Semicolon and comma both separate addresses, and one left over at the end does no harm.
    dialog.edEmails->setText("ana@b.pt; rui@b.pt,");
    Plan("integration waiting");
    dialog.btnProcessar->click();
    EXPECT_EQ(Calls(), "token|pdf ana@b.pt,rui@b.pt|result|integration waiting");
    EXPECT_FALSE(dialog.btnReenviar->isEnabled());
    dialog.btnProcessar->click();
    SavePicture(&dialog, "saphety-pdf");

    // Once the platform has the PDF, further addresses cost a "notify" and not another upload.
    // Return in the address field sends as well, which the refused call proves.
    Plan("notify refuse");
    answers.Expect("Erro ao enviar documento");
    QTest::keyClicks(dialog.edEmails, "eva@b.pt");
    QTest::keyClick(dialog.edEmails, Qt::Key_Return);
    dialog.edEmails->clear();
    answers.Expect("Utilizar email de cliente?", "Sim");
    answers.Expect("Documento enviado para endereço(s): \"contas@padaria.pt\"");
    dialog.btnReenviar->click();
    EXPECT_EQ(Calls(), "integration|notify refuse|notify contas@padaria.pt");
}

TEST_F(Delivering, APdfWithoutQRCodeIsNotSent)
{
    InstallDefaultTemplates();
    // Later documents do not print without one.
    ASSERT_TRUE(ChangeSealedDoc(invoice, SealRule::Strict, [this] {
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", invoice}}, {{"DATA_EMISSAO", QDate(2020, 3, 2)}});
    }));
    TTemplate older = SalesTemplateOf(ClientType::Invoice);
    older.items.removeIf([](const TTemplateItem &item) { return item.fieldId == QrCodeField; });
    // The fingerprint covers the items, so it is taken again after they are removed and before the
    // template is stored.
    older.validationCode = TemplateFingerprint(older);
    StoreTemplate(older);
    TEnviarPDFSaphetyDlg dialog(invoice);
    dialog.show();
    dialog.edEmails->setText("ana@b.pt");
    answers.Expect("Obrigatório documento ter QRCode");
    dialog.btnProcessar->click();
    EXPECT_EQ(Calls(), "token");
}

TEST_F(Delivering, ASilentNetworkIsLeftWithEscape)
{
    TFaturacaoEletronicaSaphetyDlg dialog(invoice);
    dialog.show();
    Plan("token silence");
    // The click below does not return while the network is silent, so the timer must be set first
    // and fires during the wait. Closing the window is refused then; Escape ends the wait and
    // leaves the dialog usable.
    QTimer::singleShot(0, &dialog, [&dialog] {
        EXPECT_FALSE(dialog.close());
        QTest::keyClick(&dialog, Qt::Key_Escape);
    });
    dialog.btnProcessar->click();
    EXPECT_TRUE(dialog.isVisible() && dialog.btnProcessar->isEnabled());
    EXPECT_EQ(dialog.lblSaphetyEstado->text(), "Por enviar");
}

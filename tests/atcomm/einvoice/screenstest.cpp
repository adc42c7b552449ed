/*
 * Types into the electronic invoicing dialogs and checks what they return, store and export. No
 * platform is contacted, so the plain business fixture is enough; platformtest.h is here for
 * FileContent. Answers are queued ahead, since the dialogs run inside the calls under test.
 */
#include "atcomm/einvoice/screens/camposdocciusptdlg.h"
#include "atcomm/einvoice/screens/einvoicecommands.h"
#include "atcomm/einvoice/screens/formatofaturacaoeletronicadlg.h"
#include "atcomm/einvoice/screens/integracoesfaturaeletronicaconfigdlg.h"
#include "documents/print/docprint.h"
#include "frame/data/appprops.h"
#include "printing/defaults/defaulttemplates.h"
#include "tests/atcomm/einvoice/platformtest.h"
#include "tests/support/picture.h"
#include "tests/support/typing.h"

using EInvoiceScreens = BusinessTest;

TEST_F(EInvoiceScreens, TheBuyersReferencesAreTypedAndLaterOnlyShown)
{
    TEInvoiceTexts texts;
    // Six Returns walk through the six empty fields and close the dialog; with nothing filled in,
    // the call reports no change.
    answers.Expect("Faturação Eletrónica", [](QWidget *dialog) { TypeInto(dialog, "\n\n\n\n\n\n"); });
    EXPECT_FALSE(EditEInvoiceTexts(texts, true, nullptr));
    answers.Expect("Faturação Eletrónica", [](QWidget *dialog) {
        // The sixth Return is held back until the picture is taken, as it closes the dialog. The
        // short date 5-3-24 is expected back as 05-03-2024.
        TypeInto(dialog, "CO\nAQ\nD'Avila\nPC\nB1\n5-3-24");
        SavePicture(dialog, "einvoice-texts");
        TypeInto(dialog, "\n");
    });
    EXPECT_TRUE(EditEInvoiceTexts(texts, true, nullptr));
    EXPECT_EQ(texts, (TEInvoiceTexts{"CO", "AQ", "D'Avila", "PC", "B1", "05-03-2024"}));

    TCamposDocCIUSPTDlg shown;
    shown.SetFields(false, texts);
    shown.show();
    // The same typing on a dialog opened for viewing must change nothing.
    TypeInto(&shown, "x\n\n\n\n\n\n");
    EXPECT_EQ(shown.Texts(), texts);
    EXPECT_FALSE(shown.btnOk->isVisible());
}

TEST_F(EInvoiceScreens, ServicesAreTheCompanysAndAccountsTheUsers)
{
    TIntegracoesFaturaEletronicaConfigDlg dialog;
    dialog.show();
    dialog.edSaphetyUser->setText("ana");
    dialog.edSaphetyPassword->setText("Złoty");
    for (QCheckBox *box : {dialog.chkSaphety, dialog.chkSaphetyXML, dialog.chkMulticert, dialog.chkMulticertDefault})
        box->click();
    // One character that cannot be stored refuses the whole form: the ticked boxes are not saved
    // either, so the settings still equal the defaults.
    answers.Expect("\"Password\" não pode conter o carácter \"ł\".");
    dialog.btnGravar->click();
    EXPECT_EQ(LoadEInvoiceSettings(), TEInvoiceFlags());

    const QString longest(100, u'ç');
    dialog.edSaphetyPassword->setText(longest);
    // A missing address is only pointed out; the settings are saved all the same.
    answers.Expect("Informação gravada.\r\rFalta o endereço");
    dialog.btnGravar->click();
    SavePicture(&dialog, "platform-settings");
    EXPECT_EQ(GetAppProp("SaphetySettings_1", AppPropOwner::Everybody).prop1, "ST1=1\r\nST2=0\r\nST3=1");
    EXPECT_EQ(GetAppProp("MulticertSettings_1", AppPropOwner::Everybody).prop1, "ST1=1\r\nST2=1\r\nST3=0\r\nST4=1");
    // A new dialog reads the password back from storage, which shows that all 100 accented
    // characters survived.
    EXPECT_EQ(TIntegracoesFaturaEletronicaConfigDlg().edSaphetyPassword->text(), longest);

    // The second user finds the company's choices ticked but not the first user's account.
    SetCurrentUser(2);
    const TIntegracoesFaturaEletronicaConfigDlg others;
    EXPECT_TRUE(others.chkSaphetyXML->isChecked() && others.edSaphetyUser->text().isEmpty());
}

TEST_F(EInvoiceScreens, AnExportHoldsTheOriginalAndRefusesWhatWasAltered)
{
    InstallDefaultTemplates();
    const int invoice = Issue(ClientType::Invoice, bakery, {{hammer}});
    const QString file = dataFolder.filePath("fatura.xml");
    const auto choose = [&](const QString &name) {
        // Escape comes first and must not close this dialog, as the typing that follows still has
        // to choose the format. The S picks the one with five decimals, seen later as 10.00000.
        answers.Expect("Formato fatura eletrónica", [](QWidget *dialog) {
            SavePicture(dialog, "einvoice-format");
            QTest::keyClick(dialog, Qt::Key_Escape);
            TypeInto(dialog, "S\n");
        });
        // The name is captured by value because this runs after choose has returned. An empty name
        // stands for giving up in the file chooser.
        answers.Expect("Exportar para Ficheiro", [name](QWidget *chooser) {
            chooser->findChild<QLineEdit *>("fileNameEdit")->setText(name);
            QTest::keyClick(chooser, name.isEmpty() ? Qt::Key_Escape : Qt::Key_Return);
        });
    };
    choose({});
    ExportEInvoice(invoice, nullptr);
    // An export that was given up must not count as the printing of the original.
    EXPECT_FALSE(WasDocPrinted(invoice));
    choose(file);
    ExportEInvoice(invoice, nullptr);
    EXPECT_TRUE(FileContent(file).contains("INVOICE_REPRESENTATION") && FileContent(file).contains(">10.00000<"));

    // Removed so that the last check can tell that the refused export wrote nothing.
    QFile::remove(file);
    // Changes the buyer's number behind the program's back, after the original went out.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", invoice}}, {{"CLIENTE_NIF", "245678905"}});
    choose(file);
    answers.Expect("está diferente do original");
    ExportEInvoice(invoice, nullptr);
    EXPECT_FALSE(QFile::exists(file));

    SetCompany({{"CONTRIBUINTE", "123"}});
    // All three commands stop at the company's tax number; one answer is queued for each, so a
    // further dialog would have none.
    for (const auto command : {ExportEInvoice, ShowEInvoiceDelivery, ShowPdfDelivery}) {
        answers.Expect("O NIF da empresa emitente não está válido");
        command(invoice, nullptr);
    }
}

/*
 * Edits which services of the two platforms are in use, and the accounts for them. Load fills the
 * form at the end of construction. btnGravarClick checks the texts, writes the switches and both
 * accounts in one transaction, and then adds to its message what RefusePlatformAddress says of the
 * services that are ticked. The form stays open after saving.
 */
#include "atcomm/einvoice/screens/integracoesfaturaeletronicaconfigdlg.h"

#include "atcomm/einvoice/platforms/platformcall.h"
#include "atcomm/einvoice/platforms/platformsettings.h"
#include "atcomm/einvoice/screens/linetexts.h"
#include "frame/forms/glyphs.h"
#include "platform/database/database.h"

// The echo mode is the only record of whether the password is shown. The field is also the context
// of the connection, so the connection ends with it.
static void MaskPassword(QLineEdit *password, QToolButton *eye)
{
    password->setEchoMode(QLineEdit::Password);
    LoadResGlyph(eye, "view");
    eye->setToolTip("Mostrar ou esconder a password");
    QObject::connect(eye, &QToolButton::clicked, password, [password, eye] {
        // Read before the mode changes: a masked field gives true, becomes readable and gets the
        // "hide" glyph, and the next click turns it back.
        const bool reveal = password->echoMode() == QLineEdit::Password;
        password->setEchoMode(reveal ? QLineEdit::Normal : QLineEdit::Password);
        LoadResGlyph(eye, reveal ? "hide" : "view");
    });
}

TIntegracoesFaturaEletronicaConfigDlg::TIntegracoesFaturaEletronicaConfigDlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Configurar integrações fatura eletrónica");
    for (QLineEdit *edit : {edSaphetyUser, edSaphetyPassword, edMulticertUser, edMulticertPassword})
        edit->setMaxLength(100);
    MaskPassword(edSaphetyPassword, imgPasswordSaphety);
    MaskPassword(edMulticertPassword, imgPasswordMuticert);
    LoadResGlyph(btnGravar, "save");
    LoadResGlyph(btnSair, "exit");
    BuildLayout();
    SetDefaultButton(btnGravar);
    SetCancelButton(btnSair);
    connect(btnGravar, &QPushButton::clicked, this, &TIntegracoesFaturaEletronicaConfigDlg::btnGravarClick);
    connect(btnSair, &QPushButton::clicked, this, &TIntegracoesFaturaEletronicaConfigDlg::reject);
    Load();
}

void TIntegracoesFaturaEletronicaConfigDlg::BuildLayout()
{
    SetLayout(Column{
        Group{"Saphety",
              Fields{{"User", edSaphetyUser}, {"Password", Row{Fill(edSaphetyPassword), imgPasswordSaphety}}},
              chkSaphety, chkSaphetyXML, chkSaphetyPDF},
        Group{"Multicert Sign'Stash",
              Fields{{"Alias", edMulticertUser}, {"Password", Row{Fill(edMulticertPassword), imgPasswordMuticert}}},
              chkMulticert, chkMulticertDefault},
        "Os serviços valem para toda a empresa; os dados de acesso são de cada utilizador.",
        Row{Stretch, btnGravar, btnSair},
    });
}

void TIntegracoesFaturaEletronicaConfigDlg::Load()
{
    const TEInvoiceFlags flags = LoadEInvoiceSettings();
    chkSaphety->setChecked(flags.saphety);
    chkSaphetyXML->setChecked(flags.saphetyXml);
    chkSaphetyPDF->setChecked(flags.saphetyPdf);
    chkMulticert->setChecked(flags.multicert);
    chkMulticertDefault->setChecked(flags.multicertDefault);

    // No user is named here: as the note on the form says, the accounts belong to each user, while
    // the switches above hold for the whole company.
    const TPlatformAccount saphety = GetPlatformCredentials(Platform::Saphety);
    edSaphetyUser->setText(saphety.user);
    edSaphetyPassword->setText(saphety.password);
    const TPlatformAccount multicert = GetPlatformCredentials(Platform::Multicert);
    edMulticertUser->setText(multicert.user);
    edMulticertPassword->setText(multicert.password);
}

void TIntegracoesFaturaEletronicaConfigDlg::btnGravarClick()
{
    if (const TVerdict refusal = CheckLineTexts(*this)) {
        ShowRefusal(*refusal);
        return;
    }
    TWindowAsk ask(this);
    try {
        // The switches and both accounts are committed together. A database error in one of them
        // skips Commit, and the early return keeps MarkSaved from being reached.
        TTransaction transaction;
        SaveEInvoiceSettings({.saphety = chkSaphety->isChecked(),
                              .saphetyPdf = chkSaphetyPDF->isChecked(),
                              .saphetyXml = chkSaphetyXML->isChecked(),
                              .multicert = chkMulticert->isChecked(),
                              .multicertDefault = chkMulticertDefault->isChecked()});
        // Spaces around the user name are dropped, so " user1 " is stored as "user1". The password
        // is kept exactly as typed, since a space may belong to it.
        SetPlatformCredentials(Platform::Saphety, {edSaphetyUser->text().trimmed(), edSaphetyPassword->text()});
        SetPlatformCredentials(Platform::Multicert, {edMulticertUser->text().trimmed(), edMulticertPassword->text()});
        transaction.Commit();
    } catch (const EDatabaseError &error) {
        ask.Tell(error.Text(), TAsk::Tone::Error);
        return;
    }
    MarkSaved();

    // What follows cannot undo the saving: an objection to a platform's address is only told along
    // with the confirmation. A service that is not ticked is not asked about.
    QStringList said{"Informação gravada."};
    if (chkSaphety->isChecked())
        said << RefusePlatformAddress(Platform::Saphety);
    if (chkMulticert->isChecked())
        said << RefusePlatformAddress(Platform::Multicert);
    // Empty answers would leave blank paragraphs in the joined text. With both services ticked and
    // no objection, only the first sentence remains.
    said.removeAll(QString());
    ask.Tell(said.join("\r\r"), TAsk::Tone::Information);
}

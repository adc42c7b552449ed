/*
 * Lets the user say where the database is and closes with mrOk only after connecting to it. The
 * constructor fills the fields from the login it is given and ties the buttons to their actions.
 * Connect() gathers the fields into m_login, tries them on TDatabase::Main() and may create a
 * missing database; after a failure the dialog stays open for correction.
 */
#include "frame/start/databaselocationdlg.h"

#include "frame/dialogs/filechooser.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/database/createdatabase.h"
#include "platform/forms/waitcursor.h"

TDatabaseLocationDlg::TDatabaseLocationDlg(const TDatabaseLogin &login, QWidget *owner)
    : TGrlForm(owner), m_knownPassword(login.password)
{
    setWindowTitle("Localização da base de dados");
    SetLayout(Column{
        "Neste computador: o ficheiro. Num servidor Firebird: o nome do servidor, dois pontos e o ficheiro.",
        Fields{
            {"Base de dados", Row{Fill(edDatabase), btFile}},
            {"Utilizador do servidor", edUser},
            {"Password do servidor", edPassword},
        },
        Row{Stretch, btOk, btCancel},
    });
    edDatabase->setMinimumWidth(340);
    edDatabase->setPlaceholderText("servidor:/dados/empresa.fdb");
    edDatabase->setText(login.database);
    edUser->setText(login.user);
    edPassword->setEchoMode(QLineEdit::Password);
    if (!m_knownPassword.isEmpty())
        edPassword->setPlaceholderText("(a da instalação)");

    // Only a server asks who opens its databases.
    const auto showServer = [this] {
        for (QLineEdit *edit : {edUser, edPassword})
            edit->setEnabled(TDatabase::IsRemotePath(edDatabase->text().trimmed()));
    };
    connect(edDatabase, &QLineEdit::textChanged, this, showServer);
    // The text was set before the signal was connected, so the first state of the two fields has
    // to be set by hand.
    showServer();
    connect(btFile, &QPushButton::clicked, this, [this] {
        const QString name =
            ChooseFileToOpen({.title = "Base de dados", .filter = "Firebird (*.fdb *.gdb)", .owner = this});
        // A cancelled choice leaves the typed location alone. A chosen file changes the text,
        // which also updates the server fields.
        if (!name.isEmpty())
            edDatabase->setText(name);
    });
    LoadResGlyph(btFile, "open");
    LoadResGlyph(btOk, "ok");
    LoadResGlyph(btCancel, "cancel");
    SetDefaultButton(btOk);
    connect(btOk, &QPushButton::clicked, this, &TDatabaseLocationDlg::Connect);
    connect(btCancel, &QPushButton::clicked, this, &TDatabaseLocationDlg::reject);
}

void TDatabaseLocationDlg::Connect()
{
    // An empty password field stands for the known password, as its placeholder says, whatever
    // user name is entered.
    m_login = {.database = edDatabase->text().trimmed(),
               .user = edUser->text().trimmed(),
               .password = edPassword->text().isEmpty() ? m_knownPassword : edPassword->text()};
    if (m_login.database.isEmpty()) {
        ShowRefusal({"Indicar a localização da base de dados.", "edDatabase"});
        return;
    }
    try {
        // The inner block deals only with a missing database. What it throws again, and failures
        // while creating or reconnecting, reach the outer handler, because a handler does not
        // catch what its own block's handlers raise.
        try {
            const TWaitCursor wait;
            TDatabase::Main().Connect(m_login);
        } catch (const EDatabaseError &error) {
            if (error.GetKind() != EDatabaseError::NotFound)
                throw;
            if (ShowGrlMessage(error.Text() + "\r\rCriar uma base de dados nova nesta localização?",
                               GrlKind::Confirmation, gbYes | gbNo | gbEnterNo, {.owner = this})
                != mrYes)
                return;
            const TWaitCursor wait;
            CreateDatabase(m_login);
            TDatabase::Main().Connect(m_login);
        }
        // The connection stays open for the caller, which need not connect again.
        CloseWith(mrOk);
    } catch (const EDatabaseError &error) {
        ShowGrlMessage("Erro na ligação à base de dados.\r\r[" + error.Text() + "]", GrlKind::Error, gbOk,
                       {.owner = this});
    }
}

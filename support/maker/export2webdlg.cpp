/*
 * Runs the dialog that sends the catalogue in three steps: write the files, pack them into one
 * archive, upload it by FTP. SendCatalogue opens the dialog once the account's settings are
 * complete; tbExpClick then calls Send and hands its result to TellDone. Errors travel as
 * exceptions from the steps up to tbExpClick, the one place that words them for the user. The
 * steps share one progress window, whose cancel button reaches them through the value that their
 * callbacks return.
 */
#include "support/maker/export2webdlg.h"

#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/forms/progress.h"
#include "frame/start/session.h"
#include "frame/start/startup.h"
#include "platform/files/archive.h"
#include "platform/files/outputfile.h"
#include "platform/system/installation.h"
#include "platform/system/shell.h"

#include <QTemporaryDir>

static constexpr const char *DiskError = "Erro ao enviar.\r(erro de escrita no disco)";
static constexpr int NamedPictures = 10;

// The closing advice for a failed transfer, chosen by the kind of error. It begins with two line
// breaks because tbExpClick appends it straight to the error's own text.
static QString Advice(const ETransferError &error)
{
    switch (error.GetKind()) {
    case ETransferError::NoTls:
        return "\r\rContacte os serviços da Orvik. Para enviar mesmo assim, com a senha e os dados desprotegidos, "
               "indique SemTLS=1 na secção [Catalogo] de settings.ini.";
    case ETransferError::Login:
        return "\r\rCorrija \"Utilizador\" e \"Senha\" na secção [Catalogo] de settings.ini, na pasta " + DataFolder()
               + ".";
    default: return "\r\rSe o erro se repetir, contacte os serviços da Orvik.";
    }
}

void SendCatalogue(QWidget *owner)
{
    const TCatalogueAccount account = ReadCatalogueAccount();
    // Checked before the dialog exists, so nobody chooses a price list for a sending that cannot
    // start.
    if (const QStringList missing = MissingCatalogueSettings(account); !missing.isEmpty()) {
        ShowGrlMessage("O envio para o Centro Nova não está configurado. Falta indicar:\r\r- " + missing.join(";\r- ")
                       + ".\r\rEstes ficheiros ficam na pasta " + DataFolder()
                       + ". Os dados são fornecidos pelos serviços da Orvik.");
        return;
    }
    TExport2Web(account, owner).ShowModal();
}

TExport2Web::TExport2Web(const TCatalogueAccount &account, QWidget *owner) : TGrlForm(owner), m_account(account)
{
    setWindowTitle("Centro Nova");
    SetLayout(Column{
        lbPergunta,
        Make<QLabel>("lbMarca", "Na ficha do artigo, é a opção \"No catálogo web\"."),
        Fields{{"Preço a enviar:", Precario}},
        Row{Stretch, tbExp, tbFech},
    });
    // Each entry shows the description and carries the ID_PRECO as its data, which Send reads
    // back.
    for (const TRow &list : ReadRows("SELECT PRECO_DESCRICAO, ID_PRECO FROM PRECARIO"
                                     " WHERE ID_EMPRESA = :EMPRESA ORDER BY ID_PRECO",
                                     {{"EMPRESA", CurrentCompanyId()}}))
        Precario->addItem(list.Text("PRECO_DESCRICAO"), list.Int("ID_PRECO"));
    if (Precario->count() == 0)
        Precario->setPlaceholderText("A empresa não tem preçários");
    // With no price list there would be no ID to send, so the button that leads to Send stays off.
    tbExp->setEnabled(Precario->count() > 0);
    tbExp->setToolTip("Enviar dados");
    tbFech->setToolTip("Fechar Janela");
    LoadResGlyph(tbExp, "send");
    LoadResGlyph(tbFech, "cancel");
    SetDefaultButton(tbExp);
    SetAsksBeforeDiscarding(false);
    connect(tbExp, &QPushButton::clicked, this, &TExport2Web::tbExpClick);
    connect(tbFech, &QPushButton::clicked, this, &TExport2Web::reject);
}

void TExport2Web::tbExpClick()
{
    // Both buttons go off for the length of the sending, so that a second click can neither start
    // another one nor close the dialog under it. They are not switched on again, because the
    // dialog closes afterwards.
    tbExp->setEnabled(false);
    tbFech->setEnabled(false);
    // Runs when the method is left, after any message below, so the dialog closes with mrOk on
    // success, error and cancellation alike.
    const auto leave = qScopeGuard([this] { CloseWith(mrOk); });
    try {
        // Send has returned by the time TellDone starts, so its progress window and temporary
        // folder are already gone when the message appears.
        TellDone(Send());
    } catch (const EOutputError &) {
        ShowGrlMessage(DiskError, GrlKind::Error);
    } catch (const EArchiveError &error) {
        // An archive error shares the kinds of ETransferError, and handlers are tried in order, so
        // this one has to stay ahead of the next. A cancellation is the user's own wish and gets
        // no message.
        if (error.GetKind() != ETransferError::Cancelled)
            ShowGrlMessage(DiskError, GrlKind::Error);
    } catch (const ETransferError &error) {
        if (error.GetKind() != ETransferError::Cancelled)
            ShowGrlMessage("Erro de ligação ao Centro Nova.\r\r" + error.Text() + Advice(error), GrlKind::Information);
    }
}

TCatalogueFiles TExport2Web::Send()
{
    TProgress progress("Total:", "Em curso:", TProgress::CanCancel);
    // The folder is deleted with its content when this object dies, also when a step raises. It is
    // declared after the progress window and so goes first, while the last title can still be
    // read.
    const QTemporaryDir folder(GetSessionTempDir() + "/Exp_XXXXXXXX");
    if (!folder.isValid())
        throw EOutputError(folder.errorString());
    // Gives a step its share of the total bar. Halfway through the packing, which has 57 to 71,
    // the total stands at 57 + 14 * 50 / 100 = 64 while the current bar shows 50. The title
    // changes as soon as stage is called, just before the step starts. The returned callback
    // answers false once the user cancels, and an unknown total counts as 0 percent.
    const auto stage = [&progress](const char *title, int from, int to) {
        progress.SetTitle(title);
        return [&progress, from, to](qint64 done, qint64 total) {
            const int percent = total > 0 ? int(done * 100 / total) : 0;
            progress.Step(from + (to - from) * percent / 100);
            progress.StepCurrent(percent);
            return !progress.Cancelled();
        };
    };

    const TCatalogueFiles files =
        WriteCatalogue(folder.path(), Precario->currentData().toInt(), stage("A criar ficheiros para envio...", 0, 57));
    QList<TArchiveFile> members;
    for (const QString &path : files.paths)
        members.append({path});
    const QString zipName = m_account.name + ".zip";
    CreateArchive(folder.filePath(zipName), members, stage("A compactar ficheiros para envio...", 57, 71));
    UploadFtp(m_account.login, folder.filePath(zipName), zipName, stage("A enviar dados...", 71, 100));
    progress.SetTitle("A remover ficheiros temporários...");
    // The paths in this result lead to files that are deleted on return; TellDone uses just the
    // list of unreadable pictures.
    return files;
}

void TExport2Web::TellDone(const TCatalogueFiles &files)
{
    QString text = "Exportação concluída.";
    const QStringList &unread = files.unreadPictures;
    // Names ten pictures at most, to keep the message readable: with twelve unread, ten names are
    // followed by ", ...".
    if (!unread.isEmpty())
        text += "\r\rNão foram enviadas estas imagens, que não se conseguem ler: "
                + unread.mid(0, NamedPictures).join(", ") + (unread.size() > NamedPictures ? ", ..." : ".");
    // The upload alone does not update the catalogue; this page does. If it cannot be opened, the
    // user gets the address to open by hand.
    if (!OpenAddress(m_account.commandPage))
        text += "\r\rPara atualizar o catálogo falta abrir este endereço:\r" + m_account.commandPage;
    ShowGrlMessage(text, GrlKind::Information);
}

/*
 * Runs what the delivery dialogs share: showing how far a document's delivery has come, and
 * sending, refreshing, resending and cancelling it. The send and resend buttons go through Work,
 * which locks the form, loads the state, runs Process or Resend and unlocks the form. A derived
 * dialog supplies CheckRecipient and Prepare, and may extend the other steps. m_cancelled links
 * the cancel button to the progress callback of the transfer.
 */
#include "atcomm/einvoice/screens/saphetydlg.h"

#include "documents/print/printtexts.h"
#include "frame/company/numbering.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/files/outputfile.h"

#include <QScopeGuard>

// A status that is not known here is shown as the network calls it.
static QString StatusWord(const QString &status)
{
    static const QHash<QString, QString> words{{"Queued", "Em espera"},   {"Running", "Em curso"},
                                               {"Sent", "Enviado"},       {SaphetyStatus::Received, "Recebido"},
                                               {"Rejected", "Rejeitado"}, {SaphetyStatus::Error, "Erro"}};
    return words.value(status, status);
}

// The first match wins: a failure hides everything else, and the request's status shows only while
// it has neither failed nor finished. Sent without any status yet reads as still unknown.
static QString StateText(const TDeliveryState &state)
{
    if (state.Failed())
        return "Erro ao processar, poderá ser necessário corrigir e reenviar.";
    if (state.Finished())
        return "Documento processado por Saphety. Estado de integração: " + StatusWord(state.integrationStatus);
    if (!state.requestStatus.isEmpty())
        return "Documento a ser processado por Saphety. Estado: " + StatusWord(state.requestStatus);
    return state.WasSent() ? "Documento enviado para a Saphety. Estado ainda desconhecido." : "Por enviar";
}

// The document has to exist, because value() raises without a header. The callback reads
// m_cancelled at each call, so it answers false from the moment the user cancels.
TSaphetyDlg::TSaphetyDlg(int docCode, TSaphetyKind kind, QWidget *owner)
    : TGrlForm(owner)
    , m_doc(LoadClientDocHeader(docCode).value())
    , m_delivery(docCode, kind, [this](qint64, qint64) { return !m_cancelled; })
{
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    // Both show what others have written.
    for (QLabel *label : {lblDocumento, lblSaphetyEstado}) {
        // Left to itself, a QLabel would take a name such as "<b>X</b>" for rich text.
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
    }
    lblDocumento->setText(DocTypeName(m_doc.type) + ' ' + FormatDocNumber(m_doc.issue.number) + " - " + m_doc.name);
    lblDocumento->setStyleSheet("font-weight: 600;");
    lblSaphetyEstado->setMinimumSize(600, 2 * fontMetrics().lineSpacing());
    LoadResGlyph(btnReenviar, "send");
    LoadResGlyph(btnDetalheErros, "warning");
    LoadResGlyph(btnDetalheChaves, "information");
    LoadResGlyph(btnCancelar, "cancel");
    LoadResGlyph(btnSair, "exit");
    SetDefaultButton(btnProcessar);
    SetCancelButton(btnSair);
    SetAsksBeforeDiscarding(false);

    connect(btnProcessar, &QPushButton::clicked, this, [this] { Work([this] { return Process(); }); });
    connect(btnReenviar, &QPushButton::clicked, this, [this] { Work([this] { return Resend(); }); });
    connect(btnDetalheErros, &QPushButton::clicked, this, [this] {
        ShowGrlMessage(m_delivery.Errors(), GrlKind::Information, gbOk,
                       {.caption = "Erros - Pode ser necessário contatar Saphety", .owner = this});
    });
    connect(btnDetalheChaves, &QPushButton::clicked, this, &TSaphetyDlg::ShowDetails);
    // Only sets the flag; the work goes on until the progress callback is next asked.
    connect(btnCancelar, &QPushButton::clicked, this, [this] { m_cancelled = true; });
    connect(btnSair, &QPushButton::clicked, this, &TSaphetyDlg::reject);
}

// The constructor does not call this, so each derived dialog does it in its own, handing over the
// widgets it adds.
void TSaphetyDlg::BuildLayout(const LayoutItem &own)
{
    SetLayout(Column{
        lblDocumento,
        Fill(lblSaphetyEstado),
        own,
        Row{btnDetalheChaves, btnDetalheErros, Stretch, btnProcessar, btnReenviar, btnCancelar, btnSair},
    });
}

// Not done in the constructor, where the ShowState and SetWorking of the derived dialog would not
// be called yet.
void TSaphetyDlg::OnShow()
{
    SetWorking(false);
}

// While Work is running it still uses the members, so the dialog must not go away under it.
bool TSaphetyDlg::OnCloseQuery()
{
    return !m_working;
}

void TSaphetyDlg::ShowState()
{
    const TDeliveryState &state = m_delivery.State();
    lblSaphetyEstado->setText(StateText(state));
    btnProcessar->setText(state.WasSent() ? "&Refrescar estado" : "&Enviar");
    LoadResGlyph(btnProcessar, state.WasSent() ? "refresh" : "send");
    btnReenviar->setVisible(state.Failed());
    btnDetalheErros->setVisible(!m_delivery.Errors().isEmpty());
    btnDetalheChaves->setVisible(state.WasSent() || !state.documentId.isEmpty());
    btnProcessar->setFocus();
}

void TSaphetyDlg::SetWorking(bool working)
{
    m_working = working;
    // Cleared at the start and at the end, so that an earlier cancel does not stop the next
    // transfer.
    m_cancelled = false;
    for (QPushButton *button : {btnProcessar, btnReenviar, btnDetalheErros, btnDetalheChaves, btnSair})
        button->setEnabled(!working);
    btnCancelar->setVisible(working);
    btnSair->setVisible(!working);
    SetCancelButton(working ? btnCancelar : btnSair);
    // After the buttons are enabled, since ShowState puts the focus on btnProcessar, and a derived
    // one may disable btnReenviar again.
    if (working)
        lblSaphetyEstado->setText("A trabalhar...");
    else
        ShowState();
}

void TSaphetyDlg::Work(const std::function<TVerdict()> &work)
{
    TVerdict refusal;
    try {
        SetWorking(true);
        // The guard ends with the try block, so after an exception the form is unlocked and shows
        // its state before the message appears.
        const auto rest = qScopeGuard([this] { SetWorking(false); });
        // Loaded anew at each click, so that the work decides on the current state and not on what
        // the form was showing.
        m_delivery.LoadState();
        refusal = work();
    } catch (const EDatabaseError &error) {
        refusal = {error.Text()};
    } catch (const EOutputError &error) {
        refusal = {error.Text()};
    }
    // A refusal with an empty text ends the work without a message.
    if (refusal && !refusal->text.isEmpty())
        ShowGrlMessage(refusal->text, GrlKind::Error, gbOk, {.owner = this});
}

// The recipient matters only for a submission, so refreshing a document that was sent skips the
// check. Prepare is handed over as a function and does not run at this point.
TVerdict TSaphetyDlg::Process()
{
    if (!m_delivery.State().WasSent()) {
        if (const TVerdict refusal = CheckRecipient())
            return refusal;
    }
    return m_delivery.Process([this] { return Prepare(); });
}

TVerdict TSaphetyDlg::Resend()
{
    // Has to come first, because Process asks the state whether the document was sent.
    m_delivery.ForgetFailedRequest();
    return Process();
}

// Read from the client's record at each call, so a corrected address counts at the next attempt. A
// client without one gives an empty text, which the callers test for.
QString TSaphetyDlg::ClientEmail() const
{
    return ReadValue("SELECT EMAIL FROM CLIENTES WHERE CODIGO_CLIENTE = :CLIENTE", {{"CLIENTE", m_doc.client}})
        .toString()
        .trimmed();
}

// An id that is empty is left out together with its moment, and an id without a valid moment is
// shown alone.
void TSaphetyDlg::ShowDetails()
{
    QStringList parts;
    const auto add = [&parts](const QString &caption, const QString &id, const QDateTime &moment) {
        if (!id.isEmpty())
            parts << caption + id + (moment.isValid() ? "\rData/hora: " + moment.toString("yyyy-MM-dd hh:mm:ss") : "");
    };
    const TDeliveryState &state = m_delivery.State();
    add("Request ID: ", state.requestId, state.requested);
    add("Document ID: ", state.documentId, state.finished);
    ShowGrlMessage(parts.join("\r\r"), GrlKind::Information, gbOk, {.caption = "Detalhes", .owner = this});
}

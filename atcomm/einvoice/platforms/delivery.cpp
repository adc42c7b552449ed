/*
 * Takes one document through Saphety and keeps its progress in DOC_CAB_CLI_EXTRA, with separate
 * columns for the PDF. Process logs in, submits the document unless the stored state says that it
 * was sent, and then refreshes that state, so it can be called again until the delivery is
 * finished. Each step is saved as soon as its answer is there, and m_state mirrors the row.
 * Transfer errors end as refusals with a text for the user.
 */
#include "atcomm/einvoice/platforms/delivery.h"

#include "certification/ataccess.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"

// In the order of TDeliveryState.
static QStringList Columns(TSaphetyKind kind)
{
    if (kind == TSaphetyKind::Pdf) {
        return {"SAPHETY_REQ_PDF_ID", "SAPHETY_REQ_PDF_STATUS", "SAPHETY_REQ_PDF_DT",
                "SAPHETY_DOC_PDF_ID", "SAPHETY_DOC_PDF_STATUS", "SAPHETY_DOC_PDF_DT"};
    }
    return {"SAPHETY_REQUEST_ID",  "SAPHETY_REQUEST_STATUS",     "SAPHETY_REQUEST_DT",
            "SAPHETY_DOCUMENT_ID", "SAPHETY_INTEGRATION_STATUS", "SAPHETY_DOCUMENT_DT"};
}

static TRefusal Failure(const QString &what, const ETransferError &error)
{
    // A cancelled transfer is still a refusal, but one without a text to show.
    return {error.GetKind() == ETransferError::Cancelled ? QString() : what + "\r\r" + error.Text()};
}

TDelivery::TDelivery(int docCode, TSaphetyKind kind, const TTransferProgress &progress)
    : m_docCode(docCode), m_kind(kind), m_client(progress)
{
    LoadState();
}

void TDelivery::LoadState()
{
    const auto row =
        ReadRow("SELECT " + Columns(m_kind).join(", ") + " FROM DOC_CAB_CLI_EXTRA WHERE CODIGO_DOCUMENTO = :DOC",
                {{"DOC", m_docCode}});
    m_state = {};
    if (row) {
        m_state = {row->At(0).toString(), row->At(1).toString(), row->At(2).toDateTime(),
                   row->At(3).toString(), row->At(4).toString(), row->At(5).toDateTime()};
    }
}

void TDelivery::SaveState(TDeliveryState state)
{
    // The times belong to the ids: a time is set when its id changes, and a refresh that brings
    // the same id again keeps the first one.
    if (state.requestId != m_state.requestId)
        state.requested = ServerNow();
    if (state.documentId != m_state.documentId)
        state.finished = ServerNow();
    TTransaction transaction;
    // An edit of the document writes the buyer's references into the same row, under this lock.
    LockRow("DOC_CAB_CLI", "CODIGO_DOCUMENTO", m_docCode);
    // Makes the row if there is none. In an existing one only the columns of this kind change, so
    // the other kind's progress and the buyer's references stay.
    ExecSQL("UPDATE OR INSERT INTO DOC_CAB_CLI_EXTRA (CODIGO_DOCUMENTO, " + Columns(m_kind).join(", ")
                + ") VALUES (:DOC, :REQUEST, :STATUS, :REQUESTED, :DOCUMENT, :INTEGRATION, :FINISHED)"
                + " MATCHING (CODIGO_DOCUMENTO)",
            {{"DOC", m_docCode},
             {"REQUEST", state.requestId},
             {"STATUS", state.requestStatus},
             {"REQUESTED", state.requested},
             {"DOCUMENT", state.documentId},
             {"INTEGRATION", state.integrationStatus},
             {"FINISHED", state.finished}});
    transaction.Commit();
    // Only after the commit, so that when the database raises an error the object still holds the
    // state from before.
    m_state = state;
}

TVerdict TDelivery::LogIn()
{
    if (m_client.HasToken())
        return {};
    const TPlatformAccount account = GetPlatformCredentials(Platform::Saphety);
    if (!account.IsComplete()) {
        return TRefusal{(m_kind == TSaphetyKind::Pdf
                             ? "Necessário preencher User e Password de Saphety para acesso a serviços Saphety."
                             : "Necessário preencher User e Password Saphety para acesso a serviços Saphety.")
                        + WhereAccountsAre};
    }
    try {
        m_client.SaphetyGetToken(account);
        return {};
    } catch (const ETransferError &error) {
        TRefusal refusal = Failure("Não foi possivel obter token para comunicação com a Saphety.", error);
        if (!m_client.Errors().isEmpty())
            refusal.text += WhereAccountsAre;
        return refusal;
    }
}

TVerdict TDelivery::Submit(const TSubmission &submission)
{
    // Of two workstations that send one document, the second would store the refusal of a duplicate over the first's
    // id.
    const auto lock = BloquearComunicacao("SaphetyLock_" + QString::number(CurrentCompanyId()));
    if (!lock)
        return TRefusal{"Outro posto está a enviar um documento para a Saphety.\r\rVoltar a tentar daqui a pouco."};
    // Read again under the lock, since another workstation may have sent the document after this
    // object was made. That counts as success, and the submission is not called.
    LoadState();
    if (m_state.WasSent())
        return {};
    try {
        TDeliveryState sent = m_state;
        sent.requestId = submission(m_client);
        // The id is stored before the lock is given up. Without it the next attempt would take the
        // document for unsent and submit it a second time.
        SaveState(sent);
        return {};
    } catch (const ETransferError &error) {
        // In these three cases no answer came, which does not prove that the request failed to
        // arrive, so the text asks the user to look before sending again.
        const bool unanswered =
            std::set{ETransferError::Cancelled, ETransferError::NoConnection, ETransferError::TimedOut}.contains(
                error.GetKind());
        // What follows its first line is for technicians, and in English.
        return TRefusal{"Erro ao enviar documento para a Saphety.\r\r" + error.Text().section('\r', 0, 0)
                        + (unanswered ? "\r\rO documento fica por enviar, mas pode ter chegado: confirmar na Saphety "
                                        "antes de o enviar de novo."
                                      : "")};
    }
}

// Asks in two stages: first what became of the request, then, if that has finished, how the
// integration stands. The first answer is saved before the second question, so that an error there
// does not lose the document's id. Once finished and with an id, later calls skip the first stage.
// Transfer errors pass through to the caller.
void TDelivery::Refresh()
{
    if (!m_state.Finished() || m_state.documentId.isEmpty()) {
        const TSaphetyClient::TResult result = m_client.SaphetyRequestResult(m_kind, m_state.requestId);
        TDeliveryState answered = m_state;
        answered.requestStatus = result.status;
        answered.documentId = result.documentId;
        SaveState(answered);
    }
    if (m_state.Finished()) {
        TDeliveryState delivered = m_state;
        delivered.integrationStatus = m_client.SaphetyIntegrationStatus(m_state.documentId);
        SaveState(delivered);
    }
}

TVerdict TDelivery::Process(const TPrepare &prepare)
{
    if (const TVerdict refusal = LogIn())
        return refusal;
    if (!m_state.WasSent()) {
        // The document is prepared only after the login has succeeded and only if it was not sent
        // yet. An empty function means that there is nothing to submit, and ends in a refusal
        // without text.
        const TSubmission submission = prepare();
        if (!submission)
            return TRefusal{};
        if (const TVerdict refusal = Submit(submission))
            return refusal;
    }
    try {
        Refresh();
        return {};
    } catch (const ETransferError &error) {
        return Failure("Erro ao refrescar estado.", error);
    }
}

void TDelivery::ForgetFailedRequest()
{
    // Clears the ids and statuses of this kind, so that Process can submit the document anew. A
    // request that has not failed is left untouched.
    if (m_state.Failed())
        SaveState({.requested = m_state.requested, .finished = m_state.finished});
}

TVerdict TDelivery::SendToMore(const QStringList &emails, QString &sentTo)
{
    if (const TVerdict refusal = LogIn())
        return refusal;
    try {
        // Relies on the document id in m_state and does not ask for it, so a refresh must have
        // brought one before.
        sentTo = m_client.SaphetySendNotifications(m_state.documentId, emails);
        return {};
    } catch (const ETransferError &error) {
        return Failure("Erro ao enviar documento para a Saphety.", error);
    }
}

#pragma once

#include "atcomm/einvoice/platforms/saphety.h"
#include "frame/ask.h"

// How far the network has come with a document, as DOC_CAB_CLI_EXTRA keeps it.
struct TDeliveryState
{
    QString requestId = {};
    QString requestStatus = {};
    QDateTime requested = {};  // when the id changed
    QString documentId = {};
    QString integrationStatus = {};
    QDateTime finished = {};  // when the id changed

    bool WasSent() const { return !requestId.isEmpty(); }
    bool Failed() const { return requestStatus == SaphetyStatus::Error; }
    bool Finished() const { return requestStatus == SaphetyStatus::Finished; }
    bool Received() const { return Finished() && integrationStatus == SaphetyStatus::Received; }
};

// Takes one document through the network, step by step as the user asks. Each answer is stored as it comes; a step that
// fails stores nothing.
class TDelivery
{
public:
    // Hands the document to the network and answers the request id.
    using TSubmission = std::function<QString(TSaphetyClient &client)>;
    // Makes what is to be sent. Nothing when the user was told why it cannot be.
    using TPrepare = std::function<TSubmission()>;

    TDelivery(int docCode, TSaphetyKind kind, const TTransferProgress &progress = {});

    const TDeliveryState &State() const { return m_state; }
    const QString &Errors() const { return m_client.Errors(); }
    // Another workstation may have gone on with the document.
    void LoadState();

    // Submits what was not sent, asks for the result of a request that is not finished, and reads the delivery of one
    // that is; each as far as the step before allows.
    [[nodiscard]] TVerdict Process(const TPrepare &prepare);
    // Lets a request that ended in an error be submitted anew.
    void ForgetFailedRequest();
    // A PDF file that was received goes to further addresses; sentTo gets the network's word on them.
    [[nodiscard]] TVerdict SendToMore(const QStringList &emails, QString &sentTo);

private:
    TVerdict LogIn();
    TVerdict Submit(const TSubmission &submission);
    void Refresh();
    void SaveState(TDeliveryState state);

    int m_docCode;
    TSaphetyKind m_kind;
    TSaphetyClient m_client;
    TDeliveryState m_state;
};

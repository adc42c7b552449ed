#pragma once

#include "atcomm/einvoice/platforms/platformsettings.h"
#include "platform/network/transfer.h"

#include <QJsonValue>
#include <QStringList>

// What the network is handed: an electronic invoice for the buyer's system, or a PDF file to send by e-mail.
enum class TSaphetyKind { EInvoice, Pdf };

namespace SaphetyStatus {
inline const QString Finished = "Finished";
inline const QString Error = "Error";
inline const QString Received = "Received";  // of a document, not of a request
}  // namespace SaphetyStatus

// The calls of the Saphety delivery network. It works later: a submission gets a request id, and a finished request
// names the document whose delivery can be followed. Each call raises ETransferError when it is refused or fails.
class TSaphetyClient
{
public:
    explicit TSaphetyClient(const TTransferProgress &progress = {}) : m_progress(progress) {}

    void SaphetyGetToken(const TPlatformAccount &account);
    // No longer once the network has refused it.
    bool HasToken() const { return !m_token.isEmpty(); }

    // These answer the request id.
    QString SaphetySendDocument(const QString &docKind, const QString &issuerVAT, const QByteArray &xml);
    QString SaphetySendPdf(const QString &pdfFile, const QStringList &emails);

    struct TResult
    {
        QString status;
        QString documentId = {};  // when it is finished
    };
    TResult SaphetyRequestResult(TSaphetyKind kind, const QString &requestId);
    QString SaphetyIntegrationStatus(const QString &documentId);
    // Answers the addresses as the network names them.
    QString SaphetySendNotifications(const QString &documentId, const QStringList &emails);

    // What the network has objected to in the last call, in its own words; empty when nothing.
    const QString &Errors() const { return m_errors; }

private:
    QJsonValue Call(const QString &path, const QByteArray &contentType = {}, const QByteArray &body = {});

    TTransferProgress m_progress;
    QString m_token;
    QString m_errors;
};

// How the network calls a document type; empty for those that it does not take.
QString SaphetyDocKind(int docType);
// The addresses of a text that parts them by "," or ";".
QStringList SplitEmails(const QString &text);

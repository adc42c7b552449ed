#pragma once

#include "support/requests/supportservice.h"
#include "support/requests/supportstore.h"

// Told what the work is at; the percentage is there when it is known. Answering false ends the work.
using TSupportStatus = std::function<bool(const QString &text, std::optional<int> percent)>;

struct TRequestDraft
{
    int operation = 0;
    QString subject = {};
    QByteArray description = {};  // a stream of the rich-text editor; empty when nothing is written
    QStringList attachments = {};
};

TVerdict CheckRequestDraft(const TRequestDraft &draft);
// Empty when an archive of that many bytes may be sent.
QString RefuseAttachmentSize(qint64 bytes, int limitMegabytes);

// Sends requests and stores them. When the attachments of one fail, sending the same again sends only those.
class TRequestSender
{
public:
    // Answers the request's number; nothing when it did not go, and the user knows why.
    std::optional<int> SendNewRequest(const TRequestDraft &draft, TSupportService &service,
                                      const TSupportStatus &status);
    // For the user, while support has a text without its attachments; otherwise empty.
    QString HalfSentNote() const;

private:
    std::optional<TSupportRequest> m_accepted;
};

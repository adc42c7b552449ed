#pragma once

#include "support/requests/supportservice.h"
#include "support/requests/supportstore.h"

// One line of what a synchronisation found.
struct TCheckLine
{
    QString text;
    int number = 0;  // of the request; 0 for a note, and for one that is not stored
    bool answered = false;
};

// Brings the stored requests up to what the server knows. Each answer is stored as it comes, so an error or a
// cancellation loses none of those before.
class TSynchronisation
{
public:
    TSynchronisation(TSupportService &service, std::function<void(const TCheckLine &)> report);

    void CheckPendingReplies();
    // Copies the requests that this database lacks.
    void SyncRequestList();
    // What the user should not have to find among the lines: validated templates, attachments that are missing.
    const QStringList &Remarks() const { return m_remarks; }

private:
    // False when the others need not be tried.
    bool CheckReply(int number);
    bool TakeRefusal(int number, const TMethodResult &refusal);
    void CopyRequest(int number);
    // "OK" once they are in their folder.
    TMethodResult StoreAttachments(int number);
    void KeepWithoutAttachments(int number, TSupportReply reply);
    void ApplySeals(const TSupportRequest &request);
    QString Place(int number) const;
    void Report(int number, const QString &outcome);

    TSupportService &m_service;
    std::function<void(const TCheckLine &)> m_report;
    QStringList m_remarks;
};

// How many requests have another state at the server than here; nothing when it does not say.
std::optional<int> CountStatusChanges(TSupportService &service);

#pragma once

#include "certification/sending.h"
#include "frame/ask.h"

#include <QDate>

struct TATResult;
struct TClientDoc;

// What a run leaves in the database: its row of LOG_ENV, and each answer in the header of its document.
class TSendingRecord
{
public:
    // Makes the row.
    TSendingRecord(TSendLog log, const QDate &month);

    // Before a request leaves: until its answer is stored the document counts as one whose answer was lost, so that a
    // run that dies leaves a trace. Answers the header to send, or nothing when it needs no sending any more. Refuses
    // when the user gave up waiting for it.
    [[nodiscard]] TVerdict NoteAttempt(int docCode, std::optional<TClientDoc> &toSend) const;
    // The header is the one that was sent. False when the user gave up waiting for it: then only the log has the
    // answer.
    [[nodiscard]] bool RegistarResultadoEnvio(const TClientDoc &sent, const TATResult &result);
    void Close();

    int Processed() const { return m_processed; }
    int Registered() const { return m_registered; }
    int Duplicates() const { return m_duplicates; }
    QString Errors() const { return m_errors; }
    // Whether one of those lines asks anything of the user.
    bool NeedsAttention() const { return m_needsAttention; }

private:
    void Count(const QString &errorLine, const QDateTime &now);

    int m_id;
    int m_processed = 0;
    int m_registered = 0;
    int m_duplicates = 0;
    bool m_needsAttention = false;
    QString m_errors;
    qsizetype m_errorsWritten = 0;
};

#pragma once

#include "certification/sending.h"

#include <QDate>

struct TATResult;
struct TClientDoc;

// What a run leaves in the database: its row of LOG_ENV, and each answer in the header of its document.
class TSendingRecord
{
public:
    // Makes the row.
    TSendingRecord(TSendLog log, const QDate &month);

    // The header is the one that was sent. False when the user gave up waiting for it: then only the log has the
    // answer.
    [[nodiscard]] bool RegistarResultadoEnvio(const TClientDoc &sent, const TATResult &result);
    void Close();

    int Processed() const { return m_processed; }
    int Registered() const { return m_registered; }
    int Duplicates() const { return m_duplicates; }
    QString Errors() const { return m_errors; }

private:
    void Count(const QString &errorLine, const QDateTime &now);

    int m_id;
    int m_processed = 0;
    int m_registered = 0;
    int m_duplicates = 0;
    QString m_errors;
    qsizetype m_errorsWritten = 0;
};

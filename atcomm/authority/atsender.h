#pragma once

#include "certification/atconnection.h"
#include "certification/sending.h"

// Carries requests to the tax authority's service for invoices or for transports, and reads what it says. Their
// addresses are the workstation's settings "AT/Faturas" and "AT/Transportes".

struct TATResult
{
    // What a failure says about the calls that would follow.
    enum class Outlook { Open, Unanswered, LoginRefused };

    int code = SendState::CallFailed;  // for EST_ENV_DIR
    QString message = {};
    QString transportCode = {};
    Outlook outlook = Outlook::Open;
};
TATResult FailedCall(const QString &reason, TATResult::Outlook outlook);

// Why the certificates in the key folder cannot be used today; empty when they can.
QString valid_cert();

class TATSender
{
public:
    // The log tells the service. Raises EDatabaseError when this installation has no certificates for it.
    TATSender(TSendLog log, const TATCredentials &credentials);

    TSendLog Log() const { return m_log; }
    // Why the service cannot be reached; empty when it can.
    QString Unreachable() const;
    // Waits for the answer whatever the user does: a call that was broken off might have registered its document.
    TATResult comunicar_doc_at(const QByteArray &request, const QString &logPath);

private:
    TATResult Call(const QByteArray &request, const QString &logPath);

    TSendLog m_log;
    TATConnection m_connection;
};

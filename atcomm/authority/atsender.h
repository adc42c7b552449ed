#pragma once

#include "certification/atconnection.h"
#include "certification/sending.h"

// Carries requests to the tax authority's service for invoices or for transports, and reads what it says. Their
// addresses are the workstation's settings "AT/Faturas" and "AT/Transportes".

struct TATResult
{
    int code = SendState::CallFailed;  // for EST_ENV_DIR
    TATOutcome outcome = TATOutcome::Unknown;
    QString message = {};
    QString transportCode = {};
    bool hasWarning = false;  // it registered the document, and has something to say against it
};
TATResult FailedCall(const QString &reason, TATOutcome outcome = TATOutcome::Unknown);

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
    TATResult comunicar_doc_at(TATOperation operation, const QByteArray &request, const QString &logPath);

private:
    TSendLog m_log;
    TATConnection m_connection;
};

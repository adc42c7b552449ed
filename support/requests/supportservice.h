#pragma once

#include "frame/ask.h"
#include "support/protocol/zorcom.h"
#include "support/requests/supportidentity.h"

#include <QDateTime>

// The operations of the maker's support service, each with the fields that say who calls. An answer that is neither
// "OK" nor "ERROR" has been told to the user already; what keeps a call from being made raises ETransferError.
class TSupportService
{
public:
    TSupportService(const TSupportIdentity &identity, TAsk &ask, Tzorcom::TWatcher watcher = {});

    const TSupportIdentity &Identity() const { return m_identity; }
    Tzorcom &Connection() { return m_connection; }
    TAsk &Ask() const { return m_ask; }

    TMethodAnswer AskLimit();
    TMethodAnswer SendRequest(int operation, const QString &subject, const QByteArray &description);
    TMethodAnswer SendAttachments(int number, const QString &archive);
    TMethodAnswer AskReply(int number);
    TMethodAnswer FetchAttachments(int number);
    TMethodAnswer ListRequests();
    TMethodAnswer FetchRequest(int number);
    TMethodAnswer ListStates();

private:
    // Fields that the values lack are those of the identity.
    TMethodAnswer CallSupportMethod(const QString &function, const QStringList &fields,
                                    QHash<QString, QString> values = {}, const QString &fileName = {});

    TSupportIdentity m_identity;
    TAsk &m_ask;
    Tzorcom m_connection;
};

// The values inside answers. The readers raise EUnreadable.

// "ddmmyyyyhhnnss"
QDateTime ReadSupportDate(const QString &text);
// Nothing for what is not a whole number above 0.
std::optional<int> ReadRequestNumber(const QString &text);
QByteArray ReadSupportDocument(const QString &text);
QStringList ReadSupportList(const QString &text);

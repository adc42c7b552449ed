#pragma once

#include "platform/network/http.h"
#include "support/protocol/convertdata.h"

#include <QUrl>

// The client of the maker's communication server. The first call opens a session, whose pass phrases encipher all
// values from then on. Calls keep the windows alive while they wait, and raise ETransferError.
class Tzorcom
{
public:
    enum class State { Unknown, Online, Offline, Maintenance };
    // Told often while a transfer runs or waits; answering false ends it. The rate reads "12,50 Kb/s".
    using TWatcher = std::function<bool(int percent, const QString &rate)>;

    explicit Tzorcom(const QUrl &serverUrl, TWatcher watcher = {}, int timeoutSeconds = 30);
    ~Tzorcom();
    Tzorcom(const Tzorcom &) = delete;
    Tzorcom &operator=(const Tzorcom &) = delete;

    // Raises only when the watcher ends it.
    bool CheckServerOnline();
    State GetState() const { return m_state; }
    // Why the server is not online; empty when there is no more to say than that it cannot be reached.
    QString Obstacle() const { return m_obstacle; }

    // With the file that the server sends along, if it does.
    TMethodAnswer CallMethod(const ToData &data, const QString &method, const QString &function);
    TMethodAnswer CallMethodSendFile(const ToData &data, const QString &fileName, const QString &method,
                                     const QString &function);
    // Null when the answer is neither rows nor a refusal.
    std::unique_ptr<TCClientDataSet> SelectDataSet(const QString &table, const QString &fields, const QString &where,
                                                   const QString &order);

    void GenKeys();
    void DelKeys();

private:
    static constexpr int NoSession = -1;

    QByteArray CallText(const ToData &data, const QString &method, const QString &function);
    TMethodAnswer ReadAnswer(const QByteArray &text) const;
    QByteArray PostRequest(const QByteArray &body);
    THttpAnswer Exchange(THttpRequest request);

    QUrl m_serverUrl;
    TWatcher m_watcher;
    int m_timeoutSeconds;
    State m_state = State::Unknown;
    QString m_obstacle;
    int m_sessionId = NoSession;
    QByteArray m_clientKey;
    QByteArray m_serverKey;
};

#pragma once

#include "platform/network/transfer.h"

#include <QList>
#include <QUrl>

struct THttpPart
{
    QByteArray name;
    QByteArray data;
    QString fileName = {};  // the name told to the server; empty = a plain form field
    QByteArray contentType = {};
};

// Requests that name one of these go over the same connection, for as long as the server keeps it open. One that finds
// it closed is sent again over a new one, so the server may get it twice.
class THttpConnection
{
public:
    THttpConnection();
    ~THttpConnection();
    THttpConnection(const THttpConnection &) = delete;
    THttpConnection &operator=(const THttpConnection &) = delete;

    void *Handle() const { return m_handle; }

private:
    void *m_handle;
};

struct THttpRequest
{
    QUrl url;
    QByteArray method = "GET";
    QList<std::pair<QByteArray, QByteArray>> headers = {};
    QByteArray body = {};
    QList<THttpPart> parts = {};      // a multipart form instead of the body
    int timeoutSeconds = 30;          // to connect, and without any data moving
    QString clientCertificate = {};   // PEM file with the certificate and key by which the server knows who calls
    qint64 largestAnswer = 64 << 20;  // bytes, unpacked
    THttpConnection *connection = nullptr;
    bool connectOnly = false;  // to see whether the server is there and trusted; nothing is sent
};

struct THttpAnswer
{
    int status = 0;
    QByteArray body;
    QList<std::pair<QByteArray, QByteArray>> headers;  // names in lower case

    bool Ok() const { return status >= 200 && status < 300; }
    QByteArray Header(const QByteArray &name) const;
};

// Sends a request over HTTP or HTTPS, following redirections, and waits for the answer, whatever its status. Raises
// ETransferError when there is none.
THttpAnswer SendHttp(const THttpRequest &request, const TTransferProgress &progress = {});

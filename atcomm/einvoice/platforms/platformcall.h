#pragma once

#include "platform/network/transfer.h"

#include <QJsonObject>

// A request to one of the platforms, which speak JSON over HTTPS. Their addresses are settings of the workstation:
// "Enderecos/Saphety" and "Enderecos/Multicert".

struct TPlatformCall
{
    QString platform;
    QString path;  // what comes from outside is percent-encoded in it
    QByteArray authorization = {};
    QByteArray contentType = {};  // empty: a GET
    QByteArray body = {};
};

struct TPlatformAnswer
{
    int status = 0;
    QJsonObject json;  // empty when the answer is none

    bool Ok() const { return status >= 200 && status < 300; }
    bool Unauthorised() const { return status == 401; }
    // For an answer that is not what was asked for: what the user can be told of it.
    QString Trouble() const;
};

// What the user has to do before the platform can be called; empty when its address is set.
QString RefusePlatformAddress(const QString &platform);
// Raises ETransferError when no answer comes.
TPlatformAnswer CallPlatform(const TPlatformCall &call, const TTransferProgress &progress);

// Whether it can stand in a header.
bool IsBearerToken(const QString &token);
// With its quotes. The platforms' requests are written by hand because QJsonObject would sort their members.
QByteArray JsonText(const QJsonValue &value);
// Raises EOutputError.
QByteArray FileToBase64(const QString &fileName);

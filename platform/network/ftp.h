#pragma once

#include "platform/network/transfer.h"

struct TFtpLogin
{
    QString host;
    int port = 21;
    QString user;
    QString password;
    bool secure = false;  // insists on TLS; otherwise it is used when the server offers it
};

// Raises ETransferError. It asks for no right but to write that one file: many servers rename nothing over another.
void UploadFtp(const TFtpLogin &login, const QString &localFile, const QString &remoteName,
               const TTransferProgress &progress = {});

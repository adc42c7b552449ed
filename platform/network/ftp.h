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

// Both raise ETransferError. A download that fails leaves no file, an upload takes its final name when it is whole.
void UploadFtp(const TFtpLogin &login, const QString &localFile, const QString &remoteName,
               const TTransferProgress &progress = {});
void DownloadFtp(const TFtpLogin &login, const QString &remoteName, const QString &localFile,
                 const TTransferProgress &progress = {});

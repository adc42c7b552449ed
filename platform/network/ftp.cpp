/*
 * Uploads one local file by FTP with libcurl. UploadFtp opens the file before a connection is
 * tried, Prepare builds a handle with address, login and limits, and RunTransfer gets that handle,
 * for which ReadFile supplies the content. File and handle both belong to UploadFtp and outlive
 * the call of RunTransfer.
 */
#include "platform/network/ftp.h"

#include <QFile>
#include <QUrl>

#include <curl/curl.h>

using TCurl = std::unique_ptr<CURL, decltype(&curl_easy_cleanup)>;

static TCurl Prepare(const TFtpLogin &login, const QString &remoteName)
{
    TCurl curl(curl_easy_init(), curl_easy_cleanup);
    QUrl url;
    url.setScheme("ftp");
    url.setHost(login.host);
    url.setPort(login.port);
    url.setPath("/" + remoteName);
    // curl copies the strings it is given, so these temporaries may end with the line.
    curl_easy_setopt(curl.get(), CURLOPT_URL, url.toEncoded().constData());
    curl_easy_setopt(curl.get(), CURLOPT_PROTOCOLS_STR, "ftp");
    curl_easy_setopt(curl.get(), CURLOPT_USE_SSL, long(login.secure ? CURLUSESSL_ALL : CURLUSESSL_TRY));
    // With TLS 1.3 this curl closes an upload with the server's session tickets unread, and the reset that follows cuts
    // the file short.
    curl_easy_setopt(curl.get(), CURLOPT_SSLVERSION, long(CURL_SSLVERSION_TLSv1_2) | long(CURL_SSLVERSION_MAX_TLSv1_2));
    if (!login.secure) {
        // Whoever could forge a certificate could as well have withheld the offer.
        curl_easy_setopt(curl.get(), CURLOPT_SSL_VERIFYPEER, 0L);
        curl_easy_setopt(curl.get(), CURLOPT_SSL_VERIFYHOST, 0L);
    }
    curl_easy_setopt(curl.get(), CURLOPT_USERNAME, login.user.toUtf8().constData());
    curl_easy_setopt(curl.get(), CURLOPT_PASSWORD, login.password.toUtf8().constData());
    curl_easy_setopt(curl.get(), CURLOPT_CONNECTTIMEOUT, 30L);
    // Together with the next option: gives up after 30 seconds below one byte per second. A slow
    // transfer that still moves is not cut off by this.
    curl_easy_setopt(curl.get(), CURLOPT_LOW_SPEED_LIMIT, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_LOW_SPEED_TIME, 30L);
    return curl;
}

static size_t ReadFile(char *buffer, size_t size, size_t count, void *file)
{
    const qint64 length = static_cast<QFile *>(file)->read(buffer, qint64(size * count));
    // A 0, at the end of the file, tells curl that the content is complete, so a read error, which
    // is -1, needs the abort code instead.
    return length < 0 ? CURL_READFUNC_ABORT : size_t(length);
}

void UploadFtp(const TFtpLogin &login, const QString &localFile, const QString &remoteName,
               const TTransferProgress &progress)
{
    QFile file(localFile);
    if (!file.open(QFile::ReadOnly))
        throw ETransferError(ETransferError::NotFound, "Não foi possível ler o ficheiro:\r" + localFile);
    const TCurl curl = Prepare(login, remoteName);
    curl_easy_setopt(curl.get(), CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_READFUNCTION, ReadFile);
    curl_easy_setopt(curl.get(), CURLOPT_READDATA, &file);
    curl_easy_setopt(curl.get(), CURLOPT_INFILESIZE_LARGE, curl_off_t(file.size()));
    RunTransfer(curl.get(), progress);
}

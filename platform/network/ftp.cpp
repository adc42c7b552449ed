#include "platform/network/ftp.h"

#include <QSaveFile>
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
    curl_easy_setopt(curl.get(), CURLOPT_LOW_SPEED_LIMIT, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_LOW_SPEED_TIME, 30L);
    return curl;
}

static size_t ReadFile(char *buffer, size_t size, size_t count, void *file)
{
    const qint64 length = static_cast<QFile *>(file)->read(buffer, qint64(size * count));
    return length < 0 ? CURL_READFUNC_ABORT : size_t(length);
}

static size_t WriteFile(const char *data, size_t size, size_t count, void *file)
{
    const qint64 length = static_cast<QSaveFile *>(file)->write(data, qint64(size * count));
    return length < 0 ? 0 : size_t(length);
}

void UploadFtp(const TFtpLogin &login, const QString &localFile, const QString &remoteName,
               const TTransferProgress &progress)
{
    QFile file(localFile);
    if (!file.open(QFile::ReadOnly))
        throw ETransferError(ETransferError::NotFound, "Não foi possível ler o ficheiro:\r" + localFile);
    const QString partName = remoteName + ".part";
    const TCurl curl = Prepare(login, partName);
    const std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> rename(
        curl_slist_append(curl_slist_append(nullptr, ("RNFR " + partName).toUtf8().constData()),
                          ("RNTO " + remoteName).toUtf8().constData()),
        curl_slist_free_all);
    curl_easy_setopt(curl.get(), CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_READFUNCTION, ReadFile);
    curl_easy_setopt(curl.get(), CURLOPT_READDATA, &file);
    curl_easy_setopt(curl.get(), CURLOPT_INFILESIZE_LARGE, curl_off_t(file.size()));
    curl_easy_setopt(curl.get(), CURLOPT_POSTQUOTE, rename.get());
    RunTransfer(curl.get(), progress);
}

void DownloadFtp(const TFtpLogin &login, const QString &remoteName, const QString &localFile,
                 const TTransferProgress &progress)
{
    QSaveFile file(localFile);
    const auto refuse = [&localFile] {
        throw ETransferError(ETransferError::DiskFull, "Não foi possível gravar o ficheiro:\r" + localFile);
    };
    if (!file.open(QFile::WriteOnly))
        refuse();
    const TCurl curl = Prepare(login, remoteName);
    curl_easy_setopt(curl.get(), CURLOPT_WRITEFUNCTION, WriteFile);
    curl_easy_setopt(curl.get(), CURLOPT_WRITEDATA, &file);
    RunTransfer(curl.get(), progress);
    if (!file.commit())
        refuse();
}

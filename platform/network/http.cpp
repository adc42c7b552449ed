/*
 * Sends one HTTP request through libcurl and gathers status, headers and body into an answer.
 * SendHttp sets up an easy handle and blocks in RunTransfer, while KeepHeader and KeepBody fill
 * the answer through raw pointers; keeper and answer therefore have to live until the transfer
 * ends. A connection object is optional and only lends its share handle, which has to outlive each
 * request that names it.
 */
#include "platform/network/http.h"

#include <curl/curl.h>

THttpConnection::THttpConnection() : m_handle(curl_share_init())
{
    // RunTransfer makes a new multi handle each time, and the connections pooled in it close with
    // it; only this share carries one over to the next request. It has no lock functions, so two
    // threads must not use it at once.
    curl_share_setopt(m_handle, CURLSHOPT_SHARE, CURL_LOCK_DATA_CONNECT);
}

THttpConnection::~THttpConnection()
{
    curl_share_cleanup(m_handle);
}

QByteArray THttpAnswer::Header(const QByteArray &name) const
{
    // Of headers that came twice the first wins, and a missing one gives an empty array.
    for (const auto &[header, value] : headers) {
        if (header == name.toLower())
            return value;
    }
    return {};
}

namespace {

struct TBodyKeeper
{
    QByteArray &body;
    qint64 largest;
    bool overflowed = false;
};

}  // namespace

static size_t KeepBody(const char *data, size_t size, size_t count, void *target)
{
    auto &keeper = *static_cast<TBodyKeeper *>(target);
    const auto length = qsizetype(size * count);
    // A block that would pass the limit is refused whole: with a limit of 100 and 90 bytes kept,
    // 10 more fit and 11 do not. Taking 0 bytes of it makes curl stop with CURLE_WRITE_ERROR.
    keeper.overflowed = keeper.body.size() + length > keeper.largest;
    if (keeper.overflowed)
        return 0;
    keeper.body.append(data, length);
    return size_t(length);
}

static size_t KeepHeader(const char *data, size_t size, size_t count, void *target)
{
    auto &headers = static_cast<THttpAnswer *>(target)->headers;
    const QByteArray line = QByteArray(data, qsizetype(size * count)).trimmed();
    const qsizetype colon = line.indexOf(':');
    if (line.startsWith("HTTP/"))
        headers.clear();  // a redirection or a "100 Continue" came before
    else if (colon > 0)
        headers.append({line.left(colon).toLower(), line.mid(colon + 1).trimmed()});
    return size * count;
}

THttpAnswer SendHttp(const THttpRequest &request, const TTransferProgress &progress)
{
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(), curl_easy_cleanup);
    const std::unique_ptr<curl_mime, decltype(&curl_mime_free)> form(
        request.parts.isEmpty() ? nullptr : curl_mime_init(curl.get()), curl_mime_free);
    curl_slist *headers = nullptr;
    for (const auto &[name, value] : request.headers)
        headers = curl_slist_append(headers, (name + ": " + value).constData());
    const std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> ownedHeaders(headers, curl_slist_free_all);

    THttpAnswer answer;
    TBodyKeeper keeper{answer.body, request.largestAnswer};
    curl_easy_setopt(curl.get(), CURLOPT_URL, request.url.toEncoded().constData());
    curl_easy_setopt(curl.get(), CURLOPT_PROTOCOLS_STR, "http,https");
    // A secure address never leads back to an open one.
    curl_easy_setopt(curl.get(), CURLOPT_REDIR_PROTOCOLS_STR, request.url.scheme() == "https" ? "https" : "http,https");
    curl_easy_setopt(curl.get(), CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_MAXREDIRS, 10L);
    curl_easy_setopt(curl.get(), CURLOPT_ACCEPT_ENCODING, "");
    curl_easy_setopt(curl.get(), CURLOPT_CONNECTTIMEOUT, long(request.timeoutSeconds));
    // Together these two end a transfer that stays below 1 byte a second for timeoutSeconds; a
    // long answer that keeps moving is not cut off.
    curl_easy_setopt(curl.get(), CURLOPT_LOW_SPEED_LIMIT, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_LOW_SPEED_TIME, long(request.timeoutSeconds));
    curl_easy_setopt(curl.get(), CURLOPT_HTTPHEADER, headers);
    curl_easy_setopt(curl.get(), CURLOPT_CONNECT_ONLY, long(request.connectOnly));
    if (request.connection)
        curl_easy_setopt(curl.get(), CURLOPT_SHARE, request.connection->Handle());
    if (!request.clientCertificate.isEmpty())
        curl_easy_setopt(curl.get(), CURLOPT_SSLCERT, QFile::encodeName(request.clientCertificate).constData());
    curl_easy_setopt(curl.get(), CURLOPT_WRITEFUNCTION, KeepBody);
    curl_easy_setopt(curl.get(), CURLOPT_WRITEDATA, &keeper);
    curl_easy_setopt(curl.get(), CURLOPT_HEADERFUNCTION, KeepHeader);
    curl_easy_setopt(curl.get(), CURLOPT_HEADERDATA, &answer);
    if (form) {
        for (const THttpPart &part : request.parts) {
            curl_mimepart *field = curl_mime_addpart(form.get());
            curl_mime_name(field, part.name.constData());
            curl_mime_data(field, part.data.constData(), size_t(part.data.size()));
            if (!part.fileName.isEmpty())
                curl_mime_filename(field, part.fileName.toUtf8().constData());
            if (!part.contentType.isEmpty())
                curl_mime_type(field, part.contentType.constData());
        }
        curl_easy_setopt(curl.get(), CURLOPT_MIMEPOST, form.get());
    } else if (!request.body.isEmpty() || request.method == "POST" || request.method == "PUT") {
        // This makes curl send a POST; for another verb, such as PUT, CURLOPT_CUSTOMREQUEST below
        // replaces only the word. The bytes are not copied, so request.body must stay unchanged
        // until the end.
        curl_easy_setopt(curl.get(), CURLOPT_POSTFIELDS, request.body.constData());
        curl_easy_setopt(curl.get(), CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request.body.size()));
    }
    if (request.method == "HEAD")
        curl_easy_setopt(curl.get(), CURLOPT_NOBODY, 1L);
    else if (!form && request.method != "POST")
        curl_easy_setopt(curl.get(), CURLOPT_CUSTOMREQUEST, request.method.constData());
    try {
        RunTransfer(curl.get(), progress);
    } catch (const ETransferError &) {
        // KeepBody's refusal arrives as CURLE_WRITE_ERROR, which Raise reports as a full disk.
        if (keeper.overflowed)
            throw ETransferError(ETransferError::Other, "A resposta do servidor é demasiado grande.");
        throw;
    }
    // Stays 0 with connectOnly, where no answer is read, so Ok() is false then even though the
    // connection succeeded.
    long status = 0;
    curl_easy_getinfo(curl.get(), CURLINFO_RESPONSE_CODE, &status);
    answer.status = int(status);
    return answer;
}

/*
 * Runs one prepared curl transfer to its end and turns a failure into an ETransferError with a
 * Portuguese text. RunTransfer drives the transfer through a multi handle in short waits and
 * handles the program's events between them, so slots and timers may run before it returns.
 * TellProgress is called from within curl and can stop the work; Raise maps curl's result code to
 * a kind and a text.
 */
#include "platform/network/transfer.h"

#include <curl/curl.h>

namespace {

struct TMulti
{
    TMulti() : handle(curl_multi_init()) {}
    // The easy handle is the caller's: it is taken out, not freed, and has to leave before the
    // multi handle goes. This also runs when Raise throws.
    ~TMulti()
    {
        if (added)
            curl_multi_remove_handle(handle, added);
        curl_multi_cleanup(handle);
    }
    CURLM *const handle;
    CURL *added = nullptr;
};

int TellProgress(void *target, curl_off_t downTotal, curl_off_t down, curl_off_t upTotal, curl_off_t up)
{
    const auto &progress = *static_cast<const TTransferProgress *>(target);
    // Counts the upload until the first byte of the answer comes, then the download: 3000 of 8000
    // sent tells (3000, 8000), and 200 of 500 received after that tells (200, 500), so the count
    // may fall.
    const bool sending = up > 0 && down == 0;
    // Anything but 0 makes curl stop with CURLE_ABORTED_BY_CALLBACK, which Raise reports as
    // Cancelled.
    return progress(sending ? up : down, sending ? upTotal : downTotal) ? 0 : 1;
}

[[noreturn]] void Raise(CURLcode code, const char *detail)
{
    using E = ETransferError;
    if (code == CURLE_ABORTED_BY_CALLBACK)
        throw E(E::Cancelled, "Operação cancelada.");
    // The library's own words are English.
    qInfo("A transfer failed (%d): %s", int(code), *detail ? detail : curl_easy_strerror(code));
    const auto unreachable = [](const char *reason) {
        return E(E::NoConnection, QString("Não foi possível comunicar com o servidor.\r\r") + reason);
    };
    switch (code) {
    case CURLE_COULDNT_RESOLVE_HOST:
        throw unreachable("O endereço não foi encontrado. Verifique a ligação à internet.");
    case CURLE_COULDNT_RESOLVE_PROXY: throw unreachable("O proxy desta rede não foi encontrado.");
    case CURLE_COULDNT_CONNECT: throw unreachable("O servidor está desligado ou não há ligação à internet.");
    case CURLE_GOT_NOTHING: throw unreachable("O servidor desligou sem responder.");
    case CURLE_RECV_ERROR:
    case CURLE_SEND_ERROR:
    case CURLE_PARTIAL_FILE: throw unreachable("A ligação foi interrompida.");
    case CURLE_WEIRD_SERVER_REPLY: throw unreachable("A resposta do servidor não se entende.");
    case CURLE_FTP_WEIRD_PASV_REPLY:
    case CURLE_FTP_WEIRD_227_FORMAT:
    case CURLE_FTP_CANT_GET_HOST:
    case CURLE_FTP_COULDNT_SET_TYPE: throw unreachable("O servidor não abriu a ligação para o envio do ficheiro.");
    case CURLE_OPERATION_TIMEDOUT: throw E(E::TimedOut, "O servidor não respondeu a tempo.");
    case CURLE_PEER_FAILED_VERIFICATION:
    case CURLE_SSL_CACERT_BADFILE:
        throw E(E::Certificate,
                "O certificado do servidor não é de confiança.\r\r"
                "Verifique o endereço do servidor e a data deste computador.");
    case CURLE_SSL_CONNECT_ERROR: throw E(E::Certificate, "Não foi possível abrir uma ligação cifrada ao servidor.");
    case CURLE_USE_SSL_FAILED: throw E(E::NoTls, "O servidor não aceita ligações cifradas.");
    case CURLE_URL_MALFORMAT:
    case CURLE_UNSUPPORTED_PROTOCOL: throw E(E::Other, "O endereço do servidor, ou a sua resposta, não se entende.");
    case CURLE_UPLOAD_FAILED:
    case CURLE_REMOTE_DISK_FULL: throw E(E::Other, "O servidor não aceitou o ficheiro.");
    case CURLE_LOGIN_DENIED: throw E(E::Login, "O servidor não aceita o utilizador ou a senha.");
    case CURLE_REMOTE_FILE_NOT_FOUND:
    case CURLE_REMOTE_ACCESS_DENIED: throw E(E::NotFound, "O servidor não tem o ficheiro ou não dá acesso a ele.");
    // Also reached when a write callback takes less than it was given; SendHttp puts its own text
    // in place of this one when its limit was the cause.
    case CURLE_WRITE_ERROR: throw E(E::DiskFull, "Não foi possível gravar os dados recebidos.");
    default: throw E(E::Other, QString("Erro na comunicação com o servidor (código %1).").arg(code));
    }
}

}  // namespace

void RunTransfer(CURL *transfer, const TTransferProgress &progress)
{
    char detail[CURL_ERROR_SIZE] = "";
    curl_easy_setopt(transfer, CURLOPT_ERRORBUFFER, detail);
    // Keeps curl from using signals for its timeouts, as those act on the whole process.
    curl_easy_setopt(transfer, CURLOPT_NOSIGNAL, 1L);
    // As other programs on OpenSSL do: for a network whose proxy opens TLS with an authority of its own.
    if (const QByteArray authorities = qgetenv("SSL_CERT_FILE"); !authorities.isEmpty())
        curl_easy_setopt(transfer, CURLOPT_CAINFO, authorities.constData());
    if (progress) {
        curl_easy_setopt(transfer, CURLOPT_NOPROGRESS, 0L);
        curl_easy_setopt(transfer, CURLOPT_XFERINFOFUNCTION, TellProgress);
        curl_easy_setopt(transfer, CURLOPT_XFERINFODATA, &progress);
    }
    TMulti multi;
    curl_multi_add_handle(multi.handle, transfer);
    multi.added = transfer;
    // Starts at 1 so that the transfer is driven at least once.
    int running = 1;
    while (running > 0) {
        curl_multi_perform(multi.handle, &running);
        // The poll returns early when data moves; otherwise the windows wait about 20 ms for their
        // events.
        if (running > 0)
            curl_multi_poll(multi.handle, nullptr, 0, 20, nullptr);
        QCoreApplication::processEvents();
    }
    int left = 0;
    // The multi handle owns the message, so the result is read before multi goes.
    const CURLMsg *message = curl_multi_info_read(multi.handle, &left);
    if (message && message->data.result != CURLE_OK)
        Raise(message->data.result, detail);
}

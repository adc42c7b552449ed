/*
 * Sends one request to a platform and answers the HTTP status with the JSON object of the body.
 * The address is read from the workstation's settings and tested at each call, before anything is
 * sent. An error status is passed on in the answer for the caller to judge, while an unfit address
 * raises ETransferError.
 */
#include "atcomm/einvoice/platforms/platformcall.h"

#include "platform/files/wholefile.h"
#include "platform/network/http.h"
#include "platform/system/settings.h"
#include "platform/text/foreign.h"

#include <QJsonArray>
#include <QJsonDocument>

static QString BaseAddress(const QString &platform)
{
    // Paths begin with a slash, so one at the end of the address is dropped to avoid a double one.
    const QString address = WorkstationSetting("Enderecos/" + platform).trimmed();
    return address.endsWith('/') ? address.chopped(1) : address;
}

static int TimeoutSeconds()
{
    // A missing setting or one that is no number reads as 0 and gives 60 seconds, as a negative
    // one does.
    const int seconds = WorkstationSetting("Plataformas/Espera").toInt();
    return seconds > 0 ? seconds : 60;
}

QString TPlatformAnswer::Trouble() const
{
    if (Unauthorised())
        return "O serviço não aceitou os dados de acesso.";
    return Ok() ? "O serviço deu uma resposta inesperada." : QString("O serviço respondeu com o erro %1.").arg(status);
}

QString RefusePlatformAddress(const QString &platform)
{
    // Passwords and invoices travel to it.
    const QUrl address(BaseAddress(platform), QUrl::StrictMode);
    if (address.scheme() == "https" && !address.host().isEmpty())
        return {};
    return QString(
               "Falta o endereço seguro (https://...) do serviço %1.\r\rIndicá-lo em \"%1\", na secção [Enderecos] "
               "do ficheiro \"settings.ini\" da pasta de dados deste posto.")
        .arg(platform);
}

TPlatformAnswer CallPlatform(const TPlatformCall &call, const TTransferProgress &progress)
{
    if (const QString refusal = RefusePlatformAddress(call.platform); !refusal.isEmpty())
        throw ETransferError(ETransferError::Other, refusal);
    THttpRequest request{.url = QUrl(BaseAddress(call.platform) + call.path),
                         .method = call.contentType.isEmpty() ? "GET" : "POST",
                         .body = call.body,
                         .timeoutSeconds = TimeoutSeconds()};
    if (!call.contentType.isEmpty())
        request.headers.append({"Content-Type", call.contentType});
    if (!call.authorization.isEmpty())
        request.headers.append({"Authorization", call.authorization});
    const THttpAnswer answer = SendHttp(request, progress);
    // A body that is not a JSON object becomes an empty one, in which every member reads as
    // undefined.
    return {answer.status, ReadForeignJson(answer.body).object()};
}

bool IsBearerToken(const QString &token)
{
    // Blanks, line breaks and control characters would break the header line, so none may occur;
    // empty text fails too.
    return !token.isEmpty() && std::ranges::all_of(token, [](QChar c) { return c > u' ' && c <= u'~'; });
}

QByteArray JsonText(const QJsonValue &value)
{
    // The value is wrapped in an array to be written as a document, and the two brackets are cut
    // off again: ["a"] becomes "a".
    return QJsonDocument(QJsonArray{value}).toJson(QJsonDocument::Compact).mid(1).chopped(1);
}

QByteArray FileToBase64(const QString &fileName)
{
    return ReadWholeFile(fileName).toBase64();
}

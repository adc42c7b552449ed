/*
 * Talks to the Saphety network for one client object, which keeps the token and the errors of its
 * latest call. SaphetyGetToken comes first, since the other calls carry its token. Sending a
 * document or PDF answers a request id; SaphetyRequestResult turns that into a document id once
 * the request is finished, and the delivery status and further notifications are asked for with
 * the document id. Each request passes through Call, which unwraps the payload and raises
 * ETransferError when the network refuses.
 */
#include "atcomm/einvoice/platforms/saphety.h"

#include "atcomm/einvoice/platforms/platformcall.h"
#include "frame/company/doctypes.h"

#include <QJsonArray>
#include <QRegularExpression>
#include <QUrl>

static const QByteArray Json = "application/json";
// Of the columns that keep them.
static constexpr int IdLength = 100;
static constexpr int StatusLength = 50;

// The status 200 is made up to get the text for an answer that succeeded but does not hold what
// was expected.
[[noreturn]] static void RaiseUnexpected()
{
    throw ETransferError(ETransferError::Other, TPlatformAnswer{200, {}}.Trouble());
}

// Text that is too long is refused rather than cut, because a shortened id would no longer find
// its request or document. A JSON number or a missing member reads as empty and is refused too.
static QString RequiredText(const QJsonValue &value, int maxLength)
{
    const QString text = value.toString();
    if (text.isEmpty() || text.size() > maxLength)
        RaiseUnexpected();
    return text;
}

// Answers a single member for JsonObject to join with others, not an object of its own.
static QByteArray DestinationEmails(const QStringList &emails)
{
    QByteArrayList recipients;
    for (const QString &email : emails)
        recipients << R"({"Email": )" + JsonText(email) + R"(, "SendAttachment": true, "LanguageCode": "PT"})";
    return R"("DestinationEmails": [)" + recipients.join(", ") + ']';
}

static QByteArray JsonObject(const QByteArrayList &members)
{
    return "{\r\n" + members.join(",\r\n") + "\r\n}";
}

// The network's errors may be any JSON value. An item of a list gets a line.
static QString ErrorsText(const QJsonValue &errors)
{
    // Works down through nested values. A list with {"Code": "E1", "Message": "M"} and "x" gives
    // "Code: E1; Message: M" on one line and "x" on the next.
    QStringList parts;
    for (const QJsonValue &item : errors.toArray())
        parts << ErrorsText(item);
    const QJsonObject members = errors.toObject();
    for (const QString &name : members.keys()) {
        if (const QString text = ErrorsText(members[name]); !text.isEmpty())
            parts << name + ": " + text;
    }
    // Through QVariant numbers become text as well. A null or missing value becomes empty and is
    // removed below.
    if (!errors.isArray() && !errors.isObject())
        parts << errors.toVariant().toString();
    parts.removeAll(QString());
    return parts.join(errors.isArray() ? "\r" : "; ");
}

// Answers the payload.
QJsonValue TSaphetyClient::Call(const QString &path, const QByteArray &contentType, const QByteArray &body)
{
    // Cleared before the request, so that errors of an earlier call do not remain if this one gets
    // no answer.
    m_errors.clear();
    const TPlatformAnswer answer =
        CallPlatform({Platform::Saphety, "/Dcn.Business.WebApi/api/" + path,
                      HasToken() ? "Bearer " + m_token.toLatin1() : QByteArray(), contentType, body},
                     m_progress);
    m_errors = ErrorsText(answer.json["Errors"]);
    // A token that was turned down is forgotten, and the next call does not carry it.
    if (answer.Unauthorised())
        m_token.clear();
    // The network can refuse within a successful HTTP answer, so IsValid must be true as well;
    // when it is missing, the request counts as refused.
    if (answer.Ok() && answer.json["IsValid"] == true)
        return answer.json["Data"];
    throw ETransferError(ETransferError::Other, m_errors.isEmpty()
                                                    ? answer.Trouble()
                                                    : "O serviço recusou o pedido. Ver o motivo em \"Erros\".");
}

void TSaphetyClient::SaphetyGetToken(const TPlatformAccount &account)
{
    // The login itself must go without the old token. If it fails, the client is left with none.
    m_token.clear();
    const QByteArray login =
        JsonObject({R"("Username": )" + JsonText(account.user), R"("Password": )" + JsonText(account.password)});
    const QString token = Call("Account/getToken", Json, login).toString();
    if (!IsBearerToken(token))
        RaiseUnexpected();
    m_token = token;
}

// Answers the id of the request, not of the document: the network works on it afterwards, and
// SaphetyRequestResult tells how it ended.
QString TSaphetyClient::SaphetySendDocument(const QString &docKind, const QString &issuerVAT, const QByteArray &xml)
{
    const QString path = "CountryFormatAsyncRequest/processDocument/" + issuerVAT + '/' + docKind + "/PT";
    return RequiredText(Call(path, "application/xml", xml), IdLength);
}

QString TSaphetyClient::SaphetySendPdf(const QString &pdfFile, const QStringList &emails)
{
    const QByteArray body =
        JsonObject({R"("Country": "PT")", DestinationEmails(emails),
                    R"("SerializedInput": ")" + FileToBase64(pdfFile) + '"', R"("ContentType": "application/pdf")"});
    return RequiredText(Call("PdfAsyncRequest/processDocumentWithEmbeddedDataAndContacts", Json, body), IdLength);
}

TSaphetyClient::TResult TSaphetyClient::SaphetyRequestResult(TSaphetyKind kind, const QString &requestId)
{
    const QString path = kind == TSaphetyKind::Pdf ? "PdfAsyncRequest/" : "CountryFormatAsyncRequest/result/";
    const QJsonValue data = Call(path + QUrl::toPercentEncoding(requestId));
    // The request may be answered properly while the document in it has failed, so the errors
    // inside the payload take the place of those Call found. They are set before the checks below,
    // which may raise.
    m_errors = ErrorsText(data["ErrorList"]);
    TResult result{RequiredText(data["AsyncStatus"], StatusLength)};
    // The document id is demanded only of a finished request; with any other status its absence is
    // no error.
    if (result.status == SaphetyStatus::Finished)
        result.documentId = RequiredText(data["OutboundFinancialDocumentId"], IdLength);
    return result;
}

QString TSaphetyClient::SaphetyIntegrationStatus(const QString &documentId)
{
    const QJsonValue data = Call("OutboundFinancialDocument/" + QUrl::toPercentEncoding(documentId));
    m_errors = ErrorsText(data["Errors"]);
    return RequiredText(data["IntegrationStatus"], StatusLength);
}

QString TSaphetyClient::SaphetySendNotifications(const QString &documentId, const QStringList &emails)
{
    // The network spells the path so.
    const QJsonValue data =
        Call("OutboundFinancialDocumentMaintnance/sendAditionalNotifications", Json,
             JsonObject({R"("OutboundFinancialDocumentId": )" + JsonText(documentId), DestinationEmails(emails)}));
    // The payload is shown as JSON without its brackets: ["a","b"] becomes "a","b", quotes
    // included. An empty list leaves nothing and is refused below; null would leave the word null,
    // hence the separate tests there.
    const QString addresses = QString::fromUtf8(JsonText(data)).remove('[').remove(']');
    // Call lets errors pass when IsValid is true; here they still count as a failure.
    if (!m_errors.isEmpty())
        throw ETransferError(ETransferError::Other, "O serviço indicou erros. Ver o motivo em \"Erros\".");
    if (addresses.isEmpty() || data.isNull() || data.isUndefined())
        RaiseUnexpected();
    return addresses;
}

// Other document types give empty text, which has no place in the path of SaphetySendDocument.
QString SaphetyDocKind(int docType)
{
    switch (docType) {
    case ClientType::Invoice: return "Invoice";
    case ClientType::DebitNote: return "Debit_Note";
    case ClientType::CreditNote: return "Credit_Note";
    case ClientType::SimplifiedInvoice: return "Simplified_Invoice";
    default: return {};
    }
}

// Parts are trimmed and empty ones dropped, so "a; ,b" gives a and b. Whether a part is a proper
// address is not tested.
QStringList SplitEmails(const QString &text)
{
    static const QRegularExpression separator("[,;]");
    QStringList emails;
    for (const QString &part : text.split(separator)) {
        if (!part.trimmed().isEmpty())
            emails << part.trimmed();
    }
    return emails;
}

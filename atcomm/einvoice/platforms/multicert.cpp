/*
 * Has the Multicert service sign a file and puts the signed copy in its place. MulticertSignFile
 * builds the request once; SignAlone then takes a lock shared by the workstations of the company,
 * and under it MulticertSignDocument sends the request with the stored token or a new one.
 * Failures travel up as exceptions and become a refusal text at the end, while empty content on
 * the way means that the user gave up. The file is written only after the answer has passed its
 * checks, so an earlier failure leaves it untouched.
 */
#include "atcomm/einvoice/platforms/multicert.h"

#include "atcomm/einvoice/platforms/platformcall.h"
#include "atcomm/einvoice/platforms/platformsettings.h"
#include "certification/ataccess.h"
#include "frame/data/rows.h"
#include "frame/forms/progress.h"
#include "frame/start/session.h"
#include "platform/files/wholefile.h"

#include <QFileInfo>

static const QString TokenPath = "/oauth2/authorization-server/oauth/token";
static const QString SigningPath = "/signstash/einvoice-integration-ws/api/v0/document/sign/base64/";
static const QString TryAgain = "\r\rVoltar a tentar?";
// A token must last until the request that carries it has arrived.
static constexpr int TokenMarginSeconds = 90;

namespace {

// Tells a failure to get a token from a failure to sign. SignAlone offers another try for this one
// only; a plain ETransferError passes through it and ends the operation.
class ENoToken : public ETransferError
{
public:
    using ETransferError::ETransferError;
};

}  // namespace

// Null when the user gives up waiting.
static std::unique_ptr<TRowLock> TakeMulticertLock(TAsk &ask)
{
    // The company number is part of the lock name: company 7 takes MulticertLock_7 and does not
    // hold up company 8. Each round makes one attempt, and the user decides whether there is
    // another.
    do {
        if (auto lock = BloquearComunicacao("MulticertLock_" + QString::number(CurrentCompanyId())))
            return lock;
    } while (ask.Confirm("Operação Multicert já está a ser executada em outro posto." + TryAgain));
    return nullptr;
}

// Empty when there is none that lasts.
static QString CachedToken()
{
    const TSigningToken cached = LoadSigningToken();
    // Both this test and the stored expiry use the server's time, so a wrong clock on a
    // workstation does not matter. A token that expires at 12:00:00 is last used at 11:58:29. An
    // invalid date means that no token is stored.
    return cached.expires.isValid() && ServerNow().addSecs(TokenMarginSeconds) < cached.expires ? cached.token : "";
}

// Gets a token for the account and stores it, so that later signings can do without this request.
static QString MulticertRequestToken(const TPlatformAccount &account, const TTransferProgress &progress)
{
    const TPlatformAnswer answer =
        CallPlatform({.platform = Platform::Multicert,
                      .path = TokenPath,
                      .authorization = "Basic " + (account.user + ':' + account.password).toUtf8().toBase64(),
                      .contentType = "application/x-www-form-urlencoded",
                      .body = "grant_type=client_credentials"},
                     progress);
    const QString token = answer.json["access_token"].toString();
    // Tested before the general case, because the Login kind makes SignAlone propose "No" to
    // another try.
    if (answer.Unauthorised())
        throw ETransferError(ETransferError::Login, answer.Trouble() + WhereAccountsAre);
    // A successful status is not enough: a missing access_token reads as empty text, which
    // IsBearerToken turns down.
    if (!answer.Ok() || !IsBearerToken(token))
        throw ETransferError(ETransferError::Other, answer.Trouble());
    // Through QVariant the lifetime may come as the number 3600 or as the text "3600". When it is
    // missing it counts as 0: the token still serves the request at hand, but CachedToken will not
    // offer it again.
    SaveSigningToken({token, ServerNow().addSecs(answer.json["expires_in"].toVariant().toInt())});
    return token;
}

// Only the type of the exception changes. Kind and text are kept, since SignAlone still has to
// know a wrong account and a cancellation from other trouble.
static QString NewToken(const TPlatformAccount &account, const TTransferProgress &progress)
{
    try {
        return MulticertRequestToken(account, progress);
    } catch (const ETransferError &error) {
        throw ENoToken(error.GetKind(), error.Text());
    }
}

// Names and references go through JsonText because they may hold characters that JSON must escape.
// Base64 has none of these, so the content is put between quotes as it is. The name is sent
// without its folder.
static QByteArray BuildMulticertSignRequest(const QString &fileName, TSignedKind kind, const QString &reference)
{
    const QByteArray name = JsonText(QFileInfo(fileName).fileName());
    const bool xml = kind == TSignedKind::Xml;
    return QByteArrayList{"{",
                          R"("description": )" + name + ',',
                          R"("documents": [{)",
                          R"("documentRequest": {)",
                          R"("base64Content": ")" + FileToBase64(fileName) + "\",",
                          R"("contentType": )" + JsonText(xml ? "text/xml" : "application/pdf") + ',',
                          R"("externalReference": )" + JsonText(reference) + ',',
                          R"("name": )" + name,
                          "},",
                          R"("signatureInfo": {)",
                          R"("applyTimestamp": false,)",
                          R"("signatureType": )" + JsonText(xml ? "XAdES" : "PAdES"),
                          "}",
                          "}],",
                          R"("externalReference": )" + JsonText(reference) + ',',
                          R"("preservationInfo": {)",
                          R"("alias": )" + name + ',',
                          R"("preserveContent": false)",
                          "},",
                          R"("returnSignedContent": true)",
                          "}"}
        .join("\r\n");
}

// Latin-1 loses nothing here, as a token is stored or used only after IsBearerToken has found it
// to be printable ASCII.
static TPlatformAnswer MulticertSignRequest(const QByteArray &request, const QString &token,
                                            const TTransferProgress &progress)
{
    return CallPlatform({Platform::Multicert, SigningPath, "Bearer " + token.toLatin1(), "application/json", request},
                        progress);
}

// Raises ETransferError when the answer holds no signed file.
static QByteArray MulticertSignedContent(const TPlatformAnswer &answer, TSignedKind kind)
{
    if (!answer.Ok() || !answer.json.contains("status"))
        throw ETransferError(ETransferError::Other, answer.Trouble());
    // The request carries one document, so only the first of the list is read. If the list is
    // missing or empty, this value is undefined, the comparison with "SIGNED" fails and the answer
    // counts as a refusal.
    const QJsonValue document = answer.json["documentList"][0];
    if (answer.json["status"] != "EXECUTED" || document["signStatus"] != "SIGNED")
        throw ETransferError(ETransferError::Other, "O serviço recusou a assinatura.");
    // Line breaks and blanks are taken out first, because the strict decoding would stop at them.
    // Strictness is wanted so that a damaged answer is not decoded into a damaged file.
    const auto content =
        QByteArray::fromBase64Encoding(document["signedContent"].toString().simplified().remove(' ').toLatin1(),
                                       QByteArray::AbortOnBase64DecodingErrors);
    // A PDF must also begin with its usual mark; for XML it is enough that something was decoded.
    if (!content || content.decoded.isEmpty() || (kind == TSignedKind::Pdf && !content.decoded.startsWith("%PDF-")))
        throw ETransferError(ETransferError::Other, answer.Trouble());
    return content.decoded;
}

// Raises ETransferError.
static QByteArray MulticertSignDocument(const QByteArray &request, TSignedKind kind, const TPlatformAccount &account,
                                        const TTransferProgress &progress)
{
    // Only a 401 leads on to a new token. Every other answer to the stored token is final, even an
    // error, so that a request the service has already dealt with is not sent again with the same
    // reference.
    if (const QString cached = CachedToken(); !cached.isEmpty()) {
        // The service may have withdrawn the token before its time.
        if (const TPlatformAnswer answer = MulticertSignRequest(request, cached, progress); !answer.Unauthorised())
            return MulticertSignedContent(answer, kind);
    }
    // NewToken overwrites the stored token. A 401 to the new one is not tried again:
    // MulticertSignedContent raises it as an error.
    return MulticertSignedContent(MulticertSignRequest(request, NewToken(account, progress), progress), kind);
}

// Empty when the user gives up. While a question waits, other workstations can sign.
static QByteArray SignAlone(const std::function<QByteArray()> &sign, TAsk &ask)
{
    for (;;) {
        try {
            // The lock belongs to the try block and is released before a handler runs; declared
            // outside the loop, it would be held while the question below waits. Each round takes
            // it anew and looks at the stored token again, which may have been renewed meanwhile.
            const auto lock = TakeMulticertLock(ask);
            return lock ? sign() : QByteArray();
        } catch (const ENoToken &error) {
            // A rejected account will hardly be accepted a moment later, so "No" is preset for it
            // and "Yes" for other trouble. A cancellation ends the loop without a question.
            const bool hopeless = error.GetKind() == ETransferError::Login;
            if (error.GetKind() == ETransferError::Cancelled
                || !ask.Confirm(
                    "Erro ao obter autorização para comunicação com Multicert.\r\r" + error.Text() + TryAgain,
                    hopeless ? TAsk::Preset::No : TAsk::Preset::Yes))
                return {};
        }
    }
}

// An empty verdict means that the file was signed. A refusal without text means that it was not
// and that there is no message to show: the file does not exist, or the user gave up or cancelled.
TVerdict MulticertSignFile(const QString &fileName, TSignedKind kind, const QString &reference, TAsk &ask,
                           const TTransferProgress &progress)
{
    if (!QFileInfo::exists(fileName))
        return TRefusal{};
    try {
        const TPlatformAccount account = GetPlatformCredentials(Platform::Multicert);
        if (!account.IsComplete())
            return TRefusal{"Sem dados para acesso a Multicert."};
        // CallPlatform tests the address too, but asking here avoids encoding the file and taking
        // the lock for nothing.
        if (const QString refusal = RefusePlatformAddress(Platform::Multicert); !refusal.isEmpty())
            return TRefusal{refusal};
        const QByteArray request = BuildMulticertSignRequest(fileName, kind, reference);
        const QByteArray content =
            SignAlone([&] { return MulticertSignDocument(request, kind, account, progress); }, ask);
        // Only giving up leads here, as MulticertSignedContent raises an error rather than answer
        // empty content.
        if (content.isEmpty())
            return TRefusal{};
        SaveWholeFile(fileName, content);
        return {};
    } catch (const ETransferError &error) {
        return TRefusal{error.GetKind() == ETransferError::Cancelled ? "" : "Erro ao assinar PDF.\r\r" + error.Text()};
    } catch (const EOutputError &error) {
        return TRefusal{"Erro ao gravar PDF.\r\r" + error.Text()};
    } catch (const EDatabaseError &error) {
        return TRefusal{"Erro ao preparar a operação Multicert. Impossível continuar.\r\r" + error.Text()};
    }
}

bool SignPdf(const QString &fileName, const QString &reference, QString &error)
{
    TProgress window("A assinar o documento...", {}, TProgress::CanCancel);
    TWindowAsk ask;
    const TVerdict refusal =
        MulticertSignFile(fileName, TSignedKind::Pdf, reference, ask, [&](qint64 done, qint64 total) {
            // Without a known total there is no percentage, and the division would be by zero.
            // With 512 of 2048 bytes the window shows 25.
            if (total > 0)
                window.Step(int(100 * done / total));
            return !window.Cancelled();
        });
    // After a cancellation the text is empty although the result is false, so success must be read
    // from the result and not from the text.
    error = refusal ? refusal->text : QString();
    return !refusal;
}

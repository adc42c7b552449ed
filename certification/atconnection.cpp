/*
 * Wraps a request in a SOAP envelope with an encrypted login, posts it and hands back the element
 * found inside the answer's body. The constructor reads the authority's public key and prepares a
 * request template, which Reach and CallOnce copy before they send. Call goes through
 * CallTwiceAtMost to CallOnce, where Envelope builds a new login for each attempt and BodyOf
 * unpacks the answer. A SOAP fault becomes an EATFault, and an answer that cannot be read a plain
 * ETransferError; Call logs either one and passes it on.
 */
#include "certification/atconnection.h"

#include "certification/calllog.h"
#include "platform/system/installation.h"
#include "platform/system/settings.h"

#include <QDateTime>
#include <QXmlStreamWriter>

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

namespace {

const char *const SoapSpace = "http://schemas.xmlsoap.org/soap/envelope/";
const char *const SecuritySpace = "http://schemas.xmlsoap.org/ws/2002/12/secext";

const unsigned char *Bytes(const QByteArray &data)
{
    return reinterpret_cast<const unsigned char *>(data.constData());
}

QByteArray EncryptAES(const QByteArray &key, const QByteArray &text)
{
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(),
                                                                                 EVP_CIPHER_CTX_free);
    // The padding adds between 1 and 16 bytes, so 16 spare ones always suffice: a password of 10
    // bytes becomes 16, one of 16 becomes 32.
    QByteArray result(text.size() + 16, '\0');
    auto *out = reinterpret_cast<unsigned char *>(result.data());
    int length = 0;
    int rest = 0;
    EVP_EncryptInit_ex(cipher.get(), EVP_aes_128_ecb(), nullptr, Bytes(key), nullptr);
    EVP_EncryptUpdate(cipher.get(), out, &length, Bytes(text), int(text.size()));
    EVP_EncryptFinal_ex(cipher.get(), out + length, &rest);
    // EncryptUpdate writes only whole blocks and EncryptFinal the padded last one. For 20 bytes,
    // length is 16 and rest is 16, so 32 of the 36 bytes are kept.
    return result.left(length + rest);
}

using TPublicKey = std::shared_ptr<EVP_PKEY>;

QString AccessFile(const QString &name)
{
    const QString path = KeyFolder() + '/' + name;
    if (!QFile::exists(path))
        throw EDatabaseError(EDatabaseError::NotFound, NoATCertificate + path);
    return path;
}

// AccessFile raises NotFound first if the file is not there, so a missing certificate is reported
// as missing and not as invalid.
EDatabaseError InvalidCertificate()
{
    return {EDatabaseError::Damaged, "O certificado da AT não é válido:\r" + AccessFile(ATKeyFile::Authority)};
}

TPublicKey ReadAuthorityKey()
{
    const QByteArray pem = ReadKeyFile(ATKeyFile::Authority);
    // The BIO reads straight from pem without copying it, so pem has to outlive it.
    const std::unique_ptr<BIO, decltype(&BIO_free)> memory(BIO_new_mem_buf(pem.constData(), int(pem.size())), BIO_free);
    const std::unique_ptr<X509, decltype(&X509_free)> certificate(
        PEM_read_bio_X509(memory.get(), nullptr, nullptr, nullptr), X509_free);
    // X509_get_pubkey gives a reference of its own, so the key stays valid after the certificate
    // is freed here. The shared pointer releases it with EVP_PKEY_free.
    TPublicKey key(certificate ? X509_get_pubkey(certificate.get()) : nullptr, EVP_PKEY_free);
    if (!key)
        throw InvalidCertificate();
    return key;
}

QByteArray EncryptRSA(EVP_PKEY *key, const QByteArray &secret)
{
    const std::unique_ptr<EVP_PKEY_CTX, decltype(&EVP_PKEY_CTX_free)> context(EVP_PKEY_CTX_new(key, nullptr),
                                                                              EVP_PKEY_CTX_free);
    // This is the largest size the result can have, 256 bytes for an RSA key of 2048 bits.
    // EVP_PKEY_encrypt takes length as the room available and sets it to what it wrote, hence the
    // cut at the end.
    size_t length = size_t(EVP_PKEY_get_size(key));
    QByteArray result(qsizetype(length), '\0');
    // A certificate whose key is not RSA is caught here, since the padding cannot be set for it.
    if (!context || EVP_PKEY_encrypt_init(context.get()) <= 0
        || EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) <= 0
        || EVP_PKEY_encrypt(context.get(), reinterpret_cast<unsigned char *>(result.data()), &length, Bytes(secret),
                            size_t(secret.size()))
               <= 0)
        throw InvalidCertificate();
    return result.left(qsizetype(length));
}

void WriteSecurity(QXmlStreamWriter &xml, const TATCredentials &credentials, EVP_PKEY *authorityKey)
{
    // The password and the time travel under a key made for this one request, and that key under the tax authority's
    // own.
    QByteArray key(16, '\0');
    // Anything but 1 means that no random bytes came, and the key would still be all zeros.
    if (RAND_bytes(reinterpret_cast<unsigned char *>(key.data()), int(key.size())) != 1)
        throw EDatabaseError(EDatabaseError::Other, "Erro ao preparar a operação. Impossível continuar.");
    const QByteArray created = QDateTime::currentDateTimeUtc().toString("yyyy-MM-ddTHH:mm:ss.zzzZ").toLatin1();
    // The encrypted values are arbitrary bytes, which XML text cannot hold, so they go in as
    // Base64.
    const auto write = [&xml](const char *name, const QByteArray &secret) {
        xml.writeTextElement(SecuritySpace, name, QString::fromLatin1(secret.toBase64()));
    };

    xml.writeStartElement(SecuritySpace, "Security");
    xml.writeStartElement(SecuritySpace, "UsernameToken");
    xml.writeTextElement(SecuritySpace, "Username", credentials.user);
    // Password, Nonce and Created belong together: the key inside Nonce is the one that opens the
    // other two. None of them can be reused with a part from another request.
    write("Password", EncryptAES(key, credentials.password.toUtf8()));
    write("Nonce", EncryptRSA(authorityKey, key));
    write("Created", EncryptAES(key, created));
    xml.writeEndElement();
    xml.writeEndElement();
}

// The request is pasted in as it is, without escaping, so it must be a well-formed element without
// an XML declaration of its own.
QByteArray Envelope(const TATCredentials &credentials, EVP_PKEY *authorityKey, const QByteArray &request)
{
    QByteArray envelope;
    QXmlStreamWriter xml(&envelope);
    xml.writeStartDocument();
    // Namespaces written before a start element are declared on that element, here the Envelope.
    // The closing tags written by hand below rely on the prefix S.
    xml.writeNamespace(SoapSpace, "S");
    xml.writeNamespace(SecuritySpace, "wss");
    xml.writeStartElement(SoapSpace, "Envelope");
    xml.writeStartElement(SoapSpace, "Header");
    WriteSecurity(xml, credentials, authorityKey);
    xml.writeEndElement();
    xml.writeStartElement(SoapSpace, "Body");
    xml.writeCharacters({});  // ends the tag
    return envelope + request + "</S:Body></S:Envelope>";
}

// The first element inside the SOAP body, with its namespaces.
QByteArray BodyOf(const QByteArray &envelope)
{
    QXmlStreamReader xml(envelope);
    // Envelope is entered, while a sibling such as Header is skipped whole, so that the next round
    // arrives at Body.
    while (xml.readNextStartElement() && xml.name() != u"Body") {
        if (xml.name() != u"Envelope")
            xml.skipCurrentElement();
    }
    // An empty Body, or none at all, gives an empty result, which CallOnce reports as an answer it
    // cannot read.
    if (!xml.readNextStartElement())
        return {};
    QByteArray body;
    QXmlStreamWriter copy(&body);
    int depth = 0;
    do {
        // Newer versions of Qt copy a start without the namespace that an element around it has declared.
        if (xml.isStartElement()) {
            copy.writeStartElement(xml.namespaceUri().toString(), xml.name().toString());
            copy.writeAttributes(xml.attributes());
        } else {
            copy.writeCurrentToken(xml);
        }
        // The loop begins on the element's own start, which makes depth 1, and stops when its
        // matching end brings it back to 0. What follows it in the Body is not copied.
        depth += xml.isStartElement() ? 1 : xml.isEndElement() ? -1 : 0;
        if (depth > 0)
            xml.readNext();
    } while (depth > 0 && !xml.hasError());
    // An answer cut off in the middle leaves half a copy, which is dropped rather than returned.
    return xml.hasError() ? QByteArray() : body;
}

}  // namespace

// Compares local names only, so the prefix a service chooses does not matter. An element that is
// present but empty adds an empty text, so an empty list means that there is no such element. On
// malformed XML the reader stops and what was found before is returned.
QStringList ATAnswerTexts(const QByteArray &answer, const QString &name)
{
    QStringList texts;
    QXmlStreamReader xml(answer);
    while (!xml.atEnd()) {
        if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == name)
            texts << xml.readElementText(QXmlStreamReader::IncludeChildElements).trimmed();
    }
    return texts;
}

EATFault::EATFault(const TATFault &fault)
    : ETransferError(Other, "O serviço da AT recusou o pedido.\r\r" + fault.text), m_fault(fault)
{
}

// The authentication service always says the same in "faultstring", and the reason in the detail.
static TATFault ReadFault(const QByteArray &body)
{
    const auto text = [&body](const char *name) { return ATAnswerTexts(body, name).value(0); };
    // The code loses its namespace prefix: "S:Client" becomes "Client", and a code without a colon
    // stays whole.
    TATFault fault{.code = text("faultcode").section(':', -1),
                   .text = text("faultstring"),
                   .ofLogin = body.contains("//autenticacao.portaldasfinancas.gov.pt/")};
    if (ATAnswerTexts(body, "AuthenticationFailed").isEmpty())
        return fault;
    // A text that is not a number gives 0, the same as when no code came.
    fault.loginError = text("Code").toInt();
    if (const QString reason = text("Message"); !reason.isEmpty())
        fault.text = reason;
    // A missing or negative count is left out; "2" adds " (tentativas que restam: 2)".
    if (const QString left = text("NumberOfTriesRemaining"); !left.isEmpty() && left.toInt() >= 0)
        fault.text += " (tentativas que restam: " + left + ')';
    return fault;
}

// Both certificate files are looked for here, before any request is made. The client's is needed
// only for an https address.
TATConnection::TATConnection(const QUrl &url, const TATCredentials &credentials, const QByteArray &soapAction)
    : m_credentials(credentials), m_authorityKey(ReadAuthorityKey())
{
    constexpr qint64 LargestAnswer = 1 << 20;
    // The template holds the address of this object's own m_connection, so the object must stay
    // where it was made. The SOAPAction value is sent in quotes even when it is empty.
    m_post = {.url = url,
              .method = "POST",
              .headers = {{"Content-Type", "text/xml; charset=utf-8"}, {"SOAPAction", '"' + soapAction + '"'}},
              .clientCertificate = url.scheme() == "https" ? AccessFile(ATKeyFile::Client) : QString(),
              .largestAnswer = LargestAnswer,
              .connection = &m_connection};
    // A setting that is missing, zero or not a number leaves the default time of THttpRequest.
    if (const int seconds = WorkstationSetting("AT/Espera").toInt(); seconds > 0)
        m_post.timeoutSeconds = seconds;
}

void TATConnection::Reach() const
{
    THttpRequest trial = m_post;
    // The trial does not touch the connection that is kept for the calls.
    trial.connection = nullptr;
    trial.connectOnly = true;
    SendHttp(trial);
}

QByteArray TATConnection::Call(const QByteArray &request, const QString &logPath)
{
    // Written before sending, so that the request is on file even if no answer comes. It is the
    // bare request, before Envelope adds the login.
    WriteCallLog(logPath, "_pedido.xml", request);
    try {
        const QByteArray answer = CallTwiceAtMost(request);
        WriteCallLog(logPath, "_resposta.xml", answer);
        return answer;
    } catch (const ETransferError &error) {
        // An EATFault is an ETransferError too, so faults are logged here as well. The line breaks
        // in the text become single spaces.
        WriteCallLog(logPath, "_erro.txt", error.Text().simplified().toUtf8());
        throw;
    }
}

QByteArray TATConnection::CallTwiceAtMost(const QByteArray &request)
{
    try {
        return CallOnce(request);
    } catch (const EATFault &fault) {
        // After a dropped connection the request is repeated with its login, which is good for one call only.
        if (!fault.Fault().IsRepeatedKey())
            throw;
    }
    // Outside the try, so whatever this second attempt raises goes to the caller, even another
    // repeated key.
    return CallOnce(request);
}

QByteArray TATConnection::CallOnce(const QByteArray &request)
{
    THttpRequest post = m_post;
    post.body = Envelope(m_credentials, m_authorityKey.get(), request);
    const THttpAnswer answer = SendHttp(post);
    const QByteArray body = BodyOf(answer.body);
    // Looked at before the HTTP status, because SOAP 1.1 sends its faults with status 500, and the
    // check below would hide the reason they give.
    if (!ATAnswerTexts(body, "faultstring").isEmpty())
        throw EATFault(ReadFault(body));
    if (!answer.Ok() || body.isEmpty())
        throw ETransferError(ETransferError::Other, "O serviço da AT deu uma resposta que não se entende (HTTP "
                                                        + QString::number(answer.status) + ").");
    return body;
}

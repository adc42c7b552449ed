#include "certification/ataccess.h"

#include "certification/storedsecret.h"
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "platform/network/http.h"
#include "platform/system/installation.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QXmlStreamWriter>

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

QString EncipherATPassword(const QString &password)
{
    return EncipherSecret(password, PassPhrase::TaxAuthority);
}

TATCredentials ObterCredenciaisAT()
{
    const auto company =
        TDatabase::Main().Row("SELECT CONTRIBUINTE, ENVDIR_SUBUTIL, ENVDIR_SENHA FROM EMPRESA WHERE ID_EMPRESA = :ID",
                              {{"ID", CurrentCompanyId()}});
    TATCredentials credentials;
    if (company) {
        credentials.taxNumber = company->at(0).toString().removeIf([](QChar c) { return c < u'0' || c > u'9'; });
        credentials.user = credentials.taxNumber + '/' + company->at(1).toString().rightJustified(4, '0').right(4);
        credentials.password = DecipherSecret(company->at(2).toString(), PassPhrase::TaxAuthority);
    }
    const QString panel = " do \"Envio direto\" no painel \"InterNet\"";
    QString missing;
    if (credentials.taxNumber.size() < 9)
        missing += "\r\r• \"NIF\"";
    if (credentials.user.section('/', 1).toInt() <= 0)
        missing += "\r\r• \"Utilizador\"" + panel;
    if (credentials.password.isEmpty())
        missing += "\r\r• \"Senha\"" + panel;
    if (!missing.isEmpty())
        credentials.problem = "Indicar em \"Diversos\\Configurar empresa\":" + missing;
    return credentials;
}

std::unique_ptr<TRowLock> BloquearComunicacao(const QString &name)
{
    auto lock = std::make_unique<TRowLock>();
    const auto take = [&] {
        return lock->Lock("SELECT ID FROM APP_PROPS WHERE CODIGO_UTILIZADOR = 0 AND PROPNAME = :NAME WITH LOCK",
                          {{"NAME", name}});
    };
    try {
        if (take() > 0)
            return lock;
        // The first time there is no row yet.
        if (SetAppProp(name, {}, AppPropOwner::Everybody) && take() > 0)
            return lock;
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::LockConflict)
            return nullptr;
        throw;
    }
    throw EDatabaseError(EDatabaseError::Other, "Erro ao preparar a operação. Impossível continuar.");
}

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
    QByteArray result(text.size() + 16, '\0');
    auto *out = reinterpret_cast<unsigned char *>(result.data());
    int length = 0;
    int rest = 0;
    EVP_EncryptInit_ex(cipher.get(), EVP_aes_128_ecb(), nullptr, Bytes(key), nullptr);
    EVP_EncryptUpdate(cipher.get(), out, &length, Bytes(text), int(text.size()));
    EVP_EncryptFinal_ex(cipher.get(), out + length, &rest);
    return result.left(length + rest);
}

QString AccessFile(const QString &name)
{
    const QString path = KeyFolder() + '/' + name;
    if (!QFile::exists(path))
        throw EDatabaseError(EDatabaseError::NotFound,
                             "Este posto não tem o certificado com que se acede aos serviços da AT:\r" + path);
    return path;
}

// For the tax authority's eyes only.
QByteArray EncryptForAT(const QByteArray &secret)
{
    const QByteArray pem = ReadKeyFile("at-publica.pem");
    const std::unique_ptr<BIO, decltype(&BIO_free)> memory(BIO_new_mem_buf(pem.constData(), int(pem.size())), BIO_free);
    const std::unique_ptr<X509, decltype(&X509_free)> certificate(
        PEM_read_bio_X509(memory.get(), nullptr, nullptr, nullptr), X509_free);
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        certificate ? X509_get_pubkey(certificate.get()) : nullptr, EVP_PKEY_free);
    const std::unique_ptr<EVP_PKEY_CTX, decltype(&EVP_PKEY_CTX_free)> context(
        key ? EVP_PKEY_CTX_new(key.get(), nullptr) : nullptr, EVP_PKEY_CTX_free);
    size_t length = key ? size_t(EVP_PKEY_get_size(key.get())) : 0;
    QByteArray result(qsizetype(length), '\0');
    if (!context || EVP_PKEY_encrypt_init(context.get()) <= 0
        || EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) <= 0
        || EVP_PKEY_encrypt(context.get(), reinterpret_cast<unsigned char *>(result.data()), &length, Bytes(secret),
                            size_t(secret.size()))
               <= 0)
        throw EDatabaseError(EDatabaseError::Damaged,
                             "O certificado da AT não é válido:\r" + KeyFolder() + "/at-publica.pem");
    return result.left(qsizetype(length));
}

void WriteSecurity(QXmlStreamWriter &xml, const TATCredentials &credentials)
{
    // The password travels under a key made for this one request, and that key under the tax authority's own.
    QByteArray key(16, '\0');
    if (RAND_bytes(reinterpret_cast<unsigned char *>(key.data()), int(key.size())) != 1)
        throw EDatabaseError(EDatabaseError::Other, "Erro ao preparar a operação. Impossível continuar.");
    const QByteArray created = QDateTime::currentDateTimeUtc().toString("yyyy-MM-ddTHH:mm:ss.zzzZ").toLatin1();
    const QByteArray password = credentials.password.toUtf8();
    const QByteArray digest = QCryptographicHash::hash(key + created + password, QCryptographicHash::Sha1);

    xml.writeStartElement(SecuritySpace, "Security");
    xml.writeAttribute(SoapSpace, "actor", "http://at.pt/actor/SPA");
    xml.writeAttribute("http://at.pt/wsp/auth", "Version", "2");
    xml.writeStartElement(SecuritySpace, "UsernameToken");
    xml.writeTextElement(SecuritySpace, "Username", credentials.user);
    xml.writeStartElement(SecuritySpace, "Password");
    xml.writeAttribute("Digest", QString::fromLatin1(EncryptAES(key, digest).toBase64()));
    xml.writeCharacters(QString::fromLatin1(EncryptAES(key, password).toBase64()));
    xml.writeEndElement();
    xml.writeTextElement(SecuritySpace, "Nonce", QString::fromLatin1(EncryptForAT(key).toBase64()));
    xml.writeTextElement(SecuritySpace, "Created", QString::fromLatin1(created));
    xml.writeEndElement();
    xml.writeEndElement();
}

QByteArray Envelope(const TATCredentials &credentials, const QByteArray &request)
{
    QByteArray envelope;
    QXmlStreamWriter xml(&envelope);
    xml.writeStartDocument();
    xml.writeNamespace(SoapSpace, "S");
    xml.writeNamespace(SecuritySpace, "wss");
    xml.writeNamespace("http://at.pt/wsp/auth", "at");
    xml.writeStartElement(SoapSpace, "Envelope");
    xml.writeStartElement(SoapSpace, "Header");
    WriteSecurity(xml, credentials);
    xml.writeEndElement();
    xml.writeStartElement(SoapSpace, "Body");
    xml.writeCharacters({});  // ends the tag
    return envelope + request + "</S:Body></S:Envelope>";
}

// The first element inside the SOAP body, with its namespaces.
QByteArray BodyOf(const QByteArray &envelope)
{
    QXmlStreamReader xml(envelope);
    while (xml.readNextStartElement() && xml.name() != u"Body") {
        if (xml.name() != u"Envelope")
            xml.skipCurrentElement();
    }
    if (!xml.readNextStartElement())
        return {};
    QByteArray body;
    QXmlStreamWriter copy(&body);
    int depth = 0;
    do {
        copy.writeCurrentToken(xml);
        depth += xml.isStartElement() ? 1 : xml.isEndElement() ? -1 : 0;
        if (depth > 0)
            xml.readNext();
    } while (depth > 0 && !xml.hasError());
    return xml.hasError() ? QByteArray() : body;
}

QString FaultText(const QByteArray &fault)
{
    QXmlStreamReader xml(fault);
    while (!xml.atEnd()) {
        if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == u"faultstring")
            return xml.readElementText(QXmlStreamReader::IncludeChildElements);
    }
    return {};
}

}  // namespace

QByteArray CallATService(const QUrl &url, const TATCredentials &credentials, const QByteArray &request)
{
    AccessFile("at-publica.pem");
    const THttpAnswer answer =
        SendHttp({.url = url,
                  .method = "POST",
                  .headers = {{"Content-Type", "text/xml; charset=utf-8"}, {"SOAPAction", "\"\""}},
                  .body = Envelope(credentials, request),
                  .clientCertificate = url.scheme() == "https" ? AccessFile("at-cliente.pem") : QString()});
    const QByteArray body = BodyOf(answer.body);
    const QString fault = FaultText(body);
    if (!answer.Ok() || body.isEmpty() || !fault.isEmpty()) {
        throw ETransferError(ETransferError::Other,
                             "O serviço da AT recusou o pedido.\r\r"
                                 + (fault.isEmpty() ? "HTTP " + QString::number(answer.status) : fault));
    }
    return body;
}

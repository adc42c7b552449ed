#include "certification/signature.h"

#include "certification/keys.h"
#include "certification/text.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "platform/database/databaseerror.h"
#include "platform/text/text1252.h"

#include <openssl/evp.h>
#include <openssl/pem.h>

namespace {

using TKey = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
using TDigest = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;

// The file is read each time, so that a missing key is noticed, but parsed only when it has changed.
EVP_PKEY *ReadSigningKey()
{
    static QByteArray parsed;
    static TKey key(nullptr, EVP_PKEY_free);
    const QByteArray pem = SigningKey();
    if (!key || pem != parsed) {
        const std::unique_ptr<BIO, decltype(&BIO_free)> memory(BIO_new_mem_buf(pem.constData(), int(pem.size())),
                                                               BIO_free);
        // A key with a password of its own would ask for it on the terminal.
        const auto noPassword = [](char *, int, int, void *) { return -1; };
        key.reset(PEM_read_bio_PrivateKey(memory.get(), nullptr, noPassword, nullptr));
        parsed = pem;
    }
    if (!key)
        throw EDatabaseError(EDatabaseError::Damaged, "A chave de assinatura não é válida.");
    return key.get();
}

}  // namespace

QString SignDocHash(const QString &text)
{
    EVP_PKEY *key = ReadSigningKey();
    const TDigest digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    const QByteArray bytes = ToAnsi(text);
    const auto *data = reinterpret_cast<const unsigned char *>(bytes.constData());
    QByteArray signature(EVP_PKEY_get_size(key), '\0');
    auto length = size_t(signature.size());
    if (EVP_DigestSignInit(digest.get(), nullptr, EVP_sha1(), nullptr, key) != 1
        || EVP_DigestSign(digest.get(), reinterpret_cast<unsigned char *>(signature.data()), &length, data,
                          size_t(bytes.size()))
               != 1)
        throw EDatabaseError(EDatabaseError::Other, "Erro ao assinar o documento.");
    return QString::fromLatin1(signature.left(qsizetype(length)).toBase64());
}

bool VerifyDocHash(const QString &text, const QString &signature)
{
    EVP_PKEY *key = ReadSigningKey();
    const TDigest digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    const QByteArray bytes = ToAnsi(text);
    const QByteArray sealed = QByteArray::fromBase64(signature.toLatin1());
    return EVP_DigestVerifyInit(digest.get(), nullptr, EVP_sha1(), nullptr, key) == 1
           && EVP_DigestVerify(digest.get(), reinterpret_cast<const unsigned char *>(sealed.constData()),
                               size_t(sealed.size()), reinterpret_cast<const unsigned char *>(bytes.constData()),
                               size_t(bytes.size()))
                  == 1;
}

bool IsSignedDocType(int docType)
{
    using namespace ClientType;
    const auto type = TClientType(docType);
    return IsInvoicingDoc(type) || IsTransportDoc(type)
           || IsOneOf(type, {Quote, ProForma, InternalOut, InternalIn, Order});
}

QString SignatureText(const TSignedValues &doc)
{
    const QString day = doc.issueDate.toString("yyyy-MM-dd");
    return QStringList{day,
                       doc.registered.isValid() ? doc.registered.toString("yyyy-MM-ddTHH:mm:ss") : day + "T00:00:00",
                       QString::number(doc.docType) + ' ' + FormatDocNumber(doc.number), FormatFloatDot(doc.total, 2),
                       doc.previousHash}
        .join(';');
}

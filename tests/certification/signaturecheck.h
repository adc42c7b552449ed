/*
 * Verifies a document's signature over its ANSI text with the public key that HASHCONTROL names.
 * Parsed keys stay cached by their PEM for the life of the process.
 */
#pragma once

#include "certification/keyvault.h"
#include "platform/text/text1252.h"

#include <openssl/evp.h>
#include <openssl/pem.h>

#include <memory>

// Whether the version of the key that a document's HASHCONTROL names made this signature of the text.
inline bool VerifyDocHash(const QString &text, const QString &signature, const QString &hashControl)
{
    static std::map<QByteArray, std::shared_ptr<EVP_PKEY>> keys;
    // The version is what stands before the first hyphen: "1-x" asks for key 1, and text without a
    // number there for key 0.
    const QByteArray pem = PublicSigningKey(hashControl.section('-', 0, 0).toInt());
    std::shared_ptr<EVP_PKEY> &key = keys[pem];
    // A PEM that cannot be parsed leaves a null entry, so the next call tries again and this one
    // returns false.
    if (!key) {
        const std::unique_ptr<BIO, decltype(&BIO_free)> memory(BIO_new_mem_buf(pem.constData(), int(pem.size())),
                                                               BIO_free);
        key.reset(PEM_read_bio_PUBKEY(memory.get(), nullptr, nullptr, nullptr), EVP_PKEY_free);
    }
    const auto bytes = [](const QByteArray &data) { return reinterpret_cast<const unsigned char *>(data.constData()); };
    const QByteArray signedText = ToAnsi(text);
    const QByteArray made = QByteArray::fromBase64(signature.toLatin1());
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    return key && EVP_DigestVerifyInit(digest.get(), nullptr, EVP_sha1(), nullptr, key.get()) == 1
           && EVP_DigestVerify(digest.get(), bytes(made), size_t(made.size()), bytes(signedText),
                               size_t(signedText.size()))
                  == 1;
}

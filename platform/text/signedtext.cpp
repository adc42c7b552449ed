/*
 * Checks an Ed25519 signature with OpenSSL; a key of the wrong length yields no EVP_PKEY, and the
 * answer is then false.
 */
#include "platform/text/signedtext.h"

#include <openssl/evp.h>

#include <memory>

static const unsigned char *Bytes(const QByteArray &bytes)
{
    return reinterpret_cast<const unsigned char *>(bytes.constData());
}

bool IsSignedText(const QByteArray &publicKey, const QByteArray &text, const QByteArray &signature)
{
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, Bytes(publicKey), size_t(publicKey.size())),
        EVP_PKEY_free);
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> check(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    // No digest is named, since Ed25519 hashes the text itself. Failures come as 0 or as a
    // negative number, so only 1 counts as success.
    return key && EVP_DigestVerifyInit(check.get(), nullptr, nullptr, nullptr, key.get()) == 1
           && EVP_DigestVerify(check.get(), Bytes(signature), size_t(signature.size()), Bytes(text),
                               size_t(text.size()))
                  == 1;
}

/*
 * Makes, reads and uses the RSA key that signs documents, through OpenSSL. Generate gives a new
 * key as PEM text, FromPrivate turns such text into a key with its public half, and Sign works
 * only on a key that was read that way. What OpenSSL allocates is held by smart pointers, so each
 * early return or exception frees it.
 */
#include "certification/rsakey.h"

#include "platform/database/databaseerror.h"

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>

// The tax authority takes signatures of 172 characters, which are those of 1024 bits.
constexpr int Bits = 1024;

using TMemory = std::unique_ptr<BIO, decltype(&BIO_free)>;
using TDigest = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;

static QByteArray Written(const TMemory &memory)
{
    char *text = nullptr;
    const long length = BIO_get_mem_data(memory.get(), &text);
    // The text belongs to the BIO and goes with it, so it is copied here.
    return {text, length};
}

static const unsigned char *Bytes(const QByteArray &bytes)
{
    return reinterpret_cast<const unsigned char *>(bytes.constData());
}

// A key with a password of its own would ask for it on the terminal.
static int NoPassword(char *, int, int, void *)
{
    // A negative length makes the reading fail, and FromPrivate then returns an empty key.
    return -1;
}

QByteArray TRsaKey::Generate()
{
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(EVP_RSA_gen(Bits), EVP_PKEY_free);
    const TMemory memory(BIO_new(BIO_s_mem()), BIO_free);
    // Without a cipher the private key is written unencrypted, which is what FromPrivate can read.
    if (!key || !PEM_write_bio_PrivateKey(memory.get(), key.get(), nullptr, nullptr, 0, nullptr, nullptr))
        throw EDatabaseError(EDatabaseError::Other, "Erro ao criar a chave de assinatura.");
    return Written(memory);
}

TRsaKey TRsaKey::FromPrivate(const QByteArray &pem)
{
    const TMemory text(BIO_new_mem_buf(pem.constData(), int(pem.size())), BIO_free);
    const TMemory publicText(BIO_new(BIO_s_mem()), BIO_free);
    TRsaKey key;
    key.m_key.reset(PEM_read_bio_PrivateKey(text.get(), nullptr, NoPassword, nullptr), EVP_PKEY_free);
    // The test for a key comes first, as the calls after it need one. A key of another kind or
    // size is turned away here, not at the first signature.
    if (!key || !EVP_PKEY_is_a(key.m_key.get(), "RSA") || EVP_PKEY_get_bits(key.m_key.get()) != Bits
        || !PEM_write_bio_PUBKEY(publicText.get(), key.m_key.get()))
        return {};
    key.m_public = Written(publicText).trimmed();
    return key;
}

QByteArray TRsaKey::Sign(const QByteArray &text) const
{
    const TDigest digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    // An RSA signature is as long as its key: 1024 / 8 = 128 bytes, which make 172 characters in
    // Base64. The bytes are returned raw, for the caller to encode.
    QByteArray signature(Bits / 8, '\0');
    auto length = size_t(signature.size());
    if (!m_key || EVP_DigestSignInit(digest.get(), nullptr, EVP_sha1(), nullptr, m_key.get()) != 1
        || EVP_DigestSign(digest.get(), reinterpret_cast<unsigned char *>(signature.data()), &length, Bytes(text),
                          size_t(text.size()))
               != 1)
        throw EDatabaseError(EDatabaseError::Other, "Erro ao assinar o documento.");
    return signature;
}

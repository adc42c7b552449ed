#pragma once

#include <QByteArray>

#include <memory>

struct evp_pkey_st;

// A private RSA key as documents are signed with it: 1024 bits, PKCS #1 version 1.5, SHA-1.
class TRsaKey
{
public:
    // A new private key, PEM.
    static QByteArray Generate();
    // Empty for a text that is no such key.
    static TRsaKey FromPrivate(const QByteArray &pem);

    explicit operator bool() const { return m_key != nullptr; }
    // PEM.
    const QByteArray &PublicKey() const { return m_public; }
    QByteArray Sign(const QByteArray &text) const;

private:
    std::shared_ptr<evp_pkey_st> m_key;
    QByteArray m_public;
};

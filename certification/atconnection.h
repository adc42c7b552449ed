#pragma once

#include "certification/ataccess.h"
#include "certification/atanswers.h"
#include "platform/network/http.h"

#include <QStringList>

struct evp_pkey_st;

// The certificates that the tax authority gives to the maker of a program, in KeyFolder().
namespace ATKeyFile {
constexpr const char *Authority = "at-publica.pem";  // its own, under which passwords travel
constexpr const char *Client = "at-cliente.pem";     // the program's, with its key
}  // namespace ATKeyFile
// The path of the missing one follows.
inline constexpr char NoATCertificate[] = "Este posto não tem o certificado com que se acede aos serviços da AT:\r";

// A service turned the call itself down, without looking at what it asks.
class EATFault : public ETransferError
{
public:
    explicit EATFault(const TATFault &fault);
    const TATFault &Fault() const { return m_fault; }

private:
    TATFault m_fault;
};

// Calls to one of the tax authority's web services, over one connection. The workstation's setting "AT/Espera" says for
// how many seconds an answer is awaited.
class TATConnection
{
public:
    // Raises EDatabaseError when this installation has no certificates for it.
    TATConnection(const QUrl &url, const TATCredentials &credentials, const QByteArray &soapAction = {});

    // Sends nothing. Raises ETransferError when the service is not there, or is not who it says.
    void Reach() const;
    // Posts the element inside the SOAP body and answers the one that came back in its place. Raises EATFault, or
    // another ETransferError when no answer came that can be read. Both go into the log, without the login.
    QByteArray Call(const QByteArray &request, const QString &logPath = {});

private:
    QByteArray CallTwiceAtMost(const QByteArray &request);
    QByteArray CallOnce(const QByteArray &request);

    TATCredentials m_credentials;
    std::shared_ptr<evp_pkey_st> m_authorityKey;
    THttpConnection m_connection;
    THttpRequest m_post;
};

// What the elements of this name say, wherever they stand in an answer.
QStringList ATAnswerTexts(const QByteArray &answer, const QString &name);

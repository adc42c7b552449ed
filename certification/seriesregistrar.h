#pragma once

#include "certification/taxrules.h"

#include <QDate>
#include <QUrl>

class TATConnection;
struct TATCredentials;
struct TSeriesAnswer;

// Ways of getting a validation code for a series.

struct TSeriesToRegister
{
    QString series;  // as it stands in the document numbers: "2601"
    TSeriesClass docClass;
    bool recovery = false;  // for documents that repeat others, issued by hand or elsewhere
    int firstNumber = 1;
    QDate startDate;
};

struct TRegistrationAnswer
{
    QString validationCode = {};  // empty when it was refused
    QString message = {};
};

class ISeriesRegistrar
{
public:
    virtual ~ISeriesRegistrar() = default;
    virtual TRegistrationAnswer Register(const TSeriesToRegister &series) = 0;
};

// The series was registered on the tax authority's site; the user typed the code that it gave.
class TManualRegistrar : public ISeriesRegistrar
{
public:
    explicit TManualRegistrar(const QString &typedCode) : m_code(typedCode.trimmed().toUpper()) {}
    TRegistrationAnswer Register(const TSeriesToRegister &series) override;

private:
    QString m_code;
};

// A series as the tax authority has it.
struct THeldSeries
{
    QString code;
    int firstNumber = 0;
    QDate registered;
    QString program;  // the number of the certificate
};

// Asks the tax authority's web service. Once that refuses the login, or does not answer, it is asked no more: it counts
// the tries, and each may take the whole time of waiting.
class TOnlineRegistrar : public ISeriesRegistrar
{
public:
    // The workstation's setting "AT/Series", usually the tax authority's address.
    TOnlineRegistrar();
    explicit TOnlineRegistrar(const QUrl &url) : m_url(url) {}
    TRegistrationAnswer Register(const TSeriesToRegister &series) override;
    // What it has, where it took the last series for registered. Only the user knows whether that is this one: another
    // database may have registered it for documents of its own.
    const std::optional<THeldSeries> &Held() const { return m_held; }

private:
    TRegistrationAnswer Ask(const TSeriesToRegister &series, const TATCredentials &credentials);
    // Of a series that it took for registered: looks up what it has, and answers what to tell the user besides.
    QString LookUp(const TSeriesToRegister &series, TATConnection &service);
    // Empty unless the answer refuses the access.
    QString Stopped(const TSeriesAnswer &answer);

    QUrl m_url;
    std::optional<THeldSeries> m_held;
    QString m_stopped;  // why it is asked no more
};

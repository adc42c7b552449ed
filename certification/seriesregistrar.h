#pragma once

#include "certification/taxrules.h"

#include <QDate>
#include <QUrl>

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

// Asks the tax authority's web service.
class TOnlineRegistrar : public ISeriesRegistrar
{
public:
    // The workstation's setting "AT/Series", usually the tax authority's address.
    TOnlineRegistrar();
    explicit TOnlineRegistrar(const QUrl &url) : m_url(url) {}
    TRegistrationAnswer Register(const TSeriesToRegister &series) override;

private:
    QUrl m_url;
};

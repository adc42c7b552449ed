#pragma once

#include "printing/templates.h"

// What certification asks before a tax document is printed. Each check answers its message, or an empty text.

// Gathers what a template lacks.
class TMissingFields
{
public:
    void Require(bool shown, const QString &caption);
    // The captions stand in their quotes already.
    void RequireOneOf(bool shown, const QString &one, const QString &other);
    // The company's tax number and one of its names.
    void RequireIssuer(const TTemplate &printed);
    QString Text() const;

private:
    QString m_missing;
    QString m_alternatives;
};

// With what it lacks, or else when it is not validated. The folder is that of the templates which it recommends.
QString RefuseTemplate(const TTemplate &printed, const QString &missingFields, const QString &folder = "Clientes");
QString RefuseDocWithoutLines(int docType, int docCode, qint64 number);
bool IsIssuerTaxNumberValid();
QString RefuseIssuerTaxNumber();

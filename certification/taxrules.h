#pragma once

#include "frame/company/doctypes.h"

#include <QString>

#include <optional>

// Stands for the final consumer, and for every Portuguese number that is not valid.
inline constexpr char FinalConsumerNIF[] = "999999990";

// A tax number without its country prefix. Portuguese ones (the country may be left out) are checked.
QString NormalizeNIF(const QString &nif, const QString &country = {});

// Two letters by which the tax authority knows a document type; "OU" for any other. The kind of the series tells
// receipts of the cash VAT regime.
QString DocTypeToSaftCode(int docType, int seriesKind = 0);
// The same for the types that become electronic invoices, else empty.
QString InvoiceDocTypeCode(int docType);

// How series of a document type are registered at the tax authority; nothing for types that need no ATCUD.
struct TSeriesClass
{
    QString classCode;
    QString typeCode;
};
std::optional<TSeriesClass> SeriesClass(int docType, int seriesKind = 0);

// "M" and two digits; "M99" when the code is none.
QString NormalizeExemptionCode(const QString &code);
// RED, INT, NOR, or what a rate of 0 means by its exemption: ISE, OUT, and NA for what is not taxed at all (NS where
// the reader wants it so).
QString SaftTaxCode(long double rate, const QString &exemptionCode, bool notSubjectAsNS = false);

// Series of the cash VAT regime.
inline bool IsCashVATSeries(int seriesKind)
{
    return IsOneOf(seriesKind, SeriesKind::OfCashVAT);
}

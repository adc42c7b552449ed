/*
 * Translates document types, tax numbers, exemption codes and VAT rates into the codes of the tax
 * authority. The functions keep no state, and input they do not recognise mostly falls to a
 * catch-all code instead of an error. SeriesClass builds on DocTypeToSaftCode, and SaftTaxCode on
 * NormalizeExemptionCode.
 */
#include "certification/taxrules.h"

using namespace ClientType;

static bool IsValidPortugueseNIF(const QString &digits)
{
    // 123456789 has to be excluded by name because its check digit fits: the sum is 156, 156 % 11
    // = 2, and 11 - 2 = 9.
    if (digits.size() != 9 || digits == "123456789" || digits.startsWith('0'))
        return false;
    int sum = 0;
    for (int i = 0; i < 8; ++i)
        sum += digits[i].digitValue() * (9 - i);
    // For 999999990 the sum is 9 * 44 = 396, the remainder 0 and check 11. Both 10 and 11 stand
    // for the digit 0, so the number is valid.
    const int check = 11 - sum % 11;
    return digits[8].digitValue() == (check >= 10 ? 0 : check);
}

QString NormalizeNIF(const QString &nif, const QString &country)
{
    const QString code = country.trimmed().isEmpty() ? QString("PT") : country.trimmed().toUpper();
    QString number = nif.trimmed().toUpper();
    // Greek numbers carry another prefix than the country's code; the Swiss "CHE" belongs to the number.
    const QString prefix = code == "GR" && number.startsWith("EL") ? QString("EL") : code;
    if (number.startsWith(prefix) && !number.startsWith("CHE"))
        number = number.mid(prefix.size()).trimmed();

    if (code == "PT") {
        number.removeIf([](QChar c) { return c < u'0' || c > u'9'; });
        return IsValidPortugueseNIF(number) ? number : QString(FinalConsumerNIF);
    }
    if (code == "AO") {
        // The text is already in upper case, so this drops punctuation and accented letters but
        // keeps A to Z.
        number.removeIf([](QChar c) { return !c.isLetterOrNumber() || c > u'Z'; });
        return number.size() >= 10 && number.size() <= 15 ? number : QString("999999999");
    }
    return number;
}

QString DocTypeToSaftCode(int docType, int seriesKind)
{
    switch (docType) {
    case Invoice: return "FT";
    case CashSale: return "VD";
    case DebitNote: return "ND";
    case CreditNote: return "NC";
    case Quote: return "OR";
    case ProForma: return "PF";
    case TransportGuide: return "GT";
    case DeliveryGuide: return "GR";
    case ReturnNote: return "GD";
    case SalesTicket: return "TV";
    case Receipt:
    case Compensation: return IsCashVATSeries(seriesKind) ? "RC" : "RG";
    case Order: return "NE";
    case SimplifiedInvoice: return "FS";
    case ConsignmentGuide: return "GC";
    default: return "OU";
    }
}

QString InvoiceDocTypeCode(int docType)
{
    return IsOneOf(docType, {Invoice, DebitNote, CreditNote, SimplifiedInvoice}) ? DocTypeToSaftCode(docType)
                                                                                 : QString();
}

std::optional<TSeriesClass> SeriesClass(int docType, int seriesKind)
{
    switch (docType) {
    case Invoice:
    case DebitNote:
    case CreditNote:
    case SimplifiedInvoice: return TSeriesClass{"SI", DocTypeToSaftCode(docType)};
    // Written out because DocTypeToSaftCode has no case for this type and would give "OU".
    case InvoiceReceipt: return TSeriesClass{"SI", "FR"};
    case TransportGuide:
    case DeliveryGuide:
    case ReturnNote:
    case ConsignmentGuide: return TSeriesClass{"MG", DocTypeToSaftCode(docType)};
    case Quote:
    case ProForma:
    case InternalOut:
    case InternalIn:
    case Order: return TSeriesClass{"WD", DocTypeToSaftCode(docType)};
    case Receipt:
    case Compensation: return TSeriesClass{"PY", DocTypeToSaftCode(docType, seriesKind)};
    default: return {};
    }
}

QString NormalizeExemptionCode(const QString &code)
{
    const QString trimmed = code.trimmed();
    const auto isDigit = [&trimmed](int i) { return trimmed[i] >= u'0' && trimmed[i] <= u'9'; };
    // The length is tested first, so the indexes exist. "M7" and "m07" become "M99"; anything
    // after the two digits is kept.
    return trimmed.size() >= 3 && trimmed[0] == 'M' && isDigit(1) && isDigit(2) ? trimmed : QString("M99");
}

QString SaftTaxCode(long double rate, const QString &exemptionCode, bool notSubjectAsNS)
{
    if (rate == 0) {
        // Once normalised, codes can be compared as text: "M13" gives OUT, "M07" gives ISE.
        const QString code = NormalizeExemptionCode(exemptionCode);
        if (code == "M99")
            return notSubjectAsNS ? "NS" : "NA";
        // The margin schemes.
        return code >= "M12" && code <= "M15" ? "OUT" : "ISE";
    }
    // A rate of 6 gives RED, 13 still INT and 23 NOR.
    if (rate < 7)
        return "RED";
    return rate <= 13 ? "INT" : "NOR";
}

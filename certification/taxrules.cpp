#include "certification/taxrules.h"

static bool IsValidPortugueseNIF(const QString &digits)
{
    if (digits.size() != 9 || digits == "123456789" || digits.startsWith('0'))
        return false;
    int sum = 0;
    for (int i = 0; i < 8; ++i)
        sum += digits[i].digitValue() * (9 - i);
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
        number.removeIf([](QChar c) { return !c.isLetterOrNumber() || c > u'Z'; });
        return number.size() >= 10 && number.size() <= 15 ? number : QString("999999999");
    }
    return number;
}

QString DocTypeToSaftCode(int docType, int seriesKind)
{
    switch (docType) {
    case 1: return "FT";
    case 2: return "VD";
    case 3: return "ND";
    case 4: return "NC";
    case 5: return "OR";
    case 6: return "PF";
    case 7: return "GT";
    case 8: return "GR";
    case 9: return "GD";
    case 12: return "TV";
    case 13:
    case 89: return IsCashVATSeries(seriesKind) ? "RC" : "RG";
    case 14: return "NE";
    case 16: return "FS";
    case 96: return "GC";
    default: return "OU";
    }
}

QString InvoiceDocTypeCode(int docType)
{
    return docType == 1 || docType == 3 || docType == 4 || docType == 16 ? DocTypeToSaftCode(docType) : QString();
}

std::optional<TSeriesClass> SeriesClass(int docType, int seriesKind)
{
    switch (docType) {
    case 1:
    case 3:
    case 4:
    case 16: return TSeriesClass{"SI", DocTypeToSaftCode(docType)};
    case 17: return TSeriesClass{"SI", "FR"};
    case 7:
    case 8:
    case 9:
    case 96: return TSeriesClass{"MG", DocTypeToSaftCode(docType)};
    case 5:
    case 6:
    case 10:
    case 11:
    case 14: return TSeriesClass{"WD", DocTypeToSaftCode(docType)};
    case 13:
    case 89: return TSeriesClass{"PY", DocTypeToSaftCode(docType, seriesKind)};
    default: return {};
    }
}

QString NormalizeExemptionCode(const QString &code)
{
    const QString trimmed = code.trimmed();
    const auto isDigit = [&trimmed](int i) { return trimmed[i] >= u'0' && trimmed[i] <= u'9'; };
    return trimmed.size() >= 3 && trimmed[0] == 'M' && isDigit(1) && isDigit(2) ? trimmed : QString("M99");
}

QString SaftTaxCode(long double rate, const QString &exemptionCode, bool notSubjectAsNS)
{
    if (rate == 0) {
        const QString code = NormalizeExemptionCode(exemptionCode);
        if (code == "M99")
            return notSubjectAsNS ? "NS" : "NA";
        // The margin schemes.
        return code >= "M12" && code <= "M15" ? "OUT" : "ISE";
    }
    if (rate < 7)
        return "RED";
    return rate <= 13 ? "INT" : "NOR";
}

/*
 * Turns a stored document into the text of its tax QR code and draws it: a run of "letter:value"
 * fields, in the order of their letters and parted by asterisks. BuildQRCodeContentAT takes the
 * amounts from the document's own lines and totals, while QRCodeContent lets a caller bring
 * others. TaxFields spreads the amounts over regions and kinds of rate. Values that may be missing
 * get a filler, so that their field is still written.
 */
#include "documents/print/qrcode.h"

#include "certification/keys.h"
#include "certification/taxrules.h"
#include "certification/text.h"
#include "documents/print/printtexts.h"
#include "documents/reported.h"
#include "frame/company/company.h"
#include "platform/paper/barcode.h"

bool QRCodeInForce(const QDate &date)
{
    return date >= QDate(2022, 1, 1);
}

QString SignatureCharacters(const QString &hash)
{
    return hash.mid(0, 1) + hash.mid(10, 1) + hash.mid(20, 1) + hash.mid(30, 1);
}

static QString FormatQRAmount(long double amount)
{
    return FormatFloatDot(amount, 2);
}

static bool IsNotSubject(const TLineVAT &kind)
{
    static const QStringList codes{"M99", "M12", "M13", "M14", "M15"};
    return kind.rate == 0 && codes.contains(kind.exemptionCode);
}

// The digit of the field that holds the base; the next one holds its VAT.
static int BaseField(const TLineVAT &kind)
{
    static const QHash<QString, int> fields{{"RED", 3}, {"INT", 5}, {"NOR", 7}};
    // A code that is not in the table goes to digit 2, the one base that has no VAT field after
    // it.
    return fields.value(SaftTaxCode(kind.rate, kind.exemptionCode), 2);
}

// Fields I to L. The issuer's region comes first.
static QStringList TaxFields(const TClientDoc &doc, const std::vector<TVATGroup> &groups)
{
    const QString home = GetCompanyTaxRegion().isEmpty() ? "PT" : GetCompanyTaxRegion();
    std::map<std::pair<bool, QString>, std::map<int, TVATGroup>> regions;
    // Kept apart from a sum of 0: a group that is not subject writes its field even if its amounts
    // cancel out.
    std::optional<long double> notSubject;
    for (const TVATGroup &group : groups) {
        if (IsNotSubject(group.kind)) {
            notSubject = notSubject.value_or(0) + group.net;
            continue;
        }
        const QString region = group.kind.region.isEmpty() ? home : group.kind.region;
        TVATGroup &sum = regions[{region != home, region}][BaseField(group.kind)];
        sum.net += group.net;
        sum.vat += group.vat;
    }

    QStringList fields;
    // This also happens where all the groups are not subject to VAT; field L then follows the lone
    // I1.
    if (regions.empty())
        fields << "I1:" + (IsInvoicingDoc(doc.type) || IsSettledAtIssue(doc.type) ? home : "0");
    char letter = 'I';
    for (const auto &[region, classes] : regions) {
        const auto field = [letter](int digit) { return letter + QString::number(digit) + ':'; };
        fields << field(1) + region.second;
        for (const auto &[digit, sum] : classes) {
            fields << field(digit) + FormatQRAmount(sum.net);
            // A base of 100 at the normal rate of 23% gives I7:100.00 and I8:23.00. A VAT of 0 is
            // written only beside a positive base.
            if (digit != 2 && (sum.net > 0 || sum.vat != 0))
                fields << field(digit + 1) + FormatQRAmount(sum.vat);
        }
        // Regions may use I, J and K; L is taken by the amount that is not subject.
        ++letter;
    }
    if (notSubject)
        fields << "L:" + FormatQRAmount(*notSubject);
    return fields;
}

QString QRCodeContent(const TClientDoc &doc, const TQRAmounts &amounts)
{
    auto [country, number] = BuyerTaxId(doc);
    // A foreign number is free text; no value may be empty or hold the separator.
    const QString buyer = number.remove('*').left(30);
    QStringList fields{"A:" + NormalizeNIF(Company().taxNumber),
                       "B:" + (buyer.isEmpty() ? FinalConsumerNIF : buyer),
                       "C:" + country.left(12),
                       "D:" + DocTypeToSaftCode(doc.type, doc.seriesKind),
                       doc.state == DocState::Cancelled ? "E:A" : "E:N",
                       "F:" + doc.issueDate.toString("yyyyMMdd"),
                       "G:" + DocIdText(doc),
                       "H:" + (doc.issue.atcud.isEmpty() ? "0" : doc.issue.atcud.left(70))};
    fields << TaxFields(doc, amounts.groups) << "N:" + FormatQRAmount(amounts.vat)
           << "O:" + FormatQRAmount(amounts.total);
    if (amounts.withholding > 0)
        fields << "P:" + FormatQRAmount(amounts.withholding);
    fields << "Q:" + (doc.issue.hash.isEmpty() ? "0" : SignatureCharacters(doc.issue.hash))
           << "R:" + GetSoftwareCertNumber();
    return fields.join('*');
}

QString BuildQRCodeContentAT(const TClientDoc &doc, bool noAmounts)
{
    // Empty amounts leave no groups, so N and O say 0.00 and there is no P.
    if (noAmounts)
        return QRCodeContent(doc, {});
    // The document's total has the withholding taken off, and the code wants it before that: 1000
    // of base, 230 of VAT and 250 withheld are stored as 980, and go out as O:1230.00 and
    // P:250.00.
    return QRCodeContent(doc, {.groups = VATGroups(doc.lines),
                               .vat = doc.totals.vat.first,
                               .total = doc.totals.total.first + doc.totals.withholding.first,
                               .withholding = doc.totals.withholding.first});
}

QImage DrawQRCodeImage(const QString &content)
{
    return QrCodeImage(content.toLatin1());
}

/*
 * Writes the allowances, taxes, totals and lines of the invoice, in that order. WriteUblMoney has
 * UblAmounts work out the figures once, and the static writers take them from there, so that
 * totals and parts agree. The amounts point into the lines of the document, which must therefore
 * outlive them. The corrected documents serve only to name the source of each line.
 */
#include "atcomm/einvoice/ubl/ublmoney.h"

#include "atcomm/einvoice/ubl/ublamounts.h"
#include "certification/taxrules.h"
#include "certification/text.h"
#include "documents/print/printtexts.h"
#include "frame/values/rounding.h"

#include <cmath>

// What the Portuguese rules allow between an amount and the product that should give it.
static constexpr long double Tolerance = 1;

// Kept apart from WriteCategory because a tax subtotal has the exemption between the percentage
// and the tax scheme.
static void WriteRate(TUblText &xml, const TLineVAT &vat)
{
    xml.Value("ID", SaftTaxCode(vat.rate, vat.exemptionCode));
    xml.Value("Percent", FormatFloatDot(vat.rate, 2));
}

static void WriteCategory(TUblText &xml, const QString &name, const TLineVAT &vat)
{
    xml.Group(name, [&] {
        WriteRate(xml, vat);
        xml.VATScheme();
    });
}

static void WriteDiscountReason(TUblText &xml, const QString &reason)
{
    xml.Value("ChargeIndicator", "false");
    xml.Value("AllowanceChargeReasonCode", "95");
    xml.Value("AllowanceChargeReason", reason);
}

// The amount is positive although the line's price was below zero: an allowance is subtracted by
// its nature. It carries its own tax category because it lessens what is taxed at that rate.
static void WriteAllowance(TUblText &xml, const TUblAllowance &allowance)
{
    xml.Group("AllowanceCharge", [&] {
        WriteDiscountReason(xml, "Acerto por valor na linha do documento");
        xml.Amount("Amount", allowance.amount);
        WriteCategory(xml, "TaxCategory", allowance.vat);
    });
}

static void WriteTaxSubtotal(TUblText &xml, const TVATGroup &tax)
{
    xml.Group("TaxSubtotal", [&] {
        // UblAmounts leaves this net unrounded, hence the third decimal; the VAT is already in
        // cents.
        xml.Amount("TaxableAmount", tax.net, 3);
        xml.Amount("TaxAmount", tax.vat);
        xml.Group("TaxCategory", [&] {
            WriteRate(xml, tax.kind);
            // Only rate 0 needs a reason. A blank exemption text is written as "NA".
            if (tax.kind.rate == 0) {
                xml.Value("TaxExemptionReasonCode", tax.kind.exemptionCode);
                xml.Text("TaxExemptionReason", tax.kind.exemption, 200);
            }
            xml.VATScheme();
        });
    });
}

static void WriteTotals(TUblText &xml, const TUblAmounts &amounts)
{
    xml.Group("TaxTotal", [&] {
        xml.Amount("TaxAmount", amounts.vat);
        for (const TVATGroup &tax : amounts.taxes)
            WriteTaxSubtotal(xml, tax);
    });
    // What is withheld stands in notes and does not lessen the amount to pay.
    xml.Group("LegalMonetaryTotal", [&] {
        // With a line of 100, an allowance of 10 and VAT at 23%, the net is 90 and the VAT 20.70.
        // This gives 100 here, 90 without tax, and 110.70 with tax and to pay.
        xml.Amount("LineExtensionAmount", amounts.net + amounts.allowanceTotal);
        xml.Amount("TaxExclusiveAmount", amounts.net);
        xml.Amount("TaxInclusiveAmount", amounts.net + amounts.vat);
        xml.Amount("AllowanceTotalAmount", amounts.allowanceTotal);
        xml.Amount("ChargeTotalAmount", 0);
        xml.Amount("PrepaidAmount", 0);
        xml.Amount("PayableAmount", amounts.net + amounts.vat);
    });
}

static void WriteLineDiscount(TUblText &xml, const TUblLine &line)
{
    // A factor of 0.87654 gives 12.35%. On a gross of 1000 that makes 123.50 against a discount of
    // 123.46, and the percentage stays; on 100000 it makes 12350 against 12346, and it is left
    // out.
    const long double percent = VarRound(100 * (1 - DiscountFactor(*line.line)), 2);
    // Two decimals do not tell several discounts on a large amount well enough; then the amount stands alone.
    const bool percentFits =
        std::fabs(VarRound(line.gross, 2) * percent / 100 - VarRound(line.discount, 2)) < Tolerance;
    xml.Group("AllowanceCharge", [&] {
        WriteDiscountReason(xml, "Desconto comercial na linha");
        // Percentage and base go together or not at all. They are tested separately because the
        // schema has the amount between them.
        if (percentFits)
            xml.Value("MultiplierFactorNumeric", FormatFloatDot(percent, 2));
        xml.Amount("Amount", line.discount);
        if (percentFits)
            xml.Amount("BaseAmount", line.gross);
    });
}

static void WriteProperty(TUblText &xml, const QString &name, const QString &value)
{
    xml.Group("AdditionalItemProperty", [&] {
        xml.Value("Name", name);
        xml.Text("Value", value, 200);
    });
}

// mentioned: the corrected documents that the lines before have named, by which they are numbered.
static void WriteItem(TUblText &xml, const TDocLine &line, const std::vector<TClientDoc> &corrected,
                      QList<int> &mentioned)
{
    xml.Text("Name", line.description, 200);
    WriteCategory(xml, "ClassifiedTaxCategory", line.vat);
    // WriteCategory has no place for the exemption, so a line gives it as two item properties.
    if (line.vat.rate == 0) {
        WriteProperty(xml, "#TAXEXEMPTIONREASONCODE@CLASSIFIEDTAXCATEGORY#",
                      NormalizeExemptionCode(line.vat.exemptionCode));
        WriteProperty(xml, "#TAXEXEMPTIONREASON@CLASSIFIEDTAXCATEGORY#", line.vat.exemption);
    }
    // Ends here for a line without a source, for one whose source did not load, and for the lines
    // of an ordinary invoice, where the list is empty.
    const auto source = std::ranges::find(corrected, line.source.associated, &TClientDoc::code);
    if (source == corrected.end())
        return;
    if (!mentioned.contains(source->code))
        mentioned << source->code;
    // Lines that refer to documents A, B and A again get 001, 002 and 001.
    const int place = int(mentioned.indexOf(source->code)) + 1;
    WriteProperty(xml, QString::asprintf("#ID@INVOICEDOCUMENTREFERENCE@BILLINGREFERENCE-%03d#", place),
                  DocIdText(*source));
}

void WriteUblMoney(TUblText &xml, const TClientDoc &doc, const std::vector<TClientDoc> &corrected, int lineDecimals)
{
    const TUblAmounts amounts = UblAmounts(doc, lineDecimals);
    for (const TUblAllowance &allowance : amounts.allowances)
        WriteAllowance(xml, allowance);
    WriteTotals(xml, amounts);

    const bool credit = doc.type == ClientType::CreditNote;
    // Declared outside the loop so that the numbering carries on from line to line.
    QList<int> mentioned;
    for (const TUblLine &line : amounts.lines) {
        xml.Group(credit ? "CreditNoteLine" : "InvoiceLine", [&] {
            xml.Value("ID", QString::number(line.line->code));
            // For a line with a price below zero, UblAmounts has turned the sign of the quantity
            // and made the price positive, so their product is unchanged.
            xml.Value(credit ? "CreditedQuantity" : "InvoicedQuantity", FormatFloatDot(line.quantity, 3),
                      "unitCode=\"" + UnitCode(line.line->unit) + '"');
            xml.Amount("LineExtensionAmount", line.net, lineDecimals);
            // A line below zero has discount 0 and gets no group, because its price already
            // includes the discount.
            if (line.discount > 0)
                WriteLineDiscount(xml, line);
            xml.Group("Item", [&] { WriteItem(xml, *line.line, corrected, mentioned); });
            xml.Group("Price", [&] { xml.Amount("PriceAmount", line.price, lineDecimals); });
        });
    }
}

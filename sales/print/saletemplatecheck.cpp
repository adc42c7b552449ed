/*
 * Decides whether a template may print a given document, and words the refusal for the user. The
 * captions of required fields that the template does not show are collected and handed to the
 * general template check; refusals over receipt fields and the issuer's tax number come after it.
 * Some rules go by the document's own type and others by the template's subtype, and the two may
 * differ.
 */
#include "sales/print/saletemplatecheck.h"

#include "certification/series.h"
#include "certification/signature.h"
#include "documents/print/docprint.h"
#include "documents/print/printchecks.h"
#include "documents/print/printtexts.h"
#include "documents/print/qrcode.h"
#include "printing/fields/salesfields.h"
#include "printing/template/template.h"

using enum TSalesField;

bool IsSimpleSignedType(TClientType type)
{
    return IsOneOf(type, {ClientType::Quote, ClientType::InternalOut, ClientType::InternalIn, ClientType::Order});
}

namespace {

class TSaleTemplateCheck
{
public:
    TSaleTemplateCheck(const TClientDoc &doc, const TTemplate &printed) : m_doc(doc), m_printed(printed) {}

    // A supplier order needs a single field. For the others the document's type picks the long or
    // the short list, while the QR code, ATCUD and country rules are dropped when the template is
    // one for supplier orders.
    QString MissingFields()
    {
        if (m_doc.type == ClientType::SupplierOrder) {
            Require({ProcessedBy});
            return m_missing.Text();
        }
        m_missing.RequireIssuer(m_printed);
        if (IsSignedDocType(m_doc.type) && !IsSimpleSignedType(m_doc.type))
            RequireLongList();
        else
            Require({Cancelled, IssueDate, Number, CopyCaption, ProcessedBy, Type});
        if (m_printed.subType != ClientType::SupplierOrder) {
            Require({QRCode}, QRCodeInForce(m_doc.issueDate));
            Require({ATCUD}, ATCUDInForce(m_doc.issueDate));
            // The country may be left off when it is "PT", and on a simplified invoice.
            Require({PartyCountry}, !IsSimplified() && PrepareDocPrintCountry(m_doc.code).code != "PT");
        }
        return m_missing.Text();
    }

private:
    bool IsSimplified() const { return m_printed.subType == ClientType::SimplifiedInvoice; }
    bool Shows(TSalesField field) const { return m_printed.ShowsField(int(field)); }

    void Require(std::initializer_list<TSalesField> fields, bool required = true)
    {
        // Fields passed to this method must be in the catalogue: the caption is read straight from
        // the search result, even when the field is not required.
        static const TTemplateFields catalogue = SalesTemplateFields();
        for (const TSalesField field : fields)
            m_missing.Require(!required || Shows(field),
                              std::ranges::find(catalogue, int(field), &TTemplateField::fieldId)->caption);
    }

    void RequireLongList()
    {
        const bool amounts = !IsTransportDoc(TClientType(m_printed.subType));
        Require({PartyName}, !IsSimplified());
        Require({PartyTaxNumber});
        // Client 0 stands for no client card, and then no address is asked for.
        const bool address = !IsSimplified() && m_doc.client != 0;
        Require({PartyStreet}, address);
        // One combined postal line does for both town and postcode.
        Require({PartyTown, PartyPostcode}, address && !Shows(PartyPostalLine));
        Require({LineDescription});
        Require({LineVAT}, amounts);
        Require({LineQuantity, Cancelled});
        Require({VATRegime}, amounts && !VATRegimeText(m_doc.seriesKind).isEmpty());
        Require({IssueDate, Number, CopyCaption, ProcessedBy, Type});
        Require({Total1, VAT1}, amounts);
        if (!amounts)
            return;
        // Rates, bases and amounts replace the VAT table only together: rates and bases without
        // amounts do not pass.
        m_missing.RequireOneOf(
            m_printed.subType == ClientType::SalesTicket || Shows(VATTable1)
                || (Shows(VATRates) && Shows(VATBases1) && Shows(VATAmounts1)),
            "\"Docum.: IVAS: Taxas/Incid./... Moeda 1\"",
            "\"Docum.: IVAS: Taxas (%)\" + \"Docum.: IVAS: Incidências Moeda 1\" + \"Docum.: IVAS: Valores Moeda 1\"");
        m_missing.RequireOneOf(Shows(LinePrice1) || Shows(LinePrice2) || Shows(LineSubtotal1) || Shows(LineSubtotal2),
                               "\"Detalhe: Valor Unitário Moeda ..\"", "\"Detalhe: Subtotal Moeda ..\"");
    }

    const TClientDoc &m_doc;
    const TTemplate &m_printed;
    TMissingFields m_missing;
};

}  // namespace

QString RefuseSaleTemplate(const TClientDoc &doc, const TTemplate &printed, bool chained)
{
    // A chained template brings an empty list, so it cannot fail for a missing field, but the
    // checks below still apply to it.
    const QString refusal =
        RefuseTemplate(printed, chained ? QString() : TSaleTemplateCheck(doc, printed).MissingFields());
    if (!refusal.isEmpty())
        return refusal;
    if (QRCodeInForce(doc.issueDate)
        && (printed.ShowsField(int(ReceiptNumber)) || printed.ShowsField(int(ReceiptVATRegime))))
        return "Modelo Fatura + Recibo contém campos\u00a0que não são válidos para documentos efetuados a partir de 2022. \r\r"
               "A\u00a0obrigatoriedade\u00a0do QR Code impede a utilização deste tipo de modelo de impressão.\r\r"
               "Deverá escolher um modelo válido.";
    return RefuseIssuerTaxNumber();
}

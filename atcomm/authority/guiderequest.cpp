#include "atcomm/authority/guiderequest.h"

#include "atcomm/authority/requestwriter.h"
#include "certification/taxrules.h"
#include "documents/print/printtexts.h"
#include "documents/reported.h"
#include "frame/data/sql.h"

static constexpr const char *Unknown = "Desconhecido";

static void WriteAddress(TRequestWriter &xml, const char *element, const TAddress &address)
{
    xml.Element(element, [&] {
        xml.Text("Addressdetail", address.street, 100, Unknown);
        xml.Text("City", address.town, 50, Unknown);
        xml.Value("PostalCode", SaftPostalCode(address.postalCode));
        xml.Value("Country", "PT");
    });
}

static void CabecalhoTransporte(TRequestWriter &xml, int company)
{
    // Read by the guide's own company, not the current one. value() throws if that company has no
    // row.
    const TRow row =
        ReadRow("SELECT CONTRIBUINTE, NOME, MORADA, LOCALIDADE, COD_POSTAL FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA",
                {{"EMPRESA", company}})
            .value();
    xml.Value("TaxRegistrationNumber", NormalizeNIF(row.Text("CONTRIBUINTE")));
    xml.Text("CompanyName", row.Text("NOME"), 100, Unknown);
    WriteAddress(xml, "CompanyAddress", {row.Text("MORADA"), row.Text("LOCALIDADE"), row.Text("COD_POSTAL")});
}

static void LinhaTransporte(TRequestWriter &xml, const TDocLine &line)
{
    xml.Element("Line", [&] {
        xml.Text("ProductDescription", line.description, 200, Unknown);
        xml.Value("Quantity", SQLNum(line.quantity, 12));
        xml.Text("UnitOfMeasure", line.unit, 20, "Un");
        // The law asks what travels, not what it costs.
        xml.Value("UnitPrice", "0.00");
    });
}

QByteArray CorpoDocumentoTransporte(const TClientDoc &guide)
{
    TRequestWriter xml("envioDocumentoTransporteRequestElem", TransportSpace, TRequestWriter::Unqualified);
    CabecalhoTransporte(xml, guide.company);
    xml.Value("DocumentNumber", DocIdText(guide));
    xml.Text("ATCUD", guide.issue.atcud, 100, "0");
    // A guide that has its code already, as when it is cancelled, names it here;
    // ReadTransportAnswer then accepts an answer without one.
    xml.Text("ATDocCodeID", guide.transportCode, 200);
    xml.Value("MovementStatus", guide.state == DocState::Cancelled ? "A" : "N");
    xml.Date("MovementDate", guide.issueDate);
    xml.Value("MovementType", DocTypeToSaftCode(guide.type));
    // The service takes national numbers only, and a foreign one may look like one of these.
    const auto [country, number] = BuyerTaxId(guide);
    // A buyer from another country is sent with the number of the final consumer.
    xml.Value("CustomerTaxID", country == "PT" ? number : FinalConsumerNIF);
    if (!guide.billing.street.trimmed().isEmpty())
        WriteAddress(xml, "CustomerAddress", guide.billing);
    xml.Text("CustomerName", guide.name, 100, "Consumidor final");
    if (!guide.delivery.street.trimmed().isEmpty())
        WriteAddress(xml, "AddressTo", guide.delivery);
    WriteAddress(xml, "AddressFrom", guide.loading);
    xml.Moment("MovementStartTime", MovementStart(guide));
    xml.Text("VehicleID", VehicleOf(guide), 32);

    // Lines of pure text are skipped. If there are no others, or no lines at all, all_of is true
    // and one line goes out with quantity 1, "Desconhecido" and the unit "Un".
    const std::vector<TDocLine> &lines = guide.lines.rows;
    for (const TDocLine &line : lines) {
        if (!line.IsText())
            LinhaTransporte(xml, line);
    }
    // The service takes no document without one.
    if (std::ranges::all_of(lines, &TDocLine::IsText))
        LinhaTransporte(xml, {.quantity = 1});
    return xml.Request();
}

/*
 * Writes who sells, who buys and where the goods go. Seller and Buyer each gather their data into
 * a TUblParty, and WriteParty writes both in the same way, leaving out optional parts that are
 * blank. The seller comes from the company's row, which must exist; the buyer comes from the
 * document, with contact details added if there is a client card.
 */
#include "atcomm/einvoice/ubl/ublparties.h"

#include "certification/taxrules.h"
#include "documents/reported.h"
#include "masterdata/parties/party.h"
#include "platform/system/mail.h"
#include "platform/text/typed.h"

static constexpr int NameLength = 200;

QString VATNumber(const QString &taxNumber, const QString &country)
{
    // Blanks and dots go before the test for emptiness, so a number made only of them also becomes
    // the final consumer's.
    QString number = NormalizeNIF(taxNumber, country).removeIf([](QChar c) { return c.isSpace() || c == u'.'; });
    if (number.isEmpty())
        number = FinalConsumerNIF;
    // A Swiss number keeps its "CHE", which begins with the country.
    return country == "CH" && number.startsWith(country) ? number : country + number;
}

// Text that cannot be read as a date gives an invalid date, so callers have to test isValid.
QDate UnloadingDate(const TEInvoiceTexts &texts)
{
    return ReadDate(texts.unloadingDate).value_or(QDateTime()).date();
}

// A blank code falls back to "PT", so the country never comes out as "NA".
static QString CountryOrHome(int country)
{
    const QString code = CountryCode(country).trimmed().toUpper();
    return code.isEmpty() ? "PT" : code;
}

// Blank parts are written too, as "NA", rather than left out.
static void WriteAddress(TUblText &xml, const QString &name, const TAddress &address)
{
    xml.Group(name, [&] {
        xml.Text("StreetName", address.street, NameLength);
        xml.Text("CityName", address.town, NameLength);
        xml.Text("PostalZone", address.postalCode, NameLength);
        xml.Group("Country", [&] { xml.Text("IdentificationCode", CountryOrHome(address.country), NameLength); });
    });
}

namespace {

// Seller and Buyer both fill the first three fields; the others may stay empty. Keep the order:
// Buyer fills by position, and the named fields in Seller must follow the declaration.
struct TUblParty
{
    QString name;
    QString vatNumber;
    TAddress address;
    QString email = {};
    QString tradeName = {};
    QString contact = {};
    QString telephone = {};
};

}  // namespace

static void WriteParty(TUblText &xml, const TUblParty &party)
{
    xml.Group("Party", [&] {
        // A card may name several.
        const QString address = MailAddresses(party.email).value(0, party.email);
        if (!address.trimmed().isEmpty())
            xml.Value("EndpointID", CIUSText(address, 50), "schemeID=\"EM\"");
        if (!party.tradeName.trimmed().isEmpty())
            xml.Group("PartyName", [&] { xml.Text("Name", party.tradeName, NameLength); });
        WriteAddress(xml, "PostalAddress", party.address);
        xml.Group("PartyTaxScheme", [&] {
            xml.Text("CompanyID", party.vatNumber, 50);
            xml.VATScheme();
        });
        xml.Group("PartyLegalEntity", [&] { xml.Text("RegistrationName", party.name, NameLength); });
        // This leaves only the lambda, so Group still closes the Party element. A telephone
        // without a contact name is not written.
        if (party.contact.trimmed().isEmpty())
            return;
        xml.Group("Contact", [&] {
            xml.Text("Name", party.contact, NameLength);
            if (!party.telephone.trimmed().isEmpty())
                xml.Text("Telephone", party.telephone, NameLength);
        });
    });
}

// Takes the default country of VATNumber, so the seller's number begins with "PT". Throws when the
// company has no row.
static TUblParty Seller(const TClientDoc &doc)
{
    const TRow company = ReadRow(
                             "SELECT NOME, CONTRIBUINTE, MORADA, LOCALIDADE, COD_POSTAL, EMAIL, DESIGN FROM EMPRESA"
                             " WHERE ID_EMPRESA = :EMPRESA",
                             {{"EMPRESA", doc.company}})
                             .value();
    return {.name = company.Text("NOME"),
            .vatNumber = VATNumber(company.Text("CONTRIBUINTE")),
            .address = {company.Text("MORADA"), company.Text("LOCALIDADE"), company.Text("COD_POSTAL")},
            .email = company.Text("EMAIL"),
            .tradeName = company.Text("DESIGN")};
}

static TUblParty Buyer(const TClientDoc &doc)
{
    const auto [country, number] = BuyerTaxId(doc);
    TUblParty buyer{doc.name, VATNumber(number, country), doc.billing};
    // Without a card the e-mail and contact stay empty, and the buyer is still written from the
    // document.
    if (const auto card = ReadRow("SELECT EMAIL, CONTACTO, CONT_TELE FROM CLIENTES WHERE CODIGO_CLIENTE = :CLIENTE",
                                  {{"CLIENTE", doc.client}})) {
        buyer.email = card->Text("EMAIL");
        buyer.contact = card->Text("CONTACTO");
        buyer.telephone = card->Text("CONT_TELE");
    }
    return buyer;
}

void WriteUblParties(TUblText &xml, const TClientDoc &doc)
{
    xml.Group("AccountingSupplierParty", [&] { WriteParty(xml, Seller(doc)); });
    xml.Group("AccountingCustomerParty", [&] { WriteParty(xml, Buyer(doc)); });
    // The group and its address are written for every document; only the date depends on there
    // being a valid one.
    xml.Group("Delivery", [&] {
        if (const QDate unloaded = UnloadingDate(doc.eInvoice); unloaded.isValid())
            xml.Date("ActualDeliveryDate", unloaded);
        xml.Group("DeliveryLocation", [&] { WriteAddress(xml, "Address", doc.delivery); });
    });
}

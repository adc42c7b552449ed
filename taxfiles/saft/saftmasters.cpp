/*
 * Notes what the documents of an export refer to, then writes the header and the master files.
 * While the documents are written, ClientId, BuyerId and ProductOf give the codes to put in them
 * and note these in the object, and NoteTax notes the taxes. WriteMasterFiles turns the notes into
 * customers, products and the tax table, so it must come after the last document: what is noted
 * later stays undescribed. A full export adds the clients and articles of the company that no
 * document names.
 */
#include "taxfiles/saft/saftmasters.h"

#include "certification/keys.h"
#include "certification/taxrules.h"
#include "documents/reported.h"
#include "frame/company/company.h"
#include "frame/start/session.h"
#include "frame/start/version.h"
#include "frame/values/text.h"
#include "platform/system/settings.h"
#include "platform/text/mask.h"
#include "taxfiles/xmllines.h"

#include <QCoreApplication>

static const char *const Unknown = "Desconhecido";
static constexpr int RecyclingFees = -1;

// Rows with a blank text are left out, so that their key gives the caller's default just as an
// unknown key does: UserName then answers "Desconhecido".
static QHash<int, QString> TextsByKey(const QString &sql)
{
    QHash<int, QString> texts;
    ForEachRow(sql, {}, [&texts](const TRow &row) {
        if (const QString text = row.At(1).toString().trimmed(); !text.isEmpty())
            texts.insert(row.At(0).toInt(), text);
    });
    return texts;
}

TSaftMasters::TSaftMasters(const TSaftExport &what)
    : m_what(what)
    , m_region(GetCompanyTaxRegion().isEmpty() ? "PT" : GetCompanyTaxRegion())
    , m_users(TextsByKey("SELECT CODIGO_UTILIZADOR, IIF(NOME > '', NOME, LOGIN) FROM USERS"))
    , m_mechanisms(TextsByKey("SELECT CODIGO_MODO_PAG, CODIGO FROM MODOPAG"))
    , m_shippingNames(TextsByKey("SELECT CODIGO_MODO_EXP, DESCRICAO FROM MODOEXP"))
    , m_countries(TextsByKey("SELECT ID_NACION, UPPER(NAC_ABREV) FROM LIVRO_NACION"))
{
}

// Without a client the answer is 0, the id of the final consumer, and nothing is noted. Otherwise
// the highest document code is kept, in whatever order they come: 7, 12 and 9 leave 12.
// WriteSaftCustomers falls back on that document when the card is gone.
int TSaftMasters::ClientId(const TClientDoc &doc)
{
    if (doc.client > 0)
        m_clients[doc.client] = std::max(m_clients[doc.client], doc.code);
    return std::max(doc.client, 0);
}

int TSaftMasters::BuyerId(const TClientDoc &doc)
{
    if (doc.client > 0 || doc.taxNumber.trimmed().isEmpty())
        return ClientId(doc);
    // The same tax number under another name is another buyer, since both make up the key. A new
    // key starts at 0, which is no buyer's id and so shows that one must still be given.
    int &id = m_buyerIds[(NormalizeNIF(doc.taxNumber, m_countries.value(doc.billing.country)) + doc.name).toUpper()];
    if (id == 0) {
        m_buyerDocs.push_back(doc.code);
        // The id is the negated position in m_buyerDocs, counted from 1, hence the push before it:
        // the first buyer gets -1, the second -2. WriteSaftCustomers derives the ids from the
        // positions again, so the list may only grow at its end.
        id = -int(m_buyerDocs.size());
    }
    return id;
}

TSaftMasters::TProduct TSaftMasters::ProductOf(const TDocLine &line)
{
    // These two codes are not entered in m_products, because WriteProducts describes both in every
    // file; noting them as well would write them twice.
    if (line.article == 0)
        return line.IsEcoTax() ? TProduct{RecyclingFees, "Taxas de reciclagem"} : TProduct{0, Unknown};
    const auto [product, isNew] = m_products.try_emplace(line.article);
    if (isNew)
        product->second =
            ReadValue("SELECT DESCRICAO FROM ARTIGOS WHERE ID_ARTIGO = :ID", {{"ID", line.article}}).toString();
    return {line.article, product->second};
}

QString TSaftMasters::RegionOf(const TLineVAT &vat) const
{
    return vat.region.trimmed().isEmpty() ? m_region : vat.region.trimmed();
}

void TSaftMasters::NoteTax(const TLineVAT &vat)
{
    // The set keeps each combination of rate, region and code once, however many lines carry it,
    // and sorts by rate first; the tax table follows that order.
    m_taxes.emplace(vat.rate, RegionOf(vat), SaftTaxCode(vat.rate, vat.exemptionCode, true));
}

void TSaftMasters::WriteAddress(TXmlLines &xml, const char *element, const TAddress &address) const
{
    // A country that has no abbreviation counts as Portugal, so its postal code is put through
    // SaftPostalCode too.
    const QString country = m_countries.value(address.country, "PT");
    xml.Element(element, [&] {
        xml.TextOr("AddressDetail", address.street, 210, Unknown);
        xml.TextOr("City", address.town, 50, Unknown);
        xml.TextOr("PostalCode", country == "PT" ? SaftPostalCode(address.postalCode) : address.postalCode, 20,
                   "0000-000");
        // Northern Ireland has a code of its own for VAT numbers only.
        xml.Value("Country", country == "XI" ? "GB" : country);
    });
}

// Office "Vila Nova" with number "123/45" gives "Vila-Nova 12345". If either is missing, the tax
// number stands alone; if the number has no digits, the tax number follows the office instead.
static QString CompanyId(const TRow &company, const QString &taxNumber)
{
    const QString registered = company.Text("N_REGISTO").trimmed();
    // Accents are folded and spaces turned into hyphens before the pattern runs, since it would
    // delete both the accented letters and the spaces.
    const QString office = FoldAccents(company.Text("CONSERVATORIA").trimmed())
                               .replace(' ', '-')
                               .remove(QRegularExpression("[^-0-9A-Za-z]"));
    if (office.isEmpty() || registered.isEmpty())
        return taxNumber;
    const QString digits = QString(registered).remove(QRegularExpression("[^0-9]"));
    // The space counts towards the 50 characters: " 12345" takes 6 and leaves 44 for the office.
    const QString number = ' ' + (digits.isEmpty() ? taxNumber : digits);
    // The office gives way: without its number the schema refuses the id.
    return office.left(50 - number.size()) + number;
}

static void WriteContacts(TXmlLines &xml, const TRow &row, const char *webColumn)
{
    xml.TextOr("Telephone", row.Text("TELEFONE"), 20);
    xml.TextOr("Fax", row.Text("FAX"), 20);
    xml.TextOr("Email", row.Text("EMAIL"), 254);
    xml.TextOr("Website", row.Text(webColumn), 60);
}

void TSaftMasters::WriteHeader(TXmlLines &xml) const
{
    const TRow company = ReadRow("SELECT * FROM EMPRESA WHERE ID_EMPRESA = :ID", {{"ID", CurrentCompanyId()}}).value();
    const QString taxNumber = NormalizeNIF(company.Text("CONTRIBUINTE"));
    xml.Element("Header", [&] {
        xml.Value("AuditFileVersion", SaftVersion);
        xml.Text("CompanyID", CompanyId(company, taxNumber), 50);
        xml.Value("TaxRegistrationNumber", taxNumber);
        xml.Value("TaxAccountingBasis", "F");
        xml.Text("CompanyName", company.Text("NOME"), 100, 1);
        xml.Text("BusinessName", company.Text("DESIGN"), 60, 1);
        xml.Element("CompanyAddress", [&] {
            xml.Text("AddressDetail", company.Text("MORADA"), 210, 1);
            xml.Text("City", company.Text("LOCALIDADE"), 50, 1);
            xml.Value("PostalCode", SaftPostalCode(company.Text("COD_POSTAL")));
            xml.Value("Country", "PT");
        });
        xml.Value("FiscalYear", m_what.period.from.year());
        xml.Date("StartDate", m_what.period.from);
        xml.Date("EndDate", m_what.period.to);
        xml.Value("CurrencyCode", "EUR");
        xml.Date("DateCreated", m_what.started.date());
        xml.Value("TaxEntity", "Global");
        xml.TextOr("ProductCompanyTaxID", WorkstationSetting("Produtor/NIF"), 30, FinalConsumerNIF);
        xml.Value("SoftwareCertificateNumber", GetSoftwareCertNumber());
        // The slash in ProductID divides program and maker, so a slash within the maker's name is
        // taken out.
        const QString maker = WorkstationSetting("Produtor/Nome").remove('/').trimmed();
        xml.Text("ProductID", "Mercalo/" + (maker.isEmpty() ? "Orvik" : maker), 255);
        xml.TextOr("ProductVersion", QCoreApplication::applicationVersion(), 30, QString::number(ProgramVersion));
        WriteContacts(xml, company, "WWW");
    });
}

// One customer, from a card or from a document. The defaults make the final consumer: id 0 and an
// empty name, which is written as "Consumidor final". card is only borrowed and must outlive the
// call of WriteCustomer; without it no contacts are written.
struct TSaftMasters::TCustomer
{
    int id = 0;
    QString taxNumber = {};
    int nationality = 0;
    QString name = {};
    TAddress billing = {};
    std::optional<TAddress> delivery = {};
    const TRow *card = nullptr;
};

void TSaftMasters::WriteCustomer(TXmlLines &xml, const TCustomer &customer) const
{
    xml.Element("Customer", [&] {
        xml.Value("CustomerID", customer.id);
        xml.Value("AccountID", Unknown);
        xml.Text("CustomerTaxID", NormalizeNIF(customer.taxNumber, m_countries.value(customer.nationality)), 20, 1);
        xml.TextOr("CompanyName", customer.name, 100, "Consumidor final");
        if (customer.card)
            xml.TextOr("Contact", customer.card->Text("CONTACTO"), 50);
        WriteAddress(xml, "BillingAddress", customer.billing);
        if (customer.delivery)
            WriteAddress(xml, "ShipToAddress", *customer.delivery);
        if (customer.card)
            WriteContacts(xml, *customer.card, "URL");
        xml.Value("SelfBillingIndicator", "0");
    });
}

void TSaftMasters::WriteSaftCustomers(TXmlLines &xml, const TStep &step) const
{
    // The final consumer stands in every file, as documents without a client refer to id 0.
    WriteCustomer(xml, {});
    for (size_t i = 0; i < m_buyerDocs.size(); ++i) {
        const TClientDoc doc = LoadClientDocHeader(m_buyerDocs[i]).value();
        WriteCustomer(xml, {-int(i + 1), doc.taxNumber, doc.billing.country, doc.name, doc.delivery, TAddress()});
        step(i + 1, m_buyerDocs.size());
    }

    // A copy, as the method is const and the full file adds further clients. try_emplace leaves
    // the noted ones their latest document and gives the added ones 0, which is not used while
    // their card is found.
    std::map<int, int> clients = m_clients;
    if (m_what.mode == TSaftMode::Full)
        ForEachRow("SELECT CODIGO_CLIENTE FROM CLIENTES WHERE ID_EMPRESA = :EMPRESA AND CODIGO_CLIENTE > 0",
                   {{"EMPRESA", CurrentCompanyId()}},
                   [&clients](const TRow &row) { clients.try_emplace(row.At(0).toInt()); });
    for (size_t done = 0; const auto &[code, latestDoc] : clients) {
        if (const auto card = ReadRow("SELECT * FROM CLIENTES WHERE CODIGO_CLIENTE = :ID", {{"ID", code}})) {
            WriteCustomer(xml, {code,
                                card->Text("CONTRIBUINTE"),
                                card->Int("ID_NACION"),
                                card->Text("NOME"),
                                {card->Text("MORADA"), card->Text("LOCALIDADE"), card->Text("CODIGO_POSTAL"),
                                 card->Int("CLI_ID_NACION_SEDE")},
                                TAddress{card->Text("MORADA_ENT"), card->Text("LOCAL_ENT"), card->Text("CPOSTAL_ENT"),
                                         card->Int("CLI_ID_NACION_ENT")},
                                &*card});
        } else {
            const TClientDoc doc = LoadClientDocHeader(latestDoc).value();
            WriteCustomer(xml, {code, doc.taxNumber, doc.billing.country, doc.name, doc.billing, doc.billing});
        }
        step(++done, clients.size());
    }
}

static void WriteProduct(TXmlLines &xml, int code, const QString &type, const QString &description,
                         const QString &family = {}, const QString &barcode = {})
{
    xml.Element("Product", [&] {
        xml.Value("ProductType", QStringList{"S", "O", "I"}.contains(type) ? type : "P");
        xml.Value("ProductCode", code);
        xml.TextOr("ProductGroup", family, 50);
        xml.Text("ProductDescription", description, 200, 2);
        xml.TextOr("ProductNumberCode", barcode, 60, QString::number(code));
    });
}

// The smaller files too: the schema refuses a line whose product the file does not describe.
void TSaftMasters::WriteProducts(TXmlLines &xml, const TStep &step) const
{
    WriteProduct(xml, RecyclingFees, "I", "Taxas de reciclagem");
    WriteProduct(xml, 0, "S", Unknown);
    std::map<int, QString> products = m_products;
    // Articles that are put together at the sale stand on no line themselves.
    if (m_what.mode == TSaftMode::Full)
        ForEachRow("SELECT ID_ARTIGO, DESCRICAO FROM ARTIGOS WHERE ID_EMPRESA = :EMPRESA AND TIPO_COMPOSTO < 3",
                   {{"EMPRESA", CurrentCompanyId()}},
                   [&products](const TRow &row) { products.try_emplace(row.At(0).toInt(), row.At(1).toString()); });
    for (size_t done = 0; const auto &[code, description] : products) {
        const auto article = ReadRow(
            "SELECT A.TIPO_ARTIGO, F.DESCRICAO, A.REFERENCIA_COD_BARRAS FROM ARTIGOS A"
            " LEFT JOIN FAMILIAS F ON F.CODIGO_FAMILIA = A.CODIGO_FAMILIA WHERE A.ID_ARTIGO = :ID",
            {{"ID", code}});
        // A noted article that has since been deleted has no row and gives empty columns: it is
        // written as type P under the name in the map.
        const auto column = [&article](int index) { return article ? article->At(index).toString() : QString(); };
        WriteProduct(xml, code, column(0), description, column(1), column(2));
        step(++done, products.size());
    }
}

void TSaftMasters::WriteSaftTaxTable(TXmlLines &xml) const
{
    const auto entry = [&xml](const char *type, const QString &region, const QString &code, long double rate) {
        xml.Element("TaxTableEntry", [&] {
            xml.Value("TaxType", type);
            xml.Value("TaxCountryRegion", region);
            xml.Value("TaxCode", code);
            xml.Value("Description", FormatMask("0.######%", rate));
            xml.Decimal("TaxPercentage", rate);
        });
    };
    xml.Element("TaxTable", [&] {
        // This entry is written whatever the documents noted, so the loop passes over the same
        // pair of code and region; the table would otherwise have it twice.
        entry("NS", m_region, "NS", 0);
        for (const auto &[rate, region, code] : m_taxes) {
            if (code != "NS" || region != m_region)
                entry("IVA", region, code, rate);
        }
    });
}

void TSaftMasters::WriteMasterFiles(TXmlLines &xml, const TStep &step) const
{
    // step counts each list from 1 again: the buyers without a card, the clients, then the
    // products. An empty list makes no call, and the tax table reports nothing.
    xml.Element("MasterFiles", [&] {
        WriteSaftCustomers(xml, step);
        WriteProducts(xml, step);
        WriteSaftTaxTable(xml);
    });
}

/*
 * Brings the header, customers and products of an audit file into the current company's tables.
 * ReadMasters parses the file and passes on one record at a time, the header first. SurveySaftFile
 * only counts them; ImportSaftFile hands them to TClientImport and TArticleImport within one
 * transaction and keeps the header for ImportCompany at the end. The importers load the existing
 * cards into sets and add each new card to them, so a record is compared with the database and
 * with the file before it. TTarget fits texts to their columns, and what is lost reaches the
 * caller's TSaftImported through TLosses.
 */
#include "taxfiles/import/saftimport.h"

#include "certification/taxrules.h"
#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/text/foreign.h"
#include "platform/text/text1252.h"
#include "sales/sale.h"
#include "taxfiles/xmlrecords.h"

#include <QFile>
#include <QRegularExpression>

namespace {

// Each column with the path of its element.
using TCopies = std::initializer_list<std::pair<const char *, QString>>;

// What a record's texts lose on their way into the database.
struct TLosses
{
    int cutValues = 0;
    QStringList foreignTexts = {};  // with letters of other alphabets

    // "Cliente 3" with two foreign texts gives "Cliente 3: Αθήνα; Πάτρα", or "Cliente 3: ?" where
    // IsCheapToShow says no. The cut values are added before the early return, as a record may
    // lose length but no letters.
    void AddTo(TSaftImported &done, const QString &record) const
    {
        done.cutValues += cutValues;
        if (foreignTexts.isEmpty())
            return;
        const QString texts = foreignTexts.join("; ");
        done.foreignRecords << record + ": " + (IsCheapToShow(texts) ? texts : "?");
    }
};

// Files have to give each address a street, a city and a postal code.
bool IsKnown(const QString &text)
{
    return !text.isEmpty() && text != "Desconhecido" && text != "0000-000";
}

// A table that receives texts of any length and alphabet.
class TTarget
{
public:
    explicit TTarget(const char *table)
    {
        // Firebird pads the names in its catalog with blanks, hence the TRIM, and keeps unquoted
        // ones in capitals, so the table must be given that way. RDB$FIELD_LENGTH counts bytes,
        // which equals characters where each takes one byte.
        ForEachRow(
            "SELECT TRIM(R.RDB$FIELD_NAME), F.RDB$FIELD_LENGTH FROM RDB$RELATION_FIELDS R"
            " JOIN RDB$FIELDS F ON F.RDB$FIELD_NAME = R.RDB$FIELD_SOURCE WHERE R.RDB$RELATION_NAME = :TABELA",
            {{"TABELA", table}}, [this](const TRow &row) { m_widths[row.At(0).toString()] = row.At(1).toInt(); });
    }

    // Gives the text as the column will hold it and notes the cost in losses. With a width of 4,
    // "Rua Nova" counts as one cut value, becomes "Rua " and is returned as "Rua". The column must
    // belong to the table: an unknown one has width 0 and leaves nothing of the text.
    QString Fitted(const QString &column, const QString &text, TLosses &losses) const
    {
        const QString line = ForeignLine(text);
        const QString storable = StorableText(line);
        losses.cutValues += storable.size() > m_widths[column];
        // Only the part that fits is searched for foreign letters, as the rest is lost by its
        // length anyway. A text that goes into two equally wide columns is noted once.
        if (const QString start = line.left(m_widths[column]);
            !FirstForeignCharacter(start).isEmpty() && !losses.foreignTexts.contains(start))
            losses.foreignTexts << start;
        return storable.left(m_widths[column]).trimmed();
    }

    // As data of earlier versions have it, which kept line breaks but no plain letters.
    QString FormerlyFitted(const QString &column, const QString &text) const
    {
        // With a width of 50, the first 200 characters are converted and the result is cut to 50.
        // No loss is noted, as the outcome only serves for comparison with what is stored.
        const int width = m_widths[column];
        // Letters may come with marks of their own.
        return StorableText(text.trimmed().left(4 * width)).left(width).trimmed();
    }

    // What the record lacks or calls unknown is left out.
    TParams Copied(const TXmlRecord &record, TCopies copies, TLosses &losses) const
    {
        TParams columns;
        for (const auto &[column, path] : copies) {
            // A column left out here is not named in the statement built from the result, and
            // columns.value() gives callers an empty text for it.
            if (const QString text = record.texts.value(path).trimmed(); IsKnown(text))
                columns.Set(column, Fitted(column, text, losses));
        }
        return columns;
    }

private:
    QHash<QString, int> m_widths;
};

// Records of the file that are one only for want of their letters.
class TAlikes
{
public:
    // True when an earlier record of the file had the same key but another text, so that only the
    // lost letters make them look alike. With no entry for the key the answer is no: a record
    // known from the database alone counts as a duplicate.
    bool HasOther(const QString &key, const QString &original) const
    {
        return m_originals.contains(key) && !m_originals[key].contains(original);
    }
    void Add(const QString &key, const QString &original)
    {
        if (!FirstForeignCharacter(ForeignLine(original)).isEmpty())
            m_originals[key] << original;
    }

private:
    QHash<QString, QSet<QString>> m_originals;
};

TParams OfCompany()
{
    return {{"EMPRESA", CurrentCompanyId()}};
}

// Qt makes the capitals here and in the keys that are looked up, so both sides follow one rule.
// The table may be a subquery that yields ID_EMPRESA. A null, such as a joined text with one null
// part, becomes an empty text.
QSet<QString> UpperTexts(const QString &expression, const QString &table)
{
    QSet<QString> texts;
    ForEachRow("SELECT " + expression + " FROM " + table + " WHERE ID_EMPRESA = :EMPRESA", OfCompany(),
               [&texts](const TRow &row) { texts << row.At(0).toString().toUpper(); });
    return texts;
}

// From 7, with 7 and 8 taken, this returns 9 and leaves number at 10. As number only grows, those
// given out need not be added to taken.
int NextFree(int &number, const QSet<QString> &taken)
{
    while (taken.contains(QString::number(number)))
        ++number;
    return number++;
}

// What our own files must name although no card stands behind it: the final consumer and the recycling taxes.
bool IsFiller(const TXmlRecord &record)
{
    const auto &texts = record.texts;
    return (texts.value("CustomerID") == "0" && texts.value("CustomerTaxID") == FinalConsumerNIF)
           || (texts.value("ProductCode") == "-1" && texts.value("ProductType") == "I");
}

// A refusal is a message in done and not an exception, so clients and articles taken before it are
// still committed.
void ImportCompany(const TXmlRecord &header, TSaftImported &done)
{
    const QString taxNumber = NormalizeNIF(header.texts.value("TaxRegistrationNumber").trimmed());
    const QString own =
        NormalizeNIF(ReadValue("SELECT CONTRIBUINTE FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA", OfCompany()).toString());
    // Must come before the next test, which lets any number pass while the company itself has
    // FinalConsumerNIF.
    if (taxNumber == FinalConsumerNIF) {
        done.companyRefusal = "o NIF da empresa no ficheiro não é válido.";
        return;
    }
    if (own != FinalConsumerNIF && own != taxNumber) {
        done.companyRefusal = QString("o ficheiro é do NIF %1, e esta empresa tem o NIF %2.").arg(taxNumber, own);
        return;
    }
    TLosses losses;
    TParams columns = TTarget("EMPRESA").Copied(header,
                                                {{"NOME", "CompanyName"},
                                                 {"DESIGN", "BusinessName"},
                                                 {"TELEFONE", "Telephone"},
                                                 {"FAX", "Fax"},
                                                 {"EMAIL", "Email"},
                                                 {"WWW", "Website"},
                                                 {"MORADA", "CompanyAddress/AddressDetail"},
                                                 {"LOCALIDADE", "CompanyAddress/City"},
                                                 {"COD_POSTAL", "CompanyAddress/PostalCode"}},
                                                losses);
    losses.AddTo(done, "Empresa");
    columns.Set("CONTRIBUINTE", taxNumber);
    // Must run before the statement below, which copies the address just written into the second
    // one if that has neither street nor city.
    UpdateRow("EMPRESA", {{"ID_EMPRESA", CurrentCompanyId()}}, columns);
    // Guides name the second address as the place where goods are loaded.
    ExecSQL(
        "UPDATE EMPRESA SET MORADA2 = MORADA, LOCALIDADE2 = LOCALIDADE, COD_POSTAL2 = COD_POSTAL"
        " WHERE ID_EMPRESA = :EMPRESA AND COALESCE(MORADA2, '') = '' AND COALESCE(LOCALIDADE2, '') = ''",
        OfCompany());
}

class TClientImport
{
public:
    explicit TClientImport(const TSaftImport &what) : m_type(what.clientType), m_number(what.firstClient)
    {
        for (const TRow &row : ReadRows("SELECT NAC_ABREV, ID_NACION FROM LIVRO_NACION"))
            m_countries[row.Text("NAC_ABREV")] = row.Int("ID_NACION");
    }

    // Adds the customer as a new card unless it has no usable name or is there already. The number
    // is drawn after these checks, so skipped records use none up, and the sets are filled after
    // the insert, so that the next record is compared with this one too.
    void Take(const TXmlRecord &customer, TSaftImported &done)
    {
        if (!customer.texts.contains("CustomerTaxID") || !customer.texts.contains("CompanyName"))
            return;
        const QString office = "BillingAddress/";
        const QString delivery = HasOwnDelivery(customer) ? "ShipToAddress/" : office;
        TLosses losses;
        TParams columns = m_table.Copied(customer,
                                         {{"CONTRIBUINTE", "CustomerTaxID"},
                                          {"NOME", "CompanyName"},
                                          {"CONTACTO", "Contact"},
                                          {"TELEFONE", "Telephone"},
                                          {"FAX", "Fax"},
                                          {"EMAIL", "Email"},
                                          {"URL", "Website"},
                                          {"MORADA", office + "AddressDetail"},
                                          {"LOCALIDADE", office + "City"},
                                          {"CODIGO_POSTAL", office + "PostalCode"},
                                          {"MORADA_ENT", delivery + "AddressDetail"},
                                          {"LOCAL_ENT", delivery + "City"},
                                          {"CPOSTAL_ENT", delivery + "PostalCode"}},
                                         losses);
        // Buyers who gave no name stand in the file like clients, some with their tax number.
        const QString name = columns.value("NOME").toString();
        if (name.isEmpty() || name.compare(FinalConsumerName, Qt::CaseInsensitive) == 0)
            return;
        // Compared as stored, so that a name which had to be cut is found again.
        const QString taxNumber = columns.value("CONTRIBUINTE").toString();
        // Tax number before name, as in the query that fills m_known: "999" and "Ana" give
        // "999ANA".
        const QString key = (taxNumber + name).toUpper();
        const QString formerName = m_table.FormerlyFitted("NOME", customer.texts["CompanyName"]);
        const bool isKnown = m_known.contains(key) || m_known.contains((taxNumber + formerName).toUpper());
        // A known key still gets a card if the file has used it for a name with other foreign
        // letters.
        if (isKnown && !m_alikes.HasOther(key, customer.texts["CompanyName"]))
            return;
        const int number = NextFree(m_number, m_numbers);
        constexpr int Unlimited = 4;
        columns.Add({{"ID_EMPRESA", CurrentCompanyId()},
                     {"NUMERO", number},
                     {"TIPO", m_type},
                     {"SITUACAO_CREDITO", Unlimited},
                     {"CLI_NEW_USER_ID", CurrentUserCode()},
                     {"ID_NACION", Country(customer, office)},
                     {"CLI_ID_NACION_SEDE", Country(customer, office)},
                     {"CLI_ID_NACION_ENT", Country(customer, delivery)}});
        InsertRow("CLIENTES", columns);
        m_known << key;
        // Asked before the set receives this number, or each client would repeat itself. The card
        // is made all the same and only reported.
        if (!taxNumber.isEmpty() && taxNumber != FinalConsumerNIF && m_taxNumbers.contains(taxNumber.toUpper()))
            done.repeatedClients << QString::number(number);
        m_taxNumbers << taxNumber.toUpper();
        m_alikes.Add(key, customer.texts["CompanyName"]);
        losses.AddTo(done, "Cliente " + QString::number(number));
        ++done.clients;
    }

private:
    // A street is enough, and so is a city other than the billing one: a lone "Porto" beside the
    // billing city "Lisboa" counts, a lone "Lisboa" does not.
    static bool HasOwnDelivery(const TXmlRecord &customer)
    {
        const auto text = [&customer](const char *path) { return customer.texts.value(path).trimmed(); };
        const QString city = text("ShipToAddress/City");
        return IsKnown(text("ShipToAddress/AddressDetail")) || (IsKnown(city) && city != text("BillingAddress/City"));
    }
    int Country(const TXmlRecord &customer, const QString &address) const
    {
        // Anything but two characters, such as "Desconhecido" or a missing element, is read as
        // "PT".
        const QString code = customer.texts.value(address + "Country").trimmed();
        return m_countries.value(code.size() == 2 ? code : "PT");
    }

    const TTarget m_table{"CLIENTES"};
    QSet<QString> m_known = UpperTexts("CONTRIBUINTE || NOME", "CLIENTES");
    QSet<QString> m_taxNumbers = UpperTexts("CONTRIBUINTE", "CLIENTES");
    TAlikes m_alikes;
    const QSet<QString> m_numbers = UpperTexts("NUMERO", "CLIENTES");
    QHash<QString, int> m_countries;
    int m_type;
    int m_number;
};

class TArticleImport
{
public:
    explicit TArticleImport(const TSaftImport &what) : m_what(what), m_number(what.firstArticle)
    {
        // The codes come in falling order, so of two families with the same description the lower
        // code is written last and stays: 4 rather than 9.
        for (const TRow &row :
             ReadRows("SELECT DESCRICAO, CODIGO_FAMILIA FROM FAMILIAS WHERE ID_EMPRESA = :EMPRESA ORDER BY 2 DESC",
                      OfCompany()))
            m_families[row.Text("DESCRICAO").toUpper()] = row.Int("CODIGO_FAMILIA");
    }

    // Adds the product as a new article unless it is known. Family() may insert a row, so it is
    // called only after the last check; a skipped product thus leaves no unused family behind.
    void Take(const TXmlRecord &product, TSaftImported &done)
    {
        if (!product.texts.contains("ProductCode") || !product.texts.contains("ProductNumberCode"))
            return;
        TLosses losses;
        TParams columns = m_table.Copied(product, {{"DESCRICAO", "ProductDescription"}}, losses);
        if (product.texts["ProductCode"] != product.texts["ProductNumberCode"])
            columns.Add(m_table.Copied(product, {{"REFERENCIA_COD_BARRAS", "ProductNumberCode"}}, losses));
        const QString description = columns.value("DESCRICAO").toString();
        const QString barcode = columns.value("REFERENCIA_COD_BARRAS").toString();
        const QString key = (description + barcode).toUpper();
        const QString formerDescription = m_table.FormerlyFitted("DESCRICAO", product.texts["ProductDescription"]);
        // Without a barcode the description alone decides, whether or not the stored article has
        // one. With a barcode both must match, so one description may stand on two articles.
        const QSet<QString> &known = barcode.isEmpty() ? m_descriptions : m_withBarcodes;
        const bool isKnown = known.contains(key) || known.contains((formerDescription + barcode).toUpper());
        if (description.isEmpty() || (isKnown && !m_alikes.HasOther(key, product.texts["ProductDescription"])))
            return;

        // Where the other program's codes are barcodes, it has no second number to give.
        static const QRegularExpression anyBarcode("^(?!0+$)\\d{8,14}$");
        // Eight to fourteen digits, not all zero: "12345678" is taken, "00000000" is not. Other
        // values leave the column as set above. The key is not made anew, so where the file's two
        // codes are equal it stays the description alone, and the next such record is looked up in
        // the same way.
        if (const QString code = product.texts["ProductNumberCode"].trimmed(); anyBarcode.match(code).hasMatch()) {
            // The article's name has been mended since: with a second one, each scan would ask which is meant.
            if (m_barcodes.contains(code))
                return;
            columns.Set("REFERENCIA_COD_BARRAS", code);
        }
        const QString given = product.texts.value("ProductType").trimmed();
        // The length is tested because contains() is also true for an empty text and for "SO";
        // both become "P".
        const QString type = given.size() == 1 && QString("SOEI").contains(given) ? given : "P";
        const int number = NextFree(m_number, m_numbers);
        TLosses shortened;  // a short description is meant to be so
        columns.Add({{"ID_EMPRESA", CurrentCompanyId()},
                     {"CODIGO_ARTIGO", number},
                     {"REFERENCIA", QString::number(number)},
                     {"DESCRICAO_ABREVIADA", m_table.Fitted("DESCRICAO_ABREVIADA", description, shortened)},
                     {"TIPO_ARTIGO", type},
                     {"MOVIMENTA_STOCK", type == "P" && m_what.productsMoveStock},
                     {"CAT_ARTIGO", type == "P" ? "M" : ""},
                     {"CODIGO_UNIDADE", m_what.unit},
                     {"ART_IVA_ID", m_what.vatRate},
                     {"CODIGO_FAMILIA", Family(product.texts.value("ProductGroup"), losses)},
                     {"ART_NEW_USER_ID", CurrentUserCode()}});
        InsertRow("ARTIGOS", columns);
        m_descriptions << description.toUpper();
        m_withBarcodes << key;
        m_alikes.Add(key, product.texts["ProductDescription"]);
        losses.AddTo(done, "Artigo " + QString::number(number));
        ++done.articles;
    }

private:
    // Returns the code of the family, created if need be, or nothing for an empty group. The
    // lookup makes an entry of 0 for a new name, and family refers to that entry, so the next
    // product finds the code assigned below.
    std::optional<int> Family(const QString &group, TLosses &losses)
    {
        const QString name = m_familyTable.Fitted("DESCRICAO", group, losses);
        if (name.isEmpty())
            return {};
        int &family = m_families[name.toUpper()];
        // Its key is also its code, which somebody may have typed for another.
        while (family == 0) {
            // Generator values lie outside the transaction, so two workstations do not draw the
            // same one. If 12 is already the typed code of another family, the loop goes on to 13.
            const int key = ReadValue("SELECT GEN_ID(GEN_FAMILIAS, 1) FROM RDB$DATABASE").toInt();
            if (!m_familyCodes.contains(QString::number(key)))
                family = InsertRow("FAMILIAS",
                                   {{"ID_EMPRESA", CurrentCompanyId()},
                                    {"CODIGO_FAMILIA", key},
                                    {"CODIGO", QString::number(key)},
                                    {"DESCRICAO", name},
                                    {"FAM_NEW_USER_ID", CurrentUserCode()}},
                                   "CODIGO_FAMILIA");
        }
        return family;
    }

    // Only a reference, so the settings must outlive this object.
    const TSaftImport &m_what;
    TAlikes m_alikes;
    const TTarget m_table{"ARTIGOS"};
    const TTarget m_familyTable{"FAMILIAS"};
    QSet<QString> m_descriptions = UpperTexts("DESCRICAO", "ARTIGOS");
    // Those that tell which article is meant.
    const QSet<QString> m_barcodes =
        UpperTexts("CODIGO",
                   "(SELECT ID_EMPRESA, REFERENCIA_COD_BARRAS AS CODIGO FROM ARTIGOS GROUP BY 1, 2"
                   " HAVING COUNT(*) = 1)");
    QSet<QString> m_withBarcodes = UpperTexts("DESCRICAO || REFERENCIA_COD_BARRAS", "ARTIGOS");
    // A new article uses its number as code and as reference, so it must be free as both: a typed
    // reference "15" keeps 15 from being given.
    const QSet<QString> m_numbers = UpperTexts("CODIGO_ARTIGO", "ARTIGOS") + UpperTexts("REFERENCIA", "ARTIGOS");
    const QSet<QString> m_familyCodes = UpperTexts("CODIGO", "FAMILIAS");
    QHash<QString, int> m_families;
    int m_number;
};

// Visits the header, which must come first, and then the customers and products.
void ReadMasters(const QString &fileName, const TReadProgress &progress,
                 const std::function<void(const TXmlRecord &)> &visit)
{
    const char *const invalid = "Ficheiro com formato inválido.";
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        throw EXmlError("Não foi possível ler o ficheiro.");
    QString version;
    // Lets visit see the first header, once its version is accepted, and then the other records. A
    // second header is ignored; a record ahead of the header finds version empty and ends the
    // reading.
    const auto check = [&](const TXmlRecord &record) {
        if (record.name == "Header" && !version.isEmpty())
            return;
        if (record.name == "Header")
            version = record.texts.value("AuditFileVersion").trimmed();
        if (version.isEmpty())
            throw EXmlError(invalid);
        // "1.04_01" passes, while "1.05" and "1.041" do not, as no further digit may follow.
        if (static const QRegularExpression known("^1\\.0[0-4](?!\\d)"); !known.match(version).hasMatch())
            throw EXmlError("A versão do ficheiro (" + version.left(20) + ") não é suportada.");
        visit(record);
    };
    ReadXmlRecords(file, {"AuditFile/Header", "AuditFile/MasterFiles/Customer", "AuditFile/MasterFiles/Product"}, check,
                   progress);
    if (version.isEmpty())
        throw EXmlError(invalid);
}

}  // namespace

// Counts the records as they stand, without IsFiller or a comparison with the database, so an
// import may add fewer.
TSaftContents SurveySaftFile(const QString &fileName, const TReadProgress &progress)
{
    TSaftContents contents;
    ReadMasters(fileName, progress, [&contents](const TXmlRecord &record) {
        if (record.name == "Header")
            contents.version = record.texts["AuditFileVersion"].trimmed().left(20);
        else
            ++(record.name == "Customer" ? contents.clients : contents.articles);
    });
    return contents;
}

TSaftImported ImportSaftFile(const QString &fileName, const TSaftImport &what, const TReadProgress &progress)
{
    TSaftImported done;
    // Made before the importers, whose constructors already query. An exception from ReadMasters
    // skips the Commit, so the cards inserted until then are not kept.
    TTransaction transaction;
    TClientImport clients(what);
    TArticleImport articles(what);
    TXmlRecord header;
    ReadMasters(fileName, progress, [&](const TXmlRecord &record) {
        if (IsFiller(record))
            return;
        if (record.name == "Header")
            header = record;
        else if (record.name == "Customer" && what.clients)
            clients.Take(record, done);
        else if (record.name == "Product" && what.articles)
            articles.Take(record, done);
    });
    // Last, so that the company's row is held from the other workstations for a moment only.
    if (what.company)
        ImportCompany(header, done);
    transaction.Commit();
    LoadCompany(CurrentCompanyId());
    return done;
}

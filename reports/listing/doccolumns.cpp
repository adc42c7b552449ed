/*
 * Builds the columns and SQL expressions that document listings put together. Almost everything
 * here is text: a column joins a caption, a field name and a source expression, and the listing
 * later sets these into its SELECT. The expressions refer to the document header as D and the
 * article as A, so the listing's FROM has to define the alias its columns use. Placeholders such
 * as :EMPRESA stay in the text until the listing fills them in. TypesWhere differs in that it
 * reads the database at once and returns the types it found.
 */
#include "reports/listing/doccolumns.h"

#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "reports/listing/listingchoices.h"

using namespace Col;

// The query runs when this is called, so the result is a fixed list that doesn't follow later
// changes to the types. The parentheses round the condition keep an OR inside it from escaping the
// test on the company.
QString TypesWhere(const QString &condition)
{
    QStringList types;
    for (const TRow &row :
         ReadRows("SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = :EMPRESA AND (" + condition + ")",
                  {{"EMPRESA", Company().id}}))
        types << row.Text("CODIGO_TIPO");
    // SQL doesn't accept an empty "IN ()", so a list with ClientType::None stands in when no type
    // meets the condition.
    return types.isEmpty() ? SQLList({ClientType::None}) : '(' + types.join(", ") + ')';
}

QString SaleTypes()
{
    // ListedClientTypes brings its own outer parentheses, so CONT = 'S' applies to both sides of
    // its OR.
    return TypesWhere(QString("CONT = 'S' AND ") + ListedClientTypes);
}

QString PurchaseTypes()
{
    // Comes from a constant list, without reading the company's types as SaleTypes does.
    return SQLList(SupplierType::Invoicing);
}

QString DefaultTypeName(const QString &type)
{
    // The second condition travels behind the key's value, which relies on ValueIn calling its
    // table V_ and ending its comparison with that value. The names come from the rows with
    // ID_EMPRESA = -1, as in Choices::DefaultTypes.
    return ValueIn("TIPOS_DOCUMENTO", "DESCRICAO", "CODIGO_TIPO", type + " AND V_.ID_EMPRESA = -1");
}

QString CompanyTypeName()
{
    // Works like DefaultTypeName but takes the name from the current company's own rows; the
    // listing supplies :EMPRESA.
    return ValueIn("TIPOS_DOCUMENTO", "DESCRICAO", "CODIGO_TIPO", "D.CODIGO_TIPO AND V_.ID_EMPRESA = :EMPRESA");
}

QString StateName()
{
    return ValueIn("ESTADOS", "DESCRICAO", "CODIGO_ESTADO", "D.CODIGO_ESTADO");
}

QString UserName(const QString &code)
{
    return ValueIn("USERS", "NOME", "CODIGO_UTILIZADOR", code);
}

// The column may be any expression over CLIENTES. A nested lookup can refer to the client's row as
// C_, as ClientType and ClientAddress do.
QString OfClient(const QString &column)
{
    return "(SELECT " + column + " FROM CLIENTES C_ WHERE C_.CODIGO_CLIENTE = D.CODIGO_CLIENTE)";
}

// The code is an expression too, for listings that don't have the supplier in D.CODIGO_FORNECEDOR.
QString OfSupplier(const QString &column, const QString &code)
{
    return ValueIn("FORNECEDORES", column, "CODIGO_FORNECEDOR", code);
}

TListingColumn DocCol::Number(const QString &caption)
{
    return DocNumber(caption, "NUMERO", "D.NUMERO");
}

TListingColumn DocCol::Issued(const QString &caption)
{
    return Plain(caption, "DATA_EMISSAO", "D.DATA_EMISSAO", 10);
}

TListingColumn DocCol::Due(const QString &caption)
{
    return {caption, "DATA_VENCIMENTO", "D.DATA_VENCIMENTO", 10, Fld::Ahead};
}

TListingColumn DocCol::Key()
{
    // The qualification is needed: inside DocCol the plain name would find this function and not
    // the one in Col.
    return Col::Key("CODIGO_DOCUMENTO", "D.CODIGO_DOCUMENTO");
}

TListingColumns DocCol::Project()
{
    const auto ofProject = [](const QString &column) { return ValueIn("PROJECTOS", column, "PRJ_ID", "D.PRJ_ID"); };
    return {Plain("Cód.Proj.", "PRJ_CODIGO", ofProject("PRJ_CODIGO")).Picking(Choices::Projects()),
            Plain("Projeto", "PRJ_DESCR_ABREV", ofProject("PRJ_DESCR_ABREV"), 25)};
}

// The caller names the column that holds the situation, as no single column of D is assumed here.
TListingColumn DocCol::Situation(const QString &code, int width)
{
    return Plain("Situação", "SitDescr", ValueIn("SITUACOES", "SIT_DESCR", "SIT_ID", code), width)
        .Picking(Choices::Situations());
}

// Works only where the header's column has the same name as the table's key: MODOPAG with
// CODIGO_MODO_PAG is matched to D.CODIGO_MODO_PAG.
static QString Described(const QString &table, const QString &key)
{
    return ValueIn(table, "DESCRICAO", key, "D." + key);
}

TListingColumn DocCol::PaymentTerms()
{
    return Plain("Condições Pagamento", "CP_DESCR", Described("COND_PAG", "CODIGO_COND_PAG"), 25)
        .Picking(Choices::PaymentTerms());
}

// The field is left to the caller because it becomes the column's alias, and the listing finds
// columns by that name.
TListingColumn DocCol::PaymentMode(const QString &caption, const QString &field, int width)
{
    return Plain(caption, field, Described("MODOPAG", "CODIGO_MODO_PAG"), width).Picking(Choices::PaymentModes());
}

TListingColumn DocCol::ShippingMode()
{
    return Plain("Modo Expedição", "ME_DESCR", Described("MODOEXP", "CODIGO_MODO_EXP"), 25)
        .Picking(Choices::ShippingModes());
}

TListingColumns DocCol::Terms()
{
    return {PaymentTerms(), PaymentMode("Modo Pagamento", "MP_DESCR", 25), ShippingMode()};
}

TListingColumn DocCol::Remarks()
{
    return Plain("Observações", "OBSERV", "D.OBSERV", 25);
}

// The name is read from the document itself, so it doesn't change with the client's record.
// ClientType, by contrast, shows what that record says now.
TListingColumn SaleCol::Client(int width)
{
    return Plain("Cliente", "CLIENTE_NOME", "D.CLIENTE_NOME", width).Stretched();
}

TListingColumn SaleCol::TaxNumber(int width)
{
    return Plain("NIF", "CLIENTE_NIF", "D.CLIENTE_NIF", width);
}

TListingColumn SaleCol::Reference(const QString &caption)
{
    return Plain(caption, "VOSSAREF", "D.VOSSAREF", 15);
}

TListingColumn SaleCol::ClientType()
{
    // The inner lookup uses C_.TIPO, which exists only within the subquery that OfClient puts
    // round it.
    return Plain("Tipo de Cliente", "TipCliente",
                 OfClient(ValueIn("TIPOS_CLIENTE", "DESCRICAO", "CODIGO_TIPO", "C_.TIPO")), 15)
        .Picking(Choices::ClientTypes());
}

TListingColumn SaleCol::Registered(const QString &caption)
{
    return Plain(caption, "DATA_REGISTO", "D.DATA_REGISTO", 14);
}

TListingColumns SaleCol::Series()
{
    const auto ofSeries = [](const QString &column) { return ValueIn("DOC_SERIES", column, "SRS_ID", "D.DCC_SRS_ID"); };
    return {Plain("Série", "SRS_CODIGO", ofSeries("SRS_CODIGO"), 2).Picking(Choices::SeriesCodes()),
            Plain("Série descrição", "SRS_DESCR", ofSeries("SRS_DESCR"), 15).Picking(Choices::SeriesDescriptions())};
}

TListingColumn SaleCol::Imported()
{
    // Any value other than 'S' or 'P', null included, reads "Não". TRIM takes off blanks that pad
    // the shorter words, so that the text equals the trimmed one from Choices::Words.
    return Plain("Importado", "DCC_IMPORTED", "TRIM(DECODE(D.DCC_IMPORTED, 'S', 'Sim', 'P', 'Parcial', 'Não'))", 7)
        .Picking(Choices::Words({"Não", "Parcial", "Sim"}));
}

static QString CountryName(const QString &code)
{
    return ValueIn("LIVRO_NACION", "NAC_DESCR", "ID_NACION", code);
}

// The fields are those of street, town, postal code and country.
static TListingColumns Address(const QString &whose, const QStringList &fields, const QStringList &sources)
{
    // Both lists are read by position and must have four entries in the same order.
    return {Plain("Morada " + whose, fields[0], sources[0], 25),
            Plain("Localidade " + whose, fields[1], sources[1], 25),
            Plain("Cód.Postal " + whose, fields[2], sources[2], 25),
            Plain("País " + whose, fields[3], sources[3], 20).Picking(Choices::Countries())};
}

// "DCC_" and "_FAT" give DCC_MORADA_FAT, DCC_LOCAL_FAT and DCC_CPOSTAL_FAT. The country is looked
// up through DCC_ID_NACION_FAT, whose DCC_ is fixed: the delivery address has an empty prefix but
// still uses DCC_ID_NACION_ENT.
static TListingColumns HeaderAddress(const QString &whose, const QString &prefix, const QString &suffix)
{
    const QStringList fields{prefix + "MORADA" + suffix, prefix + "LOCAL" + suffix, prefix + "CPOSTAL" + suffix,
                             "NAC_DESCR" + suffix};
    return Address(whose, fields,
                   {"D." + fields[0], "D." + fields[1], "D." + fields[2], CountryName("D.DCC_ID_NACION" + suffix)});
}

// Reads the client's record, while the other three addresses come from the document. The fields
// have no suffix, so all four addresses can stand in one listing without sharing a name.
TListingColumns SaleCol::ClientAddress()
{
    return Address(
        "cliente", {"MORADA", "LOCALIDADE", "CODIGO_POSTAL", "NAC_DESCR"},
        {OfClient("MORADA"), OfClient("LOCALIDADE"), OfClient("CODIGO_POSTAL"), OfClient(CountryName("C_.ID_NACION"))});
}

TListingColumns SaleCol::DeliveryAddress()
{
    return HeaderAddress("entr./descarga", "", "_ENT");
}

TListingColumns SaleCol::InvoicingAddress()
{
    return HeaderAddress("faturação", "DCC_", "_FAT");
}

TListingColumns SaleCol::LoadingAddress()
{
    return HeaderAddress("carga", "DCC_", "_CAR");
}

TListingColumns SaleCol::AllAddresses()
{
    return {ClientAddress(), DeliveryAddress(), InvoicingAddress(), LoadingAddress()};
}

TListingColumns SaleCol::Contacts()
{
    // The field's name is also the column read from CLIENTES.
    const auto phone = [](const QString &caption, const QString &field) {
        return Plain(caption, field, OfClient(field), 10);
    };
    // An e-mail address shows only if consent is 'S'. Without consent, or with a null there, "<sem
    // consentimento>" replaces it, but an empty address stays empty, so the notice also tells that
    // an address exists.
    return {phone("Telefone", "TELEFONE"),
            phone("Telefone 2", "TELEFONE2"),
            phone("Telemóvel", "TELEMOVEL"),
            phone("Fax", "FAX"),
            Plain("E-Mail", "EMAIL",
                  OfClient("IIF(CLI_CONS_EMAIL = 'S' OR COALESCE(EMAIL, '') = '', EMAIL, '<sem consentimento>')"), 25),
            Plain("Contacto", "CONTACTO", OfClient("CONTACTO"), 25),
            phone("Contacto telefone", "CONT_TEL"),
            phone("Contacto telemóvel", "CONT_TELE"),
            phone("Contacto fax", "CONT_FAX")};
}

TListingColumns SaleCol::YearsAndMonths()
{
    // "Reg" gives the fields nAnoReg and nMesReg. Months run from 1 to 12, hence the width of 2.
    const auto of = [](const QString &caption, const QString &field, const QString &date) {
        return TListingColumns{Plain("Ano " + caption, "nAno" + field, "EXTRACT(YEAR FROM " + date + ")", 4),
                               Plain("Mês " + caption, "nMes" + field, "EXTRACT(MONTH FROM " + date + ")", 2)};
    };
    return {of("reg.", "Reg", "D.DATA_REGISTO"), of("emis.", "Emi", "D.DATA_EMISSAO"),
            of("venc.", "Venc", "D.DATA_VENCIMENTO")};
}

TListingColumns SaleCol::Issuer()
{
    return {Plain("Utilizador", "NomeUser", UserName("D.CODIGO_UTILIZADOR"), 15).Picking(Choices::Users()),
            Plain("Terminal", "DCC_TERM", "D.DCC_TERM", 15)};
}

TListingColumn PurchaseCol::Supplier(int width)
{
    // Unlike the client's name in a sale, this one is looked up in the supplier's record, so a
    // renamed supplier shows the new name on old documents.
    return Plain("Fornecedor", "NOME", OfSupplier("NOME"), width).Stretched().Picking(Choices::Suppliers());
}

TListingColumn PurchaseCol::TaxNumber()
{
    return Plain("NIF", "CONTRIBUINTE", OfSupplier("CONTRIBUINTE"), 15);
}

TListingColumn PurchaseCol::Reference()
{
    return Plain("Referência", "NOSSA_REFERENCIA", "D.NOSSA_REFERENCIA", 15);
}

TListingColumn PurchaseCol::SupplierType(const QString &code)
{
    // TIPO is itself the text shown, so no table of types is consulted; the choices are the values
    // found among the suppliers.
    return Plain("Tipo de Fornec.", "TIPO", OfSupplier("TIPO", code), 15).Picking(Choices::SupplierTypes());
}

TListingColumn PurchaseCol::Registered()
{
    return Plain("Dt.Registo", "DATA_REGISTO", "D.DATA_REGISTO", 10);
}

TListingColumns PurchaseCol::PaymentDetails()
{
    return {Plain("Banco", "BancoPag", Described("BANCOS", "CODIGO_BANCO"), 15).Picking(Choices::Banks()),
            Plain("Descrição Pagam.", "DescPag", "D.DESCR_PAGAM", 15)};
}

TListingColumns PurchaseCol::Issuer()
{
    // A purchase keeps its user in the salesman's column.
    return {Plain("Dt.Hr.Emissão", "DCF_DATA_HORA_EMIS", "D.DCF_DATA_HORA_EMIS", 14),
            Plain("Utilizador", "UtilNome", UserName("D.CODIGO_VENDEDOR"), 20).Stretched().Picking(Choices::Users()),
            Plain("Terminal", "DCF_TERM", "D.DCF_TERM", 15)};
}

TListingColumns ArticleCol::OtherReferences()
{
    // These are columns of A itself, so they need no lookup.
    return {Plain("Referênc.Fornec.", "REFERENCIA_FORNECEDOR", "A.REFERENCIA_FORNECEDOR"),
            Plain("Refer.Cód.Barras", "REFERENCIA_COD_BARRAS", "A.REFERENCIA_COD_BARRAS")};
}

TListingColumn ArticleCol::Family(int width)
{
    return Plain("Família", "FAMILDESCR", ValueIn("FAMILIAS", "DESCRICAO", "CODIGO_FAMILIA", "A.CODIGO_FAMILIA"), width)
        .Picking(Choices::Families());
}

/*
 * Brings the master data of a converted database to the form the program now expects: companies,
 * payment modes, wordings, list layouts, countries, articles and batches. The steps are free
 * functions that work straight on the tables and share only the database and the run, which tells
 * what the older database held. The country steps depend on order: RenumberCountries must
 * translate the old numbers before FillClientCountries replaces zeros and copies the client's
 * country to the other addresses.
 */
#include "backup/upgrade/steps/masterdatasteps.h"

#include "backup/ground/catalog.h"
#include "backup/upgrade/conversionrun.h"
#include "frame/company/doctypes.h"
#include "purchases/batches/distribution.h"

#include <QRegularExpression>

namespace Upgrade {

// Compares the whole value, so rewording "Factura" leaves "Factura Pro-Forma" alone. Table and
// column are joined into the SQL as text and must be fixed names; only the two wordings are bound.
static void Reword(const QString &table, const QString &column, const QString &from, const QString &to)
{
    ExecSQL("UPDATE " + table + " SET " + column + " = :NOVO WHERE " + column + " = :ANTIGO",
            {{"NOVO", to}, {"ANTIGO", from}});
}

void FillPriceMasks(TConversionRun &)
{
    ExecSQL("UPDATE EMPRESA SET MASKPR = MASK1 WHERE MASKPR = ''");
}

void UseWeightedCost(TConversionRun &)
{
    ExecSQL("UPDATE EMPRESA SET TIPO_PRECO_CUSTO = 2");
}

void SpellCents(TConversionRun &)
{
    Reword("EMPRESA", "TXT_DEC_MOEDA1", "Centimos", "Cêntimos");
}

// The rows of company -1 are the template: with two companies and three such rows, six are added.
// Where the older database already had the table, its rows stand as they are.
void AddExemptDiscounts(TConversionRun &run)
{
    if (run.HadTable("DESC_ISENTOS"))
        return;
    // Clears the companies' own rows first, since the insert would otherwise add the template
    // beside them.
    ExecSQL("DELETE FROM DESC_ISENTOS WHERE DESC_ID_EMPRESA <> -1");
    ExecSQL(
        "INSERT INTO DESC_ISENTOS (DESC_ID_EMPRESA, DESC_DESCR, DESC_PERC)"
        " SELECT E.ID_EMPRESA, D.DESC_DESCR, D.DESC_PERC FROM EMPRESA E JOIN DESC_ISENTOS D ON D.DESC_ID_EMPRESA = -1"
        " ORDER BY E.ID_EMPRESA, D.DESC_ID");
}

void CodePaymentModes(TConversionRun &)
{
    static const QHash<QString, QString> codes{{"n/a", "OU"}, {"cheque", "CH"}, {"numerário", "NU"}};
    for (const TRow &mode : ReadRows("SELECT CODIGO_MODO_PAG, DESCRICAO FROM MODOPAG WHERE CODIGO = ''")) {
        // Descriptions are looked up in lower case, so "Cheque" gives CH. One that is not listed
        // yields an empty string, and its mode keeps the blank code.
        if (const QString code = codes.value(mode.Text("DESCRICAO").toLower()); !code.isEmpty())
            UpdateRow("MODOPAG", {{"CODIGO_MODO_PAG", mode.Int("CODIGO_MODO_PAG")}}, {{"CODIGO", code}});
    }
}

void ModerniseSpelling(TConversionRun &)
{
    for (const QString when : {"em _", "nesta data."}) {
        const QString rest = " foram colocados à disposição do adquirente " + when;
        Reword("DOC_DESCRICOES", "DD_DESCRICAO", "Os artigos facturados" + rest, "Os artigos faturados" + rest);
    }
    Reword("TIPOS_DOCUMENTO", "DESCRICAO", "Factura", "Fatura");
    Reword("TIPOS_DOCUMENTO", "DESCRICAO", "Factura Pro-Forma", "Fatura Pro-Forma");
}

void RenameSupplierOut(TConversionRun &)
{
    // Goes by type and not by the old wording, so any description this type had is replaced.
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET DESCRICAO = 'Saida do Fornecedor' WHERE CODIGO_TIPO = :TIPO",
            {{"TIPO", SupplierType::InternalOut}});
}

// Layouts know their columns by caption, one a line.
static QString RenamedCaptions(QString captions)
{
    constexpr auto ByLine = QRegularExpression::MultilineOption | QRegularExpression::CaseInsensitiveOption;
    // The first pattern takes the whole line, wherever the words stand in it. The others need the
    // caption to fill its line: "ID" changes, "ID Artigo" does not. Line ends stay outside the
    // match, so "ID\r\n" becomes "Código Int.\r\n".
    static const std::pair<QRegularExpression, QString> renamed[] = {
        {QRegularExpression("^[^\r\n]*Nº Contrib[^\r\n]*", ByLine), "NIF"},
        {QRegularExpression("^Id\\.cliente(?=\r?$)", ByLine), "Cód.Int.Cli."},
        {QRegularExpression("^ID\\.?(?=\r?$)", ByLine), "Código Int."}};
    for (const auto &[before, after] : renamed)
        captions.replace(before, after);
    return captions;
}

void RenameListColumns(TConversionRun &)
{
    for (const TRow &layout : ReadRows("SELECT CFGEDID, CFGEDCOLUNAS, CFGEDORDEM FROM CONFIGEDIC WHERE CFGEDID > 0")) {
        // Both columns get the same renaming, so a caption that stands in the two stays equal.
        // Layouts without old captions are not written.
        for (const QString column : {"CFGEDCOLUNAS", "CFGEDORDEM"}) {
            if (const QString captions = RenamedCaptions(layout.Text(column)); captions != layout.Text(column))
                UpdateRow("CONFIGEDIC", {{"CFGEDID", layout.Int("CFGEDID")}}, {{column, captions}});
        }
    }
}

// The list of countries is the program's, and was numbered in another way.
void RenumberCountries(TConversionRun &run)
{
    if (!run.HadTable("LIVRO_NACION"))
        return;
    QHash<int, int> numbers;
    for (const TRow &country : ReadRowsOf(run.Older(), "SELECT ID_NACION, NAC_ABREV FROM LIVRO_NACION")) {
        // An abbreviation that the present list lacks gives a null value, which toInt() turns into
        // 0, treated below as not recognised.
        numbers[country.Int("ID_NACION")] = ReadValue("SELECT ID_NACION FROM LIVRO_NACION WHERE NAC_ABREV = :PAIS",
                                                      {{"PAIS", country.Text("NAC_ABREV").trimmed().toUpper()}})
                                                .toInt();
    }
    QStringList homeless;
    for (const auto &[table, key] : {std::pair<QString, QString>{"CLIENTES", "CODIGO_CLIENTE"},
                                     std::pair<QString, QString>{"FORNECEDORES", "CODIGO_FORNECEDOR"}}) {
        // Cards are read before the writing starts and updated by key. An update per number could
        // chain: with 3 becoming 7 and 7 becoming 9, a card on 3 might end on 9.
        for (const TRow &card :
             ReadRows("SELECT " + key + ", NOME, ID_NACION FROM " + table + " WHERE ID_NACION > 0")) {
            const int country = numbers.value(card.Int("ID_NACION"));
            UpdateRow(table, {{key, card.Int(key)}}, {{"ID_NACION", country}});
            if (country == 0)
                homeless << card.Text("NOME");
        }
    }
    run.NoticeOf(homeless, "Indicar o país, que não foi reconhecido, nas fichas de", "País não reconhecido");
}

void FillClientCountries(TConversionRun &)
{
    // Zeros are filled first, because the two updates below copy this column on to the seat, the
    // delivery address and the delivery places.
    ExecSQL("UPDATE CLIENTES SET ID_NACION = :PAIS WHERE ID_NACION = 0", {{"PAIS", Portugal}});
    ExecSQL("UPDATE CLIENTES SET CLI_ID_NACION_SEDE = ID_NACION, CLI_ID_NACION_ENT = ID_NACION");
    ExecSQL(
        "UPDATE CLI_LOCAIS_ENTREGA L"
        " SET CLE_ID_NACION = (SELECT ID_NACION FROM CLIENTES WHERE CODIGO_CLIENTE = L.CODIGO_CLIENTE)");
}

void ClassifyComposites(TConversionRun &)
{
    // A null IMP_COMPOS is not equal to 'N' and so gives 2. Types other than 0 are kept.
    ExecSQL(
        "UPDATE ARTIGOS SET TIPO_COMPOSTO = IIF(IMP_COMPOS = 'N', 1, 2) WHERE COMPOSTO = 'S' AND TIPO_COMPOSTO = 0");
}

void ClearServiceCategories(TConversionRun &)
{
    ExecSQL("UPDATE ARTIGOS SET CAT_ARTIGO = '' WHERE TIPO_ARTIGO <> 'P'");
}

void RecodeArticleTypes(TConversionRun &)
{
    // Has to come first: '1' is not among the types spared below, so the next update would make it
    // a 'P' with category 'M'.
    ExecSQL("UPDATE ARTIGOS SET TIPO_ARTIGO = 'S', CAT_ARTIGO = '' WHERE TIPO_ARTIGO = '1'");
    ExecSQL("UPDATE ARTIGOS SET TIPO_ARTIGO = 'P', CAT_ARTIGO = 'M' WHERE TIPO_ARTIGO NOT IN ('P', 'S', 'O', 'I')");
}

void LiftDiscountLimits(TConversionRun &)
{
    ExecSQL("UPDATE ARTIGOS SET ART_DESC_MAX = 100");
}

void DescribeBatches(TConversionRun &)
{
    ExecSQL("UPDATE LOTES_DESC SET LOTE_DESC7 = 'Data lote', LOTE_DESC8 = 'Data validade'");
    for (const TRow &batch : ReadRows("SELECT * FROM LOTES_DUMP")) {
        // Values 7 and 8 are dates and are kept apart from the texts, whose columns count from
        // one: texts[0] is read from LOTE_VAL1.
        TBatch properties{.dates = {batch.Date("LOTE_VAL7"), batch.Date("LOTE_VAL8")}};
        for (size_t i = 0; i < properties.texts.size(); ++i)
            properties.texts[i] = batch.Text("LOTE_VAL" + QString::number(i + 1));
        UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", batch.Int("ID_LOTES_DUMP")}}, {{"LOTE_ALL", BatchText(properties)}});
    }
}

void EmptyInactiveBatches(TConversionRun &)
{
    ExecSQL("UPDATE LOTES_DUMP SET LOTE_QTD = 0 WHERE ACTIVO = 'N' AND LOTE_QTD <> 0");
}

}  // namespace Upgrade

/*
 * Builds the queries behind the pick lists of listing columns. Each returns a text twice, as COD
 * and as DESCR, which are the names the list window is told to look for. Nothing is run here: the
 * functions return SQL in which :EMPRESA is still open, and the listing puts in the value when it
 * defines the column.
 */
#include "reports/listing/listingchoices.h"

#include "frame/data/sql.h"

static constexpr char ActiveSeries[] = "SRS_ID_EMPRESA = :EMPRESA AND SRS_ACTIVO = 'S'";

// A listing shows texts, so the text is its own key.
static QString Texts(const QString &table, const QString &column, const QString &condition)
{
    // DISTINCT offers equal names once, and the length test drops both empty and null texts. The
    // parentheses let a condition contain OR, as the one in Users does.
    return QString("SELECT DISTINCT %2 AS COD, %2 AS DESCR FROM %1 WHERE (%3) AND CHAR_LENGTH(%2) > 0 ORDER BY 2")
        .arg(table, column, condition);
}

// Fits tables with a plain ID_EMPRESA column and an 'S' flag; those with a prefixed company column
// call Texts directly.
static QString Active(const QString &table, const QString &flag, const QString &column = "DESCRICAO")
{
    return Texts(table, column, "ID_EMPRESA = :EMPRESA AND " + flag + " = 'S'");
}

QString Choices::DefaultTypes(const QString &condition)
{
    return Texts("TIPOS_DOCUMENTO", "DESCRICAO", "ID_EMPRESA = -1 AND (" + condition + ")");
}

QString Choices::CompanyTypes(const QString &condition)
{
    return Texts("TIPOS_DOCUMENTO", "DESCRICAO", "ID_EMPRESA = :EMPRESA AND (" + condition + ")");
}

QString Choices::States(const QString &condition)
{
    // The WHERE needs some condition, so an empty one becomes a test that always holds.
    return Texts("ESTADOS", "DESCRICAO", condition.isEmpty() ? "1 = 1" : condition);
}

// RDB$DATABASE has one row, so each SELECT yields one word. TRIM removes the blanks that pad
// shorter words to a common length. Without words the result is empty, and the column gets no
// lookup.
QString Choices::Words(const QStringList &words)
{
    QStringList selects;
    for (const QString &word : words)
        selects << QString("SELECT TRIM(%1) AS COD, TRIM(%1) AS DESCR FROM RDB$DATABASE").arg(SQLStr(word));
    return selects.join(" UNION ALL ");
}

QString Choices::Clients()
{
    return Texts("CLIENTES", "NOME", "ID_EMPRESA = :EMPRESA");
}

QString Choices::ClientTypes()
{
    return Active("TIPOS_CLIENTE", "TPC_ATIVO");
}

QString Choices::SupplierTypes()
{
    // Offers the types actually found among the company's suppliers.
    return Texts("FORNECEDORES", "TIPO", "ID_EMPRESA = :EMPRESA");
}

QString Choices::Suppliers()
{
    return Texts("FORNECEDORES", "NOME", "ID_EMPRESA = :EMPRESA");
}

QString Choices::Salesmen()
{
    return Active("VENDEDORES", "VND_ATIVO");
}

QString Choices::SalesmanCodes()
{
    return Active("VENDEDORES", "VND_ATIVO", "CODIGO");
}

QString Choices::Zones()
{
    return Active("ZONAS", "ZON_ATIVO");
}

QString Choices::Users()
{
    // Users with SUPERVISIONA = 'S' are offered whatever their company.
    return Texts("USERS", "NOME", "SUPERVISIONA = 'S' OR ID_EMPRESA = :EMPRESA");
}

QString Choices::Countries()
{
    return Texts("LIVRO_NACION", "NAC_DESCR", "ID_EMPRESA = 0");
}

QString Choices::Projects()
{
    return Texts("PROJECTOS", "PRJ_CODIGO", "PRJ_ID_EMPRESA = :EMPRESA AND PRJ_ATIVO = 'S'");
}

QString Choices::Situations()
{
    return Texts("SITUACOES", "SIT_DESCR", "SIT_ID_EMPRESA = :EMPRESA AND SIT_ATIVO = 'S'");
}

QString Choices::PaymentTerms()
{
    return Active("COND_PAG", "CNDP_ATIVO");
}

QString Choices::PaymentModes()
{
    return Active("MODOPAG", "MDP_ATIVO");
}

QString Choices::ShippingModes()
{
    return Active("MODOEXP", "MDE_ATIVO");
}

QString Choices::Banks()
{
    return Active("BANCOS", "BNC_ATIVO");
}

QString Choices::SeriesCodes()
{
    return Texts("DOC_SERIES", "SRS_CODIGO", ActiveSeries);
}

QString Choices::SeriesDescriptions()
{
    return Texts("DOC_SERIES", "SRS_DESCR", ActiveSeries);
}

QString Choices::Families()
{
    return Active("FAMILIAS", "FAM_ATIVO");
}

QString Choices::ArticleTypes()
{
    // DESCRICOES holds texts of several kinds, which DES_TIPO tells apart.
    return Texts("DESCRICOES", "DES_DESCR", "DES_TIPO = 'ProdType'");
}

QString Choices::RecyclingTaxTypes()
{
    return Texts("DESCRICOES", "DES_DESCR", "DES_TIPO = 'TTXR'");
}

QString Choices::Units()
{
    return Active("UNIDADES", "UND_ATIVO", "UNIDADE");
}

QString Choices::Warehouses()
{
    return Active("ARMAZENS", "ARM_ATIVO");
}

QString Choices::Locations()
{
    return Active("LOCALIZACOES", "LOC_ATIVO");
}

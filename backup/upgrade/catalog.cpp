/*
 * Reads the Firebird system tables of whichever database it is given and hands back plain lists,
 * sets and records, so that a conversion can compare two databases and go through their tables,
 * columns and generators. The queries here gather their rows through ReadRowsOf or the database's
 * own Rows and Row, and nothing is written or kept between calls. What the engine defines for
 * itself is filtered out where a list should hold only what belongs to the program.
 */
#include "backup/upgrade/catalog.h"

#include <QRegularExpression>

// Starts with a blank because it is appended straight after WHERE or AND. The column has no alias,
// so it fits only queries on a single system table; the join in StructureOf has to spell the test
// out with R. A null flag counts as not of the engine.
static const QString NotOfEngine = " COALESCE(RDB$SYSTEM_FLAG, 0) = 0";

std::vector<TRow> ReadRowsOf(TDatabase &database, const QString &sql, const TParams &params)
{
    std::vector<TRow> rows;
    database.Rows(sql, params, [&rows](const TRow::TNames &names, const QVariantList &values) {
        rows.emplace_back(names, values);
        return true;
    });
    return rows;
}

// Takes the first column only. Trimmed, because Firebird may pad the names in its system tables
// with blanks, and these go into further statements.
QStringList ReadNames(TDatabase &database, const QString &sql, const TParams &params)
{
    QStringList names;
    for (const TRow &row : ReadRowsOf(database, sql, params))
        names << row.At(0).toString().trimmed();
    return names;
}

QStringList TableNames(TDatabase &database)
{
    return ReadNames(database, "SELECT RDB$RELATION_NAME FROM RDB$RELATIONS WHERE RDB$VIEW_BLR IS NULL AND"
                                   + NotOfEngine + " ORDER BY 1");
}

QStringList GeneratorNames(TDatabase &database)
{
    return ReadNames(database, "SELECT RDB$GENERATOR_NAME FROM RDB$GENERATORS WHERE" + NotOfEngine);
}

std::vector<TTableColumn> TableColumns(TDatabase &database, const QString &table)
{
    std::vector<TTableColumn> columns;
    // Computed columns are left out, since no value can be inserted into them. The others come in
    // the order in which the table declares them.
    for (const TRow &row :
         ReadRowsOf(database,
                    "SELECT C.RDB$FIELD_NAME AS NOME, T.RDB$CHARACTER_LENGTH AS TAMANHO, C.RDB$NULL_FLAG AS EXIGIDO,"
                    " C.RDB$DEFAULT_SOURCE AS OMISSAO"
                    " FROM RDB$RELATION_FIELDS C JOIN RDB$FIELDS T ON T.RDB$FIELD_NAME = C.RDB$FIELD_SOURCE"
                    " WHERE C.RDB$RELATION_NAME = :TABELA AND T.RDB$COMPUTED_BLR IS NULL ORDER BY C.RDB$FIELD_POSITION",
                    {{"TABELA", table}})) {
        // The default is stored with its keyword: "DEFAULT 0" becomes "0", and a column without
        // one gets an empty text.
        columns.push_back({.name = row.Text("NOME"),
                           .length = row.Int("TAMANHO"),
                           .required = row.Int("EXIGIDO") != 0,
                           .defaultValue = row.Text("OMISSAO").remove("DEFAULT", Qt::CaseInsensitive).trimmed()});
    }
    return columns;
}

bool HasColumn(TDatabase &database, const QString &table, const QString &column)
{
    return database
        .Row("SELECT 1 FROM RDB$RELATION_FIELDS WHERE RDB$RELATION_NAME = :TABELA AND RDB$FIELD_NAME = :CAMPO",
             {{"TABELA", table}, {"CAMPO", column}})
        .has_value();
}

std::vector<TGeneratedKey> GeneratedKeys(TDatabase &database)
{
    // Finds the key and its generator in the trigger's source: "NEW.CODIGO = GEN_ID(GEN_X, 1)"
    // gives CODIGO and GEN_X. The spelling must match exactly, with capitals and one blank on each
    // side of the equals sign, and only the first such assignment of a trigger counts.
    static const QRegularExpression draws(R"(NEW\.(\w+) = GEN_ID\((\w+),)");
    std::vector<TGeneratedKey> keys;
    for (const TRow &trigger :
         ReadRowsOf(database, "SELECT RDB$RELATION_NAME, RDB$TRIGGER_SOURCE FROM RDB$TRIGGERS WHERE" + NotOfEngine)) {
        if (const QRegularExpressionMatch match = draws.match(trigger.At(1).toString()); match.hasMatch())
            keys.push_back({trigger.At(0).toString(), match.captured(1), match.captured(2)});
    }
    return keys;
}

QSet<QString> StructureOf(TDatabase &database)
{
    // Each row becomes one string of its values, so a column of another type or length, or a
    // trigger with another source, counts as a different part. Switched-off indexes and triggers
    // are left out and therefore count as lacking.
    static const QStringList parts{
        "SELECT C.RDB$RELATION_NAME, C.RDB$FIELD_NAME, T.RDB$FIELD_TYPE, T.RDB$FIELD_LENGTH"
        " FROM RDB$RELATION_FIELDS C JOIN RDB$FIELDS T ON T.RDB$FIELD_NAME = C.RDB$FIELD_SOURCE"
        " JOIN RDB$RELATIONS R ON R.RDB$RELATION_NAME = C.RDB$RELATION_NAME"
        " WHERE R.RDB$VIEW_BLR IS NULL AND COALESCE(R.RDB$SYSTEM_FLAG, 0) = 0",
        "SELECT RDB$INDEX_NAME FROM RDB$INDICES WHERE COALESCE(RDB$INDEX_INACTIVE, 0) = 0 AND" + NotOfEngine,
        "SELECT RDB$TRIGGER_NAME, RDB$TRIGGER_SOURCE FROM RDB$TRIGGERS WHERE COALESCE(RDB$TRIGGER_INACTIVE, 0) = 0 AND"
            + NotOfEngine,
        "SELECT RDB$RELATION_NAME, RDB$VIEW_SOURCE FROM RDB$RELATIONS WHERE RDB$VIEW_BLR IS NOT NULL",
        "SELECT RDB$PROCEDURE_NAME, RDB$PROCEDURE_SOURCE FROM RDB$PROCEDURES",
        "SELECT RDB$FUNCTION_NAME, RDB$FUNCTION_SOURCE FROM RDB$FUNCTIONS",
        "SELECT RDB$GENERATOR_NAME FROM RDB$GENERATORS WHERE" + NotOfEngine};
    QSet<QString> structure;
    for (const QString &sql : parts) {
        database.Rows(sql, {}, [&structure](const TRow::TNames &, const QVariantList &values) {
            structure << QVariant(values).toStringList().join(' ');
            return true;
        });
    }
    return structure;
}

int DataVersion(TDatabase &database)
{
    // A missing row, a null and a zero all raise, so callers only ever get a version of at least
    // 1.
    const auto row = database.Row("SELECT VERSAOBD FROM ZOR");
    if (!row || row->first().toInt() <= 0)
        throw EDatabaseError(EDatabaseError::Damaged, "Não foi possível ler a versão dos dados.");
    return row->first().toInt();
}

/*
 * Reads the structure, code, data version and settings of whichever database the caller hands
 * over, mostly from Firebird's RDB$ system tables, so that the business database and a copy of it
 * are read by the same statements. The readers of rows, names and keys at the top turn the row
 * callback of TDatabase into containers, and the table, generator and column lists are built on
 * them. StructureOf and CodeOf reduce a database to plain texts and bytes, which a caller can
 * compare with those of another database. Nothing is kept between calls, and apart from
 * WriteSetting nothing here writes.
 */
#include "backup/ground/catalog.h"

// Begins with a blank and brings no AND or WHERE of its own, since it is appended directly behind
// one of these words. A null flag counts as 0, thus as not the engine's.
static const QString NotOfEngine = " COALESCE(RDB$SYSTEM_FLAG, 0) = 0";

std::vector<TRow> ReadRowsOf(TDatabase &database, const QString &sql, const TParams &params)
{
    std::vector<TRow> rows;
    // The callback's true asks for the next row. All rows are in memory before the caller sees the
    // first, so it may run other statements while it walks through them.
    database.Rows(sql, params, [&rows](const TRow::TNames &names, const QVariantList &values) {
        rows.emplace_back(names, values);
        return true;
    });
    return rows;
}

QStringList ReadNames(TDatabase &database, const QString &sql, const TParams &params)
{
    QStringList names;
    // Firebird keeps the names in its system tables padded with blanks. Untrimmed, they would
    // equal no name written in the code.
    for (const TRow &row : ReadRowsOf(database, sql, params))
        names << row.At(0).toString().trimmed();
    return names;
}

QSet<int> ReadKeys(TDatabase &database, const QString &sql, const TParams &params)
{
    QSet<int> keys;
    // The comma operator adds the key and then yields true, so that reading goes on. Repeated keys
    // fall together, and a null is entered as 0.
    database.Rows(sql, params, [&keys](const auto &, const QVariantList &row) { return keys << row[0].toInt(), true; });
    return keys;
}

QStringList TableNames(TDatabase &database)
{
    // A view is a relation too, and only its compiled definition in RDB$VIEW_BLR tells it from a
    // table.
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
    // Each column rests on a domain in RDB$FIELDS, also where none was named, and the text length
    // and any computing expression are found there. Computed columns are passed over, since a
    // value cannot be inserted into them.
    for (const TRow &row :
         ReadRowsOf(database,
                    "SELECT C.RDB$FIELD_NAME AS NOME, T.RDB$CHARACTER_LENGTH AS TAMANHO, C.RDB$NULL_FLAG AS EXIGIDO,"
                    " C.RDB$DEFAULT_SOURCE AS OMISSAO"
                    " FROM RDB$RELATION_FIELDS C JOIN RDB$FIELDS T ON T.RDB$FIELD_NAME = C.RDB$FIELD_SOURCE"
                    " WHERE C.RDB$RELATION_NAME = :TABELA AND T.RDB$COMPUTED_BLR IS NULL ORDER BY C.RDB$FIELD_POSITION",
                    {{"TABELA", table}})) {
        // The engine keeps a default with its keyword. "DEFAULT 0" becomes "0", and "DEFAULT 'N'"
        // becomes "'N'", still quoted and ready to stand in a statement.
        columns.push_back({.name = row.Text("NOME"),
                           .length = row.Int("TAMANHO"),
                           .required = row.Int("EXIGIDO") != 0,
                           .defaultValue = row.Text("OMISSAO").remove("DEFAULT", Qt::CaseInsensitive).trimmed()});
    }
    return columns;
}

bool HasColumn(TDatabase &database, const QString &table, const QString &column)
{
    // The names are compared as the catalogue has them, in capitals for ordinary names. A table
    // that does not exist gives false too, so no separate question is needed for it.
    return database
        .Row("SELECT 1 FROM RDB$RELATION_FIELDS WHERE RDB$RELATION_NAME = :TABELA AND RDB$FIELD_NAME = :CAMPO",
             {{"TABELA", table}, {"CAMPO", column}})
        .has_value();
}

QSet<QString> StructureOf(TDatabase &database)
{
    // Type and length are part of a column's text, so a column that was only widened differs as
    // much as one that is missing. An index that is switched off is left out, and so shows up as
    // missing beside a database where it works.
    static const QStringList parts{
        "SELECT C.RDB$RELATION_NAME, C.RDB$FIELD_NAME, T.RDB$FIELD_TYPE, T.RDB$FIELD_LENGTH"
        " FROM RDB$RELATION_FIELDS C JOIN RDB$FIELDS T ON T.RDB$FIELD_NAME = C.RDB$FIELD_SOURCE"
        " JOIN RDB$RELATIONS R ON R.RDB$RELATION_NAME = C.RDB$RELATION_NAME"
        " WHERE R.RDB$VIEW_BLR IS NULL AND COALESCE(R.RDB$SYSTEM_FLAG, 0) = 0",
        "SELECT RDB$INDEX_NAME FROM RDB$INDICES WHERE COALESCE(RDB$INDEX_INACTIVE, 0) = 0 AND" + NotOfEngine,
        "SELECT RDB$GENERATOR_NAME FROM RDB$GENERATORS WHERE" + NotOfEngine};
    QSet<QString> structure;
    for (const QString &sql : parts) {
        database.Rows(sql, {}, [&structure](const TRow::TNames &, const QVariantList &values) {
            // One row becomes one line, such as a table, a column, its type and its length with
            // blanks between them. A null turns into an empty piece and does not shift the meaning
            // of the others.
            structure << QVariant(values).toStringList().join(' ');
            return true;
        });
    }
    return structure;
}

QMap<QString, QByteArray> CodeOf(TDatabase &database)
{
    // With the engine's own, since a copy can call anything its own.
    static const char *const parts[] = {
        "SELECT RDB$TRIGGER_NAME, RDB$RELATION_NAME, RDB$TRIGGER_TYPE, COALESCE(RDB$TRIGGER_INACTIVE, 0),"
        " RDB$ENGINE_NAME, RDB$TRIGGER_BLR FROM RDB$TRIGGERS",
        "SELECT RDB$PROCEDURE_NAME, RDB$PACKAGE_NAME, RDB$ENGINE_NAME, RDB$PROCEDURE_BLR FROM RDB$PROCEDURES",
        "SELECT RDB$FUNCTION_NAME, RDB$PACKAGE_NAME, RDB$MODULE_NAME, RDB$ENGINE_NAME, RDB$FUNCTION_BLR"
        " FROM RDB$FUNCTIONS",
        "SELECT RDB$RELATION_NAME, RDB$EXTERNAL_FILE, RDB$VIEW_BLR FROM RDB$RELATIONS"
        " WHERE RDB$VIEW_BLR IS NOT NULL OR RDB$EXTERNAL_FILE IS NOT NULL",
        "SELECT RDB$INDEX_NAME, RDB$RELATION_NAME, RDB$EXPRESSION_BLR FROM RDB$INDICES"
        " WHERE RDB$EXPRESSION_BLR IS NOT NULL",
        "SELECT TRIM(C.RDB$RELATION_NAME) || '.' || C.RDB$FIELD_NAME, T.RDB$COMPUTED_BLR, T.RDB$VALIDATION_BLR,"
        " C.RDB$DEFAULT_VALUE, T.RDB$DEFAULT_VALUE"
        " FROM RDB$RELATION_FIELDS C JOIN RDB$FIELDS T ON T.RDB$FIELD_NAME = C.RDB$FIELD_SOURCE"
        " WHERE COALESCE(T.RDB$COMPUTED_BLR, T.RDB$VALIDATION_BLR, C.RDB$DEFAULT_VALUE, T.RDB$DEFAULT_VALUE) IS NOT NULL"};
    QMap<QString, QByteArray> code;
    for (const char *sql : parts) {
        database.Rows(sql, {}, [&code](const TRow::TNames &, const QVariantList &values) {
            // The index operator creates the entry or finds the one that is there, so rows of the
            // same name add to one text instead of replacing each other. A trigger and a procedure
            // may share a name.
            QByteArray &text = code[values[0].toString().trimmed()];
            // The zero byte closes each value, also a null one. Without it "AB" and "C" would give
            // the same bytes as "A" and "BC", and code that moved from one field to the next would
            // look unchanged.
            for (const QVariant &value : values)
                text += value.toByteArray() + '\0';
            return true;
        });
    }
    return code;
}

int DataVersion(TDatabase &database)
{
    const auto row = database.Row("SELECT VERSAOBD FROM ZOR");
    // A missing row, a null and a text that is no number all end as 0 and count as damage, so
    // callers can compare versions without asking whether there is one. UnlessDamaged lets a
    // caller go on with a substitute.
    if (!row || row->first().toInt() <= 0)
        throw EDatabaseError(EDatabaseError::Damaged, "Não foi possível ler a versão dos dados.");
    return row->first().toInt();
}

TAppProps ReadSetting(TDatabase &database, const QString &name)
{
    const auto row = database.Row(
        "SELECT PROP1, PROP2, PROP3, PROP4 FROM APP_PROPS WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME = :NAME",
        {{"OWNER", AppPropOwner::Everybody}, {"NAME", name}});
    // A setting that was never written comes back as four empty texts, the same as one written
    // empty.
    return row ? TAppProps{row->at(0).toString(), row->at(1).toString(), row->at(2).toString(), row->at(3).toString()}
               : TAppProps();
}

void WriteSetting(TDatabase &database, const QString &name, const TAppProps &value)
{
    // MATCHING makes owner and name the key, so a second write replaces the row. All four values
    // are written: whoever wants to change one must read the setting first and hand the others
    // back.
    database.Execute(
        "UPDATE OR INSERT INTO APP_PROPS (CODIGO_UTILIZADOR, PROPNAME, PROP1, PROP2, PROP3, PROP4)"
        " VALUES (:OWNER, :NAME, :PROP1, :PROP2, :PROP3, :PROP4) MATCHING (CODIGO_UTILIZADOR, PROPNAME)",
        TParams{{"OWNER", AppPropOwner::Everybody},
                {"NAME", name},
                {"PROP1", value.prop1},
                {"PROP2", value.prop2},
                {"PROP3", value.prop3},
                {"PROP4", value.prop4}});
}

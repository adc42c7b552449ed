/*
 * Fills the tables of the main database from those of an older one, and puts back rows that the
 * schema scripts insert. CopyTable passes over the tables that belong wholly to the program and
 * gives the others to a TTableCopy, which matches the columns, deletes, streams the rows through
 * Store and reports what went missing. For the tables in RowsOfProgram one condition tells the
 * program's rows from the rest, both when copying and when restoring. PutProgramRowsBack takes its
 * statements from ProgramRows, which reads them from the schema scripts, and completes the
 * companies' document types last.
 */
#include "backup/upgrade/tablecopy.h"

#include "backup/ground/catalog.h"
#include "backup/upgrade/conversionrun.h"
#include "frame/data/generators.h"
#include "platform/database/createdatabase.h"
#include "platform/database/sqlscript.h"

#include <map>

namespace {

const QStringList TablesOfProgram{"AUX_LISTAGENS", "CATEGORIAS",        "DESCRICOES",   "ESTADOS",
                                  "LISTA_BOTOES",  "LISTA_USERSOUTROS", "LIVRO_NACION", "ZOR"};
// In these only some rows come with the program.
const std::map<QString, QString> RowsOfProgram{
    {"CONFIGEDIC", "CFGEDID < 0"}, {"CONFIGEDICCONS", "CECON_CFGEDID < 0"}, {"TIPOS_DOCUMENTO", "ID_EMPRESA = -1"}};

// Copies one table. MatchColumns has to run before the first Store, because it builds the insert
// statement and the list of columns by which Store reads the values.
class TTableCopy
{
public:
    TTableCopy(TConversionRun &run, const QString &table) : m_run(run), m_table(table) {}

    void Run()
    {
        const auto ofProgram = RowsOfProgram.find(m_table);
        // The count, the deletion, the selection and the final count share this text, so they
        // speak of the same rows. For TIPOS_DOCUMENTO it reads " FROM TIPOS_DOCUMENTO WHERE NOT
        // (ID_EMPRESA = -1)", which leaves the program's own rows untouched.
        const QString rows =
            " FROM " + m_table + (ofProgram == RowsOfProgram.end() ? "" : " WHERE NOT (" + ofProgram->second + ")");
        MatchColumns();
        const qint64 count = m_run.Older().Row("SELECT COUNT(*)" + rows)->first().toLongLong();
        TTransaction transaction;
        ExecSQL("DELETE" + rows);
        qint64 done = 0;
        m_run.Older().Rows("SELECT " + m_selected.join(", ") + rows, {}, [&](const auto &, const QVariantList &values) {
            Store(values);
            m_run.Advance(++done, count);
            return true;
        });
        // Counted before the commit, in the main database, so that rows which Store gave up show
        // as a difference.
        Report(count, ReadValue("SELECT COUNT(*)" + rows).toLongLong());
        transaction.Commit();
    }

private:
    // Empty when no generator feeds the column; MatchColumns then takes the fallback.
    QString GeneratorOf(const QString &column) const
    {
        for (const TGeneratedKey &key : GeneratedKeys(TDatabase::Main())) {
            if (key.table == m_table && key.column == column)
                return key.generator;
        }
        return {};
    }

    // With the triggers off, nothing else gives a required column its value.
    void MatchColumns()
    {
        QStringList olderNames;
        for (const TTableColumn &column : TableColumns(m_run.Older(), m_table))
            olderNames << column.name;
        QStringList names;
        QStringList values;
        // The newer table leads: a column that only the older one has is not copied. A required
        // column that the older one lacks gets a number from its generator if it has neither
        // default nor text length, and otherwise the fallback. With a text column of length 20 and
        // no default, that is ''.
        for (const TTableColumn &column : TableColumns(TDatabase::Main(), m_table)) {
            const QString fallback = !column.defaultValue.isEmpty() ? column.defaultValue
                                     : column.length > 0            ? "''"
                                                                    : "NULL";
            if (olderNames.contains(column.name)) {
                // COALESCE is worked out by the older database, so a null there already arrives as
                // the fallback.
                m_selected << (column.required ? "COALESCE(" + column.name + ", " + fallback + ")" : column.name);
                // This list grows in step with m_selected. Store finds each value by its position,
                // so neither may get an entry without the other.
                m_columns.push_back(column);
                values << ':' + column.name;
            } else if (column.required && fallback == "NULL" && !GeneratorOf(column.name).isEmpty()) {
                // It stands in the statement itself, so each execution draws a new number.
                values << "GEN_ID(" + GeneratorOf(column.name) + ", 1)";
            } else if (column.required) {
                values << fallback;
            } else {
                continue;
            }
            names << column.name;
        }
        m_insert = "INSERT INTO " + m_table + " (" + names.join(", ") + ") VALUES (" + values.join(", ") + ")";
    }

    void Store(const QVariantList &values)
    {
        // The parameters outlive the row. Setting each matched column again keeps a value that was
        // emptied for one row from passing to the next.
        for (size_t i = 0; i < m_columns.size(); ++i)
            m_params[m_columns[i].name] = Fitted(m_columns[i], values[qsizetype(i)]);
        // Each new attempt needs a column that EmptyRefused has just emptied, and it does not
        // empty the same one twice for a row. The attempts therefore end after at most one more
        // for each column.
        for (bool again = true; again;) {
            try {
                ExecSQL(m_insert, m_params);
                again = false;
            } catch (const EDatabaseError &error) {
                if (!IsFaultOfData(error))
                    throw;
                again = EmptyRefused(error);
                // The row is given up here and the copy goes on. Only the first reason is kept,
                // for the report's line on missing rows.
                if (!again && m_firstRefusal.isEmpty())
                    m_firstRefusal = FaultText(error);
            }
        }
    }

    // A value that its column does not take must not cost its row. The error names the column, unless the engine has
    // refused something else.
    bool EmptyRefused(const EDatabaseError &error)
    {
        const auto column = std::ranges::find(m_columns, error.Detail(), &TTableColumn::name);
        if (error.GetKind() != EDatabaseError::Conversion || column == m_columns.end())
            return false;
        const QVariant emptied = column->required ? QVariant(column->defaultValue) : QVariant();
        // The emptied value was refused as well. Trying it again would never end.
        if (m_params[column->name] == emptied)
            return false;
        m_params[column->name] = emptied;
        ++m_emptied[column->name];
        return true;
    }

    // A remark that is too long must not cost its document.
    QVariant Fitted(const TTableColumn &column, const QVariant &value)
    {
        // A length of 0 sets no limit. Sizes are counted in characters of the QString.
        if (column.length == 0 || value.toString().size() <= column.length)
            return value;
        const QString text = value.toString();
        // Losing blanks is not worth a report. With a length of 5, "ABCDE  " becomes "ABCDE"
        // unnoticed, while "ABCDEFG" becomes the same and is counted.
        if (!text.sliced(column.length).trimmed().isEmpty())
            ++m_cutTexts[column.name];
        return text.first(column.length);
    }

    void Report(qint64 count, qint64 stored)
    {
        // With 200 rows to copy and 197 stored, it reports 3 missing of 200, with the first
        // refusal as the reason.
        if (stored != count) {
            m_run.report.failures << QString("Tabela %1: faltam %2 de %3 registos. %4")
                                         .arg(m_table)
                                         .arg(count - stored)
                                         .arg(count)
                                         .arg(m_firstRefusal);
        }
        for (const auto &[column, times] : m_cutTexts)
            m_run.report.failures << QString("Tabela %1: textos cortados em %2: %3.").arg(m_table, column).arg(times);
        for (const auto &[column, times] : m_emptied)
            m_run.report.failures << QString("Tabela %1: valores inválidos, deixados de fora, em %2: %3.")
                                         .arg(m_table, column)
                                         .arg(times);
    }

    TConversionRun &m_run;
    QString m_table;
    std::vector<TTableColumn> m_columns;  // those that both tables have
    QStringList m_selected;
    QString m_insert;
    TParams m_params;
    QString m_firstRefusal;
    std::map<QString, int> m_cutTexts;
    std::map<QString, int> m_emptied;
};

void SetGenerator(const QString &name, qint64 value)
{
    ExecSQL("SET GENERATOR " + name + " TO " + QString::number(value));
}

}  // namespace

void CopyTable(TConversionRun &run, const QString &table)
{
    if (run.HadTable(table) && !TablesOfProgram.contains(table))
        TTableCopy(run, table).Run();
}

// The statements of the schema that make them, by table.
static QMap<QString, QStringList> ProgramRows()
{
    // A statement that is not an INSERT gives an empty table name, which none of the conditions
    // below accepts.
    static const QRegularExpression insert(R"(^INSERT INTO (\w+) )");
    QMap<QString, QStringList> rows;
    for (const QString &script : SchemaScripts()) {
        for (const QString &statement : SplitSqlScript(script)) {
            const QString table = insert.match(statement).captured(1);
            // Of the users the supervisor, where nobody is left who could enter.
            if (TablesOfProgram.contains(table) || table == "USERS"
                || (RowsOfProgram.contains(table) && statement.contains("VALUES (-1,")))
                rows[table] << statement;
        }
    }
    return rows;
}

QStringList TablesThatComeBack()
{
    // TIPOS_DOCUMENTO also holds rows of the companies, but GiveDocTypesToCompanies can make those
    // again from the rows of company -1.
    return TablesOfProgram + QStringList("TIPOS_DOCUMENTO");
}

// It is written at each backup. Documents name the version that has issued them.
void PutVersionBack(TDatabase &data)
{
    // A version that is already there stays as it is, so a second call changes nothing.
    if (data.Row("SELECT 1 FROM ZOR WHERE VERSAOBD > 0"))
        return;
    data.Execute("DELETE FROM ZOR");
    data.Execute(ProgramRows()["ZOR"].first());
    // If the highest version among the documents is 512, VERSAOBD becomes 512. Without such
    // documents MAX is null and the value from the schema stays.
    data.Execute(
        "UPDATE ZOR SET VERSAOBD = COALESCE((SELECT MAX(DCC_APP_VER) FROM DOC_CAB_CLI WHERE DCC_APP_VER > 0), VERSAOBD)");
}

void PutProgramRowsBack(TDatabase &data)
{
    TTransaction transaction(data);
    // It comes before the counting, so that ZOR already has its row when the counts are taken.
    PutVersionBack(data);
    const QMap<QString, QStringList> rows = ProgramRows();
    QStringList counts;
    for (const QString &table : rows.keys()) {
        const auto ofProgram = RowsOfProgram.find(table);
        counts << "(SELECT COUNT(*) FROM " + table
                      + (ofProgram == RowsOfProgram.end() ? "" : " WHERE " + ofProgram->second) + ')';
    }
    // RDB$DATABASE has exactly one row, so all the counts come back as one row, in the order of
    // the map's keys.
    QVariantList present = *data.Row("SELECT " + counts.join(", ") + " FROM RDB$DATABASE");
    for (const auto &[table, inserts] : rows.asKeyValueRange()) {
        // The count is taken off the list even for a table that is complete; otherwise the
        // following ones would be compared with the wrong table. If 11 rows of 12 are left, all 12
        // statements are tried and those whose row exists are refused one by one.
        if (present.takeFirst().toInt() >= inserts.size())
            continue;
        for (const QString &row : inserts) {
            try {
                data.Execute(row);
            } catch (const EDatabaseError &error) {
                // Most are there.
                if (!IsFaultOfData(error))
                    throw;
            }
        }
    }
    // It copies from the rows of company -1, so these have to be back first.
    GiveDocTypesToCompanies(data);
    transaction.Commit();
}

void GiveDocTypesToCompanies(TDatabase &data)
{
    // Only missing pairs of company and type are added, so existing rows keep their values and
    // repeating it adds nothing.
    data.Execute(
        "INSERT INTO TIPOS_DOCUMENTO (ID_EMPRESA, CODIGO_TIPO, DESCRICAO, STOCK, CC, CONT, COPIAS)"
        " SELECT E.ID_EMPRESA, T.CODIGO_TIPO, T.DESCRICAO, T.STOCK, T.CC, T.CONT, T.COPIAS"
        " FROM EMPRESA E JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 WHERE E.ID_EMPRESA > 0 AND NOT EXISTS"
        "(SELECT 1 FROM TIPOS_DOCUMENTO O WHERE O.ID_EMPRESA = E.ID_EMPRESA AND O.CODIGO_TIPO = T.CODIGO_TIPO)");
}

void CopyGenerators(TConversionRun &run)
{
    const QStringList older = GeneratorNames(run.Older());
    for (const QString &name : GeneratorNames(TDatabase::Main())) {
        // A step of 0 reads the older generator without moving it. The value has to be set before
        // CopyTable draws numbers with GEN_ID, or these could repeat numbers already in use.
        // Generators that only the newer database has keep their value.
        if (older.contains(name))
            SetGenerator(name, run.Older().NextValue(name, 0));
    }
}

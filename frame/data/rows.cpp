/*
 * Carries values between business code and the main database. All reading comes down to a visit
 * for each row: ReadRow stops after the first, ForEachRow goes through them all, and the other
 * readers build on these two. UpdateRow and DeleteRow pass through ChangeOneRow, which insists on
 * exactly one row; UpdateChanged first compares the locked row with what its caller had read.
 * LockRow marks what it has locked, and ServerNow and Today share a clock that trials can replace.
 */
#include "frame/data/rows.h"

#include "frame/data/columnschanged.h"

#include <stdexcept>

TParams::TParams(std::initializer_list<std::pair<QString, TSqlValue>> values)
{
    for (const auto &[name, value] : values)
        Set(name, value);
}

const QVariant &TRow::Value(const QString &column) const
{
    const auto found = m_names.constFind(column);
    if (found == m_names.cend())
        throw EDatabaseError(EDatabaseError::BadStatement, "O campo " + column + " não existe.");
    return m_values.at(*found);
}

TParams TRow::Columns() const
{
    TParams columns;
    for (auto name = m_names.cbegin(); name != m_names.cend(); ++name)
        columns.insert(name.key(), m_values.at(*name));
    return columns;
}

std::optional<TRow> ReadRow(const QString &sql, const TParams &params)
{
    std::optional<TRow> row;
    TDatabase::Main().Rows(sql, params, [&row](const TRow::TNames &names, const QVariantList &values) {
        row.emplace(names, values);
        // False ends the reading, so a query that finds many rows is not read through for one.
        return false;
    });
    return row;
}

void ForEachRow(const QString &sql, const TParams &params, const std::function<void(const TRow &)> &visit)
{
    TDatabase::Main().Rows(sql, params, [&visit](const TRow::TNames &names, const QVariantList &values) {
        visit(TRow(names, values));
        return true;
    });
}

std::vector<TRow> ReadRows(const QString &sql, const TParams &params)
{
    std::vector<TRow> rows;
    ForEachRow(sql, params, [&rows](const TRow &row) { rows.push_back(row); });
    return rows;
}

QVariant ReadValue(const QString &sql, const TParams &params)
{
    const auto row = ReadRow(sql, params);
    // A null in the first column and a missing row look the same in this answer; RowExists tells
    // them apart.
    return row ? row->At(0) : QVariant();
}

bool RowExists(const QString &sql, const TParams &params)
{
    return ReadRow(sql, params).has_value();
}

void ExecSQL(const QString &sql, const TParams &params)
{
    TDatabase::Main().Execute(sql, params);
}

qint64 ExecSQLCounted(const QString &sql, const TParams &params)
{
    return TDatabase::Main().ExecuteCounted(sql, params);
}

int InsertRow(const QString &table, const TParams &columns, const QString &keyColumn)
{
    // A map gives its names sorted, so the same columns make the same statement in whatever order
    // the caller listed them: B and A become "(A, B) VALUES (:A, :B)". A prepared statement can
    // then serve again.
    const QStringList names = columns.keys();
    const QString sql = "INSERT INTO " + table + " (" + names.join(", ") + ") VALUES (:" + names.join(", :") + ")";
    // The key comes back from the insert itself, so one that a trigger has put in is known without
    // a second query.
    if (!keyColumn.isEmpty())
        return ReadValue(sql + " RETURNING " + keyColumn, columns).toInt();
    ExecSQL(sql, columns);
    return 0;
}

static constexpr char RecordChangedText[] = "O registo foi alterado ou eliminado por outro utilizador.";

[[noreturn]] static void ThrowRecordChanged()
{
    throw EDatabaseError(EDatabaseError::RecordChanged, RecordChangedText);
}

// Adds the key's values to the parameters.
static QString WhereKey(const TParams &key, TParams &params)
{
    QStringList conditions;
    for (auto column = key.begin(); column != key.end(); ++column) {
        // The prefix keeps the old value of a key column apart from a new one: "SET ID = :ID WHERE
        // ID = :KEY_ID". A null in the key matches no row, since "=" is never true for null.
        conditions << column.key() + " = :KEY_" + column.key();
        params.insert("KEY_" + column.key(), *column);
    }
    return " WHERE " + conditions.join(" AND ");
}

static void ChangeOneRow(const QString &statement, const TParams &key, TParams params)
{
    const QString sql = statement + WhereKey(key, params);
    TTransaction transaction;
    // None means that the row is gone, several that the key was not unique. Either way the
    // exception leaves before the commit, and no change remains.
    if (ExecSQLCounted(sql, params) != 1)
        ThrowRecordChanged();
    transaction.Commit();
}

void UpdateRow(const QString &table, const TParams &key, const TParams &columns)
{
    QStringList assignments;
    for (const QString &name : columns.keys())
        assignments << name + " = :" + name;
    ChangeOneRow("UPDATE " + table + " SET " + assignments.join(", "), key, columns);
}

void DeleteRow(const QString &table, const TParams &key)
{
    ChangeOneRow("DELETE FROM " + table, key, {});
}

static bool IsNumber(const QVariant &value)
{
    return value.typeId() == QMetaType::Double || value.typeId() == QMetaType::Int
           || value.typeId() == QMetaType::LongLong;
}

// Whether the two would stand in a column as the same, whatever their types.
static bool SameStored(const QVariant &one, const QVariant &other)
{
    const auto either = [&](QMetaType::Type type) { return one.typeId() == type || other.typeId() == type; };
    if (either(QMetaType::Bool)) {
        // Flags are stored as "S" or "N" while callers pass a bool, so "S" equals true; any other
        // text, and a null, counts as false.
        const auto flag = [](const QVariant &v) { return v.typeId() == QMetaType::QString ? v == "S" : v.toBool(); };
        return flag(one) == flag(other);
    }
    // Dates go before moments: when one side is only a date, the time of day on the other is left
    // out of account.
    if (either(QMetaType::QDate))
        return one.toDate() == other.toDate();
    if (either(QMetaType::QDateTime))
        return one.toDateTime() == other.toDateTime();
    if (either(QMetaType::QByteArray))
        return one.toByteArray() == other.toByteArray();
    // One number is enough to compare both as numbers: the text "5" equals 5, and a null equals 0.
    if (IsNumber(one) || IsNumber(other))
        return one.toDouble() == other.toDouble();
    return one.toString() == other.toString();
}

// A caller who says null means it, though the row may hold one where others say 0.
static bool MeansChange(const QVariant &before, const QVariant &after)
{
    // SameStored takes null and 0 for the same, so a number that goes from null to 0, or back, is
    // caught by the second half. Between texts, null and "" remain no change.
    return !SameStored(before, after) || (before.isNull() != after.isNull() && (IsNumber(before) || IsNumber(after)));
}

bool UpdateChanged(const QString &table, const TParams &key, const TParams &before, const TParams &after)
{
    TParams changed;
    for (auto column = after.begin(); column != after.end(); ++column) {
        // A column that is missing from "before" reads as null, so a number given for it counts as
        // a change, even 0.
        if (MeansChange(before.value(column.key()), *column))
            changed.insert(column.key(), *column);
    }
    // Without a difference the row is neither locked nor looked for, so nobody learns here that it
    // has been deleted.
    if (changed.isEmpty())
        return false;

    TParams params;
    const QStringList names = changed.keys();
    // The lock holds the row from the comparison to the update; without it, another's change could
    // slip in between and be overwritten.
    const QString sql = "SELECT " + names.join(", ") + " FROM " + table + WhereKey(key, params) + " WITH LOCK";
    TTransaction transaction;
    const auto stored = ReadRow(sql, params);
    if (!stored)
        ThrowRecordChanged();
    QStringList clashes;
    for (int i = 0; i < names.size(); ++i) {
        // With 5 before and 7 after, a stored 5 is untouched and a stored 7 means that somebody
        // made the same change; a stored 6 is a clash. Columns that this caller leaves alone are
        // not compared, so two users can change different ones.
        if (!SameStored(stored->At(i), before.value(names[i])) && !SameStored(stored->At(i), changed.value(names[i])))
            clashes << names[i];
    }
    if (!clashes.isEmpty())
        throw EColumnsChanged(RecordChangedText, clashes);
    UpdateRow(table, key, changed);
    transaction.Commit();
    return true;
}

bool LockRow(const QString &table, const QString &keyColumn, int key)
{
    TDatabase &database = TDatabase::Main();
    if (!database.InTransaction())
        throw std::logic_error("A row can be locked only inside a transaction.");
    // The mark spares a second query for a row that is already locked. It names the table and the
    // key but not the key column, so a table has to be locked by the same column throughout.
    const QString mark = table + '/' + QString::number(key);
    if (database.Marked(mark))
        return true;
    if (!RowExists("SELECT 1 FROM " + table + " WHERE " + keyColumn + " = :ROW_KEY WITH LOCK", {{"ROW_KEY", key}}))
        return false;
    // Set only once the row was found: a missing one is asked for again at the next call.
    database.Mark(mark);
    return true;
}

QString LikeEscaped(const QString &text)
{
    // The backslash has to come first, or those put before "%" and "_" would be doubled in turn.
    // "5%_a" becomes "5\%\_a".
    return QString(text).replace('\\', "\\\\").replace('%', "\\%").replace('_', "\\_");
}

// Empty except during a trial. ServerNow and Today both ask it, so that they agree on the day.
static std::function<QDateTime()> trialClock;

QDateTime ServerNow()
{
    return trialClock ? trialClock() : ReadValue("SELECT CURRENT_TIMESTAMP(0) FROM RDB$DATABASE").toDateTime();
}

QDate Today()
{
    return trialClock ? trialClock().date() : QDate::currentDate();
}

void SetServerClock(std::function<QDateTime()> clock)
{
    trialClock = std::move(clock);
}

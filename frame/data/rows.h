#pragma once

#include "platform/database/database.h"

#include <QDateTime>

#include <bit>
#include <functional>
#include <vector>

// How business code reads and writes: every value is a parameter, "no such row" is an empty answer and every failure an
// EDatabaseError. Names of tables and columns are the program's own, never a user's.

// A value on its way into a statement. {} and an invalid date are SQL's null; a bool is "S" or "N" in a text column.
struct TSqlValue
{
    TSqlValue() = default;
    TSqlValue(const char *text) : value(QString::fromUtf8(text)) {}
    template <class T>
    TSqlValue(const std::optional<T> &maybe) : TSqlValue(maybe ? TSqlValue(*maybe) : TSqlValue())
    {
    }
    template <class T>
    TSqlValue(const T &given)
    {
        if constexpr (std::is_floating_point_v<T>)
            value = double(given);
        else if constexpr (std::is_enum_v<T>)
            value = int(given);
        else if constexpr (std::is_same_v<T, QDate> || std::is_same_v<T, QDateTime>)
            value = given.isValid() ? QVariant(given) : QVariant();
        else
            value = QVariant(given);
    }

    QVariant value;
};

// Values by name: the parameters of a statement, or the columns of a row.
class TParams : public QVariantMap
{
public:
    TParams() = default;
    TParams(const QVariantMap &values) : QVariantMap(values) {}
    TParams(std::initializer_list<std::pair<QString, TSqlValue>> values);

    void Set(const QString &name, const TSqlValue &value) { insert(name, value.value); }
    void Add(const TParams &more) { insert(more); }
};

// A row that was read. Columns go by their names in capitals; one that is not there raises. A null reads as 0, an empty
// text or an invalid date.
class TRow
{
public:
    using TNames = QHash<QString, int>;
    TRow(const TNames &names, const QVariantList &values) : m_names(names), m_values(values) {}

    bool Has(const QString &column) const { return m_names.contains(column); }
    const QVariant &Value(const QString &column) const;
    const QVariant &At(int index) const { return m_values.at(index); }
    bool IsNull(const QString &column) const { return Value(column).isNull(); }
    QString Text(const QString &column) const { return Value(column).toString(); }
    int Int(const QString &column) const { return Value(column).toInt(); }
    qint64 Large(const QString &column) const { return Value(column).toLongLong(); }
    long double Number(const QString &column) const { return Value(column).toDouble(); }
    bool Flag(const QString &column) const { return Text(column) == "S"; }
    QDate Date(const QString &column) const { return Value(column).toDate(); }
    QDateTime Moment(const QString &column) const { return Value(column).toDateTime(); }
    QByteArray Bytes(const QString &column) const { return Value(column).toByteArray(); }
    TParams Columns() const;

private:
    TNames m_names;
    QVariantList m_values;
};

std::optional<TRow> ReadRow(const QString &sql, const TParams &params = {});
std::vector<TRow> ReadRows(const QString &sql, const TParams &params = {});
// Keeps no row after its visit, however many there are. The visit may read and write.
void ForEachRow(const QString &sql, const TParams &params, const std::function<void(const TRow &)> &visit);
// The first column of the first row; null when there is no row.
QVariant ReadValue(const QString &sql, const TParams &params = {});
bool RowExists(const QString &sql, const TParams &params = {});

void ExecSQL(const QString &sql, const TParams &params = {});
// Answers the number of rows changed, for which it has to ask the server once more.
qint64 ExecSQLCounted(const QString &sql, const TParams &params = {});
// Answers what the database put into the key column, when one is named.
int InsertRow(const QString &table, const TParams &columns, const QString &keyColumn = {});
// These change exactly the one row that the key names, or nothing and raise EDatabaseError::RecordChanged.
void UpdateRow(const QString &table, const TParams &key, const TParams &columns);
void DeleteRow(const QString &table, const TParams &key);
// Writes the columns in which "after" differs from "before", and tells whether there was one. It raises RecordChanged
// when somebody else has given one of these another value meanwhile; to "before", a stored null may be 0 or "".
bool UpdateChanged(const QString &table, const TParams &key, const TParams &before, const TParams &after);

// Keeps the row from others until the open transaction ends; false when there is no such row. An update that has waited
// for another's commit fails, even "X = X + 1"; one of a locked row never waits.
bool LockRow(const QString &table, const QString &keyColumn, int key);

// A text in which "%" and "_" stand for themselves, for "LIKE :PATTERN ESCAPE '\'".
QString LikeEscaped(const QString &text);

// The server's time to the second: the one clock that all workstations share.
QDateTime ServerNow();
// For trials that live through other days than today. An empty function is the server's clock again.
void SetServerClock(std::function<QDateTime()> clock);
// This computer's day, or that of such a trial: for what need not wait for the server.
QDate Today();

// A posting's statements stay prepared. So that one for each number of lines does not push out the others, its list of
// values is filled up to this length with the last of them.
constexpr size_t KeptLength(size_t count)
{
    constexpr size_t Shortest = 4;
    return std::bit_ceil(std::max(count, Shortest));
}

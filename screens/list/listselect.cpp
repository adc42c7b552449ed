#include "screens/list/listselect.h"

#include "platform/database/query.h"

TCondition &TCondition::And(const TCondition &other)
{
    if (other.IsEmpty())
        return *this;
    sql = IsEmpty() ? other.sql : "(" + sql + ") AND (" + other.sql + ")";
    params.insert(other.params);
    return *this;
}

QString ShownText(const QString &column, TFieldType type)
{
    switch (type) {
    case TFieldType::String: return column + " COLLATE WIN_PTBR";
    case TFieldType::Memo: return "UPPER(" + column + ")";
    case TFieldType::Date:
    case TFieldType::DateTime:
        return "LPAD(EXTRACT(DAY FROM " + column + "), 2, '0') || '-' || LPAD(EXTRACT(MONTH FROM " + column
               + "), 2, '0') || '-' || EXTRACT(YEAR FROM " + column + ")";
    default: return "CAST(" + column + " AS VARCHAR(40))";
    }
}

QString TypedText(QString text, TFieldType type)
{
    switch (type) {
    case TFieldType::String: return text;
    case TFieldType::Memo: return text.toUpper();
    case TFieldType::Date:
    case TFieldType::DateTime: return text.replace('/', '-');
    default: return text.remove(QLocale().groupSeparator()).replace(QLocale().decimalPoint(), ".");
    }
}

// A derived table wants a name for each column, and no name twice.
static QString ColumnNames(const QString &sql)
{
    TQuery query;
    query.SetSQL(sql);
    query.Prepare();
    // What the engine calls an expression without a name.
    static const QStringList reserved = {"COUNT", "SUM",     "MIN",   "MAX",   "AVG", "CASE",
                                         "CAST",  "EXTRACT", "UPPER", "LOWER", "TRIM"};
    QStringList names;
    for (int i = 0; i < query.FieldCount(); ++i) {
        const QString given = query.Field(i).name.isEmpty() ? "COLUNA" : query.Field(i).name;
        QString name = given;
        for (int n = 1; names.contains(name) || reserved.contains(name); ++n)
            name = given + "_" + QString::number(n);
        names << name;
    }
    return " (" + names.join(", ") + ")";
}

void TListSelect::SetSource(const QString &table, const QString &sql)
{
    m_from = sql.isEmpty() ? table : "(" + sql + ") " + table + ColumnNames(sql);
}

QString TListSelect::Select(const QString &what) const
{
    return "SELECT " + what + " FROM " + m_from + (where.IsEmpty() ? QString() : " WHERE " + where.sql);
}

QString TListSelect::OrderBy() const
{
    return order.isEmpty() ? QString() : " ORDER BY " + order.join(", ");
}

QString TListSelect::Sums(const QStringList &columns) const
{
    QStringList sums;
    for (const QString &column : columns)
        sums << "SUM(" + column + ")";
    return Select(sums.join(", "));
}

QString TListSelect::RowsWith(const QString &column, const QStringList &literals) const
{
    return "SELECT * FROM " + m_from + " WHERE " + column + " IN (" + literals.join(",") + ")";
}

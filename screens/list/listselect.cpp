#include "screens/list/listselect.h"

#include "platform/database/query.h"

#include <QRegularExpression>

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

QString WithCondition(const QString &sql, const QString &condition)
{
    static const QRegularExpression token("'[^']*'|[()]|\\b(WHERE|GROUP|HAVING|PLAN|ORDER|ROWS|UNION)\\b",
                                          QRegularExpression::CaseInsensitiveOption);
    int depth = 0;
    qsizetype where = -1;
    qsizetype end = -1;
    qsizetype nextPart = sql.size();
    for (const QRegularExpressionMatch &match : token.globalMatch(sql)) {
        depth += (match.captured() == "(") - (match.captured() == ")");
        const QString word = depth == 0 ? match.captured(1).toUpper() : QString();
        if (word == "WHERE")
            where = match.capturedEnd();
        else if (!word.isEmpty() && end < 0)
            end = match.capturedStart();
        if (word == "UNION") {
            nextPart = match.capturedEnd();
            break;
        }
    }
    if (end < 0)
        end = sql.size();
    const QString head =
        where < 0 ? sql.left(end) + " WHERE" : sql.left(where) + " (" + sql.mid(where, end - where) + ") AND";
    return head + " (" + condition + ") " + sql.mid(end, nextPart - end)
           + (nextPart < sql.size() ? WithCondition(sql.mid(nextPart), condition) : QString());
}

// A derived table wants a name for each column, and no name twice.
static QString ColumnNames(const QString &sql, TDatabase &database)
{
    TQuery query(database);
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

void TListSelect::SetSource(const QString &table, const QString &sql, TDatabase &database)
{
    m_from = sql.isEmpty() ? table : "(" + sql + ") " + table + ColumnNames(sql, database);
}

bool TListSelect::Understands(const QString &condition, TDatabase &database) const
{
    try {
        TQuery query(database);
        query.SetSQL("SELECT 1 FROM " + m_from + " WHERE " + condition);
        query.Prepare();
        return true;
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::ConnectionLost)
            throw;
        return false;
    }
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

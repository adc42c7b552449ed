/*
 * Builds the SQL texts of a list from a source, a condition and an order, finding its way by
 * scanning for keywords and brackets. A source given as a SELECT becomes a derived table, whose
 * column names are learned by preparing it. The places of columns holding a SELECT are kept as
 * offsets into that text, so that a query naming no such column can have a constant put in its
 * place. SetSource has to come before anything is asked of the rest.
 */
#include "screens/list/listselect.h"

#include "platform/database/query.h"

#include <QRegularExpression>

// The old condition goes in brackets so that an OR in it stays on its own side of the AND. With
// D=3, "WHERE B=1 OR C=2 ORDER BY A" becomes "WHERE ( B=1 OR C=2 ) AND (D=3) ORDER BY A".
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
        // Keywords inside brackets belong to a subselect or an expression; only those at depth 0
        // divide this SELECT.
        const QString word = depth == 0 ? match.captured(1).toUpper() : QString();
        if (word == "WHERE")
            where = match.capturedEnd();
        else if (!word.isEmpty() && end < 0)
            end = match.capturedStart();
        // Each call handles one part and leaves the text behind the UNION to the next call.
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
static QStringList ColumnNames(const QString &sql, TDatabase &database)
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
        // Takes the first free number: A, A, COUNT become A, A_1, COUNT_1.
        for (int n = 1; names.contains(name) || reserved.contains(name); ++n)
            name = given + "_" + QString::number(n);
        names << name;
    }
    return names;
}

// Where each column of a SELECT starts and ends. None when its rows may depend on its columns.
static QList<std::pair<qsizetype, qsizetype>> ColumnPlaces(const QString &sql)
{
    static const QRegularExpression token(
        "'[^']*'|\"[^\"]*\"|[(),]|\\b(SELECT|FROM|WITH|DISTINCT|FIRST|SKIP|GROUP|ORDER|UNION)\\b",
        QRegularExpression::CaseInsensitiveOption);
    QList<std::pair<qsizetype, qsizetype>> places;
    int depth = 0;
    qsizetype start = -1;
    for (const QRegularExpressionMatch &match : token.globalMatch(sql)) {
        const QString word = match.captured().toUpper();
        depth += (word == "(") - (word == ")");
        if (depth > 0)
            continue;
        if (word == "SELECT") {
            start = match.capturedEnd();
        } else if (word == "," || word == "FROM") {
            if (start >= 0)
                places.emplace_back(start, match.capturedStart());
            // After FROM the start is -1, so commas between tables are not taken for columns.
            start = start >= 0 && word == "," ? match.capturedEnd() : -1;
        } else if (!match.captured(1).isEmpty()) {
            return {};
        }
    }
    return places;
}

void TListSelect::SetSource(const QString &table, const QString &sql, TDatabase &database)
{
    m_from = table;
    m_lookedUp.clear();
    if (sql.isEmpty())
        return;
    const QStringList names = ColumnNames(sql, database);
    m_from = "(" + sql + ") " + table + " (" + names.join(", ") + ")";
    const auto places = ColumnPlaces(sql);
    // Names and places are matched by position. Where the counts differ, as with a "*" that stands
    // for several columns, no column is marked.
    for (qsizetype i = 0; i < places.size() && places.size() == names.size(); ++i) {
        const auto [start, end] = places[i];
        // The offsets move by 1 for the bracket that m_from puts before the SELECT.
        if (sql.mid(start, end - start).contains("(SELECT ", Qt::CaseInsensitive))
            m_lookedUp << TLookedUp{names[i], start + 1, end + 1};
    }
}

// The engine runs each SELECT among the columns of a derived table for every row, even one that nobody asks for.
QString TListSelect::FromFor(const QString &clauses) const
{
    QString from = m_from;
    // Goes from the last column to the first, because a replacement changes the length of the text
    // and would shift the offsets behind it.
    for (auto column = m_lookedUp.rbegin(); column != m_lookedUp.rend(); ++column) {
        // A name found inside a longer word also counts as used; that merely keeps a column that
        // could have gone. The 0 keeps the number of columns equal to the list of names.
        if (!clauses.contains(column->name, Qt::CaseInsensitive))
            from.replace(column->start, column->end - column->start, " 0 ");
    }
    return from;
}

bool TListSelect::Understands(const QString &condition, TDatabase &database) const
{
    try {
        TQuery query(database);
        query.SetSQL("SELECT 1 FROM " + m_from + " WHERE " + condition);
        query.Prepare();
        return true;
    } catch (const EDatabaseError &error) {
        // A lost connection says nothing about the condition, so it is not answered with false.
        if (error.GetKind() == EDatabaseError::ConnectionLost)
            throw;
        return false;
    }
}

QString TListSelect::Select(const QString &what) const
{
    // The condition and the order count as uses too, even where the caller adds the order later.
    const QString from = what == "*" ? m_from : FromFor(what + ' ' + where.sql + OrderBy());
    return "SELECT " + what + " FROM " + from + (where.IsEmpty() ? QString() : " WHERE " + where.sql);
}

QString TListSelect::OrderBy() const
{
    return order.isEmpty() ? QString() : " ORDER BY " + order.join(", ");
}

QString TListSelect::RowsWith(const QString &column, const QStringList &literals) const
{
    // Neither the condition nor the order is applied, so the caller cannot count on any sequence
    // of rows. The literals go into the text as they are and must already be written as SQL.
    return "SELECT * FROM " + m_from + " WHERE " + column + " IN (" + literals.join(",") + ")";
}

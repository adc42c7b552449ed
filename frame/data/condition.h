/*
 * Builds a WHERE condition piece by piece and carries the values along with the text.
 */
#pragma once

#include <QString>
#include <QVariantMap>

// The text of a WHERE condition and the values that it names.
struct TCondition
{
    QString sql = {};
    QVariantMap params = {};

    bool IsEmpty() const { return sql.isEmpty(); }
    TCondition &And(const TCondition &other) { return Join(" AND ", other); }
    TCondition &Or(const TCondition &other) { return Join(" OR ", other); }

private:
    TCondition &Join(const char *word, const TCondition &other)
    {
        // An empty condition adds nothing, with OR as well: it does not count as one that is true
        // for all rows.
        if (other.IsEmpty())
            return *this;
        // The brackets keep each side whole: "A OR B" joined by AND with "C" gives "(A OR B) AND
        // (C)".
        sql = IsEmpty() ? other.sql : '(' + sql + ')' + word + '(' + other.sql + ')';
        // Where both sides use a name, the other's value replaces this one's, so different values
        // need different names.
        params.insert(other.params);
        return *this;
    }
};

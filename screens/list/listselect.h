#pragma once

#include "frame/data/condition.h"
#include "platform/database/database.h"

// The SELECT with one more condition in its own WHERE, or in that of each part of a union.
QString WithCondition(const QString &sql, const QString &condition);

// A SELECT kept in parts: where the rows come from, which of them, in which order. The rows and their sums are asked of
// the database from the same parts.
class TListSelect
{
public:
    // A table, or a SELECT of any kind: with joins, groups or unions. Conditions and order name its columns; they may
    // be qualified with the table's name.
    void SetSource(const QString &table, const QString &sql = {}, TDatabase &database = TDatabase::Main());
    // The condition names nothing but columns of the rows.
    bool Understands(const QString &condition, TDatabase &database) const;

    TCondition where;
    QStringList order;

    QString Rows() const { return Select("*") + OrderBy(); }
    QString Column(const QString &column) const { return Select(column) + OrderBy(); }
    // One row over all of them.
    QString Sums(const QStringList &sums) const { return Select(sums.join(", ")); }
    // The rows with these values in a column, whatever the condition says.
    QString RowsWith(const QString &column, const QStringList &literals) const;
    // Some column of the source is a SELECT of its own.
    bool LooksUp() const { return !m_lookedUp.isEmpty(); }
    const QString &From() const { return m_from; }

private:
    QString Select(const QString &what) const;
    QString OrderBy() const;
    QString FromFor(const QString &clauses) const;

    // A column of the source that is a SELECT of its own, and where it stands in m_from.
    struct TLookedUp
    {
        QString name;
        qsizetype start;
        qsizetype end;
    };

    QString m_from;
    QList<TLookedUp> m_lookedUp;
};

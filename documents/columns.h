#pragma once

#include "documents/docline.h"
#include "frame/data/rows.h"

// A value names its columns once, in a function that hands each name and member to a visitor. These two visitors read
// and write by that list. A pair of columns ending in 1 and 2 is named without the digit.

// Fills the members whose columns the row has.
class TColumnReader
{
public:
    explicit TColumnReader(const TRow &row) : m_row(row) {}

    template <class T>
    void operator()(const QString &column, T &member) const
    {
        if (m_row.Has(column))
            Assign(m_row.Value(column), member);
    }
    void operator()(const QString &pair, TMoney &member) const
    {
        (*this)(pair + '1', member.first);
        (*this)(pair + '2', member.second);
    }

private:
    template <class T>
    static void Assign(const QVariant &value, std::optional<T> &member)
    {
        value.isNull() ? member.reset() : Assign(value, member.emplace());
    }
    template <class T>
    static void Assign(const QVariant &value, T &member)
    {
        if constexpr (std::is_same_v<T, bool>)
            member = value.typeId() == QMetaType::QString ? value == "S" : value.toBool();
        else if constexpr (std::is_floating_point_v<T>)
            member = value.toDouble();
        else if constexpr (std::is_enum_v<T>)
            member = T(value.toInt());
        else
            member = value.isNull() ? T() : value.value<T>();
    }

    const TRow &m_row;
};

struct TColumnWriter
{
    template <class T>
    void operator()(const QString &column, const T &member)
    {
        columns.Set(column, member);
    }
    void operator()(const QString &pair, const TMoney &member)
    {
        columns.Set(pair + '1', member.first);
        columns.Set(pair + '2', member.second);
    }
    // An empty text stays one: rules compare it with ''.
    void operator()(const QString &column, const QString &member)
    {
        columns.Set(column, member.isNull() ? "" : member);
    }

    TParams columns;
};

#pragma once

#include "platform/database/dataset.h"
#include "screens/list/editfield.h"

#include <QVariantList>

class TGrlEdicao;

// Hours written as "125:30:00", in both directions; what is no time counts 0.
long double HoursOf(const QString &text);
QString HourText(long double hours);

// The sums over the rows of a list, group by group, of the amounts as it shows them.
class TListTotals
{
public:
    // Rows are those of ReadListRows.
    TListTotals(const TGrlEdicao &list, TDataSet &rows);

    struct TTotal
    {
        int fieldNo;
        QString caption;
        bool hours;  // a text with hours, minutes and seconds
        TField column;
        long double group = 0;  // the rows since the last group ended
        long double ended = 0;  // that group
        long double all = 0;

        QString Text(long double value) const;
    };

    void Clear();
    // The current row.
    void AddRow();
    void EndGroup();
    // All rows from the first.
    void AddAll();

    std::vector<TTotal> &Totals() { return m_totals; }
    TTotal *Find(int fieldNo);
    // The lines "  Caption : value" under the title, each as wide as the widest.
    QStringList Lines() const;
    int LineWidth() const;

private:
    const TGrlEdicao &m_list;
    TDataSet &m_rows;
    std::vector<TTotal> m_totals;
};

// The fields whose change starts a group, in their order.
QList<int> BreakFields(const TGrlEdicao &list);

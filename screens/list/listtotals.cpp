/*
 * Adds up the selected columns of a list, either row by row with subtotals for groups or all at
 * once, and writes the results as aligned lines. AddRow feeds the running group and the grand
 * total together; EndGroup then sets the finished group aside and starts the next. Times are
 * summed as hours in fractions and turned back into text only for display.
 */
#include "screens/list/listtotals.h"

#include "frame/data/shownsum.h"
#include "frame/values/rounding.h"
#include "frame/values/text.h"
#include "platform/paper/report.h"
#include "screens/list/grledicao.h"

#include <cmath>
#include <utility>

// Each part counts a sixtieth of the one before it: "1:30:00" gives 1 + 30/60 + 0/3600 = 1.5.
long double HoursOf(const QString &text)
{
    const QStringList parts = text.trimmed().split(':');
    long double hours = 0;
    long double unit = 1;
    for (const QString &part : parts) {
        hours += VarToFloatDef(part, 0) / unit;
        unit *= 60;
    }
    return hours;
}

QString HourText(long double hours)
{
    // Rounding to whole seconds comes first, so that a carry reaches minutes and hours: 1.99999
    // hours are 7199.96 seconds, hence 7200 and "2:00:00".
    const qint64 seconds = std::llround(std::fabs(hours) * 3600);
    const auto two = [](qint64 number) { return QString::number(number).rightJustified(2, '0'); };
    // Hours are not wrapped at 24, and what rounds to zero gets no minus sign.
    return (hours < 0 && seconds > 0 ? "-" : "") + QString::number(seconds / 3600) + ":" + two(seconds / 60 % 60) + ":"
           + two(seconds % 60);
}

QList<int> BreakFields(const TGrlEdicao &list)
{
    QList<int> fields;
    for (qsizetype i = 0; i < list.EditOrderFields.size() && i < list.EditBreakFlags.size(); ++i) {
        // The flag at a position belongs to the order field there, whose number may be negative:
        // fields 3, -5, 2 with flags 011 give 5, 2.
        if (list.EditBreakFlags[i] == '1')
            fields << std::abs(list.EditOrderFields[i]);
    }
    return fields;
}

QString TListTotals::TTotal::Text(long double value) const
{
    return hours ? HourText(value) : column.Display(double(value));
}

TListTotals::TListTotals(const TGrlEdicao &list, TDataSet &rows) : m_list(list), m_rows(rows)
{
    // The totals keep the order of EditTotalsSelected; AddAll relies on it to match sums by
    // position.
    for (const int fieldNo : list.EditTotalsSelected) {
        const TEditField &field = list.EditField(fieldNo);
        TField column = rows.FieldByName(field.name);
        // A sum of whole numbers may be longer than one of them.
        column.type = TFieldType::Float;
        m_totals.push_back({fieldNo, field.caption, bool(field.flags & Fld::TimeOfDay), column});
    }
}

void TListTotals::Clear()
{
    for (TTotal &total : m_totals)
        total.group = total.ended = total.all = 0;
}

void TListTotals::AddRow()
{
    for (TTotal &total : m_totals) {
        const QVariant value = m_rows.Value(m_list.EditField(total.fieldNo).name);
        const long double amount =
            total.hours ? HoursOf(value.toString()) : ShownAmount(value, total.column.displayFormat);
        total.group += amount;
        total.all += amount;
    }
}

void TListTotals::EndGroup()
{
    // The grand total is left alone, since AddRow has already counted these rows in it.
    for (TTotal &total : m_totals)
        total.ended = std::exchange(total.group, 0);
}

void TListTotals::AddAll()
{
    Clear();
    // One column of hours is enough to have every total added row by row, which leaves the rows at
    // their end. Otherwise only the grand totals are filled and the groups stay 0.
    if (std::ranges::any_of(m_totals, &TTotal::hours)) {
        for (m_rows.First(); !m_rows.Eof(); m_rows.Next())
            AddRow();
        return;
    }
    const QVariantList sums = m_list.Totals(m_list.EditTotalsSelected);
    for (size_t i = 0; i < m_totals.size(); ++i)
        m_totals[i].all = sums[qsizetype(i)].toDouble();
}

// Null when the field is not among the totals. The pointer leads into m_totals and holds only
// while that vector is unchanged.
TListTotals::TTotal *TListTotals::Find(int fieldNo)
{
    const auto found =
        std::find_if(m_totals.begin(), m_totals.end(), [=](const TTotal &t) { return t.fieldNo == fieldNo; });
    return found == m_totals.end() ? nullptr : &*found;
}

static std::pair<qsizetype, qsizetype> Widths(const std::vector<TListTotals::TTotal> &totals)
{
    qsizetype caption = 0;
    qsizetype value = 0;
    for (const auto &total : totals) {
        caption = std::max(caption, total.caption.size());
        value = std::max(value, total.Text(total.all).size());
    }
    return {caption, value};
}

int TListTotals::LineWidth() const
{
    const auto [caption, value] = Widths(m_totals);
    // The 5 are the two leading spaces and the " : " in Lines.
    return int(caption + value) + 5;
}

QStringList TListTotals::Lines() const
{
    const auto [captionWidth, valueWidth] = Widths(m_totals);
    QStringList lines;
    for (const TTotal &total : m_totals) {
        lines << "  " + total.caption.rightJustified(captionWidth) + " : "
                     + total.Text(total.all).rightJustified(valueWidth);
    }
    return lines;
}

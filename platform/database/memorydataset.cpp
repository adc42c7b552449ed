/*
 * Keeps rows that no server delivers: AppendRow sends each one through the base class's own
 * Append, SetValue and Post, and SortBy reorders m_rows, a list of indexes into m_kept, so that
 * the values themselves stay where they are.
 */
#include "platform/database/memorydataset.h"

TMemoryDataSet::TMemoryDataSet(const std::vector<TField> &fields, QObject *parent) : TDataSet(parent)
{
    m_fields = fields;
    Open();
}

void TMemoryDataSet::Open()
{
    if (!Active())
        StartBrowsing();
}

void TMemoryDataSet::AppendRow(const QVariantList &values)
{
    Append();
    for (int i = 0; i < FieldCount() && i < values.size(); ++i)
        SetValue(Field(i).name, values[i]);
    Post();
}

void TMemoryDataSet::SortBy(const QString &field, Qt::SortOrder order)
{
    CheckBrowse();
    const int index = int(&FieldByName(field) - m_fields.data());
    const int bookmark = Bookmark();
    Q_EMIT AboutToReset();
    std::stable_sort(m_rows.begin(), m_rows.end(), [this, index, order](int a, int b) {
        const QVariant &first = m_kept[order == Qt::AscendingOrder ? a : b][index];
        const QVariant &second = m_kept[order == Qt::AscendingOrder ? b : a][index];
        // Nulls come first in ascending order and last in descending, where the operands are
        // swapped. Two nulls count as equal, and the stable sort leaves them in their order.
        if (first.isNull() || second.isNull())
            return first.isNull() && !second.isNull();
        if (first.typeId() == QMetaType::QString)
            return QString::localeAwareCompare(first.toString(), second.toString()) < 0;
        return QVariant::compare(first, second) == QPartialOrdering::Less;
    });
    // Views have lost their place, so the row is told again even where it stands at the same one.
    m_current = -1;
    Q_EMIT ResetDone();
    GotoBookmark(bookmark);
}

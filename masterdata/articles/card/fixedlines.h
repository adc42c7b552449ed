/*
 * Base model for grids with a fixed set of lines: it keeps a list in memory, and a derived class
 * supplies the cells and changes a line through ChangeLine. Since a change counts at once, there
 * is never a row pending to submit or revert.
 */
#pragma once

#include "screens/linemodel.h"

// Lines of which the grid changes cells, at once and without a check, and neither adds nor deletes any.
template <class TLine>
class TFixedLines : public TLineModel
{
public:
    TFixedLines(const QStringList &captions, QObject *parent) : TLineModel(parent), m_captions(captions) {}

    const QList<TLine> &Lines() const { return m_lines; }
    void SetLines(const QList<TLine> &lines)
    {
        // The reset makes views drop their current cell, so callers set it again afterwards.
        beginResetModel();
        m_lines = lines;
        endResetModel();
    }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_lines.size()); }
    int columnCount(const QModelIndex & = {}) const override { return int(m_captions.size()); }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        return orientation == Qt::Horizontal && role == Qt::DisplayRole ? m_captions.value(section) : QVariant();
    }

    int EditedRow() const override { return -1; }
    TVerdict SubmitRow() override { return {}; }
    void RevertRow() override {}
    bool IsBlank(int) const override { return false; }
    bool AppendRow() override { return false; }
    bool DeleteRow(int) override { return false; }

protected:
    void ChangeLine(int row, const TLine &line)
    {
        m_lines[row] = line;
        // Reports the whole row, because one edit can change several cells, as when one price sets
        // the other currency.
        Q_EMIT dataChanged(index(row, 0), index(row, columnCount() - 1));
    }

private:
    QStringList m_captions;
    QList<TLine> m_lines;
};

#pragma once

#include "frame/data/rows.h"
#include "screens/linegrid.h"

// A column of TValueLines. Its name is that of the value.
struct TValueColumn
{
    TLineColumn typed;
    QString caption;
    QString shownMask = {};  // of a number; empty: the mask by which it is typed
    bool readOnly = false;
};

// Lines of named values for a TLineGrid, each of which its owner stores as soon as it is submitted.
class TValueLines : public TLineModel
{
    Q_OBJECT

public:
    // A line without a value under the key is not stored yet.
    TValueLines(TLineGrid *grid, const QString &key);

    void SetColumns(const QList<TValueColumn> &columns);
    void Show(const std::vector<TRow> &rows);

    // As the grid shows it, with what is not submitted yet.
    const TParams &Line(int row) const { return row == m_editedRow ? m_edited : m_lines[row]; }
    bool IsStored(int row) const { return m_lines[row].contains(m_key); }
    QList<TParams> StoredLines() const;
    // Puts a stored line in the place of one that is not stored, or else behind the last stored one. Answers its row.
    int Put(const TParams &line, int row);

    // Stores the line and completes it, with its key if it is new. A line that it empties becomes blank.
    std::function<TVerdict(TParams &line, const TParams &before)> onSubmit;
    // Of a stored line. Without it, lines are neither added nor deleted.
    std::function<void(const TParams &line)> onDelete;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_lines.size()); }
    int columnCount(const QModelIndex & = {}) const override { return int(m_columns.size()); }
    QVariant data(const QModelIndex &cell, int role) const override;
    bool setData(const QModelIndex &cell, const QVariant &value, int role = Qt::EditRole) override;
    QVariant headerData(int column, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &cell) const override;

    int EditedRow() const override { return m_editedRow; }
    TVerdict SubmitRow() override;
    void RevertRow() override;
    bool IsBlank(int row) const override { return Line(row).isEmpty(); }
    bool AppendRow() override;
    bool DeleteRow(int row) override;

private:
    void RowChanged(int row);

    TLineGrid *m_grid;
    QString m_key;
    QList<TValueColumn> m_columns;
    QList<TParams> m_lines;
    TParams m_edited;
    int m_editedRow = -1;
};

#pragma once

#include "sales/worksheets/worksheet.h"
#include "screens/linegrid.h"

// The lines of a work sheet as its grid edits them. Blank ones stay among them until the sheet is stored.
class TWorkSheetLineModel : public TLineModel
{
    Q_OBJECT

public:
    enum Column { Reference, Description, Quantity, Count };

    TWorkSheetLineModel(std::vector<TWorkSheetLine> &lines, QObject *parent) : TLineModel(parent), m_lines(lines) {}

    static QList<TLineColumn> Columns();
    // Puts an article in place of what was typed in the row.
    void TakeArticle(int row, TWorkSheetLine article);
    void Clear();

    int rowCount(const QModelIndex & = {}) const override { return int(m_lines.size()); }
    int columnCount(const QModelIndex & = {}) const override { return Count; }
    QVariant headerData(int column, Qt::Orientation orientation, int role) const override;
    QVariant data(const QModelIndex &cell, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &cell) const override { return TLineModel::flags(cell) | Qt::ItemIsEditable; }
    bool setData(const QModelIndex &cell, const QVariant &value, int role) override;

    int EditedRow() const override { return m_editedRow; }
    TVerdict SubmitRow() override;
    void RevertRow() override;
    bool IsBlank(int row) const override { return m_lines.at(row).IsBlank(); }
    bool AppendRow() override;
    bool DeleteRow(int row) override;

    // The row's reference or description is another than before the user began to type in it.
    bool WasRetyped(int row, int column) const;

private:
    void ShowRow(int row);

    std::vector<TWorkSheetLine> &m_lines;
    int m_editedRow = -1;
    TWorkSheetLine m_beforeEdit;
};

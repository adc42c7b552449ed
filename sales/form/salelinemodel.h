#pragma once

#include "sales/form/saleaccess.h"
#include "sales/salelines.h"
#include "screens/linegrid.h"

// The lines of a sale as its grid shows them. Behind the last one there may be a row that is no line yet.
class TSaleLineModel : public TLineModel
{
    Q_OBJECT

public:
    TSaleLineModel(TSale &sale, TLineAsk &ask, QWidget *form);

    QList<TLineColumn> Columns() const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : m_rowCount; }
    int columnCount(const QModelIndex & = {}) const override { return SaleColumn::Count; }
    QVariant headerData(int column, Qt::Orientation orientation, int role) const override;
    QVariant data(const QModelIndex &cell, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &cell) const override;
    bool setData(const QModelIndex &cell, const QVariant &value, int role = Qt::EditRole) override;

    int EditedRow() const override { return m_editedRow; }
    TVerdict SubmitRow() override;
    void RevertRow() override;
    bool IsBlank(int row) const override { return Line(row).IsBlank(); }
    bool AppendRow() override;
    bool DeleteRow(int row) override;
    bool HasButton(const QModelIndex &cell) const override { return Tool(cell) != TCellTool::None; }

    // As it is shown: with the edits that are not submitted yet.
    const TDocLine &Line(int row) const;
    // Whether the row is one of the sale's lines.
    bool IsInSale(int row) const { return row >= 0 && row < LineCount(); }
    // Makes it the edited row.
    void SetLine(int row, const TDocLine &line, TTypedPrice typed = TTypedPrice::First);
    TCellTool Tool(const QModelIndex &cell) const;
    // Called when the cursor comes to the row, so that painting its buttons needs no reading.
    void ReadArticleOf(int row);

    // For those who change the sale's lines themselves. The first two keep the cursor and take no longer for many
    // lines.
    void LinesAppended();
    void LinesRemoved(int row);
    void Reload();

Q_SIGNALS:
    // The sale's lines, and so its totals.
    void LinesChanged();

private:
    int LineCount() const { return int(m_sale.doc.lines.rows.size()); }
    QString Text(const TDocLine &line, int column) const;
    void RowsChanged(int first, int last);

    TSale &m_sale;
    TLineAsk &m_ask;
    QWidget *m_form;
    int m_rowCount = 0;
    int m_lineCount = 0;  // of those rows, as the grid was told last
    int m_editedRow = -1;
    TDocLine m_edited;
    TTypedPrice m_typedPrice = TTypedPrice::First;
    QHash<int, TArticleTraits> m_articles;
};

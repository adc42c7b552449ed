#pragma once

#include "sales/salelines.h"
#include "screens/linegrid.h"

// What a column shows of a line.
enum class TLineCell {
    Reference,
    Description,
    ShortDescription,
    Unit,
    Price1,
    Price2,
    Quantity,
    Discount1,
    Discount2,
    Discount3,
    VAT,
    Withholding,
    SubTotal1,
    SubTotal2,
    Other  // the derived model's own
};

// The lines of a sale or a purchase as a grid shows them. Behind the last one there may be a row that is no line yet.
class TDocLineModel : public TLineModel
{
    Q_OBJECT

public:
    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : m_rowCount; }
    int columnCount(const QModelIndex & = {}) const override { return int(m_cells.size()); }
    QVariant headerData(int column, Qt::Orientation orientation, int role) const override;
    QVariant data(const QModelIndex &cell, int role) const override;
    bool setData(const QModelIndex &cell, const QVariant &value, int role = Qt::EditRole) override;

    int EditedRow() const override { return m_editedRow; }
    TVerdict SubmitRow() override;
    void RevertRow() override;
    bool IsBlank(int row) const override { return Line(row).IsBlank(); }
    int LastRowOf(int row) const override;
    bool AppendRow() override;
    bool RunsOn(const QModelIndex &cell) const override;

    // As it is shown: with the edits that are not submitted yet.
    const TDocLine &Line(int row) const;
    // Whether the row is one of the document's lines.
    bool HasLine(int row) const { return row >= 0 && row < LineCount(); }
    // Makes it the edited row.
    void SetLine(int row, const TDocLine &line, TTypedPrice typed = TTypedPrice::First);

    // For those who change the document's lines themselves. All but the last keep the cursor; the first two take no
    // longer for many lines.
    void LinesAppended();
    void LinesRemoved(int row);
    void AllLinesChanged();
    void Reload();

Q_SIGNALS:
    // The document's lines, and so its totals.
    void LinesChanged();

protected:
    static constexpr char NumberMask[] = "0.######";

    // One cell for each column.
    TDocLineModel(const TDocLines &lines, const QList<TLineCell> &cells, QWidget *form);

    virtual QString Text(const TDocLine &line, int column) const;
    // Checks the line and puts it into the document, at the row or behind the last one.
    virtual TVerdict PutLine(int row, const TDocLine &line, TTypedPrice typed) = 0;
    virtual bool TakesNewLines() const = 0;
    virtual TDocLine NewLine() const = 0;

    QWidget *const m_form;

private:
    int LineCount() const { return int(m_lines.rows.size()); }
    void RowsChanged(int first, int last);

    const TDocLines &m_lines;
    const QList<TLineCell> m_cells;
    int m_rowCount = 0;
    int m_lineCount = 0;  // of those rows, as the grid was told last
    int m_editedRow = -1;
    TDocLine m_edited;
    TTypedPrice m_typedPrice = TTypedPrice::First;
};

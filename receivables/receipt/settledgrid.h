#pragma once

#include "receivables/receipt/receiptdraft.h"
#include "screens/linegrid.h"

// The documents of a receipt. A typed amount goes into the draft at once; no row is ever added or deleted.
class TSettledModel : public TLineModel
{
    Q_OBJECT

public:
    enum Column { Type, Number, IssueDate, DueDate, Total, Open, Amount, ColumnCount };

    // The draft outlives the model.
    TSettledModel(TReceiptDraft &draft, QObject *parent) : TLineModel(parent), m_draft(draft) {}

    // For whatever else changes the draft's documents.
    void Change(const std::function<void()> &change);

    int rowCount(const QModelIndex & = {}) const override { return int(m_draft.docs.size()); }
    int columnCount(const QModelIndex & = {}) const override { return ColumnCount; }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    QVariant data(const QModelIndex &cell, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &cell) const override;
    bool setData(const QModelIndex &cell, const QVariant &value, int role = Qt::EditRole) override;

    int EditedRow() const override { return m_excess ? m_excess->row : -1; }
    TVerdict SubmitRow() override { return std::exchange(m_excess, {}); }
    void RevertRow() override { m_excess.reset(); }
    bool IsBlank(int) const override { return false; }
    bool AppendRow() override { return false; }
    bool DeleteRow(int) override { return false; }
    bool HasButton(const QModelIndex &cell) const override { return flags(cell).testFlag(Qt::ItemIsEditable); }

Q_SIGNALS:
    void AmountsChanged();

private:
    QString Text(const TSettledDoc &doc, int column) const;

    TReceiptDraft &m_draft;
    TVerdict m_excess;  // an amount was brought down to what is open, which the user hears before leaving its row
};

// The cursor stays among the amounts. Rows are marked with Space, or by a click with Ctrl or Shift.
class TSettledGrid : public TLineGrid
{
    Q_OBJECT

public:
    TSettledGrid(TReceiptDraft &draft, QWidget *parent);

    void GoToRow(int row);
    // Without marks, the current row.
    QList<int> MarkedRows() const;

    TSettledModel *QueryDocDump;

Q_SIGNALS:
    // Enter on the last row.
    void Finished();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &, const QEvent *) const override;

private:
    void Mark(int from, int to, QItemSelectionModel::SelectionFlag how);
    void DBGridDumpEditButtonClick(const QModelIndex &cell);
};

#pragma once

#include <QStyledItemDelegate>
#include <QTableView>

// What all grids of the program share: their look, a column that takes the room which the others leave, a text instead
// of no rows, and an end that is the end also of rows which nobody has fetched yet.
class TGrid : public QTableView
{
    Q_OBJECT

public:
    explicit TGrid(QWidget *parent = nullptr);

    // -1 for none. It gives way down to its least width.
    void SetStretchColumn(int column, int leastWidth);
    // Why there are no rows.
    void SetEmptyText(const QString &text);
    const QString &EmptyText() const { return m_emptyText; }
    // The width of a column that shows this text whole.
    int WidthFor(const QString &text) const;
    // The same for its caption.
    int CaptionWidth(int column) const;
    // The marked rows, first the one that the user marked first.
    QList<int> RowsInOrderOfMarking() const;

protected:
    virtual void StretchColumn();
    void FetchAllRows();

    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QString m_emptyText;
    QItemSelection m_markings;  // in their order, also those that were taken back since
    int m_stretchColumn = -1;
    int m_leastWidth = 0;
};

// Calm rows: the current one is tinted, marked ones are filled, the cell that the keys act on has a frame.
class TGridPainter : public QStyledItemDelegate
{
public:
    static constexpr int Padding = 6;

    explicit TGridPainter(TGrid *grid) : QStyledItemDelegate(grid), m_grid(grid) {}

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    // A text that had to give way shows whole under the mouse.
    bool helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option,
                   const QModelIndex &index) override;

protected:
    // A shade darker than its neighbours.
    virtual bool IsShaded(const QModelIndex &) const { return false; }
    virtual bool FramesCurrentCell() const { return false; }
    // Pixels at the right of the cell that the text leaves free.
    virtual int Reserved(const QModelIndex &) const { return 0; }

private:
    QColor Ground(const QStyleOptionViewItem &option, const QModelIndex &index) const;

    TGrid *m_grid;
};

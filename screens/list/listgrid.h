#pragma once

#include "platform/database/datasetmodel.h"
#include "platform/forms/grid.h"
#include "screens/list/editfield.h"

class TListRows;

// A column of the grid as the user sees it.
struct TListColumn
{
    int fieldNo = 0;  // number in the list window's fields
    QString name;
    Fld::Flags flags;
    int width = 0;          // pixels
    bool ordered = false;   // the rows stand in the order of this column
    bool endsTell = false;  // its texts begin alike, so that they are cut in their middle
};

int WidestOf(const QStringList &texts, const QFontMetrics &metrics);
// The lines in which a caption is readable in so much room: one, or two, or two with the usual short forms.
QStringList CaptionLines(const QString &caption, const QFontMetrics &metrics, int room);

// Text that a click opens: an e-mail address, a web address or what a link column holds.
bool LooksLikeLink(const QString &text);
// What a reader sees of a stored text.
QString WithoutMarkup(const QString &text, Fld::Flags flags);

// The rows as the grid paints them: links, contents of files, columns of the current order.
class TListModel : public TDataSetModel
{
    Q_OBJECT

public:
    TListModel(TListRows *rows, QObject *parent);

    void SetColumns(const QList<TListColumn> &columns);
    const TListColumn &Column(int column) const { return m_columnsShown[column]; }
    QVariant data(const QModelIndex &index, int role) const override;
    void fetchMore(const QModelIndex &parent) override;

Q_SIGNALS:
    void ReadFailed(const QString &text) const;

private:
    QList<TListColumn> m_columnsShown;
};

// The grid of a list window. The current row follows the rows' own; rows are marked with Ctrl, Shift or the space bar.
class TListGrid : public TGrid
{
    Q_OBJECT

public:
    explicit TListGrid(QWidget *parent = nullptr);

    void SetRows(TListRows *rows);
    TListModel *Model() const { return m_model; }
    void SetColumns(const QList<TListColumn> &columns);
    QList<TListColumn> Columns() const;

    // The marked rows from top to bottom; none when only the current row stands out.
    QList<int> MarkedRows() const;
    int MarkedCount() const;
    void MarkAll();
    void InvertMarks();
    // The column that the user was in last, also while there are no rows; -1 without columns.
    int CurrentColumn() const { return std::min(m_column, m_model->columnCount() - 1); }

    // While one lives, the grid does not follow the walk over the rows; afterwards the walk is undone.
    class TPause
    {
    public:
        explicit TPause(TListGrid *grid);
        ~TPause();
        TPause(const TPause &) = delete;
        TPause &operator=(const TPause &) = delete;

    private:
        TListGrid *m_grid;
        int m_row;
    };

Q_SIGNALS:
    void MarksChanged();
    void TypedToFind(const QString &text);
    void CellButtonClicked(const QModelIndex &index);
    void ColumnsDragged();
    void Chosen();  // Enter or a double click

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void StretchColumn() override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index, const QEvent *event) const override;

private:
    void FollowRows(int row);
    bool OverLink(const QPoint &position) const;

    TListRows *m_rows = nullptr;
    TListModel *m_model = nullptr;
    int m_column = 0;
    int m_paused = 0;
    bool m_laying = false;
    bool m_pressedLink = false;
};

#include "platform/forms/dbgrid.h"

#include <QHeaderView>

TDBGrid::TDBGrid(QWidget *parent) : QTableView(parent)
{
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setEditTriggers(NoEditTriggers);
    setAlternatingRowColors(true);
    setShowGrid(false);
    setWordWrap(false);
    setTabKeyNavigation(false);
    setStyleSheet("QTableView::item { border: none; padding: 0 4px; }");
    setVerticalScrollMode(ScrollPerItem);
    setHorizontalScrollMode(ScrollPerPixel);
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 10);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setSectionsClickable(true);
    connect(horizontalHeader(), &QHeaderView::sectionClicked, this,
            [this](int column) { Q_EMIT TitleClicked(m_model->FieldOfColumn(column)); });
}

void TDBGrid::SetDataSet(TDataSet *dataSet)
{
    delete m_model;
    m_model = new TDataSetModel(dataSet, this);
    setModel(m_model);
    connect(dataSet, &TDataSet::CurrentChanged, this, &TDBGrid::ShowCurrentRow);
    ShowCurrentRow();
}

void TDBGrid::ShowCurrentRow()
{
    const int row = DataSet()->Row();
    if (row >= 0 && currentIndex().row() != row)
        setCurrentIndex(m_model->index(row, std::max(0, currentIndex().column())));
}

void TDBGrid::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTableView::currentChanged(current, previous);
    if (current.isValid() && DataSet())
        DataSet()->SetRow(current.row());
}

void TDBGrid::ArrangeColumns(const QString &stretchField)
{
    m_model->ReloadFields();
    m_stretchColumn = m_model->ColumnOfField(DataSet()->FieldIndex(stretchField));
    for (int column = 0; column < m_model->columnCount(); ++column)
        setColumnWidth(column, UsualWidth(column));
    StretchColumn();
    ShowCurrentRow();
}

int TDBGrid::UsualWidth(int column) const
{
    const TField &field = DataSet()->Field(m_model->FieldOfColumn(column));
    const int characters = field.displayWidth ? field.displayWidth : std::clamp(field.size, 8, 40);
    return std::max(characters * fontMetrics().horizontalAdvance('0') + 14,
                    horizontalHeader()->sectionSizeHint(column));
}

void TDBGrid::StretchColumn()
{
    if (m_stretchColumn < 0 || m_stretchColumn >= m_model->columnCount())
        return;
    const int room = viewport()->width() - horizontalHeader()->length() + columnWidth(m_stretchColumn);
    setColumnWidth(m_stretchColumn, std::max(room, UsualWidth(m_stretchColumn)));
}

void TDBGrid::resizeEvent(QResizeEvent *event)
{
    QTableView::resizeEvent(event);
    StretchColumn();
}

void TDBGrid::SetMultiSelect(bool multiSelect)
{
    setSelectionMode(multiSelect ? ExtendedSelection : SingleSelection);
}

QList<int> TDBGrid::SelectedRows() const
{
    QList<int> rows;
    if (MultiSelect()) {
        for (const QModelIndex &index : selectionModel()->selectedRows())
            rows << index.row();
        std::sort(rows.begin(), rows.end());
    }
    if (rows.isEmpty() && !DataSet()->IsEmpty())
        rows << DataSet()->Row();
    for (int &row : rows)
        row = DataSet()->BookmarkAt(row);
    return rows;
}

// The rows that nobody has scrolled to yet belong to "all".
void TDBGrid::selectAll()
{
    if (MultiSelect() && DataSet())
        DataSet()->RecordCount();
    QTableView::selectAll();
}

QModelIndex TDBGrid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    // Where whole rows are chosen, Home and End mean the first and the last of them.
    if (selectionBehavior() != SelectRows || !DataSet() || DataSet()->IsEmpty())
        return QTableView::moveCursor(action, modifiers);
    const int column = std::max(0, currentIndex().column());
    if (action == MoveHome)
        return m_model->index(0, column);
    if (action == MoveEnd)
        return m_model->index(DataSet()->RecordCount() - 1, column);
    return QTableView::moveCursor(action, modifiers);
}

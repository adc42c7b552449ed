/*
 * Keeps the grid's cursor and the data set's current row in step: a move in the grid goes out
 * through currentChanged(), a move in the data set comes back through ShowCurrentRow().
 * SetDataSet() has to come before ArrangeColumns() and SelectedRows(), which need the data set.
 */
#include "platform/forms/dbgrid.h"

#include <QHeaderView>

TDBGrid::TDBGrid(QWidget *parent) : TGrid(parent)
{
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
    // The comparison ends the circle: a row that came from the grid is not set again. The column
    // stays, or is 0 when there was no current cell.
    if (row >= 0 && currentIndex().row() != row)
        setCurrentIndex(m_model->index(row, std::max(0, currentIndex().column())));
}

void TDBGrid::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    TGrid::currentChanged(current, previous);
    if (current.isValid() && DataSet())
        DataSet()->SetRow(current.row());
}

void TDBGrid::ArrangeColumns(const QString &stretchField)
{
    m_model->ReloadFields();
    for (int column = 0; column < m_model->columnCount(); ++column)
        setColumnWidth(column, UsualWidth(column));
    const int stretched = m_model->ColumnOfField(DataSet()->FieldIndex(stretchField));
    SetStretchColumn(stretched, stretched < 0 ? 0 : UsualWidth(stretched));
    ShowCurrentRow();
}

int TDBGrid::UsualWidth(int column) const
{
    const TField &field = DataSet()->Field(m_model->FieldOfColumn(column));
    // Without a display width, a size of 3 gets room for 8 characters and one of 200 for 40.
    const int characters = field.displayWidth ? field.displayWidth : std::clamp(field.size, 8, 40);
    return std::max(WidthFor(QString(characters, '0')), CaptionWidth(column));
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
    // Row numbers become bookmarks only after sorting, which keeps the order of the screen.
    for (int &row : rows)
        row = DataSet()->BookmarkAt(row);
    return rows;
}

// The rows that nobody has scrolled to yet belong to "all".
void TDBGrid::selectAll()
{
    if (MultiSelect() && DataSet())
        DataSet()->RecordCount();
    TGrid::selectAll();
}

#pragma once

#include "platform/database/datasetmodel.h"
#include "platform/forms/grid.h"

// Shows the visible fields of a data set in rows. The row under the cursor is the data set's current row, whoever moves
// it.
class TDBGrid : public TGrid
{
    Q_OBJECT

public:
    explicit TDBGrid(QWidget *parent = nullptr);

    void SetDataSet(TDataSet *dataSet);
    TDataSet *DataSet() const { return m_model ? m_model->DataSet() : nullptr; }
    // Call after captions, formats, widths or visibility of fields were changed. The field named first takes the room
    // that the others leave.
    void ArrangeColumns(const QString &stretchField = {});

    // Lets the user flag several rows: with Ctrl or Shift and the mouse or the arrow keys, Ctrl+A for all.
    void SetMultiSelect(bool multiSelect);
    bool MultiSelect() const { return selectionMode() == ExtendedSelection; }
    // Bookmarks of the flagged rows from top to bottom; of the current row when none is flagged.
    QList<int> SelectedRows() const;

    void selectAll() override;

Q_SIGNALS:
    void TitleClicked(int field);

protected:
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;

private:
    void ShowCurrentRow();
    int UsualWidth(int column) const;

    TDataSetModel *m_model = nullptr;
};

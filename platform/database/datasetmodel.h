#pragma once

#include "platform/database/dataset.h"

#include <QAbstractTableModel>
#include <QPointer>

// Shows the visible fields of a data set in a grid. Further rows are fetched as the user scrolls.
class TDataSetModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    explicit TDataSetModel(TDataSet *dataSet, QObject *parent = nullptr);

    TDataSet *DataSet() const { return m_dataSet; }
    // Shows these fields in this order, instead of all that are visible.
    void SetFields(const QStringList &names);
    // The field behind a column, and the column of a field (-1 when hidden).
    int FieldOfColumn(int column) const { return m_columns[size_t(column)]; }
    int ColumnOfField(int field) const;
    // Call after captions, formats or visibility of fields were changed.
    void ReloadFields();

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    bool canFetchMore(const QModelIndex &parent) const override;
    void fetchMore(const QModelIndex &parent) override;

private:
    void FindColumns();

    QPointer<TDataSet> m_dataSet;
    std::optional<QStringList> m_names;
    std::vector<int> m_columns;
    bool m_failed = false;  // the last attempt to read further rows
};

/*
 * Presents a data set as a table model by turning its signals into the begin and end calls that Qt
 * requires around changes of rows. m_columns maps each column to a field index and is rebuilt on
 * every reset, from the names given to SetFields or else from the visible fields. Values are read
 * from the data set on demand, so nothing is copied here. Rows not yet fetched are left out of
 * rowCount, and a view obtains them through canFetchMore and fetchMore.
 */
#include "platform/database/datasetmodel.h"

static constexpr int FetchRows = 200;

TDataSetModel::TDataSetModel(TDataSet *dataSet, QObject *parent) : QAbstractTableModel(parent), m_dataSet(dataSet)
{
    FindColumns();
    connect(dataSet, &TDataSet::AboutToReset, this, [this] { beginResetModel(); });
    // The fields may differ after an Open, so the columns are found again before endResetModel
    // lets views ask for them. A reset also permits fetching again after a failure.
    connect(dataSet, &TDataSet::ResetDone, this, [this] {
        FindColumns();
        m_failed = false;
        endResetModel();
    });
    connect(dataSet, &TDataSet::AboutToAddRows, this,
            [this](int first, int last) { beginInsertRows({}, first, last); });
    connect(dataSet, &TDataSet::RowsAdded, this, [this] { endInsertRows(); });
    connect(dataSet, &TDataSet::AboutToRemoveRow, this, [this](int row) { beginRemoveRows({}, row, row); });
    connect(dataSet, &TDataSet::RowRemoved, this, [this] { endRemoveRows(); });
    connect(dataSet, &TDataSet::RowChanged, this,
            [this](int row) { Q_EMIT dataChanged(index(row, 0), index(row, columnCount() - 1)); });
}

// Names given explicitly win over visibility, so a hidden field can be shown. Names that the data
// set lacks are skipped, and may appear after a later reset.
void TDataSetModel::FindColumns()
{
    m_columns.clear();
    if (m_names) {
        for (const QString &name : *m_names) {
            if (const int field = m_dataSet ? m_dataSet->FieldIndex(name) : -1; field >= 0)
                m_columns.push_back(field);
        }
        return;
    }
    for (int i = 0; m_dataSet && i < m_dataSet->FieldCount(); ++i) {
        if (m_dataSet->Field(i).visible)
            m_columns.push_back(i);
    }
}

void TDataSetModel::SetFields(const QStringList &names)
{
    m_names = names;
    ReloadFields();
}

int TDataSetModel::ColumnOfField(int field) const
{
    const auto found = std::find(m_columns.begin(), m_columns.end(), field);
    return found == m_columns.end() ? -1 : int(found - m_columns.begin());
}

void TDataSetModel::ReloadFields()
{
    // Columns can change in number and order, so views are told to start afresh.
    beginResetModel();
    FindColumns();
    endResetModel();
}

int TDataSetModel::rowCount(const QModelIndex &parent) const
{
    // A table has no children, hence 0 under a valid parent. m_dataSet turns null when the data
    // set is destroyed.
    return parent.isValid() || !m_dataSet ? 0 : m_dataSet->FetchedCount();
}

int TDataSetModel::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(m_columns.size());
}

QVariant TDataSetModel::data(const QModelIndex &index, int role) const
{
    // ValueAt does not check its row, so an index beyond the fetched rows has to be stopped here.
    if (!index.isValid() || !m_dataSet || index.row() >= m_dataSet->FetchedCount())
        return {};
    const int field = FieldOfColumn(index.column());
    const TField &description = m_dataSet->Field(field);
    switch (role) {
    case Qt::DisplayRole:
        // A blob would be a read from the database for each painted cell.
        return description.IsBlob() ? QVariant() : description.Display(m_dataSet->ValueAt(index.row(), field));
    case Qt::EditRole: return m_dataSet->ValueAt(index.row(), field);
    case Qt::TextAlignmentRole: return int(description.Alignment());
    default: return {};
    }
}

QVariant TDataSetModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    // A view that is being closed may still ask when its rows are gone.
    if (orientation != Qt::Horizontal || section >= columnCount() || !m_dataSet)
        return QAbstractTableModel::headerData(section, orientation, role);
    const TField &field = m_dataSet->Field(FieldOfColumn(section));
    // A caption may be cut.
    if (role == Qt::DisplayRole || role == Qt::ToolTipRole)
        return field.caption.isEmpty() ? field.name : field.caption;
    if (role == Qt::TextAlignmentRole)
        return int(field.Alignment());
    return {};
}

bool TDataSetModel::canFetchMore(const QModelIndex &parent) const
{
    return !parent.isValid() && m_dataSet && m_dataSet->Active() && !m_dataSet->AllFetched() && !m_failed;
}

void TDataSetModel::fetchMore(const QModelIndex &)
{
    // A view asks again whenever it is painted; one message is enough.
    m_failed = true;
    // If this raises, the flag stays set and canFetchMore answers false until the next reset of
    // the data set.
    m_dataSet->FetchMore(FetchRows);
    m_failed = false;
}

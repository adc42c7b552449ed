#include "screens/valuelines.h"

#include "frame/values/period.h"
#include "platform/text/mask.h"

TValueLines::TValueLines(TLineGrid *grid, const QString &key) : TLineModel(grid), m_grid(grid), m_key(key) {}

void TValueLines::SetColumns(const QList<TValueColumn> &columns)
{
    m_columns = columns;
    QList<TLineColumn> typed;
    for (const TValueColumn &column : columns)
        typed << column.typed;
    m_grid->SetLines(this);
    m_grid->SetColumns(typed);
}

void TValueLines::Show(const std::vector<TRow> &rows)
{
    beginResetModel();
    m_editedRow = -1;
    m_lines.clear();
    for (const TRow &row : rows)
        m_lines << row.Columns();
    endResetModel();
}

QList<TParams> TValueLines::StoredLines() const
{
    QList<TParams> lines = m_lines;
    lines.removeIf([this](const TParams &line) { return !line.contains(m_key); });
    return lines;
}

int TValueLines::Put(const TParams &line, int row)
{
    if (row < 0 || IsStored(row)) {
        if (m_lines.isEmpty() || IsStored(rowCount() - 1))
            AppendRow();
        row = rowCount() - 1;
    }
    if (row == m_editedRow)
        m_editedRow = -1;
    m_lines[row] = line;
    RowChanged(row);
    return row;
}

QVariant TValueLines::data(const QModelIndex &cell, int role) const
{
    if (!cell.isValid() || (role != Qt::DisplayRole && role != Qt::EditRole))
        return {};
    const TValueColumn &column = m_columns[cell.column()];
    const QVariant value = Line(cell.row()).value(column.typed.name);
    if (role == Qt::EditRole || value.isNull())
        return value;
    if (!column.typed.mask.isEmpty())
        return FormatMask(column.shownMask.isEmpty() ? column.typed.mask : column.shownMask, value.toDouble());
    const bool isDate = value.typeId() == QMetaType::QDate || value.typeId() == QMetaType::QDateTime;
    return isDate ? DateText(value.toDate()) : value.toString();
}

bool TValueLines::setData(const QModelIndex &cell, const QVariant &value, int)
{
    if (!(flags(cell) & Qt::ItemIsEditable) || (m_editedRow >= 0 && m_editedRow != cell.row()))
        return false;
    if (std::exchange(m_editedRow, cell.row()) < 0)
        m_edited = m_lines[cell.row()];
    m_edited[m_columns[cell.column()].typed.name] = value;
    RowChanged(cell.row());
    return true;
}

QVariant TValueLines::headerData(int column, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal)
        return {};
    if (role == Qt::TextAlignmentRole)
        return int(Qt::AlignVCenter | (m_columns[column].typed.mask.isEmpty() ? Qt::AlignLeft : Qt::AlignRight));
    return role == Qt::DisplayRole ? m_columns[column].caption : QVariant();
}

Qt::ItemFlags TValueLines::flags(const QModelIndex &cell) const
{
    return TLineModel::flags(cell).setFlag(Qt::ItemIsEditable, cell.isValid() && !m_columns[cell.column()].readOnly);
}

TVerdict TValueLines::SubmitRow()
{
    TParams line = m_edited;
    try {
        if (const TVerdict refusal = onSubmit(line, m_lines[m_editedRow]))
            return refusal;
    } catch (const EDatabaseError &error) {
        return TRefusal{error.Text()};
    }
    m_lines[m_editedRow] = line;
    RevertRow();
    return {};
}

void TValueLines::RevertRow()
{
    if (m_editedRow >= 0)
        RowChanged(std::exchange(m_editedRow, -1));
}

bool TValueLines::AppendRow()
{
    if (!onDelete)
        return false;
    beginInsertRows({}, rowCount(), rowCount());
    m_lines << TParams();
    endInsertRows();
    return true;
}

bool TValueLines::DeleteRow(int row)
{
    if (!onDelete)
        return false;
    if (IsStored(row))
        onDelete(m_lines[row]);
    RevertRow();
    beginRemoveRows({}, row, row);
    m_lines.removeAt(row);
    endRemoveRows();
    return true;
}

void TValueLines::RowChanged(int row)
{
    Q_EMIT dataChanged(index(row, 0), index(row, columnCount() - 1));
}

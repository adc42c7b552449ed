/*
 * Shows a ready-made table of texts in a grid and reports when another row becomes current. Show
 * replaces the whole table, fits the columns to it and selects a row. RowChanged follows every
 * Show, even for an empty table, so listeners can refresh what depends on the row from that one
 * signal.
 */
#include "receivables/account/textgrid.h"

#include <QGuiApplication>
#include <QHeaderView>
#include <QSet>

class TTextGrid::TModel : public QAbstractTableModel
{
public:
    using QAbstractTableModel::QAbstractTableModel;

    const TTextTable &Table() const { return m_table; }
    void SetTable(TTextTable table)
    {
        // The reset makes the view forget its current cell. The selection in Show therefore starts
        // from no row and counts as a change, even when the same row number is chosen again.
        beginResetModel();
        m_table = std::move(table);
        endResetModel();
    }

    int rowCount(const QModelIndex &parent) const override { return parent.isValid() ? 0 : int(m_table.rows.size()); }
    int columnCount(const QModelIndex &parent) const override
    {
        return parent.isValid() ? 0 : int(m_table.columns.size());
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation != Qt::Horizontal || section < 0 || section >= columnCount({}))
            return {};
        const TTextTable::TColumn &column = m_table.columns[size_t(section)];
        switch (role) {
        case Qt::DisplayRole: return column.caption;
        case Qt::TextAlignmentRole: return int(column.alignment | Qt::AlignVCenter);
        default: return {};
        }
    }

    QVariant data(const QModelIndex &index, int role) const override
    {
        if (!index.isValid())
            return {};
        const TTextTable::TLine &row = m_table.rows[size_t(index.row())];
        switch (role) {
        // A row with fewer texts than there are columns gives empty cells.
        case Qt::DisplayRole: return row.texts.value(index.column());
        // Cells take the alignment of their column's heading.
        case Qt::TextAlignmentRole: return headerData(index.column(), Qt::Horizontal, role);
        // Cancelled goes first: such a row is grey throughout, its redColumn included.
        case Qt::ForegroundRole:
            if (row.cancelled)
                return QGuiApplication::palette().brush(QPalette::Disabled, QPalette::Text);
            return row.redColumn == index.column() ? QGuiApplication::palette().color(QPalette::BrightText)
                                                   : QVariant();
        default: return {};
        }
    }

private:
    TTextTable m_table;
};

// Measuring is slow, and thousands of dates and amounts have few shapes once all their digits are the widest one.
static QSet<QString> Shapes(const TTextTable &table, int column)
{
    QSet<QString> shapes;
    for (const TTextTable::TLine &row : table.rows) {
        QString text = row.texts.value(column);
        // With every digit turned into 0, "12.50" and "98.71" both become "00.00" and are measured
        // once.
        std::ranges::replace_if(text, [](QChar c) { return c.isDigit(); }, QChar('0'));
        shapes.insert(text);
    }
    return shapes;
}

TTextGrid::TTextGrid(QWidget *parent) : TGrid(parent), m_model(new TModel(this))
{
    setModel(m_model);
    horizontalHeader()->setSectionsClickable(false);
}

void TTextGrid::Show(TTextTable table, int row)
{
    // Counted before the table is moved into the model, which leaves nothing here to count.
    const int last = int(table.rows.size()) - 1;
    m_model->SetTable(std::move(table));
    FitColumns();
    // An empty table has no cell to select, so the signal is sent by hand. Otherwise the row is
    // brought into range: row 7 of a table of three selects the last, row 2.
    if (last < 0)
        Q_EMIT RowChanged();
    else
        setCurrentIndex(m_model->index(std::clamp(row, 0, last), 0));
}

void TTextGrid::FitColumns()
{
    const TTextTable &table = m_model->Table();
    const int widestFreeText = WidthFor(QString(14, '0'));
    int stretched = -1;
    for (int column = 0; column < int(table.columns.size()); ++column) {
        int width = 0;
        for (const QString &shape : Shapes(table, column))
            width = std::max(width, WidthFor(shape));
        // A column that gives way is held to the width of 14 zeros, however long its texts, and
        // the first such column is the one that stretches. The caption is applied afterwards, so
        // it can still make the column wider than that.
        if (table.columns[size_t(column)].givesWay) {
            width = std::min(width, widestFreeText);
            stretched = stretched < 0 ? column : stretched;
        }
        setColumnWidth(column, std::max(width, CaptionWidth(column)));
    }
    SetStretchColumn(stretched, columnWidth(stretched));
}

void TTextGrid::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    TGrid::currentChanged(current, previous);
    // Moving sideways within a row sends nothing, which spares listeners from reading the same
    // document again.
    if (current.row() != previous.row())
        Q_EMIT RowChanged();
}

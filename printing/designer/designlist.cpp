/*
 * Shows rows of texts in a grid and translates between row numbers and the caller's keys, with
 * m_keys holding the key of each row. ShowRows fills the model, restores the selection and records
 * it in m_told. After a mouse release or key press the selection is compared with m_told, so
 * SelectionChosen reports what the user did and not what ShowRows set.
 */
#include "printing/designer/designlist.h"

#include "platform/text/foreign.h"

#include <QHeaderView>

TDesignList::TDesignList(const QStringList &captions, QWidget *parent) : TGrid(parent)
{
    m_model.setHorizontalHeaderLabels(captions);
    setModel(&m_model);
    setSelectionBehavior(SelectRows);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(NoEditTriggers);
    setTabKeyNavigation(false);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    // The first column takes the remaining width, the others fit their caption plus one digit. At
    // least one caption is needed.
    for (int column = 1; column < captions.size(); ++column)
        setColumnWidth(column, WidthFor(captions[column] + "0") + TGridPainter::Padding);
    SetStretchColumn(0, WidthFor(captions.first()));
}

void TDesignList::ShowRows(const QList<TListed> &rows, const QList<int> &selected)
{
    m_keys.clear();
    m_model.setRowCount(int(rows.size()));
    for (const TListed &row : rows) {
        for (int column = 0; column < row.texts.size(); ++column) {
            // The number of keys gathered so far is the row being filled, so the key may be added
            // only after its cells.
            const QModelIndex cell = m_model.index(int(m_keys.size()), column);
            m_model.setData(cell, row.texts[column]);
            m_model.setData(cell, PlainHint(row.texts.first()), Qt::ToolTipRole);
        }
        m_keys << row.key;
    }
    Select(selected);
    m_told = SelectedKeys();
}

void TDesignList::Select(const QList<int> &selected)
{
    const QList<int> shown = SelectedKeys();
    // The same keys in another order count as equal, which leaves the cursor on the row where the
    // user put it.
    if (std::ranges::is_permutation(shown, selected))
        return;
    QItemSelection rows;
    for (const int key : selected) {
        const QModelIndex row = m_model.index(int(m_keys.indexOf(key)), 0);
        rows.select(row, row);
    }
    // NoUpdate moves the cursor without selecting; the selection is then set in one go.
    if (!rows.isEmpty())
        selectionModel()->setCurrentIndex(rows.first().topLeft(), QItemSelectionModel::NoUpdate);
    selectionModel()->select(rows, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

QList<int> TDesignList::SelectedKeys() const
{
    QList<int> keys;
    // With keys 4, 7 and 9 selected and the cursor on 9, this gives 9, 4, 7.
    for (const QModelIndex &row : selectionModel()->selectedRows())
        keys.insert(row.row() == currentIndex().row() ? 0 : keys.size(), m_keys.at(row.row()));
    return keys;
}

void TDesignList::TellSelection()
{
    // Order counts, so moving the cursor within the same selection is told too. m_told is renewed
    // before the signal goes out.
    if (std::exchange(m_told, SelectedKeys()) != SelectedKeys())
        Q_EMIT SelectionChosen();
}

void TDesignList::mouseReleaseEvent(QMouseEvent *event)
{
    TGrid::mouseReleaseEvent(event);
    TellSelection();
}

void TDesignList::keyPressEvent(QKeyEvent *event)
{
    TGrid::keyPressEvent(event);
    TellSelection();
}

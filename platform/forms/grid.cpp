/*
 * Shows a table by whole rows and paints each cell through its own delegate. The view keeps what
 * the painting depends on: the current row, the selection mode, the focus and the text for an
 * empty table. The delegate asks the view for these again at each cell, so the view must repaint
 * when they change. The view also notes the ranges that get selected, from which it later tells
 * the order of marking, and refits one column whenever its size changes.
 */
#include "platform/forms/grid.h"

#include "platform/forms/theme.h"
#include "platform/forms/waitcursor.h"

#include <QHeaderView>
#include <QHelpEvent>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QPainter>
#include <QSet>
#include <QToolTip>

TGrid::TGrid(QWidget *parent) : QTableView(parent)
{
    setItemDelegate(new TGridPainter(this));
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setEditTriggers(NoEditTriggers);
    setShowGrid(false);
    setWordWrap(false);
    // Tab leaves the grid for the next control instead of walking through the cells.
    setTabKeyNavigation(false);
    setVerticalScrollMode(ScrollPerItem);
    setHorizontalScrollMode(ScrollPerPixel);
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 10);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setSectionsClickable(true);
    horizontalHeader()->setMinimumSectionSize(30);
}

void TGrid::SetStretchColumn(int column, int leastWidth)
{
    m_stretchColumn = column;
    m_leastWidth = leastWidth;
    StretchColumn();
}

// The room is what the other columns leave: with a viewport of 800, columns of 700 in all and this
// one at 200, it gets 800 - 700 + 200 = 300. If the least width is greater, that wins and the grid
// scrolls sideways.
void TGrid::StretchColumn()
{
    // Without a model the header has no sections. The column is remembered all the same, and the
    // next resize fits it.
    if (m_stretchColumn < 0 || m_stretchColumn >= horizontalHeader()->count())
        return;
    const int room = viewport()->width() - horizontalHeader()->length() + columnWidth(m_stretchColumn);
    setColumnWidth(m_stretchColumn, std::max(room, m_leastWidth));
}

void TGrid::SetEmptyText(const QString &text)
{
    m_emptyText = text;
    viewport()->update();
}

int TGrid::WidthFor(const QString &text) const
{
    return fontMetrics().horizontalAdvance(text) + 2 * TGridPainter::Padding + 3;
}

// The header's own hint does not know that the style sheet makes captions bold.
int TGrid::CaptionWidth(int column) const
{
    constexpr int Margins = 20;
    QFont bold = font();
    bold.setBold(true);
    return QFontMetrics(bold).horizontalAdvance(model()->headerData(column, Qt::Horizontal).toString()) + Margins;
}

// A letter and its accent come as one text, which means what a key does that writes it.
void TGrid::inputMethodEvent(QInputMethodEvent *event)
{
    if (event->commitString().isEmpty())
        return;
    // The key has no code of its own, so whoever handles it has to go by its text.
    QKeyEvent key(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, event->commitString());
    keyPressEvent(&key);
}

void TGrid::FetchAllRows()
{
    const TWaitCursor wait;
    // A model that fails to read goes on saying that there is more.
    for (int rows = -1; rows != model()->rowCount() && model()->canFetchMore({});) {
        // If a fetch brings nothing, the count stays the same and the loop ends: 100 rows, then
        // 200, then 200 again. The -1 lets the first fetch happen even with no rows.
        rows = model()->rowCount();
        model()->fetchMore({});
    }
}

// Where whole rows are chosen, Home and End mean the first and the last of them.
QModelIndex TGrid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    if (selectionBehavior() != SelectRows || !model() || (action != MoveHome && action != MoveEnd))
        return QTableView::moveCursor(action, modifiers);
    // The row count covers just what has been fetched, so the last row is known only after this.
    if (action == MoveEnd)
        FetchAllRows();
    // The column stays as it was. Without a current cell it is -1, which becomes 0.
    return model()->index(action == MoveHome ? 0 : model()->rowCount() - 1, std::max(0, currentIndex().column()));
}

void TGrid::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTableView::currentChanged(current, previous);
    // The tint covers the whole row, while Qt's own handler repaints the two cells concerned.
    if (current.row() != previous.row())
        viewport()->update();
}

void TGrid::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    QTableView::selectionChanged(selected, deselected);
    // Old ranges matter only while several rows can be marked and some still are. Clearing them
    // here also keeps the list from growing.
    if (selectionMode() == SingleSelection || !selectionModel()->hasSelection())
        m_markings.clear();
    m_markings << selected;
}

// The selection tells which rows are marked, the noted ranges tell when. Marking 3 and 5, then
// taking 3 back and marking it again, notes 3, 5, 3; read backwards, that gives 5, 3.
QList<int> TGrid::RowsInOrderOfMarking() const
{
    QSet<int> marked;
    for (const QItemSelectionRange &range : selectionModel()->selection()) {
        for (int row = range.top(); row <= range.bottom(); ++row)
            marked << row;
    }
    // Backwards: of a row that was marked twice, the last time counts.
    QList<int> rows;
    for (auto range = m_markings.crbegin(); range != m_markings.crend(); ++range) {
        // From bottom to top, since each row is put in front: 4, 3, 2 come out as 2, 3, 4. A range
        // whose rows have left the model is no longer valid and is passed over.
        for (int row = range->bottom(); range->isValid() && row >= range->top(); --row) {
            if (marked.remove(row))
                rows.prepend(row);
        }
    }
    return rows;
}

void TGrid::resizeEvent(QResizeEvent *event)
{
    QTableView::resizeEvent(event);
    StretchColumn();
}

void TGrid::paintEvent(QPaintEvent *event)
{
    QTableView::paintEvent(event);
    if (m_emptyText.isEmpty() || (model() && model()->rowCount() > 0))
        return;
    QPainter painter(viewport());
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(viewport()->rect().adjusted(24, 0, -24, 0), Qt::AlignCenter | Qt::TextWordWrap, m_emptyText);
}

QColor TGridPainter::Ground(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const QPalette &palette = m_grid->palette();
    const QColor accent = palette.color(QPalette::Highlight);
    QColor ground = option.backgroundBrush.style() != Qt::NoBrush
                        ? option.backgroundBrush.color()
                        : palette.color(index.row() % 2 ? QPalette::AlternateBase : QPalette::Base);
    if (IsShaded(index))
        ground = MixColors(ground, palette.color(QPalette::Midlight), 0.35);
    // With single selection the tint of the current row is enough. Otherwise a marked row looks
    // the same whether it is current or not.
    if (option.state & QStyle::State_Selected && m_grid->selectionMode() != QAbstractItemView::SingleSelection)
        return MixColors(ground, accent, 0.35);
    if (index.row() == m_grid->currentIndex().row())
        return MixColors(ground, accent, m_grid->hasFocus() ? 0.2 : 0.13);
    return ground;
}

void TGridPainter::paint(QPainter *painter, const QStyleOptionViewItem &given, const QModelIndex &index) const
{
    QStyleOptionViewItem option = given;
    initStyleOption(&option, index);
    painter->save();
    painter->fillRect(option.rect, Ground(option, index));
    if (option.features & (QStyleOptionViewItem::HasCheckIndicator | QStyleOptionViewItem::HasDecoration)) {
        // The ground is already painted. With these left in, the style would paint its own
        // selection and background over it.
        option.state &= ~(QStyle::State_Selected | QStyle::State_HasFocus);
        option.backgroundBrush = {};
        m_grid->style()->drawControl(QStyle::CE_ItemViewItem, &option, painter, m_grid);
    } else {
        const QRect text = option.rect.adjusted(Padding, 0, -Padding - Reserved(index), 0);
        const Qt::Alignment alignment = (option.displayAlignment & Qt::AlignHorizontal_Mask) | Qt::AlignVCenter;
        painter->setFont(option.font);
        painter->setPen(option.palette.color(QPalette::Text));
        // The base delegate turns line breaks into line separators, which become spaces here, as a
        // cell has one line.
        painter->drawText(text, int(alignment) | Qt::TextSingleLine,
                          option.fontMetrics.elidedText(option.text.replace(QChar::LineSeparator, ' '), Qt::ElideRight,
                                                        text.width()));
    }
    if (FramesCurrentCell() && index == m_grid->currentIndex() && m_grid->hasFocus()) {
        painter->setPen(m_grid->palette().color(QPalette::Highlight));
        // A pen of one pixel draws a rectangle one pixel wider and higher than its size.
        painter->drawRect(option.rect.adjusted(0, 0, -1, -1));
    }
    painter->restore();
}

QSize TGridPainter::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    return QStyledItemDelegate::sizeHint(option, index) + QSize(2 * Padding, 0);
}

bool TGridPainter::helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option,
                             const QModelIndex &index)
{
    const QString text = index.data().toString();
    // This must match the width that paint() leaves for the text, or tips would appear for whole
    // texts and be missing for cut ones.
    const int room = option.rect.width() - 2 * Padding - Reserved(index);
    const bool cut = option.fontMetrics.horizontalAdvance(text) > room;
    if (event->type() != QEvent::ToolTip || !cut || index.data(Qt::ToolTipRole).isValid())
        return QStyledItemDelegate::helpEvent(event, view, option, index);
    // As rich text a long tip wraps. Escaping keeps a "<" in the data from being read as markup.
    QToolTip::showText(event->globalPos(), "<p>" + text.toHtmlEscaped() + "</p>", view);
    return true;
}

/*
 * Shows a dataset's rows in a grid and keeps both on the same row. The model turns fields into
 * cell texts and link looks, the painter and the header draw them, and the grid handles marks,
 * keys and clicks. A move in the dataset reaches the grid through FollowRows, a move in the grid
 * reaches the dataset through currentChanged, and both stop once the rows agree. SetRows has to
 * run before SetColumns, which needs the model. m_laying tells the program's own column changes
 * from the user's, and m_paused cuts the link between grid and dataset.
 */
#include "screens/list/listgrid.h"

#include "platform/database/databaseerror.h"
#include "screens/list/listrows.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QTextDocumentFragment>

// Judged by substrings, without parsing: '@' and '.' may stand anywhere and in either order.
bool LooksLikeLink(const QString &text)
{
    return (text.contains('@') && text.contains('.')) || text.contains("www.", Qt::CaseInsensitive)
           || text.contains("http:", Qt::CaseInsensitive) || text.contains("https:", Qt::CaseInsensitive);
}

QString WithoutMarkup(const QString &text, Fld::Flags flags)
{
    return flags & Fld::RichText && Qt::mightBeRichText(text) ? QTextDocumentFragment::fromHtml(text).toPlainText()
                                                              : text;
}

int WidestOf(const QStringList &texts, const QFontMetrics &metrics)
{
    int widest = 0;
    for (const QString &text : texts)
        widest = std::max(widest, metrics.horizontalAdvance(text));
    return widest;
}

// At the blank that leaves the narrowest lines.
static QStringList Divided(const QString &caption, const QFontMetrics &metrics)
{
    // Starting from the whole caption leaves one line when there is no blank or when the caption
    // begins with one. With letters of equal width, "Data de entrega" divides after "de": 7 and 7
    // letters beat 4 and 10.
    QStringList lines{caption};
    for (qsizetype blank = caption.indexOf(' '); blank > 0; blank = caption.indexOf(' ', blank + 1)) {
        const QStringList two{caption.left(blank), caption.mid(blank + 1)};
        if (WidestOf(two, metrics) < WidestOf(lines, metrics))
            lines = two;
    }
    return lines;
}

QStringList CaptionLines(const QString &caption, const QFontMetrics &metrics, int room)
{
    QString abridged = caption;
    for (const auto &[word, abridgement] :
         {std::pair{"Quantidade", "Qtd."}, {"Referência", "Ref."}, {"Descrição", "Descr."}})
        abridged.replace(word, abridgement);
    const QStringList ways[] = {{caption}, Divided(caption, metrics), Divided(abridged, metrics)};
    const auto fits = [&](const QStringList &lines) { return WidestOf(lines, metrics) <= room; };
    const auto found = std::ranges::find_if(ways, fits);
    // The ways stand in order of preference and the first that fits is taken. When none fits, the
    // abridged lines are returned although they are too wide, so the caller still has to shorten
    // them.
    return found == std::end(ways) ? ways[2] : *found;
}

TListModel::TListModel(TListRows *rows, QObject *parent) : TDataSetModel(rows, parent)
{
    SetFields({});
}

void TListModel::SetColumns(const QList<TListColumn> &columns)
{
    // Set before the base changes its fields, so that a call to data() during the change finds the
    // new columns. Position i means the same column in both lists.
    m_columnsShown = columns;
    QStringList names;
    for (const TListColumn &column : columns)
        names << column.name;
    SetFields(names);
}

QVariant TListModel::data(const QModelIndex &index, int role) const
{
    // Nothing may be thrown into the painting of a window.
    try {
        const TListColumn &column = m_columnsShown[index.column()];
        switch (role) {
        case Qt::DisplayRole: {
            const TField &field = DataSet()->Field(FieldOfColumn(index.column()));
            if (field.type == TFieldType::Blob) {
                const bool empty = DataSet()->IsNullAt(index.row(), FieldOfColumn(index.column()));
                return empty ? "" : column.flags & Fld::FileData ? "(Ficheiro)" : "(Imagem)";
            }
            // Markup goes first and the cut to 300 characters comes last, because a cut through a
            // tag would leave a piece of it to be read as text.
            if (field.type == TFieldType::Memo) {
                const QString text = DataSet()->ValueAt(index.row(), FieldOfColumn(index.column())).toString();
                return WithoutMarkup(text, column.flags).simplified().left(300);
            }
            return TDataSetModel::data(index, role);
        }
        // Both roles give an invalid value for a cell that opens nothing. TListGrid::OverLink
        // takes a valid font as the sign of a link, so a font returned here for another reason
        // would make the cell clickable.
        case Qt::ForegroundRole:
        case Qt::FontRole: {
            const TFieldType type = DataSet()->Field(FieldOfColumn(index.column())).type;
            const bool opens = column.flags & (Fld::Link | Fld::FilePath) || type == TFieldType::Blob
                               || (type == TFieldType::String
                                   && LooksLikeLink(TDataSetModel::data(index, Qt::DisplayRole).toString()));
            if (!opens)
                return {};
            if (role == Qt::ForegroundRole)
                return QGuiApplication::palette().color(QPalette::Link);
            // The cast relies on the parent being a widget; TListGrid::SetRows passes the grid
            // itself. The font is a copy, so the underline stays with this cell.
            QFont font = static_cast<QWidget *>(QObject::parent())->font();
            font.setUnderline(true);
            return font;
        }
        default: return TDataSetModel::data(index, role);
        }
    } catch (const EDatabaseError &error) {
        Q_EMIT ReadFailed(error.Text());
        return {};
    }
}

void TListModel::fetchMore(const QModelIndex &parent)
{
    try {
        TDataSetModel::fetchMore(parent);
    } catch (const EDatabaseError &error) {
        Q_EMIT ReadFailed(error.Text());
    }
}

namespace {

// The columns of the order are a shade darker.
class TRowPainter : public TGridPainter
{
public:
    explicit TRowPainter(TListGrid *grid) : TGridPainter(grid), m_grid(grid) {}

protected:
    bool IsShaded(const QModelIndex &index) const override { return m_grid->Model()->Column(index.column()).ordered; }
    bool FramesCurrentCell() const override { return true; }
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override
    {
        TGridPainter::initStyleOption(option, index);
        // The column is looked up through the grid at each call, because the painter is made
        // before the grid has a model.
        if (m_grid->Model()->Column(index.column()).endsTell)
            option->text =
                option->fontMetrics.elidedText(option->text, Qt::ElideMiddle, option->rect.width() - 2 * Padding);
    }

private:
    TListGrid *m_grid;
};

// Captions that are too long take a second line. What is left over ends with dots: under a style sheet the header
// ignores its elide mode, and cuts in the middle of a letter.
class TCaptions : public QHeaderView
{
public:
    // The usual header is read here and not kept, since the table deletes it when the new one is
    // set. A plain QHeaderView is not clickable by itself, so that setting has to be carried over.
    explicit TCaptions(const QHeaderView &usual) : QHeaderView(Qt::Horizontal, usual.parentWidget())
    {
        setSectionsClickable(usual.sectionsClickable());
        setMinimumSectionSize(usual.minimumSectionSize());
    }

    QSize sizeHint() const override
    {
        QSize size = QHeaderView::sizeHint();
        // The grid lets go of its model while its columns change.
        for (int column = 0; model() && column < count(); ++column) {
            const QString caption = model()->headerData(column, Qt::Horizontal).toString();
            if (!isSectionHidden(column) && Lines(column, caption).size() > 1)
                return size + QSize(0, Metrics().lineSpacing());
        }
        return size;
    }

protected:
    void initStyleOptionForIndex(QStyleOptionHeader *option, int column) const override
    {
        QHeaderView::initStyleOptionForIndex(option, column);
        // Each line is shortened by itself. Shortening the joined text would measure both lines as
        // one and cut a caption that fits in two.
        QStringList lines = Lines(column, option->text);
        for (QString &line : lines)
            line = Metrics().elidedText(line, Qt::ElideRight, Room(column));
        option->text = lines.join('\n');
    }

private:
    QFontMetrics Metrics() const
    {
        // The header's height and the breaks of its lines both come from these metrics; measured
        // with different fonts, a second line could be drawn without room for it.
        QFont bold = font();
        bold.setWeight(QFont::DemiBold);
        return QFontMetrics(bold);
    }
    int Room(int column) const
    {
        constexpr int Margins = 18;
        return sectionSize(column) - Margins;
    }
    QStringList Lines(int column, const QString &caption) const
    {
        return CaptionLines(caption, Metrics(), Room(column));
    }
};

}  // namespace

TListGrid::TListGrid(QWidget *parent) : TGrid(parent)
{
    // The header is replaced before the signals are connected below, or they would hang on the one
    // that is deleted.
    setHorizontalHeader(new TCaptions(*horizontalHeader()));
    setItemDelegate(new TRowPainter(this));
    setSelectionMode(ExtendedSelection);
    setMouseTracking(true);
    horizontalHeader()->setSectionsMovable(true);
    // Qt sends these signals for changes made by code as well. With m_laying set they are not
    // reported as the user's.
    connect(horizontalHeader(), &QHeaderView::sectionMoved, this, [this] {
        if (!m_laying)
            Q_EMIT ColumnsDragged();
    });
    connect(horizontalHeader(), &QHeaderView::sectionResized, this, [this] {
        if (!m_laying)
            Q_EMIT ColumnsDragged();
    });
    connect(this, &TGrid::doubleClicked, this, [this] { Q_EMIT Chosen(); });
}

void TListGrid::SetRows(TListRows *rows)
{
    m_rows = rows;
    m_model = new TListModel(rows, this);
    setModel(m_model);
    connect(rows, &TDataSet::CurrentChanged, this, &TListGrid::FollowRows);
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, &TListGrid::MarksChanged);
}

void TListGrid::SetColumns(const QList<TListColumn> &columns)
{
    m_laying = true;
    // The current column is remembered by its field, so it is found again after a change of order:
    // when field 7 moves from position 2 to 0, m_column becomes 0. Without columns there is
    // nothing to look up, and 0 stands in because fields count from 1.
    const int field = CurrentColumn() < 0 ? 0 : m_model->Column(CurrentColumn()).fieldNo;
    const auto current = std::ranges::find(columns, field, &TListColumn::fieldNo);
    m_column = current == columns.end() ? 0 : int(current - columns.begin());
    // A model that is reset keeps the columns where they were dragged to.
    setModel(nullptr);
    m_model->SetColumns(columns);
    setModel(m_model);
    // Setting the model made a new selection model, so the connection from SetRows no longer
    // reaches the one in use.
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, &TListGrid::MarksChanged);
    for (int i = 0; i < columns.size(); ++i)
        setColumnWidth(i, columns[i].width);
    m_laying = false;
    const auto stretched =
        std::ranges::find_if(columns, [](const TListColumn &c) { return c.flags.testFlag(Fld::Stretch); });
    if (stretched == columns.end())
        SetStretchColumn(-1, 0);
    else
        SetStretchColumn(int(stretched - columns.begin()), stretched->width);
    // Taking the model away lost the current cell. It is set again from the dataset's row and the
    // column found above.
    if (m_rows->Active())
        FollowRows(m_rows->Row());
}

QList<TListColumn> TListGrid::Columns() const
{
    QList<TListColumn> columns;
    for (int i = 0; i < m_model->columnCount(); ++i) {
        // Here i is a position on the screen. After the third column is dragged to the front the
        // logical indexes come as 2, 0, 1, and the result has the order and widths that the user
        // sees.
        const int column = horizontalHeader()->logicalIndex(i);
        columns << m_model->Column(column);
        columns.last().width = columnWidth(column);
    }
    return columns;
}

void TListGrid::StretchColumn()
{
    // The former value comes back at the end, so this also works while m_laying is already set.
    const QScopedValueRollback laying(m_laying, true);
    TGrid::StretchColumn();
}

void TListGrid::FollowRows(int row)
{
    if (m_paused || !m_model || m_model->columnCount() == 0)
        return;
    if (row < 0) {
        setCurrentIndex({});
        return;
    }
    // An equal row is left alone, which ends the circle when the move came from currentChanged.
    // NoUpdate moves the current cell without touching the marks.
    if (row != currentIndex().row()) {
        selectionModel()->setCurrentIndex(m_model->index(row, CurrentColumn()), QItemSelectionModel::NoUpdate);
        scrollTo(currentIndex());
    }
}

void TListGrid::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    TGrid::currentChanged(current, previous);
    // An invalid index leaves m_column as it was, so the column outlasts an empty list and the
    // removal of the model.
    if (current.isValid())
        m_column = current.column();
    if (current.row() == previous.row())
        return;
    if (m_paused || !current.isValid() || !m_rows->Active() || current.row() == m_rows->Row())
        return;
    try {
        m_rows->SetRow(current.row());
    } catch (const EDatabaseError &error) {
        Q_EMIT m_model->ReadFailed(error.Text());
    }
}

// Moving about marks nothing: a mark is a decision.
QItemSelectionModel::SelectionFlags TListGrid::selectionCommand(const QModelIndex &index, const QEvent *event) const
{
    Qt::KeyboardModifiers modifiers;
    if (const auto *input = dynamic_cast<const QInputEvent *>(event))
        modifiers = input->modifiers();
    if (modifiers & (Qt::ShiftModifier | Qt::ControlModifier))
        return TGrid::selectionCommand(index, event);
    // A plain left press clears the marks without marking the row it hits. Releases, moves with
    // the button held and the right button fall through and leave the marks as they are.
    if (const auto *mouse = dynamic_cast<const QMouseEvent *>(event);
        mouse && mouse->type() == QEvent::MouseButtonPress && mouse->button() == Qt::LeftButton)
        return QItemSelectionModel::Clear;
    return QItemSelectionModel::NoUpdate;
}

int TListGrid::MarkedCount() const
{
    // Adding up heights counts rows as long as the ranges span whole rows and do not overlap: rows
    // 2 to 4 and row 7 give 3 + 1 = 4.
    int count = 0;
    for (const QItemSelectionRange &range : selectionModel()->selection())
        count += range.height();
    return count;
}

QList<int> TListGrid::MarkedRows() const
{
    QList<int> rows;
    for (const QItemSelectionRange &range : selectionModel()->selection()) {
        for (int row = range.top(); row <= range.bottom(); ++row)
            rows << row;
    }
    std::sort(rows.begin(), rows.end());
    return rows;
}

void TListGrid::MarkAll()
{
    // Called for its effect and not its result: it fetches the rows that are still missing, which
    // selectAll could not mark otherwise.
    m_rows->RecordCount();
    selectAll();
}

void TListGrid::InvertMarks()
{
    m_rows->RecordCount();
    // Without rows the lower corner of the selection below would lie in row -1.
    if (m_rows->IsEmpty())
        return;
    const QItemSelection all(m_model->index(0, 0), m_model->index(m_model->rowCount() - 1, m_model->columnCount() - 1));
    selectionModel()->select(all, QItemSelectionModel::Toggle);
}

void TListGrid::keyPressEvent(QKeyEvent *event)
{
    // Shift and the keypad still count as plain, so that capitals and keypad digits begin a
    // search.
    const bool plain = !(event->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        Q_EMIT Chosen();
    } else if (event->key() == Qt::Key_Space && plain && selectionMode() != NoSelection) {
        // This branch stands before the one for typed text because a space is printable too. Next
        // moves the dataset, and the grid comes after it through FollowRows.
        const QModelIndex current = currentIndex();
        selectionModel()->select(current, QItemSelectionModel::Toggle | QItemSelectionModel::Rows);
        m_rows->Next();
    } else if (event->key() == Qt::Key_End
               || (event->key() == Qt::Key_Down && event->modifiers() & Qt::ControlModifier)) {
        // The dataset is moved and not the view, which knows just the rows fetched so far.
        m_rows->Last();
    } else if (event->key() == Qt::Key_Home
               || (event->key() == Qt::Key_Up && event->modifiers() & Qt::ControlModifier)) {
        m_rows->First();
    } else if (event->matches(QKeySequence::SelectAll)) {
        MarkAll();
    } else if (plain && !event->text().isEmpty() && event->text().at(0).isPrint()) {
        Q_EMIT TypedToFind(event->text());
    } else if (event->key() == Qt::Key_Escape) {
        event->ignore();
    } else {
        TGrid::keyPressEvent(event);
    }
}

// Only in the current row: the first click chooses a row, wherever it lands.
bool TListGrid::OverLink(const QPoint &position) const
{
    const QModelIndex index = indexAt(position);
    if (!index.isValid() || index.row() != currentIndex().row() || !index.data(Qt::FontRole).isValid())
        return false;
    // The link is as wide as its text, not its cell: 60 pixels of text in a cell of 200 answer in
    // the 60 after the padding. An empty text has no width and is no link, even in a link column.
    const int width = fontMetrics().horizontalAdvance(index.data().toString());
    const QRect cell = visualRect(index);
    const int left = cell.left() + TGridPainter::Padding;
    return width > 0 && position.x() >= left && position.x() <= std::min(cell.right(), left + width);
}

void TListGrid::mouseMoveEvent(QMouseEvent *event)
{
    viewport()->setCursor(OverLink(event->pos()) ? Qt::PointingHandCursor : Qt::ArrowCursor);
    TGrid::mouseMoveEvent(event);
}

void TListGrid::mousePressEvent(QMouseEvent *event)
{
    // Asked before the base handles the press, which makes the clicked row current. Asked
    // afterwards, the first click on another row would already open its link.
    m_pressedLink = event->button() == Qt::LeftButton && event->modifiers() == Qt::NoModifier && OverLink(event->pos());
    TGrid::mousePressEvent(event);
}

void TListGrid::mouseReleaseEvent(QMouseEvent *event)
{
    TGrid::mouseReleaseEvent(event);
    // The flag is cleared at any release, so a press counts once. Dragging off the link before
    // letting go opens nothing.
    if (std::exchange(m_pressedLink, false) && OverLink(event->pos()))
        Q_EMIT CellButtonClicked(indexAt(event->pos()));
}

TListGrid::TPause::TPause(TListGrid *grid) : m_grid(grid), m_row(grid->m_rows->Row())
{
    // A counter and not a flag, so that pauses may lie within each other.
    ++grid->m_paused;
}

TListGrid::TPause::~TPause()
{
    // Lifted before the row is set, so that the grid follows this last move. The row is limited to
    // what is there now: row 9 becomes row 4 when 5 rows are left.
    --m_grid->m_paused;
    if (m_row >= 0 && m_grid->m_rows->Active())
        m_grid->m_rows->SetRow(std::min(m_row, m_grid->m_rows->FetchedCount() - 1));
}

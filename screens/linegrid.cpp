/*
 * Lets the user type a document's lines in a grid, by hand or with a scanner. Keys come in through
 * keyPressEvent or, while a cell is typed, through the event filter of TCells, and both offer them
 * to HandleKey. A move to another line by arrow or mouse goes through FinishCell, which writes the
 * open editor to the model, and Submit, which asks the model to accept the edited row, before the
 * cursor is set. Codes are told from other text in TakeScan, or arrive through TScanInbox, and go
 * to onScan. SetLines has to come before anything can be typed.
 */
#include "screens/linegrid.h"

#include "frame/forms/grlmessage.h"
#include "platform/forms/keys.h"
#include "platform/forms/numberedit.h"
#include "platform/forms/scanguard.h"
#include "platform/forms/scannerkeys.h"

#include <QApplication>
#include <QHeaderView>
#include <QPainter>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTimer>
#include <QToolTip>

static constexpr int ButtonWidth = 20;

// Painting and the mouse both ask here, so that a click hits what is drawn. In a cell from 0 to 99
// the button spans 79 to 97.
static QRect ButtonRect(const QRect &cell)
{
    return {cell.right() - ButtonWidth, cell.top() + 2, ButtonWidth - 1, cell.height() - 4};
}

// EAN-8, UPC, EAN-13 or GTIN-14.
static bool IsBarcode(const QString &text)
{
    if (text.size() != 8 && (text.size() < 12 || text.size() > 14))
        return false;
    int sum = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (!text[i].isDigit())
            return false;
        // Weights are counted from the right, so one loop serves all four lengths: the check digit
        // weighs 1, its neighbour 3, and so on. "12345670" gives 0+21+6+15+4+9+2+3 = 60 and
        // passes; with a final 1 it would be 61 and fail.
        sum += text[i].digitValue() * ((text.size() - i) % 2 == 0 ? 3 : 1);
    }
    return sum % 10 == 0;
}

// Nobody begins an amount like that, but many shops their references.
static bool HasLeadingNoughts(const QString &text)
{
    // A nought and at least two more digits: "007" matches, while "05" and "0,5" remain amounts.
    static const QRegularExpression noughts("^0\\d\\d+$");
    return noughts.match(text).hasMatch();
}

// In a cell of text a scanner's pace may also be that of a program that types for the user.
static bool IsWordWithDigit(const QString &text)
{
    // One word without blanks that holds a digit: "AB12" matches, "AB 12" and "caneta" do not.
    static const QRegularExpression wordWithDigit("^\\S*\\d\\S*$");
    return wordWithDigit.match(text).hasMatch();
}

// Paints the cells and lends each its editor.
class TLineGrid::TCells : public TGridPainter
{
public:
    explicit TCells(TLineGrid *grid) : TGridPainter(grid), m_grid(grid) {}

    // Null while no cell is being typed.
    QLineEdit *Editor() const { return m_editor; }

    bool EditorIsRefused() const
    {
        // The cast gives null for an editor of text and where none is open, so that only a number
        // can be refused.
        const auto *number = qobject_cast<TNumberEdit *>(m_editor);
        return number && !number->Refusal().isEmpty();
    }

    // The cell has again what it held before the scan, typed or not.
    void TakeBackScan()
    {
        m_editor->setText(m_beforeScan);
        m_typed = m_typedBeforeScan;
    }

    // A code that began here and was read elsewhere has left what was there.
    void Untype()
    {
        if (m_editor && m_editor->text() == m_beforeScan)
            m_typed = m_typedBeforeScan;
    }

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &index) const override
    {
        // For a column that was not described, value() gives a default TLineColumn, whose empty
        // mask leads to a plain text editor.
        const TLineColumn column = m_grid->m_columns.value(index.column());
        if (column.mask.isEmpty()) {
            m_editor = new QLineEdit(parent);
            if (column.maxLength > 0)
                m_editor->setMaxLength(column.maxLength);
        } else {
            auto *number = new TNumberEdit(parent);
            number->SetMask(column.mask);
            m_editor = number;
        }
        // Has to be false before the view calls setEditorData, which fills only an editor that
        // nobody has typed in. That filling does not set it again, because setText emits no
        // textEdited.
        m_typed = false;
        connect(m_editor, &QLineEdit::textEdited, this, [this] {
            m_typed = true;
            Q_EMIT m_grid->TypedChanged();
        });
        return m_editor;
    }

    void destroyEditor(QWidget *editor, const QModelIndex &index) const override
    {
        // Forgotten before TypedChanged goes out, so that a listener who then asks Typed() gets
        // nothing instead of the text of a closing editor.
        if (editor == m_editor)
            m_editor = nullptr;
        TGridPainter::destroyEditor(editor, index);
        Q_EMIT m_grid->TypedChanged();
    }

    void setEditorData(QWidget *editor, const QModelIndex &index) const override
    {
        // The view calls this again whenever the model reports a change of the cell; what is being
        // typed must survive that.
        if (m_typed)
            return;
        if (auto *number = qobject_cast<TNumberEdit *>(editor))
            number->SetValue(index.data(Qt::EditRole).toDouble());
        else
            static_cast<QLineEdit *>(editor)->setText(index.data(Qt::EditRole).toString());
    }

    // A cell that was only looked into keeps all its decimals, and its line is not edited.
    std::optional<QVariant> Typed() const
    {
        if (!m_editor || !m_typed || EditorIsRefused())
            return {};
        const auto *number = qobject_cast<TNumberEdit *>(m_editor);
        return number ? QVariant(double(number->Value())) : m_editor->text();
    }

    void setModelData(QWidget *, QAbstractItemModel *model, const QModelIndex &index) const override
    {
        if (const auto typed = Typed()) {
            // Cleared before setData, so that a change the model reports from within it can refill
            // the editor with what the model made of the value. A second commit then writes
            // nothing.
            m_typed = false;
            model->setData(index, *typed);
        }
    }

    void updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option,
                              const QModelIndex &index) const override
    {
        // The editor leaves the button uncovered, so that it can still be clicked while the cell
        // is typed.
        editor->setGeometry(option.rect.adjusted(0, 0, -Reserved(index), 0));
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        TGridPainter::paint(painter, option, index);
        if (!Reserved(index))
            return;
        painter->save();
        painter->setPen(option.palette.color(QPalette::Mid));
        painter->setBrush(option.palette.button());
        painter->drawRoundedRect(ButtonRect(option.rect).adjusted(0, 0, -1, -1), 3, 3);
        painter->setPen(option.palette.color(QPalette::ButtonText));
        painter->drawText(ButtonRect(option.rect), Qt::AlignCenter, "…");
        painter->restore();
    }

    int Reserved(const QModelIndex &index) const override
    {
        return index == m_grid->currentIndex() && m_grid->m_lines->HasButton(index) ? ButtonWidth : 0;
    }

protected:
    bool FramesCurrentCell() const override { return true; }

    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override
    {
        TGridPainter::initStyleOption(option, index);
        if (!m_grid->m_columns.value(index.column()).mask.isEmpty())
            option->displayAlignment = Qt::AlignRight;
    }

    bool eventFilter(QObject *editor, QEvent *event) override
    {
        if (editor != m_editor)
            return false;
        // Another window does not end the typing: it may have come in the midst of a scan. The end of this one does.
        const bool isOvertaken = event->type() == QEvent::FocusOut && !m_grid->window()->isHidden()
                                 && static_cast<QFocusEvent *>(event)->reason() == Qt::ActiveWindowFocusReason;
        // Kept from the base class, which would commit and close the editor on losing the focus. A
        // refused number thus stays open until FinishCell explains it or focusInEvent returns to
        // it.
        if (isOvertaken || (event->type() == QEvent::FocusOut && EditorIsRefused()))
            return false;
        if (event->type() != QEvent::KeyPress)
            return TGridPainter::eventFilter(editor, event);
        auto *key = static_cast<QKeyEvent *>(event);
        // The filter sees the first key of a possible scan before the editor does, so this is the
        // last moment at which the cell is still without any part of the code. TakeBackScan and
        // Untype rely on both values.
        if (ScannerKeys().Begins()) {
            m_beforeScan = m_editor->text();
            m_typedBeforeScan = m_typed;
        }
        // Taken here in either case, because the delegate of Qt would itself commit on Tab and
        // open the next cell, past onTab and the rules of focusNextPrevChild.
        if (key->key() == Qt::Key_Tab || key->key() == Qt::Key_Backtab) {
            // Some scanners end a code with it.
            if (m_grid->onScan && !ScannerKeys().Code().isEmpty())
                m_grid->Enter();
            else
                m_grid->focusNextPrevChild(key->key() == Qt::Key_Tab);
            return true;
        }
        // Enter together with a held key is not the grid's own. Once the cell is finished the key
        // goes on; where the number is refused, it is swallowed.
        if (IsEnter(key) && HeldKeys(key))
            return !m_grid->FinishCell();
        return m_grid->HandleKey(key) || TGridPainter::eventFilter(editor, event);
    }

private:
    TLineGrid *m_grid;
    // Mutable, since Qt declares the delegate's methods const although this one has to follow its
    // editor through them. The QPointer becomes null by itself if the editor is destroyed in some
    // other way.
    mutable QPointer<QLineEdit> m_editor;
    mutable bool m_typed = false;
    QString m_beforeScan;
    bool m_typedBeforeScan = false;
};

TLineGrid::TLineGrid(QWidget *parent) : TGrid(parent), m_cells(new TCells(this))
{
    setItemDelegate(m_cells);
    setSelectionBehavior(SelectItems);
    setEditTriggers(AnyKeyPressed | EditKeyPressed | DoubleClicked);
    setShowGrid(true);
    horizontalHeader()->setSectionsClickable(false);
    auto *inbox = new TScanInbox(
        this, [this] { return onScan && !m_readOnly; },
        [this](const QString &text, bool scanned) {
            // Before FinishCell, which would otherwise write the cell merely because the first
            // keys of the code had passed through it.
            m_cells->Untype();
            // FinishCell stands last, so that the cell is written only for a code that can be
            // taken. If it refuses, the message below still names the code, and none gets lost
            // unnoticed.
            if (scanned && onScan && !m_readOnly && FinishCell()) {
                // What is typed next belongs behind it.
                setFocus();
                onScan(text);
            } else {
                ShowGrlMessage('"' + text + (scanned ? "\" foi lido" : "\" foi escrito sobre outra janela")
                                   + ", e não foi lançado.",
                               GrlKind::Warning, gbOk, {.owner = this});
            }
        });
    inbox->takeKeyboard = [this] {
        // A line that is being edited keeps the cursor; only without one does the keyboard begin
        // at a new line.
        if (m_lines->EditedRow() < 0)
            GoToNewLine();
        setFocus();
    };
    // By the time the timer fires the control may have been destroyed. The QPointer is then null,
    // and FocusMoved does nothing.
    connect(qApp, &QApplication::focusChanged, this, [grid = QPointer(this)](QWidget *, QWidget *control) {
        // A message must not open in the midst of a change of focus.
        QTimer::singleShot(0, grid, [grid, control = QPointer(control)] { grid->FocusMoved(control); });
    });
}

// The focus still moves while what is left of the grid and of an open editor is taken down.
TLineGrid::~TLineGrid()
{
    disconnect(qApp, nullptr, this, nullptr);
    // The editor is a child that the base classes destroy later. Its events would still reach the
    // filter, which uses a grid whose own part is already gone.
    if (QLineEdit *editor = m_cells->Editor())
        editor->removeEventFilter(m_cells);
}

void TLineGrid::SetLines(TLineModel *lines)
{
    m_lines = lines;
    setModel(lines);
    // setModel creates a new selection model, so this has to follow it. Any move of the cursor
    // ends both states: characters collected in a locked cell belong to that cell, and so does the
    // mark that a line was deleted there.
    connect(selectionModel(), &QItemSelectionModel::currentChanged, this, [this] {
        m_unheard.clear();
        m_hasDeleted = false;
    });
    connect(lines, &TLineModel::dataChanged, this,
            [this](const QModelIndex &first, const QModelIndex &last) { WidenNumbers(first.row(), last.row()); });
    connect(lines, &TLineModel::rowsInserted, this,
            [this](const QModelIndex &, int first, int last) { WidenNumbers(first, last); });
    // Widths begin again from the described ones, so that a column widened for the former lines
    // can shrink.
    connect(lines, &TLineModel::modelReset, this, [this] { SetColumns(m_columns); });
    SetColumns(m_columns);
}

void TLineGrid::SetColumns(const QList<TLineColumn> &columns)
{
    // Kept even without a model; SetLines applies them later, so the two may be called in either
    // order.
    m_columns = columns;
    if (!m_lines)
        return;
    for (int i = 0; i < m_columns.size(); ++i) {
        const int width = WidthFor(QString(m_columns[i].width, '0'));
        setColumnHidden(i, m_columns[i].hidden);
        setColumnWidth(i, std::max(width, CaptionWidth(i)));
        if (m_columns[i].stretch)
            SetStretchColumn(i, width);
    }
    WidenNumbers(0, m_lines->rowCount() - 1);
}

// Numbers are never cut; the description gives way.
void TLineGrid::WidenNumbers(int firstRow, int lastRow)
{
    for (int column = 0; column < m_columns.size(); ++column) {
        if (m_columns[column].mask.isEmpty() || m_columns[column].hidden)
            continue;
        // Starts from the present width and therefore only ever grows, which is why looking at the
        // changed rows is enough. The button's room is counted before the cell is current, so that
        // the column does not jump when the cursor arrives.
        int width = columnWidth(column);
        for (int row = firstRow; row <= lastRow; ++row) {
            const QModelIndex cell = m_lines->index(row, column);
            width = std::max(width, WidthFor(cell.data().toString()) + (m_lines->HasButton(cell) ? ButtonWidth : 0));
        }
        setColumnWidth(column, width);
    }
    StretchColumn();
}

void TLineGrid::SetReadOnly(bool readOnly)
{
    m_readOnly = readOnly;
    // Closed without a commit: what was being typed is dropped.
    if (readOnly && m_cells->Editor())
        closeEditor(m_cells->Editor(), QAbstractItemDelegate::NoHint);
}

bool TLineGrid::IsEditable(const QModelIndex &cell) const
{
    return !m_readOnly && cell.flags() & Qt::ItemIsEditable;
}

bool TLineGrid::edit(const QModelIndex &index, EditTrigger trigger, QEvent *event)
{
    if (IsEditable(index))
        return TGrid::edit(index, trigger, event);
    // The view also asks on occasions that are not among the grid's triggers, such as a mere
    // change of the current cell. The reason for the lock shows only when the user really tried to
    // type.
    if (!m_readOnly && trigger & editTriggers())
        QToolTip::showText(viewport()->mapToGlobal(visualRect(index).center()), m_lines->WhyLocked(index), this);
    return false;
}

// Not in the cursor's row, whose cells have to be seen.
void TLineGrid::paintEvent(QPaintEvent *event)
{
    TGrid::paintEvent(event);
    if (!m_lines)
        return;
    QPainter painter(viewport());
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    // rowAt(0) is the first visible row, or -1 in an empty grid. The loop ends at the first row
    // below the visible part, so that long documents cost no more than short ones.
    for (int row = std::max(0, rowAt(0)); row < m_lines->rowCount() && rowViewportPosition(row) < height(); ++row) {
        for (int column = 0; column < m_lines->columnCount() && row != currentIndex().row(); ++column) {
            const QModelIndex cell = m_lines->index(row, column);
            if (isColumnHidden(column) || !m_lines->RunsOn(cell))
                continue;
            option.rect = visualRect(cell);
            // The cell is painted once more, up to the right edge and over its neighbours, which
            // is why this follows the normal painting.
            option.rect.setRight(viewport()->width() - 1);
            m_cells->paint(&painter, option, cell);
        }
    }
}

std::optional<QVariant> TLineGrid::Typed() const
{
    return m_cells->Typed();
}

bool TLineGrid::FinishCell()
{
    // The editor stays open with the refused text and gets the focus; callers must not move the
    // cursor after false.
    if (m_cells->EditorIsRefused()) {
        auto *number = static_cast<TNumberEdit *>(m_cells->Editor());
        number->Commit();
        number->setFocus();
        number->ExplainRefusal();
        return false;
    }
    // Editor() is asked again at each step from here on, because writing to the model can already
    // have closed it. After true, no cell is being typed.
    if (m_cells->Editor())
        commitData(m_cells->Editor());
    // Below another window, Qt would give the keyboard to the form's first field.
    if (m_cells->Editor() && !isActiveWindow())
        setFocus();
    // A model that rearranges its rows has closed it.
    if (m_cells->Editor())
        closeEditor(m_cells->Editor(), QAbstractItemDelegate::NoHint);
    return true;
}

bool TLineGrid::Submit()
{
    // False for a call from within a running Submit, such as one caused by the focus moving while
    // the model or a message is at work: the line is not accepted yet. Without a model there is
    // nothing to refuse, so true.
    if (m_submitting || !m_lines)
        return !m_submitting;
    const QScopedValueRollback submitting(m_submitting, true);
    if (!FinishCell())
        return false;
    // With no edited row the verdict is empty, which counts as accepted.
    const TVerdict refusal = m_lines->EditedRow() < 0 ? TVerdict() : m_lines->SubmitRow();
    if (!refusal)
        return true;
    if (!refusal->text.isEmpty())
        ShowGrlMessage(refusal->text, GrlKind::Warning, gbOk, {.owner = this});
    int column = std::max(0, currentIndex().column());
    // The cursor goes to the shown column that the refusal names. If none has that name, or it is
    // hidden, it stays in its column.
    for (int i = 0; i < m_columns.size(); ++i) {
        if (m_columns[i].name == refusal->control && !m_columns[i].hidden)
            column = i;
    }
    setCurrentIndex(m_lines->index(m_lines->EditedRow() < 0 ? currentIndex().row() : m_lines->EditedRow(), column));
    setFocus();
    return false;
}

bool TLineGrid::GoTo(int row, int column)
{
    if (!FinishCell())
        return false;
    // Submitting may add or remove rows before it.
    const QPersistentModelIndex cell = m_lines->index(row, column);
    // Asked only after FinishCell, whose writing may be what makes a row the edited one. Moving
    // within that row submits nothing.
    if (row != m_lines->EditedRow() && !Submit())
        return false;
    // If the target left during the submission, its old number serves, up to the last row: row 5
    // becomes row 3 where four rows remain.
    setCurrentIndex(cell.isValid() ? QModelIndex(cell)
                                   : m_lines->index(std::min(row, m_lines->rowCount() - 1), column));
    return true;
}

bool TLineGrid::GoToNewLine()
{
    if (!Submit())
        return false;
    const int rows = m_lines->rowCount();
    // A blank last line is used again rather than joined by a second one. In a read-only grid none
    // is added, and the cursor goes to the last line there is.
    if (!m_readOnly && (rows == 0 || !m_lines->IsBlank(rows - 1)))
        m_lines->AppendRow();
    setCurrentIndex(m_lines->index(m_lines->rowCount() - 1, NextShownColumn(-1, 1)));
    return true;
}

bool TLineGrid::GoToNewLineFor(const QString &code)
{
    // Where the line is refused, Submit has already told why; the message here adds which code has
    // to be read again.
    const bool hasRoom = GoToNewLine();
    if (!hasRoom)
        ShowGrlMessage("O código " + code + " não foi lançado.\r\rConfirme esta linha e volte a lê-lo.",
                       GrlKind::Warning, gbOk, {.owner = this});
    return hasRoom;
}

// -1 behind either end.
int TLineGrid::NextShownColumn(int column, int step) const
{
    for (column += step; column >= 0 && column < m_lines->columnCount(); column += step) {
        if (!isColumnHidden(column))
            return column;
    }
    return -1;
}

// Decides on Enter whether the text just entered is a code for onScan. False leaves the cell as
// typed, and Enter goes on as usual.
bool TLineGrid::TakeScan()
{
    QLineEdit *editor = m_cells->Editor();
    // Emptied whatever the outcome, so that characters from a locked cell cannot run into the next
    // code.
    const QString unheard = std::exchange(m_unheard, {});
    const QString typed = editor && editor->isModified() ? editor->text() : unheard;
    const TLineColumn column = m_columns.value(currentIndex().column());
    const bool hasCode = column.hasCodes && !currentIndex().data().toString().isEmpty();
    // An open text cell may keep scanned words. It may not where a reference already stands, nor
    // where the characters went to a locked cell.
    const bool takesText = column.mask.isEmpty() && unheard.isEmpty() && !hasCode;
    const QString &code = ScannerKeys().Code();
    const auto *number = qobject_cast<TNumberEdit *>(editor);
    const bool isAmount = number && number->TakesScan(code);
    // Empty when the scanner's text belongs in the cell: as an amount that the number editor
    // accepts, or as a word without digits, such as "caneta", in a cell of text.
    const QString scanned = isAmount || (takesText && !IsWordWithDigit(code)) ? QString() : code;
    // Without a scanner's pace, the form decides. In a column of numbers "12345670" is a code by
    // its check digit and "007" by its noughts, while "05" stays an amount. In one of text only
    // the check digit counts.
    const bool isCode = !scanned.isEmpty() || IsBarcode(typed) || (!column.mask.isEmpty() && HasLeadingNoughts(typed));
    if (!onScan || !isCode)
        return false;
    // A code typed by hand fills the editor, so it is closed unwritten and the cell keeps its old
    // value. A scan may have followed real typing, which TakeBackScan restores for FinishCell to
    // write.
    if (editor && scanned.isEmpty())
        closeEditor(editor, QAbstractItemDelegate::NoHint);
    else if (editor)
        m_cells->TakeBackScan();
    const QString &taken = scanned.isEmpty() ? typed : scanned;
    if (FinishCell())
        onScan(taken);
    else
        GoToNewLineFor(taken);  // which names it
    return true;
}

void TLineGrid::Enter()
{
    // The order matters: FinishCell would write a code into the cell if TakeScan had not looked
    // first, and onEnter expects the typed value in the model.
    if (TakeScan() || !FinishCell() || (onEnter && currentIndex().isValid() && onEnter(currentIndex())))
        return;
    const QModelIndex cell = currentIndex();
    // With column 1 locked and column 2 without enterStops, Enter in column 0 leads to column 3.
    for (int next = NextShownColumn(cell.column(), 1); next >= 0; next = NextShownColumn(next, 1)) {
        if (m_columns.value(next).enterStops && IsEditable(cell.siblingAtColumn(next))) {
            setCurrentIndex(cell.siblingAtColumn(next));
            return;
        }
    }
    if (!onLineEnd || !cell.isValid() || !onLineEnd(cell.row()))
        GoToNewLine();
}

void TLineGrid::MoveRows(int rows)
{
    // The clamp lets callers ask for more rows than there are, as Ctrl+End does. An empty grid
    // stays as it is.
    if (const int last = m_lines->rowCount() - 1; last >= 0)
        GoTo(std::clamp(currentIndex().row() + rows, 0, last), std::max(0, currentIndex().column()));
}

// The arrows of whoever types one line after the other. Below the last one, with all that belongs to it, is a new one.
void TLineGrid::MoveLine(int step)
{
    // On their way to the next article, they replace none either.
    const QScopedValueRollback deleted(m_hasDeleted);
    // Persistent, because GoToNewLine submits, which may add or remove rows, and the way back
    // below needs the line's present row.
    const QPersistentModelIndex cell = currentIndex();
    const int last = m_lines->rowCount() - 1;
    const int column = std::max(0, cell.column());
    // From a cell that is typed, those are passed that cannot be, such as a tax.
    const auto next = [&, types = IsEditable(cell)](int row) {
        // Ends at -1 or at last + 1 when no row suits.
        while (row >= 0 && row <= last
               && (m_lines->IsBlank(row) || (types && !IsEditable(m_lines->index(row, column)))))
            row += step;
        return row;
    };
    // Starts behind the rows that belong to this line. If it is row 2 with its parts down to 4,
    // and a blank row 5 is the last, the search passes 5 and ends at 6, and GoToNewLine then takes
    // that blank row.
    if (step > 0 && next(m_lines->LastRowOf(cell.row()) + 1) > last) {
        // It begins in its first column, from whichever the cursor comes. Where none can be added, that stays.
        if (GoToNewLine() && currentIndex().isValid() && !m_lines->IsBlank(currentIndex().row()))
            GoTo(cell.row(), column);
        return;
    }
    // Down a column of numbers, one is typed after the other.
    const int row = m_columns.value(column).mask.isEmpty() ? -1 : next(cell.row() + step);
    // Downwards the row lies within the grid, since the test above has found a suitable one.
    // Upwards -1 can come out, and then, as in a column of text, the cursor simply goes one row
    // up.
    row < 0 ? MoveRows(step) : void(GoTo(row, column));
}

void TLineGrid::PressButton()
{
    if (FinishCell() && currentIndex().isValid() && m_lines->HasButton(currentIndex()))
        Q_EMIT ButtonClicked(currentIndex());
}

void TLineGrid::ClearCell()
{
    const bool number = !m_columns.value(currentIndex().column()).mask.isEmpty();
    // The form counts as modified only if the model took the empty value.
    if (IsEditable(currentIndex()) && m_lines->setData(currentIndex(), number ? QVariant(0.0) : QString("")))
        MarkFormModified();
}

void TLineGrid::DeleteLine()
{
    if (m_readOnly || !currentIndex().isValid())
        return;
    // What is being typed is dropped, as its line is about to go.
    if (m_cells->Editor())
        closeEditor(m_cells->Editor(), QAbstractItemDelegate::NoHint);
    const int column = currentIndex().column();
    // Lines before this one may leave with it.
    int row = currentIndex().row();
    // If deleting row 3 takes rows 2 to 4 along, row becomes 2, where the following line has moved
    // up. The connection refers to a local variable and is therefore cut right after the deletion.
    const auto removal =
        connect(m_lines, &TLineModel::rowsRemoved, [&row](const QModelIndex &, int first) { row = first; });
    const bool deleted = m_lines->DeleteRow(row);
    disconnect(removal);
    if (!deleted)
        return;
    MarkFormModified();
    // After the last line went, a new one takes its place, so that the cursor has somewhere to
    // stand.
    if (row >= m_lines->rowCount())
        m_lines->AppendRow();
    const QModelIndex first = m_lines->index(std::min(row, m_lines->rowCount() - 1), NextShownColumn(-1, 1));
    const bool takesArticle = IsEditable(first) || m_columns.value(first.column()).hasCodes;
    setCurrentIndex(takesArticle ? first : first.siblingAtColumn(column));
    // Set after the cursor, whose move clears it. keyPressEvent then begins a new line with the
    // first character, instead of overwriting the article that moved up.
    m_hasDeleted = takesArticle;
}

void TLineGrid::MarkFormModified()
{
    if (auto *form = qobject_cast<TForm *>(window()))
        form->MarkModified();
}

// The keys that mean the same in the grid and in the editor of a cell.
bool TLineGrid::HandleKey(QKeyEvent *event)
{
    const bool plain = !HeldKeys(event);
    const bool control = HeldKeys(event) == Qt::ControlModifier;
    // A page is what fits into the view, but at least two rows: 300 pixels with rows of 24 make
    // 12. For Ctrl+Home and Ctrl+End, one more than the number of rows reaches either end from
    // anywhere, and MoveRows cuts it to fit.
    const int page = std::max(2, viewport()->height() / verticalHeader()->defaultSectionSize());
    const int all = m_lines->rowCount() + 1;
    if (IsEnter(event) && plain && !m_readOnly)
        Enter();
    else if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down)
        m_readOnly ? MoveRows(event->key() == Qt::Key_Up ? -1 : 1) : MoveLine(event->key() == Qt::Key_Up ? -1 : 1);
    else if (event->key() == Qt::Key_PageUp || event->key() == Qt::Key_PageDown)
        MoveRows(event->key() == Qt::Key_PageUp ? -page : page);
    else if (control && (event->key() == Qt::Key_Home || event->key() == Qt::Key_End))
        MoveRows(event->key() == Qt::Key_Home ? -all : all);
    else if (control && event->key() == Qt::Key_Delete)
        ScannerKeys().IsHeld() ? void() : DeleteLine();
    else if (plain && event->key() == Qt::Key_F4)
        PressButton();
    else
        return false;
    return true;
}

static bool ShowsNothing(const QModelIndex &cell)
{
    for (int column = 0; column < cell.model()->columnCount(); ++column) {
        if (!cell.siblingAtColumn(column).data().toString().trimmed().isEmpty())
            return false;
    }
    return true;
}

void TLineGrid::keyPressEvent(QKeyEvent *event)
{
    if (!m_lines || HandleKey(event))
        return;
    const bool types = !event->text().isEmpty() && event->text().at(0).isPrint();
    // An article that is typed over a locked one is the next. So is one in the empty line that closes a kit.
    const QModelIndex cell = currentIndex();
    const bool isLocked = !m_readOnly && !IsEditable(cell);
    // The mark of a deletion is used up by the first character, or each further one could begin
    // another line. A locked cell without codes, such as a tax, in a line that shows something
    // keeps the cursor.
    if (types
        && (!cell.isValid() || std::exchange(m_hasDeleted, false)
            || (isLocked && (m_columns.value(cell.column()).hasCodes || ShowsNothing(cell)))))
        GoToNewLine();
    // The current cell is asked for again below, since GoToNewLine may have moved it and the same
    // key then opens the new cell. What is typed into a cell that remains locked is collected in
    // m_unheard, so that TakeScan can still find a code in it on Enter. Enter and Esc that find no
    // use here are ignored and go on to the parent widget.
    if (event->key() == Qt::Key_Delete && !HeldKeys(event))
        ClearCell();
    else if (event->key() == Qt::Key_Escape && m_lines->EditedRow() >= 0)
        m_lines->RevertRow();
    else if (IsEnter(event) || event->key() == Qt::Key_Escape)
        event->ignore();
    // In a locked cell the view would search for what is typed, and leave the line.
    else if (!types || IsEditable(currentIndex()))
        TGrid::keyPressEvent(event);
    else if (!edit(currentIndex(), AnyKeyPressed, event) && !m_readOnly)
        m_unheard += event->text();
}

// Tab leads through a line and then out of the grid; of a blank line only to its description.
bool TLineGrid::focusNextPrevChild(bool next)
{
    // True tells Qt that the key is dealt with, which keeps the focus in the grid.
    if (m_lines && !FinishCell())
        return true;
    if (m_lines && onTab && currentIndex().isValid() && !m_readOnly && !onTab(currentIndex()))
        return true;
    // Read only now, after onTab had its chance to move the cursor.
    const QModelIndex cell = currentIndex();
    const int column = cell.isValid() ? NextShownColumn(cell.column(), next ? 1 : -1) : -1;
    // In a blank line Tab goes from column 0 to the next shown one, and from there out of the
    // grid. Without a model the cell is invalid, its column is -1, and the line is not asked.
    const bool leavesBlank = cell.column() > 0 && m_lines->IsBlank(cell.row()) && next;
    if (m_readOnly || column < 0 || leavesBlank) {
        // Whoever comes back begins it with an article.
        if (!m_readOnly && leavesBlank && m_columns.value(0).hasCodes)
            setCurrentIndex(cell.siblingAtColumn(0));
        return TGrid::focusNextPrevChild(next);
    }
    setCurrentIndex(cell.siblingAtColumn(column));
    return true;
}

void TLineGrid::mousePressEvent(QMouseEvent *event)
{
    if (!m_lines)
        return;
    const QModelIndex cell = indexAt(event->pos());
    // Only the current cell reserves room for a button, so a first click elsewhere moves the
    // cursor and a second one presses. After GoTo the position is looked up again: a submission
    // may have shifted the rows, and the view would then take the click for another cell.
    if (!cell.isValid())
        GoToNewLine();
    else if (event->button() == Qt::LeftButton && m_cells->Reserved(cell)
             && ButtonRect(visualRect(cell)).contains(event->pos()))
        PressButton();
    else if (GoTo(cell.row(), cell.column()) && indexAt(event->pos()) == currentIndex())
        TGrid::mousePressEvent(event);
}

// Dragging would leave a line without submitting it.
void TLineGrid::mouseMoveEvent(QMouseEvent *event)
{
    if (!event->buttons())
        TGrid::mouseMoveEvent(event);
}

void TLineGrid::focusInEvent(QFocusEvent *event)
{
    // An empty document gets its first line as soon as the grid is entered, but not during Submit,
    // when the model may be in the midst of changing its rows.
    if (m_lines && m_lines->rowCount() == 0 && !m_readOnly && !m_submitting)
        m_lines->AppendRow();
    TGrid::focusInEvent(event);
    // Whoever gives the focus back to the grid means the value that it still has to refuse. Esc is for that one, too.
    if (state() == EditingState && m_cells->EditorIsRefused())
        m_cells->Editor()->setFocus();
}

void TLineGrid::FocusMoved(QWidget *control)
{
    // This runs a moment after the change, so the control must still have the focus. Push buttons
    // are left out, because their handlers decide for themselves whether the line has to be valid.
    const bool toAnotherField = control && control->hasFocus() && control->window() == window()
                                && !isAncestorOf(control) && !qobject_cast<QPushButton *>(control);
    if (toAnotherField && isVisible())
        Submit();
}

/*
 * Shows the documents of a receipt draft as rows and writes the typed amounts back into it. The
 * model holds no copy of the rows: what it displays is read from the draft at that moment, so
 * other changes to the draft have to pass through Change. An amount above what is open leaves a
 * verdict in the model, which SubmitRow hands over once when the row is to be left. The grid keeps
 * its cursor in the amount column and handles marks apart from the cursor.
 */
#include "receivables/receipt/settledgrid.h"

#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/dialogs/grlcalcdlg.h"
#include "frame/forms/grlmessage.h"
#include "frame/values/period.h"
#include "frame/values/rounding.h"
#include "platform/text/mask.h"

#include <QKeyEvent>

// A full reset, because the change may alter the number of rows. The guard ends the reset even
// when the change throws; otherwise the views would stay in the middle of it.
void TSettledModel::Change(const std::function<void()> &change)
{
    beginResetModel();
    const QScopeGuard shown([this] { endResetModel(); });
    change();
}

QVariant TSettledModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal)
        return {};
    // Relies on the order of Column: from Total on, the columns hold amounts.
    if (role == Qt::TextAlignmentRole)
        return int((section >= Total ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
    // In the order of Column. A section outside the list gets an empty caption.
    const QStringList captions{"Documento", "Número",       "Dt. emiss.", "Dt. vencim.",
                               "Total",     "Por liquidar", "A liquidar"};
    if (role != Qt::DisplayRole)
        return {};
    // Asked before IsStored, so that a stored rectification keeps this caption too.
    if (section == Amount && m_draft.IsRectification())
        return "I.V.A.";
    return section == Amount && m_draft.IsStored() ? "Liquidado" : captions.value(section);
}

QString TSettledModel::Text(const TSettledDoc &doc, int column) const
{
    // An entry without a document code has just a type name and an amount to show.
    if (doc.code == 0 && column != Type && column != Amount)
        return {};
    switch (column) {
    case Type: return doc.typeName;
    case Number: return FormatDocNumber(doc.number);
    case IssueDate: return DateText(doc.issueDate);
    case DueDate: return DateText(doc.dueDate);
    // The draft holds amounts without a sign. A credit note of 50 is held as 50 and displayed as
    // -50.
    case Total: return FormatMask(Company().mask1, doc.Sign() * doc.total);
    case Open: return FormatMask(Company().mask1, doc.Sign() * doc.open);
    default: return FormatMask(Company().mask1, doc.Sign() * doc.amount);
    }
}

QVariant TSettledModel::data(const QModelIndex &cell, int role) const
{
    if (!cell.isValid())
        return {};
    const TSettledDoc &doc = m_draft.docs.at(size_t(cell.row()));
    if (role == Qt::ForegroundRole && cell.column() == Amount && doc.amount == 0)
        return QColor(Qt::gray);
    // The bare number, without sign or mask, for the editor and the calculator.
    if (role == Qt::EditRole && cell.column() == Amount)
        return double(doc.amount);
    return role == Qt::DisplayRole ? Text(doc, cell.column()) : QVariant();
}

Qt::ItemFlags TSettledModel::flags(const QModelIndex &cell) const
{
    const bool editable = cell.column() == Amount && m_draft.IsAmountEditable(size_t(cell.row()));
    return TLineModel::flags(cell).setFlag(Qt::ItemIsEditable, editable);
}

bool TSettledModel::setData(const QModelIndex &cell, const QVariant &value, int)
{
    // HasButton repeats the editable flag, so a value set from code is refused just as a typed one
    // is.
    if (!HasButton(cell))
        return false;
    const TSettledDoc &doc = m_draft.docs.at(size_t(cell.row()));
    // A credit note shows a minus, which may be typed too.
    const double typed = doc.Sign() < 0 ? std::fabs(value.toDouble()) : value.toDouble();
    TellFailureOf(qobject_cast<QWidget *>(QObject::parent()),
                  [&] { SetSettledAmount(m_draft, size_t(cell.row()), typed); });
    // A new entry drops the verdict of the previous one. With 100 open, typing 120 leaves a
    // verdict for this row, while typing 100 leaves none.
    m_excess.reset();
    if (VarRound(typed, Company().mask1) > doc.open)
        m_excess = {"O documento " + doc.Name() + " só tem " + FormatMask(Company().mask1, doc.open) + " por liquidar.",
                    "VALOR_LIQUIDADO1", cell.row()};
    // The last row may be the one that balances the others.
    for (const int row : {cell.row(), rowCount() - 1})
        Q_EMIT dataChanged(index(row, Type), index(row, Amount));
    Q_EMIT AmountsChanged();
    return true;
}

TSettledGrid::TSettledGrid(TReceiptDraft &draft, QWidget *parent)
    : TLineGrid(parent), QueryDocDump(new TSettledModel(draft, this))
{
    const QString &mask = Company().mask1;
    SetLines(QueryDocDump);
    // In the order of TSettledModel::Column. A stored receipt hides the open amount, unless it is
    // a rectification.
    SetColumns(
        {{.name = "VOSSAREF", .width = 10, .stretch = true},
         {.name = "NUMERO", .width = 12},
         {.name = "DATA_EMISSAO", .width = 10},
         {.name = "DATA_VENCIMENTO", .width = 10},
         {.name = "VALOR_TOTAL1", .width = 11, .mask = mask},
         {.name = "VALOR_ILIQUIDO1", .width = 11, .mask = mask, .hidden = draft.IsStored() && !draft.IsRectification()},
         {.name = "VALOR_LIQUIDADO1", .width = 14, .mask = mask}});
    SetReadOnly(draft.IsStored() || draft.IsRectification());
    setSelectionMode(ExtendedSelection);
    // A row that Submit refuses keeps the cursor. The last row has nowhere to go, so there Enter
    // signals Finished.
    onEnter = [this](const QModelIndex &cell) {
        if (!Submit())
            return true;
        if (cell.row() + 1 < QueryDocDump->rowCount())
            GoToRow(cell.row() + 1);
        else
            Q_EMIT Finished();
        return true;
    };
    connect(this, &TLineGrid::ButtonClicked, this, &TSettledGrid::DBGridDumpEditButtonClick);
    // The cursor starts on the chosen document if the draft names one, else on the first with an
    // amount. When neither is found it starts on row 0.
    const auto proposed = std::ranges::find_if(draft.docs, [&draft](const TSettledDoc &doc) {
        return draft.chosenDoc != 0 ? doc.code == draft.chosenDoc : doc.amount != 0;
    });
    GoToRow(proposed == draft.docs.end() ? 0 : int(proposed - draft.docs.begin()));
}

void TSettledGrid::GoToRow(int row)
{
    GoTo(row, TSettledModel::Amount);
}

QList<int> TSettledGrid::MarkedRows() const
{
    // Never empty: without marks or a current cell, the one entry is -1.
    const QList<int> marked = RowsInOrderOfMarking();
    return marked.isEmpty() ? QList<int>{currentIndex().row()} : marked;
}

// Takes the rows in either direction: from 5 to 2 marks rows 2 to 5, across all columns.
void TSettledGrid::Mark(int from, int to, QItemSelectionModel::SelectionFlag how)
{
    const auto [first, last] = std::minmax(from, to);
    selectionModel()->select(QItemSelection(QueryDocDump->index(first, TSettledModel::Type),
                                            QueryDocDump->index(last, TSettledModel::Amount)),
                             how);
}

void TSettledGrid::keyPressEvent(QKeyEvent *event)
{
    const int row = currentIndex().row();
    if (event->key() == Qt::Key_Space && row >= 0)
        Mark(row, row, QItemSelectionModel::Toggle);
    else
        TLineGrid::keyPressEvent(event);
    // The key may have moved the cursor to another column; this brings it back to the amount of
    // the same row.
    if (currentIndex().isValid() && currentIndex().column() != TSettledModel::Amount)
        GoToRow(currentIndex().row());
}

void TSettledGrid::mousePressEvent(QMouseEvent *event)
{
    const int row = indexAt(event->pos()).row();
    // Read before the base class handles the click, since that may move the current cell. A grid
    // without a current cell counts from row 0.
    const int from = std::max(0, currentIndex().row());
    // A click below the last row changes neither marks nor cursor.
    if (row < 0)
        return;
    if (event->modifiers() & Qt::ShiftModifier) {
        Mark(from, row, QItemSelectionModel::Select);
    } else if (event->modifiers() & Qt::ControlModifier) {
        // Without marks the current row counts as the marked one, so the first Ctrl click keeps
        // it: with the cursor on row 2, a click on row 4 marks both. On the current row itself
        // this is left out, as the toggle would undo it.
        if (!selectionModel()->hasSelection() && from != row)
            Mark(from, from, QItemSelectionModel::Select);
        Mark(row, row, QItemSelectionModel::Toggle);
    } else {
        clearSelection();
    }
    TLineGrid::mousePressEvent(event);
    GoToRow(row);
}

// A row has one cell to stop at.
bool TSettledGrid::focusNextPrevChild(bool next)
{
    // True tells Qt that the key is dealt with, so the focus stays while Submit refuses the row.
    return !Submit() || TGrid::focusNextPrevChild(next);
}

QModelIndex TSettledGrid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    return TLineGrid::moveCursor(action, modifiers).siblingAtColumn(TSettledModel::Amount);
}

// Moving the cursor leaves the marks alone.
QItemSelectionModel::SelectionFlags TSettledGrid::selectionCommand(const QModelIndex &, const QEvent *) const
{
    // For the same reason the click that mousePressEvent passes on does not replace the marks it
    // has just set.
    return QItemSelectionModel::NoUpdate;
}

void TSettledGrid::DBGridDumpEditButtonClick(const QModelIndex &cell)
{
    const QString caption = QueryDocDump->headerData(cell.column(), Qt::Horizontal, Qt::DisplayRole).toString();
    // Through setData, so the result meets the same limit and signals as a typed amount.
    QueryDocDump->setData(cell, double(ExecCalculator(cell.data(Qt::EditRole), caption)));
}

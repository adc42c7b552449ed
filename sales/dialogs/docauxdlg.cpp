/*
 * Collects pairs of reference and quantity from keys or a scanner and turns them into entries. An
 * event filter takes the grid's keys and writes them into TypedCell(), the last row's cell in the
 * column that m_column names. m_keys keeps what was typed there, even characters that a quantity
 * refuses, so that MoveCodeOn() can recognise a code that landed in a quantity and shift it to a
 * new row. That must happen before the rows are read, so OK and KeepWork() call it as Enter does.
 */
#include "sales/dialogs/docauxdlg.h"

#include "frame/forms/glyphs.h"
#include "frame/values/rounding.h"
#include "platform/forms/keys.h"
#include "platform/forms/scanguard.h"
#include "platform/forms/scannerkeys.h"

#include <QRegularExpression>

static constexpr int ReferenceColumn = 0;
static constexpr int QuantityColumn = 1;
static constexpr int LongestReference = 30;

// Some scanners are as slow as fingers. A code that no article has is better named as such than sold as a quantity.
static bool IsNoQuantity(const QString &text)
{
    // A leading zero with two more digits, or eight digits in a row at the start, makes it a code:
    // 1234567 and 0,5 are quantities, 012 and 12345678 are not. Empty text passes as a quantity.
    static const QRegularExpression quantity("^\\s*-?(?!0\\d\\d|\\d{8})\\d*[.,]?\\d*\\s*$");
    return !quantity.match(text).hasMatch();
}

// Where an article has it, it is one.
static bool LooksLikeCode(const QString &text)
{
    // Wider than the test above, so it decides nothing without an article: 05 and 12345 may be
    // either, while 12 is not taken for a code.
    static const QRegularExpression unusual("^(0\\d|\\d{5})");
    return IsNoQuantity(text) || unusual.match(text).hasMatch();
}

TQuickList AskQuickEntries(const TKnowsArticle &knowsArticle, QWidget *owner)
{
    TDocAuxDlg dialog(knowsArticle, owner);
    // KeepWork() may have settled the list without OK being pressed, so either one counts.
    const bool taken = dialog.ShowModal() == mrOk || dialog.IsKept();
    return {taken ? dialog.Entries() : QList<TQuickEntry>(), dialog.IsKept()};
}

QString TDocAuxDlg::KeepWork()
{
    // A code still standing in the quantity must reach its own row before Entries() reads the
    // list.
    MoveCodeOn();
    m_kept = true;
    return {};
}

TDocAuxDlg::TDocAuxDlg(const TKnowsArticle &knowsArticle, QWidget *owner)
    : TGrlForm(owner), m_knowsArticle(knowsArticle)
{
    setWindowTitle("Lançamento Rápido");
    SetLayout(Column{"Referência, Enter, quantidade, Enter. Ctrl+Enter lança a lista.",
                     "Sem quantidade, conta uma unidade ou o peso da etiqueta.", Fill(vlRefer),
                     Row{btEliminar, Stretch, btOk, btCancelar}});
    resize(460, 480);
    m_pairs->setHorizontalHeaderLabels({"Referência", "Quantidade"});
    vlRefer->setModel(m_pairs);
    vlRefer->setEditTriggers(QAbstractItemView::AnyKeyPressed);  // which eventFilter does
    vlRefer->setSelectionBehavior(QAbstractItemView::SelectItems);
    vlRefer->SetStretchColumn(ReferenceColumn, 0);
    vlRefer->setCurrentIndex(TypedCell());
    vlRefer->installEventFilter(this);
    LoadResGlyph(btEliminar, "delete");
    LoadResGlyph(btOk, "ok");
    LoadResGlyph(btCancelar, "cancel");
    // A scanner's Enter belongs to the list, so no button may hold the focus.
    for (QPushButton *button : {btEliminar, btOk, btCancelar})
        button->setFocusPolicy(Qt::NoFocus);
    SetModalResult(btOk, mrOk);
    SetModalResult(btCancelar, mrCancel);
    SetDefaultButton(btOk);
    SetCancelButton(btCancelar);
    connect(btEliminar, &QPushButton::clicked, this, &TDocAuxDlg::btEliminarClick);
    // The last code may have come without an Enter after it.
    connect(btOk, &QPushButton::clicked, this, &TDocAuxDlg::MoveCodeOn);
}

QList<TQuickEntry> TDocAuxDlg::Entries() const
{
    QList<TQuickEntry> entries;
    for (int row = 0; row < m_pairs->rowCount(); ++row) {
        const QString reference = m_pairs->index(row, ReferenceColumn).data().toString().trimmed();
        const QString quantity = m_pairs->index(row, QuantityColumn).data().toString();
        if (reference.isEmpty())
            continue;
        entries.append({.reference = reference.left(LongestReference)});
        if (!quantity.isEmpty())
            entries.last().quantity = VarToFloatDef(quantity, 0);
    }
    return entries;
}

bool TDocAuxDlg::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() != QEvent::KeyPress)
        return TGrlForm::eventFilter(object, event);
    const auto *key = static_cast<QKeyEvent *>(event);
    // Read before Type() changes the cell. With 3 in the quantity and a scan after it,
    // MoveCodeOn() puts the 3 back and moves the code on.
    if (ScannerKeys().Begins())
        m_beforeScan = TypedCell().data().toString();
    // Left to others, so that Ctrl+Enter gets past the list.
    if (HeldKeys(key) & (Qt::ControlModifier | Qt::AltModifier))
        return false;
    // A key handled here never reaches the grid. Down is taken only in the typed cell; elsewhere
    // it still moves the cursor.
    if (IsEnter(key) || key->key() == Qt::Key_Tab)
        CloseCell(key->timestamp());
    else if (key->key() == Qt::Key_Down && vlRefer->currentIndex() == TypedCell())
        GoToNextRow();
    else if (key->key() == Qt::Key_Backspace)
        Erase();
    else if (key->key() == Qt::Key_Delete)
        btEliminarClick();
    else if (!key->text().isEmpty() && key->text().at(0).isPrint())
        Type(key->text().at(0), key->timestamp());
    else
        return false;
    return true;
}

void TDocAuxDlg::SetTyped(const QString &text)
{
    m_pairs->setData(TypedCell(), text);
    if (m_column == QuantityColumn)
        m_pairs->setData(TypedCell(), int(Qt::AlignRight | Qt::AlignVCenter), Qt::TextAlignmentRole);
    vlRefer->setCurrentIndex(TypedCell());
    MarkModified();
}

void TDocAuxDlg::Type(QChar key, quint64 time)
{
    // After a gap longer than LongestHitch, what came before it is set aside. A 5, a pause and a
    // slow 12345 leave 5 in m_beforePause and 512345 in m_keys.
    if (time > std::exchange(m_typedAt, time) + quint64(TScannerKeys::LongestHitch))
        m_beforePause = m_keys;
    // No quantity begins with a letter: whoever types one has gone on to the next reference.
    if (m_column == QuantityColumn && key.isLetter() && TypedCell().data().toString().isEmpty())
        GoToNextCell();
    // Kept before the filter below drops anything: 12AB shows as 12 in a quantity, yet moves on
    // whole as a code.
    m_keys += key;
    const QString typed = TypedCell().data().toString();
    if (m_column == ReferenceColumn || key.isDigit() || key == '-')
        SetTyped(typed + key);
    else if (key == '.' || key == QLocale().decimalPoint())
        SetTyped(typed + QLocale().decimalPoint());
}

// From an empty quantity it leads back into the reference.
void TDocAuxDlg::Erase()
{
    const QString typed = TypedCell().data().toString();
    if (!typed.isEmpty()) {
        SetTyped(typed.chopped(1));
        // Starts again from what is visible, so refused characters do not come back with a code.
        m_keys = TypedCell().data().toString();
        return;
    }
    m_column = ReferenceColumn;
    vlRefer->setCurrentIndex(TypedCell());
}

// Scanners may end a code with two keys, of which the second must not leave the empty quantity. A person's does.
void TDocAuxDlg::CloseCell(quint64 time)
{
    constexpr int QuickestFingers = 70;  // between two keys, in milliseconds
    const int rest = ScannerKeys().Code().isEmpty() ? QuickestFingers : TScannerKeys::LongestHitch;
    // Enter at 1000 ms closes a typed reference and sets 1070. A second key at 1030 finds the
    // empty quantity and stays there; one at 1300 opens a new row.
    const quint64 secondKey = std::exchange(m_secondKey, time + quint64(rest));
    MoveCodeOn();
    if (!TypedCell().data().toString().isEmpty() || (m_column == QuantityColumn && time > secondKey))
        GoToNextCell();
}

void TDocAuxDlg::GoToNextCell()
{
    // TypedCell() looks at the last row, so this insertion moves the typing down. It depends on
    // the old column and must precede the switch.
    if (m_column == QuantityColumn)
        m_pairs->insertRow(m_pairs->rowCount());
    m_column = m_column == QuantityColumn ? ReferenceColumn : QuantityColumn;
    m_keys.clear();
    m_beforePause.clear();
    vlRefer->setCurrentIndex(TypedCell());
}

void TDocAuxDlg::GoToNextRow()
{
    MoveCodeOn();
    // Not an either-or: a filled reference passes to its quantity, which the next test leaves
    // empty for a new row. An empty reference stays.
    if (m_column == ReferenceColumn && !TypedCell().data().toString().isEmpty())
        GoToNextCell();
    if (m_column == QuantityColumn)
        GoToNextCell();
}

// From a quantity to the reference of a new row, with what was typed of the quantity before it left in its place. No
// fingers type a quantity as fast as a scanner.
void TDocAuxDlg::MoveCodeOn()
{
    // Once a code has moved on, the column is the reference, so a second call changes nothing.
    if (m_column != QuantityColumn || m_keys.isEmpty())
        return;
    QString quantity, code = m_keys;
    // The scanner's own code comes first, then what followed a pause, then the whole text.
    // Articles are looked up only for text that looks like a code: 12 stays a quantity whatever
    // articles exist, 12345 moves if an article has it, and 12345678 moves in any case.
    if (!ScannerKeys().Code().isEmpty()) {
        quantity = m_beforeScan;
        code = ScannerKeys().Code();
    } else if (const QString afterPause = m_keys.mid(m_beforePause.size());
               !m_beforePause.isEmpty() && LooksLikeCode(afterPause) && m_knowsArticle(afterPause)) {
        quantity = m_beforePause;
        code = afterPause;
    } else if (!IsNoQuantity(code) && !(LooksLikeCode(code) && m_knowsArticle(code))) {
        return;
    }
    // Replaces the mixed text while TypedCell() is still the quantity. GoToNextCell() then clears
    // m_keys, of which code is a copy.
    SetTyped(quantity);
    GoToNextCell();
    SetTyped(code);
}

void TDocAuxDlg::btEliminarClick()
{
    const int row = vlRefer->currentIndex().row();
    if (row == m_pairs->rowCount() - 1) {
        // TypedCell() needs a last row, so the new one comes before the removal. Deleting an
        // earlier row leaves the typing state alone.
        m_pairs->insertRow(row + 1);
        m_column = ReferenceColumn;
        m_keys.clear();
        m_beforePause.clear();
    }
    m_pairs->removeRow(row);
    vlRefer->setCurrentIndex(TypedCell());
}

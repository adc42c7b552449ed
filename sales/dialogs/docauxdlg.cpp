#include "sales/dialogs/docauxdlg.h"

#include "frame/forms/glyphs.h"
#include "frame/values/rounding.h"
#include "platform/forms/keys.h"

static constexpr int ReferenceColumn = 0;
static constexpr int QuantityColumn = 1;
static constexpr int LongestReference = 30;

QList<TQuickEntry> AskQuickEntries(QWidget *owner)
{
    TDocAuxDlg dialog(owner);
    return dialog.ShowModal() == mrOk ? dialog.Entries() : QList<TQuickEntry>();
}

TDocAuxDlg::TDocAuxDlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Lançamento Rápido");
    SetLayout(Column{"Referência, Enter, quantidade, Enter. Ctrl+Enter lança a lista.",
                     "Sem quantidade, conta uma unidade ou o peso da etiqueta.", Fill(vlRefer),
                     Row{btEliminar, Stretch, btOk, btCancelar}});
    resize(460, 480);
    m_pairs->setHorizontalHeaderLabels({"Referência", "Quantidade"});
    vlRefer->setModel(m_pairs);
    vlRefer->setEditTriggers(QAbstractItemView::NoEditTriggers);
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
    if (event->type() == QEvent::KeyRelease)
        m_scanner.Take(static_cast<QKeyEvent *>(event));
    if (event->type() != QEvent::KeyPress)
        return TGrlForm::eventFilter(object, event);
    const auto *key = static_cast<QKeyEvent *>(event);
    if (m_scanner.Take(key))
        m_beforeScan = TypedCell().data().toString();
    if (HeldKeys(key) & (Qt::ControlModifier | Qt::AltModifier))
        return false;
    if (IsEnter(key) && m_column == QuantityColumn && !m_scanner.Code().isEmpty())
        TakeNextScan(key->timestamp());
    else if (IsEnter(key) || key->key() == Qt::Key_Tab)
        CloseCell(key->timestamp());
    else if (key->key() == Qt::Key_Backspace)
        Erase();
    else if (key->key() == Qt::Key_Delete)
        btEliminarClick();
    else if (!key->text().isEmpty() && key->text().at(0).isPrint())
        Type(key->text().at(0));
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

void TDocAuxDlg::Type(QChar key)
{
    // No quantity begins with a letter: whoever types one has gone on to the next reference.
    if (m_column == QuantityColumn && key.isLetter() && TypedCell().data().toString().isEmpty())
        GoToNextCell();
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
        return;
    }
    m_column = ReferenceColumn;
    vlRefer->setCurrentIndex(TypedCell());
}

// Scanners may end a code with two keys, of which the second must not leave the empty quantity. A person's does.
void TDocAuxDlg::CloseCell(quint64 time)
{
    constexpr quint64 SecondKey = 150;  // in milliseconds
    const quint64 before = std::exchange(m_closedAt, time);
    if (!TypedCell().data().toString().isEmpty() || (m_column == QuantityColumn && time > before + SecondKey))
        GoToNextCell();
}

void TDocAuxDlg::GoToNextCell()
{
    if (m_column == QuantityColumn)
        m_pairs->insertRow(m_pairs->rowCount());
    m_column = m_column == QuantityColumn ? ReferenceColumn : QuantityColumn;
    vlRefer->setCurrentIndex(TypedCell());
}

// Whoever scans one article after the other types no quantities.
void TDocAuxDlg::TakeNextScan(quint64 time)
{
    m_closedAt = time;
    SetTyped(m_beforeScan);
    GoToNextCell();
    SetTyped(m_scanner.Code());
    GoToNextCell();
}

void TDocAuxDlg::btEliminarClick()
{
    const int row = vlRefer->currentIndex().row();
    if (row == m_pairs->rowCount() - 1) {
        m_pairs->insertRow(row + 1);
        m_column = ReferenceColumn;
    }
    m_pairs->removeRow(row);
    vlRefer->setCurrentIndex(TypedCell());
}

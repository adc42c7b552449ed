/*
 * Shows the shortcuts on offer beside the user's own and stores each change as soon as a button is
 * clicked. The buttons lead to Insert, Delete or Move, which pick entries from m_free and m_chosen
 * by list row and hand the storing call to Change. Change runs it and then has ShowLists read both
 * lists from the database again, so that widget rows and the indexes of the two members stay in
 * step. The handlers do not check their rows themselves: they rely on EnableButtons to switch off
 * what cannot be done.
 */
#include "frame/menus/grlbotoes.h"

#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "platform/database/databaseerror.h"

void ExecShortcutBarDlg(int userCode, int maxCount, QWidget *owner)
{
    // The bar is laid out again once the dialog is done, whether or not something was changed in
    // it.
    TGrlBotoes(userCode < 0 ? CurrentUserCode() : userCode, maxCount, owner).ShowModal();
    if (TMainWindow::Current())
        TMainWindow::Current()->Carrega_Botao();
}

TGrlBotoes::TGrlBotoes(int userCode, int maxCount, QWidget *owner)
    : TGrlForm(owner), m_userCode(userCode), m_maxCount(std::min(maxCount, MaxShortcuts))
{
    setWindowTitle("Personalização da barra de atalhos");
    SetLayout(Column{
        Fill(Row{
            Fill(Column{lbDisponiveis, Fill(lstDisponiveis)}),
            Column{Stretch, btInserir, btInserirTodos, Space(12), btApagar, btApagarTodos, Stretch},
            Fill(Column{lbSelecionados, Fill(lstSelecionados)}),
            Column{Stretch, btSubir, btDescer, Stretch},
        }),
        Row{Stretch, btFechar},
    });
    resize(880, 480);
    for (QListWidget *list : {lstDisponiveis, lstSelecionados}) {
        list->setIconSize({20, 20});
        list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        connect(list, &QListWidget::currentRowChanged, this, &TGrlBotoes::EnableButtons);
    }
    // A click on a disabled button does nothing, so a double click or Enter in a list keeps to the
    // same limits as the buttons.
    connect(lstDisponiveis, &QListWidget::itemActivated, btInserir, &QPushButton::click);
    connect(lstSelecionados, &QListWidget::itemActivated, btApagar, &QPushButton::click);
    connect(btInserir, &QPushButton::clicked, this, [this] { Insert(1); });
    connect(btInserirTodos, &QPushButton::clicked, this, [this] { Insert(m_maxCount); });
    connect(btApagar, &QPushButton::clicked, this, [this] { Delete(1); });
    connect(btApagarTodos, &QPushButton::clicked, this, [this] { Delete(int(m_chosen.size())); });
    connect(btSubir, &QPushButton::clicked, this, [this] { Move(-1); });
    connect(btDescer, &QPushButton::clicked, this, [this] { Move(1); });
    SetModalResult(btFechar, mrOk);
    LoadResGlyph(btFechar, "cancel");
    LoadResGlyph(btSubir, "up");
    LoadResGlyph(btDescer, "down");
    ShowLists(0);
}

static void Show(QListWidget *list, const QList<TShortcut> &shortcuts, int row)
{
    list->clear();
    for (const TShortcut &shortcut : shortcuts)
        new QListWidgetItem(shortcut.Icon(), shortcut.description, list);
    // The wanted row may lie past the end. After the last of five rows is deleted, row 4 is asked
    // for and clamp(4, 0, 3) selects row 3.
    list->setCurrentRow(std::clamp(row, 0, std::max(0, int(shortcuts.size()) - 1)));
}

void TGrlBotoes::ShowLists(int selected)
{
    // Read before Show clears the list, which loses the current row.
    const int offered = lstDisponiveis->currentRow();
    m_free = FreeShortcuts(m_userCode);
    m_chosen = UserShortcuts(m_userCode);
    Show(lstDisponiveis, m_free, offered);
    Show(lstSelecionados, m_chosen, selected);
    lbDisponiveis->setText(
        QString("Atalhos disponíveis (%1/%2)").arg(m_free.size()).arg(m_free.size() + m_chosen.size()));
    lbSelecionados->setText(QString("Atalhos selecionados (%1/%2)").arg(m_chosen.size()).arg(m_maxCount));
    // The row signals sent while the lists were being filled saw them half done, so the buttons
    // are set once more at the end.
    EnableButtons();
}

void TGrlBotoes::EnableButtons()
{
    const bool canInsert = !m_free.isEmpty() && m_chosen.size() < m_maxCount;
    btInserir->setEnabled(canInsert);
    btInserirTodos->setEnabled(canInsert);
    btApagar->setEnabled(!m_chosen.isEmpty());
    btApagarTodos->setEnabled(!m_chosen.isEmpty());
    btSubir->setEnabled(lstSelecionados->currentRow() > 0);
    btDescer->setEnabled(lstSelecionados->currentRow() + 1 < m_chosen.size());
}

void TGrlBotoes::Insert(int count)
{
    const int first = count == 1 ? lstDisponiveis->currentRow() : 0;
    // With 10 allowed and 7 chosen, 3 are taken. A negative length would make mid take all the
    // rest, so this counts on the insert buttons being off when the list is full.
    const int room = m_maxCount - int(m_chosen.size());
    const QList<TShortcut> shortcuts = m_free.mid(first, std::min(count, room));
    // The row asked for lies past the last one, so ShowLists selects the end of the chosen list.
    Change(m_maxCount, [&] { AddShortcuts(m_userCode, shortcuts); });
}

void TGrlBotoes::Delete(int count)
{
    const int first = count == 1 ? lstSelecionados->currentRow() : 0;
    const QList<TShortcut> shortcuts = m_chosen.mid(first, count);
    Change(first, [&] { DeleteShortcuts(shortcuts); });
}

void TGrlBotoes::Move(int step)
{
    const int row = lstSelecionados->currentRow();
    // Both indexes are valid only because btSubir is off on the first row and btDescer on the
    // last.
    const TShortcut moved = m_chosen[row];
    const TShortcut other = m_chosen[row + step];
    Change(row + step, [&] { ExchangeShortcuts(moved, other); });
}

void TGrlBotoes::Change(int selected, const std::function<void()> &change)
{
    try {
        change();
        // The reading is inside the try as well, so that a database error in it is told to the
        // user and does not escape from the slot.
        ShowLists(selected);
    } catch (const EDatabaseError &error) {
        ShowGrlMessage("Erro ao guardar os atalhos.\r" + error.Text(), GrlKind::Error, gbOk, {.owner = this});
    }
}

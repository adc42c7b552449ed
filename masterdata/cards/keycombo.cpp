/*
 * A combo box whose entries are records, each carrying its key as item data. SetChoices reads the
 * entries and Offer fills them in; m_offered counts them, and behind them SetKey may add one extra
 * entry for a record that is not on offer. Typing searches the entries by the start of their
 * names, both in the closed box and in the open list, through EntryFor. User choices are reported
 * by activated, from which KeyChosen follows, so code that changes the index for the user has to
 * emit it.
 */
#include "masterdata/cards/keycombo.h"

#include "frame/data/rows.h"
#include "frame/forms/grlmessage.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "masterdata/tables/referencetables.h"
#include "platform/forms/keys.h"
#include "platform/paper/reporttext.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QStyleOptionComboBox>
#include <QToolButton>

TKeyCombo::TKeyCombo(QWidget *parent) : QComboBox(parent), btTabAux(new QToolButton(this))
{
    // A long entry must not widen the card.
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(6);
    setMaxVisibleItems(20);
    btTabAux->setObjectName("btTabAux");
    btTabAux->setText("...");
    btTabAux->setToolTip("Manutenção e seleção da tabela associada (Insert)");
    // Taking the focus would make the box lose it, and focusOutEvent hides this button.
    btTabAux->setFocusPolicy(Qt::NoFocus);
    btTabAux->setStyleSheet("QToolButton { padding: 0; min-height: 0; min-width: 0; background: palette(window) }");
    btTabAux->hide();
    connect(btTabAux, &QToolButton::clicked, this, &TKeyCombo::OpenTable);
    connect(this, &QComboBox::activated, this, [this] { Q_EMIT KeyChosen(Key()); });
}

static QString OfferedRecords(const TChoices &choices)
{
    // Always true, so that WHERE has a condition even when none of the optional ones applies.
    QStringList conditions{"1 = 1"};
    if (!choices.companyColumn.isEmpty())
        conditions << choices.companyColumn + " = :EMPRESA";
    if (!choices.activeColumn.isEmpty())
        conditions << choices.activeColumn + " = 'S'";
    if (!choices.condition.isEmpty())
        conditions << "(" + choices.condition + ")";
    const QString rows = "SELECT " + choices.key + " AS COD, " + choices.text + " AS DESCR FROM " + choices.table
                         + " WHERE " + conditions.join(" AND ");
    // Without an order of its own the query is wrapped, so that the outer ORDER BY can sort by the
    // alias DESCR with a collation; COD settles the order of equal names.
    return choices.orderBy.isEmpty() ? "SELECT * FROM (" + rows + ") ORDER BY DESCR COLLATE WIN_PTBR, COD"
                                     : rows + " ORDER BY " + choices.orderBy;
}

void TKeyCombo::SetChoices(const TChoices &choices)
{
    QVariantMap params = choices.params;
    params["EMPRESA"] = CurrentCompanyId();
    // Leading entries come before the records, whatever the order of the query.
    QList<std::pair<QString, int>> entries = choices.leading;
    ForEachRow(OfferedRecords(choices), params,
               [&entries](const TRow &row) { entries.emplace_back(row.Text("DESCR"), row.Int("COD")); });
    Offer(choices, entries);
}

void TKeyCombo::ShareChoices(const TKeyCombo &read)
{
    QList<std::pair<QString, int>> entries;
    // Stops at m_offered, so the extra entry that belongs to the other box's record is not copied.
    // No query is needed for the entries.
    for (int i = 0; i < read.m_offered; ++i)
        entries.emplace_back(read.itemText(i), read.itemData(i).toInt());
    Offer(read.m_choices, entries);
}

void TKeyCombo::Offer(const TChoices &choices, const QList<std::pair<QString, int>> &entries)
{
    // The key must be read before clear, and m_choices and m_offered must be set before SetKey,
    // which uses both. The chosen record thus survives a refill, even if it is no longer on offer.
    const int chosen = Key();
    m_choices = choices;
    clear();
    for (const auto &[text, key] : entries)
        addItem(text, key);
    m_offered = count();
    SetKey(chosen);
}

void TKeyCombo::SetKey(int key)
{
    // Removes the extra entry of an earlier key. With three entries offered, SetKey(7) for a
    // record out of use adds a fourth; SetKey(2) then takes it away again.
    while (count() > m_offered)
        removeItem(count() - 1);
    if (key != 0 && findData(key) < 0) {
        // Reads by key alone, without the conditions of OfferedRecords, since the record is
        // missing from the entries because it may not meet them.
        const QVariant text =
            ReadValue("SELECT " + m_choices.text + " FROM " + m_choices.table + " WHERE " + m_choices.key + " = :CHAVE",
                      {{"CHAVE", key}});
        addItem(text.toString(), key);
    }
    setCurrentIndex(findData(key));
}

bool TKeyCombo::MayOpenTable() const
{
    return !m_choices.menuItem.isEmpty() && MenuItemEnabled(m_choices.menuItem);
}

void TKeyCombo::OpenTable()
{
    try {
        const int picked = m_choices.pick ? m_choices.pick() : PickReference(m_choices.table);
        // Read again whatever was picked, as the table may have been changed meanwhile. SetChoices
        // takes a reference and Offer assigns to m_choices, so a copy is passed.
        SetChoices(TChoices(m_choices));
        // What is out of use stays with those who have it; nobody else gets it.
        if (const int index = findData(picked); index >= 0) {
            setCurrentIndex(index);
            Q_EMIT activated(index);
        }
    } catch (const EDatabaseError &error) {
        ShowGrlMessage(error.Text(), GrlKind::Error, gbOk, {.owner = window()});
    }
}

static constexpr quint64 LongestRest = 1500;  // within a name, in milliseconds

bool TKeyCombo::TypesName(const QKeyEvent *key) const
{
    const bool isWithin = !m_typed.isEmpty() && key->timestamp() - m_typedAt <= LongestRest;
    // A space that is typed alone opens the list.
    return TypesText(key) && (key->key() != Qt::Key_Space || isWithin);
}

// A letter that continues no name is a slip if it came at once, and else begins another one.
int TKeyCombo::EntryFor(const QKeyEvent *letter, int current)
{
    constexpr quint64 LongestSlip = 400;
    const QString typed = FoldForSearch(letter->text());
    const auto find = [this](const QString &name, int from) {
        // Goes once round all entries, starting at from and wrapping at the end. An empty box
        // gives -1 before any division by its count.
        for (int i = 0; i < count(); ++i) {
            const int entry = (from + i) % count();
            if (FoldForSearch(itemText(entry)).startsWith(name))
                return entry;
        }
        return -1;
    };
    // Stores the time of this key and yields the pause since the one before.
    const quint64 rest = letter->timestamp() - std::exchange(m_typedAt, letter->timestamp());
    if (rest > LongestRest)
        m_typed.clear();
    const bool repeats = typed == m_typed;
    // "cc" is the second entry with a "c", but "22" a rate of VAT.
    if (!m_typed.isEmpty() && !(repeats && typed[0].isLetter())) {
        // Searches from the current entry itself, so that a longer name may stay where it is. With
        // Porto, Lisboa, Lagos and the box on Porto, "l" goes to Lisboa and a quick "a" makes
        // "la", which goes to Lagos.
        if (const int entry = find(m_typed + typed, std::max(current, 0)); entry >= 0) {
            m_typed += typed;
            return entry;
        }
        // After "l", an "x" 300 ms later changes nothing and the "l" is kept; 900 ms later it
        // begins a new name.
        if (!repeats && (rest <= LongestSlip || letter->key() == Qt::Key_Space))
            return current;
    }
    m_typed = typed;
    // Starts behind the current entry, so repeating a letter steps through the names that begin
    // with it.
    const int entry = find(typed, current + 1);
    return entry >= 0 ? entry : current;
}

void TKeyCombo::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Delete) {
        setCurrentIndex(-1);
        Q_EMIT activated(-1);
    } else if (event->key() == Qt::Key_Insert && MayOpenTable()) {
        OpenTable();
    } else if (TypesName(event)) {
        // If the entry stays the same, no choice is reported.
        if (const int entry = EntryFor(event, currentIndex()); entry != currentIndex()) {
            setCurrentIndex(entry);
            Q_EMIT activated(entry);
        }
    } else {
        QComboBox::keyPressEvent(event);
    }
}

void TKeyCombo::showPopup()
{
    // A name begun in the closed box is not continued in the list.
    m_typed.clear();
    // The open list has the keyboard.
    view()->installEventFilter(this);
    QComboBox::showPopup();
}

bool TKeyCombo::eventFilter(QObject *, QEvent *event)
{
    const auto *key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
    if (!key || !TypesName(key))
        return false;
    // Moves the highlight in the list and leaves the box's own index alone, so browsing by letters
    // is not yet a choice.
    view()->setCurrentIndex(model()->index(EntryFor(key, view()->currentIndex().row()), modelColumn()));
    return true;
}

void TKeyCombo::focusInEvent(QFocusEvent *event)
{
    m_typed.clear();
    btTabAux->setVisible(MayOpenTable());
    QComboBox::focusInEvent(event);
}

void TKeyCombo::focusOutEvent(QFocusEvent *event)
{
    btTabAux->hide();
    QComboBox::focusOutEvent(event);
}

void TKeyCombo::resizeEvent(QResizeEvent *event)
{
    QComboBox::resizeEvent(event);
    QStyleOptionComboBox option;
    initStyleOption(&option);
    // The style is asked where its arrow lies, so the button sits just left of it. In a box 24
    // high it is a square of 18, 3 from the top.
    const QRect arrow = style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxArrow, this);
    const int inset = 3;
    const int side = height() - 2 * inset;
    btTabAux->setGeometry(arrow.left() - side, inset, side, side);
}

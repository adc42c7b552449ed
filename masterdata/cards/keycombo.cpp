#include "masterdata/cards/keycombo.h"

#include "frame/data/rows.h"
#include "frame/forms/grlmessage.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "masterdata/tables/referencetables.h"
#include "platform/forms/keys.h"
#include "platform/paper/reporttext.h"

#include <QApplication>
#include <QStandardItemModel>
#include <QStyleOptionComboBox>
#include <QToolButton>

namespace {

// Finds what is typed without regard to accents: a closed list gets the letters alone.
class TEntries : public QStandardItemModel
{
public:
    using QStandardItemModel::QStandardItemModel;

    QModelIndexList match(const QModelIndex &start, int role, const QVariant &value, int hits,
                          Qt::MatchFlags flags) const override
    {
        if (role != Qt::DisplayRole || !flags.testFlag(Qt::MatchStartsWith))
            return QStandardItemModel::match(start, role, value, hits, flags);
        const QString typed = FoldForSearch(value.toString());
        for (int i = 0; i < rowCount(); ++i) {
            const QModelIndex entry = index((start.row() + i) % rowCount(), 0);
            if (FoldForSearch(entry.data().toString()).startsWith(typed))
                return {entry};
        }
        return {};
    }
};

}  // namespace

TKeyCombo::TKeyCombo(QWidget *parent) : QComboBox(parent), btTabAux(new QToolButton(this))
{
    setModel(new TEntries(0, 1, this));
    // A long entry must not widen the card.
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(6);
    setMaxVisibleItems(20);
    btTabAux->setObjectName("btTabAux");
    btTabAux->setText("...");
    btTabAux->setToolTip("Manutenção e seleção da tabela associada (Insert)");
    btTabAux->setFocusPolicy(Qt::NoFocus);
    btTabAux->setStyleSheet("QToolButton { padding: 0; min-height: 0; min-width: 0; background: palette(window) }");
    btTabAux->hide();
    connect(btTabAux, &QToolButton::clicked, this, &TKeyCombo::OpenTable);
    connect(this, &QComboBox::activated, this, [this] { Q_EMIT KeyChosen(Key()); });
}

static QString OfferedRecords(const TChoices &choices)
{
    QStringList conditions{"1 = 1"};
    if (!choices.companyColumn.isEmpty())
        conditions << choices.companyColumn + " = :EMPRESA";
    if (!choices.activeColumn.isEmpty())
        conditions << choices.activeColumn + " = 'S'";
    if (!choices.condition.isEmpty())
        conditions << "(" + choices.condition + ")";
    const QString rows = "SELECT " + choices.key + " AS COD, " + choices.text + " AS DESCR FROM " + choices.table
                         + " WHERE " + conditions.join(" AND ");
    return choices.orderBy.isEmpty() ? "SELECT * FROM (" + rows + ") ORDER BY DESCR COLLATE WIN_PTBR, COD"
                                     : rows + " ORDER BY " + choices.orderBy;
}

void TKeyCombo::SetChoices(const TChoices &choices)
{
    QVariantMap params = choices.params;
    params["EMPRESA"] = CurrentCompanyId();
    QList<std::pair<QString, int>> entries = choices.leading;
    ForEachRow(OfferedRecords(choices), params,
               [&entries](const TRow &row) { entries.emplace_back(row.Text("DESCR"), row.Int("COD")); });
    Offer(choices, entries);
}

void TKeyCombo::ShareChoices(const TKeyCombo &read)
{
    QList<std::pair<QString, int>> entries;
    for (int i = 0; i < read.m_offered; ++i)
        entries.emplace_back(read.itemText(i), read.itemData(i).toInt());
    Offer(read.m_choices, entries);
}

void TKeyCombo::Offer(const TChoices &choices, const QList<std::pair<QString, int>> &entries)
{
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
    while (count() > m_offered)
        removeItem(count() - 1);
    if (key != 0 && findData(key) < 0) {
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

void TKeyCombo::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Delete) {
        setCurrentIndex(-1);
        Q_EMIT activated(-1);
    } else if (event->key() == Qt::Key_Insert && MayOpenTable()) {
        OpenTable();
    } else if (TypesText(event) && (event->key() != Qt::Key_Space || !m_typing.hasExpired())) {
        m_typing.setRemainingTime(QApplication::keyboardInputInterval());
        // The space within a name must not open the list.
        QKeyEvent letter(event->type(), Qt::Key_unknown, event->modifiers(), event->text());
        QComboBox::keyPressEvent(&letter);
    } else {
        QComboBox::keyPressEvent(event);
    }
}

void TKeyCombo::focusInEvent(QFocusEvent *event)
{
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
    const QRect arrow = style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxArrow, this);
    const int inset = 3;
    const int side = height() - 2 * inset;
    btTabAux->setGeometry(arrow.left() - side, inset, side, side);
}

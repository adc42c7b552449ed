#include "screens/cards/lookupbox.h"

#include "platform/database/query.h"

#include <QCompleter>
#include <QKeyEvent>
#include <QLineEdit>

TLookupBox::TLookupBox(const QString &sql, QWidget *parent) : QComboBox(parent), m_sql(sql)
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(12);
    setMaxVisibleItems(14);
    completer()->setCompletionMode(QCompleter::PopupCompletion);
    completer()->setFilterMode(Qt::MatchContains);
    completer()->setCaseSensitivity(Qt::CaseInsensitive);
    Reload();
}

void TLookupBox::Reload()
{
    const QVariant key = Key();
    clear();
    TQuery rows;
    rows.Open(m_sql);
    const int shown = std::min(1, rows.FieldCount() - 1);
    for (; !rows.Eof(); rows.Next())
        addItem(rows.Value(shown).toString().trimmed(), rows.Value(0));
    SetKey(key);
}

// Two entries may read alike, so the chosen one counts before the first that fits the text.
int TLookupBox::Chosen() const
{
    if (currentText().isEmpty())
        return -1;
    return itemText(currentIndex()) == currentText() ? currentIndex() : findText(currentText(), Qt::MatchFixedString);
}

QVariant TLookupBox::Key() const
{
    const int chosen = Chosen();
    return chosen < 0 ? QVariant(QMetaType(QMetaType::QString)) : itemData(chosen);
}

void TLookupBox::SetKey(const QVariant &key)
{
    int chosen = -1;
    for (int i = 0; i < count() && chosen < 0 && !key.isNull(); ++i) {
        if (itemData(i).toString().trimmed() == key.toString().trimmed())
            chosen = i;
    }
    setCurrentIndex(chosen);
    if (chosen < 0)
        clearEditText();
}

void TLookupBox::SetFreeText(bool byKey)
{
    m_freeText = true;
    m_byKey = byKey;
}

QString TLookupBox::Text() const
{
    const int chosen = m_byKey ? Chosen() : -1;
    return chosen < 0 ? currentText() : itemData(chosen).toString();
}

void TLookupBox::SetText(const QString &text)
{
    if (m_byKey)
        SetKey(text);
    if (!m_byKey || currentIndex() < 0)
        setEditText(text);
}

void TLookupBox::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_F4)
        showPopup();
    else
        QComboBox::keyPressEvent(event);
}

// What was typed counts only when it names an entry.
void TLookupBox::focusOutEvent(QFocusEvent *event)
{
    if (m_freeText) {
        QComboBox::focusOutEvent(event);
        return;
    }
    int chosen = Chosen();
    if (chosen < 0 && !currentText().isEmpty())
        chosen = findText(currentText(), Qt::MatchContains);
    setCurrentIndex(chosen);
    if (chosen < 0)
        clearEditText();
    QComboBox::focusOutEvent(event);
}

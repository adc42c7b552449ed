#include "screens/cards/lookupbox.h"

#include "frame/data/sql.h"
#include "frame/data/typedvalue.h"
#include "platform/text/mask.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QKeyEvent>
#include <QLineEdit>

QString ChoicesOfWords(const QString &displayFormat)
{
    QStringList selects;
    for (const auto &[code, word] : CodesAndWords(displayFormat))
        selects << "SELECT " + SQLStr(code) + " AS COD, " + SQLStr(word) + " AS DESCR FROM RDB$DATABASE";
    return selects.join(" UNION ALL ");
}

TLookupBox::TLookupBox(const QString &sql, QWidget *parent, const TLookupBox *read) : QComboBox(parent), m_sql(sql)
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(12);
    setMaxVisibleItems(14);
    completer()->setCompletionMode(QCompleter::PopupCompletion);
    completer()->setFilterMode(Qt::MatchContains);
    completer()->setCaseSensitivity(Qt::CaseInsensitive);
    if (!read) {
        Reload();
        return;
    }
    setModel(read->model());
    SetKey({});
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
    if (itemText(currentIndex()) == currentText())
        return currentIndex();
    const QString typed = FoldedText(currentText());
    for (int i = 0; i < count(); ++i) {
        if (FoldedText(itemText(i)) == typed)
            return i;
    }
    return -1;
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

void TLookupBox::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_F4)
        showPopup();
    else
        QComboBox::keyPressEvent(event);
}

// Its suggestions would outlive the window, and take the next key.
void TLookupBox::hideEvent(QHideEvent *event)
{
    completer()->popup()->hide();
    QComboBox::hideEvent(event);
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

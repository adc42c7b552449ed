#pragma once

#include <QComboBox>
#include <QVariantMap>

#include <functional>

class QToolButton;

// The records of a table from which a card lets the user choose.
struct TChoices
{
    QString table;
    QString key;
    QString text = "DESCRICAO";            // a column or an expression
    QString activeColumn = {};             // only records with 'S' in it are offered
    QString companyColumn = "ID_EMPRESA";  // empty = the table belongs to no company
    QString condition = {};                // narrows them further: "CODIGO_ARMAZEM = :ARMAZEM"
    QVariantMap params = {};
    QList<std::pair<QString, int>> leading = {};  // entries before the records, with keys that no record has
    QString orderBy = {};                         // columns; empty = by the text
    // Who has the right to this item of the main menu gets a button that opens the table.
    QString menuItem = {};
    // Opens the table and answers the chosen key, 0 for none. Empty = PickReference.
    std::function<int()> pick = {};
};

// A pick list that knows its entries by their keys, so that equal texts stay apart. An entry that is no longer offered
// is shown for as long as it is the chosen one. Delete leaves it without a choice; Insert opens its table. A typed name
// is found open or closed, by a slow hand and without its accents; the same letter again leads to the next entry.
class TKeyCombo : public QComboBox
{
    Q_OBJECT

public:
    explicit TKeyCombo(QWidget *parent = nullptr);

    // Reads the entries; what was chosen stays chosen.
    void SetChoices(const TChoices &choices);
    // Takes the entries that another list has just read.
    void ShareChoices(const TKeyCombo &read);

    // 0 = no choice.
    int Key() const { return currentData().toInt(); }
    void SetKey(int key);

    void showPopup() override;
    bool eventFilter(QObject *view, QEvent *event) override;

    QToolButton *btTabAux;

Q_SIGNALS:
    // The user chose another entry, or none.
    void KeyChosen(int key);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    bool TypesName(const QKeyEvent *key) const;
    int EntryFor(const QKeyEvent *letter, int current);
    bool MayOpenTable() const;
    void OpenTable();
    void Offer(const TChoices &choices, const QList<std::pair<QString, int>> &entries);

    TChoices m_choices;
    int m_offered = 0;  // the entries behind these are only in use
    QString m_typed;    // the beginning of a name
    quint64 m_typedAt = 0;
};

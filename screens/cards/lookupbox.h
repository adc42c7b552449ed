#pragma once

#include <QComboBox>
#include <QVariant>

// The SELECT of a pick list with the words for a column's codes, from its display format.
QString ChoicesOfWords(const QString &displayFormat);

// A pick list from a SELECT of two columns, the key and what the user reads. Typing finds the entries that
// contain the text.
class TLookupBox : public QComboBox
{
    Q_OBJECT

public:
    // Another list of the same window may have read the same entries.
    explicit TLookupBox(const QString &sql, QWidget *parent = nullptr, const TLookupBox *read = nullptr);

    // Null = nothing chosen.
    QVariant Key() const;
    void SetKey(const QVariant &key);
    // For conditions: any text may stand here.
    void SetFreeText() { m_freeText = true; }
    // Reads the entries again; the chosen one stays.
    void Reload();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    int Chosen() const;

    QString m_sql;
    bool m_freeText = false;
};

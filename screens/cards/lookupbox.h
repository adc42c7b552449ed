#pragma once

#include <QComboBox>
#include <QVariant>

// A pick list from a SELECT of two columns, the key and what the user reads. Typing finds the entries that
// contain the text.
class TLookupBox : public QComboBox
{
    Q_OBJECT

public:
    explicit TLookupBox(const QString &sql, QWidget *parent = nullptr);

    // Null = nothing chosen.
    QVariant Key() const;
    void SetKey(const QVariant &key);
    // For conditions: any text may stand here, and the key or the text of a chosen entry is the answer.
    void SetFreeText(bool byKey);
    QString Text() const;
    void SetText(const QString &text);
    // Reads the entries again; the chosen one stays.
    void Reload();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    int Chosen() const;

    QString m_sql;
    bool m_freeText = false;
    bool m_byKey = false;
};

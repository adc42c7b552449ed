#pragma once

#include "frame/data/condition.h"
#include "platform/database/dataset.h"

// Without case and accents, as the database compares texts.
QString FoldedText(const QString &text);

// What a user means by a text that he types for a column, wherever he types it. Whatever the column shows finds its
// rows: words without regard to case and accents, amounts as they are rounded, dates, words for codes, the numbers of
// documents and, with or without blanks, tax numbers.
class TTypedValue
{
public:
    // The last one takes "*" for any characters. A long text is only searched for words, whatever is asked.
    enum Match { Equal, AtLeast, AtMost, Begins, Contains, Like };

    // Nothing when no value of the column can be meant. An interval's end is told its beginning.
    static std::optional<TTypedValue> Read(const TField &column, const QString &text, Match match,
                                           const QDate &begin = {});

    // For the database. The expression gives the column's values; names of parameters begin with the given one.
    TCondition Where(const QString &expression, const QString &param) const;
    // The same for a value that is here.
    bool Matches(const QVariant &value) const;
    // What was understood, as the column shows it.
    const QString &Text() const { return m_text; }

    static bool HoldsTaxNumbers(const TField &column)
    {
        return column.name == "CONTRIBUINTE" || column.name.endsWith("NIF");
    }

private:
    TTypedValue(const TField &column, Match match, const QString &text) : m_column(column), m_match(match), m_text(text)
    {
    }
    bool ReadText(const QString &typed);
    bool ReadDay(const QString &typed, const QDate &begin);
    bool ReadNumberOfDoc(const QString &typed);
    bool ReadAmount(const QString &typed);
    bool ReadWhole(double number);
    void SetRange(const QVariant &from, const QVariant &to);
    bool InRange(const QVariant &value) const;
    bool HasLastDigits(qint64 digits) const;
    bool HasRange() const { return m_from.isValid() || m_to.isValid(); }

    TField m_column;
    Match m_match;
    QString m_text;
    QStringList m_parts;                 // all of them are sought in the column's plain text
    QStringList m_numbers;               // or one of them, where blanks do not count
    QVariant m_from;                     // values from here on
    QVariant m_to;                       // numbers up to here, dates before this one
    std::optional<qint64> m_lastDigits;  // of a document's number
};

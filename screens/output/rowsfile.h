#pragma once

#include "platform/database/dataset.h"

#include <memory>

// The kinds of file to which the rows of a list can be exported, each with Windows' or DOS' characters.
struct TRowsFormat
{
    enum Kind { Delimited, FixedWidth, DBase, Paradox };

    QString filter;  // as a file chooser shows it
    Kind kind;
    char separator = 0;
    bool dos = false;
};
const QList<TRowsFormat> &RowsFormats();

// Takes one row after the other. The file has its name only after Finish; without it nothing is left behind.
class TRowsFile
{
public:
    virtual ~TRowsFile() = default;

    // Raises EOutputError when the file cannot be made.
    static std::unique_ptr<TRowsFile> Create(const TRowsFormat &format, const QString &fileName,
                                             const std::vector<TField> &columns);

    // A value for each column.
    virtual void AddRow(const QVariantList &values) = 0;
    virtual void Finish() = 0;
    // Values that the format could not hold whole: texts too long for it or with characters that it lacks, times.
    int Changed() const { return m_changed; }

protected:
    TRowsFile(const TRowsFormat &format, const std::vector<TField> &columns) : m_format(format), m_columns(columns) {}

    // In the characters of the file, and no longer than it takes.
    QByteArray Encoded(const QString &text, qsizetype longest = -1);
    // The day of a date; a time behind it is lost.
    QDate DayOf(const QVariant &date);
    QByteArrayList FieldNames(qsizetype longest) const;

    const TRowsFormat m_format;
    const std::vector<TField> m_columns;

private:
    int m_changed = 0;
};

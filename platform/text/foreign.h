#pragma once

#include <QJsonDocument>
#include <QTextDocument>

// The way in for what others have written. A short text can take minutes and gigabytes to read or to show, and one may
// name files of this computer. Rich Text Format has a reader of its own (support/richtext/rtf.h) with the same limits.

// For a name or an address, which the database keeps as one line of Windows-1252: line breaks and other control
// characters become blanks, and letters that it lacks the plain ones (Ł L, ș s). Letters without a plain one stay.
QString ForeignLine(const QString &text);

// Null for what is no JSON, and for more values than any answer or file holds that the program knows.
QJsonDocument ReadForeignJson(const QByteArray &text);

// Counts what Qt takes long to lay out, a time that grows with the square of it: changes between left-to-right and
// right-to-left or between scripts within a paragraph, and marks over a single letter.
class TParagraphCost
{
public:
    // False once the paragraph, with this added, is too costly to show.
    bool Add(const QString &text);

private:
    int m_turns = 0;
    int m_scripts = 0;
    QChar::Script m_script = QChar::Script_Common;
    int m_marks = 0;
    std::optional<bool> m_rightToLeft = {};
};
// Of all paragraphs in the text.
bool IsCheapToShow(const QString &text);

// For a hint, which Qt would show as a page if it looks like one, with the files that it names.
QString PlainHint(const QString &text);

// A web page without what costs too much, for its text and formats. Its pictures are those that it carries in itself.
class TForeignPage : public QTextDocument
{
public:
    // Nothing when the page is beyond all measure.
    static std::unique_ptr<TForeignPage> Read(const QString &html, const QFont &font);

protected:
    QVariant loadResource(int type, const QUrl &name) override;

private:
    qint64 m_pixels = 0;
};

#pragma once

#include <QByteArray>

#include <optional>

struct TRtfToken
{
    enum Kind { End, Open, Close, Word, Text, Binary };

    Kind kind = End;
    QByteArray bytes = {};  // the name of a word, or the text in the document's code page
    std::optional<int> value = {};
};

// Takes rich text apart. Whatever the bytes are, it comes to their end.
class TRtfTokens
{
public:
    explicit TRtfTokens(const QByteArray &rtf) : m_rtf(rtf) {}

    TRtfToken Next();

private:
    char Peek() const { return m_at < m_rtf.size() ? m_rtf.at(m_at) : '\0'; }
    QByteArray Take(qsizetype length);
    TRtfToken Control();
    std::optional<int> Number();

    QByteArray m_rtf;
    qsizetype m_at = 0;
};

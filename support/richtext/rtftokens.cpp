/*
 * Cuts RTF into tokens, one for each call of Next. Braces and runs of text are dealt with there,
 * and whatever follows a backslash goes to Control. All the methods share the position m_at, which
 * only moves forward.
 */
#include "support/richtext/rtftokens.h"

static bool IsLetter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

static bool EndsText(char c)
{
    return c == '{' || c == '}' || c == '\\' || c == '\r' || c == '\n';
}

// Near the end it returns fewer bytes than asked for and moves on by just those, so a length too
// large does no harm.
QByteArray TRtfTokens::Take(qsizetype length)
{
    const QByteArray taken = m_rtf.mid(m_at, length);
    m_at += taken.size();
    return taken;
}

TRtfToken TRtfTokens::Next()
{
    // Bare line breaks only wrap the source and are no part of the text.
    while (Peek() == '\r' || Peek() == '\n')
        ++m_at;
    if (m_at >= m_rtf.size())
        return {};
    switch (Peek()) {
    case '{': ++m_at; return {TRtfToken::Open};
    case '}': ++m_at; return {TRtfToken::Close};
    case '\\': ++m_at; return Control();
    }
    const auto start = m_rtf.cbegin() + m_at;
    return {TRtfToken::Text, Take(std::find_if(start, m_rtf.cend(), EndsText) - start)};
}

TRtfToken TRtfTokens::Control()
{
    if (!IsLetter(Peek())) {
        const QByteArray symbol = Take(1);
        // Two hexadecimal digits stand for one byte: "\'41" gives "A".
        if (symbol == "'")
            return {TRtfToken::Text, QByteArray::fromHex(Take(2))};
        if (symbol == "\r" || symbol == "\n")
            return {TRtfToken::Word, "par"};
        return {symbol == "\\" || symbol == "{" || symbol == "}" ? TRtfToken::Text : TRtfToken::Word, symbol};
    }
    const auto start = m_rtf.cbegin() + m_at;
    const QByteArray name = Take(std::find_if_not(start, m_rtf.cend(), IsLetter) - start);
    const std::optional<int> value = Number();
    // One blank after a word belongs to the word; a second one is text.
    if (Peek() == ' ')
        ++m_at;
    // The bytes are taken by count, since braces and backslashes among them mean nothing.
    if (name == "bin")
        return {TRtfToken::Binary, Take(std::max(0, value.value_or(0)))};
    return {TRtfToken::Word, name, value};
}

std::optional<int> TRtfTokens::Number()
{
    const bool negative = Peek() == '-';
    if (negative)
        ++m_at;
    std::optional<int> value;
    // Stops at INT_MAX, so a long row of digits cannot overflow and the result can still be
    // negated. A minus without digits gives no value.
    for (; Peek() >= '0' && Peek() <= '9'; ++m_at)
        value = int(std::min<qint64>(qint64(value.value_or(0)) * 10 + (Peek() - '0'), INT_MAX));
    return value && negative ? -*value : value;
}

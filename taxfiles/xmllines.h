#pragma once

#include <QByteArray>
#include <QDateTime>

class QIODevice;

// Writes XML as the tax authority's files have it: one element a line, indented by two, lines ending in CR LF. It keeps
// no more than a buffer; a device that fails raises EOutputError.
class TXmlLines
{
public:
    enum Encoding { Windows1252, Utf8 };

    TXmlLines(QIODevice &device, Encoding encoding, int depth = 0)
        : m_device(device), m_encoding(encoding), m_depth(depth)
    {
    }

    // As it is given.
    void Line(const QString &text);
    // The element with what the work writes inside.
    template <class Work>
    void Element(const char *name, Work work)
    {
        Tag("<", name, m_depth++);
        work();
        Tag("</", name, --m_depth);
    }
    // A value that needs no escaping: a code or a number.
    void Value(const char *name, const QString &value);
    void Value(const char *name, qint64 number) { Value(name, QString::number(number)); }
    // Through FormatXMLText.
    void Text(const char *name, const QString &text, int maxLength, int minLength = 0);
    // The same with something else in place of an empty text; no element when that is empty too.
    void TextOr(const char *name, const QString &text, int maxLength, const QString &otherwise = {});
    void Amount(const char *name, long double amount, int decimals);
    // Without zeros at the end of its decimals.
    void Decimal(const char *name, long double number);
    void Date(const char *name, const QDate &date);
    void Moment(const char *name, const QDateTime &moment);

    // All that another writer has flushed to that device.
    void Append(QIODevice &written);
    void Flush();

private:
    void Tag(const char *opening, const char *name, int depth);
    void Add(const QString &text);
    void EndLine();

    QIODevice &m_device;
    Encoding m_encoding;
    int m_depth;
    QByteArray m_buffer;
};

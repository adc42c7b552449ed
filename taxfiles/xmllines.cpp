#include "taxfiles/xmllines.h"

#include "certification/text.h"
#include "platform/files/outputfile.h"
#include "platform/text/mask.h"
#include "platform/text/text1252.h"

static constexpr qsizetype BufferSize = 256 * 1024;

void TXmlLines::Add(const QString &text)
{
    m_buffer += m_encoding == Utf8 ? text.toUtf8() : ToAnsi(text);
}

void TXmlLines::EndLine()
{
    m_buffer += "\r\n";
    if (m_buffer.size() >= BufferSize)
        Flush();
}

void TXmlLines::Tag(const char *opening, const char *name, int depth)
{
    m_buffer.append(2 * depth, ' ').append(opening).append(name).append('>');
    EndLine();
}

void TXmlLines::Line(const QString &text)
{
    Add(text);
    EndLine();
}

void TXmlLines::Value(const char *name, const QString &value)
{
    m_buffer.append(2 * m_depth, ' ').append('<').append(name).append('>');
    Add(value);
    Tag("</", name, 0);
}

void TXmlLines::Text(const char *name, const QString &text, int maxLength, int minLength)
{
    Value(name, FormatXMLText(text, maxLength, minLength));
}

void TXmlLines::TextOr(const char *name, const QString &text, int maxLength, const QString &otherwise)
{
    QString value = FormatXMLText(text, maxLength);
    if (value.isEmpty())
        value = FormatXMLText(otherwise, maxLength);
    if (!value.isEmpty())
        Value(name, value);
}

void TXmlLines::Amount(const char *name, long double amount, int decimals)
{
    Value(name, QString::number(double(RoundDecimal(amount, decimals)), 'f', decimals));
}

void TXmlLines::Decimal(const char *name, long double number)
{
    // Few numbers have more than six, and rounding to so many is slow.
    const double rounded = double(RoundDecimal(number, 6));
    Value(name, QString::number(rounded == double(number) ? rounded : double(RoundDecimal(number, 12)), 'f',
                                QLocale::FloatingPointShortest));
}

void TXmlLines::Date(const char *name, const QDate &date)
{
    Value(name, date.toString(Qt::ISODate));
}

void TXmlLines::Moment(const char *name, const QDateTime &moment)
{
    Value(name, moment.date().toString(Qt::ISODate) + 'T' + moment.time().toString(Qt::ISODate));
}

void TXmlLines::Append(QIODevice &written)
{
    Flush();
    const qint64 size = written.size();
    written.seek(0);
    while (written.pos() < size) {
        m_buffer = written.read(BufferSize);
        if (m_buffer.isEmpty())
            throw EOutputError("Erro ao reler os dados exportados: " + written.errorString());
        Flush();
    }
}

void TXmlLines::Flush()
{
    if (m_device.write(m_buffer) != m_buffer.size())
        throw EOutputError("Erro ao escrever o ficheiro: " + m_device.errorString());
    m_buffer.truncate(0);
}

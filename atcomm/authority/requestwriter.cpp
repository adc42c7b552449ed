/*
 * Builds a request as one growing string. The constructor opens the root element and declares its
 * namespace, the writing methods append in the order of the calls, and Request closes the root
 * only in the copy it returns. Text escapes what it is given; Value writes it as it stands.
 */
#include "atcomm/authority/requestwriter.h"

#include "certification/text.h"

QString EscaparXML(const QString &text, int maxLength)
{
    return FormatXMLText(QString(text).replace('\n', ' '), maxLength);
}

TRequestWriter::TRequestWriter(const QString &request, const QString &nameSpace, Inner inner)
    : m_request("doc:" + request)
    , m_prefix(inner == Qualified ? "doc:" : "")
    , m_text('<' + m_request + " xmlns:doc=\"" + nameSpace + "\">\r\n")
{
}

void TRequestWriter::Value(const QString &name, const QString &value)
{
    m_text += '<' + m_prefix + name + '>' + value + "</" + m_prefix + name + ">\r\n";
}

void TRequestWriter::Text(const QString &name, const QString &text, int maxLength, const QString &otherwise)
{
    // The text is judged after trimming, so one of blanks alone also gives way to the substitute.
    // That one is written unescaped and uncut.
    if (const QString escaped = EscaparXML(text, maxLength); !escaped.isEmpty())
        Value(name, escaped);
    else if (!otherwise.isEmpty())
        Value(name, otherwise);
}

void TRequestWriter::Amount(const QString &name, long double amount)
{
    Value(name, FormatFloatDot(amount, 2));
}

void TRequestWriter::Date(const QString &name, const QDate &date)
{
    Value(name, date.toString(Qt::ISODate));
}

void TRequestWriter::Moment(const QString &name, const QDateTime &moment)
{
    Value(name, moment.toString("yyyy-MM-ddTHH:mm:ss"));
}

QByteArray TRequestWriter::Request() const
{
    return (m_text + "</" + m_request + ">\r\n").toUtf8();
}

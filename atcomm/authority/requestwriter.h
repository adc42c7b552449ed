#pragma once

#include <QDateTime>
#include <QString>

// A text as it stands in a request: on one line, trimmed, cut and then escaped.
QString EscaparXML(const QString &text, int maxLength);

// Writes the element inside the SOAP body of a request, every tag or value on a line of its own.
class TRequestWriter
{
public:
    // Whether the service's description wants the inner elements in its namespace too.
    enum Inner { Qualified, Unqualified };

    TRequestWriter(const QString &request, const QString &nameSpace, Inner inner);

    // The element with what the work writes inside.
    template <class Work>
    void Element(const QString &name, Work work)
    {
        m_text += '<' + m_prefix + name + ">\r\n";
        work();
        m_text += "</" + m_prefix + name + ">\r\n";
    }
    // A value that needs no escaping: a code or a number.
    void Value(const QString &name, const QString &value);
    // With something else in place of an empty text; no element when that is empty too.
    void Text(const QString &name, const QString &text, int maxLength, const QString &otherwise = {});
    void Amount(const QString &name, long double amount);
    void Date(const QString &name, const QDate &date);
    void Moment(const QString &name, const QDateTime &moment);

    // The whole, in UTF-8.
    QByteArray Request() const;

private:
    QString m_request;
    QString m_prefix;
    QString m_text;
};

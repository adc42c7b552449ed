#pragma once

#include <QDate>
#include <QString>

// The text of an element: trimmed, without control characters, cut and then escaped.
QString CIUSText(const QString &text, int maxLength, const QString &otherwise = "NA");

// UBL as the platforms take it: one tag or simple element a line, without indentation, lines ending in CR LF. Names are
// given without their prefix: groups get "cac:", simple elements "cbc:".
class TUblText
{
public:
    // As it is given.
    void Line(const QString &text) { m_bytes += text.toUtf8() + "\r\n"; }
    // The group with what the work writes inside.
    template <class Work>
    void Group(const QString &name, Work work)
    {
        Line("<cac:" + name + '>');
        work();
        Line("</cac:" + name + '>');
    }
    // A value that is escaped already, or needs none.
    void Value(const QString &name, const QString &value, const QString &attributes = {});
    // Through CIUSText.
    void Text(const QString &name, const QString &text, int maxLength) { Value(name, CIUSText(text, maxLength)); }
    void Date(const QString &name, const QDate &date) { Value(name, date.toString(Qt::ISODate)); }
    void Amount(const QString &name, long double amount, int decimals = 2);
    void VATScheme();

    const QByteArray &Utf8() const { return m_bytes; }

private:
    QByteArray m_bytes;
};

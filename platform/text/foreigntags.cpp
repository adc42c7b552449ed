/*
 * Copies a page from front to back and writes each tag anew in one uniform spelling. Write takes
 * the text up to the next "<" as it is and leaves the rest to TakeTag, which reads the name and
 * its attributes or passes a remark on to TakeRemark. All of them share m_at, which only moves
 * forward, and Write and its helpers add to m_page what is kept.
 */
#include "platform/text/foreigntags.h"

#include <QRegularExpression>

namespace {

class TTagWriter
{
public:
    explicit TTagWriter(const QString &html) : m_html(html) {}

    QString Write()
    {
        while (m_at < m_html.size()) {
            const qsizetype tag = EndOf('<');
            m_page += Until(tag);
            if (tag < m_html.size())
                TakeTag();
        }
        return m_page;
    }

private:
    bool Follows(QStringView text) const { return QStringView(m_html).sliced(m_at).startsWith(text); }
    // The end of the page when nothing is found, so an unclosed tag, quote or remark runs to the
    // end instead of failing.
    qsizetype EndOf(QStringView text) const
    {
        const qsizetype found = m_html.indexOf(text, m_at, Qt::CaseInsensitive);
        return found < 0 ? m_html.size() : found;
    }
    qsizetype EndOf(QChar character) const { return EndOf(QStringView(&character, 1)); }
    QString Until(qsizetype end)
    {
        const QString text = m_html.mid(m_at, end - m_at);
        m_at = end;
        return text;
    }
    // Never beyond the end, because Follows slices the page at m_at.
    void Skip(qsizetype characters) { m_at = std::min(m_at + characters, m_html.size()); }
    void SkipSpace()
    {
        while (m_at < m_html.size() && m_html[m_at].isSpace())
            ++m_at;
    }

    // As it is written, with its entities.
    QString TakeWord()
    {
        for (const QChar quote : {'"', '\''}) {
            if (!Follows(QStringView(&quote, 1)))
                continue;
            Skip(1);
            const QString word = Until(EndOf(quote));
            Skip(1);
            return word;
        }
        // A slash ends the word only directly before ">": "br/>" gives "br", while "a/b" stays
        // whole.
        const qsizetype start = m_at;
        while (m_at < m_html.size() && !m_html[m_at].isSpace() && !QStringView(u"<>=").contains(m_html[m_at])
               && !Follows(u"/>"))
            ++m_at;
        return m_html.mid(start, m_at - start);
    }

    static bool IsPlain(const QString &name)
    {
        // Names are in lower case by now. An empty name does not match either, so its tag or
        // attribute is dropped.
        static const QRegularExpression plain("^[a-z0-9:_-]+$");
        return plain.match(name).hasMatch();
    }

    void TakeTag()
    {
        Skip(1);
        SkipSpace();
        if (Follows(u"!"))
            return TakeRemark();
        const bool closes = Follows(u"/");
        Skip(closes);
        const QString name = TakeWord().toLower();
        QString attributes;
        bool carried = false;
        while (!closes && TakeAttribute(attributes, carried)) {
        }
        const qsizetype end = EndOf('>');
        // TakeAttribute stops at a slash without taking it, so it is still found here.
        const bool isEmpty = QStringView(m_html).sliced(m_at, end - m_at).contains('/');
        m_at = end;
        Skip(1);
        // The rules are jumped over as a whole, since they may contain "<". The closing tag is
        // read next and dropped by its name.
        if (name == "style" && !closes)
            m_at = EndOf(u"</style");
        else if (IsPlain(name) && name != "style" && name != "link" && (name != "img" || carried))
            m_page += (closes ? "</" : "<") + name + attributes + (isEmpty ? " />" : ">");
    }

    // A page from the clipboard is the part between two remarks, wherever they stand.
    void TakeRemark()
    {
        for (const QString remark : {"!--StartFragment-->", "!--EndFragment-->"}) {
            if (Follows(remark))
                m_page += '<' + remark;
        }
        const QStringView end = Follows(u"!--") ? u"-->" : u">";
        // Both lengths fit what stands in front: three characters for "!--", one for "!".
        Skip(end.size());
        m_at = EndOf(end);
        Skip(end.size());
    }

    // False behind the last one.
    bool TakeAttribute(QString &attributes, bool &carried)
    {
        SkipSpace();
        if (m_at == m_html.size() || Follows(u">") || Follows(u"/"))
            return false;
        const QString name = TakeWord().toLower();
        SkipSpace();
        // An attribute without a value gets this one: "<td colspan=9 nowrap>" becomes "<td
        // nowrap="1">".
        QString value = "1";
        if (Follows(u"=")) {
            Skip(1);
            SkipSpace();
            value = TakeWord();
        } else if (name.isEmpty()) {
            // Nothing readable stands here, such as another "<". Going on would loop without
            // moving.
            return false;
        }
        // True all the same: the attribute is left out, but others may follow.
        if (!IsPlain(name) || name == "colspan" || name == "rowspan")
            return true;
        carried |= name == "src" && value.startsWith("data:");
        // "&" stays as it is, because the value still has its entities and would otherwise be
        // escaped twice.
        attributes += ' ' + name + "=\"" + value.replace('"', "&quot;").replace('<', "&lt;") + '"';
        return true;
    }

    // Only a reference: the page must outlive the writer.
    const QString &m_html;
    qsizetype m_at = 0;
    QString m_page;
};

}  // namespace

QString WithPlainTags(const QString &html)
{
    return TTagWriter(html).Write();
}

#include "support/richtext/rtf.h"

#include "platform/text/text1252.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QTextBlock>
#include <QTextDocument>

namespace {

QByteArray Word(const char *name, qint64 value)
{
    return '\\' + QByteArray(name) + QByteArray::number(value);
}

QByteArray Escaped(const QString &text)
{
    QByteArray rtf;
    for (const QChar c : text) {
        if (c == '\\' || c == '{' || c == '}')
            rtf.append('\\').append(c.toLatin1());
        else if (c == '\t')
            rtf += "\\tab ";
        else if (c == QChar::LineSeparator)
            rtf += "\\line ";
        else if (c >= ' ' && c <= '~')
            rtf += c.toLatin1();
        else if (c > '~' && FirstForeignCharacter(c).isEmpty())
            rtf += "\\'" + ToAnsi(c).toHex();
        else if (c > '~')
            rtf += Word("u", qint16(c.unicode())) + '?';
    }
    return rtf;
}

// A device-independent bitmap: what a bitmap file holds behind its own header.
QByteArray BitmapToRtf(const QImage &picture, const QTextImageFormat &format)
{
    constexpr int FileHeader = 14;
    constexpr int BytesPerLine = 64;
    QImage opaque(picture.size(), QImage::Format_RGB32);
    opaque.fill(Qt::white);
    // Painting over white settles how transparent parts look, as RGB32 keeps no alpha. The painter
    // is a temporary and has finished before the image is saved.
    QPainter(&opaque).drawImage(opaque.rect(), picture);
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    opaque.save(&file, "BMP");

    // The size in the format counts when both sides are given; otherwise the picture keeps its
    // own.
    const QSize shown =
        format.width() > 0 && format.height() > 0 ? QSizeF(format.width(), format.height()).toSize() : picture.size();
    QByteArray rtf = "{\\pict\\dibitmap0" + Word("picw", picture.width()) + Word("pich", picture.height())
                     + Word("picwgoal", qint64(shown.width()) * TwipsPerPixel)
                     + Word("pichgoal", qint64(shown.height()) * TwipsPerPixel);
    const QByteArray digits = file.data().mid(FileHeader).toHex().toUpper();
    rtf += ' ';
    for (qsizetype at = 0; at < digits.size(); at += 2 * BytesPerLine)
        rtf.append("\r\n").append(digits.mid(at, 2 * BytesPerLine));
    return rtf + '}';
}

class TRtfWriter
{
public:
    explicit TRtfWriter(const QTextDocument &document) : m_document(document) {}

    // Both limits are document positions. A run at 10 holding abcdefgh, with from 12 and to 15, is
    // cut to its first 5 characters and then loses 2, which leaves cde. A block that starts
    // exactly at the end still yields its paragraph words, without text.
    QByteArray Write(int from, int to)
    {
        QByteArray body;
        for (QTextBlock block = m_document.findBlock(from); block.isValid() && block.position() <= to;
             block = block.next()) {
            if (!body.isEmpty())
                body += "\\par\r\n";
            body += ParagraphWords(block);
            for (auto part = block.begin(); !part.atEnd(); ++part) {
                const QTextFragment run = part.fragment();
                const QString text = run.text().left(std::max(0, to - run.position()));
                body += Run(text.mid(std::max(0, from - run.position())), run.charFormat());
            }
        }
        return "{\\rtf1\\ansi\\ansicpg1252\\deff0\\uc1" + Tables() + "\r\n" + body + "\\par\r\n}";
    }

private:
    template <class T>
    static qsizetype IndexIn(QList<T> &table, const T &entry)
    {
        if (!table.contains(entry))
            table << entry;
        return table.indexOf(entry);
    }

    static QByteArray ParagraphWords(const QTextBlock &block)
    {
        const Qt::Alignment alignment = block.blockFormat().alignment();
        const QByteArray words = alignment & Qt::AlignHCenter   ? "\\pard\\qc"
                                 : alignment & Qt::AlignRight   ? "\\pard\\qr"
                                 : alignment & Qt::AlignJustify ? "\\pard\\qj"
                                                                : "\\pard\\ql";
        if (!block.textList())
            return words + ' ';
        // The \pntext group shows the bullet in readers that do not know \pn. Numbered lists get a
        // bullet too.
        return words + "{\\pntext\\bullet\\tab}{\\*\\pn\\pnlvlblt\\pnindent0{\\pntxtb\\bullet}}\\fi-200\\li200 ";
    }

    QByteArray CharacterWords(const QTextCharFormat &format)
    {
        const QFont font = format.font().resolve(m_document.defaultFont());
        // A font set in pixels has no point size. At 96 dots per inch 16 pixels make 12 points,
        // and \fs counts half-points, so the word becomes \fs24.
        const double points = font.pointSizeF() > 0 ? font.pointSizeF() : font.pixelSize() * 0.75;
        const QColor color = format.hasProperty(QTextFormat::ForegroundBrush) ? format.foreground().color() : Qt::black;
        // Colour 0 is the reader's own.
        return Word("f", IndexIn(m_fonts, font.family())) + Word("fs", qRound(points * 2))
               + Word("cf", IndexIn(m_colors, color.rgb()) + 1) + (font.bold() ? "\\b" : "")
               + (font.italic() ? "\\i" : "") + (font.underline() ? "\\ul" : "") + (font.strikeOut() ? "\\strike" : "");
    }

    QByteArray Run(const QString &text, const QTextCharFormat &format)
    {
        if (text.isEmpty())
            return {};
        // Equal pictures side by side share one fragment with a placeholder character for each, so
        // the bitmap is repeated by the length of the text.
        if (format.isImageFormat()) {
            const QImage picture = PictureOf(m_document, format.toImageFormat());
            return picture.isNull() ? QByteArray() : BitmapToRtf(picture, format.toImageFormat()).repeated(text.size());
        }
        const QByteArray run = '{' + CharacterWords(format) + ' ' + Escaped(text) + '}';
        if (format.anchorHref().isEmpty())
            return run;
        // The address stands between quotes inside the field instruction, so a quote in it is
        // written as %22.
        return "{\\field{\\*\\fldinst HYPERLINK \"" + Escaped(format.anchorHref().replace('"', "%22")) + "\"}{\\fldrslt"
               + run + "}}";
    }

    QByteArray Tables() const
    {
        QByteArray tables = "{\\fonttbl";
        // A semicolon ends a name in the font table, so it is taken out of the family name.
        for (qsizetype i = 0; i < m_fonts.size(); ++i)
            tables += '{' + Word("f", i) + "\\fnil\\fcharset0 " + Escaped(QString(m_fonts[i]).remove(';')) + ";}";
        tables += "}{\\colortbl;";
        for (const QRgb color : m_colors)
            tables += Word("red", qRed(color)) + Word("green", qGreen(color)) + Word("blue", qBlue(color)) + ';';
        return tables + '}';
    }

    const QTextDocument &m_document;
    // The default font comes first because \deff0 in the header refers to entry 0.
    QStringList m_fonts{m_document.defaultFont().family()};
    QList<QRgb> m_colors;
};

}  // namespace

QByteArray WriteRtf(const QTextDocument &document, int from, int to)
{
    return TRtfWriter(document).Write(from, to);
}

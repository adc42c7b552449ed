/*
 * Measures, breaks and paints text so that a line has the same width on screen, on paper and in a
 * PDF file. TReportFont enlarges its font by Scale, turns hinting and kerning off and remembers
 * the advance of each letter. Width, Break and Cut add up these advances, and Paint puts the
 * glyphs at the same sums, so a text that was measured to fit also fits when painted. The
 * functions at the end fold text for searching and read numbers back from the form in which they
 * are shown.
 */
#include "platform/paper/reporttext.h"

#include <QFontInfo>
#include <QFontMetricsF>
#include <QGlyphRun>
#include <QLocale>
#include <QPainter>
#include <QRegularExpression>

#include <memory>
#include <vector>

static QFont PaintedFont(const QFont &font)
{
    QFont painted = font;
    // Where the heavy face is missing its name would be answered by a thin one.
    if (font.family() == "Arial Black" && QFontInfo(font).family() != font.family()) {
        painted.setFamily("Arial");
        painted.setWeight(QFont::Bold);
    }
    const double points = font.pointSizeF();
    // A size of 12 points is 16 pixels at 96 dpi. A font that was set in pixels has no point size
    // and gives -1 here, so its pixel size is used.
    const double pixels = points > 0 ? points * 96 / 72 : font.pixelSize();
    // Pixel sizes are whole numbers; rounding after the enlargement loses less than rounding
    // before it.
    painted.setPixelSize(std::max(1, qRound(pixels * TReportFont::Scale)));
    painted.setHintingPreference(QFont::PreferNoHinting);
    // With kerning the width of a text would no longer be the sum of its letters.
    painted.setKerning(false);
    return painted;
}

TReportFont::TReportFont(const QFont &font) : m_source(font), m_painted(PaintedFont(font))
{
    m_raw = QRawFont::fromFont(m_painted);
    const QFontMetricsF metrics(m_painted);
    // Measured on the enlarged font and divided back into the page unit.
    m_ascent = metrics.ascent() / Scale;
    m_lineHeight = metrics.height() / Scale;
}

const TReportFont &TReportFont::Of(const QFont &font)
{
    // Fonts are never removed, and each is held by its own pointer, so a returned reference stays
    // valid while the list grows. Styles of pages can therefore keep the address.
    static std::vector<std::unique_ptr<TReportFont>> fonts;
    // Copies of one QFont are recognised by their shared data; the full comparison follows if no
    // font shares it.
    for (const auto &known : fonts) {
        if (known->m_source.isCopyOf(font))
            return *known;
    }
    for (const auto &known : fonts) {
        if (known->m_source == font)
            return *known;
    }
    fonts.push_back(std::make_unique<TReportFont>(font));
    return *fonts.back();
}

const TReportFont::TLetter &TReportFont::Letter(QChar character) const
{
    TLetter &letter = character.unicode() < m_latin.size() ? m_latin[character.unicode()] : m_others[character];
    // A negative advance marks a letter that was not measured yet. The glyph becomes 0 when the
    // font lacks the letter, and Paint looks for that.
    if (letter.advance < 0) {
        letter.glyph = m_raw.glyphIndexesForString(QString(character)).value(0);
        letter.advance = float(QFontMetricsF(m_painted).horizontalAdvance(character) / Scale);
    }
    return letter;
}

// Qt draws the underline and the strike-through of a glyph run at the painter's origin, wherever the run stands.
static void PaintStrokes(QPainter &painter, const QFont &font, const QPointF &baseline, double width)
{
    const QFontMetricsF metrics(font);
    const QLineF along(baseline, baseline + QPointF(width, 0));
    const QPen pen = painter.pen();
    painter.setPen(QPen(pen.color(), metrics.lineWidth(), Qt::SolidLine, Qt::FlatCap));
    if (font.underline())
        painter.drawLine(along.translated(0, metrics.underlinePos() + metrics.lineWidth() / 2));
    if (font.strikeOut())
        painter.drawLine(along.translated(0, -metrics.strikeOutPos()));
    // Put back because TReportPages::Paint does not set the pen again for the next line of the
    // same style.
    painter.setPen(pen);
}

void TReportFont::Paint(QPainter &painter, const QPointF &baseline, const QString &line) const
{
    QList<quint32> glyphs(line.size());
    QList<QPointF> places(line.size());
    double x = 0;
    for (qsizetype i = 0; i < line.size(); ++i) {
        const TLetter &letter = Letter(line[i]);
        if (letter.glyph == 0) {
            // Qt finds another font for what this one lacks.
            painter.setFont(m_painted);
            // One missing glyph hands the whole line to Qt, because a glyph run holds a single
            // font.
            painter.drawText(baseline, line);
            return;
        }
        glyphs[i] = letter.glyph;
        places[i] = QPointF(x, 0);
        // The painter works in enlarged units here, while the advance is in page units.
        x += letter.advance * Scale;
    }
    QGlyphRun run;
    run.setRawFont(m_raw);
    run.setGlyphIndexes(glyphs);
    run.setPositions(places);
    painter.drawGlyphRun(baseline, run);
    if (m_painted.underline() || m_painted.strikeOut())
        PaintStrokes(painter, m_painted, baseline, x);
}

double TReportFont::Width(QStringView text) const
{
    double width = 0;
    for (const QChar character : text)
        width += Letter(character).advance;
    return width;
}

// Widths are sums of rounded floats: a text must fit a box that was made from its own width.
static constexpr double Tolerance = 0.01;

// Fills each line with as many whole words as fit. With letters and blanks 10 wide and a width of
// 35, "ab cd" reaches 40 at the c, goes back behind the blank and gives "ab" and "cd", the second
// joined as NextWord. An empty paragraph gives one empty line.
std::vector<TBrokenLine> TReportFont::Break(const QString &paragraph, double width) const
{
    std::vector<TBrokenLine> lines;
    TBrokenLine::Joint joint = TBrokenLine::NewText;
    QStringView rest = paragraph;
    while (true) {
        double used = 0;
        qsizetype fits = 0;
        qsizetype afterWord = 0;
        for (; fits < rest.size(); ++fits) {
            used += Letter(rest[fits]).advance;
            // A blank may hang over the edge.
            if (used > width + Tolerance && rest[fits] != ' ')
                break;
            // A date or a postal code stays in one piece.
            const bool beforeDigit = fits + 1 < rest.size() && rest[fits + 1].isDigit();
            // A run of blanks moves this along, so it stays with the line before and the next line
            // begins with a word.
            if (rest[fits] == ' ' || (rest[fits] == '-' && !beforeDigit))
                afterWord = fits + 1;
        }
        // Without a width nothing would ever fit, so the rest stays in one line.
        if (fits == rest.size() || width <= 0) {
            lines.push_back({rest.toString(), joint});
            return lines;
        }
        // A word longer than the line is cut where the room ends. At least one letter is taken, or
        // the loop would not end.
        const qsizetype cut = afterWord > 0 ? afterWord : std::max<qsizetype>(1, fits);
        QStringView line = rest.first(cut);
        while (line.endsWith(' '))
            line.chop(1);
        lines.push_back({line.toString(), joint});
        // If blanks were dropped, the next line starts a new word; after a hyphen or inside a
        // word, it continues the same one.
        joint = line.size() < cut ? TBrokenLine::NextWord : TBrokenLine::SameWord;
        rest = rest.sliced(cut);
    }
}

QStringList TReportFont::Wrap(const QString &paragraph, double width) const
{
    QStringList lines;
    for (const TBrokenLine &line : Break(paragraph, width))
        lines << line.text;
    return lines;
}

QString TReportFont::Cut(const QString &line, double width) const
{
    if (Width(line) <= width + Tolerance)
        return line;
    const QChar ellipsis(0x2026);
    // The ellipsis is paid for first. With all letters 10 wide and a width of 45, "abcdef" keeps
    // three letters and ends at 40. When not even the ellipsis fits, it is returned alone.
    double used = Letter(ellipsis).advance;
    qsizetype fits = 0;
    while (fits < line.size() && (used += Letter(line[fits]).advance) <= width + Tolerance)
        ++fits;
    return line.first(fits) + ellipsis;
}

QString FoldForSearch(const QString &text)
{
    QString folded = text;
    for (QChar &character : folded) {
        // The first part of a decomposition is the base letter: "Á" gives "A" and then "a". One
        // character always replaces one, which Find needs for its offsets.
        const QString parts = character.unicode() < 0x80 ? QString() : character.decomposition();
        character = (parts.isEmpty() ? character : parts[0]).toLower();
    }
    return folded;
}

std::optional<double> ReadShownNumber(QStringView text)
{
    text = text.trimmed();
    const bool percent = text.endsWith('%');
    if (percent)
        text = text.chopped(1).trimmed();
    const QLocale locale;
    const QString group = locale.groupSeparator();
    QString digits = text.toString();
    // A grouping blank has many forms.
    if (group.trimmed().isEmpty())
        digits.replace(' ', group).replace(QChar(0xa0), group).replace(QChar(0x202f), group);
    // Groups must have three digits, and a leading zero is allowed only for 0 itself, so "007"
    // stays a text and is not read as 7.
    static const QRegularExpression plain(R"(^[-+]?(0|[1-9]\d*|[1-9]\d{0,2}(G\d{3})+)(P\d+)?$)");
    // The separators become letters, so that one pattern serves all locales. With a point for
    // groups and a comma for decimals, "1.234,5 %" becomes "1G234P5", then 1234.5, and as a
    // percentage 12.345.
    digits.replace(group, "G").replace(locale.decimalPoint(), "P");
    if (!plain.match(digits).hasMatch())
        return {};
    const double value = digits.remove('G').replace('P', '.').toDouble();
    return percent ? value / 100 : value;
}

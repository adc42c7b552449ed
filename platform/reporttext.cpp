/*
 * Measures letters in an enlarged, unhinted copy of a font and lays out lines from the sums.
 * PaintedFont makes the copy, the constructor takes the heights from it, and Advance measures a
 * letter once and keeps the result for Width, Wrap and Cut. Of shares these results among equal
 * fonts. Apart from that, two functions fold text for a search and read shown numbers back.
 */
#include "platform/reporttext.h"

#include <QFontInfo>
#include <QFontMetricsF>
#include <QLocale>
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
    // A font sized in pixels has -1 points, so its pixels are taken instead. 12 points are 16
    // pixels at 96 per inch, thus 160 in the enlarged font.
    const double points = font.pointSizeF();
    const double pixels = points > 0 ? points * 96 / 72 : font.pixelSize();
    painted.setPixelSize(std::max(1, qRound(pixels * TReportFont::Scale)));
    painted.setHintingPreference(QFont::PreferNoHinting);
    painted.setKerning(false);
    // Any letter spacing keeps "fi" from becoming one sign, which a search in a PDF file would not find.
    painted.setLetterSpacing(QFont::AbsoluteSpacing, 0.02);
    return painted;
}

TReportFont::TReportFont(const QFont &font) : m_source(font), m_painted(PaintedFont(font))
{
    const QFontMetricsF metrics(m_painted);
    m_ascent = metrics.ascent() / Scale;
    m_lineHeight = metrics.height() / Scale;
    // Below zero means not measured yet, as 0 is a possible width.
    m_latin.fill(-1);
}

const TReportFont &TReportFont::Of(const QFont &font)
{
    static std::vector<std::unique_ptr<TReportFont>> fonts;
    // The quick test for a shared copy comes first, the comparison of attributes second. Entries
    // are never removed and lie behind pointers, so a reference handed out stays valid when the
    // list grows.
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

double TReportFont::Advance(QChar character) const
{
    if (character.unicode() >= m_latin.size()) {
        const auto known = m_others.constFind(character);
        if (known != m_others.constEnd())
            return *known;
        return *m_others.insert(character, float(QFontMetricsF(m_painted).horizontalAdvance(character) / Scale));
    }
    float &advance = m_latin[character.unicode()];
    if (advance < 0)
        advance = float(QFontMetricsF(m_painted).horizontalAdvance(character) / Scale);
    return advance;
}

double TReportFont::Width(QStringView text) const
{
    double width = 0;
    for (const QChar character : text)
        width += Advance(character);
    return width;
}

// Widths are sums of rounded floats: a text must fit a box that was made from its own width.
static constexpr double Tolerance = 0.01;

QStringList TReportFont::Wrap(const QString &paragraph, double width) const
{
    QStringList lines;
    QStringView rest = paragraph;
    // With letters 1 wide and a width of 4, "ab cd" overflows at "d". The last break is after the
    // blank, so the lines are "ab" and "cd". An empty paragraph gives one empty line.
    while (true) {
        double used = 0;
        qsizetype fits = 0;
        qsizetype afterWord = 0;
        for (; fits < rest.size(); ++fits) {
            used += Advance(rest[fits]);
            // A blank may hang over the edge.
            if (used > width + Tolerance && rest[fits] != ' ')
                break;
            if (rest[fits] == ' ' || rest[fits] == '-')
                afterWord = fits + 1;
        }
        if (fits == rest.size())
            return lines << rest.toString();
        // A word longer than the line is parted where it overflows. At least one letter is taken,
        // or a width below one letter would loop for ever.
        const qsizetype cut = afterWord > 0 ? afterWord : std::max<qsizetype>(1, fits);
        QStringView line = rest.first(cut);
        while (line.endsWith(' '))
            line.chop(1);
        lines << line.toString();
        rest = rest.sliced(cut);
    }
}

QString TReportFont::Cut(const QString &line, double width) const
{
    if (Width(line) <= width + Tolerance)
        return line;
    const QChar ellipsis(0x2026);
    // The ellipsis gets its room first: with signs 1 wide and a width of 4, "abcdef" keeps "abc"
    // before it.
    double used = Advance(ellipsis);
    qsizetype fits = 0;
    while (fits < line.size() && (used += Advance(line[fits])) <= width + Tolerance)
        ++fits;
    return line.first(fits) + ellipsis;
}

QString FoldForSearch(const QString &text)
{
    QString folded = text;
    // The length stays the same, so a position found here also holds in the original. "É"
    // decomposes into "E" and its accent, of which "e" is left.
    for (QChar &character : folded) {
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
    static const QRegularExpression plain(R"(^[-+]?(0|[1-9]\d*|[1-9]\d{0,2}(G\d{3})+)(P\d+)?$)");
    // With a grouping point and a decimal comma, "1.234,50" becomes "1G234P50" and is read as
    // 1234.5. "1.23" becomes "1G23" and is refused, as a group needs three digits.
    digits.replace(group, "G").replace(locale.decimalPoint(), "P");
    if (!plain.match(digits).hasMatch())
        return {};
    const double value = digits.remove('G').replace('P', '.').toDouble();
    return percent ? value / 100 : value;
}

#pragma once

#include <QFont>
#include <QHash>
#include <QRawFont>
#include <QString>

#include <array>
#include <optional>
#include <vector>

class QPainter;

// A line of a text that was broken.
struct TBrokenLine
{
    enum Joint : quint8 { NewText, NewLine, NextWord, SameWord };

    QString text;
    Joint joint;  // with the line above
};

// A font as reports measure and paint it: without hinting and kerning, so that a text is equally wide on the screen, on
// paper and in a PDF file. Lengths are in 1/96 inch.
class TReportFont
{
public:
    // Fonts are painted this many times larger on a canvas scaled down by as much: Qt rounds font sizes to pixels.
    static constexpr int Scale = 10;

    explicit TReportFont(const QFont &font);
    static const TReportFont &Of(const QFont &font);

    const QFont &Source() const { return m_source; }
    const QFont &Painted() const { return m_painted; }
    double Ascent() const { return m_ascent; }
    double LineHeight() const { return m_lineHeight; }
    double Width(QStringView text) const;

    // A paragraph broken between words into lines of that width, if there is one; a longer word is parted.
    std::vector<TBrokenLine> Break(const QString &paragraph, double width) const;
    QStringList Wrap(const QString &paragraph, double width) const;
    // As much of a line as fits, with an ellipsis in place of the rest.
    QString Cut(const QString &line, double width) const;

    // Paints a line whose baseline begins there, in the enlarged scale. Letter beside letter, without Qt's text layout:
    // twice as fast, and "fi" never becomes one sign, which a search in a PDF file would not find.
    void Paint(QPainter &painter, const QPointF &baseline, const QString &line) const;

private:
    struct TLetter
    {
        quint32 glyph = 0;  // 0 = the font lacks it
        float advance = -1;
    };
    const TLetter &Letter(QChar character) const;

    QFont m_source;
    QFont m_painted;
    double m_ascent;
    double m_lineHeight;
    QRawFont m_raw;
    mutable std::array<TLetter, 256> m_latin;
    mutable QHash<QChar, TLetter> m_others;
};

// Lower case without accents, letter for letter: the form in which texts are compared by a search.
QString FoldForSearch(const QString &text);

// A number written with the locale's separators ("1.234,50", "-3", "23 %"); codes with leading zeros are none.
std::optional<double> ReadShownNumber(QStringView text);

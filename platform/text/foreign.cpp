#include "platform/text/foreign.h"

#include "platform/text/foreigntags.h"
#include "platform/text/text1252.h"

#include <QBuffer>
#include <QImage>
#include <QImageReader>
#include <QRegularExpression>
#include <QTextBlock>

// What the database can hold in the place of a character, or the character.
static QString Storable(char32_t character)
{
    const QString original = QString::fromUcs4(&character, 1);
    if (FirstForeignCharacter(original).isEmpty())
        return original;
    // Those that Unicode takes for letters of their own, not for others with a mark.
    static const QString unmarked = "ĐđĦħıŁłŊŋŦŧẞ‐‑‒―−";
    static const QString plain = "DdHhiLlNnTtß-----";
    if (const qsizetype at = unmarked.indexOf(original); at >= 0)
        return plain.mid(at, 1);
    QString letters = original.normalized(QString::NormalizationForm_KD);
    letters.removeIf([](QChar c) { return c.isMark() || c.category() == QChar::Other_Format; });
    return FirstForeignCharacter(letters).isEmpty() ? letters : original;
}

// Normalising takes a time that grows with the square of the marks over a letter.
static QString WithFewMarks(const QString &text)
{
    constexpr int MostMarks = 8;
    int marks = 0;
    QList<uint> characters = text.toUcs4();
    characters.removeIf([&marks](char32_t c) {
        marks = QChar::isMark(c) ? marks + 1 : 0;
        return marks > MostMarks;
    });
    return QString::fromUcs4(reinterpret_cast<const char32_t *>(characters.constData()), characters.size());
}

QString ForeignLine(const QString &text)
{
    QString line;
    bool afterBreak = false;
    for (const char32_t character : WithFewMarks(text).normalized(QString::NormalizationForm_C).toUcs4()) {
        const bool breaks = QChar::category(character) == QChar::Other_Control || character == QChar::LineSeparator
                            || character == QChar::ParagraphSeparator;
        // A break with its indentation is one blank.
        if (breaks && !line.endsWith(' '))
            line += ' ';
        afterBreak = breaks || (afterBreak && character == ' ');
        if (!afterBreak)
            line += Storable(character);
    }
    return line.trimmed();
}

// In two bytes of text stands a value that takes a hundred of memory.
static bool HasFewValues(const QByteArray &text)
{
    constexpr int MostValues = 500'000;
    int values = 0;
    bool inString = false;
    for (auto c = text.cbegin(); c != text.cend() && values <= MostValues; ++c) {
        if (*c == '"')
            inString = !inString;
        else if (inString && *c == '\\' && c + 1 != text.cend())
            ++c;
        else if (!inString && (*c == ',' || *c == ':' || *c == '[' || *c == '{'))
            ++values;
    }
    return values <= MostValues;
}

QJsonDocument ReadForeignJson(const QByteArray &text)
{
    return HasFewValues(text) ? QJsonDocument::fromJson(text) : QJsonDocument();
}

// Nothing for a character that takes the direction of those around it.
static std::optional<bool> IsRightToLeft(char32_t character)
{
    switch (QChar::direction(character)) {
    case QChar::DirL:
    case QChar::DirEN: return false;
    case QChar::DirR:
    case QChar::DirAL:
    case QChar::DirAN: return true;
    default: return {};
    }
}

static bool SetsDirection(char32_t character)
{
    return (character >= 0x202A && character <= 0x202E) || (character >= 0x2066 && character <= 0x2069);
}

bool TParagraphCost::Add(const QString &text)
{
    // As many marks as Unicode expects of any language.
    constexpr int MostMarks = 30;
    constexpr int MostTurns = 500;
    // Japanese changes its script every few letters.
    constexpr int MostScripts = 2000;
    for (const char32_t character : text.toUcs4()) {
        m_marks = QChar::isMark(character) ? m_marks + 1 : 0;
        const std::optional<bool> direction = IsRightToLeft(character);
        if (SetsDirection(character) || (direction && m_rightToLeft && direction != m_rightToLeft))
            ++m_turns;
        if (direction)
            m_rightToLeft = direction;
        const QChar::Script script = QChar::script(character);
        if (script > QChar::Script_Common && script != m_script) {
            m_script = script;
            ++m_scripts;
        }
        if (m_marks > MostMarks || m_turns > MostTurns || m_scripts > MostScripts)
            return false;
    }
    return true;
}

bool IsCheapToShow(const QString &text)
{
    static const QRegularExpression paragraphs("[\\n\\r\\x{2029}]");
    return std::ranges::all_of(text.split(paragraphs, Qt::SkipEmptyParts),
                               [](const QString &paragraph) { return TParagraphCost().Add(paragraph); });
}

QString PlainHint(const QString &text)
{
    return Qt::mightBeRichText(text) ? Qt::convertFromPlainText(text) : text;
}

constexpr qint64 MostPixels = 24'000'000;

static qint64 Pixels(QSize size)
{
    return qint64(size.width()) * size.height();
}

// Whoever keeps the page stores a picture each time that it is shown.
static qint64 PixelsShown(const QTextDocument &page)
{
    qint64 pixels = 0;
    for (QTextBlock block = page.begin(); block.isValid(); block = block.next()) {
        for (auto part = block.begin(); !part.atEnd(); ++part) {
            const QTextCharFormat format = part.fragment().charFormat();
            if (format.isImageFormat())
                pixels += part.fragment().length()
                          * Pixels(page.resource(QTextDocument::ImageResource, QUrl(format.toImageFormat().name()))
                                       .value<QImage>()
                                       .size());
        }
    }
    return pixels;
}

std::unique_ptr<TForeignPage> TForeignPage::Read(const QString &html, const QFont &font)
{
    constexpr qsizetype Longest = 20'000'000;
    constexpr qsizetype MostTags = 10'000;
    constexpr qsizetype MostPictures = 500;
    if (html.size() > Longest || html.count('<') > MostTags)
        return {};
    const QString kept = WithPlainTags(html);
    // Each is laid out anew with all that came before it.
    if (kept.count("<img") > MostPictures)
        return {};
    auto page = std::make_unique<TForeignPage>();
    page->setDefaultFont(font);
    page->setHtml(kept);
    return PixelsShown(*page) <= MostPixels ? std::move(page) : nullptr;
}

QVariant TForeignPage::loadResource(int type, const QUrl &name)
{
    const QString address = name.scheme() == "data" ? name.path(QUrl::FullyEncoded) : QString();
    if (type != ImageResource || !address.section(',', 0, 0).endsWith(";base64"))
        return {};
    QByteArray bytes = QByteArray::fromBase64(QByteArray::fromPercentEncoding(address.section(',', 1).toLatin1()));
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer);
    m_pixels += Pixels(reader.size());
    QImage picture = reader.size().isValid() && m_pixels <= MostPixels ? reader.read() : QImage();
    // For each picture that is missing, Qt would draw a sheet of paper.
    if (picture.isNull()) {
        picture = QImage(1, 1, QImage::Format_ARGB32);
        picture.fill(Qt::transparent);
    }
    // Read once, however often it is asked for.
    addResource(type, name, picture);
    return picture;
}

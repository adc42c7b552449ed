#include "platform/text/foreign.h"

#include <QBuffer>
#include <QImage>
#include <QImageReader>
#include <QRegularExpression>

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
    for (const char32_t character : text.toUcs4()) {
        m_marks = QChar::isMark(character) ? m_marks + 1 : 0;
        const std::optional<bool> direction = IsRightToLeft(character);
        if (SetsDirection(character) || (direction && m_rightToLeft && direction != m_rightToLeft))
            ++m_turns;
        if (direction)
            m_rightToLeft = direction;
        if (m_marks > MostMarks || m_turns > MostTurns)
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

std::unique_ptr<TForeignPage> TForeignPage::Read(const QString &html, const QFont &font)
{
    constexpr qsizetype Longest = 20'000'000;
    constexpr qsizetype MostTags = 10'000;
    constexpr qsizetype MostPictures = 500;
    // Each rule of a style sheet is tried on each part of the page, and a cell may claim to be thousands.
    static const QRegularExpression costly(
        R"(<style\b.*?(</style\s*>|$)|<link\b[^<>]*>|\b(col|row)span\s*=\s*["']?\d*|<img\b(?![^<>]*\bsrc\s*=\s*["']?data:)[^<>]*>)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    if (html.size() > Longest || html.count('<') > MostTags)
        return {};
    // What remains must not join up to another tag.
    const QString kept = QString(html).replace(costly, " ");
    // Each is laid out anew with all that came before it.
    if (kept.count("<img", Qt::CaseInsensitive) > MostPictures)
        return {};
    auto page = std::make_unique<TForeignPage>();
    page->setDefaultFont(font);
    page->setHtml(kept);
    return page;
}

QVariant TForeignPage::loadResource(int type, const QUrl &name)
{
    constexpr qint64 MostPixels = 24'000'000;
    const QString address = name.scheme() == "data" ? name.path(QUrl::FullyEncoded) : QString();
    if (type != ImageResource || !address.section(',', 0, 0).endsWith(";base64"))
        return {};
    QByteArray bytes = QByteArray::fromBase64(QByteArray::fromPercentEncoding(address.section(',', 1).toLatin1()));
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer);
    m_pixels += qint64(reader.size().width()) * reader.size().height();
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

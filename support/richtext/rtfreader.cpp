/*
 * Turns RTF into insertions at a text cursor. InsertRtf opens one edit block and runs TRtfReader,
 * which takes token after token and keeps a stack of groups, so that closing a group brings back
 * the earlier formats. Text gathers in m_run until its format or paragraph changes; BeginRun
 * notices that and Flush writes it out. Fonts, colours, pictures and link instructions are
 * gathered in members of the reader, because they are used after their own group has closed.
 * Passing a limit raises EUnreadable in the middle of the work.
 */
#include "support/richtext/rtf.h"

#include "platform/text/foreign.h"
#include "platform/text/text1252.h"
#include "support/protocol/zorcomaux.h"
#include "support/richtext/rtfpicture.h"
#include "support/richtext/rtftokens.h"

#include <QRegularExpression>
#include <QScopeGuard>
#include <QTextList>

namespace {

// Far more than anybody writes to support, and little enough to be laid out in a moment.
constexpr int DeepestGroup = 200;
constexpr int MostCharacters = 200'000;
constexpr int MostRuns = 10'000;
constexpr int MostTableEntries = 2000;
// Bounds the loop itself, also for input that yields no text at all.
constexpr int MostTokens = 3'000'000;
// Shared by all the pictures of one text: a single one of 6000 by 4000 uses it up.
constexpr qint64 MostPixels = 24'000'000;
// Longer names and addresses are cut off, not refused.
constexpr int LongestName = 64;
constexpr int LongestAddress = 2000;

// Says what becomes of the text in a group. Inner groups inherit it, so everything nested in an
// ignored group is ignored too.
enum class Destination { Text, Ignored, Fonts, Colors, Picture, Instruction, Numbering };

// What a group inherits, and gives back when it ends.
struct TGroup
{
    Destination destination = Destination::Text;
    QTextCharFormat characters = {};
    Qt::Alignment alignment = Qt::AlignLeft;
    int substitutes = 1;  // characters that follow a Unicode one, for readers that lack it
};

// Kind, size and data arrive in separate tokens, so they wait here until the picture's group
// closes. The data may come as hexadecimal digits or as raw bytes.
struct TPendingPicture
{
    TRtfPictureKind kind = TRtfPictureKind::Unknown;
    QByteArray digits = {};
    QByteArray bytes = {};
    QSize twips = {};
};

void Require(bool withinMeasure)
{
    if (!withinMeasure)
        throw EUnreadable("O texto é demasiado extenso ou complexo.");
}

class TRtfReader
{
public:
    explicit TRtfReader(QTextCursor &cursor) : m_cursor(cursor) {}

    void Read(const QByteArray &rtf);

private:
    TGroup &Group() { return m_groups.back(); }
    void CloseGroup();
    void TakeText(const QString &text);
    void TakeWord(const QByteArray &name, std::optional<int> value);
    bool TakeDestination(const QByteArray &name);
    void TakeTableWord(const QByteArray &name, int value);
    void TakePictureWord(const QByteArray &name, int value);
    void TakeCharacterWord(const QByteArray &name, int value);
    void TakeParagraphWord(const QByteArray &name);
    void BeginRun();
    void Flush();
    void FormatParagraph();
    void InsertPendingPicture();

    // The caller's own cursor, which moves along and ends behind the inserted text.
    QTextCursor &m_cursor;
    std::vector<TGroup> m_groups;
    QHash<int, QString> m_fonts;
    int m_font = 0;  // being defined
    QList<QColor> m_colors;
    QColor m_color;  // being defined
    TPendingPicture m_picture;
    QString m_instruction;
    bool m_optional = false;  // the next word begins something that a reader may leave out
    // Bytes of coming text still to be dropped after a Unicode character.
    int m_toSkip = 0;
    bool m_bullet = false;
    bool m_paragraphEnded = false;
    // Set once the current paragraph has its alignment and bullet.
    bool m_paragraphFormatted = false;
    QString m_run;
    // The format of the text waiting in m_run, which may differ from that of the current group.
    QTextCharFormat m_runFormat;
    qsizetype m_characters = 0;
    TParagraphCost m_paragraph;
    int m_runs = 0;
    qint64 m_pixels = 0;
};

// Runs until the outermost group closes; whatever follows it is not read. Data that does not begin
// with a group inserts nothing.
void TRtfReader::Read(const QByteArray &rtf)
{
    TRtfTokens tokens(rtf);
    if (tokens.Next().kind != TRtfToken::Open)
        return;
    m_groups.emplace_back();
    // Pasted into a paragraph, the text takes on that one's alignment.
    m_paragraphFormatted = m_cursor.block().length() > 1;
    for (int count = 0; !m_groups.empty(); ++count) {
        // The 200th open group raises, as does the token after three million.
        Require(count < MostTokens && m_groups.size() < DeepestGroup);
        const TRtfToken token = tokens.Next();
        switch (token.kind) {
        case TRtfToken::Open: m_groups.push_back(TGroup(Group())); break;
        // The end of the data closes one group each time round, so groups left open still unwind
        // and the loop ends.
        case TRtfToken::End:
        case TRtfToken::Close: CloseGroup(); break;
        case TRtfToken::Word: TakeWord(token.bytes, token.value); break;
        case TRtfToken::Binary: m_picture.bytes = token.bytes; break;
        case TRtfToken::Text:
            if (Group().destination == Destination::Picture)
                m_picture.digits += token.bytes;
            else
                TakeText(FromAnsi(token.bytes.mid(m_toSkip)));
            // The skip can span tokens: with 2 to drop, a token of one byte vanishes whole and
            // leaves 1, and a following "?abc" gives "abc".
            m_toSkip = int(std::max<qsizetype>(0, m_toSkip - token.bytes.size()));
        }
    }
    Flush();
}

// The destination is read before the group goes. A picture is inserted only when the group around
// it is text, so closing a group nested inside the picture does not insert it too early, and the
// picture takes the surrounding format.
void TRtfReader::CloseGroup()
{
    const bool inPicture = Group().destination == Destination::Picture;
    m_groups.pop_back();
    m_toSkip = 0;
    m_optional = false;
    if (inPicture && !m_groups.empty() && Group().destination == Destination::Text)
        InsertPendingPicture();
}

void TRtfReader::TakeText(const QString &text)
{
    switch (Group().destination) {
    // A name may come in several pieces, so each is appended. The closing semicolon stays in and
    // is cut off when the font is used.
    case Destination::Fonts: m_fonts[m_font] = (m_fonts[m_font] + text).left(LongestName); break;
    case Destination::Instruction: m_instruction = (m_instruction + text).left(LongestAddress); break;
    case Destination::Colors:
        // Each semicolon ends one colour. In "{\colortbl;\red255;}" the first adds an invalid
        // colour as number 0 and the second adds red as number 1.
        for (qsizetype entries = text.count(';'); entries > 0 && m_colors.size() < MostTableEntries; --entries)
            m_colors << std::exchange(m_color, QColor());
        break;
    case Destination::Text:
        m_characters += text.size();
        Require(m_characters <= MostCharacters);
        // Comes before the text is added, since it may first have to write out m_run in its old
        // format. Empty text, such as a dropped substitute, must not begin a paragraph.
        if (!text.isEmpty())
            BeginRun();
        // These would be taken for paragraphs, frames and objects of the document.
        m_run += QString(text).removeIf([](QChar c) {
            return (c < ' ' && c != '\t') || c == QChar::ParagraphSeparator || c == QChar::ObjectReplacementCharacter
                   || c.isNonCharacter();
        });
        break;
    default: break;
    }
    // Looking up an unknown font number above creates an entry, so the table is measured after
    // every text.
    Require(m_fonts.size() <= MostTableEntries);
}

void TRtfReader::TakeWord(const QByteArray &name, std::optional<int> value)
{
    static const QHash<QByteArray, QString> characters{
        {"tab", "\t"},   {"cell", "\t"},  {"line", "\u2028"}, {"~", "\u00a0"},    {"_", "-"},      {"bullet", "•"},
        {"endash", "–"}, {"emdash", "—"}, {"lquote", "‘"},    {"ldblquote", "“"}, {"rquote", "’"}, {"rdblquote", "”"}};
    // Destinations go first, because a word may change what the rest of its group means.
    if (Group().destination == Destination::Ignored || TakeDestination(name))
        return;
    if (name == "uc") {
        Group().substitutes = std::clamp(value.value_or(1), 0, 4);
    } else if (name == "u") {
        // Numbers above 32767 are written as negative ones; the cast wraps them, so -3913 becomes
        // 61623.
        TakeText(QChar(char16_t(value.value_or('?'))));
        m_toSkip = Group().substitutes;
    } else if (characters.contains(name)) {
        TakeText(characters[name]);
    } else if (Group().destination == Destination::Picture) {
        TakePictureWord(name, value.value_or(0));
    } else if (Group().destination == Destination::Text) {
        // A switch without a number means on: "\b" gives 1 and "\b0" gives 0.
        TakeCharacterWord(name, value.value_or(1));
        TakeParagraphWord(name);
    } else {
        TakeTableWord(name, value.value_or(0));
    }
}

// Returns true when the word is used up here. The "*" only raises m_optional; the word after it
// either names a known destination or makes the whole group ignored. A known one counts only
// inside ordinary text.
bool TRtfReader::TakeDestination(const QByteArray &name)
{
    using enum Destination;
    static const QHash<QByteArray, Destination> inText{
        {"fonttbl", Fonts},  {"colortbl", Colors},  {"pict", Picture},       {"fldinst", Instruction},
        {"pn", Numbering},   {"shppict", Text},     {"nonshppict", Ignored}, {"stylesheet", Ignored},
        {"info", Ignored},   {"pntext", Ignored},   {"listtext", Ignored},   {"header", Ignored},
        {"footer", Ignored}, {"footnote", Ignored}, {"objdata", Ignored},    {"listtable", Ignored}};
    const bool optional = std::exchange(m_optional, name == "*");
    if (Group().destination == Text && inText.contains(name)) {
        Group().destination = inText[name];
        // Starts afresh, so that no data of an earlier picture mixes in.
        if (name == "pict")
            m_picture = {};
        if (name == "fldinst")
            m_instruction.clear();
        return true;
    }
    if (optional)
        Group().destination = Ignored;
    return optional || m_optional;
}

// Serves the font and colour tables, link instructions and bullet definitions. The bullet is noted
// in the reader, not in the group, so it outlives the group that defines it.
void TRtfReader::TakeTableWord(const QByteArray &name, int value)
{
    if (name == "f")
        m_font = value;
    else if (name == "pnlvlblt")
        m_bullet = true;
    else if (name == "red" || name == "green" || name == "blue") {
        // Replaces one of the three shares and keeps the other two. Only the low eight bits count,
        // so the result stays within 0 to 255.
        const auto share = [&](const char *word, int before) { return name == word ? value & 0xFF : before; };
        m_color = QColor(share("red", m_color.red()), share("green", m_color.green()), share("blue", m_color.blue()));
    }
}

void TRtfReader::TakePictureWord(const QByteArray &name, int value)
{
    using enum TRtfPictureKind;
    static const QHash<QByteArray, TRtfPictureKind> kinds{
        {"dibitmap", Bitmap}, {"pngblip", Png}, {"jpegblip", Jpeg}, {"wmetafile", Metafile}};
    // A word that names no kind leaves the one already found.
    m_picture.kind = kinds.value(name, m_picture.kind);
    if (name == "picwgoal")
        m_picture.twips.setWidth(value);
    else if (name == "pichgoal")
        m_picture.twips.setHeight(value);
}

// Changes only the current group's format. Sizes come in half points: "\fs24" gives 12, and the
// limits 8 and 200 give 4 and 100 points. A colour number that is missing from the table, or
// stands for an invalid colour, becomes black. At "fldrslt" the instruction read before it
// supplies the link's address.
void TRtfReader::TakeCharacterWord(const QByteArray &name, int value)
{
    static const QRegularExpression link("^\\s*HYPERLINK\\s+\"?([^\"\\s]+)");
    QTextCharFormat &format = Group().characters;
    if (name == "plain") {
        // Plain text within a link still belongs to the link, so the address survives the reset.
        const QString address = format.anchorHref();
        format = {};
        if (!address.isEmpty())
            format.setAnchorHref(address);
    } else if (name == "b")
        format.setFontWeight(value ? QFont::Bold : QFont::Normal);
    else if (name == "i")
        format.setFontItalic(value != 0);
    else if (name == "ul" || name == "ulnone")
        format.setFontUnderline(name == "ul" && value != 0);
    else if (name == "strike")
        format.setFontStrikeOut(value != 0);
    else if (name == "fs")
        format.setFontPointSize(std::clamp(value, 8, 200) / 2.0);
    else if (name == "f" && m_fonts.contains(value))
        format.setFontFamilies({m_fonts[value].section(';', 0, 0).trimmed()});
    else if (name == "cf")
        format.setForeground(m_colors.value(value).isValid() ? m_colors.value(value) : QColor(Qt::black));
    else if (name == "fldrslt" && link.match(m_instruction).hasMatch())
        format.setAnchorHref(link.match(m_instruction).captured(1));
}

void TRtfReader::TakeParagraphWord(const QByteArray &name)
{
    static const QHash<QByteArray, Qt::Alignment> alignments{{"pard", Qt::AlignLeft},
                                                             {"ql", Qt::AlignLeft},
                                                             {"qc", Qt::AlignHCenter},
                                                             {"qr", Qt::AlignRight},
                                                             {"qj", Qt::AlignJustify}};
    Group().alignment = alignments.value(name, Group().alignment);
    // A bullet lasts over the following paragraphs until "pard" takes it back.
    if (name == "pard" || name == "ls")
        m_bullet = name == "ls";
    if (name == "par" || name == "row" || name == "page") {
        // Opens the paragraph that an earlier "par" has promised, so two in a row leave an empty
        // paragraph between the texts.
        BeginRun();
        // The next one begins only when something follows: every text ends with this word.
        m_paragraphEnded = true;
    }
}

// Must be called before anything is added to the text. It writes out what no longer fits, opens a
// pending paragraph and formats it once, so an alignment that changes after the first text acts
// from the next paragraph on.
void TRtfReader::BeginRun()
{
    if (m_paragraphEnded || Group().characters != m_runFormat)
        Flush();
    m_runFormat = Group().characters;
    if (std::exchange(m_paragraphEnded, false)) {
        // An empty block format, so that the new paragraph does not take over the list or
        // alignment of the one before.
        m_cursor.insertBlock(QTextBlockFormat(), m_runFormat);
        m_paragraph = {};
        m_paragraphFormatted = false;
    }
    if (!std::exchange(m_paragraphFormatted, true))
        FormatParagraph();
}

void TRtfReader::Flush()
{
    // Counts empty runs too, so a long row of empty paragraphs also meets the limit.
    Require(++m_runs <= MostRuns && m_paragraph.Add(m_run));
    if (m_run.isEmpty())
        return;
    QTextCharFormat format = m_runFormat;
    if (!format.anchorHref().isEmpty()) {
        format.setAnchor(true);
        // Shows where the link leads. Escaped, because a tool tip would otherwise read the address
        // as markup.
        format.setToolTip(format.anchorHref().toHtmlEscaped());
    }
    m_cursor.insertText(std::exchange(m_run, QString()), format);
}

void TRtfReader::FormatParagraph()
{
    QTextBlockFormat format;
    format.setAlignment(Group().alignment);
    // Has to come before the list: setting the whole block format afterwards would take the
    // paragraph out of it again.
    m_cursor.setBlockFormat(format);
    if (!m_bullet)
        return;
    // Joins the list of the paragraph before, so that consecutive bullets form one list.
    if (QTextList *list = m_cursor.block().previous().textList())
        list->add(m_cursor.block());
    else
        m_cursor.createList(QTextListFormat::ListDisc);
}

void TRtfReader::InsertPendingPicture()
{
    const TPendingPicture read = std::exchange(m_picture, {});
    BeginRun();
    // The waiting text goes in first, or the picture would land in front of it.
    Flush();
    const QImage picture =
        ReadRtfPicture(read.kind, read.bytes + QByteArray::fromHex(read.digits), MostPixels - m_pixels);
    m_pixels += qint64(picture.width()) * picture.height();
    // 1500 twips make 100 pixels. If either side was not given, the division leaves an empty size
    // and the picture's own is used.
    if (!picture.isNull())
        InsertPicture(m_cursor, picture, read.twips / TwipsPerPixel);
}

}  // namespace

bool IsRtf(const QByteArray &data)
{
    return data.startsWith("{\\rtf");
}

void InsertRtf(QTextCursor &cursor, const QByteArray &rtf)
{
    cursor.beginEditBlock();
    // Ends the edit block even when reading raises, and makes the whole insertion one step to
    // undo.
    const auto end = qScopeGuard([&cursor] { cursor.endEditBlock(); });
    cursor.removeSelectedText();
    TRtfReader(cursor).Read(rtf);
}

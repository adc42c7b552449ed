/*
 * Converts between Windows-1252 bytes and QString. AnsiCode holds the rule for one UTF-16 unit,
 * and both ToAnsi and FirstForeignCharacter ask it; FromAnsi reads the same table the other way.
 */
#include "platform/text/text1252.h"

#include "platform/database/databaseerror.h"

#include <QStringDecoder>

// Codes 128 to 159; zero where Windows-1252 defines none, and the code itself is kept.
static constexpr char16_t HighCodes[32] = {0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                           0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0,      0x017D, 0,
                                           0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                           0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178};

// The byte for a UTF-16 unit, or -1. U+20AC is found at index 0 and gives 0x80; U+0081 keeps its
// code, but U+0080 gives -1, because that byte already means the euro sign.
static int AnsiCode(char16_t unit)
{
    if (unit < 0x80 || (unit >= 0xA0 && unit <= 0xFF))
        return unit;
    if (unit < 0xA0)
        return HighCodes[unit - 0x80] == 0 ? unit : -1;
    for (int i = 0; i < 32; ++i) {
        if (HighCodes[i] == unit)
            return 0x80 + i;
    }
    return -1;
}

QString FromAnsi(const char *text, qsizetype length)
{
    QString result = QString::fromLatin1(text, length);
    for (qsizetype i = 0; i < length; ++i) {
        const auto code = static_cast<unsigned char>(text[i]);
        if (code >= 0x80 && code < 0xA0 && HighCodes[code - 0x80] != 0)
            result[i] = QChar(HighCodes[code - 0x80]);
    }
    return result;
}

QString FromUtf8OrAnsi(const QByteArray &text)
{
    // Stateless makes a sequence that is cut off at the end count as an error.
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    // The QString type matters: utf8() returns a proxy that decodes only when it is converted, and
    // hasError() must be asked after that.
    const QString decoded = utf8(text);
    return utf8.hasError() ? FromAnsi(text) : decoded;
}

QString FirstForeignCharacter(const QString &text)
{
    for (qsizetype i = 0; i < text.size(); ++i) {
        // Takes both halves of a surrogate pair, since one alone is no character.
        if (AnsiCode(text[i].unicode()) < 0)
            return text.mid(i, text[i].isHighSurrogate() ? 2 : 1);
    }
    return {};
}

QByteArray ToAnsi(const QString &text, char substitute)
{
    // Letters that came as base and accent (some files and web pages) have a one-character form in Windows-1252.
    const QString composed = text.normalized(QString::NormalizationForm_C);
    QByteArray result;
    result.reserve(composed.size());
    for (const QChar c : composed) {
        const int code = AnsiCode(c.unicode());
        if (code >= 0) {
            result.append(static_cast<char>(code));
        } else if (substitute == '\0') {
            throw EDatabaseError(
                EDatabaseError::Conversion,
                "O texto contém o carácter \"" + FirstForeignCharacter(composed) + "\", que não pode ser guardado.");
        } else if (!c.isLowSurrogate()) {
            // A surrogate pair gets one substitute, for its high half.
            result.append(substitute);
        }
    }
    return result;
}

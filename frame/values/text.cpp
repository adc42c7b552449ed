/*
 * Shapes texts for files, messages and names: padding to a width, replacing accents, shortening
 * lists, marking spreadsheet formulas, checksums, version order and file names. The functions keep
 * no state between calls apart from constant tables. FirstOf hands its shortened list to WithRest,
 * which alone words the remainder.
 */
#include "frame/values/text.h"

#include "platform/text/text1252.h"

#include <QStringList>

static QString Filling(const QString &fill, int width)
{
    // Repeats the fill as often as there are places, so it suffices for any text; the caller cuts
    // the surplus. A negative width counts as 0.
    return (fill.isEmpty() ? QString(" ") : fill).repeated(std::max(0, width));
}

QString PadLeft(const QVariant &value, int width, const QString &fill)
{
    // 7 at width 3 with "0" becomes "0007" and is cut to "007"; 1234 becomes "234".
    return (Filling(fill, width) + value.toString()).right(std::max(0, width));
}

QString PadRight(const QVariant &value, int width, const QString &fill)
{
    return (value.toString() + Filling(fill, width)).left(std::max(0, width));
}

QString FoldAccents(const QString &text)
{
    // The two strings are matched by position, so a character added to one needs its partner at
    // the same place in the other.
    static const QString accented = "àáãâäèéêëìíîïòóõôöùúûüñçÀÁÃÂÄÈÉÊËÌÍÎÏÒÓÕÔÖÙÚÛÜÑÇºª–—\u00AD\u00A0";
    static const QString plain = "aaaaaeeeeiiiiooooouuuuncAAAAAEEEEIIIIOOOOOUUUUNC..--- ";
    QString folded;
    folded.reserve(text.size());
    for (const QChar c : text) {
        const qsizetype at = accented.indexOf(c);
        // The euro sign becomes three letters and so cannot stand in the one-to-one table.
        if (c == QChar(0x20AC))
            folded += "Eur";
        else
            folded += at < 0 ? c : plain[at];
    }
    return folded;
}

QString NotAFormula(const QString &text)
{
    // A leading = or @ always matches; + or - only when something other than digits, spaces and
    // number signs follows. "-12,50 €" stays as it is, "-A1" gets the apostrophe.
    static const QRegularExpression formula(R"(^\s*([=@]|[+-](?![-+\d\s.,()%€/]*$)))",
                                            QRegularExpression::UseUnicodePropertiesOption);
    return formula.match(text).hasMatch() ? '\'' + text : text;
}

QString FirstOf(qsizetype most, const QStringList &texts, const QString &separator)
{
    return WithRest(texts.mid(0, most), texts.size(), separator);
}

QString WithRest(const QStringList &first, qsizetype all, const QString &separator)
{
    const qsizetype more = all - first.size();
    const QString beforeRest = separator.startsWith('\r') ? separator : " ";
    return first.join(separator) + (more > 0 ? beforeRest + "e mais " + QString::number(more) : QString());
}

QString CRC32Hex(const QString &text)
{
    quint32 crc = 0xFFFFFFFF;
    // Characters outside the code page count as "?", so texts that differ only in those share a
    // checksum.
    for (const char byte : ToAnsi(text, '?')) {
        crc ^= uchar(byte);
        for (int bit = 0; bit < 8; ++bit)
            crc = (crc >> 1) ^ (crc & 1 ? 0xEDB88320 : 0);
    }
    return QString("%1").arg(crc, 8, 16, QChar('0')).toUpper();
}

int CompareVersions(const QString &a, const QString &b, bool allParts)
{
    // An empty version is older than any other, and two empty ones are equal.
    if (a.isEmpty() || b.isEmpty())
        return int(a.isEmpty()) - int(b.isEmpty());
    const QStringList partsOfA = a.split('.');
    const QStringList partsOfB = b.split('.');
    const auto order = [](int x, int y) { return int(x < y) - int(x > y); };
    if (!allParts)
        return order(partsOfA.last().toInt(), partsOfB.last().toInt());
    for (int i = 0; i < partsOfA.size(); ++i) {
        // A part that b lacks counts as 0: "1.2.1" against "1.2" gives -1, while "1.2.0" against
        // "1.2" gives 0.
        if (const int result = order(partsOfA[i].toInt(), partsOfB.value(i).toInt()))
            return result;
    }
    return 0;
}

QString CleanFileName(const QString &path)
{
    const qsizetype nameAt = path.lastIndexOf('/') + 1;
    QString name = path.mid(nameAt);
    // Only what follows the last "/" is filtered, so a drive colon before it survives.
    name.removeIf([](QChar c) { return QString("\\/:*?\"<>|").contains(c) || c < ' '; });
    return path.left(nameAt) + name;
}

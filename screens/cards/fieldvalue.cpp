/*
 * Converts between what a user types or a record holds and the value that a field takes.
 * ToFieldValue has three answers: a value, Null for an empty field, and no value at all for input
 * that does not fit, which callers must keep apart. ToEditText goes the other way, and IsMissing
 * judges required fields.
 */
#include "screens/cards/fieldvalue.h"

#include <QLocale>
#include <QRegularExpression>

// "9", "930", "9:30" or "9:30:15", as it is stored: "09:30:00".
static std::optional<QString> ReadTime(const QString &text)
{
    static const QRegularExpression expression("^(?:(\\d{1,3}):(\\d{1,2})(?::(\\d{1,2}))?|(\\d{1,2})(\\d\\d)?)$");
    const auto match = expression.match(text);
    // Times with a colon fill groups 1 to 3, those without fill 4 and 5. "930" splits into 9 and
    // 30, because the last two digits must stay together, while "12" is all hours. A group that is
    // absent counts as 0.
    const int base = match.hasCaptured(1) ? 1 : 4;
    const int minutes = match.captured(base + 1).toInt();
    const int seconds = match.captured(3).toInt();
    if (!match.hasMatch() || minutes > 59 || seconds > 59)
        return {};
    return QString::asprintf("%02d:%02d:%02d", match.captured(base).toInt(), minutes, seconds);
}

static const QVariant Null = QVariant(QMetaType(QMetaType::QString));

std::optional<QVariant> ToFieldValue(const TEditField &field, const QVariant &value)
{
    const bool text = value.typeId() == QMetaType::QString;
    const bool empty = value.isNull() || (text && value.toString().trimmed().isEmpty());
    if (field.IsDate()) {
        if (empty)
            return Null;
        if (!text)
            return value.toDateTime().isValid() ? std::optional<QVariant>(value.toDateTime()) : std::nullopt;
        const auto date = ReadDate(value.toString());
        return date ? std::optional<QVariant>(*date) : std::nullopt;
    }
    if (field.type == TFieldType::Time || field.flags & Fld::TimeOfDay) {
        const bool isTime = value.typeId() == QMetaType::QTime;
        // An empty time is stored as midnight, "00:00:00", and not as Null.
        const auto typed = ReadTime(empty    ? "0"
                                    : isTime ? value.toTime().toString("HH:mm:ss")
                                             : value.toString().trimmed());
        if (!typed || field.type != TFieldType::Time)
            return typed ? std::optional<QVariant>(*typed) : std::nullopt;
        // ReadTime lets through hours such as 100, which a time of day kept as text may have. A
        // real time column refuses what is past 23:59:59.
        const QTime time = QTime::fromString(*typed, "HH:mm:ss");
        return time.isValid() ? std::optional<QVariant>(time) : std::nullopt;
    }
    if (field.IsNumber()) {
        if (empty)
            return 0;
        const auto number = text ? ReadNumber(value.toString()) : std::optional(value.toDouble());
        if (!number)
            return {};
        if (field.type == TFieldType::Float)
            return *number;
        const double largest = field.type == TFieldType::SmallInt  ? std::numeric_limits<qint16>::max()
                               : field.type == TFieldType::Integer ? std::numeric_limits<qint32>::max()
                                                                   : 1e18;
        // Whole-number fields refuse 2.5 instead of rounding it, and a SmallInt refuses 32768. The
        // limit of 1e18 for the larger type keeps the cast to qint64 from overflowing.
        const bool fits = *number == std::floor(*number) && std::abs(*number) <= largest;
        return fits ? std::optional<QVariant>(qint64(*number)) : std::nullopt;
    }
    if (field.type == TFieldType::Blob)
        return value.toByteArray().isEmpty() ? Null : value;
    return value.isNull() ? Null : value;
}

bool IsMissing(const TEditField &field, const QVariant &value)
{
    if (!(field.flags & Fld::Required))
        return false;
    const int type = value.typeId();
    if (value.isNull() || (type == QMetaType::QString && value.toString().trimmed().isEmpty())
        || (type == QMetaType::QByteArray && value.toByteArray().isEmpty()))
        return true;
    // In a numeric lookup, 0 means that nothing was chosen, so it counts as missing. In a plain
    // number field 0 is a proper answer.
    return field.HasLookup() && field.IsNumber() && ReadNumber(value.toString()).value_or(0) == 0;
}

QString ToEditText(const TEditField &field, const QVariant &value)
{
    if (value.isNull())
        return {};
    if (field.IsDate())
        return MomentText(value.toDateTime());
    if (field.type == TFieldType::Time)
        return value.toTime().toString("HH:mm:ss");
    if (field.type == TFieldType::Float)
        return QString::number(value.toDouble(), 'g', 15).replace('.', QLocale().decimalPoint());
    return value.toString();
}

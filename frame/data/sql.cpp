/*
 * Reads single values for screens and writes values as literals for statements built as text. Each
 * read goes through ReadField, where a missing row gives a valid but null value, while GetFldVal
 * makes an invalid one of a failed read. SQLNum rests on that difference: the null counts as 0,
 * the invalid value raises. Numbers pass through NumberOf and NumberLiteral, dates through
 * ReadDate and DateLiteral, and text that cannot be read as what is asked raises EDatabaseError
 * before a statement is built from it.
 */
#include "frame/data/sql.h"

#include "platform/text/mask.h"
#include "platform/text/moment.h"

#include <QDateTime>

static QVariant ReadField(const QString &table, const QString &where, const QString &field)
{
    const auto row = ReadRow("SELECT " + field + " FROM " + table + (where.isEmpty() ? QString() : " WHERE " + where));
    return row ? row->At(0) : QVariant(QMetaType(QMetaType::QString));
}

bool TryExecSQL(const QString &sql, const TParams &params)
{
    // Only EDatabaseError is turned into false; any other exception still reaches the caller.
    try {
        ExecSQL(sql, params);
        return true;
    } catch (const EDatabaseError &error) {
        qWarning("%s (%s)", error.what(), qPrintable(error.Detail()));
        return false;
    }
}

QVariant GetFldValDef(const QString &table, const QString &where, const QString &field, const QVariant &defaultValue)
{
    try {
        return ReadField(table, where, field);
    } catch (const EDatabaseError &error) {
        qWarning("%s (%s)", error.what(), qPrintable(error.Detail()));
        return defaultValue;
    }
}

QVariant GetFldVal(const QString &table, const QString &where, const QString &field)
{
    return GetFldValDef(table, where, field, {});
}

// COUNT passes over rows in which the field is null, so the result may be lower than the number of
// rows.
QVariant GetCountVal(const QString &table, const QString &field, const QString &where)
{
    return ReadField(table, where, "COUNT(" + field + ")");
}

QString SQLStr(const QVariant &value)
{
    if (value.isValid() && value.isNull())
        return "Null";
    // Doubled quotes keep the text one literal: d'água becomes 'd''água'. An invalid value also
    // comes here and gives an empty text, not Null.
    return "'" + value.toString().replace("'", "''") + "'";
}

// A number, or one that a user typed; anything else must not reach a statement bare.
static double NumberOf(const QVariant &value)
{
    bool ok = false;
    // Text is read by the default locale, so "1,5" is 1.5 where the comma is the decimal sign. An
    // empty text is no number and raises.
    const double number =
        value.typeId() == QMetaType::QString ? QLocale().toDouble(value.toString(), &ok) : value.toDouble(&ok);
    if (!ok || !std::isfinite(number))
        throw EDatabaseError(EDatabaseError::Conversion, "O valor \"" + value.toString() + "\" não é um número.");
    return number;
}

static QString NumberLiteral(double number)
{
    // Adding 0.0 turns -0.0 into 0; the sign test below does not see it and would leave a bare
    // "-0". The shortest format still gives back the same double when it is read.
    const QString text = QString::number(number + 0.0, 'g', QLocale::FloatingPointShortest);
    // Behind another minus sign it would begin a comment.
    return number < 0 ? '(' + text + ')' : text;
}

QString SQLNum(const TSqlValue &value, int decimals)
{
    // A null counts as 0; an invalid value is a read that failed.
    if (value.value.isValid() && value.value.isNull())
        return "0";
    return NumberLiteral(double(RoundDecimal(NumberOf(value.value), decimals)));
}

QString SQLFloat(const TSqlValue &value)
{
    // Unlike in SQLNum, an invalid value gives Null here, and so does an empty text.
    if (value.value.isNull() || value.value == QString())
        return "Null";
    return NumberLiteral(NumberOf(value.value));
}

static QDateTime ReadDate(const QString &text)
{
    // Text with slashes is read day first: "03/04/2025" is 3 April, which SQLDate then writes
    // month first as '04/03/2025'.
    for (const char *format : {"dd-MM-yyyy", "dd/MM/yyyy", "yyyy-MM-dd"}) {
        if (const QDate date = QDate::fromString(text, format); date.isValid())
            return MomentOf(date);
    }
    const QDateTime moment = QDateTime::fromString(text, "dd-MM-yyyy HH:mm:ss");
    return moment.isValid() ? moment : QDateTime::fromString(text, "yyyy-MM-dd HH:mm:ss");
}

static QString DateLiteral(const QVariant &value, const char *format, bool quoted)
{
    if (value.isNull() || value.toString().isEmpty())
        return "Null";
    const QDateTime date = value.typeId() == QMetaType::QString ? ReadDate(value.toString().trimmed())
                           : value.typeId() == QMetaType::QDate ? MomentOf(value.toDate())
                                                                : value.toDateTime();
    if (!date.date().isValid())
        throw EDatabaseError(EDatabaseError::Conversion, "O valor \"" + value.toString() + "\" não é uma data.");
    const QString text = date.toString(format);
    return quoted ? "'" + text + "'" : text;
}

QString SQLDate(const QVariant &value, bool quoted)
{
    return DateLiteral(value, "MM/dd/yyyy", quoted);
}

QString SQLDateTime(const QVariant &value, bool quoted)
{
    return DateLiteral(value, "MM/dd/yyyy HH:mm:ss", quoted);
}

int GetFieldWidth(const TField &field)
{
    switch (field.type) {
    case TFieldType::SmallInt: return 5;
    case TFieldType::Integer:
    case TFieldType::LargeInt:
    case TFieldType::Date: return 10;
    case TFieldType::Boolean: return 1;
    case TFieldType::Float: return 15;
    case TFieldType::Time: return 8;
    case TFieldType::DateTime: return 19;
    case TFieldType::Memo:
    case TFieldType::Blob: return 0;
    default: return field.size;
    }
}

#include "frame/data/sql.h"

#include "platform/text/mask.h"
#include "platform/text/moment.h"

#include <QDateTime>

static TQuery &SharedQuery()
{
    static TQuery query;
    return query;
}

TQuery *OpenSQL(const QString &sql, const QVariantMap &params)
{
    TQuery &query = SharedQuery();
    if (!sql.isEmpty())
        query.Open(sql, params);
    return &query;
}

void CloseSQL()
{
    SharedQuery().Close();
}

qint64 ExecSQL(const QString &sql, const QVariantMap &params)
{
    return TDatabase::Main().Execute(sql, params);
}

bool TryExecSQL(const QString &sql, const QVariantMap &params)
{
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
        const auto row = TDatabase::Main().Row("SELECT " + field + " FROM " + table
                                               + (where.isEmpty() ? QString() : " WHERE " + where));
        return row ? row->first() : QVariant(QMetaType(QMetaType::QString));
    } catch (const EDatabaseError &error) {
        qWarning("%s (%s)", error.what(), qPrintable(error.Detail()));
        return defaultValue;
    }
}

QVariant GetFldVal(const QString &table, const QString &where, const QString &field)
{
    return GetFldValDef(table, where, field, {});
}

QVariant GetMaxVal(const QString &table, const QString &field, const QString &where)
{
    return GetFldVal(table, where, "MAX(" + field + ")");
}

QVariant GetSumVal(const QString &table, const QString &field, const QString &where)
{
    return GetFldVal(table, where, "SUM(" + field + ")");
}

QVariant GetCountVal(const QString &table, const QString &field, const QString &where)
{
    return GetFldVal(table, where, "COUNT(" + field + ")");
}

QString SQLStr(const QVariant &value)
{
    if (value.isValid() && value.isNull())
        return "Null";
    return "'" + value.toString().replace("'", "''") + "'";
}

static bool IsNumber(const QVariant &value)
{
    return !value.isNull() && value.typeId() != QMetaType::QString && value.canConvert<double>();
}

QString SQLNum(const QVariant &value, int decimals)
{
    if (!IsNumber(value))
        return "0";
    const QString text = QString::number(double(RoundDecimal(value.toDouble(), decimals)), 'f', decimals);
    return decimals == 0
               ? text
               : text.left(text.lastIndexOf(QRegularExpression("[^0]")) + 1).remove(QRegularExpression("\\.$"));
}

QString SQLFloat(const QVariant &value)
{
    if (value.isNull() || value.toString().isEmpty())
        return "Null";
    if (IsNumber(value))
        return QString::number(value.toDouble(), 'g', QLocale::FloatingPointShortest);
    // A number that a user typed; anything else must not reach a statement bare.
    bool ok = false;
    const double number = QLocale().toDouble(value.toString(), &ok);
    if (!ok)
        throw EDatabaseError(EDatabaseError::Conversion, "O valor \"" + value.toString() + "\" não é um número.");
    return QString::number(number, 'g', QLocale::FloatingPointShortest);
}

static QDateTime ReadDate(const QString &text)
{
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

bool TableExists(const QString &name)
{
    return GetCountVal("RDB$RELATIONS", "*",
                       "COALESCE(RDB$SYSTEM_FLAG, 0) = 0 AND RDB$RELATION_NAME = " + SQLStr(name.toUpper()))
               .toInt()
           > 0;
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

/*
 * Keeps the numbers and documents that were given up in the backup log, and works out which of the
 * numbers a database no longer knows. RecordGivenUp packs both maps into one row of LOG_HST_OTHERS
 * and ReadGivenUp unpacks them. ForgottenNumbers sets the numbers against the settings and
 * documents of the data, and NamesOfGivenUp turns them into text.
 */
#include "backup/log/givenup.h"

#include "backup/log/backuplog.h"
#include "certification/lostnumbers.h"
#include "frame/company/numbering.h"
#include "frame/data/appprops.h"

#include <QIODevice>

// Among the lists of a record, by the name of their table.
static const QString ListName = "NUMEROS_PERDIDOS";

TGivenUp ReadGivenUp(TDatabase &log, int record)
{
    TGivenUp givenUp;
    const auto row = log.Row("SELECT HSTO_DOCS FROM LOG_HST_OTHERS WHERE HSTO_HST_ID = :RECORD AND HSTO_TABLE = :NAME",
                             {{"RECORD", record}, {"NAME", ListName}});
    if (!row)
        return givenUp;
    // The reverse of RecordGivenUp: the maps have to be read in the order in which they were
    // written, numbers before docs.
    const QByteArray bytes = qUncompress(row->first().toByteArray());
    QDataStream stream(bytes);
    stream >> givenUp.numbers >> givenUp.docs;
    return givenUp;
}

void RecordGivenUp(TDatabase &log, int record, const TGivenUp &givenUp)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << givenUp.numbers << givenUp.docs;
    log.Execute("INSERT INTO LOG_HST_OTHERS (HSTO_HST_ID, HSTO_TABLE, HSTO_DOCS) VALUES (:RECORD, :NAME, :DOCS)",
                {{"RECORD", record}, {"NAME", ListName}, {"DOCS", qCompress(bytes)}});
}

QMap<QString, qint64> NumbersGivenUp(TDatabase &data)
{
    QMap<QString, qint64> numbers;
    data.Rows("SELECT PROPNAME, PROP1 FROM APP_PROPS WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME STARTING :NAME",
              {{"OWNER", AppPropOwner::Everybody}, {"NAME", LostNumberSettings}},
              [&numbers](const auto &, const QVariantList &row) {
                  numbers[row[0].toString()] = row[1].toLongLong();
                  return true;
              });
    return numbers;
}

// Somebody may put the very data back whose documents were given up.
static bool HasDocument(TDatabase &data, const QString &setting, qint64 number)
{
    // The name of a setting has parts between slashes: the second is the table, the third the
    // company and the fourth the document type.
    const QString table = setting.section('/', 1, 1);
    const QString ofType = table == "OBRAS" ? "" : " AND CODIGO_TIPO = :TIPO";
    // The table's name becomes part of the query's text, so only these three get that far. For
    // another name the query is not even built.
    return QStringList{"DOC_CAB_CLI", "DOC_CAB_FORN", "OBRAS"}.contains(table)
           && data.Row("SELECT FIRST 1 1 FROM " + table + " WHERE ID_EMPRESA = :EMPRESA AND NUMERO = :NUMERO" + ofType,
                       {{"EMPRESA", setting.section('/', 2, 2).toInt()},
                        {"TIPO", setting.section('/', 3, 3).toInt()},
                        {"NUMERO", number}});
}

QMap<QString, qint64> ForgottenNumbers(QMap<QString, qint64> numbers, TDatabase &data)
{
    // The settings are read once, when the lambda is made, and a number missing there counts as 0.
    // With 120 in the record and 100 in the data, 120 is kept unless a document has it; with 120
    // in both it is dropped.
    numbers.removeIf([&data, known = NumbersGivenUp(data)](const auto &number) {
        return number.value() <= known.value(number.key()) || HasDocument(data, number.key(), number.value());
    });
    return numbers;
}

QStringList NamesOfGivenUp(const QMap<QString, qint64> &numbers, TDatabase &data)
{
    QStringList names;
    for (const auto &[setting, number] : numbers.asKeyValueRange()) {
        const QString table = setting.section('/', 1, 1);
        // For type 0 only two digits of the quotient are shown: 2007 gives "série 07". Several
        // settings may so end up with the same text, which is why duplicates are removed.
        const int type = setting.section('/', 3, 3).toInt();
        // A series that was closed for the year has no document type.
        names << (type == 0
                      ? QString("série %1").arg(number / NumbersInSeries % 100, 2, 10, QChar('0'))
                      : TBackupLog::TypeName({.table = table, .type = type}, data) + " até " + FormatDocNumber(number));
    }
    names.removeDuplicates();
    return names;
}

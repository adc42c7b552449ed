/*
 * Keeps in application settings which numbers and keys are gone, so that they are not given out
 * again. KeepFromReturning records both for one document: the key joins a list for its table, and
 * the number can raise a mark kept by company, type and block of NumbersInSeries numbers. Closing
 * a series puts the same kind of mark at the end of its block for the year, and WouldRepeatNumbers
 * looks at both kinds.
 */
#include "certification/lostnumbers.h"

#include "frame/company/numbering.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"

#include <QJsonDocument>

QString LostNumberSetting(const QString &table, int company, int docType, qint64 number)
{
    // The whole division gives all numbers of a block one name: 2507 * NumbersInSeries and the
    // number after it both end in "/2507".
    return LostNumberSettings + table + QString("/%1/%2/%3").arg(company).arg(docType).arg(number / NumbersInSeries);
}

qint64 LastLostNumber(const QString &table, int docType, qint64 number)
{
    return GetAppProp(LostNumberSetting(table, CurrentCompanyId(), docType, number), AppPropOwner::Everybody)
        .prop1.toLongLong();
}

static const QString DeletedSettings = "DocumentosEliminados/";

void KeepFromReturning(const QString &table, int docType, qint64 number, int key)
{
    AddDeletedKeys(TDatabase::Main(), table, {key});
    // The mark only rises: with 40 stored, deleting 38 leaves it alone, or 39 and 40 could come
    // back.
    if (number > LastLostNumber(table, docType, number)
        && !SetAppProp(LostNumberSetting(table, CurrentCompanyId(), docType, number),
                       {.prop1 = QString::number(number)}, AppPropOwner::Everybody))
        throw EDatabaseError(EDatabaseError::Other,
                             "Não foi possível reservar o número " + FormatDocNumber(number) + '.');
}

TKeysByTable DeletedKeys(TDatabase &data)
{
    TKeysByTable deleted;
    data.Rows("SELECT PROPNAME, PROP FROM APP_PROPS_HUGE WHERE PROPNAME STARTING :NAME OR PROPNAME = 'PerdaDeDados'",
              {{"NAME", DeletedSettings}}, [&deleted](const auto &, const QVariantList &row) {
                  const QString name = row[0].toString(), keys = row[1].toString();
                  if (name.startsWith(DeletedSettings)) {
                      for (const QString &key : keys.split(';', Qt::SkipEmptyParts))
                          deleted[name.mid(DeletedSettings.size())] << key.toInt();
                      return true;
                  }
                  // Until version 212 a loss kept its own.
                  const QVariantMap loss = QJsonDocument::fromJson(keys.toUtf8()).toVariant().toMap();
                  QVariantMap dropped = loss["droppedOthers"].toMap();
                  // This takes the place of any entry for the same table in droppedOthers. Text
                  // that is no JSON object gives empty maps and adds nothing.
                  dropped["DOC_CAB_CLI"] = loss["droppedDocs"];
                  for (const auto &[table, ofTable] : dropped.asKeyValueRange()) {
                      for (const QVariant &key : ofTable.toList())
                          deleted[table] << key.toInt();
                  }
                  return true;
              });
    return deleted;
}

void AddDeletedKeys(TDatabase &data, const QString &table, const QList<int> &keys)
{
    // The row is replaced as a whole, so the stored keys are read first. Adding 9 and 12 to "4;9;"
    // leaves 4, 9 and 12 once each, in no fixed order.
    const QSet<int> merged = DeletedKeys(data)[table].unite({keys.begin(), keys.end()});
    QString all;
    for (const int key : merged)
        all += QString::number(key) + ';';
    data.Execute(
        "UPDATE OR INSERT INTO APP_PROPS_HUGE (CODIGO_UTILIZADOR, PROPNAME, PROP) VALUES (:OWNER, :NAME, :KEYS)"
        " MATCHING (CODIGO_UTILIZADOR, PROPNAME)",
        TParams{{"OWNER", AppPropOwner::Everybody}, {"NAME", DeletedSettings + table}, {"KEYS", all}});
}

static qint64 LastNumberOfYear(const QString &code)
{
    // For code 7 in 2025 this is 2508 * NumbersInSeries - 1, the last number that still begins
    // with 2507. The code must stay below 100, or it runs into the numbers of the next year.
    return (ServerNow().date().year() % 100 * 100 + code.toInt() + 1) * NumbersInSeries - 1;
}

void CloseSeriesForYear(int company, const QString &code)
{
    // The mark is for the series as a whole, so it goes under type 0 and a table name of its own,
    // apart from those of documents.
    const qint64 last = LastNumberOfYear(code);
    if (!SetAppProp(LostNumberSetting("DOC_SERIES", company, 0, last), {.prop1 = QString::number(last)},
                    AppPropOwner::Everybody))
        throw EDatabaseError(EDatabaseError::Other, "Não foi possível inativar a série " + code + '.');
}

bool IsSeriesClosedForYear(const QString &code)
{
    return LastLostNumber("DOC_SERIES", 0, LastNumberOfYear(code)) > 0;
}

bool WouldRepeatNumbers(int company, const QString &code)
{
    const qint64 last = LastNumberOfYear(code);
    if (!GetAppProp(LostNumberSetting("DOC_SERIES", company, 0, last), AppPropOwner::Everybody).prop1.isEmpty())
        return true;
    // The slash makes the whole last part match: "507" alone would also fit a name that ends in
    // "/2507".
    const QString ofYear = '/' + QString::number(last / NumbersInSeries);
    const auto lost = ReadRows(
        "SELECT PROPNAME, PROP1 FROM APP_PROPS WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME STARTING :NAME",
        {{"OWNER", AppPropOwner::Everybody}, {"NAME", LostNumberSettings + QString("DOC_CAB_CLI/%1/").arg(company)}});
    // A mark counts only while it is above the highest number stored for its type in this block:
    // with 40 lost and 41 stored, the series is already past it. Where nothing is stored the
    // maximum reads as 0, so any lost number counts.
    return std::ranges::any_of(lost, [&](const TRow &setting) {
        const QString name = setting.Text("PROPNAME");
        return name.endsWith(ofYear)
               && setting.Large("PROP1") > ReadValue(
                                               "SELECT MAX(NUMERO) FROM DOC_CAB_CLI WHERE ID_EMPRESA = :EMPRESA"
                                               " AND CODIGO_TIPO = :TIPO AND NUMERO BETWEEN :PRIMEIRO AND :ULTIMO",
                                               {{"EMPRESA", company},
                                                {"TIPO", name.section('/', -2, -2).toInt()},
                                                {"PRIMEIRO", last - NumbersInSeries + 1},
                                                {"ULTIMO", last}})
                                               .toLongLong();
    });
}

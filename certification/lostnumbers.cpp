#include "certification/lostnumbers.h"

#include "frame/company/numbering.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"

QString LostNumberSetting(const QString &table, int company, int docType, qint64 number)
{
    return LostNumberSettings + table + QString("/%1/%2/%3").arg(company).arg(docType).arg(number / NumbersInSeries);
}

qint64 LastLostNumber(const QString &table, int docType, qint64 number)
{
    return GetAppProp(LostNumberSetting(table, CurrentCompanyId(), docType, number), AppPropOwner::Everybody)
        .prop1.toLongLong();
}

static QString DeletedSetting(const QString &table)
{
    return "DocumentosEliminados/" + table;
}

void KeepFromReturning(const QString &table, int docType, qint64 number, int key)
{
    const QString deleted = GetAppPropHuge(DeletedSetting(table), AppPropOwner::Everybody);
    if (!SetAppPropHuge(DeletedSetting(table), deleted + QString::number(key) + ';', AppPropOwner::Everybody))
        throw EDatabaseError(EDatabaseError::Other, "Não foi possível registar a eliminação do documento.");
    if (number > LastLostNumber(table, docType, number)
        && !SetAppProp(LostNumberSetting(table, CurrentCompanyId(), docType, number),
                       {.prop1 = QString::number(number)}, AppPropOwner::Everybody))
        throw EDatabaseError(EDatabaseError::Other,
                             "Não foi possível reservar o número " + FormatDocNumber(number) + '.');
}

QSet<int> DeletedKeys(TDatabase &data, const QString &table)
{
    QSet<int> keys;
    data.Rows("SELECT PROP FROM APP_PROPS_HUGE WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME = :NAME",
              {{"OWNER", AppPropOwner::Everybody}, {"NAME", DeletedSetting(table)}},
              [&keys](const auto &, const QVariantList &row) {
                  for (const QString &key : row[0].toString().split(';', Qt::SkipEmptyParts))
                      keys << key.toInt();
                  return true;
              });
    return keys;
}

static qint64 LastNumberOfYear(const QString &code)
{
    return (ServerNow().date().year() % 100 * 100 + code.toInt() + 1) * NumbersInSeries - 1;
}

void CloseSeriesForYear(int company, const QString &code)
{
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
    const QString ofYear = '/' + QString::number(last / NumbersInSeries);
    const auto lost = ReadRows(
        "SELECT PROPNAME, PROP1 FROM APP_PROPS WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME STARTING :NAME",
        {{"OWNER", AppPropOwner::Everybody}, {"NAME", LostNumberSettings + QString("DOC_CAB_CLI/%1/").arg(company)}});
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

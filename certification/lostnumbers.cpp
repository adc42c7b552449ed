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

void KeepFromReturning(const QString &table, int docType, qint64 number)
{
    if (number > LastLostNumber(table, docType, number)
        && !SetAppProp(LostNumberSetting(table, CurrentCompanyId(), docType, number),
                       {.prop1 = QString::number(number)}, AppPropOwner::Everybody))
        throw EDatabaseError(EDatabaseError::Other,
                             "Não foi possível reservar o número " + FormatDocNumber(number) + '.');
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

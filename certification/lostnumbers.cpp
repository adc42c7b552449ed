#include "certification/lostnumbers.h"

#include "frame/company/numbering.h"
#include "frame/data/appprops.h"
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

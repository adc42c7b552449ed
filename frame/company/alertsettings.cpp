/*
 * Stores a company's alert settings as key=value lines in a single property that all users share.
 */
#include "frame/company/alertsettings.h"

#include "frame/data/appprops.h"
#include "frame/start/session.h"

static QString PropName()
{
    return "CFG_ALERT_" + QString::number(CurrentCompanyId());
}

TAlertSettings GetAlertSettings()
{
    TAlertSettings settings;
    const QString lines = GetAppProp(PropName(), AppPropOwner::Everybody).prop1;
    // Only the first equals sign divides, so "A=b=c" gives key A with "b=c".
    for (const QString &line : lines.split("\r\n", Qt::SkipEmptyParts))
        settings[line.section('=', 0, 0)] = line.section('=', 1);
    return settings;
}

bool SetAlertSettings(const TAlertSettings &settings)
{
    TAlertSettings all = GetAlertSettings();
    // Keys that the caller leaves out keep their stored value; an empty value removes its key
    // below.
    all.insert(settings);
    QStringList lines;
    for (auto it = all.cbegin(); it != all.cend(); ++it)
        if (!it.value().isEmpty())
            lines << it.key() + "=" + it.value();
    return SetAppProp(PropName(), {.prop1 = lines.join("\r\n")}, AppPropOwner::Everybody);
}

/*
 * Decides from one stored record whether support's server is due to be asked again. SaveLastCheck
 * writes the days that IsSupportCheckDue compares with the server's date.
 */
#include "support/requests/lastcheck.h"

#include "frame/data/appprops.h"
#include "frame/data/rows.h"

static const char *const Setting = "GrlSupDirWeb";
static const char *const DateForm = "yyyyMMdd";
static constexpr int UsualDays = 3;

bool IsSupportCheckDue(bool isSupervisor)
{
    const TAppProps record = GetAppProp(Setting, AppPropOwner::WorkstationJobs);
    if (record.prop3 == "0")
        return false;
    const QDate last = QDate::fromString((isSupervisor ? record.prop2 : record.prop4).left(8), DateForm);
    // Without a readable day the check is due at once, and the interval starts today.
    if (!last.isValid()) {
        SaveLastCheck(isSupervisor);
        return true;
    }
    bool number = false;
    const int days = record.prop1.toInt(&number);
    return last.daysTo(ServerNow().date()) >= (number ? days : UsualDays);
}

void SaveLastCheck(bool isSupervisor)
{
    TAppProps record = GetAppProp(Setting, AppPropOwner::WorkstationJobs);
    if (record.prop1.isEmpty())
        record.prop1 = QString::number(UsualDays);
    // Every check sets prop4, but only a supervisor's sets prop2, so an ordinary user's check does
    // not put off the supervisor's.
    record.prop4 = ServerNow().toString(DateForm);
    if (isSupervisor)
        record.prop2 = record.prop4;
    if (!SetAppProp(Setting, record, AppPropOwner::WorkstationJobs))
        qWarning("The next start asks for support's news again.");
}

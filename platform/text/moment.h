#pragma once

#include <QDateTime>

// A date and time that stays as it is also where the clock skips it: in the Azores summer time begins at midnight, and
// dates are stored at midnight all the same. Qt takes such a moment for invalid or for one an hour later.
inline QDateTime MomentOf(const QDate &date, const QTime &time = QTime(0, 0))
{
    const QDateTime moment(date, time);
    return moment.isValid() && moment.time() == time ? moment : QDateTime(date, time, Qt::UTC);
}

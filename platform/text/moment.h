#pragma once

#include <QDateTime>

// A date and time that is valid also where the clock skips it: in the Azores summer time begins at midnight, and dates
// are stored at midnight all the same.
inline QDateTime MomentOf(const QDate &date, const QTime &time = QTime(0, 0))
{
    const QDateTime moment(date, time);
    return moment.isValid() ? moment : QDateTime(date, time, Qt::UTC);
}

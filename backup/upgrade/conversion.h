#pragma once

#include "backup/ground/datachecks.h"
#include "platform/database/database.h"

#include <QStringList>

class TAsk;

// Brings the data of an older database into a new one of the present structure. The older one is only read and the
// business database is not touched: putting the new one in its place is the caller's last step.

// The copy is of an older version, lacks a table, column or index that the business database has, or brings code of
// which that knows nothing. Only the rows are converted.
bool NeedsConversion(TDatabase &copy);

// The message for a copy that CheckRestoredData refuses.
QString RestoredDataRefusal(const TDataProblem &problem);

struct TConversionReport
{
    QStringList failures;  // what did not arrive, or not as it should: the older database has to be kept
    QStringList notices;   // what the user should know of data that did arrive
};
// What is being done, and the percentages of the whole and of the table or step in hand. It stops the conversion by
// raising EDatabaseError::Cancelled.
using TConversionProgress = std::function<void(const QString &stage, int total, int current)>;

// Makes the database "converted", a TScratchDatabase's, and leaves nobody connected to it. Meanwhile TDatabase::Main()
// is connected to it, so no timer may use that; afterwards it is back where it was. What ends the whole conversion,
// such as a full disk, raises EDatabaseError.
TConversionReport ConvertDataAfterUpgrade(TDatabase &copy, const TDatabaseLogin &converted,
                                          const TConversionProgress &progress = {});

// Before the converted database is put to use: shows the notices, lists and logs the failures and asks whether to go
// on in spite of them. The converted database has them in its own log already.
bool AcceptConversion(const TConversionReport &report, TAsk &ask);

/*
 * Builds the SQL conditions that pick the transport documents still to be registered, and closes
 * those that have grown too old. The conditions are nested: PendingGuidesCondition joins
 * ReportableGuidesCondition to UnsentCondition, and the two functions that change guides use
 * UnsentCondition again, so that selection and update follow the same rule.
 */
#include "atcomm/authority/unsentguides.h"

#include "certification/sending.h"
#include "documents/posting.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"

QString CompanyGuides()
{
    return "D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN " + SQLList(ClientType::Guides);
}

QString ReportableGuidesCondition()
{
    return CompanyGuides() + SinceTheLaw + " AND " + AtHomeCondition();
}

static QDateTime OldestTransport(const QDateTime &now)
{
    return now.addMonths(-3);
}

// A positive state is unsent at any age, and a negative one only without a last word and with a
// transport of the last three months: on 15 June, one of 1 March has dropped out. Null is unsent
// too, but for direct sending only without a log, which would mean that the guide left in a file.
// Zero meets none of these.
QString UnsentCondition(TGuideRoute route)
{
    // What was refused stays refused once nobody wants to know of it any more.
    return QString(
               " AND (D.EST_ENV_DIR > 0 OR (D.EST_ENV_DIR < 0 AND NOT %1 AND D.DATAHORA > %2)"
               " OR (D.EST_ENV_DIR IS NULL%3))")
        .arg(SendingEndedIn(LastWords), SQLDateTime(OldestTransport(ServerNow())),
             route == TGuideRoute::Direct ? " AND D.LOG_ENV_DIR IS NULL" : "");
}

QString AwaitingFileCondition()
{
    return "D.EST_ENV_DIR IS NULL AND D.LOG_ENV_DIR > 0";
}

QString PendingGuidesCondition(TGuideRoute route)
{
    return ReportableGuidesCondition() + UnsentCondition(route)
           + QString(" AND (D.CODIGO_ESTADO <> %1 OR D.DCC_ATDOCCODEID > '')").arg(DocState::Cancelled);
}

void ChangeUnsentGuides(const std::set<int> &guides, TGuideRoute route, const QString &column, int value)
{
    for (const int guide : guides)
        ExecSQL(
            "UPDATE DOC_CAB_CLI D SET " + column + " = :VALOR WHERE D.CODIGO_DOCUMENTO = :DOC" + UnsentCondition(route),
            {{"VALOR", value}, {"DOC", guide}});
}

// Guides with a negative state leave UnsentCondition by age alone; this closes the old ones whose
// state is positive or null.
void EncerrarTransportesAntigos(TGuideRoute route, const QDateTime &now)
{
    std::set<int> stale;
    ForEachRow("SELECT D.CODIGO_DOCUMENTO FROM DOC_CAB_CLI D WHERE " + CompanyGuides() + UnsentCondition(route)
                   + " AND D.DATAHORA <= :LIMITE",
               {{"EMPRESA", CurrentCompanyId()}, {"LIMITE", OldestTransport(now)}},
               [&stale](const TRow &row) { stale.insert(row.At(0).toInt()); });
    // Who gives up waiting only sends them once more.
    (void)RunPosting({.clientDocs = stale}, [&](const QDateTime &) {
        // The list was read before the lock, but the update repeats UnsentCondition, so a guide
        // settled in between is left alone.
        ChangeUnsentGuides(stale, route, "EST_ENV_DIR", SendState::Registered);
        return TVerdict();
    });
}

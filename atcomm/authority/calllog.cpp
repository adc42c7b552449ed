/*
 * Keeps copies of the calls in a folder of log files, if a property of the current company asks
 * for it. The folder must exist as well: without MakeCallLogFolder, LogsATCalls stays false.
 */
#include "atcomm/authority/calllog.h"

#include "frame/data/appprops.h"
#include "frame/start/session.h"
#include "platform/system/installation.h"

#include <QDir>

static QString CallLogFolder()
{
    return DataFolder() + "/Logs";
}

void MakeCallLogFolder()
{
    QDir().mkpath(CallLogFolder());
}

bool LogsATCalls()
{
    return GetAppProp("LogComunicacoesAT_" + QString::number(CurrentCompanyId()), AppPropOwner::Everybody).prop1 == "1"
           && QDir(CallLogFolder()).exists();
}

QString CallLogPath(TATOperation operation, int docCode)
{
    // Indexed by the value of the operation, so the order must follow that of TATOperation.
    static constexpr const char *Prefixes[] = {"invoice_", "work_", "payment_", "transp_"};
    return CallLogFolder() + '/' + Prefixes[int(operation)] + QString::number(docCode)
           + QDateTime::currentDateTime().toString("_yyyyMMdd_HHmm");
}

// An empty path means that nothing is logged. A failed write leaves just a warning, so it does not
// disturb the sending.
void WriteCallLog(const QString &path, const QString &ending, const QByteArray &content)
{
    if (path.isEmpty())
        return;
    QFile file(path + ending);
    if (!file.open(QFile::WriteOnly) || file.write(content) != content.size())
        qWarning("%s: %s", qPrintable(file.fileName()), qPrintable(file.errorString()));
}

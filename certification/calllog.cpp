/*
 * Decides whether a company's calls to the tax authority are logged, names the log files and
 * writes them.
 */
#include "certification/calllog.h"

#include "frame/data/appprops.h"
#include "frame/start/session.h"
#include "platform/system/installation.h"

#include <QDir>
#include <QRegularExpression>

static QString CallLogFolder()
{
    return DataFolder() + "/Logs";
}

void MakeCallLogFolder()
{
    QDir().mkpath(CallLogFolder());
}

// Needs both the company's setting and an existing folder, so a workstation without the folder
// logs nothing.
bool LogsATCalls()
{
    return GetAppProp("LogComunicacoesAT_" + QString::number(CurrentCompanyId()), AppPropOwner::Everybody).prop1 == "1"
           && QDir(CallLogFolder()).exists();
}

QString CallLogPath(TATOperation operation, const QString &subject)
{
    // Indexed by the operation's value, so the order must follow TATOperation.
    static constexpr const char *Prefixes[] = {"invoice_", "work_", "payment_", "transp_", "series_"};
    static const QRegularExpression unfit("[^A-Za-z0-9_-]");
    // A refused series is mended and tried again within a minute.
    const char *const time = operation == TATOperation::RegisterSeries ? "_yyyyMMdd_HHmmss" : "_yyyyMMdd_HHmm";
    // A subject "FT A/123" gives "invoice_FT_A_123_20240105_0930", so the slash cannot be taken
    // for a folder.
    return CallLogFolder() + '/' + Prefixes[int(operation)] + QString(subject).replace(unfit, "_")
           + QDateTime::currentDateTime().toString(time);
}

void WriteCallLog(const QString &path, const QString &ending, const QByteArray &content)
{
    if (path.isEmpty())
        return;
    // WriteOnly empties an existing file, so a second call with the same path replaces the first
    // one's log.
    QFile file(path + ending);
    if (!file.open(QFile::WriteOnly) || file.write(content) != content.size())
        qWarning("%s: %s", qPrintable(file.fileName()), qPrintable(file.errorString()));
}

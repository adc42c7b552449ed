// How long a till waits while others post without a pause against the same rows, on a real server:
// tillsbench [TILLS] [SECONDS] [MILLISECONDS THAT A POSTING TAKES].

#include "documents/posting.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/database/createdatabase.h"
#include "tests/support/firebirdserver.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QThread>

static const char ServerVariable[] = "TILLS_DATABASE";

static int Argument(int position, int usual)
{
    return QCoreApplication::arguments().value(position, QString::number(usual)).toInt();
}

static void Till()
{
    const QStringList login = qEnvironmentVariable(ServerVariable).split('\n');
    TDatabase::Main().Connect({.database = login[0], .password = login[1]});
    SetCurrentCompanyId(1);
    std::vector<qint64> waits;
    qint64 previous = 0;
    qint64 mostTurns = 0;
    for (const QDeadlineTimer end(1000 * Argument(2, 20)); !end.hasExpired();) {
        QElapsedTimer asked;
        asked.start();
        const TVerdict refusal = RunPosting({.numbering = {ClientType::DebitEntry}}, [&](const QDateTime &now) {
            waits.push_back(asked.elapsed());
            const qint64 number = *NextYearNumber(TNumbered::ClientDocs, ClientType::DebitEntry, now.date().year());
            InsertRow("DOC_CAB_CLI", {{"ID_EMPRESA", 1}, {"CODIGO_TIPO", ClientType::DebitEntry}, {"NUMERO", number}});
            mostTurns = std::max(mostTurns, previous == 0 ? 0 : number - previous - 1);
            previous = number;
            QThread::msleep(Argument(3, 10));
            return TVerdict();
        });
        if (refusal)
            qFatal("A posting was given up.");
    }
    std::ranges::sort(waits);
    std::printf(
        "%5zu documents; waited %4lld ms as a rule, %5lld ms at most; at most %lld of the others' between two\n",
        waits.size(), waits[waits.size() / 2], waits.back(), mostTurns);
    TDatabase::Main().Disconnect();
}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    if (qEnvironmentVariableIsSet(ServerVariable)) {
        Till();
        return 0;
    }
    const TFirebirdServer server;
    CreateDatabase({.database = server.FilePath("dados.fdb")});
    TDatabase::Main().Disconnect();
    qputenv(ServerVariable, (server.Login().database + "\n" + server.Login().password).toUtf8());
    std::vector<QProcess> tills(Argument(1, 3));
    for (QProcess &till : tills) {
        till.setProcessChannelMode(QProcess::ForwardedChannels);
        till.start(application.applicationFilePath(), application.arguments().mid(1));
    }
    int failed = 0;
    for (QProcess &till : tills)
        failed += !till.waitForFinished(-1) || till.exitStatus() != QProcess::NormalExit || till.exitCode() != 0;
    return failed;
}

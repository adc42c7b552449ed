// How long a till waits while others post without a pause against the same rows, on a real server:
// tillsbench [TILLS] [SECONDS] [MILLISECONDS THAT A POSTING TAKES].

#include "documents/posting.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/database/createdatabase.h"
#include "tests/benchmarks/tills.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QThread>

static void Till()
{
    ConnectTill();
    SetCurrentCompanyId(1);
    std::vector<qint64> waits;
    qint64 previous = 0;
    qint64 mostTurns = 0;
    // The time limit, in seconds, is tested between postings, so the last one is finished even if
    // it runs over.
    for (const QDeadlineTimer end(1000 * Argument(2, 20)); !end.hasExpired();) {
        QElapsedTimer asked;
        asked.start();
        const TVerdict refusal = RunPosting({.numbering = {ClientType::DebitEntry}}, [&](const QDateTime &now) {
            // RunPosting calls this once it is the till's turn, so the time since asking is the
            // wait.
            waits.push_back(asked.elapsed());
            const qint64 number = *NextYearNumber(TNumbered::ClientDocs, ClientType::DebitEntry, now.date().year());
            InsertRow("DOC_CAB_CLI", {{"ID_EMPRESA", 1}, {"CODIGO_TIPO", ClientType::DebitEntry}, {"NUMERO", number}});
            // Numbers between two of its own went to the other tills: after 5, a 9 means that 3
            // came between. The first posting has nothing to compare with and counts 0.
            mostTurns = std::max(mostTurns, previous == 0 ? 0 : number - previous - 1);
            previous = number;
            QThread::msleep(Argument(3, 10));
            return TVerdict();
        });
        if (refusal)
            qFatal("A posting was given up.");
    }
    // Sorted, the middle element is the usual wait and the last one the longest. Both need at
    // least one posting.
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
    // The tills are this same program, started by RunTills with the variable set, so this must be
    // asked before a server is started.
    if (IsTill()) {
        Till();
        return 0;
    }
    const TFirebirdServer server;
    CreateDatabase({.database = server.FilePath("dados.fdb")});
    TDatabase::Main().Disconnect();
    // The exit code is the number of tills that failed.
    return RunTills(server);
}

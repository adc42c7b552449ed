// Sends documents of a copy of a database of makevolume to the stand-in of the tax authority, which judges them all:
// MERCALO_DATA=FOLDER sendingbench DATABASE 2025-01-01 2025-12-31 10000 [MANNER]

#include "atcomm/authority/atsender.h"
#include "atcomm/authority/sendingrun.h"
#include "backup/ground/datachecks.h"
#include "certification/keys.h"
#include "frame/start/session.h"
#include "tests/atcomm/authority/standin.h"
#include "tests/benchmarks/stopwatch.h"

#include <sys/resource.h>

static long Megabytes()
{
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // The peak since the process began, which Linux gives in kilobytes.
    return usage.ru_maxrss / 1024;
}

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    if (argc < 5 || qEnvironmentVariableIsEmpty("MERCALO_DATA")) {
        std::puts("MERCALO_DATA=FOLDER sendingbench DATABASE FIRST-DAY LAST-DAY COUNT [MANNER]");
        return 2;
    }
    TDatabase::Main().Connect({.database = argv[1]});
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    if (const QString problem = EnsureInstallationKeys(); !problem.isEmpty())
        qFatal("%s", qPrintable(problem));
    const TATStandIn at;
    at.Set("always", application.arguments().mid(5));
    const TPeriod period{QDate::fromString(argv[2], Qt::ISODate), QDate::fromString(argv[3], Qt::ISODate)};

    // Held in a variable to the end of main, so that it outlasts both the searches and the
    // sending.
    const auto lock = BloquearComunicacao(DocumentSendingLock);
    TStopwatch watch;
    // Called for its time alone, like UnsentGuides below; what they return isn't used.
    FindDocsWithoutLines(TDatabase::Main());
    watch.Lap("Documents without lines");
    UnsentGuides();
    watch.Lap("Unsent guides");
    std::vector<int> docs = UnsentDocs(period);
    // Cuts the list to COUNT but doesn't lengthen it, which would add documents with code 0: with
    // 300 unsent and a COUNT of 10,000 it stays at 300.
    docs.resize(std::min<size_t>(docs.size(), QString(argv[4]).toUInt()));
    watch.Lap("Unsent documents");

    TATSender sender(TSendLog::Documents, ObterCredenciaisAT());
    const TSendingOutcome outcome = EnviarDocumentosAT(sender, docs, period.from, [](int done, int) {
        // The processor time counts from the start of the process, so the searches above are in
        // it.
        if (done % 2000 == 0)
            std::printf("%6d sent: %.1f s of the processor, at most %ld MB\n", done,
                        double(std::clock()) / CLOCKS_PER_SEC, Megabytes());
        return true;
    });
    // The count is at least 1, so that a run that processed nothing doesn't share its time among
    // zero documents.
    watch.Lap("Each document", std::max(outcome.processed, 1));
    // Takes the journal entry at the place of the last document: after 300 documents, entry 299,
    // counted from zero.
    std::printf("%d of %d registered over %s connection(s), at most %ld MB\n", outcome.registered, outcome.processed,
                qPrintable(at.Journal(TATStandIn::Connection).value(outcome.processed - 1)), Megabytes());
    TDatabase::Main().Disconnect();
}

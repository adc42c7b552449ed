// Converts a database into another beside it, which it deletes again:
// conversionbench DATABASE
// For the steps of older versions, lower ZOR.VERSAOBD in a copy of a database of makevolume. The database may be on a
// server, with its password in ISC_PASSWORD.

#include "backup/ground/scratchdatabase.h"
#include "backup/upgrade/conversion.h"

#include <QCoreApplication>
#include <QElapsedTimer>

#include <sys/resource.h>

#include <cstdio>
#include <ctime>

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    if (argc != 2) {
        std::puts("conversionbench DATABASE");
        return 2;
    }
    const TDatabaseLogin login{.database = argv[1], .password = qEnvironmentVariable("ISC_PASSWORD")};
    TDatabase::Main().Connect(login);
    TDatabase older;
    older.Connect(login);
    const TScratchDatabase converted("_Conv");
    QElapsedTimer elapsed;
    elapsed.start();
    const TConversionReport report = ConvertDataAfterUpgrade(older, converted.Login());
    for (const QString &text : report.failures + report.notices)
        std::puts(qUtf8Printable(text.simplified()));
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    std::printf("%.1f s, %.1f s of the processor, most memory: %ld MB\n", double(elapsed.elapsed()) / 1000,
                double(std::clock()) / CLOCKS_PER_SEC, usage.ru_maxrss / 1024);
}

// Writes the audit file of a period in a copy of a database of makevolume, and imports it again:
// saftbench DATABASE 2025-01-01 2025-12-31 FILE

#include "frame/company/company.h"
#include "frame/start/session.h"
#include "taxfiles/import/saftimport.h"
#include "taxfiles/saft/saftselection.h"

#include <sys/resource.h>

#include <iostream>

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    if (argc != 5) {
        std::cerr << "saftbench DATABASE FIRST-DAY LAST-DAY FILE\n";
        return 2;
    }
    TDatabase::Main().Connect({.database = argv[1]});
    SetCurrentCompanyId(1);
    LoadCompany(1);
    const TPeriod period{QDate::fromString(argv[2], Qt::ISODate), QDate::fromString(argv[3], Qt::ISODate)};
    // The moment is fixed once in this value, so that the file and the counts below select by the
    // same one.
    const TSaftExport what{TSaftMode::Full, period, ServerNow()};
    const QString file = argv[4];
    QElapsedTimer clock;
    clock.start();
    WriteSaftFile(what, file);
    // Read before the sections are counted, since those queries aren't part of writing the file.
    const double seconds = double(clock.elapsed()) / 1000;

    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    size_t docs = 0;
    for (const TSaftSection section : SaftSections)
        docs += SaftDocCodes(what, section).size();
    std::cout << docs << " documents, " << SaftDocCodes(what, TSaftSection::SalesInvoices).size()
              << " of them invoices: " << seconds << " s, " << usage.ru_utime.tv_sec + usage.ru_stime.tv_sec
              << " s of the processor, " << usage.ru_maxrss / 1024 << " MB\n";

    // The survey is timed together with the import. The memory printed after it is the peak of the
    // whole process, so it can't be lower than the figure for writing.
    clock.restart();
    const TSaftContents contents = SurveySaftFile(file);
    ImportSaftFile(file, {.clients = true, .articles = true});
    getrusage(RUSAGE_SELF, &usage);
    // Shifting by 20 divides by 1,048,576 and drops the rest: a file of 5,500,000 bytes counts as
    // 5 MB.
    std::cout << "Import of " << (QFileInfo(file).size() >> 20) << " MB with " << contents.clients + contents.articles
              << " records: " << double(clock.elapsed()) / 1000 << " s, at most " << usage.ru_maxrss / 1024 << " MB\n";
    TDatabase::Main().Disconnect();
}

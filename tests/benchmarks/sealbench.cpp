// Signs, seals and verifies documents of a copy: sealbench VOLUME.fdb (made by makevolume).

#include "certification/keys.h"
#include "certification/seal.h"
#include "certification/signature.h"
#include "frame/start/session.h"
#include "platform/database/query.h"

#include <iostream>

// Runs work once for the whole batch and divides by count, so work must do its own loop: 0.5 s for
// 10,000 documents prints as 50 µs each.
template <typename F>
static void Measure(const char *what, int count, F &&work)
{
    // Processor time, the engine's included.
    const std::clock_t start = std::clock();
    work();
    const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;
    std::printf("%-24s %6d documents %7.3f s  %6.0f µs each\n", what, count, seconds, seconds / count * 1e6);
}

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    if (argc < 2) {
        std::cerr << "sealbench VOLUME.fdb\n";
        return 1;
    }
    QTemporaryDir folder;
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    const QString copy = folder.filePath("volume.fdb");
    // Sealing writes to the database, so it is done on a copy that goes away with the temporary
    // folder.
    QFile::copy(QFile::decodeName(argv[1]), copy);
    TDatabase::Main().Connect({.database = copy});
    SetCurrentCompanyId(1);
    if (const QString problem = EnsureInstallationKeys(); !problem.isEmpty()) {
        std::cerr << problem.toStdString() << '\n';
        return 1;
    }

    // Must match FIRST in the query: the loops over docs are measured as this many documents.
    constexpr int Count = 10'000;
    QList<int> docs;
    TQuery query;
    query.Open("SELECT FIRST 10000 CODIGO_DOCUMENTO FROM DOC_CAB_CLI ORDER BY CODIGO_DOCUMENTO DESC");
    for (; !query.Eof(); query.Next())
        docs.push_back(query.Value(0).toInt());
    query.Close();

    Measure("Sign", Count, [] {
        // Each signature becomes part of the next text, so every round needs the result of the one
        // before.
        QString previous;
        for (int i = 0; i < Count; ++i)
            previous = SignDocHash("2026-03-02;2026-03-02T10:30:05;1 2601/000001;123.00;" + previous);
    });
    Measure("Check the key's version", Count, [] {
        // One transaction around the loop keeps its start out of the cost of each call.
        TTransaction transaction;
        for (int i = 0; i < Count; ++i)
            SigningKeyVersion();
    });
    // Has to run before the two checks below, which look at the seals it commits.
    Measure("Seal", Count, [&] {
        TTransaction transaction;
        for (const int doc : docs)
            SealDoc(doc);
        transaction.Commit();
    });
    Measure("Verify", Count, [&] {
        for (const int doc : docs) {
            if (!VerifyDocSeal(doc, false))
                std::cerr << doc << " does not verify\n";
        }
    });
    // Checks the same documents in one call, to compare with the check one by one above.
    Measure("Verify together", Count, [&] {
        if (const qsizetype changed = FindChangedDocs(docs).size(); changed > 0)
            std::cerr << changed << " do not verify\n";
    });
    TDatabase::Main().Disconnect();
    return 0;
}

// Reads and writes beside isql-fb on the same database: databench VOLUME.fdb (made by makevolume).

#include "platform/database/datasetmodel.h"
#include "platform/database/query.h"

#include <iostream>

// Compares reads and writes through the program's own database layer with isql-fb running the same
// statements on the same file. The two take turns: the own connection is closed before isql-fb
// starts and opened again afterwards. Both sides commit rows marked 'medida', which the last
// statement deletes. A separate figure times the first page of a grid, for which isql-fb has no
// counterpart.
static double Seconds(const std::function<void()> &work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e9;
}

// The time covers the whole life of the process: its start, the connection, the statements and the
// exit. What it prints goes to the null device, so no terminal slows it down.
static double Isql(const QString &path, const QString &statements)
{
    return Seconds([&] {
        QProcess process;
        process.setStandardOutputFile(QProcess::nullDevice());
        process.start("isql-fb", {"-user", "SYSDBA", "-sql_dialect", "1", path});
        process.write(statements.toLatin1());
        // The end of the input is what makes isql-fb leave. Without it the process would wait for
        // more statements, and the wait below has no time limit.
        process.closeWriteChannel();
        process.waitForFinished(-1);
        if (process.exitCode() != 0)
            std::cerr << process.readAllStandardError().toStdString();
    });
}

// A ratio under 1 means that the own layer was faster: 2 s against 4 s prints 0.50.
static void Report(const char *what, double own, double isql)
{
    std::printf("%-45s %8.3f s   isql-fb %8.3f s   ratio %.2f\n", what, own, isql, own / isql);
}

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    if (argc < 2) {
        std::cerr << "databench VOLUME.fdb\n";
        return 1;
    }
    const QString path = QFileInfo(QFile::decodeName(argv[1])).absoluteFilePath();
    TDatabase database;
    const auto connect = [&] { database.Connect({.database = path}); };

    const QString rows = "SELECT FIRST 1000000 * FROM DOC_DUMP_CLI";
    connect();
    const auto readAll = [&] {
        TQuery query(database);
        query.Open(rows);
        query.RecordCount();
    };
    readAll();  // both sides then read from the system's cache
    // The warm-up connection is closed, so the measured read starts on a fresh one, as that of
    // isql-fb does.
    database.Disconnect();
    connect();
    const double own = Seconds(readAll);
    const double firstPage = Seconds([&] {
        TQuery query(database);
        query.Open("SELECT * FROM DOC_DUMP_CLI");
        TDataSetModel model(&query);
        model.fetchMore({});
        // Asks for the text of each cell in 50 rows, as a grid would to paint them, but without a
        // window. The rows have to be fetched into the model first.
        for (int row = 0; row < 50; ++row) {
            for (int column = 0; column < model.columnCount(); ++column)
                model.data(model.index(row, column), Qt::DisplayRole);
        }
    });
    database.Disconnect();
    Report("1,000,000 rows of DOC_DUMP_CLI", own, Isql(path, rows + ";\n"));
    std::printf("%-45s %8.1f ms\n", "first page of DOC_DUMP_CLI in a grid", firstPage * 1000);

    const QString insert =
        "INSERT INTO LOG_ADM (ID_EMPRESA, DATA, CODIGO_CATEGORIA, CODIGO_ARTIGO, CODIGO_UTILIZADOR, DESCRICAO)"
        " VALUES (1, '12/31/2024', 0, %1, 1, 'medida')";
    QString script;
    // Built before either clock starts. Both sides run the same 10,000 statements, which differ
    // only in the number put in for %1.
    for (int i = 0; i < 10'000; ++i)
        script += insert.arg(i) + ";\n";
    connect();
    const double writing = Seconds([&] {
        TTransaction transaction(database);
        for (int i = 0; i < 10'000; ++i)
            database.Execute(insert.arg(i));
        transaction.Commit();
    });
    database.Disconnect();
    // The COMMIT added to the script matches the one above, so each side pays for a single commit.
    Report("10,000 single inserts in one transaction", writing, Isql(path, script + "COMMIT;\n"));
    connect();
    // Goes by the text alone, so it takes the rows of both sides at once.
    database.Execute("DELETE FROM LOG_ADM WHERE DESCRICAO = 'medida'");
}

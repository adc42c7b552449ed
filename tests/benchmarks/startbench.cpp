/*
 * Times two things with Google Benchmark: the whole program, run as a child process until it quits
 * by itself, and the check of a password against its stored hash. The first prepares one database
 * before its loop and leads each run to it through the environment; the second needs no database.
 */
#include "frame/login/password.h"
#include "platform/database/createdatabase.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>

// The daily start, from the process to the window that asks for login and password.
static void StartToLogin(benchmark::State &state)
{
    const QTemporaryDir data;
    CreateDatabase({.database = data.filePath("mercalo.fdb")});
    {
        // The block ends this connection before the program opens the same file.
        TDatabase database;
        database.Connect({.database = data.filePath("mercalo.fdb")});
        database.Execute("UPDATE USERS SET PASSWD = 'segredo'");
    }
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("MERCALO_DATA", data.path());
    environment.insert("XDG_RUNTIME_DIR", data.path());
    environment.insert("QT_QPA_PLATFORM", "offscreen");
    for (auto _ : state) {
        QProcess program;
        program.setProcessEnvironment(environment);
        program.start(QCoreApplication::applicationDirPath() + "/../mercalo", {"--quit-when-ready"});
        if (!program.waitForFinished() || program.exitCode() != 0)
            state.SkipWithError("The program did not start.");
    }
}
// Real time, because the work is done in the child process and hardly shows in the processor time
// of this one.
BENCHMARK(StartToLogin)->Unit(benchmark::kMillisecond)->UseRealTime();

static void CheckPassword(benchmark::State &state)
{
    const QString stored = HashSecret("segredo");
    for (auto _ : state)
        benchmark::DoNotOptimize(SecretMatches("segredo", stored));
}
BENCHMARK(CheckPassword)->Unit(benchmark::kMillisecond);

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}

// Backs up and restores a copy of a database of makevolume, beside the engine's own tool and zip doing the same:
// backupbench DATABASE FOLDER
// The database may be on a server, with its password in ISC_PASSWORD.

#include "backup/runs/backuprun.h"
#include "backup/runs/restorerun.h"
#include "platform/database/apartwork.h"
#include "platform/database/firebirdservices.h"

#include <sys/resource.h>

#include <iostream>

namespace {

// Answers in place of a user, so that a backup and a restore run unattended. The messages go to
// stderr, which keeps them out of the figures on stdout, and simplified() folds a text of several
// lines into one.
struct TAgreeing : TAsk
{
    void Tell(const QString &text, Tone) override { std::cerr << text.simplified().toStdString() << '\n'; }
    bool Confirm(const QString &, Preset) override { return true; }
    std::optional<QString> Input(const QString &, const QString &, int) override { return "Medição"; }
};

double Seconds(const std::function<void()> &work)
{
    QElapsedTimer elapsed;
    elapsed.start();
    work();
    return double(elapsed.elapsed()) / 1000;
}

// The own time was taken before this call, so the two sides do not run at once. A ratio under 1
// means this program was faster: 6 s against 8 s prints 0.75.
void Compare(const char *what, double own, const QString &commands)
{
    // With -e the shell stops at the first command that fails, so zip does not run after a gbak
    // that failed.
    const double tools = Seconds([&] { QProcess::execute("sh", {"-ec", commands}); });
    std::printf("%-8s %6.1f s, the tools %6.1f s: %.2f times\n", what, own, tools, own / tools);
    std::fflush(stdout);
}

}  // namespace

int main(int argc, char **argv)
{
    // Comes before the application object and the check of the arguments: when there is a result,
    // this run ends here with it as the exit code.
    if (const auto result = DoApartWork(argc, argv))
        return *result;
    const QCoreApplication application(argc, argv);
    if (argc != 3) {
        std::cerr << "backupbench DATABASE FOLDER\n";
        return 2;
    }
    const TDatabaseLogin login{.database = argv[1], .password = qEnvironmentVariable("ISC_PASSWORD")};
    // The tool restores under a name of its own, so the database given is not overwritten; the
    // extra one is removed at the end.
    const TDatabaseLogin other{login.database + "_gbak", login.user, login.password};
    const QTemporaryDir folder(argv[2] + QString("/medida"));
    TAgreeing ask;
    QElapsedTimer clock;
    QString last;
    // The same step may be reported many times. exchange() stores the new text and gives back the
    // one before, so a step is printed only when it changes.
    const TRunContext run{ask, [&](const QString &step, int, int) {
                              if (std::exchange(last, step) != step)
                                  std::printf("  %6.1f %s\n", double(clock.elapsed()) / 1000, qUtf8Printable(step));
                              return true;
                          }};
    // Connecting and disconnecting stay outside the timed part, and the connection is closed
    // before the tool opens the same database. The clock restarts here, so the printed steps count
    // from the start of each run.
    const auto own = [&](const std::function<void()> &work) {
        TDatabase::Main().Connect(login);
        clock.start();
        const double seconds = Seconds(work);
        TDatabase::Main().Disconnect();
        return seconds;
    };
    const QString enter = "cd '" + folder.path() + "'; ";
    QString file;
    // The own run is an argument, so it has ended and set file before Compare starts the tools.
    Compare("backup",
            own([&] { file = RunBackup({.settings = {.folder = folder.path(), .compress = true}}, run).file; }),
            enter + "gbak -b -user SYSDBA '" + login.database + "' t.fbk; zip -qm t.zip t.fbk");
    // Needs the backup step before it: file comes from there, and so does t.zip, into which zip -m
    // moved t.fbk.
    Compare("restore", own([&] { RunRestore(file, run); }),
            enter + "unzip -q t.zip; gbak -c -user SYSDBA t.fbk '" + other.database + "'");
    TFirebirdServices(other).Remove();
    rusage usage;
    // RUSAGE_SELF leaves out child processes, so the tools do not count. Linux gives ru_maxrss in
    // kilobytes, hence the division by 1024.
    getrusage(RUSAGE_SELF, &usage);
    std::printf("most memory: %ld MB\n", usage.ru_maxrss / 1024);
}

// businessyear FOLDER [SEED]: a new installation in FOLDER, a year of a business in it, and the files that it hands to
// others. Ends with 1 when the books do not add up. MERCALO_STEPS sets the number of operations; tests/year/judge.py
// holds the files against the authorities' rules.
//
// businessyear --figures DATABASE: every figure that the program shows of the business in the file, as text. Of two
// versions of the program over the same data, diff tells what one of them reckons otherwise.

#include "frame/company/company.h"
#include "frame/start/session.h"
#include "mainwindow/linking.h"
#include "platform/database/apartwork.h"
#include "platform/database/database.h"
#include "platform/forms/theme.h"
#include "platform/text/qttexts.h"
#include "tests/support/answers.h"
#include "tests/support/sanitizeroptions.h"
#include "tests/year/audit.h"
#include "tests/year/figures.h"
#include "tests/year/yearfiles.h"
#include "tests/year/yearwork.h"

#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QProgressBar>

#include <ibase.h>

namespace {

constexpr int WholeYear = 10'000;  // operations

// Nobody is there to answer a window, but for the lists and cards of the small tables.
class TNoWindows : public QObject
{
public:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        const auto *window = event->type() == QEvent::Show ? qobject_cast<QDialog *>(object) : nullptr;
        if (window && window->isModal() && !window->findChild<QProgressBar *>() && !window->inherits("TGrlEdicao")
            && !window->inherits("TGrlFichaAlter"))
            qFatal("A window waits for an answer: %s", qPrintable(Answers::TextOf(window)));
        return false;
    }
};

QStringList Play(const QString &folder, unsigned seed, int operations)
{
    const TPlayedYear year = PlayYear(seed, operations);
    QStringList findings;
    for (const auto &[what, count] : year.done) {
        std::printf("%6d %s\n", count, qPrintable(what));
        // What the program always refuses leaves books that add up.
        if (count == 0 && operations >= WholeYear)
            findings << "The year has no " + what;
    }
    for (const auto &[text, count] : year.refusals)
        std::printf("%6d refused: %s\n", count, qPrintable(text));
    WriteYearFiles(folder);
    std::printf("The supervisor's password is %s.\n", TYearShop::Password);
    findings += AuditBooks() + AuditPrintedTotals(PricesHaveVATOn) + AuditSignatures();

    const TDatabaseLogin login = TDatabase::Main().Login();
    TDatabase::Main().Disconnect();
    TDatabase::SetForcedWrites(login, true);
    return findings;
}

// Makes the folder that the arguments name the installation's.
bool WorkIn(const QStringList &arguments)
{
    const QDir folder(arguments.value(1));
    if (arguments.size() < 2 || arguments.size() > 3 || arguments[1].startsWith('-') || !folder.isEmpty()
        || !folder.mkpath("."))
        return false;
    qputenv("MERCALO_DATA", QFile::encodeName(folder.absolutePath()));
    return true;
}

QStringList ShowFigures(const QString &database)
{
    TDatabase::Main().Connect({.database = database});
    LinkSubsystems();
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    const QDateTime last = ReadValue("SELECT MAX(DATA_EMISSAO) FROM DOC_CAB_CLI").toDateTime();
    // The last document of a played year is of the next one's first day.
    SetServerClock([last] { return last.addDays(-1); });
    WriteFigures(stdout);
    return {};
}

}  // namespace

int main(int argc, char **argv)
{
    if (const auto result = DoApartWork(argc, argv))
        return *result;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    QApplication::setApplicationName("Mercalo");
    QApplication::setApplicationVersion(PROGRAM_VERSION);
    SpeakPortuguese(application);
    ApplyTheme(application);
    TNoWindows noWindows;
    application.installEventFilter(&noWindows);

    const QStringList arguments = QApplication::arguments();
    const bool figures = arguments.size() == 3 && arguments[1] == "--figures";
    if (!figures && !WorkIn(arguments)) {
        std::fputs("businessyear FOLDER [SEED]\nFOLDER is a new or empty one.\nbusinessyear --figures DATABASE\n",
                   stderr);
        return 2;
    }
    qunsetenv("MERCALO_DATABASE");

    QStringList findings;
    try {
        findings = figures ? ShowFigures(arguments[2])
                           : Play(QDir(arguments[1]).absolutePath(), arguments.value(2, "1").toUInt(),
                                  qEnvironmentVariable("MERCALO_STEPS", QString::number(WholeYear)).toInt());
    } catch (const EDatabaseError &error) {
        findings << error.Text() + " (" + error.Detail() + ')';
    } catch (const std::exception &error) {
        findings << error.what();
    }
    for (const QString &finding : findings)
        std::fprintf(stderr, "%s\n", qPrintable(finding.simplified()));
    TDatabase::Main().Disconnect();
    fb_shutdown(0, fb_shutrsn_exit_called);
    return findings.isEmpty() ? 0 : 1;
}

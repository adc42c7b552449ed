#include "backup/backupentries.h"
#include "dormant/paradox/grlbkup.h"
#include "frame/dialogs/showaddress.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/cleanend.h"
#include "frame/start/connection.h"
#include "frame/start/sessiontimer.h"
#include "frame/start/startup.h"
#include "mainwindow/mainform.h"
#include "platform/database/apartwork.h"
#include "platform/database/database.h"
#include "platform/forms/screenscale.h"
#include "platform/forms/theme.h"
#include "platform/paper/printer.h"
#include "platform/system/crashrestart.h"
#include "platform/system/singleinstance.h"
#include "platform/text/qttexts.h"
#include "printing/defaults/defaulttemplates.h"
#include "support/directsupport.h"
#include "support/maker/check_update.h"

#include <QApplication>
#include <QKeyEvent>
#include <QRegularExpression>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QTimer>
#include <QWindow>

#include <ibase.h>

#include <clocale>
#include <csignal>

#include <langinfo.h>
#include <unistd.h>

namespace {

// Alt and the letter of a button that is grey or absent, which a field would take as typed. Menus do go by that text.
bool IsStrayAccelerator(const QObject *receiver, const QEvent *event)
{
    if (event->type() != QEvent::KeyPress || !receiver->isWidgetType() || receiver->inherits("QMenu")
        || receiver->inherits("QMenuBar"))
        return false;
    const auto *key = static_cast<const QKeyEvent *>(event);
    return (key->modifiers() & ~Qt::ShiftModifier) == Qt::AltModifier && !key->text().isEmpty();
}

// A failure that no screen has dealt with ends what the user started, not the program.
class TApplication : public QApplication
{
public:
    using QApplication::QApplication;

    bool notify(QObject *receiver, QEvent *event) override
    {
        try {
            if (!IsStrayAccelerator(receiver, event))
                return QApplication::notify(receiver, event);
            const auto *key = static_cast<QKeyEvent *>(event);
            QKeyEvent textless(QEvent::KeyPress, key->key(), key->modifiers());
            return QApplication::notify(receiver, &textless);
        } catch (const std::exception &error) {
            const auto *database = dynamic_cast<const EDatabaseError *>(&error);
            qWarning("%s (%s)", error.what(), database ? qPrintable(database->Detail()) : typeid(error).name());
            // Under the message the window would be painted again, and fail again.
            if (event->type() != QEvent::Paint)
                ShowGrlMessage(QString::fromUtf8(error.what()), GrlKind::Error);
            return false;
        }
    }
};

// How a desktop ends a program. The database engine does not survive these signals in its threads, which inherit the
// block, and has handlers of its own that would only cut its connection.
constexpr int EndSignals[] = {SIGTERM, SIGINT, SIGHUP};

void MaskEndSignals(int how)
{
    sigset_t signals;
    sigemptyset(&signals);
    for (const int signal : EndSignals)
        sigaddset(&signals, signal);
    pthread_sigmask(how, &signals, nullptr);
}

// The way out of main, and of exit(), which Qt and the libraries under it call when the screen is gone. What belongs to
// the main thread goes before the engine's exit handlers, which would wait for what is still open.
class TLastStep
{
public:
    int result = 1;

    ~TLastStep()
    {
        // An engine that has met damage may wait for itself for ever, while no window is left to tell of it.
        constexpr unsigned Seconds = 15;
        static const int answer = result;
        std::signal(SIGALRM, [](int) { _exit(answer); });
        alarm(Seconds);
        if (qApp)
            LeaveAtExit();
        EndUse();
        // Its threads would outlive what they use.
        fb_shutdown(0, fb_shutrsn_exit_called);
    }
};

int endPipe[2];

void HearEndSignals()
{
    for (const int signal : EndSignals)
        std::signal(signal, [](int) { [[maybe_unused]] const auto written = write(endPipe[1], "x", 1); });
    MaskEndSignals(SIG_UNBLOCK);
}

void EndWithDesktop(QObject &form)
{
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, &form, [](QSessionManager &desktop) {
        // It would start the program again without its data folder.
        desktop.setRestartHint(QSessionManager::RestartNever);
        EndUnattended();
    });
    if (pipe(endPipe) != 0)
        return;
    auto *notifier = new QSocketNotifier(endPipe[0], QSocketNotifier::Read, &form);
    QObject::connect(notifier, &QSocketNotifier::activated, &form, [notifier] {
        notifier->setEnabled(false);
        EndUnattended();
    });
    HearEndSignals();
}

// For checks of an installation: ends the program once its first window stands.
void QuitWhenReady()
{
    auto *look = new QTimer(qApp);
    QObject::connect(look, &QTimer::timeout, qApp, [] {
        const QWindowList windows = QGuiApplication::topLevelWindows();
        if (std::ranges::any_of(windows, &QWindow::isExposed))
            QCoreApplication::exit();
    });
    look->start(50);
}

int Run(QApplication &application, char **argv)
{
    TSingleInstance instance;
    if (!instance.IsFirst()) {
        if (!instance.HasAnswer()) {
            ShowGrlMessage(
                "O programa já está aberto neste computador, mas não responde.\r\rPode estar a meio de um trabalho"
                " demorado: esperar uns minutos e tentar outra vez. Se não ajudar, reiniciar o computador.",
                GrlKind::Warning);
        } else if (instance.IsOutdated()) {
            ShowGrlMessage(
                "O programa foi atualizado, mas a versão anterior ainda está aberta.\r\rPara usar a nova, fechar o"
                " programa e abrir outra vez.",
                GrlKind::Information);
        }
        return 0;
    }
    const TFileOpener fileOpener;
    OnPaperLost = [](const QString &failure) { ShowGrlMessage(failure, GrlKind::Error, gbOk, {.alert = true}); };
    const bool onlyChecks = application.arguments().contains("--quit-when-ready");
    if (onlyChecks)
        QuitWhenReady();
    if (!AppStartup(onlyChecks))
        return 0;

    TMainForm form;
    QObject::connect(&form, &TMainForm::Ended, &application, [] { QCoreApplication::exit(); });
    QTimer::singleShot(0, &form, [&form] { EndWithDesktop(form); });
    instance.SetOnSecondStart([&form] {
        QWidget *dialog = QApplication::activeModalWidget();
        BringToFront(dialog ? dialog : &form);
    });
    std::optional<TCrashRestart> untilItStands(argv);
    if (!form.StartSession())
        return 0;
    // The engine takes the signals when it begins, which may be after the first message.
    QTimer::singleShot(0, &form, HearEndSignals);
    // By then the overview has read what it shows.
    QTimer::singleShot(10'000, &form, [&untilItStands] { untilItStands.reset(); });
    // In the event loop, where a failure is told.
    QTimer::singleShot(0, &form, [] { InstallDefaultTemplates(); });
    if (!onlyChecks) {
        QTimer::singleShot(0, &form, [&form] {
            WarnWithoutPrinter();
            RemindOfPdxBackup(&form);
            if (MainMenuItem("VerificarSuportedirectonoarranque1")->isChecked())
                CheckDirectSupport(&form, {MainMenuItem("Suportedirecto1"), MainMenuItem("Terminarsesso1")});
            OfferNewVersion(&form);
        });
    }
    return RunSession();
}

// The engine reads the names of files by the locale, and a scheduled job may have none.
void NameFilesInUtf8()
{
    std::setlocale(LC_CTYPE, "");
    if (qstrcmp(nl_langinfo(CODESET), "UTF-8") != 0)
        qputenv(qEnvironmentVariableIsEmpty("LC_ALL") ? "LC_CTYPE" : "LC_ALL", "C.UTF-8");
}

// The switch CCS, with or without a sign before it.
bool WantsUnattendedBackup(int argc, char **argv)
{
    static const QRegularExpression ccs("^[-/]{0,2}CCS$", QRegularExpression::CaseInsensitiveOption);
    return std::any_of(argv + 1, argv + argc, [](const char *argument) { return ccs.match(argument).hasMatch(); });
}

}  // namespace

int main(int argc, char **argv)
{
    MaskEndSignals(SIG_BLOCK);
    NameFilesInUtf8();
    if (const auto result = DoApartWork(argc, argv))
        return *result;
    if (const auto result = DoUseServer(argc, argv))
        return *result;
    const bool unattended = WantsUnattendedBackup(argc, argv);
    // A scheduled job has no screen.
    if (unattended)
        qputenv("QT_QPA_PLATFORM", "offscreen");
    // Only there do codes that are scanned while windows change stay whole, and every desktop has it.
    else if (qEnvironmentVariableIsSet("DISPLAY") && !qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
    // Looks and colours are the program's own. By those settings Qt would, on GNOME and others, have Enter open lists
    // and tick boxes instead of leading on.
    QApplication::setDesktopSettingsAware(false);
    ScaleToScreen(argc, argv);
    TApplication application(argc, argv);
    QApplication::setApplicationName("Mercalo");
    QApplication::setApplicationVersion(PROGRAM_VERSION);
    // Between two sessions no window is open.
    QApplication::setQuitOnLastWindowClosed(false);
    SpeakPortuguese(application);
    ApplyTheme(application);
    QApplication::setWindowIcon(ProgramIcon());

    thread_local TLastStep lastStep;
    lastStep.result = unattended ? ExecuteUnattendedBackup() : Run(application, argv);
    return lastStep.result;
}

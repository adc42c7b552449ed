#include "frame/start/startup.h"

#include "frame/forms/grlmessage.h"
#include "frame/start/grlsplashdlg.h"
#include "platform/paper/printer.h"
#include "platform/system/settings.h"
#include "platform/system/shell.h"

#include <QApplication>
#include <QScreen>
#include <QStandardPaths>
#include <QTemporaryDir>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

constexpr QSize SmallestScreen(800, 600);
static const QString SessionFolderPrefix = "mercalo-sessao-";

static bool ScreenIsLargeEnough()
{
    const QSize screen = QApplication::primaryScreen()->size();
    // Wayland may enlarge what X draws, and then tells it of fewer pixels than there are.
    if (qEnvironmentVariableIsSet("WAYLAND_DISPLAY") || SmallestScreen.boundedTo(screen) == SmallestScreen)
        return true;
    ShowGrlMessage("Este programa precisa de uma resolução minima de 800 x 600.", GrlKind::Error);
    return false;
}

// The maker's updater, where it is installed, may want the program out of its way.
static bool UpdaterTakesOver()
{
    constexpr int TakesOver = 1;
    const QString updater = QStandardPaths::locate(QStandardPaths::GenericDataLocation, "Rezazezad/Rezazezad");
    return !updater.isEmpty() && RunProgram(updater, {"/U", QApplication::applicationName()}) == TakesOver;
}

void WarnWithoutPrinter()
{
    const QString setting = "SemImpressora";
    const bool missing = DefaultPrinterName().isEmpty();
    if (missing == (WorkstationSetting(setting) == "S"))
        return;
    (void)SetWorkstationSetting(setting, missing ? "S" : "N");
    if (missing)
        ShowGrlMessage(
            "Esta aplicação necessita de uma impressora instalada e pré-definida no sistema, para trabalhar corretamente.\r"
            "Poderão ocorrer erros durante a utilização da aplicação.");
}

// Until the descriptor is closed or the process ends, however it ends. Below 0 when another holds it.
static int LockFolder(const QString &path)
{
    const int folder = open(QFile::encodeName(path).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0 || flock(folder, LOCK_EX | LOCK_NB) == 0)
        return folder;
    close(folder);
    return -1;
}

// Those of runs that were killed may hold a plain copy of all the data.
static void RemoveAbandonedTempDirs()
{
    for (const QFileInfo &folder :
         QDir::temp().entryInfoList({SessionFolderPrefix + '*'}, QDir::Dirs | QDir::NoSymLinks)) {
        // An empty one may be about to be locked.
        if (folder.ownerId() != geteuid() || QDir(folder.filePath()).isEmpty())
            continue;
        if (const int lock = LockFolder(folder.filePath()); lock >= 0) {
            QDir(folder.filePath()).removeRecursively();
            close(lock);
        }
    }
}

bool AppStartup(bool unattended)
{
    RemoveAbandonedTempDirs();
    if (unattended)
        return true;
    if (UpdaterTakesOver() || !ScreenIsLargeEnough())
        return false;
    ShowSplash();
    return true;
}

QString GetSessionTempDir()
{
    static const QTemporaryDir folder(QDir::temp().filePath(SessionFolderPrefix + "XXXXXX"));
    [[maybe_unused]] static const int heldToTheEnd = LockFolder(folder.path());
    return folder.path();
}

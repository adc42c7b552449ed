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

constexpr QSize SmallestScreen(800, 600);

static bool ScreenIsLargeEnough()
{
    const QSize screen = QApplication::primaryScreen()->size();
    if (screen.width() >= SmallestScreen.width() && screen.height() >= SmallestScreen.height())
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

bool AppStartup(bool unattended)
{
    if (unattended)
        return true;
    if (UpdaterTakesOver() || !ScreenIsLargeEnough())
        return false;
    ShowSplash();
    return true;
}

QString GetSessionTempDir()
{
    static const QTemporaryDir folder;
    return folder.path();
}

/*
 * Opens addresses for the user and speaks up when nothing could open them. ShowAddress() hands an
 * address to OpenAddress() and puts a message over the owner if that returns false. While a
 * TFileOpener lives, it takes the "file" URLs that go through QDesktopServices and starts xdg-open
 * for them.
 */
#include "frame/dialogs/showaddress.h"

#include "frame/forms/grlmessage.h"
#include "platform/system/shell.h"

#include <QDesktopServices>
#include <QProcess>

void ShowAddress(const QString &address, QWidget *owner)
{
    if (!OpenAddress(address))
        ShowGrlMessage("Não foi possível abrir:\r" + address, GrlKind::Warning, gbOk, {.owner = owner});
}

void ShowAddress(const QUrl &address, QWidget *owner)
{
    ShowAddress(address.toString(QUrl::FullyEncoded), owner);
}

TFileOpener::TFileOpener()
{
    QDesktopServices::setUrlHandler("file", this, "Open");
}

TFileOpener::~TFileOpener()
{
    // Otherwise Qt would go on sending file URLs to an object that is gone.
    QDesktopServices::unsetUrlHandler("file");
}

void TFileOpener::Open(const QUrl &file)
{
    // Belongs to nobody: on some desktops it lasts as long as the program that it opens, which outlives this one.
    auto *opener = new QProcess;
    opener->setStandardOutputFile(QProcess::nullDevice());
    opener->setStandardErrorFile(QProcess::nullDevice());
    connect(opener, &QProcess::stateChanged, this, [opener, file](QProcess::ProcessState state) {
        // A failed start is caught here as well as a finished run, so the process is deleted in
        // both cases.
        if (state != QProcess::NotRunning)
            return;
        opener->deleteLater();
        if (opener->error() == QProcess::FailedToStart || opener->exitCode() != 0)
            ShowGrlMessage("Nenhum programa deste computador abriu:\r" + file.toLocalFile());
    });
    opener->start("xdg-open", {file.toLocalFile()});
}

#include "frame/dialogs/filechooser.h"
#include "tests/support/answers.h"

#include <gtest/gtest.h>

#include <QDialog>
#include <QSettings>
#include <QTemporaryDir>
#include <QUrl>

#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/syscall.h>
#include <unistd.h>

// A share whose server is off: who asks it anything waits for as long as it is.
static QByteArray silentShare;
static std::atomic<int> standstills;

static void Ask(const char *path)
{
    if (silentShare.isEmpty() || !path || std::strncmp(path, silentShare.constData(), size_t(silentShare.size())) != 0)
        return;
    if (getpid() == gettid())
        ++standstills;
    else
        sleep(2);
}

// In place of the C library's, also for Qt.
extern "C" int statx(int folder, const char *path, int flags, unsigned mask, struct statx *info) noexcept
{
    Ask(path);
    return int(syscall(SYS_statx, folder, path, flags, mask, info));
}

// How much room there is; asked of every disk and share, this one among them.
extern "C" int statvfs64(const char *path, struct statvfs64 *room) noexcept
{
    Ask(silentShare.isEmpty() ? path : silentShare.constData());
    return statvfs(path, reinterpret_cast<struct statvfs *>(room));
}

TEST(FileChooser, OpensWhileAShareIsSilent)
{
    const QTemporaryDir share, local;
    Answers answers;
    const auto close = [](QWidget *window) { window->close(); };
    // The next dialog would begin there.
    answers.Expect("Abrir", [](QWidget *window) { static_cast<QDialog *>(window)->accept(); });
    ChooseFolder({.title = "Abrir", .path = share.path()});
    // As another program may have left it.
    QSettings("QtProject").setValue("FileDialog/shortcuts", QStringList{QUrl::fromLocalFile(share.path()).toString()});
    silentShare = share.path().toUtf8();
    for (const QString &path : {QString(), share.path(), share.filePath("copia.fbk"), local.path()}) {
        SCOPED_TRACE(path.toStdString());
        answers.Expect("Abrir", close);
        ChooseFileToOpen({.path = path});
        EXPECT_EQ(standstills.exchange(0), 0);
    }
    silentShare.clear();
}

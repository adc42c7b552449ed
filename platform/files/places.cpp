#include "platform/files/places.h"

#include <QFileInfo>

#include <future>
#include <thread>

#include <mntent.h>

bool IsSilent(const QString &path)
{
    std::promise<void> answer;
    const std::future<void> answered = answer.get_future();
    // What waits for a silent server stays behind, until that answers or the program ends.
    std::thread([path, answer = std::move(answer)]() mutable {
        static_cast<void>(QFileInfo(path).isDir());
        answer.set_value();
    }).detach();
    return answered.wait_for(std::chrono::milliseconds(500)) != std::future_status::ready;
}

QStringList PluggedInFolders()
{
    QStringList folders;
    const std::unique_ptr<FILE, int (*)(FILE *)> mounts(setmntent("/proc/self/mounts", "re"), endmntent);
    while (const mntent *mount = mounts ? getmntent(mounts.get()) : nullptr) {
        const QString path = QFile::decodeName(mount->mnt_dir);
        // A place where a share would be mounted once somebody looks is none yet.
        if (mount->mnt_type != std::string_view("autofs")
            && (path.startsWith("/media/") || path.startsWith("/run/media/") || path.startsWith("/mnt/")))
            folders << path;
    }
    return folders;
}

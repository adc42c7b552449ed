/*
 * Tests MoveToFreeName on disks of four kinds without needing them. The link and renameat2 defined
 * here stand before the C library's and, led by two flags, either pass the call to the kernel or
 * fail as such a disk would. Each case moves one draft to a free name and a second to the name now
 * taken.
 */
#include "platform/files/moveover.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include <cerrno>
#include <fcntl.h>
#include <sys/syscall.h>
#include <unistd.h>

static bool diskKnowsLinks = true;
static bool diskKnowsFreeNames = true;

static int Refuse(int reason)
{
    errno = reason;
    return -1;
}

// In place of the C library's.
extern "C" int link(const char *from, const char *to) noexcept
{
    // The kernel is called directly, because a call to link would come back to this function.
    // EPERM is what Linux reports where a disk has no hard links.
    return diskKnowsLinks ? int(syscall(SYS_linkat, AT_FDCWD, from, AT_FDCWD, to, 0)) : Refuse(EPERM);
}

extern "C" int renameat2(int fromFolder, const char *from, int toFolder, const char *to, unsigned flags) noexcept
{
    // EINVAL is the kernel's answer when a file system does not support the flags.
    return diskKnowsFreeNames ? int(syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags)) : Refuse(EINVAL);
}

TEST(MoveToFreeName, ReplacesNothingWhateverTheDiskKnows)
{
    const struct
    {
        const char *disk;
        bool links, freeNames;
    } cases[] = {{"this computer's", true, true},
                 {"a share of another computer", true, false},
                 {"a memory stick", false, true},
                 {"a larger memory stick", false, false}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.disk);
        const QTemporaryDir folder;
        const QString draft = folder.filePath("meio"), name = folder.filePath("copia.fbk");
        const auto write = [&draft](const char *content) {
            QFile file(draft);
            ASSERT_TRUE(file.open(QFile::WriteOnly));
            file.write(content);
        };
        diskKnowsLinks = c.links;
        diskKnowsFreeNames = c.freeNames;
        write("primeira");
        EXPECT_TRUE(MoveToFreeName(draft, name));
        EXPECT_FALSE(QFile::exists(draft));
        write("segunda");
        EXPECT_FALSE(MoveToFreeName(draft, name));
        // Read at once, before another call can change errno: the caller tells a taken name from
        // other failures by it.
        EXPECT_EQ(errno, EEXIST);
        EXPECT_TRUE(QFile::exists(draft));
        QFile file(name);
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        EXPECT_EQ(file.readAll(), "primeira");
        diskKnowsLinks = diskKnowsFreeNames = true;
    }
}

#include "platform/database/apartwork.h"
#include "tests/support/eventually.h"

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

// The system counts whoever waits for a child that shares his memory among those that wait for a disk.
TEST(ApartWork, KnowsWhoWaitsForADisk)
{
    int disk[2];
    ASSERT_EQ(pipe(disk), 0);
    const pid_t process = fork();
    if (process == 0) {
        close(disk[1]);
        if (vfork() == 0) {
            char answer = 0;
            _exit(int(read(disk[0], &answer, 1)));
        }
        _exit(0);
    }
    ASSERT_EVENTUALLY(WaitsForDisk(process));
    close(disk[1]);
    close(disk[0]);
    EXPECT_EQ(waitpid(process, nullptr, 0), process);
    EXPECT_FALSE(WaitsForDisk(getpid()));
}

/*
 * Runs real threads to test how a Thread starts, is asked to quit and starts again, and how a
 * Mutex looks to its owner and to others. Work is handed over through a Semaphore or WaitForExit,
 * and errors are read from the captured log.
 */
#include "base/threads/Thread.h"

#include <gtest/gtest.h>

#include "base/threads/CurrentThread.h"
#include "base/threads/Semaphore.h"
#include "tests/base/CapturedLog.h"

namespace vexil {
namespace {

TEST(Thread, RunsUntilAskedToQuitAndCanRunAgain) {
    CapturedLog log;
    Thread thread;
    thread.SetPriority(kBelowNormalPriority);
    for (int round = 0; round < 2; ++round) {
        Semaphore started;
        ASSERT_TRUE(thread.Run([&] {
            EXPECT_FALSE(CurrentThread::IsMain());
            started.Post();
            while (!thread.IsQuitSignaled()) Thread::Sleep(0.001);
        }));
        // From here on the body is surely running, and it ends only once WaitForExit has signalled
        // it to quit.
        started.Wait();
        EXPECT_TRUE(thread.IsRunning());
        thread.WaitForExit();
        EXPECT_FALSE(thread.IsRunning());
    }
    EXPECT_EQ(log.Text(), "");
}

TEST(Thread, OneThatCannotBeCreatedIsNotRunning) {
    CapturedLog log;
    Thread thread;
    EXPECT_FALSE(thread.Run([] {}, size_t{1} << 60));
    EXPECT_FALSE(thread.IsRunning());
    thread.WaitForExit();
    EXPECT_EQ(log.Count("Error"), 1);
}

TEST(Mutex, IsRecursiveAndLooksLockedOnlyToOthers) {
    Mutex mutex;
    Mutex::AutoLock outer(mutex), inner(mutex);
    // The owner could lock it again, so to this thread it does not count as locked.
    EXPECT_FALSE(mutex.IsLocked());

    Thread other;
    other.Run([&] { EXPECT_TRUE(mutex.IsLocked()); });
    other.WaitForExit();
}

}  // namespace
}  // namespace vexil

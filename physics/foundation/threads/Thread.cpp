/*
 * Wraps a std::thread that runs `execute` at most once, and asks the system for usable processors
 * and thread time.
 */
#include "physics/foundation/threads/Thread.h"

#include <sched.h>
#include <time.h>

#include <system_error>

namespace ph {

uint32_t PhCountProcessors() {
    cpu_set_t usable;
    // Pid 0 means the calling thread, whose affinity mask is counted.
    if (sched_getaffinity(0, sizeof(usable), &usable) == 0) return static_cast<uint32_t>(CPU_COUNT(&usable));
    return std::thread::hardware_concurrency();
}

std::chrono::nanoseconds PhThreadTime() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

PhThread::~PhThread() {
    requestStop();
    join();
}

bool PhThread::launch() {
    if (started) return false;
    try {
        thread = std::thread([this] { execute(); });
    } catch (const std::system_error&) {
        return false;
    }
    // Set only on success, so a failed launch can be retried; it stays set after join, which rules
    // out a second run.
    started = true;
    return true;
}

bool PhThread::join() {
    if (thread.joinable()) thread.join();
    return started;
}

}  // namespace ph

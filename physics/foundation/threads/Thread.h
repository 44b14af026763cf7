#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <thread>

namespace ph {

/// How many the process may use, which can be fewer than the machine has.
uint32_t PhCountProcessors();

/// For how long the calling thread has had a processor.
std::chrono::nanoseconds PhThreadTime();

/// Base of the library's threads. A thread is never cancelled: its owner requests the stop, wakes it and joins it.
/// A derived class does so in its own destructor, while the members that `execute` uses still exist.
class PhThread {
public:
    virtual ~PhThread();

    /// Starts `execute` on a new thread. False when it was started before or the system has no thread to give.
    bool launch();

    void requestStop() { stopFlag = true; }
    bool stopRequested() const { return stopFlag; }

    /// Waits for `execute` to return. False when the thread was never started.
    bool join();

protected:
    /// The thread's body. It returns when `stopRequested` turns true.
    virtual void execute() = 0;

private:
    std::thread thread;
    std::atomic<bool> stopFlag = false;
    bool started = false;
};

}  // namespace ph

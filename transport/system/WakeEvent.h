#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>

#include "transport/system/NetThread.h"

namespace vexil::net {

/// Lets one thread sleep until another has work for it. A signal is remembered until the next wait.
class WakeEvent {
public:
    void Signal();
    /// Returns at a signal or after `timeout`, and leaves the event unsignalled.
    void Wait(std::chrono::microseconds timeout);

private:
    LazyMutex m_Mutex;
    std::condition_variable m_Condition;
    std::atomic<bool> m_IsSignalled = false;
};

}  // namespace vexil::net

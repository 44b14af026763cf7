#include "transport/system/WakeEvent.h"

namespace vexil::net {

void WakeEvent::Signal() {
    // A burst of signals pays for one wake-up.
    if (m_IsSignalled.exchange(true)) return;

    // The waiter holds the mutex from testing the flag until it sleeps, so passing through it closes that gap.
    {
        const std::lock_guard lock(m_Mutex);
    }
    m_Condition.notify_one();
}

void WakeEvent::Wait(std::chrono::microseconds timeout) {
    std::unique_lock lock(m_Mutex);
    m_Condition.wait_for(lock, timeout, [this] { return m_IsSignalled.exchange(false); });
}

}  // namespace vexil::net

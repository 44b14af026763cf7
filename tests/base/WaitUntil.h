#pragma once

#include <chrono>
#include <thread>

namespace vexil {

/// Asks until another thread or process has made the condition true. False after a minute, which is a failure on any
/// machine.
template <class Condition>
[[nodiscard]] bool WaitUntil(Condition isMet) {
    using namespace std::chrono_literals;
    const auto deadline = std::chrono::steady_clock::now() + 60s;
    while (!isMet()) {
        if (std::chrono::steady_clock::now() > deadline) return false;
        std::this_thread::sleep_for(1ms);
    }
    return true;
}

}  // namespace vexil

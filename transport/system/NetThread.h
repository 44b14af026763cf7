#pragma once

#include <mutex>

#include "base/threads/Thread.h"

namespace vexil::net {

/// The lock of every queue and list. It costs nothing until it is first taken, and is not recursive.
using LazyMutex = std::mutex;

/// Starts one of the library's threads.
inline bool NetThreadCreate(Thread& thread, std::function<void()> entry) {
    constexpr size_t kStackSize = 2 << 20;
    return thread.Run(std::move(entry), kStackSize);
}

}  // namespace vexil::net

#pragma once

#include <mutex>

namespace ph {

/// The library's general lock. Nested calls on one thread never deadlock; the public objects only ever `try_lock` it.
using PhRecursiveMutex = std::recursive_mutex;

/// Guards the short, never nested sections of the low-level layer.
using LowMutex = std::mutex;

}  // namespace ph

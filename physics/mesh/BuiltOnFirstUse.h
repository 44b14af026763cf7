#pragma once

#include <atomic>
#include <mutex>
#include <optional>

namespace ph {

/// Data derived from a mesh by whichever thread asks for it first. A build that fails is not tried again.
template <typename T>
class BuiltOnFirstUse {
public:
    BuiltOnFirstUse() = default;

    /// Assigning to the mesh makes the derived data stale, so it is dropped, never taken over.
    BuiltOnFirstUse& operator=(BuiltOnFirstUse&&) noexcept {
        value.reset();
        tried = false;
        return *this;
    }

    /// `build` returns a `std::optional<T>`. Null when it gave nothing.
    template <typename Build>
    const T* get(Build build) const {
        if (!tried.load(std::memory_order_acquire)) {
            const std::scoped_lock lock(mutex);
            if (!tried.load(std::memory_order_relaxed)) value = build();
            tried.store(true, std::memory_order_release);
        }
        return value ? &*value : nullptr;
    }

private:
    mutable std::optional<T> value;
    mutable std::atomic<bool> tried = false;
    mutable std::mutex mutex;
};

}  // namespace ph

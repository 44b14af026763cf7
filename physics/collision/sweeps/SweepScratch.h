#pragma once

#include <memory>
#include <span>
#include <type_traits>

#include "physics/foundation/FoundationSDK.h"

namespace ph {

/// A list of at most `capacity` entries for the length of one sweep. It lies on the stack while it fits the
/// foundation's budget for sweeps, and comes from the user's allocator otherwise.
template <typename T>
    requires std::is_trivially_destructible_v<T>
class SweepScratch {
public:
    explicit SweepScratch(size_t capacity)
        : isOnStack(capacity * sizeof(T) <= std::min<size_t>(sweepStackBudget(), sizeof(room))),
          first(static_cast<T*>(isOnStack ? room : allocateOrThrow(capacity * sizeof(T), PhMemoryTag::kTemporary))) {}
    ~SweepScratch() {
        if (!isOnStack) userAllocator().free(first);
    }
    SweepScratch(const SweepScratch&) = delete;
    SweepScratch& operator=(const SweepScratch&) = delete;

    void push_back(const T& entry) { std::construct_at(first + count++, entry); }
    std::span<T> entries() const { return {first, count}; }

private:
    /// A larger budget would not be safe on every thread's stack.
    static constexpr size_t kMostStackBytes = 32768;

    alignas(T) std::byte room[kMostStackBytes];
    bool isOnStack;
    T* first;
    size_t count = 0;
};

}  // namespace ph

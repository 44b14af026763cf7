#pragma once

#include <cstddef>

namespace ph {

/// Asks the processor for an object's memory without waiting for it. Null is ignored.
template <class T>
[[gnu::always_inline]] inline void LowPrefetch(const T* object) {
    constexpr size_t kCacheLine = 64;
    if (object == nullptr) return;
    const auto* bytes = reinterpret_cast<const std::byte*>(object);
    for (size_t offset = 0; offset < sizeof(T); offset += kCacheLine) __builtin_prefetch(bytes + offset);
    __builtin_prefetch(bytes + sizeof(T) - 1);
}

}  // namespace ph

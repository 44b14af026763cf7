#pragma once

#include <cstddef>

namespace ph {

/// Asks the processor for memory without waiting for it.
[[gnu::always_inline]] inline void LowPrefetch(const void* begin, const void* end) {
    constexpr size_t kCacheLine = 64;
    const auto* const last = static_cast<const std::byte*>(end) - 1;
    for (const auto* byte = static_cast<const std::byte*>(begin); byte < last; byte += kCacheLine) {
        __builtin_prefetch(byte);
    }
    __builtin_prefetch(last);
}

/// The same for an object. Null is ignored.
template <class T>
[[gnu::always_inline]] inline void LowPrefetch(const T* object) {
    if (object != nullptr) LowPrefetch(object, object + 1);
}

}  // namespace ph

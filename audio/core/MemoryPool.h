#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <new>
#include <vector>

namespace Chime {

/// Where the samples, stream buffers and delay lines of all systems come from, so that a host can put sound on a
/// budget. Any thread may use it.
class MemoryPool {
public:
    static constexpr size_t kUnlimited = SIZE_MAX;

    static MemoryPool& get();

    /// A sound or an effect that would take the pool beyond the limit is refused with `kOutOfMemory`.
    void setLimit(size_t bytes) { m_Limit = bytes; }
    size_t getBytesInUse() const { return m_BytesInUse; }

    /// Null when the pool or the host is exhausted.
    void* allocate(size_t size);
    void* allocateCleared(size_t size);
    /// `size` is what `allocate` was asked for.
    void free(void* memory, size_t size);

private:
    bool reserve(size_t size);

    std::atomic<size_t> m_Limit = kUnlimited;
    std::atomic<size_t> m_BytesInUse = 0;
};

/// Lets a standard container draw on the pool. Exhaustion is a `std::bad_alloc`.
template <class T>
struct PoolAllocator {
    using value_type = T;

    T* allocate(size_t count) {
        void* memory = MemoryPool::get().allocate(count * sizeof(T));
        if (!memory) throw std::bad_alloc();
        return static_cast<T*>(memory);
    }
    void deallocate(T* memory, size_t count) { MemoryPool::get().free(memory, count * sizeof(T)); }

    bool operator==(const PoolAllocator&) const = default;
};

template <class T>
using PoolVector = std::vector<T, PoolAllocator<T>>;

}  // namespace Chime

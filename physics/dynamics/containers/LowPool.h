#pragma once

#include <bit>
#include <cstdint>

#include "physics/dynamics/containers/LowBitMap.h"
#include "physics/foundation/LowMemory.h"

namespace ph {

/// Hands out objects with stable addresses and small indices, from slabs that are kept until the pool dies.
///
/// An element is constructed once, as `T(owners..., index)`, and recycled as it is, so whatever buffers it has grown
/// serve its next user too. It tells its index through `getIndex()`.
template <class T, uint32_t kSlabSize, uint32_t kMaxSlabs>
class LowPool {
public:
    static_assert(std::has_single_bit(kSlabSize));

    /// The element freed last, or else the lowest unused one; null when the pool is full.
    template <class... Owners>
    T* allocate(Owners&... owners) {
        if (freeStack.empty() && !grow(owners...)) return nullptr;
        T* element = freeStack.back();
        freeStack.pop_back();
        used.set(element->getIndex());
        return element;
    }

    void free(T& element) {
        used.clear(element.getIndex());
        freeStack.push_back(&element);
    }

    /// Null unless the element at `index` is in use.
    T* lookup(uint32_t index) { return used.test(index) ? &(*this)[index] : nullptr; }

    T& operator[](uint32_t index) { return slabs[index / kSlabSize][index % kSlabSize]; }
    const T& operator[](uint32_t index) const { return slabs[index / kSlabSize][index % kSlabSize]; }

    /// One more than the highest index that can be in use.
    uint32_t capacity() const { return static_cast<uint32_t>(slabs.size()) * kSlabSize; }

private:
    template <class... Owners>
    bool grow(Owners&... owners) {
        if (slabs.size() == kMaxSlabs) return false;
        const uint32_t firstIndex = capacity();
        LowArray<T>& slab = slabs.emplace_back();
        slab.reserve(kSlabSize);
        for (uint32_t i = 0; i < kSlabSize; ++i) slab.emplace_back(owners..., firstIndex + i);

        // With room for every element, freeing never allocates.
        freeStack.reserve(std::bit_ceil(capacity()));
        for (uint32_t i = kSlabSize; i-- > 0;) freeStack.push_back(&slab[i]);
        return true;
    }

    LowArray<LowArray<T>> slabs;
    LowArray<T*> freeStack;
    LowBitMap used;
};

}  // namespace ph

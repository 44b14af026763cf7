#pragma once

#include <memory>
#include <utility>

#include "physics/foundation/Allocator.h"

namespace ph {

/// Keeps objects of one type in slabs of the user's memory, so that making and destroying them in a steady scene
/// never reaches the allocator. Objects do not move, and all must be destroyed before the pool is.
template <typename T, size_t ElementsPerSlab = 32, PhMemoryTag Tag = PhMemoryTag::kPersistent>
class PhSlabPool {
public:
    template <typename... Arguments>
    T* construct(Arguments&&... arguments) {
        if (freeList == nullptr) addSlab();
        Slot* slot = std::exchange(freeList, freeList->next);
        return ::new (slot->storage) T(std::forward<Arguments>(arguments)...);
    }

    void destroy(T* object) {
        object->~T();
        freeList = ::new (static_cast<void*>(object)) Slot{freeList};
    }

private:
    union Slot {
        Slot* next;
        alignas(T) std::byte storage[sizeof(T)];
    };

    void addSlab() {
        PhArray<Slot, Tag>& slab = slabs.emplace_back(ElementsPerSlab);
        for (size_t i = ElementsPerSlab; i-- > 0;) slab[i].next = std::exchange(freeList, &slab[i]);
    }

    PhArray<PhArray<Slot, Tag>> slabs;
    Slot* freeList = nullptr;
};

}  // namespace ph

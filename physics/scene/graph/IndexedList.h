#pragma once

// Unordered lists whose members know their own position, so that they leave in constant time.

#include <span>
#include <utility>

#include "physics/foundation/Allocator.h"

namespace ph {

/// A member's position in one list.
struct ListSlot {
    static constexpr uint32_t kUnlisted = UINT32_MAX;
    uint32_t index = kUnlisted;

    bool isListed() const { return index != kUnlisted; }
};

/// Lists each object at most once. `Slot` names the member in which the object keeps its position.
template <typename T, ListSlot T::* Slot>
class IndexedList {
public:
    /// Does nothing when the object is listed already.
    void add(T& object) {
        if ((object.*Slot).isListed()) return;
        (object.*Slot).index = size();
        items.push_back(&object);
    }

    /// The last object takes the freed place. Does nothing when the object is not listed.
    void remove(T& object) {
        if (!(object.*Slot).isListed()) return;
        moveTo(object, size() - 1);
        items.pop_back();
        object.*Slot = {};
    }

    /// Exchanges a listed object with the one at `index`.
    void moveTo(T& object, uint32_t index) {
        T& other = *items[index];
        std::swap(items[(object.*Slot).index], items[index]);
        std::swap(object.*Slot, other.*Slot);
    }

    void clear() {
        for (T* object : items) object->*Slot = {};
        items.clear();
    }

    uint32_t size() const { return static_cast<uint32_t>(items.size()); }
    bool empty() const { return items.empty(); }
    T& back() const { return *items.back(); }
    std::span<T* const> all() const { return items; }

private:
    PhArray<T*> items;
};

/// A list that keeps its active members in front of the others.
template <typename T, ListSlot T::* Slot>
class ActivityList {
public:
    /// A new member is inactive.
    void add(T& object) { list.add(object); }

    void remove(T& object) {
        setActive(object, false);
        list.remove(object);
    }

    /// Returns whether the member changed sides.
    bool setActive(T& object, bool active) {
        if (active == ((object.*Slot).index < activeCount)) return false;
        list.moveTo(object, active ? activeCount++ : --activeCount);
        return true;
    }

    std::span<T* const> all() const { return list.all(); }
    std::span<T* const> active() const { return all().first(activeCount); }

private:
    IndexedList<T, Slot> list;
    uint32_t activeCount = 0;
};

}  // namespace ph

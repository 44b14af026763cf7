#pragma once

#include <memory>
#include <span>
#include <unordered_map>

#include "physics/foundation/Allocator.h"
#include "physics/foundation/containers/SwapRemove.h"

namespace ph {

/// Owns the objects of one kind that a user has created, and knows them by their `Public` side. They stand in order of
/// creation, except that the last takes the place of one that is removed.
template <class Object, class Public>
class ObjectList {
public:
    ObjectList() = default;
    ~ObjectList() { clear(); }

    void reserve(size_t count) {
        objects.reserve(count);
        publicSides.reserve(count);
    }

    Object& add(std::unique_ptr<Object> object) {
        indices.emplace(object.get(), objects.size());
        publicSides.push_back(object.get());
        return *objects.emplace_back(std::move(object));
    }

    /// Looks only at the address, so that an object which was released before is safely not found.
    Object* find(const Public* object) const {
        const auto found = indices.find(object);
        return found != indices.end() ? objects[found->second].get() : nullptr;
    }

    /// Hands a listed object over.
    std::unique_ptr<Object> remove(Object& object) {
        const size_t index = indices.at(&object);
        indices.at(publicSides.back()) = index;
        indices.erase(&object);
        std::unique_ptr<Object> removed = std::move(objects[index]);
        swapRemoveAt(objects, index);
        swapRemoveAt(publicSides, index);
        return removed;
    }

    /// Each object has left the list by the time it is destroyed.
    void clear() {
        while (!objects.empty()) remove(*objects.back());
    }

    uint32_t size() const { return static_cast<uint32_t>(objects.size()); }
    std::span<const std::unique_ptr<Object>> all() const { return objects; }
    std::span<Public* const> allPublic() const { return publicSides; }

private:
    using Key = const Public*;

    PhArray<std::unique_ptr<Object>> objects;
    PhArray<Public*> publicSides;  ///< Parallel to `objects`.
    std::unordered_map<Key, size_t, std::hash<Key>, std::equal_to<>, PhStdAllocator<std::pair<const Key, size_t>>>
        indices;
};

/// The place of a user who walks a list with "reset" and "get next" calls.
class ListCursor {
public:
    /// Null past the end.
    template <class Object>
    Object* next(std::span<Object* const> list) {
        return position < list.size() ? list[position++] : nullptr;
    }

private:
    size_t position = 0;
};

}  // namespace ph

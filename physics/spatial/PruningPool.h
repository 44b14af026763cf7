#pragma once

#include <array>
#include <span>

#include "physics/geo/GeoContainer.h"
#include "physics/spatial/Prunable.h"

namespace ph::Spatial {

/// The objects of one pruner, which it does not own, beside their cached bounds. Both arrays are dense and sorted by
/// section; adding and removing take constant time and move at most one object of each section.
class PruningPool {
public:
    static constexpr size_t kMaxObjects = Prunable::kNoHandle;

    void Reserve(size_t capacity);

    /// False when the pool is full.
    bool AddObject(Prunable& object);
    void RemoveObject(Prunable& object);

    /// Notes that the object has moved.
    void InvalidateBox(Prunable& object) { object.boxValid = false; }

    /// The object's bounds, computed again if it has moved.
    const PhBounds3& GetObjectBox(Prunable& object);

    /// The objects that queries may find.
    std::span<Prunable* const> GetQueryableObjects() const {
        return std::span(objects).first(sectionEnds[kLastQueryable]);
    }

    /// Their bounds in the same order, all brought up to date.
    std::span<const PhBounds3> GetQueryableBoxes();

private:
    static constexpr size_t kSectionCount = 3;
    static constexpr size_t kLastQueryable = static_cast<size_t>(PruningSection::kMedium);

    void moveEntry(size_t from, size_t to);

    GeoContainer<Prunable*> objects;
    GeoContainer<PhBounds3> boxes;
    std::array<size_t, kSectionCount> sectionEnds{};
};

}  // namespace ph::Spatial

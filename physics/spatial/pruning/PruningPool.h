#pragma once

#include <array>
#include <span>

#include "physics/foundation/FunctionRef.h"
#include "physics/geo/GeoContainer.h"
#include "physics/spatial/pruning/Prunable.h"

namespace ph::Spatial {

/// The objects of one pruner, which it does not own, beside their cached bounds. Both arrays are dense and sorted by
/// section; adding and removing take constant time and move at most one object of each section.
class PruningPool {
public:
    static constexpr size_t kMaxObjects = Prunable::kNoHandle;

    /// Hears of each object that gives way to an added one or fills the gap of a removed one. Nothing was at `to`.
    using IndexCallback = FunctionRef<void(uint32_t from, uint32_t to)>;

    void Reserve(size_t capacity);

    /// False when the pool is full.
    bool AddObject(Prunable& object, IndexCallback onMoved = kIgnoreMoves);
    void RemoveObject(Prunable& object, IndexCallback onMoved = kIgnoreMoves);

    uint32_t GetIndex(const Prunable& object) const { return object.handle; }
    size_t GetObjectCount() const { return objects.size(); }

    /// Notes that the object has moved.
    void InvalidateBox(Prunable& object) { object.boxValid = false; }

    /// The object's bounds, computed again if it has moved.
    const PhBounds3& GetObjectBox(Prunable& object) {
        if (!object.boxValid) computeBox(object);
        return boxes[object.handle];
    }

    /// The objects that queries may find.
    std::span<Prunable* const> GetQueryableObjects() const {
        return std::span(objects).first(sectionEnds[kLastQueryable]);
    }

    /// Their bounds in the same order, all brought up to date.
    std::span<const PhBounds3> GetQueryableBoxes();

    /// The same as they were last computed.
    std::span<const PhBounds3> GetCachedBoxes() const { return std::span(boxes).first(sectionEnds[kLastQueryable]); }

private:
    static constexpr auto kIgnoreMoves = [](uint32_t, uint32_t) {};
    static constexpr size_t kSectionCount = 3;
    static constexpr size_t kLastQueryable = static_cast<size_t>(PruningSection::kMedium);

    void computeBox(Prunable& object);
    void moveEntry(size_t from, size_t to, IndexCallback onMoved);

    GeoContainer<Prunable*> objects;
    GeoContainer<PhBounds3> boxes;
    std::array<size_t, kSectionCount> sectionEnds{};
};

}  // namespace ph::Spatial

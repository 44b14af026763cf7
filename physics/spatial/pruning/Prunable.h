#pragma once

#include <cstdint>

#include "physics/foundation/math/Primitives.h"

namespace ph::Spatial {

/// Where in its pool an object is kept. Queries see the first two sections alike, and never the third.
enum class PruningSection : uint8_t { kHigh = 0, kMedium = 1, kLow = 2 };

/// Something that scene queries can find by its bounds. It must leave its `PruningEngine` before it is destroyed.
class Prunable {
public:
    Prunable() = default;
    Prunable(const Prunable&) = delete;
    Prunable& operator=(const Prunable&) = delete;
    virtual ~Prunable();

    /// Called when the bounds are needed after `PruningEngine::UpdateObject`; the pool caches the answer.
    virtual PhBounds3 ComputeWorldBox() const = 0;

    /// The octree and the quadtree file an object by this, so that turning seldom takes it to another cell.
    virtual PhSphere ComputeWorldSphere() const = 0;

    bool IsInPool() const { return handle != kNoHandle; }

    /// Chooses the engine's pruner, and the section in it. Reported and refused while the object is in a pool.
    bool SetDynamic(bool isDynamic);
    bool SetSection(PruningSection newSection);
    bool IsDynamic() const { return dynamic; }
    bool IsQueryable() const { return section != PruningSection::kLow; }

    /// A query considers the object only when its mask shares a bit with these.
    void SetGroups(uint32_t groupBits) { groups = groupBits; }
    bool MatchesGroups(uint32_t groupMask) const { return (groups & groupMask) != 0; }

    /// A hidden object is left out of cull results, unless the cull asks for everything.
    void SetHiddenFromCull(bool hidden) { hiddenFromCull = hidden; }
    bool IsHiddenFromCull() const { return hiddenFromCull; }

private:
    friend class PruningPool;
    friend class LinearLooseTree;

    static constexpr uint16_t kNoHandle = 0xFFFF;
    static constexpr uint32_t kNoCell = UINT32_MAX;

    bool checkNotInPool() const;

    // The cell of an octree or a quadtree that holds the object, and its neighbours in that cell's list.
    Prunable* previousInCell = nullptr;
    Prunable* nextInCell = nullptr;
    uint32_t cell = kNoCell;

    uint32_t groups = UINT32_MAX;
    uint16_t handle = kNoHandle;  ///< Index in the pool's arrays.
    PruningSection section = PruningSection::kHigh;
    bool dynamic = false;
    bool hiddenFromCull = false;
    bool boxValid = false;  ///< The pool's copy of the bounds is current.
};

}  // namespace ph::Spatial

#pragma once

#include <cstdint>

#include "physics/foundation/math/Bounds3.h"

namespace ph::Spatial {

enum class PrunerType : uint32_t {
    kStaticTree = 0,
    kDynamicTree = 1,
    kOctree = 2,
    kQuadtree = 3,
    kFree = 4,
    kAutomatic = 5,
    kNone = 0x7FFFFFFF,  ///< Takes no objects.
};

struct PruningEngineDesc {
    PrunerType staticType = PrunerType::kStaticTree;
    PrunerType dynamicType = PrunerType::kFree;
    uint32_t staticCapacity = 0;  ///< Objects to reserve room for; the pools grow by themselves.
    uint32_t dynamicCapacity = 0;

    /// What an octree or a quadtree divides. If it is empty, they take the bounds of their first objects.
    PhBounds3 worldBox{};
    uint32_t upAxis = 2;            ///< Which a quadtree does not divide: z for 2, otherwise y.
    uint32_t subdivisionLevel = 7;  ///< Levels below the root; more than 8 count as 8.
};

}  // namespace ph::Spatial

/*
 * Answers queries by testing the box of each given object in turn, with no structure to maintain.
 * The objects may be a whole pool or just a list of latecomers, and the visitor can end an overlap
 * or a raycast but not a cull.
 */
#include "physics/spatial/pruning/FreePruner.h"

#include "physics/spatial/pruning/BoundsTest.h"

namespace ph::Spatial {
namespace {

template <typename Touches>
bool visitTouched(PruningPool& pool, std::span<Prunable* const> objects, const Touches& touches,
                  Pruner::Visitor visit) {
    for (Prunable* object : objects) {
        if (touches(pool.GetObjectBox(*object)) && !visit(*object)) return false;
    }
    return true;
}

}  // namespace

bool FreeOverlap(PruningPool& pool, std::span<Prunable* const> objects, const Pruner::Volume& volume,
                 Pruner::Visitor visit) {
    if (objects.empty()) return true;
    return searchWithBoundsTest(volume,
                                [&](const auto& touches) { return visitTouched(pool, objects, touches, visit); });
}

bool FreeRaycast(PruningPool& pool, std::span<Prunable* const> objects, const RaySlabs& ray, const float& maxDistance,
                 Pruner::Visitor visit) {
    // The distance is read anew for each box, so a visitor that shortens it spares the objects
    // that follow.
    const auto touches = [&](const PhBounds3& box) { return ray.touches(box, maxDistance); };
    return visitTouched(pool, objects, touches, visit);
}

void FreeCull(PruningPool& pool, std::span<Prunable* const> objects, const PlaneSet& planes,
              Pruner::CullVisitor visit) {
    for (Prunable* object : objects) {
        // No value means the box is outside; a mask of zero means that no plane cuts it.
        const auto cutting = planes.cull(pool.GetObjectBox(*object), planes.allPlanes());
        if (cutting) visit(*object, *cutting != 0);
    }
}

}  // namespace ph::Spatial

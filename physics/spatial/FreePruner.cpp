/*
 * Answers queries by testing the pool's queryable objects one after another.
 */
#include "physics/spatial/FreePruner.h"

#include "physics/geo/Overlap.h"

namespace ph::Spatial {

bool FreePruner::Overlap(BoundsTest touches, Visitor visit) {
    for (Prunable* object : pool.GetQueryableObjects()) {
        if (touches(pool.GetObjectBox(*object)) && !visit(*object)) return false;
    }
    return true;
}

bool FreePruner::Raycast(const PhRay& ray, const float& maxDistance, Visitor visit) {
    // The distance is captured by reference and read again for each box, so a visitor that lowers
    // it shortens the ray for the remaining objects.
    return Overlap([&](const PhBounds3& box) { return PhRayAABBOverlap(ray, maxDistance, box); }, visit);
}

void FreePruner::Cull(const PlaneSet& planes, CullVisitor visit) {
    for (Prunable* object : pool.GetQueryableObjects()) {
        // No value means outside and not reported; an empty mask means wholly inside.
        const auto cutting = planes.cull(pool.GetObjectBox(*object), planes.allPlanes());
        if (cutting) visit(*object, *cutting != 0);
    }
}

}  // namespace ph::Spatial

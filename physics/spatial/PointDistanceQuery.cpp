/*
 * Walks the model with a bound that shrinks at each closer triangle, so that subtrees whose box is
 * no nearer than the best so far are skipped.
 */
#include "physics/spatial/PointDistanceQuery.h"

#include "physics/geo/Distance.h"

namespace ph::Spatial {

std::optional<ClosestTriangle> PointDistanceQuery(const PhVec3& point, const BaseModel& model) {
    std::optional<ClosestTriangle> closest;
    float bestSquared = kMaxFloat;
    const auto mayBeCloser = [&](const NodeBox& box) { return PointBoundsDistSq(point, box.bounds()) < bestSquared; };
    model.Walk(mayBeCloser, [&](uint32_t index) {
        const PhTriangle triangle = model.GetMesh()->GetTriangle(index);
        const TriangleDistance found = PointTriangleDistSq(point, triangle);
        // Being strict, it keeps the first visited of equally near triangles.
        if (found.distanceSquared < bestSquared) {
            bestSquared = found.distanceSquared;
            closest = {index, std::sqrt(bestSquared), barycentricPoint(triangle, found.u, found.v)};
        }
        return true;
    });
    return closest;
}

}  // namespace ph::Spatial

/*
 * Finds the shortest level move that takes a convex solid off a point inside it, trying each
 * face's plane.
 */
#include "physics/collision/GroundExit.h"

namespace ph {

LevelWay findLevelWayOut(const Polyhedron& solid, const PhVec3& point, const PhVec3& up, const PhVec3& outward) {
    LevelWay best;
    for (const HullPolygon& polygon : solid.polygons) {
        const PhVec3& normal = polygon.plane.normal;
        PhVec3 way = up * dot(normal, up) - normal;
        const float lean = way.unitize();
        if (dot(way, outward) <= 0) continue;
        // A point 0.3 deep with a lean of 0.6 needs 0.5.
        const float length = -polygon.plane.distance(point) / lean;
        if (length < best.length) best = {way, length};
    }
    return best;
}

}  // namespace ph

#pragma once

#include "physics/foundation/FunctionRef.h"
#include "physics/foundation/LowMemory.h"
#include "physics/mesh/convex/Polyhedron.h"

namespace ph {

/// The outward wall, along `up`, on an edge of a polygon that winds counter-clockwise around `up`.
inline PhPlane wallOnEdge(const PhVec3& from, const PhVec3& to, const PhVec3& up) {
    return PhPlane::through(from, cross(to - from, up).unit());
}

/// Calls `keep(wall)` for the walls along `up` around a polygon of `solid`. Stops, with false, when that returns false.
template <typename Keep>
bool forEachWall(const Polyhedron& solid, const HullPolygon& polygon, const PhVec3& up, Keep keep) {
    uint8_t previous = polygon.vertexRefs.back();
    for (const uint8_t vertex : polygon.vertexRefs) {
        if (!keep(wallOnEdge(solid.vertices[previous], solid.vertices[vertex], up))) return false;
        previous = vertex;
    }
    return true;
}

/// Whether the point lies straight above or below the polygon.
bool LowPointInConvexPolygon(const PhVec3& point, const Polyhedron& solid, const HullPolygon& polygon);

/// Cuts a convex polygon, the incident one, down to the part that lies over a polygon of a solid, the reference.
/// It keeps its buffers from one polygon to the next.
class PolygonClipper {
public:
    using Visitor = FunctionRef<void(const PhVec3& point, float separation)>;

    void setIncident(const PhTriangle& triangle);
    void setIncident(const Polyhedron& solid, const HullPolygon& polygon, const PhMat34& toReferenceFrame);

    /// Looks along the unit vector `normal`, which leaves the solid through `reference`, and visits the corners of the
    /// region in which the incident polygon lies behind that: the vertices of either one that are inside the other,
    /// and the crossings of their edges. Separations are measured along `normal`; `closeness` is that of the contact
    /// method.
    void LowContactPolygonPolygon(const Polyhedron& solid, const HullPolygon& reference, const PhVec3& normal,
                                  float closeness, Visitor visit);

private:
    struct Corner {
        PhVec3 point;
        bool leavesAlongWall = false;  ///< The edge to the next corner is a cut.
        bool isOfReference = false;    ///< Two cuts meet here, under a vertex of the reference.
    };

    /// False when nothing is left.
    bool keepBehind(const PhPlane& wall, float tolerance);

    LowArray<Corner> corners;
    LowArray<Corner> kept;
};

}  // namespace ph

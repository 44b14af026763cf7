#include "physics/collision/mesh/TriangleFeatures.h"

#include "physics/collision/convex/PolygonClipper.h"

namespace ph {

bool liesWellInside(const PhSphere& sphere, const PhTriangle& triangle) {
    const PhVec3 normal = triangle.scaledNormal();
    for (int k = 0; k < 3; ++k) {
        const PhSegment edge = triangleEdge(triangle, k);
        if (!(-wallOnEdge(edge.p0, edge.p1, normal).distance(sphere.center) >= sphere.radius)) return false;
    }
    return true;
}

}  // namespace ph

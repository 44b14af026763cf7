/*
 * Cuts a convex polygon with the walls that stand on the edges of a reference polygon, one wall
 * after the other, and visits what is left behind the reference's plane. `setIncident` has to come
 * before each `LowContactPolygonPolygon`, since the cuts use up the corners. Every cut hands on
 * two flags per corner, which tell the last step whether a point belongs to the incident polygon
 * or to the reference.
 */
#include "physics/collision/convex/PolygonClipper.h"

namespace ph {
namespace {

/// A corner this close to a wall, as a share of the method's closeness, lies on it, so that equal polygons do not cut
/// each other's edges at random.
constexpr float kOnWall = 2e-4f;
/// The cosine below which the reference is seen edge-on.
constexpr float kEdgeOn = 1e-4f;

}  // namespace

bool LowPointInConvexPolygon(const PhVec3& point, const Polyhedron& solid, const HullPolygon& polygon) {
    return forEachWall(solid, polygon, polygon.plane.normal,
                       [&](const PhPlane& wall) { return wall.distance(point) <= 0; });
}

void PolygonClipper::setIncident(const PhTriangle& triangle) {
    corners.clear();
    for (const PhVec3& vertex : triangle.verts) corners.push_back({vertex});
}

void PolygonClipper::setIncident(const Polyhedron& solid, const HullPolygon& polygon, const PhMat34& toReferenceFrame) {
    corners.clear();
    for (const uint8_t vertex : polygon.vertexRefs) {
        corners.push_back({toReferenceFrame.transform(solid.vertices[vertex])});
    }
}

bool PolygonClipper::keepBehind(const PhPlane& wall, float tolerance) {
    const auto heightOf = [&](const Corner& corner) {
        const float height = wall.distance(corner.point);
        return std::fabs(height) < tolerance ? 0 : height;
    };

    kept.clear();
    for (size_t index = 0; index < corners.size(); ++index) {
        const Corner& from = corners[index];
        const Corner& to = corners[index + 1 < corners.size() ? index + 1 : 0];
        const float start = heightOf(from);
        const float end = heightOf(to);
        if (start <= 0) {
            kept.push_back(from);
            // The outline goes outside from here, so the next corner that is kept lies on this
            // wall too.
            kept.back().leavesAlongWall |= start == 0 && end > 0;
        }
        if (start * end < 0) {
            // Heights of -1 and 3 put the crossing a quarter of the way along the edge.
            const PhVec3 crossing = lerp(from.point, to.point, start / (start - end));
            // Where the edge is itself an earlier cut, two walls meet, which makes this a vertex
            // of the reference. On the way out the next edge follows the wall; on the way in it is
            // the rest of the old edge and keeps that one's flag.
            kept.push_back({crossing, end > 0 || from.leavesAlongWall, from.leavesAlongWall});
        }
    }
    corners.swap(kept);
    return !corners.empty();
}

void PolygonClipper::LowContactPolygonPolygon(const Polyhedron& solid, const HullPolygon& reference,
                                              const PhVec3& normal, float closeness, Visitor visit) {
    const float cosine = dot(reference.plane.normal, normal);
    if (!(cosine > kEdgeOn)) return;
    const auto cutAt = [&](const PhPlane& wall) { return keepBehind(wall, kOnWall * closeness); };
    if (!forEachWall(solid, reference, normal, cutAt)) return;

    for (const Corner& corner : corners) {
        const float separation = reference.plane.distance(corner.point) / cosine;
        // A reference vertex was found on the incident polygon and is moved back along `normal`
        // onto the reference. At a plane distance of -0.1 and a cosine of 0.5 the separation is
        // -0.2, and the point moves by 0.2.
        if (separation < 0) visit(corner.isOfReference ? corner.point - normal * separation : corner.point, separation);
    }
}

}  // namespace ph

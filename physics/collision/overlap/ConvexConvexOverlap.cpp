#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/convex/PlacedVertices.h"
#include "physics/collision/overlap/ConvexOverlap.h"
#include "physics/foundation/Report.h"

namespace ph {
namespace {

/// One solid of a pair, and the other as seen from it.
struct OverlapSide {
    const LowConvexInterface& solid;
    const LowConvexInterface& other;
    PhMat34 fromOther;

    PhVec3 towardOther() const { return fromOther.transform(other.center) - solid.center; }
};

bool isApartBetweenCenters(const OverlapSide& side, VertexStamps& stamps) {
    const PhVec3 axis = side.towardOther();
    // Every depth from here on is then NaN, and no axis can separate the two.
    if (!axis.isFinite()) PhReportAssertFailure("d0>=0.0f");
    return side.solid.project(axis, stamps).max < side.other.project(axis, side.fromOther, stamps).min;
}

/// Of the polygons that face the other solid, the plane that it has sunk into least. Nothing if it is clear of one.
std::optional<PhPlane> TestConvexFaceAxes(const OverlapSide& side, VertexStamps& stamps) {
    const PhVec3 offset = side.towardOther();
    PhPlane shallowest = side.solid.polygons.front().plane;
    float leastDepth = kMaxFloat;
    for (const HullPolygon& polygon : side.solid.polygons) {
        if (dot(polygon.plane.normal, offset) < 0) continue;
        const float depth = -polygon.plane.d - side.other.project(polygon.plane.normal, side.fromOther, stamps).min;
        if (depth < 0) return std::nullopt;
        if (depth < leastDepth) {
            leastDepth = depth;
            shallowest = polygon.plane;
        }
    }
    return shallowest;
}

/// Whether an edge of the other solid reaches this one. Few get past `gate`, which is one of this solid's planes.
bool isReachedByAnEdge(const OverlapSide& side, const PhPlane& gate) {
    const PlacedVertices vertices(side.other, side.fromOther);
    return std::ranges::any_of(side.other.edges, [&](const HullEdge& edge) {
        const PhSegment segment = vertices.segmentOf(edge);
        return (gate.distance(segment.p0) <= 0 || gate.distance(segment.p1) <= 0) && side.solid.touches(segment);
    });
}

}  // namespace

bool ConvexConvexOverlap(const LowConvexInterface& a, const LowConvexInterface& b, const PhMat34& poseOfB,
                         VertexStamps& stamps) {
    const OverlapSide first{a, b, poseOfB};
    const OverlapSide second{b, a, poseOfB.inverse()};
    if (isApartBetweenCenters(first, stamps)) return false;

    const std::optional<PhPlane> faceOfFirst = TestConvexFaceAxes(first, stamps);
    const std::optional<PhPlane> faceOfSecond = faceOfFirst ? TestConvexFaceAxes(second, stamps) : std::nullopt;
    if (!faceOfSecond) return false;

    // Every corner of what two polyhedra have in common lies on an edge of one of them.
    return isReachedByAnEdge(first, *faceOfFirst) || isReachedByAnEdge(second, *faceOfSecond);
}

}  // namespace ph

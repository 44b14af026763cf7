#pragma once

#include <optional>

#include "physics/geo/Distance.h"
#include "physics/geo/TriangleGeometry.h"
#include "physics/mesh/convex/Polyhedron.h"

// Ground is solid: a height field, or a mesh that was cooked as one. So it has walls: it ends upright below its rim and
// around its holes.

namespace ph {

/// How something leaves the ground.
struct GroundExit {
    /// The sine of the angle over the ground below which a push counts as sideways.
    static constexpr float kCliffSlope = 0.5f;

    PhVec3 direction;  ///< Of length 1.
    float length;
    uint32_t triangle;  ///< One that it passes by.

    bool leadsSideways(const PhVec3& up) const { return std::fabs(dot(direction, up)) < kCliffSlope; }
};

/// The level way from a point to the nearest point of the wall below an edge. `atEnd` tells that the wall goes on, or
/// turns, where it is nearest.
struct WayToWall {
    PhVec3 offset;
    float depth;  ///< Of the point below the edge.
    bool atEnd;
};

/// Nothing for a point above the wall. `up` is the unit vector out of the ground.
inline std::optional<WayToWall> findWayToWall(const PhSegment& edge, const PhVec3& up, const PhVec3& point) {
    const auto leveled = [&](const PhVec3& v) { return v - up * dot(v, up); };
    const float t = PhSegmentPointDistSq({leveled(edge.p0), leveled(edge.p1)}, leveled(point)).t;
    const PhVec3 toEdge = edge.pointAt(t) - point;
    const float depth = dot(toEdge, up);
    if (depth < 0) return std::nullopt;
    return WayToWall{leveled(toEdge), depth, t == 0 || t == 1};
}

/// For a point in the ground that is `lift` below the surface: looks for a shorter way out, through a wall or a
/// steep slope within `reach`. Taken for a depth, the way straight up would shoot a body out that has only touched a
/// cliff.
class ExitSearch {
public:
    ExitSearch(const PhVec3& sunkenPoint, const PhVec3& upward, float lift, float reach)
        : point(sunkenPoint), up(upward), limit(std::min(lift, reach)) {}

    /// Nothing farther away can be a way out.
    PhBounds3 bounds() const { return PhSphere{point, limit}.bounds(); }

    void offerFace(const PhTriangle& face, uint32_t triangle) {
        const TriangleDistance closest = PointTriangleDistSq(point, face);
        offer(barycentricPoint(face, closest.u, closest.v) - point, triangle);
    }

    void offerWall(const PhSegment& edge, uint32_t triangle) {
        if (const std::optional<WayToWall> way = findWayToWall(edge, up, point)) offer(way->offset, triangle);
    }

    const std::optional<GroundExit>& result() const { return best; }

private:
    void offer(PhVec3 way, uint32_t triangle) {
        if (way.lengthSquared() >= square(limit)) return;
        const float length = way.unitize();
        if (length == 0) return;
        best = {way, length, triangle};
        limit = length;
    }

    PhVec3 point;
    PhVec3 up;
    float limit;
    std::optional<GroundExit> best;
};

/// How far a solid has to go level, and roughly along `outward`, to be clear of a point inside it. All is in the
/// solid's frame; the length is `kMaxFloat` when no way leads there.
struct LevelWay {
    PhVec3 direction{};
    float length = kMaxFloat;
};
LevelWay findLevelWayOut(const Polyhedron& solid, const PhVec3& point, const PhVec3& up, const PhVec3& outward);

}  // namespace ph

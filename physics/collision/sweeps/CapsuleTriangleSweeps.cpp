// A capsule touches a triangle when the sphere at its middle touches the prism that the triangle sweeps out along the
// capsule's axis. The sphere enters such a prism through the cap that faces it, or through one of its three sides.

#include "physics/collision/sweeps/CapsuleTriangleSweeps.h"

#include "physics/collision/sweeps/RoundedSolids.h"
#include "physics/collision/sweeps/SweepScratch.h"
#include "physics/geo/Distance.h"
#include "physics/geo/TriangleGeometry.h"

namespace ph {
namespace {

/// How much later than the first contact, as a share of the radius, a triangle may be met head-on and still be
/// preferred to a grazed one. It makes a face win over the edges of its neighbours.
constexpr float kSquarenessShare = 0.02f;

/// The cosine below which a motion runs parallel to a triangle.
constexpr float kMinApproach = 1e-6f;

/// A triangle whose plane the capsule reaches.
struct Candidate {
    uint32_t index;
    float approach;  ///< The cosine between the motion and the inward normal.
    float earliest;  ///< The distance to the plane; negative when the capsule cuts it from the start.
};

bool liesOverTriangle(const PhVec3& point, const PhTriangle& triangle, const PhVec3& normal) {
    const auto& [a, b, c] = triangle.verts;
    const auto isInside = [&](const PhVec3& from, const PhVec3& to) {
        return dot(cross(to - from, point - from), normal) >= 0;
    };
    return isInside(a, b) && isInside(b, c) && isInside(c, a);
}

class CapsuleSweep {
public:
    CapsuleSweep(const PhCapsule& mover, std::span<const PhTriangle> list, const SweepPath& way)
        : capsule(mover),
          triangles(list),
          path(way),
          ray{mover.segment.center(), way.direction},
          halfAxis(mover.segment.direction() * 0.5f),
          reach(boundsUpTo(way.length)),
          limit(way.length),
          squarenessBias(kSquarenessShare * mover.radius) {}

    /// Faces come first: they are cheap, and each hit spares the sides of the triangles behind it.
    std::optional<TriangleSweepHit> run(uint32_t first) {
        SweepScratch<Candidate> missedFaces(triangles.size());
        for (uint32_t step = 0; step < triangles.size(); ++step) {
            const uint32_t index = searchOrder(step, first);
            if (!reach.intersects(triangles[index].bounds())) continue;
            if (const auto candidate = testFace(index)) missedFaces.push_back(*candidate);
        }
        for (const Candidate& candidate : missedFaces.entries()) {
            if (candidate.earliest <= limit && reach.intersects(triangles[candidate.index].bounds()))
                testSides(candidate);
        }
        if (!best) return std::nullopt;
        return TriangleSweepHit{{nearest, best->point, best->normal}, best->triangle};
    }

private:
    PhBounds3 boundsUpTo(float distance) const { return capsule.bounds().swept(path.direction * distance); }

    /// Returns the triangle if its face is missed, but its sides may not be.
    std::optional<Candidate> testFace(uint32_t index) {
        const PhTriangle& triangle = triangles[index];
        PhVec3 normal = triangle.scaledNormal();
        if (dot(normal, ray.dir) > 0 || normal.unitize() == 0) return std::nullopt;

        const float approach = -dot(normal, ray.dir);
        const float height = dot(normal, ray.orig - triangle.verts[0]);
        const float tilt = dot(normal, halfAxis);
        const float thickness = capsule.radius + std::fabs(tilt);
        const float gap = height - thickness;
        if (gap > approach * limit || height < -thickness) return std::nullopt;
        if (approach < kMinApproach && halfAxis.isZero()) return std::nullopt;
        if (gap < 0 || approach < kMinApproach) return Candidate{index, approach, -1};

        const Candidate candidate{index, approach, gap / approach};
        const PhVec3 lowerEnd = ray.pointAt(candidate.earliest) + (tilt > 0 ? -halfAxis : halfAxis);
        if (!liesOverTriangle(lowerEnd, triangle, normal)) return candidate;
        offer(candidate, {candidate.earliest, lowerEnd - normal * capsule.radius, normal});
        return std::nullopt;
    }

    void testSides(const Candidate& candidate) {
        const PhTriangle& triangle = triangles[candidate.index];
        const bool cutsPlane = candidate.earliest < 0;
        if (cutsPlane && holdsVertexAhead(triangle)) return offer(candidate, contactAt(0, triangle));

        std::optional<float> entry;
        for (int k = 0; k < 3; ++k) {
            const PhSegment edge{triangle.verts[k], triangle.verts[(k + 1) % 3]};
            const auto side = enterRoundedParallelogram(ray, entry.value_or(limit), edge, halfAxis, capsule.radius);
            if (side) entry = side;
        }
        if (!entry || (cutsPlane && overlaps(triangle))) return;
        offer(candidate, contactAt(*entry, triangle));
    }

    bool holdsVertexAhead(const PhTriangle& triangle) const {
        return std::ranges::any_of(triangle.verts, [&](const PhVec3& vertex) {
            const PointLineDistance toAxis = PhSegmentPointDistSq(capsule.segment, vertex);
            return toAxis.distanceSquared <= square(capsule.radius) &&
                   dot(vertex - capsule.segment.pointAt(toAxis.t), ray.dir) > 0;
        });
    }

    bool overlaps(const PhTriangle& triangle) const {
        return SegmentTriangleDistSq(capsule.segment, triangle).distanceSquared < square(capsule.radius);
    }

    SweepHit contactAt(float distance, const PhTriangle& triangle) const {
        const PhSegment moved = capsule.segment.transformed({.t = ray.dir * distance});
        const TriangleDistance closest = SegmentTriangleDistSq(moved, triangle);
        const PhVec3 point = barycentricPoint(triangle, closest.u, closest.v);
        return {distance, point, contactNormal(moved.pointAt(closest.t) - point, path)};
    }

    void offer(const Candidate& candidate, const SweepHit& hit) {
        nearest = std::min(nearest, hit.distance);
        const float rank = hit.distance - squarenessBias * candidate.approach;
        if (rank >= bestRank) return;
        best = {hit, candidate.index};
        bestRank = rank;
        limit = std::min(limit, rank + squarenessBias);
        reach = boundsUpTo(limit);
    }

    const PhCapsule& capsule;
    std::span<const PhTriangle> triangles;
    const SweepPath& path;
    PhRay ray;  ///< The way of the capsule's middle.
    PhVec3 halfAxis;

    // Beyond these no contact can change the result any more.
    PhBounds3 reach;
    float limit;

    float squarenessBias;
    std::optional<TriangleSweepHit> best;
    float bestRank = kMaxFloat;
    float nearest = kMaxFloat;
};

}  // namespace

std::optional<TriangleSweepHit> SweepCapsuleVsTriangles(const PhCapsule& capsule, std::span<const PhTriangle> triangles,
                                                        const SweepPath& path, uint32_t first) {
    return CapsuleSweep(capsule, triangles, path).run(first < triangles.size() ? first : 0);
}

std::optional<TriangleSweepHit> SweepUpAxisCapsuleVsTriangles(const UprightCapsule& capsule,
                                                              std::span<const PhTriangle> triangles,
                                                              const SweepPath& path, uint32_t first) {
    const PhCapsule whole = capsule.toCapsule();
    if (!cross(path.direction, PhVec3::unitAxis(capsule.upAxis)).isZero()) {
        return SweepCapsuleVsTriangles(whole, triangles, path, first);
    }
    const PhVec3& leadingEnd = path.direction[capsule.upAxis] < 0 ? whole.segment.p0 : whole.segment.p1;
    return SweepSphereVsTriangles({leadingEnd, capsule.radius}, triangles, path, first);
}

}  // namespace ph

/*
 * Solves for the distance along a ray or line at which it meets a plane, sphere, capsule, polygon,
 * box or segment. The capsule test rewrites the line as a height along the capsule's axis and an
 * offset across it, then intersects the side and the caps separately. The box tests either narrow
 * an interval slab by slab or look at the planes that face the origin; the outcodes let the
 * segment clip reject or accept its ends early.
 */
#include "physics/geo/RayTests.h"

#include <utility>

#include "physics/geo/Quadratic.h"
#include "physics/geo/TriangleGeometry.h"

namespace ph {
namespace {

constexpr double kParallelToPlane = 1e-7;
constexpr float kPolygonInflation = 0.02f;
/// How far past a face's rim a hit may lie, as a share of the coordinates that it was worked out from.
constexpr float kFaceRimShare = 1e-6f;
constexpr float kParallelToAxisCosine = 0.9999999f;

/// A line of unit direction in terms of a capsule: along its axis from `p0`, and across it.
struct AxialLine {
    float height;  ///< Of the origin.
    float climb;   ///< Height gained per unit of distance.
    PhVec3 offset;
    PhVec3 drift;

    float heightAt(float distance) const { return height + climb * distance; }

    std::optional<QuadraticRoots> crossCylinder(float radius) const {
        // `offset` and `drift` are perpendicular to the axis, so this is |offset + t * drift| =
        // radius, whatever the height.
        return solveQuadratic(drift.lengthSquared(), 2 * dot(offset, drift), offset.lengthSquared() - square(radius));
    }

    std::optional<QuadraticRoots> crossSphere(float centerHeight, float radius) const {
        const float above = height - centerHeight;
        // The leading coefficient is 1 because the squares of `drift` and `climb` add up to the
        // squared length of a unit direction.
        return solveQuadratic(1, 2 * (dot(offset, drift) + above * climb),
                              offset.lengthSquared() + square(above) - square(radius));
    }
};

CapsuleCrossings crossAlongAxis(const AxialLine& line, float length, float radius) {
    const float capSquared = square(radius) - line.offset.lengthSquared();
    if (capSquared < 0) return {};
    const float cap = std::sqrt(capSquared);
    // The line leaves through the caps, `cap` beyond each end of the axis. With radius 5 and an
    // offset of 3, `cap` is 4, so a length of 10 gives crossings at heights -4 and 14. `climb` is
    // close to 1 or -1 here, so the division is harmless.
    return {2, {(-cap - line.height) / line.climb, (length + cap - line.height) / line.climb}};
}

CapsuleCrossings crossObliquely(const AxialLine& line, float length, float radius) {
    CapsuleCrossings crossings;
    const auto addBetween = [&](const std::optional<QuadraticRoots>& roots, float lowest, float highest) {
        if (!roots) return;
        for (const float root : {roots->low, roots->high}) {
            const bool inRange = line.heightAt(root) >= lowest && line.heightAt(root) <= highest;
            // A double root, or a hit on the seam between the side and a cap, counts once.
            const bool known = crossings.count == 1 && crossings.distances[0] == root;
            if (inRange && !known && crossings.count < 2) crossings.distances[crossings.count++] = root;
        }
    };

    const auto side = line.crossCylinder(radius);
    // The capsule lies inside the endless cylinder, so a line that misses the cylinder misses the
    // caps too.
    if (!side) return crossings;
    addBetween(side, 0, length);
    // The line only grazes the side. Going on to the caps could add a second crossing that differs
    // by rounding alone.
    if (crossings.count == 1 && side->low == side->high) return crossings;
    // Each sphere counts only beyond its end of the axis; its other half lies inside the capsule.
    addBetween(line.crossSphere(0, radius), -kMaxFloat, 0);
    addBetween(line.crossSphere(length, radius), length, kMaxFloat);
    return crossings;
}

/// Where the line meets the plane of `axis` that faces its origin, if the origin lies outside that slab.
std::optional<BoxFaceHit> facingPlaneHit(const PhRay& ray, const PhBounds3& bounds, int axis) {
    // Clamping leaves the coordinate alone when the origin is within the slab, which the next line
    // takes as having no facing plane. The distance is negative when the ray heads away.
    const float plane = std::clamp(ray.orig[axis], bounds.min[axis], bounds.max[axis]);
    if (plane == ray.orig[axis] || ray.dir[axis] == 0) return std::nullopt;
    const float distance = (plane - ray.orig[axis]) / ray.dir[axis];
    PhVec3 point = ray.pointAt(distance);
    // Set exactly, so that rounding cannot put the point just off the plane and fail a later
    // containment test.
    point[axis] = plane;
    return BoxFaceHit{axis, distance, point};
}

}  // namespace

std::optional<RayHit> PhIntersectRayWithPlane(const PhRay& ray, const PhPlane& plane) {
    const float approach = dot(ray.dir, plane.normal);
    if (static_cast<double>(std::fabs(approach)) < kParallelToPlane) return std::nullopt;
    // From a height of 6 with an approach of -2, the distance is 3.
    const float distance = -plane.distance(ray.orig) / approach;
    return RayHit{distance, ray.pointAt(distance)};
}

std::optional<RayHit> PhIntersectSegmentWithPlane(const PhSegment& segment, const PhPlane& plane) {
    return PhIntersectRayWithPlane({segment.p0, segment.direction().unit()}, plane);
}

std::optional<RayHit> PhIntersectRayWithSphere(const PhRay& ray, float maxDistance, const PhSphere& sphere) {
    const PhVec3 toCenter = sphere.center - ray.orig;
    const float along = dot(toCenter, ray.dir);
    if (sphere.contains(ray.orig) || along <= 0) return std::nullopt;

    // Pythagoras on the part of `toCenter` across the ray. For a centre 10 ahead and 3 to the side
    // with radius 5, half the chord is 4 and the hit lies at 6.
    const float halfChordSquared = square(sphere.radius) - distanceSquared(toCenter, ray.dir * along);
    if (halfChordSquared < 0) return std::nullopt;
    const float distance = along - std::sqrt(halfChordSquared);
    if (distance > maxDistance) return std::nullopt;
    return RayHit{distance, ray.pointAt(distance)};
}

CapsuleCrossings PhIntersectRayWithCapsule(const PhRay& ray, const PhCapsule& capsule) {
    PhVec3 direction = ray.dir;
    const float speed = direction.unitize();
    if (speed == 0) return {};

    PhVec3 axis = capsule.segment.direction();
    const float length = axis.unitize();
    // A capsule of no length is a sphere. With the ray as its axis, `climb` is 1 and the two caps
    // of the along-axis case form that sphere.
    if (length == 0) axis = direction;

    // Solved from the line's point nearest the capsule: from far away the quadratics would cancel.
    const float approach = dot(capsule.segment.center() - ray.orig, direction);
    const PhVec3 origin = ray.orig - capsule.segment.p0 + direction * approach;
    const float height = dot(origin, axis);
    const float climb = dot(direction, axis);
    const AxialLine line{height, climb, origin - axis * height, direction - axis * climb};
    const bool alongAxis = std::fabs(climb) >= kParallelToAxisCosine || length == 0;
    CapsuleCrossings crossings =
        alongAxis ? crossAlongAxis(line, length, capsule.radius) : crossObliquely(line, length, capsule.radius);
    // Undoes the shift of the origin, then turns lengths into units of `ray.dir`. With an approach
    // of 10 and a speed of 2, a root of -3 becomes 3.5. Entries at or past `count` are converted
    // too but mean nothing.
    for (float& distance : crossings.distances) distance = (distance + approach) / speed;
    return crossings;
}

std::optional<float> PhIntersectRayWithPolygonFan(const PhRay& ray, std::span<const PhVec3> vertices,
                                                  std::span<const uint8_t> polygon) {
    // The triangles share the first vertex. The first one hit gives the answer, which suffices for
    // a flat polygon; fewer than three indices give no hit.
    for (size_t i = 2; i < polygon.size(); ++i) {
        const PhTriangle triangle{{vertices[polygon[0]], vertices[polygon[i - 1]], vertices[polygon[i]]}};
        const PhTriangle inflated = PhInflateTriangle(triangle, kPolygonInflation, Inflation::kProportional);
        if (const auto hit = PhIntersectRayWithTriangle(ray, inflated, TriangleSides::kBoth)) return hit->distance;
    }
    return std::nullopt;
}

std::optional<BoxCrossing> PhIntersectRayWithBox(const PhRay& ray, const PhBounds3& bounds) {
    BoxCrossing crossing{-1, -kMaxFloat, kMaxFloat};
    for (int axis = 0; axis < 3; ++axis) {
        // A ray that hardly moves along this axis stays within the slab or outside it, so the slab
        // either places no limit or rules out the box. This also avoids dividing by zero.
        if (std::fabs(ray.dir[axis]) < kFloatEpsilon) {
            if (ray.orig[axis] < bounds.min[axis] || ray.orig[axis] > bounds.max[axis]) return std::nullopt;
            continue;
        }
        const float inverse = 1 / ray.dir[axis];
        const float toLower = (bounds.min[axis] - ray.orig[axis]) * inverse;
        const float toUpper = (bounds.max[axis] - ray.orig[axis]) * inverse;
        const auto [entry, exit] = std::minmax(toLower, toUpper);
        // The line is inside the box only once it has entered the last slab, so the latest entry
        // names the face. On a tie the earlier axis keeps it.
        if (entry > crossing.entry) {
            crossing.entry = entry;
            crossing.face = inverse < 0 ? axis + 3 : axis;
        }
        crossing.exit = std::min(crossing.exit, exit);
    }
    // `face` is still -1 if the direction was negligible on all axes.
    if (crossing.face < 0 || crossing.exit < crossing.entry || crossing.exit < kFloatEpsilon) return std::nullopt;
    return crossing;
}

std::optional<BoxFaceHit> PhRayAABBFaceHit(const PhRay& ray, const PhBounds3& bounds, float rim) {
    std::optional<BoxFaceHit> farthest;
    for (int axis = 0; axis < 3; ++axis) {
        const auto hit = facingPlaneHit(ray, bounds, axis);
        // Of the facing planes, only the one reached last can hold the entry point; at the others
        // the ray is still outside some slab.
        if (hit && (!farthest || hit->distance > farthest->distance)) farthest = hit;
    }
    if (!farthest || farthest->distance < 0) return std::nullopt;
    const PhVec3 reach = absolute(ray.orig) + absolute(farthest->point);
    // The tolerance grows with the coordinates, as their rounding does: a reach of 1000 allows
    // 0.001 on top of `rim`.
    const bool isOnFace = bounds.fattened(rim + kFaceRimShare * reach[largestAxis(reach)]).contains(farthest->point);
    return isOnFace ? farthest : std::nullopt;
}

std::optional<PhVec3> PhRayAABBHitPoint(const PhRay& ray, const PhBounds3& bounds) {
    if (bounds.contains(ray.orig)) return ray.orig;
    const auto hit = PhRayAABBFaceHit(ray, bounds);
    return hit ? std::optional(hit->point) : std::nullopt;
}

uint32_t PhAABBOutcode(const PhBounds3& bounds, const PhVec3& point) {
    // The z pair runs the other way round from x and y, with the upper face on the higher bit.
    constexpr uint32_t kAbove[] = {0x01, 0x04, 0x20};
    constexpr uint32_t kBelow[] = {0x02, 0x08, 0x10};
    uint32_t code = 0;
    for (int axis = 0; axis < 3; ++axis) {
        if (point[axis] > bounds.max[axis]) code |= kAbove[axis];
        if (point[axis] < bounds.min[axis]) code |= kBelow[axis];
    }
    return code;
}

std::optional<PhVec3> PhSegmentAABBClipPoint(const PhSegment& segment, const PhBounds3& bounds) {
    const uint32_t startCode = PhAABBOutcode(bounds, segment.p0);
    const uint32_t endCode = PhAABBOutcode(bounds, segment.p1);
    if (startCode == 0) return segment.p0;
    if (endCode == 0) return segment.p1;
    // A shared bit means that both ends lie beyond the same face. Past this check, each plane that
    // faces `p0` has `p1` on it or on its other side, so the hits below lie within the segment and
    // their distance needs no check.
    if ((startCode & endCode) != 0) return std::nullopt;

    for (int axis = 0; axis < 3; ++axis) {
        const auto hit = facingPlaneHit({segment.p0, segment.direction()}, bounds, axis);
        if (hit && bounds.contains(hit->point)) return hit->point;
    }
    return std::nullopt;
}

std::optional<RayHit> LowSweepSegmentAgainstSegment(const PhSegment& moving, const PhVec3& direction,
                                                    const PhSegment& fixed) {
    // The moving segment sweeps out a plane; find where the fixed one crosses it.
    const PhVec3 normal = cross(moving.direction(), direction);
    const float startHeight = dot(fixed.p0 - moving.p0, normal);
    const float endHeight = dot(fixed.p1 - moving.p0, normal);
    // Equal heights cover a fixed segment parallel to the plane or in it, and also a zero normal,
    // which makes both heights 0.
    if (startHeight * endHeight > 0 || startHeight == endHeight) return std::nullopt;
    // Heights of 2 and -6 put the crossing a quarter of the way along `fixed`.
    const PhVec3 crossing = fixed.pointAt(startHeight / (startHeight - endHeight));

    // The part of the offset along `moving` vanishes in the cross product, which leaves `distance`
    // times `normal`.
    const float distance = dot(cross(moving.direction(), crossing - moving.p0), normal) / normal.lengthSquared();
    const PhVec3 point = crossing - direction * distance;
    // The vectors to the two ends point in opposite directions only if the point lies strictly
    // between them.
    if (distance >= 0 && dot(moving.p0 - point, moving.p1 - point) < 0) return RayHit{distance, point};
    return std::nullopt;
}

}  // namespace ph

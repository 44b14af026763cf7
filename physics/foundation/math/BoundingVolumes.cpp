/*
 * Computes boxes and spheres around point sets, and the sphere around two spheres. The best sphere
 * comes from running both a quick two-pass estimate and an exact recursive search, and keeping the
 * exact one only if it is finite and no larger. The search works on a shuffled copy of the points
 * and passes its support set down by value, so each level of the recursion extends its own.
 */
#include "physics/foundation/math/BoundingVolumes.h"

#include <random>

#include "physics/foundation/Allocator.h"

namespace ph {
namespace {

/// Keeps the support points inside their own sphere in spite of rounding.
constexpr float kRadiusSlack = 0.0001f;
// A negative radius marks a sphere that holds nothing, not even its centre.
constexpr float kEmptyRadius = -0.001f;

/// The points known to lie on the minimal sphere.
struct SupportSet {
    std::array<PhVec3, 4> points;
    size_t count = 0;

    /// From the first point to the centre of the smallest sphere through all of them.
    PhVec3 offsetToCenter() const {
        const PhVec3 a = points[1] - points[0];
        const PhVec3 b = points[2] - points[0];
        const PhVec3 c = points[3] - points[0];
        const PhVec3 normal = cross(a, b);
        switch (count) {
            case 2: return a * 0.5f;
            case 3:
                // The centre of the circle through three points. Points on one line make the
                // normal zero, and the division then gives a non-finite centre.
                return (cross(normal, a) * b.lengthSquared() + cross(b, normal) * a.lengthSquared()) /
                       (2 * normal.lengthSquared());
            // The centre of the sphere through four points. The divisor is zero when they lie in
            // one plane.
            case 4:
                return (normal * c.lengthSquared() + cross(c, a) * b.lengthSquared() +
                        cross(b, c) * a.lengthSquared()) /
                       (2 * dot(normal, c));
            default: return {};
        }
    }

    PhSphere sphere() const {
        if (count == 0) return {{}, kEmptyRadius};
        const PhVec3 offset = offsetToCenter();
        return {points[0] + offset, offset.length() + kRadiusSlack};
    }
};

/// Welzl's search with the move-to-front rule.
PhSphere searchMinimalSphere(std::span<PhVec3> points, const SupportSet& support) {
    PhSphere sphere = support.sphere();
    // Four support points fix the sphere, which also limits the depth of the recursion.
    if (support.count == support.points.size()) return sphere;

    for (size_t i = 0; i < points.size(); ++i) {
        // The sign is tested first because squaring would lose it. A NaN sphere makes both tests
        // false, so the search keeps it to the end.
        const bool outside = sphere.radius < 0 || distanceSquared(points[i], sphere.center) > square(sphere.radius);
        if (!outside) continue;
        SupportSet grown = support;
        grown.points[grown.count++] = points[i];
        // A point outside the sphere of the points before it must lie on the new sphere. It moves
        // to the front and the earlier ones shift by one: for i = 3, p0 p1 p2 p3 becomes p3 p0 p1
        // p2, and the search repeats over p0 p1 p2.
        std::rotate(points.begin(), points.begin() + i, points.begin() + i + 1);
        sphere = searchMinimalSphere(points.subspan(1, i), grown);
    }
    return sphere;
}

/// Of the extreme points along each axis, the pair that lies farthest apart.
PhSegment widestExtremePair(std::span<const PhVec3> points) {
    // Reads the first point, so the span must not be empty.
    PhSegment widest{points[0], points[0]};
    for (int axis = 0; axis < 3; ++axis) {
        const auto coordinate = [axis](const PhVec3& point) { return point[axis]; };
        const PhSegment pair{*std::ranges::min_element(points, {}, coordinate),
                             *std::ranges::max_element(points, {}, coordinate)};
        if (pair.direction().lengthSquared() > widest.direction().lengthSquared()) widest = pair;
    }
    return widest;
}

}  // namespace

PhBounds3 PhPointsAABB(std::span<const PhVec3> points) {
    PhBounds3 bounds;
    for (const PhVec3& point : points) bounds.include(point);
    return bounds;
}

PhSphere PhApproximateSphere(std::span<const PhVec3> points) {
    if (points.empty()) return {{}, kEmptyRadius};
    const PhSegment diameter = widestExtremePair(points);
    PhSphere sphere{diameter.center(), diameter.direction().length() / 2};
    for (const PhVec3& point : points) {
        if (sphere.contains(point)) continue;
        const float reach = distance(point, sphere.center);
        // The new sphere reaches from the far side of the old one to the point. With radius 1
        // around 0 and a point at 3, the radius becomes 2 and the centre 1, which spans -1 to 3.
        // The centre formula needs the radius already updated.
        sphere.radius = (reach + sphere.radius) / 2;
        sphere.center = (point * (reach - sphere.radius) + sphere.center * sphere.radius) / reach;
    }
    return sphere;
}

PhSphere PhMinimalSphere(std::span<const PhVec3> points) {
    PhArray<PhVec3, PhMemoryTag::kPointScratch> order(points.begin(), points.end());
    // The search takes linear time for points in random order, and far longer for the rows of a mesh.
    std::ranges::shuffle(order, std::minstd_rand());
    return searchMinimalSphere(order, {});
}

std::optional<BoundingSphere> PhBestBoundingSphere(std::span<const PhVec3> points) {
    if (points.empty()) return std::nullopt;
    const PhSphere approximate = PhApproximateSphere(points);
    const PhSphere minimal = PhMinimalSphere(points);
    // A failed search shows up here as a non-finite centre, and the approximate sphere takes over.
    if (minimal.center.isFinite() && minimal.radius >= 0 && minimal.radius <= approximate.radius) {
        return BoundingSphere{minimal, BoundingSphereMethod::kMinimal};
    }
    return BoundingSphere{approximate, BoundingSphereMethod::kApproximate};
}

PhSphere PhSphereEnclosingSpheres(const PhSphere& a, const PhSphere& b) {
    const PhVec3 offset = b.center - a.center;
    const float growth = b.radius - a.radius;
    // One sphere already holds the other when the centres are no farther apart than the radii
    // differ.
    if (offset.lengthSquared() <= square(growth)) return growth >= 0 ? b : a;

    const float gap = offset.length();
    // Radius 1 at 0 and radius 2 at 5 give gap 5 and growth 1, so the centre is 3 and the radius
    // 4, spanning -1 to 7. A tiny gap is not divided by.
    const PhVec3 center = gap > kFloatEpsilon ? a.center + offset * ((gap + growth) / (2 * gap)) : a.center;
    return {center, (gap + a.radius + b.radius) / 2};
}

}  // namespace ph

#pragma once

#include <array>

#include "physics/foundation/math/Bounds3.h"

namespace ph {

/// The points p with dot(normal, p) + d = 0. As a solid it is the half-space behind the normal.
struct PhPlane {
    PhVec3 normal = kAxisY;
    float d = 0;

    constexpr bool operator==(const PhPlane&) const = default;

    static constexpr PhPlane through(const PhVec3& point, const PhVec3& unitNormal) {
        return {unitNormal, -dot(unitNormal, point)};
    }

    /// Positive in front of the plane.
    constexpr float distance(const PhVec3& point) const { return dot(normal, point) + d; }
    constexpr PhVec3 project(const PhVec3& point) const { return point - normal * distance(point); }

    [[nodiscard]] constexpr PhPlane transformed(const PhMat34& pose) const {
        const PhVec3 turned = pose.rotate(normal);
        return {turned, d - dot(turned, pose.t)};
    }
};

/// A half-line. Parameters along it are distances when `dir` has length 1.
struct PhRay {
    PhVec3 orig{};
    PhVec3 dir{};

    constexpr PhVec3 pointAt(float t) const { return orig + dir * t; }

    [[nodiscard]] constexpr PhRay transformed(const PhMat34& pose) const {
        return {pose.transform(orig), pose.rotate(dir)};
    }
};

/// The points from `p0` (parameter 0) to `p1` (parameter 1).
struct PhSegment {
    PhVec3 p0{};
    PhVec3 p1{};

    constexpr PhVec3 direction() const { return p1 - p0; }
    constexpr PhVec3 center() const { return (p0 + p1) * 0.5f; }
    constexpr PhVec3 pointAt(float t) const { return lerp(p0, p1, t); }
    constexpr PhBounds3 bounds() const { return {minimum(p0, p1), maximum(p0, p1)}; }

    [[nodiscard]] constexpr PhSegment transformed(const PhMat34& pose) const {
        return {pose.transform(p0), pose.transform(p1)};
    }
};

struct PhSphere {
    PhVec3 center{};
    float radius = 0;

    constexpr bool contains(const PhVec3& point) const { return distanceSquared(center, point) <= square(radius); }
    constexpr PhBounds3 bounds() const { return PhBounds3::fromCenterExtents(center, PhVec3(radius)); }
    [[nodiscard]] constexpr PhSphere transformed(const PhMat34& pose) const { return {pose.transform(center), radius}; }
};

/// The points within `radius` of a segment.
struct PhCapsule {
    PhSegment segment{};
    float radius = 0;

    constexpr PhBounds3 bounds() const { return segment.bounds().fattened(radius); }

    [[nodiscard]] constexpr PhCapsule transformed(const PhMat34& pose) const {
        return {segment.transformed(pose), radius};
    }
};

/// An oriented box.
struct PhBox {
    PhVec3 center{};
    PhVec3 extents{};  ///< Half the side lengths.
    PhMat33 rot{};     ///< Its columns are the box's axes.

    static constexpr PhBox fromBounds(const PhBounds3& bounds) { return {bounds.center(), bounds.extents(), {}}; }

    constexpr PhMat34 pose() const { return {rot, center}; }
    constexpr PhVec3 toLocal(const PhVec3& point) const { return rot.transposeMultiply(point - center); }
    constexpr PhVec3 toWorld(const PhVec3& local) const { return rot * local + center; }
    constexpr PhBounds3 localBounds() const { return {-extents, extents}; }
    PhBounds3 bounds() const { return PhBounds3::fromCenterExtents(center, absolute(rot) * extents); }
    constexpr bool contains(const PhVec3& point) const { return localBounds().contains(toLocal(point)); }

    /// Half the length of the box's shadow on `axis`, in units of the axis's length.
    float radiusAlong(const PhVec3& axis) const { return dot(absolute(rot.transposeMultiply(axis)), extents); }

    /// The -z face counter-clockwise from (-x, -y), then the +z face in the same order.
    constexpr std::array<PhVec3, 8> corners() const {
        const PhVec3 a = rot.column(0) * extents.x;
        const PhVec3 b = rot.column(1) * extents.y;
        const PhVec3 back = center - rot.column(2) * extents.z;
        const PhVec3 front = center + rot.column(2) * extents.z;
        return {back - a - b,  back + a - b,  back + a + b,  back - a + b,
                front - a - b, front + a - b, front + a + b, front - a + b};
    }

    [[nodiscard]] constexpr PhBox transformed(const PhMat34& pose) const {
        return {pose.transform(center), extents, pose.M * rot};
    }
};

struct PhTriangle {
    PhVec3 verts[3];

    /// cross(v1 - v0, v2 - v0): twice the area in length.
    constexpr PhVec3 scaledNormal() const { return cross(verts[1] - verts[0], verts[2] - verts[0]); }
    PhVec3 unitNormal() const { return scaledNormal().unit(); }
    constexpr PhVec3 centroid() const { return (verts[0] + verts[1] + verts[2]) * (1.0f / 3); }

    constexpr PhBounds3 bounds() const {
        return {minimum(minimum(verts[0], verts[1]), verts[2]), maximum(maximum(verts[0], verts[1]), verts[2])};
    }

    [[nodiscard]] constexpr PhTriangle transformed(const PhMat34& pose) const {
        return {{pose.transform(verts[0]), pose.transform(verts[1]), pose.transform(verts[2])}};
    }
};

/// Three indices into an array of vertices.
using TriangleIndices = std::array<uint32_t, 3>;

}  // namespace ph

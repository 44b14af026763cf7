#pragma once

#include <span>

#include "base/math/AABB.h"
#include "base/math/Plane.h"

namespace vexil {

/// 0 for a point inside the box.
inline float SqrDistancePointAABB(const Vector3f& point, const AABB& box) {
    return SqrMagnitude(Max(Vector3f::kZero, Abs(point - box.m_Center) - box.m_Extent));
}

/// Touching does not count.
inline bool IntersectSphereAABB(const AABB& box, const Vector3f& center, float radius) {
    return SqrDistancePointAABB(center, box) < radius * radius;
}

/// Touching does not count.
inline bool IntersectAABBAABB(const AABB& a, const AABB& b) {
    const Vector3f apart = Abs(b.m_Center - a.m_Center);
    const Vector3f reach = a.m_Extent + b.m_Extent;
    return apart.x < reach.x && apart.y < reach.y && apart.z < reach.z;
}

/// False when the box lies wholly behind one of the planes, such as those of a view frustum.
inline bool IntersectAABBPlanes(const AABB& box, std::span<const Plane> planes) {
    for (const Plane& plane : planes) {
        if (plane.GetDistanceToPoint(box.m_Center) + Dot(Abs(plane.normal), box.m_Extent) < 0) return false;
    }
    return true;
}

}  // namespace vexil

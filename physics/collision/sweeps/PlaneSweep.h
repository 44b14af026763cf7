#pragma once

#include <span>

#include "physics/collision/sweeps/SweepHit.h"
#include "physics/geo/RayTests.h"

namespace ph {

/// Sweeps the hull of one or more points. Of those that are equally deep, the first makes the contact.
inline std::optional<SweepHit> SweepPointsVsPlane(std::span<const PhVec3> points, const PhPlane& plane,
                                                  const SweepPath& path) {
    if (dot(plane.normal, path.direction) >= 0) return std::nullopt;
    const PhVec3 deepest = std::ranges::min(points, {}, [&](const PhVec3& point) { return dot(plane.normal, point); });
    const auto hit = PhIntersectRayWithPlane({deepest, path.direction}, plane);
    if (!hit || hit->distance < 0 || hit->distance > path.length) return std::nullopt;
    return SweepHit{hit->distance, hit->point, plane.normal};
}

}  // namespace ph

#pragma once

#include <span>

#include "physics/foundation/math/Vec3.h"
#include "physics/geo/GeoContainer.h"

namespace ph {

/// Half the thickness that a cloud gets where it has none, as a fraction of its smallest other extent.
inline constexpr float kFlatCloudThickness = 0.05f;

/// Of points that are nearer than `tolerance` times the cloud's extent on every axis, keeps the one farthest from its
/// centre. A cloud that is flat along an axis, or has fewer than three points, is replaced by the corners of a box.
GeoScratch<PhVec3> cleanUpPoints(std::span<const PhVec3> points, float tolerance);

}  // namespace ph

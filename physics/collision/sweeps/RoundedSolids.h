#pragma once

#include <optional>

#include "physics/foundation/math/Primitives.h"

// A round mover touches an obstacle when its centre enters the obstacle grown by the mover. These are the pieces of
// such grown solids. Each gives the distance, from 0 to `limit`, at which a ray of unit direction enters it from
// outside.

namespace ph {

std::optional<float> enterCapsule(const PhRay& ray, float limit, const PhCapsule& capsule);

/// The points within `radius` of `edge` when that is moved anywhere between `-halfAxis` and `halfAxis`.
std::optional<float> enterRoundedParallelogram(const PhRay& ray, float limit, const PhSegment& edge,
                                               const PhVec3& halfAxis, float radius);

}  // namespace ph

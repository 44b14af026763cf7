#pragma once

#include <cstdlib>

#include "physics/foundation/math/Vec3.h"

namespace ph {

/// A number from 0 to 1, from the C library's generator. Nothing in a step may use it.
inline float GeoRand() {
    return static_cast<float>(std::rand()) / static_cast<float>(RAND_MAX);
}

/// A unit vector that is unlikely to line up with anything.
inline PhVec3 GeoRandomDirection() {
    return (PhVec3{GeoRand(), GeoRand(), GeoRand()} - PhVec3(0.5f)).unit();
}

}  // namespace ph

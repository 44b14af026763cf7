#pragma once

#include <cstdint>

#include "physics/foundation/math/Vec3.h"

// A unit vector in 16 bits, good to about two degrees. Bits 0 to 2 tell the order of the components' magnitudes and
// bits 3 to 5 their signs. That leaves one 48th of the sphere, in which two angles of 5 bits each place the vector.

namespace ph {

uint16_t compressNormal(const PhVec3& normal);
PhVec3 decompressNormal(uint16_t code);

}  // namespace ph

#pragma once

#include <optional>

#include "physics/foundation/math/Primitives.h"

namespace ph {

class Shape;

/// Where a shape that touches the world through a single ray, as a wheel does along its suspension, meets another.
struct RayContact {
    PhVec3 point;
    PhVec3 normal;  ///< Out of the other shape. A mesh that asks for smooth contacts blends its vertex normals.
    uint16_t materialIndex;
    uint32_t feature;  ///< `kNoFeature` except on a triangle mesh or a height field.
};

/// The first place at which a world segment enters a shape of any kind.
std::optional<RayContact> findRayContact(const PhSegment& segment, const Shape& other);

}  // namespace ph

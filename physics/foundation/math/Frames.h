#pragma once

#include "physics/foundation/math/Mat33.h"

namespace ph {

/// Two unit vectors that complete a right-handed frame: cross(first, second) is the vector they were built from.
struct PerpendicularAxes {
    PhVec3 first;
    PhVec3 second;
};

/// The tangents of a unit normal.
inline PerpendicularAxes PhBuildPerpendicularAxes(const PhVec3& normal) {
    constexpr double kSqrtHalf = 0.7071067811865476;
    const bool mostlyZ = static_cast<double>(std::fabs(normal.z)) > kSqrtHalf;
    const PhVec3 first = (mostlyZ ? PhVec3(0, -normal.z, normal.y) : PhVec3(-normal.y, normal.x, 0)).unit();
    return {first, cross(normal, first).unit()};
}

/// A rotation that turns the unit vector `from` onto the unit vector `to`.
PhMat33 PhRotationBetweenVectors(const PhVec3& from, const PhVec3& to);

}  // namespace ph

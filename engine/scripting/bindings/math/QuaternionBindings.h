#pragma once

#include <optional>

#include "base/math/Quaternion.h"

namespace vexil {

/// Turns z to `forward`: with y towards `up` if the two span a plane, else by the shortest way. Nothing if `forward`
/// is too short to have a direction.
std::optional<Quaternionf> FindLookRotation(const Vector3f& forward, const Vector3f& up);

}  // namespace vexil

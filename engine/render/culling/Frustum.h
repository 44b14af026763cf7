#pragma once

#include <array>

#include "base/math/Matrix4x4.h"
#include "base/math/Plane.h"

namespace vexil {

/// Left, right, bottom, top, near and far, facing inwards.
using FrustumPlanes = std::array<Plane, 6>;
inline constexpr size_t kFarPlane = 5;

/// The planes of clip space, in the space that `toClip` starts from.
inline FrustumPlanes ExtractProjectionPlanes(const Matrix4x4f& toClip) {
    FrustumPlanes planes;
    for (int i = 0; i < std::ssize(planes); ++i) {
        const float sign = i % 2 == 0 ? 1 : -1;
        const auto coefficient = [&](int column) { return toClip.Get(3, column) + sign * toClip.Get(i / 2, column); };
        planes[i] = {{coefficient(0), coefficient(1), coefficient(2)}, coefficient(3)};
        planes[i].NormalizeRobust();
    }
    return planes;
}

}  // namespace vexil

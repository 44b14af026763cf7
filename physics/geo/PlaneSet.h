#pragma once

#include <optional>
#include <span>

#include "physics/foundation/math/Primitives.h"

namespace ph {

/// A convex region, such as a view frustum: the points on or behind all of up to 32 planes.
class PlaneSet {
public:
    static constexpr size_t kMaxPlanes = 32;

    /// Bit k stands for plane k.
    using Mask = uint32_t;

    /// Planes past the 32nd are ignored, which can only make the region larger.
    explicit PlaneSet(std::span<const PhPlane> source);

    Mask allPlanes() const { return static_cast<Mask>((uint64_t{1} << count) - 1); }

    /// Of the planes in `mask`, those that cut the box; nothing when it lies wholly outside one of them.
    std::optional<Mask> cull(const PhBounds3& box, Mask mask) const;

    /// False when the triangle lies wholly outside one plane.
    bool mayTouch(const PhTriangle& triangle) const;

    [[nodiscard]] PlaneSet transformed(const PhMat34& pose) const;

private:
    std::array<PhPlane, kMaxPlanes> planes;
    size_t count;
};

}  // namespace ph

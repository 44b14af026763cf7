#pragma once

#include <optional>

#include "physics/foundation/math/Primitives.h"

namespace ph {

/// The slab test for a ray that meets many axis-aligned boxes and wants them in order; its divisions are done once.
/// Rounding never makes it miss a box that encloses one it hits, so a hierarchy of boxes loses nothing.
class RaySlabs {
public:
    explicit RaySlabs(const PhRay& ray) : origin(ray.orig), perUnit{1 / ray.dir.x, 1 / ray.dir.y, 1 / ray.dir.z} {
        for (int axis = 0; axis < 3; ++axis) {
            nearFace[axis] = headsDown(axis) ? &PhBounds3::max : &PhBounds3::min;
            farFace[axis] = headsDown(axis) ? &PhBounds3::min : &PhBounds3::max;
        }
    }

    bool headsDown(int axis) const { return std::signbit(perUnit[axis]); }

    /// Where the ray enters the box, or a hair before; 0 from inside. Nothing unless it does within `maxDistance`.
    std::optional<float> entryInto(const PhBounds3& box, float maxDistance) const {
        // A ray that runs within a face gives NaN for that face, which max and min ignore in their second argument.
        const PhVec3 entries = distancesTo(box, nearFace);
        const PhVec3 exits = distancesTo(box, farFace);
        const float entry = std::max(std::max(std::max(0.0f, entries.x), entries.y), entries.z) * kRoundingAllowance;
        const float exit = std::min(std::min(std::min(maxDistance, exits.x), exits.y), exits.z);
        return entry <= exit ? std::optional(entry) : std::nullopt;
    }

    bool touches(const PhBounds3& box, float maxDistance) const { return entryInto(box, maxDistance).has_value(); }

private:
    /// Lets a ray through an edge or a corner count as touching.
    static constexpr float kRoundingAllowance = 1 - 4 * kFloatEpsilon;

    /// For each axis, the corner of a box that lies on one of its two faces.
    using Faces = std::array<PhVec3 PhBounds3::*, 3>;

    PhVec3 distancesTo(const PhBounds3& box, const Faces& faces) const {
        return multiply(PhVec3((box.*faces[0]).x, (box.*faces[1]).y, (box.*faces[2]).z) - origin, perUnit);
    }

    PhVec3 origin;
    PhVec3 perUnit;  ///< Distance along the ray per unit along each axis.
    Faces nearFace{};
    Faces farFace{};
};

}  // namespace ph

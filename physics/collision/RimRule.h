#pragma once

#include "physics/foundation/math/Vec3.h"

namespace ph {

/// Two solids do not touch while they have only their rims in each other, by no more than they lie in each other at
/// rest.
///
/// There are two short ways out then, across each other. On a floor that is laid of pieces the shorter one would be a
/// snag at every seam: a solid that slides onto the next piece is less far over that than it lies in it.
///
/// A board that lies on a narrow ledge looks the same. So a solid that comes to rest there by its weight does touch,
/// and a face that carries goes on to do so up to its rim.
class RimRule {
public:
    /// `settling` is that of the `LowContactMethodContext`, in the frame of the directions that are asked about.
    explicit constexpr RimRule(float restDepth, const PhVec3& settling = {})
        : skinDepth(0.98f * restDepth),
          rimDepth(1.3f * restDepth),
          leastBearing(0.2f * restDepth),
          settling(settling) {}

    constexpr bool isAtRim(float depth) const { return depth < rimDepth; }

    /// Whether solids that have no more than their rims in each other, `bearing` deep across `direction`, come to rest
    /// there all the same.
    constexpr bool isSettling(const PhVec3& direction, float bearing) const {
        return isUpright(direction) && bearing > leastBearing;
    }

    /// Whether a solid that comes to rest may lie on a face with that normal.
    constexpr bool isGround(const PhVec3& normal) const { return isUpright(normal) && dot(normal, settling) < 0; }

    constexpr bool leadsDown(const PhVec3& direction) const { return dot(direction, settling) > 0; }

    /// Whether the face by which the solids touched in the last step carries still, however near its rim they are. A
    /// face that they only touch may be a wall that they stand beside.
    constexpr bool isStillCarrying(float depth) const { return depth > 0 && depth < rimDepth; }

    /// Two ways out that are more alike belong to one slightly bent surface.
    static constexpr bool areAcross(float cosine) { return cosine * cosine < 0.5f; }

    /// Whether a ball only rolls toward the rim of a face on which it will lie. `gap` is from its centre to the rim,
    /// and `measureHeight()` tells how high that is over the face.
    template <typename Measure>
    bool isRollingOnto(float radius, float gap, Measure measureHeight) const {
        if (radius - gap >= skinDepth) return false;
        const float height = measureHeight();
        return isAtRim(radius - height) && height < 0.999f * gap;
    }

    /// For the rim of a box: `offset` leads from it to the centre, in the box's frame.
    bool isRollingOnto(float radius, const PhVec3& offset) const {
        const PhVec3 heights = absolute(offset);
        return isRollingOnto(radius, offset.length(), [&] { return heights[largestAxis(heights)]; });
    }

private:
    constexpr bool isUpright(const PhVec3& direction) const {
        constexpr float kMaxSlopeCosineSquared = 0.75f;
        return square(dot(direction, settling)) > kMaxSlopeCosineSquared;
    }

    float skinDepth;
    float rimDepth;
    float leastBearing;
    PhVec3 settling;
};

}  // namespace ph

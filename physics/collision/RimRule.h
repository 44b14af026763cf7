#pragma once

#include "physics/foundation/math/Vec3.h"

namespace ph {

/// Two solids do not touch while they have only their rims in each other, by no more than they lie in each other at
/// rest.
///
/// There are two short ways out then, across each other. On a floor that is laid of pieces the shorter one would be a
/// snag at every seam: what slides onto the next piece is less far over it than it lies in it.
class RimRule {
public:
    /// `size` is how far the smaller solid reaches. Small ones can be in each other that little without being at a rim.
    explicit constexpr RimRule(float restDepth, float size = kMaxFloat)
        : skinDepth(0.98f * restDepth), rimDepth(std::min(1.3f * restDepth, size / 3)) {}

    constexpr bool isAtRim(float depth) const { return depth < rimDepth; }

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
    float skinDepth;
    float rimDepth;
};

}  // namespace ph

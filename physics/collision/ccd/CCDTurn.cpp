/*
 * Rotates points about an axis and finds when a turning distance passes zero or peaks. `project`
 * writes the distance as a sinusoid, and `findFall` solves it for x, which still has to be
 * compared with the turn's limit. The arc boxes bound the same motion.
 */
#include "physics/collision/ccd/CCDTurn.h"

#include "physics/geo/Quadratic.h"

namespace ph {

std::optional<float> Sinusoid::findFall() const {
    // Times 1 + x², which is positive, the value is a x² + b x + c. It falls at the lower root if
    // a > 0, else at the higher. For a pure cosine, a = -1, b = 0 and c = 1 give x = 1, a quarter
    // turn.
    const float a = constant - cosine;
    const float b = 2 * sine;
    const float c = constant + cosine;
    float x = -1;
    if (const std::optional<QuadraticRoots> roots = solveQuadratic(a, b, c)) {
        x = a > 0 ? roots->low : roots->high;
    } else if (a == 0 && b < 0) {
        x = -c / b;
    }
    return x >= 0 ? std::optional(x) : std::nullopt;
}

CCDTurn::CCDTurn(const PhVec3& rotation)
    : axis(rotation.unit()), angle(rotation.length()), limit(std::tan(angle / 2)) {}

PhVec3 CCDTurn::rotate(const PhVec3& v, float x) const {
    const PhVec3 foot = footOf(v);
    return foot + ((v - foot) * (1 - x * x) + velocityAt(v) * (2 * x)) / (1 + x * x);
}

Sinusoid CCDTurn::project(const PhVec3& turning, const PhVec3& fixed) const {
    const PhVec3 foot = footOf(turning);
    return {dot(turning - foot, fixed), dot(velocityAt(turning), fixed), dot(foot, fixed)};
}

void CCDTurn::growArcBox(const PhVec3& point, PhBounds3& bounds) const {
    constexpr float kRoundingMargin = 1e-4f;
    const PhVec3 end = rotate(point, limit);
    const PhVec3 foot = footOf(point);
    const PhVec3 startVelocity = velocityAt(point);
    const PhVec3 endVelocity = velocityAt(end);

    // A coordinate that changes its direction on the way passes the circle's extreme.
    PhBounds3 arc = PhSegment{point, end}.bounds();
    // In less than half a turn a coordinate reverses at most once. Turning (1, -1, 0) by 90° about
    // z ends at (1, 1, 0), yet x reaches 1.414 between them.
    for (int i = 0; i < 3; ++i) {
        if (startVelocity[i] * endVelocity[i] >= 0) continue;
        const float reach = std::sqrt(square(point[i] - foot[i]) + square(startVelocity[i]));
        if (startVelocity[i] > 0) {
            arc.max[i] = foot[i] + reach;
        } else {
            arc.min[i] = foot[i] - reach;
        }
    }
    bounds.include(arc.fattened(kRoundingMargin));
}

PhBounds3 CCDTurn::rotatingBoxBounds(const PhBox& box) const {
    PhBounds3 bounds;
    for (const PhVec3& corner : box.corners()) growArcBox(corner, bounds);
    return bounds;
}

}  // namespace ph

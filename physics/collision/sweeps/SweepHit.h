#pragma once

#include <optional>

#include "physics/foundation/math/Primitives.h"

// A sweep moves its first argument along a unit direction, up to a distance, and finds where it first touches the
// second. Unless a sweep says otherwise, an obstacle that the mover overlaps from the start is not hit.

namespace ph {

struct SweepPath {
    PhVec3 direction;  ///< Of length 1.
    float length;

    /// The motion must not be zero.
    static SweepPath fromMotion(const PhVec3& motion) { return {motion.unit(), motion.length()}; }

    PhVec3 motion() const { return direction * length; }
    /// How the obstacle moves as seen from the mover.
    [[nodiscard]] SweepPath reversed() const { return {-direction, length}; }
};

struct SweepHit {
    float distance;
    PhVec3 point;   ///< On the obstacle.
    PhVec3 normal;  ///< From the obstacle toward the mover.

    [[nodiscard]] SweepHit transformed(const PhMat34& pose) const {
        return {distance, pose.transform(point), pose.rotate(normal)};
    }
};

struct TriangleSweepHit : SweepHit {
    uint32_t triangle;  ///< Its place in the list.
};

/// Turns the hit of a sweep along `path` into that of the opposite sweep, in which the two have changed roles.
inline std::optional<SweepHit> exchangeRoles(const std::optional<SweepHit>& hit, const SweepPath& path) {
    if (!hit) return std::nullopt;
    return SweepHit{hit->distance, hit->point - path.direction * hit->distance, -hit->normal};
}

/// The direction of the gap between the closest points of two cores. Without a radius there is no gap to tell by.
inline PhVec3 contactNormal(const PhVec3& gap, const SweepPath& path) {
    return gap.lengthSquared() > 0 ? gap.unit() : -path.direction;
}

/// The order in which a list is searched when `first` is tried before the others: it changes places with 0.
constexpr uint32_t searchOrder(uint32_t step, uint32_t first) {
    return step == 0 ? first : (step == first ? 0 : step);
}

}  // namespace ph

#pragma once

#include <algorithm>
#include <cmath>

#include "physics/dynamics/solver/SimSolverBody.h"

namespace ph {

/// One degree of freedom between two bodies: how to measure their relative velocity along it, and what an impulse
/// along it does to them.
struct SimRowAxis {
    SimSolverVelocity direction0;
    SimSolverVelocity direction1;
    SimSolverVelocity response0;  ///< Velocity change per unit of impulse.
    SimSolverVelocity response1;
    float effectiveMass;  ///< Impulse per unit of relative velocity; 0 when neither side can move.

    /// Motion along a direction at the end of a lever arm, for each side. All are in world space.
    void setLinear(const SimSolverPair& pair, Float4 along0, Float4 arm0, Float4 along1, Float4 arm1) {
        set(pair, {along0, cross3(arm0, along0)}, {along1, cross3(arm1, along1)});
    }

    /// Rotation about a world-space axis, for each side.
    void setAngular(const SimSolverPair& pair, Float4 axis0, Float4 axis1) {
        set(pair, {Float4{}, axis0}, {Float4{}, axis1});
    }

    float relativeVelocity(const SimSolverVelocity& v0, const SimSolverVelocity& v1) const {
        return sum3(weigh(direction0, v0) - weigh(direction1, v1));
    }

    void applyImpulse(float impulse, SimSolverVelocity& v0, SimSolverVelocity& v1) const {
        v0.linear += response0.linear * impulse;
        v0.angular += response0.angular * impulse;
        v1.linear -= response1.linear * impulse;
        v1.angular -= response1.angular * impulse;
    }

private:
    static Float4 weigh(const SimSolverVelocity& a, const SimSolverVelocity& b) {
        return a.linear * b.linear + a.angular * b.angular;
    }

    static SimSolverVelocity responseOf(const SimSolverSide& side, const SimSolverVelocity& direction) {
        return {side.linearResponse(direction.linear), side.angularResponse(direction.angular)};
    }

    void set(const SimSolverPair& pair, const SimSolverVelocity& first, const SimSolverVelocity& second) {
        direction0 = first;
        direction1 = second;
        response0 = responseOf(pair.side0, first);
        response1 = responseOf(pair.side1, second);
        const float mobility = sum3(weigh(first, response0) + weigh(second, response1));
        effectiveMass = mobility != 0 ? 1 / mobility : 0;
    }
};

/// Unlike `std::clamp`, defined for limits that cross: the upper one is tested first.
inline float SimLimitImpulse(float impulse, float minImpulse, float maxImpulse) {
    return impulse > maxImpulse ? maxImpulse : std::max(impulse, minImpulse);
}

/// Holds a friction impulse while it is within `staticLimit`; beyond that the contact slides, at `dynamicLimit`.
inline float SimLimitFriction(float impulse, float staticLimit, float dynamicLimit) {
    return std::fabs(impulse) > staticLimit ? std::copysign(dynamicLimit, impulse) : impulse;
}

}  // namespace ph

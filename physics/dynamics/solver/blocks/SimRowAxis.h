#pragma once

#include "physics/dynamics/solver/blocks/SimLaneBodies.h"

namespace ph {

/// Both sides of four runs while a block is solved.
struct SimLaneMotion {
    SimLaneVelocity v0;
    SimLaneVelocity v1;
    Float4 inverseMass0;
    Float4 inverseMass1;
};

/// The impulse per unit of relative velocity, given the reverse. It is 0 when neither side can move.
inline Float4 SimEffectiveMass(Float4 mobility) {
    return mobility != 0 ? 1 / mobility : Float4{};
}

/// The angular half of a row. An arm is the lever arm x the row's direction, or the axis of a row that only turns.
struct SimTorqueArms {
    Vec3x4 arm0;
    Vec3x4 arm1;
    Vec3x4 response0;  ///< Change of angular velocity per unit of impulse.
    Vec3x4 response1;

    void set(const SimLaneBodies& bodies0, const Vec3x4& first, const SimLaneBodies& bodies1, const Vec3x4& second) {
        *this = {first, second, bodies0.inverseInertia * first, bodies1.inverseInertia * second};
    }

    /// How much the relative velocity grows for each unit of impulse at `pushed`.
    Float4 responseTo(const SimTorqueArms& pushed) const {
        return dot(arm0, pushed.response0) + dot(arm1, pushed.response1);
    }

    Float4 relativeVelocity(const SimLaneMotion& motion) const {
        return dot(arm0, motion.v0.angular) - dot(arm1, motion.v1.angular);
    }

    void applyImpulse(Float4 impulse, SimLaneMotion& motion) const {
        motion.v0.angular += response0 * impulse;
        motion.v1.angular -= response1 * impulse;
    }
};

/// In each lane, one degree of freedom between two bodies: how to measure their relative velocity along it, and what
/// an impulse along it does to them. An axis without a direction does nothing.
struct SimRowAxis {
    Vec3x4 linear0;
    Vec3x4 linear1;
    SimTorqueArms arms;
    Float4 effectiveMass;

    void set(const SimLaneBodies& bodies0, const SimLaneVelocity& direction0, const SimLaneBodies& bodies1,
             const SimLaneVelocity& direction1) {
        linear0 = direction0.linear;
        linear1 = direction1.linear;
        arms.set(bodies0, direction0.angular, bodies1, direction1.angular);
        effectiveMass = SimEffectiveMass(dot(linear0, linear0) * bodies0.inverseMass +
                                         dot(linear1, linear1) * bodies1.inverseMass + arms.responseTo(arms));
    }

    /// Motion along a direction at the end of each side's lever arm.
    void setLinear(const Vec3x4& along, const SimLaneBodies& bodies0, const Vec3x4& arm0, const SimLaneBodies& bodies1,
                   const Vec3x4& arm1) {
        set(bodies0, {along, cross(arm0, along)}, bodies1, {along, cross(arm1, along)});
    }

    Float4 relativeVelocity(const SimLaneMotion& motion) const {
        return (dot(linear0, motion.v0.linear) - dot(linear1, motion.v1.linear)) + arms.relativeVelocity(motion);
    }

    void applyImpulse(Float4 impulse, SimLaneMotion& motion) const {
        motion.v0.linear += linear0 * (impulse * motion.inverseMass0);
        motion.v1.linear -= linear1 * (impulse * motion.inverseMass1);
        arms.applyImpulse(impulse, motion);
    }
};

/// Unlike `std::clamp`, defined for limits that cross: the upper one is tested first. For a float or for four.
template <class Real>
Real SimLimitImpulse(Real impulse, Real minImpulse, Real maxImpulse) {
    const Real atLeastMin = impulse < minImpulse ? minImpulse : impulse;
    return impulse > maxImpulse ? maxImpulse : atLeastMin;
}

inline Float4 SimSquaredLength(const std::array<Float4, 2>& v) {
    return v[0] * v[0] + v[1] * v[1];
}

inline Float4 SimSquaredLength(const std::array<Float4, 3>& v) {
    return v[0] * v[0] + v[1] * v[1] + v[2] * v[2];
}

/// How far friction can go.
struct SimFrictionLimit {
    /// `squaredDemand` is that of the impulse which would stop the contact. A contact that wants little more than it
    /// can hold only trembles. So it does not slide yet, and holds as much as it can.
    SimFrictionLimit(Float4 squaredDemand, Float4 staticLimit, Float4 slidingLimit) {
        constexpr float kExcess = 1.5f;
        // The square of a smaller impulse could be nothing, and leave no direction to slide in.
        constexpr float kLeast = 1e-12f;
        const Float4 most = maximum(maximum(staticLimit * kExcess, slidingLimit), splat(kLeast));
        slides = squaredDemand > most * most;
        impulse = slides ? slidingLimit : maximum(staticLimit, Float4{});
    }

    Int4 slides;
    Float4 impulse;
};

/// Where rows bounce, and the speed at which their bodies are then to part.
struct SimBounce {
    /// `approach` is the relative velocity, negative while the bodies close in.
    SimBounce(Float4 approach, Float4 restitution, Float4 threshold)
        : happens((restitution > 0) & (approach < threshold)), speed(-approach * restitution) {}

    Int4 happens;
    Float4 speed;
};

}  // namespace ph

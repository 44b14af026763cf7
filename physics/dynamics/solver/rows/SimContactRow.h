#pragma once

#include <array>
#include <cfloat>

#include "physics/dynamics/solver/rows/SimRowContext.h"

namespace ph {

/// One contact point that carries its own friction, which is solved in every pass.
struct SimContactRow : SimRun {
    static constexpr SimRowKind kKind = SimRowKind::kContact;

    struct Tangent {
        Float4 direction;
        float drift;  ///< Since the contact began.
        float staticFriction;
        float dynamicFriction;
    };

    Float4 arm0;  ///< From each side's centre of mass to the contact.
    Float4 arm1;
    Float4 normal;
    std::array<Tangent, 2> tangents;
    bool isAnisotropic;               ///< Else the friction is a cone, with the coefficients of the first tangent.
    float error;                      ///< Distance from the resting depth; negative when too deep.
    float maxPartingSpeed = FLT_MAX;  ///< With which the error is corrected.
    float targetVelocity;
    float minImpulse;
    float maxImpulse;
    float restitution;
    float bounceThreshold;
    PhVec3* result;  ///< Receives the impulses along the normal and the tangents; may be null.
};

}  // namespace ph

#pragma once

#include <array>

#include "physics/dynamics/DynContactConstraint.h"
#include "physics/dynamics/solver/SimRowAxis.h"
#include "physics/dynamics/solver/SimRowContext.h"

namespace ph {

/// Where a contact is, in world space.
struct SimContactGeometry {
    PhQuat frame;  ///< Turns the x axis onto the normal.
    PhVec3 arm0;   ///< From each side's centre of mass to the contact.
    PhVec3 arm1;
};

/// One contact point that carries its own friction, which is solved in every pass.
struct SimContactRow {
    struct Tangent {
        SimRowAxis axis;
        float biasVelocity;  ///< Undoes the drift since the contact began.
        float staticFriction;
        float dynamicFriction;
        float impulse;
    };

    SimRowKind kind;
    SimSolverPair pair;
    SimRowAxis normal;
    std::array<Tangent, 2> tangents;
    float targetVelocity;
    float biasImpulse;
    float minImpulse;
    float maxImpulse;
    float normalImpulse;
    PhVec3* result;  ///< Receives the impulse in the contact frame in the end; may be null.

    /// Appends the row of a contact. The frames and dominance factors of `contact` are not read: `geometry` and
    /// `pair` stand for them.
    static void build(const SimRowContext& context, const SimSolverPair& pair, const SimContactGeometry& geometry,
                      const DynContactProperties& contact, float bounceThreshold, PhVec3* result);

    void solve(SimSolverPass pass);

    size_t size() const { return sizeof(SimContactRow); }
    /// What counts towards the pair's report threshold.
    float reportedImpulse() const { return normalImpulse; }

private:
    void solveFriction(SimSolverVelocity& v0, SimSolverVelocity& v1);
};

}  // namespace ph

#pragma once

#include "physics/foundation/math/Float4.h"

namespace ph {

class SimBodyAtom;

struct SimSolverVelocity {
    Float4 linear;
    Float4 angular;
};

/// What the solver needs of an atom, packed for the duration of one island. The default is the static world.
struct SimSolverBody {
    SimSolverVelocity velocity{};
    /// What moves the atom in this step. Unlike `velocity`, it includes the corrections of position errors.
    SimSolverVelocity integrationVelocity{};
    Float4 inverseInertia[3]{};  ///< In world space; symmetric.
    float inverseMass = 0;
};

/// One side of a constraint, as its rows see it.
struct SimSolverSide {
    SimSolverBody* body;
    const SimBodyAtom* atom;  ///< Null for the static world.
    float responsiveness;     ///< 1, or 0 when the constraint must not push this side.

    /// The change of linear velocity that a linear impulse causes.
    Float4 linearResponse(Float4 impulse) const { return impulse * (body->inverseMass * responsiveness); }

    /// The change of angular velocity that an angular impulse causes.
    Float4 angularResponse(float x, float y, float z) const {
        const Float4* inertia = body->inverseInertia;
        return (inertia[0] * x + inertia[1] * y + inertia[2] * z) * responsiveness;
    }

    Float4 angularResponse(Float4 impulse) const { return angularResponse(impulse[0], impulse[1], impulse[2]); }
};

/// The two sides of a constraint. A positive impulse pushes side 0 along a row's direction and side 1 against it.
struct SimSolverPair {
    SimSolverSide side0;
    SimSolverSide side1;
    float reportThreshold;  ///< The smaller of the two atoms'; `FLT_MAX` when neither has one.
};

}  // namespace ph

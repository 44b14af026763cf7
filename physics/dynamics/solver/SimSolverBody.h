#pragma once

#include "physics/foundation/math/Float4.h"

namespace ph {

class SimBodyAtom;

struct SimSolverVelocity {
    Float4 linear;
    Float4 angular;

    SimSolverVelocity operator+(const SimSolverVelocity& other) const {
        return {linear + other.linear, angular + other.angular};
    }
    SimSolverVelocity operator-(const SimSolverVelocity& other) const {
        return {linear - other.linear, angular - other.angular};
    }
    SimSolverVelocity operator*(float factor) const { return {linear * factor, angular * factor}; }
};

/// What the solver changes of an atom, for the duration of one batch of islands. The default is the static world.
struct SimSolverBody {
    SimSolverVelocity velocity{};
    SimSolverVelocity motion{};    ///< How far it has come in this step, as a translation and a small rotation.
    SimSolverVelocity gain{};      ///< What each substep adds to the velocity before any constraint acts.
    SimSolverVelocity unpushed{};  ///< The velocity that the substep would have left it with, but for the constraints.
    float dt = 0;                  ///< Of a substep.
    float errorRate = 0;           ///< The share of a position error that is taken back in a second.
    uint32_t substepCount = 0;
    bool isMovable = false;  ///< Whether an impulse has any effect on it.
    uint32_t level = 0;      ///< Of its latest run in the `SimSchedule`.

    /// What pushed it in the last substep pushes it again. Its rows measure the velocity, and with it the position
    /// error that the motion has made since they were built.
    void beginSubstep() {
        const SimSolverVelocity push = velocity - unpushed;
        unpushed = velocity + gain;
        velocity = unpushed + push + motion * errorRate;
    }

    void move() {
        velocity = velocity - motion * errorRate;
        motion = motion + velocity * dt;
    }
};

/// One side of a constraint, as its rows see it.
struct SimSolverSide {
    SimSolverBody* body;
    const SimBodyAtom* atom;  ///< Null for the static world.
    bool isPushed;            ///< False when the body is not movable, or when it dominates the other.
};

/// The two sides of a constraint. A positive impulse pushes side 0 along a row's direction and side 1 against it.
struct SimSolverPair {
    SimSolverSide side0;
    SimSolverSide side1;
    float reportThreshold;  ///< The smaller of the two atoms'; `FLT_MAX` when neither has one.
};

}  // namespace ph

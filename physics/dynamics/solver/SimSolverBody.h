#pragma once

#include "physics/dynamics/DynAtom.h"
#include "physics/foundation/math/Float4.h"

namespace ph {

class SimBodyAtom;

struct SimSolverVelocity {
    Float4 linear;
    Float4 angular;
};

/// What the solver changes of an atom, for the duration of one batch of islands. The default is the static world.
struct SimSolverBody {
    SimSolverVelocity velocity{};
    /// The velocity that moves the atom in this step. Unlike `velocity`, it includes the corrections of position
    /// errors. Until the last velocity pass is done, it is only what those of the joints have added to `velocity`.
    SimSolverVelocity integrationVelocity{};
    DynInverseMass inverseMass;  ///< The atom's, unless it counts as heavier or lighter in this step.
    bool isOfArm : 1 = false;    ///< Whether its island has an arm.
    bool isJointed : 1 = false;  ///< Whether a joint or a wheel holds it.
    bool isPinned : 1 = false;   ///< Whether a joint holds it to an immovable body.
    bool isParted : 1 = false;   ///< Whether it was just put into something that cannot give way, or that into it.
    bool isMovable = false;      ///< Whether an impulse has any effect on it.
    uint8_t frozenTurns = 0;     ///< The atom's.
    float burden = 0;            ///< How many times as heavy the heaviest body is that a joint ties to it.
    float fallPerSize = 0;       ///< How far it falls in a step from rest, for each unit of its size.
    uint8_t partingReach = 0;    ///< How many contacts further the parting of bodies beside it is felt.
    uint32_t level = 0;          ///< Of its latest run in the `SimSchedule`.
    uint32_t load = 0;         ///< The number of the load that it carries, or is, in the `SimLoadBearing`; 0 for none.
    PhVec3 givenBack{};        ///< The speed that it got from there.
    PhVec3 lentSpeed{};        ///< The part of a hub's speed that comes from counting as heavier.
    PhVec3 hinge{};            ///< The only axis about which it can turn, if it hangs on something that it cannot move.
    float lightLoads = 0;      ///< The loads on it that are too light to matter; they would from 1 on.
    uint32_t hangingLoad = 0;  ///< The number of the rest in the `SimHangingLoads`; 0 for none.
};

/// One side of a constraint, as its rows see it.
struct SimSolverSide {
    SimSolverBody* body;
    const SimBodyAtom* atom;  ///< Null for the static world.
    bool isPushed;            ///< False when the body is not movable, or when it dominates the other.

    // These two change how easily the body moves and turns in this step, but not its weight or what else pushes it.

    void setInverseMass(float value, float dt) const;
    void setInverseInertia(const PhVec3& value, float dt) const;
};

/// The two sides of a constraint. A positive impulse pushes side 0 along a row's direction and side 1 against it.
struct SimSolverPair {
    SimSolverSide side0;
    SimSolverSide side1;
    float reportThreshold;  ///< The smaller of the two atoms'; `FLT_MAX` when neither has one.
};

}  // namespace ph

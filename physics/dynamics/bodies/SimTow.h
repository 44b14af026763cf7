#pragma once

#include "physics/dynamics/bodies/SimTravel.h"
#include "physics/dynamics/context/SimObject.h"
#include "physics/dynamics/solver/SimSolverBody.h"

namespace ph {

struct SimStepSettings;

/// How joints see a body that a script puts a little farther in every step, or holds in the air: as one without mass
/// that moves there in this step. What hangs on it then keeps its speed, in place of being pulled after it by the
/// correction of errors.
class SimTow : public LowAllocateable {
public:
    /// To be called in every step with where the atom was put, and from where. Tells whether it is on such a way.
    bool follow(const PhPose& formerPose, const PhPose& newPose, const SimChangeLog& changes, float inverseDt);

    /// For what is held in place, and so has no way.
    void rest(const PhPose& heldPose);

    /// To be called in every step in which its atom is awake: its load slows a drive down, and it then gains speed as
    /// if an engine pulled with three times its weight. That is enough for a train, and little enough to press gently
    /// on a wall.
    void speedUp(const SimStepSettings& step);

    bool hasJustJumped() const { return hasJumped; }

    SimSolverBody body;
    /// Of a body that keeps its mass; see `SimBodyAtom::isDriven`. Joints then see the atom's own body.
    bool isDrive = false;
    float lostSpeed = 0;  ///< By which the load of a drive slows it down.
    float drag = 0;       ///< How much more the load took in the last step.
    /// `lostSpeed` as a velocity, if it has no joints. Unless the ground knew of it, that would roll a ball back.
    PhVec3 slowing;
    PhPose pose;  ///< From which it sets off.
    PhMat34 frame;

private:
    bool isJump(const DynVelocity& way) const;

    SimTravel travel;
    SimStamp lastStep = 0;
    bool hasJumped = false;
};

}  // namespace ph

#pragma once

#include "physics/scene/joints/Joint.h"
#include "physics/scene/joints/JointSides.h"

namespace ph {

/// How far one of a joint's bodies must move for the anchors to be no more than `distance` apart.
inline PhVec3 anchorCorrection(const Joint& joint, const Body& body, float distance) {
    const int side = joint.getBodies()[0] == &body ? 0 : 1;
    PhVec3 toOtherAnchor = joint.getWorldAnchor(1 - side) - joint.getWorldAnchor(side);
    const float gap = toOtherAnchor.unitize();
    return gap > distance ? toOtherAnchor * (gap - distance) : PhVec3();
}

/// Moves the body as `correction` asks, and takes away the speed at which its anchor runs from the other one. Without
/// that, a joint which only projection holds would hide a growing speed. It only ever brakes, because to pull a heavy
/// body along with a light one would make energy from nothing.
inline void projectBody(const Joint& joint, Body& body, const PhPose& comPose, const PhVec3& correction) {
    body.moveComPose(comPose);
    PhVec3 back = correction;
    if (back.unitize() == 0) return;
    const int side = joint.getBodies()[0] == &body ? 0 : 1;
    const float parting = dot(pointVelocityOf(joint.getBodies()[1 - side], joint.getWorldAnchor(1 - side)) -
                                  body.getStepPointVelocity(joint.getWorldAnchor(side)),
                              back);
    const float brake = std::min(parting, -dot(body.getStepPointVelocity(comPose.p), back));
    if (brake > 0) body.changeStepVelocity(back * brake);
}

}  // namespace ph

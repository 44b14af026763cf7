#pragma once

#include "physics/scene/joints/Joint.h"

namespace ph {

/// How far one of a joint's bodies must move for the anchors to be no more than `distance` apart.
inline PhVec3 anchorCorrection(const Joint& joint, const Body& body, float distance) {
    const int side = joint.getBodies()[0] == &body ? 0 : 1;
    PhVec3 toOtherAnchor = joint.getWorldAnchor(1 - side) - joint.getWorldAnchor(side);
    const float gap = toOtherAnchor.unitize();
    return gap > distance ? toOtherAnchor * (gap - distance) : PhVec3();
}

/// Moves the body by a correction, and stops its anchor from running away from the other one. Without that, a joint
/// which only projection holds would hide a growing speed.
inline void projectBody(const Joint& joint, Body& body, const PhPose& comPose, const PhVec3& correction) {
    body.moveComPose(comPose);
    PhVec3 back = correction;
    if (back.unitize() == 0) return;
    const auto speedOf = [&](const Body* side, const PhVec3& anchor) {
        return side != nullptr ? dot(side->getStepPointVelocity(anchor), back) : 0;
    };
    const int side = joint.getBodies()[0] == &body ? 0 : 1;
    const float parting = speedOf(joint.getBodies()[1 - side], joint.getWorldAnchor(1 - side)) -
                          speedOf(&body, joint.getWorldAnchor(side));
    if (parting > 0) body.changeStepVelocity(back * parting);
}

}  // namespace ph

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

}  // namespace ph

#pragma once

#include "physics/scene/joints/Joint.h"

namespace ph {

/// A weld: six rows keep the two actors as they stood when the joint was loaded. Its frames play no part.
class FixedJoint final : public JointKind<PhJointType::kFixed> {
public:
    using JointKind::JointKind;

private:
    void onLoaded() override;
    void createLowLevel() override;

    PhPose restPose;  ///< Of actor 1, seen from actor 0.
};

}  // namespace ph

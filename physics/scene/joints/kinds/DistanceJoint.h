#pragma once

#include "physics/scene/joints/Joint.h"

namespace ph {

/// Keeps the distance between the anchors within bounds, with a row that exists only while it is outside them.
class DistanceJoint final : public JointKind<PhJointType::kDistance, DistanceSettings> {
public:
    using JointKind::JointKind;

private:
    void createLowLevel() override;
};

}  // namespace ph

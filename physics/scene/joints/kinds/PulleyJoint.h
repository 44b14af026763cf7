#pragma once

#include "physics/scene/joints/Joint.h"

namespace ph {

/// A rope over two pulleys: one row while it is taut, and one for the motor on each body.
class PulleyJoint final : public JointKind<PhJointType::kPulley, PulleySettings> {
public:
    using JointKind::JointKind;

private:
    struct Rope {
        std::array<PhVec3, 2> anchors;
        /// The rope's pull on side 0 per unit of tension, and the opposite of that on side 1.
        std::array<PhVec3, 2> directions;
        float length0;
        float slack;
    };

    void createLowLevel() override;
    Rope measureRope() const;
    void updateMotor(const Rope& rope);
    void updateRope(const Rope& rope);
};

}  // namespace ph

#pragma once

#include "physics/scene/joints/Joint.h"

namespace ph {

/// A hinge: a D6 joint that leaves only the twist, and one row for the motor or the spring.
class RevoluteJoint final : public JointKind<PhJointType::kRevolute, RevoluteSettings> {
public:
    using JointKind::JointKind;

    /// From -pi to pi; 0 where the two normals meet.
    float getAngle(PoseView view = PoseView::kPublished) const;

    bool isDriving() const override;
    void project(Body& body) const override;

private:
    void releaseChanged(const RevoluteSettings& former) override;
    void createLowLevel() override;
    void createHinge();
    /// What the rows of the motor and the spring share.
    JointRowDesc describeDrive() const;
    /// How far it may still turn to either side; negative past a limit.
    struct Room {
        float below;
        float above;
    };
    Room getRoom() const;
    /// Of both bodies, against each other and about the axis.
    float getInertia() const;
    void stopAtLimits(JointRowDesc& motor) const;
    void pressAgainstLimits(JointRowDesc& spring) const;
    void updateMotor();
    void updateSpring();
};

}  // namespace ph

#pragma once

#include "physics/scene/joints/Joint.h"

namespace ph {

/// The joint whose six freedoms are set one by one: the low-level D6 joint, with projection.
class D6Joint final : public JointKind<PhJointType::kD6, D6Settings> {
public:
    using JointKind::JointKind;

    /// These change often, and keep the low-level joint.
    void setDriveTarget(const PhPose& target);
    void setDriveVelocity(const PhVec3& linear, const PhVec3& angular);

    void project(Body& body) const override;
    void visualize(DebugGeometryBuffer& buffer) const override;

private:
    void onLoaded() override;
    void createLowLevel() override;

    std::array<PhD6Motion, 3> getLinearMotions() const {
        return {settings.xMotion, settings.yMotion, settings.zMotion};
    }
    /// In the mass frames.
    std::array<PhPose, 2> getFrames() const;

    /// The nearest that projection allows, of frame 1 in frame 0.
    PhVec3 projectPosition(const PhVec3& position) const;
    PhQuat projectTwist(const PhQuat& twist) const;
    PhQuat projectSwing(const PhQuat& swing) const;

    void drawLinearLimit(DebugGeometryBuffer& buffer, const PhMat34& frame) const;
    void drawAngularLimits(DebugGeometryBuffer& buffer, const PhMat34& frame, float size) const;
};

}  // namespace ph

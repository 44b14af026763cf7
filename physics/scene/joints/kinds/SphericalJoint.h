#pragma once

#include "physics/scene/joints/Joint.h"

namespace ph {

/// A ball joint, with limits and springs: one D6 joint.
class SphericalJoint final : public JointKind<PhJointType::kSpherical, SphericalSettings> {
public:
    using JointKind::JointKind;

    void project(Body& body) const override;
    void visualize(DebugGeometryBuffer& buffer) const override;

private:
    void createLowLevel() override;
    bool obeysLimitPlanes() const override { return false; }

    /// Turns the twist axis of side 0's D6 frame onto the swing axis.
    PhQuat getConeOrientation() const;
    void describeLimits(DynD6JointDesc& desc) const;
    void describeSprings(DynD6JointDesc& desc) const;

    void drawTwistLimit(DebugGeometryBuffer& buffer, const PhVec3& coneAxis, float size) const;
    void drawSwingLimit(DebugGeometryBuffer& buffer, const PhVec3& coneAxis, float size) const;
};

}  // namespace ph

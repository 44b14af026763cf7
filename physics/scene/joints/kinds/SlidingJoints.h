#pragma once

// The four kinds that let side 1 slide. They have no settings; limit planes bound their travel.

#include "physics/scene/joints/Joint.h"

namespace ph {

/// Keeps the two axes on one line, with two rows at each of two points along it.
template <PhJointType kJointType>
class AxisLineJoint : public JointKind<kJointType> {
public:
    using JointKind<kJointType>::JointKind;

    void visualize(DebugGeometryBuffer& buffer) const override;

protected:
    static constexpr size_t kLineRows = 4;

    void createLowLevel() override;
};

/// Slides along its axis and turns about it.
using CylindricalJoint = AxisLineJoint<PhJointType::kCylindrical>;

/// Only slides: the two actors stay turned as they were when the joint was loaded.
class PrismaticJoint final : public AxisLineJoint<PhJointType::kPrismatic> {
public:
    using AxisLineJoint::AxisLineJoint;

private:
    void onLoaded() override;
    void createLowLevel() override;

    PhQuat restOrientation;  ///< Of actor 1, seen from actor 0.
};

/// Keeps anchor 1 on the line through anchor 0 along axis 0.
class PointOnLineJoint final : public JointKind<PhJointType::kPointOnLine> {
public:
    using JointKind::JointKind;

    void visualize(DebugGeometryBuffer& buffer) const override;

private:
    void createLowLevel() override;
};

/// Keeps anchor 1 in the plane through anchor 0 across axis 0.
class PointInPlaneJoint final : public JointKind<PhJointType::kPointInPlane> {
public:
    using JointKind::JointKind;

    void visualize(DebugGeometryBuffer& buffer) const override;

private:
    void createLowLevel() override;
};

}  // namespace ph

#pragma once

#include "physics/dynamics/joints/SimD6RowWriter.h"

namespace ph {

/// The rows that act on the orientations of a joint's two frames.
class SimD6AngularRows {
public:
    SimD6AngularRows(const SimD6RowWriter& writer, const PhQuat& atomOrientation0, const PhQuat& atomOrientation1);

    void addDrives() const;
    void addGear() const;
    void addLocks() const;
    void addLimits() const;

private:
    /// A row that turns the bodies, about their anchors if these are held together.
    SimSoftRow& addTurn(const PhVec3& axis, float error) const;

    void addSlerpDrive(const PhQuat& target) const;
    void addTwistDrive(const PhQuat& target) const;
    void addSwingDrive(const PhQuat& target) const;
    /// The axis is one of a frame, by its number.
    SimSoftRow& addSpinDrive(const std::array<PhVec3, 3>& axes, int axis, const DynD6Drive& drive) const;

    void noteHinge(const SimSolverSide& side, const SimSolverSide& other, const PhVec3& axis) const;

    void addSwingLimit(int axis, const PhQuat& swing) const;
    void addConeLimit(const PhQuat& swing) const;
    /// Adds a row if the tangent of an angle is within `margin` of its limit. Side 1 nears it by turning about `axis`.
    /// `end` counts both ends of the twist and of the two swings.
    void addLimitIfNear(int end, const PhVec3& axis, float room, float margin, const DynD6Limit& limit) const;

    const SimD6RowWriter& rows;
    PhQuat orientation0;  ///< Of the joint's frames, in the world.
    PhQuat orientation1;  ///< On the same side of the quaternion sphere as `orientation0`.
    PhQuat relative;      ///< Of frame 1 in frame 0.
    std::array<PhVec3, 3> axes0;
    std::array<PhVec3, 3> axes1;
};

}  // namespace ph

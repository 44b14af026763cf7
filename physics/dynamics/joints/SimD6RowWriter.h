#pragma once

#include <optional>

#include "physics/dynamics/joints/SimD6Joint.h"
#include "physics/dynamics/solver/rows/SimLock.h"
#include "physics/dynamics/solver/rows/SimSoftRow.h"

namespace ph {

/// Appends the rows of one joint for one step. A row's `error` is in metres or radians, and grows when side 0 moves
/// along, or turns about, the row's direction. A reference to a row holds until the next one is added.
struct SimD6RowWriter {
    const SimRowContext& context;
    const SimConstraintBase& owner;
    const DynD6JointDesc& joint;
    const SimD6Layout& layout;
    SimJointLoad& force;
    SimJointLoad& torque;
    SimLockImpulses& lockImpulses;
    const std::optional<SimD6SoftImpulses>& lastImpulses;  ///< Of a joint that has limits or drives.
    SimD6SoftImpulses& softImpulses;

    bool is(int freedom, DynD6Motion motion) const { return joint.motions[freedom] == motion; }

    /// Rigid rows, bounded by the joint's thresholds.
    SimSoftRow& addLinear(const PhVec3& direction, const PhVec3& arm0, const PhVec3& arm1, float error) const;
    SimSoftRow& addAngular(const PhVec3& axis0, const PhVec3& axis1, float error) const;
    SimSoftRow& addAngular(const PhVec3& axis, float error) const { return addAngular(axis, axis, error); }

    /// The caller adds their axes.
    SimLock& lockAnchors(const PhVec3& arm0, const PhVec3& arm1) const;
    SimLock& lockRotations() const;

    /// Lets a limit or drive begin with what it applied in the last step. `index` is one of `SimD6SoftImpulses`.
    void startFromLast(SimSoftRow& row, int index) const {
        row.carriesLoad = true;
        row.startImpulse = (*lastImpulses)[index].borne;
        row.result = &softImpulses[index];
        context.island.hasArm |= row.softness == 0 && row.isAngular;
    }

    /// Lets a row act only to keep its error from going below zero.
    void makeLimit(SimSoftRow& row, const DynD6Limit& limit) const;
    void applySpringAndBounce(SimSoftRow& row, const DynD6Limit& limit) const;

    void makePositionDrive(SimSoftRow& row, const DynD6Drive& drive) const;
    void makeVelocityDrive(SimSoftRow& row, const DynD6Drive& drive, float targetVelocity) const;

private:
    template <class Run>
    Run& beginRun(SimJointLoad& load) const;
    SimSoftRow& addRow(SimJointLoad& load, float error) const;
    void turnAlong(PhVec3& impulse, const SimSolverPair& pair) const;
};

}  // namespace ph

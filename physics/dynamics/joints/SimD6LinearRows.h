#pragma once

#include "physics/dynamics/joints/SimD6RowWriter.h"

namespace ph {

/// The rows that act on the positions of a joint's two anchors.
class SimD6LinearRows {
public:
    SimD6LinearRows(const SimD6RowWriter& writer, const PhMat34& atomFrame0, const PhMat34& atomFrame1)
        : rows(writer),
          atomRotation0(atomFrame0.M),
          arm0(atomFrame0.rotate(writer.joint.frame0.p)),
          arm1(atomFrame1.rotate(writer.joint.frame1.p)),
          offset((atomFrame1.t - atomFrame0.t) + (arm1 - arm0)) {}

    void addDrives() const;
    void addLimit() const;
    void addLocks() const;

private:
    /// Of frame 0, in the world.
    PhVec3 axis(int index) const { return atomRotation0 * rows.joint.frame0.rotate(PhVec3::unitAxis(index)); }
    bool isTorn(const SimSolverPair& pair) const;
    PhVec3 arm0ToAnchor1() const { return arm0 + offset; }
    PhVec3 arm1ToAnchor0() const { return arm1 - offset; }

    const SimD6RowWriter& rows;
    const PhMat33& atomRotation0;
    PhVec3 arm0;  ///< From each centre of mass to its own anchor.
    PhVec3 arm1;
    PhVec3 offset;  ///< From anchor 0 to anchor 1.
};

}  // namespace ph

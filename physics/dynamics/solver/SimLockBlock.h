#pragma once

#include <array>

#include "physics/dynamics/solver/SimJointLoad.h"
#include "physics/dynamics/solver/SimRowContext.h"

namespace ph {

/// Up to three rigid rows that lock linear or angular freedoms of a joint, one in each lane.
///
/// As with the points of a contact patch, the velocities are measured once and `coupling` carries the effect of each
/// impulse to the remaining rows. The result is that of solving the rows one after the other.
struct SimLockBlock {
    static constexpr int kMaxRows = 3;

    /// The directions to lock, in world space, and how far side 0 has strayed from side 1 along or about each.
    struct Axes {
        Vec3x4 directions{};
        Float4 errors{};
        int count = 0;

        void add(const PhVec3& direction, float error) {
            directions.set(count, direction);
            errors[count++] = error;
        }
    };

    SimRowKind kind = SimRowKind::kLock;
    bool isAngular;
    int count;
    float relaxation;  ///< Scales every correction but the last.
    SimSolverPair pair;
    SimJointLoad* load;  ///< Receives the impulses in the end. Its breaking impulse is their bound.
    Vec3x4 linearDirections;
    Vec3x4 angularDirections0;
    Vec3x4 angularDirections1;
    std::array<SimSolverVelocity, kMaxRows> responses0;
    std::array<SimSolverVelocity, kMaxRows> responses1;
    std::array<Float4, kMaxRows> coupling;  ///< [i][j]: impulse that row j is spared per unit applied at row i.
    Float4 effectiveMasses;
    Float4 biasImpulses;
    std::array<float, kMaxRows> impulses;

    /// These need `pair`. The arms lead from each side's centre of mass to its anchor.
    void lockAnchors(const Axes& axes, const PhVec3& arm0, const PhVec3& arm1, float inverseDt);
    void lockRotations(const Axes& axes, float inverseDt);

    void solve(SimSolverPass pass);

    size_t size() const { return sizeof(SimLockBlock); }
    /// Only contacts count towards a pair's report threshold.
    float reportedImpulse() const { return 0; }

private:
    void prepare(const Axes& axes, float inverseDt);
    Float4 relativeVelocities(const SimSolverVelocity& v0, const SimSolverVelocity& v1) const;
};

}  // namespace ph

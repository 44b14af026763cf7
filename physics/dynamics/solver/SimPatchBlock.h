#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "physics/dynamics/solver/SimRowAxis.h"
#include "physics/dynamics/solver/SimRowContext.h"

namespace ph {

/// Up to four contact points with one normal, as seen from the two centres of mass.
struct SimPatchPoints {
    PhVec3 normal;
    int count;
    Vec3x4 arms0;
    Vec3x4 arms1;
    Float4 errors;  ///< Distance from the resting depth; negative when too deep.
};

/// The normal rows of up to four points, one in each lane.
///
/// The points are solved one after the other, each seeing the impulses before it. That would make a long chain of
/// dependent arithmetic through the bodies' velocities, so the velocities are measured once, for all points together,
/// and `coupling` carries the effect of each impulse to the remaining points directly.
struct SimNormalRows {
    static constexpr int kMaxPoints = 4;

    Float4 normal;
    Vec3x4 torqueArms0;  ///< Lever arm x normal.
    Vec3x4 torqueArms1;
    Float4 linearResponse0;
    Float4 linearResponse1;
    std::array<Float4, kMaxPoints> angularResponses0;
    std::array<Float4, kMaxPoints> angularResponses1;
    std::array<Float4, kMaxPoints> coupling;  ///< [i][j]: impulse that point j is spared per unit applied at point i.
    Float4 effectiveMasses;
    Float4 targetVelocities;
    Float4 biasImpulses;
    std::array<float, kMaxPoints> impulses;
    std::array<float, kMaxPoints>* result;  ///< Receives `impulses` in the end.
    int count;

    void build(const SimSolverPair& pair, const SimPatchPoints& points, const SimBounce& bounce, float inverseDt);
    void solve(SimSolverVelocity& v0, SimSolverVelocity& v1);

private:
    Float4 relativeVelocities(const SimSolverVelocity& v0, const SimSolverVelocity& v1) const;
};

/// Friction along one tangent at one anchor of a patch.
struct SimFrictionRow {
    SimRowAxis axis;
    float biasVelocity;  ///< Undoes the drift of the anchor.
    float impulse;
};

/// A contact patch. In the stream it is followed by its `SimNormalRows` and then by its `SimFrictionRow`s.
///
/// Friction acts at no more than two anchors rather than at every point, is solved in the last two passes only, and
/// is limited at each anchor by the normal impulse of the whole patch.
struct alignas(SimRowStream::kAlignment) SimPatchBlock {
    SimRowKind kind;
    uint32_t groupCount;
    uint32_t frictionRowCount;
    SimSolverPair pair;
    float staticFriction;
    float dynamicFriction;
    bool* slipped;  ///< Set when an anchor slides.

    size_t size() const {
        return sizeof(SimPatchBlock) + groupCount * sizeof(SimNormalRows) + frictionRowCount * sizeof(SimFrictionRow);
    }

    void solve(SimSolverPass pass);
    /// What counts towards the pair's report threshold.
    float reportedImpulse() { return normalImpulse(); }
    bool hasSinglePoint() { return groupCount == 1 && groups().front().count == 1; }

private:
    std::span<SimNormalRows> groups() { return {reinterpret_cast<SimNormalRows*>(this + 1), groupCount}; }

    std::span<SimFrictionRow> frictionRows() {
        return {reinterpret_cast<SimFrictionRow*>(groups().data() + groupCount), frictionRowCount};
    }

    float normalImpulse();
    void solveFriction(SimSolverPass pass, SimSolverVelocity& v0, SimSolverVelocity& v1);
};

}  // namespace ph

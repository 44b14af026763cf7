#pragma once

#include <array>

#include "physics/dynamics/solver/blocks/SimBlock.h"
#include "physics/dynamics/solver/rows/SimPatch.h"

namespace ph {

/// Where patches bear their load: the mean of their points, each weighted with what it bore in the last step.
struct SimLoadCenter {
    Vec3x4 origin;  ///< Near the points, which are measured from here.
    Float4 load{};
    Vec3x4 moment{};

    void add(const Vec3x4& point, Float4 weight) {
        load += weight;
        moment += (point - origin) * weight;
    }

    Vec3x4 get() const { return origin + moment * (load > 0 ? 1 / load : Float4{}); }
};

/// The normal rows of four `SimPatchGroup`s.
///
/// The points are solved one after the other, each seeing the impulses before it. That would make a long chain of
/// dependent arithmetic through the bodies' velocities, so the velocities are measured once, for all points together,
/// and `coupling` carries the effect of each impulse to the remaining points directly.
struct SimNormalRows {
    static constexpr int kMaxPoints = SimPatchGroup::kMaxPoints;

    struct Point {
        SimTorqueArms arms;
        /// The impulse that this point is spared for each unit applied at an earlier one.
        std::array<Float4, kMaxPoints - 1> coupling;
        Float4 effectiveMass;
        Float4 goal;         ///< The impulse that a bounce or the position error asks for.
        Float4 lastingGoal;  ///< The same from the conclude pass on.
        Float4 impulse;
    };

    Vec3x4 normal;
    int count;
    std::array<Point, kMaxPoints> points;

    void build(const Lanes<SimPatch>& patches, const Lanes<SimPatchGroup>& groups, const SimBlockContext& context,
               const SimLaneMotion& motion, SimLoadCenter& loadCenter);

    void start(SimLaneMotion& motion) const {
        std::array<Float4, kMaxPoints> impulses{};
        for (int i = 0; i < count; ++i) impulses[i] = points[i].impulse;
        apply(impulses, motion);
    }

    void solve(SimSolverPass pass, SimLaneMotion& motion) {
        const Float4 linearSpeed = dot(normal, motion.v0.linear - motion.v1.linear);
        std::array<Float4, kMaxPoints> changes{};
#pragma GCC unroll 4
        for (int i = 0; i < kMaxPoints; ++i) {
            if (i == count) break;
            Point& point = points[i];
            const Float4 goal = pass >= SimSolverPass::kConclude ? point.lastingGoal : point.goal;
            Float4 wanted = goal - (linearSpeed + point.arms.relativeVelocity(motion)) * point.effectiveMass;
#pragma GCC unroll 3
            for (int earlier = 0; earlier < i; ++earlier) wanted -= point.coupling[earlier] * changes[earlier];
            // A contact only pushes: it can take back no more than it has given.
            changes[i] = maximum(wanted, -point.impulse);
            point.impulse += changes[i];
        }

        apply(changes, motion);
    }

private:
    void apply(const std::array<Float4, kMaxPoints>& impulses, SimLaneMotion& motion) const {
        Float4 total{};
#pragma GCC unroll 4
        for (int i = 0; i < kMaxPoints; ++i) {
            if (i == count) break;
            points[i].arms.applyImpulse(impulses[i], motion);
            total += impulses[i];
        }
        motion.v0.linear += normal * (total * motion.inverseMass0);
        motion.v1.linear -= normal * (total * motion.inverseMass1);
    }
};

}  // namespace ph

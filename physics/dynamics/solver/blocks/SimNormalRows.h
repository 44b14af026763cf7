#pragma once

#include <array>

#include "physics/dynamics/solver/blocks/SimBlock.h"
#include "physics/dynamics/solver/rows/SimPatch.h"

namespace ph {

/// The normal rows of four `SimPatchGroup`s.
///
/// The points are solved one after the other, and then once more, so that a face comes down level and does not start to
/// rock. That would make a long chain of dependent arithmetic through the bodies' velocities, so the velocities are
/// measured once, for all points together, and `coupling` carries the effect of each impulse to the others directly.
struct SimNormalRows {
    static constexpr int kMaxPoints = SimPatchGroup::kMaxPoints;

    struct Point {
        SimTorqueArms arms;
        /// The impulse that this point is spared for each unit applied at an earlier one.
        std::array<Float4, kMaxPoints - 1> coupling;
        Float4 effectiveMass;
        Float4 goal;         ///< The impulse that a bounce or the position error asks for.
        Float4 lastingGoal;  ///< The part that relaxing leaves: a bounce, or the speed at which a gap closes.
        Float4 partingGoal;  ///< What it takes to part the bodies where they are deep in each other.
        Float4 impulse;      ///< In this substep.
        Float4 total;        ///< In all.
    };

    Vec3x4 normal;
    int count;
    bool isDeep;  ///< Whether there is anything to `part`.
    std::array<Point, kMaxPoints> points;

    void build(const Lanes<SimPatch>& patches, const Lanes<SimPatchGroup>& groups, const SimBlockContext& context,
               const SimLaneMotion& motion);

    void start(SimLaneMotion& motion) const {
        std::array<Float4, kMaxPoints> impulses{};
        for (int i = 0; i < count; ++i) impulses[i] = points[i].impulse;
        apply(impulses, motion);
    }

    template <SimSolverPass pass>
    void solve(SimLaneMotion& motion) {
        constexpr bool kRelaxes = pass == SimSolverPass::kRelaxing;
        solveEach(motion, [](Point& point, Float4 toRest) {
            // A contact only pushes: it can take back no more than it has given.
            const Float4 wanted = toRest + (kRelaxes ? point.lastingGoal : point.goal - point.impulse * kSimYield);
            const Float4 limited = maximum(wanted, -point.impulse);
            // What has not been reached yet leaves the room before it.
            const Float4 change = kRelaxes ? (point.impulse > 0 ? limited : Float4{}) : limited;
            point.impulse += change;
            point.total += kRelaxes ? change : point.impulse;
            return change;
        });
    }

    void part(SimLaneMotion& motion) {
        solveEach(motion, [](Point& point, Float4 toRest) {
            const Float4 change = maximum(toRest + point.partingGoal, -point.impulse);
            point.impulse += change;
            return change;
        });
    }

private:
    /// `solveOne` is given the impulse that would bring the point to rest, and returns the one to apply.
    template <class SolveOne>
    void solveEach(SimLaneMotion& motion, SolveOne solveOne) {
        const Float4 linearSpeed = dot(normal, motion.v0.linear - motion.v1.linear);
        std::array<Float4, kMaxPoints> changes{};
#pragma GCC unroll 4
        for (int i = 0; i < kMaxPoints; ++i) {
            if (i == count) break;
            Point& point = points[i];
            Float4 toRest = -(linearSpeed + point.arms.relativeVelocity(motion)) * point.effectiveMass;
            for (int earlier = 0; earlier < i; ++earlier) toRest -= point.coupling[earlier] * changes[earlier];
            changes[i] = solveOne(point, toRest);
        }
        apply(changes, motion);
    }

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

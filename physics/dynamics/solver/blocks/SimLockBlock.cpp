/*
 * Solves four joint locks side by side, up to three rows each, by impulses that are kept within
 * what each joint can bear. `build` turns every axis into a row with its arms, effective mass,
 * goal and starting impulse, `start` applies those impulses, and each `solve` pass then refines
 * them. `handOut` comes last and writes each lane's result back to its lock. A pass of `kConclude`
 * has to come before it, since only that sets `borne`, which becomes the lock's stored impulse.
 */
#include "physics/dynamics/solver/blocks/SimLockBlock.h"

#include "physics/foundation/VectorCode.h"

namespace ph {

PH_VECTOR_CODE void SimLockBlock::build(const SimBlockContext& context) {
    const auto& [bodies0, bodies1, step] = context;
    const Lanes<SimLock> locks = runsAs<SimLock>();
    relaxation = locks.gather(&SimLock::relaxation);
    bound = locks.gather([](const SimLock& lock) { return lock.load->breakingImpulse; });
    const Int4 isAngular = locks.gather(&SimLock::isAngular);
    const Vec3x4 arm0 = locks.gather(&SimLock::arm0);
    const Vec3x4 arm1 = locks.gather(&SimLock::arm1);

    const Vec3x4 startImpulse =
        locks.gather([](const SimLock& lock) { return *lock.impulse; }) * splat(step.forceScale);

    // The order matters: the coupling of a row reads the finished arms of the rows before it.
    // `count` is not looked at here, so entries of a lock beyond it enter the solve too.
    for (size_t i = 0; i < axes.size(); ++i) {
        Axis& axis = axes[i];
        const auto [x, y, z, error] =
            locks.gatherEach([i](const SimLock& lock) { return std::bit_cast<Float4>(lock.axes[i]); });
        const Vec3x4 direction{x, y, z};
        // An angular row has the direction itself as its arm on both bodies. A linear one has the
        // lever: arm (0, 2, 0) and direction (1, 0, 0) give (0, 0, -2).
        axis.linear = select(isAngular, Vec3x4{}, direction);
        axis.arms.set(bodies0, select(isAngular, direction, cross(arm0, direction)), bodies1,
                      select(isAngular, direction, cross(arm1, direction)));

        const auto responseTo = [&](const Axis& pushed) {
            return dot(axis.linear, pushed.linear) * (bodies0.inverseMass + bodies1.inverseMass) +
                   axis.arms.responseTo(pushed.arms);
        };
        axis.effectiveMass = SimEffectiveMass(responseTo(axis));
        for (size_t earlier = 0; earlier < i; ++earlier) {
            axis.coupling[earlier] = responseTo(axes[earlier]) * axis.effectiveMass;
        }
        axis.goal = -error * (kSimJointErrorReduction * step.inverseDt) * axis.effectiveMass;
        // The stored impulse is a vector, so it can be split anew along axes that have turned
        // since. The correcting part starts from zero, which is why `start` has only one velocity
        // to push.
        axis.impulses = {dot(startImpulse, direction), Float4{}};
    }
}

PH_VECTOR_CODE void SimLockBlock::start() {
    std::array motions{load()};
    apply<1>({{{axes[0].impulses[0], axes[1].impulses[0], axes[2].impulses[0]}}}, motions);
    store(motions[0]);
}

template <size_t kVelocities>
inline void SimLockBlock::solveAxes() {
    constexpr std::array<SimVelocityOfBody, 2> velocities{&SimSolverBody::velocity,
                                                          &SimSolverBody::integrationVelocity};
    std::array<SimLaneMotion, kVelocities> motions;
    for (size_t k = 0; k < kVelocities; ++k) motions[k] = load(velocities[k]);

    std::array<Impulses, kVelocities> changes;
#pragma GCC unroll 3
    for (size_t i = 0; i < SimLock::kMaxAxes; ++i) {
        Axis& axis = axes[i];
        // Corrections of the position are no load. Else a joint that is about to break would stretch like rubber.
        Float4 correction{};
#pragma GCC unroll 2
        for (size_t done = 0; done < kVelocities; ++done) {
            // The integration velocity goes first, because its impulse is the correction around
            // which the other one is limited.
            const size_t k = kVelocities - 1 - done;
            const SimLaneMotion& motion = motions[k];
            const Float4 speed =
                dot(axis.linear, motion.v0.linear - motion.v1.linear) + axis.arms.relativeVelocity(motion);
            Float4 wanted = (kVelocities == 2 ? axis.goal : Float4{}) - speed * axis.effectiveMass;
            for (size_t earlier = 0; earlier < i; ++earlier) wanted -= axis.coupling[earlier] * changes[k][earlier];
            // With a bound of 10 and a correction of 4, the whole impulse may lie between -6 and
            // 14.
            const Float4 limited =
                minimum(maximum(axis.impulses[k] + wanted * relaxation, correction - bound), correction + bound);
            // Taken after the limit, so that later rows allow only for what is really applied.
            changes[k][i] = limited - axis.impulses[k];
            axis.impulses[k] = correction = limited;
        }
    }

    apply(changes, motions);
    for (size_t k = 0; k < kVelocities; ++k) store(motions[k], velocities[k]);
}

PH_VECTOR_CODE void SimLockBlock::solve(SimSolverPass pass) {
    if (pass == SimSolverPass::kConclude) {
        relaxation = splat(1);
        for (Axis& axis : axes) {
            // This changes the running totals alone; the velocities keep what was applied to them.
            axis.borne = axis.impulses[0] - axis.impulses[1];
            if (!isArm) axis.impulses[0] = axis.borne;
        }
    }
    if (SimCorrects(pass)) {
        solveAxes<2>();
    } else {
        solveAxes<1>();
    }
}

template <size_t kVelocities>
inline void SimLockBlock::apply(const std::array<Impulses, kVelocities>& impulses,
                                std::array<SimLaneMotion, kVelocities>& motions) const {
    std::array<Vec3x4, kVelocities> pushes{};
#pragma GCC unroll 3
    for (size_t i = 0; i < axes.size(); ++i) {
#pragma GCC unroll 2
        for (size_t k = 0; k < kVelocities; ++k) {
            axes[i].arms.applyImpulse(impulses[k][i], motions[k]);
            pushes[k] += axes[i].linear * impulses[k][i];
        }
    }
    // Body 0 gets the push and body 1 its opposite, matching the speed measured as 0 less 1.
    for (size_t k = 0; k < kVelocities; ++k) {
        motions[k].v0.linear += pushes[k] * motions[k].inverseMass0;
        motions[k].v1.linear -= pushes[k] * motions[k].inverseMass1;
    }
}

float SimLockBlock::handOut(int lane) {
    const auto& lock = static_cast<const SimLock&>(runs[lane]);
    PhVec3 total;
    *lock.impulse = {};
    for (int i = 0; i < lock.count; ++i) {
        total += lock.axes[i].direction * axes[i].impulses[0][lane];
        *lock.impulse += lock.axes[i].direction * axes[i].borne[lane];
    }
    // How the axes share a load must not decide whether the joint breaks.
    const float size = total.unitize();
    // Impulses of 3 and 4 on perpendicular axes count as a load of 5.
    lock.load->add(toFloat4(total), size, true);
    return 0;
}

}  // namespace ph

#include "physics/dynamics/solver/blocks/SimLockBlock.h"

namespace ph {
namespace {

/// How much of their last impulses the rows start with. More would add up with the corrections, and shake what hangs.
constexpr float kLockStartShare = 0.3f;

}  // namespace

[[gnu::flatten]] void SimLockBlock::build(const SimBlockContext& context) {
    const auto& [bodies0, bodies1, step] = context;
    const Lanes<SimLock> locks = runsAs<SimLock>();
    relaxation = locks.gather(&SimLock::relaxation);
    bound = locks.gather([](const SimLock& lock) { return lock.load->breakingImpulse; });
    const Int4 isAngular = locks.gather(&SimLock::isAngular);
    const Vec3x4 arm0 = locks.gather(&SimLock::arm0);
    const Vec3x4 arm1 = locks.gather(&SimLock::arm1);

    const Vec3x4 startImpulse =
        locks.gather([](const SimLock& lock) { return *lock.impulse; }) * splat(step.impulseScale * kLockStartShare);

    for (size_t i = 0; i < axes.size(); ++i) {
        Axis& axis = axes[i];
        const auto [x, y, z, error] =
            locks.gatherEach([i](const SimLock& lock) { return std::bit_cast<Float4>(lock.axes[i]); });
        const Vec3x4 direction{x, y, z};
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
        axis.impulse = minimum(maximum(dot(startImpulse, direction), -bound), bound);
    }
}

[[gnu::flatten]] void SimLockBlock::start() {
    SimLaneMotion motion = load();
    apply({axes[0].impulse, axes[1].impulse, axes[2].impulse}, motion);
    store(motion);
}

[[gnu::flatten]] void SimLockBlock::solve(SimSolverPass pass) {
    if (pass == SimSolverPass::kConclude) {
        relaxation = splat(1);
        for (Axis& axis : axes) axis.goal = Float4{};
    }

    SimLaneMotion motion = load();
    const Vec3x4 linearVelocity = motion.v0.linear - motion.v1.linear;
    std::array<Float4, SimLock::kMaxAxes> changes;
#pragma GCC unroll 3
    for (size_t i = 0; i < SimLock::kMaxAxes; ++i) {
        Axis& axis = axes[i];
        const Float4 speed = dot(axis.linear, linearVelocity) + axis.arms.relativeVelocity(motion);
        Float4 wanted = axis.goal - speed * axis.effectiveMass;
        for (size_t earlier = 0; earlier < i; ++earlier) wanted -= axis.coupling[earlier] * changes[earlier];
        const Float4 limited = minimum(maximum(axis.impulse + wanted * relaxation, -bound), bound);
        changes[i] = limited - axis.impulse;
        axis.impulse = limited;
    }

    apply(changes, motion);
    store(motion);
}

inline void SimLockBlock::apply(const std::array<Float4, SimLock::kMaxAxes>& impulses, SimLaneMotion& motion) const {
#pragma GCC unroll 3
    for (size_t i = 0; i < SimLock::kMaxAxes; ++i) axes[i].arms.applyImpulse(impulses[i], motion);
    const Vec3x4 push = axes[0].linear * impulses[0] + axes[1].linear * impulses[1] + axes[2].linear * impulses[2];
    motion.v0.linear += push * motion.inverseMass0;
    motion.v1.linear -= push * motion.inverseMass1;
}

float SimLockBlock::handOut(int lane) {
    const auto& lock = static_cast<const SimLock&>(runs[lane]);
    *lock.impulse = {};
    for (int i = 0; i < lock.count; ++i) {
        lock.load->add(toFloat4(lock.axes[i].direction), axes[i].impulse[lane], true);
        *lock.impulse += lock.axes[i].direction * axes[i].impulse[lane];
    }
    return 0;
}

}  // namespace ph

#include "physics/dynamics/solver/blocks/SimLockBlock.h"

namespace ph {

[[gnu::flatten]] void SimLockBlock::build(const SimBlockContext& context) {
    const auto& [bodies0, bodies1, step] = context;
    const Lanes<SimLock> locks = runsAs<SimLock>();
    relaxation = locks.gather(&SimLock::relaxation);
    bound = locks.gather([](const SimLock& lock) { return lock.load->breakingImpulse; }) * step.share;
    const Int4 isAngular = locks.gather(&SimLock::isAngular);
    const Vec3x4 arm0 = locks.gather(&SimLock::arm0);
    const Vec3x4 arm1 = locks.gather(&SimLock::arm1);
    const Vec3x4 startImpulse =
        locks.gather([](const SimLock& lock) { return *lock.impulse; }) * splat(step.impulseScale);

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
        axis.goal = -error * context.errorRate() * axis.effectiveMass;
        axis.impulse = dot(startImpulse, direction);
        axis.total = Float4{};
    }
}

[[gnu::flatten]] void SimLockBlock::start() {
    std::array<Float4, SimLock::kMaxAxes> impulses;
    for (size_t i = 0; i < SimLock::kMaxAxes; ++i) impulses[i] = axes[i].impulse;
    SimLaneMotion motion = load();
    apply(impulses, motion);
    store(motion);
}

inline void SimLockBlock::apply(const std::array<Float4, SimLock::kMaxAxes>& impulses, SimLaneMotion& motion) const {
#pragma GCC unroll 3
    for (size_t i = 0; i < SimLock::kMaxAxes; ++i) axes[i].arms.applyImpulse(impulses[i], motion);
    const Vec3x4 push = axes[0].linear * impulses[0] + axes[1].linear * impulses[1] + axes[2].linear * impulses[2];
    motion.v0.linear += push * motion.inverseMass0;
    motion.v1.linear -= push * motion.inverseMass1;
}

template <SimSolverPass pass>
[[gnu::flatten]] void SimLockBlock::solve() {
    SimLaneMotion motion = load();
    const Vec3x4 linearVelocity = motion.v0.linear - motion.v1.linear;
    std::array<Float4, SimLock::kMaxAxes> changes;
#pragma GCC unroll 3
    for (size_t i = 0; i < SimLock::kMaxAxes; ++i) {
        Axis& axis = axes[i];
        const Float4 speed = dot(axis.linear, linearVelocity) + axis.arms.relativeVelocity(motion);
        const Float4 goal = pass == SimSolverPass::kRelaxing ? Float4{} : axis.goal;
        Float4 wanted = goal - speed * axis.effectiveMass;
        if (pass == SimSolverPass::kCorrecting) wanted -= axis.impulse * kSimYield;
        for (size_t earlier = 0; earlier < i; ++earlier) wanted -= axis.coupling[earlier] * changes[earlier];
        const Float4 limited = minimum(maximum(axis.impulse + wanted * relaxation, -bound), bound);
        changes[i] = limited - axis.impulse;
        axis.impulse = limited;
        axis.total += pass == SimSolverPass::kRelaxing ? changes[i] : limited;
    }
    apply(changes, motion);
    store(motion);
}

template void SimLockBlock::solve<SimSolverPass::kCorrecting>();
template void SimLockBlock::solve<SimSolverPass::kRelaxing>();

float SimLockBlock::handOut(int lane) {
    const auto& lock = static_cast<const SimLock&>(runs[lane]);
    *lock.impulse = {};
    for (int i = 0; i < lock.count; ++i) {
        const float impulse = axes[i].total[lane];
        lock.load->add(toFloat4(lock.axes[i].direction), impulse, true);
        *lock.impulse += lock.axes[i].direction * impulse;
    }
    return 0;
}

}  // namespace ph

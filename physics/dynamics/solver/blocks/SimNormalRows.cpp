#include "physics/dynamics/solver/blocks/SimNormalRows.h"

#include <algorithm>

namespace ph {
namespace {

/// In m/s. What is deeper than this can correct is parted without any speed.
constexpr float kMaxPartingSpeed = 0.4f;
constexpr float kPartedShare = 0.7f;  ///< In one step.

}  // namespace

[[gnu::flatten]] void SimNormalRows::build(const Lanes<SimPatch>& patches, const Lanes<SimPatchGroup>& groups,
                                           const SimBlockContext& context, const SimLaneMotion& motion) {
    const auto& [bodies0, bodies1, step] = context;
    const Float4 contactDistance = patches.gather(&SimPatch::contactDistance);
    const Float4 restitution = patches.gather(&SimPatch::restitution);
    const Float4 bounceThreshold = patches.gather(&SimPatch::bounceThreshold);
    const Int4 counts = groups.gather(&SimPatchGroup::count);
    count = groups.largest(&SimPatchGroup::count);
    normal = groups.gather(&SimPatchGroup::normal);
    const auto impulses = groups.gatherEach(&SimPatchGroup::startImpulses);
    const Float4 linearMobility = dot(normal, normal) * (bodies0.inverseMass + bodies1.inverseMass);
    const Float4 linearSpeed = dot(normal, motion.v0.linear - motion.v1.linear);

    const Float4 closingRate = splat(std::max(context.errorRate(), step.inverseDt * step.share));
    isDeep = false;

    for (int i = 0; i < count; ++i) {
        Point& point = points[i];
        const auto [x, y, z, separation] =
            groups.gatherEach([i](const SimPatchGroup& group) { return group.points[i]; });
        const Vec3x4 position{x, y, z};
        point.arms.set(bodies0, cross(position - bodies0.position, normal), bodies1,
                       cross(position - bodies1.position, normal));

        const auto responseTo = [&](const Point& pushed) {
            return linearMobility + point.arms.responseTo(pushed.arms);
        };
        // A point that a group lacks gets no effective mass, and so never an impulse.
        point.effectiveMass = i < counts ? SimEffectiveMass(responseTo(point)) : Float4{};
        for (int earlier = 0; earlier < i; ++earlier) {
            point.coupling[earlier] = responseTo(points[earlier]) * point.effectiveMass;
        }

        point.impulse = i < counts ? impulses[i] * step.impulseScale : Float4{};
        point.total = Float4{};
        const Float4 error = separation + contactDistance;
        const SimBounce bounce(linearSpeed + point.arms.relativeVelocity(motion), restitution, bounceThreshold);
        // What comes down may close the gap within the step.
        const Int4 comesDown = (error > 0) & (point.impulse == 0);
        const Float4 correction =
            minimum(-error * (comesDown ? closingRate : splat(context.errorRate())), splat(kMaxPartingSpeed));
        point.goal = (bounce.happens ? bounce.speed : correction) * point.effectiveMass;
        point.lastingGoal = (bounce.happens | comesDown) ? point.goal : Float4{};
        const Float4 depth = maximum(-error - contactDistance, Float4{});
        point.partingGoal = depth * (kPartedShare * step.inverseDt * step.share) * point.effectiveMass;
        isDeep |= any(point.partingGoal > 0);
    }
}

}  // namespace ph

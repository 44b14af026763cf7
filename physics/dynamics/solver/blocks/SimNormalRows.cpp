#include "physics/dynamics/solver/blocks/SimNormalRows.h"

#include "physics/foundation/VectorCode.h"

namespace ph {
namespace {

/// How much of its last impulse a point starts with. All of it would make tall stacks swing.
constexpr float kStartShare = 0.5f;
/// What each point bears at least, for each unit of the depth at which bodies rest. That counts only while all points
/// are new, and then puts the load into their middle.
constexpr float kLeastLoad = 1e-10f;

}  // namespace

PH_VECTOR_CODE void SimNormalRows::build(const Lanes<SimPatch>& patches, const Lanes<SimPatchGroup>& groups,
                                         const SimBlockContext& context, const SimLaneMotion& motion,
                                         SimLoadCenter& loadCenter) {
    const auto& [bodies0, bodies1, step] = context;
    const Float4 contactDistance = patches.gather(&SimPatch::contactDistance);
    const Float4 restitution = patches.gather(&SimPatch::restitution);
    const Float4 bounceThreshold = patches.gather(&SimPatch::bounceThreshold);
    const Int4 counts = groups.gather(&SimPatchGroup::count);
    count = groups.largest(&SimPatchGroup::count);
    normal = groups.gather(&SimPatchGroup::normal);
    const Vec3x4 position1 = bodies1.position - groups.gather(&SimPatchGroup::gap);
    const Float4 maxPartingSpeed = patches.gather(&SimPatch::maxPartingSpeed);
    const auto startImpulses = groups.gatherEach(&SimPatchGroup::startImpulses);
    const Float4 linearMobility = dot(normal, normal) * (bodies0.inverseMass + bodies1.inverseMass);
    const Float4 linearSpeed = dot(normal, motion.v0.linear - motion.v1.linear);
    const Float4 pushedSpeed = SimPushedSpeed(patches, normal, step);

    const Float4 leastLoad = contactDistance * kLeastLoad;
    for (int i = 0; i < count; ++i) {
        Point& point = points[i];
        const auto [x, y, z, separation] =
            groups.gatherEach([i](const SimPatchGroup& group) { return group.points[i]; });
        const Vec3x4 position{x, y, z};
        point.arms.set(bodies0, cross(position - bodies0.position, normal), bodies1,
                       cross(position - position1, normal));

        const auto responseTo = [&](const Point& pushed) {
            return linearMobility + point.arms.responseTo(pushed.arms);
        };
        // A point that a group lacks gets no effective mass, and so never an impulse.
        point.effectiveMass = i < counts ? SimEffectiveMass(responseTo(point)) : Float4{};
        for (int earlier = 0; earlier < i; ++earlier) {
            point.coupling[earlier] = responseTo(points[earlier]) * point.effectiveMass;
        }

        point.impulse = i < counts ? startImpulses[i] * (step.impulseScale * kStartShare) : Float4{};
        loadCenter.add(position, i < counts ? startImpulses[i] + leastLoad : Float4{});
        const Float4 bias =
            maximum((separation + contactDistance) * (kSimContactErrorReduction * step.inverseDt), -maxPartingSpeed);
        const SimBounce bounce(linearSpeed - pushedSpeed + point.arms.relativeVelocity(motion), restitution,
                               bounceThreshold);
        const Float4 goal = bounce.happens ? bounce.speed : -bias;
        // A positive bias stays to the end: it lets the bodies close a gap and pushes nothing.
        const Float4 lastingGoal = (bounce.happens | (bias > 0)) ? goal : Float4{};
        point.goal = goal * point.effectiveMass;
        point.lastingGoal = lastingGoal * point.effectiveMass;
    }
}

}  // namespace ph

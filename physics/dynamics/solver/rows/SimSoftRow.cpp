#include "physics/dynamics/solver/rows/SimSoftRow.h"

#include <algorithm>
#include <array>

#include "physics/dynamics/bodies/SimBodyAtom.h"

namespace ph {
namespace {

/// The vector that a matrix, given by its columns, turns into `image`.
PhVec3 solve(const std::array<PhVec3, 3>& columns, const PhVec3& image) {
    const auto& [a, b, c] = columns;
    const float volume = dot(a, cross(b, c));
    if (volume == 0) return {};
    return PhVec3(dot(image, cross(b, c)), dot(a, cross(image, c)), dot(a, cross(b, image))) / volume;
}

/// A body that is pushed at the end of a lever arm.
struct End {
    const SimSolverSide& side;
    PhVec3 arm;

    PhVec3 turnedBy(const PhVec3& torque) const {
        const PhQuat& q = SimPoseOf(side.atom).q;
        return side.isPushed ? q.rotate(multiply(q.inverseRotate(torque), side.body->inverseMass.inertia)) : PhVec3();
    }
    /// The speed that a push and a torque give the anchor.
    PhVec3 response(const PhVec3& push, const PhVec3& torque) const {
        const float inverseMass = side.isPushed ? side.body->inverseMass.mass : 0;
        return push * inverseMass + cross(turnedBy(torque + cross(arm, push)), arm);
    }
};

}  // namespace

void SimSoftRow::turnAbout(const PhVec3& arm0, const PhVec3& arm1) {
    const std::array ends{End{pair.side0, arm0}, End{pair.side1, arm1}};
    const auto response = [&](const PhVec3& push, const PhVec3& torque) {
        return ends[0].response(push, torque) + ends[1].response(push, torque);
    };
    const PhVec3 axis = toVec3(direction0.angular);
    const PhVec3 push = solve({response(kAxisX, {}), response(kAxisY, {}), response(kAxisZ, {})}, -response({}, axis));
    setLinear(push, arm0, push, arm1);
    direction0.angular += toFloat4(axis);
    direction1.angular += toFloat4(axis);
}

void SimSoftRow::soften(float spring, float damping, const SimStepSettings& step, bool perUnitMass) {
    constexpr float kMinDamping = 0.00001f;

    // In double precision, because a pure damper comes with a spring of FLT_MAX.
    const double springRate = double{spring} * step.dt;
    const double totalRate = std::max(damping, kMinDamping) + springRate;
    if (springRate / totalRate >= 0) springShare = static_cast<float>(springRate / totalRate);
    if (step.inverseDt / totalRate >= 0) softness = static_cast<float>(step.inverseDt / totalRate);
    isPerUnitMass = perUnitMass;
}

}  // namespace ph

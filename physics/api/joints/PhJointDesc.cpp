#include "physics/api/joints/PhJointDesc.h"

#include "physics/api/actors/PhActor.h"
#include "physics/foundation/math/Frames.h"

namespace ph {
namespace {

PhMat34 poseOf(const PhActor* actor) {
    return actor ? actor->getGlobalPose() : PhMat34();
}

}  // namespace

bool PhJointDesc::isValid() const {
    constexpr float kTolerance = 0.1f;
    const auto isUnit = [](const PhVec3& v) { return std::fabs(v.lengthSquared() - 1) <= kTolerance; };
    const auto isValidSide = [&](int side) {
        return (!actor[side] || actor[side]->isDynamic()) && isUnit(localNormal[side]) && isUnit(localAxis[side]) &&
               std::fabs(dot(localAxis[side], localNormal[side])) <= kTolerance && localAnchor[side].isFinite();
    };
    return actor[0] != actor[1] && isValidSide(0) && isValidSide(1) && maxForce > 0 && maxTorque > 0 &&
           isValidExtrapolationFactor(solverExtrapolationFactor);
}

void PhJointDesc::setToDefault() {
    *this = PhFixedJointDesc();
}

bool PhRevoluteJointDesc::isValid() const {
    constexpr float kMinProjectionAngle = 0.02f;
    return projectionDistance >= 0 && projectionAngle >= kMinProjectionAngle && limit.isValid() &&
           motor.maxForce >= 0 && spring.spring >= 0 && spring.damper >= 0 && PhJointDesc::isValid();
}

void DynJointDescAnchorFromWorld(PhJointDesc& desc, const PhVec3& point) {
    for (const int side : {0, 1}) desc.localAnchor[side] = poseOf(desc.actor[side]).inverseTransform(point);
}

void DynJointDescAxisFromWorld(PhJointDesc& desc, const PhVec3& axis) {
    const PhVec3 normal = PhBuildPerpendicularAxes(axis.unit()).second;
    for (const int side : {0, 1}) {
        const PhMat34 pose = poseOf(desc.actor[side]);
        desc.localAxis[side] = pose.inverseRotate(axis.unit());
        desc.localNormal[side] = pose.inverseRotate(normal);
    }
}

}  // namespace ph

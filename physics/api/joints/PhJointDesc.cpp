/*
 * Checks joint descriptors and places their frames from world coordinates. findFault() returns a
 * text for the first wrong field, or null; the hinge's version tests its own fields before it
 * passes on to the common ones. The two functions at the end write each side's frame relative to
 * its actor, so the actors must be set first.
 */
#include "physics/api/joints/PhJointDesc.h"

#include "physics/api/actors/PhActor.h"
#include "physics/foundation/math/Frames.h"

namespace ph {
namespace {

PhMat34 poseOf(const PhActor* actor) {
    return actor ? actor->getGlobalPose() : PhMat34();
}

}  // namespace

const char* PhJointDesc::findFault() const {
    constexpr float kTolerance = 0.1f;
    // Compares the squared length, so lengths from about 0.95 to 1.05 pass. A NaN fails the
    // comparison and so is no unit vector.
    const auto isUnit = [](const PhVec3& v) { return std::fabs(v.lengthSquared() - 1) <= kTolerance; };
    // Also catches two nulls, which would tie the world to itself.
    if (actor[0] == actor[1]) return "The two of PhJointDesc::actor must differ; null stands for the world.";
    for (const int side : {0, 1}) {
        if (actor[side] && !actor[side]->isDynamic())
            return "PhJointDesc::actor must not be static; null stands for the world.";
        if (!isUnit(localNormal[side])) return "PhJointDesc::localNormal must have a length of 1.";
        if (!isUnit(localAxis[side])) return "PhJointDesc::localAxis must have a length of 1.";
        if (!(std::fabs(dot(localAxis[side], localNormal[side])) <= kTolerance))
            return "PhJointDesc::localNormal must be at right angles to localAxis.";
        if (!localAnchor[side].isFinite()) return "PhJointDesc::localAnchor must be finite.";
    }
    if (!(maxForce > 0)) return "PhJointDesc::maxForce must be positive.";
    if (!(maxTorque > 0)) return "PhJointDesc::maxTorque must be positive.";
    return isValidExtrapolationFactor(solverExtrapolationFactor)
               ? nullptr
               : "PhJointDesc::solverExtrapolationFactor must be from 0.5 to 2.";
}

// PhJointDesc is abstract, so a fixed joint's descriptor supplies the defaults. Only the common
// part is assigned, which also clears the actors and the name.
void PhJointDesc::setToDefault() {
    *this = PhFixedJointDesc();
}

const char* PhRevoluteJointDesc::findFault() const {
    constexpr float kMinProjectionAngle = 0.02f;
    if (!(projectionDistance >= 0)) return "PhRevoluteJointDesc::projectionDistance must not be negative.";
    if (!(projectionAngle >= kMinProjectionAngle)) return "PhRevoluteJointDesc::projectionAngle must be at least 0.02.";
    if (!(limit.low.value <= limit.high.value)) return "PhRevoluteJointDesc::limit.low must not be above limit.high.";
    if (!limit.isValid()) return "PhRevoluteJointDesc::limit must have its restitutions and hardnesses from 0 to 1.";
    if (!(motor.maxForce >= 0)) return "PhRevoluteJointDesc::motor.maxForce must not be negative.";
    if (!(spring.spring >= 0 && spring.damper >= 0)) return "PhRevoluteJointDesc::spring must not be negative.";
    return PhJointDescOf::findFault();
}

// For an unturned actor at (1, 0, 0), the point (3, 0, 0) becomes (2, 0, 0); a side on the world
// keeps (3, 0, 0).
void DynJointDescAnchorFromWorld(PhJointDesc& desc, const PhVec3& point) {
    for (const int side : {0, 1}) desc.localAnchor[side] = poseOf(desc.actor[side]).inverseTransform(point);
}

void DynJointDescAxisFromWorld(PhJointDesc& desc, const PhVec3& axis) {
    // One normal serves both sides, so that their frames point the same way in the world.
    const PhVec3 normal = PhBuildPerpendicularAxes(axis.unit()).second;
    for (const int side : {0, 1}) {
        const PhMat34 pose = poseOf(desc.actor[side]);
        desc.localAxis[side] = pose.inverseRotate(axis.unit());
        desc.localNormal[side] = pose.inverseRotate(normal);
    }
}

}  // namespace ph

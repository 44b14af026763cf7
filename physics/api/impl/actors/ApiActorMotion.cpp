// An actor's velocities, the forces on it, its limits and its sleep.

#include "physics/api/impl/actors/ApiActor.h"
#include "physics/foundation/Report.h"
#include "physics/scene/Parameters.h"

namespace ph {
namespace {

PhVec3 clampComponents(const PhVec3& v, float limit) {
    return clamp(v, PhVec3(-limit), PhVec3(limit));
}

PhVec3 velocityAt(const Body& body, const PhVec3& leverArm) {
    return body.getLinearVelocity() + cross(body.getAngularVelocity(), leverArm);
}

}  // namespace

void ApiActor::changeLinearVelocity(Body& body, const PhVec3& velocity) {
    body.setLinearVelocity(velocity);
    if (velocity.lengthSquared() >= body.getSleepSettings().linearVelocitySquared) actor.wakeOnChange();
}

void ApiActor::changeAngularVelocity(Body& body, const PhVec3& velocity) {
    body.setAngularVelocity(velocity);
    if (velocity.lengthSquared() >= body.getSleepSettings().angularVelocitySquared) actor.wakeOnChange();
}

void ApiActor::setLinearVelocity(const PhVec3& velocity) {
    editBody(Needs::kSimulatedBody, [&](Body& body) { changeLinearVelocity(body, velocity); });
}

void ApiActor::setAngularVelocity(const PhVec3& velocity) {
    editBody(Needs::kSimulatedBody, [&](Body& body) { changeAngularVelocity(body, velocity); });
}

PhVec3 ApiActor::getLinearVelocity() const {
    return readBody(Needs::kBody, &Body::getLinearVelocity);
}

PhVec3 ApiActor::getAngularVelocity() const {
    return readBody(Needs::kBody, &Body::getAngularVelocity);
}

void ApiActor::setLinearMomentum(const PhVec3& momentum) {
    editBody(Needs::kBody, [&](Body& body) {
        changeLinearVelocity(body, clampComponents(momentum * body.getInverseMass(), kMaxFloat / 2));
    });
}

void ApiActor::setAngularMomentum(const PhVec3& momentum) {
    editBody(Needs::kSimulatedBody, [&](Body& body) {
        const PhMat33 inverseInertia = worldTensor(body, body.getInverseInertia());
        const float limit = kMaxFloat / std::max(inverseInertia.determinant(), 1.0f);
        changeAngularVelocity(body, inverseInertia * clampComponents(momentum, limit));
    });
}

PhVec3 ApiActor::getLinearMomentumVal() const {
    return readBody(Needs::kMassProperties,
                    [](const Body& body) { return body.getLinearVelocity() / body.getInverseMass(); });
}

PhVec3 ApiActor::getAngularMomentumVal() const {
    return readBody(Needs::kMassProperties,
                    [this](const Body& body) { return getGlobalInertiaTensorVal() * body.getAngularVelocity(); });
}

float ApiActor::computeKineticEnergy() const {
    return readBody(Needs::kBody, [this](const Body& body) {
        return (dot(body.getLinearVelocity(), getLinearMomentumVal()) +
                dot(body.getAngularVelocity(), getAngularMomentumVal())) /
               2;
    });
}

PhVec3 ApiActor::getPointVelocity(const PhVec3& point) const {
    const Body* body = actor.getBody();
    return body ? velocityAt(*body, point - massFrameOf(*body).p) : PhVec3();
}

PhVec3 ApiActor::getLocalPointVelocity(const PhVec3& point) const {
    const Body* body = actor.getBody();
    return body ? velocityAt(*body, massFrameOf(*body).rotate(point)) : PhVec3();
}

void ApiActor::applyForce(Space space, const PhVec3& force, const PhVec3& torque, PhForceMode mode, bool wake,
                          Call call) {
    const auto apply = [&](Body& body) {
        const PhQuat toWorld = space == Space::kActor ? body.getGlobalOrientation() : PhQuat();
        body.addForceAndTorque(toWorld.rotate(force), toWorld.rotate(torque), mode);
        if (wake) actor.wakeOnChange();
    };
    editBody(Needs::kSimulatedBody, apply, call);
}

void ApiActor::applyForceAtPoint(Space forceSpace, const PhVec3& force, Space pointSpace, const PhVec3& point,
                                 PhForceMode mode, bool wake, Call call) {
    const auto apply = [&](Body& body) {
        const PhPose& pose = body.getGlobalPose();
        body.addForceAtPos(forceSpace == Space::kActor ? pose.rotate(force) : force,
                           pointSpace == Space::kActor ? pose.transform(point) : point, mode);
        if (wake) actor.wakeOnChange();
    };
    editBody(Needs::kSimulatedBody, apply, call);
}

void ApiActor::addForce(const PhVec3& force, PhForceMode mode, bool wake) {
    applyForce(Space::kWorld, force, {}, mode, wake);
}

void ApiActor::addLocalForce(const PhVec3& force, PhForceMode mode, bool wake) {
    applyForce(Space::kActor, force, {}, mode, wake);
}

void ApiActor::addTorque(const PhVec3& torque, PhForceMode mode, bool wake) {
    applyForce(Space::kWorld, {}, torque, mode, wake);
}

void ApiActor::addLocalTorque(const PhVec3& torque, PhForceMode mode, bool wake) {
    applyForce(Space::kActor, {}, torque, mode, wake);
}

void ApiActor::addForceAtPos(const PhVec3& force, const PhVec3& point, PhForceMode mode, bool wake) {
    applyForceAtPoint(Space::kWorld, force, Space::kWorld, point, mode, wake);
}

void ApiActor::addForceAtLocalPos(const PhVec3& force, const PhVec3& point, PhForceMode mode, bool wake) {
    applyForceAtPoint(Space::kWorld, force, Space::kActor, point, mode, wake);
}

void ApiActor::addLocalForceAtPos(const PhVec3& force, const PhVec3& point, PhForceMode mode, bool wake) {
    applyForceAtPoint(Space::kActor, force, Space::kWorld, point, mode, wake);
}

void ApiActor::addLocalForceAtLocalPos(const PhVec3& force, const PhVec3& point, PhForceMode mode, bool wake) {
    applyForceAtPoint(Space::kActor, force, Space::kActor, point, mode, wake);
}

void ApiActor::setLinearDamping(float damping) {
    if (!(damping >= 0)) return reportRefusal("Actor", "The linear damping must be nonnegative!");
    editBody(Needs::kBody, [&](Body& body) { body.setLinearDamping(damping); });
}

float ApiActor::getLinearDamping() const {
    return readBody(Needs::kBody, &Body::getLinearDamping);
}

void ApiActor::setAngularDamping(float damping) {
    if (!(damping >= 0)) return reportRefusal("Actor", "The angular damping must be nonnegative!");
    editBody(Needs::kBody, [&](Body& body) { body.setAngularDamping(damping); });
}

float ApiActor::getAngularDamping() const {
    return readBody(Needs::kBody, &Body::getAngularDamping);
}

void ApiActor::setMaxAngularVelocity(float speed) {
    editBody(Needs::kBody, [&](Body& body) { body.setMaxAngularVelocitySquared(square(speed)); });
}

float ApiActor::getMaxAngularVelocity() const {
    return std::sqrt(readBody(Needs::kBody, &Body::getMaxAngularVelocitySquared));
}

void ApiActor::setCCDMotionThreshold(float threshold) {
    if (isDynamic() && !(threshold >= 0)) return reportRefusal("Actor", "Threshold must be nonnegative!");
    editBody(Needs::kBody, [&](Body& body) { body.setCCDMotionThreshold(threshold); });
}

float ApiActor::getCCDMotionThreshold() const {
    return readBody(Needs::kBody, &Body::getCCDMotionThreshold);
}

void ApiActor::setSolverIterationCount(uint32_t count) {
    if (isDynamic() && count == 0) return reportRefusal("Actor", "Iteration count must be more than zero!");
    if (isDynamic() && count > BodyDescriptor::kMaxSolverIterations)
        return reportRefusal("Actor", "Iteration count must be no greater than 255!");
    editBody(Needs::kBody, [&](Body& body) { body.setSolverIterationCount(count); });
}

uint32_t ApiActor::getSolverIterationCount() const {
    return readBody(Needs::kBody, &Body::getSolverIterationCount);
}

bool ApiActor::isSleeping() const {
    return !isDynamic() || actor.getBody()->isSleeping();
}

void ApiActor::wakeUp(float wakeCounter) {
    if (!(wakeCounter >= 0))
        return PhFoundationReport(PhErrorCode::kInvalidParameter,
                                  "Actor::wakeUp(): wakeCounterValue must be nonnegative!");
    editBody(Needs::kBody, [&](Body& body) {
        body.setWakeCounter(wakeCounter);
        actor.setSleepStamp(wakeCounter == 0);
    });
}

void ApiActor::putToSleep() {
    editBody(Needs::kBody, [&](Body& body) {
        body.setWakeCounter(-1);
        actor.setSleepStamp(true);
    });
}

void ApiActor::setSleepSetting(float SleepSettings::*setting, float value, Call call) {
    const auto change = [&](Body& body) {
        SleepSettings settings = body.getSleepSettings();
        settings.*setting = value;
        body.setSleepSettings(settings);
    };
    editBody(Needs::kBody, change, call);
}

void ApiActor::setSleepLinearVelocity(float speed) {
    setSleepSetting(&SleepSettings::linearVelocitySquared,
                    speed < 0 ? sdkParameters[PhParameter::kDefaultSleepLinearVelocitySquared] : square(speed));
}

float ApiActor::getSleepLinearVelocity() const {
    return isDynamic() ? std::sqrt(actor.getBody()->getSleepSettings().linearVelocitySquared) : 0;
}

void ApiActor::setSleepAngularVelocity(float speed) {
    setSleepSetting(&SleepSettings::angularVelocitySquared,
                    speed < 0 ? sdkParameters[PhParameter::kDefaultSleepAngularVelocitySquared] : square(speed));
}

float ApiActor::getSleepAngularVelocity() const {
    return isDynamic() ? std::sqrt(actor.getBody()->getSleepSettings().angularVelocitySquared) : 0;
}

void ApiActor::setSleepEnergyThreshold(float energy) {
    setSleepSetting(&SleepSettings::energyThreshold,
                    energy < 0 ? sdkParameters[PhParameter::kDefaultSleepEnergy] : energy);
}

float ApiActor::getSleepEnergyThreshold() const {
    return isDynamic() ? actor.getBody()->getSleepSettings().energyThreshold : 0;
}

}  // namespace ph

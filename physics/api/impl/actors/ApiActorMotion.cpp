// An actor's velocities, the forces on it, its limits and its sleep.

#include "physics/api/impl/actors/ApiActor.h"
#include "physics/foundation/Report.h"
#include "physics/scene/Parameters.h"

namespace ph {
namespace {

// Turns an infinite component into the finite limit. Each axis is clamped by itself, so the
// direction of a clamped vector can change.
PhVec3 clampComponents(const PhVec3& v, float limit) {
    return clamp(v, PhVec3(-limit), PhVec3(limit));
}

// The lever arm runs from the centre of mass to the point, in world axes. With no linear velocity,
// a spin of (0, 0, 2) and an arm of (1, 0, 0) give (0, 2, 0).
PhVec3 velocityAt(const Body& body, const PhVec3& leverArm) {
    return body.getLinearVelocity() + cross(body.getAngularVelocity(), leverArm);
}

}  // namespace

void ApiActor::changeLinearVelocity(Body& body, const PhVec3& velocity) {
    body.setLinearVelocity(velocity);
    // Wakes only if the new speed reaches the sleep limit. Both sides are squares, which spares a
    // root: with a limit of 0.2, stored as 0.04, a speed of 0.1 gives 0.01 and no wake-up, while
    // 0.3 gives 0.09 and wakes. A limit of zero wakes even for a zero velocity.
    if (velocity.lengthSquared() >= body.getSleepSettings().linearVelocitySquared) actor.wakeOnChange();
}

void ApiActor::changeAngularVelocity(Body& body, const PhVec3& velocity) {
    body.setAngularVelocity(velocity);
    if (velocity.lengthSquared() >= body.getSleepSettings().angularVelocitySquared) actor.wakeOnChange();
}

// Uses editBody and not disturbBody, because changeLinearVelocity decides by itself whether to
// wake.
void ApiActor::setLinearVelocity(const PhVec3& velocity) {
    if (areFinite("setLinearVelocity", velocity))
        editBody("setLinearVelocity", Needs::kSimulatedBody, [&](Body& body) { changeLinearVelocity(body, velocity); });
}

void ApiActor::setAngularVelocity(const PhVec3& velocity) {
    if (areFinite("setAngularVelocity", velocity))
        editBody("setAngularVelocity", Needs::kSimulatedBody,
                 [&](Body& body) { changeAngularVelocity(body, velocity); });
}

PhVec3 ApiActor::getLinearVelocity() const {
    return readBody("getLinearVelocity", Needs::kBody, &Body::getLinearVelocity);
}

PhVec3 ApiActor::getAngularVelocity() const {
    return readBody("getAngularVelocity", Needs::kBody, &Body::getAngularVelocity);
}

void ApiActor::setLinearMomentum(const PhVec3& momentum) {
    if (!areFinite("setLinearMomentum", momentum)) return;
    editBody("setLinearMomentum", Needs::kBody, [&](Body& body) {
        // A finite momentum can still overflow when multiplied by a large inverse mass, so the
        // clamp is applied to the product.
        changeLinearVelocity(body, clampComponents(momentum * body.getInverseMass(), kMaxFloat / 2));
    });
}

void ApiActor::setAngularMomentum(const PhVec3& momentum) {
    if (!areFinite("setAngularMomentum", momentum)) return;
    editBody("setAngularMomentum", Needs::kSimulatedBody, [&](Body& body) {
        // The momentum is in world axes, so the inverse inertia has to be brought into world axes
        // before the two are multiplied.
        const PhMat33 inverseInertia = worldTensor(body, body.getInverseInertia());
        // Here the clamp comes before the product. A determinant of 4 lowers the limit to a
        // quarter of kMaxFloat; for determinants below 1, std::max keeps the limit at kMaxFloat,
        // where the division could otherwise overflow.
        const float limit = kMaxFloat / std::max(inverseInertia.determinant(), 1.0f);
        changeAngularVelocity(body, inverseInertia * clampComponents(momentum, limit));
    });
}

PhVec3 ApiActor::getLinearMomentumVal() const {
    // Dividing by the inverse mass multiplies by the mass: velocity (3, 0, 0) with inverse mass
    // 0.5 gives (6, 0, 0).
    return readBody("getLinearMomentumVal", Needs::kMassProperties,
                    [](const Body& body) { return body.getLinearVelocity() / body.getInverseMass(); });
}

PhVec3 ApiActor::getAngularMomentumVal() const {
    return readBody("getAngularMomentumVal", Needs::kMassProperties,
                    [this](const Body& body) { return getGlobalInertiaTensorVal() * body.getAngularVelocity(); });
}

float ApiActor::computeKineticEnergy() const {
    // Half of velocity times momentum, linear plus angular. A mass of 2 at speed 3 without spin
    // has momentum 6 and so an energy of 3 * 6 / 2 = 9. The nested getters ask for
    // kMassProperties, which a body that passed kBody also meets, so they add no refusal.
    return readBody("computeKineticEnergy", Needs::kBody, [this](const Body& body) {
        return (dot(body.getLinearVelocity(), getLinearMomentumVal()) +
                dot(body.getAngularVelocity(), getAngularMomentumVal())) /
               2;
    });
}

// Takes a point in the world and measures its arm from the centre of mass, not from the actor's
// origin. The body is fetched directly, so a static actor yields the default vector without a
// report.
PhVec3 ApiActor::getPointVelocity(const PhVec3& point) const {
    const Body* body = actor.getBody();
    return body ? velocityAt(*body, point - massFrameOf(*body).p) : PhVec3();
}

PhVec3 ApiActor::getLocalPointVelocity(const PhVec3& point) const {
    const Body* body = actor.getBody();
    return body ? velocityAt(*body, massFrameOf(*body).rotate(point)) : PhVec3();
}

void ApiActor::applyForce(Operation operation, Space space, const PhVec3& force, const PhVec3& torque, PhForceMode mode,
                          bool wake) {
    if (!areFinite(operation, force, torque)) return;
    const auto apply = [&](Body& body) {
        // Read inside the edit, so that the orientation is the one the body has under the lock.
        // For world vectors the default quaternion serves as no rotation. An actor turned 90
        // degrees about z sends a local (1, 0, 0) to (0, 1, 0).
        const PhQuat toWorld = space == Space::kActor ? body.getGlobalOrientation() : PhQuat();
        body.addForceAndTorque(toWorld.rotate(force), toWorld.rotate(torque), mode);
        // With wake false the force is still handed over, but this class does not wake the body
        // for it.
        if (wake) actor.wakeOnChange();
    };
    editBody(operation, Needs::kSimulatedBody, apply);
}

void ApiActor::applyForceAtPoint(Operation operation, Space forceSpace, const PhVec3& force, Space pointSpace,
                                 const PhVec3& point, PhForceMode mode, bool wake) {
    if (!areFinite(operation, force, point)) return;
    const auto apply = [&](Body& body) {
        const PhPose& pose = body.getGlobalPose();
        // A force is a direction and is only rotated, while a point is rotated and shifted. For an
        // unrotated actor at (5, 0, 0), a local force (1, 0, 0) at local point (1, 0, 0) becomes
        // the same force at world point (6, 0, 0).
        body.addForceAtPos(forceSpace == Space::kActor ? pose.rotate(force) : force,
                           pointSpace == Space::kActor ? pose.transform(point) : point, mode);
        if (wake) actor.wakeOnChange();
    };
    editBody(operation, Needs::kSimulatedBody, apply);
}

void ApiActor::addForce(const PhVec3& force, PhForceMode mode, bool wake) {
    applyForce("addForce", Space::kWorld, force, {}, mode, wake);
}

void ApiActor::addLocalForce(const PhVec3& force, PhForceMode mode, bool wake) {
    applyForce("addLocalForce", Space::kActor, force, {}, mode, wake);
}

void ApiActor::addTorque(const PhVec3& torque, PhForceMode mode, bool wake) {
    applyForce("addTorque", Space::kWorld, {}, torque, mode, wake);
}

void ApiActor::addLocalTorque(const PhVec3& torque, PhForceMode mode, bool wake) {
    applyForce("addLocalTorque", Space::kActor, {}, torque, mode, wake);
}

void ApiActor::addForceAtPos(const PhVec3& force, const PhVec3& point, PhForceMode mode, bool wake) {
    applyForceAtPoint("addForceAtPos", Space::kWorld, force, Space::kWorld, point, mode, wake);
}

void ApiActor::addForceAtLocalPos(const PhVec3& force, const PhVec3& point, PhForceMode mode, bool wake) {
    applyForceAtPoint("addForceAtLocalPos", Space::kWorld, force, Space::kActor, point, mode, wake);
}

// The force turns with the actor while the point is a world position; addForceAtLocalPos is the
// reverse.
void ApiActor::addLocalForceAtPos(const PhVec3& force, const PhVec3& point, PhForceMode mode, bool wake) {
    applyForceAtPoint("addLocalForceAtPos", Space::kActor, force, Space::kWorld, point, mode, wake);
}

void ApiActor::addLocalForceAtLocalPos(const PhVec3& force, const PhVec3& point, PhForceMode mode, bool wake) {
    applyForceAtPoint("addLocalForceAtLocalPos", Space::kActor, force, Space::kActor, point, mode, wake);
}

void ApiActor::setLinearDamping(float damping) {
    // The negated comparison refuses NaN as well as negative values. It runs before the kind
    // check, so a static actor also gets this report for a bad value.
    if (!(damping >= 0)) return reportRefusal("Actor", "setLinearDamping", "The linear damping must be nonnegative!");
    editBody("setLinearDamping", Needs::kBody, [&](Body& body) { body.setLinearDamping(damping); });
}

float ApiActor::getLinearDamping() const {
    return readBody("getLinearDamping", Needs::kBody, &Body::getLinearDamping);
}

void ApiActor::setAngularDamping(float damping) {
    if (!(damping >= 0)) return reportRefusal("Actor", "setAngularDamping", "The angular damping must be nonnegative!");
    editBody("setAngularDamping", Needs::kBody, [&](Body& body) { body.setAngularDamping(damping); });
}

float ApiActor::getAngularDamping() const {
    return readBody("getAngularDamping", Needs::kBody, &Body::getAngularDamping);
}

void ApiActor::setMaxAngularVelocity(float speed) {
    // The body keeps the square: 7 is stored as 49, and getMaxAngularVelocity takes the root.
    editBody("setMaxAngularVelocity", Needs::kBody,
             [&](Body& body) { body.setMaxAngularVelocitySquared(square(speed)); });
}

float ApiActor::getMaxAngularVelocity() const {
    return std::sqrt(readBody("getMaxAngularVelocity", Needs::kBody, &Body::getMaxAngularVelocitySquared));
}

void ApiActor::setCCDMotionThreshold(float threshold) {
    // The isDynamic test lets a static actor fall through to editBody, so that it is told about
    // its kind and not about the threshold.
    if (isDynamic() && !(threshold >= 0))
        return reportRefusal("Actor", "setCCDMotionThreshold", "Threshold must be nonnegative!");
    editBody("setCCDMotionThreshold", Needs::kBody, [&](Body& body) { body.setCCDMotionThreshold(threshold); });
}

float ApiActor::getCCDMotionThreshold() const {
    return readBody("getCCDMotionThreshold", Needs::kBody, &Body::getCCDMotionThreshold);
}

void ApiActor::setSolverIterationCount(uint32_t count) {
    // Accepts 1 up to BodyDescriptor::kMaxSolverIterations. A static actor skips both range checks
    // and is refused by editBody.
    if (isDynamic() && count == 0)
        return reportRefusal("Actor", "setSolverIterationCount", "Iteration count must be more than zero!");
    if (isDynamic() && count > BodyDescriptor::kMaxSolverIterations)
        return reportRefusal("Actor", "setSolverIterationCount", "Iteration count must be no greater than 255!");
    editBody("setSolverIterationCount", Needs::kBody, [&](Body& body) { body.setSolverIterationCount(count); });
}

uint32_t ApiActor::getSolverIterationCount() const {
    return readBody("getSolverIterationCount", Needs::kBody, &Body::getSolverIterationCount);
}

// A static actor counts as asleep, without a report.
bool ApiActor::isSleeping() const {
    return !isDynamic() || actor.getBody()->isSleeping();
}

void ApiActor::wakeUp(float wakeCounter) {
    if (!(wakeCounter >= 0))
        return PhFoundationReport(PhErrorCode::kInvalidParameter,
                                  "Actor::wakeUp(): wakeCounterValue must be nonnegative!");
    editBody("wakeUp", Needs::kBody, [&](Body& body) {
        body.setWakeCounter(wakeCounter);
        // A counter of zero gives the same stamp as putToSleep, and a larger one clears it.
        // Counter and stamp change under one lock, so they stay in step.
        actor.setSleepStamp(wakeCounter == 0);
    });
}

void ApiActor::putToSleep() {
    editBody("putToSleep", Needs::kBody, [&](Body& body) {
        // wakeUp refuses negative counters, so this value cannot be set through it.
        body.setWakeCounter(-1);
        actor.setSleepStamp(true);
    });
}

void ApiActor::setSleepSetting(Operation operation, float SleepSettings::* setting, float value) {
    const auto change = [&](Body& body) {
        // Changes one member of a copy and writes the whole set back, so the other settings keep
        // their values. The copy is taken under the lock; an earlier one could undo a change made
        // in between.
        SleepSettings settings = body.getSleepSettings();
        settings.*setting = value;
        body.setSleepSettings(settings);
    };
    editBody(operation, Needs::kBody, change);
}

void ApiActor::setSleepLinearVelocity(float speed) {
    // A given speed is squared for storage, 0.2 as 0.04. The default is already a square and must
    // not be squared again.
    setSleepSetting("setSleepLinearVelocity", &SleepSettings::linearVelocitySquared,
                    speed < 0 ? sdkParameters[PhParameter::kDefaultSleepLinearVelocitySquared] : square(speed));
}

float ApiActor::getSleepLinearVelocity() const {
    return isDynamic() ? std::sqrt(actor.getBody()->getSleepSettings().linearVelocitySquared) : 0;
}

void ApiActor::setSleepAngularVelocity(float speed) {
    setSleepSetting("setSleepAngularVelocity", &SleepSettings::angularVelocitySquared,
                    speed < 0 ? sdkParameters[PhParameter::kDefaultSleepAngularVelocitySquared] : square(speed));
}

float ApiActor::getSleepAngularVelocity() const {
    return isDynamic() ? std::sqrt(actor.getBody()->getSleepSettings().angularVelocitySquared) : 0;
}

void ApiActor::setSleepEnergyThreshold(float energy) {
    // The energy is stored as given, without squaring. Zero is kept as a real threshold; only
    // negative values select the default.
    setSleepSetting("setSleepEnergyThreshold", &SleepSettings::energyThreshold,
                    energy < 0 ? sdkParameters[PhParameter::kDefaultSleepEnergy] : energy);
}

float ApiActor::getSleepEnergyThreshold() const {
    return isDynamic() ? actor.getBody()->getSleepSettings().energyThreshold : 0;
}

}  // namespace ph

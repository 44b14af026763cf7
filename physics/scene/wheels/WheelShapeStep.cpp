// How a wheel turns its contact into rows for the solver.

#include <algorithm>

#include "physics/foundation/math/Repeatable.h"
#include "physics/scene/joints/JointSides.h"
#include "physics/scene/materials/MaterialCombination.h"
#include "physics/scene/pairs/RayContacts.h"
#include "physics/scene/wheels/WheelShape.h"

namespace ph {
namespace {

using enum PhWheelFlag;

// What counts as slow, in rad/s of a wheel that rolls: 1 m/s for one of 40 cm.
constexpr float kSlowTurn = 2.5f;

/// A tire that stands still counts as sliding sideways, which gives it the grip to stay where it is.
float slipAngle(float lateralSpeed, float speed, float radius) {
    constexpr float kStandstill = 1e-5f * kSlowTurn;
    return speed <= kStandstill * radius ? kPi / 2 : std::asin(std::clamp(lateralSpeed / speed, -1.0f, 1.0f));
}

/// Of a slow wheel it is the share of a fixed speed, so that it stays finite.
float slipRatio(float slipSpeed, float rimSpeed, float radius) {
    return slipSpeed / std::max(std::fabs(rimSpeed), kSlowTurn * radius);
}

/// A friction bound is positive while the skid sticks, and negative while it slides. It slides when the solver used
/// the bound up.
void updateBoundSign(float& bound, const JointRow& row) {
    if (bound != 0) bound = row.getLoad() >= std::fabs(bound) ? -std::fabs(bound) : std::fabs(bound);
}

JointRowDesc boundedBy(float impulse) {
    return {.minImpulse = -std::fabs(impulse), .maxImpulse = std::fabs(impulse)};
}

ContactFriction combineSurfaces(const Surface& a, const Surface& b, const PhVec3& normal) {
    const bool anisotropic = (a.material.flags | b.material.flags).has(PhMaterialFlag::kAnisotropic);
    if (anisotropic) return combineAnisotropicFriction(a, b, normal);
    return {combineFriction(a.material, b.material), PhBuildPerpendicularAxes(normal)};
}

}  // namespace

void WheelShape::startStep(float dt) {
    const Body* body = getBody();
    const bool rests = body != nullptr && !body->isActive();
    if (!has(kAxleSpeedOverride)) {
        if (rests) {
            axleSpeed = 0;
        } else {
            turnAxle(dt);
        }
    }
    wheelAngle = std::fmod(wheelAngle + dt * axleSpeed, 2 * kPi);

    // A resting kinematic body still meets the bodies that move under it.
    sleeps = rests && !body->isKinematic();
    if (sleeps) return;

    contact.exists = false;
    // The impulse of the last substep, over the length that it had.
    const float lastDt = std::exchange(solvedDt, dt);
    contact.contactForce = lastDt != 0 ? (spring.getLoad() + limit.getLoad()) / lastDt : 0;
    if (has(kMaterialFrictionMode)) {
        updateBoundSign(contact.longitudinalImpulse, longitudinalFriction);
        updateBoundSign(contact.lateralImpulse, lateralFriction);
    }
}

bool WheelShape::grips(const PhTireFunctionDesc& tire) const {
    return tire.stiffnessFactor != 0 || has(kClampedFriction);
}

/// The ground sets the axle's speed, and the torques make it differ: that difference is the slip that drives.
void WheelShape::turnAxle(float dt) {
    if (contact.exists && grips(settings.longitudalTireForceFunction)) axleSpeed = groundSpeed / settings.radius;
    axleSpeed += dt * settings.motorTorque * settings.inverseWheelMass;

    const float braking = dt * settings.brakeTorque * settings.inverseWheelMass;
    axleSpeed = axleSpeed > 0 ? std::max(axleSpeed - braking, 0.0f) : std::min(axleSpeed + braking, 0.0f);
}

void WheelShape::addContact(const RayContact& found, Shape& other) {
    const float position = dot(getGlobalPose().t - found.point, getUpAxis());
    if (sleeps || (contact.exists && position >= contact.contactPosition)) return;

    contact.exists = true;
    contact.contactPosition = position;
    contact.contactPoint = found.point;
    // The back of a double-sided triangle carries a wheel as its front does.
    contact.contactNormal = dot(found.normal, getUpAxis()) > 0 ? found.normal : -found.normal;
    contact.otherShapeMaterialIndex = found.materialIndex;
    contact.featureIndex = found.feature;
    if (std::exchange(contact.otherShape, &other) == &other) return;
    other.getWheelsAbove().push_back(contactNode);
    resetAnchor();
}

void WheelShape::updateFriction(float dt) {
    if (sleeps) return;
    if (!contact.exists) return releaseConstraints();
    if (std::exchange(groundBody, contact.otherShape->getBody()) != contact.otherShape->getBody()) releaseConstraints();
    if (!spring.exists()) restartSuspensionsOfActor();

    if (!modifyContact()) {
        dropContact();
    } else if (has(kMaterialFrictionMode)) {
        updateMaterialFriction(dt);
    } else {
        updateTireFriction(dt);
    }
}

/// The solver takes rows in the order of their creation, and a vehicle's stance must not depend on how it landed.
void WheelShape::restartSuspensionsOfActor() {
    for (const auto& shape : getActor().getShapes()) {
        if (shape->getType() == PhShapeType::kWheel) static_cast<WheelShape&>(*shape).releaseSuspensionConstraints();
    }
}

bool WheelShape::modifyContact() {
    PhWheelContactModifier* user = modifier;
    if (user == nullptr) return true;
    const Scene::PoseViewScope usersView(getScene(), PoseView::kPublished);
    return user->modifyContact(publicWheel, contact.contactPoint, contact.contactNormal, contact.contactPosition,
                               contact.contactForce, contact.otherShape->getPublicShape(),
                               contact.otherShapeMaterialIndex, contact.featureIndex);
}

void WheelShape::updateTireFriction(float dt) {
    if (!findTireDirections()) return;
    const PhVec3& forward = contact.longitudinalDirection;
    const PhVec3& sideways = contact.lateralDirection;
    const PhTireFunctionDesc& along = settings.longitudalTireForceFunction;
    const PhTireFunctionDesc& across = settings.lateralTireForceFunction;

    const PhVec3 velocity = computeRelativeVelocity(dt);
    const float lateralSpeed = dot(velocity, sideways);
    groundSpeed = dot(velocity, forward);
    if (!has(kAxleSpeedOverride)) turnAxle(dt);
    const float rimSpeed = axleSpeed * settings.radius;
    const float slipSpeed = groundSpeed - rimSpeed;
    contact.longitudinalSlip =
        has(kLongitudinalSlipAsVelocity) ? slipSpeed : slipRatio(slipSpeed, rimSpeed, settings.radius);
    contact.lateralSlip =
        has(kLateralSlipAsVelocity) ? lateralSpeed : slipAngle(lateralSpeed, velocity.length(), settings.radius);

    // The two directions share the tire's grip: together they stay inside an ellipse.
    const float gripAlong = along.evaluate(contact.longitudinalSlip);
    const float gripAcross = across.evaluate(contact.lateralSlip);
    const float demand = square(gripAlong / along.extremumValue) + square(gripAcross / across.extremumValue);
    const float normalImpulse = dt * std::max(dot(getUpAxis(), contact.contactNormal), 0.0f) * contact.contactForce;
    const float impulsePerGrip = -normalImpulse / std::sqrt(std::max(demand, 1.0f));
    contact.longitudinalImpulse = gripAlong * impulsePerGrip;
    contact.lateralImpulse = gripAcross * impulsePerGrip;

    const PhVec3 drift = measureDrift();
    const float driftAlong = axleSpeed == 0 ? dot(drift, forward) : 0;
    // A locked wheel that stands does not slip, and yet has all its grip.
    const float holdingImpulse = driftAlong != 0 ? along.extremumValue * normalImpulse : 0;
    const float impulseAlong = std::max(std::fabs(contact.longitudinalImpulse), holdingImpulse);
    setTireRow(longitudinalFriction, along, {forward, impulseAlong, driftAlong, rimSpeed}, normalImpulse, dt);
    setTireRow(lateralFriction, across, {sideways, contact.lateralImpulse, dot(drift, sideways), 0}, normalImpulse, dt);
}

/// False for a wheel that lies flat on the ground.
bool WheelShape::findTireDirections() {
    constexpr float kDegenerateLength = 1e-6f;
    const PhVec3& normal = contact.contactNormal;
    const PhVec3 axle = getGlobalPose().M.column(0);
    PhVec3 sideways = axle - normal * dot(axle, normal);
    if (sideways.unitize() <= kDegenerateLength) return false;
    const PhVec3 forward = cross(sideways, normal);

    const float steerAngle = withinTwoTurns(settings.steerAngle);
    const float cosine = std::cos(steerAngle);
    const float sine = std::sin(steerAngle);
    contact.lateralDirection = sideways * cosine - forward * sine;
    contact.longitudinalDirection = forward * cosine + sideways * sine;
    return true;
}

/// A rigid grip must know what the forces of this substep are about to do.
PhVec3 WheelShape::computeRelativeVelocity(float dt) const {
    const float lookAhead = has(kClampedFriction) ? dt : 0;
    const auto velocityOf = [&](const Body* body) {
        if (body == nullptr) return PhVec3();
        return body->getStepPointVelocity(contact.contactPoint) +
               body->getStepPointAcceleration(contact.contactPoint) * lookAhead;
    };
    return velocityOf(getBody()) - velocityOf(groundBody);
}

void WheelShape::resetAnchor() {
    frictionAnchor = massPoseOf(contact.otherShape->getBody()).inverseTransform(contact.contactPoint);
}

PhVec3 WheelShape::getWorldAnchor() const {
    return massPoseOf(contact.otherShape != nullptr ? contact.otherShape->getBody() : nullptr)
        .transform(frictionAnchor);
}

/// A tire that has crept further than its skin takes a new anchor.
PhVec3 WheelShape::measureDrift() {
    const PhVec3 drift = contact.contactPoint - getWorldAnchor();
    if (drift.lengthSquared() <= square(getSkinWidth())) return drift;
    resetAnchor();
    return {};
}

void WheelShape::setTireRow(JointRow& row, const PhTireFunctionDesc& tire, const Grip& grip, float normalImpulse,
                            float dt) {
    if (!grips(tire)) return row.release();
    JointRowDesc desc = boundedBy(has(kClampedFriction) ? grip.impulse : kMaxFloat);
    desc.error = grip.drift;
    desc.targetVelocity = grip.targetVelocity;
    if (!has(kClampedFriction)) {
        // Stiffness factors are given for substeps of this length.
        constexpr float kNominalDt = 0.016f;
        const float impulse = grip.drift == 0 ? std::fabs(grip.impulse) : tire.extremumValue * normalImpulse;
        desc.spring = tire.stiffnessFactor * impulse / square(square(dt / kNominalDt));
    }
    setRow(row, grip.direction, desc);
}

void WheelShape::updateMaterialFriction(float dt) {
    const Material& ground = getScene().getMaterials().resolve(contact.otherShapeMaterialIndex);
    const ContactFriction friction = combineSurfaces(
        {resolveMaterial(), getGlobalPose().M}, {ground, contact.otherShape->getGlobalPose().M}, contact.contactNormal);
    contact.longitudinalDirection = friction.tangents.first;
    contact.lateralDirection = friction.tangents.second;

    const auto setSkidRow = [&](JointRow& row, const PhVec3& direction, float& bound, float sticking, float sliding) {
        bound = (bound >= 0 ? sticking : -sticking * sliding) * dt * contact.contactForce;
        setRow(row, direction, boundedBy(bound));
    };
    setSkidRow(lateralFriction, contact.lateralDirection, contact.lateralImpulse, friction.staticFrictionV,
               friction.dynamicFrictionV);
    setSkidRow(longitudinalFriction, contact.longitudinalDirection, contact.longitudinalImpulse,
               friction.staticFriction, friction.dynamicFriction);
}

void WheelShape::updateSuspension() {
    if (sleeps || !contact.exists) return;
    const bool isSkid = has(kMaterialFrictionMode);
    const float length = contact.contactPosition + getSkinWidth() + contact.otherShape->getSkinWidth();
    const auto [stiffness, damping, target] = settings.suspension;

    if (settings.suspensionTravel > 0) {
        const float restLength = isSkid ? settings.suspensionTravel - target : getReach() + target;
        setRow(spring, has(kSuspensionAlongWheelAxis) && !isSkid ? getUpAxis() : contact.contactNormal,
               {.error = length - restLength,
                .maxImpulse = kMaxFloat,
                .spring = stiffness,
                .damping = damping,
                .keepsSpring = true});
    } else {
        spring.release();
    }

    if (!isSkid && contact.contactPosition < settings.radius) {
        setRow(limit, contact.contactNormal, {.error = length - settings.radius, .maxImpulse = kMaxFloat});
    } else {
        limit.release();
    }
}

void WheelShape::setRow(JointRow& row, const PhVec3& direction, JointRowDesc desc) {
    desc.points = {contact.contactPoint, contact.contactPoint};
    desc.directions = {direction, direction};
    desc.carriesLoad = false;
    row.set(getScene(), {getBody(), groundBody}, desc);
}

void WheelShape::saveContact() {
    savedAxleSpeed = axleSpeed;
    if (getBody() == nullptr || !getBody()->isActive()) return;
    savedContact = contact;
    savedContactNode.RemoveFromList();
    if (contact.otherShape != nullptr) contact.otherShape->getWheelsAbove().push_back(savedContactNode);
}

void WheelShape::forgetShape(const Shape& gone) {
    if (savedContact.otherShape == &gone) {
        savedContact = {};
        savedContactNode.RemoveFromList();
    }
    if (contact.otherShape != &gone) return;
    dropContact();
    contact.otherShape = nullptr;
    contactNode.RemoveFromList();
}

void WheelShape::dropContact() {
    releaseConstraints();
    contact.exists = false;
    contact.contactForce = 0;
}

void WheelShape::releaseConstraints() {
    releaseSuspensionConstraints();
    longitudinalFriction.release();
    lateralFriction.release();
}

void WheelShape::releaseSuspensionConstraints() {
    spring.release();
    limit.release();
}

}  // namespace ph

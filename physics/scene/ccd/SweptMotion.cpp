/*
 * Measures a body's way through a substep as a translation and a rotation, and cuts it short where
 * a test finds an impact. restart records the start, prepareCCDMotion compares it with the pose
 * that the substep produced, and clampToImpactTime moves the body back. Both phases share one time
 * scale, impactTime, which prepareCCDMotion reads once more in the next substep to recognise a
 * stuck body.
 */
#include "physics/scene/ccd/SweptMotion.h"

#include "physics/foundation/math/RotationVector.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/Scene.h"

namespace ph {
namespace {

/// An impact within this share of a phase counts as being at its start.
constexpr float kAtOnce = 0.01f;
constexpr float kMaxSweptAngle = 0.49f * kPi;
/// In gaps per second, and so 1 m/s by default.
constexpr float kPushOutSpeed = 100;

}  // namespace

SweptMotion::SweptMotion(Body& owner) : body(owner), start(owner.getComPose()) {}

// Leaves impactTime alone, because the next prepareCCDMotion still has to read it.
void SweptMotion::restart() {
    start = body.getComPose();
    translation = rotation = {};
    travelsFast = turnsFast = false;
}

void SweptMotion::rest() {
    restart();
    impactTime = kMaxFloat;
    wasStoppedAtOnce = pushedOut = false;
    DynAtomSetInt(body.getAtom(), DynAtomInt::kCcdActive, false);
}

void SweptMotion::prepareCCDMotion() {
    // Must come before the reset of impactTime below. A time of 0.005 or 1.005 lies at the start
    // of a phase and counts; 0.5 does not, nor does kMaxFloat, which stands for no impact.
    wasStoppedAtOnce = impactTime < kAtOnce || (impactTime >= 1 && impactTime < 1 + kAtOnce);
    pushedOut = pushedOut && wasStoppedAtOnce;
    impactTime = kMaxFloat;

    radius = measureRadius();
    translation = body.getComPose().p - start.p;
    rotation = rotationBetween(start.q, body.getComPose().q);

    const bool isDynamic = !body.isKinematic();
    const float threshold = body.getCCDMotionThreshold() * body.getScene().getTimestep();
    travelsFast = isDynamic && translation.length() > threshold;
    // Angle times radius bounds the arc that a point of the shapes can travel, so it compares with
    // the same length as the translation. This needs the radius measured above and the full angle,
    // before limitRotation shortens it.
    turnsFast = isDynamic && rotation.length() * radius > threshold;
    limitRotation();
    DynAtomSetInt(body.getAtom(), DynAtomInt::kCcdActive, isDynamic);
}

float SweptMotion::measureRadius() const {
    float reach = 0;
    for (const auto& shape : body.getShapes()) {
        if (shape->getType() == PhShapeType::kPlane) continue;
        const PhSphere sphere = shape->computeLocalSphere();
        const PhVec3 center = shape->getLocalPose().transform(sphere.center);
        reach = std::max(reach, distance(center, body.getMassLocalPose().p) + sphere.radius);
    }
    return reach;
}

void SweptMotion::limitRotation() {
    const float angle = rotation.length();
    if (angle <= kMaxSweptAngle) return;
    rotation *= kMaxSweptAngle / angle;
    // The body must not end up where no test has looked.
    if (turnsFast) body.moveComPose({turnedBy(start.q, rotation), body.getComPose().p});
}

PhBounds3 SweptMotion::ccdSweptBounds() const {
    if (radius == 0 || !body.getScene().usesContinuousCollision()) return {};
    // Turning about the centre of mass keeps every shape within the radius, so the box around the
    // centre's path needs no more than that margin.
    return PhSegment{start.p, body.getComPose().p}.bounds().fattened(radius);
}

bool SweptMotion::comesFirst(CCDPhase phase) const {
    // With stamp 7 the rotation comes first, with stamp 8 the translation.
    return (body.getScene().getStepStamp() % 2 == 1) == (phase == CCDPhase::kRotation);
}

PhPose SweptMotion::getStartPose(CCDPhase phase) const {
    if (comesFirst(phase)) return start;
    const PhPose& now = body.getComPose();
    // The second phase starts with the other motion as the body now has it, including any cut made
    // by an impact in the first phase.
    return phase == CCDPhase::kRotation ? PhPose{start.q, now.p} : PhPose{now.q, start.p};
}

float SweptMotion::getPhaseScale(CCDPhase phase) const {
    if (comesFirst(phase)) return std::min(impactTime, 1.0f);
    // A time of 1.25 leaves 0.25 of the second phase. An impact in the first phase does not
    // shorten the second here; clampToImpactTime turns down the later hit instead.
    return impactTime > 1 && impactTime < 2 ? impactTime - 1 : 1;
}

bool SweptMotion::clampToImpactTime(CCDPhase phase, float fraction) {
    const float time = comesFirst(phase) ? fraction : fraction + 1;
    if (body.isKinematic() || time >= impactTime) return false;
    impactTime = time;

    PhPose pose = getStartPose(phase);
    if (phase == CCDPhase::kRotation) {
        pose.q = turnedBy(pose.q, rotation * fraction);
    } else {
        pose.p += translation * fraction;
    }
    body.moveComPose(pose);
    return true;
}

void SweptMotion::pushOutStuckBody(float fraction, const PhVec3& normal) {
    if (fraction >= kAtOnce || !wasStoppedAtOnce) return;
    pushedOut = true;
    const auto [linear, angular] = body.step.velocity;
    const float speed = kPushOutSpeed * sdkParameters[PhParameter::kContinuousCollisionEpsilon];
    // Cancels any approach along the normal, then adds the speed: with a speed of 1, a normal
    // component of -3 becomes 1, and one of 2 becomes 3. The tangential part and the spin stay.
    body.setAtomVelocity({linear + normal * (speed - std::min(dot(linear, normal), 0.0f)), angular});
}

}  // namespace ph

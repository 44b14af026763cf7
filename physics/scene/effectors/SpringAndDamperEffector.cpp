/*
 * Works out the force of a spring and a damper between two points, and applies it over a substep
 * as opposite impulses to the bodies at the ends. Each end keeps its point in its actor's frame
 * and observes that actor, so that a release can turn the point into one fixed in the world.
 */
#include "physics/scene/effectors/SpringAndDamperEffector.h"

#include "physics/scene/joints/JointSides.h"

namespace ph {
namespace {

/// Pushes while `value` is negative and pulls while it is positive, the harder the nearer it is to saturation.
float saturatingForce(float value, float compressSaturate, float stretchSaturate, float maxCompress, float maxStretch) {
    // With a saturation of 2 and a maximum of 10, a value of 1 gives -5 and a value of 3 gives
    // -10. A saturation of 0 is never divided by, as no positive value lies below it.
    if (value > 0) return -std::max(maxStretch, 0.0f) * (value < stretchSaturate ? value / stretchSaturate : 1);
    return std::max(maxCompress, 0.0f) * (value > compressSaturate ? value / compressSaturate : 1);
}

float springForce(const PhLinearSpring& s, float length) {
    return saturatingForce(length - s.distRelaxed, s.distCompressSaturate - s.distRelaxed,
                           s.distStretchSaturate - s.distRelaxed, s.maxCompressForce, s.maxStretchForce);
}

float damperForce(const PhLinearDamper& d, float rate) {
    return saturatingForce(rate, d.velCompressSaturate, d.velStretchSaturate, d.maxDamperCompressForce,
                           d.maxDamperStretchForce);
}

}  // namespace

void EffectorEnd::attach(RbActor* newActor, const PhVec3& worldPoint) {
    if (actor) actor->getObservable().removeObserver(*this);
    actor = newActor;
    if (actor) actor->getObservable().addObserver(*this);
    // The actor must be replaced before this, since the point is stored in the new body's frame.
    point = actorPoseOf(getBody(), PoseView::kPublished).inverseTransform(worldPoint);
}

PhVec3 EffectorEnd::getWorldPoint(PoseView view) const {
    return actorPoseOf(getBody(), view).transform(point);
}

void EffectorEnd::onEvent(ObserverEvent event, Observable&) {
    // The world point is worked out while the old actor is still set; attaching null then keeps it
    // as it is.
    if (event == ObserverEvent::kReleased) attach(nullptr, getWorldPoint(PoseView::kStep));
}

void SpringAndDamperEffector::updateEffector(float dt) {
    const std::array points{ends[0].getWorldPoint(PoseView::kStep), ends[1].getWorldPoint(PoseView::kStep)};
    PhVec3 apart = points[1] - points[0];
    const float length = apart.unitize();
    const float speed =
        dot(pointVelocityOf(ends[1].getBody(), points[1]) - pointVelocityOf(ends[0].getBody(), points[0]), apart);
    const PhVec3 impulse = apart * ((springForce(spring, length) + damperForce(damper, length * speed)) * dt);

    for (const int side : {0, 1}) {
        Body* body = ends[side].getBody();
        if (BodyIsFixed(body) || !body->isActive()) continue;
        // A stretched spring gives a negative force, so end 1 is drawn against `apart`, towards
        // end 0, and end 0 gets the opposite.
        body->addForceAtPos(side == 0 ? -impulse : impulse, points[side], PhForceMode::kImpulse);
    }
}

}  // namespace ph

/*
 * Keeps one actor's counterpart in a client's scene in step with its source. The counterpart is
 * made only when addCopyOf brings the first shape; after that, the update methods carry over
 * changed settings and followSource carries over the motion. Velocity flows the other way through
 * handBackVelocity, so that what the client does to a kinematic copy can reach the real body. Each
 * copied shape remembers its source, and that link is how later calls find it and read from it.
 */
#include "physics/scene/compartments/ActorCopy.h"

#include "physics/foundation/math/Repeatable.h"
#include "physics/scene/Scene.h"
#include "physics/scene/compartments/MirrorRules.h"
#include "physics/scene/shapes/BoxShape.h"
#include "physics/scene/shapes/CapsuleShape.h"
#include "physics/scene/shapes/SphereShape.h"

namespace ph {
namespace {

// Calls the setter only if the two values differ, so an unchanged setting causes no work in the
// client's scene.
template <class Object, class Get, class Set>
void takeOver(const Object& from, Object& to, Get get, Set set) {
    if ((from.*get)() != (to.*get)()) (to.*set)((from.*get)());
}

// A snapshot for creation. Later, updateActor renews the flags, the iteration count and the two
// thresholds, while followSource renews the pose and, outside a scene of rigid bodies, the wake
// counter.
BodyDesc describeKinematicTwin(const RbActorDesc& common, const Body& body) {
    BodyDesc desc{common};
    desc.actorPose = body.getGlobalPose();
    desc.massLocalPose = body.getMassLocalPose();
    desc.wakeCounter = body.getWakeCounter();
    desc.linearDamping = body.getLinearDamping();
    desc.angularDamping = body.getAngularDamping();
    desc.inverseMass = body.getInverseMass();
    desc.inverseInertia = body.getInverseInertia();
    desc.maxAngularVelocitySquared = body.getMaxAngularVelocitySquared();
    desc.ccdMotionThreshold = body.getCCDMotionThreshold();
    desc.contactReportThreshold = body.getContactReportThreshold();
    desc.sleep = body.getSleepSettings();
    // The copy is driven by its source, so it is kinematic even when the source is dynamic.
    desc.bodyFlags = body.getBodyFlags() | PhBodyFlag::kKinematic;
    desc.solverIterationCount = body.getSolverIterationCount();
    return desc;
}

PhPose extrapolate(const Body& body, float seconds) {
    PhPose pose = body.getGlobalPose();
    pose.p += body.getLinearVelocity() * seconds;
    PhVec3 axis = body.getAngularVelocity();
    // unitize leaves the direction in `axis` and returns the angular speed: a velocity of (0, 0,
    // 2) over 0.1 seconds gives the z axis and an angle of 0.2. A body that does not turn has no
    // axis, hence the test for zero below.
    const float angle = withinTwoTurns(axis.unitize() * seconds);
    // Multiplying from the left turns the pose about a world axis, which is how the angular
    // velocity is given.
    if (angle != 0) pose.q = PhQuat::fromAxisAngle(axis, angle) * pose.q;
    return pose;
}

// The casts are unchecked, so the geometry must be of the same kind as the shape. Spheres, boxes
// and capsules can change in place; for any other geometry it returns false and leaves the shape
// as it was.
bool resize(Shape& shape, const CoreGeometry& geometry) {
    if (const auto* sphere = std::get_if<SphereGeometry>(&geometry)) {
        static_cast<SphereShape&>(shape).setRadius(sphere->radius);
    } else if (const auto* box = std::get_if<BoxGeometry>(&geometry)) {
        static_cast<BoxShape&>(shape).setDimensions(box->halfExtents);
    } else if (const auto* wanted = std::get_if<CapsuleGeometry>(&geometry)) {
        auto& capsule = static_cast<CapsuleShape&>(shape);
        capsule.setRadius(wanted->radius);
        capsule.setHeight(wanted->height);
        capsule.setCapsuleFlags(wanted->flags);
    } else {
        return false;
    }
    return true;
}

}  // namespace

ActorCopy::~ActorCopy() {
    if (actor != nullptr) actor->release();
}

RbActor* ActorCopy::createActor() {
    const RbActorDesc common{.publicActor = source.getOwner(),
                             .actorFlags = source.getActorFlags(),
                             .group = source.getGroup(),
                             .contactReportFlags = source.getContactReportFlags(),
                             .isMirrorCopy = true};
    const Body* body = source.getBody();
    if (body == nullptr) return &scene.createStaticActor(common);
    // Counts as the place where the body was last sent, so that followSource does not take a
    // source that has stayed put for one that moved.
    targetPose = body->getGlobalPose();
    return scene.createBody(describeKinematicTwin(common, *body));
}

// Compares the address of the source, so it needs no table of its own. It returns null both before
// the actor exists and for a shape that has no copy.
Shape* ActorCopy::findCopyOf(const Shape& sourceShape) const {
    if (actor == nullptr) return nullptr;
    const auto found = std::ranges::find(actor->getShapes(), &sourceShape, &Shape::getMirrorSource);
    return found != actor->getShapes().end() ? found->get() : nullptr;
}

Shape* ActorCopy::addCopyOf(Shape& sourceShape, const CoreGeometry& geometry) {
    // A failed creation leaves `actor` null, so the next call tries again.
    if (actor == nullptr) actor = createActor();
    if (actor == nullptr) return nullptr;
    Shape* copy = scene.createShape(*actor, {.geometry = geometry,
                                             .publicShape = sourceShape.getPublicShape(),
                                             .localPose = sourceShape.getLocalPose(),
                                             .group = sourceShape.getGroup(),
                                             .materialIndex = sourceShape.getMaterial(),
                                             .flags = sourceShape.getFlags() | PhShapeFlag::kDisableSceneQueries,
                                             .skinWidth = sourceShape.getSkinWidth(),
                                             .groupsMask = sourceShape.getGroupsMask(),
                                             .mirrorSource = &sourceShape});
    if (copy != nullptr) updateSkeleton(*copy);
    return copy;
}

// Only a scene of rigid bodies gets skeletons; in the other modes the call does nothing. The copy
// must have a mirror source.
void ActorCopy::updateSkeleton(Shape& copy) {
    if (copy.getScene().getSceneMode() == SceneMode::kRigidBody)
        copy.setCCDSkeleton(copy.getMirrorSource()->getCCDSkeleton());
}

void ActorCopy::updateActor() {
    if (actor == nullptr) return;
    takeOver(source, *actor, &RbActor::getActorFlags, &RbActor::setActorFlags);
    takeOver(source, *actor, &RbActor::getGroup, &RbActor::setGroup);
    takeOver(source, *actor, &RbActor::getContactReportFlags, &RbActor::setContactReportFlags);

    const Body* from = source.getBody();
    // A static source has a static copy, so there is no body to update. Past this point the copy
    // has a body too, because createActor makes one for any source with a body.
    if (from == nullptr) return;
    Body& to = *actor->getBody();
    // The kinematic flag has to be added again, or the first update from a dynamic source would
    // set the copy free. As the two sets of flags may differ by just this one, takeOver would not
    // do here.
    to.setBodyFlags(from->getBodyFlags() | PhBodyFlag::kKinematic);
    takeOver(*from, to, &Body::getSolverIterationCount, &Body::setSolverIterationCount);
    takeOver(*from, to, &Body::getContactReportThreshold, &Body::setContactReportThreshold);
    takeOver(*from, to, &Body::getCCDMotionThreshold, &Body::setCCDMotionThreshold);
}

bool ActorCopy::updateShape(Shape& copy, const CoreGeometry& geometry) {
    // Resizing is tried only when the geometry differs. On false nothing else has been changed,
    // and the caller can replace the copy.
    if (describeGeometry(copy) != geometry && !resize(copy, geometry)) return false;
    const Shape& from = *copy.getMirrorSource();
    takeOver(from, copy, &Shape::getFlags, &Shape::setFlags);
    takeOver(from, copy, &Shape::getGroup, &Shape::setGroup);
    takeOver(from, copy, &Shape::getGroupsMask, &Shape::setGroupsMask);
    takeOver(from, copy, &Shape::getMaterial, &Shape::setMaterial);
    takeOver(from, copy, &Shape::getSkinWidth, &Shape::setSkinWidth);
    takeOver(from, copy, &Shape::getLocalPose, &Shape::setLocalPose);
    return true;
}

void ActorCopy::followSource(float lookAhead, bool wasPlaced) {
    const Body* from = source.getBody();
    if (actor == nullptr || from == nullptr) return;
    Body& body = *actor->getBody();
    const bool isRigid = scene.getSceneMode() == SceneMode::kRigidBody;
    const PhPose pose = isRigid ? from->getGlobalPose() : extrapolate(*from, lookAhead);
    // Stores the new target and compares it with the previous one in a single step. This also
    // happens when the source was placed, so the next call measures from there.
    const bool moved = std::exchange(targetPose, pose) != pose;

    // A kinematic move pushes bodies out of the way, and a body that is not moved falls asleep by itself. The other
    // scenes run no substeps that could do either.
    if (isRigid) {
        // A copy is put elsewhere as its source was: the solver knows whether a body is on its way.
        if (wasPlaced) {
            body.setGlobalPose(targetPose);
            body.wakeUp();
        } else if (moved) {
            body.moveGlobalPose(targetPose);
        }
    } else {
        if (moved) body.setGlobalPose(targetPose);
        // The copy is kept awake just as long as its source: a counter of 0.2 is passed on, while
        // 0 or less becomes -1.
        body.setWakeCounter(from->getWakeCounter() > 0 ? from->getWakeCounter() : -1);
    }
}

// Shares out the velocity rather than copying it: with a fraction of 0.25 and a linear velocity of
// 4, the source gains 1 and the copy keeps 3. Repeated calls therefore pass on only what remains.
// Static and kinematic sources receive nothing.
void ActorCopy::handBackVelocity(float fraction) {
    Body* receiver = source.getBody();
    if (actor == nullptr || receiver == nullptr || receiver->isKinematic()) return;
    // In a scene of rigid bodies, the copy's only velocity is the one with which it follows its source.
    if (scene.getSceneMode() == SceneMode::kRigidBody) return;

    Body& body = *actor->getBody();
    const PhVec3 linear = body.getLinearVelocity();
    const PhVec3 angular = body.getAngularVelocity();
    // Without this, a client that has not touched the copy would still add an empty push to its
    // source.
    if (linear.isZero() && angular.isZero()) return;
    // As a velocity change, the share is added as it is, whatever the mass of the source.
    receiver->addForceAndTorque(linear * fraction, angular * fraction, PhForceMode::kVelocityChange);
    body.setLinearVelocity(linear * (1 - fraction));
    body.setAngularVelocity(angular * (1 - fraction));

    const SleepSettings& sleep = receiver->getSleepSettings();
    // Judged by the whole velocity, not the share that was handed over, so a small fraction does
    // not hide a strong push. The thresholds are squares, hence the squared lengths.
    if (linear.lengthSquared() > sleep.linearVelocitySquared ||
        angular.lengthSquared() > sleep.angularVelocitySquared) {
        receiver->wakeUp();
    }
}

}  // namespace ph

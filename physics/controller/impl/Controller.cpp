/*
 * Joins a character's swept volume to the scene and to its kinematic actor. `move` lets a
 * `CharacterSweeper` find the way, with this object as the world it asks about obstacles and
 * reports hits to, then `arriveAt` stores the result and sends the actor after it. The exact
 * position, the smoothed one and the published one are kept apart; the last changes only in
 * `publishPosition` and `setPosition`. User code runs inside the reports and may release or
 * relocate the controller, so `moveHasEnded` is checked before a result is stored.
 */
#include "physics/controller/impl/Controller.h"

#include <utility>

#include "physics/api/PhScene.h"
#include "physics/api/actors/PhActor.h"
#include "physics/api/impl/Refusals.h"
#include "physics/api/impl/actors/ApiActor.h"
#include "physics/api/impl/shapes/ApiShape.h"
#include "physics/api/shapes/PhShape.h"
#include "physics/controller/impl/CharacterControllerManager.h"

namespace ph {
namespace {

constexpr float kActorDensity = 10;
constexpr float kActorScale = 0.8f;

/// The character reaches so far into its skin for triggers, but only up and down. It is to notice those that lie flat
/// on the ground, but not those of the storey below, nor of the room behind the wall along which it slides.
constexpr float kTriggerMargin = 0.9f;

// A plain blend: from 10 towards 12 with a share of 0.25 gives 7.5 + 3 = 10.5. A share of 0 holds
// the old height.
double smoothUpCoordinate(double value, double previous, double share) {
    return (1 - share) * previous + share * value;
}

Observable& observableOf(PhActor& actor) {
    return ApiActor::coreOf(actor).getCoreActor().getObservable();
}

}  // namespace

Controller::Controller(CharacterControllerManager& owner, PhScene& world, const PhControllerDesc& desc,
                       const SweptVolume& volume)
    : manager(owner),
      scene(world),
      rules{desc.slopeLimit, desc.skinWidth, desc.stepOffset},
      interaction(desc.interaction),
      callback(desc.callback),
      userData(desc.userData),
      volume(volume),
      wantedSize(volume),
      filteredPosition(desc.position),
      publishedPosition(desc.position),
      geometry(owner.getMemory()) {}

void Controller::createActor(PhShapeDesc& shape, const PhMat33& orientation) {
    // The mark makes the shape test in `isStoppedBy` pass over actors of controllers. Controllers
    // meet each other as volumes instead, through `visitControllers`.
    shape.userData = reinterpret_cast<void*>(kControllerShapeMark);
    const BodyDescriptor body{.flags = PhBodyFlag::kKinematic};
    actor = scene.createActor({.globalPose = {orientation, volume.position.toFloat()},
                               .body = &body,
                               .density = kActorDensity,
                               .shapes = {&shape}});
    // The scene may return no actor. The controller then still moves, so whatever uses the actor
    // checks for null first.
    if (actor) observableOf(*actor).addObserver(*this);
    actorGoal = volume.position.toFloat();
    showTriggersWholeSize();
}

Controller::~Controller() {
    // If the scene refuses the release, the actor outlives this object and must not keep it as an
    // observer.
    if (!retire()) forgetActor();
}

bool Controller::retire() {
    // Without a callback no more reports go out, and the flag stops the sweeper before its next
    // iteration.
    callback = nullptr;
    moveHasEnded = true;
    // The observer hears of the release, unless it was refused.
    if (actor && scene.isWritable()) scene.releaseActor(*actor);
    return !actor;
}

void Controller::forgetActor() {
    // The pointer is cleared before the observer is removed, so the controller no longer refers to
    // the actor from here on.
    observableOf(*std::exchange(actor, nullptr)).removeObserver(*this);
}

void Controller::onEvent(ObserverEvent event, Observable&) {
    if (event == ObserverEvent::kReleased) forgetActor();
}

PhShape* Controller::getOwnShape() const {
    return actor && !actor->getShapes().empty() ? actor->getShapes().front() : nullptr;
}

ControllerCollisionFlags Controller::move(const PhVec3& displacement, uint32_t groups, float minDistance,
                                          float sharpness, const PhGroupsMask* mask) {
    // The squared length also catches NaN in any component, and finite components so large that
    // their squares overflow.
    if (isMoving || !std::isfinite(displacement.lengthSquared())) {
        reportRefusal("Controller", "move",
                      isMoving ? "The controller is moving already!" : "The displacement must be finite!");
        return {};
    }
    // Its end may be the end of this controller too, if a report released it.
    const CharacterControllerManager::MoveScope scope(manager, isMoving);
    activeGroups = groups;
    groupsMask = mask;
    moveHasEnded = false;

    CharacterSweeper sweeper(*this, geometry, rules, volume, minDistance);
    const ControllerCollisionFlags flags = sweeper.move(displacement, wasPlaced);
    // A report has released the controller or put it elsewhere. Storing the sweeper's result now
    // would overwrite the place that `setPosition` chose.
    if (moveHasEnded) return flags;
    // A negative sharpness makes a trial: hits are reported and flags returned, but the position,
    // the size and `wasPlaced` stay as they were. Only its magnitude goes on to the smoothing.
    if (sharpness < 0) {
        geometry.undoMove();
    } else {
        wasPlaced = false;
        yielded = yielded + sweeper.getYielded();
        if (sweeper.resizeTo(wantedSize)) volume.setSize(wantedSize);
        // What remains is the character's own way, without the part on which it was pushed and
        // without the rise it asked for. With 0.3 up and 0.2 sideways, 0.18 exceeds 0.13 and the
        // actor is raised; with 0.4 sideways, 0.18 is below 0.25 and it is not.
        const PhVec3 onward = sweeper.getPosition() - volume.position - sweeper.getYielded();
        const float rise = onward[volume.upAxis] - std::max(displacement[volume.upAxis], 0.0f);
        if (2 * square(rise) > onward.lengthSquared()) raiseActor(rise);
    }
    arriveAt(sharpness < 0 ? volume.position : sweeper.getPosition(), std::fabs(sharpness));
    return flags;
}

void Controller::resizeTo(const SweptVolume& size) {
    wantedSize.setSize(size);
    volume.setSize(volume.shrunkTo(size));
}

void Controller::arriveAt(const PhVec3d& position, float sharpness) {
    volume.position = position;
    // `actorGoal` changes only when the scene takes the move, so after a refusal it still differs
    // from the position and the actor is sent again later.
    if (position.toFloat() != actorGoal) moveActor();

    const int up = volume.upAxis;
    const double previous = std::exchange(filteredPosition, position)[up];
    // Only the height is smoothed. From a sharpness of 1 on, the filtered position is the exact
    // one.
    if (sharpness < 1) filteredPosition[up] = smoothUpCoordinate(position[up], previous, sharpness);
}

void Controller::publishPosition() {
    publishedPosition = filteredPosition;
    if (volume.position.toFloat() != actorGoal && scene.isWritable()) moveActor();
}

bool Controller::setPosition(const PhVec3d& position) {
    // Tested after narrowing, because the actor's pose holds floats: 1e39 is finite as a double
    // but not as a float.
    if (!position.toFloat().isFinite()) {
        reportRefusal("Controller", "setPosition", "The position must be finite!");
        return false;
    }
    // Ends a move that is under way, and tells the next one that the character did not walk here.
    moveHasEnded = wasPlaced = true;
    volume.position = filteredPosition = publishedPosition = position;
    moveActor();
    return true;
}

void Controller::moveActor() {
    if (!actor) return;
    const PhVec3 goal = volume.position.toFloat();
    if (scene.isWritable()) {
        actorGoal = goal;
        // On the way to a new place, the actor would strike bodies that lean on it with the speed of the whole way.
        const PhVec3 size = volume.halfSize() * 2;
        // Up to one full size of the volume along each axis, the actor travels; beyond that it is
        // set down at once. A box 1 wide that is placed 3 to the side jumps, while 0.8 is
        // travelled.
        if (wasPlaced && !PhBounds3{-size, size}.contains(goal - actor->getGlobalPosition()))
            actor->setGlobalPosition(goal);
    }
    actor->moveGlobalPosition(goal);
}

void Controller::raiseActor(float height) {
    // The test in `move` squares the rise, so steep drops get here too and are left to the
    // ordinary motion.
    if (height > 0 && actor && scene.isWritable())
        actor->setGlobalPosition(actor->getGlobalPosition() + PhVec3::unitAxis(volume.upAxis) * height);
}

void Controller::setCollision(bool enabled) {
    if (!actor) return;
    if (enabled) {
        actor->clearActorFlag(PhActorFlag::kDisableCollision);
    } else {
        actor->raiseActorFlag(PhActorFlag::kDisableCollision);
    }
}

void Controller::showTriggersWholeSize() {
    PhShape* shape = getOwnShape();
    if (!shape) return;
    // A capsule shape runs along y, whichever way it stands.
    const PhVec3 margin = PhVec3::unitAxis(volume.isBox() ? volume.upAxis : 1) * (kTriggerMargin * rules.skinWidth);
    // The scale undoes the shrinking of the actor: 0.8 * 1.25 = 1. With a skin of 0.1, the margin
    // adds 0.09 along the upright axis.
    ApiShape::of(*shape).setTriggerSize({.scale = 1 / kActorScale, .margin = margin});
}

// Taken from the wanted size, so the actor's shape grows at once, even while the volume still
// waits for room.
SweptVolume Controller::getActorSize() const {
    SweptVolume size = wantedSize;
    size.extents *= kActorScale;
    size.radius *= kActorScale;
    size.height *= kActorScale;
    return size;
}

void Controller::setStepOffset(float offset) {
    // Zero is allowed and turns the climbing of stairs off.
    if (offset != 0 && !SweptVolume::isSize(offset))
        return reportRefusal("Controller", "setStepOffset", "The offset must not be negative!");
    rules.stepOffset = offset;
}

bool Controller::ignoresPairWith(const PhShape& shape) const {
    if (&shape.getActor() == actor) return true;
    const PhShape* own = getOwnShape();
    // Pairs have flags only within one compartment.
    return own && shape.getActor().getCompartment() == actor->getCompartment() &&
           scene.getShapePairFlags(*own, shape).has(PhContactPairFlag::kIgnorePair);
}

// The callback comes last, so the user is asked only about shapes that nothing else has ruled out.
bool Controller::isStoppedBy(const PhShape& shape) const {
    return reinterpret_cast<uintptr_t>(shape.userData) != kControllerShapeMark &&
           !shape.getFlag({PhShapeFlag::kTrigger, PhShapeFlag::kDisableCollision}).any() && !ignoresPairWith(shape) &&
           (!callback || callback->isObstacle(*this, shape));
}

bool Controller::isStoppedBy(const Controller& other) const {
    // What counts is the interaction of the other controller, not of this one. One that is set to
    // `kExclude` stops nobody, yet others may stop it.
    if (&other == this || &other.scene != &scene || other.interaction == PhControllerInteraction::kExclude)
        return false;
    const PhShape* shape = other.getOwnShape();
    // Each bit of `activeGroups` admits one group: 5, binary 101, admits groups 0 and 2. The bound
    // comes first, since a shift by the full width or more is undefined.
    const bool isInActiveGroup =
        shape && shape->getGroup() < kGroupCount && (activeGroups >> shape->getGroup() & 1) != 0;
    if (other.interaction == PhControllerInteraction::kUseFilter && !isInActiveGroup) return false;
    // A controller without a shape still blocks by its volume, unless it uses the filter, which
    // needs a group. There is no shape to show the callback then.
    return !shape || (!ignoresPairWith(*shape) && (!callback || callback->isObstacle(*this, *shape)));
}

void Controller::visitControllers(const PhBounds3d& box, ControllerVisitor visit) const {
    for (Controller* other : manager.getControllers()) {
        if (box.intersects(other->volume.getWorldBox()) && isStoppedBy(*other))
            visit(*other, other->volume, other->yielded);
    }
}

DebugGeometryBuffer* Controller::getDebugBuffer() const {
    return manager.getDebugBuffer();
}

// True means that user code has run, after which the sweeper no longer relies on the geometry it
// has gathered. The callback is tested each time because an earlier report may have retired this
// controller.
bool Controller::reportHit(const SweptContact& contact, const SweepPath& path) {
    if (!callback) return false;
    if (contact.controller) {
        callback->onControllerHit({this, contact.controller});
    } else {
        callback->onShapeHit({this, contact.shape, contact.point, contact.normal, path.direction, path.length});
    }
    return true;
}

}  // namespace ph

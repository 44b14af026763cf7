/*
 * Keeps what static actors and bodies share: settings, owned shapes and the way out of the scene.
 * Most setters store a value and mark the actor's interactions dirty, so that pairs take it up
 * later. Shapes sit in two arrays with matching indices, which must grow and shrink together. The
 * actor id is given back by the destructor, so it stays taken after `release`.
 */
#include "physics/scene/actors/RbActor.h"

#include <utility>

#include "physics/foundation/containers/SwapRemove.h"
#include "physics/foundation/math/BoundingVolumes.h"
#include "physics/scene/Scene.h"

namespace ph {

RbActor::RbActor(Scene& owningScene, bool isStatic, const RbActorDesc& desc)
    : FwActor(owningScene.getFwScene(), isStatic),
      scene(owningScene),
      settings(desc),
      actorId(owningScene.actorIds.acquire()) {}

RbActor::~RbActor() {
    scene.actorIds.release(actorId);
}

void RbActor::release() {
    // A repeated call ends here, as the first one has taken the actor out of the scene.
    if (!isInScene()) return;
    markBeingReleased();
    // Observers hear of it while shapes and interactions still exist. Both loops below look up the
    // last entry anew each time, so they end only because each release takes its entry out of the
    // list.
    observable.notifyObservers(ObserverEvent::kReleased);
    while (!shapes.empty()) shapes.back()->release();
    while (!getInteractions().empty()) static_cast<CoreInteraction*>(getInteractions().back())->release();
    removeFromScene();
    scene.onActorReleased(*this);
}

Body* RbActor::getBody() {
    return isStatic() ? nullptr : static_cast<Body*>(this);
}

const Body* RbActor::getBody() const {
    return isStatic() ? nullptr : static_cast<const Body*>(this);
}

void RbActor::setActorFlags(PhActorFlags flags) {
    const PhActorFlags former = std::exchange(settings.actorFlags, flags);
    markInteractions(flags.has(PhActorFlag::kFilterActorPairs) ? DirtyBit::kUserFilter : DirtyBit::kSettings);
    // Overlap queries skip an actor that does not collide, and some of their callers keep the results.
    if (former.has(PhActorFlag::kDisableCollision) == flags.has(PhActorFlag::kDisableCollision)) return;
    for (const auto& shape : shapes) scene.getQueries().updateShape(*shape);
}

void RbActor::setGroup(uint16_t group) {
    settings.group = group;
    markInteractions();
}

void RbActor::setDominanceGroup(uint16_t group) {
    settings.dominanceGroup = group;
    markInteractions();
}

void RbActor::setContactReportFlags(PhContactPairFlags flags) {
    settings.contactReportFlags = flags;
    markInteractions();
}

PhBounds3 RbActor::getWorldBounds() const {
    PhBounds3 bounds;
    for (const auto& shape : shapes) bounds.include(shape->getWorldBounds());
    return bounds;
}

PhSphere RbActor::getWorldSphere() const {
    if (shapes.empty()) return {.radius = 1};
    PhSphere sphere = shapes.front()->computeWorldSphere();
    // The return above for an actor without shapes is what makes `front` and `subspan(1)` valid.
    for (const auto& shape : getShapes().subspan(1)) {
        sphere = PhSphereEnclosingSpheres(sphere, shape->computeWorldSphere());
    }
    return sphere;
}

void RbActor::markInteractions(DirtyFlags flags, const RbActor* other) {
    for (FwInteraction* interaction : getInteractions()) {
        if (other == nullptr || &interaction->getOtherActor(*this) == other) {
            static_cast<CoreInteraction*>(interaction)->setDirty(flags);
        }
    }
}

Shape& RbActor::addShape(std::unique_ptr<Shape> shape) {
    publicShapes.push_back(shape->getPublicShape());
    return *shapes.emplace_back(std::move(shape));
}

// Hands ownership to the caller. The shape must belong to this actor, as a failed search is not
// caught. One index serves both arrays, which keeps them parallel: taking B from A, B, C, D leaves
// A, D, C.
std::unique_ptr<Shape> RbActor::removeShape(Shape& shape) {
    const auto found = std::ranges::find(shapes, &shape, &std::unique_ptr<Shape>::get);
    std::unique_ptr<Shape> removed = std::move(*found);
    const auto index = static_cast<size_t>(found - shapes.begin());
    swapRemoveAt(shapes, index);
    swapRemoveAt(publicShapes, index);
    return removed;
}

}  // namespace ph

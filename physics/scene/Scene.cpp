// A scene's contents and results. Its step is in SceneStep.cpp.

#include "physics/scene/Scene.h"

#include "physics/foundation/Report.h"
#include "physics/scene/LowLevelThreadingTask.h"
#include "physics/scene/ccd/CCDContext.h"
#include "physics/scene/compartments/MirrorManager.h"
#include "physics/scene/pairs/BroadPhaseBridge.h"
#include "physics/scene/pairs/NPhaseCore.h"
#include "physics/scene/shapes/ShapeFactory.h"

namespace ph {
namespace {

// Fills a scene, empties it and hands out its results. A new shape is made known to the low-level
// layer, the broad phase, the wheels and the queries; a released one is taken out of them at once
// but parked, as actors are, until releaseDeferred destroys it. After a step, syncResults copies
// what the bodies reached to their published state and updates the queries, so the active
// transforms should be built after it. Work that touches the queries' structures or builds an
// island takes the scene's mutex.
void listOwners(std::span<Body* const> bodies, PhArray<PhActor*>& actors) {
    actors.clear();
    for (const Body* body : bodies) {
        if (body->getOwner() != nullptr && !body->isMirrorCopy()) actors.push_back(body->getOwner());
    }
}

}  // namespace

Scene::Scene(const SceneDesc& desc, DynHandle lowLevelContext)
    : owner(desc.owner),
      limits(desc.limits),
      gravity(desc.gravity),
      callbacks(desc.callbacks),
      perPointFriction(desc.perPointFriction),
      hardwareScene(desc.hardwareScene),
      mode(desc.mode),
      restricted(desc.restricted),
      externalLink(desc.externalLink),
      fwScene(lowLevelContext),
      materials(desc.defaultMaterial),
      pairFilter(fwScene, desc.collisionsEnabled),
      queries(desc, pairFilter, mutex),
      nphaseCore(std::make_unique<NPhaseCore>(*this, reports)),
      broadPhase(std::make_unique<BroadPhaseBridge>(lowLevelContext, *nphaseCore)) {
    // Without a scheduler there is no task pool, and the batch size in the description is not
    // passed on.
    if (desc.scheduler != nullptr) {
        taskPool = std::make_unique<LowLevelTaskPool>(lowLevelContext, *desc.scheduler);
        setSolverBatchSize(desc.solverBatchSize);
    }
}

// The loop relies on each release taking its actor off the list. Released actors are only parked,
// so a last releaseDeferred has to give them back to the pools.
Scene::~Scene() {
    while (!fwScene.getActors().empty()) static_cast<RbActor*>(fwScene.getActors().back())->release();
    releaseDeferred();
}

// Awake bodies are listed because the acceleration sent for them earlier contains the old gravity.
// Sleepers are left out and are listed when they wake.
void Scene::setGravity(const PhVec3& value) {
    gravity = value;
    for (FwActor* actor : fwScene.getActiveActors()) forcedBodies.add(static_cast<Body&>(*actor));
}

void Scene::setSolverBatchSize(uint32_t bodies) {
    DynDynamicsSetInt(fwScene.getContext(), DynDynamicsProperty::kIslandBatchLimit, bodies);
}

StaticActor& Scene::createStaticActor(const RbActorDesc& desc) {
    return *staticActorPool.construct(*this, desc);
}

Body* Scene::createBody(const BodyDesc& desc) {
    // The atom comes first, so that a full low-level layer is noticed before anything is taken
    // from the pool.
    const DynHandle atom = DynAtomCreate(fwScene.getContext(), {});
    if (atom == kDynNoHandle) {
        PhFoundationReport(PhErrorCode::kInternalError,
                           "Body::loadFromDesc: could not allocate low-level resources. Body number limit exceeded?");
        return nullptr;
    }
    return bodyPool.construct(*this, desc, atom);
}

Shape* Scene::createShape(RbActor& actor, const CoreShapeDesc& desc) {
    const std::lock_guard guard(mutex);
    std::unique_ptr<Shape> shape = makeShape(actor, desc);
    const bool hasBroadPhase = mode != SceneMode::kCpuFluid;
    // This path is also taken when createLowLevel failed and registerShape never ran, so both
    // cleanup calls must cope with a shape that is only half set up.
    if (!shape->createLowLevel() || (hasBroadPhase && !broadPhase->registerShape(*shape))) {
        broadPhase->removeShape(*shape);
        shape->releaseLowLevel();
        return nullptr;
    }
    // Counted only after the last point of failure, so that each count is matched by the -1 in
    // onShapeReleased.
    countShape(*shape, 1);
    wheels.onShapeCreated(*shape);
    queries.setShapeListed(*shape, !shape->getSceneQueryFlags().any());
    // The actor owns the shape from here on. The local pointer is empty after the move, so the
    // rest must use the returned reference.
    Shape& added = actor.addShape(std::move(shape));
    added.setCCDSkeleton(desc.ccdSkeleton);
    if (desc.ccdSkeleton != nullptr && restricted)
        PhFoundationReport(PhErrorCode::kWarning, "CCD shape created in restricted scene!");
    if (desc.ccdSkeleton != nullptr && added.isTrigger())
        PhFoundationReport(PhErrorCode::kWarning, "CCD trigger shape created!");
    // setContinuousCD prepares only the shapes that exist when it switches detection on; later
    // ones are prepared here.
    if (usesContinuousCollision()) CCDContext::prepareShape(added);
    return &added;
}

// The change is 1 or -1, and the peak never falls: two creations and one release leave a current
// count of 1 and a peak of 2.
void Scene::countShape(const Shape& shape, int32_t change) {
    if (shape.getMirrorSource() != nullptr) return;
    (shape.getBody() != nullptr ? stats.dynamicShapes : stats.staticShapes).add(change);
}

void Scene::onShapeReleased(Shape& shape) {
    const std::lock_guard guard(mutex);
    broadPhase->removeShape(shape);
    nphaseCore->onShapeRemoved(shape);
    wheels.onShapeReleased(shape);
    if (mirrorHook != nullptr) mirrorHook->onShapeReleased(shape);
    shape.releaseLowLevel();
    queries.setShapeListed(shape, false);
    pairFilter.removePairFlags(shape);
    // Reports that still wait for delivery must not name a shape that the user has released.
    reports.forgetShape(shape.getPublicShape(), shape.getActor().getOwner());
    countShape(shape, -1);
    // Comes last because the lines above still ask the shape for its actor. Ownership passes from
    // the actor to the deferred list.
    deferredShapes.push_back(shape.getActor().removeShape(shape));
}

void Scene::onActorReleased(RbActor& actor) {
    nphaseCore->onActorRemoved(actor);
    if (mirrorHook != nullptr) mirrorHook->onActorReleased(actor);
    pairFilter.removePairFlags(actor);
    reports.forgetActor(actor.getOwner());
    if (Body* body = actor.getBody()) {
        // These lists hold plain pointers, which would dangle once the body is back in its pool.
        // The wake pairs are left to releaseDeferred.
        movedBodies.remove(*body);
        pushedBodies.remove(*body);
        forcedBodies.remove(*body);
        sleptBodies.remove(*body);
        wokenBodies.remove(*body);
    }
    deferredActors.push_back(&actor);
}

void Scene::releaseDeferred() {
    // Shapes can be released while their actor stays, so they go even if no actor is waiting.
    deferredShapes.clear();
    if (deferredActors.empty()) return;

    // Must run before the bodies are destroyed, since it reads both of each pair. Pairs with a
    // body that has left the scene are dropped, so that processWakePairs never meets a destroyed
    // one.
    std::erase_if(wakePairs, [](const std::array<Body*, 2>& pair) {
        if (pair[0]->isInScene() && pair[1]->isInScene()) return false;
        for (Body* body : pair) body->wakeIfDynamic();
        return true;
    });
    for (RbActor* actor : deferredActors) {
        if (Body* body = actor->getBody()) {
            bodyPool.destroy(body);
        } else {
            staticActorPool.destroy(static_cast<StaticActor*>(actor));
        }
    }
    deferredActors.clear();
}

uint32_t Scene::getNbIslandActors(Body& body) {
    const std::lock_guard guard(mutex);
    return static_cast<uint32_t>(fwScene.buildIsland(body).size());
}

// With an island of 5, a buffer of 2 and an iterator starting at 0, calls return 2, 2, 1 and then
// 0. The island is built anew each time, so positions only fit together while it stays unchanged
// between calls.
uint32_t Scene::getIslandActorArray(Body& body, std::span<PhActor*> buffer, uint32_t& iterator) {
    const std::lock_guard guard(mutex);
    const std::span<FwActor* const> island = fwScene.buildIsland(body);
    uint32_t written = 0;
    for (; iterator < island.size() && written < buffer.size(); ++iterator) {
        buffer[written++] = static_cast<RbActor*>(island[iterator])->getOwner();
    }
    return written;
}

uint32_t Scene::syncResults() {
    const std::lock_guard guard(mutex);
    const auto publish = [this](Body& body, bool fellAsleep) {
        const uint32_t formerStamp = body.getPoseStamp(PoseView::kPublished);
        body.publishResults(fellAsleep);
        // An unchanged stamp means that the pose stayed the same, which spares the queries an
        // update for each shape.
        if (body.getPoseStamp(PoseView::kPublished) == formerStamp) return;
        for (const auto& shape : body.getShapes()) queries.updateShape(*shape);
    };
    const auto prefetchMoved = [](const Body& body) {
        if (body.getPoseStamp(PoseView::kPublished) == body.getPoseStamp(PoseView::kStep)) return;
        for (const auto& shape : body.getShapes()) LowPrefetch(static_cast<const Spatial::Prunable*>(shape.get()));
    };
    forEachBody(fwScene.getActiveActors(), prefetchMoved, [&](Body& body) { publish(body, false); });
    // Bodies that fell asleep have left the active list, so their final state is published here.
    // Those that woke again were handled by the loop above.
    for (Body* body : sleptBodies.all()) {
        if (!body->isActive()) publish(*body, true);
    }
    wheels.saveContacts();
    queries.commit();
    return firstTaskError;
}

void Scene::getSleptActors(PhArray<PhActor*>& actors) const {
    listOwners(sleptBodies.all(), actors);
}

void Scene::getWokenActors(PhArray<PhActor*>& actors) const {
    listOwners(wokenBodies.all(), actors);
}

void Scene::clearActivityLists() {
    sleptBodies.clear();
    wokenBodies.clear();
}

void Scene::buildActiveTransforms(void* (*userDataOf)(const PhActor&)) {
    activeTransforms.clear();
    for (const FwActor* listed : fwScene.getActiveActors()) {
        const auto& body = static_cast<const Body&>(*listed);
        if (PhActor* actor = body.getOwner()) {
            activeTransforms.push_back({actor, userDataOf(*actor), body.getGlobalPose().toMatrix()});
        }
    }
}

std::array<DynProfileZone, kDynProfileZoneCount> Scene::readProfileData() {
    std::array<DynProfileZone, kDynProfileZoneCount> zones{};
    DynContextReadProfileZones(fwScene.getContext(), zones);
    return zones;
}

}  // namespace ph

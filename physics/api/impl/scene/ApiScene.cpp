// A scene's creation, its settings, and the ways of looking into it.

#include "physics/api/impl/scene/ApiScene.h"

#include "physics/api/actors/PhActorDesc.h"
#include "physics/api/impl/ApiPhysicsSDK.h"
#include "physics/api/impl/compartments/HardwareAbstraction.h"
#include "physics/api/impl/queries/SceneQuery.h"
#include "physics/api/impl/scene/ApiMaterial.h"

namespace ph {

// Copies the descriptor but makes no core scene yet; that is left to `start`, which can report
// failure.
ApiScene::ApiScene(ApiPhysicsSDK& sdk, const SceneDescriptor& desc)
    : sdk(sdk), settings(desc), scheduler(desc.internalThreadCount, desc.backgroundThreadCount) {
    userData = desc.userData;
    // The descriptor only points at the bounds and limits, which belong to the caller. Both are
    // copied into members and the pointers in `settings` redirected to them, so the caller's
    // objects may go away after the constructor.
    if (desc.maxBounds) {
        maxBounds = *desc.maxBounds;
        settings.maxBounds = &maxBounds;
    }
    if (desc.limits) {
        limits = *desc.limits;
        settings.limits = &limits;
        actors.reserve(limits.actors);
    }
}

ApiScene::~ApiScene() {
    // The thread must go first, since it runs steps on everything below. Left to the member order,
    // `sceneQueries` would be destroyed before it.
    simulationThread.reset();
    // Null if `start` was not called or could not make the core scene.
    if (hardware) hardware->releaseMirroredObjects();
}

// The order matters: the hardware abstraction comes before the planes because `createActor` asks
// it for a core scene, and the thread comes last so that it finds a complete scene.
bool ApiScene::start() {
    core = sdk.getCoreSDK().createScene(describeCoreScene());
    if (!core) return false;
    hardware = std::make_unique<HardwareAbstraction>(*this);
    // The core scene already holds a material at index 0, which still needs its public object.
    wrapMaterial(*core->getMaterials().getMaterialFromIndex(0));
    forceFields.addCoreScene(*core);
    createInitialPlanes();
    if (!settings.flags.has(PhSceneFlag::kSimulationThread)) return true;
    simulationThread = std::make_unique<PhysicsThread>([this] { runStep(); });
    return simulationThread->launch();
}

SceneDesc ApiScene::describeCoreScene() {
    // The caller's scheduler wins over the built-in one, but either is passed on only if
    // `kParallelStep` is set; otherwise the core scene gets null.
    PhUserScheduler* chosenScheduler = settings.customScheduler ? settings.customScheduler : &scheduler;
    return {.owner = this,
            .gravity = settings.gravity,
            .callbacks = {settings.userTriggerReport, settings.userContactReport, settings.userContactModify,
                          settings.userActorPairFiltering},
            .limits = limits,
            .maxBounds = settings.maxBounds ? maxBounds : PhBounds3{},
            .upAxis = settings.treeAxis,
            .prunerDepth = settings.prunerDepth,
            .staticStructure = settings.staticPrunerKind,
            .dynamicStructure = settings.dynamicPrunerKind,
            .rebuildRateHint = settings.dynamicTreeRebuildRateHint,
            .broadPhase = settings.broadPhaseKind,
            .gridCells = {settings.gridCellsX, settings.gridCellsY},
            .collisionsEnabled = !settings.flags.has(PhSceneFlag::kDisableCollisions),
            .perPointFriction = settings.flags.has(PhSceneFlag::kPerPointFriction),
            .scheduler = settings.flags.has(PhSceneFlag::kParallelStep) ? chosenScheduler : nullptr,
            .solverBatchSize = settings.solverBatchSize};
}

void ApiScene::createInitialPlanes() {
    const auto addPlane = [this](const PhVec3& normal, float distance, PhShapeFlags extraFlags) {
        // The actor descriptor only points at this local shape, which lives until `createActor`
        // has returned.
        PhPlaneShapeDesc plane(normal, distance);
        plane.shapeFlags |= extraFlags;
        createActor({.shapes = {&plane}});
    };
    if (settings.groundPlane) addPlane(kAxisY, 0, {});
    if (settings.boundsPlanes) {
        // Makes six planes that face inwards, two for each axis. With x bounds of -10 and 10, the
        // first has normal (-1, 0, 0) and distance -10, which is x = 10, and the second has normal
        // (1, 0, 0) and distance -10, which is x = -10.
        for (int axis = 0; axis < 3; ++axis) {
            addPlane(-PhVec3::unitAxis(axis), -maxBounds.max[axis], PhShapeFlag::kDisableSceneQueries);
            addPlane(PhVec3::unitAxis(axis), maxBounds.min[axis], PhShapeFlag::kDisableSceneQueries);
        }
    }
}

PhPhysicsSDK& ApiScene::getPhysicsSDK() const {
    return sdk;
}

PhSceneFlags ApiScene::getFlags() const {
    return settings.flags;
}

void ApiScene::saveToDesc(SceneDescriptor& desc) const {
    desc = settings;
}

void ApiScene::setGravity(const PhVec3& gravity) {
    if (!gravity.isFinite()) return reportRefusal("Scene", "setGravity", "The gravity must be finite!");
    if (const WriteLockGuard guard{writeMutex, "setGravity"}) {
        // Stores the new value and compares the old one with it, so setting the same gravity again
        // wakes no bodies.
        if (std::exchange(settings.gravity, gravity) == gravity) return;
        for (Scene* coreScene : getCoreScenes()) {
            // Held for the gravity and the waking together, and released before the next core
            // scene is locked.
            const std::lock_guard lock(*coreScene);
            coreScene->setGravity(gravity);
            for (FwActor* actor : coreScene->getFwScene().getActors()) {
                // Actors without a body are skipped. The cast relies on every actor in these
                // scenes being an `RbActor`.
                if (Body* body = static_cast<RbActor*>(actor)->getBody()) body->wakeIfDynamic();
            }
        }
    }
}

PhVec3 ApiScene::getGravity() const {
    return settings.gravity;
}

PhSceneStats ApiScene::getStats() {
    const WriteLockGuard guard(writeMutex, "getStats");
    return guard ? PhSceneStats{core->getStats(), actors.getCount(), actors.getDynamicCount(), joints.getCount()}
                 : PhSceneStats();
}

PhSceneLimits ApiScene::getLimits() const {
    return core->getLimits();
}

const PhProfileData* ApiScene::readProfileData(bool) {
    const WriteLockGuard guard(writeMutex, "readProfileData");
    return nullptr;
}

const PhDebugRenderable* ApiScene::getDebugRenderable() {
    const WriteLockGuard guard(writeMutex, "getDebugRenderable");
    if (!guard) return nullptr;
    // Starts afresh on each call, so with the visualization scale off the caller gets an empty
    // renderable instead of the last picture.
    debugGeometry.clear();
    if (sdkParameters.isOn(PhParameter::kVisualizationScale)) {
        actors.visualize(debugGeometry);
        joints.visualize(debugGeometry);
        debugGeometry.addAxes({}, PhVec3(sdkParameters[PhParameter::kVisualizeWorldAxes]), 1, kDebugAxisColors);
        forceFields.visualize(debugGeometry);
        for (const Scene* coreScene : getCoreScenes()) debugGeometry.append(coreScene->getDebugRenderableBuffer());
    }
    debugRenderable = debugGeometry.getRenderable();
    return &debugRenderable;
}

}  // namespace ph

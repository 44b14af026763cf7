// A scene's creation, its actors and materials, and the ways of looking into it.

#include "physics/api/impl/scene/ApiScene.h"

#include "physics/api/impl/ApiPhysicsSDK.h"
#include "physics/api/impl/actors/ApiActor.h"
#include "physics/api/impl/scene/ApiMaterial.h"
#include "physics/foundation/SwapRemove.h"

namespace ph {

ApiScene::ApiScene(ApiPhysicsSDK& sdk, const SceneDescriptor& desc)
    : sdk(sdk), settings(desc), scheduler(desc.internalThreadCount, desc.backgroundThreadCount) {
    constexpr uint32_t kMostActorsReserved = 10000;
    userData = desc.userData;
    if (desc.maxBounds) {
        maxBounds = *desc.maxBounds;
        settings.maxBounds = &maxBounds;
    }
    if (desc.limits) {
        limits = *desc.limits;
        settings.limits = &limits;
        actors.reserve(std::min(limits.actors, kMostActorsReserved));
        publicActors.reserve(actors.capacity());
    }
}

ApiScene::~ApiScene() = default;

bool ApiScene::start() {
    core = sdk.getCoreSDK().createScene(describeCoreScene());
    if (!core) return false;
    wrapMaterial(*core->getMaterials().getMaterialFromIndex(0));
    createInitialPlanes();
    if (!settings.flags.has(PhSceneFlag::kSimulationThread)) return true;
    simulationThread = std::make_unique<PhysicsThread>(*this);
    return simulationThread->launch();
}

SceneDesc ApiScene::describeCoreScene() {
    PhUserScheduler* chosenScheduler = settings.customScheduler ? settings.customScheduler : &scheduler;
    return {.owner = this,
            .gravity = settings.gravity,
            .callbacks = {settings.userTriggerReport, settings.userContactReport, settings.userContactModify,
                          settings.userActorPairFiltering},
            .limits = limits,
            .staticStructure = settings.staticPrunerKind,
            .dynamicStructure = settings.dynamicPrunerKind,
            .collisionsEnabled = !settings.flags.has(PhSceneFlag::kDisableCollisions),
            .perPointFriction = settings.flags.has(PhSceneFlag::kPerPointFriction),
            .scheduler = settings.flags.has(PhSceneFlag::kParallelStep) ? chosenScheduler : nullptr,
            .solverBatchSize = settings.solverBatchSize};
}

void ApiScene::createInitialPlanes() {
    const auto addPlane = [this](const PhVec3& normal, float distance, PhShapeFlags extraFlags) {
        PhPlaneShapeDesc plane(normal, distance);
        plane.shapeFlags |= extraFlags;
        createActor({.shapes = {&plane}});
    };
    if (settings.groundPlane) addPlane(kAxisY, 0, {});
    if (settings.boundsPlanes) {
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
    if (const WriteLockGuard guard{writeMutex}) {
        settings.gravity = gravity;
        core->setGravity(gravity);
    }
}

PhVec3 ApiScene::getGravity() const {
    return settings.gravity;
}

PhActor* ApiScene::createActor(const PhActorDesc& desc) {
    const WriteLockGuard guard(writeMutex);
    if (!guard || refusesReentry()) return nullptr;
    if (!desc.isValid()) {
        PhFoundationReport(PhErrorCode::kInvalidParameter,
                           "Supplied PhActorDesc is not valid. createActor returns NULL.");
        return nullptr;
    }
    auto actor = std::make_unique<ApiActor>(*this);
    if (!actor->loadFromDesc(desc)) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "Actor Initialisation failed: returned NULL.");
        return nullptr;
    }
    actorCounter.add(1);
    dynamicActorCounter.add(actor->isDynamic() ? 1 : 0);
    return publicActors.emplace_back(actors.emplace_back(std::move(actor)).get());
}

void ApiScene::releaseActor(PhActor& actor) {
    const WriteLockGuard guard(writeMutex);
    if (!guard || refusesReentry()) return;
    // Only the address is looked at until the actor is known to be alive.
    const auto index = static_cast<size_t>(std::ranges::find(publicActors, &actor) - publicActors.begin());
    if (index == publicActors.size())
        return PhFoundationReport(PhErrorCode::kInvalidOperation, "Scene::releaseActor: double deletion detected!");
    actorCounter.add(-1);
    dynamicActorCounter.add(actor.isDynamic() ? -1 : 0);
    swapRemoveAt(publicActors, index);
    swapRemoveAt(actors, index);
}

std::span<PhActor* const> ApiScene::getActors() const {
    return publicActors;
}

uint32_t ApiScene::getNbStaticShapes() const {
    return core->getNbStaticShapes();
}

uint32_t ApiScene::getNbDynamicShapes() const {
    return core->getNbDynamicShapes();
}

uint32_t ApiScene::getIslandActorCount(PhActor& actor) {
    Body* body = ApiActor::coreOf(actor).getBody();
    return body ? body->getScene().getNbIslandActors(*body) : 1;
}

uint32_t ApiScene::getIslandActors(PhActor& actor, std::span<PhActor*> buffer, uint32_t& iterator) {
    if (Body* body = ApiActor::coreOf(actor).getBody())
        return body->getScene().getIslandActorArray(*body, buffer, iterator);
    if (buffer.empty() || iterator != 0) return 0;
    buffer[iterator++] = &actor;
    return 1;
}

ApiMaterial& ApiScene::wrapMaterial(Material& material) {
    return *materials.emplace_back(std::make_unique<ApiMaterial>(material, *this));
}

PhMaterial* ApiScene::createMaterial(const PhMaterialDesc& desc) {
    const WriteLockGuard guard(writeMutex);
    if (!guard) return nullptr;
    if (!desc.isValid()) {
        reportRefusal("Scene", "The material is not valid!");
        return nullptr;
    }
    Material* material = core->getMaterials().createMaterial(desc);
    return material ? &wrapMaterial(*material) : nullptr;
}

void ApiScene::releaseMaterial(PhMaterial& material) {
    const WriteLockGuard guard(writeMutex);
    if (!guard) return;
    const auto found = std::ranges::find_if(materials, [&material](const auto& own) { return own.get() == &material; });
    if (found == materials.end())
        return PhFoundationReport(PhErrorCode::kInvalidOperation, "Scene::releaseMaterial: double deletion detected!");
    if (material.getMaterialIndex() == 0) return;
    core->getMaterials().releaseMaterial((*found)->getCoreMaterial());
    swapRemoveAt(materials, static_cast<size_t>(found - materials.begin()));
}

uint32_t ApiScene::getNbMaterials() const {
    return static_cast<uint32_t>(materials.size());
}

uint32_t ApiScene::getMaterialArray(std::span<PhMaterial*> buffer, uint32_t& iterator) const {
    return core->getMaterials().getMaterialArray(buffer, iterator);
}

uint16_t ApiScene::getHighestMaterialIndex() const {
    return core->getMaterials().getHighestMaterialIndex();
}

PhMaterial* ApiScene::getMaterialFromIndex(uint16_t index) const {
    const Material* material = core->getMaterials().getMaterialFromIndex(index);
    return material ? material->getPublicMaterial() : nullptr;
}

PhSceneStats ApiScene::getStats() {
    const WriteLockGuard guard(writeMutex);
    return guard ? PhSceneStats{core->getStats(), actorCounter, dynamicActorCounter} : PhSceneStats();
}

PhSceneLimits ApiScene::getLimits() const {
    return core->getLimits();
}

const PhDebugRenderable* ApiScene::getDebugRenderable() {
    const WriteLockGuard guard(writeMutex);
    if (!guard) return nullptr;
    debugGeometry.clear();
    if (sdkParameters.isOn(PhParameter::kVisualizationScale)) {
        for (const auto& actor : actors) ApiActor::coreOf(*actor).visualize(debugGeometry);
        debugGeometry.addAxes({}, PhVec3(sdkParameters[PhParameter::kVisualizeWorldAxes]), 1, kDebugAxisColors);
        debugGeometry.append(core->getDebugRenderableBuffer());
    }
    debugRenderable = debugGeometry.getRenderable();
    return &debugRenderable;
}

}  // namespace ph

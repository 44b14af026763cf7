#include "physics/api/impl/compartments/AsyncScene.h"

#include "physics/scene/PhysicsSDK.h"
#include "physics/scene/Scene.h"

namespace ph {
namespace {

thread_local Scene* sceneOfThisThread = nullptr;

}  // namespace

AsyncScene::AsyncScene(MirrorManager& mirrorManager, bool appliesDirectly) : mirror(mirrorManager, appliesDirectly) {}

AsyncScene::~AsyncScene() = default;

bool AsyncScene::start(PhysicsSDK& sdk, SceneDesc desc, float cellSize) {
    desc.externalLink = &mirror;
    core = sdk.createScene(desc);
    if (!core) return false;
    if (desc.mode == SceneMode::kRigidBody) zoner.emplace(*core, cellSize, mirror);
    done.set();
    return thread.launch();
}

Scene* AsyncScene::getSceneOfThisThread() {
    return sceneOfThisThread;
}

const Shape& AsyncScene::asSeenFromThisThread(const Shape& shape) {
    if (sceneOfThisThread == nullptr || shape.getActor().getMirror() == nullptr) return shape;
    for (const auto& entry : shape.getActor().getMirror()->entries) {
        const ActorCopy& actor = entry->getCopy();
        if (&actor.getScene() != sceneOfThisThread) continue;
        if (const Shape* copy = actor.findCopyOf(shape)) return *copy;
    }
    return shape;
}

void AsyncScene::startStep(const StepClock::Substeps& substeps) {
    dueSubsteps = substeps;
    done.reset();
    thread.startStep();
}

void AsyncScene::runStep() {
    sceneOfThisThread = core.get();
    core->setTimestep(dueSubsteps.length);
    core->runSubsteps(dueSubsteps.count);
    if (zoner) zoner->update();
    done.set();
}

}  // namespace ph

/*
 * Runs a compartment's core scene on its own thread. startStep leaves the substeps in a member and
 * wakes the thread, runStep consumes them, and the done event tells waitForStep when the scene is
 * idle again.
 */
#include "physics/api/impl/compartments/AsyncScene.h"

#include "physics/scene/PhysicsSDK.h"
#include "physics/scene/Scene.h"

namespace ph {

AsyncScene::AsyncScene(MirrorManager& mirrorManager, bool appliesDirectly) : mirror(mirrorManager, appliesDirectly) {}

AsyncScene::~AsyncScene() = default;

bool AsyncScene::start(PhysicsSDK& sdk, SceneDesc desc, float cellSize) {
    desc.externalLink = &mirror;
    core = sdk.createScene(desc);
    if (!core) return false;
    if (desc.mode == SceneMode::kRigidBody) zoner.emplace(*core, cellSize, mirror);
    threadState.scene = core.get();
    // Set before the first step, so that waiting without one returns at once.
    done.set();
    return thread.launch();
}

void AsyncScene::startStep(const StepClock::Substeps& substeps) {
    dueSubsteps = substeps;
    // Reset before the thread is woken; afterwards it could erase the signal of a step that had
    // already ended.
    done.reset();
    thread.startStep();
}

void AsyncScene::runStep() {
    CompartmentThread::current = &threadState;
    core->setTimestep(dueSubsteps.length);
    core->runSubsteps(dueSubsteps.count, dueSubsteps.callTime, dueSubsteps.carriedTime);
    // The zoner gets the time covered by the whole step: three substeps of 0.02 make 0.06.
    if (zoner) zoner->update(dueSubsteps.length * static_cast<float>(dueSubsteps.count));
    done.set();
}

}  // namespace ph

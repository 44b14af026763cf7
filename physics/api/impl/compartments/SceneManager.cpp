/*
 * Keeps a scene's compartments supplied with the main core scene's settings and takes them through
 * a step together. A new compartment is started, given the pair rules and materials, entered in
 * `coreScenes` and only then handed the callbacks. Later changes travel through `copyMaterial` and
 * `copyCallbacks`, which lock each compartment's core scene while they write to it. The step
 * methods only walk the list and leave the work to ApiCompartment and its async scene.
 */
#include "physics/api/impl/compartments/SceneManager.h"

#include "physics/api/actors/PhActor.h"
#include "physics/api/impl/compartments/ApiCompartment.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/api/shapes/PhShape.h"
#include "physics/foundation/Report.h"

namespace ph {

void SceneManager::TriggerCallback::reportTrigger(PhShape& trigger, PhShape& other, PhTriggerStatus status) {
    if (user && other.getActor().getCompartment()) user->reportTrigger(trigger, other, status);
}

// Slot 0 holds the main core scene and the count starts at 1, which is why `getCompartmentScenes`
// can skip the first entry.
SceneManager::SceneManager(ApiScene& owner) : scene(owner), coreScenes{&owner.getCoreScene()} {}

SceneManager::~SceneManager() = default;

ApiCompartment* SceneManager::createCompartment(const CompartmentDescriptor& desc, SceneDesc mainDesc,
                                                MirrorManager& mirrorManager) {
    auto compartment = std::make_unique<ApiCompartment>(scene, mirrorManager, desc);
    // A compartment that fails to start is destroyed on return, before any list knows of it.
    if (!compartment->start(mainDesc)) return nullptr;

    copySceneSettings(compartment->getCoreScene());
    // The slot is filled before the count goes up, because other threads read the list through the
    // count: the first compartment goes into slot 1, then the count turns from 1 to 2.
    coreScenes[coreSceneCount] = &compartment->getCoreScene();
    ++coreSceneCount;
    // Walks the counted scenes, so it has to follow the increment, or the new compartment would
    // get no callbacks.
    copyCallbacks();
    return &compartments.add(std::move(compartment));
}

void SceneManager::copySceneSettings(Scene& compartmentScene) {
    const Scene& main = scene.getCoreScene();
    compartmentScene.getPairFilter().copyRulesFrom(main.getPairFilter());
    // The highest index is included. A 16-bit counter could never pass 65535, so the loop counts
    // in 32 bits.
    for (uint32_t index = 0; index <= main.getMaterials().getHighestMaterialIndex(); ++index) {
        compartmentScene.getMaterials().copyFrom(main.getMaterials(), static_cast<uint16_t>(index));
    }
}

void SceneManager::copyCallbacks() {
    // A copy, so that swapping the trigger report below leaves the main scene's own callbacks
    // alone. Without a user report the pointer stays null, and the compartments get none either.
    SceneCallbacks callbacks = scene.getCoreScene().getCallbacks();
    triggerCallback.user = callbacks.triggerReport;
    if (callbacks.triggerReport) callbacks.triggerReport = &triggerCallback;
    for (Scene* core : getCompartmentScenes()) {
        const std::lock_guard lock(*core);
        core->getCallbacks() = callbacks;
    }
}

void SceneManager::copyMaterial(uint16_t index) {
    scene.getCoreScene().getPairFilter().refreshPairs();
    for (Scene* core : getCompartmentScenes()) {
        const std::lock_guard lock(*core);
        core->getMaterials().copyFrom(scene.getCoreScene().getMaterials(), index);
        core->getPairFilter().refreshPairs();
    }
}

void SceneManager::onCreateMaterial(uint16_t index) {
    constexpr uint16_t kHighestMirroredIndex = 255;
    // Index 255 is still copied. Index 256 is not, and is reported only if some compartment runs
    // in rigid body mode.
    if (index <= kHighestMirroredIndex) return copyMaterial(index);
    const auto isRigid = [](const Scene* core) { return core->getSceneMode() == SceneMode::kRigidBody; };
    if (std::ranges::any_of(getCompartmentScenes(), isRigid)) {
        PhFoundationReport(PhErrorCode::kInvalidOperation,
                           "SceneManager::onCreateMaterial: hardware scene ran out of mirrored material slots!");
    }
}

void SceneManager::waitForStepOf(const Scene& coreScene) const {
    if (coreScene.getSceneMode() == SceneMode::kMain) return;
    for (const auto& compartment : compartments.all()) {
        if (&compartment->getCoreScene() == &coreScene) compartment->getAsyncScene().waitForStep();
    }
}

void SceneManager::expectResults() {
    for (const auto& compartment : compartments.all()) compartment->expectResults();
}

void SceneManager::applyMirrorCommands() {
    for (const auto& compartment : compartments.all()) compartment->getAsyncScene().applyMirrorCommands();
}

void SceneManager::startSteps(float elapsed, const StepClock::Substeps& mainSubsteps) {
    for (const auto& compartment : compartments.all()) compartment->startStep(elapsed, mainSubsteps);
}

void SceneManager::waitForSteps() {
    for (const auto& compartment : compartments.all()) compartment->getAsyncScene().waitForStep();
}

void SceneManager::swapBuffers() {
    // By index: a callback may create a compartment.
    for (size_t i = 0; i < compartments.size(); ++i) {
        // Refers to the compartment and not to its place in the list, so it does not depend on the
        // list staying put during `fetchResults`.
        ApiCompartment& compartment = *compartments.all()[i];
        if (compartment.getTimeScale() != 0) compartment.fetchResults(true);
    }
}

}  // namespace ph

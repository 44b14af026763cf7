/*
 * Fits the compartments into a public scene's step and measures the time it takes. preStep passes
 * mirrored regions and velocities on and starts the compartments; runStep waits for them after the
 * main scene's substeps. Sequential scenes wait inside preStep instead. Times are taken from
 * onSimulate onwards and reach the profile zones in finishFetch.
 */
#include "physics/api/impl/compartments/HardwareAbstraction.h"

#include "physics/api/impl/compartments/ApiCompartment.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {
namespace {

// The order matters: the constants below index this list, and its length must match the
// profileZones array.
constexpr std::array kZoneNames{"PrHSM_TotalClientTime",      "PrHSM_TotalCPU_Simulation",
                                "PrHSM_TotalPPU0_Simulation", "PrHSM_TotalPPU1_Simulation",
                                "PrHSM_TotalPPU2_Simulation", "PrHSM_TotalPPU3_Simulation",
                                "PrHSM_TotalSimulationTime"};
constexpr uint32_t kClientZone = 0;
constexpr uint32_t kCpuZone = 1;
constexpr uint32_t kTotalZone = kZoneNames.size() - 1;
// The total sits in slot 6 but is asked for as 16.
constexpr uint32_t kTotalZoneIndex = 16;  ///< What the user calls it.

void recordTime(PhProfileReport& zone, std::chrono::nanoseconds time) {
    const int64_t microseconds = std::chrono::duration_cast<std::chrono::microseconds>(time).count();
    zone.callCount = 1;
    // Clamped so that a very long time doesn't wrap around in 32 bits. Fractions are dropped: 2500
    // ns count as 2 microseconds.
    zone.hierarchicalTime = zone.selfTime = static_cast<uint32_t>(std::min<int64_t>(microseconds, UINT32_MAX));
}

}  // namespace

HardwareAbstraction::HardwareAbstraction(ApiScene& owner) : scene(owner), sceneManager(owner) {
    std::ranges::transform(kZoneNames, profileZones.begin(),
                           [](const char* name) { return PhProfileReport{.name = name, .percent = 100}; });
}

HardwareAbstraction::~HardwareAbstraction() = default;

ApiCompartment* HardwareAbstraction::createCompartment(const CompartmentDescriptor& desc, const SceneDesc& mainDesc) {
    // Made on first use, so a scene without compartments has no mirror manager, and preStep and
    // releaseMirroredObjects have nothing to do.
    if (!mirrorManager) mirrorManager = std::make_unique<MirrorManager>(scene.getCoreScene());
    return sceneManager.createCompartment(desc, mainDesc, *mirrorManager);
}

Scene* HardwareAbstraction::coreSceneForActor(const PhCompartment* compartment) const {
    if (!compartment) return &scene.getCoreScene();
    // The type and the owner are checked before the core scene is touched, since another scene's
    // compartment would simulate the actor out of this scene's reach.
    const auto& own = static_cast<const ApiCompartment&>(*compartment);
    if (own.getType() != PhCompartmentType::kRigidBody) {
        PhFoundationReport(PhErrorCode::kInvalidOperation,
                           "Attempt to create actor in non-rigid body type compartment!");
        return nullptr;
    }
    if (&own.getScene() != &scene) {
        PhFoundationReport(PhErrorCode::kInvalidOperation,
                           "Attempt to create actor in a compartment which does not belong to this scene!");
        return nullptr;
    }
    return &own.getCoreScene();
}

void HardwareAbstraction::releaseMirroredObjects() {
    if (mirrorManager) mirrorManager->releaseAll();
}

bool HardwareAbstraction::isSequential() const {
    return scene.getFlags().has(PhSceneFlag::kSequentialCompartments);
}

void HardwareAbstraction::onSimulate() {
    simulateTime = Clock::now();
    // Cleared so that the first fetch after this call sets it anew.
    clientTime.reset();
    sceneManager.expectResults();
}

bool HardwareAbstraction::preStep(float elapsed, const StepClock::Substeps& mainSubsteps) {
    if (!mirrorManager) return false;
    // Regions are brought up to date before velocities are transferred and the compartments start,
    // as these then run at the same time as the main scene.
    sceneManager.applyMirrorCommands();
    mirrorManager->transferVelocities();
    mirrorManager->beginStep(!isSequential());
    sceneManager.startSteps(elapsed, mainSubsteps);
    if (!isSequential()) return true;

    // The main scene's step then sees the new regions, and their copies come a step sooner.
    sceneManager.waitForSteps();
    // Repeated after the wait, because the compartments' steps may have queued new commands.
    sceneManager.applyMirrorCommands();
    mirrorManager->transferVelocities();
    return false;
}

void HardwareAbstraction::runStep() {
    // For a sequential scene the wait has already happened in preStep, so this returns at once and
    // just takes the time.
    sceneManager.waitForSteps();
    stepTime = Clock::now() - simulateTime;
}

void HardwareAbstraction::onFetchResults() {
    // Keeps the first call's time, so polling for results again doesn't lengthen it.
    if (!clientTime) clientTime = Clock::now() - simulateTime;
}

void HardwareAbstraction::finishFetch() {
    // Without a recorded fetch, the client's time falls back to that of the whole step.
    recordTime(profileZones[kClientZone], clientTime.value_or(stepTime));
    recordTime(profileZones[kCpuZone], stepTime);
    recordTime(profileZones[kTotalZone], stepTime);
    sceneManager.swapBuffers();
}

const PhProfileReport* HardwareAbstraction::getProfileZone(uint32_t index) const {
    if (index == kTotalZoneIndex) return &profileZones[kTotalZone];
    // Indices 0 to 5 map directly. 6 gives null, as the total answers to its public index alone.
    return index < kTotalZone ? &profileZones[index] : nullptr;
}

void HardwareAbstraction::setProfileZoneIds(std::span<const uint32_t> ids) {
    // The list ends where its first id comes up again: 3, 5, 3, 7 keeps 3, 5. An empty list is
    // handled apart because begin() + 1 would pass its end.
    const auto end = ids.empty() ? ids.end() : std::find(ids.begin() + 1, ids.end(), ids.front());
    profileZoneIds.assign(ids.begin(), end);
}

}  // namespace ph

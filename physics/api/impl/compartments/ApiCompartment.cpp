/*
 * Puts a compartment's public calls in front of its asynchronous core scene. Settings and timing
 * are held here; the setters change them under the scene's write lock, and startStep turns them
 * into the substeps of the compartment's thread. Results go from none to pending when a simulation
 * is requested, and to fetched once they are delivered. start must succeed before a call that
 * reaches the core scene.
 */
#include "physics/api/impl/compartments/ApiCompartment.h"

#include "physics/api/impl/ApiPhysicsSDK.h"
#include "physics/api/impl/scene/ApiScene.h"

namespace ph {

using enum PhCompartmentFlag;

// Mirror commands are applied directly for a fluid compartment, unless the scene defers fluid
// regions. "Any device" is resolved to the first one here, so getDeviceCode reports a definite
// choice.
ApiCompartment::ApiCompartment(ApiScene& owner, MirrorManager& mirrorManager, const CompartmentDescriptor& desc)
    : scene(owner),
      settings(desc),
      asyncScene(mirrorManager,
                 desc.type == PhCompartmentType::kFluid && !owner.getFlags().has(PhSceneFlag::kDeferFluidRegions)) {
    if (settings.deviceCode == PhDeviceCode::kAnyDevice) settings.deviceCode = PhDeviceCode::kFirstDevice;
}

SceneMode ApiCompartment::getSceneMode() const {
    const bool onCpu = settings.deviceCode == PhDeviceCode::kCpu;
    switch (settings.type) {
        case PhCompartmentType::kFluid: return onCpu ? SceneMode::kCpuFluid : SceneMode::kDeviceFluid;
        case PhCompartmentType::kCloth: return onCpu ? SceneMode::kCpuCloth : SceneMode::kDeviceCloth;
        default: return SceneMode::kRigidBody;
    }
}

// Takes the description by value and replaces what differs from the main scene. The restriction
// comes from the scene's flags if the compartment inherits its settings, otherwise from its own.
bool ApiCompartment::start(SceneDesc mainDesc) {
    mainDesc.mode = getSceneMode();
    mainDesc.restricted = settings.flags.has(kInheritSettings)
                              ? scene.getFlags().has(PhSceneFlag::kRestrictedCompartments)
                              : settings.flags.has(kRestrictedScene);
    mainDesc.staticStructure = PhPruningStructure::kStaticTree;
    mainDesc.broadPhase = PhBroadPhaseKind::kAutomatic;
    if (!asyncScene.start(scene.getSDK().getCoreSDK(), mainDesc, settings.gridHashCellSize)) return false;
    // Must follow the start of the asynchronous scene, which makes the core scene that this
    // reaches.
    applyFlags();
    return true;
}

void ApiCompartment::applyFlags() {
    const bool inherits = settings.flags.has(kInheritSettings);
    // An empty override leaves the choice to the inherited setting; a present one forces
    // continuous collision on or off.
    getCoreScene().overrideContinuousCD(inherits ? std::nullopt
                                                 : std::optional(settings.flags.has(kContinuousCollision)));
}

// The time scale is applied after the substeps are counted, so it changes their length and not
// their number. With a scale of 0.5, three substeps of 0.02 become three of 0.01. An inheriting
// compartment takes the main scene's division and doesn't advance its own clock.
void ApiCompartment::startStep(float elapsed, const StepClock::Substeps& mainSubsteps) {
    const bool inherits = timing.method == PhTimeStepMethod::kInherit;
    const auto [length, count, callTime, carriedTime] =
        inherits ? mainSubsteps : clock.advance(elapsed, timing.maxTimestep, timing.maxIterations, timing.method);
    timing.lastSubstepCount = count;
    const float scale = settings.timeScale;
    asyncScene.startStep({length * scale, count, callTime * scale, carriedTime * scale});
}

bool ApiCompartment::saveToDesc(CompartmentDescriptor& desc) const {
    desc.type = settings.type;
    desc.deviceCode = settings.deviceCode;
    desc.gridHashCellSize = settings.gridHashCellSize;
    desc.gridHashTablePower = settings.gridHashTablePower;
    desc.timeScale = settings.timeScale;
    return true;
}

void ApiCompartment::setFlags(PhCompartmentFlags flags) {
    const WriteLockGuard guard(scene.getWriteMutex(), "setFlags");
    if (!guard || scene.refusesDuringStep()) return;
    if (flags.has(kRestrictedScene) != settings.flags.has(kRestrictedScene)) {
        PhFoundationReport(PhErrorCode::kInvalidParameter,
                           "PH_CF_RESTRICTED_SCENE is immutable and can not be changed.");
    }
    // The restriction keeps its old value whatever was asked, and the other flags still take
    // effect after the report.
    settings.flags = flags.without(kRestrictedScene) | (settings.flags & kRestrictedScene);
    applyFlags();
}

void ApiCompartment::setTimeScale(float scale) {
    const WriteLockGuard guard(scene.getWriteMutex(), "setTimeScale");
    if (!guard) return;
    // Written as a negation so that NaN is refused too. Zero is accepted.
    if (!(scale >= 0)) return PhFoundationReport(PhErrorCode::kInvalidParameter, "The time scale must be nonnegative!");
    settings.timeScale = scale;
}

void ApiCompartment::setTiming(float maxTimestep, uint32_t maxIterations, PhTimeStepMethod method) {
    if (const WriteLockGuard guard{scene.getWriteMutex(), "setTiming"}) {
        // The substep count is a result of stepping, not a setting, so it is carried over.
        timing = {maxTimestep, maxIterations, method, timing.lastSubstepCount};
    }
}

PhSceneTiming ApiCompartment::getTiming() const {
    return timing.method == PhTimeStepMethod::kInherit ? scene.getTiming() : timing;
}

// Before the first simulation this gives false at once, even when asked to block.
bool ApiCompartment::checkResults(bool block) {
    return results != Results::kNone && scene.hasFinishedStepping(block);
}

bool ApiCompartment::fetchResults(bool block) {
    // Nothing pending counts as success, so repeated fetches deliver the results once.
    if (results != Results::kPending) return true;
    if (!checkResults(block)) return false;
    // A failed delivery leaves the results pending, and a later call can try again.
    if (!scene.deliverCompartmentResults(getCoreScene(), settings.flags.has(kSleepNotification))) return false;
    results = Results::kFetched;
    return true;
}

}  // namespace ph

// How a scene is stepped, and how the results of a step reach its user.

#include "physics/api/actors/PhActor.h"
#include "physics/api/impl/ApiPhysicsSDK.h"
#include "physics/api/impl/compartments/HardwareAbstraction.h"
#include "physics/api/impl/scene/ApiScene.h"

namespace ph {
namespace {

// Takes a scene through one step at a time and hands its results to the user. `simulate` leaves
// the idle state and runs the step, on the simulation thread if there is one, otherwise within the
// call. The step sets one event when the main scene is done and another when everything is.
// `fetchResults` waits for or polls these events, delivers the results once, and returns to idle
// only when asked for `kAllFinished`, so each `simulate` needs such a fetch before the next.
// `isStepping` and `stepState` let other methods refuse calls from callbacks.
bool reportReentryIf(bool isInCallback) {
    if (isInCallback) {
        PhFoundationReport(PhErrorCode::kInvalidOperation,
                           "Reentry check: You may not call this API method from a callback!");
    }
    return isInCallback;
}

}  // namespace

bool ApiScene::refusesDuringStep() const {
    // Callers hold the write lock, which the step holds as long as the flag is set, so a set flag
    // means that the call comes from within the step.
    return reportReentryIf(isStepping);
}

bool ApiScene::refusesReentry() const {
    // Joint breaks are reported while results are delivered, when `isStepping` is already false,
    // so they need a test of their own.
    return reportReentryIf(isStepping || joints.isReportingBreak());
}

bool ApiScene::refusesRelease() {
    // Without the lock, the step is another thread's, and the caller is none of its callbacks.
    const std::unique_lock lock(writeMutex, std::try_to_lock);
    // Delivery happens after the step has given up the write lock, so it is recognised by the step
    // state instead. Query reports depend on neither and are asked for by thread.
    return reportReentryIf((lock && isStepping) || stepState == StepState::kDelivering ||
                           core->getQueries().isReportingOnThisThread());
}

void ApiScene::simulate(float elapsed) {
    // The negated comparison also catches NaN. Zero is accepted, and infinity passes here, which
    // is why the next line tests for it.
    if (!(elapsed >= 0)) return reportRefusal("Scene", "simulate", "The elapsed time must be non-negative!");
    if (!std::isfinite(elapsed)) return reportRefusal("Scene", "simulate", "The elapsed time must be finite!");
    // Also refuses in `kDelivered`: after a fetch of the rigid bodies alone, the step still has to
    // be closed by a fetch of `kAllFinished`.
    if (stepState != StepState::kIdle)
        return reportRefusal("Scene", "simulate",
                             "Simulation is still processing last simulate call, you should call fetchResults()!");

    hardware->onSimulate();
    resetPollForWork();
    // Done on the caller's thread, before the step can start on another.
    forceFields.getKernelCopies().refreshAll();
    ++simulateCount;
    // Set before the step starts, since `stepCoreScenes` reads it, possibly at once on the other
    // thread.
    elapsedTime = elapsed;
    stepState = StepState::kResultsPending;
    // Without a simulation thread the step is over when this call returns, and both events are
    // already set.
    if (simulationThread)
        simulationThread->startStep();
    else
        runStep();
}

void ApiScene::runStep() {
    {
        // Created unlocked, so that the flag can leave it so. The mutex is the SDK's: scenes
        // without `kNoStepMutex` step one after another.
        std::unique_lock stepLock(sdk.getStepMutex(), std::defer_lock);
        if (!settings.flags.has(PhSceneFlag::kNoStepMutex)) stepLock.lock();
        // Taken after the step mutex, so this scene stays writable while it waits for another
        // scene's step.
        const std::scoped_lock writeLock(writeMutex);

        // Set and cleared under the write lock; the refusal checks depend on that.
        isStepping = true;
        stepCoreScenes();
        isStepping = false;
    }
    // Only now, so that the callbacks of `fetchResults` find the scene writable.
    rigidBodiesFinished.set();
    // Not with the fetch: the thread that is to fetch may be serving this step until it ends.
    scheduler.endStep();
    // A waiting fetch may go on at once and let the next `simulate` call `beginStep`, so `endStep`
    // must already have run.
    stepFinished.set();
}

void ApiScene::stepCoreScenes() {
    // The split of the elapsed time is kept in a member because `getTiming` reports its count
    // after the step.
    lastSubsteps = clock.advance(elapsedTime, settings.maxTimestep, settings.maxIterations, settings.timeStepMethod);
    forceFields.refreshVolumes();
    // The compartments are prepared from the same split before the main scene runs; the result
    // decides below whether its results may be fetched early.
    const bool compartmentsAreStepping = hardware->preStep(elapsedTime, lastSubsteps);

    core->setTimestep(lastSubsteps.length);
    core->runSubsteps(lastSubsteps.count, lastSubsteps.callTime, lastSubsteps.carriedTime,
                      [this] { forceFields.executeAnew(*core); });
    // Belongs between the substeps and the `execute` calls for the main scene and, later, the
    // compartments.
    forceFields.refreshBounds();
    forceFields.execute(*core);
    // The rest of the step leaves the main scene alone, so its results can be fetched meanwhile.
    if (compartmentsAreStepping) rigidBodiesFinished.set();

    hardware->runStep();
    // Starts at 1 because the main scene, element 0, has had its turn above.
    for (const Scene* compartmentScene : getCoreScenes().subspan(1)) forceFields.execute(*compartmentScene);
}

bool ApiScene::checkResults(PhSimulationStatuses status, bool block) {
    // Either flag is enough; `hasFinishedStepping` passes only one.
    const bool isKnownStatus = status.has({PhSimulationStatus::kAllFinished, PhSimulationStatus::kRigidBodiesFinished});
    // An idle scene must return before the wait: its events are reset, and with no step under way
    // nothing would set them.
    if (stepState == StepState::kIdle || !isKnownStatus) return false;
    // If both flags are given, `kAllFinished` decides and the wait is for the whole step.
    PhSyncEvent& finished = status.has(PhSimulationStatus::kAllFinished) ? stepFinished : rigidBodiesFinished;
    if (block) finished.wait();
    return finished.isSet();
}

bool ApiScene::hasFinishedStepping(bool block) {
    // Idle counts as finished here, whereas `checkResults` answers false for it.
    return stepState == StepState::kIdle || checkResults(PhSimulationStatus::kAllFinished, block);
}

bool ApiScene::fetchResults(PhSimulationStatuses status, bool block, uint32_t* errorState) {
    // Only reports; the call goes on and returns false further down. Without a simulation thread
    // an idle scene gives false with no report.
    if (simulationThread && stepState == StepState::kIdle)
        reportRefusal("Scene", "fetchResults", "simulate() was not called or aborted");
    if (status.has(PhSimulationStatus::kAllFinished)) hardware->onFetchResults();
    // A callback must not end the step whose results it is being given.
    if (stepState == StepState::kDelivering || !checkResults(status, block)) return false;

    // Skipped in `kDelivered`, so a fetch of the rigid bodies followed by one of everything fires
    // the callbacks once. The second fetch then leaves `errorState` unwritten.
    if (stepState == StepState::kResultsPending) {
        stepState = StepState::kDelivering;
        const uint32_t firstError = deliverResults(*core, true);
        if (errorState) *errorState = firstError;
        // Built after the delivery, which has synced the results by then.
        if (settings.flags.has(PhSceneFlag::kActiveTransforms))
            core->buildActiveTransforms([](const PhActor& actor) { return actor.userData; });
        stepState = StepState::kDelivered;
    }
    // A fetch of the rigid bodies alone stops short of this and leaves the state at `kDelivered`.
    if (status.has(PhSimulationStatus::kAllFinished)) {
        hardware->finishFetch();
        stepState = StepState::kIdle;
        // Otherwise the next step would look finished as soon as it had begun.
        rigidBodiesFinished.reset();
        stepFinished.reset();
    }
    return true;
}

bool ApiScene::deliverCompartmentResults(Scene& coreScene, bool notifySleep) {
    // A callback of one delivery cannot start another.
    if (stepState == StepState::kDelivering) return false;
    // The state is put back afterwards, not advanced, so delivering a compartment neither ends the
    // main scene's step nor marks its results as delivered.
    const StepState former = std::exchange(stepState, StepState::kDelivering);
    deliverResults(coreScene, notifySleep);
    stepState = former;
    return true;
}

uint32_t ApiScene::deliverResults(Scene& coreScene, bool notifySleep) {
    // The order matters: the sleep and wake callbacks come last, when the results have been
    // synced.
    joints.fireJointBreaks(coreScene, settings.userNotify);
    coreScene.deliverReports();
    const uint32_t firstError = coreScene.syncResults();
    fireSleepWake(coreScene, notifySleep);
    return firstError;
}

void ApiScene::fireSleepWake(Scene& coreScene, bool notify) {
    // Evaluated anew before each callback, as the list is refilled in between and the first
    // callback may have changed `userNotify`. An empty list gives no call.
    const auto isWanted = [&] { return notify && settings.userNotify && !notifiedActors.empty(); };
    // The second list is read after the first callback, which may have released some of its actors.
    coreScene.getSleptActors(notifiedActors);
    if (isWanted()) settings.userNotify->actorsSleeping(notifiedActors);
    coreScene.getWokenActors(notifiedActors);
    if (isWanted()) settings.userNotify->actorsWoken(notifiedActors);
    // Cleared even if nobody was notified, so that old entries do not turn up in the next
    // delivery.
    coreScene.clearActivityLists();
}

void ApiScene::flushPending() {
    const WriteLockGuard guard(writeMutex, "flushPending");
    if (!guard || refusesReentry()) return;
    clock.dropCarriedTime();
    core->releaseDeferred();
}

void ApiScene::flushCoreScene() {}

bool ApiScene::isWritable() {
    // The temporary lock is gone when the call returns, so the answer holds only for that moment.
    return std::unique_lock(writeMutex, std::try_to_lock).owns_lock();
}

void ApiScene::setTiming(float maxTimestep, uint32_t maxIterations, PhTimeStepMethod method) {
    const WriteLockGuard guard(writeMutex, "setTiming");
    if (!guard) return;
    // Tested before anything is stored, so a refused call leaves all three settings as they were.
    if (method == PhTimeStepMethod::kInherit)
        return reportRefusal("Scene", "setTiming", "PH_TIMESTEP_INHERIT is only legal for compartments!");
    settings.maxTimestep = maxTimestep;
    settings.maxIterations = maxIterations;
    settings.timeStepMethod = method;
}

PhSceneTiming ApiScene::getTiming() const {
    // The last value is no setting but the number of substeps in the latest step.
    return {settings.maxTimestep, settings.maxIterations, settings.timeStepMethod, lastSubsteps.count};
}

void ApiScene::setSolverBatchSize(uint32_t bodies) {
    const WriteLockGuard guard(writeMutex, "setSolverBatchSize");
    // Without `kParallelStep` the call is ignored silently, and the getter keeps giving the former
    // value.
    if (guard && settings.flags.has(PhSceneFlag::kParallelStep)) {
        settings.solverBatchSize = bodies;
        core->setSolverBatchSize(bodies);
    }
}

uint32_t ApiScene::getSolverBatchSize() const {
    return settings.solverBatchSize;
}

void ApiScene::setDynamicTreeRebuildRateHint(uint32_t steps) {
    const WriteLockGuard guard(writeMutex, "setDynamicTreeRebuildRateHint");
    if (!guard) return;
    // Too small a value is refused, not raised to the minimum.
    if (steps < SceneDescriptor::kLeastRebuildRateHint) {
        return reportRefusal("Scene", "setDynamicTreeRebuildRateHint()", "Param has to be >= 5!");
    }
    settings.dynamicTreeRebuildRateHint = steps;
    core->getQueries().setDynamicTreeRebuildRateHint(steps);
}

std::span<const PhActiveTransform> ApiScene::getActiveTransforms() const {
    // Rebuilt by `fetchResults`, and only with `kActiveTransforms` set.
    return core->getActiveTransforms();
}

bool ApiScene::mayPoll(PhThreadWait wait, const char* operation) const {
    const char* fault = nullptr;
    // Wait types from `kUntilShutdown` upwards are refused. Of two faults, only this one is
    // reported.
    if (wait >= PhThreadWait::kUntilShutdown)
        fault = "an invalid wait type";
    else if (settings.customScheduler)
        fault = "a custom scheduler set";
    if (fault) PhFoundationReport(PhErrorCode::kInvalidParameter, "%s() called with %s", operation, fault);
    return !fault;
}

PhThreadPollResult ApiScene::pollForWork(PhThreadWait wait) {
    // A refused poll looks to the caller like one that found no work.
    return mayPoll(wait, "pollForWork") ? scheduler.pollForWork(wait) : PhThreadPollResult::kNoWork;
}

PhThreadPollResult ApiScene::pollForBackgroundWork(PhThreadWait wait) {
    return mayPoll(wait, "pollForBackgroundWork") ? scheduler.pollForBackgroundWork(wait) : PhThreadPollResult::kNoWork;
}

void ApiScene::resetPollForWork() {
    // `simulate` calls this itself at the start of each step.
    scheduler.beginStep();
}

void ApiScene::shutdownWorkerThreads() {
    scheduler.shutdown();
}

void ApiScene::setUserNotify(PhUserNotify* callback) {
    // Kept in the settings alone, where the delivery reads it, so there is nothing to copy to the
    // core.
    if (const WriteLockGuard guard{writeMutex, "setUserNotify"}) settings.userNotify = callback;
}

PhUserNotify* ApiScene::getUserNotify() const {
    return settings.userNotify;
}

// Takes both places that hold the pointer by reference, so one call changes them together: the
// core's copy and the one in the settings that the getter returns.
template <class Callback>
void ApiScene::setCallback(const char* caller, Callback*& inCore, Callback*& inSettings, Callback* callback) {
    const WriteLockGuard guard{writeMutex, caller};
    if (!guard) return;
    inCore = inSettings = callback;
    // Must follow the assignment, so that the new pointer is the one copied.
    getSceneManager().copyCallbacks();
}

void ApiScene::setUserContactModify(PhUserContactModify* callback) {
    setCallback("setUserContactModify", core->getCallbacks().contactModify, settings.userContactModify, callback);
}

PhUserContactModify* ApiScene::getUserContactModify() const {
    return settings.userContactModify;
}

void ApiScene::setUserTriggerReport(PhUserTriggerReport* callback) {
    setCallback("setUserTriggerReport", core->getCallbacks().triggerReport, settings.userTriggerReport, callback);
}

PhUserTriggerReport* ApiScene::getUserTriggerReport() const {
    return settings.userTriggerReport;
}

void ApiScene::setUserContactReport(PhUserContactReport* callback) {
    setCallback("setUserContactReport", core->getCallbacks().contactReport, settings.userContactReport, callback);
}

PhUserContactReport* ApiScene::getUserContactReport() const {
    return settings.userContactReport;
}

void ApiScene::setUserActorPairFiltering(PhUserActorPairFiltering* callback) {
    setCallback("setUserActorPairFiltering", core->getCallbacks().actorPairFiltering, settings.userActorPairFiltering,
                callback);
}

PhUserActorPairFiltering* ApiScene::getUserActorPairFiltering() const {
    return settings.userActorPairFiltering;
}

}  // namespace ph

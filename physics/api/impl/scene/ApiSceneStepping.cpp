// How a scene is stepped, and how the results of a step reach its user.

#include "physics/api/actors/PhActor.h"
#include "physics/api/impl/ApiPhysicsSDK.h"
#include "physics/api/impl/scene/ApiScene.h"

namespace ph {
namespace {

bool reportReentryIf(bool isInCallback) {
    if (isInCallback) {
        PhFoundationReport(PhErrorCode::kInvalidOperation,
                           "Reentry check: You may not call this API method from a callback!");
    }
    return isInCallback;
}

}  // namespace

bool ApiScene::refusesDuringStep() const {
    return reportReentryIf(isStepping);
}

bool ApiScene::refusesReentry() const {
    return reportReentryIf(isStepping || joints.isReportingBreak());
}

bool ApiScene::refusesRelease() {
    // Without the lock, the step is another thread's, and the caller is none of its callbacks.
    const std::unique_lock lock(writeMutex, std::try_to_lock);
    return reportReentryIf((lock && isStepping) || stepState == StepState::kDelivering ||
                           core->getQueries().isReportingOnThisThread());
}

void ApiScene::simulate(float elapsed) {
    if (!(elapsed >= 0)) return reportRefusal("Scene", "simulate", "The elapsed time must be non-negative!");
    if (stepState != StepState::kIdle)
        return reportRefusal("Scene", "simulate",
                             "Simulation is still processing last simulate call, you should call fetchResults()!");

    resetPollForWork();
    forceFields.getKernelCopies().refreshAll();
    ++simulateCount;
    elapsedTime = elapsed;
    stepState = StepState::kResultsPending;
    if (simulationThread)
        simulationThread->startStep();
    else
        runStep();
}

void ApiScene::runStep() {
    {
        std::unique_lock stepLock(sdk.getStepMutex(), std::defer_lock);
        if (!settings.flags.has(PhSceneFlag::kNoStepMutex)) stepLock.lock();
        const std::scoped_lock writeLock(writeMutex);

        lastSubsteps =
            clock.advance(elapsedTime, settings.maxTimestep, settings.maxIterations, settings.timeStepMethod);
        core->setTimestep(lastSubsteps.length);
        isStepping = true;
        forceFields.refreshVolumes();
        core->runSubsteps(lastSubsteps.count);
        // Without a substep, the bodies have not used up the forces that they were given last time.
        if (lastSubsteps.count != 0 && lastSubsteps.length != 0) forceFields.execute();
        isStepping = false;
    }
    // Only now, so that the callbacks of `fetchResults` find the scene writable.
    stepFinished.set();
}

bool ApiScene::checkResults(PhSimulationStatuses status, bool block) {
    const bool isKnownStatus = status.has({PhSimulationStatus::kAllFinished, PhSimulationStatus::kRigidBodiesFinished});
    if (stepState == StepState::kIdle || !isKnownStatus) return false;
    if (block) stepFinished.wait();
    return stepFinished.isSet();
}

bool ApiScene::fetchResults(PhSimulationStatuses status, bool block, uint32_t* errorState) {
    if (simulationThread && stepState == StepState::kIdle)
        reportRefusal("Scene", "fetchResults", "simulate() was not called or aborted");
    // A callback must not end the step whose results it is being given.
    if (stepState == StepState::kDelivering || !checkResults(status, block)) return false;

    if (stepState == StepState::kResultsPending) {
        stepState = StepState::kDelivering;
        deliverResults(errorState);
        stepState = StepState::kDelivered;
    }
    if (status.has(PhSimulationStatus::kAllFinished)) {
        stepState = StepState::kIdle;
        stepFinished.reset();
        scheduler.endStep();
    }
    return true;
}

void ApiScene::deliverResults(uint32_t* errorState) {
    joints.fireJointBreaks(*core, settings.userNotify);
    core->deliverReports();
    const uint32_t firstError = core->syncResults();
    if (errorState) *errorState = firstError;
    fireSleepWake();
    if (settings.flags.has(PhSceneFlag::kActiveTransforms))
        core->buildActiveTransforms([](const PhActor& actor) { return actor.userData; });
}

void ApiScene::fireSleepWake() {
    // The second list is read after the first callback, which may have released some of its actors.
    core->getSleptActors(notifiedActors);
    if (settings.userNotify && !notifiedActors.empty()) settings.userNotify->actorsSleeping(notifiedActors);
    core->getWokenActors(notifiedActors);
    if (settings.userNotify && !notifiedActors.empty()) settings.userNotify->actorsWoken(notifiedActors);
    core->clearActivityLists();
}

void ApiScene::flushPending() {
    const WriteLockGuard guard(writeMutex, "flushPending");
    if (!guard || refusesReentry()) return;
    clock.dropCarriedTime();
    core->releaseDeferred();
}

void ApiScene::flushCoreScene() {}

const PhProfileData* ApiScene::readProfileData(bool) {
    const WriteLockGuard guard(writeMutex, "readProfileData");
    return nullptr;
}

bool ApiScene::isWritable() {
    return std::unique_lock(writeMutex, std::try_to_lock).owns_lock();
}

void ApiScene::setTiming(float maxTimestep, uint32_t maxIterations, PhTimeStepMethod method) {
    const WriteLockGuard guard(writeMutex, "setTiming");
    if (!guard) return;
    if (method == PhTimeStepMethod::kInherit)
        return reportRefusal("Scene", "setTiming", "PH_TIMESTEP_INHERIT is only legal for compartments!");
    settings.maxTimestep = maxTimestep;
    settings.maxIterations = maxIterations;
    settings.timeStepMethod = method;
}

PhSceneTiming ApiScene::getTiming() const {
    return {settings.maxTimestep, settings.maxIterations, settings.timeStepMethod, lastSubsteps.count};
}

void ApiScene::setSolverBatchSize(uint32_t bodies) {
    const WriteLockGuard guard(writeMutex, "setSolverBatchSize");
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
    if (steps < SceneDescriptor::kLeastRebuildRateHint) {
        return reportRefusal("Scene", "setDynamicTreeRebuildRateHint()", "Param has to be >= 5!");
    }
    settings.dynamicTreeRebuildRateHint = steps;
    core->getQueries().setDynamicTreeRebuildRateHint(steps);
}

std::span<const PhActiveTransform> ApiScene::getActiveTransforms() const {
    return core->getActiveTransforms();
}

bool ApiScene::mayPoll(PhThreadWait wait, const char* operation) const {
    const char* fault = nullptr;
    if (wait >= PhThreadWait::kUntilShutdown)
        fault = "an invalid wait type";
    else if (settings.customScheduler)
        fault = "a custom scheduler set";
    if (fault) PhFoundationReport(PhErrorCode::kInvalidParameter, "%s() called with %s", operation, fault);
    return !fault;
}

PhThreadPollResult ApiScene::pollForWork(PhThreadWait wait) {
    return mayPoll(wait, "pollForWork") ? scheduler.pollForWork(wait) : PhThreadPollResult::kNoWork;
}

PhThreadPollResult ApiScene::pollForBackgroundWork(PhThreadWait wait) {
    return mayPoll(wait, "pollForBackgroundWork") ? scheduler.pollForBackgroundWork(wait) : PhThreadPollResult::kNoWork;
}

void ApiScene::resetPollForWork() {
    scheduler.beginStep();
}

void ApiScene::shutdownWorkerThreads() {
    scheduler.shutdown();
}

void ApiScene::setUserNotify(PhUserNotify* callback) {
    if (const WriteLockGuard guard{writeMutex, "setUserNotify"}) settings.userNotify = callback;
}

PhUserNotify* ApiScene::getUserNotify() const {
    return settings.userNotify;
}

void ApiScene::setUserContactModify(PhUserContactModify* callback) {
    if (const WriteLockGuard guard{writeMutex, "setUserContactModify"})
        core->getCallbacks().contactModify = settings.userContactModify = callback;
}

PhUserContactModify* ApiScene::getUserContactModify() const {
    return settings.userContactModify;
}

void ApiScene::setUserTriggerReport(PhUserTriggerReport* callback) {
    if (const WriteLockGuard guard{writeMutex, "setUserTriggerReport"})
        core->getCallbacks().triggerReport = settings.userTriggerReport = callback;
}

PhUserTriggerReport* ApiScene::getUserTriggerReport() const {
    return settings.userTriggerReport;
}

void ApiScene::setUserContactReport(PhUserContactReport* callback) {
    if (const WriteLockGuard guard{writeMutex, "setUserContactReport"})
        core->getCallbacks().contactReport = settings.userContactReport = callback;
}

PhUserContactReport* ApiScene::getUserContactReport() const {
    return settings.userContactReport;
}

void ApiScene::setUserActorPairFiltering(PhUserActorPairFiltering* callback) {
    if (const WriteLockGuard guard{writeMutex, "setUserActorPairFiltering"})
        core->getCallbacks().actorPairFiltering = settings.userActorPairFiltering = callback;
}

PhUserActorPairFiltering* ApiScene::getUserActorPairFiltering() const {
    return settings.userActorPairFiltering;
}

}  // namespace ph

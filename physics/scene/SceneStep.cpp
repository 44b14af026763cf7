// How a scene advances in time.

#include <atomic>

#include "physics/foundation/Report.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/Scene.h"
#include "physics/scene/ccd/CCDContext.h"
#include "physics/scene/ccd/SweptMotion.h"
#include "physics/scene/pairs/BroadPhaseBridge.h"
#include "physics/scene/pairs/NPhaseCore.h"

namespace ph {
namespace {

// Advances a scene by a number of substeps. A call first applies changed parameters and weighs the
// user's forces; each substep then sends what was changed, finds close shapes and awake bodies,
// generates contacts, solves the motion and finally treats joints, fast bodies and contact
// reports. The low-level layer works in tasks, and finishTask waits for each before its results
// are read. During a substep shapes stand at their step poses, which syncResults publishes later.
// The mask keeps the substep number within 31 bits, so that it is never negative as a signed
// number.
constexpr uint32_t kStampMask = 0x7FFFFFFF;

void drawActor(DebugGeometryBuffer& buffer, const RbActor& actor) {
    constexpr uint32_t kShapeBoundsColor = 0xFFFFFF00;
    constexpr uint32_t kCompoundBoundsColor = 0xFFFF00FF;

    if (actor.isMirrorCopy()) return;
    bool anyVisible = false;
    for (const auto& shape : actor.getShapes()) {
        if (!shape->getFlags().has(PhShapeFlag::kVisualization)) continue;
        anyVisible = true;
        shape->visualize(buffer);
        if (sdkParameters.isOn(PhParameter::kVisualizeShapeBounds)) {
            buffer.addAABB(shape->getWorldBounds(), kShapeBoundsColor);
        }
    }
    // With a single shape, the compound box would only repeat the box of that shape.
    if (anyVisible && actor.getNbShapes() > 1 && sdkParameters.isOn(PhParameter::kVisualizeCompoundBounds)) {
        buffer.addAABB(actor.getWorldBounds(), kCompoundBoundsColor);
    }
}

}  // namespace

void Scene::setTimestep(float seconds) {
    timestep = seconds;
    // Between steps, reports still turn the last impulses into forces with it.
    if (seconds != 0) inverseTimestep = 1 / seconds;
}

void Scene::runSubsteps(uint32_t count, float callTime, float carriedTime, FunctionRef<void()> betweenSubsteps) {
    const bool hasSolver = mode == SceneMode::kMain || mode == SceneMode::kRigidBody;
    // Scenes of other modes only destroy what was released. Their substepCount is not touched, so
    // hasAdvanced stays false.
    if (!hasSolver) return releaseDeferred();

    substepCount = count;
    refreshParameters();
    // Forces are weighed once per call, not per substep, and the list is then emptied for the next
    // call.
    for (Body* body : pushedBodies.all()) body->weighForces(callTime);
    pushedBodies.clear();
    // Frames seldom fit the substeps. A platform that went a whole frame's way in each would jerk the bodies on it.
    constexpr float kLeastShare = 1e-4f;
    // For a timestep of 0.02 s the limit is 0.000002 s. A smaller remainder, or a negative one,
    // counts as none.
    if (carriedTime < kLeastShare * timestep) carriedTime = 0;
    for (uint32_t index = 0; index < count && timestep != 0; ++index) {
        if (index != 0) betweenSubsteps();
        // With 4 substeps of 0.02 s, inverseCallTime is 50 / 4 = 12.5, one over the 0.08 s that
        // they cover together. The count cannot be 0 inside the loop.
        runSubstep({.dt = timestep,
                    .inverseCallTime = inverseTimestep / static_cast<float>(count),
                    .carriedTime = carriedTime,
                    .isFirst = index == 0,
                    .isLast = index + 1 == count});
    }
    totalSubsteps += count;
    visualize();
}

void Scene::dropFieldForces() {
    for (Body* body : forcedBodies.all()) body->dropFieldForce();
}

void Scene::refreshParameters() {
    // The stored count is empty at first, and again after overrideContinuousCD changes the wish,
    // so the parameters are then applied even if the table has not changed.
    if (appliedParameters == sdkParameters.getChangeCount()) return;
    appliedParameters = sdkParameters.getChangeCount();
    // Stays set until a substep uses it up, so a call with no substeps does not lose the refresh.
    refreshAllPairs = true;
    refreshContinuousCollision();
    DynDynamicsSetFloat(fwScene.getContext(), DynDynamicsProperty::kBounceThreshold,
                        sdkParameters[PhParameter::kBounceThreshold]);
}

void Scene::setContinuousCD(bool on) {
    // Returning early also keeps the existing context, which would otherwise be replaced by a
    // fresh one.
    if (on == usesContinuousCollision()) return;
    const std::lock_guard guard(mutex);
    ccdContext = on ? std::make_unique<CCDContext>() : nullptr;
    // Switching on has to prepare all existing shapes, as createShape skips this while detection
    // is off. Switching off puts the swept motions to rest instead.
    for (FwActor* listed : fwScene.getActors()) {
        auto& actor = static_cast<RbActor&>(*listed);
        if (on) {
            for (const auto& shape : actor.getShapes()) CCDContext::prepareShape(*shape);
        } else if (const Body* body = actor.getBody(); body != nullptr && body->getSweptMotion() != nullptr) {
            body->getSweptMotion()->rest();
        }
    }
}

void Scene::overrideContinuousCD(std::optional<bool> wanted) {
    if (std::exchange(continuousCollisionWish, wanted) != wanted) appliedParameters.reset();
}

void Scene::refreshContinuousCollision() {
    const bool wanted = continuousCollisionWish.value_or(sdkParameters.isOn(PhParameter::kContinuousCollision));
    setContinuousCD(wanted && !restricted);
    if (wanted && restricted) {
        PhFoundationReport(PhErrorCode::kWarning,
                           "Scene is restricted. Continuous Collision Detection disabled for this scene!");
    }
}

void Scene::runSubstep(const SubstepTime& time) {
    // Held to the end of the substep, so that queries from other threads wait and never see it
    // half done.
    const std::lock_guard guard(mutex);
    const PoseViewScope view(*this, PoseView::kStep);
    const DynHandle context = fwScene.getContext();
    simulatedTime += time.dt;

    // What the user changed.
    releaseDeferred();
    effectors.update(time.dt);
    sendMovedBodies(time);
    refreshAllPairs |= pairFilter.takeRulesChanged();
    // The exchange clears the flag, so that the full refresh happens in one substep and not in
    // every later one.
    nphaseCore->processDirtyInteractions(std::exchange(refreshAllPairs, false));

    // Which shapes are close, and which bodies are awake. Islands fall asleep only at the start of a call.
    runBroadPhase();
    fwScene.buildIslands(!time.isFirst);
    stats.activeActors.set(static_cast<int32_t>(fwScene.getActiveActors().size()));
    // Needs the islands built just above, because it asks which bodies share one.
    processWakePairs();

    // Triggers and contacts.
    wheels.startStep(time.dt);
    nphaseCore->runNarrowPhase();
    sendForces(time);
    DynContextSetGravity(context, gravity);
    finishTask(DynContextUpdateManagers(context), "Manager");
    nphaseCore->processContacts();
    wheels.updateConstraints(time.dt);

    // Motion. The joints come only now, when no callback can wake or change their bodies any more.
    joints.updateLowLevel();
    finishTask(DynDynamicsUpdate(context, time.dt), "Dynamics");
    afterDynamics(time);
    joints.project();
    if (usesContinuousCollision()) runContinuousCollision();
    joints.checkBreaks();

    nphaseCore->fireContactReports();
    pageUpdates.afterSubstep();
    // Adding as unsigned avoids signed overflow: 0x7FFFFFFF plus 1 is 0x80000000, which the mask
    // turns into 0.
    stepStamp = static_cast<int32_t>((static_cast<uint32_t>(stepStamp) + 1) & kStampMask);
}

void Scene::sendMovedBodies(const SubstepTime& time) {
    for (Body* body : movedBodies.all()) {
        // The target comes first, so that the pose and velocity sent next already reflect it.
        body->applyKinematicTarget(time);
        body->sendPoseAndVelocity();
    }
    movedBodies.clear();
}

void Scene::flushBroadPhase() {
    const std::lock_guard guard(mutex);
    const PoseViewScope view(*this, PoseView::kStep);
    releaseDeferred();
    // No time passes here, so kinematic targets are not applied. The list is kept, and the next
    // substep sends these bodies again.
    for (Body* body : movedBodies.all()) body->sendPoseAndVelocity();
    runBroadPhase();
}

void Scene::runBroadPhase() {
    broadPhase->prepare();
    // The wait inside finishTask is what allows the bridge to read the results on the next line.
    finishTask(DynBroadPhaseUpdate(fwScene.getContext()), "BroadPhase");
    broadPhase->finish();
    pageUpdates.afterBroadPhase();
}

void Scene::processWakePairs() {
    for (const auto [a, b] : wakePairs) {
        const bool bothAsleep = !a->isActive() && !b->isActive();
        if (bothAsleep) continue;
        // A body that has lost its support is awake as long as that is near, but does not fall by itself.
        const bool areNear = fwScene.shareIsland(*a, *b);
        for (Body* body : {a, b}) {
            // Bodies in separate islands are both woken. Within one island, only a body whose atom
            // is marked as left is.
            if (!areNear || DynAtomWasLeft(body->getAtom())) body->wakeIfDynamic();
        }
    }
    wakePairs.clear();
}

void Scene::sendForces(const SubstepTime& time) {
    // Ranges may run on different threads, so the list must not change during the visit. Bodies
    // are taken off it afterwards.
    const auto sendToRange = [&](uint32_t first, uint32_t end) {
        for (Body* body : forcedBodies.all().subspan(first, end - first)) {
            if (body->isActive() && !body->isKinematic()) body->sendForces(time);
        }
    };
    DynContextVisitRanges(fwScene.getContext(), forcedBodies.size(), sendToRange);

    // A body without other forces than gravity keeps its acceleration. A sleeper is listed again when it wakes.
    for (uint32_t i = forcedBodies.size(); i-- > 0;) {
        // Walking backwards keeps the removal sound: whatever moves into the freed place has
        // already been looked at. With an empty list the loop does not start, so the unsigned
        // index cannot be used after wrapping.
        Body& body = *forcedBodies.all()[i];
        if (!body.isActive() || body.isKinematic() || !body.sentForces) forcedBodies.remove(body);
    }
}

void Scene::afterDynamics(const SubstepTime& time) {
    const std::span<FwActor* const> actors = fwScene.getActiveActors();
    // Atomic because several ranges may set it at the same time.
    std::atomic<bool> someNeedScene = false;
    const auto finishRange = [&](uint32_t first, uint32_t end) {
        const auto prefetchAtom = [](const Body& body) { DynAtomPrefetchState(body.getAtom()); };
        forEachBody(actors.subspan(first, end - first), prefetchAtom, [&](Body& body) {
            if (body.stepsAlone()) {
                body.afterIntegration(time);
            } else {
                someNeedScene = true;
            }
        });
    };
    DynContextVisitRanges(fwScene.getContext(), static_cast<uint32_t>(actors.size()), finishRange);
    // Bodies that do not step alone are finished here one after another, outside the ranges. If
    // there are none, an empty span saves the second walk.
    for (FwActor* actor : someNeedScene ? actors : std::span<FwActor* const>()) {
        auto& body = static_cast<Body&>(*actor);
        if (!body.stepsAlone()) body.afterIntegration(time);
    }
    nphaseCore->readTouchChanges();
    nphaseCore->readForceThresholds();
}

// The first broad phase of the substep could not know how far the bodies would get.
void Scene::runContinuousCollision() {
    for (FwActor* actor : fwScene.getActiveActors()) {
        if (SweptMotion* motion = static_cast<Body*>(actor)->getSweptMotion()) motion->prepareCCDMotion();
    }
    // The islands were built before the motion, so a sleeper that a fast body reaches only now has
    // to be woken by the new overlap. The setting is taken back at once, or the ordinary broad
    // phase of the next substep would wake bodies too.
    nphaseCore->setWakeOnNewOverlap(true);
    runBroadPhase();
    nphaseCore->setWakeOnNewOverlap(false);
    nphaseCore->runCCDPairs(*ccdContext);
}

void Scene::finishTask(DynHandle task, const char* name) {
    const DynTaskState state = DynTaskWait(task);
    DynTaskRelease(task);
    if (state == DynTaskState::kSucceeded) return;

    const auto code = static_cast<int>(state);
    PhFoundationReport(PhErrorCode::kInternalError, "%s update task did not succeed. Error code: %i.", name, code);
    // Later failures are reported but do not replace the first. The substep carries on after a
    // failure.
    if (firstTaskError == 0) firstTaskError = code;
}

bool Scene::isWithinSleepRequestWindow(int32_t requestStamp) const {
    // The mask makes the difference right across the wrap. From a request at 0x7FFFFFFF to a stamp
    // of 2 it gives 3, which lies within a call of 4 substeps but not within one of 2.
    return (static_cast<uint32_t>(stepStamp - requestStamp) & kStampMask) <= substepCount;
}

void Scene::visualize() {
    // Cleared before the check, so that switching visualization off leaves an empty buffer and not
    // the last drawing.
    debugRenderable.clear();
    if (!sdkParameters.isOn(PhParameter::kVisualizationScale)) return;
    // The substeps have given up their lock and pose view by now, so drawing takes both again.
    const std::lock_guard guard(mutex);
    const PoseViewScope view(*this, PoseView::kStep);
    joints.visualize(debugRenderable);
    if (ccdContext) ccdContext->takeDrawing(debugRenderable);
    nphaseCore->visualizeContacts(debugRenderable);
    for (const FwActor* actor : fwScene.getActors()) drawActor(debugRenderable, static_cast<const RbActor&>(*actor));
}

}  // namespace ph

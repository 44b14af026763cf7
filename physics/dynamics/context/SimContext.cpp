/*
 * Sets up a context from its description and runs the three updates of a step through one wrapper,
 * which times each and records it as a task. The work is done before the wrapper returns, so its
 * handle names a finished task, which stays taken until it is released. The dynamics update is
 * handed the narrow phase, which has an update of its own.
 */
#include "physics/dynamics/context/SimContext.h"

#include "physics/dynamics/broadphase/SimBroadPhaseContext.h"
#include "physics/dynamics/broadphase/SimBroadPhaseContextMulti.h"

namespace ph {

SimContext::SimContext(uint32_t slot, const DynContextDesc& desc) {
    // Goes into every handle made from the change log, so it is set first.
    changes.contextSlot = slot;
    dynamics.settings.compliantSprings = desc.compliantSprings;
    dynamics.settings.drivesAtOwnAnchors = desc.drivesAtOwnAnchors;
    // With `kNone` the pointer stays null, and each broad-phase update then gives a failed task.
    if (desc.broadPhase == DynBroadPhaseKind::kSweepAndPrune) {
        broadPhase = std::make_unique<SimBroadPhaseContext>(changes, desc.dropPairsByChain);
    } else if (desc.broadPhase != DynBroadPhaseKind::kNone) {
        const bool gridFollowsVolumes = desc.broadPhase == DynBroadPhaseKind::kFittedGrid;
        broadPhase =
            std::make_unique<SimBroadPhaseContextMulti>(changes, workers, desc.dropPairsByChain, gridFollowsVolumes);
    }
}

DynHandle SimContext::getHandle() const {
    // The slot serves as the index too, as a context comes from no pool.
    return DynMakeHandle(changes.contextSlot, DynObjectType::kContext, changes.contextSlot);
}

template <class Update>
DynHandle SimContext::runTask(SimProfiler::Zone zone, Update update) {
    const SimProfiler::Scope timed(profiler, zone);
    const uint32_t task = tasks.takeTask();
    tasks.finish(task, update());
    return DynMakeHandle(changes.contextSlot, DynObjectType::kTask, task);
}

DynHandle SimContext::updateBroadPhase() {
    return runTask(SimProfiler::kBroadPhase, [this] {
        if (broadPhase) broadPhase->update();
        return broadPhase != nullptr;
    });
}

DynHandle SimContext::updateManagers() {
    return runTask(SimProfiler::kContactManagers, [this] {
        narrowPhase.update();
        return true;
    });
}

DynHandle SimContext::updateDynamics(float dt) {
    return runTask(SimProfiler::kDynamics, [this, dt] {
        dynamics.update(dt, narrowPhase);
        return true;
    });
}

}  // namespace ph

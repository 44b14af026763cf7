/*
 * Forwards calls on a context to the part of SimContext that does the work: narrow phase,
 * dynamics, workers, tasks or profiler. Context handles are looked up under the public function's
 * name, and a failed lookup makes the call do nothing or return an empty result. The updates
 * return task handles instead, which taskListOf resolves by their own type and context. Touch
 * events and atom pairs are fetched in two calls, a count and then a fill of the caller's arrays,
 * so no update may run between the two.
 */
#include "physics/dynamics/DynContext.h"

#include <algorithm>

#include "physics/dynamics/containers/LowPoolMalloc.h"
#include "physics/dynamics/context/DynRegistry.h"

namespace ph {
namespace {

// The type is checked first, so that the index of some other object in a live context is never
// taken for a task's. Nothing is reported here; that is left to the caller.
SimTaskList* taskListOf(DynHandle task) {
    SimContext* context = DynHandleType(task) == DynObjectType::kTask ? DynContextOfHandle(task) : nullptr;
    return context ? &context->tasks : nullptr;
}

}  // namespace

void DynInit(const DynHooks& hooks) {
    LowSetMemoryHooks(hooks.memory);
    LowSetReportCallback(hooks.report);
}

void DynShutdown() {
    LowPoolMalloc::releaseBlocks();
}

DynHandle DynContextCreate(const DynContextDesc& desc) {
    const SimContext* context = DynRegistryAdd(desc);
    return context ? context->getHandle() : kDynNoHandle;
}

void DynContextDestroy(DynHandle handle) {
    if (SimContext* context = DynContextLookup(handle, __func__)) DynRegistryRemove(*context);
}

void DynDynamicsSetFloat(DynHandle handle, DynDynamicsProperty property, float value) {
    // The property is checked before the handle, so an integer property is reported and dropped
    // whatever the handle is.
    if (property != DynDynamicsProperty::kBounceThreshold) return SimReportWrongHandleType(__func__);
    if (SimContext* context = DynContextLookup(handle, __func__)) context->dynamics.settings.bounceThreshold = value;
}

void DynDynamicsSetInt(DynHandle handle, DynDynamicsProperty property, uint32_t value) {
    if (property != DynDynamicsProperty::kIslandBatchLimit) return SimReportWrongHandleType(__func__);
    if (SimContext* context = DynContextLookup(handle, __func__)) context->dynamics.setIslandBatchLimit(value);
}

void DynContextSetSubTaskCallback(DynHandle handle, DynSubTaskCallback callback, void* userData) {
    if (SimContext* context = DynContextLookup(handle, __func__)) {
        context->workers.setSubTaskCallback(callback, userData);
    }
}

void DynContextVisitRanges(DynHandle handle, uint32_t count, FunctionRef<void(uint32_t first, uint32_t end)> visit) {
    // At some ten nanoseconds for each number, a range of 512 is about 5 microseconds of work.
    constexpr uint32_t kRange = 512;
    if (SimContext* context = DynContextLookup(handle, __func__)) {
        // The lambda hides the thread context from the host and borrows visit by reference, which
        // holds because all ranges finish before this returns. With a sub-task callback set, visit
        // may run on several threads at once.
        context->workers.runRanges(count, kRange,
                                   [&](uint32_t first, uint32_t end, SimThreadContext&) { visit(first, end); });
    }
}

DynHandle DynBroadPhaseUpdate(DynHandle handle) {
    SimContext* context = DynContextLookup(handle, __func__);
    return context ? context->updateBroadPhase() : kDynNoHandle;
}

void DynContextSetGravity(DynHandle handle, const PhVec3& gravity) {
    SimContext* context = DynContextLookup(handle, __func__);
    if (!context) return;
    // The narrow phase keeps the whole vector, while the dynamics settings keep only its length:
    // (0, -9.81, 0) is stored there as 9.81. Both must change together.
    context->narrowPhase.gravity = gravity;
    context->dynamics.settings.gravity = gravity.length();
}

DynHandle DynContextUpdateManagers(DynHandle handle) {
    SimContext* context = DynContextLookup(handle, __func__);
    return context ? context->updateManagers() : kDynNoHandle;
}

DynHandle DynDynamicsUpdate(DynHandle handle, float dt) {
    SimContext* context = DynContextLookup(handle, __func__);
    return context ? context->updateDynamics(dt) : kDynNoHandle;
}

// A handle that is not a task, or whose context is gone, gives kFailed without a report.
DynTaskState DynTaskWait(DynHandle task) {
    SimTaskList* tasks = taskListOf(task);
    return tasks ? tasks->getState(DynHandleIndex(task)) : DynTaskState::kFailed;
}

void DynTaskRelease(DynHandle task) {
    SimTaskList* tasks = taskListOf(task);
    if (!tasks || !tasks->release(DynHandleIndex(task))) SimReportInvalidHandle(__func__);
}

DynTouchEventCounts DynContextGetTouchEventCounts(DynHandle handle) {
    DynTouchEventCounts counts;
    if (const SimContext* context = DynContextLookup(handle, __func__)) {
        // Only managers whose state changed are visited, so the present state tells the direction:
        // one that touches now has started, one that does not has stopped.
        context->narrowPhase.forEachTouchChange(
            [&](const SimContactManager& manager) { ++(manager.isTouching() ? counts.started : counts.stopped); });
    }
    return counts;
}

void DynContextGetTouchEvents(DynHandle handle, DynTouchRecord* started, DynTouchRecord* stopped) {
    if (const SimContext* context = DynContextLookup(handle, __func__)) {
        // Nothing checks the arrays' size. They fit if they were sized from
        // DynContextGetTouchEventCounts, which sorts the same managers by the same test.
        context->narrowPhase.forEachTouchChange([&](const SimContactManager& manager) {
            // This is a reference to the array pointer itself, so the increment below moves that
            // array on. Changes of start, stop, start fill started[0], stopped[0] and started[1];
            // with a copy, each record would land in slot 0.
            DynTouchRecord*& next = manager.isTouching() ? started : stopped;
            *next++ = {manager.getHandle(), manager.settings.userData};
        });
    }
}

uint32_t DynContextGetAtomPairCount(DynHandle handle) {
    const SimContext* context = DynContextLookup(handle, __func__);
    return context ? static_cast<uint32_t>(context->dynamics.getAtomPairs().size()) : 0;
}

void DynContextGetAtomPairs(DynHandle handle, DynAtomPair* pairs) {
    if (const SimContext* context = DynContextLookup(handle, __func__)) {
        // Copies every pair, so the array needs room for as many as DynContextGetAtomPairCount
        // returns.
        std::ranges::copy(context->dynamics.getAtomPairs(), pairs);
    }
}

void DynContextReadProfileZones(DynHandle handle, std::span<DynProfileZone, kDynProfileZoneCount> zones) {
    if (SimContext* context = DynContextLookup(handle, __func__)) context->profiler.read(zones);
}

}  // namespace ph

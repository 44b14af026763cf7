#pragma once

// The low-level layer's set-up, its contexts (one simulated world each) and the three updates that make up a step:
// broad phase, contact managers, dynamics, in that order.

#include <compare>
#include <cstdint>
#include <span>

#include "physics/dynamics/DynHandle.h"
#include "physics/foundation/FunctionRef.h"
#include "physics/foundation/LowMemory.h"
#include "physics/foundation/LowReport.h"
#include "physics/foundation/math/Vec3.h"

namespace ph {

/// Where the low-level layer takes its memory from and sends its messages to.
struct DynHooks {
    LowMemoryHooks memory{};
    LowReportCallback report = nullptr;
};

/// Starts the low-level layer. Call once, before the first context is created.
void DynInit(const DynHooks& hooks);

/// Ends the low-level layer after the last context is destroyed. Does nothing if it was never started.
void DynShutdown();

enum class DynBroadPhaseKind : uint32_t {
    kSweepAndPrune = 0,
    kGrid = 1,
    kNone = 2,
    kFittedGrid = 3,  ///< A grid that chooses its settings itself, from the volumes.
};

struct DynContextDesc {
    DynBroadPhaseKind broadPhase = DynBroadPhaseKind::kSweepAndPrune;
    /// Finds the pairs of released volumes by walking every pair list rather than by sweeping an axis. Both ways give
    /// the same result; this one is faster when many volumes go at once.
    bool dropPairsByChain = false;
    /// Makes the impulse that a soft row has already applied count against it, so that a spring's stiffness does not
    /// depend on the number of solver iterations.
    bool compliantSprings = false;
    /// Makes the position drives of D6 joints push each side at its own anchor, rather than both at anchor 1.
    bool drivesAtOwnAnchors = false;
};

/// Creates a context in the lowest free registry slot; `kDynNoHandle` when all `kDynMaxContexts` are taken.
DynHandle DynContextCreate(const DynContextDesc& desc = {});

/// Destroys a context and every object that is still in it.
void DynContextDestroy(DynHandle context);

enum class DynDynamicsProperty : uint32_t {
    kBounceThreshold = 0,   ///< Float, m/s. Contacts that approach faster (more negative) than this bounce.
    kIslandBatchLimit = 1,  ///< Integer. Number of atoms at which a batch of islands is handed to a sub-task.
};

void DynDynamicsSetFloat(DynHandle context, DynDynamicsProperty property, float value);
void DynDynamicsSetInt(DynHandle context, DynDynamicsProperty property, uint32_t value);

enum class DynSubTaskRequest : uint32_t {
    kRun = 0,      ///< Call `function(record)`, on any thread, some time before the next barrier returns.
    kBarrier = 1,  ///< Return once everything handed out so far has run.
};

using DynSubTaskFunction = void (*)(void* record);
using DynSubTaskCallback = void (*)(DynSubTaskRequest request, DynSubTaskFunction function, void* record,
                                    void* userData);

/// Lets a host spread the work of an update over its threads. With null it runs on the caller's. The results are the
/// same either way.
void DynContextSetSubTaskCallback(DynHandle context, DynSubTaskCallback callback, void* userData);

/// Spreads work of the host's own in the same way: calls `visit(first, end)` for ranges that together cover the numbers
/// from 0 to `count`, and waits for all of them. Each number should stand for some ten nanoseconds of work.
void DynContextVisitRanges(DynHandle context, uint32_t count, FunctionRef<void(uint32_t first, uint32_t end)> visit);

enum class DynTaskState : uint32_t { kRunning = 1, kSucceeded = 2, kFailed = 5 };

/// Finds the pairs of volumes that began or ceased to overlap. Like the other two updates it returns a task, which
/// the caller must wait for and release.
DynHandle DynBroadPhaseUpdate(DynHandle context);

/// Tells which way things settle. It pulls nothing: that is up to the atoms' accelerations.
void DynContextSetGravity(DynHandle context, const PhVec3& gravity);

/// Generates contacts for every active contact manager whose shapes moved or changed.
DynHandle DynContextUpdateManagers(DynHandle context);

/// Builds islands, solves their constraints and advances the awake atoms by `dt` seconds.
DynHandle DynDynamicsUpdate(DynHandle context, float dt);

DynTaskState DynTaskWait(DynHandle task);
void DynTaskRelease(DynHandle task);

/// A contact manager that started or stopped touching.
struct DynTouchRecord {
    DynHandle manager;
    void* userData;
};

struct DynTouchEventCounts {
    uint32_t started = 0;
    uint32_t stopped = 0;
};

/// Counts the managers whose touch state changed in the last manager update.
DynTouchEventCounts DynContextGetTouchEventCounts(DynHandle context);

/// Lists them, in order of their index. Each array must have room for its count.
void DynContextGetTouchEvents(DynHandle context, DynTouchRecord* started, DynTouchRecord* stopped);

/// Two atoms; `kDynNoHandle` stands for the static world.
struct DynAtomPair {
    DynHandle atom0;
    DynHandle atom1;

    auto operator<=>(const DynAtomPair&) const = default;
};

/// Counts the pairs whose summed contact impulse passed their report threshold in the last dynamics update.
uint32_t DynContextGetAtomPairCount(DynHandle context);
/// Lists them in order of their handles, the lower one of each pair first.
void DynContextGetAtomPairs(DynHandle context, DynAtomPair* pairs);

/// Time spent in one phase of the step.
struct DynProfileZone {
    const char* name;
    uint32_t microseconds;  ///< Saturates.
    int32_t parent;         ///< Index of the enclosing zone, or -1.
};

inline constexpr uint32_t kDynProfileZoneCount = 4;

/// Reads the times gathered since the previous call and restarts them.
void DynContextReadProfileZones(DynHandle context, std::span<DynProfileZone, kDynProfileZoneCount> zones);

}  // namespace ph

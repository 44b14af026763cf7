#pragma once

#include "physics/foundation/math/Bounds3.h"
#include "physics/scene/UserCallbacks.h"
#include "physics/scene/UserScheduler.h"

namespace ph {

enum class PhTimeStepMethod : uint32_t {
    kFixed = 0,     ///< Substeps of `maxTimestep`; the time that is left over is carried to the next call.
    kVariable = 1,  ///< One substep as long as the elapsed time.
    kInherit = 2,   ///< For compartments: as their scene does.
};

struct PhSceneTiming {
    float maxTimestep;
    uint32_t maxIterations;
    PhTimeStepMethod method;
    uint32_t lastSubstepCount;
};

enum class PhSceneFlag : uint32_t {
    kDisableCollisions = 0x2,
    kSimulationThread = 0x4,         ///< `simulate` returns at once, and the step runs on a thread of the scene.
    kParallelStep = 0x8,             ///< The step hands its work to the scheduler in batches. The results are the same.
    kActiveTransforms = 0x10,        ///< Keeps the list of `PhScene::getActiveTransforms`.
    kRestrictedCompartments = 0x20,  ///< For those with `PhCompartmentFlag::kInheritSettings`.
    kNoStepMutex = 0x40,             ///< The scene may step at the same time as others.
    kPerPointFriction = 0x80,        ///< As if every actor had `PhActorFlag::kPerPointFriction`.
    kSequentialCompartments = 0x100,  ///< The compartments step before the scene, not beside it.
    kDeferFluidRegions = 0x200,  ///< A fluid compartment gets the triangles of a new region only with the next step.
};
using PhSceneFlags = PhFlags<PhSceneFlag>;

/// What a scene is made from. It owns none of the objects that are pointed to, and copies the bounds and the limits.
struct SceneDescriptor {
    static constexpr uint32_t kNormalThreadPriority = 2;
    static constexpr uint32_t kLeastRebuildRateHint = 5;

    PhVec3 gravity{};  ///< In m/s²; by default there is none.

    PhUserNotify* userNotify = nullptr;
    PhUserContactModify* userContactModify = nullptr;
    PhUserTriggerReport* userTriggerReport = nullptr;
    PhUserContactReport* userContactReport = nullptr;
    PhUserActorPairFiltering* userActorPairFiltering = nullptr;

    float maxTimestep = 1.0f / 60;  ///< Seconds.
    uint32_t maxIterations = 8;     ///< The most substeps of one simulate call.
    PhTimeStepMethod timeStepMethod = PhTimeStepMethod::kFixed;

    /// Of the world, for the pruners and the grid that need them. It stops nothing.
    const PhBounds3* maxBounds = nullptr;
    const PhSceneLimits* limits = nullptr;  ///< Expected numbers of objects. They limit nothing.
    bool groundPlane = false;               ///< Starts the scene with a static plane at y = 0.
    bool boundsPlanes = false;              ///< Starts it with six, on the faces of `maxBounds`, which no query finds.

    /// By default the step runs beside its user, who waits for it in `fetchResults`.
    PhSceneFlags flags{PhSceneFlag::kSimulationThread, PhSceneFlag::kNoStepMutex};

    /// Null selects the scene's own scheduler, which is served by the threads below and by `PhScene::pollForWork`.
    PhUserScheduler* customScheduler = nullptr;
    /// Workers that share a `kParallelStep` with the thread that steps. More than there are other processors for are
    /// not started.
    uint32_t internalThreadCount = 0;
    uint32_t backgroundThreadCount = 0;  ///< Those for `PhSceneQueryExecuteMode::kAsynchronous`.

    // Wishes for the scene's threads. They are kept, but all threads run with the system's defaults.
    uint32_t simulationThreadStackSize = 0;
    uint32_t simulationThreadPriority = kNormalThreadPriority;
    uint32_t simulationThreadMask = 0;  ///< One bit per processor; 0 for any.
    uint32_t workerStackSize = 0;
    uint32_t workerPriority = kNormalThreadPriority;
    uint32_t workerThreadMask = 0;
    uint32_t backgroundPriority = kNormalThreadPriority;
    uint32_t backgroundThreadMask = 0;

    uint32_t treeAxis = 0;     ///< The up axis, which the quadtree and the grid do not divide.
    uint32_t prunerDepth = 5;  ///< Levels of the octree or the quadtree below its root; more than 8 count as 8.
    PhPruningStructure staticPrunerKind = PhPruningStructure::kStaticTree;  ///< That, or `kDynamicTree`.
    /// The octree and the quadtree need `maxBounds`, and the quadtree a `treeAxis` of 1 or 2.
    /// With `kNone`, each query tests every dynamic shape: best for few, or when there are hardly any queries.
    PhPruningStructure dynamicPrunerKind = PhPruningStructure::kAutomatic;
    /// Over how many steps a tree of the dynamic shapes, as of `kDynamicTree`, is built anew.
    uint32_t dynamicTreeRebuildRateHint = 100;
    void* userData = nullptr;

    PhBroadPhaseKind broadPhaseKind = PhBroadPhaseKind::kAutomatic;
    /// The grid divides `maxBounds` into 1, 2, 4 or 8 parts along each of the two axes that follow `treeAxis` in the
    /// cycle x, y, z. Beyond the bounds it repeats.
    uint32_t gridCellsX = 0;
    uint32_t gridCellsY = 0;

    uint32_t solverBatchSize = 192;  ///< Bodies in one batch of `PhSceneFlag::kParallelStep`.

    /// What is wrong, for a report; null if nothing is.
    const char* findFault() const;
    bool isValid() const { return !findFault(); }
};

}  // namespace ph

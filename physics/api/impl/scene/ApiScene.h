/*
 * Declares the object behind the public scene interface, along with the state that its method
 * files share. The constructor only copies the settings; `start` must follow, since it makes the
 * main core scene and the hardware abstraction that other calls dereference. A call such as
 * `createActor` takes `writeMutex` through a guard, checks whether it may run now and whether its
 * arguments are valid, and then hands the work to the member in charge. Changes that concern
 * compartments too, such as gravity and collision rules, are repeated over `getCoreScenes`.
 * `settings` remembers the current values so that a compartment created later can be described
 * from them.
 */
#pragma once

#include <memory>

#include "physics/api/PhScene.h"
#include "physics/api/impl/WriteLockGuard.h"
#include "physics/api/impl/actors/SceneActors.h"
#include "physics/api/impl/effectors/SceneEffectors.h"
#include "physics/api/impl/fields/ForceFieldManager.h"
#include "physics/api/impl/joints/SceneJoints.h"
#include "physics/api/impl/scene/StepClock.h"
#include "physics/api/impl/threads/ApiDefaultScheduler.h"
#include "physics/api/impl/threads/PhysicsThread.h"
#include "physics/scene/Scene.h"

namespace ph {

class ApiMaterial;
class ApiPhysicsSDK;
// Incomplete here although a `unique_ptr` member holds one, so the constructor and destructor have
// to be defined where the full type is included, as ApiScene.cpp does.
class HardwareAbstraction;
class SceneManager;
class SceneQuery;

/// Locks and checks the calls on a scene and runs its steps. Each feature keeps its state and its work in one member,
/// such as `actors`, and has its calls defined in one file, such as ApiSceneActors.cpp.
class ApiScene final : public PhScene, public PhAllocateable<memoryTag::kApiScene> {
public:
    // Keeps a reference to `sdk`, which must outlive the scene. `core` and `hardware` are still
    // null afterwards.
    ApiScene(ApiPhysicsSDK& sdk, const SceneDescriptor& desc);
    ~ApiScene();

    /// Makes the core scene, the initial planes and the simulation thread. After a failure the scene can only be
    /// destroyed.
    bool start();

    ApiPhysicsSDK& getSDK() const { return sdk; }
    // Dereferences a pointer that is null until `start` has made the core scene, so it must not be
    // called before then.
    Scene& getCoreScene() const { return *core; }
    // Valid only once `start` has got past creating the core scene, and the same goes for
    // `getSceneManager`, which goes through it.
    HardwareAbstraction& getHardwareAbstraction() const { return *hardware; }
    SceneManager& getSceneManager() const;
    PhIdPool& getActorIds() { return actorIds; }

    /// Shared by all objects of the scene. Only the step ever waits for it.
    PhRecursiveMutex& getWriteMutex() { return writeMutex; }

    /// Where its shapes list the triangles that a user asked for.
    PhArray<uint32_t>& getTriangleList() { return triangleList; }

    uint64_t getSimulateCount() const { return simulateCount; }

    /// True, after a report, for a callback of the running step: actors and shapes cannot come or go under its feet.
    /// Needs the write lock.
    bool refusesDuringStep() const;
    /// The same, also for the report of a broken joint.
    bool refusesReentry() const;
    /// The same, also for the callbacks of `fetchResults` and of queries, which need the scene itself to stay.
    bool refusesRelease();

    // The checks and the lock around each kind of sweep.
    uint32_t linearSweep(const SDK_SweptVolume& volume, const SweepRequest& request, uint32_t groups,
                         const PhGroupsMask* groupsMask) const;
    // Takes no groups or mask, unlike the overload for a free volume, but accepts a cache, which
    // may be null as it is a pointer.
    uint32_t linearSweep(const RbActor& actor, const SweepRequest& request, const PhSweepCache* cache) const;

    /// Null when no thread would run a background task.
    PhUserScheduler* getBackgroundScheduler();

    // For its compartments.

    /// Whether no step is running.
    bool hasFinishedStepping(bool block);
    /// False inside a callback of `fetchResults`.
    bool deliverCompartmentResults(Scene& coreScene, bool notifySleep);

    PhPhysicsSDK& getPhysicsSDK() const override;
    PhSceneFlags getFlags() const override;
    // The `maxBounds` and `limits` pointers in the result, where set, point into this scene and
    // not at the caller's original objects, so they must not be used after the scene is destroyed.
    void saveToDesc(SceneDescriptor& desc) const override;
    // This getter and those below it up to `getWorkerThreadMask` answer from `settings` without a
    // lock and without asking the core scene.
    PhPruningStructure getStaticPrunerKind() const override { return settings.staticPrunerKind; }
    PhPruningStructure getDynamicPrunerKind() const override { return settings.dynamicPrunerKind; }
    uint32_t getTreeAxis() const override { return settings.treeAxis; }
    uint32_t getPrunerDepth() const override { return settings.prunerDepth; }
    uint32_t getInternalThreadCount() const override { return settings.internalThreadCount; }
    uint32_t getBackgroundThreadCount() const override { return settings.backgroundThreadCount; }
    uint32_t getWorkerThreadMask() const override { return settings.workerThreadMask; }
    // Refuses a gravity that is not finite. A real change reaches every core scene and wakes the
    // dynamic bodies there, as a sleeping body would otherwise not react to it.
    void setGravity(const PhVec3& gravity) override;
    PhVec3 getGravity() const override;

    // Null if the lock is refused, if the call comes from a callback that may not create actors,
    // if the descriptor is faulty, or if no core scene is found for its compartment.
    PhActor* createActor(const PhActorDesc& desc) override;
    // Looks the actor up before touching it, so releasing one that is no longer in the list is
    // reported and frees nothing.
    void releaseActor(PhActor& actor) override;
    std::span<PhActor* const> getActors() const override;
    // Adds up the main core scene and all compartments, as does the dynamic count.
    uint32_t getNbStaticShapes() const override;
    uint32_t getNbDynamicShapes() const override;
    // An actor without a body counts as an island of one. Zero means that the call was refused
    // because of the compartment's thread.
    uint32_t getIslandActorCount(PhActor& actor) override;
    // `iterator` is the caller's place in the island: start it at 0 and pass it back unchanged to
    // get the next part.
    uint32_t getIslandActors(PhActor& actor, std::span<PhActor*> buffer, uint32_t& iterator) override;

    PhJoint* createJoint(const PhJointDesc& desc) override;
    void releaseJoint(PhJoint& joint) override;
    uint32_t getNbJoints() const override;
    // The position is kept in `joints` and not by the caller, so two loops over the joints at the
    // same time would disturb each other.
    void resetJointIterator() override { joints.resetIterator(); }
    PhJoint* getNextJoint() override { return joints.next(); }

    PhEffector* createEffector(const PhEffectorDesc& desc) override;
    PhSpringAndDamperEffector* createSpringAndDamperEffector(const PhSpringAndDamperEffectorDesc& desc) override;
    void releaseEffector(PhEffector& effector) override;
    uint32_t getNbEffectors() const override { return effectors.size(); }
    // One shared position, with the same limits as the one for joints.
    void resetEffectorIterator() override { effectors.resetIterator(); }
    PhEffector* getNextEffector() override { return effectors.next(); }

    PhMaterial* createMaterial(const PhMaterialDesc& desc) override;
    void releaseMaterial(PhMaterial& material) override;
    uint32_t getNbMaterials() const override;
    uint32_t getMaterialArray(std::span<PhMaterial*> buffer, uint32_t& iterator) const override;
    uint16_t getHighestMaterialIndex() const override;
    PhMaterial* getMaterialFromIndex(uint16_t index) const override;

    PhForceField* createForceField(const PhForceFieldDesc& desc) override;
    void releaseForceField(PhForceField& field) override;
    std::span<PhForceField* const> getForceFields() const override;
    PhForceFieldLinearKernel* createForceFieldLinearKernel(const PhForceFieldLinearKernelDesc& desc) override;
    void releaseForceFieldLinearKernel(PhForceFieldLinearKernel& kernel) override;
    uint32_t getNbForceFieldLinearKernels() const override;
    void resetForceFieldLinearKernelsIterator() override;
    PhForceFieldLinearKernel* getNextForceFieldLinearKernel() override;
    PhForceFieldShapeGroup* createForceFieldShapeGroup(const PhForceFieldShapeGroupDesc& desc) override;
    void releaseForceFieldShapeGroup(PhForceFieldShapeGroup& group) override;
    uint32_t getNbForceFieldShapeGroups() const override;
    void resetForceFieldShapeGroupsIterator() override;
    PhForceFieldShapeGroup* getNextForceFieldShapeGroup() override;
    uint16_t createForceFieldVariety() override;
    void releaseForceFieldVariety(uint16_t variety) override;
    uint16_t getHighestForceFieldVariety() const override;
    uint16_t createForceFieldMaterial() override;
    void releaseForceFieldMaterial(uint16_t material) override;
    uint16_t getHighestForceFieldMaterial() const override;
    void setForceFieldScale(uint16_t variety, uint16_t material, float scale) override;
    float getForceFieldScale(uint16_t variety, uint16_t material) const override;

    // Refused during a step. The new core scene is described from the present `settings`, so it
    // starts with the gravity last set and not with the one the scene was created with.
    PhCompartment* createCompartment(const CompartmentDescriptor& desc) override;
    uint32_t getNbCompartments() const override;
    uint32_t getCompartmentArray(std::span<PhCompartment*> buffer, uint32_t& iterator) const override;

    void simulate(float elapsed) override;
    bool checkResults(PhSimulationStatuses status, bool block) override;
    bool fetchResults(PhSimulationStatuses status, bool block, uint32_t* errorState) override;
    void flushPending() override;
    void flushCoreScene() override;
    bool isWritable() override;
    void setTiming(float maxTimestep, uint32_t maxIterations, PhTimeStepMethod method) override;
    PhSceneTiming getTiming() const override;
    void setSolverBatchSize(uint32_t bodies) override;
    uint32_t getSolverBatchSize() const override;
    void setDynamicTreeRebuildRateHint(uint32_t steps) override;
    uint32_t getDynamicTreeRebuildRateHint() const override { return settings.dynamicTreeRebuildRateHint; }
    std::span<const PhActiveTransform> getActiveTransforms() const override;

    PhThreadPollResult pollForWork(PhThreadWait wait) override;
    PhThreadPollResult pollForBackgroundWork(PhThreadWait wait) override;
    void resetPollForWork() override;
    void shutdownWorkerThreads() override;

    void setUserNotify(PhUserNotify* callback) override;
    PhUserNotify* getUserNotify() const override;
    void setUserContactModify(PhUserContactModify* callback) override;
    PhUserContactModify* getUserContactModify() const override;
    void setUserTriggerReport(PhUserTriggerReport* callback) override;
    PhUserTriggerReport* getUserTriggerReport() const override;
    void setUserContactReport(PhUserContactReport* callback) override;
    PhUserContactReport* getUserContactReport() const override;
    void setUserActorPairFiltering(PhUserActorPairFiltering* callback) override;
    PhUserActorPairFiltering* getUserActorPairFiltering() const override;

    // Both actors must be different, have shapes, and lie in the same core scene of this scene.
    void setActorPairFlags(PhActor& a, PhActor& b, PhContactPairFlags flags) override;
    PhContactPairFlags getActorPairFlags(const PhActor& a, const PhActor& b) const override;
    // Accepts `kIgnorePair` or no flag at all; notifications are set per actor pair.
    void setShapePairFlags(PhShape& a, PhShape& b, PhContactPairFlags flags) override;
    PhContactPairFlags getShapePairFlags(const PhShape& a, const PhShape& b) const override;
    // Summed over the core scenes, because each pair is kept only in the one that holds its two
    // members.
    uint32_t getNbPairs() const override;
    uint32_t getPairFlagArray(std::span<PhPairFlag> buffer) const override;
    // Written to every core scene, so the getter need only read the main one. This holds for all
    // the rules below that are set by group or by filter.
    void setGroupCollisionFlag(uint16_t group0, uint16_t group1, bool enable) override;
    bool getGroupCollisionFlag(uint16_t group0, uint16_t group1) const override;
    // The two groups must differ, and the dominance must be (1,1), (1,0) or (0,1).
    void setDominanceGroupPair(uint16_t group0, uint16_t group1, const PhConstraintDominance& dominance) override;
    PhConstraintDominance getDominanceGroupPair(uint16_t group0, uint16_t group1) const override;
    void setActorGroupPairFlags(uint16_t group0, uint16_t group1, PhContactPairFlags flags) override;
    PhContactPairFlags getActorGroupPairFlags(uint16_t group0, uint16_t group1) const override;
    // Asks the main core scene alone. Each compartment receives the same group pairs, so a sum
    // would count them several times.
    uint32_t getNbActorGroupPairs() const override;
    uint32_t getActorGroupPairArray(std::span<PhActorGroupPair> buffer, uint32_t& iterator) const override;
    void setFilterOps(PhFilterOp op0, PhFilterOp op1, PhFilterOp op2) override;
    std::array<PhFilterOp, 3> getFilterOps() const override;
    void setFilterBool(bool value) override;
    bool getFilterBool() const override;
    void setFilterConstant0(const PhGroupsMask& mask) override;
    PhGroupsMask getFilterConstant0() const override;
    void setFilterConstant1(const PhGroupsMask& mask) override;
    PhGroupsMask getFilterConstant1() const override;

    bool raycastAnyBounds(const PhRay& ray, float maxDistance, const PhQueryFilter& filter) const override;
    bool raycastAnyShape(const PhRay& ray, float maxDistance, const PhQueryFilter& filter,
                         PhShape* cache) const override;
    uint32_t raycastAllBounds(const PhRay& ray, PhUserRaycastReport& report, float maxDistance,
                              const PhQueryFilter& filter) const override;
    uint32_t raycastAllShapes(const PhRay& ray, PhUserRaycastReport& report, float maxDistance,
                              const PhQueryFilter& filter, PhRaycastFlags hints) const override;
    PhShape* raycastClosestBounds(const PhRay& ray, PhRaycastHit& hit, float maxDistance,
                                  const PhQueryFilter& filter) const override;
    PhShape* raycastClosestShape(const PhRay& ray, PhRaycastHit& hit, float maxDistance, const PhQueryFilter& filter,
                                 PhRaycastFlags hints, PhShape* cache) const override;
    uint32_t overlapSphereShapes(const PhSphere& sphere, const PhShapeResults& results, const PhQueryFilter& filter,
                                 bool accurate) const override;
    uint32_t overlapAABBShapes(const PhBounds3& bounds, const PhShapeResults& results, const PhQueryFilter& filter,
                               bool accurate) const override;
    uint32_t overlapOBBShapes(const PhBox& box, const PhShapeResults& results, const PhQueryFilter& filter,
                              bool accurate) const override;
    uint32_t overlapCapsuleShapes(const PhCapsule& capsule, const PhShapeResults& results, const PhQueryFilter& filter,
                                  bool accurate) const override;
    uint32_t cullShapes(std::span<const PhPlane> planes, const PhShapeResults& results,
                        const PhQueryFilter& filter) const override;
    uint32_t overlapAABBTriangles(const PhBounds3& bounds, std::vector<PhTriangle>& triangles) const override;
    bool checkOverlapSphere(const PhSphere& sphere, const PhQueryFilter& filter) const override;
    bool checkOverlapAABB(const PhBounds3& bounds, const PhQueryFilter& filter) const override;
    bool checkOverlapOBB(const PhBox& box, const PhQueryFilter& filter) const override;
    bool checkOverlapCapsule(const PhCapsule& capsule, const PhQueryFilter& filter) const override;
    uint32_t linearOBBSweep(const PhBox& box, const PhVec3& motion, PhSweepFlags flags, const PhSweepResults& results,
                            uint32_t groups, const PhGroupsMask* groupsMask, void* hitData) const override;
    uint32_t linearCapsuleSweep(const PhCapsule& capsule, const PhVec3& motion, PhSweepFlags flags,
                                const PhSweepResults& results, uint32_t groups, const PhGroupsMask* groupsMask,
                                void* hitData) const override;
    PhSweepCache* createSweepCache() override;
    void releaseSweepCache(PhSweepCache& cache) override;
    uint32_t getStaticShapeStamp() const override;
    PhSceneQuery* createSceneQuery(const PhSceneQueryDesc& desc) override;
    void releaseSceneQuery(PhSceneQuery& query) override;
    void lockQueries() override;
    void unlockQueries() override;
    void forceBroadPhaseUpdate() override;

    // Takes the write lock although it only reads, and returns default statistics if the lock is
    // refused.
    PhSceneStats getStats() override;
    PhSceneLimits getLimits() const override;
    const PhProfileData* readProfileData(bool clear) override;
    const PhProfileReport* getProfileZone(uint32_t index) const override;
    void setProfileZoneIds(std::span<const uint32_t> ids) override;
    // The result is a member of the scene that the next call overwrites, so the caller must
    // neither free it nor keep it across calls. Null if the lock is refused.
    const PhDebugRenderable* getDebugRenderable() override;

private:
    // Takes by reference both places where a callback is stored. The one in `settings` matters for
    // later compartments, since `describeCoreScene` reads the trigger, contact and pair filtering
    // callbacks from there.
    template <class Callback>
    void setCallback(const char* caller, Callback*& inCore, Callback*& inSettings, Callback* callback);

    enum class StepState { kIdle, kResultsPending, kDelivering, kDelivered };

    // Used for the main core scene and again for each compartment, so it must read the current
    // settings each time and not a stored copy.
    SceneDesc describeCoreScene();
    // Goes through the public `createActor`, so `hardware` has to exist by then.
    void createInitialPlanes();
    // `start` uses this for the material that the core scene already has at index 0, so not every
    // wrapped material comes from `createMaterial`.
    ApiMaterial& wrapMaterial(Material& material);
    /// Does the work of the last `simulate` call, on whichever thread steps the scene.
    void runStep();
    void stepCoreScenes();
    /// Returns what `Scene::syncResults` does.
    uint32_t deliverResults(Scene& coreScene, bool notifySleep);
    void fireSleepWake(Scene& coreScene, bool notify);
    bool mayPoll(PhThreadWait wait, const char* operation) const;
    // Of the main core scene only. Enough for reading rules that `changePairFilters` keeps alike
    // everywhere, but not for pair flags, which differ between core scenes.
    PairFilter& pairFilter() const { return core->getPairFilter(); }
    /// The main one first.
    std::span<Scene* const> getCoreScenes() const;
    /// Makes a change to the rules of every core scene.
    void changePairFilters(FunctionRef<void(PairFilter&)> change);
    // For figures that each core scene counts for itself, such as shapes and flagged pairs. Takes
    // no lock on the scenes it visits.
    uint32_t sumOverCoreScenes(FunctionRef<uint32_t(Scene&)> count) const;

    ApiPhysicsSDK& sdk;
    // Its `maxBounds` and `limits` pointers, where set, aim at the two members below, so a
    // memberwise copy of the scene would point into the old one.
    SceneDescriptor settings;  ///< Kept up to date by the setters.
    // Meaningful only while `settings.maxBounds` is set; `describeCoreScene` passes default bounds
    // otherwise.
    PhBounds3 maxBounds;
    // Passed to the core scene in any case, with its default values if the descriptor gave no
    // limits.
    PhSceneLimits limits;
    // Recursive, so a callback on the stepping thread gets the lock as well. The guard alone
    // therefore cannot keep such a call out, which is why the `refuses` checks follow it.
    PhRecursiveMutex writeMutex;

    bool isStepping = false;  ///< Under `writeMutex`, so only the stepping thread ever finds it set.
    uint64_t simulateCount = 0;
    StepState stepState = StepState::kIdle;
    float elapsedTime = 0;  ///< Of the last simulate call.
    StepClock clock;
    StepClock::Substeps lastSubsteps;
    PhSyncEvent rigidBodiesFinished;
    PhSyncEvent stepFinished;
    PhArray<PhActor*> notifiedActors;
    PhArray<uint32_t> triangleList;

    // Of `lockQueries`, under the main core scene's lock. A compartment may be created before the unlocking.
    uint32_t queryLockDepth = 0;
    std::span<Scene* const> lockedCompartments;

    // Emptied and refilled by `getDebugRenderable` under the write lock; kept as a member to back
    // the renderable below.
    DebugGeometryBuffer debugGeometry;
    // Kept here because `getDebugRenderable` hands out its address.
    PhDebugRenderable debugRenderable;

    // Each of these uses those above it, and is destroyed before them.
    ApiDefaultScheduler scheduler;
    // Null until `start`. It may hold a pointer to `scheduler`, which therefore has to be declared
    // before it and outlive it.
    std::unique_ptr<Scene> core;
    // Built on a scene whose `core` already exists, and the way to the scene manager and the
    // compartments.
    std::unique_ptr<HardwareAbstraction> hardware;
    PhIdPool actorIds;
    ObjectList<ApiMaterial, PhMaterial> materials;
    // This and the other members given `*this` are constructed while `core` is still null, so
    // their constructors must not reach for the core scene.
    SceneActors actors{*this};
    ForceFieldManager forceFields{*this};
    SceneJoints joints{*this};
    SceneEffectors effectors{*this};
    // Stays null unless `kSimulationThread` is set. The destructor resets it explicitly, ahead of
    // the member order.
    std::unique_ptr<PhysicsThread> simulationThread;
    ObjectList<SceneQuery, PhSceneQuery> sceneQueries;
};

}  // namespace ph

#pragma once

#include <array>
#include <span>
#include <vector>

#include "physics/api/SceneDescriptor.h"
#include "physics/scene/DebugGeometryBuffer.h"
#include "physics/scene/SceneStats.h"
#include "physics/scene/sweeps/SweepTypes.h"

namespace ph {

class PhEffector;
class PhCompartment;
class PhForceField;
class PhForceFieldLinearKernel;
class PhForceFieldShapeGroup;
class PhPhysicsSDK;
class PhProfileData;
class PhSceneQuery;
class PhSpringAndDamperEffector;
struct CompartmentDescriptor;
struct PhActorDesc;
struct PhEffectorDesc;
struct PhForceFieldDesc;
struct PhForceFieldLinearKernelDesc;
struct PhForceFieldShapeGroupDesc;
struct PhJointDesc;
struct PhMaterialDesc;
struct PhProfileReport;
struct PhSceneQueryDesc;
struct PhSpringAndDamperEffectorDesc;

/// What to wait for at the end of a step.
enum class PhSimulationStatus : uint32_t {
    kAllFinished = 1,
    kRigidBodiesFinished = 2,  ///< Does not wait for compartments. Fetching it alone does not end the step.
};
using PhSimulationStatuses = PhFlags<PhSimulationStatus>;

/// How long a thread that polls for work waits when there is none.
enum class PhThreadWait : uint32_t { kNone = 0, kUntilStepEnds = 1, kUntilShutdown = 2 };

enum class PhThreadPollResult : uint32_t { kNoWork = 0, kDidWork = 1, kStepEnded = 2, kShutdown = 3 };

struct PhSceneStats : SceneStats {
    PeakCounter actors;
    PeakCounter dynamicActors;
    PeakCounter joints;
};

/// One simulated world. It owns its actors and materials. See `SceneDescriptor` for the settings.
class PhScene {
public:
    virtual PhPhysicsSDK& getPhysicsSDK() const = 0;
    virtual PhSceneFlags getFlags() const = 0;

    /// The bounds and the limits point at the scene's copies.
    virtual void saveToDesc(SceneDescriptor& desc) const = 0;

    virtual PhPruningStructure getStaticPrunerKind() const = 0;
    virtual PhPruningStructure getDynamicPrunerKind() const = 0;
    virtual uint32_t getTreeAxis() const = 0;
    virtual uint32_t getPrunerDepth() const = 0;
    virtual uint32_t getInternalThreadCount() const = 0;
    virtual uint32_t getBackgroundThreadCount() const = 0;
    virtual uint32_t getWorkerThreadMask() const = 0;

    /// Wakes the actors.
    virtual void setGravity(const PhVec3& gravity) = 0;
    virtual PhVec3 getGravity() const = 0;

    // Actors.

    /// Null, with a report, for a description that is not valid, and when the scene is full: it takes 65,534 shapes.
    virtual PhActor* createActor(const PhActorDesc& desc) = 0;
    virtual void releaseActor(PhActor& actor) = 0;
    /// In order of creation, except that the last actor takes the place of a released one.
    virtual std::span<PhActor* const> getActors() const = 0;
    uint32_t getNbActors() const { return static_cast<uint32_t>(getActors().size()); }
    virtual uint32_t getNbStaticShapes() const = 0;
    virtual uint32_t getNbDynamicShapes() const = 0;
    uint32_t getTotalNbShapes() const { return getNbStaticShapes() + getNbDynamicShapes(); }

    /// The actors that sleep and wake together with this one, itself included.
    virtual uint32_t getIslandActorCount(PhActor& actor) = 0;
    /// Like every function with an `iterator`, which starts at 0: copies what fits, advances the iterator and returns
    /// the number copied.
    virtual uint32_t getIslandActors(PhActor& actor, std::span<PhActor*> buffer, uint32_t& iterator) = 0;

    // Joints and effectors. The iterators go from the newest to the oldest, as long as none has been released, and end
    // with null; creating or releasing one starts them again.

    virtual PhJoint* createJoint(const PhJointDesc& desc) = 0;
    virtual void releaseJoint(PhJoint& joint) = 0;
    /// Like the iterator, leaves out the joints that have lost an actor. Those still have to be released.
    virtual uint32_t getNbJoints() const = 0;
    virtual void resetJointIterator() = 0;
    virtual PhJoint* getNextJoint() = 0;

    virtual PhEffector* createEffector(const PhEffectorDesc& desc) = 0;
    virtual PhSpringAndDamperEffector* createSpringAndDamperEffector(const PhSpringAndDamperEffectorDesc& desc) = 0;
    virtual void releaseEffector(PhEffector& effector) = 0;
    virtual uint32_t getNbEffectors() const = 0;
    virtual void resetEffectorIterator() = 0;
    virtual PhEffector* getNextEffector() = 0;

    // Materials. Index 0 is the default material, which cannot be released. It has no friction until you give it some.

    virtual PhMaterial* createMaterial(const PhMaterialDesc& desc) = 0;
    virtual void releaseMaterial(PhMaterial& material) = 0;
    virtual uint32_t getNbMaterials() const = 0;
    virtual uint32_t getMaterialArray(std::span<PhMaterial*> buffer, uint32_t& iterator) const = 0;
    virtual uint16_t getHighestMaterialIndex() const = 0;
    /// The default material for an index above the highest; null for a released one.
    virtual PhMaterial* getMaterialFromIndex(uint16_t index) const = 0;

    // Force fields. The "next" functions return null past the end.

    virtual PhForceField* createForceField(const PhForceFieldDesc& desc) = 0;
    virtual void releaseForceField(PhForceField& field) = 0;
    virtual std::span<PhForceField* const> getForceFields() const = 0;
    uint32_t getNbForceFields() const { return static_cast<uint32_t>(getForceFields().size()); }

    virtual PhForceFieldLinearKernel* createForceFieldLinearKernel(const PhForceFieldLinearKernelDesc& desc) = 0;
    /// Refused while a field of this scene uses it.
    virtual void releaseForceFieldLinearKernel(PhForceFieldLinearKernel& kernel) = 0;
    virtual uint32_t getNbForceFieldLinearKernels() const = 0;
    virtual void resetForceFieldLinearKernelsIterator() = 0;
    virtual PhForceFieldLinearKernel* getNextForceFieldLinearKernel() = 0;

    virtual PhForceFieldShapeGroup* createForceFieldShapeGroup(const PhForceFieldShapeGroupDesc& desc) = 0;
    /// Removes it from its fields.
    virtual void releaseForceFieldShapeGroup(PhForceFieldShapeGroup& group) = 0;
    virtual uint32_t getNbForceFieldShapeGroups() const = 0;
    virtual void resetForceFieldShapeGroupsIterator() = 0;
    virtual PhForceFieldShapeGroup* getNextForceFieldShapeGroup() = 0;

    /// Varieties of field and force-field materials of actors are the lowest free numbers from 1 upward.
    virtual uint16_t createForceFieldVariety() = 0;
    virtual void releaseForceFieldVariety(uint16_t variety) = 0;
    virtual uint16_t getHighestForceFieldVariety() const = 0;
    virtual uint16_t createForceFieldMaterial() = 0;
    virtual void releaseForceFieldMaterial(uint16_t material) = 0;
    virtual uint16_t getHighestForceFieldMaterial() const = 0;
    /// Multiplies what fields of a variety do to actors of a material; 1 unless set. Variety 0 can have scales once
    /// any variety has been created.
    virtual void setForceFieldScale(uint16_t variety, uint16_t material, float scale) = 0;
    virtual float getForceFieldScale(uint16_t variety, uint16_t material) const = 0;

    // Compartments. They go with the scene.

    virtual PhCompartment* createCompartment(const CompartmentDescriptor& desc) = 0;
    virtual uint32_t getNbCompartments() const = 0;
    virtual uint32_t getCompartmentArray(std::span<PhCompartment*> buffer, uint32_t& iterator) const = 0;

    // Stepping. Every `simulate` is followed by `fetchResults` with `kAllFinished`.

    /// Advances the scene by `elapsed` seconds, according to its timing.
    virtual void simulate(float elapsed) = 0;
    /// Whether the step has got that far. False when none was started.
    virtual bool checkResults(PhSimulationStatuses status, bool block = false) = 0;
    /// Once it has: reports broken joints, triggers and contacts, publishes the new poses and velocities, and reports
    /// which bodies fell asleep and which woke, all on the calling thread. `errorState` receives 0 unless a part of a
    /// step ever failed.
    virtual bool fetchResults(PhSimulationStatuses status, bool block = false, uint32_t* errorState = nullptr) = 0;
    /// Drops the time that fixed stepping has carried over, and frees what was released since the last step.
    virtual void flushPending() = 0;
    /// Hands the core what was buffered for it. Every change goes there at once, so this has nothing to do.
    virtual void flushCoreScene() = 0;
    /// Whether a change would go through now, rather than be skipped for another thread's lock.
    virtual bool isWritable() = 0;

    virtual void setTiming(float maxTimestep, uint32_t maxIterations, PhTimeStepMethod method) = 0;
    virtual PhSceneTiming getTiming() const = 0;

    /// Ignored without `PhSceneFlag::kParallelStep`.
    virtual void setSolverBatchSize(uint32_t bodies) = 0;
    virtual uint32_t getSolverBatchSize() const = 0;

    /// See `SceneDescriptor::dynamicTreeRebuildRateHint`. Fewer than 5 steps are refused.
    virtual void setDynamicTreeRebuildRateHint(uint32_t steps) = 0;
    virtual uint32_t getDynamicTreeRebuildRateHint() const = 0;

    /// The actors outside compartments that were awake in the step fetched last. Needs
    /// `PhSceneFlag::kActiveTransforms`.
    virtual std::span<const PhActiveTransform> getActiveTransforms() const = 0;

    // Lending threads to the scene's own scheduler.

    /// Runs at most one task. Only `kNone` and `kUntilStepEnds` are allowed.
    virtual PhThreadPollResult pollForWork(PhThreadWait wait) = 0;
    /// Only `kNone` is allowed.
    virtual PhThreadPollResult pollForBackgroundWork(PhThreadWait wait) = 0;
    /// Makes pollers wait for a step that is about to be started.
    virtual void resetPollForWork() = 0;
    /// Sends all pollers home and ends the worker threads. The stepping thread does the work from then on.
    virtual void shutdownWorkerThreads() = 0;

    // Callbacks; any may be null.

    virtual void setUserNotify(PhUserNotify* callback) = 0;
    virtual PhUserNotify* getUserNotify() const = 0;
    virtual void setUserContactModify(PhUserContactModify* callback) = 0;
    virtual PhUserContactModify* getUserContactModify() const = 0;
    virtual void setUserTriggerReport(PhUserTriggerReport* callback) = 0;
    virtual PhUserTriggerReport* getUserTriggerReport() const = 0;
    virtual void setUserContactReport(PhUserContactReport* callback) = 0;
    virtual PhUserContactReport* getUserContactReport() const = 0;
    virtual void setUserActorPairFiltering(PhUserActorPairFiltering* callback) = 0;
    virtual PhUserActorPairFiltering* getUserActorPairFiltering() const = 0;

    // What collides and what is reported. All rules are symmetric, and reach existing pairs at the next substep.

    /// Both actors must have a shape.
    virtual void setActorPairFlags(PhActor& a, PhActor& b, PhContactPairFlags flags) = 0;
    virtual PhContactPairFlags getActorPairFlags(const PhActor& a, const PhActor& b) const = 0;
    /// Only `PhContactPairFlag::kIgnorePair` is allowed.
    virtual void setShapePairFlags(PhShape& a, PhShape& b, PhContactPairFlags flags) = 0;
    virtual PhContactPairFlags getShapePairFlags(const PhShape& a, const PhShape& b) const = 0;
    /// The pairs of actors and of shapes that have flags.
    virtual uint32_t getNbPairs() const = 0;
    virtual uint32_t getPairFlagArray(std::span<PhPairFlag> buffer) const = 0;

    /// For the groups of shapes.
    virtual void setGroupCollisionFlag(uint16_t group0, uint16_t group1, bool enable) = 0;
    virtual bool getGroupCollisionFlag(uint16_t group0, uint16_t group1) const = 0;

    /// Which side contacts and joints push; at first, of two groups, only the higher. The groups must differ, and at
    /// least one side must be movable. The world holds every body, whatever its group.
    virtual void setDominanceGroupPair(uint16_t group0, uint16_t group1, const PhConstraintDominance& dominance) = 0;
    virtual PhConstraintDominance getDominanceGroupPair(uint16_t group0, uint16_t group1) const = 0;

    /// Report flags for the groups of actors.
    virtual void setActorGroupPairFlags(uint16_t group0, uint16_t group1, PhContactPairFlags flags) = 0;
    virtual PhContactPairFlags getActorGroupPairFlags(uint16_t group0, uint16_t group1) const = 0;
    virtual uint32_t getNbActorGroupPairs() const = 0;
    virtual uint32_t getActorGroupPairArray(std::span<PhActorGroupPair> buffer, uint32_t& iterator) const = 0;

    /// Shapes with the masks a and b collide when `op2(op0(a, constant0), op1(b, constant1)) != 0` equals the boolean.
    virtual void setFilterOps(PhFilterOp op0, PhFilterOp op1, PhFilterOp op2) = 0;
    virtual std::array<PhFilterOp, 3> getFilterOps() const = 0;
    virtual void setFilterBool(bool value) = 0;
    virtual bool getFilterBool() const = 0;
    virtual void setFilterConstant0(const PhGroupsMask& mask) = 0;
    virtual PhGroupsMask getFilterConstant0() const = 0;
    virtual void setFilterConstant1(const PhGroupsMask& mask) = 0;
    virtual PhGroupsMask getFilterConstant1() const = 0;

    // Rays. The direction must have length 1 and the distance must be positive. A ray misses a shape that it starts
    // in, and hits triggers that don't have `PhShapeFlag::kDisableRaycasting`. Height fields and double-sided meshes
    // are hit from behind as well, with the normal of their front. So let a ray that goes on from one, such as a
    // ricochet, begin a millimetre off, on the side that it came from. The "Bounds" forms test the shapes' world bounds
    // instead. `cache` is a shape to try first.

    virtual bool raycastAnyBounds(const PhRay& ray, float maxDistance = kMaxFloat,
                                  const PhQueryFilter& filter = {}) const = 0;
    virtual bool raycastAnyShape(const PhRay& ray, float maxDistance = kMaxFloat, const PhQueryFilter& filter = {},
                                 PhShape* cache = nullptr) const = 0;
    virtual uint32_t raycastAllBounds(const PhRay& ray, PhUserRaycastReport& report, float maxDistance = kMaxFloat,
                                      const PhQueryFilter& filter = {}) const = 0;
    virtual uint32_t raycastAllShapes(const PhRay& ray, PhUserRaycastReport& report, float maxDistance = kMaxFloat,
                                      const PhQueryFilter& filter = {},
                                      PhRaycastFlags hints = PhRaycastBit::kAll) const = 0;
    virtual PhShape* raycastClosestBounds(const PhRay& ray, PhRaycastHit& hit, float maxDistance = kMaxFloat,
                                          const PhQueryFilter& filter = {}) const = 0;
    virtual PhShape* raycastClosestShape(const PhRay& ray, PhRaycastHit& hit, float maxDistance = kMaxFloat,
                                         const PhQueryFilter& filter = {}, PhRaycastFlags hints = PhRaycastBit::kAll,
                                         PhShape* cache = nullptr) const = 0;

    // Overlaps. These return the number of shapes found; without `accurate`, touching a shape's bounds is enough. A
    // shape that only touches mostly counts as well, so make a volume a little smaller where others may adjoin it.

    virtual uint32_t overlapSphereShapes(const PhSphere& sphere, const PhShapeResults& results,
                                         const PhQueryFilter& filter = {}, bool accurate = true) const = 0;
    virtual uint32_t overlapAABBShapes(const PhBounds3& bounds, const PhShapeResults& results,
                                       const PhQueryFilter& filter = {}, bool accurate = true) const = 0;
    virtual uint32_t overlapOBBShapes(const PhBox& box, const PhShapeResults& results, const PhQueryFilter& filter = {},
                                      bool accurate = true) const = 0;
    virtual uint32_t overlapCapsuleShapes(const PhCapsule& capsule, const PhShapeResults& results,
                                          const PhQueryFilter& filter = {}, bool accurate = true) const = 0;
    /// Finds the shapes whose bounds are not wholly in front of one of at most 32 planes. Without planes, none.
    virtual uint32_t cullShapes(std::span<const PhPlane> planes, const PhShapeResults& results,
                                const PhQueryFilter& filter = {}) const = 0;

    /// Appends the triangles of static triangle meshes that touch the bounds, and returns the size of the array.
    virtual uint32_t overlapAABBTriangles(const PhBounds3& bounds, std::vector<PhTriangle>& triangles) const = 0;

    virtual bool checkOverlapSphere(const PhSphere& sphere, const PhQueryFilter& filter = {}) const = 0;
    virtual bool checkOverlapAABB(const PhBounds3& bounds, const PhQueryFilter& filter = {}) const = 0;
    virtual bool checkOverlapOBB(const PhBox& box, const PhQueryFilter& filter = {}) const = 0;
    virtual bool checkOverlapCapsule(const PhCapsule& capsule, const PhQueryFilter& filter = {}) const = 0;

    // Sweeps: where a volume that is moved by `motion` first touches a shape. They return the number of hits, pass
    // through triggers and wheels, and as a rule through shapes that the volume overlaps at the start. So put an object
    // that moves by sweeps for minutes a millimetre out along the normal of each hit, as rounding errors add up.

    virtual uint32_t linearOBBSweep(const PhBox& box, const PhVec3& motion, PhSweepFlags flags,
                                    const PhSweepResults& results, uint32_t groups = kAllGroups,
                                    const PhGroupsMask* groupsMask = nullptr, void* hitData = nullptr) const = 0;
    virtual uint32_t linearCapsuleSweep(const PhCapsule& capsule, const PhVec3& motion, PhSweepFlags flags,
                                        const PhSweepResults& results, uint32_t groups = kAllGroups,
                                        const PhGroupsMask* groupsMask = nullptr, void* hitData = nullptr) const = 0;

    /// For `PhActor::linearSweep`.
    virtual PhSweepCache* createSweepCache() = 0;
    virtual void releaseSweepCache(PhSweepCache& cache) = 0;
    /// For callers that keep the shapes that they found: it changes whenever a static shape is added, moved, resized or
    /// released, or gets other flags or groups.
    virtual uint32_t getStaticShapeStamp() const = 0;

    virtual PhSceneQuery* createSceneQuery(const PhSceneQueryDesc& desc) = 0;
    /// Waits for a batch that is under way.
    virtual void releaseSceneQuery(PhSceneQuery& query) = 0;

    /// Queries may come from any thread, and wait for a running substep. But none may run while another thread changes,
    /// creates or releases an actor or a shape. Between these two calls no substep starts and no pose is published. So
    /// a thread that draws, while another one steps and fetches, reads the actors' poses there.
    virtual void lockQueries() = 0;
    virtual void unlockQueries() = 0;

    /// Finds the pairs of shapes whose bounds meet, without advancing time.
    virtual void forceBroadPhaseUpdate() = 0;

    // Looking inside.

    virtual PhSceneStats getStats() = 0;
    virtual PhSceneLimits getLimits() const = 0;
    /// Always null: a scene keeps no profile for its user.
    virtual const PhProfileData* readProfileData(bool clear) = 0;
    /// Microseconds from the `simulate` of the step fetched last: until its first `fetchResults` (0), and until its
    /// work was done (1 and 16). Zones 2 to 5 are those of devices, and stay at zero. Null for any other index.
    virtual const PhProfileReport* getProfileZone(uint32_t index) const = 0;
    /// For a tool that watches the scene: which zones it wants. The list ends where its first entry comes again.
    virtual void setProfileZoneIds(std::span<const uint32_t> ids) = 0;
    /// Draws what the visualisation parameters ask for. Valid until the next call.
    virtual const PhDebugRenderable* getDebugRenderable() = 0;

    void* userData = nullptr;

protected:
    ~PhScene() = default;
};

}  // namespace ph

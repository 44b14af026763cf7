#pragma once

#include <limits>
#include <memory>

#include "physics/dynamics/DynContext.h"
#include "physics/foundation/FunctionRef.h"
#include "physics/foundation/containers/IdPool.h"
#include "physics/foundation/containers/SlabPool.h"
#include "physics/foundation/threads/Mutex.h"
#include "physics/scene/DebugGeometryBuffer.h"
#include "physics/scene/SceneDesc.h"
#include "physics/scene/SceneStats.h"
#include "physics/scene/actors/Body.h"
#include "physics/scene/effectors/Effector.h"
#include "physics/scene/graph/FwScene.h"
#include "physics/scene/joints/JointSet.h"
#include "physics/scene/materials/Material.h"
#include "physics/scene/meshes/PageUpdates.h"
#include "physics/scene/pairs/PairFilter.h"
#include "physics/scene/queries/SceneQueries.h"
#include "physics/scene/reports/ReportBuffer.h"
#include "physics/scene/shapes/Shape.h"
#include "physics/scene/wheels/WheelSet.h"

namespace ph {

class BroadPhaseBridge;
class CCDContext;
class LowLevelTaskPool;
class MirrorManager;
class NPhaseCore;

/// One simulated world: it owns its actors, shapes and materials and advances them in time.
///
/// A simulate call is `setTimestep` and `runSubsteps`. Its results are fetched with `deliverReports`, `syncResults`
/// and the activity lists, in that order. The caller serialises all calls, except that queries may come from any
/// thread at any time: they wait for the running substep.
class Scene : public PhAllocateable<memoryTag::kScene> {
public:
    /// Use `PhysicsSDK::createScene`.
    Scene(const SceneDesc& desc, DynHandle lowLevelContext);
    /// Releases whatever is left in the scene.
    ~Scene();

    PhScene* getOwner() const { return owner; }
    const PhSceneLimits& getLimits() const { return limits; }
    const SceneStats& getStats() const { return stats; }

    const PhVec3& getGravity() const { return gravity; }
    /// Wakes nobody.
    void setGravity(const PhVec3& value);

    /// May be changed between simulate calls.
    SceneCallbacks& getCallbacks() { return callbacks; }
    const SceneCallbacks& getCallbacks() const { return callbacks; }

    void setSolverBatchSize(uint32_t bodies);
    bool usesPerPointFriction() const { return perPointFriction; }
    bool isHardwareScene() const { return hardwareScene; }

    // See `SceneDesc`.
    SceneMode getSceneMode() const { return mode; }
    bool isRestricted() const { return restricted; }
    ICoreMirrorManager* getExternalLink() const { return externalLink; }

    /// Told of the shapes and actors that are released. Null for a scene of which nothing is copied.
    MirrorManager* getMirrorHook() const { return mirrorHook; }
    void setMirrorHook(MirrorManager* manager) { mirrorHook = manager; }

    /// Takes the place of `PhParameter::kContinuousCollision` from the next simulate call on, unless it is empty.
    void overrideContinuousCD(std::optional<bool> wanted);

    MaterialTable& getMaterials() { return materials; }
    const MaterialTable& getMaterials() const { return materials; }
    PairFilter& getPairFilter() { return pairFilter; }
    const PairFilter& getPairFilter() const { return pairFilter; }
    SceneQueries& getQueries() { return queries; }
    JointSet& getJoints() { return joints; }
    EffectorList& getEffectors() { return effectors; }

    /// Held by queries, substeps and changes of the pruners. Take it to run several queries as one.
    void lock() { mutex.lock(); }
    void unlock() { mutex.unlock(); }

    // Contents. Each object has a `release` of its own.

    StaticActor& createStaticActor(const RbActorDesc& desc);
    /// Null, after a report, when the low-level layer is full.
    Body* createBody(const BodyDesc& desc);
    /// Null when the low-level layer is full. The result can be cast to the class of its geometry.
    Shape* createShape(RbActor& actor, const CoreShapeDesc& desc);

    /// Destroys the actors and shapes that were released. Every substep starts with it.
    void releaseDeferred();

    // Copies of the shapes of another scene do not count.
    uint32_t getNbStaticShapes() const { return stats.staticShapes.current; }
    uint32_t getNbDynamicShapes() const { return stats.dynamicShapes.current; }
    uint32_t getNbShapes() const { return getNbStaticShapes() + getNbDynamicShapes(); }

    /// The bodies that sleep and wake together with this one, itself included.
    uint32_t getNbIslandActors(Body& body);
    /// Copies them from position `iterator` on, advances it and returns how many were copied.
    uint32_t getIslandActorArray(Body& body, std::span<PhActor*> buffer, uint32_t& iterator);

    // Stepping.

    /// The length of one substep, in seconds. With 0, substeps do nothing.
    void setTimestep(float seconds);
    float getTimestep() const { return timestep; }
    /// `callTime` is how long the user's forces act. It may differ from the length of the substeps that are due now.
    /// After those, `carriedTime` is left until the time to which the user has moved his kinematic bodies.
    void runSubsteps(uint32_t count, float callTime, float carriedTime, FunctionRef<void()> betweenSubsteps = [] {});
    void runSubsteps(uint32_t count) { runSubsteps(count, static_cast<float>(count) * timestep, 0); }
    /// For callers that give field forces anew between substeps. Otherwise they last until the end of the call.
    void dropFieldForces();
    /// Whether time passed in the last simulate call.
    bool hasAdvanced() const { return substepCount != 0 && timestep != 0; }

    /// Whether bodies with skeletons are stopped at shapes that they would pass through. Any change of the parameters
    /// sets it to `PhParameter::kContinuousCollision`, or its override, unless the scene is restricted.
    void setContinuousCD(bool on);
    bool usesContinuousCollision() const { return ccdContext != nullptr; }

    /// Finds the pairs of shapes whose bounds meet, without advancing time.
    void flushBroadPhase();

    double getSimulatedTime() const { return simulatedTime; }
    uint64_t getTotalSubsteps() const { return totalSubsteps; }

    // Results.

    /// Calls the trigger report, then the contact report, with all that happened since the last delivery.
    void deliverReports() { reports.deliver(callbacks.triggerReport, callbacks.contactReport); }

    /// Publishes poses and velocities to the bodies' getters and to queries. Returns the state of the first low-level
    /// task that ever failed, or 0.
    uint32_t syncResults();

    /// Replace `actors` with those that fell asleep, or woke, since `clearActivityLists`; each appears once.
    void getSleptActors(PhArray<PhActor*>& actors) const;
    void getWokenActors(PhArray<PhActor*>& actors) const;
    void clearActivityLists();

    /// Lists the awake bodies with their published poses. `userDataOf` looks into a public actor.
    void buildActiveTransforms(void* (*userDataOf)(const PhActor&));
    std::span<const PhActiveTransform> getActiveTransforms() const { return activeTransforms; }

    /// What the last simulate call drew.
    const DebugGeometryBuffer& getDebugRenderableBuffer() const { return debugRenderable; }

    /// The time that the phases of the step took since the last call.
    std::array<DynProfileZone, kDynProfileZoneCount> readProfileData();

    // For the scene's own objects.

    FwScene& getFwScene() { return fwScene; }
    NPhaseCore& getNPhaseCore() { return *nphaseCore; }
    BroadPhaseBridge& getBroadPhase() { return *broadPhase; }
    PageUpdates& getPageUpdates() { return pageUpdates; }
    float getInverseTimestep() const { return inverseTimestep; }

    /// Shapes stand at the published poses, as queries and the user's callbacks expect, except within a scope.
    PoseView getPoseView() const { return poseView; }

    /// Switches the view for as long as it lives. Needs the scene's lock.
    class PoseViewScope {
    public:
        PoseViewScope(Scene& scene, PoseView view) : current(scene.poseView), former(std::exchange(current, view)) {}
        ~PoseViewScope() { current = former; }
        PoseViewScope(const PoseViewScope&) = delete;
        PoseViewScope& operator=(const PoseViewScope&) = delete;

    private:
        PoseView& current;
        PoseView former;
    };

    /// The number of the running substep or, between calls, of the next one. It wraps at 31 bits.
    int32_t getStepStamp() const { return stepStamp; }

    /// Whether a body that the user put to sleep at `requestStamp` is still safe from being woken by the scene.
    bool isWithinSleepRequestWindow(int32_t requestStamp) const;

    /// Two bodies lost touch. They are woken at the next substep unless they still share their fate.
    void addWakePair(Body& a, Body& b) { wakePairs.push_back({&a, &b}); }

private:
    friend class Body;
    friend class NPhaseCore;
    friend class RbActor;
    friend class Shape;

    void onShapeReleased(Shape& shape);
    void onActorReleased(RbActor& actor);
    void countShape(const Shape& shape, int32_t change);

    // The phases of a simulate call.
    void refreshParameters();
    void refreshContinuousCollision();
    void runSubstep(const SubstepTime& time);
    void sendMovedBodies(const SubstepTime& time);
    void runBroadPhase();
    void processWakePairs();
    void sendForces(const SubstepTime& time);
    void afterDynamics(const SubstepTime& time);
    void runContinuousCollision();
    void finishTask(DynHandle task, const char* name);
    void visualize();

    PhScene* owner;
    PhSceneLimits limits;
    PhVec3 gravity;
    SceneCallbacks callbacks;
    bool perPointFriction;
    bool hardwareScene;
    SceneMode mode;
    bool restricted;
    ICoreMirrorManager* externalLink;
    MirrorManager* mirrorHook = nullptr;
    std::optional<bool> continuousCollisionWish;
    PhRecursiveMutex mutex;
    PoseView poseView = PoseView::kPublished;

    FwScene fwScene;
    MaterialTable materials;
    PairFilter pairFilter;
    SceneQueries queries;
    ReportBuffer reports;
    PageUpdates pageUpdates;
    JointSet joints{*this};
    EffectorList effectors;
    WheelSet wheels;
    std::unique_ptr<NPhaseCore> nphaseCore;
    std::unique_ptr<BroadPhaseBridge> broadPhase;
    std::unique_ptr<LowLevelTaskPool> taskPool;
    std::unique_ptr<CCDContext> ccdContext;

    PhIdPool actorIds;
    PhIdPool shapeIds;
    PhSlabPool<Body> bodyPool;
    PhSlabPool<StaticActor, 32, memoryTag::kStaticActor> staticActorPool;
    PhArray<RbActor*> deferredActors;
    PhArray<std::unique_ptr<Shape>> deferredShapes;

    /// Kinematic bodies that are awake, and bodies with a pose or velocity that their atom does not have yet.
    IndexedList<Body, &Body::movedSlot> movedBodies;
    IndexedList<Body, &Body::pushedSlot> pushedBodies;  ///< Those that were given a force since the last call.
    IndexedList<Body, &Body::forcedSlot> forcedBodies;  ///< Those whose acceleration may differ from what was sent.
    IndexedList<Body, &Body::sleptSlot> sleptBodies;
    IndexedList<Body, &Body::wokenSlot> wokenBodies;
    PhArray<std::array<Body*, 2>> wakePairs;

    float timestep = 0;
    float inverseTimestep = 0;
    uint32_t substepCount = 0;  ///< Of the last simulate call.
    int32_t stepStamp = 1;
    double simulatedTime = 0;
    uint64_t totalSubsteps = 0;
    std::optional<uint32_t> appliedParameters;  ///< The table's change count when it was last applied.
    bool refreshAllPairs = false;
    uint32_t firstTaskError = 0;

    SceneStats stats;
    PhArray<PhActiveTransform> activeTransforms;
    DebugGeometryBuffer debugRenderable;
};

}  // namespace ph

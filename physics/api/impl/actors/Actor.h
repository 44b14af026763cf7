#pragma once

#include <memory>
#include <optional>

#include "physics/api/actors/PhActorDesc.h"
#include "physics/api/impl/shapes/ApiShape.h"
#include "physics/scene/actors/Body.h"

namespace ph {

class ApiScene;

/// The nearest pose with a unit quaternion; a matrix from outside may have drifted from a pure rotation.
inline PhPose toRigidPose(const PhMat34& pose) {
    return {pose.M.toQuat().unit(), pose.t};
}

/// Turns moments of inertia into their inverses, and back. If one of them is zero, all results are.
PhVec3 safeReciprocal(const PhVec3& moments);

/// The work behind an `ApiActor`, which does the locking and the checks. It owns the core actor and the shapes.
class Actor {
public:
    Actor(PhActor& owner, ApiScene& scene, Scene& coreScene);
    Actor(const Actor&) = delete;
    Actor& operator=(const Actor&) = delete;
    ~Actor();

    /// Makes the core actor and the shapes, and works out the mass. After a failure the actor can only be destroyed.
    bool loadFromDescInternal(const PhActorDesc& desc);

    PhActor& getOwner() const { return owner; }
    ApiScene& getScene() const { return scene; }
    /// Where it is simulated, which need not be the main core scene of `getScene`.
    Scene& getCoreScene() const { return coreScene; }
    RbActor& getCoreActor() const { return *core; }
    /// Null for a static actor.
    Body* getBody() const { return body; }
    float getDensity() const { return density; }
    /// Small, and unique within the public scene, whereas the ids of core actors repeat in each compartment.
    uint32_t getId() const { return id; }

    /// Tries the write lock for a call that may change what the actor's copies in compartments have of it.
    WriteLockGuard lockForChange(Operation operation, MirrorChanges changes) const;

    PhMat34 getGlobalPose() const { return body ? body->getGlobalPose().toMatrix() : staticPose; }
    void moveStaticShapes(const PhMat34& newPose);

    ApiShape* createShape(const PhShapeDesc& desc);
    void releaseShape(const PhShape& shape);

    /// Gives the body the mass properties of its shapes that are not triggers, scaled by `overallDensity` or, if that
    /// is zero, to `totalMass`.
    bool computeMassFromShapes(Operation operation, float overallDensity, float totalMass, bool keepCenter);

    /// Keeps the body awake for a while after the user changed it, unless the user has just put it to sleep.
    void wakeOnChange();
    void setSleepStamp(bool sleepRequested);

    void visualize(DebugGeometryBuffer& buffer) const;

    uint16_t forceFieldMaterial = 0;
    uint64_t lastFieldVisit = 0;  ///< See `ForceFieldManager::newVisit`.

private:
    bool createShapes(const PhActorDesc& desc);
    void visualizeBody(DebugGeometryBuffer& buffer) const;

    PhActor& owner;
    ApiScene& scene;
    Scene& coreScene;
    uint32_t id;
    RbActor* core = nullptr;
    Body* body = nullptr;  ///< `core`, if it is a body.
    PhArray<std::unique_ptr<ApiShape>> shapes;
    PhMat34 staticPose;
    float density = 0;
    std::optional<uint64_t> sleepStamp;  ///< The scene's simulate count when the user last asked for sleep.
};

}  // namespace ph

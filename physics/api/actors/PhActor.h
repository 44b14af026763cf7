#pragma once

#include <span>

#include "physics/api/actors/PhActorDesc.h"
#include "physics/scene/sweeps/SweepTypes.h"

namespace ph {

/// One rigid thing of a scene. It is static, or dynamic, for life; a dynamic one is kinematic while it has
/// `PhBodyFlag::kKinematic`. See `PhActorDesc` and `BodyDescriptor` for the properties.
///
/// A call that only makes sense for a body is refused on a static actor, unless a comment says otherwise, and so is a
/// pose, a velocity or a force that is not finite. Vectors are in world space unless their name says "local".
class PhActor {
public:
    virtual PhScene& getScene() const = 0;
    /// Null for an actor that is simulated in the scene itself.
    virtual PhCompartment* getCompartment() const = 0;
    virtual bool isDynamic() const = 0;

    virtual void setName(const char* name) = 0;
    virtual const char* getName() const = 0;

    /// Leaves `body`, `type` and `shapes` as they are. A dynamic actor has no density then, but the mass of
    /// `saveBodyToDesc`.
    virtual void saveToDesc(PhActorDesc& desc) const = 0;
    /// False for a static actor. Leaves the sleep energy and the sleep damping as they are.
    virtual bool saveBodyToDesc(BodyDescriptor& desc) const = 0;

    // Shapes.

    /// Does not change the mass.
    virtual PhShape* createShape(const PhShapeDesc& desc) = 0;
    /// A static actor cannot give up its last shape.
    virtual void releaseShape(PhShape& shape) = 0;
    /// Creates a shape and releases the former one. Reports take the two for one: a shape that touches both goes on to
    /// touch. Null, with the former shape still there, if the new one can't be made.
    virtual PhShape* replaceShape(PhShape& former, const PhShapeDesc& desc) = 0;
    /// In order of creation, except that the last shape takes the place of a released one.
    virtual std::span<PhShape* const> getShapes() const = 0;
    uint32_t getNbShapes() const { return static_cast<uint32_t>(getShapes().size()); }

    // Pose. Setting it puts the actor there at once, and wakes it. Its velocity stays, it carries nothing along, and a
    // body that it then overlaps is parted from it without a push. A static actor moves too, with a warning.

    virtual void setGlobalPose(const PhMat34& pose) = 0;
    virtual void setGlobalPosition(const PhVec3& position) = 0;
    virtual void setGlobalOrientation(const PhMat33& orientation) = 0;
    virtual void setGlobalOrientationQuat(const PhQuat& orientation) = 0;
    virtual PhMat34 getGlobalPose() const = 0;
    virtual PhVec3 getGlobalPosition() const = 0;
    virtual PhMat33 getGlobalOrientation() const = 0;
    virtual PhQuat getGlobalOrientationQuat() const = 0;

    // Kinematic actors only: travel there during the next simulate call, pushing bodies out of the way. If the call
    // ends between two fixed substeps, the bodies that they push or carry follow in the next.

    virtual void moveGlobalPose(const PhMat34& pose) = 0;
    virtual void moveGlobalPosition(const PhVec3& position) = 0;
    virtual void moveGlobalOrientation(const PhMat33& orientation) = 0;
    virtual void moveGlobalOrientationQuat(const PhQuat& orientation) = 0;

    // The mass frame: the centre of mass and the principal axes. The "offset" setters move it within the actor; the
    // other three move the actor so that the mass frame lands where it is asked to.

    virtual void setCMassOffsetLocalPose(const PhMat34& pose) = 0;
    virtual void setCMassOffsetLocalPosition(const PhVec3& position) = 0;
    virtual void setCMassOffsetLocalOrientation(const PhMat33& orientation) = 0;
    virtual void setCMassOffsetGlobalPose(const PhMat34& pose) = 0;
    virtual void setCMassOffsetGlobalPosition(const PhVec3& position) = 0;
    virtual void setCMassOffsetGlobalOrientation(const PhMat33& orientation) = 0;
    virtual void setCMassGlobalPose(const PhMat34& pose) = 0;
    virtual void setCMassGlobalPosition(const PhVec3& position) = 0;
    virtual void setCMassGlobalOrientation(const PhMat33& orientation) = 0;
    virtual PhMat34 getCMassLocalPose() const = 0;
    virtual PhVec3 getCMassLocalPosition() const = 0;
    virtual PhMat33 getCMassLocalOrientation() const = 0;
    virtual PhMat34 getCMassGlobalPose() const = 0;
    virtual PhVec3 getCMassGlobalPosition() const = 0;
    virtual PhMat33 getCMassGlobalOrientation() const = 0;

    // Mass and inertia. Changing them does not wake the actor.

    /// Leaves the inertia as it is.
    virtual void setMass(float mass) = 0;
    /// Zero for a static actor.
    virtual float getMass() const = 0;
    /// A zero component stops all rotation; the tensor then reads back as zero.
    virtual void setMassSpaceInertiaTensor(const PhVec3& moments) = 0;
    virtual PhVec3 getMassSpaceInertiaTensorVal() const = 0;
    virtual PhMat33 getGlobalInertiaTensorVal() const = 0;
    virtual PhMat33 getGlobalInertiaTensorInverseVal() const = 0;
    /// Recomputes mass, inertia and mass frame from the shapes that are not triggers. One argument must be zero.
    virtual bool updateMassFromShapes(float density, float totalMass) = 0;

    // Motion. A setter wakes the actor if the new speed reaches its sleep threshold.

    virtual void setLinearVelocity(const PhVec3& velocity) = 0;
    virtual void setAngularVelocity(const PhVec3& velocity) = 0;
    virtual PhVec3 getLinearVelocity() const = 0;
    virtual PhVec3 getAngularVelocity() const = 0;
    virtual void setLinearMomentum(const PhVec3& momentum) = 0;
    virtual void setAngularMomentum(const PhVec3& momentum) = 0;
    virtual PhVec3 getLinearMomentumVal() const = 0;
    virtual PhVec3 getAngularMomentumVal() const = 0;
    virtual float computeKineticEnergy() const = 0;
    /// Zero for a static actor.
    virtual PhVec3 getPointVelocity(const PhVec3& point) const = 0;
    /// The same for a point in the mass frame.
    virtual PhVec3 getLocalPointVelocity(const PhVec3& point) const = 0;

    // Forces and torques, for the next simulate call. Not for kinematic actors.

    virtual void addForce(const PhVec3& force, PhForceMode mode = PhForceMode::kForce, bool wake = true) = 0;
    virtual void addLocalForce(const PhVec3& force, PhForceMode mode = PhForceMode::kForce, bool wake = true) = 0;
    virtual void addTorque(const PhVec3& torque, PhForceMode mode = PhForceMode::kForce, bool wake = true) = 0;
    virtual void addLocalTorque(const PhVec3& torque, PhForceMode mode = PhForceMode::kForce, bool wake = true) = 0;
    virtual void addForceAtPos(const PhVec3& force, const PhVec3& point, PhForceMode mode = PhForceMode::kForce,
                               bool wake = true) = 0;
    virtual void addForceAtLocalPos(const PhVec3& force, const PhVec3& point, PhForceMode mode = PhForceMode::kForce,
                                    bool wake = true) = 0;
    virtual void addLocalForceAtPos(const PhVec3& force, const PhVec3& point, PhForceMode mode = PhForceMode::kForce,
                                    bool wake = true) = 0;
    virtual void addLocalForceAtLocalPos(const PhVec3& force, const PhVec3& point,
                                         PhForceMode mode = PhForceMode::kForce, bool wake = true) = 0;

    // Damping, limits and the solver.

    virtual void setLinearDamping(float damping) = 0;
    virtual float getLinearDamping() const = 0;
    virtual void setAngularDamping(float damping) = 0;
    virtual float getAngularDamping() const = 0;
    /// About one turn a second by default; see `BodyDescriptor`.
    virtual void setMaxAngularVelocity(float speed) = 0;
    virtual float getMaxAngularVelocity() const = 0;
    virtual void setCCDMotionThreshold(float threshold) = 0;
    virtual float getCCDMotionThreshold() const = 0;
    virtual void setSolverIterationCount(uint32_t count) = 0;
    virtual uint32_t getSolverIterationCount() const = 0;

    // Sleep. A static actor sleeps, with thresholds of zero. A negative threshold selects the SDK's default.

    virtual bool isSleeping() const = 0;
    /// Bodies that touch sleep and wake together, so this is the same.
    bool isGroupSleeping() const { return isSleeping(); }
    /// Keeps the actor awake for at least that many seconds.
    virtual void wakeUp(float wakeCounter = kWakeInterval) = 0;
    /// Until the next simulate call, only `wakeUp` undoes it.
    virtual void putToSleep() = 0;
    virtual void setSleepLinearVelocity(float speed) = 0;
    virtual float getSleepLinearVelocity() const = 0;
    virtual void setSleepAngularVelocity(float speed) = 0;
    virtual float getSleepAngularVelocity() const = 0;
    virtual void setSleepEnergyThreshold(float energy) = 0;
    virtual float getSleepEnergyThreshold() const = 0;

    // Flags. Reading several tells whether any of them is set.

    virtual void raiseActorFlag(PhActorFlags flags) = 0;
    virtual void clearActorFlag(PhActorFlags flags) = 0;
    virtual bool readActorFlag(PhActorFlags flags) const = 0;
    virtual void raiseBodyFlag(PhBodyFlags flags) = 0;
    virtual void clearBodyFlag(PhBodyFlags flags) = 0;
    virtual bool readBodyFlag(PhBodyFlags flags) const = 0;

    // Groups and reports. Of these, only the threshold and setting the dominance group need a body.

    virtual void setGroup(uint16_t group) = 0;
    virtual uint16_t getGroup() const = 0;
    virtual void setDominanceGroup(uint16_t group) = 0;
    virtual uint16_t getDominanceGroup() const = 0;
    virtual void setForceFieldMaterial(uint16_t material) = 0;
    virtual uint16_t getForceFieldMaterial() const = 0;
    virtual void setContactReportFlags(PhContactPairFlags flags) = 0;
    virtual PhContactPairFlags getContactReportFlags() const = 0;
    virtual void setContactReportThreshold(float threshold) = 0;
    virtual float getContactReportThreshold() const = 0;
    /// Puts the actor's pairs to the `PhUserActorPairFiltering` again.
    virtual void resetUserActorPairFiltering() = 0;

    /// Sweeps the actor's spheres, boxes and capsules, each against what its group and its mask collide with; see
    /// `PhScene::linearOBBSweep`. Hits that `kEveryHit` hands to a report are not counted.
    virtual uint32_t linearSweep(const PhVec3& motion, PhSweepFlags flags, const PhSweepResults& results,
                                 PhSweepCache* cache = nullptr, void* hitData = nullptr) const = 0;

    void* userData = nullptr;

protected:
    ~PhActor() = default;
};

}  // namespace ph

/*
 * Puts an actor's core object behind the public actor interface. A typical setter checks its
 * numbers, takes the write lock, makes sure that the actor has the right kind of body and then
 * runs a small edit on it; disturbBody also wakes the body afterwards. Getters built on readBody
 * take no write lock and fall back to a neutral value when the kind is wrong. Forces in actor or
 * world axes meet in two shared helpers, which hand them to the body in world axes. The body keeps
 * inverse mass, inverse inertia and squared speed limits, so setters and getters convert at this
 * boundary.
 */
#pragma once

#include <functional>

#include "physics/api/actors/PhActor.h"
#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/api/impl/WriteLockGuard.h"
#include "physics/api/impl/actors/Actor.h"

namespace ph {

/// Locks and checks the calls on an actor, and passes them on. Those about its mass and its motion are defined in
/// ApiActorMass.cpp and ApiActorMotion.cpp.
class ApiActor final : public PhActor, public PhAllocateable<memoryTag::kApiActor> {
public:
    // The core actor receives a reference to this object while it is still being built. Since
    // actor is initialised before name and compartment, the core constructor may keep the
    // reference but must not read those two fields through it.
    ApiActor(ApiScene& scene, Scene& coreScene) : actor(*this, scene, coreScene) {}

    // The cast is unchecked, so the argument must really be an ApiActor; a PhActor of another
    // class would give undefined behaviour.
    static const Actor& coreOf(const PhActor& actor) { return static_cast<const ApiActor&>(actor).actor; }
    static Actor& coreOf(PhActor& actor) { return static_cast<ApiActor&>(actor).actor; }

    bool loadFromDesc(const PhActorDesc& desc);

    PhScene& getScene() const override;
    // Can be null, as the field starts out null.
    PhCompartment* getCompartment() const override { return compartment; }
    bool isDynamic() const override;
    void setName(const char* name) override;
    const char* getName() const override;
    void saveToDesc(PhActorDesc& desc) const override;
    bool saveBodyToDesc(BodyDescriptor& desc) const override;

    PhShape* createShape(const PhShapeDesc& desc) override;
    void releaseShape(PhShape& shape) override;
    PhShape* replaceShape(PhShape& former, const PhShapeDesc& desc) override;
    std::span<PhShape* const> getShapes() const override;

    void setGlobalPose(const PhMat34& pose) override;
    void setGlobalPosition(const PhVec3& position) override;
    void setGlobalOrientation(const PhMat33& orientation) override;
    void setGlobalOrientationQuat(const PhQuat& orientation) override;
    PhMat34 getGlobalPose() const override;
    PhVec3 getGlobalPosition() const override;
    PhMat33 getGlobalOrientation() const override;
    PhQuat getGlobalOrientationQuat() const override;

    void moveGlobalPose(const PhMat34& pose) override;
    void moveGlobalPosition(const PhVec3& position) override;
    void moveGlobalOrientation(const PhMat33& orientation) override;
    void moveGlobalOrientationQuat(const PhQuat& orientation) override;

    // The CMassOffset setters change where the mass frame sits within the actor. The Global ones
    // among them take a target in the world and convert it to actor space first.
    void setCMassOffsetLocalPose(const PhMat34& pose) override;
    void setCMassOffsetLocalPosition(const PhVec3& position) override;
    void setCMassOffsetLocalOrientation(const PhMat33& orientation) override;
    void setCMassOffsetGlobalPose(const PhMat34& pose) override;
    void setCMassOffsetGlobalPosition(const PhVec3& position) override;
    void setCMassOffsetGlobalOrientation(const PhMat33& orientation) override;
    // These three keep the offset and move the whole actor instead, until its mass frame lies at
    // the target. They need a simulated body.
    void setCMassGlobalPose(const PhMat34& pose) override;
    void setCMassGlobalPosition(const PhVec3& position) override;
    void setCMassGlobalOrientation(const PhMat33& orientation) override;
    PhMat34 getCMassLocalPose() const override;
    PhVec3 getCMassLocalPosition() const override;
    PhMat33 getCMassLocalOrientation() const override;
    PhMat34 getCMassGlobalPose() const override;
    PhVec3 getCMassGlobalPosition() const override;
    PhMat33 getCMassGlobalOrientation() const override;

    void setMass(float mass) override;
    float getMass() const override;
    void setMassSpaceInertiaTensor(const PhVec3& moments) override;
    PhVec3 getMassSpaceInertiaTensorVal() const override;
    PhMat33 getGlobalInertiaTensorVal() const override;
    PhMat33 getGlobalInertiaTensorInverseVal() const override;
    bool updateMassFromShapes(float density, float totalMass) override;

    void setLinearVelocity(const PhVec3& velocity) override;
    void setAngularVelocity(const PhVec3& velocity) override;
    PhVec3 getLinearVelocity() const override;
    PhVec3 getAngularVelocity() const override;
    void setLinearMomentum(const PhVec3& momentum) override;
    void setAngularMomentum(const PhVec3& momentum) override;
    PhVec3 getLinearMomentumVal() const override;
    PhVec3 getAngularMomentumVal() const override;
    float computeKineticEnergy() const override;
    PhVec3 getPointVelocity(const PhVec3& point) const override;
    PhVec3 getLocalPointVelocity(const PhVec3& point) const override;

    void addForce(const PhVec3& force, PhForceMode mode, bool wake) override;
    void addLocalForce(const PhVec3& force, PhForceMode mode, bool wake) override;
    void addTorque(const PhVec3& torque, PhForceMode mode, bool wake) override;
    void addLocalTorque(const PhVec3& torque, PhForceMode mode, bool wake) override;
    void addForceAtPos(const PhVec3& force, const PhVec3& point, PhForceMode mode, bool wake) override;
    void addForceAtLocalPos(const PhVec3& force, const PhVec3& point, PhForceMode mode, bool wake) override;
    void addLocalForceAtPos(const PhVec3& force, const PhVec3& point, PhForceMode mode, bool wake) override;
    void addLocalForceAtLocalPos(const PhVec3& force, const PhVec3& point, PhForceMode mode, bool wake) override;

    void setLinearDamping(float damping) override;
    float getLinearDamping() const override;
    void setAngularDamping(float damping) override;
    float getAngularDamping() const override;
    void setMaxAngularVelocity(float speed) override;
    float getMaxAngularVelocity() const override;
    void setCCDMotionThreshold(float threshold) override;
    float getCCDMotionThreshold() const override;
    void setSolverIterationCount(uint32_t count) override;
    uint32_t getSolverIterationCount() const override;

    bool isSleeping() const override;
    void wakeUp(float wakeCounter) override;
    void putToSleep() override;
    // A negative argument selects the SDK default here and in the setters of the other two sleep
    // thresholds.
    void setSleepLinearVelocity(float speed) override;
    float getSleepLinearVelocity() const override;
    void setSleepAngularVelocity(float speed) override;
    float getSleepAngularVelocity() const override;
    void setSleepEnergyThreshold(float energy) override;
    float getSleepEnergyThreshold() const override;

    void raiseActorFlag(PhActorFlags flags) override;
    void clearActorFlag(PhActorFlags flags) override;
    bool readActorFlag(PhActorFlags flags) const override;
    void raiseBodyFlag(PhBodyFlags flags) override;
    void clearBodyFlag(PhBodyFlags flags) override;
    bool readBodyFlag(PhBodyFlags flags) const override;

    void setGroup(uint16_t group) override;
    uint16_t getGroup() const override;
    void setDominanceGroup(uint16_t group) override;
    uint16_t getDominanceGroup() const override;
    void setForceFieldMaterial(uint16_t material) override;
    // Reads the core field directly, with no lock and no check of the actor's kind, so static
    // actors can be asked too.
    uint16_t getForceFieldMaterial() const override { return actor.forceFieldMaterial; }
    void setContactReportFlags(PhContactPairFlags flags) override;
    PhContactPairFlags getContactReportFlags() const override;
    void setContactReportThreshold(float threshold) override;
    float getContactReportThreshold() const override;
    void resetUserActorPairFiltering() override;

    uint32_t linearSweep(const PhVec3& motion, PhSweepFlags flags, const PhSweepResults& results, PhSweepCache* cache,
                         void* hitData) const override;

private:
    /// What kind of actor an operation is for. The first two differ only in the wording of the refusal.
    enum class Needs { kBody, kMassProperties, kSimulatedBody, kKinematicBody };

    /// Null, after a report, if the actor is not of that kind.
    Body* requireBody(Operation operation, Needs needs) const;

    // The guard tests false when the lock was not obtained, and the caller must then leave the
    // actor alone. Keep it in a named variable that outlives the last write, as editBody does.
    WriteLockGuard lockForWriting(Operation operation) const;

    /// Refuses the operation unless all its vectors, rotations or poses are finite.
    template <class... Values>
    static bool areFinite(Operation operation, const Values&... values) {
        // The fold stops at the first value that is not finite, so a call with several bad
        // arguments gives one report. Setters run this before they take the lock, and return at
        // once if it fails.
        const bool finite = (values.isFinite() && ...);
        if (!finite) reportRefusal("Actor", operation, "All numbers must be finite!");
        return finite;
    }

    /// Runs `edit(body)` under the write lock, if the actor is of the right kind.
    template <class Edit>
    void editBody(Operation operation, Needs needs, Edit edit) {
        // The lock comes first, so that the body is looked up and edited under one guard, which
        // lives until the end of the if statement. Without the lock, both the kind check and the
        // edit are skipped.
        if (const auto guard = lockForWriting(operation)) {
            if (Body* body = requireBody(operation, needs)) edit(*body);
        }
    }

    /// The same, and then wakes the body.
    template <class Edit>
    void disturbBody(Operation operation, Needs needs, Edit edit) {
        // The wake-up sits inside the edit so that it happens under the same lock, after the
        // change, and not at all when the operation was refused.
        const auto editAndWake = [&](Body& body) {
            edit(body);
            actor.wakeOnChange();
        };
        editBody(operation, needs, editAndWake);
    }

    /// Returns `read(body)`, or a neutral value if the actor is not of the right kind.
    template <class Read>
    auto readBody(Operation operation, Needs needs, Read read) const {
        using Result = std::remove_cvref_t<std::invoke_result_t<Read, const Body&>>;
        // No write lock is taken here, so a read function can call other getters, as
        // computeKineticEnergy does.
        const Body* body = requireBody(operation, needs);
        // Result has no reference or const, so a reference into the body is returned as a copy,
        // and a refusal can yield a default value, such as 0 for a number. A caller that converts
        // the result runs the conversion on that default too.
        return body ? Result(std::invoke(read, *body)) : Result();
    }

    /// `place(body)` moves a body; `staticPose` is where a static actor goes.
    template <class Place>
    void teleport(Operation operation, const PhMat34& staticPose, Place place);

    // Names the axes a vector is given in. World values keep their meaning; actor values are
    // turned by the actor's orientation and, if they are points, also shifted by its position.
    enum class Space { kWorld, kActor };
    // Force and torque share one space and one mode. Callers that have only one of them pass an
    // empty vector for the other.
    void applyForce(Operation operation, Space space, const PhVec3& force, const PhVec3& torque, PhForceMode mode,
                    bool wake);
    // Force and point have separate spaces, which yields the four public combinations.
    void applyForceAtPoint(Operation operation, Space forceSpace, const PhVec3& force, Space pointSpace,
                           const PhVec3& point, PhForceMode mode, bool wake);
    // Both velocity helpers expect the caller to hold the write lock and to pass this actor's own
    // body, because they wake it through the actor field.
    void changeLinearVelocity(Body& body, const PhVec3& velocity);
    void changeAngularVelocity(Body& body, const PhVec3& velocity);
    // The value must already be in the form the body stores: squared for the two speeds, plain for
    // the energy.
    void setSleepSetting(Operation operation, float SleepSettings::* setting, float value);

    /// The centre of mass and the principal axes, in the world.
    static PhPose massFrameOf(const Body& body) { return body.getGlobalPose() * body.getMassLocalPose(); }
    // The diagonal lies along the principal axes and may hold the moments or their reciprocals,
    // since both share those axes. With (1, 2, 3) and a mass frame turned 90 degrees about z, the
    // world tensor has 2, 1, 3 on its diagonal.
    static PhMat33 worldTensor(const Body& body, const PhVec3& diagonal) {
        return rotateDiagonalTensor(PhMat33(massFrameOf(body).q), diagonal);
    }

    // Held by value, so it is destroyed with this object; a reference from coreOf must not outlive
    // the ApiActor.
    Actor actor;
    const char* name = nullptr;
    PhCompartment* compartment = nullptr;
};

}  // namespace ph

#pragma once

// The objects through which a scene tells its user what happened, or asks for a decision.

#include <span>

#include "physics/foundation/math/Pose.h"
#include "physics/scene/PublicTypes.h"
#include "physics/scene/reports/ContactStream.h"

namespace ph {

/// Called while results are fetched. Actors and shapes may be released from inside the call. An actor that is released
/// leaves a trigger without a report.
class PhUserTriggerReport {
public:
    virtual ~PhUserTriggerReport() = default;
    virtual void reportTrigger(PhShape& trigger, PhShape& other, PhTriggerStatus status) = 0;
};

/// The contacts between two actors in one substep. It is valid only during the report.
struct PhContactPair {
    std::array<PhActor*, 2> actors{};
    /// Read it with a `ContactStreamIterator`. At the end of a touch it names the shapes that parted, without points.
    PhContactStream stream{};
    PhVec3 normalForceSum{};  ///< On the first actor, in newtons; needs `PhContactPairFlag::kForces`.
    PhVec3 frictionForceSum{};
    std::array<bool, 2> actorDeleted{};  ///< The actor was released since: its pointer is only a name.
};

/// Called while results are fetched. Actors and shapes may be released from inside the call. An actor that is released
/// ends its touches without a report.
class PhUserContactReport {
public:
    virtual ~PhUserContactReport() = default;
    virtual void reportContactPair(const PhContactPair& pair, PhContactPairFlags events) = 0;
};

/// Called while results are fetched.
class PhUserNotify {
public:
    virtual ~PhUserNotify() = default;

    /// Comes before all other reports. Returning true releases the joint. No actor or shape can be created, and no
    /// shape released, from inside the call.
    virtual bool jointBroken(float breakingImpulse, PhJoint& joint) = 0;

    virtual void actorsWoken(std::span<PhActor* const> actors) = 0;
    virtual void actorsSleeping(std::span<PhActor* const> actors) = 0;
};

/// A question to the user; `filtered` is the answer.
struct PhActorPairFilter {
    std::array<PhActor*, 2> actors{};
    bool filtered = false;  ///< True keeps the two from colliding.
};

/// Decides about the pairs of actors with `PhActorFlag::kFilterActorPairs` when their shapes first come close.
/// Called inside the step, where no actor or shape can be created or released.
class PhUserActorPairFiltering {
public:
    virtual ~PhUserActorPairFiltering() = default;
    virtual void filterActorPairs(std::span<PhActorPairFilter> pairs) = 0;
};

/// The properties of a `PhModifiableContact` that the user changed.
enum class PhContactChange : uint32_t {
    kMinImpulse = 0x1,
    kMaxImpulse = 0x2,
    kError = 0x4,
    kTarget = 0x8,
    kLocalPosition0 = 0x10,
    kLocalPosition1 = 0x20,
    kLocalOrientation0 = 0x40,
    kLocalOrientation1 = 0x80,
    kStaticFriction = 0x100,
    kStaticFrictionV = 0x200,
    kDynamicFriction = 0x400,
    kDynamicFrictionV = 0x800,
    kRestitution = 0x1000,
};
using PhContactChanges = PhFlags<PhContactChange>;

/// One contact point as the solver is about to see it. Vectors are in the contact frame, whose x axis is the normal.
struct PhModifiableContact {
    float minImpulse = 0;
    float maxImpulse = 0;
    PhVec3 error{};        ///< Separation, then the drift along the two tangents.
    PhVec3 target{};       ///< The relative velocity to reach; only that along the normal has an effect.
    PhPose localFrame0{};  ///< The contact frame in the first body's mass frame, or in the world without a body.
    PhPose localFrame1{};
    float staticFriction = 0;
    float staticFrictionV = 0;
    float dynamicFriction = 0;
    float dynamicFrictionV = 0;
    float restitution = 0;
};

/// Sees every contact point of the pairs that ask for contact modification. Called inside the step, where no actor or
/// shape can be created or released.
class PhUserContactModify {
public:
    virtual ~PhUserContactModify() = default;

    /// Only the properties named in `changes` are taken over. Returning false disables the contact for this substep.
    virtual bool modifyContact(PhContactChanges& changes, const PhShape* shape0, const PhShape* shape1,
                               uint32_t featureIndex0, uint32_t featureIndex1, PhModifiableContact& contact) = 0;
};

}  // namespace ph

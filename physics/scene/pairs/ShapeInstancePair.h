#pragma once

#include "physics/dynamics/DynHandle.h"
#include "physics/foundation/math/Pose.h"
#include "physics/scene/materials/MaterialCombination.h"
#include "physics/scene/pairs/ElementInteraction.h"
#include "physics/scene/reports/ActorPair.h"

namespace ph {

class Body;
class Material;

/// What the settings of its two sides ask of a shape pair.
enum class PairFlag : uint32_t {
    kFeatureMaterials = 0x1,  ///< The material of one of the shapes may differ from contact to contact.
    kAnisotropic = 0x4,
    kDisableFriction = 0x8,
    kNoFrictionAnchors = 0x10,
    kProcessContacts = 0x40,  ///< The core goes over the contacts one by one before they are solved.
    kSumForces = 0x80,
    kReportPoints = 0x100,
    kReportPointForces = 0x200,
    kDisableResponse = 0x400,
    kModifyContacts = 0x800,
    kPerPointFriction = 0x2000,
};
using PairFlags = PhFlags<PairFlag>;

/// Two shapes that may push each other. It keeps their touch state and reports their contacts; where the contacts
/// come from is left to a subclass. Its sides are in the order of its actor pair.
class ShapeInstancePair : public ElementInteraction {
public:
    ActorPair& getActorPair() const { return actorPair; }
    /// Null for a side without a body.
    Body* getBody(int side) const;

    void updateState() override;

    bool isTouching() const { return touching; }
    bool lostTouchThisStep() const;

    /// Records a change of touch. A lost touch wakes the bodies that it may have held up.
    void setTouching(bool on);

    /// Their motion has parted the bounds of the shapes. Unless one of them sleeps, only a lost touch wakes them then.
    void onBoundsParted();

    /// Ends the touch for good, before the pair is destroyed.
    void separate();

    /// Applies materials and the user's contact modification to this substep's contacts.
    virtual void processContacts() = 0;

    /// Adds the pair, with its points and forces, to the actor pair's report; at most once per substep.
    void gatherContactReport();

protected:
    ShapeInstancePair(Shape& shape0, Shape& shape1, ActorPair& pair, InteractionType kind)
        : ElementInteraction(shape0, shape1, kind), actorPair(pair) {}
    ~ShapeInstancePair() = default;

    PairFlags getPairFlags() const { return pairFlags; }
    void onActorActivityChanged() override { updateBodyCount(); }

    /// A contact may wander by this share of the skin widths and still be the same contact.
    static constexpr float kPersistenceShare = 0.2f;

    /// The touched part of each shape.
    using Features = std::array<uint32_t, 2>;

    /// Whether the solver will see both sides: one is awake, and the other is no sleeping dynamic body.
    bool isInSolver() const;
    /// The frame of a side's atom; that of the world without one.
    PhPose getBodyPose(int side) const;
    /// The depth at which the two shapes rest in each other: the sum of their skin widths, or less if a body is thin.
    float getRestDepth() const;
    float getSkinWidths() const;
    PhConstraintDominance getDominance() const;

    /// Gives a low-level contact the friction and the restitution of the materials that meet in it.
    void applyMaterials(DynHandle contact, const Features& features) const;
    /// Shows a low-level contact to the user, if the pair asks for that. False when its contacts are gone afterwards.
    bool modifyContact(DynHandle contact) const;

    /// A contact as a report wants it.
    struct SolvedContact {
        PhVec3 point;
        PhVec3 normal;
        float positionError;  ///< The separation plus the depth at rest.
        Features features;
        float normalImpulse = 0;
        PhVec3 frictionImpulse{};
    };

    void writeContact(ActorPairReport& report, const SolvedContact& contact) const;

private:
    friend class NPhaseCore;

    virtual void writeContacts(ActorPairReport& report) const = 0;

    void onActivate() override { updateReportListing(true); }
    void onDeactivate() override { updateReportListing(false); }

    void applyAnisotropicFriction(DynHandle contact, const Material& material0, const Material& material1) const;

    PairFlags computePairFlags() const;
    void wakeBodies() const;
    void updateReportListing(bool active);
    void updateBodyCount();

    ActorPair& actorPair;
    PairFlags pairFlags;
    CombinedFriction friction;  ///< Of the two shapes' own materials.
    uint32_t materialChangeCount = 0;
    ListSlot reportSlot;
    int32_t lostTouchStamp = kNoStamp;
    int32_t gatherStamp = kNoStamp;
    bool touching = false;
    bool hadContacts = false;
};

}  // namespace ph

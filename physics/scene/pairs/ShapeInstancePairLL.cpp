/*
 * Keeps one low-level contact manager in step with a shape pair. A change in the pair's state
 * either updates the live manager or, when a property fixed at creation differs, replaces it, and
 * describeManager supplies the values for both. The manager is switched on only while the pair is
 * in the solver. Once it is on, its contacts can be fetched one by one, to be modified by
 * processContacts or copied into a report by writeContacts.
 */
#include "physics/scene/pairs/ShapeInstancePairLL.h"

#include "physics/dynamics/DynContactConstraint.h"
#include "physics/scene/Scene.h"
#include "physics/scene/materials/MaterialCombination.h"
#include "physics/scene/pairs/NPhaseCore.h"

namespace ph {
namespace {

/// The flags that are fixed for the life of a manager.
constexpr PairFlags kManagerFlags{PairFlag::kProcessContacts,   PairFlag::kSumForces,       PairFlag::kReportPoints,
                                  PairFlag::kReportPointForces, PairFlag::kDisableResponse, PairFlag::kModifyContacts,
                                  PairFlag::kPerPointFriction};

std::array<uint32_t, 2> featuresOf(DynHandle contact) {
    return {DynContactConstraintGetInt(contact, DynContactInt::kFeature0),
            DynContactConstraintGetInt(contact, DynContactInt::kFeature1)};
}

}  // namespace

ShapeInstancePairLL::~ShapeInstancePairLL() {
    // The derived part is already gone here and beforeManagerRelease is not called, so a derived
    // class has to give up its own use of the manager in its own destructor.
    if (manager != kDynNoHandle) DynManagerDestroy(manager);
}

void ShapeInstancePairLL::destroy(InteractionPools& pools) {
    pools.lowLevelPairs.destroy(this);
}

void ShapeInstancePairLL::updateState() {
    // Read before the base class runs, because the comparison below needs the flags from before
    // the update.
    const PairFlags oldFlags = getPairFlags();
    ShapeInstancePair::updateState();

    // Turning on kProcessContacts, for example, changes modifiableContacts, which updateManager
    // cannot set, so the manager is replaced. kDisableFriction only changes the friction values
    // and is handled by an update.
    if (manager == kDynNoHandle || (oldFlags & kManagerFlags) != (getPairFlags() & kManagerFlags)) {
        return replaceManager();
    }
    updateManager(describeManager());
    updateManagerActivity();
}

void ShapeInstancePairLL::setNotificationMode(bool on) {
    // The new mode is stored before the manager is replaced, since describeManager reads it.
    // Setting the same mode again does nothing.
    if (std::exchange(notificationMode, on) != on) replaceManager();
}

DynManagerDesc ShapeInstancePairLL::describeManager() {
    using enum PairFlag;
    const PairFlags flags = getPairFlags();
    const Material& material0 = getShape(0).resolveMaterial();
    const Material& material1 = getShape(1).resolveMaterial();
    const CombinedFriction friction =
        flags.has(kDisableFriction) ? CombinedFriction{} : combineFriction(material0, material1);
    const float skins = getSkinWidths();
    const PhConstraintDominance dominance = getDominance();

    // A reader of userData has to cast it back to ShapeInstancePair, the type stored here. Passing
    // on the present touch state lets a replacement start from what its predecessor had found.
    return {.userData = static_cast<ShapeInstancePair*>(this),
            .bodyShape0 = getShape(0).getBodyShape(),
            .bodyShape1 = getShape(1).getBodyShape(),
            .staticFriction = friction.staticFriction,
            .dynamicFriction = friction.dynamicFriction,
            .restitution = combineRestitution(material0, material1),
            .accumulateImpulses = flags.has({kSumForces, kReportPointForces}),
            .modifiableContacts = flags.has({kProcessContacts, kPerPointFriction}) || notificationMode,
            .contactDistance = getRestDepth(),
            .skinWidths = skins,
            .persistenceTolerance = kPersistenceShare * skins,
            .noResponse = flags.has(kDisableResponse),
            .dominance0 = dominance.dominance0,
            .dominance1 = dominance.dominance1,
            .touching = isTouching()};
}

// Sets only part of the description. A new field that can change during a manager's life needs a
// setter here, or its flag in kManagerFlags so that the manager is replaced.
void ShapeInstancePairLL::updateManager(const DynManagerDesc& desc) {
    DynManagerSetFloat(manager, DynManagerFloat::kStaticFriction, desc.staticFriction);
    DynManagerSetFloat(manager, DynManagerFloat::kDynamicFriction, desc.dynamicFriction);
    DynManagerSetFloat(manager, DynManagerFloat::kRestitution, desc.restitution);
    DynManagerSetFloat(manager, DynManagerFloat::kContactDistance, desc.contactDistance);
    DynManagerSetFloat(manager, DynManagerFloat::kSkinWidths, desc.skinWidths);
    DynManagerSetFloat(manager, DynManagerFloat::kPersistenceTolerance, desc.persistenceTolerance);
    DynManagerSetFloat(manager, DynManagerFloat::kDominance0, desc.dominance0);
    DynManagerSetFloat(manager, DynManagerFloat::kDominance1, desc.dominance1);
}

void ShapeInstancePairLL::replaceManager() {
    // Runs before the first creation too, when there is no manager to release yet.
    beforeManagerRelease();
    if (manager != kDynNoHandle) DynManagerDestroy(manager);
    manager = DynManagerCreate(getScene().getFwScene().getContext(), describeManager());
    // Without this reset, updateManagerActivity would take the new manager for an active one and
    // skip its activation.
    managerActive = false;
    // After a failed creation the pair counts as not touching and afterManagerCreation is not
    // called. The empty handle makes the next updateState try again.
    if (manager == kDynNoHandle) return setTouching(false);
    updateManagerActivity();
    afterManagerCreation();
}

void ShapeInstancePairLL::onActorActivityChanged() {
    ShapeInstancePair::onActorActivityChanged();
    updateManagerActivity();
}

void ShapeInstancePairLL::updateManagerActivity() {
    const bool wanted = isInSolver();
    if (manager == kDynNoHandle || wanted == managerActive) return;

    managerActive = wanted;
    if (wanted) {
        DynManagerActivate(manager);
    } else {
        DynManagerDeactivate(manager);
    }
}

// The span points into a scratch buffer shared through the scene's NPhaseCore. The next call, even
// for another pair, overwrites it, so it must not be kept or used across such a call.
std::span<const DynHandle> ShapeInstancePairLL::getContacts() const {
    if (!managerActive) return {};
    PhArray<DynHandle>& contacts = getScene().getNPhaseCore().getContactScratch();
    contacts.resize(DynManagerGetConstraintCount(manager));
    DynManagerGetConstraints(manager, contacts.data());
    return contacts;
}

void ShapeInstancePairLL::processContacts() {
    using enum PairFlag;
    if (!getPairFlags().has(kProcessContacts)) return;

    // Otherwise what the manager was given holds for every contact.
    const bool needsMaterials = getPairFlags().has({kFeatureMaterials, kAnisotropic, kNoFrictionAnchors});
    for (const DynHandle contact : getContacts()) {
        // Materials go first, so that modifyContact has the last word on the contact. When it
        // returns false, the remaining contacts are left as they are.
        if (needsMaterials) applyMaterials(contact, featuresOf(contact));
        if (!modifyContact(contact)) return;
    }
}

void ShapeInstancePairLL::writeContacts(ActorPairReport& report) const {
    const PhPose bodyPose = getBodyPose(0);
    for (const DynHandle contact : getContacts()) {
        // The contact's frame is relative to body 0, and its x axis is the normal. An impulse of
        // (5, 3, 0) therefore gives a normal impulse of 5 and a friction impulse of (0, 3, 0)
        // rotated out of the frame.
        const PhPose frame = bodyPose * DynContactConstraintGetPose(contact, DynContactPose::kFrame0);
        const PhVec3 impulse = DynContactConstraintGetVec(contact, DynContactVec::kImpulse);
        writeContact(report, {.point = frame.p,
                              .normal = frame.rotate(kAxisX),
                              .positionError = DynContactConstraintGetVec(contact, DynContactVec::kPositionError).x,
                              .features = featuresOf(contact),
                              .normalImpulse = impulse.x,
                              .frictionImpulse = frame.rotate({0, impulse.y, impulse.z})});
    }
}

}  // namespace ph

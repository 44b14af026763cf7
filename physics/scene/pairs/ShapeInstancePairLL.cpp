#include "physics/scene/pairs/ShapeInstancePairLL.h"

#include "physics/dynamics/DynContactConstraint.h"
#include "physics/scene/Scene.h"
#include "physics/scene/materials/MaterialCombination.h"
#include "physics/scene/pairs/ContactModification.h"
#include "physics/scene/pairs/NPhaseCore.h"

namespace ph {
namespace {

/// The flags that are fixed for the life of a manager.
constexpr PairFlags kManagerFlags{PairFlag::kProcessContacts,   PairFlag::kSumForces,       PairFlag::kReportPoints,
                                  PairFlag::kReportPointForces, PairFlag::kDisableResponse, PairFlag::kModifyContacts,
                                  PairFlag::kPerPointFriction};

/// A contact may wander by this share of the skin widths and still be the same contact.
constexpr float kPersistenceShare = 0.2f;

}  // namespace

void ShapeInstancePairLL::destroy(InteractionPools& pools) {
    pools.lowLevelPairs.destroy(this);
}

void ShapeInstancePairLL::updateState() {
    const PairFlags oldFlags = getPairFlags();
    ShapeInstancePair::updateState();

    const DynManagerDesc desc = describeManager();
    if (manager != kDynNoHandle && (oldFlags & kManagerFlags) == (getPairFlags() & kManagerFlags)) {
        updateManager(desc);
    } else {
        releaseManager();
        manager = DynManagerCreate(getScene().getFwScene().getContext(), desc);
        if (manager == kDynNoHandle) setTouching(false);
    }
    updateManagerActivity();
}

DynManagerDesc ShapeInstancePairLL::describeManager() {
    using enum PairFlag;
    const PairFlags flags = getPairFlags();
    const Material& material0 = getShape(0).resolveMaterial();
    const Material& material1 = getShape(1).resolveMaterial();
    const CombinedFriction friction =
        flags.has(kDisableFriction) ? CombinedFriction{} : combineFriction(material0, material1);
    const float skin = getShape(0).getSkinWidth() + getShape(1).getSkinWidth();
    const PhConstraintDominance dominance = getScene().getPairFilter().getDominanceGroupPair(
        getRbActor(0).getDominanceGroup(), getRbActor(1).getDominanceGroup());

    return {.userData = static_cast<ShapeInstancePair*>(this),
            .bodyShape0 = getShape(0).getBodyShape(),
            .bodyShape1 = getShape(1).getBodyShape(),
            .staticFriction = friction.staticFriction,
            .dynamicFriction = friction.dynamicFriction,
            .restitution = combineRestitution(material0, material1),
            .accumulateImpulses = flags.has({kSumForces, kReportPointForces}),
            .modifiableContacts = flags.has({kProcessContacts, kPerPointFriction}),
            .contactDistance = skin,
            .persistenceTolerance = kPersistenceShare * skin,
            .noResponse = flags.has(kDisableResponse),
            .dominance0 = dominance.dominance0,
            .dominance1 = dominance.dominance1,
            .touching = isTouching()};
}

void ShapeInstancePairLL::updateManager(const DynManagerDesc& desc) {
    DynManagerSetFloat(manager, DynManagerFloat::kStaticFriction, desc.staticFriction);
    DynManagerSetFloat(manager, DynManagerFloat::kDynamicFriction, desc.dynamicFriction);
    DynManagerSetFloat(manager, DynManagerFloat::kRestitution, desc.restitution);
    DynManagerSetFloat(manager, DynManagerFloat::kContactDistance, desc.contactDistance);
    DynManagerSetFloat(manager, DynManagerFloat::kPersistenceTolerance, desc.persistenceTolerance);
    DynManagerSetFloat(manager, DynManagerFloat::kDominance0, desc.dominance0);
    DynManagerSetFloat(manager, DynManagerFloat::kDominance1, desc.dominance1);
}

void ShapeInstancePairLL::releaseManager() {
    if (manager != kDynNoHandle) DynManagerDestroy(std::exchange(manager, kDynNoHandle));
    managerActive = false;
}

void ShapeInstancePairLL::onActorActivityChanged() {
    ShapeInstancePair::onActorActivityChanged();
    updateManagerActivity();
}

void ShapeInstancePairLL::updateManagerActivity() {
    const auto isInSolver = [](const Body* body) { return body == nullptr || body->isActive() || body->isKinematic(); };
    const bool wanted = isActive() && isInSolver(getBody(0)) && isInSolver(getBody(1));
    if (manager == kDynNoHandle || wanted == managerActive) return;

    managerActive = wanted;
    if (wanted) {
        DynManagerActivate(manager);
    } else {
        DynManagerDeactivate(manager);
    }
}

std::span<const DynHandle> ShapeInstancePairLL::getContacts() const {
    if (!managerActive) return {};
    PhArray<DynHandle>& contacts = getScene().getNPhaseCore().getContactScratch();
    contacts.resize(DynManagerGetConstraintCount(manager));
    DynManagerGetConstraints(manager, contacts.data());
    return contacts;
}

PhPose ShapeInstancePairLL::getBodyPose(int side) const {
    const Body* body = getBody(side);
    return body != nullptr ? body->getComPose() : PhPose{};
}

void ShapeInstancePairLL::processContacts() {
    using enum PairFlag;
    const PairFlags flags = getPairFlags();
    if (!flags.has(kProcessContacts)) return;

    PhUserContactModify* user = flags.has(kModifyContacts) ? getScene().getCallbacks().contactModify : nullptr;
    for (const DynHandle contact : getContacts()) {
        if (flags.has(kAnisotropic) && !flags.has(kDisableFriction)) applyAnisotropicFriction(contact);
        if (flags.has(kNoFrictionAnchors)) {
            const float separation = DynContactConstraintGetVec(contact, DynContactVec::kPositionError).x;
            DynContactConstraintSetVec(contact, DynContactVec::kPositionError, {separation, 0, 0});
        }
        if (user != nullptr && !invokeContactModify(contact, *user, getShape(0), getShape(1))) return;
    }
}

void ShapeInstancePairLL::applyAnisotropicFriction(DynHandle contact) const {
    const PhQuat bodyRotation = getBodyPose(0).q;
    PhPose frame = DynContactConstraintGetPose(contact, DynContactPose::kFrame0);
    const PhQuat oldAxes = bodyRotation * frame.q;
    const PhVec3 normal = oldAxes.rotate(kAxisX);

    const auto surface = [&](int side) {
        return Surface{getShape(side).resolveMaterial(), getShape(side).getGlobalPose().M};
    };
    const ContactFriction friction = combineAnisotropicFriction(surface(0), surface(1), normal);

    // Turn the contact frame about the normal onto the friction directions; the drift is measured along its axes.
    const PhQuat newAxes = PhMat33::fromColumns(normal, friction.tangents.first, friction.tangents.second).toQuat();
    const PhVec3 error = DynContactConstraintGetVec(contact, DynContactVec::kPositionError);
    frame.q = bodyRotation.conjugate() * newAxes;
    DynContactConstraintSetPose(contact, DynContactPose::kFrame0, frame);
    DynContactConstraintSetVec(contact, DynContactVec::kPositionError, newAxes.inverseRotate(oldAxes.rotate(error)));

    DynContactConstraintSetFloat(contact, DynContactFloat::kStaticFriction, friction.staticFriction);
    DynContactConstraintSetFloat(contact, DynContactFloat::kStaticFrictionV, friction.staticFrictionV);
    DynContactConstraintSetFloat(contact, DynContactFloat::kDynamicFriction, friction.dynamicFriction);
    DynContactConstraintSetFloat(contact, DynContactFloat::kDynamicFrictionV, friction.dynamicFrictionV);
    DynContactConstraintSetInt(contact, DynContactInt::kAnisotropic, friction.flags.has(PhMaterialFlag::kAnisotropic));
}

void ShapeInstancePairLL::writeContacts(ActorPairReport& report) const {
    const PairFlags flags = getPairFlags();
    const PhPose bodyPose = getBodyPose(0);
    const float skin = getShape(0).getSkinWidth() + getShape(1).getSkinWidth();
    const float inverseTimestep = getScene().getInverseTimestep();

    for (const DynHandle contact : getContacts()) {
        const PhPose frame = bodyPose * DynContactConstraintGetPose(contact, DynContactPose::kFrame0);
        const PhVec3 normal = frame.rotate(kAxisX);
        const PhVec3 force = DynContactConstraintGetVec(contact, DynContactVec::kImpulse) * inverseTimestep;

        // Taking the skin off again leaves rounding noise on contacts that just touch.
        constexpr float kSeparationNoise = 2e-6f;
        const float separation = DynContactConstraintGetVec(contact, DynContactVec::kPositionError).x - skin;
        report.contacts.addContact(normal,
                                   {.position = frame.p,
                                    .separation = separation > 0 && separation < kSeparationNoise ? 0 : separation,
                                    .force = force.x,
                                    .featureIndices = {DynContactConstraintGetInt(contact, DynContactInt::kFeature0),
                                                       DynContactConstraintGetInt(contact, DynContactInt::kFeature1)}});

        if (!flags.has(PairFlag::kSumForces)) continue;
        report.normalForceSum += normal * force.x;
        report.frictionForceSum += frame.rotate({0, force.y, force.z});
    }
}

}  // namespace ph

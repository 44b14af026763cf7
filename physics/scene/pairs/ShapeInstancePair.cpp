/*
 * Holds what shape pairs share whatever the source of their contacts: cached settings, touch
 * state, waking and reporting. updateState condenses shapes, actors, materials and scene into
 * flags and a combined friction, and the later steps read those flags instead of asking again. The
 * subclass reports touch through setTouching, which wakes bodies when support may be gone, and
 * passes its contacts through applyMaterials and modifyContact. For a report, gatherContactReport
 * opens the pair's entry and calls the subclass's writeContacts, which hands solved contacts back
 * to writeContact.
 */
#include "physics/scene/pairs/ShapeInstancePair.h"

#include "physics/dynamics/DynContactConstraint.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/Scene.h"
#include "physics/scene/materials/MaterialCombination.h"
#include "physics/scene/meshes/ConvexShape.h"
#include "physics/scene/pairs/ContactModification.h"
#include "physics/scene/pairs/NPhaseCore.h"

namespace ph {
namespace {

// A body rests in its support by no more than a share of how far it reaches in its thinnest direction. Deeper, its
// shortest way out might lead through the other side, or back over the seam that it has just crossed. Even a body
// without thickness rests a little deep, or it would never come to rest.
constexpr float kMaxRestShare = 0.75f;
constexpr float kMinSkinShare = 0.01f;

// A side without a body, or a triangle mesh, sets no limit, so the other side alone decides the
// depth. With no limit on either side, getRestDepth falls back to the full skin widths.
float reachOf(const Shape& shape) {
    if (shape.getBody() == nullptr || shape.getType() == PhShapeType::kTriangleMesh) return kMaxFloat;
    if (shape.getType() == PhShapeType::kConvex)
        return static_cast<const ConvexShape&>(shape).getConvexMesh().getHull().getHalfThickness();
    const PhVec3 extents = shape.computeLocalBounds().extents();
    return std::min({extents.x, extents.y, extents.z});
}

void setFriction(DynHandle contact, const CombinedFriction& friction) {
    DynContactConstraintSetFloat(contact, DynContactFloat::kStaticFriction, friction.staticFriction);
    DynContactConstraintSetFloat(contact, DynContactFloat::kStaticFrictionV, friction.staticFrictionV);
    DynContactConstraintSetFloat(contact, DynContactFloat::kDynamicFriction, friction.dynamicFriction);
    DynContactConstraintSetFloat(contact, DynContactFloat::kDynamicFrictionV, friction.dynamicFrictionV);
    DynContactConstraintSetInt(contact, DynContactInt::kAnisotropic, friction.flags.has(PhMaterialFlag::kAnisotropic));
}

}  // namespace

Body* ShapeInstancePair::getBody(int side) const {
    return getShape(side).getBody();
}

bool ShapeInstancePair::isInSolver() const {
    const auto takesPart = [](const Body* body) { return body == nullptr || body->isActive() || body->isKinematic(); };
    return isActive() && takesPart(getBody(0)) && takesPart(getBody(1));
}

PhPose ShapeInstancePair::getBodyPose(int side) const {
    const Body* body = getBody(side);
    return body != nullptr ? body->getComPose() : PhPose{};
}

float ShapeInstancePair::getSkinWidths() const {
    return getShape(0).getSkinWidth() + getShape(1).getSkinWidth();
}

float ShapeInstancePair::getRestDepth() const {
    const float skins = getSkinWidths();
    const float reach = std::min(reachOf(getShape(0)), reachOf(getShape(1)));
    // With skins of 0.05 in total and a reach of 0.04, the depth is 0.75 * 0.04 = 0.03. A reach of
    // 0.1 would give 0.075 and is cut to 0.05; a reach of 0 is raised to 0.0005.
    return std::clamp(kMaxRestShare * reach, kMinSkinShare * skins, skins);
}

PhConstraintDominance ShapeInstancePair::getDominance() const {
    // The dominance table only matters between two bodies; against a side without one the default
    // applies.
    if (!getBody(0) || !getBody(1)) return {};
    return getScene().getPairFilter().getDominanceGroupPair(getRbActor(0).getDominanceGroup(),
                                                            getRbActor(1).getDominanceGroup());
}

void ShapeInstancePair::updateState() {
    // The old flags are kept for the comparison below. The new ones must be in place first, since
    // the checks and the report listing that follow read them.
    const PairFlags oldFlags = std::exchange(pairFlags, computePairFlags());
    const CombinedFriction newFriction = combineFriction(getShape(0).resolveMaterial(), getShape(1).resolveMaterial());
    const uint32_t newChangeCount = getScene().getMaterials().getChangeCount();
    // Where the friction is worked out for each contact, only the contact knows whether it has changed.
    const bool mayHaveOtherContacts = std::exchange(materialChangeCount, newChangeCount) != newChangeCount &&
                                      pairFlags.has({PairFlag::kFeatureMaterials, PairFlag::kAnisotropic});
    // The exchange stands first in the condition so that the new friction is stored whatever the
    // other tests say.
    const bool holdsAsBefore = std::exchange(friction, newFriction) == newFriction && !mayHaveOtherContacts &&
                               oldFlags.has(PairFlag::kDisableResponse) == pairFlags.has(PairFlag::kDisableResponse);
    // A sleeper may lie still only thanks to the old friction or response, so a change has to wake
    // it. Without touch there is nothing that the change could upset.
    if (touching && !holdsAsBefore) wakeBodies();
    updateReportListing(isActive());
    updateBodyCount();
}

// Merges the settings of both sides, so that one shape, actor or material asking for something is
// enough. Reads current settings and stores nothing; updateState does that.
PairFlags ShapeInstancePair::computePairFlags() const {
    using enum PairFlag;
    const Scene& scene = getScene();
    const PhContactPairFlags notify = actorPair.notifyFlags();
    const PhShapeFlags shapeFlags = getShape(0).getFlags() | getShape(1).getFlags();
    const PhActorFlags actorFlags = getRbActor(0).getActorFlags() | getRbActor(1).getActorFlags();
    const PhMaterialFlags materialFlags = getShape(0).resolveMaterial().flags | getShape(1).resolveMaterial().flags;
    const bool drawsForces = sdkParameters.isOn(PhParameter::kVisualizeContactForce);

    PairFlags flags;
    // Drawing contact forces needs the same sums as a force report, even if the user asked for no
    // report.
    flags.set(kSumForces, notify.has(PhContactPairFlag::kForces) || drawsForces);
    flags.set(kReportPoints, notify.has({PhContactPairFlag::kAnyReport, PhContactPairFlag::kContactModification}) ||
                                 sdkParameters.drawsContacts());
    flags.set(kReportPointForces, shapeFlags.has(PhShapeFlag::kPointForces) || drawsForces);
    flags.set(kModifyContacts,
              notify.has(PhContactPairFlag::kContactModification) || actorFlags.has(PhActorFlag::kContactModification));
    flags.set(kDisableResponse, shapeFlags.has(PhShapeFlag::kDisableResponse) ||
                                    actorFlags.has(PhActorFlag::kDisableResponse) ||
                                    notify.has(PhContactPairFlag::kNoResponse));
    flags.set(kPerPointFriction, scene.usesPerPointFriction() || actorFlags.has(PhActorFlag::kPerPointFriction));
    flags.set(kAnisotropic, materialFlags.has(PhMaterialFlag::kAnisotropic));
    flags.set(kDisableFriction, materialFlags.has(PhMaterialFlag::kDisableFriction));
    flags.set(kNoFrictionAnchors, materialFlags.has(PhMaterialFlag::kNoFrictionAnchors));
    flags.set(kFeatureMaterials, getShape(0).hasFeatureMaterials() || getShape(1).hasFeatureMaterials());
    // Derived from the flags set above, so it has to stay behind them.
    flags.set(kProcessContacts, flags.has({kModifyContacts, kFeatureMaterials, kAnisotropic, kNoFrictionAnchors}));
    return flags;
}

// Takes the activity as an argument because activation and deactivation pass the state that they
// bring about, while updateState passes the current one.
void ShapeInstancePair::updateReportListing(bool active) {
    const bool needsProcessing =
        pairFlags.has({PairFlag::kProcessContacts, PairFlag::kSumForces, PairFlag::kReportPoints});
    // A pair that needs nothing and is not listed skips the core altogether. One that is still
    // listed must go through, or it would stay in the list after its settings were withdrawn.
    if (needsProcessing || reportSlot.isListed()) {
        getScene().getNPhaseCore().setReportListed(*this, active && needsProcessing);
    }
}

// A resting kinematic body separates islands as static ground does; a moving one wakes everything near it.
void ShapeInstancePair::updateBodyCount() {
    const auto isRestingKinematic = [](const Body* body) {
        return body != nullptr && body->isKinematic() && !body->isActive();
    };
    setCounted(!isRestingKinematic(getBody(0)) && !isRestingKinematic(getBody(1)));
}

bool ShapeInstancePair::lostTouchThisStep() const {
    // A touch lost and found again within the same step does not count, as the pair is touching
    // once more.
    return !touching && lostTouchStamp == getScene().getStepStamp();
}

void ShapeInstancePair::setTouching(bool on) {
    // Repeated calls with the same state must stop here, or the actor pair would count one touch
    // several times.
    if (on == touching) return;
    touching = on;
    // Stays set when the touch ends, so that separate can still wake the bodies later. Only
    // onBoundsParted clears it.
    hadContacts |= on;
    actorPair.countTouch(on);

    Body* body0 = getBody(0);
    Body* body1 = getBody(1);
    if (on) {
        // A kinematic body that arrives deep in a sleeper may rest from then on, and the sleeper would stay in it.
        const auto isArriving = [](const Body* body) { return body && body->isKinematic() && body->isActive(); };
        if (isArriving(body0) || isArriving(body1)) wakeBodies();
        return;
    }

    lostTouchStamp = getScene().getStepStamp();
    // Two bodies are handed to the scene as a pair, while a lone body is woken right here. At
    // least one side must have a body, since the other branch uses it without a check.
    if (body0 != nullptr && body1 != nullptr) {
        getScene().addWakePair(*body0, *body1);
    } else {
        (body0 != nullptr ? body0 : body1)->wakeIfDynamic();
    }
}

// The bounds of bricks that stand side by side meet and part at every tremble. Such a wall would never fall asleep.
void ShapeInstancePair::onBoundsParted() {
    // A side without a body does not count as awake, so a pair with static ground keeps its memory
    // of past contacts. To have an effect, this must run before separate.
    const auto isAwake = [](const Body* body) { return body != nullptr && !body->isKinematic() && body->isActive(); };
    if (isAwake(getBody(0)) && isAwake(getBody(1))) hadContacts = false;
}

// Wakes on two grounds: setTouching handles a touch that ends right now, and hadContacts covers
// one that ended earlier while the pair lived on.
void ShapeInstancePair::separate() {
    setTouching(false);
    if (hadContacts) wakeBodies();
}

void ShapeInstancePair::wakeBodies() const {
    for (Body* body : {getBody(0), getBody(1)}) {
        if (body != nullptr) body->wakeIfDynamic();
    }
}

// Works with the materials at the touched features, which may differ from the shapes' own
// materials that updateState combined. The flags of both are merged, so one material is enough to
// switch friction off, and that takes precedence over anisotropy.
void ShapeInstancePair::applyMaterials(DynHandle contact, const Features& features) const {
    const MaterialTable& materials = getScene().getMaterials();
    const Material& material0 = materials.resolve(getShape(0).getFeatureMaterial(features[0]));
    const Material& material1 = materials.resolve(getShape(1).getFeatureMaterial(features[1]));
    const PhMaterialFlags flags = material0.flags | material1.flags;

    DynContactConstraintSetFloat(contact, DynContactFloat::kRestitution, combineRestitution(material0, material1));
    if (flags.has(PhMaterialFlag::kDisableFriction)) {
        setFriction(contact, {});
    } else if (flags.has(PhMaterialFlag::kAnisotropic)) {
        applyAnisotropicFriction(contact, material0, material1);
    } else {
        setFriction(contact, combineFriction(material0, material1));
    }
    if (flags.has(PhMaterialFlag::kNoFrictionAnchors)) {
        // Keeps the part along the normal, which is the separation, and drops the sideways drift,
        // so that friction does not pull the contact back to where it began.
        const float separation = DynContactConstraintGetVec(contact, DynContactVec::kPositionError).x;
        DynContactConstraintSetVec(contact, DynContactVec::kPositionError, {separation, 0, 0});
    }
}

void ShapeInstancePair::applyAnisotropicFriction(DynHandle contact, const Material& material0,
                                                 const Material& material1) const {
    const PhQuat bodyRotation = getBodyPose(0).q;
    PhPose frame = DynContactConstraintGetPose(contact, DynContactPose::kFrame0);
    // The frame is stored relative to body 0, so its rotation is brought into the world first and
    // taken back before it is written.
    const PhQuat oldAxes = bodyRotation * frame.q;
    const PhVec3 normal = oldAxes.rotate(kAxisX);
    const ContactFriction friction = combineAnisotropicFriction({material0, getShape(0).getGlobalPose().M},
                                                                {material1, getShape(1).getGlobalPose().M}, normal);

    // Turn the contact frame about the normal onto the friction directions; the drift is measured along its axes.
    const PhQuat newAxes = PhMat33::fromColumns(normal, friction.tangents.first, friction.tangents.second).toQuat();
    const PhVec3 error = DynContactConstraintGetVec(contact, DynContactVec::kPositionError);
    frame.q = bodyRotation.conjugate() * newAxes;
    DynContactConstraintSetPose(contact, DynContactPose::kFrame0, frame);
    // The same drift, expressed in the new axes. If the tangents turn by 90 degrees so that the
    // new y is the old z, an error of (-0.01, 0.02, 0) becomes (-0.01, 0, -0.02). The first
    // component holds, because both frames share the normal.
    DynContactConstraintSetVec(contact, DynContactVec::kPositionError, newAxes.inverseRotate(oldAxes.rotate(error)));
    setFriction(contact, friction);
}

bool ShapeInstancePair::modifyContact(DynHandle contact) const {
    PhUserContactModify* user = getScene().getCallbacks().contactModify;
    // Without a callback or without the flag the contact counts as kept, and the user is not
    // called.
    return user == nullptr || !pairFlags.has(PairFlag::kModifyContacts) ||
           invokeContactModify(contact, *user, getShape(0), getShape(1));
}

void ShapeInstancePair::writeContact(ActorPairReport& report, const SolvedContact& contact) const {
    // Taking the depth at rest off again leaves rounding noise on contacts that just touch.
    constexpr float kSeparationNoise = 2e-6f;
    // The position error is zero at rest, not at first touch. With a rest depth of 0.03, an error
    // of 0.01 is a separation of -0.02, and an error of 0 is reported as -0.03.
    const float separation = contact.positionError - getRestDepth();
    const float inverseTimestep = getScene().getInverseTimestep();
    // An impulse spread over the substep: 0.5 at an inverse timestep of 60 is a force of 30.
    const float force = contact.normalImpulse * inverseTimestep;
    report.contacts.addContact(contact.normal,
                               {.position = contact.point,
                                .separation = separation > 0 && separation < kSeparationNoise ? 0 : separation,
                                .force = force,
                                .featureIndices = {getShape(0).getOriginalFeature(contact.features[0]),
                                                   getShape(1).getOriginalFeature(contact.features[1])}});

    // The points are written in any case; just the sums are left to pairs that ask for them.
    if (!pairFlags.has(PairFlag::kSumForces)) return;
    report.normalForceSum += contact.normal * force;
    report.frictionForceSum += contact.frictionImpulse * inverseTimestep;
}

void ShapeInstancePair::gatherContactReport() {
    const int32_t stamp = getScene().getStepStamp();
    // The stamp is taken only once the pair is known to report points, and a second call in the
    // same step then ends here.
    if (!pairFlags.has(PairFlag::kReportPoints) || std::exchange(gatherStamp, stamp) == stamp) return;

    const PhShapeFlags shapeFlags = getShape(0).getFlags() | getShape(1).getFlags();
    PhContactStreamFlags streamFlags;
    streamFlags.set(PhContactStreamFlag::kFeatureIndices, shapeFlags.has(PhShapeFlag::kFeatureIndices));
    streamFlags.set(PhContactStreamFlag::kPointForces, shapeFlags.has(PhShapeFlag::kPointForces));

    ActorPairReport& report = actorPair.getReport();
    // Opens the pair's entry before its points are added. A pair that no longer touches still gets
    // an entry, but an empty one.
    report.contacts.beginPair(getShape(0).getPublicShape(), getShape(1).getPublicShape(), streamFlags);
    if (touching) writeContacts(report);
}

}  // namespace ph

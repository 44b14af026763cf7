#include "physics/scene/pairs/ShapeInstancePair.h"

#include "physics/scene/Parameters.h"
#include "physics/scene/Scene.h"
#include "physics/scene/pairs/NPhaseCore.h"

namespace ph {

Body* ShapeInstancePair::getBody(int side) const {
    return getShape(side).getBody();
}

void ShapeInstancePair::updateState() {
    pairFlags = computePairFlags();
    updateReportListing(isActive());
    updateBodyCount();
}

PairFlags ShapeInstancePair::computePairFlags() const {
    using enum PairFlag;
    const Scene& scene = getScene();
    const PhContactPairFlags notify = actorPair.notifyFlags();
    const PhShapeFlags shapeFlags = getShape(0).getFlags() | getShape(1).getFlags();
    const PhActorFlags actorFlags = getRbActor(0).getActorFlags() | getRbActor(1).getActorFlags();
    const PhMaterialFlags materialFlags = getShape(0).resolveMaterial().flags | getShape(1).resolveMaterial().flags;
    const bool drawsForces = sdkParameters.isOn(PhParameter::kVisualizeContactForce);

    PairFlags flags;
    flags.set(kSumForces, notify.has(PhContactPairFlag::kForces) || drawsForces);
    flags.set(kReportPoints, notify.has({PhContactPairFlag::kAnyReport, PhContactPairFlag::kContactModification}) ||
                                 sdkParameters.drawsContacts());
    flags.set(kReportPointForces, shapeFlags.has(PhShapeFlag::kPointForces) || drawsForces);
    flags.set(kModifyContacts,
              notify.has(PhContactPairFlag::kContactModification) || actorFlags.has(PhActorFlag::kContactModification));
    flags.set(kDisableResponse,
              shapeFlags.has(PhShapeFlag::kDisableResponse) || actorFlags.has(PhActorFlag::kDisableResponse));
    flags.set(kPerPointFriction, scene.usesPerPointFriction() || actorFlags.has(PhActorFlag::kPerPointFriction));
    flags.set(kAnisotropic, materialFlags.has(PhMaterialFlag::kAnisotropic));
    flags.set(kDisableFriction, materialFlags.has(PhMaterialFlag::kDisableFriction));
    flags.set(kNoFrictionAnchors, materialFlags.has(PhMaterialFlag::kNoFrictionAnchors));
    flags.set(kProcessContacts, flags.has({kModifyContacts, kAnisotropic, kNoFrictionAnchors}));
    return flags;
}

void ShapeInstancePair::updateReportListing(bool active) {
    const bool needsProcessing =
        pairFlags.has({PairFlag::kProcessContacts, PairFlag::kSumForces, PairFlag::kReportPoints});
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
    return !touching && lostTouchStamp == getScene().getStepStamp();
}

void ShapeInstancePair::setTouching(bool on) {
    if (on == touching) return;
    touching = on;
    hadContacts = true;
    actorPair.countTouch(on);

    Body* body0 = getBody(0);
    Body* body1 = getBody(1);
    if (body0 != nullptr) body0->countTouch(on, body1 == nullptr);
    if (body1 != nullptr) body1->countTouch(on, body0 == nullptr);
    if (on) return;

    lostTouchStamp = getScene().getStepStamp();
    if (body0 != nullptr && body1 != nullptr) {
        getScene().addWakePair(*body0, *body1);
    } else {
        (body0 != nullptr ? body0 : body1)->wakeIfDynamic();
    }
}

void ShapeInstancePair::separate() {
    setTouching(false);
    if (!hadContacts) return;
    for (Body* body : {getBody(0), getBody(1)}) {
        if (body != nullptr) body->wakeIfDynamic();
    }
}

void ShapeInstancePair::gatherContactReport() {
    const int32_t stamp = getScene().getStepStamp();
    if (!pairFlags.has(PairFlag::kReportPoints) || std::exchange(gatherStamp, stamp) == stamp) return;

    const PhShapeFlags shapeFlags = getShape(0).getFlags() | getShape(1).getFlags();
    PhContactStreamFlags streamFlags;
    streamFlags.set(PhContactStreamFlag::kFeatureIndices, shapeFlags.has(PhShapeFlag::kFeatureIndices));
    streamFlags.set(PhContactStreamFlag::kPointForces, shapeFlags.has(PhShapeFlag::kPointForces));

    ActorPairReport& report = actorPair.getReport();
    report.contacts.beginPair(getShape(0).getPublicShape(), getShape(1).getPublicShape(), streamFlags);
    if (touching) writeContacts(report);
}

}  // namespace ph

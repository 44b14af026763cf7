/*
 * Finds the contacts of two shapes, carries them from one substep to the next as anchors and
 * creates constraints from these while the solver sees both sides. Constraint i always belongs to
 * anchor i, and anchors outlive their constraints. After generateContacts, updateTouch derives the
 * touch state and processContacts lets the user change the constraints. writeContacts then reads
 * the solved impulses back.
 */
#include "physics/scene/pairs/ShapeInstancePairHL.h"

#include "physics/dynamics/DynContactConstraint.h"
#include "physics/scene/Scene.h"
#include "physics/scene/pairs/CollisionMap.h"
#include "physics/scene/pairs/InteractionPools.h"

namespace ph {

void ShapeInstancePairHL::destroy(InteractionPools& pools) {
    pools.corePairs.destroy(this);
}

LowContact ShapeInstancePairHL::oriented(LowContact contact) const {
    // Puts a contact into the order of the pair's sides. Types 3 and 1 swap it; types 1 and 3, or
    // two equal ones, leave it alone.
    return getShape(0).getType() > getShape(1).getType() ? contact.swapped() : contact;
}

void ShapeInstancePairHL::generateContacts(NPhaseContext& context) {
    // The old constraints go first, since updating the anchors would break the match by index.
    releaseConstraints();
    newContacts.clear();
    streamedContacts.clear();
    CollisionMap::generateContacts(getShape(0), getShape(1), *this, context);

    for (LowContactAnchor& anchor : anchors) anchor.refreshed = false;
    const float skin = getRestDepth();
    // The allowed wander follows the rest depth: 0.03 gives 0.2 * 0.03 = 0.006.
    LowUpdateContactAnchors(getShape(0).getGlobalPose(), getShape(1).getGlobalPose(), anchors, newContacts,
                            kPersistenceShare * skin, skin);
    if (isInSolver() && hasResponse()) createConstraints();
}

void ShapeInstancePairHL::createConstraints() {
    const PhConstraintDominance dominance = getDominance();
    DynContactConstraintDesc desc;
    if (const Body* body = getBody(0)) desc.atom0 = body->getAtom();
    if (const Body* body = getBody(1)) desc.atom1 = body->getAtom();
    desc.accumulateImpulses = getPairFlags().has({PairFlag::kSumForces, PairFlag::kReportPointForces});
    desc.dominance0 = dominance.dominance0;
    desc.dominance1 = dominance.dominance1;

    for (const LowContactAnchor& anchor : anchors) {
        // Both frames come from one world pose, so they coincide now; the drift is passed
        // separately as the position error.
        desc.frame0 = getBodyPose(0).inverseTimes({anchor.frame, anchor.point});
        desc.frame1 = getBodyPose(1).inverseTimes({anchor.frame, anchor.point});
        desc.positionError = anchor.positionError;
        const DynHandle constraint = DynContactConstraintCreate(getScene().getFwScene().getContext(), desc);
        // Stops at the first failure rather than skipping an anchor, which would shift the indices
        // of all later constraints.
        if (constraint == kDynNoHandle) return;
        constraints.push_back(constraint);
        applyMaterials(constraint, {anchor.feature0, anchor.feature1});
    }
}

void ShapeInstancePairHL::releaseConstraints() {
    for (const DynHandle constraint : constraints) DynContactConstraintDestroy(constraint);
    constraints.clear();
}

void ShapeInstancePairHL::onActorActivityChanged() {
    ShapeInstancePair::onActorActivityChanged();
    if (!isInSolver()) releaseConstraints();
}

void ShapeInstancePairHL::processContacts() {
    // By index: the user may put a body to sleep, which releases them all.
    for (size_t i = 0; i < constraints.size(); ++i) modifyContact(constraints[i]);
}

void ShapeInstancePairHL::updateTouch() {
    // Goes by contacts, not constraints, so a pair without response can touch too.
    setTouching(!anchors.empty() || !streamedContacts.empty());
}

void ShapeInstancePairHL::writeContacts(ActorPairReport& report) const {
    for (const LowContact& contact : streamedContacts) {
        // Streamed contacts have no constraint, so they carry no force and bypass the force sums
        // in writeContact.
        report.contacts.addContact(contact.normal, {.position = contact.point,
                                                    .separation = contact.separation,
                                                    .featureIndices = {contact.feature0, contact.feature1}});
    }

    const auto featureOf = [this](int side, uint32_t feature) {
        return getShape(side).getType() == PhShapeType::kTriangleMesh ? feature : kNoFeature;
    };
    for (size_t i = 0; i < anchors.size(); ++i) {
        const LowContactAnchor& anchor = anchors[i];
        SolvedContact contact{.point = anchor.point,
                              .normal = anchor.frame.rotate(kAxisX),
                              .positionError = anchor.positionError.x,
                              .features = {featureOf(0, anchor.feature0), featureOf(1, anchor.feature1)}};
        // Anchors without a constraint are still reported, with zero impulses.
        if (i < constraints.size()) {
            // The constraint's own frame: a material or the user may have turned it.
            const PhQuat axes =
                getBodyPose(0).q * DynContactConstraintGetPose(constraints[i], DynContactPose::kFrame0).q;
            const PhVec3 impulse = DynContactConstraintGetVec(constraints[i], DynContactVec::kImpulse);
            contact.normalImpulse = impulse.x;
            // The impulse is given in the constraint's axes: x is the normal part, and y and z are
            // friction, turned into the world here.
            contact.frictionImpulse = axes.rotate({0, impulse.y, impulse.z});
        }
        writeContact(report, contact);
    }
}

}  // namespace ph

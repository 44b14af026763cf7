/*
 * Keeps contact anchors from step to step and builds one solver row for each that has not been
 * removed. Raw contacts are gathered between `beginContacts` and `endContacts`, which merges them
 * into the anchors. Impulses and external contacts go by the index of their anchor, so the anchors
 * must keep their order until the rows are built. A pair that is not regenerated builds its rows
 * from the anchors it already has.
 */
#include "physics/dynamics/contacts/SimContactCallbackQuat.h"

#include <algorithm>

#include "physics/dynamics/constraints/SimContactConstraint.h"
#include "physics/dynamics/contacts/SimContactManager.h"

namespace ph {

void SimContactCallbackQuat::beginContacts() {
    rawContacts.clear();
    externalContacts.clear();
    for (LowContactAnchor& anchor : anchors) anchor.refreshed = false;
}

void SimContactCallbackQuat::addContact(const LowContact& contact) {
    // The contact method may see the shapes in the other order. Turned back here, side 0 of a
    // contact belongs to the manager's atom 0, whose frame `endContacts` passes first.
    rawContacts.push_back(manager->isSwapped() ? contact.swapped() : contact);
}

void SimContactCallbackQuat::endContacts() {
    LowUpdateContactAnchors(SimFrameOf(manager->getAtom0()), SimFrameOf(manager->getAtom1()), anchors, rawContacts,
                            manager->settings.persistenceTolerance, manager->settings.contactDistance);
    impulses.assign(anchors.size(), PhVec3());
}

void SimContactCallbackQuat::lostTouch() {
    anchors.clear();
    externalContacts.clear();
    isPassing = false;
}

void SimContactCallbackQuat::moveHold(int atom, const PhPose& change, DynShift shift) {
    for (LowContactAnchor& anchor : anchors) {
        // This needs the normal as it was before the change, so the normal is rotated last.
        const PhPose moved = shift == DynShift::kMass ? change : slideOf(change, anchor.localNormal[atom]);
        anchor.localPoint[atom] = moved.transform(anchor.localPoint[atom]);
        anchor.localNormal[atom] = moved.rotate(anchor.localNormal[atom]);
    }
}

void SimContactCallbackQuat::buildRows(const SimRowContext& context) {
    // Stays true only if there are anchors and each is removed or has a `maxImpulse` of 0. The
    // manager asks for it through `letsPass` when it next generates contacts, and then gives the
    // contact method no motion to hold back.
    isPassing = !anchors.empty();
    for (uint32_t i = 0; i < anchors.size(); ++i) {
        // Cleared before the skip below, or a removed contact would go on reporting its former
        // impulse.
        impulses[i] = {};
        const SimExternalContact* external = findExternalContact(i);
        if (external && external->removed) continue;
        DynContactProperties contact =
            external && external->modified ? external->getProperties() : describe(anchors[i]);
        // A target velocity can be stored in a manager's contact, but only contact constraints act on one.
        contact.targetVelocity = {};
        if (contact.maxImpulse != 0) isPassing = false;
        if (manager->partsWithoutFriction())
            contact.staticFriction = contact.staticFrictionV = contact.dynamicFriction = contact.dynamicFrictionV = 0;
        auto& row = SimBuildContactRow(context, *manager, contact, bounceThreshold, impulses[i]);
        row.maxPartingSpeed = manager->getMaxPartingSpeed(context.step);
        const float contactDistance = manager->settings.contactDistance;
        row.isDeep = -row.error > SimNoticeableDepth(contactDistance, context.step.dt);
        context.island.hasContact = true;
        context.island.isDeep |= row.isDeep;
    }
}

LowContact SimContactCallbackQuat::getDeepest() const {
    if (rawContacts.empty()) return {};
    return *std::ranges::min_element(rawContacts, {}, &LowContact::separation);
}

void SimContactCallbackQuat::describeContacts() {
    for (uint32_t i = 0; i < anchors.size(); ++i) {
        externalContacts.emplace_back(*this, i, describe(anchors[i]),
                                      std::array{anchors[i].feature0, anchors[i].feature1});
    }
}

DynContactProperties SimContactCallbackQuat::describe(const LowContactAnchor& anchor) const {
    return SimContactCallback::describe(anchor.point, anchor.frame, anchor.positionError);
}

}  // namespace ph

/*
 * Holds what does not depend on how a callback stores its contacts. `getExternalContacts` has the
 * derived class write them out on demand, and `describe` fills in the manager's material. A
 * contact so described finds its impulse again through its id.
 */
#include "physics/dynamics/contacts/SimContactCallback.h"

#include "physics/dynamics/contacts/SimContactManager.h"

namespace ph {

DynContactProperties* SimExternalContact::editProperties() {
    if (!callback->getManager().settings.modifiableContacts) return nullptr;
    // Asking is enough to mark the contact, whether or not the caller then writes anything.
    modified = true;
    return &properties;
}

PhVec3 SimExternalContact::getAccumulatedImpulse() const {
    return modified || properties.accumulateImpulses ? callback->getImpulse(contactId) : PhVec3();
}

void SimContactCallback::init(const SimContactManager& owner, float threshold) {
    manager = &owner;
    bounceThreshold = threshold;
}

PhPose SimContactCallback::slideOf(const PhPose& change, const PhVec3& normal) {
    // Keeps only the twist about the normal, and below only the shift across it: with the normal
    // along z, a shift of (3, 4, 5) becomes (3, 4, 0).
    const PhQuat turn(normal * dot(normal, change.q.vector()), change.q.w);
    return {turn.unit(), change.p - normal * dot(normal, change.p)};
}

std::span<SimExternalContact> SimContactCallback::getExternalContacts() {
    if (externalContacts.empty()) describeContacts();
    return externalContacts;
}

DynContactProperties SimContactCallback::describe(const PhVec3& point, const PhQuat& frame,
                                                  const PhVec3& positionError) const {
    const DynManagerDesc& settings = manager->settings;
    return {.frame0 = SimPoseOf(manager->getAtom0()).inverseTimes({frame, point}),
            .frame1 = SimPoseOf(manager->getAtom1()).inverseTimes({frame, point}),
            .positionError = positionError,
            .staticFriction = settings.staticFriction,
            .staticFrictionV = settings.staticFriction,
            .dynamicFriction = settings.dynamicFriction,
            .dynamicFrictionV = settings.dynamicFriction,
            .restitution = settings.restitution,
            .accumulateImpulses = settings.accumulateImpulses,
            .dominance0 = settings.dominance0,
            .dominance1 = settings.dominance1};
}

}  // namespace ph

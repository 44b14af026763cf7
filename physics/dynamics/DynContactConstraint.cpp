/*
 * Reads and writes single contact points through handles, whether the handle names a constraint in
 * the context's pool or an external contact held by the narrow phase. An accessor resolves the
 * handle to the common ISimContactConstraint interface, maps the property code to a member of
 * DynContactProperties, and lets read or write join the two. Null at either stage makes a read
 * return a default value and a write do nothing, so most accessors have no checks of their own.
 * The impulse and the two features are not members of that struct and are fetched from the contact
 * before this path is tried.
 */
#include "physics/dynamics/DynContactConstraint.h"

#include "physics/dynamics/context/DynRegistry.h"

namespace ph {
namespace {

// A pointer to member lets one read and one write template serve poses, vectors, floats and flags
// alike. Its null value differs from a pointer to any real member, even frame0 at the start of the
// struct, so null can stand for "not stored".
template <class Value>
using Field = Value DynContactProperties::*;

// Each of these is null for a property that is not stored.

Field<PhPose> fieldOf(DynContactPose property) {
    switch (property) {
        case DynContactPose::kFrame0: return &DynContactProperties::frame0;
        case DynContactPose::kFrame1: return &DynContactProperties::frame1;
        default: return nullptr;
    }
}

Field<PhVec3> fieldOf(DynContactVec property) {
    switch (property) {
        case DynContactVec::kPositionError: return &DynContactProperties::positionError;
        case DynContactVec::kTargetVelocity: return &DynContactProperties::targetVelocity;
        // kImpulse ends up here, which is what makes it read only: write drops a property without
        // a field.
        default: return nullptr;
    }
}

Field<float> fieldOf(DynContactFloat property) {
    switch (property) {
        case DynContactFloat::kMinImpulse: return &DynContactProperties::minImpulse;
        case DynContactFloat::kMaxImpulse: return &DynContactProperties::maxImpulse;
        case DynContactFloat::kStaticFriction: return &DynContactProperties::staticFriction;
        case DynContactFloat::kStaticFrictionV: return &DynContactProperties::staticFrictionV;
        case DynContactFloat::kDynamicFriction: return &DynContactProperties::dynamicFriction;
        case DynContactFloat::kDynamicFrictionV: return &DynContactProperties::dynamicFrictionV;
        case DynContactFloat::kRestitution: return &DynContactProperties::restitution;
        case DynContactFloat::kDominance0: return &DynContactProperties::dominance0;
        case DynContactFloat::kDominance1: return &DynContactProperties::dominance1;
        default: return nullptr;
    }
}

// The public type is an integer, but both stored properties are flags, hence the bool field.
Field<bool> fieldOf(DynContactInt property) {
    switch (property) {
        case DynContactInt::kAnisotropic: return &DynContactProperties::anisotropic;
        case DynContactInt::kAccumulateImpulses: return &DynContactProperties::accumulateImpulses;
        // The two feature codes end up here, so setting them has no effect.
        default: return nullptr;
    }
}

bool isExternal(DynHandle handle) {
    return DynHandleType(handle) == DynObjectType::kExternalContact;
}

// The caller passes its own __func__, so that a report names the public function and not this
// helper.
SimExternalContact* findExternal(DynHandle handle, const char* caller) {
    SimContext* context = DynContextOfHandle(handle);
    SimExternalContact* contact = context ? context->narrowPhase.getExternalContact(handle) : nullptr;
    if (!contact) SimReportInvalidHandle(caller);
    return contact;
}

SimContactConstraint* findPooled(DynHandle handle, const char* caller) {
    return DynLookup<SimContactConstraint>(
        handle, caller, [](SimContext& c, uint32_t index) { return c.dynamics.contactConstraints.lookup(index); });
}

// Whatever is not an external contact goes to the pool lookup, handles of unrelated types
// included.
ISimContactConstraint* findContact(DynHandle handle, const char* caller) {
    if (isExternal(handle)) return findExternal(handle, caller);
    return findPooled(handle, caller);
}

template <class Value>
Value read(const ISimContactConstraint* contact, Field<Value> field) {
    return contact && field ? contact->getProperties().*field : Value{};
}

template <class Value>
void write(ISimContactConstraint* contact, Field<Value> field, const Value& value) {
    // The field is tested before editProperties is called, so a property that is not stored never
    // asks for edit access. The contact may also refuse by returning null, and then the value is
    // dropped.
    if (DynContactProperties* properties = contact && field ? contact->editProperties() : nullptr) {
        properties->*field = value;
    }
}

}  // namespace

DynHandle DynContactConstraintCreate(DynHandle handle, const DynContactConstraintDesc& desc) {
    return DynConstraintCreate(handle, &SimDynamics::contactConstraints, desc, __func__);
}

void DynContactConstraintDestroy(DynHandle handle) {
    if (isExternal(handle)) {
        // An external contact is only marked here. Its record stays with the narrow phase and is
        // not freed.
        if (SimExternalContact* contact = findExternal(handle, __func__)) contact->removed = true;
    } else if (SimContactConstraint* constraint = findPooled(handle, __func__)) {
        // Detaching must come before the free, because it works on the constraint that the free
        // gives up. The context needs no check below: the lookup could not have found the
        // constraint without it.
        constraint->detach();
        DynContextOfHandle(handle)->dynamics.contactConstraints.free(*constraint);
    }
}

// Goes to the tables directly instead of through findContact, since asking about a stale handle is
// legitimate here and must not produce a report.
bool DynContactConstraintExists(DynHandle handle) {
    SimContext* context = DynContextOfHandle(handle);
    if (!context) return false;
    switch (DynHandleType(handle)) {
        case DynObjectType::kExternalContact: return context->narrowPhase.getExternalContact(handle) != nullptr;
        case DynObjectType::kContactConstraint:
            return context->dynamics.contactConstraints.lookup(DynHandleIndex(handle)) != nullptr;
        default: return false;
    }
}

PhPose DynContactConstraintGetPose(DynHandle handle, DynContactPose property) {
    return read(findContact(handle, __func__), fieldOf(property));
}

PhVec3 DynContactConstraintGetVec(DynHandle handle, DynContactVec property) {
    const ISimContactConstraint* contact = findContact(handle, __func__);
    // Without a contact this falls through to read, which then returns a zero vector.
    if (contact && property == DynContactVec::kImpulse) return contact->getAccumulatedImpulse();
    return read(contact, fieldOf(property));
}

float DynContactConstraintGetFloat(DynHandle handle, DynContactFloat property) {
    return read(findContact(handle, __func__), fieldOf(property));
}

uint32_t DynContactConstraintGetInt(DynHandle handle, DynContactInt property) {
    const ISimContactConstraint* contact = findContact(handle, __func__);
    if (contact && (property == DynContactInt::kFeature0 || property == DynContactInt::kFeature1)) {
        return contact->getFeatures()[property == DynContactInt::kFeature0 ? 0 : 1];
    }
    // A flag converts to 0 or 1. A missing contact also gives 0, so the result alone cannot tell a
    // false flag from a bad handle.
    return read(contact, fieldOf(property));
}

void DynContactConstraintSetPose(DynHandle handle, DynContactPose property, const PhPose& value) {
    write(findContact(handle, __func__), fieldOf(property), value);
}

void DynContactConstraintSetVec(DynHandle handle, DynContactVec property, const PhVec3& value) {
    write(findContact(handle, __func__), fieldOf(property), value);
}

void DynContactConstraintSetFloat(DynHandle handle, DynContactFloat property, float value) {
    write(findContact(handle, __func__), fieldOf(property), value);
}

void DynContactConstraintSetInt(DynHandle handle, DynContactInt property, uint32_t value) {
    // Whether a manager's contacts keep their impulses is up to the manager.
    if (isExternal(handle) && property == DynContactInt::kAccumulateImpulses) return;
    // The comparison turns any nonzero value into true, so 2 is read back as 1. It also yields the
    // bool that write needs, as its template must deduce the same type from the field and the
    // value.
    write(findContact(handle, __func__), fieldOf(property), value != 0);
}

}  // namespace ph

#pragma once

// Contact managers: each generates and solves the contacts of one pair of body shapes.

#include <cstdint>

#include "physics/dynamics/DynHandle.h"

namespace ph {

struct DynManagerDesc {
    void* userData = nullptr;
    DynHandle bodyShape0 = kDynNoHandle;  ///< Contact normals point from shape 1 towards shape 0.
    DynHandle bodyShape1 = kDynNoHandle;  ///< At least one of the two must have an atom.
    float staticFriction = 0;
    float dynamicFriction = 0;
    float restitution = 0;
    bool accumulateImpulses = false;    ///< Keep each contact's impulse for `DynContactVec::kImpulse`.
    bool modifiableContacts = false;    ///< Solve contacts one by one, so that each can be changed or removed.
    float contactDistance = 0.2f;       ///< Depth at which the shapes come to rest in each other.
    float skinWidths = 0;               ///< Of both shapes, if that is more. A body farther in is still held.
    float persistenceTolerance = 0.1f;  ///< How far a modifiable contact may move and still be the same contact.
    bool noResponse = false;            ///< Track touch, but let the shapes pass through each other.
    float dominance0 = 1;               ///< Zero: the pair's contacts do not push this side.
    float dominance1 = 1;
    bool touching = false;  ///< What the caller knows of the pair: the first update reports a change from this.
};

/// Creates a manager, inactive; `kDynNoHandle` for unusable body shapes or when the context is full.
DynHandle DynManagerCreate(DynHandle context, const DynManagerDesc& desc);
void DynManagerDestroy(DynHandle manager);

/// Includes the manager in the updates.
void DynManagerActivate(DynHandle manager);

/// Excludes the manager and forgets its contacts. It keeps its touch state until it is updated again.
void DynManagerDeactivate(DynHandle manager);

enum class DynManagerFloat : uint32_t {
    kStaticFriction = 8,
    kDynamicFriction = 9,
    kRestitution = 10,
    kContactDistance = 11,
    kPersistenceTolerance = 12,
    kDominance0 = 15,
    kDominance1 = 16,
    kSkinWidths = 17,
};

void DynManagerSetFloat(DynHandle manager, DynManagerFloat property, float value);

/// Offers the manager a page of its mesh, and takes it back. These managers see the whole of a mesh and take no pages,
/// so mapping answers false.
bool DynManagerMapPage(DynHandle manager, DynHandle pageInstance);
void DynManagerUnmapPage(DynHandle manager, DynHandle pageInstance);

uint32_t DynManagerGetConstraintCount(DynHandle manager);

/// Writes one handle per contact, for the `DynContactConstraint` functions; valid until the next manager update.
/// Writes through them are ignored unless the manager has `modifiableContacts`, and last for one step.
void DynManagerGetConstraints(DynHandle manager, DynHandle* constraints);

}  // namespace ph

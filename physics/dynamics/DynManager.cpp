/*
 * Resolves handles to contact managers and hands each request to the narrow phase of the context
 * that owns them. A call first looks its handle up under its own name; if that fails, nothing is
 * changed, and a handle or count comes back as 0. Settings are written into the description that
 * the manager keeps, while its contacts are read through its callback and the narrow phase.
 */
#include "physics/dynamics/DynManager.h"

#include "physics/dynamics/context/DynRegistry.h"

namespace ph {
namespace {

SimContactManager* findManager(DynHandle handle, const char* caller) {
    return DynLookup<SimContactManager>(handle, caller,
                                        [](SimContext& c, uint32_t index) { return c.narrowPhase.getManager(index); });
}

// Call this only once `findManager` has accepted the handle, as the context is used without a null
// test.
SimNarrowPhase& narrowPhaseOf(DynHandle manager) {
    return DynContextOfHandle(manager)->narrowPhase;
}

}  // namespace

DynHandle DynManagerCreate(DynHandle handle, const DynManagerDesc& desc) {
    SimContext* context = DynContextLookup(handle, __func__);
    if (!context) return kDynNoHandle;
    // Rebuilds the handle that a body shape of this context must have and compares all its bits.
    // In context slot 2, index 7 must come as 0x08500007; another slot, another type or
    // `kDynNoHandle` differs and gives null.
    const auto findBodyShape = [&](DynHandle bodyShape) {
        const uint32_t index = DynHandleIndex(bodyShape);
        const bool isOurs = bodyShape == DynMakeHandle(DynHandleSlot(handle), DynObjectType::kBodyShape, index);
        return isOurs ? context->bodyShapes.lookup(index) : nullptr;
    };
    const SimBodyShape* first = findBodyShape(desc.bodyShape0);
    const SimBodyShape* second = findBodyShape(desc.bodyShape1);
    // Both pointers are tested before their atoms are asked for. A pair without any atom is
    // refused, since neither side could move.
    if (!first || !second || (!first->getAtom() && !second->getAtom())) return kDynNoHandle;

    const SimContactManager* manager =
        context->narrowPhase.createManager(desc, *first, *second, context->dynamics.settings.bounceThreshold);
    return manager ? manager->getHandle() : kDynNoHandle;
}

void DynManagerDestroy(DynHandle handle) {
    if (SimContactManager* manager = findManager(handle, __func__)) narrowPhaseOf(handle).releaseManager(*manager);
}

void DynManagerActivate(DynHandle handle) {
    if (SimContactManager* manager = findManager(handle, __func__)) narrowPhaseOf(handle).activate(*manager);
}

void DynManagerDeactivate(DynHandle handle) {
    if (SimContactManager* manager = findManager(handle, __func__)) narrowPhaseOf(handle).deactivate(*manager);
}

// Values are stored as given, without a range test. The contact distance goes through a setter of
// the manager; a property not listed changes nothing.
void DynManagerSetFloat(DynHandle handle, DynManagerFloat property, float value) {
    SimContactManager* manager = findManager(handle, __func__);
    if (!manager) return;
    DynManagerDesc& settings = manager->settings;
    switch (property) {
        case DynManagerFloat::kStaticFriction: settings.staticFriction = value; break;
        case DynManagerFloat::kDynamicFriction: settings.dynamicFriction = value; break;
        case DynManagerFloat::kRestitution: settings.restitution = value; break;
        case DynManagerFloat::kContactDistance: manager->setContactDistance(value); break;
        case DynManagerFloat::kSkinWidths: settings.skinWidths = value; break;
        case DynManagerFloat::kPersistenceTolerance: settings.persistenceTolerance = value; break;
        case DynManagerFloat::kDominance0: settings.dominance0 = value; break;
        case DynManagerFloat::kDominance1: settings.dominance1 = value; break;
    }
}

bool DynManagerMapPage(DynHandle handle, DynHandle) {
    // Looked up only so that a bad handle is reported; the answer is the same either way.
    findManager(handle, __func__);
    return false;
}

void DynManagerUnmapPage(DynHandle handle, DynHandle) {
    findManager(handle, __func__);
}

uint32_t DynManagerGetConstraintCount(DynHandle handle) {
    const SimContactManager* manager = findManager(handle, __func__);
    return manager ? manager->getCallback().getConstraintCount() : 0;
}

// No length is passed, so the array must already have room for `DynManagerGetConstraintCount`
// handles. It is left untouched if the lookup fails.
void DynManagerGetConstraints(DynHandle handle, DynHandle* constraints) {
    if (const SimContactManager* manager = findManager(handle, __func__)) {
        narrowPhaseOf(handle).getConstraints(*manager, constraints);
    }
}

}  // namespace ph

#pragma once

// The process-wide table of contexts, and the way from a handle to its object.

#include <array>
#include <atomic>

#include "physics/dynamics/context/SimContext.h"
#include "physics/dynamics/context/SimReports.h"

namespace ph {

/// By slot. Adding and removing take a lock and lookups do not, so a context must outlive every use of its handles.
extern std::array<std::atomic<SimContext*>, kDynMaxContexts> dynRegistry;

/// Builds a context in the lowest free slot; null when there is none.
SimContext* DynRegistryAdd(const DynContextDesc& desc);

/// Frees the context's slot and destroys it.
void DynRegistryRemove(SimContext& context);

/// The context that owns the object of any handle; null if that slot is empty.
inline SimContext* DynContextOfHandle(DynHandle handle) {
    return dynRegistry[DynHandleSlot(handle)].load(std::memory_order_acquire);
}

/// The context that a context handle names. Anything else is reported in the name of `caller` and gives null.
SimContext* DynContextLookup(DynHandle handle, const char* caller);

/// Reports why a handle did not lead to an object of the expected type.
void DynReportFailedLookup(DynHandle handle, DynObjectType expected, const char* caller);

/// The live object that a handle names. Anything else is reported in the name of `caller` and gives null.
/// `find(context, index)` searches the pool for that type.
template <class Object, class Find>
inline Object* DynLookup(DynHandle handle, const char* caller, Find find) {
    SimContext* context = DynHandleType(handle) == Object::kType ? DynContextOfHandle(handle) : nullptr;
    Object* object = context ? find(*context, DynHandleIndex(handle)) : nullptr;
    if (!object) DynReportFailedLookup(handle, Object::kType, caller);
    return object;
}

inline SimBodyAtom* DynAtomLookup(DynHandle handle, const char* caller) {
    return DynLookup<SimBodyAtom>(handle, caller, [](SimContext& c, uint32_t i) { return c.dynamics.atoms.lookup(i); });
}

inline SimBodyShape* DynBodyShapeLookup(DynHandle handle, const char* caller) {
    return DynLookup<SimBodyShape>(handle, caller, [](SimContext& c, uint32_t i) { return c.bodyShapes.lookup(i); });
}

/// Whether a handle that a description names belongs to the context that is to create the object. Reports if not.
bool DynCheckSameContext(DynHandle context, DynHandle object, const char* caller);

/// The two sides of a new constraint; null stands for the static world.
struct DynAtomSides {
    SimBodyAtom* atom0 = nullptr;
    SimBodyAtom* atom1 = nullptr;

    bool isUsable() const { return atom0 || atom1; }
};

/// Not usable if both handles are `kDynNoHandle` or one is invalid.
DynAtomSides DynAtomSidesLookup(DynHandle context, DynHandle atom0, DynHandle atom1, const char* caller);

/// Takes a constraint from one of a context's pools and ties it to the two atoms that `desc` names.
template <class Pool, class Desc>
DynHandle DynConstraintCreate(DynHandle handle, Pool SimDynamics::* pool, const Desc& desc, const char* caller) {
    SimContext* context = DynContextLookup(handle, caller);
    if (!context) return kDynNoHandle;
    const DynAtomSides sides = DynAtomSidesLookup(handle, desc.atom0, desc.atom1, caller);
    auto* constraint = sides.isUsable() ? (context->dynamics.*pool).allocate(context->changes) : nullptr;
    if (!constraint) return kDynNoHandle;
    constraint->init(desc, sides.atom0, sides.atom1);
    return constraint->getHandle();
}

}  // namespace ph

/*
 * Keeps the contexts in a table of atomic slots and reports handles that lead nowhere. Filling and
 * emptying a slot take the mutex, reading one does not. A handle carries its slot, so a lookup
 * reads one entry and then checks what it found.
 */
#include "physics/dynamics/context/DynRegistry.h"

namespace ph {
namespace {

LowMutex registryMutex;

}  // namespace

std::array<std::atomic<SimContext*>, kDynMaxContexts> dynRegistry;

SimContext* DynRegistryAdd(const DynContextDesc& desc) {
    const std::scoped_lock lock(registryMutex);
    for (uint32_t slot = 0; slot < kDynMaxContexts; ++slot) {
        // The slot is filled only once the constructor is done, so a lookup without the lock finds
        // null or a complete context.
        if (!dynRegistry[slot]) return dynRegistry[slot] = new SimContext(slot, desc);
    }
    return nullptr;
}

void DynRegistryRemove(SimContext& context) {
    {
        const std::scoped_lock lock(registryMutex);
        // Emptied before the delete, so that later lookups get null.
        dynRegistry[context.changes.contextSlot] = nullptr;
    }
    delete &context;
}

SimContext* DynContextLookup(DynHandle handle, const char* caller) {
    SimContext* context = DynContextOfHandle(handle);
    // The handle of any object in the slot gets this far, so the whole handle is compared.
    if (context && context->getHandle() == handle) return context;
    SimReportInvalidHandle(caller);
    return nullptr;
}

void DynReportFailedLookup(DynHandle handle, DynObjectType expected, const char* caller) {
    // Comes before the general type mismatch, which would catch this case too.
    if (expected == DynObjectType::kManager && DynHandleType(handle) == DynObjectType::kFluidManager) {
        SimReportFluidsUnsupported();
        SimReportUnimplemented(caller, "Function not supported for this manager type");
    } else if (DynHandleType(handle) != expected) {
        SimReportWrongHandleType(caller);
    } else if (expected == DynObjectType::kVolume) {
        SimReportInternalError("Volume not found");
    } else {
        SimReportInvalidHandle(caller);
    }
}

bool DynCheckSameContext(DynHandle context, DynHandle object, const char* caller) {
    if (DynHandleSlot(object) == DynHandleSlot(context)) return true;
    SimReportInvalidHandle(caller);
    return false;
}

DynAtomSides DynAtomSidesLookup(DynHandle context, DynHandle atom0, DynHandle atom1, const char* caller) {
    bool valid = true;
    const auto resolve = [&](DynHandle handle) -> SimBodyAtom* {
        if (handle == kDynNoHandle) return nullptr;
        SimBodyAtom* atom = DynCheckSameContext(context, handle, caller) ? DynAtomLookup(handle, caller) : nullptr;
        valid &= atom != nullptr;
        return atom;
    };
    const DynAtomSides sides{resolve(atom0), resolve(atom1)};
    // One bad handle voids both sides; else the good atom would be tied to the static world.
    return valid ? sides : DynAtomSides{};
}

}  // namespace ph

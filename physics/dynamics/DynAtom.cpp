/*
 * Gives callers access to atoms through handles: a function resolves its handle and then works on
 * the atom, on the islands of its context or on its contact managers. When the lookup yields no
 * atom, setters do nothing, getters leave the output as it was and queries answer false. Waking
 * and sleeping go through the islands, whereas most other properties are written straight to the
 * atom.
 */
#include "physics/dynamics/DynAtom.h"

#include "physics/dynamics/context/DynRegistry.h"

namespace ph {
// An unresolved context and a failed allocation both end in `kDynNoHandle`. The atom is
// initialised before its handle is given out.
DynHandle DynAtomCreate(DynHandle handle, const DynAtomDesc& desc) {
    SimContext* context = DynContextLookup(handle, __func__);
    SimBodyAtom* atom = context ? context->dynamics.atoms.allocate(context->changes) : nullptr;
    if (!atom) return kDynNoHandle;
    atom->init(desc);
    return atom->getHandle();
}

void DynAtomDestroy(DynHandle handle) {
    if (SimBodyAtom* atom = DynAtomLookup(handle, __func__)) {
        SimDynamics& dynamics = DynContextOfHandle(handle)->dynamics;
        // The islands need a live atom, so it is put to sleep before its slot is freed.
        dynamics.islands.setAwake(*atom, false);
        dynamics.atoms.free(*atom);
    }
}

void DynAtomSetPose(DynHandle handle, const PhPose& pose, const std::optional<PhPose>& before) {
    SimBodyAtom* atom = DynAtomLookup(handle, __func__);
    if (!atom) return;
    // A deliberate move passes on both ends of the way; a correction has only the new pose.
    if (before) {
        atom->put(*before, pose);
    } else {
        atom->setPose(pose);
    }
}

void DynAtomHoldAt(DynHandle handle, const PhPose& formerPose, const PhPose& newPose, DynShift shift) {
    const SimBodyAtom* atom = DynAtomLookup(handle, __func__);
    if (!atom) return;
    // Takes coordinates in the former frame to the new one, so that a point keeps its place in the
    // world. If the atom goes from x = 2 to x = 5 without turning, the change is -3, and a point
    // at local x = 1 becomes -2: world x = 3 both times.
    PhPose change = newPose.inverseTimes(formerPose);
    change.q = change.q.unit();  // The rounding of many such changes would add up.
    atom->managers.forEach([&](SimConstraintBase& manager) {
        // The cast is unchecked, so an atom's managers must all be contact managers. The 0 or 1
        // tells the callback which side of the pair has moved.
        static_cast<SimContactManager&>(manager).getCallback().moveHold(manager.getAtom0() == atom ? 0 : 1, change,
                                                                        shift);
    });
}

void DynAtomSetVec(DynHandle handle, const DynInverseMass& value) {
    if (SimBodyAtom* atom = DynAtomLookup(handle, __func__)) atom->inverseMass = value;
}

void DynAtomSetVec(DynHandle handle, const DynVelocity& value) {
    SimBodyAtom* atom = DynAtomLookup(handle, __func__);
    if (!atom) return;
    // Has to run before the velocity is overwritten, as it gathers the difference. Going from 1 to
    // 4 along x adds 3 to `push`, and several calls add up. Angular changes are not gathered.
    atom->push += value.linear - atom->velocity.linear;
    atom->velocity = value;
}

void DynAtomSetVec(DynHandle handle, const DynAcceleration& value) {
    if (SimBodyAtom* atom = DynAtomLookup(handle, __func__)) atom->acceleration = value;
}

void DynAtomSetVec(DynHandle handle, const DynDamping& value) {
    if (SimBodyAtom* atom = DynAtomLookup(handle, __func__)) atom->damping = value;
}

void DynAtomSetVec(DynHandle handle, const DynSpeedLimits& value) {
    if (SimBodyAtom* atom = DynAtomLookup(handle, __func__)) atom->setMaxVelocity(value);
}

// Unlike the overload for DynVelocity, this replaces the velocity without adding to `push`.
void DynAtomSetVec(DynHandle handle, const DynAtomState& value) {
    if (SimBodyAtom* atom = DynAtomLookup(handle, __func__)) {
        atom->setPose(value.pose);
        atom->velocity = value.velocity;
    }
}

void DynAtomGetVec(DynHandle handle, DynInverseMass& value) {
    if (const SimBodyAtom* atom = DynAtomLookup(handle, __func__)) value = atom->inverseMass;
}

void DynAtomGetVec(DynHandle handle, DynVelocity& value) {
    if (const SimBodyAtom* atom = DynAtomLookup(handle, __func__)) value = atom->velocity;
}

void DynAtomGetVec(DynHandle handle, DynAcceleration& value) {
    if (const SimBodyAtom* atom = DynAtomLookup(handle, __func__)) value = atom->acceleration;
}

void DynAtomGetVec(DynHandle handle, DynDamping& value) {
    if (const SimBodyAtom* atom = DynAtomLookup(handle, __func__)) value = atom->damping;
}

void DynAtomGetVec(DynHandle handle, DynSpeedLimits& value) {
    if (const SimBodyAtom* atom = DynAtomLookup(handle, __func__)) value = atom->getMaxVelocity();
}

void DynAtomGetVec(DynHandle handle, DynAtomState& value) {
    if (const SimBodyAtom* atom = DynAtomLookup(handle, __func__)) {
        value.pose = atom->getPose();
        value.velocity = atom->velocity;
    }
}

void DynAtomPrefetchState(DynHandle handle) {
    if (const SimBodyAtom* atom = DynAtomLookup(handle, __func__)) atom->prefetchState();
}

void DynAtomSetInt(DynHandle handle, DynAtomInt property, uint32_t value) {
    SimBodyAtom* atom = DynAtomLookup(handle, __func__);
    if (!atom) return;
    // The handle has resolved to an atom by now, so its context can be used without a further
    // test.
    SimIslands& islands = DynContextOfHandle(handle)->dynamics.islands;
    switch (property) {
        case DynAtomInt::kAwake: islands.setAwake(*atom, value != 0); break;
        case DynAtomInt::kSleepRequested: islands.setSleepRequested(*atom, value != 0); break;
        case DynAtomInt::kSolverIterationCount: atom->solverIterationCount = value; break;
        case DynAtomInt::kCcdActive: atom->ccdActive = value != 0; break;
        // Keeps the low eight bits: 256 would be stored as 0.
        case DynAtomInt::kFrozenTurns: atom->frozenTurns = static_cast<uint8_t>(value); break;
        default: SimReportWrongHandleType(__func__);
    }
}

void DynAtomSetFloat(DynHandle handle, DynAtomFloat property, float value) {
    SimBodyAtom* atom = DynAtomLookup(handle, __func__);
    if (atom && property == DynAtomFloat::kContactReportThreshold) atom->contactReportThreshold = value;
}

bool DynAtomWasLeft(DynHandle handle) {
    const SimBodyAtom* atom = DynAtomLookup(handle, __func__);
    // The atom is tested first, so the context is fetched only for a handle that has resolved.
    return atom && DynContextOfHandle(handle)->dynamics.islands.hasLeft(*atom);
}

}  // namespace ph
